// Dragging a chart or one of its handles. A dashed frame shows where letting go would put it.

import { chartAbs } from '../../../engine/drawing/pixel-places.ts'
import type { Chart } from '../../../engine/drawing/records.ts'
import type { App } from '../../app.ts'
import type { ObjectDrag } from '../../sheet/grid/drag.ts'
import type { Box, Grid, GridDrag, Point } from '../../sheet/grid/index.ts'

/** Smallest side of a chart, in pixels at 100% zoom. */
const SMALLEST = 60
/** A chart moves once the mouse has moved this many pixels. */
const START = 3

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

/** Moves a chart, or pulls one of its handles when `handle` is not -1. */
export function chartDrag(app: App, chart: Chart, handle: number, from: Point): ChartDrag {
  const { grid, sheet } = app
  const { z } = grid
  const start = grid.chartRect(chart)
  const place = chartAbs(sheet, chart)
  // The edges of the sheet as the chart's pane sees them. What is moved stays as large as it is.
  const [left, top] = [start.x - place.x * z, start.y - place.y * z]
  const onSheet = (box: Box): Box => {
    const x = Math.max(left, box.x)
    const y = Math.max(top, box.y)
    return handle < 0 ? { ...box, x, y } : { x, y, w: box.w + box.x - x, h: box.h + box.y - y }
  }
  const drag: ChartDrag = {
    type: 'objChart',
    preview: null,
    move({ x, y }, { shiftKey }) {
      const [dx, dy] = [x - from.x, y - from.y]
      if (!drag.preview && Math.abs(dx) < START && Math.abs(dy) < START) return
      drag.preview = onSheet(
        handle < 0
          ? { ...start, x: start.x + dx, y: start.y + dy }
          : pullHandle(start, handle, dx, dy, SMALLEST * z, shiftKey),
      )
      grid.invalidate()
    },
    up() {
      if (drag.preview) {
        const { x, y, w, h } = drag.preview
        const label = handle < 0 ? 'Move Chart' : 'Resize Chart'
        app.moveChart(chart.id, (x - start.x) / z, (y - start.y) / z, w / z, h / z, label)
      }
      grid.invalidate()
      app.placeChartTools()
    },
    paint(on) {
      if (drag.preview) paintPreview(on, drag.preview)
    },
  }
  return drag
}
