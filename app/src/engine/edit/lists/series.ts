// Dates and numbers that records make of one another, each a week later or one more. Once such a list was sorted, new
// records go on from the last one, wherever that stands, and not from the one above them.
import { numbersFrom } from '../../core/index.ts'
import { readersOfRows } from '../../workbook/indexing.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import type { NewRows } from './continuing.ts'
import { isLink, isOwnNumber } from './own-values.ts'
import {
  ALL_COLUMNS,
  formulaIn,
  goingOnFrom,
  inRow,
  type Known,
  type ListRows,
  refsOf,
  rowRead,
  writeFormula,
} from './shared-formulas.ts'

/** The record of whose value another one makes its own, as a date a week later; null when it does something else. */
function madeFrom(sheet: Sheet, r: number, c: number, { first, last }: ListRows): number | null {
  const tree = r < first || r > last ? null : formulaIn(sheet, r, c)
  if (!tree || !isLink({ tree, r, c }, { r1: first, r2: last })) return null
  const rows = refsOf(tree).map(rowRead)
  return rows.find(row => row !== null && row !== r) ?? null
}

/** The rows of a column that read a single cell of it. */
const readersOf = (sheet: Sheet, r: number, c: number): number[] =>
  readersOfRows(sheet, { r1: r, c1: c, r2: r, c2: c }).flatMap(([cell]) =>
    cell.sheet === sheet && cell.c === c ? cell.r : [],
  )

/**
 * A record beside new ones that is no example for them. Others make their dates and numbers of the one above, but this
 * one or its own went elsewhere when the list was sorted. Or another invoice of a table has the next number already.
 */
function outOfOrder(sheet: Sheet, rows: NewRows, c: number): number | null {
  const { at, count, first, last, isTable } = rows
  const behind = at + count
  const next = at > first ? at - 1 : behind
  for (const r of [next, ...readersOf(sheet, next, c)]) {
    const row = madeFrom(sheet, r, c, rows)
    if (row === null) continue
    const tree = formulaIn(sheet, r, c)!
    const isParted = r < at !== row < at
    if (Math.abs(r - row) <= (isParted ? count + 1 : 1)) {
      const isTaken = isParted || row === next
      if (isTaken && isTable && isOwnNumber(sheet, { tree, r, c }, { r1: first, r2: last })) return r
      continue
    }
    // Where three days of each week are listed, most go on from the third one above.
    let [alike, others] = [0, 0]
    sheet.cells.eachDown(c, first, last, ({ formula }) => {
      if (formula?.isAt(r, tree)) alike++
      else if (formula) others++
    })
    const its = row + at - r
    if (alike <= others || its < first || its > last || readersOf(sheet, its, c).length > 0) return r
  }
  return null
}

/** Has new records go on from the last date or number of a column, wherever that stands, as some other one does. */
function goOnFromLast(sheet: Sheet, rows: NewRows, c: number, example: number): void {
  const { at, count, headings = 0, first, last } = rows
  const before = madeFrom(sheet, example, c, rows)!
  const direction = Number(sheet.getValue(example, c)) < Number(sheet.getValue(before, c)) ? -1 : 1
  let end = example
  sheet.eachValue({ r1: first, c1: c, r2: last, c2: c }, (value, r) => {
    if (typeof value === 'number' && value * direction > Number(sheet.getValue(end, c)) * direction) end = r
    return false
  })
  const tree = formulaIn(sheet, example, c)!
  for (const r of numbersFrom(at + headings, at + count - 1)) {
    if (sheet.getCell(r, c)?.hasInput) continue
    writeFormula(sheet, r, c, goingOnFrom(inRow(tree, example, r, ALL_COLUMNS), before, end))
    end = r
  }
}

/**
 * Whether new records stand below some that were sorted, and that have no formula in common therefore, or one that
 * would make the new value of a record of which another one is made already.
 */
function isAmongSorted(sheet: Sheet, known: Known | null, rows: NewRows, c: number): boolean {
  const { at } = rows
  if (![at - 1, at - 2].every(r => madeFrom(sheet, r, c, rows) !== null)) return false
  const row = known && madeFrom(sheet, known.r, c, rows)
  if (!known || row === null) return !known
  const its = row + at - known.r
  return its !== at - 1 && readersOf(sheet, its, c).length > 0
}

/**
 * Has new records of a sorted list go on from the last date or number of a column, of which the records around them have
 * the formula `known` in common, if any. False for all other columns and lists.
 */
export function continueSeries(sheet: Sheet, known: Known | null, rows: NewRows, c: number): boolean {
  const { at, first } = rows
  const example = outOfOrder(sheet, rows, c) ?? (at > first && isAmongSorted(sheet, known, rows, c) ? at - 1 : null)
  if (example !== null) goOnFromLast(sheet, rows, c, example)
  return example !== null
}
