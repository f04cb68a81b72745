// The eight points by which a selected chart or drawing object is resized.
import type { Box } from './drag.ts'

/** Cursors over the handles, in their order. */
export const HANDLE_CURSORS = [
  'nwse-resize',
  'ns-resize',
  'nesw-resize',
  'ew-resize',
  'nwse-resize',
  'ns-resize',
  'nesw-resize',
  'ew-resize',
] as const

/** The handles of a rectangle, clockwise from its top-left corner. */
export function handlesOf({ x, y, w, h }: Box): { x: number; y: number }[] {
  const [left, centre, right] = [x, x + w / 2, x + w]
  const [top, middle, bottom] = [y, y + h / 2, y + h]
  return [
    { x: left, y: top },
    { x: centre, y: top },
    { x: right, y: top },
    { x: right, y: middle },
    { x: right, y: bottom },
    { x: centre, y: bottom },
    { x: left, y: bottom },
    { x: left, y: middle },
  ]
}

/**
 * A rectangle after one of its handles was pulled by (dx, dy); it never gets smaller than `least` on
 * either side. In proportion, a corner keeps the sides' ratio and the corner opposite stays.
 */
export function pullHandle(
  box: Box,
  handle: number,
  dx: number,
  dy: number,
  least: number,
  inProportion: boolean,
): Box {
  let [left, top, right, bottom] = [box.x, box.y, box.x + box.w, box.y + box.h]
  const pullsLeft = handle === 0 || handle >= 6
  const pullsTop = handle <= 2
  if (pullsLeft) left = Math.min(right - least, left + dx)
  else if (handle >= 2 && handle <= 4) right = Math.max(left + least, right + dx)
  if (pullsTop) top = Math.min(bottom - least, top + dy)
  else if (handle >= 4 && handle <= 6) bottom = Math.max(top + least, bottom + dy)
  const pulled = { x: left, y: top, w: right - left, h: bottom - top }
  if (!inProportion || handle % 2 === 1) return pulled
  const factor = Math.max(pulled.w / box.w, pulled.h / box.h)
  const w = box.w * factor
  const h = box.h * factor
  return { x: pullsLeft ? box.x + box.w - w : box.x, y: pullsTop ? box.y + box.h - h : box.y, w, h }
}
