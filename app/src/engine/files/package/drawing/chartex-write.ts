// Charts of the newer kind as parts of a package: histograms, boxes, waterfalls, funnels, and charts of trees.

import { esc, HDR, tag } from '../../../core/xml.ts'
import { type ChartData, readChart, titleOf } from '../../../drawing/chart/index.ts'
import { type Step, stepsOf } from '../../../drawing/chart/waterfall.ts'
import type { Chart, ChartSeries, ChartType, OwnValues } from '../../../drawing/records.ts'
import { formatValue } from '../../../format/index.ts'
import type { SheetRef } from '../../../types.ts'
import { isRect } from '../../../workbook/plain-data.ts'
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

const formula = (home: Sheet, ref: SheetRef, dir?: 'row'): string => {
  const sheet = sheetOfRef(home, ref)
  return tag('cx:f', { dir }, sheet ? esc(refText(sheet.name, ref)) : '#REF!')
}

const points = (values: readonly (string | number | null)[]): string =>
  values.map((value, k) => (value === null ? '' : tag('cx:pt', { idx: String(k) }, esc(value)))).join('')

/** Whether the points of a series lie side by side. */
const runsAlong = ({ val }: ChartSeries): boolean => isRect(val) && val.r1 === val.r2 && val.c1 < val.c2

/** The names of all points on each level, the last column or row first: levels of a tree from its leaves up. */
export function namesIn(home: Sheet, ref: SheetRef, isAlong: boolean): string[][] {
  if (ref.cells) return [textsOf(home, ref)]
  const { r1, c1, r2, c2 } = ref
  return isAlong
    ? Array.from({ length: r2 - r1 + 1 }, (_, i) => textsOf(home, { ...ref, r1: r2 - i, r2: r2 - i }))
    : Array.from({ length: c2 - c1 + 1 }, (_, i) => textsOf(home, { ...ref, c1: c2 - i, c2: c2 - i }))
}

function levelsOf(home: Sheet, series: ChartSeries): string[][] {
  const { cat, ownCat } = series
  if (cat) return namesIn(home, cat, runsAlong(series))
  const { values = [], levels = 1, format } = ownCat ?? {}
  const texts = values.map(value => formatValue(value, format).text)
  return Array.from({ length: levels }, (_, i) => texts.filter((_, k) => k % levels === levels - 1 - i))
}

/** Values that stand in the chart itself as a formula, which files have in the place of the cells. */
function constant(values: OwnValues['values']): string {
  const parts = values.map(value =>
    typeof value === 'string' ? `"${value.replaceAll('"', '""')}"` : (value ?? '#N/A'),
  )
  return tag('cx:f', {}, esc(`{${parts.join(';')}}`))
}

const valuesOf = (home: Sheet, { val, ownVal }: ChartSeries): (number | null)[] =>
  val ? numbersOf(home, val) : (ownVal?.values ?? []).map(value => (typeof value === 'number' ? value : null))

/** The saved values of each level. */
export const levelsXml = (levels: readonly (readonly (string | number | null)[])[], formatCode?: string): string =>
  levels.map(values => tag('cx:lvl', { ptCount: String(values.length), formatCode }, points(values))).join('')

function dataXml(home: Sheet, type: ChartType, series: ChartSeries, i: number): string {
  const { cat, val, ownCat, ownVal } = series
  const names = levelsOf(home, series)
  const dir = runsAlong(series) ? 'row' : undefined
  const categories =
    (cat || ownCat) && type !== 'histogram'
      ? tag('cx:strDim', { type: 'cat' }, (cat ? formula(home, cat, dir) : constant(names[0] ?? [])) + levelsXml(names))
      : ''
  const numbers = valuesOf(home, series)
  const formatCode = (!val && ownVal?.format) || 'General'
  const values =
    val || ownVal
      ? tag(
          'cx:numDim',
          { type: isTree(type) ? 'size' : 'val' },
          (val ? formula(home, val, dir) : constant(numbers)) + levelsXml([numbers], formatCode),
        )
      : ''
  return tag('cx:data', { id: String(i) }, categories + values)
}

