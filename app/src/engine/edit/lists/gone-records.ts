// Records that are taken out of a list, or go to another sheet. A balance, or the days since the record before, read
// the one beside them: what goes on from a record that goes reads the next one that is left. Totals, and all else that
// reads deleted cells, show #REF!. So do the lines of a model, which have each a formula of their own.
import { lowerBound } from '../../core/filled-rows.ts'
import { numbersFrom, runsOf } from '../../core/index.ts'
import { holdsCell, rectAround } from '../../core/rects.ts'
import { mapRefs, someNode } from '../../parser/index.ts'
import { cellsIn } from '../../snapshot/cells.ts'
import { dataR1, dataR2, tableAt } from '../../tables/index.ts'
import type { Node, Rect, RefNode, Table } from '../../types.ts'
import type { Cell } from '../../workbook/cell.ts'
import { readersOfRows } from '../../workbook/indexing.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import { closeRows } from '../blocks/index.ts'
import { columnFormula } from '../tables/calculated.ts'
import { areOnlyHeadings, firstRecord, isTotalRow, type List, listAt, listBesideTables } from './list.ts'
import { isOwnDay, isOwnNumber, isOwnValue, isPlace } from './own-values.ts'
import {
  ALL_COLUMNS,
  addsToOther,
  beyondBlank,
  type Columns,
  columnsOf,
  columnsRead,
  formulaIn,
  goesOnFrom,
  goesOnSurely,
  goingOnFrom,
  goOnInOrder,
  hasNothingBefore,
  inRow,
  isAlike,
  type Known,
  type ListRows,
  opensWithClosing,
  readsInRow,
  sharedFormula,
  writeFormula,
} from './shared-formulas.ts'
import { isSingle, isSum, readsOnlyOwn } from './totals.ts'

/** The records of a list. */
interface Records extends Pick<ListRows, 'first' | 'last'>, Columns {
  /** They may also be the lines of a model: only what is surely shared by records changes. */
  mayBeModel?: boolean
  /** Those that go can still be read where they go to. */
  isMoved?: boolean
}

/**
 * The next record above a row (-1), or below it (1), past blank rows of the list and inserted ones with nothing in a
 * column; the row right behind the list where there is none.
 */
function nextRecord(sheet: Sheet, r: number, c: number, by: 1 | -1, { first, last, c1, c2 }: Records): number {
  const isBlank = (row: number): boolean =>
    !sheet.getCell(row, c)?.hasInput && sheet.filled().columnsIn({ r1: row, c1, r2: row, c2 }).length === 0
  let row = beyondBlank(sheet, r, c, by)
  while (row > first && row < last && isBlank(row)) row = beyondBlank(sheet, row, c, by)
  return row
}

/** Whether a formula reads anything. */
const readsAny = (tree: Node): boolean => someNode(tree, ({ t }) => t === 'ref' || t === 'sref' || t === 'name')

/**
 * What a cell brings over from elsewhere, such as the balance of the last month; null when it is typed, or made of the
 * rows from `r1` to `r2`.
 */
function broughtOver(cell: Cell | undefined, r1: number, r2: number): Node | null {
  const tree = cell?.f
  const isFrom = (node: Node): boolean =>
    node.t === 'sref' || (node.t === 'ref' && node.sheet === undefined && node.r1 <= r2 && node.r2 >= r1)
  if (!tree || !readsAny(tree) || someNode(tree, isFrom)) return null
  return tree.t === 'bin' ? { t: 'paren', a: tree } : tree
}

/**
 * A formula in some column with the numbers of the cells that it reads in a row; null when one of them holds none. A
 * balance that is still blank is 0, and one that is given stands for the cell of its own column.
 */
function withNumbers(sheet: Sheet, tree: Node, row: number, c: number, balance: Node | null): Node | null {
  let isWhole = true
  const now = mapRefs(tree, ref => {
    if (ref.sheet !== undefined || ref.deleted || ref.ar1 || ref.r1 !== row) return ref
    const value = ref.kind === 'cell' ? (sheet.getValue(ref.r1, ref.c1) ?? (ref.c1 === c ? 0 : null)) : null
    isWhole &&= typeof value === 'number'
    if (typeof value !== 'number') return ref
    return (ref.c1 === c && balance) || { t: 'num', v: Number(value.toPrecision(15)) }
  })
  return isWhole ? now : null
}

