// Student's t, F, chi-square, gamma and beta distributions: probabilities on either side, densities
// and quantiles. Outside their domains they return "not a number" or an infinity, never an error.
import { betaTails, betaTerm } from './beta.ts'
import { gammaTails, gammaTerm, stirlingError, type Tails } from './gamma.ts'
import { normInv } from './normal.ts'

/**
 * The x > 0 at which a tail probability is p, 0 < p ≤ 1/2. `tail` and `slope` give, at x, that
 * probability and x times the density; `rising` tells that the tail is the one below x.
 *
 * In the logarithms of both x and p every tail is close to a line or a parabola, so that Newton's
 * method takes a handful of steps even for p = 1E-300; an interval keeps it from running away.
 */
function tailInv(
  p: number,
  rising: boolean,
  start: number,
  tail: (x: number) => number,
  slope: (x: number) => number,
): number {
  let lo = 0
  let hi = Number.POSITIVE_INFINITY
  let x = start
  let stepBefore = Number.POSITIVE_INFINITY
  for (let round = 0; round < 300; round++) {
    const at = tail(x)
    const excess = (at - p) / p
    if (excess === 0) return x
    if (excess > 0 === rising) hi = x
    else lo = x
    const gap = Math.abs(excess) < 0.5 ? Math.log1p(excess) : Math.log(at) - Math.log(p)
    const step = (rising ? -gap : gap) * (at / slope(x))
    const next = x * Math.exp(step)
    const inside = next > lo && next < hi
    // Steps shrink until only rounding errors are left of them.
    if (Math.abs(step) < 1e-9 && (!inside || Math.abs(step) > stepBefore / 4)) return next
    stepBefore = Math.abs(step)
    x = inside ? next : between(lo, hi, x)
    if (x === lo || x === hi) return x === Number.MAX_VALUE ? Number.POSITIVE_INFINITY : x
  }
  return x
}

/** A point inside an interval on the scale of magnitudes; an open side moves away from x. */
function between(lo: number, hi: number, x: number): number {
  if (hi === Number.POSITIVE_INFINITY) return Math.min(x * 1e10, Number.MAX_VALUE)
  return lo === 0 ? x * 1e-10 : Math.sqrt(lo) * Math.sqrt(hi)
}

/** The x > 0 below which lies p, given the tails at x and x times the density there. */
function quantile(p: number, start: number, tails: (x: number) => Tails, slope: (x: number) => number): number {
  if (p <= 0) return 0
  return p > 0.5
    ? tailInv(1 - p, false, start, x => tails(x).upper, slope)
    : tailInv(p, true, start, x => tails(x).lower, slope)
}

/** The x > 0 above which lies p. */
function quantileAbove(p: number, start: number, tails: (x: number) => Tails, slope: (x: number) => number): number {
  if (p >= 1) return 0
  return p > 0.5
    ? tailInv(1 - p, true, start, x => tails(x).lower, slope)
    : tailInv(p, false, start, x => tails(x).upper, slope)
}

// ---- Student's t ----

/** Density of Student's t at 0, times √df. */
function tPeak(df: number): number {
  const half = df / 2
  const errors = stirlingError(half + 0.5) - stirlingError(half) - stirlingError(0.5)
  const powers = 0.5 * Math.log(df + 1) + half * Math.log1p(1 / df)
  return Math.sqrt(df / (df + 1) / (4 * Math.PI)) * Math.exp(errors + powers)
}

/** Above this t / √df the tail is a plain power, and t² could overflow. */
const POWER_TAIL = 1e8

/** Student t probability above t; df may be fractional. */
export function tRight(t: number, df: number): number {
  if (t < 0) return 1 - tRight(-t, df)
  const ratio = t / Math.sqrt(df)
  if (ratio > POWER_TAIL) return (tPeak(df) / df) * ratio ** -df
  const odds = ratio * ratio
  return betaTails(df / 2, 0.5, 1 / (1 + odds), odds / (1 + odds)).lower / 2
}

/** Student t probability below t. */
export const tCdf = (t: number, df: number): number => tRight(-t, df)

/** Student t density. */
export function tPdf(t: number, df: number): number {
  const ratio = Math.abs(t) / Math.sqrt(df)
  const log = ratio > POWER_TAIL ? 2 * Math.log(ratio) : Math.log1p(ratio * ratio)
  return (tPeak(df) / Math.sqrt(df)) * Math.exp((-(df + 1) / 2) * log)
}

