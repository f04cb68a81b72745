// Tests whether two samples have the same variance or the same mean.
import { fCdf, fInv, fInvRT, fRight, normCdf, normInv, tRight } from '../../functions/dist/index.ts'
import { type DataShape, type Group, type InputData, variable } from './inputs.ts'
import {
  alphaOk,
  correl,
  div,
  ifNumber,
  largest,
  mean,
  meanDifference,
  num,
  type Result,
  settled,
  squaredDeviations,
  tCrit1,
  tCrit2,
  varS,
} from './measures.ts'
import { bad, type Entry, Out } from './out.ts'

export interface TestOptions extends DataShape {
  alpha?: number
}
export interface MeansOptions extends TestOptions {
  /** The difference of the means that is tested for. */
  hyp?: number
}

type Row = readonly [name: string, first?: Entry, second?: Entry]

/** Reads both variables; each needs as many numbers as given. */
function bothVariables(data1: InputData, data2: InputData, shape: DataShape, least: number): [Group, Group] {
  const first = variable(data1, shape, 'Variable 1')
  const second = variable(data2, shape, 'Variable 2')
  if (Math.min(first.values.length, second.values.length) < least) {
    bad(least === 1 ? 'Each variable needs at least one number.' : 'Each variable needs at least two numbers.')
  }
  return [first, second]
}

/** The table of a test: its name, the variables with their means, then its own rows. */
function table(title: string, { label: a }: Group, { label: b }: Group, rows: readonly Row[]): Out {
  const out = new Out()
  out.set(0, 0, title)
  out.row(2, 1, [a, b])
  rows.forEach((row, i) => {
    out.row(3 + i, 0, row)
  })
  out.table(2, 0, 2 + rows.length, 2)
  return out
}

/** What a t says: the probabilities of one tail and of both, with their critical values. */
function tTail(t: Result, df: number, alpha: number): Row[] {
  const p = ifNumber(t, x => tRight(Math.abs(x), df))
  return [
    ['t Stat', t],
    ['P(T<=t) one-tail', p],
    ['t Critical one-tail', num(tCrit1(alpha, df))],
    ['P(T<=t) two-tail', ifNumber(p, x => Math.min(1, 2 * x))],
    ['t Critical two-tail', num(tCrit2(alpha, df))],
  ]
}

export function fTest(data1: InputData, data2: InputData, options: TestOptions): Out {
  const { alpha = 0.05 } = options
  alphaOk(alpha)
  const [first, second] = bothVariables(data1, data2, options, 2)
  const [x, y] = [first.values, second.values]
  const df1 = x.length - 1
  const df2 = y.length - 1
  const variance1 = squaredDeviations(x) / df1
  const variance2 = squaredDeviations(y) / df2
  const f = div(variance1, variance2)
  const isUpper = typeof f === 'number' && f >= 1
  return table('F-Test Two-Sample for Variances', first, second, [
    ['Mean', num(mean(x)), num(mean(y))],
    ['Variance', num(variance1), num(variance2)],
    ['Observations', x.length, y.length],
    ['df', df1, df2],
    ['F', f],
    ['P(F<=f) one-tail', ifNumber(f, value => (isUpper ? fRight : fCdf)(value, df1, df2))],
    ['F Critical one-tail', num((isUpper ? fInvRT : fInv)(alpha, df1, df2))],
  ])
}

