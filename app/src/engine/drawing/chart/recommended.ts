// The chart that suits some series.
import { isDateFormat } from '../../format/index.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import type { ChartSeries, ChartType } from '../records.ts'
import { ReadCells } from './cells.ts'
import { checkedRef } from './checked-references.ts'
import { isCalendar } from './slots.ts'

/** More categories than this are read as a line. */
const MANY = 12
const FEW_SHARES = 6
const LONG_NAME = 12
/** Points that are looked at. */
const SAMPLE = 1000

interface Look {
  readonly values: Float64Array
  readonly most: number
}

function lookAt(sheet: Sheet, series: ChartSeries): Look {
  const ref = checkedRef(series.val)
  const values = ref
    ? new ReadCells(sheet, { ...ref, r2: Math.min(ref.r2, ref.r1 + SAMPLE) }).numbers.filter(v => !Number.isNaN(v))
    : new Float64Array()
  return { values, most: values.reduce((most, value) => Math.max(most, Math.abs(value)), 0) }
}

const isOrdered = (names: readonly string[]): boolean => {
  const numbers = names.map(Number)
  return numbers.every((value, i) => Number.isFinite(value) && (i === 0 || value > numbers[i - 1]!))
}

const isQuarter = (text: string): boolean => /^(q|quarter\s*)[1-4]\b|^[1-4](st|nd|rd|th|\.)?\s*(q|quarter)/i.test(text)

/** Whether names are parts of a year or a week, or numbers that rise like years: what follows is no part of a whole. */
const isTime = (names: readonly string[]): boolean =>
  names.length > 1 && (isOrdered(names) || isCalendar(names) || names.every(isQuarter))

/** Type and sub-type for series of cells of a sheet. */
export function recommendedType(sheet: Sheet, series: readonly ChartSeries[]): readonly [type: ChartType, sub: string] {
  const looks = series.map(one => lookAt(sheet, one))
  const cat = checkedRef(series[0]?.cat)
  const [first, second] = looks
  if (!cat) {
    const isPair = series.length === 2 && first!.values.length > 3 && first!.values.length === second!.values.length
    return isPair
      ? ['scatter', 'plain']
      : (first?.values.length ?? 0) > 2 * MANY
        ? ['line', 'plain']
        : ['column', 'clustered']
  }
  const names = new ReadCells(sheet, { ...cat, r2: Math.min(cat.r2, cat.r1 + SAMPLE) })
  const texts = Array.from({ length: Math.min(names.count, 200) }, (_, i) => names.text(i))
  const count = first?.values.length ?? 0
  if (isDateFormat(names.format) || (texts.length > MANY && isOrdered(texts))) {
    return ['line', count > 30 ? 'plain' : 'markers']
  }
  // Names in several columns, or that come again, are no parts of one whole.
  const areParts = (cat.r1 === cat.r2 || cat.c1 === cat.c2) && new Set(texts).size === texts.length
  if (
    areParts &&
    series.length === 1 &&
    count > 1 &&
    count <= FEW_SHARES &&
    first!.values.every(value => value > 0) &&
    !isTime(texts)
  ) {
    return ['pie', 'plain']
  }
  if (series.length === 2 && first!.most > 0 && second!.most > 0) {
    const factor = first!.most / second!.most
    if (factor >= 10 || factor <= 0.1) return ['combo', 'colLineSec']
  }
  const longest = texts.reduce((most, text) => Math.max(most, text.length), 0)
  return longest > LONG_NAME && names.width === 1 ? ['bar', 'clustered'] : ['column', 'clustered']
}
