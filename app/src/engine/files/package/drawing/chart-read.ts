// Ordinary charts of a package as the program's charts. Other kinds become the nearest one, and the person is told.
import { mix } from '../../../core/colors.ts'
import { kid, kids, textOf, type XmlNode } from '../../../core/xml.ts'
import type { Chart, ChartSeries, ChartType, LegendPlace, OwnValues } from '../../../drawing/records.ts'
import type { SheetRef } from '../../../types.ts'
import { isOff, isOn } from '../reading.ts'
import { axisIds, otherAxes, readAxes } from './chart-axes.ts'
import { readErrorBars } from './chart-errors.ts'
import { dataLabelsOf, readLabels } from './chart-labels.ts'
import { markerOf } from './chart-markers.ts'
import { numberOf, srgb, titleIn, valOf } from './chart-parts.ts'
import { parseRef } from './chart-references.ts'
import { readTrends } from './chart-trends.ts'
import { readOwnValues } from './chart-values.ts'
import { EMU, findDeep, SHARE } from './units.ts'

/** What a chart part says; place, size and names come from the drawing. */
export type ReadChart = Pick<Chart, 'type' | 'sub' | 'series' | 'title' | 'legend' | 'dataLabels'> &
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
/** Points of a series that can have looks of their own. */
const MOST_POINTS = 5000
/** Width of the lines of charts, in units of files. */
const USUAL_WIDTH = 28_575
/** Width of outlines that don't say theirs. */
const THIN_LINE = 9525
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

/** Whether some series of a line or radar chart has markers. */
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
      return style === 'filled' ? 'filled' : style === 'marker' && hasMarkers(group) ? 'markers' : 'plain'
    }
    case 'scatter':
      return group.name !== 'bubbleChart' && hasLines(group) ? 'lines' : 'plain'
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
  if (isLine) return srgb(kid(look, 'ln')) ?? srgb(look) ?? srgb(kid(kid(series, 'marker'), 'spPr'))
  return (kid(look, 'solidFill') ?? kid(look, 'gradFill')) && srgb(look)
}

/** The outline of a series that has no fill; null without one. */
function outlineOf(series: XmlNode): Pick<ChartSeries, 'color' | 'outline'> | null {
  const line = kid(kid(series, 'spPr'), 'ln')
  const color = kid(line, 'solidFill') && srgb(line)
  const width = Number(line?.attrs.get('w') ?? THIN_LINE)
  return color && width > 0 ? { color, outline: Math.round((width / EMU) * 100) / 100 } : null
}

/** Whether a line bends through its points; the element alone says so, too. */
const isSmooth = (series: XmlNode): boolean => {
  const smooth = kid(series, 'smooth')
  return smooth !== undefined && !isOff(smooth.attrs.get('val'))
}

/** How a series' line is drawn, where that is not the usual way. */
function lineOf(series: XmlNode, isStock: boolean): Pick<ChartSeries, 'clear' | 'lineWidth' | 'dash'> {
  const line = kid(kid(series, 'spPr'), 'ln')
  if (kid(line, 'noFill')) {
    // The lines from highest to lowest prices aren't drawn here: those from day to day stand for them.
    if (isStock) return {}
    return valOf(kid(series, 'marker'), 'symbol') === 'none' ? { clear: true } : { lineWidth: 0 }
  }
  const width = Number(line?.attrs.get('w') ?? USUAL_WIDTH)
  const dash = valOf(line, 'prstDash') ?? 'solid'
  return {
    ...(width > 0 && width !== USUAL_WIDTH && { lineWidth: Math.round((width / EMU) * 100) / 100 }),
    ...(dash !== 'solid' && { dash: /^(?:sysDot|dot)$/.test(dash) ? 'dots' : 'dashes' }),
  }
}

/** The name of a series: a cell, or a text of its own. */
function nameOf(label: XmlNode | undefined, isOfPivot: boolean): (ChartSeries['name'] & {}) | null {
  const text = findDeep(label, 'v')
  const ref = parseRef(textOf(findDeep(label, 'f')))
  if (!ref) return text ? { text: textOf(text) } : null
  // Above the item that gives a pivot chart's series its name stands the heading of all.
  const isLast = isOfPivot && ref.lookup === undefined && valOf(findDeep(label, 'strCache'), 'ptCount') === '1'
  return isLast ? { ...ref, r1: ref.r2, c1: ref.c2 } : { ...ref, ...(text && { shown: textOf(text) }) }
}

