// Two records of a list that change places over free cells: one is put aside, the other one takes its place, and the
// first one comes back. Balances are those of the new order then.
import { numbersFrom } from '../../core/index.ts'
import { holdsCell, overlaps } from '../../core/rects.ts'
import { mapRefs, print } from '../../parser/index.ts'
import { cellsIn } from '../../snapshot/cells.ts'
import type { Node, Rect } from '../../types.ts'
import type { Cell } from '../../workbook/cell.ts'
import { sheetOf } from '../../workbook/formula-references.ts'
import { formulasReading } from '../../workbook/indexing.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import { isOwnValue } from '../lists/own-values.ts'
import {
  asIn,
  type Columns,
  inRow,
  isAlike,
  type Known,
  knownAt,
  type ListRows,
  refsOf,
  rowRead,
  shapeOf,
} from '../lists/shared-formulas.ts'
import { listOfMoved } from '../tables/calculated.ts'
import { readAgain, readsAbove, type Written } from './moved-records.ts'

/** Rows above and below a record that are looked through for two which go on from one another. */
const MOST_NEAR = 20

/** The rows of its own column that a formula reads by their distance. */
const rowsOfColumn = (tree: Node, c: number): number[] =>
  refsOf(tree).flatMap(ref => (ref.c1 === c && ref.c2 === c ? (rowRead(ref) ?? []) : []))

/**
 * The balance that most records around a row calculate in a column, from the one above or below them; null for other
 * columns. All count that read any record on that side: in a list of six, only one may still read the next row.
 */
function balanceNear(sheet: Sheet, r: number, c: number, { first, last }: ListRows): Known | null {
  const rows = numbersFrom(Math.max(first, r - MOST_NEAR), Math.min(last, r + MOST_NEAR))
  const near = rows.flatMap(row => knownAt(sheet, row, c) ?? [])
  const reading = (isRead: (distance: number) => boolean): Known[] =>
    near.filter(known => rowsOfColumn(known.tree, c).some(row => isRead(row - known.r)))
  /** Whether a balance begins at an end of the list, which decides where few records are left in order. */
  const begins = (edge: number): number => {
    const opening = sheet.getCell(edge, c)?.f
    return opening && rowsOfColumn(opening, c).length === 0 ? 0.5 : 0
  }
  const [down, up] = [reading(distance => distance < 0), reading(distance => distance > 0)]
  const lead = down.length + begins(first) - up.length - begins(last)
  if (lead === 0 || Math.max(down.length, up.length) < 2) return null
  const beside = reading(distance => distance === -Math.sign(lead))
  const alike = [...Map.groupBy(beside, known => print(asIn(known, r))).values()]
  const [most, next] = alike.sort((one, other) => other.length - one.length)
  return most && most.length > (next?.length ?? 0) ? most[0]! : null
}

/** Formulas of a column that a test takes, by their rows: those in some rows, and all that these lead to. */
function connected(
  sheet: Sheet,
  { r1, r2 }: Pick<Rect, 'r1' | 'r2'>,
  c: number,
  { first, last }: ListRows,
  isTaken: (r: number, tree: Node) => boolean,
): Map<number, Node> {
  const found = new Map<number, Node>()
  const waiting = numbersFrom(r1, r2)
  for (let r = waiting.pop(); r !== undefined; r = waiting.pop()) {
    const tree = r < first || r > last || found.has(r) ? null : sheet.getCell(r, c)?.f
    if (!tree || !isTaken(r, tree)) continue
    found.set(r, tree)
    const readers = [...formulasReading(sheet, { r1: r, c1: c, r2: r, c2: c })]
    const inColumn = readers.filter(cell => cell.sheet === sheet && cell.c === c)
    waiting.push(r - 1, r + 1, ...rowsOfColumn(tree, c), ...inColumn.map(cell => cell.r))
  }
  return found
}

/**
 * The balances of one column that are out of order since records of it have changed places; `replaced` tells what its
 * cells in the new place calculated before.
 */
