// Rectangles of cells.
import type { Rect } from '../types.ts'
import { MAX_COLS, MAX_ROWS } from './address.ts'

/** Number of cells. */
export const areaOf = ({ r1, c1, r2, c2 }: Readonly<Rect>): number => (r2 - r1 + 1) * (c2 - c1 + 1)

/** Whether two rectangles share a cell. */
export const overlaps = (a: Readonly<Rect>, b: Readonly<Rect>): boolean =>
  a.r1 <= b.r2 && a.r2 >= b.r1 && a.c1 <= b.c2 && a.c2 >= b.c1

/** Whether a rectangle is made of whole columns. */
export const isWholeCol = ({ r1, r2 }: Readonly<Rect>): boolean => r1 === 0 && r2 === MAX_ROWS - 1
/** Whether it is made of whole rows. */
export const isWholeRow = ({ c1, c2 }: Readonly<Rect>): boolean => c1 === 0 && c2 === MAX_COLS - 1
