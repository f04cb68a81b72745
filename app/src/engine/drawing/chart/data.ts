// What a chart shows, read from its sheets: series with names and numbers, and the categories that they
// share. Hidden rows and columns are left out, so that filtering a list filters its chart.
import { formatValue } from '../../format/index.ts'
import type { Theme } from '../../styles/themes.ts'
import type { SheetRef } from '../../types.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import type { Chart, OwnValues } from '../records.ts'
import { valueText } from './axis-numbers.ts'
import { type ReadCells, readCells } from './cells.ts'
import { type CheckedChart, type CheckedSeries, checkedChart } from './checked.ts'
import { MOST_LEVELS } from './checked-references.ts'
import type { ReadErrorBars } from './error-bars.ts'
import { outerCells, pivotOf, valueName } from './pivot-names.ts'

export interface SeriesData extends Omit<CheckedSeries, 'name' | 'errorBars'> {
  readonly name: string
  /** NaN where there is no number. */
  readonly values: Float64Array
  /** Number format of its cells; undefined for General. */
  readonly format: string | undefined
  readonly categories: Categories
  readonly errorBars: readonly ReadErrorBars[]
  /** Place of a point among all of its series, also those that are hidden: what belongs to single points goes by it. */
  placeOf(i: number): number
}

/** Names of the points. A point can have several, the outer ones shared with its neighbours. */
export interface Categories {
  readonly count: number
  /** 1 for plain lists; the outermost level is 0. */
  readonly levels: number
  text(i: number, level?: number): string
  /** Numbers of the innermost level, NaN for texts; null when there are no cells. */
  numbers(): Float64Array | null
  readonly format: string | undefined
  /** Format in which the axis shows numbers and dates, where it has one of its own. */
  readonly shown?: string
}

/** A chart whose titles have been read from their cells. */
export interface TitledChart extends CheckedChart {
  readonly title: string | null
  readonly xTitle: string
  readonly yTitle: string
}

export interface ChartData {
  readonly chart: TitledChart
  readonly series: readonly SeriesData[]
  readonly categories: Categories
  /** Points of the longest series. */
  readonly count: number
  /** Whether everything that was read is still as it was. */
  isCurrent(): boolean
  /** To be called when everything has been read: from then on changes are noticed. */
  watch(): void
}

const NUMBERED: Categories = {
  count: 0,
  levels: 1,
  text: i => valueText(i + 1, undefined),
  numbers: () => null,
  format: undefined,
}

/** Numbers or names of points, wherever they stand. */
type Points = Pick<ReadCells, 'count' | 'width' | 'height' | 'numbers' | 'format' | 'text' | 'placeOf'>

/** A chart's own values, read like the cells of a column, or of one for each level of names. */
const listed = ({ values, format, levels = 1 }: OwnValues): Points => ({
  count: values.length,
  width: levels,
  height: values.length / levels,
  numbers: Float64Array.from(values, value => (typeof value === 'number' ? value : Number.NaN)),
  format,
  text: i => formatValue(values[i] ?? null, format).text.trim(),
  placeOf: i => i,
})

/** Categories lie like the values do, down a column or along a row, unless they are a single row or column. */
function categoriesOf(cells: Points | null, valuesRunAlong: boolean): Categories {
  if (!cells || cells.count === 0) return NUMBERED
  const { width, height } = cells
  const along = width === 1 ? false : height === 1 || valuesRunAlong
  const across = along ? height : width
  const count = along ? width : height
  const levels = Math.min(MOST_LEVELS, across)
  // Of too many levels the innermost are shown.
  const first = across - levels
  const place = (i: number, level: number): number => (along ? (first + level) * count + i : i * across + first + level)
  return {
    count,
    levels,
    text: (i, level = levels - 1) => (i >= 0 && i < count ? cells.text(place(i, level)) : ''),
    numbers: () => {
      if (levels === 1) return cells.numbers
      return Float64Array.from({ length: count }, (_, i) => cells.numbers[place(i, levels - 1)]!)
    },
    format: cells.format,
  }
}

/** Cells of a name that are read. */
const LONGEST_NAME = 8

/** The texts of a name's cells, one after the other. */
function nameOf(cells: ReadCells | null): string {
  if (!cells) return ''
  const texts = Array.from({ length: Math.min(cells.count, LONGEST_NAME) }, (_, i) => cells.text(i))
  return texts.filter(text => text !== '').join(' ')
}

/** Points that a chart shows; the series beyond them are left out, as no picture has room for them. */
const MOST_POINTS = 8_000_000

