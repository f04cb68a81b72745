// Where charts and drawing objects lie. They hang on the cell under their top-left corner, so that they
// move with it; whoever drags or aligns them works with pixels of the whole sheet at 100% zoom.
import { MAX_COLS, MAX_ROWS } from '../../engine/core/index.ts'
import type { CellPlacement } from '../../engine/drawing/records.ts'
import type { Anchor } from '../../engine/types.ts'
import type { Sheet } from '../../engine/workbook/sheet.ts'
import type { App } from '../app.ts'
import { extend } from '../compose.ts'
import { besideCells } from '../window/undo/index.ts'
import type { Box } from './grid/index.ts'
import { heightBefore, widthBefore } from './grid/sizes.ts'

/** What can happen to a chart or object when the cells under it change. */
export const PLACEMENTS: readonly [placement: CellPlacement, label: string][] = [
  ['twoCell', 'Move and size with cells'],
  ['oneCell', "Move but don't size with cells"],
  ['absolute', "Don't move or size with cells"],
]

/** The last row or column that begins at a pixel or before it. */
function indexAt(pixel: number, count: number, before: (index: number) => number): number {
  let low = 0
  let high = count - 1
  while (low < high) {
    const middle = (low + high + 1) >>> 1
    if (before(middle) <= pixel) low = middle
    else high = middle - 1
  }
  return low
}

/** The anchor of a point of the sheet; what lies beyond an edge of the sheet counts as this edge. */
export function anchorAt(sheet: Sheet, x: number, y: number): Anchor {
  const left = Math.max(0, Math.min(x, widthBefore(sheet, MAX_COLS) - 1))
  const top = Math.max(0, Math.min(y, heightBefore(sheet, MAX_ROWS) - 1))
  const r = indexAt(top, MAX_ROWS, row => heightBefore(sheet, row))
  const c = indexAt(left, MAX_COLS, col => widthBefore(sheet, col))
  return { r, c, dx: Math.round(left - widthBefore(sheet, c)), dy: Math.round(top - heightBefore(sheet, r)) }
}

/** The rectangle of the sheet that an anchored record covers. */
export function chartAbs(sheet: Sheet, record: { anchor: Anchor; w: number; h: number }): Box {
  const { r, c, dx, dy } = record.anchor
  return { x: widthBefore(sheet, c) + dx, y: heightBefore(sheet, r) + dy, w: record.w, h: record.h }
}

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
