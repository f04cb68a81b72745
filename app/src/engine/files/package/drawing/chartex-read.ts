// Charts of the newer kind in a package as the program's charts.

import { kid, kids, textOf, type XmlNode } from '../../../core/xml.ts'
import type { Chart, ChartBins, ChartSeries, ChartType, LegendPlace } from '../../../drawing/records.ts'
import { srgb, titleIn } from './chart-parts.ts'
import type { ReadChart } from './chart-read.ts'
import { type NamedRef, parseRef } from './chart-references.ts'
import { findDeep } from './units.ts'

const NO_MAPS = "Quintabel can't draw map charts yet. The file keeps them, and a frame stands in their place."

const TYPES: ReadonlyMap<string, ChartType> = new Map([
  ['clusteredColumn', 'histogram'],
  ['boxWhisker', 'box'],
  ['waterfall', 'waterfall'],
  ['funnel', 'funnel'],
  ['treemap', 'treemap'],
  ['sunburst', 'sunburst'],
])
const LEGENDS: ReadonlyMap<string, LegendPlace> = new Map([
  ['r', 'right'],
  ['l', 'left'],
  ['b', 'bottom'],
])

interface SeriesData {
  cat: NamedRef | null
  val: NamedRef | null
}

function binsOf(layout: XmlNode | undefined): ChartBins | undefined {
  const binning = kid(layout, 'binning')
  const numbers: [keyof ChartBins, string | undefined][] = [
    ['count', kid(binning, 'binCount')?.attrs.get('val')],
    ['width', kid(binning, 'binSize')?.attrs.get('val')],
    ['underflow', binning?.attrs.get('underflow')],
    ['overflow', binning?.attrs.get('overflow')],
  ]
  const found = numbers.filter(([, text]) => text !== undefined && text !== '' && Number.isFinite(Number(text)))
  return found.length > 0 ? Object.fromEntries(found.map(([name, text]) => [name, Number(text)])) : undefined
}

/** What the layout of a series says about the whole chart. */
function layoutOf(series: XmlNode, type: ChartType): Partial<Chart> {
  const layout = kid(series, 'layoutPr')
  const totals = kid(layout, 'subtotals')
  const bins = type === 'histogram' || type === 'pareto' ? binsOf(layout) : undefined
  const isInclusive = kid(layout, 'statistics')?.attrs.get('quartileMethod') === 'inclusive'
  return {
    ...(bins && { bins }),
    ...(type === 'waterfall' && totals && { totals: kids(totals, 'idx').map(({ attrs }) => Number(attrs.get('val'))) }),
    ...(type === 'box' && isInclusive && { quartile: 'inclusive' }),
    ...(type === 'box' && kid(layout, 'visibility')?.attrs.get('meanMarker') === '0' && { showMean: false }),
    ...(kid(series, 'dataLabels') && { dataLabels: true }),
  }
}

function seriesOf(series: XmlNode, data: ReadonlyMap<string, SeriesData>): ChartSeries | null {
  const own = data.get(kid(series, 'dataId')?.attrs.get('val') ?? '0')
  if (!own?.val) return null
  const label = kid(series, 'tx')
  const text = findDeep(label, 'v')
  const name = parseRef(textOf(findDeep(label, 'f'))) ?? (text ? { text: textOf(text) } : null)
  const color = srgb(kid(series, 'spPr'))
  return { name, cat: own.cat, val: own.val, ...(color && { color }) }
}

/** What a chart part says; null when it shows no cells, or a map. */
export function readChartEx(part: XmlNode, remarks: Set<string>): ReadChart | null {
  const chart = kid(part, 'chart')
  const region = findDeep(chart, 'plotAreaRegion')
  const all = kids(region, 'series')
  const main = all.filter(({ attrs }) => attrs.get('layoutId') !== 'paretoLine')
  const [first] = main
  if (!first) return null
  const layout = TYPES.get(first.attrs.get('layoutId') ?? '')
  if (!layout) {
    remarks.add(NO_MAPS)
    return null
  }
  const type = layout === 'histogram' && main.length < all.length ? 'pareto' : layout
  const data = new Map(
    kids(kid(part, 'chartData'), 'data').map((own): [string, SeriesData] => [
      own.attrs.get('id') ?? '',
      {
        cat: parseRef(textOf(kid(kid(own, 'strDim'), 'f'))),
        val: parseRef(textOf(kid(kid(own, 'numDim'), 'f'))),
      },
    ]),
  )
  const series = main.map(own => seriesOf(own, data)).filter(own => own !== null)
  if (series.length === 0) return null
  const title = kid(chart, 'title')
  const legend = kid(chart, 'legend')
  return {
    type,
    sub: 'plain',
    dataLabels: false,
    series,
    title: title ? titleIn(title) || 'auto' : null,
    legend: legend ? (LEGENDS.get(legend.attrs.get('pos') ?? '') ?? 'top') : 'none',
    ...Object.assign({}, ...main.map(own => layoutOf(own, type))),
  }
}
