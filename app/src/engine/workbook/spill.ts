// Spilled arrays: a formula keeps its whole array and shows it over the cells to its right and
// below, if they are free.
import { ERR, KEY, MAX_COLS, MAX_ROWS, Matrix } from '../core/index.ts'
import type { CellValue, Rect, SheetRect } from '../types.ts'
import type { Cell } from './cell.ts'

const within = (r: number, c: number, area: Rect): boolean =>
  r >= area.r1 && r <= area.r2 && c >= area.c1 && c <= area.c2

/** Whether a merged area meets an array's area anywhere but at its owner. */
function meetsMerge(owner: Cell, area: Rect): boolean {
  return owner.sheet.merges.some(m => {
    const r1 = Math.max(m.r1, area.r1)
    const c1 = Math.max(m.c1, area.c1)
    const r2 = Math.min(m.r2, area.r2)
    const c2 = Math.min(m.c2, area.c2)
    const onlyOwner = r1 === owner.r && r2 === owner.r && c1 === owner.c && c2 === owner.c
    return r1 <= r2 && c1 <= c2 && !onlyOwner
  })
}

/** Whether something was typed into an array's area beside its owner. */
function holdsInput(owner: Cell, area: Rect): boolean {
  const { cells } = owner.sheet
  const size = (area.r2 - area.r1 + 1) * (area.c2 - area.c1 + 1)
  if (size > cells.size) {
    for (const cell of cells.values()) {
      if (cell !== owner && cell.hasInput && within(cell.r, cell.c, area)) return true
    }
    return false
  }
  for (let r = area.r1; r <= area.r2; r++) {
    for (let c = area.c1; c <= area.c2; c++) {
      const cell = cells.get(KEY(r, c))
      if (cell && cell !== owner && cell.hasInput) return true
    }
  }
  return false
}

/** Whether another spilled array covers part of an area. */
const meetsSpill = (owner: Cell, area: Rect): boolean => {
  for (const [key, other] of owner.sheet.spills) {
    const apart = other.r1 > area.r2 || other.r2 < area.r1 || other.c1 > area.c2 || other.c2 < area.c1
    if (!apart && key !== owner.key) return true
  }
  return false
}

/** Whether every cell of an area but its owner is free for an array. */
const hasRoom = (owner: Cell, area: Rect): boolean =>
  area.r2 < MAX_ROWS &&
  area.c2 < MAX_COLS &&
  !meetsMerge(owner, area) &&
  !holdsInput(owner, area) &&
  !meetsSpill(owner, area)

/** Removes a cell's spill area and its mark as one that found no room. */
export function clearSpill(cell: Cell, changes: SheetRect[] | null): void {
  const { sheet } = cell
  if (sheet.blockedSpills.size > 0) sheet.blockedSpills.delete(cell)
  if (sheet.spills.size === 0) return
  const owner = cell.key
  const area = sheet.spills.get(owner)
  if (!area) return
  for (let r = area.r1; r <= area.r2; r++) {
    for (let c = area.c1; c <= area.c2; c++) {
      const key = KEY(r, c)
      if (sheet.spillCells.get(key) === owner) sheet.spillCells.delete(key)
    }
  }
  sheet.spills.delete(owner)
  sheet.dropColCache(area.c1, area.c2)
  sheet.dropFilled()
  changes?.push({ sheet, ...area })
  sheet.stamp++
}

/** Stores a formula's new value; an array takes, keeps or changes its spill area, or shows #SPILL!. */
export function applySpill(cell: Cell, value: CellValue | Matrix, changes: SheetRect[] | null): void {
  const { sheet } = cell
  if (!(value instanceof Matrix)) {
    clearSpill(cell, changes)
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
  clearSpill(cell, changes)
  if (!room) {
    cell.result = ERR.SPILL
    sheet.blockedSpills.add(cell)
    return
  }
  const owner = cell.key
  sheet.spills.set(owner, area)
  for (let r = area.r1; r <= area.r2; r++) {
    for (let c = area.c1; c <= area.c2; c++) sheet.spillCells.set(KEY(r, c), owner)
  }
  sheet.dropFilled()
  changes?.push({ sheet, ...area })
  sheet.stamp++
  cell.result = value
}