/** Reads what a chart of the sheet `home` shows, as it is now. */
export function readChart(record: Chart, home: Sheet, theme: Theme): ChartData {
  const chart = checkedChart(record, theme)
  const sources = new Set<ReadCells>()
  /** Stamps of the sheets before anything was read of them. */
  const stamps = new Map<Sheet, number>()
  const missing: SheetRef[] = []
  const read = (ref: SheetRef | null, showsHidden = false): ReadCells | null => {
    const cells = readCells(home, ref, showsHidden)
    if (cells) {
      sources.add(cells)
      if (!stamps.has(cells.sheet)) stamps.set(cells.sheet, cells.sheet.stamp)
    } else if (ref) missing.push(ref)
    return cells
  }
  /** The lengths of error bars for the points that show; a single one is for all of them. */
  const lengths = (data: SheetRef | readonly number[] | null, points: Points): Float64Array | null => {
    const all = data && 'r1' in data ? read(data, true)?.numbers : data
    if (!all || all.length < 2) return all ? Float64Array.from(all) : null
    return Float64Array.from({ length: points.count }, (_, i) => all[points.placeOf(i)] ?? Number.NaN)
  }
  const pivot = pivotOf(home.wb, record)
  /** Categories of a PivotChart with the names of its report's outer fields. */
  const underOuter = (inner: Categories, ref: CheckedSeries['cat']): Categories => {
    const labels = pivot && ref && 'r1' in ref ? read(ref) : null
    if (!labels || !pivot || inner.levels > 1) return inner
    const outer = outerCells(labels.sheet, pivot, labels.ref).map(cells => read({ ...labels.ref, cells })!)
    if (outer.length === 0) return inner
    return {
      ...inner,
      levels: outer.length + 1,
      text: (i, level = outer.length) => (i < inner.count && outer[level]?.text(i)) || inner.text(i),
    }
  }
  const series: SeriesData[] = []
  let room = MOST_POINTS
  for (const checked of chart.series) {
    const points = (data: SheetRef | OwnValues | null): Points | null => {
      if (data && 'values' in data) return listed(data)
      return read(data, chart.showsHidden)
    }
    const cells = points(checked.val)
    if (!cells || cells.count > room) continue
    room -= cells.count
    // Names and titles show also while their cells are hidden.
    const name = typeof checked.name === 'string' ? checked.name : nameOf(read(checked.name, true))
    series.push({
      ...checked,
      name: name || `Series ${checked.place + 1}`,
      values: cells.numbers,
      format: cells.format,
      categories: underOuter(categoriesOf(points(checked.cat), cells.height === 1 && cells.width > 1), checked.cat),
      errorBars: checked.errorBars.map(bars => ({
        ...bars,
        plus: lengths(bars.plus, cells),
        minus: lengths(bars.minus, cells),
      })),
      placeOf: i => cells.placeOf(i),
    })
  }
  const textOf = (title: string | SheetRef | null): string =>
    typeof title === 'string' ? title : nameOf(read(title, true))
  const measured = chart.autoTitle && pivot ? valueName(pivot) : null
  const titles = {
    title: measured ?? (textOf(chart.title) || null),
    xTitle: textOf(chart.xTitle),
    yTitle: textOf(chart.yTitle),
  }
  const categories = series.find(one => one.categories !== NUMBERED)?.categories ?? NUMBERED
  return {
    chart: { ...chart, ...titles, autoTitle: chart.autoTitle && measured === null },
    series,
    categories,
    count: series.reduce((most, { values }) => Math.max(most, values.length), 0),
    // While formulas are left for later, the picture waits for them.
    isCurrent: () =>
      home.wb.left !== null ||
      ([...sources].every(cells => cells.isCurrent()) && !missing.some(ref => readCells(home, ref))),
    // What was computed for the later cells can have changed the earlier ones: then all are read once more.
    watch: () => {
      for (const cells of sources) if (stamps.get(cells.sheet) === cells.sheet.stamp) cells.watch()
    },
  }
}

/** The colour of a bar: its own, or that of its series. */
export const colorAt = ({ pointColors, placeOf, color }: SeriesData, i: number): string =>
  (pointColors.length > 0 && pointColors[placeOf(i)]) || color

/** X values of a series; counted from 1 where the cells hold none. */
export function xValues({ categories, values }: SeriesData): Float64Array {
  const numbers = categories.numbers()
  if (numbers?.some(x => !Number.isNaN(x))) return numbers
  return Float64Array.from(values, (_, i) => i + 1)
}

/** Categories whose numbers and dates show in another format. */
export function shownIn(categories: Categories, format: string | null): Categories {
  if (format === null || categories.count === 0) return categories
  const last = categories.levels - 1
  const numbers = categories.numbers()
  return {
    ...categories,
    shown: format,
    text: (i, level = last) => {
      const value = level === last ? (numbers?.[i] ?? Number.NaN) : Number.NaN
      return Number.isNaN(value) ? categories.text(i, level) : formatValue(value, format).text.trim()
    },
  }
}
