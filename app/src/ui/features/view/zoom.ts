// Zooming so that the selection fills the window.
import type { App } from '../../app.ts'
import { extend } from '../../compose.ts'

/** Pixels of the grid that headers and scroll bars take. */
const ASIDE = 60
const ABOVE = 40

const operations = {
  zoomToSelection(this: App): void {
    const { sheet, grid } = this
    const { r1, c1, r2, c2 } = this.clipRange(this.range)
    let w = 0
    for (let c = c1; c <= c2; c++) w += sheet.colWidth(c)
    let h = 0
    for (let r = r1; r <= r2; r++) h += sheet.rowHeight(r)
    const { clientWidth, clientHeight } = grid.canvas
    const fitting = Math.min((clientWidth - ASIDE) / Math.max(1, w), (clientHeight - ABOVE) / Math.max(1, h))
    this.setZoom(Math.min(400, Math.max(10, Math.trunc(100 * fitting))))
    grid.setTop(Math.max(r1, grid.frozen.rows))
    grid.setLeft(Math.max(c1, grid.frozen.cols))
    grid.invalidate()
  },
}
type Zooming = typeof operations
declare module '../../app.ts' {
  interface App extends Zooming {}
}

export function installZooming(app: typeof App): void {
  extend(app, operations)
}
