// Series from a block of cells: which rows and columns are names, and which way the series run.
import { MAX_ROWS, overlaps } from '../../core/index.ts'
import { isDateFormat } from '../../format/index.ts'
import type { Rect, SheetRef } from '../../types.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import type { Chart, ChartSeries, ChartType } from '../records.ts'
import { checkedRef } from './checked-references.ts'

const MOST_SERIES = 50
/** Series whose names make a title. */
const FEW_NAMES = 3
/** Rows in which names are looked for; lists don't begin with thousands of numbers and go on with names. */
const ROWS_LOOKED_AT = 5000

export interface SeriesOptions {
  /** Series run along rows; absent to decide by the block's shape. */
  byRows?: boolean | undefined
  type?: ChartType | undefined
}
export interface RangeSeries {
  series: ChartSeries[]
  byRows: boolean
  /** Title of a chart of them: made from their names when these are few. */
  title: 'auto' | null
}

const isText = (sheet: Sheet, r: number, c: number): boolean => {
  const value = sheet.getValue(r, c)
  return typeof value === 'string' && value !== ''
}
const isNumber = (sheet: Sheet, r: number, c: number): boolean => typeof sheet.getValue(r, c) === 'number'
const isDate = (sheet: Sheet, r: number, c: number): boolean =>
  isNumber(sheet, r, c) && isDateFormat(sheet.getStyle(r, c).numFmt)
const isBlank = (sheet: Sheet, r: number, c: number): boolean => {
  const value = sheet.getValue(r, c)
  return value === null || value === ''
}

/** Whether the first row names the columns. */
function hasHeader(sheet: Sheet, { r1, c1, r2, c2 }: Rect): boolean {
  if (r1 === r2) return false
  const first = c1 === c2 ? c1 : c1 + 1
  const columns = Array.from({ length: c2 - first + 1 }, (_, i) => first + i)
  if (columns.some(c => isText(sheet, r1, c))) return true
  if (c1 === c2) return false
  // Years or dates over the columns of a table whose corner is free.
  return (
    (isBlank(sheet, r1, c1) && columns.every(c => isNumber(sheet, r1, c)) && isText(sheet, r1 + 1, c1)) ||
    columns.every(c => isDate(sheet, r1, c) && !isDate(sheet, r1 + 1, c))
  )
}

/** Whether a column counts years, one after the other, or its rows: days, weeks or numbers from 0 or 1 on. */
function countsRows(sheet: Sheet, c: number, r1: number, r2: number): boolean {
  if (r2 - r1 < 1 || r2 - r1 > ROWS_LOOKED_AT) return false
  const first = sheet.getValue(r1, c)
  const second = sheet.getValue(r1 + 1, c)
  if (typeof first !== 'number' || typeof second !== 'number') return false
  const step = second - first
  for (let r = r1; r <= r2; r++) if (sheet.getValue(r, c) !== first + (r - r1) * step) return false
  const isYear = (year: number): boolean => Number.isInteger(year) && year >= 1700 && year <= 2200
  if (isYear(first) && isYear(first + (r2 - r1) * step)) return Math.abs(step) === 1
  return step === 1 && (first === 0 || first === 1) && r2 - r1 > 1
}

/** How many columns at the left name the rows; the last column is always one of numbers. */
function labelColumns(sheet: Sheet, { r1, c1, r2, c2 }: Rect, header: boolean, type: ChartType | undefined): number {
  if (c1 === c2) return 0
  if (type === 'scatter') return 1
  const top = header ? r1 + 1 : r1
  const bottom = Math.min(r2, top + ROWS_LOOKED_AT)
  const names = (c: number): { some: boolean; all: boolean } => {
    let some = false
    let all = true
    for (let r = top; r <= bottom; r++) {
      const isName = isText(sheet, r, c) || isDate(sheet, r, c)
      some ||= isName
      all &&= isName || isBlank(sheet, r, c)
    }
    return { some, all: all && some }
  }
  const first = names(c1)
  if (!first.some) return (header && isBlank(sheet, r1, c1)) || countsRows(sheet, c1, top, r2) ? 1 : 0
  // Further columns of nothing but names tell the categories apart within those of the first.
  let count = 1
  while (first.all && c1 + count < c2 && names(c1 + count).all && !isDate(sheet, top, c1 + count)) count++
  return count
}

const cell = (r: number, c: number): SheetRef => ({ r1: r, c1: c, r2: r, c2: c })

const hasNumbers = (sheet: Sheet, rect: Rect): boolean => {
  let found = false
  sheet.eachValue(rect, value => {
    found = typeof value === 'number'
    return found
  })
  return found
}

/** The names of a few series make a title; others have none. */
const titleFor = (series: readonly ChartSeries[]): 'auto' | null =>
  series.length <= FEW_NAMES && series.every(({ name }) => name) ? 'auto' : null

