// Binomial, negative binomial, Poisson and hypergeometric probabilities of whole numbers. Single
// probabilities follow C. Loader (2000): no differences of large logarithms, so the digits hold for
// millions of trials. Long sums go through the incomplete beta and gamma functions.
import { firstPassing } from '../../core/index.ts'
import { clamp } from '../../core/numbers.ts'
import { betaTails, betaTerm } from './beta.ts'
import { growth } from './elementary.ts'
import { gammaQ, gammaTerm } from './gamma.ts'

/** Up to here every binomial coefficient is a whole number that a double holds. */
const EXACT_TRIALS = 56

/** Number of ways to choose k of n ≤ 56. */
function choose(n: number, k: number): number {
  let ways = 1
  for (let i = 1; i <= Math.min(k, n - k); i++) ways = (ways * (n - i + 1)) / i
  return ways
}

/** This many terms are added one by one at most: a fraction of a second. */
const MAX_TERMS = 5_000_000

/**
 * Sum of the probabilities of lo to hi, given that of `peak`, the likeliest among them, and how each
 * probability relates to the one before it. Not a number when there are too many to add.
 */
function sumAround(peak: number, first: number, lo: number, hi: number, ratio: (k: number) => number): number {
  if (hi > Number.MAX_SAFE_INTEGER) return Number.NaN
  let sum = first
  let term = first
  let left = MAX_TERMS
  for (let k = peak + 1; k <= hi && left > 0; k++, left--) {
    term *= ratio(k)
    if (term < sum * 1e-18) break
    sum += term
  }
  term = first
  for (let k = peak; k > lo && left > 0; k--, left--) {
    term /= ratio(k)
    if (term < sum * 1e-18) break
    sum += term
  }
  return left > 0 ? Math.min(1, sum) : Number.NaN
}

// ---- binomial ----

/** Probability of exactly k successes in n trials. */
export function binomPmf(k: number, n: number, p: number): number {
  if (k < 0 || k > n) return 0
  if (p === 0 || p === 1) return k === n * p ? 1 : 0
  if (k === 0) return growth(-p, n)
  if (k === n) return p ** n
  if (n <= EXACT_TRIALS) return choose(n, k) * p ** k * growth(-p, n - k)
  return (betaTerm(k, n - k, p, 1 - p) * (n / k)) / (n - k)
}

/** Probability of at most k successes in n trials. */
export function binomCdf(k: number, n: number, p: number): number {
  if (k < 0) return 0
  if (k >= n) return 1
  return n <= EXACT_TRIALS ? binomRange(0, k, n, p) : betaTails(k + 1, n - k, p, 1 - p).upper
}

/** Above this many terms a sum is the difference of two tails. */
const LONG_RANGE = 10_000

/** Probability of k1 to k2 successes in n trials, 0 ≤ k1 ≤ k2 ≤ n. */
export function binomRange(k1: number, k2: number, n: number, p: number): number {
  if (p === 0 || p === 1) return k1 <= n * p && n * p <= k2 ? 1 : 0
  if (k2 - k1 <= LONG_RANGE) {
    const peak = clamp(Math.floor((n + 1) * p), k1, k2)
    return sumAround(peak, binomPmf(peak, n, p), k1, k2, k => ((n - k + 1) / k) * (p / (1 - p)))
  }
  const below = k1 === 0 ? { lower: 1, upper: 0 } : betaTails(k1, n - k1 + 1, p, 1 - p)
  const above = k2 === n ? { lower: 0, upper: 1 } : betaTails(k2 + 1, n - k2, p, 1 - p)
  if (k1 > n * p) return below.lower - above.lower
  return k2 < n * p ? above.upper - below.upper : 1 - below.upper - above.lower
}

/**
 * The smallest number of successes in n trials whose cumulative probability reaches alpha; not a
 * number when there are more trials than a double can count.
 */
export function binomInv(n: number, p: number, alpha: number): number {
  if (n > Number.MAX_SAFE_INTEGER) return Number.NaN
  const target = alpha * (1 - 1e-15)
  return firstPassing(0, n, k => binomCdf(k, n, p) >= target)
}

/** Probability of f failures before the s-th success. */
export function negbin(f: number, s: number, p: number): number {
  return (s * binomPmf(s, f + s, p)) / (f + s)
}

// ---- Poisson ----

/** Probability of exactly k events where m are expected. */
export function poissonPmf(k: number, m: number): number {
  if (k === 0) return Math.exp(-m)
  return m === 0 ? 0 : gammaTerm(k, m) / k
}

/** Probability of at most k events where m are expected. */
export const poissonCdf = (k: number, m: number): number => gammaQ(k + 1, m)

// ---- hypergeometric ----

function hypgeomPmf(k: number, n: number, K: number, M: number): number {
  if (M <= EXACT_TRIALS) return (choose(K, k) * choose(M - K, n - k)) / choose(M, n)
  const p = n / M
  return (binomPmf(k, K, p) * binomPmf(n - k, M - K, p)) / binomPmf(n, M, p)
}

/**
 * Probability of k successes, or of at most k, in a sample of n from a population of M with K
 * successes; not a number when there is no such sample.
 */
export function hypgeom(k: number, n: number, K: number, M: number, cumulative: boolean): number {
  const possible = k >= 0 && n > 0 && K > 0 && M > 0 && k <= n && k <= K && n <= M && K <= M && n - k <= M - K
  if (!possible) return Number.NaN
  if (!cumulative) return hypgeomPmf(k, n, K, M)
  const peak = Math.min(k, Math.floor(((n + 1) * (K + 1)) / (M + 2)))
  const ratio = (i: number) => ((K - i + 1) / i) * ((n - i + 1) / (M - K - n + i))
  return sumAround(peak, hypgeomPmf(peak, n, K, M), Math.max(0, n - (M - K)), k, ratio)
}
