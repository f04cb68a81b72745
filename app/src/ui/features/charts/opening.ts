// What a double click, Enter and the search box open of a chart: the part that is meant, not always the whole chart.
import { AXIS_PARTS, isAxisPart } from '../../../engine/edit/charts/index.ts'
import type { App } from '../../app.ts'
import { showMenu, toast } from '../../widgets/index.ts'
import { titlePartOf } from './title-typing.ts'

/** Pixels from a chart's corner to a menu that opens over it. */
const INSIDE = 40

export const opening = {
  /** Opens what belongs to the selected part of the selected chart; without a part, the dialog of the whole chart. */
  openChartPart(this: App): void {
    const { dialogs, chartPart: part } = this
    if (titlePartOf(part)) this.typeChartTitle()
    else if (part && isAxisPart(part.kind)) void dialogs.formatAxis(AXIS_PARTS[part.kind])
    else if (part?.kind === 'trend') void dialogs.formatTrend(part.series ?? 0, part.point)
    else if (part?.kind === 'errors') void dialogs.formatErrorBars(part.series ?? 0)
    else void dialogs.formatChart()
  },
  /** Opens one of the menus of the selected chart over it, or of the only one on the sheet; a hint without any. */
  openChartMenuOf(this: App, kind: string): void {
    const charts = this.sheet.charts.filter(({ hidden }) => !hidden)
    const chart = this.findChart(this.selChart) ?? (charts.length === 1 ? charts[0]! : null)
    if (!chart) {
      toast(charts.length > 0 ? 'Click the chart that you mean first.' : 'This sheet has no chart.')
      return
    }
    if (this.selChart !== chart.id) this.selectChart(chart.id)
    this.showWhole(chart)
    const entries = this.chartMenuItems(kind, chart)
    const [first, ...others] = entries
    if (!first) {
      toast("This type of chart can't have that.")
      return
    }
    // What was asked for by name needs no second click.
    if (others.length === 0 && first.run) {
      first.run()
      return
    }
    const shownEntries = others.length === 0 && Array.isArray(first.sub) ? first.sub : entries
    const { x, y } = this.grid.chartRect(chart)
    const canvas = this.grid.canvas.getBoundingClientRect()
    showMenu(shownEntries, canvas.x + x + INSIDE, canvas.y + y + INSIDE)
  },
}
