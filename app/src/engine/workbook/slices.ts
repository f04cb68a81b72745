// Calculation in slices: after an entry that very many formulas depend on, the window paints what is in view and has
// the rest computed bit by bit. Every cell is computed before it is read, so nobody meets an old result. What circles
// and new arrays give depends on the order of computing: where one turns up, all is put back and computed at once.
import { Matrix, type Pieces } from '../core/index.ts'
import type { Cell } from './cell.ts'
import { computeAll, computeCell } from './recalc.ts'
import { clearSpill } from './spill.ts'
import type { Workbook } from './workbook.ts'

/** Fewer formulas are computed at once. */
const MANY = 1000

/** The formulas that an edit has left for later, with the results that they had before it. */
export interface LeftCells {
  readonly cells: Pieces<Cell>
  readonly before: readonly Cell['result'][]
  /** Place of the first one that may still have to be computed. */
  next: number
}

/** Leaves formulas that have just been marked for later, where that can't change a result; null where it can. */
export function leave(wb: Workbook, cells: Pieces<Cell>): LeftCells | null {
  const isOrdinary =
    !wb.iterative.enabled &&
    !wb.computed &&
    wb.circles.size === 0 &&
    wb.sheets.every(({ blockedSpills }) => blockedSpills.size === 0)
  if (cells.length < MANY || !isOrdinary) return null
  const before = new Array<Cell['result']>(cells.length)
  for (let i = 0; i < cells.length; i++) {
    const { result } = cells.at(i)
    if (result instanceof Matrix) return null
    before[i] = result
  }
  return { cells, before, next: 0 }
}

/** Whether a circle or an array has turned up since the formulas were left. */
const isDisturbed = (wb: Workbook): boolean =>
  wb.circles.size > 0 ||
  wb.pendingRects.length > 0 ||
  wb._extraDirty.size > 0 ||
  wb.sheets.some(({ blockedSpills }) => blockedSpills.size > 0)

/** Computes everything at once, from the results before the edit on. */
function startAgain(wb: Workbook, { cells, before }: LeftCells): void {
  wb.circles.clear()
  wb.circular = null
  for (let i = 0; i < cells.length; i++) {
    const cell = cells.at(i)
    clearSpill(cell)
    cell.result = before[i]!
    cell.dirty = true
    cell.sheet.dropValueCache(cell)
  }
  computeAll(wb, cells)
  wb.circular ??= [...wb.circles].at(-1) ?? null
}

/** Computes formulas that were left for later, for about this many milliseconds. True when none is left. */
export function continueResults(wb: Workbook, milliseconds: number): boolean {
  const { left } = wb
  if (!left || wb.depth > 0) return true
  const end = Date.now() + milliseconds
  const { cells } = left
  while (left.next < cells.length && !isDisturbed(wb)) {
    computeCell(wb, cells.at(left.next++))
    if (Date.now() >= end) return false
  }
  wb.left = null
  if (isDisturbed(wb)) startAgain(wb, left)
  // Formulas that were read before an array covered their cells.
  if (wb._extraDirty.size > 0 && wb.batchDepth === 0) wb.recalc()
  else wb.emit({ type: 'calc' })
  return true
}

/** Computes all formulas that were left for later. */
export function finishLeft(wb: Workbook): void {
  if (wb.left) continueResults(wb, Number.POSITIVE_INFINITY)
}
