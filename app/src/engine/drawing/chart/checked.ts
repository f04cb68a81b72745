// A chart record with every field usable. Records come from any file and any version of the program, so
// painting, menus and dialogs ask here instead of looking at the record's own fields.
import { isColor } from '../../core/colors.ts'
import { MAX_ROWS } from '../../core/index.ts'
import type { Theme } from '../../styles/themes.ts'
import type { SheetRef } from '../../types.ts'
import { isIndex } from '../../workbook/plain-data.ts'
import type { Chart, ChartBins, ChartSeries, ChartType, LegendPlace, MarkerShape, OwnValues } from '../records.ts'
import { type AxesRules, axesOf, hasSecondAxis } from './checked-axes.ts'
import { canHaveErrorBars, type ErrorBars, errorBarsOf } from './checked-errors.ts'
import { type NamedSlice, sliceColors } from './checked-looks.ts'
import { checkedRef, checkedValues, isObject } from './checked-references.ts'
import { canHaveTrends, type Trend, trendsOf } from './checked-trends.ts'
import { type LabelRules, labelRules } from './label-text.ts'
import { paletteColors } from './palettes.ts'
import { CX_TYPES, isChartType } from './variants.ts'

export type SeriesKind = 'column' | 'line' | 'area'

export interface CheckedSeries {
  /** Position in the record's list. */
  readonly place: number
  /** Cells that hold the name, or the name itself. */
  readonly name: SheetRef | string | null
  readonly cat: SheetRef | OwnValues | null
  readonly val: SheetRef | OwnValues | null
  readonly color: string
  readonly kind: SeriesKind
  readonly secondary: boolean
  readonly labels: LabelRules
  /** How far each slice of a pie stands off its middle, in parts of the radius. */
  explosionOf(point: number): number
  readonly isSmooth: boolean
  /** Width of the outline of bars and areas without a fill; null where they have one. */
  readonly outline: number | null
  /** In pixels; null for the usual one. */
  readonly lineWidth: number | null
  readonly dash: readonly number[] | undefined
  readonly marker: { readonly shape?: MarkerShape | undefined; readonly size?: number | undefined }
  readonly isUnlisted: boolean
  /** Colours of single bars. */
  readonly pointColors: readonly (string | null | undefined)[]
  /** None where the chart can't show any. */
  readonly trends: readonly Trend[]
  readonly errorBars: readonly ErrorBars[]
}

export interface CheckedChart {
  readonly type: ChartType
  readonly sub: string
  /** Points of lines are marked. */
  readonly markers: boolean
  readonly title: string | SheetRef | null
  /** The title is made from the names of the series. */
  readonly autoTitle: boolean
  /** In pixels; null for the usual one. */
  readonly titleSize: number | null
  readonly isTitleBold: boolean
  readonly legend: LegendPlace
  /** Of doughnuts, in parts of the radius. */
  readonly hole: number
  /** Where the first slice begins, in parts of a turn. */
  readonly start: number
  readonly labels: 'none' | 'value' | 'percent'
  readonly xTitle: string | SheetRef
  readonly yTitle: string | SheetRef
  /** Colours that points and series without a colour of their own take in turn. */
  readonly colors: readonly string[]
  /** The colours of all slices of a pie, in their order. */
  sliceColors(slices: readonly NamedSlice[]): string[]
  readonly series: readonly CheckedSeries[]
  readonly axes: AxesRules
  /** How the columns of a combination stand, the room between groups of bars, and how far those of one overlap. */
  readonly stacked: 'none' | 'stacked' | 'percent'
  readonly gap: number
  readonly overlap: number
  readonly isClear: boolean
  /** Colour behind the points; null for that of the chart. */
  readonly plotFill: string | null
  readonly showsHidden: boolean
  readonly bins: ChartBins
  readonly inclusiveQuartiles: boolean
  readonly showMean: boolean
  readonly totals: readonly number[] | null
  /** Colours of a waterfall's bars. */
  readonly up: string
  readonly down: string
  readonly total: string
}

