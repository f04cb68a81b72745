// Changes of a chart's record that menus, dialogs and keys share. Each leaves the rest of the record as it was.
import { isPie } from '../../drawing/chart/checked.ts'
import type { AxisName } from '../../drawing/chart/checked-axes.ts'
import { readChart } from '../../drawing/chart/data.ts'
import { colorSlice, forgetColors, noteLooks, wearLooks } from '../../drawing/chart/looks.ts'
import { combined } from '../../drawing/chart/new-chart.ts'
import { sliceColor } from '../../drawing/chart/pie.ts'
import type { Part } from '../../drawing/chart/scene.ts'
import { stepsOf } from '../../drawing/chart/waterfall.ts'
import type { Chart, ChartAxis, ChartSeries, ChartType } from '../../drawing/records.ts'
import type { SheetRef } from '../../types.ts'
import { pointReferences } from '../../workbook/chart-references.ts'
import { copyOf, isRecord } from '../../workbook/plain-data.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import { tieToArrays } from '../../workbook/spilled-references.ts'
import { runsByRows, seriesOfSource, sourceRange } from './series.ts'

/** Types that show bars without an axis of numbers beside them. */
const NEEDS_LABELS: readonly ChartType[] = ['funnel', 'waterfall']

/**
 * Types that make other series of the same cells. Points by two numbers read the first column as numbers, all others as
 * names; histograms count several columns together.
 */
const READS_OTHERWISE: readonly ChartType[] = ['scatter', 'histogram']

/** A series without what only combinations know. */
function plain({ kind, axis, ...series }: ChartSeries): ChartSeries {
  return series
}

/**
 * Shows other cells in a chart that lies on the sheet `home`. Series look as those with the same names did; where all
 * names are new, as those in their places, unless they run the other way.
 */
export function changeSeries(chart: Chart, home: Sheet, series: readonly ChartSeries[], isTurned = false): void {
  noteLooks(chart, home)
  wearLooks(chart, home, series, !isTurned)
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
    const made = seriesOfSource(home, { ...range, r2, c2 }, { type: chart.type, sub: chart.sub, byRows })
    if (made) changeSeries(chart, home, made.series)
  } else {
    const end = byRows ? 'c2' : 'r2'
    const to = byRows ? c2 : r2
    const refs = chart.series.flatMap(pointReferences).filter(isRecord)
    for (const ref of refs) {
      if (ref[end] !== range[end]) continue
      ref[end] = to
      delete ref['follows']
      delete ref['name']
    }
    tieToArrays(home, refs)
  }
  chart.range = { ...range, r2, c2 }
}

/** Shows a chart in another way; `home` is the sheet that it lies on. */
export function changeType(chart: Chart, type: ChartType, sub: string, home: Sheet): void {
  const before = chart.type
  const crosses = before !== type && (READS_OTHERWISE.includes(before) || READS_OTHERWISE.includes(type))
  const range = crosses ? sourceRange(chart) : null
  const made = range && seriesOfSource(home, range, { type, byRows: runsByRows(chart) })
  if (made) {
    changeSeries(chart, home, made.series)
    // The series of a histogram may lack names, which other types find in the block again.
    chart.range = range
  }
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
  forgetColors(chart)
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

/** Colours the series or point that is meant, of a chart on the sheet `home`; null gives back the palette's colour. */
export function changeColor(chart: Chart, home: Sheet, { series = 0, point }: Part, color: string | null): void {
  if (isPie(chart.type) && point !== undefined) {
    colorSlice(chart, home, point, color)
    return
  }
  if (chart.type === 'waterfall' && point !== undefined) {
    const { kind } = stepsOf(readChart(chart, home, home.wb.theme))[point] ?? { kind: 'up' }
    const field = `${kind}Color` as const
    if (color) chart[field] = color
    else delete chart[field]
    return
  }
  const own = chart.series[series]
  if (!own) return
  if (color) own.color = color
  else delete own.color
}

/** The palette's colour for a series or point, whatever colour it has. */
export function automaticColor(chart: Chart, home: Sheet, part: Part): string {
  const plain = copyOf(chart)
  changeColor(plain, home, part, null)
  const data = readChart(plain, home, home.wb.theme)
  const { series = 0, point } = part
  if (isPie(chart.type) && point !== undefined) return sliceColor(data, point)
  const step = chart.type === 'waterfall' && point !== undefined ? stepsOf(data)[point] : undefined
  return step ? data.chart[step.kind] : (data.series.find(({ place }) => place === series)?.color ?? '')
}

/** The bars of a waterfall on the sheet `home` that stand on its axis, of those that show. */
export const totalsOf = (chart: Chart, home: Sheet): number[] =>
  stepsOf(readChart(chart, home, home.wb.theme)).flatMap(({ kind }, i) => (kind === 'total' ? [i] : []))

/** The places of its totals among all cells of its series, also those that are hidden. */
export const totalPlaces = (chart: Chart, home: Sheet): number[] => totalsOf({ ...chart, hiddenCells: true }, home)

/** Has a bar of a waterfall stand on the axis as a total, or begin where the one before ends. */
export function switchTotal(chart: Chart, home: Sheet, point: number): void {
  const totals = totalPlaces(chart, home)
  const place = readChart(chart, home, home.wb.theme).series[0]?.placeOf(point) ?? point
  chart.totals = totals.includes(place) ? totals.filter(i => i !== place) : [...totals, place].sort((a, b) => a - b)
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
    // In the block that it was made from, the series would come back with another type.
    chart.range = null
  } else return false
  return true
}
