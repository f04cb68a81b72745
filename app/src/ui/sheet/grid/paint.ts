// One frame of the grid, from the bottom to the top: cells, what features paint over them (sparklines, marks), the
// selection, charts and drawing objects, notes, then the headers over them all.
import { drawCells } from './cells.ts'
import type { Grid } from './grid.ts'
import { drawHeaders } from './headers.ts'
import { type GridLayout, type Pane, SPLIT_BAR } from './layout.ts'
import { drawFilterButtons, drawNoteMarks } from './marks.ts'
import { drawPageBreaks } from './page-breaks.ts'
import { drawSelection, drawShownNotes } from './selection.ts'

/** The cells of a pane with the small signs on them, clipped to it. */
function drawPane(grid: Grid, pane: Pane): void {
  if (pane.w <= 0 || pane.h <= 0 || pane.rows.length === 0 || pane.cols.length === 0) return
  grid.painter.within(pane.x, pane.y, pane.w, pane.h, () => {
    drawCells(grid, pane)
    drawNoteMarks(grid, pane)
    drawFilterButtons(grid, pane)
  })
}

/** Painters over the cells and below the selection, the lowest first. */
const overCells: ((grid: Grid) => void)[] = []

/** Has a feature paint over the cells of each frame: once, or once in each pane, clipped to it. */
export function paintOverCells(paint: (grid: Grid) => void): void {
  overCells.push(paint)
}

/** Lets something draw over the cells: once, or once in each pane, clipped to it. */
function overPanes(grid: Grid, { panes }: GridLayout, draw: () => void): void {
  if (panes.length === 1) {
    grid.painter.apart(draw)
    return
  }
  for (const pane of panes) {
    if (pane.w <= 0 || pane.h <= 0) continue
    grid.withPane(pane, () => grid.painter.within(pane.x, pane.y, pane.w, pane.h, draw))
  }
}

/** The bars of a split window, or the line along frozen panes. */
function drawDividers({ painter, theme }: Grid, layout: GridLayout): void {
  const { W, H, hdrW, hdrH, frozenW, frozenH, fr, fc, splitR, splitC } = layout
  const x = hdrW + frozenW
  const y = hdrH + frozenH
  if (splitR || splitC) {
    if (splitR) painter.fill(0, y - SPLIT_BAR, W, SPLIT_BAR, theme.hdrBg)
    if (splitC) painter.fill(x - SPLIT_BAR, 0, SPLIT_BAR, H, theme.hdrBg)
    return
  }
  if (fr > 0) painter.across(0, W, Math.round(y) - 0.5, 1, theme.freeze)
  if (fc > 0) painter.down(0, H, Math.round(x) - 0.5, 1, theme.freeze)
}

const operations = {
  /** Paints the whole grid at once. */
  render(this: Grid): void {
    this.app.keepUpWithDay()
    const { app } = this
    this.fitCanvas()
    this.frame++
    this.withPane(null, () => {
      const layout = this.computeLayout()
      const { panes } = layout
      this.painter.fill(0, 0, layout.W, layout.H, this.theme.bg)
      for (const pane of panes) {
        this.withPane(panes.length > 1 ? pane : null, () => {
          drawPane(this, pane)
          if (app.viewMode === 'pagebreak') drawPageBreaks(this, pane)
        })
      }
      if (layout.pl) this.painter.apart(() => this.plPaint())
      for (const paint of overCells) overPanes(this, layout, () => paint(this))
      if (!app.capturing) drawSelection(this, panes)
      overPanes(this, layout, () => app.drawDrawings(this))
      if (!app.capturing) drawShownNotes(this, panes)
      drawHeaders(this, layout)
      if (layout.pl) this.painter.apart(() => this.plDrawRulers())
      drawDividers(this, layout)
    })
    this.updateScrollbars()
    app.editor.reposition()
    this.painter.apart(() => app.afterRender())
    app.fitRest()
  },
}
export type PaintOperations = typeof operations
export const painting: PaintOperations = operations
