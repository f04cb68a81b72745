// Entries right beside a table or a filtered list that took none of them in: remarks in a new column, or one that was
// moved in front. Each belongs to a record all the same.
import { MAX_COLS } from '../core/index.ts'
import { overlaps } from '../core/rects.ts'
import { cellsIn } from '../snapshot/cells.ts'
import type { Rect } from '../types.ts'
import { shownRects } from '../workbook/pivot-records.ts'
import type { Sheet } from '../workbook/sheet.ts'

/** A list below its headings with all columns beside it; null when nobody typed anything there next to its records. */
export function withColumnsBeside(sheet: Sheet, { r1, c1, r2, c2 }: Rect): Rect | null {
  const records = { r1: r1 + 1, r2 }
  const filled = new Set(sheet.filled().columnsIn({ ...records, c1: 0, c2: MAX_COLS - 1 }))
  const owned = [...sheet.tables, ...sheet.pivots.flatMap(shownRects)]
  const isFree = (c: number): boolean =>
    filled.has(c) && !owned.some(area => overlaps(area, { ...records, c1: c, c2: c }))
  let [first, last] = [c1, c2]
  while (isFree(first - 1)) first--
  while (isFree(last + 1)) last++
  const sides = [
    { ...records, c1: first, c2: c1 - 1 },
    { ...records, c1: c2 + 1, c2: last },
  ]
  const isTyped = sides.some(
    side => side.c1 <= side.c2 && cellsIn(sheet, side).some(cell => cell.hasInput && !cell.isFormula),
  )
  return isTyped ? { r1, c1: first, r2, c2: last } : null
}
