// The kinds of charts that are offered, with their names.
import type { Chart, ChartType } from '../records.ts'

/** The chart types by what they are called where no variant says more. */
const TYPE_NAMES: Readonly<Record<ChartType, string>> = {
  column: 'Column',
  bar: 'Bar',
  line: 'Line',
  area: 'Area',
  pie: 'Pie',
  doughnut: 'Doughnut',
  scatter: 'Scatter',
  combo: 'Combo',
  histogram: 'Histogram',
  pareto: 'Pareto',
  box: 'Box and Whisker',
  waterfall: 'Waterfall',
  funnel: 'Funnel',
  radar: 'Radar',
  treemap: 'Treemap',
  sunburst: 'Sunburst',
}
export const isChartType = (type: unknown): type is ChartType =>
  typeof type === 'string' && Object.hasOwn(TYPE_NAMES, type)

/** Types that packages store in a form of their own. All but box charts show only their first series. */
export const CX_TYPES: readonly ChartType[] = [
  'histogram',
  'pareto',
  'box',
  'waterfall',
  'funnel',
  'treemap',
  'sunburst',
]

export type Variant = readonly [type: ChartType, sub: string, label: string]

/** Every kind of chart that a person can pick, in the order of menus and dialogs. */
export const VARIANTS: readonly Variant[] = [
  ['column', 'clustered', 'Clustered Column'],
  ['column', 'stacked', 'Stacked Column'],
  ['column', 'percent', '100% Stacked Column'],
  ['bar', 'clustered', 'Clustered Bar'],
  ['bar', 'stacked', 'Stacked Bar'],
  ['bar', 'percent', '100% Stacked Bar'],
  ['line', 'markers', 'Line with Markers'],
  ['line', 'plain', 'Line'],
  ['line', 'stacked', 'Stacked Line'],
  ['area', 'plain', 'Area'],
  ['area', 'stacked', 'Stacked Area'],
  ['area', 'percent', '100% Stacked Area'],
  ['pie', 'plain', 'Pie'],
  ['doughnut', 'plain', 'Doughnut'],
  ['scatter', 'plain', 'Scatter'],
  ['scatter', 'lines', 'Scatter with Lines'],
  ['combo', 'colLine', 'Clustered Column - Line'],
  ['combo', 'colLineSec', 'Clustered Column - Line on Secondary Axis'],
  ['combo', 'areaCol', 'Stacked Area - Clustered Column'],
  ['histogram', 'plain', 'Histogram'],
  ['pareto', 'plain', 'Pareto'],
  ['box', 'plain', 'Box and Whisker'],
  ['waterfall', 'plain', 'Waterfall'],
  ['funnel', 'plain', 'Funnel'],
  ['radar', 'markers', 'Radar with Markers'],
  ['radar', 'plain', 'Radar'],
  ['radar', 'filled', 'Filled Radar'],
  ['treemap', 'plain', 'Treemap'],
  ['sunburst', 'plain', 'Sunburst'],
]

/** The variant that a chart is, or undefined for one that only files can make. */
export function variantOf({ type, sub, markers }: Pick<Chart, 'type' | 'sub' | 'markers'>): Variant | undefined {
  // Whether lines have markers is said twice; the switch for markers decides.
  const shown =
    type === 'line' && sub !== 'stacked' && sub !== 'percent' ? (markers === false ? 'plain' : 'markers') : sub
  return VARIANTS.find(([ofType, ofSub]) => ofType === type && ofSub === (shown ?? 'plain'))
}

/** What a chart's kind is called, such as "Stacked Bar". */
export const variantLabel = (chart: Pick<Chart, 'type' | 'sub' | 'markers'>): string =>
  variantOf(chart)?.[2] ?? (isChartType(chart.type) ? TYPE_NAMES[chart.type] : 'Chart')
