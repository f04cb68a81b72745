// Trend lines in a chart: how far they reach, where they run, and a free place for their equations.
import { mix } from '../../core/colors.ts'
import type { TrendKind } from '../records.ts'
import { TREND_KINDS, TREND_NAMES, type Trend } from './checked-trends.ts'
import { type ChartData, type SeriesData, xValues } from './data.ts'
import { type LegendEntry, type Sketch, TREND_LINE } from './frame.ts'
import { freePlace } from './free-place.ts'
import { type Box, LINE_HEIGHT, type Look, type Mark, type Part, TEXT } from './scene.ts'
import type { Extent } from './stacks.ts'
import { canFit, fitTrend, movingAverage, type TrendFit } from './trend-fit.ts'

export interface TrendLine {
  readonly series: SeriesData
  readonly trend: Trend
  readonly of: Part
  /** A fitted line, with the X values between which it runs. */
  readonly fit: TrendFit | null
  readonly from: number
  readonly to: number
  /** Means at the points themselves, for a moving average. */
  readonly means: Float64Array | null
}

/** Places at which a curve is drawn, and those at which its height is looked at before. */
const CORNERS = 160
/** Width of the bright edges of a line. */
const EDGE = 1.5
/** Part of the colour of titles in a line over points of its own colour. */
const STRONGER = 0.75
/** More points than this are a crowd: they can't be told apart. */
const CROWD = 120
/** A curve makes its axis longer by at most this many times the height of the points. */
const BEYOND = 1

/** What a trend line is called, such as "Linear (Sales)". */
const trendName = ({ kind, name }: Trend, series: string): string => name || `${TREND_NAMES[kind]} (${series})`

function spanOf(xs: Float64Array, values: Float64Array): Extent {
  const span = { low: Number.POSITIVE_INFINITY, high: Number.NEGATIVE_INFINITY }
  for (let i = 0; i < values.length; i++) {
    const x = xs[i]!
    if (Number.isNaN(values[i]!) || !Number.isFinite(x)) continue
    if (x < span.low) span.low = x
    if (x > span.high) span.high = x
  }
  return span
}

function whatItSays(trend: Trend, fit: TrendFit | null, series: string): string {
  const name = trendName(trend, series)
  return fit ? `${name}\n${fit.equation.join(' ')}\n${rSquaredText(fit)}` : name
}
const rSquaredText = ({ rSquared }: TrendFit): string => `R² = ${Number(rSquared.toFixed(4))}`

/** Moving averages at the points, each over those before it: lists often begin with the newest. */
function meansAt(values: Float64Array, period: number, order: Int32Array | null): Float64Array {
  if (!order) return movingAverage(values, period)
  const places = order.filter(i => i < values.length)
  const sorted = movingAverage(
    Float64Array.from(places, i => values[i]!),
    period,
  )
  const means = new Float64Array(values.length).fill(Number.NaN)
  for (const [rank, i] of places.entries()) means[i] = sorted[rank]!
  return means
}

/** The points from the last to the first, when their X values never rise, but fall; else null. */
export function backwards(xs: Float64Array): Int32Array | null {
  const falls = xs.at(-1)! < xs[0]! && xs.every((x, i) => i === 0 || x <= xs[i - 1]!)
  return falls ? Int32Array.from(xs, (_, i) => xs.length - 1 - i) : null
}

/**
 * The trend lines of series whose points have the X values that `xOf` gives; `unit` is the length of a period.
 * `orderOf` gives the points from the first to the last where that isn't the order of their cells.
 */
export function trendLines(
  list: readonly SeriesData[],
  xOf: (series: SeriesData) => Float64Array,
  orderOf: (xs: Float64Array) => Int32Array | null,
  unit = 1,
): TrendLine[] {
  return list.flatMap(series => {
    if (series.trends.length === 0) return []
    const xs = xOf(series)
    const { low, high } = spanOf(xs, series.values)
    return series.trends.flatMap((trend, point): TrendLine[] => {
      const isMean = trend.kind === 'movingAverage'
      const fit = isMean ? null : fitTrend(trend, xs, series.values)
      if (!isMean && !fit) return []
      const of: Part = { kind: 'trend', series: series.place, point, says: whatItSays(trend, fit, series.name) }
      const means = isMean ? meansAt(series.values, trend.period, orderOf(xs)) : null
      const [from, to] = [low - trend.backward * unit, high + trend.forward * unit]
      return [{ series, trend, of, fit, from, to, means }]
    })
  })
}

/** X and height of a line along its way. */
function corners({ fit, from, to, trend }: TrendLine): [x: number, y: number][] {
  const steps = trend.kind === 'linear' ? 1 : CORNERS
  return Array.from({ length: steps + 1 }, (_, i) => {
    const x = from + ((to - from) * i) / steps
    return [x, fit!.at(x)]
  })
}

