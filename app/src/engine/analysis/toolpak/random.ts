// Random numbers from seven distributions, and samples from data. The same seed gives the same numbers again.
import { round15 } from '../../core/index.ts'
import { randomFrom } from '../random-numbers.ts'
import { blank, type DataShape, type InputData, type InputValue, numberOf } from './inputs.ts'
import { sum } from './measures.ts'
import { bad, COLUMNS, Out, TOO_LARGE } from './out.ts'

type Draw = () => number

/** Draws numbers from 0 up to 1, that one left out; other ones at every run when there is no seed. */
export const rng = (seed?: number): Draw => (seed === undefined ? Math.random : randomFrom(seed))

/** Draws from the normal distribution with mean 0 and deviation 1 (the method of Box and Muller). */
function normal(draw: Draw): number {
  let u = 0
  while (u === 0) u = draw()
  return Math.sqrt(-2 * Math.log(u)) * Math.cos(2 * Math.PI * draw())
}

export type Distribution = 'uniform' | 'normal' | 'bernoulli' | 'binomial' | 'poisson' | 'patterned' | 'discrete'

export interface RandomOptions {
  /** Columns. */
  vars?: number
  /** Rows. */
  count: number
  dist: Distribution
  /** The distribution's parameters by name. */
  p?: { readonly [name: string]: number }
  seed?: number
  /** Values and their probabilities. */
  discrete?: InputData
}

/** Checks the parameters of a distribution and returns what draws one number of it. */
type Maker = (p: { readonly [name: string]: number }, options: RandomOptions, cells: number) => (draw: Draw) => number

/** More draws than this for binomial numbers would hold up the window. */
const MOST_DRAWS = 50e6

const isShare = (p: number): boolean => p >= 0 && p <= 1

const DISTRIBUTIONS: { readonly [D in Exclude<Distribution, 'patterned'>]: Maker } = {
  uniform({ from = 0, to = 1 }) {
    if (!(to >= from)) bad('The "between" values must go from low to high.')
    return draw => from + (to - from) * draw()
  },
  normal({ mean = 0, sd = 1 }) {
    if (!(sd >= 0)) bad("The standard deviation can't be negative.")
    return draw => mean + sd * normal(draw)
  },
  bernoulli({ p = 0.5 }) {
    if (!isShare(p)) bad('The p value must be between 0 and 1.')
    return draw => (draw() < p ? 1 : 0)
  },
  binomial({ p = 0.5, trials = 1 }, _, cells) {
    const n = Math.trunc(trials)
    if (!isShare(p) || !(n >= 1)) bad('Give a p value between 0 and 1 and at least 1 trial.')
    if (n * cells > MOST_DRAWS) {
      const deviation = Math.sqrt(n * p * (1 - p))
      return draw => Math.min(n, Math.max(0, Math.round(n * p + deviation * normal(draw))))
    }
    return draw => {
      let hits = 0
      for (let i = 0; i < n; i++) if (draw() < p) hits++
      return hits
    }
  },
  poisson({ lambda = 1 }) {
    if (!(lambda > 0)) bad('Lambda must be greater than 0.')
    if (lambda > 50) return draw => Math.max(0, Math.round(lambda + Math.sqrt(lambda) * normal(draw)))
    const limit = Math.exp(-lambda)
    return draw => {
      let k = 0
      for (let product = 1; product > limit; k++) product *= draw()
      return k - 1
    }
  },
  discrete(_, { discrete = [] }) {
    if (discrete.length === 0) {
      bad('Give a Value and Probability Input Range: values in the first column, their probabilities in the second.')
    }
    const unequal = 'The probabilities in the Value and Probability Input Range must add up to 1.'
    const pairs = discrete.map(([value, share]) => [numberOf(value, unequal), numberOf(share, unequal)] as const)
    const shares = pairs.map(([, share]) => share)
    if (shares.some(share => share < 0) || Math.abs(sum(shares) - 1) > 1e-9) bad(unequal)
    return draw => {
      const u = draw()
      let running = 0
      const hit = pairs.find(([, share]) => {
        running += share
        return running > u
      })
      return (hit ?? pairs.at(-1)!)[0]
    }
  },
}

