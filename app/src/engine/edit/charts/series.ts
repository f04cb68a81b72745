// Series from blocks of cells: which rows and columns are names, and which way the series run. What the headings are is
// known where lists are.
import { isYearInRow, MAX_ROWS, numbersFrom, overlaps } from '../../core/index.ts'
import { rectAround } from '../../core/rects.ts'
import { checkedRef } from '../../drawing/chart/checked-references.ts'
import type { RangeSeries } from '../../drawing/chart/new-chart.ts'
import type { Chart, ChartSeries, ChartType } from '../../drawing/records.ts'
import { isDateFormat, showsDays } from '../../format/index.ts'
import { someNode } from '../../parser/index.ts'
import type { Node, Rect, SheetRef } from '../../types.ts'
import { pointReferences } from '../../workbook/chart-references.ts'
import { readsOwn } from '../../workbook/formula-references.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import { tieToArrays } from '../../workbook/spilled-references.ts'
import { headingsIn } from '../lists/headings.ts'

/** As many as files can have. */
export const MOST_SERIES = 255
/** Series whose names make a title. */
const FEW_NAMES = 3
/** Rows in which names are looked for; lists don't begin with thousands of numbers and go on with names. */
const ROWS_LOOKED_AT = 5000

export interface SeriesOptions {
  /** Series run along rows; absent to decide by the block's shape. */
  byRows?: boolean | undefined
  type?: ChartType | undefined
  sub?: string | undefined
}

const isText = (sheet: Sheet, r: number, c: number): boolean => {
  const value = sheet.getValue(r, c)
  return typeof value === 'string' && value !== ''
}
const isNumber = (sheet: Sheet, r: number, c: number): boolean => typeof sheet.getValue(r, c) === 'number'
const isDate = (sheet: Sheet, r: number, c: number): boolean =>
  isNumber(sheet, r, c) && isDateFormat(sheet.getStyle(r, c).numFmt)
const isDay = (sheet: Sheet, r: number, c: number): boolean =>
  isNumber(sheet, r, c) && showsDays(sheet.getStyle(r, c).numFmt)
const isBlank = (sheet: Sheet, r: number, c: number): boolean => {
  const value = sheet.getValue(r, c)
  return value === null || value === ''
}

/** The rows that name the columns of a block, and the first one below them. */
interface Names {
  readonly top: number
  readonly first: number
}

/** Whether the first row can't be points: it has texts over numbers, or stands above names with a free corner. */
function isNoRecord(sheet: Sheet, { r1, c1, r2, c2 }: Rect): boolean {
  if (r1 === r2) return false
  const first = c1 === c2 ? c1 : c1 + 1
  const columns = Array.from({ length: c2 - first + 1 }, (_, i) => first + i)
  if (columns.some(c => isText(sheet, r1, c))) return true
  return c1 < c2 && isBlank(sheet, r1, c1) && columns.every(c => isNumber(sheet, r1, c)) && isText(sheet, r1 + 1, c1)
}

/** The rows that name the columns; null when all are points. Titles above them belong to neither. */
function namesOf(sheet: Sheet, area: Rect): Names | null {
  const { first, names, hasHeader } = headingsIn(sheet, area)
  if (hasHeader) return { top: names, first }
  return isNoRecord(sheet, area) ? { top: area.r1, first: area.r1 + 1 } : null
}

/** Whether a column counts years, one after the other, or its rows: days, weeks or numbers from 0 or 1 on. */
export function countsRows(sheet: Sheet, c: number, r1: number, last: number): boolean {
  const r2 = Math.min(last, r1 + ROWS_LOOKED_AT)
  if (r2 - r1 < 1) return false
  const first = sheet.getValue(r1, c)
  const second = sheet.getValue(r1 + 1, c)
  if (typeof first !== 'number' || typeof second !== 'number') return false
  const step = second - first
  for (let r = r1; r <= r2; r++) if (sheet.getValue(r, c) !== first + (r - r1) * step) return false
  if (isYearInRow(first) && isYearInRow(first + (r2 - r1) * step)) return Math.abs(step) === 1
  return step === 1 && (first === 0 || first === 1) && r2 - r1 > 1
}

/** Functions that count or add up what fits a cell. */
const FITTING = /^(COUNT|SUM|AVERAGE|MAX|MIN)IFS?$/

/** Whether the formulas beside a cell count or add up what fits it, such as the students with a grade. */
function isCounted(sheet: Sheet, r: number, column: number, last: number): boolean {
  for (let c = column + 1; c <= last; c++) {
    const counts = (node: Node): boolean =>
      node.t === 'fn' &&
      FITTING.test(node.name) &&
      node.args.slice(1).some(tree => readsOwn({ sheet, r, c, tree }, column))
    const f = sheet.getCell(r, c)?.f
    if (f && someNode(f, counts)) return true
  }
  return false
}

