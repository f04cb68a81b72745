// Where a new chart goes: beside the data it shows, on what a person sees of the sheet, over nothing.
import { overlaps } from '../../../engine/core/index.ts'
import { holdsCell } from '../../../engine/core/rects.ts'
import { anchorAt, chartAbs, heightBefore, widthBefore } from '../../../engine/drawing/pixel-places.ts'
import { boxesOverlap } from '../../../engine/drawing/shape/boxes.ts'
import { pageSizeOf } from '../../../engine/pages/paper.ts'
import type { Anchor, Rect } from '../../../engine/types.ts'
import { pageSetupOf } from '../../../engine/workbook/page-setup.ts'
import type { Sheet } from '../../../engine/workbook/sheet.ts'
import type { App } from '../../app.ts'
import type { Box } from '../../sheet/grid/index.ts'

/** Pixels between the data and its chart. */
const BESIDE = 20
/** And between the edge of what is in sight and a chart. */
const EDGE = 10

/** The part of the sheet in sight, in pixels at 100% zoom. */
export function inSight({ grid, sheet }: App): Box {
  const { top, left } = grid.view
  const { layout, z } = grid
  const x = widthBefore(sheet, left)
  const y = heightBefore(sheet, top)
  if (!layout) return { x, y, w: 1200, h: 700 }
  const { W, H, hdrW, hdrH, frozenW, frozenH } = layout
  return { x, y, w: (W - hdrW - frozenW) / z, h: (H - hdrH - frozenH) / z }
}

/** Whether neither cells with contents or sparklines nor other drawings lie where a box would be. */
function isFree(sheet: Sheet, box: Box): boolean {
  const drawings = [...sheet.charts, ...sheet.objects.filter(object => typeof object.w === 'number')]
  if (drawings.some(record => boxesOverlap(box, chartAbs(sheet, record as { anchor: Anchor; w: number; h: number }))))
    return false
  const from = anchorAt(sheet, box.x, box.y)
  const to = anchorAt(sheet, box.x + box.w, box.y + box.h)
  const covered: Rect = { r1: from.r, c1: from.c, r2: to.r, c2: to.c }
  if (sheet.sparklines.some(({ r, c }) => holdsCell(covered, r, c))) return false
  const used = sheet.usedBounds()
  if (used.r2 < 0 || !overlaps(covered, used)) return true
  let isBlank = true
  sheet.eachValue(covered, () => {
    isBlank = false
    return true
  })
  return isBlank
}

/** The anchor of a new chart of some cells. */
export function placeForChart(app: App, data: Rect | null, w: number, h: number): Anchor {
  const { sheet } = app
  const sight = inSight(app)
  const fits = ({ x, y }: Box): boolean => x + w <= sight.x + sight.w && y + h <= sight.y + sight.h
  const at = (x: number, y: number): Box => ({ x, y, w, h })
  const places: Box[] = []
  if (data) {
    const right = Math.max(sight.x, widthBefore(sheet, data.c2 + 1)) + BESIDE
    // A little below the edge, so that its handles can be reached.
    const top = Math.max(sight.y + EDGE, heightBefore(sheet, data.r1))
    const below = Math.max(sight.y, heightBefore(sheet, data.r2 + 1)) + BESIDE
    const left = Math.max(sight.x, widthBefore(sheet, data.c1))
    for (let y = top; y + h <= sight.y + sight.h; y += 40) places.push(at(right, y))
    // A chart across the edge of the paper would be printed in two parts.
    const edge = pageSizeOf(pageSetupOf(sheet)).roomW
    const isCut = right < edge + BESIDE && right + w > edge && left + w <= edge
    if (isCut) places.unshift(at(left, below))
    else places.push(at(left, below))
  }
  for (let y = sight.y + BESIDE; y + h <= sight.y + sight.h; y += 60) {
    for (let x = sight.x + BESIDE; x + w <= sight.x + sight.w; x += 80) places.push(at(x, y))
  }
  const free = places.find(place => fits(place) && isFree(sheet, place))
  if (free) return anchorAt(sheet, free.x, free.y)
  // No room is free: over the cells, a little beside the last chart put there.
  const step = 24 * (sheet.charts.length % 8)
  const x = sight.x + Math.max(BESIDE, sight.w - w - 2 * BESIDE) - step
  return anchorAt(sheet, Math.max(sight.x, x), sight.y + BESIDE + step)
}
