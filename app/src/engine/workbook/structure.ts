// Inserting and deleting whole rows and columns: cells take new places, and everything anchored to
// them or referring to them, on any sheet, follows.
import { Matrix } from '../core/index.ts'
import type { EditedPlace } from '../parser/index.ts'
import type { Rect } from '../types.ts'
import { followInBook } from './book-fields.ts'
import { clearFormula } from './input.ts'
import { moveFormulas } from './move-formulas.ts'
import { rewriteNames } from './names.ts'
import { keepFolded } from './outline.ts'
import type { Sheet } from './sheet.ts'
import { followInSheets } from './sheet-fields.ts'
import { Shift } from './shift.ts'
import { applySpill } from './spill.ts'
import { followNewRecords } from './table-size.ts'
import { keepWindows } from './windows.ts'
import type { Workbook } from './workbook.ts'

/** Called after cells have moved: for features that keep positions outside the workbook. */
export const followers: ((shift: Shift) => void)[] = []

/**
 * Called after cells have moved without the whole rows or columns that they are in. `now` tells where a rectangle is
 * then; null when it was taken apart.
 */
export const cellFollowers: ((sheet: Sheet, now: (rect: Rect) => Rect | null) => void)[] = []

/** How many criteria the filters of a sheet have. */
export const countCriteria = ({ filter, tables }: Sheet): number =>
  [filter, ...tables].reduce((sum, target) => sum + Object.keys(target?.criteria ?? {}).length, 0)

/** Called with a sheet some of whose filters lost criteria with their columns: it shows other rows then. */
export const refilters: ((sheet: Sheet) => void)[] = []

/** Runs a change and tells which rows and columns came or went in it. */
export function noteShifts<T>(change: () => T): { result: T; shifts: Shift[] } {
  const shifts: Shift[] = []
  const note = (shift: Shift): void => void shifts.push(shift)
  followers.push(note)
  try {
    return { result: change(), shifts }
  } finally {
    followers.splice(followers.indexOf(note), 1)
  }
}

export function insertRows(wb: Workbook, sheet: Sheet, at: number, count: number): void {
  shiftStructure(new Shift(wb, sheet, 'row', [{ at, count }]))
  if (count > 0) sheet.insertedRows.add(at, at + count - 1)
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
  const foldAgain = keepFolded(sheet, shift.axis)
  const criteria = countCriteria(sheet)
  const arrays = [...sheet.spills.keys()].map(owner => sheet.cells.get(owner))
  const growTables = followNewRecords(shift)
  const straighten = keepWindows(shift)
  wb.overwritten?.follow(shift)
  moveFormulas(shift)
  moveCells(shift)
  sheet.invalidateBounds()
  wb.allStale = true
  wb.indexStale = true
  // Tables among them, before formulas: references without a table's name look for their table then.
  followInSheets(shift)
  foldAgain(i => shift.index(i))
  followInBook(shift)
  for (const follow of followers) follow(shift)
  rewriteNames(wb, (tree, { sheet: home }) => shift.name(tree, home))
  growTables()
  straighten()
  sheet.invalidateBounds()
  // Circles go on from what their arrays gave.
  if (wb.iterative.enabled) {
    for (const owner of arrays) if (owner?.formula && owner.result instanceof Matrix) applySpill(owner, owner.result)
  }
  // Many edits in one batch are computed once at its end, and sooner where their results are read.
  if (wb.batchDepth === 0) wb.fullRecalc()
  for (const owner of arrays) if (owner?.dirty) wb.computeCell(owner)
  if (countCriteria(sheet) < criteria) for (const refilter of refilters) refilter(sheet)
}

/** Gives every cell its new place, in the same order. Spilled arrays are laid out again afterwards. */
function moveCells(shift: Shift): void {
  const { wb, sheet } = shift
  sheet.spills.clear()
  sheet.spillCells.clear()
  sheet.blockedSpills.clear()
  sheet.dropFilled()
  for (const other of wb.sheets) other.dropAllCache()
  const byRow = shift.axis === 'row'
  const first = shift.places[0]!.at
  sheet.cells.move(
    cell => (byRow ? cell.r : cell.c) >= first,
    cell => {
      const i = shift.index(byRow ? cell.r : cell.c)
      if (i === null) {
        if (!byRow && sheet.autoRows.has(cell.r)) sheet.unfit(cell.r)
        clearFormula(wb, cell)
        return false
      }
      if (byRow) cell.r = i
      else cell.c = i
      return true
    },
  )
}
