// Tools that describe groups of numbers: how they vary together, their statistics, and the rank of each number.
import { ERR } from '../../core/index.ts'
import { type DataShape, groupsOf, type InputData } from './inputs.ts'
import {
  checkConfidence,
  correl,
  covP,
  ifNumber,
  kurt,
  mean,
  median,
  mode,
  num,
  pctLabel,
  type Result,
  skew,
  squaredDeviations,
  sum,
  tCrit2,
  varS,
} from './measures.ts'
import { bad, CLOSING, HEADER, HEADER_LINE, Out, TOO_LARGE } from './out.ts'

const MOST_PAIRS = 1_000_000

/** A value for each pair of groups, from the rows in which both have a number. */
function matrixTool(
  data: InputData,
  shape: DataShape,
  measure: (x: number[], y: number[], isSame: boolean) => Result,
): Out {
  const groups = groupsOf(data, shape)
  const k = groups.length
  if ((k * (k + 1)) / 2 > MOST_PAIRS) bad(TOO_LARGE)
  const out = new Out()
  groups.forEach(({ label, raw }, i) => {
    out.set(0, 1 + i, label)
    out.set(1 + i, 0, label)
    for (let j = 0; j <= i; j++) {
      const other = groups[j]!.raw
      const x: number[] = []
      const y: number[] = []
      for (let n = 0; n < raw.length; n++) {
        const a = raw[n]
        const b = other[n]
        if (typeof a !== 'number' || typeof b !== 'number') continue
        x.push(a)
        y.push(b)
      }
      out.set(1 + i, 1 + j, x.length < 2 ? ERR.DIV0 : measure(x, y, i === j))
    }
  })
  out.table(0, 0, k, k)
  return out
}

export const correlation = (data: InputData, shape: DataShape): Out =>
  matrixTool(data, shape, (x, y, isSame) => (isSame ? 1 : correl(x, y)))

export const covariance = (data: InputData, shape: DataShape): Out => matrixTool(data, shape, covP)

export interface DescriptiveOptions extends DataShape {
  /** Absent means yes. */
  summary?: boolean
  /** Confidence level of the mean, 0.95 for 95%. */
  conf?: number
  kLargest?: number
  kSmallest?: number
}

export function descriptive(data: InputData, options: DescriptiveOptions): Out {
  const { summary = true, conf, kLargest, kSmallest } = options
  if (!summary && conf === undefined && kLargest === undefined && kSmallest === undefined) {
    bad('Please choose at least one of Summary statistics, Confidence Level for Mean, Kth Largest or Kth Smallest.')
  }
  const groups = groupsOf(data, options, '')
  if (conf !== undefined) checkConfidence(conf)

  const out = new Out()
  groups.forEach(({ label, values, format }, g) => {
    const c = 2 * g
    const n = values.length
    const sorted = Float64Array.from(values).sort()
    const low = sorted[0] ?? 0
    const high = sorted[n - 1] ?? 0
    const deviation: Result = n > 1 ? num(Math.sqrt(squaredDeviations(values) / (n - 1))) : ERR.DIV0
    const error = ifNumber(deviation, s => s / Math.sqrt(n))
    /** The k-th number in order. */
    const at = (k: number, i: number): Result => (k >= 1 && k <= n ? sorted[i]! : ERR.NUM)

    let r = 2
    const line = (name: string, value: Result): void => out.row(r++, c, [name, value])
    /** A statistic that is itself a date where the data are dates. */
    const like = (name: string, value: Result): void => {
      out.like(r, c + 1, format)
      line(name, value)
    }
    out.set(0, c, label)
    out.style(0, c, HEADER)
    out.style(0, c + 1, HEADER_LINE)
    if (summary) {
      like('Mean', n ? num(mean(values)) : ERR.DIV0)
      line('Standard Error', error)
      like('Median', n ? median(Array.from(sorted)) : ERR.NUM)
      like('Mode', mode(values))
      line('Standard Deviation', deviation)
      line('Sample Variance', varS(values))
      line('Kurtosis', kurt(values))
      line('Skewness', skew(values))
      line('Range', num(high - low))
      like('Minimum', low)
      like('Maximum', high)
      line('Sum', num(sum(values)))
      line('Count', n)
    }
    if (kLargest !== undefined) {
      const k = Math.trunc(kLargest)
      like(`Largest(${k})`, at(k, n - k))
    }
    if (kSmallest !== undefined) {
      const k = Math.trunc(kSmallest)
      like(`Smallest(${k})`, at(k, k - 1))
    }
    if (conf !== undefined) {
      line(
        `Confidence Level(${pctLabel(conf)})`,
        ifNumber(error, e => num(tCrit2(1 - conf, n - 1) * e)),
      )
    }
    out.style(r - 1, c, CLOSING)
    out.style(r - 1, c + 1, CLOSING)
  })
  return out
}

export function rankPercentile(data: InputData, shape: DataShape): Out {
  const out = new Out()
  groupsOf(data, shape, '').forEach(({ label, values, format }, g) => {
    const c = 4 * g
    const n = values.length
    out.row(0, c, ['Point', label, 'Rank', 'Percent'])
    const order = values.map((_, i) => i).sort((i, j) => values[j]! - values[i]! || i - j)
    for (let first = 0; first < n; ) {
      const value = values[order[first]!]!
      let next = first + 1
      while (next < n && values[order[next]!] === value) next++
      const percent = n > 1 ? Math.floor(((n - next) / (n - 1)) * 1000) / 1000 : 1
      for (let m = first; m < next; m++) {
        out.row(1 + m, c, [order[m]! + 1, value, first + 1, percent])
        out.like(1 + m, c + 1, format)
        out.pct(1 + m, c + 3)
      }
      first = next
    }
    out.table(0, c, n, c + 3)
  })
  return out
}