/** How many columns at the left name the rows; the last column is always one of numbers. */
function labelColumns(sheet: Sheet, area: Rect, names: Names | null, type: ChartType | undefined): number {
  const { r1, c1, r2, c2 } = area
  if (c1 === c2) return 0
  if (type === 'scatter') return 1
  const top = names?.first ?? r1
  const bottom = Math.min(r2, top + ROWS_LOOKED_AT)
  const labelsIn = (c: number): { some: boolean; all: boolean } => {
    let some = false
    let all = true
    for (let r = top; r <= bottom; r++) {
      const isName = isText(sheet, r, c) || isDate(sheet, r, c)
      some ||= isName
      all &&= isName || isBlank(sheet, r, c)
    }
    return { some, all: all && some }
  }
  const first = labelsIn(c1)
  if (!first.some) {
    const areNames = (names && isBlank(sheet, names.top, c1)) || countsRows(sheet, c1, top, r2)
    return areNames || isCounted(sheet, top, c1, c2) ? 1 : 0
  }
  // Further columns of nothing but names tell the categories apart within those of the first.
  let count = 1
  while (first.all && c1 + count < c2 && labelsIn(c1 + count).all && !isDate(sheet, top, c1 + count)) count++
  return count
}

/** What tells amounts of one kind from those of another: a percent sign, a currency, hours. */
export function unitOf(format: string | undefined): string {
  if (!format || format === 'General') return ''
  if (isDateFormat(format)) return 'time'
  return format.includes('%') ? '%' : (/[$€£¥₹₩₽]|\[\$[^\]-]+|"[^"]*\p{L}[^"]*"/u.exec(format)?.[0] ?? '')
}

/** Whether series run along rows: each has amounts of one kind, and there are fewer of them than points. */
function alongRows(sheet: Sheet, { r1, c1, r2, c2 }: Rect): boolean {
  const unitAt = (r: number, c: number): string => unitOf(sheet.getStyle(r, c).numFmt)
  const differs = (units: readonly string[]): boolean => new Set(units).size > 1
  const across = differs(numbersFrom(c1, Math.min(c2, c1 + MOST_SERIES)).map(c => unitAt(r1, c)))
  const down = differs(numbersFrom(r1, Math.min(r2, r1 + MOST_SERIES)).map(r => unitAt(r, c1)))
  return across === down ? c2 - c1 > r2 - r1 : down
}

const hasNumbers = (sheet: Sheet, rect: Rect): boolean => {
  let found = false
  sheet.eachValue(rect, value => {
    found = typeof value === 'number'
    return found
  })
  return found
}

/** What a chart has of some series: as many as it can, and a title made of the names of a few. */
function shownOf(sheet: Sheet, all: readonly ChartSeries[], byRows: boolean): RangeSeries {
  const series = all.slice(0, MOST_SERIES)
  tieToArrays(sheet, series.flatMap(pointReferences))
  const title = series.length <= FEW_NAMES && series.every(({ name }) => name) ? 'auto' : null
  return { series, byRows, title, leftOut: all.length - series.length }
}

/**
 * What a histogram counts. The columns of one kind, such as the five parts of each sample, are one series: as several
 * ones all but the first would be missing.
 */
function counted(sheet: Sheet, series: ChartSeries[]): ChartSeries[] {
  const values = series.flatMap(({ val }) => (val ? [val] : []))
  if (values.length < 2) return series
  const whole = rectAround(values)
  const kinds = new Set(series.map(({ name }) => (name && 'r1' in name ? kindOfHeading(sheet, name) : '')))
  const isBlock = values.reduce((sum, val) => sum + areaOf(val), 0) === areaOf(whole)
  return kinds.size === 1 && isBlock ? [{ name: null, cat: null, val: whole }] : series
}

