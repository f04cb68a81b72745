// The cells of a protected sheet that people may select. In a form that lets them select only its fields, Tab leads from
// one field to the next, and arrows pass over what lies between.
import { hasLockedCell } from '../../../engine/edit/locked.ts'
import type { Rect } from '../../../engine/types.ts'
import type { CellPos } from '../../../engine/workbook/selection.ts'
import type { Sheet } from '../../../engine/workbook/sheet.ts'

/** Fields are looked for in this many cells. */
const MOST_TRIED = 20_000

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
export function openCellFrom(sheet: Sheet, from: CellPos, dr: number, dc: number, byRows: boolean): CellPos | null {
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
    if (isShown && maySelect(sheet, { r1: r, c1: c, r2: r, c2: c })) return { r, c }
    r += Math.sign(dr)
    c += Math.sign(dc)
  }
  return null
}
