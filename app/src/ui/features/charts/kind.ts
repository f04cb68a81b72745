// Charts as a kind of drawing: they are selected one at a time, and their parts with a second click.
import type { Chart } from '../../../engine/drawing/records.ts'
import type { Kind } from '../drawing/kinds.ts'
import { chartDrag } from './dragging.ts'
import { chartKey } from './keys.ts'
import { sourceMarks } from './source-marks.ts'
import { titleBarText } from './title-typing.ts'

export const chartKind: Kind<Chart> = {
  label: 'Chart',
  paint: (context, chart, box, scale, { app, sheet }) => app.paintChartAt(context, chart, sheet, box, scale),
  print: (context, chart, box, { app, sheet }) => app.paintChartAt(context, chart, sheet, box, 1),
  grab(app, chart, handle, point) {
    const wasSelected = app.selChart === chart.id
    if (!wasSelected) app.selectChart(chart.id)
    if (handle === -1) app.chartPressed(chart, point, wasSelected)
    return chartDrag(app, chart, typeof handle === 'number' ? handle : -1, point)
  },
  marks: sourceMarks,
  hover(app, chart, point) {
    app.chartHovered(chart, point)
    return undefined
  },
  leave: app => app.chartLeft(),
  open: app => app.openChartPart(),
  barText: (app, chart) => titleBarText(app, chart),
  type: (app, _, text) => app.typeChartTitle(text),
  key: chartKey,
  menu: (app, chart) => app.chartMenuItems('more', chart),
}
