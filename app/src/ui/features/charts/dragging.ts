// Dragging a chart or one of its handles. A dashed frame shows where letting go would put it.

import { chartAbs } from '../../../engine/drawing/pixel-places.ts'
import type { Chart } from '../../../engine/drawing/records.ts'
import type { App } from '../../app.ts'
import type { ObjectDrag } from '../../sheet/grid/drag.ts'
import type { Box, Grid, GridDrag, Point } from '../../sheet/grid/index.ts'
import { dragFrom } from '../drawing/dragging.ts'
import { canvasBox, sheetPoint } from '../drawing/scene.ts'

/** Smallest side of a chart, in pixels at 100% zoom. */
const SMALLEST = 60

/**
 * A rectangle after one of its handles was pulled by (dx, dy); it never gets smaller than `least` on
 * either side. In proportion, a corner keeps the sides' ratio and the corner opposite stays.
 */
export function pullHandle(
  box: Box,
  handle: number,
  dx: number,
  dy: number,
  least: number,
  inProportion: boolean,
): Box {
  let [left, top, right, bottom] = [box.x, box.y, box.x + box.w, box.y + box.h]
  const pullsLeft = handle === 0 || handle >= 6
  const pullsTop = handle <= 2
  if (pullsLeft) left = Math.min(right - least, left + dx)
  else if (handle >= 2 && handle <= 4) right = Math.max(left + least, right + dx)
  if (pullsTop) top = Math.min(bottom - least, top + dy)
  else if (handle >= 4 && handle <= 6) bottom = Math.max(top + least, bottom + dy)
  const pulled = { x: left, y: top, w: right - left, h: bottom - top }
  if (!inProportion || handle % 2 === 1) return pulled
  const factor = Math.max(pulled.w / box.w, pulled.h / box.h)
  const w = box.w * factor
  const h = box.h * factor
  return { x: pullsLeft ? box.x + box.w - w : box.x, y: pullsTop ? box.y + box.h - h : box.y, w, h }
}

type ChartDrag = ObjectDrag & { type: 'objChart'; preview: Box | null }

/** Whether a drag has moved or sized a chart already. */
export const isChartMoving = (drag: GridDrag | null): boolean =>
  drag?.type === 'objChart' && 'preview' in drag && drag.preview !== null

function paintPreview({ ctx }: Grid, { x, y, w, h }: Box): void {
  ctx.save()
  ctx.strokeStyle = '#e8772e'
  ctx.lineWidth = 1.5
  ctx.setLineDash([5, 3])
  ctx.strokeRect(x, y, w, h)
  ctx.restore()
}

/**
 * Moves a chart, or pulls one of its handles when `handle` is not -1. All counts in pixels of the
 * sheet, which may scroll meanwhile.
 */
export function chartDrag(app: App, chart: Chart, handle: number, pressed: Point): ChartDrag {
  const start = chartAbs(app.sheet, chart)
  const from = sheetPoint(app.grid, pressed)
  /** Cuts a box at the edges of the sheet. What is moved stays as large as it is. */
  const onSheet = (box: Box): Box => {
    const [x, y] = [Math.max(0, box.x), Math.max(0, box.y)]
    return handle < 0 ? { ...box, x, y } : { x, y, w: box.w + box.x - x, h: box.h + box.y - y }
  }
  const drag: ChartDrag = Object.assign(
    dragFrom(app, pressed, {
      type: 'objChart',
      preview(at, { shiftKey }) {
        const [dx, dy] = [at.x - from.x, at.y - from.y]
        drag.preview = onSheet(
          handle < 0
            ? { ...start, x: start.x + dx, y: start.y + dy }
            : pullHandle(start, handle, dx, dy, SMALLEST, shiftKey),
        )
      },
      finish() {
        if (!drag.preview) return
        const { x, y, w, h } = drag.preview
        app.moveChart(chart.id, x - start.x, y - start.y, w, h, handle < 0 ? 'Move Chart' : 'Resize Chart')
        app.placeChartTools()
      },
      click: () => app.placeChartTools(),
      paint(on) {
        if (drag.preview) paintPreview(on, canvasBox(on, drag.preview))
      },
    }),
    { type: 'objChart' as const, preview: null },
  )
  return drag
}
