// Values counted in bins: what histograms show.

import type { ChartBins } from '../records.ts'
import { axisNumbers } from './axis-numbers.ts'
import { shortText } from './label-text.ts'
import { niceStep } from './ticks.ts'

export interface Bin {
  readonly name: string
  /** The same with rounded numbers, where these still tell it from its neighbours. */
  readonly short?: string
  readonly count: number
}

const MOST_BINS = 1000
/** Bins that still have names, when their width is left to the chart. */
const USUAL_MOST = 24

/** Width of bins that shows the shape of values, after their spread and their number. */
function usualWidth(values: Float64Array, low: number, high: number): number {
  const count = values.length
  const mean = values.reduce((sum, value) => sum + value, 0) / count
  const variance = values.reduce((sum, value) => sum + (value - mean) ** 2, 0) / Math.max(1, count - 1)
  const scott = 3.49 * Math.sqrt(variance) * count ** (-1 / 3)
  // Bins of 7 or 1.83 read badly: the nearest step that people count in.
  return niceStep(Math.max(scott * 0.75, (high - low) / USUAL_MOST), values.every(Number.isInteger))
}

/** The values sorted into bins, each closed at its upper end; the first also holds its lower one. */
export function binned(all: Float64Array, { count, width, underflow, overflow }: ChartBins, format?: string): Bin[] {
  const values = all.filter(value => !Number.isNaN(value))
  if (values.length === 0) return []
  const least = values.reduce((a, b) => Math.min(a, b))
  const most = values.reduce((a, b) => Math.max(a, b))
  const low = underflow ?? least
  const high = Math.max(low, overflow ?? most)
  let step = count ? (high - low) / count : (width ?? usualWidth(values, low, high))
  if (!(step > 0)) step = 1
  step = Math.max(step, (high - low) / MOST_BINS)
  // Bins with a round width begin at a multiple of it.
  const start = count || underflow !== undefined ? low : Math.floor(low / step + 1e-9) * step
  const bins = Math.max(1, Math.ceil((high - start) / step - 1e-9))
  const counts = new Array<number>(bins).fill(0)
  let below = 0
  let above = 0
  for (const value of values) {
    if (underflow !== undefined && value <= underflow) below++
    else if (overflow !== undefined && value > overflow) above++
    else counts[Math.min(bins - 1, Math.max(0, Math.ceil((value - start) / step - 1e-9) - 1))]!++
  }
  const edges = Array.from({ length: bins + 1 }, (_, i) =>
    Math.min(start + i * step, overflow ?? Number.POSITIVE_INFINITY),
  )
  const fineness = count ? niceStep(step / 100) : step
  const texts = axisNumbers(
    edges.map(edge => Number(edge.toPrecision(12))),
    fineness,
    format,
  )
  const rounded = edges.map(edge => shortText(edge, format))
  const isExact = edges.every((edge, i) => i === 0 || rounded[i] !== rounded[i - 1])
  const bin = (say: (texts: readonly string[]) => string, count: number): Bin => ({
    name: say(texts),
    ...(isExact && { short: say(rounded) }),
    count,
  })
  const named = counts.map((inBin, i) => bin(all => `${all[i]}–${all[i + 1]}`, inBin))
  if (underflow !== undefined) named.unshift(bin(all => `≤ ${all[0]}`, below))
  if (overflow !== undefined) named.push(bin(all => `> ${all.at(-1)}`, above))
  return named
}
