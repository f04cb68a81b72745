// Operations of the grid that other features provide, with what the grid does until they are there.
// A feature that brings one deletes its row here.
import type { Grid } from './grid.ts'
import type { PageZone } from './hit.ts'

export const seams = {
  // Page Layout view
  /** The bands of pages while sheets are shown as pages; found again for every `frame` of the grid. */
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
  /** The header or footer zone under a point. */
  plHitZone(this: Grid, _x: number, _y: number): PageZone | null {
    return null
  },
  /** Paints paper, margins, and header and footer texts. */
  plPaint(this: Grid): void {},
  plDrawRulers(this: Grid): void {},
}
