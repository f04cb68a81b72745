// The references to cells in a chart's record, wherever they stand: what moves cells, copies charts and lets them
// grow with tables goes by these lists. Some entries may be texts or missing.
import { contains, holdsCell } from '../core/rects.ts'
import type { Chart, ChartSeries } from '../drawing/records.ts'
import type { Rect, SheetRef } from '../types.ts'
import { isRecord, isRect } from './plain-data.ts'
import type { Sheet } from './sheet.ts'

const entriesOf = (data: unknown): unknown[] => (Array.isArray(data) ? data.filter(isRecord) : [])

const barLengths = ({ errorBars }: { errorBars?: unknown }): unknown[] =>
  entriesOf(errorBars).flatMap(bars => (isRecord(bars) ? [bars.plus, bars.minus] : []))

/** What a series reads a number or name for each of its points from. */
export const pointReferences = (series: ChartSeries): unknown[] => [series.cat, series.val, ...barLengths(series)]

/** What the fields of a chart refer to, always in one order. Some entries may be texts or missing. */
export function ownReferences({ range, title, axisTitles, series }: Chart): unknown[] {
  const titles = isRecord(axisTitles) ? [axisTitles.x, axisTitles.y] : []
  return [range, title, ...titles, ...series.flatMap(one => [one.name, ...pointReferences(one)])]
}

/** Cells that only the chart's part in its file refers to, such as those with the texts of labels. */
const keptReferences = ({ kept }: Chart): unknown[] => (isRecord(kept) ? entriesOf(kept.refs) : [])

/** Everything in a chart that can refer to cells. */
export const chartReferences = (chart: Chart): unknown[] => [
  ...ownReferences(chart),
  ...keptReferences(chart),
  // Error bars of series that come back.
  ...entriesOf(chart.looks).flatMap(look => (isRecord(look) && isRecord(look.series) ? barLengths(look.series) : [])),
]

/**
 * The cells whose numbers and names the charts and sparklines of a sheet show. Some entries may be texts or missing.
 */
export const shownReferences = ({ charts, sparklines }: Pick<Sheet, 'charts' | 'sparklines'>): unknown[] => [
  ...charts.flatMap(chart => [chart.range, ...chart.series.flatMap(pointReferences), ...keptReferences(chart)]),
  ...sparklines.flatMap(({ src, dates }) => [src, dates]),
]

/** How many charts and sparklines of the workbook read all their numbers from an area of a sheet. */
export function drawnFrom(sheet: Sheet, area: Rect): number {
  const isIn = (own: Sheet, ref: unknown): boolean => {
    if (!isRect(ref)) return false
    const { s, cells }: SheetRef = ref
    if ((s ?? own.uid) !== sheet.uid) return false
    return cells?.length ? cells.every(([r, c]) => holdsCell(area, r, c)) : contains(area, ref)
  }
  const isGone = (own: Sheet, r: number, c: number): boolean => own === sheet && holdsCell(area, r, c)
  return sheet.wb.sheets.reduce((sum, own) => {
    const charts = own.charts.filter(({ series }) => series.length > 0 && series.every(({ val }) => isIn(own, val)))
    const sparklines = own.sparklines.filter(({ r, c, src }) => isIn(own, src) && !isGone(own, r, c))
    return sum + charts.length + sparklines.length
  }, 0)
}
