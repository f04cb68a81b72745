// Whether there is room on a sheet for rows, columns and cells that are inserted.
import { MAX_COLS, MAX_ROWS } from '../core/index.ts'
import { holdsCell } from '../core/rects.ts'
import { cellsIn } from '../snapshot/cells.ts'
import type { Rect } from '../types.ts'
import type { Sheet } from '../workbook/sheet.ts'

/** Whether anything was entered in a part of a sheet. */
export function isFilled(sheet: Sheet, area: Rect): boolean {
  const used = sheet.usedBounds()
  if (area.r1 > used.r2 || area.c1 > used.c2) return false
  return cellsIn(sheet, area).some(({ hasInput }) => hasInput)
}

/** Whether rows can be inserted without pushing anything off the sheet. */
export const hasRoomForRows = (sheet: Sheet, count = 1): boolean =>
  !isFilled(sheet, { r1: MAX_ROWS - count, c1: 0, r2: MAX_ROWS - 1, c2: MAX_COLS - 1 })

/** The same for columns. */
export const hasRoomForCols = (sheet: Sheet, count = 1): boolean =>
  !isFilled(sheet, { r1: 0, c1: MAX_COLS - count, r2: MAX_ROWS - 1, c2: MAX_COLS - 1 })

/** Whether anything stands in a rectangle, cells of another one apart. */
export function showsData(sheet: Sheet, area: Rect, own?: Rect): boolean {
  let found = false
  sheet.eachValue(area, (_value, r, c) => {
    found = !own || !holdsCell(own, r, c)
    return found
  })
  return found
}

/** Whether anything stands in hidden columns of a rectangle, cells of another one apart. */
export const hidesData = (sheet: Sheet, area: Rect, own?: Rect): boolean =>
  [...sheet.hiddenCols].some(c => c >= area.c1 && c <= area.c2 && showsData(sheet, { ...area, c1: c, c2: c }, own))
