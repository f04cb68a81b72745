// A balance is closed below its list, in the row of the totals or one of its own, or among totals elsewhere, and
// the next month begins with it on a sheet of its own. Once people have further records taken in at the end
// of the list, the last of these has the last balance.
import { mapRefs, someNode } from '../../parser/index.ts'
import { cellsIn } from '../../snapshot/cells.ts'
import type { Node, Rect, RefNode } from '../../types.ts'
import type { Cell } from '../../workbook/cell.ts'
import { sheetOf } from '../../workbook/formula-references.ts'
import { formulasReading, rectsRead } from '../../workbook/indexing.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import { readAgain } from '../blocks/moved-records.ts'
import { isAlike } from './shared-formulas.ts'
import { isTotalRow } from './totals.ts'

type Place = Pick<Cell, 'sheet' | 'r' | 'c'>

/** Whether a reference on some sheet means a single cell. */
const isOf = (ref: RefNode, host: Sheet, { sheet, r, c }: Place): boolean =>
  !ref.deleted && sheetOf(ref, host) === sheet && ref.r1 === r && ref.r2 === r && ref.c1 === c && ref.c2 === c

const reads = (tree: Node | null | undefined, host: Sheet, cell: Place): boolean =>
  !!tree && someNode(tree, node => node.t === 'ref' && isOf(node, host, cell))

/** Whether a formula calculates with what stands in its row, as the balance of one more record does. */
const readsOwnRow = (cell: Cell): boolean =>
  rectsRead(cell).some(({ sheet, r1, r2 }) => sheet === cell.sheet && r1 <= cell.r && r2 >= cell.r)

/** Whether the formula below a cell goes on from it. */
const isGoneOnFrom = (cell: Place): boolean => reads(cell.sheet.getCell(cell.r + 1, cell.c)?.f, cell.sheet, cell)

/**
 * Whether a balance begins with a cell: as the first one of its column, or above the list, where only the first record
 * reads it.
 */
function opensBalance(cell: Cell): boolean {
  const { sheet, r, c } = cell
  if (isGoneOnFrom(cell)) return true
  return [...formulasReading(sheet, { r1: r, c1: c, r2: r, c2: c })].some(first => {
    if (first.sheet !== sheet || !reads(first.f, sheet, cell) || !isGoneOnFrom(first)) return false
    // What all records add up, each from its own row, is no beginning.
    const next = sheet.getCell(first.r + 1, first.c)!.f!
    return !isAlike({ r: first.r, tree: first.f! }, { r: first.r + 1, tree: next })
  })
}

/** The formulas of a record that go on from an entry of the one above: the reading of a meter, or a till's count. */
const goingOnFrom = ({ sheet, r, c }: Place, { c1, c2 }: Rect): Cell[] =>
  cellsIn(sheet, { r1: r + 1, c1, r2: r + 1, c2 }).filter(next => reads(next.f, sheet, { sheet, r, c }))

/** Whether a list on another sheet begins with a cell that shows such an entry, and goes on as the list of this does. */
const opensEntries = (cell: Cell, c: number, known: readonly Cell[]): boolean =>
  cell.f?.t === 'ref' &&
  known.some(own => {
    const next = cell.sheet.getCell(cell.r + 1, own.c)?.f
    const isPlace = cell.c === c || cell.c === own.c
    return isPlace && !!next && isAlike({ r: own.r, tree: own.f! }, { r: cell.r + 1, tree: next })
  })

/** Whether a cell shows nothing but another one and stands right beside a total of the list that this belongs to. */
function isBesideTotal({ sheet, r, c, f }: Cell, last: Place, records: Rect): boolean {
  if (f?.t !== 'ref') return false
  const isTotal = (cell: Cell | undefined): boolean =>
    !!cell && rectsRead(cell).some(read => read.sheet === last.sheet && read.r1 < last.r && read.r2 === records.r2)
  const beside = [sheet.getCell(r - 1, c), sheet.getCell(r + 1, c), sheet.getCell(r, c - 1), sheet.getCell(r, c + 1)]
  return beside.some(isTotal)
}

/**
 * Whether a cell shows the last balance among totals, such as "In", "Out" and "Left" beside a cash book or on a sheet
 * for the whole year. `records` are the new ones, which the totals read by now.
 */
function isAmongTotals(cell: Cell, last: Place, records: Rect): boolean {
  const { sheet, r, c } = cell
  if (sheet === last.sheet && c >= records.c1 && c <= records.c2 && r >= last.r) return false
  // The balance that opens the list stays what it is.
  const isFirst = !reads(last.sheet.getCell(last.r, last.c)?.f, last.sheet, { ...last, r: last.r - 1 })
  return !isFirst && isBesideTotal(cell, last, records)
}

/**
 * Has what closed a list with its last balance in a column close it with that of new records at its end. Below other
 * columns, such as the balances of twelve months, the last entry in the row of the totals is followed.
 */
export function closeWithNew(sheet: Sheet, records: Rect, c: number): void {
  const { r1, r2 } = records
  if (r1 === 0 || !sheet.getCell(r2, c)?.input) return
  const isBalance = reads(sheet.getCell(r2, c)?.f, sheet, { sheet, r: r2 - 1, c })
  const below = [r2 + 1, r2 + 2].map(r => sheet.getCell(r, c)).find(cell => cell?.isFormula)
  const isTotals = below !== undefined && isTotalRow(sheet, below.r, records)
  const entries = isBalance ? [] : goingOnFrom({ sheet, r: r2 - 1, c }, records)
  if (isBalance ? below && readsOwnRow(below) && !isTotals : !isTotals && entries.length === 0) return
  const last = { sheet, r: r1 - 1, c }
  const closes = (cell: Cell): boolean => {
    if (!isBalance && cell.sheet !== sheet) return opensEntries(cell, c, entries)
    if (!isBalance) return cell.r === below?.r && cell.c === c && isBesideTotal(cell, last, records)
    return (cell.sheet === sheet ? cell.r === below?.r : opensBalance(cell)) || isAmongTotals(cell, last, records)
  }
  const closing = [...formulasReading(sheet, { r1: last.r, c1: c, r2: last.r, c2: c })].filter(closes)
  const now = (cell: Cell): Node =>
    mapRefs(cell.f!, ref => (isOf(ref, cell.sheet, last) ? { ...ref, r1: r2, r2 } : ref))
  readAgain(closing.filter(cell => reads(cell.f, cell.sheet, last)).map(cell => ({ cell, tree: now(cell) })))
}
