// The cells of a protected sheet that people may select, and those that they may fill in: Tab leads from one such field to
// the next. In a form that lets them select only its fields, arrows pass over what lies between.
import { hasLockedCell, isLocked } from '../../../engine/edit/locked.ts'
import type { Rect } from '../../../engine/types.ts'
import type { CellPos } from '../../../engine/workbook/selection.ts'
import type { Sheet } from '../../../engine/workbook/sheet.ts'

/** Fields are looked for in this many cells. */
const MOST_TRIED = 50_000

/** Whether the sheet's protection lets people select a range. */
export function maySelect(sheet: Sheet, range: Rect): boolean {
  const { protection } = sheet
  if (protection?.selectLocked !== false) return true
  return protection.selectUnlocked !== false && !hasLockedCell(sheet, [range])
}

/**
 * The first cell that may be selected from one on, in the direction of a step; null without one in the used area. With
 * `byRows` the search goes on in the rows after it, and from the end to the start, or the other way round.
 */
export function openCellFrom(
  sheet: Sheet,
  from: CellPos,
  dr: number,
  dc: number,
  byRows: boolean,
  isOpen = (r: number, c: number): boolean => maySelect(sheet, { r1: r, c1: c, r2: r, c2: c }),
): CellPos | null {
  const { r2, c2 } = sheet.usedBounds()
  let { r, c } = from
  for (let tried = 0; tried < MOST_TRIED; tried++) {
    if (byRows && (c < 0 || c > c2)) {
      c = dc > 0 ? 0 : c2
      r += Math.sign(dc)
      if (r < 0 || r > r2) r = dc > 0 ? 0 : r2
    }
    if (r < 0 || c < 0 || r > r2 || c > c2) return null
    const isShown = sheet.rowHeight(r) > 0 && sheet.colWidth(c) > 0
    if (isShown && isOpen(r, c)) return { r, c }
    r += Math.sign(dr)
    c += Math.sign(dc)
  }
  return null
}

/**
 * The field of a protected sheet that Tab goes to from a cell (1), or Shift+Tab (-1); null when the sheet is not protected or
 * has no cells to fill in.
 */
export function nextField(sheet: Sheet, from: CellPos, dc: number): CellPos | null {
  if (!sheet.protection || sheet.protection.selectUnlocked === false) return null
  const isField = (r: number, c: number): boolean => {
    if (isLocked(sheet, r, c)) return false
    const merged = sheet.mergeAt(r, c)
    return !merged || (merged.r1 === r && merged.c1 === c)
  }
  const { r2, c2 } = sheet.usedBounds()
  // Beyond the form it begins again.
  const start = from.r <= r2 ? { r: from.r, c: from.c + dc } : dc > 0 ? { r: 0, c: 0 } : { r: r2, c: c2 }
  return openCellFrom(sheet, start, 0, dc, true, isField)
}
