// What lies under the cells of a pane: the background colour, and the sheet's picture in tiles that
// start at the sheet's top-left corner and scroll with the cells.

import { heightBefore, widthBefore } from '../../../engine/drawing/pixel-places.ts'
import { imageFor } from '../painting/pictures.ts'
import type { Pane } from './layout.ts'
import type { Painter } from './painter.ts'
import type { CellView } from './view.ts'

/** The picture of the active sheet as a canvas pattern for one pane, or null without one. */
function tiles(grid: CellView, pane: Pane): CanvasPattern | null {
  const { app, sheet, z, painter, isScreen } = grid
  if (!sheet.background || app.withoutBackground || !isScreen) return null
  const picture = imageFor(sheet.background.src, grid.repaint)
  if (!picture || picture.naturalWidth === 0 || picture.naturalHeight === 0) return null
  const pattern = painter.ctx.createPattern(picture, 'repeat')
  const [col] = pane.cols
  const [row] = pane.rows
  // Kept small: pixels far from the canvas would be too coarse to count in.
  const x = (widthBefore(sheet, col!.c) % picture.naturalWidth) * z
  const y = (heightBefore(sheet, row!.r) % picture.naturalHeight) * z
  pattern?.setTransform(new DOMMatrix([z, 0, 0, z, col!.x - x, row!.y - y]))
  return pattern
}

export class Paper {
  private readonly painter: Painter
  private readonly color: string
  private readonly picture: CanvasPattern | null
  /** There is something to cover: gridlines or a picture. */
  private readonly isDrawnOn: boolean

  constructor(grid: CellView, pane: Pane) {
    this.painter = grid.painter
    this.color = grid.theme.bg
    this.picture = tiles(grid, pane)
    this.isDrawnOn = this.picture !== null || grid.gridlines !== null
  }

  drawPicture({ x, y, w, h }: Pane): void {
    if (this.picture) this.lay(x, y, w, h)
  }
  private lay(x: number, y: number, w: number, h: number): void {
    const { painter, picture } = this
    painter.setColor(this.color)
    painter.ctx.fillRect(x, y, w, h)
    if (!picture) return
    painter.apart(() => {
      painter.ctx.fillStyle = picture
      painter.ctx.fillRect(x, y, w, h)
    })
  }
  /** Covers what was drawn on an area, except for the gridlines at its right and bottom. */
  cover(x: number, y: number, w: number, h: number): void {
    if (!this.isDrawnOn) return
    const { painter } = this
    const line = painter.thickness(1)
    const left = painter.edge(x)
    const top = painter.edge(y)
    this.lay(left, top, painter.edge(x + w) - line - left, painter.edge(y + h) - line - top)
  }
  /** Covers a cell with its right gridline and, if asked, the one before it; the one at its bottom stays. */
  clear(x: number, y: number, w: number, h: number, withLineBefore: boolean): void {
    if (!this.isDrawnOn) return
    const { painter } = this
    const line = painter.thickness(1)
    const left = painter.edge(x) - (withLineBefore ? line : 0)
    const top = painter.edge(y)
    this.lay(left, top, painter.edge(x + w) - left, painter.edge(y + h) - line - top)
  }
}
