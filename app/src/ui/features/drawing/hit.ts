// What lies under a point: handles of the selected object, then charts and objects from the top down. Only what can
// be seen of an object is hit: its fill, its lines and its text.

import { meets, strokesOf } from '../../../engine/drawing/ink/strokes.ts'
import type { DrawingObject, ShapeObject } from '../../../engine/drawing/records.ts'
import { type Box, centreOf, membersOf, turn } from '../../../engine/drawing/shape/boxes.ts'
import { isLine } from '../../../engine/drawing/shape/index.ts'
import type { Drawing } from '../../../engine/drawing/shape/order.ts'
import type { Grid, Point } from '../../sheet/grid/index.ts'
import { cropHandlesOf } from './cropping.ts'
import { type Handle, handlesFor } from './frames.ts'
import { lookOf, scratch } from './paint/look.ts'
import { lineWidth } from './paint/shape.ts'
import { shown } from './scene.ts'

export type DrawingHit = Drawing & { handle: Handle }

/** Pixels around a handle and beside a line where they can be taken. */
const NEAR_HANDLE = 7
const NEAR_LINE = 4
const NEAR_CROP = 10

const inside = ({ x, y, w, h }: Box, at: Point, more = 0): boolean =>
  at.x >= x - more && at.x <= x + w + more && at.y >= y - more && at.y <= y + h + more

function hitsShape(o: ShapeObject, w: number, h: number, at: Point, near: number): boolean {
  const ctx = scratch()
  ctx.setLineDash([])
  ctx.lineWidth = 2 * near + lineWidth(o.lineW)
  if (isLine(o.shape)) {
    const path = new Path2D()
    path.lineTo(0, 0)
    path.lineTo(w, h)
    return ctx.isPointInStroke(path, at.x, at.y)
  }
  const { body, parts, lines, lineHeight } = lookOf(o, w, h)
  if (o.fill && ctx.isPointInPath(body, at.x, at.y)) return true
  if (parts.some(({ path }) => ctx.isPointInStroke(path, at.x, at.y))) return true
  return lines.some(line => inside({ x: line.x, y: line.y - lineHeight, w: line.width, h: lineHeight * 1.2 }, at, near))
}

/** Whether a point is on an object whose frame, before it is turned, is a box; `near` is in the box's pixels. */
export function hitsObject(o: DrawingObject, box: Box, point: Point, scale: number): boolean {
  if (o.hidden) return false
  const middle = centreOf(box)
  const back = turn(point, middle, -(o.rot ?? 0))
  // In the frame's own pixels, mirrored as the object is.
  const [w, h] = [box.w / scale, box.h / scale]
  const x = ((o.flipH ? 2 * middle.x - back.x : back.x) - box.x) / scale
  const y = ((o.flipV ? 2 * middle.y - back.y : back.y) - box.y) / scale
  const at = { x, y }
  const near = NEAR_LINE / scale
  switch (o.kind) {
    case 'shape':
      return hitsShape(o, w, h, at, near)
    case 'group':
      return membersOf(o, w, h).some(({ o: member, box: own }) => hitsObject(member, own, at, 1))
    case 'ink': {
      const [across, down] = [o.iw > 0 && w > 0 ? o.iw / w : 1, o.ih > 0 && h > 0 ? o.ih / h : 1]
      return strokesOf(o).some(stroke => meets(stroke, x * across, y * down, near * 1.5 * Math.max(across, down)))
    }
    default:
      return inside({ x: 0, y: 0, w, h }, at)
  }
}

/** The handle of a selected object under a point. */
export function handleAt(grid: Grid, o: DrawingObject, { x, y }: Point): Handle | undefined {
  // The handle drawn last lies on top.
  return handlesFor(o, grid.chartRect(o), grid.layout?.hdrH ?? 0).findLast(
    ({ at }) => Math.abs(at.x - x) <= NEAR_HANDLE && Math.abs(at.y - y) <= NEAR_HANDLE,
  )?.handle
}

/** The handle that crops a picture under a point, or -1 on the part of it that shows. */
export function cropHandleAt(grid: Grid, o: DrawingObject, point: Point): Handle | undefined {
  const box = grid.chartRect(o)
  const at = turn(point, centreOf(box), -(o.rot ?? 0))
  const near = cropHandlesOf(box).findLast(
    ({ x, y }) => Math.abs(x - at.x) <= NEAR_CROP && Math.abs(y - at.y) <= NEAR_CROP,
  )
  return near?.handle ?? (inside(box, at) ? -1 : undefined)
}

/** The topmost chart or object whose body lies under a point. */
export function bodyAt(grid: Grid, point: Point): Drawing | null {
  const found = shown(grid).findLast(({ k, o }) => {
    const box = grid.chartRect(o)
    return k === 'chart' ? inside(box, point) : hitsObject(o, box, point, grid.z)
  })
  return found ?? null
}