/** The series of a block, or those of its rows or columns that are meant. */
function allSeries(
  sheet: Sheet,
  rect: Rect,
  { type, sub, byRows: wanted }: SeriesOptions,
  isMeant: (line: Rect) => boolean = () => true,
): { series: ChartSeries[]; byRows: boolean } {
  const area = { ...rect, r2: Math.min(rect.r2, MAX_ROWS - 1) }
  const names = namesOf(sheet, area)
  const labels = labelColumns(sheet, area, names, type)
  const top = names?.first ?? area.r1
  const left = area.c1 + labels
  const data: Rect = { r1: top, c1: left, r2: area.r2, c2: area.c2 }
  const rows = data.r2 - data.r1 + 1
  const columns = data.c2 - data.c1 + 1
  const byRows = type === 'scatter' ? false : (wanted ?? alongRows(sheet, data))
  const across = names && { r1: names.top, c1: left, r2: names.first - 1, c2: area.c2 }
  // A name may be merged over several rows of names.
  const nameOf = (c: number): SheetRef | null =>
    across && { ...across, r1: sheet.mergeAt(across.r1, c)?.r1 ?? across.r1, c1: c, c2: c }
  const down: SheetRef | null = labels > 0 ? { r1: top, c1: area.c1, r2: area.r2, c2: left - 1 } : null
  // Columns that hold only words beside those with numbers are no series.
  const lines = Array.from({ length: Math.min(byRows ? rows : columns, 4 * MOST_SERIES) }, (_, i) =>
    byRows ? { ...data, r1: top + i, r2: top + i } : { ...data, c1: left + i, c2: left + i },
  )
  const meant = lines.filter(isMeant)
  const numeric = meant.filter(line => hasNumbers(sheet, line))
  // Days beside amounts would make these look like nothing. In a timeline they are where the bars begin.
  const amounts = numeric.filter(line => !isDay(sheet, line.r1, line.c1))
  const isTimeline = type === 'bar' && sub === 'stacked' && amounts.length === 1
  const starts = isTimeline ? numeric.filter(line => !amounts.includes(line)).slice(0, 1) : []
  const shown = [[...starts, ...amounts], numeric, meant].find(list => list.length > 0) ?? []
  const series = shown.map((val): ChartSeries => {
    const [name, cat] = byRows
      ? [down && { ...down, r1: val.r1, r2: val.r1 }, across && { ...across, r2: across.r1 }]
      : [nameOf(val.c1), down && { ...down }]
    return { name, cat, val }
  })
  return { series: type === 'histogram' ? counted(sheet, series) : series, byRows }
}

/** The series of a block of cells, as references on its sheet. */
export function seriesFromRange(sheet: Sheet, rect: Rect, options: SeriesOptions = {}): RangeSeries {
  const { series, byRows } = allSeries(sheet, rect, options)
  return shownOf(sheet, series, byRows)
}

// ---- several blocks ----

const shareRows = ([first, ...others]: readonly Rect[]): boolean =>
  others.every(({ r1, r2 }) => r1 === first!.r1 && r2 === first!.r2)
const shareColumns = ([first, ...others]: readonly Rect[]): boolean =>
  others.every(({ c1, c2 }) => c1 === first!.c1 && c2 === first!.c2)

/** The heading of a column, without the numbers that tell it from others of its kind. */
const kindOfHeading = (sheet: Sheet, { r1, c1 }: Rect): string => {
  const value = sheet.getValue(r1, c1)
  return typeof value === 'string' ? value.replace(/[\d\s_.-]+/g, '').toLowerCase() : ''
}

/** Whether the numbers of a block's first column never fall, as times do. */
function rises(sheet: Sheet, { r1, c1, r2 }: Rect): boolean {
  let last = Number.NEGATIVE_INFINITY
  for (let r = r1; r <= Math.min(r2, r1 + ROWS_LOOKED_AT); r++) {
    const value = sheet.getValue(r, c1)
    if (typeof value !== 'number') continue
    if (value < last) return false
    last = value
  }
  return Number.isFinite(last)
}

/**
 * The series of blocks of which each has X values of its own in its first column, such as two runs of a measurement.
 * Null when they share those of the first block.
 */
function seriesOfRuns(sheet: Sheet, ranges: readonly Rect[]): ChartSeries[] | null {
  const [first] = ranges
  const hasPoints = ({ c1, ...rows }: Rect): boolean => c1 < rows.c2 && hasNumbers(sheet, { ...rows, c1, c2: c1 })
  if (ranges.length < 2 || !ranges.every(hasPoints)) return null
  const heading = kindOfHeading(sheet, first!)
  const hasOwn = (range: Rect): boolean =>
    (heading !== '' && kindOfHeading(sheet, range) === heading) || (rises(sheet, first!) && rises(sheet, range))
  if (shareRows(ranges) && !ranges.slice(1).every(hasOwn)) return null
  return ranges.flatMap(range => allSeries(sheet, range, { type: 'scatter' }).series)
}

/** The records of two selected blocks of which the upper one has only their headings; null for others. */
function recordsBelow(sheet: Sheet, ranges: readonly Rect[]): Rect | null {
  const [names, records] = ranges.toSorted((a, b) => a.r1 - b.r1)
  if (ranges.length !== 2 || records!.r1 === records!.r2 || records!.c1 === records!.c2) return null
  return namesOf(sheet, rectAround(ranges))?.first === names!.r2 + 1 ? records! : null
}

