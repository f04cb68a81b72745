// Charts of the newer kind as parts of a package: histograms, boxes, waterfalls, funnels, and charts of trees.

import { esc, HDR, tag } from '../../../core/xml.ts'
import { readChart, titleOf } from '../../../drawing/chart/index.ts'
import { usualTotals } from '../../../drawing/chart/waterfall.ts'
import type { Chart, ChartSeries, ChartType } from '../../../drawing/records.ts'
import type { SheetRef } from '../../../types.ts'
import type { Sheet } from '../../../workbook/sheet.ts'
import { numbersOf, textsOf } from '../chart-values.ts'
import { A, CX } from '../namespaces.ts'
import { solid } from './chart-parts.ts'
import { refText, sheetOfRef } from './chart-references.ts'

const LAYOUTS: { readonly [type in ChartType]?: string } = {
  histogram: 'clusteredColumn',
  pareto: 'clusteredColumn',
  box: 'boxWhisker',
  waterfall: 'waterfall',
  funnel: 'funnel',
  treemap: 'treemap',
  sunburst: 'sunburst',
}
const isTree = (type: ChartType): boolean => type === 'treemap' || type === 'sunburst'
const isBinned = (type: ChartType): boolean => type === 'histogram' || type === 'pareto'
const flag = (on: boolean): string => (on ? '1' : '0')

const formula = (home: Sheet, ref: SheetRef): string => {
  const sheet = sheetOfRef(home, ref)
  return `<cx:f>${sheet ? esc(refText(sheet.name, ref)) : '#REF!'}</cx:f>`
}

const points = (values: readonly (string | number | null)[]): string =>
  values.map((value, k) => (value === null ? '' : tag('cx:pt', { idx: String(k) }, esc(value)))).join('')

/** The columns of some categories, the last one first: levels of a tree from its leaves up. */
function levels(home: Sheet, ref: SheetRef): string {
  const columns = ref.cells
    ? [ref]
    : Array.from({ length: ref.c2 - ref.c1 + 1 }, (_, i) => ({ ...ref, c1: ref.c2 - i, c2: ref.c2 - i }))
  return columns
    .map(column => {
      const texts = textsOf(home, column)
      return tag('cx:lvl', { ptCount: String(texts.length) }, points(texts))
    })
    .join('')
}

function dataXml(home: Sheet, type: ChartType, { cat, val }: ChartSeries, i: number): string {
  const categories =
    cat && type !== 'histogram' ? tag('cx:strDim', { type: 'cat' }, formula(home, cat) + levels(home, cat)) : ''
  const numbers = numbersOf(home, val)
  const level = tag('cx:lvl', { ptCount: String(numbers.length), formatCode: 'General' }, points(numbers))
  const values = val ? tag('cx:numDim', { type: isTree(type) ? 'size' : 'val' }, formula(home, val) + level) : ''
  return tag('cx:data', { id: String(i) }, categories + values)
}

function layoutXml(home: Sheet, chart: Chart, { cat, val }: ChartSeries): string {
  const { type, bins = {}, showMean, quartile } = chart
  const inner = (): string => {
    if (isBinned(type)) {
      const { count, width, underflow, overflow } = bins
      const size = count
        ? tag('cx:binCount', { val: String(count) })
        : width
          ? tag('cx:binSize', { val: String(width) })
          : ''
      const limit = (value: number | null | undefined): string | undefined =>
        value === undefined || value === null ? undefined : String(value)
      return tag('cx:binning', { intervalClosed: 'r', underflow: limit(underflow), overflow: limit(overflow) }, size)
    }
    if (type === 'box') {
      const shown = { meanLine: '0', meanMarker: flag(showMean !== false), nonoutliers: '0', outliers: '1' }
      const method = quartile === 'inclusive' ? 'inclusive' : 'exclusive'
      return tag('cx:visibility', shown) + tag('cx:statistics', { quartileMethod: method })
    }
    if (type === 'waterfall') {
      const names = textsOf(home, cat)
      const totals = chart.totals ?? usualTotals(numbersOf(home, val), i => names[i] ?? '')
      return tag('cx:subtotals', {}, totals.map(k => tag('cx:idx', { val: String(k) })).join(''))
    }
    return type === 'treemap' ? tag('cx:parentLabelLayout', { val: 'overlapping' }) : ''
  }
  const own = inner()
  return own && tag('cx:layoutPr', {}, own)
}

