// Charts of the newer kind in a package as the program's charts.

import { kid, kids, textOf, type XmlNode } from '../../../core/xml.ts'
import { MOST_LEVELS } from '../../../drawing/chart/checked-references.ts'
import { automaticTitle } from '../../../drawing/chart/frame.ts'
import { usualTotals } from '../../../drawing/chart/waterfall.ts'
import type { Chart, ChartBins, ChartSeries, ChartType, LegendPlace, OwnValues } from '../../../drawing/records.ts'
import { srgb, titleIn } from './chart-parts.ts'
import type { ReadChart } from './chart-read.ts'
import { type NamedRef, parseRef } from './chart-references.ts'
import { findDeep } from './units.ts'

const NO_MAPS = "Quintabel can't draw map charts yet. The file keeps them, and a frame stands in their place."

/** Points that a file may hold without cells. */
const MOST_VALUES = 100_000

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

type SeriesData = Pick<ChartSeries, 'cat' | 'val' | 'ownCat' | 'ownVal'>

/** The values that are saved in a dimension; the first of several levels is the innermost, and the outer ones may go. */
function savedIn(dimension: XmlNode): OwnValues {
  const levels = kids(dimension, 'lvl').slice(0, MOST_LEVELS)
  const count = Math.min(MOST_VALUES, Number(levels[0]?.attrs.get('ptCount')) || 0)
  const isText = dimension.name === 'strDim'
  const values: OwnValues['values'] = Array(count * levels.length).fill(isText ? '' : null)
  for (const [i, level] of levels.entries()) {
    for (const point of kids(level, 'pt')) {
      const [at, text] = [Number(point.attrs.get('idx')), textOf(point)]
      const value = isText ? text : Number(text)
      if (at >= 0 && at < count && !Number.isNaN(value)) values[(at + 1) * levels.length - 1 - i] = value
    }
  }
  const format = levels[0]?.attrs.get('formatCode')
  return {
    values,
    ...(format && format !== 'General' && { format }),
    ...(levels.length > 1 && { levels: levels.length }),
  }
}

/** What a dimension shows: cells, or values of its own. */
function dataIn(dimension: XmlNode | undefined): { ref: NamedRef | null; own?: OwnValues } {
  const text = textOf(kid(dimension, 'f')).trim()
  return dimension && text.startsWith('{') ? { ref: null, own: savedIn(dimension) } : { ref: parseRef(text) }
}

function seriesData(data: XmlNode): SeriesData {
  const [names, numbers] = [dataIn(kid(data, 'strDim')), dataIn(kid(data, 'numDim'))]
  return {
    cat: names.ref,
    val: numbers.ref,
    ...(names.own && { ownCat: names.own }),
    ...(numbers.own && { ownVal: numbers.own }),
  }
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
  const bins = type === 'histogram' || type === 'pareto' ? binsOf(layout) : undefined
  const isInclusive = kid(layout, 'statistics')?.attrs.get('quartileMethod') === 'inclusive'
  return {
    ...(bins && { bins }),
    ...(type === 'box' && isInclusive && { quartile: 'inclusive' }),
    ...(type === 'box' && kid(layout, 'visibility')?.attrs.get('meanMarker') === '0' && { showMean: false }),
    ...(kid(series, 'dataLabels') && { dataLabels: true }),
  }
}

function seriesOf(series: XmlNode, data: XmlNode | undefined): ChartSeries | null {
  const own = data && seriesData(data)
  if (!own?.val && !own?.ownVal) return null
  const label = kid(series, 'tx')
  const text = findDeep(label, 'v')
  const name = parseRef(textOf(findDeep(label, 'f'))) ?? (text ? { text: textOf(text) } : null)
  const color = srgb(kid(series, 'spPr'))
  return { name, ...own, ...(color && { color }) }
}

/**
 * The totals of a waterfall, unless they are those that it has by itself, and the colours of its bars, where all that
 * go up, go down or are totals have the same.
 */
function stepsIn(series: XmlNode, data: XmlNode | undefined): Partial<Chart> {
  const [numbers, texts] = [kid(data, 'numDim'), kid(data, 'strDim')]
  const sizes = numbers ? savedIn(numbers).values.map(Number) : []
  const { values: names = [], levels = 1 } = texts ? savedIn(texts) : {}
  const usual = usualTotals(sizes, i => String(names[(i + 1) * levels - 1] ?? ''))
  const listed = kid(kid(series, 'layoutPr'), 'subtotals')
  const totals = listed ? kids(listed, 'idx').map(({ attrs }) => Number(attrs.get('val'))) : usual
  const colors = new Map(
    kids(series, 'dataPt').map(point => [Number(point.attrs.get('idx')), srgb(kid(point, 'spPr'))]),
  )
  const found: { [field: string]: Set<string | undefined> } = {}
  for (const [i, size] of colors.size > 0 ? sizes.entries() : []) {
    const field = totals.includes(i) ? 'totalColor' : size < 0 ? 'downColor' : 'upColor'
    ;(found[field] ??= new Set()).add(colors.get(i))
  }
  const same = Object.entries(found).filter(([, own]) => own.size === 1 && !own.has(undefined))
  return {
    ...(totals.join() !== usual.join() && { totals }),
    ...Object.fromEntries(same.map(([field, own]) => [field, [...own][0]])),
  }
}

/** The titles of the axes; the second one of values has none here. */
function axisTitlesIn(plot: XmlNode | undefined): Partial<Chart> {
  const titleOf = (scaling: string): string | NamedRef =>
    titleIn(
      kid(
        kids(plot, 'axis').find(axis => kid(axis, scaling)),
        'title',
      ),
    )
  const [x, y] = [titleOf('catScaling'), titleOf('valScaling')]
  return x || y ? { axisTitles: { x, y } } : {}
}

/** The title of a chart. The names of its series go on following these, as those of ordinary charts do. */
function titleOf(title: XmlNode | undefined, series: readonly XmlNode[]): Chart['title'] {
  if (!title) return null
  const text = titleIn(title) || 'auto'
  const names = series.map(own => textOf(findDeep(kid(own, 'tx'), 'v')))
  return text === automaticTitle(names) ? 'auto' : text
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
  const data = new Map(kids(kid(part, 'chartData'), 'data').map(own => [own.attrs.get('id') ?? '', own]))
  const dataOf = (own: XmlNode): XmlNode | undefined => data.get(kid(own, 'dataId')?.attrs.get('val') ?? '0')
  const series = main.map(own => seriesOf(own, dataOf(own))).filter(own => own !== null)
  if (series.length === 0) return null
  const legend = kid(chart, 'legend')
  return {
    type,
    sub: 'plain',
    dataLabels: false,
    series,
    title: titleOf(kid(chart, 'title'), main),
    legend: legend ? (LEGENDS.get(legend.attrs.get('pos') ?? '') ?? 'top') : 'none',
    ...Object.assign({}, ...main.map(one => layoutOf(one, type))),
    ...(type === 'waterfall' && stepsIn(first, dataOf(first))),
    ...axisTitlesIn(kid(chart, 'plotArea')),
  }
}
