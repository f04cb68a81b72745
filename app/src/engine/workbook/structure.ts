// Inserting and deleting whole rows and columns: cells take new places, and everything anchored to
// them or referring to them, on any sheet, follows.
import { type EditedPlace, followEditInName } from '../parser/index.ts'
import type { Cell } from './cell.ts'
import { followers } from './followers.ts'
import { clearFormula } from './input.ts'
import { rewriteNames } from './names.ts'
import { RowSet } from './row-set.ts'
import type { Sheet } from './sheet.ts'
import { Shift } from './shift.ts'
import { dropTableColumns, dropTableReferences } from './table-operations.ts'
import { shiftFilter, shiftTables } from './table-shift.ts'
import type { Workbook } from './workbook.ts'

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
  if (shift.axis === 'row') moveRows(shift)
  else moveCols(shift)
  shiftFilter(shift)
  const lost = shiftTables(shift)
  // Before formulas are stored anew: that is when references without a table's name look for their table.
  for (const { table, names } of lost.columns) dropTableColumns(wb, table, names)
  for (const table of lost.tables) dropTableReferences(wb, table)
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
    sheet.cells = new Map()
    for (const cell of stay) sheet.cells.set(cell.key, cell)
  }
  for (const cell of moved) {
    const i = shift.index(byRow ? cell.r : cell.c)
    if (i === null) {
      clearFormula(wb, cell)
      continue
    }
    if (byRow) cell.r = i
    else cell.c = i
    sheet.cells.set(cell.key, cell)
  }
}

function moveMap<T>(byIndex: ReadonlyMap<number, T>, shift: Shift): Map<number, T> {
  const moved = new Map<number, T>()
  for (const [i, value] of byIndex) {
    const now = shift.index(i)
    if (now !== null) moved.set(now, value)
  }
  return moved
}
const moveAll = (indexes: Iterable<number>, shift: Shift): number[] =>
  [...indexes].map(shift.index).filter(i => i !== null)

/** The number of frozen rows or columns: what is inserted among them is frozen too. */
const moveFrozen = (frozen: number, shift: Shift): number => {
  const span = frozen > 0 ? shift.span(0, frozen - 1) : null
  return span ? span[1] + 1 : 0
}

function moveRows(shift: Shift): void {
  const { sheet } = shift
  sheet.rowHeights = moveMap(sheet.rowHeights, shift)
  sheet.hiddenRows = new RowSet(moveAll(sheet.hiddenRows, shift))
  sheet.filteredRows = new RowSet(moveAll(sheet.filteredRows, shift))
  sheet.rowStyles = moveMap(sheet.rowStyles, shift)
  sheet.rowLevels = moveMap(sheet.rowLevels, shift)
  sheet.rowCollapsed = new Set(moveAll(sheet.rowCollapsed, shift))
  sheet.autoRows = new Set(moveAll(sheet.autoRows, shift))
  sheet.freeze.rows = moveFrozen(sheet.freeze.rows, shift)
  if (sheet.breaks) sheet.breaks.rows = moveAll(sheet.breaks.rows, shift)
}

function moveCols(shift: Shift): void {
  const { sheet } = shift
  sheet.colWidths = moveMap(sheet.colWidths, shift)
  sheet.hiddenCols = new Set(moveAll(sheet.hiddenCols, shift))
  sheet.colStyles = moveMap(sheet.colStyles, shift)
  sheet.colLevels = moveMap(sheet.colLevels, shift)
  sheet.colCollapsed = new Set(moveAll(sheet.colCollapsed, shift))
  sheet.freeze.cols = moveFrozen(sheet.freeze.cols, shift)
  if (sheet.breaks) sheet.breaks.cols = moveAll(sheet.breaks.cols, shift)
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