/** Records that go, of which one that stays repeats the formulas. */
const MOST_REPEATED = 10

/**
 * Has records that make values of their own of some that go, such as a later date, make them of what these were
 * made of: =A3+1 becomes =(A2+1)+1.
 */
function keepOwnValues(sheet: Sheet, rows: readonly number[], { first, last, c1, c2, mayBeModel }: Records): void {
  const records = { r1: first, r2: last }
  const gone = new Set(rows)
  const isReader = (cell: Cell): boolean => {
    const { sheet: own, r, c } = cell
    if (own !== sheet || r < first || r > last || gone.has(r)) return false
    const formula = cell.f && { tree: cell.f, r, c }
    if (!formula || !isOwnValue(sheet, formula, records)) return false
    const isText = typeof sheet.getValue(r, c) === 'string'
    return !mayBeModel || isText || isOwnDay(sheet, formula) || isOwnNumber(sheet, formula, records)
  }
  // Totals and counts, which read many rows, are not even visited: each would be, for each record that goes.
  const reading = runsOf(rows).flatMap(([r1, r2]) => readersOfRows(sheet, { r1, c1, r2, c2 }, Infinity))
  const readers = new Set(reading.map(([cell]) => cell).filter(isReader))
  const now = [...readers].map(({ r, c, f }) => {
    let count = 0
    const theirs = (ref: RefNode): Node => {
      if (ref.sheet !== undefined || ref.deleted || ref.ar1 || !gone.has(ref.r1)) return ref
      const tree = sheet.getCell(ref.r1, c)?.f
      if (tree && count++ < MOST_REPEATED && isOwnValue(sheet, { tree, r: ref.r1, c }, records))
        return { t: 'paren', a: mapRefs(tree, theirs) }
      const value = sheet.getValue(ref.r1, c)
      if (typeof value === 'string') return { t: 'str', v: value }
      return typeof value === 'number' ? { t: 'num', v: value } : ref
    }
    return { r, c, tree: mapRefs(f!, theirs) }
  })
  for (const { r, c, tree } of now) writeFormula(sheet, r, c, tree)
}

/** What a record calculates when others go; null for nothing any more, undefined when it stays as it is. */
type Change = Node | null | undefined

/**
 * What a record calculates that begins its list from now on, as the one in row `far` did. So far it goes on from the
 * row `near`, which goes, too.
 */
function asOpening(sheet: Sheet, { r, tree }: Known, near: number, far: number, c: number, records: Records): Change {
  const opening = sheet.getCell(far, c)
  const isNumber = isPlace(sheet, { tree, r, c }, { r1: records.first, r2: records.last })
  const columns = columnsOf({ r, tree }, records)
  // One that reads nothing there is the balance of records that went before, and like a typed one.
  if (opening?.f && (isNumber ? readsAny(opening.f) : readsInRow(opening.f, far, columns))) {
    return inRow(opening.f, far, r, columns)
  }
  const value = sheet.getValue(far, c)
  if (typeof value === 'number' && isNumber) return { t: 'num', v: value }
  if (!opening?.hasInput && !columnsRead(tree, near).includes(c)) return null
  // After a typed opening balance, the one of the last record that goes is the next opening balance.
  const balance = broughtOver(sheet.getCell(near, c), Math.min(near, far), Math.max(near, far))
  return withNumbers(sheet, tree, near, c, balance) ?? undefined
}

/**
 * Whether a cell is the total of a chapter with a single record, as =B4 and =SUBTOTAL(9,B4:B4) are. Once that is gone it
 * isn't the total of the chapter before.
 */
const isTotalOfOne = (cell: Cell | undefined): boolean =>
  !!cell?.f && isSum(cell.f) && readsOnlyOwn(cell) && isSingle(cell)

