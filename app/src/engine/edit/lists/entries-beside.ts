// Entries right beside a table or a filtered list that took none of them in: remarks in a new column, or one that was
// moved in front. Each belongs to a record all the same.
import { MAX_COLS } from '../../core/index.ts'
import { overlaps, rectAround } from '../../core/rects.ts'
import { cellsIn } from '../../snapshot/cells.ts'
import type { Rect } from '../../types.ts'
import type { Cell } from '../../workbook/cell.ts'
import { shownRects } from '../../workbook/pivot-records.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import { withoutRates } from '../sort/rates-beside.ts'

/**
 * What lies left and right of some records, as far as each column holds something in their rows and isn't owned
 * otherwise.
 */
export function sidesOf(sheet: Sheet, { r1, c1, r2, c2 }: Rect, isOwned: (area: Rect) => boolean): Rect[] {
  const filled = new Set(sheet.filled().columnsIn({ r1, r2, c1: 0, c2: MAX_COLS - 1 }))
  const owned = [...sheet.tables, ...sheet.pivots.flatMap(shownRects)].filter(isOwned)
  const isFree = (c: number): boolean => filled.has(c) && !owned.some(area => overlaps(area, { r1, c1: c, r2, c2: c }))
  let [first, last] = [c1, c2]
  while (isFree(first - 1)) first--
  while (isFree(last + 1)) last++
  const sides = [
    { r1, c1: first, r2, c2: c1 - 1 },
    { r1, c1: c2 + 1, r2, c2: last },
  ]
  return sides.filter(side => side.c1 <= side.c2)
}

const isTyped = (cell: Cell): boolean => cell.hasInput && !cell.isFormula

/**
 * A list below its headings with all columns beside it; null when nothing was typed there next to its records. Rates
 * that their formulas read from there belong to none of them.
 */
export function withColumnsBeside(sheet: Sheet, list: Rect): Rect | null {
  const records = { ...list, r1: list.r1 + 1 }
  const sides = sidesOf(sheet, records, () => true)
  const typed = sides.flatMap(side => cellsIn(sheet, side).filter(isTyped))
  if (typed.length === 0) return null
  const c2 = Math.max(list.c2, withoutRates(sheet, rectAround([records, ...sides])).c2)
  return typed.some(({ c }) => c <= c2) ? { ...rectAround([list, ...sides]), c2 } : null
}

/** What people typed right beside some records, also into other columns of their own table. */
export const typedBeside = (sheet: Sheet, records: Rect): Cell[] =>
  sidesOf(sheet, records, area => !overlaps(area, records)).flatMap(side => cellsIn(sheet, side).filter(isTyped))
