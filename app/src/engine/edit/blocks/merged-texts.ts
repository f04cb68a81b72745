// What a merged area shows stands in its first cell. When that goes with its row or column and others of the area stay,
// these go on showing it: the name of a group, or the title over a list.
import type { Rect } from '../../types.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import { addMerges } from './merges.ts'
import { moveContents } from './move.ts'

/** The first row or column from a to b that stays; past b when none does. */
function firstLeft(a: number, b: number, isGone: (i: number) => boolean): number {
  let i = a
  while (i <= b && isGone(i)) i++
  return i
}

function keepText(sheet: Sheet, area: Rect, dr: number, dc: number): void {
  const { r1, c1 } = area
  // What other programs left behind a merged area was never seen.
  if (!sheet.getCell(r1, c1)?.hasInput || sheet.getCell(r1 + dr, c1 + dc)?.hasInput) return
  moveContents(sheet, { r1, c1, r2: r1, c2: c1 }, dr, dc)
  addMerges(sheet, [area])
}

/** Call it before whole rows go: merged areas that lose their first ones keep what they show. */
export function keepMergedInRows(sheet: Sheet, isGone: (r: number) => boolean): void {
  for (const area of [...sheet.merges]) {
    const r = firstLeft(area.r1, area.r2, isGone)
    if (r > area.r1 && r <= area.r2) keepText(sheet, area, r - area.r1, 0)
  }
}

/** The same for columns. */
export function keepMergedInCols(sheet: Sheet, isGone: (c: number) => boolean): void {
  for (const area of [...sheet.merges]) {
    const c = firstLeft(area.c1, area.c2, isGone)
    if (c > area.c1 && c <= area.c2) keepText(sheet, area, 0, c - area.c1)
  }
}
