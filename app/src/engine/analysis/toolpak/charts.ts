// The charts that a tool asks for, beside its results. They read the results and the data, so they follow both.
import { newChartId } from '../../drawing/chart/new-chart.ts'
import type { Chart, ChartSeries, ChartType } from '../../drawing/records.ts'
import type { SheetRect, SheetRef } from '../../types.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import { type ChartRequest, COLUMNS, type Out } from './out.ts'
import { RegressionOut } from './regression.ts'

/** The data behind the results, for charts that show both. */
export interface Sources {
  /** A series with its forecasts, which start at the first cell of the results. */
  series?: { input: SheetRect; skip: number; across: boolean; n: number; title: string }
  /** The ranges of a regression. */
  regression?: { y: SheetRect; x: SheetRect; skip: number }
}

/** Where the results stand. */
interface Place {
  sheet: Sheet
  row: number
  col: number
}

type Plot = Pick<Chart, 'type' | 'sub' | 'title' | 'series' | 'axes' | 'axisTitles'>

const plot = (type: ChartType, sub: string, title: string, series: ChartSeries[], x: string, y: string): Plot => ({
  ...{ type, sub, title, series },
  axisTitles: { x, y },
})

const named = (text: string, val: SheetRef, cat?: SheetRef): ChartSeries => ({
  name: { text },
  val,
  ...(cat && { cat }),
})

/** Cells of a column of the results. */
function column({ row, col }: Place, c: number, first: number, count: number): SheetRef {
  return { r1: row + first, c1: col + c, r2: row + first + count - 1, c2: col + c }
}

/** Cells of a row or column of the data, after its label. */
function dataLine(place: Place, range: SheetRect, skip: number, count: number, across: boolean, line = 0): SheetRef {
  const r = range.r1 + (across ? line : skip)
  const c = range.c1 + (across ? skip : line)
  const s = range.sheet === place.sheet ? null : range.sheet.uid
  return { s, r1: r, c1: c, r2: across ? r : r + count - 1, c2: across ? c + count - 1 : c }
}

function seriesPlot(place: Place, { input, skip, across, n, title }: NonNullable<Sources['series']>): Plot {
  const { row, col } = place
  const forecast = { r1: row, c1: col, r2: across ? row : row + n - 1, c2: across ? col + n - 1 : col }
  const lines = [named('Actual', dataLine(place, input, skip, n, across)), named('Forecast', forecast)]
  return plot('line', 'markers', title, lines, 'Data Point', 'Value')
}

function histogramPlot(place: Place, chart: ChartRequest & { kind: 'histogram' }): Plot {
  const { rows, binCol, freqCol, cumCol } = chart
  const bins = column(place, binCol, 1, rows)
  const counts = named('Frequency', column(place, freqCol, 1, rows), bins)
  if (cumCol === null) return plot('column', 'clustered', 'Histogram', [counts], 'Bin', 'Frequency')
  const shares = named('Cumulative %', column(place, cumCol, 1, rows), bins)
  const lines: ChartSeries[] = [
    { ...counts, kind: 'column' },
    { ...shares, kind: 'line', axis: 'secondary' },
  ]
  return {
    ...plot('combo', 'colLineSec', 'Histogram', lines, 'Bin', 'Frequency'),
    axes: { second: { min: 0, max: 1 } },
  }
}

/** A plot of a regression; null when the data that it shows are in another workbook. */
function regressionPlot(
  place: Place,
  out: RegressionOut,
  chart: Exclude<ChartRequest, { kind: 'histogram' }>,
  data: Sources['regression'],
): Plot | null {
  const { n, residualAt, probabilityAt } = out
  if (chart.kind === 'normalPlot') {
    if (!probabilityAt) return null
    const { row, col } = probabilityAt
    const points = named(chart.yTitle, column(place, col + 1, row, n), column(place, col, row, n))
    return plot('scatter', 'plain', chart.title, [points], 'Sample Percentile', chart.yTitle)
  }
  if (!residualAt || data?.x.sheet.wb !== place.sheet.wb) return null
  const { row, predCol, resCol } = residualAt
  const { x, y, skip } = data
  const xs = dataLine(place, x, skip, n, false, chart.x)
  if (chart.kind === 'residualPlot') {
    const residuals = named('Residuals', column(place, resCol, row, n), xs)
    return plot('scatter', 'plain', chart.title, [residuals], chart.xTitle, 'Residuals')
  }
  const given = named(chart.yTitle, dataLine(place, y, skip, n, y.r1 === y.r2), xs)
  const predicted = named(`Predicted ${chart.yTitle}`, column(place, predCol, row, n), xs)
  return plot('scatter', 'plain', chart.title, [given, predicted], chart.xTitle, chart.yTitle)
}

/** Adds the charts of results that were written from a cell on, in pairs at their right. */
export function addCharts(sheet: Sheet, row: number, col: number, out: Out, { series, regression }: Sources): void {
  const place = { sheet, row, col }
  const plots = out.charts.map(chart => {
    if (chart.kind === 'histogram') return histogramPlot(place, chart)
    return out instanceof RegressionOut ? regressionPlot(place, out, chart, regression) : null
  })
  if (series) plots.push(seriesPlot(place, series))
  plots
    .filter(one => one !== null)
    .forEach((one, i) => {
      const c = Math.min(COLUMNS - 1, col + out.w + 1 + (i % 2) * 8)
      sheet.charts.push({
        ...one,
        id: newChartId(),
        ...(one.type === 'line' && { markers: true }),
        anchor: { r: row, c, dx: 4, dy: 4 + Math.floor(i / 2) * 300 },
        ...{ w: 460, h: 280, palette: 'theme', dataLabels: false },
        legend: one.series.length > 1 ? 'right' : 'none',
      })
    })
}
