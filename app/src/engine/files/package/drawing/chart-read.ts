// Ordinary charts of a package as the program's charts. Other kinds become the nearest one, and the person is told.
import type { Chart, ChartSeries, ChartType, LegendPlace } from '../../../drawing/records.ts'
import { kid, kids, textOf, type XmlNode } from '../../../xml.ts'
import { isOn } from '../reading.ts'
import { axisIds, otherAxes, readAxes } from './chart-axes.ts'
import { readErrorBars } from './chart-errors.ts'
import { srgb, titleIn, valOf } from './chart-parts.ts'
import { parseRef } from './chart-references.ts'
import { readTrends } from './chart-trends.ts'
import { findDeep } from './units.ts'

/** What a chart part says; place, size and names come from the drawing. */
export type ReadChart = Pick<Chart, 'type' | 'sub' | 'series' | 'title' | 'legend' | 'dataLabels' | 'palette'> &
  Partial<Omit<Chart, 'id' | 'anchor' | 'w' | 'h'>>

const ONE_TYPE = 'Combination charts were opened as one chart type.'
const FLAT = 'Some chart types (3-D, stock, surface, bubble) were opened as the nearest flat chart.'

const TYPES: ReadonlyMap<string, ChartType> = new Map([
  ['barChart', 'column'],
  ['bar3DChart', 'column'],
  ['lineChart', 'line'],
  ['line3DChart', 'line'],
  ['stockChart', 'line'],
  ['areaChart', 'area'],
  ['area3DChart', 'area'],
  ['surfaceChart', 'area'],
  ['surface3DChart', 'area'],
  ['pieChart', 'pie'],
  ['pie3DChart', 'pie'],
  ['ofPieChart', 'pie'],
  ['doughnutChart', 'doughnut'],
  ['scatterChart', 'scatter'],
  ['bubbleChart', 'scatter'],
  ['radarChart', 'radar'],
])
const CAN_COMBINE = /^(?:bar|line|area)(?:3D)?Chart$/

const LEGENDS: ReadonlyMap<string, LegendPlace> = new Map([
  ['l', 'left'],
  ['t', 'top'],
  ['b', 'bottom'],
])

function typeOf(group: XmlNode): ChartType {
  const type = TYPES.get(group.name)!
  return type === 'column' && valOf(group, 'barDir') === 'bar' ? 'bar' : type
}

/** Whether some series of a line chart has markers. */
const hasMarkers = (group: XmlNode): boolean =>
  kids(group, 'ser').some(series => valOf(kid(series, 'marker'), 'symbol') !== 'none')

/** Whether some series of a scatter chart has a line. */
const hasLines = (group: XmlNode): boolean =>
  kids(group, 'ser').some(series => !kid(kid(kid(series, 'spPr'), 'ln'), 'noFill'))

function subOf(group: XmlNode, type: ChartType): string {
  const grouping = valOf(group, 'grouping')
  const sub = grouping === 'stacked' ? 'stacked' : grouping === 'percentStacked' ? 'percent' : 'clustered'
  switch (type) {
    case 'line':
      return sub === 'clustered' ? (hasMarkers(group) ? 'markers' : 'plain') : sub
    case 'area':
      return sub === 'clustered' ? 'plain' : sub
    case 'radar': {
      const style = valOf(group, 'radarStyle')
      return style === 'filled' ? 'filled' : style === 'marker' ? 'markers' : 'plain'
    }
    case 'scatter':
      return valOf(group, 'scatterStyle') === 'lineMarker' && hasLines(group) ? 'lines' : 'plain'
    case 'column':
    case 'bar':
      return sub
    default:
      return 'plain'
  }
}

/** The colour of a series: of its line or markers, or of the areas that it fills, whose borders don't count. */
function colorOf(series: XmlNode, isLine: boolean): string | undefined {
  const look = kid(series, 'spPr')
  if (isLine) return srgb(look) ?? srgb(kid(kid(series, 'marker'), 'spPr'))
  return kid(look, 'solidFill') && srgb(look)
}

function seriesOf(series: XmlNode, isLine: boolean): ChartSeries | null {
  const refIn = (...names: string[]) => {
    const holder = names.map(name => kid(series, name)).find(Boolean)
    return parseRef(textOf(findDeep(holder, 'f')))
  }
  const values = refIn('val', 'yVal')
  if (!values) return null
  const label = kid(series, 'tx')
  const text = findDeep(label, 'v')
  const name = parseRef(textOf(findDeep(label, 'f'))) ?? (text ? { text: textOf(text) } : null)
  const color = colorOf(series, isLine)
  return {
    name,
    cat: refIn('cat', 'xVal'),
    val: values,
    ...(color && { color }),
    ...readTrends(series),
    ...readErrorBars(series),
  }
}

