// Changes of a chart's record that menus, dialogs and keys share. Each leaves the rest of the record as it was.
import type { SheetRef } from '../../types.ts'
import { pointReferences } from '../../workbook/chart-references.ts'
import { isRecord } from '../../workbook/plain-data.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import type { Chart, ChartAxis, ChartSeries, ChartType } from '../records.ts'
import { isPie } from './checked.ts'
import type { AxisName } from './checked-axes.ts'
import { runsByRows, seriesOfSource, sourceRange } from './from-range.ts'
import { combined } from './new-chart.ts'
import type { Part } from './scene.ts'

/** Types that show bars without an axis of numbers beside them. */
const NEEDS_LABELS: readonly ChartType[] = ['funnel', 'waterfall']

/** A series without what only combinations know. */
function plain({ kind, axis, ...series }: ChartSeries): ChartSeries {
  return series
}

/** Shows other cells in a chart; its series keep their colours, trend lines and error bars by their places. */
export function changeSeries(chart: Chart, series: readonly ChartSeries[]): void {
  chart.series = series.map((one, i) => {
    const { color, trends, errorBars } = chart.series[i] ?? {}
    return { ...one, ...(color && { color }), ...(trends && { trends }), ...(errorBars && { errorBars }) }
  })
}

/**
 * Has a chart show the cells from the first of its block to another last row and column. More or fewer points belong
 * to the same series, which keep all that they have; `home` is the sheet that the chart lies on.
 */
export function resizeSource(chart: Chart, home: Sheet, r2: number, c2: number): void {
  const range = sourceRange(chart)
  const [first] = chart.series
  if (!range || !first?.val) return
  const { val } = first
  const byRows = val.r1 === val.r2 && val.c1 < val.c2
  if (byRows ? r2 !== range.r2 : c2 !== range.c2) {
    const series = seriesOfSource(home, { ...range, r2, c2 }, { type: chart.type, byRows })
    if (series) changeSeries(chart, chart.type === 'combo' ? combined(series, chart.sub ?? '') : series)
  } else {
    const end = byRows ? 'c2' : 'r2'
    const to = byRows ? c2 : r2
    for (const ref of chart.series.flatMap(pointReferences)) {
      if (isRecord(ref) && ref[end] === range[end]) ref[end] = to
    }
  }
  chart.range = { ...range, r2, c2 }
}

/** Shows a chart in another way; `home` is the sheet that it lies on. */
export function changeType(chart: Chart, type: ChartType, sub: string, home: Sheet): void {
  const before = chart.type
  const crosses = (before === 'scatter') !== (type === 'scatter')
  const range = crosses ? sourceRange(chart) : null
  // Points by two numbers read the first column as numbers, all others as names.
  const series = range && seriesOfSource(home, range, { type, byRows: runsByRows(chart) })
  if (series) changeSeries(chart, series)
  chart.type = type
  chart.sub = sub
  if (type === 'line') chart.markers = sub === 'markers'
  else delete chart.markers
  if (type === 'combo') chart.series = combined(chart.series, sub)
  else if (before === 'combo') chart.series = chart.series.map(plain)
  const wantsLegend = isPie(type) || type === 'waterfall' || chart.series.length > 1
  if (isPie(before) !== isPie(type) || before === 'waterfall' || type === 'waterfall') {
    if (wantsLegend && chart.legend === 'none') chart.legend = 'bottom'
    else if (!wantsLegend) chart.legend = 'none'
  }
  if (NEEDS_LABELS.includes(type)) chart.dataLabels ||= 'value'
}

/** Gives a chart the colours of a palette; colours that series and points had of their own go. */
export function changePalette(chart: Chart, palette: string): void {
  chart.palette = palette
  for (const series of chart.series) delete series.color
  for (const own of ['pointColors', 'upColor', 'downColor', 'totalColor'] as const) delete chart[own]
}

/** Gives a chart labels or takes them; what its file had them say goes. */
export function changeLabels(chart: Chart, dataLabels: Chart['dataLabels'] & {}): void {
  chart.dataLabels = dataLabels
  chart.series = chart.series.map(({ labels, labelText, pointLabels, ...series }) => series)
}

/** Sets the title under the plot or at its left; an empty one goes. */
export function changeAxisTitle(chart: Chart, axis: 'x' | 'y', title: string | SheetRef): void {
  if (!title && !chart.axisTitles?.[axis]) return
  const titles: Chart['axisTitles'] & object = { x: '', y: '', ...chart.axisTitles }
  titles[axis] = title
  const { x, y } = titles
  chart.axisTitles = x || y ? { x: x ?? '', y: y ?? '' } : null
}

/** The axes by the parts of a chart that can be pressed. */
export const AXIS_PARTS = { categoryAxis: 'category', valueAxis: 'value', secondAxis: 'second' } as const
export const isAxisPart = (kind: string): kind is keyof typeof AXIS_PARTS => Object.hasOwn(AXIS_PARTS, kind)

/** Fixes something about an axis in the place of what was fixed before. */
export function changeAxis(chart: Chart, axis: AxisName, rules: ChartAxis): void {
  const axes = { ...chart.axes, [axis]: rules }
  if (Object.keys(rules).length === 0) delete axes[axis]
  if (Object.keys(axes).length > 0) chart.axes = axes
  else delete chart.axes
}

/** Shows the numbers or names of an axis, or hides them. */
export function showAxis(chart: Chart, axis: AxisName, isShown: boolean): void {
  const { hidden, ...rules } = chart.axes?.[axis] ?? {}
  changeAxis(chart, axis, isShown ? rules : { ...rules, hidden: true })
}

/** Colours the series or point that is meant; null gives back the palette's colour. */
export function changeColor(chart: Chart, { series = 0, point }: Part, color: string | null): void {
  if (isPie(chart.type) && point !== undefined) {
    const colors = [...(chart.pointColors ?? [])]
    colors[point] = color
    // Lists are saved as they are: gaps would come back as null.
    chart.pointColors = Array.from(colors, own => own ?? null)
    return
  }
  const own = chart.series[series]
  if (!own) return
  if (color) own.color = color
  else delete own.color
}

/** Takes a part out of a chart. False when nothing would be left of it. */
export function deletePart(chart: Chart, { kind, series, point }: Part): boolean {
  if (kind === 'title') chart.title = null
  else if (kind === 'legend') chart.legend = 'none'
  else if (kind === 'xTitle') changeAxisTitle(chart, 'x', '')
  else if (kind === 'yTitle') changeAxisTitle(chart, 'y', '')
  else if (kind === 'labels') chart.dataLabels = false
  else if (isAxisPart(kind)) showAxis(chart, AXIS_PARTS[kind], false)
  else if ((kind === 'trend' || kind === 'errors') && series !== undefined) {
    // The list itself may be a copy's too.
    const own = { ...chart.series[series] }
    if (kind === 'errors') delete own.errorBars
    else own.trends = Array.isArray(own.trends) ? own.trends.filter((_, i) => i !== point) : []
    if (own.trends?.length === 0) delete own.trends
    chart.series = chart.series.map((one, i) => (i === series ? own : one))
  } else if (kind === 'series' && series !== undefined) {
    if (chart.series.length < 2) return false
    chart.series = chart.series.filter((_, i) => i !== series)
  } else return false
  return true
}