/** The t below which lies probability p, 0 < p < 1. */
export function tInvFull(p: number, df: number): number {
  if (!(p > 0 && p < 1)) return Number.NaN
  if (p === 0.5) return 0
  if (p > 0.5) return -tInvFull(1 - p, df)
  // Near the middle the distance from 1/2 says more than the tail itself.
  const start = -normInv(p)
  if (p > 0.3) {
    const middle = (t: number) => {
      const odds = (t * t) / df
      return betaTails(0.5, df / 2, odds / (1 + odds), 1 / (1 + odds)).lower / 2
    }
    return -tailInv(0.5 - p, true, start, middle, t => t * tPdf(t, df))
  }
  const power = (tPeak(df) / df / p) ** (1 / df)
  if (power > POWER_TAIL) return -power * Math.sqrt(df)
  return -tailInv(
    p,
    false,
    start,
    t => tRight(t, df),
    t => t * tPdf(t, df),
  )
}

// ---- F ----

function fTails(x: number, d1: number, d2: number): Tails {
  const odds = (x * d1) / d2
  return odds === Number.POSITIVE_INFINITY
    ? { lower: 1, upper: 0 }
    : betaTails(d1 / 2, d2 / 2, odds / (1 + odds), 1 / (1 + odds))
}

/** x times the F density. */
function fSlope(x: number, d1: number, d2: number): number {
  const odds = (x * d1) / d2
  return betaTerm(d1 / 2, d2 / 2, odds / (1 + odds), 1 / (1 + odds))
}

/** F probability below x; 0 for x ≤ 0. */
export const fCdf = (x: number, d1: number, d2: number): number => (x <= 0 ? 0 : fTails(x, d1, d2).lower)
/** F probability above x; 1 for x ≤ 0. */
export const fRight = (x: number, d1: number, d2: number): number => (x <= 0 ? 1 : fTails(x, d1, d2).upper)

/** A density at 0 that goes like x^(shape − 1): infinite, finite or 0. */
const atZero = (shape: number, finite: number): number =>
  shape < 1 ? Number.POSITIVE_INFINITY : shape === 1 ? finite : 0

/** F density. */
export function fPdf(x: number, d1: number, d2: number): number {
  if (x < 0) return 0
  return x === 0 ? atZero(d1 / 2, 1) : fSlope(x, d1, d2) / x
}

/** The x below which lies probability p; 0 for p ≤ 0. */
export const fInv = (p: number, d1: number, d2: number): number =>
  quantile(
    p,
    1,
    x => fTails(x, d1, d2),
    x => fSlope(x, d1, d2),
  )
/** The x above which lies probability p; 0 for p ≥ 1. */
export const fInvRT = (p: number, d1: number, d2: number): number =>
  quantileAbove(
    p,
    1,
    x => fTails(x, d1, d2),
    x => fSlope(x, d1, d2),
  )

// ---- gamma and chi-square ----

/** Gamma probability below x, with shape a and scale b. */
export const gammaCdf = (x: number, a: number, b: number): number => gammaTails(a, x / b).lower

/** Gamma density. */
export function gammaPdf(x: number, a: number, b: number): number {
  if (x < 0) return 0
  return x === 0 ? atZero(a, 1 / b) : gammaTerm(a, x / b) / x
}

/** The x below which lies probability p; 0 for p ≤ 0. */
export const gammaInv = (p: number, a: number, b: number): number =>
  b *
  quantile(
    p,
    a,
    x => gammaTails(a, x),
    x => gammaTerm(a, x),
  )

/** Chi-square probability below x, with k degrees of freedom. */
export const chiCdf = (x: number, k: number): number => gammaTails(k / 2, x / 2).lower
/** Chi-square probability above x. */
export const chiRight = (x: number, k: number): number => gammaTails(k / 2, x / 2).upper
/** Chi-square density. */
export const chiPdf = (x: number, k: number): number => gammaPdf(x, k / 2, 2)
/** The x below which lies probability p; 0 for p ≤ 0. */
export const chiInv = (p: number, k: number): number => gammaInv(p, k / 2, 2)
/** The x above which lies probability p; 0 for p ≥ 1. */
export const chiInvRT = (p: number, k: number): number =>
  2 *
  quantileAbove(
    p,
    k / 2,
    x => gammaTails(k / 2, x),
    x => gammaTerm(k / 2, x),
  )

// ---- beta ----

/** Beta density on [0, 1]; infinite at an end where the distribution piles up. */
export function betaPdf(x: number, a: number, b: number): number {
  if (x < 0 || x > 1) return 0
  if (x === 0) return atZero(a, b)
  if (x === 1) return atZero(b, a)
  return betaTerm(a, b, x, 1 - x) / x / (1 - x)
}

/** The x below which lies probability p; 0 for p ≤ 0 and 1 for p ≥ 1. */
export function betaInv(p: number, a: number, b: number): number {
  if (p >= 1) return 1
  const tails = (odds: number) => betaTails(a, b, odds / (1 + odds), 1 / (1 + odds))
  const odds = quantile(p, a / b, tails, odds => betaTerm(a, b, odds / (1 + odds), 1 / (1 + odds)))
  return odds === Number.POSITIVE_INFINITY ? 1 : odds / (1 + odds)
}