/**
 * The series of several selected blocks that lie beside or below each other, such as the first column of a
 * table and its fourth. Points by two numbers may also come from blocks that lie anywhere. Null when a
 * chart can't show them together.
 */
export function seriesFromRanges(
  sheet: Sheet,
  ranges: readonly Rect[],
  options: SeriesOptions = {},
): RangeSeries | null {
  if (ranges.length === 1) return seriesFromRange(sheet, ranges[0]!, options)
  const runs = options.type === 'scatter' ? seriesOfRuns(sheet, ranges) : null
  if (runs) return shownOf(sheet, runs, false)
  const areBeside = shareRows(ranges)
  if (!areBeside && !shareColumns(ranges)) return null
  const around = rectAround(ranges)
  const isChosen = (line: Rect): boolean => ranges.some(range => overlaps(range, line))
  const records = areBeside ? null : recordsBelow(sheet, ranges)
  const areRows = records ? (options.byRows ?? alongRows(sheet, { ...records, c1: records.c1 + 1 })) : !areBeside
  const { series, byRows } = allSeries(sheet, around, { ...options, byRows: areRows }, isChosen)
  if (records && !byRows) {
    // Rows between the headings and the records, such as one of prices, were not meant.
    for (const { cat, val } of series) for (const ref of [cat, val]) if (ref && 'r1' in ref) ref.r1 = records.r1
  }
  if (areBeside) {
    // Names that lie between the blocks were not meant.
    const left = ranges.find(({ c1 }) => c1 === around.c1)!
    for (const { cat } of series) if (cat) cat.c2 = Math.min(cat.c2, left.c2)
  }
  return shownOf(sheet, series, byRows)
}

// ---- of a chart that is there ----

/** The series of a block for a chart on the sheet `home`, which may be another one; null when its sheet is gone. */
export function seriesOfSource(home: Sheet, range: SheetRef, options: SeriesOptions): RangeSeries | null {
  const { s = null } = range
  const source = s === null || s === home.uid ? home : home.wb.sheetByUid(s)
  if (!source) return null
  const made = seriesFromRange(source, range, options)
  if (source === home) return made
  for (const { name, cat, val } of made.series) for (const ref of [name, cat, val]) if (ref && 'r1' in ref) ref.s = s
  return made
}

/** Whether the series of a chart run along rows. */
export function runsByRows({ series }: Pick<Chart, 'series'>): boolean {
  const val = checkedRef(series[0]?.val)
  return series.length > 1 && val !== null && val.r1 === val.r2
}

const areaOf = ({ r1, c1, r2, c2 }: Rect): number => (r2 - r1 + 1) * (c2 - c1 + 1)

/** The rectangle that two blocks fill, except for a corner between names and categories; null when they fill none. */
function joined(a: SheetRef, b: SheetRef): SheetRef | null {
  if ((a.s ?? null) !== (b.s ?? null) || a.cells || b.cells) return null
  const whole = { s: a.s ?? null, ...rectAround([a, b]) }
  if (overlaps(a, b)) return [a, b].some(one => areaOf(one) === areaOf(whole)) ? whole : null
  return areaOf(a) + areaOf(b) >= areaOf(whole) - 1 ? whole : null
}

/** Blocks as people select them: the one of names or categories with the corner between these, so that all are as long. */
function withCorner(blocks: readonly SheetRef[]): SheetRef[] {
  const { r1, c1 } = rectAround(blocks)
  const endAlike = (side: 'r2' | 'c2'): boolean => blocks.every(block => block[side] === blocks[0]![side])
  const areBeside = endAlike('r2')
  const areBelow = endAlike('c2')
  return blocks.map(block => {
    if (areBeside && block.c1 === c1 && block.r1 === r1 + 1) return { ...block, r1 }
    if (areBelow && block.r1 === r1 && block.c1 === c1 + 1) return { ...block, c1 }
    return block
  })
}

/**
 * The blocks of cells that a chart shows: the one it was made from, or for charts of several blocks and those of other
 * programs the rectangles that the cells of its series fill.
 */
export function sourceBlocks(chart: Chart): SheetRef[] {
  const own = checkedRef(chart.range)
  if (own) return [own]
  const list = Array.isArray(chart.series) ? chart.series : []
  const blocks: SheetRef[] = []
  for (const { name, cat, val } of list) {
    // What belongs to one series comes together first.
    for (const ref of [cat, val, name].map(checkedRef)) {
      let block = ref
      for (let i = 0; block && i < blocks.length; i++) {
        const both = joined(blocks[i]!, block)
        if (!both) continue
        blocks.splice(i, 1)
        block = both
        i = -1
      }
      if (block) blocks.push(block)
    }
  }
  return blocks.length > 1 ? withCorner(blocks) : blocks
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
  const block = { ...rectAround(cells), s: first.s }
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
