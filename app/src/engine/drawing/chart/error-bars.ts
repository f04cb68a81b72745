// Error bars: how far they reach from each point, and the lines that show it.
import type { ErrorBars } from './checked-errors.ts'
import type { SeriesData } from './data.ts'
import type { Sketch } from './frame.ts'
import type { Box, Part } from './scene.ts'
import type { Layer } from './stacks.ts'

/** Error bars whose custom lengths have been read. */
export type ReadErrorBars = ErrorBars<Float64Array>

/** Ends of the bars at each point; NaN where there is none. */
export interface ErrorEnds {
  readonly bars: ReadErrorBars
  readonly low: Float64Array
  readonly high: Float64Array
}

/** The error bars of one of the series that are drawn in a layer. */
export interface SeriesErrors {
  readonly layer: Layer
  readonly k: number
  readonly series: SeriesData
  readonly ends: ErrorEnds
}

/** Pixels of the lines across the ends, and of the lines themselves. */
const CAP = 7
const WIDTH = 1
/** From this many on, bars that share a pixel are drawn as one. */
const MANY = 400

/** The standard deviation of a sample, and how many numbers it has. */
function deviation(values: Float64Array): { deviation: number; count: number } {
  let [count, mean, squares] = [0, 0, 0]
  for (const value of values) {
    if (Number.isNaN(value)) continue
    count++
    const off = value - mean
    mean += off / count
    squares += off * (value - mean)
  }
  return { deviation: count > 1 ? Math.sqrt(squares / (count - 1)) : 0, count }
}

/** Lengths of the bars on one side of the numbers. */
function lengthsOf(bars: ReadErrorBars, values: Float64Array, custom: Float64Array | null): (i: number) => number {
  const { amount, value } = bars
  switch (amount) {
    case 'percentage':
      return i => (Math.abs(values[i]!) * value) / 100
    case 'fixed':
      return () => value
    case 'custom':
      // One length is for all points.
      return i => Math.abs(custom?.[custom.length === 1 ? 0 : i] ?? 0) || 0
    default: {
      const spread = deviation(values)
      const length =
        amount === 'standardError' ? spread.deviation / Math.sqrt(spread.count || 1) : spread.deviation * value
      // The squares of very large numbers are beyond counting.
      return () => (Number.isFinite(length) ? length : 0)
    }
  }
}

/** Where the bars around `values` end; they stand at `tops` where the series is drawn on top of others. */
export function errorEnds(
  bars: ReadErrorBars,
  values: Float64Array,
  tops = values,
  bases: Float64Array | null = null,
): ErrorEnds {
  const plus = lengthsOf(bars, values, bars.plus)
  const minus = lengthsOf(bars, values, bars.minus)
  const low = new Float64Array(values.length)
  const high = new Float64Array(values.length)
  for (let i = 0; i < values.length; i++) {
    const [top, value] = [tops[i]!, values[i]!]
    // Shares of a whole are smaller than the numbers themselves.
    const part = bases && value !== 0 ? (top - bases[i]!) / value : 1
    const isShown = !Number.isNaN(value) && Number.isFinite(part)
    low[i] = isShown ? top - (bars.down ? minus(i) * part : 0) : Number.NaN
    high[i] = isShown ? top + (bars.up ? plus(i) * part : 0) : Number.NaN
  }
  return { bars, low, high }
}

/** The error bars along the values of all series in some layers. */
export const errorsIn = (layers: readonly Layer[]): SeriesErrors[] =>
  layers.flatMap(layer =>
    layer.stacked.flatMap(({ series, tops, bases }, k) =>
      series.errorBars.map(bars => ({ layer, k, series, ends: errorEnds(bars, series.values, tops, bases) })),
    ),
  )

interface Stem {
  readonly i: number
  readonly at: number
  from: number
  to: number
}

/**
 * Draws error bars. `at` gives the pixel where the bar of a point stands, and `along` that of a number on the axis
 * beside which it runs; `isLevel` ones run to the right. What would lie outside of the plot is left out.
 */
export function addErrorBars(
  { marks, look }: Sketch,
  { bars, low, high }: ErrorEnds,
  of: Part,
  plot: Box,
  place: { at(i: number): number; along(value: number): number; isLevel: boolean; room: number },
): void {
  const { isLevel, at, along, room } = place
  const [first, last] = isLevel ? [plot.x, plot.x + plot.w] : [plot.y, plot.y + plot.h]
  const [start, end] = isLevel ? [plot.y, plot.y + plot.h] : [plot.x, plot.x + plot.w]
  const stems = new Map<number, Stem>()
  /** Larger numbers lie at larger pixels. */
  let grows = isLevel
  for (let i = 0; i < low.length; i++) {
    const where = at(i)
    const ends = [along(low[i]!), along(high[i]!)]
    const [from, to] = [Math.min(...ends), Math.max(...ends)]
    if (!(from < to && to >= first && from <= last && where >= start - 0.5 && where <= end + 0.5)) continue
    grows = ends[1]! >= ends[0]!
    const key = low.length > MANY ? Math.round(where) : i
    const known = stems.get(key)
    if (!known) stems.set(key, { i, at: where, from, to })
    else {
      known.from = Math.min(known.from, from)
      known.to = Math.max(known.to, to)
    }
  }
  const half = Math.min(CAP, room) / 2
  const line = (mark: Part, x1: number, y1: number, x2: number, y2: number): void => {
    const points = isLevel ? [y1, x1, y2, x2] : [x1, y1, x2, y2]
    marks.push({ t: 'path', points, line: look.text, width: WIDTH, of: mark })
  }
  for (const { i, at: where, from, to } of stems.values()) {
    const own = { ...of, point: i }
    line(own, where, Math.max(first, from), where, Math.min(last, to))
    if (!bars.caps || half < 1) continue
    // An end beyond the plot has no line across it, nor has the side without a bar.
    const [lower, upper] = grows ? [bars.down, bars.up] : [bars.up, bars.down]
    if (lower && from >= first) line(own, where - half, from, where + half, from)
    if (upper && to <= last) line(own, where - half, to, where + half, to)
  }
}