function nameXml(home: Sheet, { name }: ChartSeries): string {
  if (!name) return ''
  const text = 'text' in name ? name.text : (textsOf(home, name)[0] ?? '')
  return tag('cx:tx', {}, tag('cx:txData', {}, `${'text' in name ? '' : formula(home, name)}<cx:v>${esc(text)}</cx:v>`))
}

function seriesXml(home: Sheet, chart: Chart, palette: readonly string[], series: ChartSeries, i: number): string {
  const { type, dataLabels } = chart
  const isPlain = type === 'box' || type === 'funnel' || isBinned(type)
  const color = series.color ?? palette[i % palette.length]!
  const labels = tag('cx:visibility', { seriesName: '0', categoryName: '0', value: '1' })
  return tag(
    'cx:series',
    { layoutId: LAYOUTS[type], uniqueId: `{${String(i).padStart(8, '0')}-0001-0000-0000-000000000000}` },
    nameXml(home, series) +
      (isPlain ? tag('cx:spPr', {}, solid(color)) : '') +
      (dataLabels ? tag('cx:dataLabels', { pos: 'outEnd' }, labels) : '') +
      tag('cx:dataId', { val: String(i) }) +
      layoutXml(home, chart, series),
  )
}

function axesXml(type: ChartType): string {
  if (isTree(type)) return ''
  const labels = tag('cx:tickLabels')
  const gapWidth = type === 'funnel' ? '0.06' : isBinned(type) ? '0' : '0.5'
  const categories = tag('cx:axis', { id: '0' }, tag('cx:catScaling', { gapWidth }) + labels)
  if (type === 'funnel') return categories
  const values = tag('cx:axis', { id: '1' }, tag('cx:valScaling') + tag('cx:majorGridlines') + labels)
  if (type !== 'pareto') return categories + values
  const share = tag('cx:valScaling', { max: '1', min: '0' }) + tag('cx:units', { unit: 'percentage' }) + labels
  return categories + values + tag('cx:axis', { id: '2' }, share)
}

/** The part of a chart on a sheet, in some colours. */
export function chartExXml(chart: Chart, home: Sheet, palette: readonly string[]): string {
  const { type, legend = 'none' } = chart
  const written = type === 'box' ? chart.series : chart.series.slice(0, 1)
  const data = written.map((series, i) => dataXml(home, type, series, i)).join('')
  const series = written.map((own, i) => seriesXml(home, chart, palette, own, i)).join('')
  const line =
    type === 'pareto'
      ? tag(
          'cx:series',
          { layoutId: 'paretoLine', ownerIdx: '0', uniqueId: '{00000009-0001-0000-0000-000000000000}' },
          tag('cx:axisId', { val: '2' }),
        )
      : ''
  const text = titleOf(readChart(chart, home, home.wb.theme)) ?? ''
  const place = { align: 'ctr', overlay: '0' }
  const cell = chart.title && typeof chart.title === 'object' ? formula(home, chart.title) : ''
  const content = tag('cx:tx', {}, tag('cx:txData', {}, `${cell}<cx:v>${esc(text)}</cx:v>`))
  const title = (text || cell) && tag('cx:title', { pos: 't', ...place }, content)
  const side = { right: 'r', left: 'l', top: 't', bottom: 'b', none: '' }[legend] ?? 't'
  const plot = tag('cx:plotArea', {}, tag('cx:plotAreaRegion', {}, series + line) + axesXml(type))
  const spaces = {
    'xmlns:a': A,
    'xmlns:r': 'http://schemas.openxmlformats.org/officeDocument/2006/relationships',
    'xmlns:cx': CX,
  }
  const whole = title + plot + (side && tag('cx:legend', { pos: side, ...place }))
  return HDR + tag('cx:chartSpace', spaces, tag('cx:chartData', {}, data) + tag('cx:chart', {}, whole))
}
