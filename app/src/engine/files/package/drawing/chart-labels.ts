// The labels beside the points of a chart in a package: whether there are any, and what they say.

import { esc, kid, kids, tag, textOf, type XmlNode } from '../../../core/xml.ts'
import { isPie, type LabelRules, labelRules } from '../../../drawing/chart/index.ts'
import type { Chart, ChartLabelText, ChartSeries, LabelPart } from '../../../drawing/records.ts'
import { isOff, isOn } from '../reading.ts'
import { allText, val, valOf } from './chart-parts.ts'
import { findDeep } from './units.ts'

/** What labels can say, in the order in which they say it. */
const PARTS: readonly (readonly [flag: string, part: LabelPart])[] = [
  ['showSerName', 'series'],
  ['showCatName', 'category'],
  ['showVal', 'value'],
  ['showPercent', 'percent'],
]
/** Where in a bar labels stand. */
const PLACES: ReadonlyMap<string, 'end' | 'middle'> = new Map([
  ['inEnd', 'end'],
  ['ctr', 'middle'],
])
/** Points of a series whose labels are looked at. */
const MOST = 5000

const partsOf = (labels: XmlNode | undefined): LabelPart[] =>
  isOn(valOf(labels, 'delete')) ? [] : PARTS.filter(([flag]) => isOn(valOf(labels, flag))).map(([, part]) => part)

/** The labels of a series: its own, or else those of its group. */
const labelsFor = (series: XmlNode, group: XmlNode): XmlNode | undefined => kid(series, 'dLbls') ?? kid(group, 'dLbls')

/** Single points with a label, without one or with a text of their own. */
function singleLabels(labels: XmlNode | undefined, areShown: boolean): ChartSeries['pointLabels'] & object {
  const found: (boolean | string | undefined)[] = []
  for (const label of kids(labels, 'dLbl')) {
    const at = Number(valOf(label, 'idx') ?? -1)
    if (!(at >= 0 && at < MOST)) continue
    const text = kid(label, 'tx')
    const isShown = partsOf(label).length > 0
    // Fields stand for what labels say anyway.
    const own = isShown && !findDeep(text, 'fld') ? allText(text).trim() : ''
    if (own) found[at] = own
    else if (isShown !== areShown) found[at] = isShown
  }
  return Array.from(found)
}

/** Whether a chart of some groups has labels, as its record says it. */
export function dataLabelsOf(groups: readonly XmlNode[]): Chart['dataLabels'] {
  const parts = groups.flatMap(group =>
    kids(group, 'ser').flatMap(series => {
      const labels = labelsFor(series, group)
      return [labels, ...kids(labels, 'dLbl')].flatMap(partsOf)
    }),
  )
  return parts.includes('percent') ? true : parts.length > 0 && 'value'
}

/** What a series of a chart with labels says about its own. */
export function readLabels(
  series: XmlNode,
  group: XmlNode,
  chart: Pick<Chart, 'type' | 'dataLabels'>,
): Pick<ChartSeries, 'labels' | 'labelText' | 'pointLabels'> {
  if (!chart.dataLabels) return {}
  const labels = labelsFor(series, group)
  const parts = partsOf(labels)
  const pointLabels = singleLabels(labels, parts.length > 0)
  // A series whose single points alone have labels says what the first of them says.
  const single = kids(labels, 'dLbl').find(label => partsOf(label).length > 0)
  const source = parts.length > 0 ? labels : single
  const says = partsOf(source).filter(part => part !== 'percent' || isPie(chart.type))
  const usual: LabelPart = isPie(chart.type) && chart.dataLabels === true ? 'percent' : 'value'
  const format = kid(source, 'numFmt')
  const code = format && isOff(format.attrs.get('sourceLinked') ?? '0') ? format.attrs.get('formatCode') : undefined
  const separator = kid(source, 'separator')
  const place = PLACES.get(valOf(source, 'dLblPos') ?? '')
  const text: ChartLabelText = {
    ...(says.length > 0 && (says.length > 1 || says[0] !== usual) && { parts: says }),
    // Labels have one line here.
    ...(says.length > 1 && separator && { separator: textOf(separator).replace(/\s*\n\s*/g, ' ') }),
    ...(code && code !== 'General' && { format: code }),
    ...(place && group.name.startsWith('bar') && { place }),
  }
  return {
    ...(parts.length === 0 && { labels: false }),
    ...(Object.keys(text).length > 0 && { labelText: text }),
    ...(pointLabels.length > 0 && { pointLabels }),
  }
}

// ---- writing ----

const NO_FRAME = tag('c:spPr', {}, tag('a:noFill') + tag('a:ln', {}, tag('a:noFill')))

const flagsXml = (parts: readonly LabelPart[]): string => {
  const flag = (name: string, part: LabelPart): string => val(`c:show${name}`, parts.includes(part) ? 1 : 0)
  return (
    val('c:showLegendKey', 0) +
    flag('Val', 'value') +
    flag('CatName', 'category') +
    flag('SerName', 'series') +
    flag('Percent', 'percent') +
    val('c:showBubbleSize', 0)
  )
}

const textXml = (text: string): string => {
  const run = tag('a:r', {}, tag('a:rPr', { lang: 'en-US' }) + tag('a:t', {}, esc(text)))
  return tag('c:tx', {}, tag('c:rich', {}, tag('a:bodyPr') + tag('a:lstStyle') + tag('a:p', {}, run)))
}

/** What the labels of a chart say where their series has no word on it. */
function usualParts({ type, dataLabels = false }: Chart): LabelPart[] {
  if (dataLabels === false) return []
  return [isPie(type) && dataLabels !== 'value' ? 'percent' : 'value']
}

/** The labels that all series of a group have. */
export function groupLabelsXml(chart: Chart): string {
  const parts = usualParts(chart)
  const isOn = parts.length > 0
  return tag(
    'c:dLbls',
    {},
    (isOn ? NO_FRAME : '') + flagsXml(parts) + (isOn && isPie(chart.type) ? val('c:showLeaderLines', 1) : ''),
  )
}

/** The labels of a series that differ from those of its group. */
export function seriesLabelsXml(chart: Chart, series: ChartSeries): string {
  if (!chart.dataLabels || !(series.labels === false || series.labelText || series.pointLabels)) return ''
  const { parts, separator, format, place, areShown, ofPoints }: LabelRules = labelRules(series)
  const says = parts ?? usualParts(chart)
  const isBar = chart.type === 'column' || chart.type === 'bar'
  const position = place && isBar ? val('c:dLblPos', place === 'end' ? 'inEnd' : 'ctr') : ''
  const look = (format === null ? '' : tag('c:numFmt', { formatCode: format, sourceLinked: '0' })) + NO_FRAME + position
  const between = says.length > 1 ? tag('c:separator', {}, esc(separator)) : ''
  const points = ofPoints.map((own, i) => {
    if (own === null || own === undefined) return ''
    const text = typeof own === 'string' ? textXml(own) : ''
    return tag(
      'c:dLbl',
      {},
      val('c:idx', i) + (own === false ? val('c:delete', 1) : text + look + flagsXml(says) + between),
    )
  })
  return tag('c:dLbls', {}, points.join('') + look + flagsXml(areShown ? says : []) + (areShown ? between : ''))
}
