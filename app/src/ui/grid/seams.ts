// Operations of the grid that other features provide, with what the grid does until they are there.
// A feature that brings one deletes its row here.
import type { Grid } from './grid.ts'

export const seams = {
  // scrolling and the mouse
  /** Installs the mouse handlers and those of the scroll bars; the grid calls them once. */
  bindMouse(this: Grid): void {},
  bindScrollbars(this: Grid): void {},
  /** Places the thumbs of the scroll bars; follows every paint. */
  updateScrollbars(this: Grid): void {},
  /** Scrolls the least needed so that a cell is wholly visible. */
  scrollIntoView(this: Grid, _r: number, _c: number): void {},
  setTop(this: Grid, _r: number): void {},
  setLeft(this: Grid, _c: number): void {},
  /** Scrolls by visible rows, upward when negative. */
  stepRows(this: Grid, _n: number): void {},

  // Page Layout view
  /** The bands of pages while sheets are shown as pages; found anew for every `frame` of the grid. */
  plBands(this: Grid): object | null {
    return null
  },
  plRuler(this: Grid): number {
    return 0
  },
  /** Pixels on the canvas before a row or column: margins, and gaps between pages. */
  plPreRow(this: Grid, _r: number): number {
    return 0
  },
  plPreCol(this: Grid, _c: number): number {
    return 0
  },
  /** Paints paper, margins, and header and footer texts. */
  plPaint(this: Grid): void {},
  plDrawRulers(this: Grid): void {},
}