/** How far the slices of a pie stand off its middle, which files say in percent. */
function explosionsIn(series: XmlNode): Pick<ChartSeries, 'explosion' | 'pointExplosions'> {
  const all = numberOf(series, 'explosion')
  const single: (number | undefined)[] = []
  for (const point of kids(series, 'dPt')) {
    const own = numberOf(point, 'explosion')
    const at = Number(valOf(point, 'idx'))
    if (own !== undefined && at >= 0 && at < MOST_POINTS) single[at] = own / 100
  }
  return { ...(all && { explosion: all / 100 }), ...(single.length > 0 && { pointExplosions: Array.from(single) }) }
}

function seriesOf(series: XmlNode, isLine: boolean, isOfPivot: boolean): ChartSeries | null {
  const dataIn = (...names: string[]): { ref: SheetRef | null; own?: OwnValues | undefined } => {
    const holder = names.map(name => kid(series, name)).find(Boolean)
    const text = textOf(findDeep(holder, 'f'))
    const ref = parseRef(text)
    if (!ref) return { ref, own: readOwnValues(holder) }
    if (isOfPivot) return { ref: savedPart(ref, Number(valOf(findDeep(holder, 'numCache', 'strCache'), 'ptCount'))) }
    const saved = text.includes('[') ? readOwnValues(holder) : undefined
    return { ref: saved ? { ...ref, saved } : ref }
  }
  const { ref: values, own: ownVal } = dataIn('val', 'yVal')
  if (!values && !ownVal) return null
  const { ref: cat, own: ownCat } = dataIn('cat', 'xVal')
  const name = nameOf(kid(series, 'tx'), isOfPivot)
  const color = colorOf(series, isLine)
  const isClear = !isLine && kid(kid(series, 'spPr'), 'noFill') !== undefined
  const outline = isClear ? outlineOf(series) : null
  const pointColors = isLine ? [] : colorsOfPoints(series)
  return {
    name,
    cat,
    val: values,
    ...(ownCat && { ownCat }),
    ...(ownVal && { ownVal }),
    ...(color && { color }),
    ...(outline ?? (isClear && { clear: true })),
    ...(isLine && isSmooth(series) && { smooth: true }),
    ...(pointColors.length > 0 && { pointColors }),
    ...readTrends(series),
    ...readErrorBars(series),
    ...explosionsIn(series),
  }
}

/** What the series of a chart are read by. */
type Whole = Pick<Chart, 'type' | 'dataLabels'> & { isOfPivot: boolean }

const seriesIn = (group: XmlNode, whole: Whole): ChartSeries[] => {
  const isLine = /^(?:line|stock|scatter|radar)/.test(group.name)
  return kids(group, 'ser').flatMap(series => {
    const read = seriesOf(series, isLine, whole.isOfPivot)
    const line = isLine &&
      group.name !== 'radarChart' && { ...lineOf(series, group.name === 'stockChart'), ...markerOf(series) }
    return read ? [{ ...read, ...line, ...readLabels(series, group, whole) }] : []
  })
}

