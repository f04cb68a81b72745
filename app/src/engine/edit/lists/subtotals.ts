// Subtotals: a row below each run of records that share a value, with formulas over the run, and a grand total at the
// end. They fold with the sheet's outline. Nothing is kept about them: a subtotal is known by its formula, and a grand
// total by standing right below the outline. A total that the list had before stays, and leaves out the new rows.
import { lowerBound } from '../../core/filled-rows.ts'
import { isSameName, MAX_COLS } from '../../core/index.ts'
import { overlaps } from '../../core/rects.ts'
import { formatValue, summaryFormat } from '../../format/index.ts'
import { clearRulesInRows, joinRules } from '../../rules/placing.ts'
import { cellsIn } from '../../snapshot/cells.ts'
import type { Node, Rect } from '../../types.ts'
import type { Cell } from '../../workbook/cell.ts'
import { formatOfCells } from '../../workbook/formats-of-cells.ts'
import { changeLevels, flattenRows, putSummaries, setLevel } from '../../workbook/outline.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import { joinInCharts, keepOutOfCharts } from '../charts/without-totals.ts'
import { joinParts, keepReaders } from '../readers/totals-between.ts'
import { formatRowsLike } from './inserted.ts'
import { isSubtotalRow, isTotalRow, listIn, totalsAmong } from './list.ts'
import { subtotalRows } from './totals.ts'

/** The ways to sum up values: key and label, number for SUBTOTAL, and the word behind the name of a group. */
export const FNS = [
  { key: 'sum', label: 'Sum', number: 9, word: 'Total' },
  { key: 'count', label: 'Count', number: 3, word: 'Count' },
  { key: 'average', label: 'Average', number: 1, word: 'Average' },
  { key: 'max', label: 'Max', number: 4, word: 'Max' },
  { key: 'min', label: 'Min', number: 5, word: 'Min' },
  { key: 'product', label: 'Product', number: 6, word: 'Product' },
  { key: 'countNums', label: 'Count Numbers', number: 2, word: 'Count Numbers' },
  { key: 'stdev', label: 'StdDev', number: 7, word: 'StdDev' },
  { key: 'stdevp', label: 'StdDevp', number: 8, word: 'StdDevp' },
  { key: 'var', label: 'Var', number: 10, word: 'Var' },
  { key: 'varp', label: 'Varp', number: 11, word: 'Varp' },
] as const
export type FunctionKey = (typeof FNS)[number]['key']

/** Totals of a list's own between its records, which a grand total has to pass over. */
const MOST_OWN = 250
const TOO_MANY_TOTALS = 'This list has too many totals of its own between its records. Remove them first.'

type Columns = Pick<Rect, 'c1' | 'c2'>

/** The rows of a list and the kinds of totals below them. */
interface ListRows extends Rect {
  /** Subtotals below the last record, with a level in the outline. */
  subtotals: number[]
  grandTotals: number[]
  /** What the list had by itself. */
  ownTotals: number[]
}

const textAt = (sheet: Sheet, r: number, c: number): string =>
  formatValue(sheet.getValue(r, c), sheet.getStyle(r, c).numFmt).text

const says = (sheet: Sheet, r: number, { c1, c2 }: Columns, test: (text: string) => boolean): boolean => {
  for (let c = c1; c <= c2; c++) if (test(textAt(sheet, r, c))) return true
  return false
}

/** The list among some cells, from its headers to its last record or a subtotal above that. */
function rowsOf(sheet: Sheet, area: Rect): ListRows {
  const { r1, c1, c2 } = listIn(sheet, area)
  const isTotal = (r: number): boolean => isSubtotalRow(sheet, r, area) || isTotalRow(sheet, r, area)
  let { r2 } = area
  while (r2 > r1 + 1 && isTotal(r2)) r2--
  const rows: ListRows = { r1, c1, r2, c2, subtotals: [], grandTotals: [], ownTotals: [] }
  let r = r2 + 1
  for (; isTotal(r); r++) {
    const isGrand =
      sheet.rowLevels.has(r - 1) ||
      (rows.grandTotals.at(-1) === r - 1 && says(sheet, r, area, text => text.startsWith('Grand ')))
    if (!isSubtotalRow(sheet, r, area)) rows.ownTotals.push(r)
    else if (sheet.rowLevels.has(r)) rows.subtotals.push(r)
    else if (isGrand) rows.grandTotals.push(r)
    else rows.ownTotals.push(r)
  }
  // Many leave a blank row above the total.
  if (isTotalRow(sheet, r + 1, area)) rows.ownTotals.push(r + 1)
  return rows
}

/** The rows of a list's subtotals and grand totals, from top to bottom. */
function madeRows(sheet: Sheet, area: Rect, { r1, r2, subtotals, grandTotals }: ListRows): number[] {
  return [...subtotalRows(sheet, { ...area, r1, r2 }), ...subtotals, ...grandTotals]
}

