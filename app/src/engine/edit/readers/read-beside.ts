// Lists that stand beside another one, whose formulas read them: the marks for some points, or who paid how much. A
// whole row that is deleted takes a record of both.
import { MAX_COLS } from '../../core/index.ts'
import { holdsCell } from '../../core/rects.ts'
import { someNode } from '../../parser/index.ts'
import { cellsIn } from '../../snapshot/cells.ts'
import type { Rect } from '../../types.ts'
import type { Cell } from '../../workbook/cell.ts'
import { rectsRead } from '../../workbook/indexing.ts'
import { currentRegion } from '../../workbook/region.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import { isSum } from '../lists/totals.ts'

/** Rows that are looked at. */
const LOOKED_AT = 100

const shareColumns = (a: Rect, b: Rect): boolean => a.c1 <= b.c2 && b.c1 <= a.c2

/** Whether a formula reads from the first record to that in its own row, as a running total does. */
const runsAlong = ({ r, f }: Cell): boolean =>
  f !== null && someNode(f, node => node.t === 'ref' && node.ar1 && !node.ar2 && node.r2 === r)

/** What a formula reads of another list beside its own, as far as that stands in some row; null without any. */
function readBeside(cell: Cell, r: number, isPart: (read: Rect) => boolean): Rect | null {
  if (runsAlong(cell)) return null
  const { sheet, c } = cell
  const reads = rectsRead(cell).filter(read => read.sheet === sheet && read.r1 <= r && read.r2 >= r)
  const parts = reads.filter(isPart)
  const list = parts.length > 0 ? currentRegion(sheet, cell.r, c) : null
  if (!list) return null
  // A share of the whole, or a rank, reads its own record, which may go on beyond a blank column.
  const own = [list, ...reads.filter(read => read.r1 === read.r2)]
  const beside = parts.find(read => !own.some(area => shareColumns(area, read)))
  return beside ? { r1: r, c1: beside.c1, r2: r, c2: beside.c2 } : null
}

/**
 * Cells of a row as far as they belong to a record that was typed, which may be calculated from its other entries.
 * Where they are blank, as the meal of someone who doesn't come, the whole record; so is a blank row amid the list.
 * Null without any.
 */
function ofRecord(sheet: Sheet, cells: Rect): Rect | null {
  const { r1: r, c1 } = cells
  const [first] = cellsIn(sheet, cells).filter(({ hasInput }) => hasInput)
  const list = currentRegion(sheet, r, first?.c ?? c1) ?? cells
  const record = { ...list, r1: r, r2: r }
  const inputs = cellsIn(sheet, record).filter(({ hasInput }) => hasInput)
  const isPart = inputs.length > 0 ? inputs.some(({ isFormula }) => !isFormula) : list.r1 < r && list.r2 > r
  if (!isPart) return null
  return first ? cells : record
}

/** What some rows hold of two lists: a formula of the one, and the entries of the other that it reads among others. */
export interface OfTwoLists {
  readonly formula: { readonly r: number; readonly c: number }
  readonly entries: Rect
}

/** The last of the results that a total adds up, right above it; the cell itself where it is none. */
function lastAddedUp(cell: Cell): Cell {
  const { sheet, r, c, f } = cell
  const above = f && isSum(f) && r > 0 ? sheet.getCell(r - 1, c) : undefined
  const isPart = above?.isFormula && rectsRead(cell).some(read => read.sheet === sheet && holdsCell(read, r - 1, c))
  return isPart ? above : cell
}

/**
 * The first of some rows, ascending, that belongs to two lists side by side of which one reads the other. Null without
 * any, and where all that is read goes with them.
 */
export function ofTwoLists(sheet: Sheet, rows: readonly number[]): OfTwoLists | null {
  const [first, last] = [rows[0] ?? 0, rows.at(-1) ?? 0]
  for (const r of rows.slice(0, LOOKED_AT)) {
    for (const cell of cellsIn(sheet, { r1: r, c1: 0, r2: r, c2: MAX_COLS - 1 })) {
      const isPart = (read: Rect): boolean => read.r1 < first || read.r2 > last
      const read = cell.isFormula ? readBeside(lastAddedUp(cell), r, isPart) : null
      const entries = read && ofRecord(sheet, read)
      if (entries) return { formula: { r, c: cell.c }, entries }
    }
  }
  return null
}