/**
 * The number of a record that repeats the one before it, such as a price, when that was typed anew in the rows that go:
 * the next one that is left may have another.
 */
function asRepeated(
  sheet: Sheet,
  tree: Node,
  [r1, r2]: readonly [number, number],
  near: number,
  c: number,
): Node | null {
  if (tree.t !== 'ref' || tree.c1 !== c) return null
  const isTyped = numbersFrom(r1, r2).some(
    r => typeof sheet.getCell(r, c)?.value === 'number' && !sheet.getCell(r, c)?.f,
  )
  const value = isTyped ? sheet.getValue(near, c) : null
  return typeof value === 'number' ? { t: 'num', v: value } : null
}

/**
 * Whether one of only two records surely goes on from the other one, though no third one says so. Tables have no lines
 * of a model.
 */
function goesOnFromOther(sheet: Sheet, own: Known, other: number, c: number, records: Records): boolean {
  const { first, last, c1, c2, mayBeModel } = records
  const end = isTotalRow(sheet, last, records) ? last - 1 : last
  if (sheet.filled().span({ r1: first + 1, c1, r2: end - 1, c2 })) return false
  return !mayBeModel || isPlace(sheet, { ...own, c }, { r1: first, r2: end }) || goesOnSurely(sheet, own, other, c)
}

/** The first of some rows from which a formula goes on, past blank ones; null when it reads another record, or none. */
function rowBeside(
  sheet: Sheet,
  tree: Node,
  [near, far]: readonly [number, number],
  { c1, c2 }: Columns,
): number | null {
  const isBlank = (r: number): boolean => sheet.filled().columnsIn({ r1: r, c1, r2: r, c2 }).length === 0
  let r = near
  while (!goesOnFrom(tree, r)) {
    if (r === far || !isBlank(r)) return null
    r += Math.sign(far - near)
  }
  return r
}

/** The same for one beside the rows from `r1` to `r2` that go: `by` says whether it stands below them (1) or above (-1). */
function without(
  sheet: Sheet,
  own: Known,
  [r1, r2]: readonly [number, number],
  c: number,
  records: Records,
  by: 1 | -1,
): Change {
  const { first, last, mayBeModel } = records
  const { tree } = own
  const far = by > 0 ? r1 : r2
  const near = rowBeside(sheet, tree, by > 0 ? [r2, r1] : [r1, r2], records)
  const list = { at: r1, count: 0, first, last }
  if (near === null || isTotalOfOne(sheet.getCell(own.r, c)) || !goOnInOrder(sheet, list, c, by)) return undefined
  // Blank rows may part it from the others.
  const beside = { ...own, tree: goingOnFrom(tree, near, own.r - by) }
  // Beside a typed balance, the list may have no formula at the rows that go, and one at the next record.
  const isLikeOthers = (): boolean => {
    const shared = sharedFormula(sheet, { ...list, at: own.r }, c)
    return shared !== null && isAlike(shared, beside)
  }
  const isKnown = (): boolean => isLikeOthers() || goesOnFromOther(sheet, own, near, c, records)
  const known = sharedFormula(sheet, list, c) ?? (isKnown() ? beside : null)
  if (mayBeModel && !known) return undefined
  const formula = { ...own, c }
  const isBalance = (): boolean => addsToOther(own, near, c) || opensWithClosing(sheet, own, near, c)
  if (records.isMoved && !isPlace(sheet, formula, { r1: first, r2: last }) && !isBalance()) return undefined
  if (isOwnDay(sheet, formula) || isOwnNumber(sheet, formula, { r1: first, r2: last })) return undefined
  const kept = asRepeated(sheet, tree, [r1, r2], near, c)
  if (kept) return kept
  const read = columnsRead(tree, near)
  const next = nextRecord(sheet, far, c, by > 0 ? -1 : 1, records)
  // Chapters of a list may begin each with a text of their own.
  const isFirst = far === (by > 0 ? first : last) || read.some(col => typeof sheet.getValue(next, col) === 'string')
  const opening = sheet.getCell(far, c)?.f
  const goesOnAlike = !!opening && columnsRead(opening, next).join() === read.join()
  if (!isFirst || goesOnAlike) return goingOnFrom(tree, near, next)
  // What was changed by hand, such as a balance with a fee, can't begin the list.
  return known && isAlike(known, beside) ? asOpening(sheet, own, near, far, c, records) : undefined
}

