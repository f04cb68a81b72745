// Puts the results of a tool onto a sheet: values, formulas, formats and charts. Asks nothing; the caller has made
// sure that the place is free or may be overwritten.
import { isErr } from '../../core/index.ts'
import { newChartId } from '../../drawing/chart/new-chart.ts'
import type { Chart, ChartSeries, ChartType } from '../../drawing/records.ts'
import { unmergeWhere, WITHOUT_RECALC } from '../../edit/blocks/index.ts'
import { areaAt, overlaps } from '../../edit/rects.ts'
import { formatValue, TEXT_FORMAT } from '../../format/index.ts'
import { cellsIn } from '../../snapshot/cells.ts'
import type { Rect, SheetRect, SheetRef } from '../../types.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import { COLUMNS, type Entry, type FormulaCell, Out } from './out.ts'
import { RegressionOut } from './regression.ts'

/** The data behind the results, for charts that show both. */
export interface Sources {
  /** A series with its forecasts, which start at the first cell of the results. */
  series?: { input: SheetRect; skip: number; across: boolean; n: number; title: string }
  /** The ranges of a regression. */
  regression?: { y: SheetRect; x: SheetRect; skip: number }
}

const isFormula = (entry: Entry | undefined): entry is FormulaCell =>
  typeof entry === 'object' && entry !== null && !isErr(entry)

/** The cells that results take from their first cell on. */
export const areaOfOut = (row: number, col: number, { h, w }: Out): Rect =>
  areaAt({ r: row, c: col }, Math.max(1, h), Math.max(1, w))

/** The same results with rows and columns exchanged. */
export function transposeOut(out: Out): Out {
  const turned = new Out()
  out.cells.forEach((row, r) => {
    row.forEach((entry, c) => {
      turned.set(c, r, entry)
    })
  })
  for (const [key, patch] of out.st) {
    const [r, c] = key.split(',').map(Number) as [number, number]
    turned.style(c, r, patch)
  }
  turned.charts.push(...out.charts)
  return turned
}

/** Results that hold the computed values where there were formulas. */
export function withoutFormulas(out: Out): void {
  for (const row of out.cells) {
    row.forEach((entry, c) => {
      if (isFormula(entry)) row[c] = entry.v
    })
  }
}

/** Empties cells. Formats that belonged to what they held go with it; empty cells keep theirs. */
function makeRoom(sheet: Sheet, area: Rect): void {
  unmergeWhere(sheet, merged => overlaps(merged, area))
  for (const { r, c, hasInput } of cellsIn(sheet, area)) {
    if (!hasInput) continue
    sheet.wb.setInput(sheet, r, c, null, WITHOUT_RECALC)
    sheet.wb.setStyle(sheet, r, c, { numFmt: null, italic: null, borders: null })
  }
}

const NARROW = 8
const WIDEST = 320

/** Widens columns of results that are longer than a usual column shows. */
function fitColumns(sheet: Sheet, col: number, out: Out): void {
  const lengths = Array.from({ length: out.w }, () => 0)
  out.cells.forEach((row, r) => {
    row.forEach((entry, c) => {
      const value = isFormula(entry) ? entry.v : (entry ?? null)
      const numFmt = out.st.get(`${r},${c}`)?.numFmt
      const shown = typeof value === 'number' && !numFmt ? String(Number(value.toPrecision(10))) : null
      const { length } = shown ?? formatValue(value, numFmt ?? undefined).text
      if (length > lengths[c]!) lengths[c] = length
    })
  })
  lengths.forEach((length, c) => {
    if (length > NARROW) sheet.colWidths.set(col + c, Math.min(WIDEST, Math.round(length * 7 + 12)))
  })
}

/** Writes results from a cell on, over whatever is there. `fit` widens columns as needed. */
export function writeOut(sheet: Sheet, row: number, col: number, out: Out, fit: boolean): void {
  const { wb } = sheet
  wb.batch(() => {
    makeRoom(sheet, areaOfOut(row, col, out))
    out.cells.forEach((entries, i) => {
      entries.forEach((entry, j) => {
        if (entry === null) return
        const [r, c] = [row + i, col + j]
        if (!isFormula(entry)) wb.setValue(sheet, r, c, entry, WITHOUT_RECALC)
        else {
          if (sheet.getStyle(r, c).numFmt === TEXT_FORMAT) wb.setStyle(sheet, r, c, { numFmt: 'General' })
          wb.setInput(sheet, r, c, entry.f, WITHOUT_RECALC)
        }
      })
    })
    for (const [key, patch] of out.st) {
      const [i, j] = key.split(',').map(Number) as [number, number]
      wb.setStyle(sheet, row + i, col + j, patch)
    }
  })
  if (fit) fitColumns(sheet, col, out)
}

