// The cells that the selected chart shows have a frame. Pulling its corner adds the next month, or takes cells away.
import type { Chart } from '../../../engine/drawing/records.ts'
import { resizeSource, sourceRange } from '../../../engine/edit/charts/index.ts'
import type { SheetRef } from '../../../engine/types.ts'
import type { App } from '../../app.ts'
import type { ObjectDrag } from '../../sheet/grid/drag.ts'
import type { Box, Grid, Point } from '../../sheet/grid/index.ts'
import { onSheet } from '../../sheet/grid/positions.ts'
import { dragFrom } from '../drawing/dragging.ts'
import type { CellMarks } from '../drawing/kinds.ts'

const COLOR = '#3d7bd9'
/** Half the side of the corner, and pixels around it where it can be taken. */
const CORNER = 4
const NEAR = 6

/** The cells of a chart on the sheet that it lies on; null when they are elsewhere, or no block. */
function shownCells({ sheet }: Grid, chart: Chart): SheetRef | null {
  const range = sourceRange(chart)
  return range && (range.s ?? sheet.uid) === sheet.uid ? onSheet(range) : null
}

const boxOf = (grid: Grid, { r1, c1, r2, c2 }: SheetRef): Box => grid.rectOf(r1, c1, r2, c2)

function paint(grid: Grid, cells: SheetRef): void {
  const { painter, theme } = grid
  const { x, y, w, h } = boxOf(grid, cells)
  painter.frame(x - 0.5, y - 0.5, w, h, 2, COLOR)
  const [right, bottom] = [Math.round(x + w), Math.round(y + h)]
  painter.fill(right - CORNER - 1, bottom - CORNER - 1, 2 * CORNER + 1, 2 * CORNER + 1, theme.bg)
  painter.fill(right - CORNER, bottom - CORNER, 2 * CORNER - 1, 2 * CORNER - 1, COLOR)
}

function grab(app: App, chart: Chart, point: Point): ObjectDrag | null {
  const { grid, sheet } = app
  const cells = shownCells(grid, chart)
  const first = chart.series[0]?.val
  if (!cells || !first) return null
  const { x, y, w, h } = boxOf(grid, cells)
  if (Math.abs(x + w - point.x) > NEAR || Math.abs(y + h - point.y) > NEAR) return null
  let to = cells
  return dragFrom(app, point, {
    type: 'objSource',
    preview(_, __, at) {
      const { hdrW, hdrH, W, H } = grid.computeLayout()
      const inside = (value: number, low: number, high: number): number => Math.min(high - 1, Math.max(low + 1, value))
      const { r, c } = grid.hit(inside(at.x, hdrW, W), inside(at.y, hdrH, H))
      // Something must be left to show.
      to = { ...cells, r2: Math.max(first.r1, r), c2: Math.max(first.c1, c) }
    },
    finish() {
      if (to.r2 === cells.r2 && to.c2 === cells.c2) return
      app.chartAct('Chart Data Range', found => resizeSource(found, sheet, to.r2, to.c2))
    },
    paint: on => paint(on, to),
  })
}

export const sourceMarks: CellMarks<Chart> = {
  paint(grid, chart) {
    const cells = grid.drag?.type === 'objSource' ? null : shownCells(grid, chart)
    if (cells) paint(grid, cells)
  },
  grab,
  cursor: 'nwse-resize',
}