/** The series of a block of cells, as references on its sheet. */
export function seriesFromRange(sheet: Sheet, rect: Rect, options: SeriesOptions = {}): RangeSeries {
  const { type } = options
  const area = { ...rect, r2: Math.min(rect.r2, MAX_ROWS - 1) }
  const header = hasHeader(sheet, area)
  const labels = labelColumns(sheet, area, header, type)
  const top = header ? area.r1 + 1 : area.r1
  const left = area.c1 + labels
  const data: Rect = { r1: top, c1: left, r2: area.r2, c2: area.c2 }
  const rows = data.r2 - data.r1 + 1
  const columns = data.c2 - data.c1 + 1
  const byRows = type === 'scatter' ? false : (options.byRows ?? columns > rows)
  const across: SheetRef | null = header ? { r1: area.r1, c1: left, r2: area.r1, c2: area.c2 } : null
  const down: SheetRef | null = labels > 0 ? { r1: top, c1: area.c1, r2: area.r2, c2: left - 1 } : null
  const series: ChartSeries[] = []
  const add = (name: SheetRef | null, cat: SheetRef | null, val: SheetRef): void => {
    series.push({ name: name && { ...name }, cat: cat && { ...cat }, val })
  }
  // Columns that hold only words beside those with numbers are no series.
  const lines = Array.from({ length: Math.min(byRows ? rows : columns, 4 * MOST_SERIES) }, (_, i) =>
    byRows ? { ...data, r1: top + i, r2: top + i } : { ...data, c1: left + i, c2: left + i },
  )
  const numeric = lines.filter(line => hasNumbers(sheet, line))
  // Dates beside amounts would make these look like nothing.
  const amounts = numeric.filter(line => !isDate(sheet, line.r1, line.c1))
  const shown = [amounts, numeric, lines].find(list => list.length > 0) ?? []
  for (const line of shown.slice(0, MOST_SERIES)) {
    if (byRows) add(down && { ...down, r1: line.r1, r2: line.r1 }, across, line)
    else add(header ? cell(area.r1, line.c1) : null, down, line)
  }
  return { series, byRows, title: titleFor(series) }
}

/** The series of a block for a chart on the sheet `home`, which may be another one; none when its sheet is gone. */
export function seriesOfSource(home: Sheet, range: SheetRef, options: SeriesOptions): ChartSeries[] | null {
  const { s = null } = range
  const source = s === null || s === home.uid ? home : home.wb.sheetByUid(s)
  if (!source) return null
  const { series } = seriesFromRange(source, range, options)
  if (source === home) return series
  for (const { name, cat, val } of series) for (const ref of [name, cat, val]) if (ref && 'r1' in ref) ref.s = s
  return series
}

/** The smallest block that holds some others. */
export const blockAround = (ranges: readonly Rect[]): Rect =>
  ranges.reduce((all, range) => ({
    r1: Math.min(all.r1, range.r1),
    c1: Math.min(all.c1, range.c1),
    r2: Math.max(all.r2, range.r2),
    c2: Math.max(all.c2, range.c2),
  }))

/**
 * The series of several selected blocks that lie beside or below each other, such as the first column of a table and
 * its fourth. Null when they share neither their rows nor their columns.
 */
export function seriesFromRanges(
  sheet: Sheet,
  ranges: readonly Rect[],
  options: SeriesOptions = {},
): RangeSeries | null {
  const first = ranges[0]!
  if (ranges.length === 1) return seriesFromRange(sheet, first, options)
  const areBeside = ranges.every(({ r1, r2 }) => r1 === first.r1 && r2 === first.r2)
  if (!areBeside && !ranges.every(({ c1, c2 }) => c1 === first.c1 && c2 === first.c2)) return null
  const around = blockAround(ranges)
  const { series, byRows } = seriesFromRange(sheet, around, { ...options, byRows: !areBeside })
  const isChosen = (ref: Rect | null | undefined): boolean => !!ref && ranges.some(range => overlaps(range, ref))
  const chosen = series.filter(({ val }) => isChosen(val))
  if (areBeside) {
    // Names that lie between the blocks were not meant.
    const left = ranges.find(({ c1 }) => c1 === around.c1)!
    for (const { cat } of chosen) if (cat) cat.c2 = Math.min(cat.c2, left.c2)
  }
  return { series: chosen, byRows, title: titleFor(chosen) }
}

/** Whether the series of a chart run along rows. */
export function runsByRows({ series }: Pick<Chart, 'series'>): boolean {
  const val = checkedRef(series[0]?.val)
  return series.length > 1 && val !== null && val.r1 === val.r2
}

/**
 * The block that a chart shows: the one it was made from, or for charts from other programs the rectangle that
 * the cells of its series fill. Null when they fill none.
 */
export function sourceRange(chart: Chart): SheetRef | null {
  const own = checkedRef(chart.range)
  if (own) return own
  const list = Array.isArray(chart.series) ? chart.series : []
  const refs = list.flatMap(({ name, cat, val }) => [checkedRef(name), checkedRef(cat), checkedRef(val)])
  const cells = refs.filter(ref => ref !== null)
  const [first] = cells
  if (!first || cells.some(ref => ref.cells || (ref.s ?? null) !== (first.s ?? null))) return null
  const block = { ...blockAround(cells), s: first.s }
  // Every value of the block must belong to a series, else switching would bring in other cells.
  const filled = new Set(cells.map(({ r1, c1, r2, c2 }) => `${r1},${c1},${r2},${c2}`))
  const sizes = [...filled].map(key => {
    const [r1 = 0, c1 = 0, r2 = 0, c2 = 0] = key.split(',').map(Number)
    return (r2 - r1 + 1) * (c2 - c1 + 1)
  })
  const size = sizes.reduce((sum, count) => sum + count, 0)
  const whole = (block.r2 - block.r1 + 1) * (block.c2 - block.c1 + 1)
  // The corner between names and categories stays empty.
  return size === whole || size === whole - 1 ? block : null
}
