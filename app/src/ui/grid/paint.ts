// One frame of the grid, from the bottom to the top.
import type { Grid } from './grid.ts'

const operations = {
  /** Paints the whole grid at once. */
  render(this: Grid): void {
    this.fitCanvas()
    this.frame++
    this.computeLayout()
  },
}
export type PaintOperations = typeof operations
export const painting: PaintOperations = operations
