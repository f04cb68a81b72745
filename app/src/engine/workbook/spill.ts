// Spilled arrays: a formula keeps its whole array and shows it over the cells to its right and
// below, if they are free.
import { areaOf, ERR, MAX_COLS, MAX_ROWS, Matrix, overlaps } from '../core/index.ts'
import { contextOf, evaluate, finalize } from '../evaluate/index.ts'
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

/** A cell of an array's area beside its owner that something was typed into. */
function inputIn(owner: Cell, area: Rect): Cell | null {
  const { cells } = owner.sheet
  if (areaOf(area) > cells.size) {
    for (const cell of cells.values()) {
      const isInside = cell.r >= area.r1 && cell.r <= area.r2 && cell.c >= area.c1 && cell.c <= area.c2
      if (isInside && cell !== owner && cell.hasInput) return cell
    }
    return null
  }
  let found: Cell | null = null
  for (let c = area.c1; c <= area.c2 && !found; c++) {
    cells.eachDown(c, area.r1, area.r2, cell => {
      if (cell !== owner && cell.hasInput) found ??= cell
    })
  }
  return found
}

/** The formulas whose arrays an edit of an area runs into. An edit of the formula itself is none. */
export function spillsHitBy(sheet: Sheet, area: Rect): Cell[] {
  if (sheet.spills.size === 0) return []
  return [...sheet.spillCells.ownersIn(area)].filter(owner => meetsBeside(owner, area, sheet.spills.get(owner.key)!))
}

/** The formula of another array that covers part of an area beside its owner. */
const spillIn = (owner: Cell, area: Rect): Cell | null =>
  [...owner.sheet.spillCells.ownersIn(area)].find(
    other => other !== owner && meetsBeside(owner, area, owner.sheet.spills.get(other.key)!),
  ) ?? null

/** What takes a cell that an array needs: the end of the sheet, merged cells, a typed cell or another array. */
export type SpillObstacle = { kind: 'end' } | { kind: 'merged'; area: Rect } | { kind: 'input' | 'array'; cell: Cell }

/** What keeps an array from an area that begins at its formula; null when it has room. */
function obstacleIn(owner: Cell, area: Rect): SpillObstacle | null {
  if (area.r2 >= MAX_ROWS || area.c2 >= MAX_COLS) return { kind: 'end' }
  const merged = owner.sheet.merges.find(other => meetsBeside(owner, area, other))
  if (merged) return { kind: 'merged', area: merged }
  const input = inputIn(owner, area)
  if (input) return { kind: 'input', cell: input }
  const other = spillIn(owner, area)
  return other && { kind: 'array', cell: other }
}

const areaFor = ({ r, c }: Cell, { rows, cols }: Matrix): Rect => ({ r1: r, c1: c, r2: r + rows - 1, c2: c + cols - 1 })

/** What is in the way of a formula that shows #SPILL!; null for all others. */
export function spillObstacle(cell: Cell): SpillObstacle | null {
  if (!cell.f || !cell.sheet.blockedSpills.has(cell)) return null
  const result = finalize(evaluate(cell.f, contextOf(cell)))
  return result instanceof Matrix ? obstacleIn(cell, areaFor(cell, result)) : null
}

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
  const area = areaFor(cell, value)
  const room = obstacleIn(cell, area) === null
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
