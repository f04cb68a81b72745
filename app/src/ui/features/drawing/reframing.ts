// What moving, resizing, turning and cropping make of the frames of objects. Everything counts in pixels of the whole
// sheet at 100% zoom.
import { anchorAt, heightBefore, widthBefore } from '../../../engine/drawing/pixel-places.ts'
import type { Crop, DrawingObject } from '../../../engine/drawing/records.ts'
import { type Box, centreOf, inCircle, turn, union } from '../../../engine/drawing/shape/boxes.ts'
import { cropBetween, mirrored, wholeBox } from '../../../engine/drawing/shape/crop.ts'
import { giveFrame, type Placement } from '../../../engine/drawing/shape/placement.ts'
import type { Sheet } from '../../../engine/workbook/sheet.ts'
import type { Point } from '../../sheet/grid/index.ts'

/** A line that shows what a dragged edge stands in line with. */
export interface Guide {
  axis: 'x' | 'y'
  at: number
  from: number
  to: number
  /** An object by which the line is placed on the canvas. */
  anchor: DrawingObject
}

/** For pictures of which everything shows. */
export const NOTHING_CUT: Crop = { left: 0, top: 0, right: 0, bottom: 0 }

/** Gives an object a frame. Sizes are whole pixels, and only lines may have none. */
export const applyPlacement = (sheet: Sheet, o: DrawingObject, to: Placement, smallest: number): void =>
  giveFrame(o, to, anchorAt(sheet, to.x, to.y), smallest)

// ---- frames ----

/** The sides that a handle pulls. */
const sidesOf = (handle: number): { left: boolean; top: boolean; right: boolean; bottom: boolean } => ({
  left: handle === 0 || handle >= 6,
  top: handle <= 2,
  right: handle >= 2 && handle <= 4,
  bottom: handle >= 4 && handle <= 6,
})

/** A frame with new sides, given as they lie before it is turned: seen from the sheet, its centre moves along them. */
function reframed(start: Placement, box: Box): Placement {
  const { x, y } = turn(centreOf(box), centreOf(start), start.rot)
  return { ...start, x: x - box.w / 2, y: y - box.h / 2, w: box.w, h: box.h }
}

/** A frame after one of its handles was pulled to a point; the side or corner opposite stays where it is. */
export function pulled(
  start: Placement,
  handle: number,
  point: Point,
  options: { keep: boolean; centred: boolean },
): Placement {
  const middle = centreOf(start)
  const at = turn(point, middle, -start.rot)
  let [left, top, right, bottom] = [start.x, start.y, start.x + start.w, start.y + start.h]
  const { left: pullsLeft, top: pullsTop, right: pullsRight, bottom: pullsBottom } = sidesOf(handle)
  if (pullsLeft) left = at.x
  if (pullsRight) right = at.x
  if (pullsTop) top = at.y
  if (pullsBottom) bottom = at.y
  if (options.centred) {
    if (pullsLeft) right = 2 * middle.x - left
    if (pullsRight) left = 2 * middle.x - right
    if (pullsTop) bottom = 2 * middle.y - top
    if (pullsBottom) top = 2 * middle.y - bottom
  }
  if (options.keep && handle % 2 === 0 && start.w > 0 && start.h > 0) {
    const factor = Math.max(Math.abs(right - left) / start.w, Math.abs(bottom - top) / start.h)
    const [w, h] = [start.w * factor * Math.sign(right - left || 1), start.h * factor * Math.sign(bottom - top || 1)]
    if (options.centred) {
      ;[left, right, top, bottom] = [middle.x - w / 2, middle.x + w / 2, middle.y - h / 2, middle.y + h / 2]
    } else {
      if (pullsLeft) left = right - w
      else right = left + w
      if (pullsTop) top = bottom - h
      else bottom = top + h
    }
  }
  const box = {
    x: Math.min(left, right),
    y: Math.min(top, bottom),
    w: Math.max(1, Math.abs(right - left)),
    h: Math.max(1, Math.abs(bottom - top)),
  }
  return {
    ...reframed(start, box),
    // Pulled over the opposite side, an object is mirrored.
    flipH: start.flipH !== right < left,
    flipV: start.flipV !== bottom < top,
  }
}

/** Least width and height of a cropped picture. */
const LEAST = 8

/**
 * The frame of a picture after one of its handles was pulled to a point, and what that cuts off. The picture itself
 * stays where it is and as large as it is.
 */
