// Where charts and drawing objects lie. They hang on the cell under their top-left corner, so that they
// move with it; dragging and aligning work with pixels of the whole sheet at 100% zoom.
import { anchorAt, chartAbs } from '../../engine/drawing/pixel-places.ts'
import type { CellPlacement } from '../../engine/drawing/records.ts'
import type { App } from '../app.ts'
import { extend } from '../compose.ts'
import { besideCells } from '../window/undo/index.ts'

/** What can happen to a chart or object when the cells under it change. */
export const PLACEMENTS: readonly [placement: CellPlacement, label: string][] = [
  ['twoCell', 'Move and size with cells'],
  ['oneCell', "Move but don't size with cells"],
  ['absolute', "Don't move or size with cells"],
]

const operations = {
  /** Moves a chart of the active sheet by pixels at 100% zoom and gives it a size, as one step. */
  moveChart(this: App, id: string, dx: number, dy: number, w: number, h: number, label: string): void {
    const { sheet } = this
    const chart = sheet.charts.find(candidate => candidate.id === id)
    if (!chart || this.drawingsLocked([chart])) return
    const { x, y } = chartAbs(sheet, chart)
    this.undo.run(label, besideCells(sheet), () => {
      chart.anchor = anchorAt(sheet, x + dx, y + dy)
      chart.w = Math.round(w)
      chart.h = Math.round(h)
    })
    this.grid.invalidate()
  },
}
type Anchors = typeof operations
declare module '../app.ts' {
  interface App extends Anchors {}
}

export function installAnchors(app: typeof App): void {
  extend(app, operations)
}