function layoutXml(chart: Chart, steps: readonly Step[]): string {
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
      const totals = steps.flatMap(({ kind }, i) => (kind === 'total' ? tag('cx:idx', { val: String(i) }) : []))
      return tag('cx:subtotals', {}, totals.join(''))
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

/** The colours of a waterfall's bars, where these are not the theme's: files have them bar by bar. */
function stepColorsXml(chart: Chart, steps: readonly Step[], shown: ChartData['chart']): string {
  const { palette, upColor, downColor, totalColor } = chart
  if (palette === 'theme' && !(upColor || downColor || totalColor)) return ''
  return steps
    .map(({ kind }, i) => tag('cx:dataPt', { idx: String(i) }, tag('cx:spPr', {}, solid(shown[kind]))))
    .join('')
}

/** What the series of a chart have in common. */
interface SeriesLook {
  palette: readonly string[]
  stepColors: string
  layout: string
}

function seriesXml(home: Sheet, chart: Chart, series: ChartSeries, i: number, look: SeriesLook): string {
  const { type, dataLabels } = chart
  const { palette, stepColors, layout } = look
  const isPlain = type === 'box' || type === 'funnel' || isBinned(type)
  const color = series.color ?? palette[i % palette.length]!
  const labels = tag('cx:visibility', { seriesName: '0', categoryName: '0', value: '1' })
  return tag(
    'cx:series',
    { layoutId: LAYOUTS[type], uniqueId: `{${String(i).padStart(8, '0')}-0001-0000-0000-000000000000}` },
    nameXml(home, series) +
      (isPlain ? tag('cx:spPr', {}, solid(color)) : '') +
      stepColors +
      (dataLabels ? tag('cx:dataLabels', { pos: 'outEnd' }, labels) : '') +
      tag('cx:dataId', { val: String(i) }) +
      layout,
  )
}

/** A title with a text, or with that of a cell. */
function titleXml(home: Sheet, title: string | SheetRef | null | undefined, shown: string, place = {}): string {
  const cell = title && typeof title === 'object' ? formula(home, title) : ''
  const content = tag('cx:tx', {}, tag('cx:txData', {}, `${cell}<cx:v>${esc(shown)}</cx:v>`))
  return shown || cell ? tag('cx:title', place, content) : ''
}

function axesXml(home: Sheet, { type, axisTitles }: Chart, { xTitle, yTitle }: ChartData['chart']): string {
  if (isTree(type)) return ''
  const labels = tag('cx:tickLabels')
  const gapWidth = type === 'funnel' ? '0.06' : isBinned(type) ? '0' : '0.5'
  const categories = (title: string): string =>
    tag('cx:axis', { id: '0' }, tag('cx:catScaling', { gapWidth }) + title + labels)
  if (type === 'funnel') return categories('')
  const across = categories(titleXml(home, axisTitles?.x, xTitle))
  const up = titleXml(home, axisTitles?.y, yTitle)
  const values = tag('cx:axis', { id: '1' }, tag('cx:valScaling') + up + tag('cx:majorGridlines') + labels)
  if (type !== 'pareto') return across + values
  const share = tag('cx:valScaling', { max: '1', min: '0' }) + tag('cx:units', { unit: 'percentage' }) + labels
  return across + values + tag('cx:axis', { id: '2' }, share)
}

/** The part of a chart on a sheet, in some colours. */
export function chartExXml(chart: Chart, home: Sheet, palette: readonly string[]): string {
  const { type, legend = 'none' } = chart
  const written = type === 'box' ? chart.series : chart.series.slice(0, 1)
  const data = written.map((series, i) => dataXml(home, type, series, i)).join('')
  const shown = readChart(chart, home, home.wb.theme)
  // Hidden cells are among the values, too.
  const steps = type === 'waterfall' ? stepsOf(readChart({ ...chart, hiddenCells: true }, home, home.wb.theme)) : []
  // The values that a file has tell which bars go up.
  const saved = steps.slice(0, written[0] ? valuesOf(home, written[0]).length : 0)
  const look = { palette, stepColors: stepColorsXml(chart, saved, shown.chart), layout: layoutXml(chart, steps) }
  const series = written.map((own, i) => seriesXml(home, chart, own, i, look)).join('')
  const line =
    type === 'pareto'
      ? tag(
          'cx:series',
          { layoutId: 'paretoLine', ownerIdx: '0', uniqueId: '{00000009-0001-0000-0000-000000000000}' },
          tag('cx:axisId', { val: '2' }),
        )
      : ''
  const place = { align: 'ctr', overlay: '0' }
  const title = titleXml(home, chart.title, titleOf(shown) ?? '', { pos: 't', ...place })
  const side = { right: 'r', left: 'l', top: 't', bottom: 'b', none: '' }[legend] ?? 't'
  const plot = tag('cx:plotArea', {}, tag('cx:plotAreaRegion', {}, series + line) + axesXml(home, chart, shown.chart))
  const spaces = {
    'xmlns:a': A,
    'xmlns:r': 'http://schemas.openxmlformats.org/officeDocument/2006/relationships',
    'xmlns:cx': CX,
  }
  const whole = title + plot + (side && tag('cx:legend', { pos: side, ...place }))
  return HDR + tag('cx:chartSpace', spaces, tag('cx:chartData', {}, data) + tag('cx:chart', {}, whole))
}