function outOfOrder(
  sheet: Sheet,
  { r1, r2 }: Rect,
  c: number,
  list: ListRows & Columns,
  replaced: readonly Written[],
): Written[] {
  const known = balanceNear(sheet, r1, c, list)
  // The date of a record, or the number of an invoice, goes with it.
  if (!known || isOwnValue(sheet, { ...known, c }, { r1: list.first, r2: list.last })) return []
  const edge = rowsOfColumn(known.tree, c).includes(known.r - 1) ? list.first : list.last
  const shape = shapeOf(known.tree)
  const begins = (tree: Node): boolean => rowsOfColumn(tree, c).length === 0
  const isPlace = (r: number): boolean => r >= r1 && r <= r2
  const isOut = (r: number, tree: Node): boolean => {
    // A balance may begin again within its list, as it does each year.
    if (begins(tree)) return r !== edge && (isPlace(r) || isPlace(edge))
    // What was changed by hand stays as it is.
    return shapeOf(tree) === shape && (r === edge || !isAlike(known, { r, tree }))
  }
  const found = connected(sheet, { r1, r2 }, c, list, isOut)
  const rows = [...found.keys()]
  // One that passes over another on purpose still does when it comes back to its place.
  const isCircular = (r: number): boolean =>
    rowsOfColumn(found.get(r)!, c).some(row => row !== r && row > r === (edge === list.first))
  const isFar = (r: number): boolean => rowsOfColumn(found.get(r)!, c).some(row => Math.abs(row - r) > 2)
  const isSwapped = rows.some(r => !isPlace(r) || isCircular(r) || isFar(r))
  const lost = replaced.find(one => one.c === c && one.r === edge && begins(one.tree))
  const middle = rows.find(r => begins(found.get(r)!))
  const opening = middle === undefined ? lost : { r: middle, tree: found.get(middle)! }
  if (found.has(edge) ? !opening : middle !== undefined || !isSwapped) return []
  // One with a fee, or behind a blank row, stays as it is: where it reads a record that has gone below it, both would
  // read each other. A closing balance, which reads nothing in its own row, may stand anywhere.
  const goesAgainst = (cell: Cell, r: number): boolean =>
    cell.sheet === sheet && cell.c === c && !found.has(cell.r) && (edge === list.first ? cell.r < r : cell.r > r)
  const isRecord = ({ r, f }: Cell): boolean => refsOf(f!).some(ref => ref.r1 === r)
  const readersOf = (r: number): Cell[] => [...formulasReading(sheet, { r1: r, c1: c, r2: r, c2: c })].filter(isRecord)
  if ([...rows, ...numbersFrom(r1, r2)].some(r => readersOf(r).some(cell => goesAgainst(cell, r)))) return []
  return rows.map(r => ({ r, c, tree: r === edge ? inRow(opening!.tree, opening!.r, r, list) : asIn(known, r) }))
}

/**
 * What formulas beside a list read that closed it with a balance of its last record, which stands in another row now:
 * that of the one which is the last from now on.
 */
function closingWith(sheet: Sheet, row: number, written: readonly Written[], list: Rect): { cell: Cell; tree: Node }[] {
  const columns = new Set(written.flatMap(({ r, c, tree }) => (readsAbove(tree, r) ? [c] : [])))
  const readers = [...formulasReading(sheet, { ...list, r1: row, r2: row })]
  return readers.flatMap(cell => {
    if (cell.sheet === sheet && holdsCell(list, cell.r, cell.c)) return []
    const tree = mapRefs(cell.f!, ref => {
      const isClosing = !ref.deleted && ref.r1 === row && ref.r2 === row && columns.has(ref.c1) && ref.c1 === ref.c2
      return isClosing && sheetOf(ref, cell.sheet) === sheet ? { ...ref, r1: list.r2, r2: list.r2 } : ref
    })
    return tree === cell.f ? [] : [{ cell, tree }]
  })
}

/**
 * Has balances go on in the new order when whole records come back to their list after others have taken their places:
 * so two of them change places over free cells. Call it before they come, and what it returns when they are there.
 */
export function goOnInNewOrder(sheet: Sheet, from: Rect, place: Rect): () => void {
  const replaced = cellsIn(sheet, place).flatMap(({ r, c, f }) => (f ? [{ r, c, tree: f }] : []))
  return () => {
    const list = listOfMoved(sheet, place)
    if (!list) return
    const listed = { ...list, r1: list.first, r2: list.last }
    if (overlaps(from, listed)) return
    const now = numbersFrom(list.c1, list.c2).flatMap(c => outOfOrder(sheet, place, c, list, replaced))
    const closing = from.r1 === list.last + 1 ? closingWith(sheet, place.r2, now, listed) : []
    readAgain([...now.map(({ r, c, tree }) => ({ cell: { sheet, r, c }, tree })), ...closing])
  }
}