// ---- charts ----

type Plot = Pick<Chart, 'type' | 'sub' | 'title' | 'series' | 'axes'> & { x: string; y: string }

const named = (text: string, val: SheetRef, cat?: SheetRef): ChartSeries => ({
  name: { text },
  val,
  ...(cat && { cat }),
})

/** What is drawn for each request; a request whose data stand on no sheet of the workbook draws nothing. */
function plotsOf(sheet: Sheet, row: number, col: number, out: Out, { series, regression }: Sources): Plot[] {
  const isHere = (range: SheetRect): boolean => range.sheet.wb === sheet.wb
  const column = (c: number, first: number, count: number): SheetRef => {
    const [r1, c1] = [row + first, col + c]
    return { r1, c1, r2: r1 + count - 1, c2: c1 }
  }
  /** Cells along a line of the input, after its label. */
  const input = (range: SheetRect, skip: number, count: number, across: boolean, line = 0): SheetRef => {
    const s = range.sheet === sheet ? null : range.sheet.uid
    const r = range.r1 + (across ? line : skip)
    const c = range.c1 + (across ? skip : line)
    return { s, r1: r, c1: c, r2: across ? r : r + count - 1, c2: across ? c + count - 1 : c }
  }
  const plots: Plot[] = []
  const add = (type: ChartType, sub: string, title: string, lines: ChartSeries[], x: string, y: string): void => {
    plots.push({ type, sub, title, series: lines, x, y })
  }
  if (series) {
    const { across, n, skip, title } = series
    const forecast = { r1: row, c1: col, r2: across ? row : row + n - 1, c2: across ? col + n - 1 : col }
    const lines = [named('Actual', input(series.input, skip, n, across)), named('Forecast', forecast)]
    add('line', 'markers', title, lines, 'Data Point', 'Value')
  }
  const fitted = out instanceof RegressionOut ? out : null
  for (const chart of out.charts) {
    if (chart.kind === 'histogram') {
      const { rows, binCol, freqCol, cumCol } = chart
      const bins = column(binCol, 1, rows)
      const lines = [named('Frequency', column(freqCol, 1, rows), bins)]
      if (cumCol === null) add('column', 'clustered', 'Histogram', lines, 'Bin', 'Frequency')
      else {
        lines[0]!.kind = 'column'
        lines.push({ ...named('Cumulative %', column(cumCol, 1, rows), bins), kind: 'line', axis: 'secondary' })
        add('combo', 'colLineSec', 'Histogram', lines, 'Bin', 'Frequency')
        plots.at(-1)!.axes = { second: { min: 0, max: 1 } }
      }
    } else if (fitted && chart.kind === 'normalPlot') {
      const at = fitted.probabilityAt
      if (!at) continue
      const [x, y] = [column(at.col, at.row, fitted.n), column(at.col + 1, at.row, fitted.n)]
      add('scatter', 'plain', chart.title, [named(chart.yTitle, y, x)], 'Sample Percentile', chart.yTitle)
    } else if (fitted && chart.kind !== 'normalPlot') {
      const at = fitted.residualAt
      if (!at || !regression || !isHere(regression.x)) continue
      const { skip, y } = regression
      const x = input(regression.x, skip, fitted.n, false, chart.x)
      if (chart.kind === 'residualPlot') {
        const residuals = named('Residuals', column(at.resCol, at.row, fitted.n), x)
        add('scatter', 'plain', chart.title, [residuals], chart.xTitle, 'Residuals')
        continue
      }
      const given = named(chart.yTitle, input(y, skip, fitted.n, y.r1 === y.r2, 0), x)
      const predicted = named(`Predicted ${chart.yTitle}`, column(at.predCol, at.row, fitted.n), x)
      add('scatter', 'plain', chart.title, [given, predicted], chart.xTitle, chart.yTitle)
    }
  }
  return plots
}

/** Adds the charts of results that were written from a cell on, in pairs at their right. */
export function addCharts(sheet: Sheet, row: number, col: number, out: Out, sources: Sources): void {
  plotsOf(sheet, row, col, out, sources).forEach(({ x, y, ...plot }, i) => {
    sheet.charts.push({
      ...plot,
      id: newChartId(),
      ...(plot.type === 'line' && { markers: true }),
      anchor: {
        r: row,
        c: Math.min(COLUMNS - 1, col + out.w + 1 + (i % 2) * 8),
        dx: 4,
        dy: 4 + Math.floor(i / 2) * 300,
      },
      w: 460,
      h: 280,
      legend: plot.series.length > 1 ? 'right' : 'none',
      palette: 'lagoon',
      dataLabels: false,
      axisTitles: { x, y },
    })
  })
}
