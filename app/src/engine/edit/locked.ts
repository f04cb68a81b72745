// Whether protection keeps cells from being changed, asked for whole areas: formats of rows and columns
// are looked at once each, and of the cells only those that are stored.

import { overlaps, without } from '../core/rects.ts'
import { cellsIn } from '../snapshot/cells.ts'
import type { Rect, Style } from '../types.ts'
import type { Sheet } from '../workbook/sheet.ts'

const unlocked = (style: Style | undefined): boolean => style?.locked === false

/** Whether a cell of a rectangle shows a locked format. */
function showsLocked(sheet: Sheet, rect: Rect): boolean {
  const { r1, c1, r2, c2 } = rect
  if (!unlocked(sheet.getStyle(r1, c1))) return true
  if (r1 === r2 && c1 === c2) return false
  // Cells with a format of their own hide that of their row, column or sheet.
  const ownInRow = new Map<number, number>()
  const ownInCol = new Map<number, number>()
  for (const cell of cellsIn(sheet, rect)) {
    if (!cell.style) continue
    if (!unlocked(cell.style)) return true
    ownInRow.set(cell.r, (ownInRow.get(cell.r) ?? 0) + 1)
    if (!sheet.rowStyles.has(cell.r)) ownInCol.set(cell.c, (ownInCol.get(cell.c) ?? 0) + 1)
  }
  let plainRows = r2 - r1 + 1
  for (const [r, style] of sheet.rowStyles) {
    if (r < r1 || r > r2) continue
    plainRows--
    if (!unlocked(style) && (ownInRow.get(r) ?? 0) <= c2 - c1) return true
  }
  for (let c = c1; c <= c2 && plainRows > 0; c++) {
    if (!unlocked(sheet.colStyles.get(c) ?? sheet.allStyle) && (ownInCol.get(c) ?? 0) < plainRows) return true
  }
  return false
}

/** Whether the sheet is protected and one of the rectangles holds a cell that may not be changed. */
export function hasLockedCell(sheet: Sheet, rects: readonly Rect[]): boolean {
  if (!sheet.protection) return false
  let parts = [...rects]
  const leaveOut = (area: Rect): void => {
    parts = parts.flatMap(part => without(part, area))
  }
  for (const { range } of sheet.allowRanges) leaveOut(range)
  const areLocked = (): boolean => parts.some(part => showsLocked(sheet, part))
  if (!areLocked()) return false
  // A cell that was unlocked may have been merged with locked ones, which show no more.
  for (const area of sheet.merges) {
    const isMeant = parts.some(part => overlaps(part, area)) && unlocked(sheet.getStyle(area.r1, area.c1))
    if (isMeant && showsLocked(sheet, area)) leaveOut(area)
  }
  return areLocked()
}

/** The same for one cell. */
export const isLocked = (sheet: Sheet, r: number, c: number): boolean =>
  hasLockedCell(sheet, [{ r1: r, c1: c, r2: r, c2: c }])

/** Whether protection promises that formulas, rules and what lies on the sheet stay: then only entries come and go. */
export const keepsForm = ({ protection }: Sheet): boolean => protection !== null

/** Whether protection keeps the formats of cells, too: then what is pasted or cleared is their contents alone. */
export const keepsFormats = ({ protection }: Sheet): boolean => protection !== null && protection.formatCells !== true

/** Whether protection keeps a cell's formula secret. */
export const hidesFormula = (sheet: Sheet, r: number, c: number): boolean =>
  sheet.protection !== null && sheet.getStyle(r, c).hidden === true