/**
 * Notes which columns of a table went on from record to record before only one of these is left: what that one begins
 * with is no formula for the next one.
 */
function forgetOrder(sheet: Sheet, { first, c1 }: Records): void {
  const table = sheet.tables.find(own => own.c1 === c1 && dataR1(own) === first)
  for (const [i, column] of table?.columns.entries() ?? []) {
    const known = columnFormula(sheet, table!, i)
    if (known && hasNothingBefore(sheet, known, first, c1 + i, first)) column.calc = false
  }
}

/**
 * Call it before records go: formulas of those beside them that read one of them, as their neighbours read theirs, read
 * the next one that is left. At the end of the list they begin as the one did that was there. All rows that go are
 * given in order, also those outside the list.
 */
function readPast(sheet: Sheet, rows: readonly number[], records: Records): void {
  const { first, last, c1, c2 } = records
  const own = rows.slice(lowerBound(rows, first), lowerBound(rows, last + 1))
  const runs = runsOf(own)
  if (last - first === own.length) forgetOrder(sheet, records)
  for (const c of numbersFrom(c1, c2)) {
    // Written at the end: until then each is compared with the others as they were.
    const now = new Map<number, Node | null>()
    for (const run of runs) {
      for (const by of [1, -1] as const) {
        const r = nextRecord(sheet, by > 0 ? run[1] : run[0], c, by, records)
        const tree = now.get(r) ?? (r >= first && r <= last ? formulaIn(sheet, r, c) : null)
        const changed = tree && without(sheet, { r, tree }, run, c, records, by)
        if (tree && changed !== undefined) now.set(r, changed)
      }
    }
    for (const [r, tree] of now) {
      if (tree) writeFormula(sheet, r, c, tree)
      else sheet.wb.setInput(sheet, r, c, null, { recalc: false })
    }
  }
  keepOwnValues(sheet, own, records)
}

/**
 * Records of a table that go leave blank ones, which calculate as the others do. Call the result when they are gone.
 */
function leaveBlank(sheet: Sheet, table: Table, rows: readonly number[]): () => void {
  const beside = new Set(rows.flatMap(r => [r - 1, r, r + 1]).filter(r => r >= dataR1(table) && r <= dataR2(table)))
  const calculated = numbersFrom(table.c1, table.c2).filter((_, i) => columnFormula(sheet, table, i))
  const before = [...beside].flatMap(r =>
    calculated.flatMap(c => {
      const tree = formulaIn(sheet, r, c)
      return tree ? [{ r, c, tree }] : []
    }),
  )
  return () => {
    for (const { r, c, tree } of before) writeFormula(sheet, r, c, tree)
  }
}

/**
 * Call it before some rows of a rectangle, in order, go to another sheet, and what it returns when they are there: of
 * whole records, those that stay go on from one another. Records at an end of their list take the balance along, as
 * when a year is cut in two, unless they are picked from it or join others there.
 */
export function readPastMoved(
  from: Sheet,
  { r1, c1, r2, c2 }: Rect,
  rows: readonly number[],
  to: Sheet,
  at: Rect,
): (() => void) | undefined {
  const table = tableAt(from, r1, c1)
  const list = table ?? listAt(from, r1, c1)
  if (!list || list.c1 < c1 || list.c2 > c2) return undefined
  if (table && r1 > table.r1) return leaveBlank(from, table, rows)
  const first = 'hasHeader' in list ? firstRecord(list) : dataR1(list)
  const last = isTotalRow(from, list.r2, list) ? list.r2 - 1 : list.r2
  const joins = [at.r1 - 1, at.r2 + 1].some(r =>
    cellsIn(to, { ...at, r1: r, r2: r }).some(({ isFormula }) => isFormula),
  )
  const isInside = r1 > first && r2 < last
  const isPicked = rows.length <= r2 - r1
  if (!isInside && !isPicked && !joins) return undefined
  readPast(from, rows, { first, last, c1: list.c1, c2: list.c2, mayBeModel: !table, isMoved: true })
  // Their rows are left blank, as inserted ones are: who puts records there again has the others go on from these.
  for (const r of rows) from.insertedRows.add(r)
  return undefined
}