const seriesIn = (group: XmlNode): ChartSeries[] => {
  const isLine = /^(?:line|stock|scatter|radar)/.test(group.name)
  return kids(group, 'ser')
    .map(series => seriesOf(series, isLine))
    .filter(series => series !== null)
}

function labelsOf(group: XmlNode): Chart['dataLabels'] {
  const labels = kid(group, 'dLbls') ?? kid(kid(group, 'ser'), 'dLbls')
  if (isOn(valOf(labels, 'showPercent'))) return true
  return isOn(valOf(labels, 'showVal')) ? 'value' : false
}

function axisTitlesOf(plot: XmlNode): Chart['axisTitles'] {
  const titles: Chart['axisTitles'] & object = {}
  for (const axis of ['catAx', 'valAx', 'dateAx'].flatMap(name => kids(plot, name))) {
    const title = kid(axis, 'title')
    if (!title) continue
    // A second axis at the other side comes later.
    titles[/^[lr]$/.test(valOf(axis, 'axPos') ?? '') ? 'y' : 'x'] ??= titleIn(title) || 'Axis Title'
  }
  return Object.keys(titles).length > 0 ? titles : undefined
}

/** The colours of single slices; gaps stay for those that have none. */
function pointColorsOf(group: XmlNode): (string | undefined)[] {
  const colors: (string | undefined)[] = []
  for (const point of kids(group, 'ser').flatMap(series => kids(series, 'dPt'))) {
    const color = srgb(kid(point, 'spPr'))
    const at = Number(valOf(point, 'idx'))
    if (color && at >= 0 && at < 5000) colors[at] = color
  }
  return Array.from(colors)
}

/** Series of charts that draw several kinds over each other. */
function combined(groups: readonly XmlNode[], plot: XmlNode): ChartSeries[] {
  const others = otherAxes(plot)
  return groups.flatMap(group => {
    const kind: ChartSeries['kind'] = group.name.startsWith('bar')
      ? 'column'
      : group.name.startsWith('line')
        ? 'line'
        : 'area'
    const isOther = axisIds(group).some(id => others.has(id))
    return seriesIn(group).map(series => ({ ...series, kind, ...(isOther && { axis: 'secondary' as const }) }))
  })
}

/** What a chart part says; null when it shows no cells. */
export function readChart(part: XmlNode, remarks: Set<string>): ReadChart | null {
  const chart = kid(part, 'chart')
  const plot = kid(chart, 'plotArea')
  const groups = plot?.children.filter(({ name }) => TYPES.has(name)) ?? []
  const [first] = groups
  if (!plot || !first) return null
  const isCombo = groups.length > 1 && groups.every(({ name }) => CAN_COMBINE.test(name))
  if (groups.length > 1 && !isCombo) remarks.add(ONE_TYPE)
  if (/3D|stock|surface|bubble|ofPie/.test(first.name)) remarks.add(FLAT)
  const type = typeOf(first)
  const series = isCombo ? combined(groups, plot) : seriesIn(first)
  if (series.length === 0) return null

  const title = kid(chart, 'title')
  const isAuto = valOf(chart, 'autoTitleDeleted') === '0' && series.length === 1
  const legend = kid(chart, 'legend')
  const axisTitles = axisTitlesOf(plot)
  const pointColors = type === 'pie' || type === 'doughnut' ? pointColorsOf(first) : []
  const isOther = series.some(({ axis }) => axis === 'secondary')
  return {
    type: isCombo ? 'combo' : type,
    sub: isCombo ? (isOther ? 'colLineSec' : series[0]!.kind === 'area' ? 'areaCol' : 'colLine') : subOf(first, type),
    series,
    title: title ? titleIn(title) || 'auto' : isAuto ? 'auto' : null,
    legend: legend ? (LEGENDS.get(valOf(legend, 'legendPos') ?? '') ?? 'right') : 'none',
    dataLabels: labelsOf(first),
    // Without colours of its own a chart has those of the theme.
    palette: pointColors.length > 0 || series.every(({ color }) => color) ? 'lagoon' : 'theme',
    ...(type === 'line' && !isCombo && { markers: hasMarkers(first) }),
    ...(pointColors.length > 0 && { pointColors }),
    ...(axisTitles && { axisTitles }),
    ...readAxes(plot, groups, isCombo ? 'combo' : type, subOf(first, type)),
  }
}