export function cropped(start: Placement & { crop: Crop }, handle: number, point: Point): Placement {
  const whole = wholeBox(start, mirrored(start.crop, start))
  const at = turn(point, centreOf(start), -start.rot)
  const pulls = sidesOf(handle)
  let [left, top, right, bottom] = [start.x, start.y, start.x + start.w, start.y + start.h]
  // Frames are whole pixels: the picture would creep otherwise.
  const within = (value: number, low: number, high: number): number =>
    Math.max(Math.round(low), Math.min(Math.round(high), Math.round(value)))
  if (pulls.left) left = within(at.x, whole.x, Math.max(whole.x, right - LEAST))
  if (pulls.right) right = within(at.x, Math.min(whole.x + whole.w, left + LEAST), whole.x + whole.w)
  if (pulls.top) top = within(at.y, whole.y, Math.max(whole.y, bottom - LEAST))
  if (pulls.bottom) bottom = within(at.y, Math.min(whole.y + whole.h, top + LEAST), whole.y + whole.h)
  const box = { x: left, y: top, w: right - left, h: bottom - top }
  return { ...reframed(start, box), crop: mirrored(cropBetween(whole, box), start) }
}

/** The frame of a picture of which everything shows again. */
export const uncropped = (start: Placement & { crop: Crop }): Placement => ({
  ...reframed(start, wholeBox(start, mirrored(start.crop, start))),
  crop: NOTHING_CUT,
})

/** A frame turned as far as the mouse went around its middle. */
export function turnedBy(start: Placement, from: Point, to: Point, inSteps: boolean): Placement {
  const middle = centreOf(start)
  const angle = ({ x, y }: Point): number => (Math.atan2(y - middle.y, x - middle.x) * 180) / Math.PI
  const rot = start.rot + angle(to) - angle(from)
  return { ...start, rot: inCircle(inSteps ? Math.round(rot / 15) * 15 : Math.round(rot)) }
}

/** The point in the nearest direction that is a multiple of 45 degrees from another one, as far away. */
export function straight(from: Point, to: Point): Point {
  const [dx, dy] = [to.x - from.x, to.y - from.y]
  const step = Math.PI / 4
  const angle = Math.round(Math.atan2(dy, dx) / step) * step
  const length = Math.abs(dx * Math.cos(angle) + dy * Math.sin(angle))
  return { x: from.x + length * Math.cos(angle), y: from.y + length * Math.sin(angle) }
}

// ---- falling into line ----

/** What dragged edges fall into line with. */
export interface Neighbours {
  sheet: Sheet
  others: readonly { o: DrawingObject; box: Box }[]
  /** Also with the edges of cells. */
  cells: boolean
  /** Pixels of the sheet from which an edge is drawn to a line. */
  reach: number
}

interface Pull {
  by: number
  at: number
  other: { o: DrawingObject; box: Box } | null
}

function nearest(edges: readonly number[], axis: 'x' | 'y', { sheet, others, cells, reach }: Neighbours): Pull | null {
  let best: Pull | null = null
  const offer = (edge: number, at: number, other: Pull['other']): void => {
    const by = at - edge
    if (Math.abs(by) <= reach && (!best || Math.abs(by) < Math.abs(best.by) - 0.01)) best = { by, at, other }
  }
  for (const other of others) {
    const start = other.box[axis]
    const size = axis === 'x' ? other.box.w : other.box.h
    for (const edge of edges) for (const at of [start, start + size / 2, start + size]) offer(edge, at, other)
  }
  if (cells && !best) {
    for (const edge of [edges[0]!, edges.at(-1)!]) {
      const cell = anchorAt(sheet, axis === 'x' ? edge : 0, axis === 'y' ? edge : 0)
      for (const more of [0, 1]) {
        offer(edge, axis === 'x' ? widthBefore(sheet, cell.c + more) : heightBefore(sheet, cell.r + more), null)
      }
    }
  }
  return best
}

/** How far a box must still go to stand in line with something, and the lines that show it. */
export function fallIntoLine(box: Box, near: Neighbours): { dx: number; dy: number; guides: Guide[] } {
  const guides: Guide[] = []
  const along = (axis: 'x' | 'y'): number => {
    const [start, size] = axis === 'x' ? [box.x, box.w] : [box.y, box.h]
    const pull = nearest([start, start + size / 2, start + size], axis, near)
    if (!pull) return 0
    if (pull.other) {
      const all = union([box, pull.other.box])
      const [from, length] = axis === 'x' ? [all.y, all.h] : [all.x, all.w]
      guides.push({ axis, at: pull.at, from, to: from + length, anchor: pull.other.o })
    }
    return pull.by
  }
  return { dx: along('x'), dy: along('y'), guides }
}
