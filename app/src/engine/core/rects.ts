// Rectangles of cells.
import type { Rect } from '../types.ts'

/** Number of cells. */
export const areaOf = ({ r1, c1, r2, c2 }: Readonly<Rect>): number => (r2 - r1 + 1) * (c2 - c1 + 1)

/** Whether two rectangles share a cell. */
export const overlaps = (a: Readonly<Rect>, b: Readonly<Rect>): boolean =>
  a.r1 <= b.r2 && a.r2 >= b.r1 && a.c1 <= b.c2 && a.c2 >= b.c1
