// Where new charts, maps and the like go on the sheet that a person sees: all of them ask here for a free place beside
// their cells, and have the window go there.
import { anchorAt, chartAbs, heightBefore, widthBefore } from '../../../engine/drawing/pixel-places.ts'
import { placeBeside, type Surroundings } from '../../../engine/drawing/placing.ts'
import { pageSizeOf } from '../../../engine/pages/paper.ts'
import type { Anchor, Rect } from '../../../engine/types.ts'
import { pageSetupOf } from '../../../engine/workbook/page-setup.ts'
import type { Sheet } from '../../../engine/workbook/sheet.ts'
import type { App } from '../../app.ts'
import type { Box } from '../../sheet/grid/index.ts'

/** The part of the active sheet in sight, in pixels at 100% zoom. */
function inSight({ grid, sheet }: App): Box {
  const { top, left } = grid.view
  const { layout, z } = grid
  const x = widthBefore(sheet, left)
  const y = heightBefore(sheet, top)
  if (!layout) return { x, y, w: 1200, h: 700 }
  const { W, H, hdrW, hdrH, frozenW, frozenH } = layout
  return { x, y, w: (W - hdrW - frozenW) / z, h: (H - hdrH - frozenH) / z }
}

function pageOf(sheet: Sheet): Surroundings['page'] {
  const setup = pageSetupOf(sheet)
  const { roomW, roomH } = pageSizeOf(setup)
  const scale = Math.min(400, Math.max(10, setup.scale || 100)) / 100
  const { fitWide, fitTall } = setup
  // Sheets that are made to fit get smaller with each drawing beside their cells, and are cut nowhere.
  if (fitWide || fitTall) {
    return { w: fitWide ? Number.POSITIVE_INFINITY : roomW, h: fitTall ? Number.POSITIVE_INFINITY : roomH }
  }
  return { w: roomW / scale, h: roomH / scale }
}

export const placing = {
  /**
   * The place of a new drawing of a size that is about some cells; null for none. The window goes to another sheet
   * afterwards. It is printed whole on a page of the sheet, or on one that is given.
   */
  placeBeside(this: App, cells: Rect | null, w: number, h: number, on?: Sheet, page?: Surroundings['page']): Anchor {
    const sheet = on ?? this.sheet
    const shown = inSight(this)
    const there = { x: widthBefore(sheet, cells?.c1 ?? 0), y: heightBefore(sheet, cells?.r1 ?? 0) }
    const sight = sheet === this.sheet ? shown : { ...shown, ...there }
    return placeBeside(sheet, cells, w, h, { sight, page: page ?? pageOf(sheet) })
  },
  /** Scrolls the least needed so that all of a drawing shows, or at least its beginning. */
  showWhole(this: App, drawing: { anchor: Anchor; w: number; h: number }): void {
    const { grid, sheet } = this
    const { x, y, w, h } = chartAbs(sheet, drawing)
    const end = anchorAt(sheet, x + w - 1, y + h - 1)
    grid.scrollIntoView(end.r, end.c)
    grid.scrollIntoView(drawing.anchor.r, drawing.anchor.c)
  },
}
