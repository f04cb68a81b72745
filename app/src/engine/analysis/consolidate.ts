// Consolidate: values of several ranges that stand at the same place, or under the same labels, come to one.
import { foldCase, isErr, numbersFrom, numToText } from '../core/index.ts'
import { FNS, type FunctionKey } from '../edit/lists/subtotals.ts'
import { isDateFormat, summaryFormat, typedNumber } from '../format/index.ts'
import { addSized, amountOf, emptySum, meanOf, type SizedSum, squaredDeviations } from '../functions/stats/sums.ts'
import type { CellValue, SheetRect } from '../types.ts'
import { formatAt, formatOfAll, PLAIN } from '../workbook/formats-of-cells.ts'
import type { CellPos } from '../workbook/selection.ts'
import type { Sheet } from '../workbook/sheet.ts'

export const CONSOLIDATE_FNS: readonly (typeof FNS)[number][] = FNS.slice(0, 7)

const total = (numbers: readonly number[]): SizedSum => addSized(emptySum(), numbers, 0, numbers.length)
const sum = (numbers: readonly number[]): number => {
  const all = total(numbers)
  return amountOf(all, all.sum)
}
const deviation = (numbers: readonly number[], from: number): number | null =>
  numbers.length > from ? squaredDeviations(numbers) / (numbers.length - from) : null
const root = (n: number | null): number | null => (n === null ? null : Math.sqrt(n))

/** What numbers come to; null when they are too few. */
const SUMMARIES: { readonly [key in Exclude<FunctionKey, 'count'>]: (numbers: readonly number[]) => number | null } = {
  sum,
  countNums: numbers => numbers.length,
  average: numbers => (numbers.length > 0 ? meanOf(total(numbers), numbers.length) : null),
  max: numbers => numbers.reduce<number | null>((most, n) => Math.max(most ?? n, n), null),
  min: numbers => numbers.reduce<number | null>((least, n) => Math.min(least ?? n, n), null),
  product: numbers => (numbers.length > 0 ? numbers.reduce((all, n) => all * n, 1) : null),
  var: numbers => deviation(numbers, 1),
  varp: numbers => deviation(numbers, 0),
  stdev: numbers => root(deviation(numbers, 1)),
  stdevp: numbers => root(deviation(numbers, 0)),
}

/** What some values come to: only numbers take part, except in the count of all that is not empty. */
export function agg(key: FunctionKey, values: readonly CellValue[]): number | null {
  if (key === 'count') return values.filter(value => value !== null && value !== '').length
  return SUMMARIES[key](values.filter(value => typeof value === 'number'))
}

export interface ConsolidateOptions {
  fn: FunctionKey
  /** Ranges have labels in their first row, or their first column, by which values are matched. */
  topRow: boolean
  leftColumn: boolean
}

/** A cell to write; a format only where the sources have one. */
export interface ConsolidatedCell extends CellPos {
  value: CellValue
  numFmt?: string | undefined
}

/** What some values stand under: a name, a number or a day. */
interface Label {
  /** Tells it from others. Letter case doesn't, as in formulas and filters, nor does the way a day is shown. */
  key: string
  value: CellValue
  numFmt: string | undefined
}

function labelAt(sheet: Sheet, r: number, c: number): Label {
  const value = sheet.getValue(r, c)
  const { numFmt } = sheet.getStyle(r, c)
  if (typeof value !== 'number') return { key: foldCase(String(value ?? '')), value: value ?? '', numFmt: undefined }
  return { key: isDateFormat(numFmt) ? typedNumber(value, numFmt) : numToText(value), value, numFmt }
}

interface Gathered {
  values: CellValue[]
  /** The formats of the numbers among them; null for General. */
  formats: (string | null)[]
}
const NOTHING: Gathered = { values: [], formats: [] }

/** The values of all ranges, by the names of their rows and columns, in the order in which these come first. */
interface Table {
  /** Labels are written as they stand where they come first; null without one. */
  columns: Map<string, Label | null>
  rows: Map<string, { label: Label | null; cells: Map<string, Gathered> }>
}

function gather(ranges: readonly SheetRect[], { topRow, leftColumn }: ConsolidateOptions): Table {
  const table: Table = { columns: new Map(), rows: new Map() }
  for (const { sheet, r1, c1, r2, c2 } of ranges) {
    const [top, left] = [r1 + Number(topRow), c1 + Number(leftColumn)]
    const names = numbersFrom(left, c2).map((c, i) => {
      const label = topRow ? labelAt(sheet, r1, c) : null
      const name = label?.key ?? String(i)
      // A range without records brings no columns.
      if (r2 >= top && !table.columns.has(name)) table.columns.set(name, label)
      return name
    })
    for (let r = top; r <= r2; r++) {
      const label = leftColumn ? labelAt(sheet, r, c1) : null
      const name = label?.key ?? String(r - top)
      const { cells } = table.rows.get(name) ?? { cells: new Map<string, Gathered>() }
      if (!table.rows.has(name)) table.rows.set(name, { label, cells })
      for (const [i, column] of names.entries()) gatherCell(cells, column, sheet, r, left + i)
    }
  }
  return table
}

function gatherCell(cells: Map<string, Gathered>, column: string, sheet: Sheet, r: number, c: number): void {
  const gathered = cells.get(column) ?? { values: [], formats: [] }
  cells.set(column, gathered)
  const value = sheet.getValue(r, c)
  gathered.values.push(value)
  if (typeof value === 'number') gathered.formats.push(formatAt(sheet, r, c) ?? PLAIN)
}

/** What some values come to, for a cell that holds something `before`; null where that stays. */
function resultOf(
  { values, formats }: Gathered,
  fn: FunctionKey,
  before: CellValue,
): Omit<ConsolidatedCell, keyof CellPos> | null {
  // Where no range has both labels, an earlier summary may have left a number.
  if (values.length === 0) return typeof before === 'number' ? { value: null } : null
  if (fn === 'count' || fn === 'countNums') return { value: agg(fn, values) }
  // Names beside the numbers have no sum: those that stand at the result already are its own.
  const isName = (value: CellValue): boolean => typeof value === 'string' && value !== ''
  if (values.some(isName) && !values.some(value => typeof value === 'number'))
    return typeof before === 'string' ? null : { value: null }
  // As in a formula, what lacks an amount is no total.
  const value = values.find(isErr) ?? agg(fn, values)
  return { value, numFmt: summaryFormat(fn, formatOfAll(formats)) ?? undefined }
}

/** What the values of some ranges come to, as cells to write from a place on. Nothing is changed. */
export function consolidated(
  ranges: readonly SheetRect[],
  { sheet, r: r0, c: c0 }: CellPos & { sheet: Sheet },
  options: ConsolidateOptions,
): ConsolidatedCell[] {
  const { columns, rows } = gather(ranges, options)
  const [top, left] = [r0 + Number(options.topRow), c0 + Number(options.leftColumn)]
  const labelled = (r: number, c: number, label: Label | null): ConsolidatedCell[] =>
    label ? [{ r, c, value: label.value, numFmt: label.numFmt }] : []
  const headings = [...columns.values()].flatMap((label, i) => labelled(r0, left + i, label))
  const records = [...rows.values()].flatMap(({ label, cells }, i) => {
    const results = [...columns.keys()].flatMap((name, k): ConsolidatedCell[] => {
      const at = { r: top + i, c: left + k }
      const result = resultOf(cells.get(name) ?? NOTHING, options.fn, sheet.getValue(at.r, at.c))
      return result ? [{ ...at, ...result }] : []
    })
    return [...labelled(top + i, c0, label), ...results]
  })
  return [...headings, ...records]
}