/**
 * Takes some rows, given in order, out of a list. The cells below them move up in its columns, or only those up to the
 * row `end`. The caller makes it a step of the whole workbook and recalculates.
 */
export function takeOut(sheet: Sheet, rows: readonly number[], records: Records, end?: number): void {
  const { c1, c2 } = records
  const [gap, ...others] = runsOf(rows).map(([r1, r2]) => ({ r1, c1, r2, c2 }))
  if (!gap) return
  readPast(sheet, rows, records)
  closeRows(sheet, [gap, ...others], end)
  const last = rows.at(-1)!
  if (end !== last) return
  // Nothing has moved up below the list: what goes on from the row there finds it right behind the last record.
  const r = last - rows.length
  for (const c of numbersFrom(c1, c2)) {
    const tree = formulaIn(sheet, r, c)
    const now = tree && goingOnFrom(tree, last + 1, r + 1)
    if (now && now !== tree) writeFormula(sheet, r, c, now)
  }
}

/** The records that end above others of their list, where rows were inserted between them; null for none. */
function partAbove(sheet: Sheet, { r1 }: List, c: number): List | null {
  const r = sheet.insertedRows.previousOutside(r1 - 1)
  const above = r >= 0 && r < r1 - 1 ? listBesideTables(sheet, r, c) : null
  return above && above.r2 < r1 && !areOnlyHeadings(sheet, above) ? above : null
}

/**
 * The lists outside of tables in which some records that stay read others that go. A blank row may part one: its cells
 * were cleared first, or it was inserted.
 */
function listsReading(sheet: Sheet, rows: readonly number[], columns: Columns): List[] {
  const gone = new Set(rows)
  const lists: List[] = []
  for (const [r1, r2] of runsOf(rows)) {
    for (const [{ sheet: own, r, c }, row] of readersOfRows(sheet, { ...columns, r1, r2 }, Infinity)) {
      if (own !== sheet || gone.has(r) || lists.some(list => holdsCell(list, r, c))) continue
      const places = [Math.min(r, row), Math.max(r, row)]
      if (places.some(at => tableAt(sheet, at, c))) continue
      const parts = places.flatMap(at => listBesideTables(sheet, at, c) ?? [])
      for (let above = parts[0] && partAbove(sheet, parts[0], c); above; above = partAbove(sheet, above, c)) {
        parts.unshift(above)
      }
      if (parts[0]) lists.push({ ...parts[0], ...rectAround(parts) })
    }
  }
  return lists
}

/**
 * The same as `readPast` for rows of the sheet, given in order, or their cells in some columns, and all lists that lose
 * records with them.
 */
export function readPastInLists(sheet: Sheet, rows: readonly number[], columns: Columns = ALL_COLUMNS): void {
  const isGone = (r: number): boolean => rows[lowerBound(rows, r)] === r
  const tables = sheet.tables
    .filter(table => !table.header || !isGone(table.r1))
    .map(table => ({ first: dataR1(table), last: dataR2(table), c1: table.c1, c2: table.c2 }))
  const others = listsReading(sheet, rows, columns).map(list => {
    return { first: firstRecord(list), last: list.r2, c1: list.c1, c2: list.c2, mayBeModel: true }
  })
  for (const records of [...tables, ...others]) {
    const { first, last, c1, c2 } = records
    const gone = lowerBound(rows, last + 1) - lowerBound(rows, first)
    const isWhole = c1 >= columns.c1 && c2 <= columns.c2
    if (isWhole && gone > 0 && gone <= last - first) readPast(sheet, rows, records)
  }
}
