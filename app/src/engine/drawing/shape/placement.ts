// Frames of objects as the sheet shows them: turned, mirrored, and those of group members too.
import type { Anchor } from '../../types.ts'
import type { Crop, DrawingObject, GroupObject } from '../records.ts'
import { type Box, centreOf, inCircle, membersOf, type Point, turn } from './boxes.ts'
import { cropOf } from './crop.ts'

/** The frame that an object has, or would have. */
export interface Placement extends Box {
  rot: number
  flipH: boolean
  flipV: boolean
  /** What is cut off a picture, when that changes too. */
  crop?: Crop
}

export const placementOf = (o: DrawingObject, { x, y, w, h }: Box): Placement => ({
  x,
  y,
  w,
  h,
  rot: o.rot ?? 0,
  flipH: o.flipH === true,
  flipV: o.flipV === true,
})

/** Gives an object a frame whose corner lies at an anchor. Sizes are whole pixels, at least `smallest`. */
export function giveFrame(o: DrawingObject, to: Placement, anchor: Anchor, smallest: number): void {
  o.anchor = anchor
  o.w = Math.max(smallest, Math.round(to.w))
  o.h = Math.max(smallest, Math.round(to.h))
  delete o.over
  const marks = { rot: inCircle(to.rot) || undefined, flipH: to.flipH || undefined, flipV: to.flipV || undefined }
  for (const [name, value] of Object.entries(marks)) {
    if (value === undefined) Reflect.deleteProperty(o, name)
    else Object.assign(o, { [name]: value })
  }
  if (o.kind !== 'pic' || !to.crop) return
  o.crop = to.crop
  if (!cropOf(o)) delete o.crop
}

/** A point of a frame, in pixels from its corner, where the sheet shows it. */
export function shownAt(frame: Placement, { x, y }: Point): Point {
  const at = { x: frame.x + (frame.flipH ? frame.w - x : x), y: frame.y + (frame.flipV ? frame.h - y : y) }
  return turn(at, centreOf(frame), frame.rot)
}

/** The members of a group with their frames on the sheet, for a frame of the group. */
export function membersIn(group: GroupObject, frame: Placement): { o: DrawingObject; frame: Placement }[] {
  const isMirrored = frame.flipH !== frame.flipV
  return membersOf(group, frame.w, frame.h).map(({ o, box }) => {
    const middle = shownAt(frame, centreOf(box))
    const own = placementOf(o, { ...box, x: middle.x - box.w / 2, y: middle.y - box.h / 2 })
    const rot = inCircle(frame.rot + (isMirrored ? -own.rot : own.rot))
    return { o, frame: { ...own, rot, flipH: own.flipH !== frame.flipH, flipV: own.flipV !== frame.flipV } }
  })
}

// ---- lines ----

/** The frame of a line from one point to another. */
export function between(start: Point, end: Point): Placement {
  return {
    x: Math.min(start.x, end.x),
    y: Math.min(start.y, end.y),
    w: Math.abs(end.x - start.x),
    h: Math.abs(end.y - start.y),
    rot: 0,
    flipH: end.x < start.x,
    flipV: end.y < start.y,
  }
}

/** The ends of a line that has a frame. */
export const endsOf = (line: Placement): [start: Point, end: Point] => [
  shownAt(line, { x: 0, y: 0 }),
  shownAt(line, { x: line.w, y: line.h }),
]