/** What only bars have: how they stand in a combination, and the room around them. */
function barsOf(groups: readonly XmlNode[], isCombo: boolean): Pick<Chart, 'stacked' | 'gap' | 'overlap'> {
  const bars = groups.find(({ name }) => name.startsWith('bar'))
  if (!bars) return {}
  const grouping = valOf(bars, 'grouping')
  const isStacked = grouping === 'stacked' || grouping === 'percentStacked'
  const gap = Number(valOf(bars, 'gapWidth') ?? 150) / 100
  const overlap = Number(valOf(bars, 'overlap') ?? 0) / 100
  return {
    ...(isCombo && isStacked && { stacked: grouping === 'stacked' ? 'stacked' : 'percent' }),
    ...(gap >= 0 && gap !== 1.5 && { gap }),
    ...(overlap !== 0 && !isStacked && { overlap }),
  }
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

/** Gives what shines through the colour that it has over a ground. */
function setOn(ground: string, node: XmlNode): void {
  for (const [i, child] of node.children.entries()) {
    const alpha = child.name === 'srgbClr' ? numberOf(child, 'alpha') : undefined
    if (alpha === undefined) setOn(ground, child)
    else {
      const color = mix(ground, `#${child.attrs.get('val') ?? '000000'}`, Math.min(1, Math.max(0, alpha / SHARE)))
      node.children[i] = { ...child, attrs: new Map([['val', color.slice(1)]]), children: [] }
    }
  }
}

/** The colours of single points; gaps stay for those that have none. */
function colorsOfPoints(series: XmlNode): (string | undefined)[] {
  const colors: (string | undefined)[] = []
  for (const point of kids(series, 'dPt')) {
    const color = srgb(kid(point, 'spPr'))
    const at = Number(valOf(point, 'idx'))
    if (color && at >= 0 && at < MOST_POINTS) colors[at] = color
  }
  return Array.from(colors)
}

/** Series of charts that draw several kinds over each other. */
function combined(groups: readonly XmlNode[], plot: XmlNode, whole: Whole): ChartSeries[] {
  const others = otherAxes(plot)
  return groups.flatMap(group => {
    const kind: ChartSeries['kind'] = group.name.startsWith('bar')
      ? 'column'
      : group.name.startsWith('line')
        ? 'line'
        : 'area'
    const isOther = axisIds(group).some(id => others.has(id))
    return seriesIn(group, whole).map(series => ({
      ...series,
      kind,
      ...(isOther && { axis: 'secondary' as const }),
    }))
  })
}

/** The colour that a chart's title, legend or axes give their texts. */
function colorOfTexts(node: XmlNode): string | undefined {
  if (node.name === 'defRPr' || node.name === 'rPr') return kid(node, 'solidFill') && srgb(node)
  for (const child of node.children) {
    const color = child.name === 'dLbls' ? undefined : colorOfTexts(child)
    if (color) return color
  }
  return undefined
}

/** The letters of a title, where they are not the usual ones of 14 points. */
function titleLookOf(title: XmlNode | undefined): Chart['titleLook'] {
  const looks = ['rPr', 'defRPr'].map(name => findDeep(title, name)?.attrs)
  const said = (name: string): string | undefined => looks.map(look => look?.get(name)).find(Boolean)
  const size = Number(said('sz') ?? 1400) / 100
  const bold = isOn(said('b'))
  return size !== 14 || bold ? { ...(size !== 14 && { size }), ...(bold && { bold }) } : undefined
}

/** As many cells of a reference as had values saved beside them: those of pivot tables go on with totals. */
export function savedPart<T extends SheetRef | null>(ref: T, count: number): T {
  if (!ref || !(count > 0)) return ref
  const { r1, c1, r2, c2 } = ref
  if (c1 === c2) return { ...ref, r2: Math.min(r2, r1 + count - 1) }
  return r1 === r2 ? { ...ref, c2: Math.min(c2, c1 + count - 1) } : ref
}

/** What stands behind a chart: its colour, or nothing. */
interface Ground {
  isClear: boolean
  color: string | undefined
}

function groundOf(part: XmlNode): Ground {
  const look = kid(part, 'spPr')
  return { isClear: kid(look, 'noFill') !== undefined, color: kid(look, 'solidFill') && srgb(look) }
}

/** Gives what shines through in the plot the colour that it has over the ground. */
function settle(plot: XmlNode, groups: readonly XmlNode[], { isClear, color = '#ffffff' }: Ground): void {
  for (const group of isClear ? [] : groups) {
    // Areas behind each other let each other shine through anyway.
    if (!group.name.startsWith('area') || valOf(group, 'grouping') !== 'standard') setOn(color, group)
  }
  const look = kid(plot, 'spPr')
  if (look) setOn(color, look)
}

/** The colours around the series. */
function colorsAround(
  part: XmlNode,
  plot: XmlNode,
  { isClear, color }: Ground,
): Pick<Chart, 'background' | 'plotFill' | 'textColor'> {
  const look = kid(plot, 'spPr')
  const plotFill = (kid(look, 'solidFill') ?? kid(look, 'gradFill')) && srgb(look)
  const isColored = color !== undefined && color !== '#ffffff'
  // Over a white chart the usual grey of texts reads well.
  const textColor = isClear || isColored ? colorOfTexts(part) : undefined
  return {
    ...(isClear && { background: null }),
    ...(isColored && { background: color }),
    ...(plotFill && plotFill !== (color ?? '#ffffff') && { plotFill }),
    ...(textColor && { textColor }),
  }
}

function titlesOf(
  chart: XmlNode | undefined,
  plot: XmlNode,
  isSingle: boolean,
): Pick<Chart, 'title' | 'titleLook' | 'axisTitles'> {
  const title = kid(chart, 'title')
  const titleLook = titleLookOf(title)
  const axisTitles = axisTitlesOf(plot)
  const isAuto = isSingle && valOf(chart, 'autoTitleDeleted') === '0'
  return {
    title: title ? titleIn(title) || 'auto' : isAuto ? 'auto' : null,
    ...(titleLook && { titleLook }),
    ...(axisTitles && { axisTitles }),
  }
}

/** The place of the legend; series that it leaves out are marked. */
function legendOf(chart: XmlNode | undefined, series: readonly ChartSeries[]): LegendPlace {
  const legend = kid(chart, 'legend')
  for (const entry of kids(legend, 'legendEntry')) {
    const own = isOn(valOf(entry, 'delete')) ? series[Number(valOf(entry, 'idx'))] : undefined
    if (own) own.unlisted = true
  }
  return legend ? (LEGENDS.get(valOf(legend, 'legendPos') ?? '') ?? 'right') : 'none'
}

/** What only pies and doughnuts have. */
function roundOf(
  group: XmlNode,
  type: ChartType,
  series: readonly ChartSeries[],
): Pick<Chart, 'pointColors' | 'hole' | 'start'> {
  if (type !== 'pie' && type !== 'doughnut') return {}
  const pointColors = series.flatMap(own => own.pointColors ?? [])
  const hole = numberOf(group, 'holeSize') ?? 50
  const start = numberOf(group, 'firstSliceAng') ?? 0
  return {
    ...(pointColors.length > 0 && { pointColors }),
    ...(type === 'doughnut' && hole !== 50 && { hole: hole / 100 }),
    ...(start !== 0 && { start }),
  }
}

/** Whether the points of lines are marked, where the type doesn't say so. */
function markersIn(groups: readonly XmlNode[], type: ChartType): Pick<Chart, 'markers'> {
  const [first] = groups
  if (type === 'line') return { markers: hasMarkers(first!) }
  const isPlain =
    type === 'combo'
      ? !groups.some(group => group.name.startsWith('line') && hasMarkers(group))
      : type === 'scatter' && hasLines(first!) && !hasMarkers(first!)
  return isPlain ? { markers: false } : {}
}

function subOfCombo(series: readonly ChartSeries[]): string {
  if (series.some(({ axis }) => axis === 'secondary')) return 'colLineSec'
  return series[0]?.kind === 'area' ? 'areaCol' : 'colLine'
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
  const ground = groundOf(part)
  settle(plot, groups, ground)

  const type = isCombo ? 'combo' : typeOf(first)
  const dataLabels = dataLabelsOf(isCombo ? groups : [first])
  const isOfPivot = kid(part, 'pivotSource') !== undefined
  const whole: Whole = { type, dataLabels, isOfPivot }
  const series = isCombo ? combined(groups, plot, whole) : seriesIn(first, whole)
  // One whose PivotTable is still empty has no series yet.
  if (series.length === 0 && (isCombo || kid(first, 'ser'))) return null

  const showsHidden = isOff(valOf(chart, 'plotVisOnly')) || isOfPivot
  return {
    type,
    sub: isCombo ? subOfCombo(series) : subOf(first, type),
    series,
    ...titlesOf(chart, plot, series.length === 1),
    legend: legendOf(chart, series),
    dataLabels,
    ...markersIn(groups, type),
    ...roundOf(first, type, series),
    ...barsOf(groups, isCombo),
    ...colorsAround(part, plot, ground),
    ...(showsHidden && { hiddenCells: true }),
    ...readAxes(plot, groups, type, subOf(first, typeOf(first))),
  }
}