const text = (value: unknown): string => (typeof value === 'string' ? value.trim() : '')
const between = (least: number, value: number, most: number): number => Math.min(most, Math.max(least, value))
const limit = (value: unknown): number | undefined =>
  typeof value === 'number' && Number.isFinite(value) ? value : undefined

/** A text, or the cell that has it. */
const checkedText = (data: unknown): string | SheetRef => checkedRef(data) ?? text(data)

function checkedName(name: unknown): SheetRef | string | null {
  if (isObject(name) && typeof name.text === 'string') return name.text
  return checkedRef(name)
}

const KINDS: readonly unknown[] = ['column', 'line', 'area']
const isKind = (kind: unknown): kind is SeriesKind => KINDS.includes(kind)

/** Place in the palette of a series' colour. */
export const shadeOf = ({ shade }: ChartSeries, place: number): number => (isIndex(shade, MOST_SHADES) ? shade : place)
const MOST_SHADES = 10_000

/** How a series is drawn: in a combination by its own kind, else as the chart's type says. */
function kindOf(type: ChartType, series: ChartSeries, place: number): SeriesKind {
  if (type === 'combo') return isKind(series.kind) ? series.kind : place === 0 ? 'column' : 'line'
  return type === 'line' || type === 'area' ? type : 'column'
}

const LEGENDS: readonly unknown[] = ['right', 'bottom', 'top', 'left', 'none']
const isLegend = (place: unknown): place is LegendPlace => LEGENDS.includes(place)

/** Where a chart's legend stands. Without a word on it, types that came later have none. */
export const legendOf = ({ type, legend }: Pick<Chart, 'type' | 'legend'>): LegendPlace =>
  isLegend(legend) ? legend : CX_TYPES.includes(type) ? 'none' : 'bottom'

export const isPie = (type: ChartType): boolean => type === 'pie' || type === 'doughnut'

/** What the labels beside the points say. */
export function labelsOf({ type, dataLabels }: Pick<Chart, 'type' | 'dataLabels'>): CheckedChart['labels'] {
  if (!dataLabels) return 'none'
  return isPie(type) && dataLabels !== 'value' ? 'percent' : 'value'
}

function checkedBins(bins: unknown): ChartBins {
  if (!isObject(bins)) return {}
  const { count, width, underflow, overflow } = bins
  const checked: ChartBins = {}
  if (limit(count)) checked.count = Math.min(1000, Math.max(1, Math.round(limit(count)!)))
  if (limit(width) && limit(width)! > 0) checked.width = limit(width)!
  if (limit(underflow) !== undefined) checked.underflow = limit(underflow)!
  if (limit(overflow) !== undefined) checked.overflow = limit(overflow)!
  return checked
}

/** The colour of what isn't painted. */
export const CLEAR = 'transparent'
/** The widest line, in pixels. */
const WIDEST = 20
const SHAPES: readonly unknown[] = ['square', 'diamond', 'triangle', 'cross'] satisfies MarkerShape[]

/** At most as large as files can say, in pixels. */
const LARGEST_MARKER = 96

function checkedMarker(marker: unknown): CheckedSeries['marker'] {
  if (!isObject(marker)) return {}
  const size = limit(marker['size'])
  return {
    ...(SHAPES.includes(marker['shape']) && { shape: marker['shape'] as MarkerShape }),
    ...(size !== undefined && { size: between(1, size, LARGEST_MARKER) }),
  }
}

/** Lengths of dashes and gaps by their names; the ends of lines are round. */
const DASHES: Readonly<Record<string, readonly number[]>> = { dots: [0.1, 4], dashes: [6, 6] }
/** Room between two groups of bars, in widths of a bar. */
const USUAL_GAP = 1.5

const checkedColors = (colors: unknown): (string | null)[] =>
  Array.isArray(colors) ? Array.from(colors, color => (isColor(color) ? color : null)) : []

/** Slices farther out than this many times the radius would leave no room for the pie. */
const FARTHEST = 4

