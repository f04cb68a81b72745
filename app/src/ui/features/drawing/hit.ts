// What lies under a point: handles of the selected object, then charts and objects from the top down. Only what can
// be seen of an object is hit: its fill, its lines and its text.
import type { DrawingObject, Drawn } from '../../../engine/drawing/records.ts'
import { type Box, centreOf, membersOf, turn } from '../../../engine/drawing/shape/boxes.ts'
import type { Drawing } from '../../../engine/drawing/shape/order.ts'
import type { Grid, Point } from '../../sheet/grid/index.ts'
import { cropHandlesOf } from './cropping.ts'
import { type Handle, handlesFor } from './frames.ts'
import { kindOf, turnOf } from './kinds.ts'
import { shown } from './scene.ts'

export type DrawingHit = Drawing & { handle: Handle }

/** Pixels around a handle and beside a line where they can be taken. */
const NEAR_HANDLE = 7
const NEAR_LINE = 4
const NEAR_CROP = 10
/** Pixels around the middle of an object that always move it: a dash is hardly as high as its line. */
const LEAST_MIDDLE = 4

/** Whether a point is in a box or at most `more` beside it. */
export const inside = ({ x, y, w, h }: Box, at: Point, more = 0): boolean =>
  at.x >= x - more && at.x <= x + w + more && at.y >= y - more && at.y <= y + h + more

/** Where a point is in the frame of a drawing, turned and mirrored as that is, in the frame's own pixels. */
function pointIn(o: Drawn, box: Box, point: Point, scale: number): Point {
  const { turns } = kindOf(o)
  const middle = centreOf(box)
  const back = turn(point, middle, -turnOf(o))
  return {
    x: ((turns && o.flipH ? 2 * middle.x - back.x : back.x) - box.x) / scale,
    y: ((turns && o.flipV ? 2 * middle.y - back.y : back.y) - box.y) / scale,
  }
}

/** Whether a point is on a drawing whose frame, before it is turned, is a box where `scale` pixels make one. */
export function hitsObject(o: Drawn, box: Box, point: Point, scale: number): boolean {
  if (o.hidden) return false
  const { hits } = kindOf(o)
  const at = pointIn(o, box, point, scale)
  const [w, h] = [box.w / scale, box.h / scale]
  return hits ? hits(o, at, { w, h }, NEAR_LINE / scale) : inside({ x: 0, y: 0, w, h }, at)
}

/** What lies at a point of an object: the member of a group before the group around it. */
function membersAt(o: DrawingObject, box: Box, point: Point, scale: number): DrawingObject[] {
  if (o.kind !== 'group') return [o]
  const at = pointIn(o, box, point, scale)
  const found = membersOf(o, box.w / scale, box.h / scale).findLast(own => hitsObject(own.o, own.box, at, 1))
  return found ? [...membersAt(found.o, found.box, at, 1), o] : [o]
}
/**
 * An object that was hit at a point of the canvas; of a group first the members there, the innermost before the others.
 */
export const partsAt = (grid: Grid, o: DrawingObject, point: Point): DrawingObject[] =>
  membersAt(o, grid.chartRect(o), point, grid.z)

/** Whether a point is in the inner half of an object whose frame is at a box. */
function isInMiddle(o: Drawn, box: Box, point: Point): boolean {
  const middle = centreOf(box)
  const { x, y } = turn(point, middle, -turnOf(o))
  const isNear = (distance: number, length: number): boolean => Math.abs(distance) <= Math.max(length / 4, LEAST_MIDDLE)
  return isNear(x - middle.x, box.w) && isNear(y - middle.y, box.h)
}

/** The handle of a selected object under a point. */
export function handleAt(grid: Grid, o: Drawn, point: Point): Handle | undefined {
  const { x, y } = point
  const box = grid.chartRect(o)
  // The handles of a small object, such as a tick drawn by hand, would leave nothing to move it by.
  if (isInMiddle(o, box, point)) return undefined
  // The handle drawn last lies on top.
  return handlesFor(o, box, grid.layout?.hdrH ?? 0).findLast(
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
export const bodyAt = (grid: Grid, point: Point): Drawing | null =>
  shown(grid).findLast(({ o }) => hitsObject(o, grid.chartRect(o), point, grid.z)) ?? null