/** Whether rows of subtotals hold anything beside the list, which goes when they are removed. */
export function subtotalsHoldMore(sheet: Sheet, area: Rect): boolean {
  const { c1, c2 } = area
  return madeRows(sheet, area, rowsOf(sheet, area)).some(r =>
    cellsIn(sheet, { r1: r, c1: 0, r2: r, c2: MAX_COLS - 1 }).some(({ c, hasInput }) => hasInput && (c < c1 || c > c2)),
  )
}

/** The list among some cells as subtotals see it: without its title and any totals at its end. */
export function subtotalList(sheet: Sheet, area: Rect): Rect {
  const { r1, c1, r2, c2 } = rowsOf(sheet, area)
  return { r1, c1, r2, c2 }
}

/** Why a list can't have subtotals, as a sentence; null when it can. */
export function subtotalProblem(sheet: Sheet, area: Rect): string | null {
  if (sheet.tables.some(table => overlaps(table, area))) {
    return 'Subtotals need a plain range. Use Convert to Range first.'
  }
  return [...sheet.spills.values()].some(spill => spill.r2 > spill.r1 && overlaps(spill, area))
    ? 'A formula (like SORT or FILTER) fills this list. Copy the results and paste them as values first.'
    : null
}

/**
 * Deletes the subtotals and grand totals of a list with their outline, and shows all its rows. Gives the list that is
 * left; null when there were none.
 */
export function removeSubtotals(sheet: Sheet, area: Rect): Rect | null {
  const list = rowsOf(sheet, area)
  const rows = madeRows(sheet, area, list)
  if (rows.length === 0) return null
  const { r1, c1, r2, c2 } = list
  const left = { r1, c1, r2: r2 - rows.filter(r => r <= r2).length, c2 }
  sheet.wb.deleteEachRow(sheet, rows)
  flattenRows(sheet, r1, left.r2 + 1)
  joinParts(sheet, left)
  joinInCharts(sheet)
  joinRules(sheet, left)
  return left
}

const cellsOf = (r1: number, r2: number, c: number): Node => ({
  ...{ t: 'ref', kind: 'range', r1, c1: c, r2, c2: c },
  ...{ ar1: false, ac1: false, ar2: false, ac2: false },
})

/** References to the cells of a column from one row to another, without some ascending rows between them. */
function partsBetween(from: number, to: number, without: readonly number[], c: number): Node[] {
  const rows = without.filter(r => r >= from && r <= to)
  return [...rows, to + 1].flatMap((end, i) => {
    const start = i === 0 ? from : rows[i - 1]! + 1
    return end > start ? [cellsOf(start, end - 1, c)] : []
  })
}

/** Number formats, column by column. */
type Formats = readonly (string | null)[]

interface Group {
  first: number
  last: number
  name: string
}

/** Whether two texts name one group: letter case and blanks around them don't part records. */
const isSameGroup = (a: string, b: string): boolean => isSameName(a.trim(), b.trim())

/** The runs of records that show the same in a column. Subtotals that are there already end them, and other totals. */
function groupsIn(sheet: Sheet, list: Rect, by: number, totals: readonly number[]): Group[] {
  const groups: Group[] = []
  const others = new Set([...totals, ...subtotalRows(sheet, list)])
  for (let r = list.r1 + 1; r <= list.r2; r++) {
    if (others.has(r)) continue
    const name = textAt(sheet, r, by)
    const open = groups.at(-1)
    if (open?.last === r - 1 && isSameGroup(open.name, name)) open.last = r
    else groups.push({ first: r, last: r, name: name.trim() })
  }
  return groups
}

/**
 * The row that sums up the group which a record names, when the record stands in another one; null when it stands
 * right, and in lists without subtotals.
 */
export function subtotalElsewhere(sheet: Sheet, area: Rect, r: number): number | null {
  const { c1, c2 } = area
  const nameIn = (row: number, c: number): string | null => {
    const text = textAt(sheet, row, c)
    const word = FNS.find(fn => text.endsWith(` ${fn.word}`))?.word
    return word ? text.slice(0, -word.length - 1) : null
  }
  const rows = subtotalRows(sheet, area)
  const own = rows.find(row => row > r)
  if (own === undefined) return null
  for (let c = c1; c <= c2; c++) {
    const next = nameIn(own, c)
    if (next === null) continue
    const name = textAt(sheet, r, c)
    if (name === '' || isSameGroup(name, next)) return null
    const elsewhere = rows.find(row => {
      const named = nameIn(row, c)
      return named !== null && isSameGroup(named, name)
    })
    if (elsewhere !== undefined) return elsewhere
  }
  return null
}

export interface SubtotalOptions {
  /** The column whose changes end a group. */
  by: number
  fn: FunctionKey
  /** Columns that are summed up. */
  columns: readonly number[]
  /** Takes the place of the subtotals that are there. */
  replace: boolean
}

/** A list with its totals. */
export interface SummedUp extends Rect {
  /**
   * Gives the formulas that read the records and say something else now, because they can't leave out the new totals.
   * Ask when the results are there: until then it computes them.
   */
  readonly misled: () => readonly Cell[]
  /** The rows of the new totals. */
  readonly made: readonly number[]
}

