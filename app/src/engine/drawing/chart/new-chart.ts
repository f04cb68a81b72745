// A new chart of a block of cells, complete as people would put it into a report.
import type { Anchor, SheetRef } from '../../types.ts'
import type { Chart, ChartSeries, ChartType } from '../records.ts'
import { CX_TYPES } from './variants.ts'

export const CHART_WIDTH = 480
export const CHART_HEIGHT = 288

/** What some cells give a chart. */
export interface RangeSeries {
  series: ChartSeries[]
  /** They run along rows. */
  byRows: boolean
  /** Title of a chart of them: made from their names when these are few. */
  title: 'auto' | null
  /** Series that a chart can't show besides these. */
  leftOut: number
}

export const newChartId = (): string => `c${Date.now().toString(36)}${Math.random().toString(36).slice(2, 7)}`

/** Types whose numbers can't be read off an axis. */
const SHOWS_VALUES: readonly ChartType[] = ['funnel', 'waterfall']
const NAMES_POINTS: readonly ChartType[] = ['pie', 'doughnut']
/** Types that show one series in one colour, or have the names on their areas. */
const NEEDS_NO_LEGEND: readonly ChartType[] = ['histogram', 'pareto', 'funnel', 'treemap', 'sunburst']

/** What each series of a combination is drawn as: the last one as the line, areas behind columns. */
export function combined(series: readonly ChartSeries[], sub: string): ChartSeries[] {
  const last = series.length - 1
  return series.map((one, i) => {
    const { axis, ...rest } = one
    if (sub === 'areaCol') return { ...rest, kind: i === 0 && last > 0 ? 'area' : 'column' }
    if (i < last || last === 0) return { ...rest, kind: 'column' }
    return sub === 'colLineSec' ? { ...rest, kind: 'line', axis: 'secondary' } : { ...rest, kind: 'line' }
  })
}

/** A chart of some series. Those of a combination that don't say how they are drawn are drawn as its sub-type says. */
export function newChart(
  type: ChartType,
  sub: string,
  { series, title }: RangeSeries,
  range: SheetRef | null,
  anchor: Anchor,
): Chart {
  const isPie = NAMES_POINTS.includes(type)
  return {
    id: newChartId(),
    type,
    sub,
    ...(type === 'line' && { markers: sub === 'markers' }),
    anchor,
    w: CHART_WIDTH,
    h: CHART_HEIGHT,
    series: type === 'combo' && !series.some(({ kind }) => kind) ? combined(series, sub) : series,
    range,
    // Of several series these types show only the first.
    title: (isPie || CX_TYPES.includes(type)) && series[0]?.name ? 'auto' : title,
    legend: isPie || type === 'waterfall' || (series.length > 1 && !NEEDS_NO_LEGEND.includes(type)) ? 'bottom' : 'none',
    palette: 'theme',
    dataLabels: type === 'pie' ? true : SHOWS_VALUES.includes(type) ? 'value' : false,
    axisTitles: null,
  }
}
