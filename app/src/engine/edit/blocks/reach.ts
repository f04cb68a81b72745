// How far whole rows and columns go when they are copied: to the end of all that was put
// there, and not only of the cells.
import { MAX_COLS, MAX_ROWS } from '../../core/index.ts'
import { areaOf, contains, sameRect, sharedPart } from '../../core/rects.ts'
import { cellsUnder } from '../../drawing/follow-cells.ts'
import { placesOf } from '../../drawing/pixel-places.ts'
import type { Rect } from '../../types.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import { drawingsIn } from './drawings.ts'

/** Rules for blank cells make no more cells than these of a copy. */
const MOST_CELLS = 200_000

const grown = (rect: Rect, others: readonly Rect[]): Rect => ({
  ...rect,
  r2: Math.max(rect.r2, ...others.map(({ r2 }) => r2)),
  c2: Math.max(rect.c2, ...others.map(({ c2 }) => c2)),
})

/**
 * The used part of some selected cells, grown to the end of the drawings, merged areas, drop-down lists and conditional
 * formats that lie in these.
 */
export function reachOf(sheet: Sheet, selected: Rect, used: Rect): Rect {
  if (sameRect(selected, used)) return used
  const { charts, objects } = drawingsIn(sheet, selected)
  const places = placesOf(sheet)
  const under = [...charts, ...objects].flatMap(drawn => sharedPart(selected, cellsUnder(places, drawn)))
  const seen = grown(used, [...under, ...sheet.merges.filter(area => contains(selected, area))])
  const ruled = [...sheet.validations.map(({ range }) => range), ...sheet.condFormats.flatMap(({ ranges }) => ranges)]
  const isInside = (area: Rect): boolean => contains(selected, area) && area.r2 < MAX_ROWS - 1 && area.c2 < MAX_COLS - 1
  const reach = grown(seen, ruled.filter(isInside))
  return areaOf(reach) <= MOST_CELLS ? reach : seen
}