/** How the new rows sum up what is above them. */
interface Summing extends Pick<SubtotalOptions, 'by' | 'columns'> {
  readonly sheet: Sheet
  /** What SUBTOTAL calls the function. */
  readonly number: number
  /** Totals that people have made between the records: they are added to nothing. */
  readonly ownTotals: readonly number[]
}

/** Writes formulas over some rows into a row that sums them up. */
function sumUp(summing: Summing, row: number, from: number, to: number, formats: Formats): void {
  const { sheet, by, columns, number, ownTotals } = summing
  for (const [i, c] of columns.entries()) {
    if (c === by || sheet.getCell(row, c)?.hasInput) continue
    const args: Node[] = [{ t: 'num', v: number }, ...partsBetween(from, to, ownTotals, c)]
    sheet.wb.setFormulaAst(sheet, row, c, { t: 'fn', name: 'SUBTOTAL', args }, { recalc: false })
    sheet.wb.setStyle(sheet, row, c, { bold: true, numFmt: formats[i] ?? null })
  }
}

/** Has a new row look like the one above it, and say what it is. */
function label({ sheet, by }: Summing, row: number, text: string): void {
  formatRowsLike(sheet, row, 1, row - 1)
  const height = sheet.autoRows.has(row - 1) ? sheet.rowHeights.get(row - 1) : undefined
  if (height !== undefined) {
    sheet.rowHeights.set(row, height)
    sheet.autoRows.add(row)
  }
  sheet.wb.setValue(sheet, row, by, text, { recalc: false })
  sheet.wb.setStyle(sheet, row, by, { bold: true })
}

/** Sums up a group in the new row below it, under which its records fold. */
function sumUpGroup(summing: Summing, { name, first, last }: Group, word: string, formats: Formats): void {
  const { sheet } = summing
  const row = last + 1
  const level = sheet.rowLevels.get(first)
  label(summing, row, `${name} ${word}`)
  sumUp(summing, row, first, last, formats)
  // The total of a group that a filter hides would say 0.
  const { filteredRows } = sheet
  if (filteredRows.countBefore(row) - filteredRows.countBefore(first) === row - first) filteredRows.add(row)
  changeLevels(sheet, 'row', first, last, 1)
  if (level) setLevel(sheet, 'row', row, level)
}

/**
 * Inserts a subtotal below each group of a list and a grand total at its end; gives the list with all its totals.
 * Without `replace`, the groups lie within those that are there, and fold one level deeper. What reads the records goes
 * on reading them alone, and their rules stay theirs. Call it in a batch, for a list that `subtotalProblem` accepts.
 */
export function addSubtotals(sheet: Sheet, area: Rect, { by, fn, columns, replace }: SubtotalOptions): SummedUp {
  putSummaries(sheet, 'row', false)
  const list = rowsOf(sheet, (replace && removeSubtotals(sheet, area)) || area)
  const { r1, c1, r2, c2, subtotals, grandTotals, ownTotals } = list
  const first = r1 + 1
  const { number, word } = FNS.find(({ key }) => key === fn)!
  const earlier = new Set(subtotalRows(sheet, list))
  const summedBefore = totalsAmong(sheet, { ...list, r1: first }).filter(r => !earlier.has(r))
  if (summedBefore.length > MOST_OWN) throw new Error(TOO_MANY_TOTALS)
  const groups = groupsIn(sheet, list, by, summedBefore)
  const grand = `Grand ${word}`
  const known = grandTotals.find(r => says(sheet, r, list, text => text === grand))

  // Read before anything is written: each change would have the sheet look for its filled rows again.
  const formatsOf = (from: number, to: number): Formats =>
    columns.map(c => summaryFormat(fn, formatOfCells(sheet, { r1: from, c1: c, r2: to, c2: c })))
  const formats = groups.map(group => formatsOf(group.first, group.last))
  const grandFormats = formatsOf(first, r2)
  const leaveOut = keepReaders(sheet, { ...list, r1: first })
  const places = groups.map(group => group.last + 1)
  if (known === undefined) places.push(r2 + subtotals.length + 1)
  sheet.wb.insertRowsAbove(sheet, places)

  const summing = { sheet, by, columns, number, ownTotals: summedBefore.map(r => r + lowerBound(places, r + 1)) }
  const made = groups.map((group, i) => group.last + 1 + i)
  for (const [i, { name, ...rows }] of groups.entries()) {
    sumUpGroup(summing, { name, first: rows.first + i, last: rows.last + i }, word, formats[i]!)
  }
  const last = r2 + subtotals.length + groups.length
  const total = known === undefined ? last + 1 : known + places.length
  if (known === undefined) {
    label(summing, total, grand)
    made.push(total)
  }
  sumUp(summing, total, first, last, grandFormats)
  if (grandTotals.length === 0) changeLevels(sheet, 'row', first, last, 1)
  const records = { r1: first, c1, r2: last, c2 }
  keepOutOfCharts(sheet, made)
  clearRulesInRows(sheet, made, { c1, c2 })
  const misled = leaveOut({ sheet, list: records, rows: made, columns, labels: by })
  return { r1, c1, r2: r2 + subtotals.length + grandTotals.length + ownTotals.length + places.length, c2, misled, made }
}
