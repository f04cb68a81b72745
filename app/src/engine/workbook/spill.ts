// Spilled arrays: a formula keeps its whole array and shows it over the cells to its right and
// below, if they are free.
import { areaOf, ERR, MAX_COLS, MAX_ROWS, Matrix, overlaps } from '../core/index.ts'
import type { CellValue, Rect } from '../types.ts'
import type { Cell } from './cell.ts'
import type { Sheet } from './sheet.ts'

/** Whether an area shares any cell with another one but the owner's own. */
function meetsBeside(owner: Cell, area: Rect, other: Rect): boolean {
  if (!overlaps(area, other)) return false
  const onlyOwner =
    Math.max(area.r1, other.r1) === owner.r &&
    Math.min(area.r2, other.r2) === owner.r &&
    Math.max(area.c1, other.c1) === owner.c &&
    Math.min(area.c2, other.c2) === owner.c
  return !onlyOwner
}

/** Whether something was typed into an array's area beside its owner. */
function holdsInput(owner: Cell, area: Rect): boolean {
  const { cells } = owner.sheet
  if (areaOf(area) > cells.size) {
    for (const cell of cells.values()) {
      const isInside = cell.r >= area.r1 && cell.r <= area.r2 && cell.c >= area.c1 && cell.c <= area.c2
      if (isInside && cell !== owner && cell.hasInput) return true
    }
    return false
  }
  let found = false
  for (let c = area.c1; c <= area.c2 && !found; c++) {
    cells.eachDown(c, area.r1, area.r2, cell => {
      found ||= cell !== owner && cell.hasInput
    })
  }
  return found
}

/** The formulas whose arrays an edit of an area runs into. An edit of the formula itself is none. */
export function spillsHitBy(sheet: Sheet, area: Rect): Cell[] {
  if (sheet.spills.size === 0) return []
  return [...sheet.spillCells.ownersIn(area)].filter(owner => meetsBeside(owner, area, sheet.spills.get(owner.key)!))
}

/** Whether another array covers part of an area beside its owner. */
const meetsSpill = (owner: Cell, area: Rect): boolean =>
  [...owner.sheet.spillCells.ownersIn(area)].some(
    other => other !== owner && meetsBeside(owner, area, owner.sheet.spills.get(other.key)!),
  )

/** Whether every cell of an area but its owner is free for an array. */
const hasRoom = (owner: Cell, area: Rect): boolean =>
  area.r2 < MAX_ROWS &&
  area.c2 < MAX_COLS &&
  !owner.sheet.merges.some(merged => meetsBeside(owner, area, merged)) &&
  !holdsInput(owner, area) &&
  !meetsSpill(owner, area)

/** Notes that an array took or left an area: whatever reads it must be computed. */
function areaChanged(sheet: Sheet, area: Rect): void {
  // Beside fewer cells than the array covers, the index of filled rows is faster built again.
  if (areaOf(area) > sheet.cells.size) sheet.dropFilled()
  else for (let r = area.r1; r <= area.r2; r++) for (let c = area.c1; c <= area.c2; c++) sheet.noteFilled(r, c)
  sheet.wb.pendingRects.push({ sheet, ...area })
  sheet.noteChange()
}

/** Removes a cell's spill area and its mark as one that found no room. */
export function clearSpill(cell: Cell): void {
  const { sheet } = cell
  if (sheet.blockedSpills.size > 0) sheet.blockedSpills.delete(cell)
  if (sheet.spills.size === 0) return
  const area = sheet.spills.get(cell.key)
  if (!area) return
  sheet.spillCells.delete(cell)
  sheet.spills.delete(cell.key)
  sheet.dropColCache(area.c1, area.c2)
  areaChanged(sheet, area)
}

/** Stores a formula's new value; an array takes, keeps or changes its spill area, or shows #SPILL!. */
export function applySpill(cell: Cell, value: CellValue | Matrix): void {
  const { sheet } = cell
  if (!(value instanceof Matrix)) {
    clearSpill(cell)
    cell.result = value
    return
  }
  const area = { r1: cell.r, c1: cell.c, r2: cell.r + value.rows - 1, c2: cell.c + value.cols - 1 }
  const room = hasRoom(cell, area)
  const current = sheet.spills.get(cell.key)
  if (room && current && current.r2 === area.r2 && current.c2 === area.c2) {
    cell.result = value
    return
  }
  clearSpill(cell)
  if (!room) {
    cell.result = ERR.SPILL
    sheet.blockedSpills.add(cell)
    return
  }
  sheet.spillCells.add(cell, area)
  sheet.spills.set(cell.key, area)
  sheet.spillReach.r2 = Math.max(sheet.spillReach.r2, area.r2)
  sheet.spillReach.c2 = Math.max(sheet.spillReach.c2, area.c2)
  cell.result = value
  areaChanged(sheet, area)
}
