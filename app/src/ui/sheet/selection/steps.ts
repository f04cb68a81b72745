// Steps from cell to cell, for the active cell and for references that are pointed at.
import { MAX_COLS, MAX_ROWS } from '../../../engine/core/index.ts'
import { clamp } from '../../../engine/core/numbers.ts'
import { holdsCell, WHOLE_SHEET } from '../../../engine/core/rects.ts'
import type { CellPos } from '../../../engine/workbook/selection.ts'
import type { Sheet } from '../../../engine/workbook/sheet.ts'
import { nextShownRow, previousShownRow, unseenRows } from '../../../engine/workbook/shown.ts'

/** The row a page away: it counts the rows that show, or a page through a filtered list would leave it. */
function rowPageAway(sheet: Sheet, from: number, rows: number): number {
  const unseen = unseenRows(sheet)
  let r = from
  for (let left = Math.abs(rows); left > 0 && r >= 0; left--) {
    r = rows > 0 ? unseen.nextOutside(r + 1) : unseen.previousOutside(r - 1)
  }
  return r
}

/** Where a step from a cell leads: over hidden rows and columns, and nowhere when all beyond are hidden. */
export function stepFrom(sheet: Sheet, from: CellPos, dr: number, dc: number): CellPos {
  const isHidden = (r: number, c: number): boolean =>
    (dr !== 0 && sheet.rowHeight(r) === 0) || (dc !== 0 && sheet.colWidth(c) === 0)
  let r = Math.abs(dr) > 1 ? rowPageAway(sheet, from.r, dr) : from.r + dr
  let c = from.c + dc
  while (holdsCell(WHOLE_SHEET, r, c) && isHidden(r, c)) {
    // Single steps jump over whole runs of hidden rows; a page is repeated as it is.
    if (dr === 1 && dc === 0) r = nextShownRow(sheet, r + 1)
    else if (dr === -1 && dc === 0) r = previousShownRow(sheet, r - 1)
    else {
      r += dr
      c += dc
    }
  }
  const to = { r: clamp(r, 0, MAX_ROWS - 1), c: clamp(c, 0, MAX_COLS - 1) }
  return isHidden(to.r, to.c) ? { r: from.r, c: from.c } : to
}
