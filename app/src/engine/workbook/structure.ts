// Inserting and deleting whole rows and columns: cells take new places, and everything anchored to
// them or referring to them, on any sheet, follows.
import { type EditedPlace, followEditInName } from '../parser/index.ts'
import type { Cell } from './cell.ts'
import { clearFormula } from './input.ts'
import { rewriteNames } from './names.ts'
import type { Sheet } from './sheet.ts'
import { moveFields } from './sheet-fields.ts'
import { Shift } from './shift.ts'
import type { Workbook } from './workbook.ts'

/** Called after cells have moved: for features that keep positions outside the workbook. */
export const followers: ((shift: Shift) => void)[] = []

export function insertRows(wb: Workbook, sheet: Sheet, at: number, count: number): void {
  shiftStructure(new Shift(wb, sheet, 'row', [{ at, count }]))
}
export function deleteRows(wb: Workbook, sheet: Sheet, at: number, count: number): void {
  shiftStructure(new Shift(wb, sheet, 'row', [{ at, count: -count }]))
}
export function insertCols(wb: Workbook, sheet: Sheet, at: number, count: number): void {
  shiftStructure(new Shift(wb, sheet, 'col', [{ at, count }]))
}
export function deleteCols(wb: Workbook, sheet: Sheet, at: number, count: number): void {
  shiftStructure(new Shift(wb, sheet, 'col', [{ at, count: -count }]))
}

export function insertRowsAbove(wb: Workbook, sheet: Sheet, rows: readonly number[]): void {
  const places: EditedPlace[] = []
  for (const at of rows.toSorted((a, b) => a - b)) {
    const last = places.at(-1)
    if (last?.at === at) last.count++
    else places.push({ at, count: 1 })
  }
  shiftStructure(new Shift(wb, sheet, 'row', places))
}
export function deleteEachRow(wb: Workbook, sheet: Sheet, rows: readonly number[]): void {
  const places: EditedPlace[] = []
  for (const at of new Set(rows.toSorted((a, b) => a - b))) {
    const last = places.at(-1)
    if (last && last.at - last.count === at) last.count--
    else places.push({ at, count: -1 })
  }
  shiftStructure(new Shift(wb, sheet, 'row', places))
}

function shiftStructure(shift: Shift): void {
  const { wb, sheet } = shift
  if (shift.places.every(({ count }) => count === 0)) return
  const arrays = [...sheet.spills.keys()].map(owner => sheet.cells.get(owner))
  moveCells(shift)
  wb.allStale = true
  wb.indexStale = true
  // Tables among them, before formulas: references without a table's name look for their table then.
  moveFields(shift)
  moveWatches(shift)
  for (const follow of followers) follow(shift)
  moveReferences(shift)
  sheet.invalidateBounds()
  // Many edits in one batch are computed once at its end, and sooner where their results are read.
  if (wb.batchDepth === 0) wb.fullRecalc()
  for (const owner of arrays) if (owner?.dirty) wb.computeCell(owner)
}

/** Files every cell under its new place, in the same order. Spilled arrays are laid out again afterwards. */
function moveCells(shift: Shift): void {
  const { wb, sheet } = shift
  sheet.spills.clear()
  sheet.spillCells.clear()
  sheet.blockedSpills.clear()
  sheet.dropFilled()
  for (const other of wb.sheets) other.dropAllCache()
  const byRow = shift.axis === 'row'
  const first = shift.places[0]!.at
  const stay: Cell[] = []
  const moved: Cell[] = []
  for (const cell of sheet.cells.values()) {
    // From the first one that moves on, all are stored again: that keeps them in order.
    if (moved.length > 0 || (byRow ? cell.r : cell.c) >= first) moved.push(cell)
    else stay.push(cell)
  }
  // Filling a new map is faster than taking most cells out of the old one.
  if (moved.length < stay.length) for (const cell of moved) sheet.cells.delete(cell.key)
  else {
    sheet.cells.clear()
    for (const cell of stay) sheet.cells.add(cell)
  }
  for (const cell of moved) {
    const i = shift.index(byRow ? cell.r : cell.c)
    if (i === null) {
      clearFormula(wb, cell)
      continue
    }
    if (byRow) cell.r = i
    else cell.c = i
    sheet.cells.add(cell)
  }
}

/** Cells of the Watch Window. */
function moveWatches(shift: Shift): void {
  const { wb, sheet } = shift
  wb.props.watches = wb.props.watches?.filter(watch => {
    if (watch.s !== sheet.uid) return true
    const now = shift.cell(watch.r, watch.c)
    if (now) Object.assign(watch, now)
    return now !== null
  })
}

/** Has every formula and defined name follow the cells it refers to; every formula must be computed again. */
function moveReferences(shift: Shift): void {
  const { wb, sheet } = shift
  wb.forEachFormula(cell => {
    const tree = shift.formula(cell.f!, cell.sheet)
    if (tree !== cell.f) wb.rewriteFormula(cell, tree)
    cell.dirty = true
  })
  rewriteNames(wb, (tree, defined) => followEditInName(tree, (defined.sheet ?? sheet).name, sheet.name, shift))
}
