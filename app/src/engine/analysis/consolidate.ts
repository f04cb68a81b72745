// Consolidate: values of several ranges that stand at the same place, or under the same labels, come to one.
import { foldCase, isErr, numToText } from '../core/index.ts'
import { FNS, type FunctionKey } from '../edit/lists/subtotals.ts'
import { isDateFormat, summaryFormat, typedNumber } from '../format/index.ts'
import { addSized, amountOf, emptySum, meanOf, type SizedSum, squaredDeviations } from '../functions/stats/sums.ts'
import type { CellValue, SheetRect } from '../types.ts'
import { common, formatAt } from '../workbook/formats-of-cells.ts'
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

/** What the values of some ranges come to, as cells to write from a place on. Nothing is changed. */
export function consolidated(
  ranges: readonly SheetRect[],
  { sheet, r: r0, c: c0 }: CellPos & { sheet: Sheet },
  { fn, topRow, leftColumn }: ConsolidateOptions,
): ConsolidatedCell[] {
  // Labels are written as they stand where they come first.
  const columns = new Map<string, Label | null>()
  const rowLabels = new Map<string, Label>()
  const rows = new Map<string, Map<string, Gathered>>()
  for (const { sheet: from, r1, c1, r2, c2 } of ranges) {
    const [top, left] = [r1 + Number(topRow), c1 + Number(leftColumn)]
    const names = Array.from({ length: Math.max(0, c2 - left + 1) }, (_, i) => {
      const label = topRow ? labelAt(from, r1, left + i) : null
      const name = label?.key ?? String(i)
      // A range without records brings no columns.
      if (r2 >= top && !columns.has(name)) columns.set(name, label)
      return name
    })
    for (let r = top; r <= r2; r++) {
      const label = leftColumn ? labelAt(from, r, c1) : null
      const rowName = label?.key ?? String(r - top)
      if (label && !rowLabels.has(rowName)) rowLabels.set(rowName, label)
      const row = rows.get(rowName) ?? new Map<string, Gathered>()
      rows.set(rowName, row)
      for (const [i, name] of names.entries()) {
        const gathered = row.get(name) ?? { values: [], formats: [] }
        row.set(name, gathered)
        const value = from.getValue(r, left + i)
        gathered.values.push(value)
        if (typeof value === 'number') gathered.formats.push(formatAt(from, r, left + i))
      }
    }
  }

  const cells: ConsolidatedCell[] = []
  const [top, left] = [r0 + Number(topRow), c0 + Number(leftColumn)]
  const places = new Map([...columns.keys()].map((name, i) => [name, left + i]))
  const write = (r: number, c: number, { value, numFmt }: Label): void => void cells.push({ r, c, value, numFmt })
  for (const [name, label] of columns) if (label) write(r0, places.get(name)!, label)
  for (const [i, [rowName, row]] of [...rows].entries()) {
    const r = top + i
    const label = rowLabels.get(rowName)
    if (label) write(r, c0, label)
    for (const [name, c] of places) {
      // Where no range has both labels, an earlier summary may have left a number.
      const { values, formats } = row.get(name) ?? NOTHING
      if (values.length === 0) {
        if (typeof sheet.getValue(r, c) === 'number') cells.push({ r, c, value: null })
        continue
      }
      const isCount = fn === 'count' || fn === 'countNums'
      const hasOnlyTexts =
        !values.some(v => typeof v === 'number') && values.some(v => typeof v === 'string' && v !== '')
      // Names beside the numbers have no sum: those that stand at the result already are its own.
      if (!isCount && hasOnlyTexts) {
        if (typeof sheet.getValue(r, c) !== 'string') cells.push({ r, c, value: null })
      } else {
        const numFmt = isCount ? null : summaryFormat(fn, common(formats))
        // As in a formula, what lacks an amount is no total.
        const failure = isCount ? undefined : values.find(isErr)
        cells.push({ r, c, value: failure ?? agg(fn, values), numFmt: numFmt ?? undefined })
      }
    }
  }
  return cells
}
