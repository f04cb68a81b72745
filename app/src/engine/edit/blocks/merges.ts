// Merged areas come and go. No two of them overlap, and an array has no room in one: arrays around them are
// calculated again.
import type { Rect } from '../../types.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import { contains, overlaps, WHOLE_SHEET } from '../rects.ts'

const noteChange = (sheet: Sheet, { r1, c1, r2, c2 }: Rect): void => sheet.wb._changed(sheet, r1, c1, r2, c2)

/** Splits the merged areas that satisfy a test. True when there were any. */
export function unmergeWhere(sheet: Sheet, test: (area: Rect) => boolean): boolean {
  const kept: Rect[] = []
  for (const area of sheet.merges) {
    if (test(area)) noteChange(sheet, area)
    else kept.push(area)
  }
  if (kept.length === sheet.merges.length) return false
  sheet.merges = kept
  return true
}

/** Whether an area of a sheet may be merged: it lies on the sheet and outside tables. */
export const mayMerge = (sheet: Sheet, area: Rect): boolean =>
  contains(WHOLE_SHEET, area) && !sheet.tables.some(table => overlaps(table, area))

/** Merges areas where nothing is merged yet. */
export function addMerges(sheet: Sheet, areas: Iterable<Rect>): void {
  for (const area of areas) {
    sheet.merges.push(area)
    noteChange(sheet, area)
  }
}
