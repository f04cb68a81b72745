// Chart sheets: a chart as large as a sheet. Here it lies on a sheet without cells, which packages hold as a chart
// sheet again.
import { HDR, tag } from '../../core/xml.ts'
import { MAIN, R } from '../package/namespaces.ts'
import { CHART_SHEET } from '../package/sheet/chart-sheet.ts'
import { readChartStream } from './drawing/chart.ts'
import { decodeFormula } from './formula.ts'
import type { SheetReading } from './sheet-reading.ts'

/** Pixels of a sheet of paper that lies on its side. */
const SIZE = { w: 930, h: 600 }

const PART = tag(
  'chartsheet',
  { xmlns: MAIN, 'xmlns:r': R },
  `${tag('sheetViews', {}, '<sheetView workbookViewId="0"/>')}<drawing r:id="rId1"/>`,
)

/** Puts the chart on its sheet, whose records begin at `start`. */
export function finishChartSheet({ data, globals, index }: SheetReading, stream: Uint8Array, start: number) {
  const { warnings } = globals
  const decode = (tokens: Uint8Array): string => decodeFormula(tokens, null, globals, { r: 0, c: 0, sheet: index })
  const chart = warnings.guard('A chart could not be read and was left out.', () =>
    readChartStream(stream, start, decode, sentence => warnings.add(sentence)),
  )
  data.showGrid = false
  data.showHeadings = false
  if (!chart) return
  const id = `x${index}c${Date.now().toString(36)}`
  data.charts = [{ ...chart, ...SIZE, id, anchor: { r: 0, c: 0, dx: 0, dy: 0 }, name: 'Chart 1', z: 0 }]
  data.kept = {
    elements: [],
    chartSheet: { path: `xl/chartsheets/sheet${index + 1}.xml`, type: CHART_SHEET, text: HDR + PART },
  }
}
