// Where objects and the members of groups lie: frames that can be turned, and what a group's size makes of its
// members.
import type { DrawingObject, GroupObject } from '../records.ts'

export interface Box {
  x: number
  y: number
  w: number
  h: number
}
export interface Point {
  x: number
  y: number
}

/** Whether two frames lie on each other; edges may touch. */
export const boxesOverlap = (a: Box, b: Box): boolean =>
  a.x < b.x + b.w && b.x < a.x + a.w && a.y < b.y + b.h && b.y < a.y + a.h

/** A point turned clockwise about another one by degrees. */
export function turn({ x, y }: Point, about: Point, degrees: number): Point {
  if (!degrees) return { x, y }
  const radians = (degrees * Math.PI) / 180
  const [dx, dy] = [x - about.x, y - about.y]
  const [c, s] = [Math.cos(radians), Math.sin(radians)]
  return { x: about.x + dx * c - dy * s, y: about.y + dx * s + dy * c }
}

export const centreOf = ({ x, y, w, h }: Box): Point => ({ x: x + w / 2, y: y + h / 2 })

/** The upright rectangle around a frame that is turned about its centre. */
export function around(box: Box, degrees = 0): Box {
  if (!degrees) return box
  const radians = (degrees * Math.PI) / 180
  const [c, s] = [Math.abs(Math.cos(radians)), Math.abs(Math.sin(radians))]
  const w = box.w * c + box.h * s
  const h = box.w * s + box.h * c
  return { x: box.x + (box.w - w) / 2, y: box.y + (box.h - h) / 2, w, h }
}

/** The upright rectangle around several. */
export function union(boxes: readonly Box[]): Box {
  const x = Math.min(...boxes.map(box => box.x))
  const y = Math.min(...boxes.map(box => box.y))
  return {
    x,
    y,
    w: Math.max(...boxes.map(box => box.x + box.w)) - x,
    h: Math.max(...boxes.map(box => box.y + box.h)) - y,
  }
}

const size = (...candidates: (number | undefined)[]): number =>
  candidates.find(one => typeof one === 'number' && Number.isFinite(one) && one > 0) ?? 1

/** The members of a group with their frames inside it, for a size that the group has at the moment. */
export function membersOf(
  { children, cw, ch, w: ownW, h: ownH }: GroupObject,
  w: number,
  h: number,
): { o: DrawingObject; box: Box }[] {
  const across = w / size(cw, ownW)
  const down = h / size(ch, ownH)
  return (Array.isArray(children) ? children : []).map(o => ({
    o,
    box: {
      x: (o.gx ?? 0) * across,
      y: (o.gy ?? 0) * down,
      w: (o.gw ?? o.w ?? 0) * across,
      h: (o.gh ?? o.h ?? 0) * down,
    },
  }))
}

/** Degrees from 0 up to 360, with two decimals. */
export const inCircle = (degrees: number): number => {
  const rounded = Math.round((((degrees % 360) + 360) % 360) * 100) / 100
  return rounded === 360 ? 0 : rounded
}