export function tTestPaired(data1: InputData, data2: InputData, options: MeansOptions): Out {
  const { alpha = 0.05, hyp = 0 } = options
  alphaOk(alpha)
  const [first, second] = bothVariables(data1, data2, options, 0)
  if (first.raw.length !== second.raw.length) {
    bad('Paired t-Test: the two ranges must have the same number of values.')
  }
  const x: number[] = []
  const y: number[] = []
  first.raw.forEach((a, i) => {
    const b = second.raw[i]
    if (typeof a !== 'number' || typeof b !== 'number') return
    x.push(a)
    y.push(b)
  })
  const n = x.length
  if (n < 2) bad('Each variable needs at least two numbers.')
  const df = n - 1
  const differences = x.map((a, i) => a - y[i]!)
  const squares = settled(squaredDeviations(differences), n, largest(x, y))
  const t = div(mean(differences) - hyp, Math.sqrt(squares / df / n))
  return table('t-Test: Paired Two Sample for Means', first, second, [
    ['Mean', num(mean(x)), num(mean(y))],
    ['Variance', varS(x), varS(y)],
    ['Observations', n, n],
    ['Pearson Correlation', correl(x, y)],
    ['Hypothesized Mean Difference', hyp],
    ['df', df],
    ...tTail(t, df, alpha),
  ])
}

export function tTestEqual(data1: InputData, data2: InputData, options: MeansOptions): Out {
  const { alpha = 0.05, hyp = 0 } = options
  alphaOk(alpha)
  const [first, second] = bothVariables(data1, data2, options, 2)
  const [x, y] = [first.values, second.values]
  const df = x.length + y.length - 2
  const pooled = (squaredDeviations(x) + squaredDeviations(y)) / df
  const t = div(meanDifference(x, y) - hyp, Math.sqrt(pooled * (1 / x.length + 1 / y.length)))
  return table('t-Test: Two-Sample Assuming Equal Variances', first, second, [
    ['Mean', num(mean(x)), num(mean(y))],
    ['Variance', varS(x), varS(y)],
    ['Observations', x.length, y.length],
    ['Pooled Variance', num(pooled)],
    ['Hypothesized Mean Difference', hyp],
    ['df', df],
    ...tTail(t, df, alpha),
  ])
}

export function tTestUnequal(data1: InputData, data2: InputData, options: MeansOptions): Out {
  const { alpha = 0.05, hyp = 0 } = options
  alphaOk(alpha)
  const [first, second] = bothVariables(data1, data2, options, 2)
  const [x, y] = [first.values, second.values]
  const a = squaredDeviations(x) / (x.length - 1) / x.length
  const b = squaredDeviations(y) / (y.length - 1) / y.length
  // Shares of the whole, whose squares don't vanish for tiny variances (the method of Welch and Satterthwaite).
  const share = a / (a + b)
  const freedom = 1 / (share ** 2 / (x.length - 1) + (1 - share) ** 2 / (y.length - 1))
  const df = a + b === 0 ? x.length + y.length - 2 : Math.round(freedom)
  const t = div(meanDifference(x, y) - hyp, Math.sqrt(a + b))
  return table('t-Test: Two-Sample Assuming Unequal Variances', first, second, [
    ['Mean', num(mean(x)), num(mean(y))],
    ['Variance', varS(x), varS(y)],
    ['Observations', x.length, y.length],
    ['Hypothesized Mean Difference', hyp],
    ['df', df],
    ...tTail(t, df, alpha),
  ])
}

export function zTest(data1: InputData, data2: InputData, options: MeansOptions & { var1: number; var2: number }): Out {
  const { alpha = 0.05, hyp = 0, var1, var2 } = options
  alphaOk(alpha)
  if (!(var1 > 0 && var2 > 0)) bad('Give the known variance of each variable (greater than 0).')
  const [first, second] = bothVariables(data1, data2, options, 1)
  const [x, y] = [first.values, second.values]
  const z = num((meanDifference(x, y) - hyp) / Math.sqrt(var1 / x.length + var2 / y.length))
  const p = ifNumber(z, value => normCdf(-Math.abs(value)))
  return table('z-Test: Two Sample for Means', first, second, [
    ['Mean', num(mean(x)), num(mean(y))],
    ['Known Variance', var1, var2],
    ['Observations', x.length, y.length],
    ['Hypothesized Mean Difference', hyp],
    ['z', z],
    ['P(Z<=z) one-tail', p],
    ['z Critical one-tail', -normInv(alpha)],
    ['P(Z<=z) two-tail', ifNumber(p, value => 2 * value)],
    ['z Critical two-tail', -normInv(alpha / 2)],
  ])
}
