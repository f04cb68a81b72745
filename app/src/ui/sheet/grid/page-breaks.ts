// The Page Break Preview: where pages begin, what is printed and which page it is on.
import type { Grid } from './grid.ts'
import type { Pane } from './layout.ts'

const BREAK = '#2f6fd6'
const VEIL = 'rgba(120,120,120,0.25)'
const LABEL = 'rgba(80,80,80,0.25)'

/** Draws the pages of the active sheet over the cells of a pane. */
export function drawPageBreaks(grid: Grid, pane: Pane): void {
  const { app, painter, sheet, z } = grid
  const pages = app.printer.pageBreaks(sheet)
  if (!pages || pane.w <= 0 || pane.h <= 0) return
  const { x, y, w, h, rows, cols } = pane
  const firstRow = pane.r0
  const firstCol = pane.c0
  const lastRow = rows.at(-1)?.r ?? firstRow
  const lastCol = cols.at(-1)?.c ?? firstCol
  painter.within(x, y, w, h, () => {
    for (const r of pages.rowBreaks) {
      if (r < firstRow || r > lastRow) continue
      const at = grid.yOf(r)
      if (at > y && at < y + h) painter.across(x, x + w, at, 2, BREAK, [6, 4])
    }
    for (const c of pages.colBreaks) {
      if (c < firstCol || c > lastCol) continue
      const at = grid.xOf(c)
      if (at > x && at < x + w) painter.down(y, y + h, at, 2, BREAK, [6, 4])
    }

    const { r1, c1, r2, c2 } = pages.area
    const area = grid.rectOf(r1, c1, r2, c2)
    painter.frame(area.x, area.y, area.w, area.h, 2, BREAK)
    const left = Math.min(Math.max(area.x, x), x + w)
    const right = Math.max(Math.min(area.x + area.w, x + w), left)
    const top = Math.min(Math.max(area.y, y), y + h)
    const bottom = Math.max(Math.min(area.y + area.h, y + h), top)
    painter.fill(x, y, w, top - y, VEIL)
    painter.fill(x, bottom, w, y + h - bottom, VEIL)
    painter.fill(x, top, left - x, bottom - top, VEIL)
    painter.fill(right, top, x + w - right, bottom - top, VEIL)

    const px = Math.round(28 * z)
    for (const [i, page] of pages.list.entries()) {
      if (page.r1 > lastRow || page.r2 < firstRow || page.c1 > lastCol || page.c2 < firstCol) continue
      const box = grid.rectOf(page.r1, page.c1, page.r2, page.c2)
      const middle = { x: box.x + box.w / 2, y: box.y + box.h / 2 + 0.35 * px }
      painter.text(`Page ${i + 1}`, middle.x, middle.y, `bold ${px}px sans-serif`, LABEL, 'center')
    }
  })
}
