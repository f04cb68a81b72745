// Statistical tests: how likely it is that samples differ as much as they do by chance alone.
import { ERR, isErr, type XLError } from '../../core/index.ts'
import { def, finite, num, nums, sizeOf, toMatrix } from '../../evaluate/services.ts'
import type { Value } from '../../types.ts'
import { chiRight, fCdf, fRight, tRight } from '../dist/continuous.ts'
import { normCdf } from '../dist/normal.ts'
import { eachPair, pairs } from './pairs.ts'
import { mean, sampleVariance } from './sums.ts'

/** The numbers of two samples, each read by itself. */
function samples(first: Value, second: Value): { xs: number[]; ys: number[] } | XLError {
  const xs = nums([first])
  if (isErr(xs)) return xs
  const ys = nums([second])
  return isErr(ys) ? ys : { xs, ys }
}

/** Distance of two means in standard errors, with its degrees of freedom, which need not be whole. */
type Distance = (xs: number[], ys: number[]) => { t: number; df: number }

const paired: Distance = (xs, ys) => {
  const differences = xs.map((x, i) => x - ys[i]!)
  const n = differences.length
  return { t: mean(differences) / Math.sqrt(sampleVariance(differences) / n), df: n - 1 }
}
const equalVariances: Distance = (xs, ys) => {
  const df = xs.length + ys.length - 2
  const pooled = ((xs.length - 1) * sampleVariance(xs) + (ys.length - 1) * sampleVariance(ys)) / df
  return { t: (mean(xs) - mean(ys)) / Math.sqrt(pooled * (1 / xs.length + 1 / ys.length)), df }
}
const unequalVariances: Distance = (xs, ys) => {
  const a = sampleVariance(xs) / xs.length
  const b = sampleVariance(ys) / ys.length
  const df = (a + b) ** 2 / (a ** 2 / (xs.length - 1) + b ** 2 / (ys.length - 1))
  return { t: (mean(xs) - mean(ys)) / Math.sqrt(a + b), df }
}
const DISTANCES: readonly Distance[] = [paired, equalVariances, unequalVariances]

def(
  'T.TEST TTEST',
  ([first, second, tailCount, type]) => {
    const tails = num(tailCount)
    if (isErr(tails)) return tails
    const kind = num(type)
    if (isErr(kind)) return kind
    const distance = DISTANCES[Math.trunc(kind) - 1]
    if (!distance || (Math.trunc(tails) !== 1 && Math.trunc(tails) !== 2)) return ERR.NUM
    const read = (distance === paired ? pairs : samples)(first, second)
    if (isErr(read)) return read
    if (read.xs.length < 2 || read.ys.length < 2) return ERR.DIV0
    const { t, df } = distance(read.xs, read.ys)
    return finite(Math.trunc(tails) * tRight(Math.abs(t), df))
  },
  { min: 4, max: 4 },
)

def(
  'F.TEST FTEST',
  ([first, second]) => {
    const read = samples(first, second)
    if (isErr(read)) return read
    const { xs, ys } = read
    if (xs.length < 2 || ys.length < 2) return ERR.DIV0
    const [a, b] = [sampleVariance(xs), sampleVariance(ys)]
    if (a === 0 || b === 0) return ERR.DIV0
    const freedom = [xs.length - 1, ys.length - 1] as const
    return finite(2 * Math.min(fCdf(a / b, ...freedom), fRight(a / b, ...freedom)))
  },
  { min: 2, max: 2 },
)

def(
  'CHISQ.TEST CHITEST',
  ([actual, expected]) => {
    const { rows, cols } = sizeOf(toMatrix(actual))
    const other = sizeOf(toMatrix(expected))
    if (rows !== other.rows || cols !== other.cols) return ERR.NA
    let statistic = 0
    const failed = eachPair(actual, expected, (observed, expectation) => {
      if (expectation === 0) return ERR.DIV0
      statistic += (observed - expectation) ** 2 / expectation
      return undefined
    })
    if (failed) return failed
    const freedom = rows > 1 && cols > 1 ? (rows - 1) * (cols - 1) : rows * cols - 1
    return freedom < 1 ? ERR.NA : finite(chiRight(statistic, freedom))
  },
  { min: 2, max: 2 },
)

def(
  'Z.TEST ZTEST',
  ([array, value, deviation]) => {
    const list = nums([array])
    if (isErr(list)) return list
    if (list.length === 0) return ERR.NA
    const x = num(value)
    if (isErr(x)) return x
    const sigma = deviation === undefined ? (list.length < 2 ? 0 : Math.sqrt(sampleVariance(list))) : num(deviation)
    if (isErr(sigma)) return sigma
    return sigma === 0 ? ERR.DIV0 : finite(normCdf((x - mean(list)) / (sigma / Math.sqrt(list.length))))
  },
  { min: 2, max: 3 },
)
