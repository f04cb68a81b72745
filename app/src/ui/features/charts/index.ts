// Charts on the sheet: made from the selected cells, selected, changed, copied and deleted.
import type { Chart } from '../../../engine/drawing/records.ts'
import type { Sheet } from '../../../engine/workbook/sheet.ts'
import type { App } from '../../app.ts'
import { extend, extendLater } from '../../compose.ts'
import type { Box } from '../../sheet/grid/index.ts'
import type { PaintContext } from '../../sheet/painting/context.ts'
import { Dialogs } from '../../widgets/dialogs.ts'
import { besideCells } from '../../window/undo/index.ts'
import { addKind } from '../drawing/kinds.ts'
import { hearOfWorkbooks } from '../files/listeners.ts'
import { installSparklines } from '../sparklines/index.ts'
import { editing } from './editing.ts'
import { installErrorBarDialogs } from './error-bars.ts'
import { chartKind } from './kind.ts'
import { menus } from './menus.ts'
import { opening } from './opening.ts'
import { forgetCharts, paintChart } from './paint.ts'
import { saving } from './pictures.ts'
import { placing } from './placing.ts'
import { markPart, parts, sayChart } from './pointed-parts.ts'
import { forgetPictures, laidOutOnSheet, paintOnSheet } from './screen.ts'
import { titleTyping } from './title-typing.ts'
import { tools } from './tools.ts'
import { installTrendDialogs } from './trends.ts'

export { paintChart } from './paint.ts'

const selection: {
  selChart: string | null
} = { selChart: null }

/** Shows the ribbon's tab for charts while one is selected, and goes back to the one before. */
function showChartTab(app: App): void {
  if (app.selChart !== null) app.ribbon.openTab('chartDesign')
  else app.ribbon.update()
}

let followsFonts = false
/** Texts are measured again once the fonts are there. */
function followFonts(): void {
  if (followsFonts) return
  followsFonts = true
  document.fonts.addEventListener('loadingdone', () => {
    forgetCharts()
    forgetPictures()
  })
}

const operations = {
  ...selection,

  /** A chart of the active sheet. */
  findChart(this: App, id: string | null): Chart | null {
    return this.sheet.charts.find(chart => chart.id === id) ?? null
  },
  /** Selects a chart, or none. */
  selectChart(this: App, id: string | null): void {
    if (this.editor.active && !this.editor.commit()) return
    if (id !== null && this.selObjs.length > 0) this.selectObjs([])
    const isOther = id !== this.selChart
    this.selChart = id
    if (isOther) {
      this.chartPart = null
      showChartTab(this)
    }
    this.refreshUI()
    this.placeChartTools()
    if (isOther) sayChart(this)
  },
  /** Runs a change of the selected chart as one step, unless the chart is gone. */
  chartAct(this: App, label: string, change: (chart: Chart) => void): void {
    const chart = this.findChart(this.selChart)
    if (!chart || this.drawingsLocked([chart])) return
    const run = (): boolean => {
      const found = this.findChart(this.selChart)
      if (found) change(found)
      return found !== null
    }
    this.act(label, besideCells(this.sheet), run, () => this.chartAct(label, change))
    this.grid.invalidate()
    this.placeChartTools()
  },

  /** Paints a chart of a sheet on any canvas; on the grid's own it takes the colours of the cells. */
  paintChartAt(this: App, context: PaintContext, chart: Chart, sheet: Sheet, box: Box, scale: number): void {
    const { ctx } = this.grid
    if (context !== ctx) {
      paintChart(context, chart, sheet, box, scale)
      return
    }
    followFonts()
    paintOnSheet(this, chart, sheet, box, scale)
    if (this.capturing || chart.id !== this.selChart || !this.chartPart) return
    const { scene, font } = laidOutOnSheet(this, chart, sheet)
    markPart(ctx, scene, this.chartPart, box, scale, font)
  },
}

const ALL = [operations, editing, parts, menus, tools, saving, titleTyping, placing, opening] as const
type Charts = typeof operations &
  typeof editing &
  typeof parts &
  typeof menus &
  typeof tools &
  typeof saving &
  typeof titleTyping &
  typeof placing &
  typeof opening
declare module '../../app.ts' {
  interface App extends Charts {}
}

export function installCharts(app: typeof App): void {
  for (const group of ALL) extend(app, group)
  addKind('chart', chartKind)
  hearOfWorkbooks('chartPictures', { after: forgetPictures })
  extendLater(Dialogs, ['formatChart'], async () => (await import('./format-dialog.ts')).installChartDialogs())
  extendLater(Dialogs, ['formatAxis'], async () => (await import('./axes.ts')).installAxisDialogs())
  installTrendDialogs()
  installErrorBarDialogs()
  installSparklines(app)
}
