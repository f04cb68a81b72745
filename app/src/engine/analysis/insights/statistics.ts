// Measures of order and of going together, for lists that hold odd values: ranks and medians bear them.

export type Pair = readonly [x: number, y: number]

/** The value below which a fraction of ascending numbers lies; NaN for none. */
export function quant(sorted: readonly number[], fraction: number): number {
  if (sorted.length === 0) return NaN
  const place = (sorted.length - 1) * fraction
  const low = Math.floor(place)
  const least = sorted[low]!
  return least + (sorted[Math.min(sorted.length - 1, low + 1)]! - least) * (place - low)
}

/** The place of each number in ascending order, from 1 on; equal ones share the mean of theirs. */
export function ranks(numbers: readonly number[]): number[] {
  const order = numbers.map((_, i) => i).sort((a, b) => numbers[a]! - numbers[b]!)
  const places = new Array<number>(numbers.length)
  for (let from = 0; from < order.length; ) {
    let to = from
    while (to + 1 < order.length && numbers[order[to + 1]!] === numbers[order[from]!]) to++
    for (let k = from; k <= to; k++) places[order[k]!] = (from + to) / 2 + 1
    from = to + 1
  }
  return places
}

const mean = (numbers: readonly number[]): number => numbers.reduce((sum, n) => sum + n, 0) / numbers.length

/** How well pairs lie on a straight line, from -1 to 1; 0 when one side never changes. */
export function pearson(pairs: readonly Pair[]): number {
  const [x0, y0] = [mean(pairs.map(([x]) => x)), mean(pairs.map(([, y]) => y))]
  let [both, xs, ys] = [0, 0, 0]
  for (const [x, y] of pairs) {
    both += (x - x0) * (y - y0)
    xs += (x - x0) ** 2
    ys += (y - y0) ** 2
  }
  return xs === 0 || ys === 0 ? 0 : both / Math.sqrt(xs * ys)
}

/** The same for the order of the pairs. */
export function spearman(pairs: readonly Pair[]): number {
  const ys = ranks(pairs.map(([, y]) => y))
  return pearson(ranks(pairs.map(([x]) => x)).map((x, i) => [x, ys[i]!] as const))
}

/** Values of a series that its slope is taken from: there are as many slopes as pairs of values. */
const MOST_FOR_SLOPE = 1000

/** The median of the slopes between any two values of a series; long ones are thinned out evenly. */
export function medianSlope(series: readonly number[]): number {
  const step = Math.ceil(series.length / MOST_FOR_SLOPE)
  const slopes: number[] = []
  for (let i = 0; i < series.length; i += step) {
    for (let j = i + step; j < series.length; j += step) slopes.push((series[j]! - series[i]!) / (j - i))
  }
  return slopes.length === 0
    ? 0
    : quant(
        slopes.sort((a, b) => a - b),
        0.5,
      )
}
