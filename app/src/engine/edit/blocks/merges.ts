// Merged areas come and go. No two of them overlap, and an array has no room in one: arrays around them are
// calculated again.

import { areaOf, contains, overlaps, WHOLE_SHEET } from '../../core/rects.ts'
import { cellsIn } from '../../snapshot/cells.ts'
import type { Rect } from '../../types.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import { WITHOUT_RECALC } from './contents.ts'

function noteChange(sheet: Sheet, { r1, c1, r2, c2 }: Rect): void {
  sheet.wb._changed(sheet, r1, c1, r2, c2)
  sheet.unfit(r1, r2)
}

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

/** The areas that merging a range makes: one, or one for each of its rows. A single cell is none. */
export const blocksToMerge = (range: Rect, across: boolean): Rect[] =>
  (across
    ? Array.from({ length: range.r2 - range.r1 + 1 }, (_, i) => ({ ...range, r1: range.r1 + i, r2: range.r1 + i }))
    : [{ ...range }]
  ).filter(block => areaOf(block) > 1)

/** Whether merging would take a value away. */
export function losesValues(sheet: Sheet, range: Rect, across: boolean): boolean {
  let found = false
  sheet.eachValue(range, (_value, r, c) => {
    found = c !== range.c1 || (!across && r !== range.r1)
    return found
  })
  return found
}

/** Merges blocks that together fill a range. Each keeps the contents of its first cell. */
export function mergeBlocks(sheet: Sheet, range: Rect, blocks: readonly Rect[]): void {
  const { wb } = sheet
  unmergeWhere(sheet, area => overlaps(area, range))
  const firsts = new Set(blocks.map(({ r1 }) => r1))
  for (const { r, c, hasInput } of cellsIn(sheet, range)) {
    if (hasInput && !(c === range.c1 && firsts.has(r))) wb.setLiteral(sheet, r, c, null, null, WITHOUT_RECALC)
  }
  addMerges(sheet, blocks)
}
