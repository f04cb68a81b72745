// The chart that suits some cells.
import { ReadCells } from '../../drawing/chart/cells.ts'
import { checkedRef } from '../../drawing/chart/checked-references.ts'
import type { RangeSeries } from '../../drawing/chart/new-chart.ts'
import { isCalendar } from '../../drawing/chart/slots.ts'
import type { ChartSeries, ChartType } from '../../drawing/records.ts'
import { isDateFormat } from '../../format/index.ts'
import type { Rect } from '../../types.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import { seriesFromRanges, unitOf } from './series.ts'

/** More categories than this are read as a line. */
const MANY = 12
const FEW_SHARES = 6
const LONG_NAME = 12
/** Points that are looked at. */
const SAMPLE = 1000
/** Values this many times smaller than others can't be read beside them. */
const SMALL = 10

interface Look {
  readonly series: ChartSeries
  readonly values: Float64Array
  readonly most: number
  readonly unit: string
}

function lookAt(sheet: Sheet, series: ChartSeries): Look {
  const ref = checkedRef(series.val)
  const cells = ref && new ReadCells(sheet, { ...ref, r2: Math.min(ref.r2, ref.r1 + SAMPLE) })
  const values = cells?.numbers.filter(v => !Number.isNaN(v)) ?? new Float64Array()
  const most = values.reduce((most, value) => Math.max(most, Math.abs(value)), 0)
  return { series, values, most, unit: unitOf(cells?.format) }
}

const isOrdered = (names: readonly string[]): boolean => {
  const numbers = names.map(Number)
  return numbers.every((value, i) => Number.isFinite(value) && (i === 0 || value > numbers[i - 1]!))
}

const isQuarter = (text: string): boolean => /^(q|quarter\s*)[1-4]\b|^[1-4](st|nd|rd|th|\.)?\s*(q|quarter)/i.test(text)

/** Whether names are parts of a year or a week, or numbers that rise like years: what follows is no part of a whole. */
const isTime = (names: readonly string[]): boolean =>
  names.length > 1 && (isOrdered(names) || isCalendar(names) || names.every(isQuarter))

/**
 * The series that need an axis of their own, since nothing of them would be seen beside the others: percentages beside
 * amounts. Of two series the smaller one does, whatever its unit.
 */
function smallOnes(looks: readonly Look[]): readonly Look[] {
  const largest = looks.reduce((most, look) => (look.most > most.most ? look : most), looks[0]!)
  const small = looks.filter(({ most }) => most > 0 && most * SMALL <= largest.most)
  if (looks.length === 2) return small
  const units = new Set(looks.filter(look => !small.includes(look)).map(({ unit }) => unit))
  const others = small.filter(({ unit }) => !units.has(unit))
  return new Set(others.map(({ unit }) => unit)).size > 1 ? others.filter(({ unit }) => unit === '%') : others
}

/** A kind of chart, and what some cells give it. */
export interface ChosenChart extends RangeSeries {
  readonly type: ChartType
  readonly sub: string
}
type Recommended = Pick<ChosenChart, 'type' | 'sub' | 'series'>

function recommendedFor(sheet: Sheet, series: ChartSeries[]): Recommended {
  const plain = (type: ChartType, sub: string): Recommended => ({ type, sub, series })
  const looks = series.map(one => lookAt(sheet, one))
  const cat = checkedRef(series[0]?.cat)
  const [first, second] = looks
  const count = first?.values.length ?? 0
  if (!cat) {
    const isPair = series.length === 2 && count > 3 && count === second!.values.length
    if (isPair) return plain('scatter', 'plain')
    return count > 2 * MANY ? plain('line', 'plain') : plain('column', 'clustered')
  }
  const names = new ReadCells(sheet, { ...cat, r2: Math.min(cat.r2, cat.r1 + SAMPLE) })
  const texts = Array.from({ length: Math.min(names.count, 200) }, (_, i) => names.text(i))
  const isLine = isDateFormat(names.format) || (texts.length > MANY && isOrdered(texts))
  const small = smallOnes(looks)
  if (small.length > 0) {
    const drawn = looks.map(({ series: own }, i): ChartSeries => {
      const isSmall = small.includes(looks[i]!)
      return { ...own, kind: isSmall || isLine ? 'line' : 'column', ...(isSmall && { axis: 'secondary' }) }
    })
    return { type: 'combo', sub: 'colLineSec', series: drawn }
  }
  if (isLine) return plain('line', count > 30 ? 'plain' : 'markers')
  // Names in several columns, or that come again, are no parts of one whole.
  const areParts = (cat.r1 === cat.r2 || cat.c1 === cat.c2) && new Set(texts).size === texts.length
  const isWhole = areParts && series.length === 1 && count > 1 && count <= FEW_SHARES
  if (isWhole && first!.values.every(value => value > 0) && !isTime(texts)) return plain('pie', 'plain')
  const longest = texts.reduce((most, text) => Math.max(most, text.length), 0)
  return longest > LONG_NAME && names.width === 1 ? plain('bar', 'clustered') : plain('column', 'clustered')
}

/** The chart that suits some blocks of cells; null when no chart shows them together. */
export function recommendedChart(sheet: Sheet, ranges: readonly Rect[]): ChosenChart | null {
  const points = seriesFromRanges(sheet, ranges, { type: 'scatter' })
  const asPoints = points && { ...points, type: 'scatter' as const, sub: 'plain' }
  // Blocks with X values of their own are measurements.
  if (points && new Set(points.series.map(({ cat }) => cat?.c1)).size > 1) return asPoints
  const made = seriesFromRanges(sheet, ranges)
  const found = made && recommendedFor(sheet, made.series)
  return found?.type === 'scatter' ? asPoints : found && { ...made!, ...found }
}

/** A chart of a kind for some blocks of cells; null when it can't show them together. */
export function chosenChart(sheet: Sheet, ranges: readonly Rect[], type: ChartType, sub: string): ChosenChart | null {
  const made = seriesFromRanges(sheet, ranges, { type, sub })
  return made && { ...made, type, sub }
}
