// The five numbers of a box: quartiles, and how far the values reach beyond them.

export interface BoxNumbers {
  readonly low: number
  readonly q1: number
  readonly median: number
  readonly q3: number
  readonly high: number
  readonly mean: number
  /** Values farther from the box than one and a half times its height. */
  readonly outliers: readonly number[]
}

/** The value at a part of a sorted list; between two values in proportion. */
function quantile(sorted: Float64Array, part: number, inclusive: boolean): number {
  const n = sorted.length
  const at = inclusive ? part * (n - 1) : part * (n + 1) - 1
  const low = Math.min(n - 1, Math.max(0, Math.floor(at)))
  const high = Math.min(n - 1, low + 1)
  const beyond = Math.min(1, Math.max(0, at - low))
  return sorted[low]! + (sorted[high]! - sorted[low]!) * beyond
}

/** The box of some values, blanks left out; null when there are none. */
export function boxNumbers(values: Float64Array, inclusive: boolean): BoxNumbers | null {
  const sorted = values.filter(value => !Number.isNaN(value)).sort()
  if (sorted.length === 0) return null
  const [q1, median, q3] = [0.25, 0.5, 0.75].map(part => quantile(sorted, part, inclusive)) as [number, number, number]
  const reach = 1.5 * (q3 - q1)
  const within = sorted.filter(value => value >= q1 - reach && value <= q3 + reach)
  return {
    low: Math.min(within[0] ?? q1, q1),
    q1,
    median,
    q3,
    high: Math.max(within.at(-1) ?? q3, q3),
    mean: sorted.reduce((sum, value) => sum + value, 0) / sorted.length,
    outliers: Array.from(sorted.filter(value => value < q1 - reach || value > q3 + reach)),
  }
}