/** The first `count` numbers of a pattern. */
function pattern(p: { readonly [name: string]: number }, count: number): number[] {
  const { from = 1, to = 10, step = 1, repeatEach = 1, repeatSeq = 1 } = p
  const each = Math.trunc(repeatEach)
  const passes = Math.trunc(repeatSeq)
  if (!(step > 0 && to >= from && each >= 1 && passes >= 1)) {
    bad('Give a pattern that goes from low to high, in steps greater than 0.')
  }
  const numbers: number[] = []
  for (let pass = 0; pass < passes && numbers.length < count; pass++) {
    for (let v = from; v <= to + 1e-9 * step && numbers.length < count; v += step) {
      for (let i = 0; i < each && numbers.length < count; i++) numbers.push(round15(v))
    }
  }
  return numbers
}

export function randomNumbers(options: RandomOptions): Out {
  const { dist, p = {}, seed } = options
  const vars = Math.trunc(options.vars ?? 1)
  const count = Math.trunc(options.count)
  if (!(vars >= 1)) bad('Number of Variables must be a whole number of 1 or more.')
  if (!(count >= 1)) bad('Number of Random Numbers must be a whole number of 1 or more.')
  if (vars * count > 1_000_000) bad('That is too many random numbers (more than a million).')
  if (vars > COLUMNS) bad(TOO_LARGE)
  const out = new Out()
  const columns = Array.from({ length: vars }, (_, c) => c)
  if (dist === 'patterned') {
    pattern(p, count).forEach((x, r) => {
      out.row(
        r,
        0,
        columns.map(() => x),
      )
    })
    return out
  }
  const make = Object.hasOwn(DISTRIBUTIONS, dist) ? DISTRIBUTIONS[dist] : bad('Pick a distribution.')
  const next = make(p, options, vars * count)
  const draw = rng(seed)
  for (let r = 0; r < count; r++) for (const c of columns) out.set(r, c, next(draw))
  return out
}

export interface SamplingOptions extends DataShape {
  method: 'periodic' | 'random'
  /** Takes every value of this number. */
  period?: number
  /** How many values to take at random; one can come more than once. */
  count?: number
  seed?: number
}

export function sampling(data: InputData, options: SamplingOptions): Out {
  const { labels, method, formatAt, seed } = options
  const firstRow = labels && data.length > 1 ? 1 : 0
  const firstColumn = labels && data.length === 1 ? 1 : 0
  const values: { value: number; r: number; c: number }[] = []
  for (let c = firstColumn; c < (data[0]?.length ?? 0); c++) {
    for (let r = firstRow; r < data.length; r++) {
      const value: InputValue | undefined = data[r]![c]
      if (!blank(value)) values.push({ value: numberOf(value), r, c })
    }
  }
  if (values.length === 0) bad('Input range contains no numbers.')
  const out = new Out()
  const take = (row: number, i: number): void => {
    const { value, r, c } = values[i]!
    out.set(row, 0, value)
    out.like(row, 0, formatAt?.(r, c))
  }
  if (method === 'periodic') {
    const period = Math.trunc(options.period ?? 0)
    if (!(period >= 1 && period <= values.length)) {
      bad('The period must be a whole number from 1 up to the number of values.')
    }
    for (let i = period - 1, row = 0; i < values.length; i += period) take(row++, i)
    return out
  }
  const count = Math.trunc(options.count ?? 0)
  if (!(count >= 1)) bad('Number of Samples must be a whole number of 1 or more.')
  const draw = rng(seed)
  for (let row = 0; row < count; row++) take(row, Math.floor(draw() * values.length))
  return out
}
