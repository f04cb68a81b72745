// Commands on charts.

import { VARIANTS } from '../../../engine/drawing/chart/index.ts'
import type { ChartType } from '../../../engine/drawing/records.ts'
import { call, dialog } from '../../window/calls.ts'
import { type CommandRow, type MenuRow, menu, type Offer } from '../../window/commands.ts'
import { chartIcon } from './menus.ts'

/** Entries that insert a chart of one of the types, in the order of all menus. */
const chartItems = (types: readonly ChartType[]): Offer[] =>
  VARIANTS.filter(([type]) => types.includes(type)).map(([type, sub, label]) => ({
    label,
    icon: chartIcon(type, sub),
    does: call('insertChart', type, sub),
  }))

/** A menu of the selected chart; empty without one. */
const ofChart = (kind: string): MenuRow => ({
  lines: app => {
    const chart = app.findChart(app.selChart)
    return chart ? app.chartMenuItems(kind, chart) : []
  },
})

export const commands: readonly CommandRow[] = [
  {
    id: 'recCharts',
    label: 'Recommended Charts',
    icon: 'chartRec',
    does: call('insertChart', 'recommended'),
    tip: 'Quintabel picks a chart that fits the selected data.',
    keywords: 'chart graph plot insert diagram create chart',
  },
  {
    id: 'chartColumn',
    label: 'Insert Column or Bar Chart',
    icon: 'chartCol',
    does: menu('chartColumn'),
    keywords: 'chart graph column bar bar graph diagram histogram create chart clustered stacked 100%',
  },
  {
    id: 'chartLine',
    label: 'Insert Line or Area Chart',
    icon: 'chartLine',
    does: menu('chartLine'),
    keywords: 'chart graph line area trend line graph curve diagram stacked 100%',
  },
  {
    id: 'chartPie',
    label: 'Insert Pie or Doughnut Chart',
    icon: 'chartPie',
    does: menu('chartPie'),
    keywords: 'chart graph pie doughnut pie graph donut diagram',
  },
  { id: 'chartChangeType', label: 'Change Chart Type', icon: 'chartCol', does: menu('chartChangeType') },
  { id: 'chartSwitch', label: 'Switch Row/Column', icon: 'transpose', does: call('switchRowCol') },
  { id: 'chartSelectData', label: 'Select Data', icon: 'chartData', does: dialog('formatChart', 'data') },
  {
    id: 'chartElements',
    label: 'Add Chart Element',
    icon: 'addChartPart',
    does: call('openChartMenuOf', 'elements'),
    keywords: 'chart title legend data labels markers axes add title add legend axis label gridlines',
  },
  { id: 'chartColors', label: 'Change Colors', icon: 'fill', does: menu('chartColors') },
  { id: 'chartFormat', label: 'Format Chart', icon: 'formatCells', does: dialog('formatChart') },
  {
    id: 'chartTrendline',
    label: 'Trendline',
    icon: 'chartLine',
    does: call('openChartMenuOf', 'trendline'),
    keywords:
      'trendline trend line regression moving average forecast equation r-squared line of best fit curve polynomial exponential least squares chart',
  },
  {
    id: 'chartErrorBars',
    label: 'Error Bars',
    icon: 'errorBars',
    does: call('openChartMenuOf', 'errorBars'),
    keywords: 'error bars standard deviation uncertainty chart',
  },
  {
    id: 'chartAxes',
    label: 'Format Axis',
    icon: 'formatCells',
    does: call('openChartMenuOf', 'axes'),
    keywords: 'axis axes logarithmic log scale minimum maximum bounds major unit reverse order chart',
  },
  {
    id: 'chartAxisTitles',
    label: 'Axis Titles',
    icon: 'textbox',
    does: call('openChartMenuOf', 'axisTitles'),
    keywords: 'axis title titles label name chart',
  },
  { id: 'chartDelete', label: 'Delete Chart', icon: 'deleteChart', does: call('deleteChart') },
  { id: 'chartPicture', label: 'Save as Picture', icon: 'picture', does: call('saveChartPicture') },
  {
    id: 'chartHierarchy',
    label: 'Insert Hierarchy Chart',
    icon: 'chartBar',
    does: menu('chartHierarchy'),
    keywords: 'treemap sunburst hierarchy chart',
  },
  {
    id: 'chartWaterfall',
    label: 'Insert Waterfall, Funnel or Radar Chart',
    icon: 'chartWaterfall',
    does: menu('chartWaterfall'),
    keywords: 'waterfall bridge funnel radar spider chart',
  },
  {
    id: 'chartStats',
    label: 'Insert Statistic Chart',
    icon: 'chartHist',
    does: menu('chartStats'),
    keywords: 'histogram pareto box whisker statistic distribution chart',
  },
  {
    id: 'chartScatter',
    label: 'Insert Scatter or Bubble Chart',
    icon: 'chartScatter',
    does: menu('chartScatter'),
    keywords: 'chart graph scatter xy lines',
  },
  {
    id: 'chartCombo',
    label: 'Insert Combo Chart',
    icon: 'chartCombo',
    does: menu('chartCombo'),
    keywords: 'combo combination clustered column line secondary axis stacked area chart',
  },
]

export const menus: { readonly [id: string]: MenuRow } = {
  chartColumn: [
    { header: '2-D Column' },
    ...chartItems(['column']),
    { header: '2-D Bar' },
    ...chartItems(['bar']),
    '-',
    { label: 'More Charts... (Recommended)', icon: 'chartRec', does: call('insertChart', 'recommended') },
  ],
  chartLine: [{ header: '2-D Line' }, ...chartItems(['line']), { header: '2-D Area' }, ...chartItems(['area'])],
  chartPie: [{ header: 'Pie and Doughnut' }, ...chartItems(['pie', 'doughnut'])],
  chartScatter: [{ header: 'Scatter' }, ...chartItems(['scatter'])],
  chartHierarchy: [{ header: 'Hierarchy' }, ...chartItems(['treemap', 'sunburst'])],
  chartWaterfall: [
    { header: 'Waterfall' },
    ...chartItems(['waterfall']),
    { header: 'Funnel' },
    ...chartItems(['funnel']),
    { header: 'Radar' },
    ...chartItems(['radar']),
  ],
  chartStats: [
    { header: 'Histogram' },
    ...chartItems(['histogram', 'pareto']),
    { header: 'Box and Whisker' },
    ...chartItems(['box']),
  ],
  chartCombo: [{ header: 'Combo' }, ...chartItems(['combo'])],
  chartChangeType: ofChart('type'),
  chartElements: ofChart('elements'),
  chartColors: ofChart('style'),
}
