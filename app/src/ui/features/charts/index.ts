// Charts on the sheet: made from the selected cells, selected, changed, copied and deleted.
import { DARK, LIGHT, type Look } from '../../../engine/drawing/chart/index.ts'
import type { Chart } from '../../../engine/drawing/records.ts'
import type { ChartRecord } from '../../../engine/workbook/records.ts'
import type { Sheet } from '../../../engine/workbook/sheet.ts'
import type { App } from '../../app.ts'
import { extend } from '../../compose.ts'
import type { Box } from '../../sheet/grid/index.ts'
import { besideCells } from '../../window/undo/index.ts'
import { editing } from './editing.ts'
import { paintChart } from './paint.ts'
import type { AnyContext } from './paint-marks.ts'

export { paintChart } from './paint.ts'

const selection: { selChart: string | null } = { selChart: null }

/** The colours of charts on the sheet: dark over dark cells. Paper and pictures are always light. */
const lookOn = ({ options, capturing }: App): Look => (options.darkCells && !capturing ? DARK : LIGHT)

const operations = {
  ...selection,

  /** A chart of the active sheet. */
  findChart(this: App, id: string | null): Chart | null {
    const record = id === null ? undefined : this.sheet.charts.find(chart => chart.id === id)
    return record ? (record as Chart) : null
  },
  /** Selects a chart, or none. */
  selectChart(this: App, id: string | null): void {
    if (this.editor.active && !this.editor.commit()) return
    if (id !== null && this.selObjs.length > 0) this.selectObjs([])
    this.selChart = id
    this.grid.invalidate()
    this.refreshUI()
    this.placeChartTools()
  },
  /** Runs a change of the selected chart as one step, unless the chart is gone. */
  chartAct(this: App, label: string, change: (chart: Chart) => void): void {
    this.act(label, besideCells(this.sheet), () => {
      const chart = this.findChart(this.selChart)
      if (!chart) return false
      change(chart)
      return true
    })
    this.grid.invalidate()
    this.placeChartTools()
  },

  /** Paints a chart of a sheet on any canvas; on the grid's own it takes the colours of the cells. */
  paintChartAt(this: App, context: AnyContext, chart: ChartRecord, sheet: Sheet, box: Box, scale: number): void {
    paintChart(context, chart, sheet, box, scale, context === this.grid.ctx ? lookOn(this) : LIGHT)
  },
}

type Charts = typeof operations & typeof editing
declare module '../../app.ts' {
  interface App extends Charts {}
}

export function installCharts(app: typeof App): void {
  extend(app, operations)
  extend(app, editing)
}