/** What an axis must span to show trend lines too, as far as they don't leave the points far behind. */
export function withTrends({ low, high }: Extent, lines: readonly TrendLine[]): Extent {
  const most = (high - low || Math.abs(high)) * BEYOND
  const heights = lines.filter(({ fit }) => fit).flatMap(line => corners(line).map(([, y]) => y))
  const known = heights.filter(Number.isFinite)
  return {
    low: Math.max(low - most, Math.min(low, ...known)),
    high: Math.min(high + most, Math.max(high, ...known)),
  }
}

/** Whether a line of its series' colour can't be seen over a mark: over columns and areas. */
const isFilled = (mark: Mark): boolean =>
  mark.of?.kind === 'series' && (mark.t === 'box' || mark.t === 'path') && !!mark.fill

/**
 * How the trend lines of a series are drawn: dotted in its colour. Over a crowd of points that would not
 * be seen, and bright edges would cover these: there the line has a stronger colour, and runs on where
 * the points are dots themselves.
 */
function lineFor({ type, sub }: ChartData['chart'], { values, kind, color }: SeriesData, { title }: Look) {
  const areDots = type === 'scatter' && sub !== 'lines'
  if (values.length <= CROWD || (type !== 'scatter' && kind !== 'line')) return { ...TREND_LINE, line: color }
  const line = mix(color, title, STRONGER)
  return areDots ? { width: TREND_LINE.width, line } : { ...TREND_LINE, line }
}

/** Draws trend lines; `place` gives the pixel of an X and a height, and `pathOf` those of means at the points. */
export function addTrendLines(
  { marks, look }: Sketch,
  chart: ChartData['chart'],
  lines: readonly TrendLine[],
  plot: Box,
  place: (x: number, y: number, series: SeriesData) => readonly [number, number],
  pathOf: (means: Float64Array, series: SeriesData) => ArrayLike<number>,
): void {
  if (lines.length === 0) return
  const needsEdges = marks.some(isFilled)
  for (const line of lines) {
    const { series, of, means } = line
    const points = means ? pathOf(means, series) : corners(line).flatMap(([x, y]) => place(x, y, series))
    const path = { t: 'path', points, ...lineFor(chart, series, look), within: plot, of } as const
    // Single points stay whole under a line without edges.
    if (needsEdges) marks.push({ ...path, line: look.area, width: TREND_LINE.width + 2 * EDGE })
    marks.push(path)
  }
}

/** The lines of text beside a trend line, no wider than a width where it can be helped. */
function textsBeside({ trend, fit }: TrendLine, width: number, { measure }: Sketch): string[] {
  const texts: string[] = []
  if (!fit) return texts
  for (const part of trend.equation ? fit.equation : []) {
    const longer = texts.length > 0 ? `${texts.at(-1)} ${part}` : part
    if (texts.length > 0 && measure(longer, TEXT) <= width) texts[texts.length - 1] = longer
    else texts.push(part)
  }
  return trend.rSquared ? [...texts, rSquaredText(fit)] : texts
}

/** Writes equations where nothing else stands, as near to the ends of their lines as there is room. */
export function addEquations(
  sketch: Sketch,
  lines: readonly TrendLine[],
  plot: Box,
  place: (x: number, y: number, series: SeriesData) => readonly [number, number],
): void {
  const { marks, measure, look } = sketch
  const written = lines.filter(({ fit, trend }) => fit && (trend.equation || trend.rSquared))
  for (const line of written) {
    const { series, fit, of, to } = line
    const texts = textsBeside(line, Math.max(120, plot.w * 0.5), sketch)
    if (!fit) continue
    // Several are told apart by the colours of their lines.
    const color = written.length > 1 ? series.color : look.text
    const w = Math.max(...texts.map(text => measure(text, TEXT)))
    const h = texts.length * TEXT * LINE_HEIGHT
    const [x, y] = place(to, fit.at(to), series)
    const box = freePlace(marks, plot, w, h, x, y)
    if (!box) continue
    for (const [i, text] of texts.entries()) {
      const at = { x: box.x + w / 2, y: box.y + TEXT * LINE_HEIGHT * (i + 0.5) }
      marks.push({ t: 'text', text, ...at, size: TEXT, color, align: 'center', halo: look.area, of })
    }
  }
}

/** The kinds of trend lines that the numbers of a series allow. */
export function fittingTrends({ chart, series }: ChartData, place: number): readonly TrendKind[] {
  const own = series.find(one => one.place === place)
  if (!own) return []
  const xs = chart.type === 'scatter' ? xValues(own) : new Float64Array(0)
  return TREND_KINDS.filter(kind => canFit(kind, xs, own.values))
}

/** The entries of trend lines in a legend. */
export function trendEntries(data: ChartData, look: Look): LegendEntry[] {
  return data.series.flatMap(series => {
    const { trends, name, place } = series
    const { line: color, ...own } = lineFor(data.chart, series, look)
    const fitting = trends.length > 0 ? fittingTrends(data, place) : []
    return trends.flatMap((trend, point): LegendEntry[] => {
      const of = { kind: 'trend', series: place, point } as const
      return fitting.includes(trend.kind)
        ? [{ text: trendName(trend, name), color, sign: 'dash' in own ? 'dashed' : 'line', of }]
        : []
    })
  })
}
