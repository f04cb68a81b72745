// Which part of a sheet a chart or object covers.
import type { Anchor } from '../types.ts'
import type { SheetPlaces } from './pixel-places.ts'
import { type Box, inCircle } from './shape/boxes.ts'

/** What hangs on a cell; charts are never turned. */
export interface Anchored {
  anchor: Anchor
  w: number
  h: number
  rot?: number
}

/** Drawings turned by about a quarter cover cells as if their frame were turned. */
export function isSideways(degrees: number | undefined): boolean {
  const turn = inCircle(degrees ?? 0)
  return (turn >= 45 && turn < 135) || (turn >= 225 && turn < 315)
}

/** Where a drawing's frame lies on the sheet, and the rectangle that its corners stand for. */
export function frameOf({ cols, rows }: SheetPlaces, { anchor, w, h, rot }: Anchored): { frame: Box; covered: Box } {
  const frame = { x: cols.before(anchor.c) + anchor.dx, y: rows.before(anchor.r) + anchor.dy, w, h }
  if (!isSideways(rot)) return { frame, covered: { ...frame, x: Math.max(0, frame.x), y: Math.max(0, frame.y) } }
  const x = Math.max(0, frame.x + (w - h) / 2)
  const y = Math.max(0, frame.y + (h - w) / 2)
  return { frame, covered: { x, y, w: h, h: w } }
}
