// PivotCharts: ordinary charts whose series follow what a pivot table shows.
import { isPie } from '../../drawing/chart/checked.ts'
import { noteLooks, wearLooks } from '../../drawing/chart/looks.ts'
import { CHART_HEIGHT, CHART_WIDTH, newChartId } from '../../drawing/chart/new-chart.ts'
import type { Chart, ChartSeries } from '../../drawing/records.ts'
import { nextZ } from '../../drawing/shape/order.ts'
import { freeName } from '../../edit/objects/adding.ts'
import type { SheetRef } from '../../types.ts'
import type { Pivot } from '../../workbook/pivot-records.ts'
import { copyOf, isRect } from '../../workbook/plain-data.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import type { PivotCell, PivotResult } from './compute.ts'

/** A chart for a pivot table, right of it unless `options` say where; `followPivot` gives it its series. */
export const newPivotChart = (
  sheet: Sheet,
  { id, anchor, out }: Pivot,
  type: Chart['type'],
  options: Partial<Chart> = {},
): Chart => ({
  id: newChartId(),
  type,
  sub: 'clustered',
  anchor: { r: anchor.r, c: (out?.c2 ?? anchor.c + 2) + 2, dx: 0, dy: 0 },
  w: CHART_WIDTH,
  h: CHART_HEIGHT,
  z: nextZ(sheet),
  name: freeName(sheet, 'Chart'),
  series: [],
  title: 'auto',
  legend: 'right',
  palette: 'theme',
  dataLabels: false,
  pivot: id,
  ...options,
})

/** Rows and columns of a result that hold cells of a kind, ascending. */
const linesWith = (cells: readonly PivotCell[], line: 'r' | 'c', test: (cell: PivotCell) => boolean): number[] =>
  [...new Set(cells.filter(test).map(cell => cell[line]))].sort((a, b) => a - b)

/** One series for each column of innermost values; subtotals and totals are no points. */
function seriesOf({ r: r0, c: c0 }: Pivot['anchor'], { cells, top }: PivotResult): ChartSeries[] {
  const labels = cells.some(({ kind }) => kind === 'rowLabel') ? 'rowLabel' : 'grandLabel'
  let rows = linesWith(cells, 'r', ({ kind }) => kind === labels)
  // Values alone have no label.
  if (rows.length === 0) rows = linesWith(cells, 'r', ({ kind }) => kind === 'grand')
  const inRows = new Set(rows)
  const values = cells.some(({ kind }) => kind === 'value') ? 'value' : 'grand'
  const totals = new Set(linesWith(cells, 'c', ({ kind }) => kind === 'grandHead'))
  const columns = linesWith(cells, 'c', ({ kind, r }) => kind === values && inRows.has(r)).filter(c => !totals.has(c))
  const head = Math.max(top, ...linesWith(cells, 'r', ({ kind }) => kind === 'colHead' || kind === 'rowCaption'))
  const labelColumn = Math.max(0, ...linesWith(cells, 'c', ({ kind }) => kind === 'rowLabel'))
  const place = (c: number, own: readonly number[]): SheetRef => ({
    s: null,
    r1: r0 + own[0]!,
    c1: c0 + c,
    r2: r0 + own.at(-1)!,
    c2: c0 + c,
  })
  const points = (c: number): SheetRef => ({ ...place(c, rows), cells: rows.map(r => [r0 + r, c0 + c]) })
  return columns.map(c => ({ name: place(c, [head]), cat: points(labelColumn), val: points(c) }))
}

/**
 * The charts that show a pivot table, with their sheets: those of other programs often stand on a sheet of their own.
 */
export const chartsOf = ({ wb }: Sheet, { id }: Pick<Pivot, 'id'>): { home: Sheet; chart: Chart }[] =>
  wb.sheets.flatMap(home => home.charts.filter(({ pivot }) => pivot === id).map(chart => ({ home, chart })))

/** A series as a chart on another sheet refers to it. */
function seenFrom(home: Sheet, sheet: Sheet, { name, cat, val }: ChartSeries): ChartSeries {
  const s = home === sheet ? null : sheet.uid
  const placed = <T>(ref: T): T => (isRect(ref) ? { ...ref, s } : ref)
  return copyOf({ name: placed(name), cat: placed(cat), val: placed(val) })
}

/**
 * Has a chart name its series in a legend, unless its title names the only one. A legend that was chosen or deleted
 * stays as it is. `before` is how many series there were.
 */
function fitLegend(chart: Chart, { cols }: Pivot, before: number): void {
  const { legend, series } = chart
  const { fittedLegend = before > 1 ? 'right' : legend } = chart
  chart.fittedLegend = fittedLegend
  if (series.length === 0 || legend !== fittedLegend) return
  chart.legend = chart.fittedLegend = series.length === 1 && cols.length === 0 ? 'none' : 'right'
}

/**
 * Whether the legend of a chart is the program's to choose. A chart of a file keeps its own, but one without a legend
 * had a single series to name: more of them need one.
 */
const hasFittedLegend = ({ kept, fittedLegend, legend, series }: Chart, before: number): boolean =>
  !kept || fittedLegend !== undefined || (legend === 'none' && before === 1 && series.length > 1)

/** Notes what the charts of a pivot table look like, before its cells get other contents. */
export function noteChartLooks(sheet: Sheet, pivot: Pivot): void {
  for (const { home, chart } of chartsOf(sheet, pivot)) noteLooks(chart, home)
}

/**
 * Has the charts of a pivot table show what was just laid out. Series and slices keep their looks by their names.
 * Titles are the user's, or say by themselves what the series are.
 */
export function followPivot(sheet: Sheet, pivot: Pivot, result: PivotResult | { error: string }): void {
  const charts = chartsOf(sheet, pivot)
  if (charts.length === 0) return
  const series = 'error' in result || result.empty ? [] : seriesOf(pivot.anchor, result)
  for (const { home, chart } of charts) {
    const before = chart.series.length
    const shown = series.map(one => seenFrom(home, sheet, one))
    // Without fields in columns its series are values, which get another name with another function.
    wearLooks(chart, home, shown, pivot.cols.length === 0)
    if (hasFittedLegend(chart, before) && !isPie(chart.type)) fitLegend(chart, pivot, before)
  }
}