function explosionsOf({ explosion, pointExplosions }: ChartSeries): (point: number) => number {
  const single: readonly unknown[] = Array.isArray(pointExplosions) ? pointExplosions : []
  return point => Math.min(FARTHEST, Math.max(0, limit(single[point]) ?? limit(explosion) ?? 0))
}

/** Whether a sheet's record is usable as a chart of a type that this program knows. */
export function asChart(record: Chart): Chart {
  return { ...record, type: isChartType(record.type) ? record.type : 'column' }
}

/** The record of a chart with usable values in every field, in the colours of a theme. */
export function checkedChart(record: Chart, theme: Theme): CheckedChart {
  const chart = asChart(record)
  const { type, title } = chart
  const colors = paletteColors(text(chart.palette) || undefined, theme)
  const colorAt = (i: number): string => colors[i % colors.length]!
  const own = (color: unknown, i: number): string => (isColor(color) ? color : colorAt(i))
  const titles = isObject(chart.axisTitles) ? chart.axisTitles : {}
  const list = Array.isArray(chart.series) ? chart.series.filter(isObject) : []
  const hasSecond = hasSecondAxis({ type, series: list })
  return {
    type,
    sub: text(chart.sub),
    markers: chart.markers !== false,
    title: title === 'auto' ? null : checkedText(title) || null,
    autoTitle: title === 'auto',
    titleSize: limit(chart.titleLook?.size) === undefined ? null : between(6, chart.titleLook!.size!, 40) / 0.75,
    isTitleBold: chart.titleLook?.bold === true,
    legend: legendOf(chart),
    hole: between(0.1, limit(chart.hole) ?? 0.5, 0.9),
    start: between(0, limit(chart.start) ?? 0, 360) / 360,
    labels: labelsOf(chart),
    xTitle: checkedText(titles.x),
    yTitle: checkedText(titles.y),
    colors,
    sliceColors: slices => sliceColors(chart, colors, slices),
    series: list.map((series: ChartSeries, place) => ({
      place,
      name: checkedName(series.name),
      cat: checkedRef(series.cat) ?? checkedValues(series.ownCat),
      val: checkedRef(series.val) ?? checkedValues(series.ownVal),
      color: series.clear === true ? CLEAR : own(series.color, shadeOf(series, place)),
      labels: labelRules(series),
      explosionOf: explosionsOf(series),
      isSmooth: series.smooth === true,
      outline: limit(series.outline) === undefined ? null : between(0.5, series.outline!, WIDEST),
      lineWidth: limit(series.lineWidth) === undefined ? null : between(0, series.lineWidth!, WIDEST),
      dash: typeof series.dash === 'string' ? DASHES[series.dash] : undefined,
      marker: checkedMarker(series.marker),
      isUnlisted: series.unlisted === true,
      pointColors: checkedColors(series.pointColors),
      kind: kindOf(type, series, place),
      secondary: hasSecond && series.axis === 'secondary',
      trends: canHaveTrends(chart, kindOf(type, series, place)) ? trendsOf(series) : [],
      errorBars: canHaveErrorBars(chart) ? errorBarsOf(series, type) : [],
    })),
    axes: axesOf(chart),
    stacked: chart.stacked === 'stacked' || chart.stacked === 'percent' ? chart.stacked : 'none',
    gap: Math.min(5, Math.max(0, limit(chart.gap) ?? USUAL_GAP)),
    overlap: Math.min(1, Math.max(-1, limit(chart.overlap) ?? 0)),
    isClear: chart.background === null,
    plotFill: isColor(chart.plotFill) ? chart.plotFill : null,
    showsHidden: chart.hiddenCells === true,
    bins: checkedBins(chart.bins),
    inclusiveQuartiles: chart.quartile === 'inclusive',
    showMean: chart.showMean !== false,
    totals: Array.isArray(chart.totals) ? chart.totals.filter(at => isIndex(at, MAX_ROWS)) : null,
    up: own(chart.upColor, 0),
    down: own(chart.downColor, 1),
    total: own(chart.totalColor, 2),
  }
}
