// The worksheet functions of probability distributions. Every argument may be an array; whatever lies
// outside a distribution's domain, or is no finite number, is #NUM!.
import { ERR, isErr, type XLError } from '../../core/index.ts'
import { def, finite, flag, num, numberOr, type Reader, roundedDown, takes, whole } from '../../evaluate/services.ts'
import type { FunctionOptions, Value } from '../../types.ts'
import { betaTails } from './beta.ts'
import {
  betaInv,
  betaPdf,
  chiCdf,
  chiInv,
  chiInvRT,
  chiPdf,
  chiRight,
  fCdf,
  fInv,
  fInvRT,
  fPdf,
  fRight,
  gammaCdf,
  gammaInv,
  gammaPdf,
  tCdf,
  tInvFull,
  tPdf,
  tRight,
} from './continuous.ts'
import { binomCdf, binomInv, binomPmf, binomRange, hypgeom, negbin, poissonCdf, poissonPmf } from './discrete.ts'
import { gammaFn, lgamma } from './gamma.ts'
import { erf, normCdf, normInv, normPdf } from './normal.ts'

const MAX_DEGREES = 1e10

/** Degrees of freedom. */
const degrees: Reader<number> = v => {
  const n = whole(v)
  return isErr(n) || (n >= 1 && n <= MAX_DEGREES) ? n : ERR.NUM
}

type Readers<T extends readonly unknown[]> = { readonly [K in keyof T]: Reader<T[K]> }

/** Registers a function of single values; without other limits it wants exactly the arguments it reads. */
function distribution<T extends readonly unknown[]>(
  names: string,
  readers: Readers<T>,
  compute: (...values: T) => number | XLError,
  limits: FunctionOptions = { min: readers.length, max: readers.length },
): void {
  const result = (values: T): Value => {
    const n = compute(...values)
    return typeof n === 'number' ? finite(n) : n
  }
  def(names, takes<T>(readers, result), { ...limits, lift: 'all' })
}

/** The result when a condition on the arguments holds. */
const when = (condition: boolean, result: () => number): number => (condition ? result() : Number.NaN)

const ANY: FunctionOptions = {}
const isOpen = (p: number): boolean => p > 0 && p < 1

// ---- Student's t ----

distribution('T.DIST', [num, degrees, flag], (x, df, cumulative) => (cumulative ? tCdf : tPdf)(x, df))
distribution('T.DIST.RT', [num, degrees], tRight)
distribution('T.DIST.2T', [num, degrees], (x, df) => when(x >= 0, () => 2 * tRight(x, df)))
distribution('TDIST', [num, degrees, whole], (x, df, tails) =>
  when(x >= 0 && (tails === 1 || tails === 2), () => tails * tRight(x, df)),
)
distribution('T.INV', [num, degrees], tInvFull)
distribution('T.INV.2T TINV', [num, degrees], (p, df) => when(p > 0 && p <= 1, () => -tInvFull(p / 2, df)))

// ---- F and chi-square ----

distribution('F.DIST', [num, degrees, degrees, flag], (x, d1, d2, cumulative) =>
  when(x >= 0, () => (cumulative ? fCdf : fPdf)(x, d1, d2)),
)
distribution('F.DIST.RT FDIST', [num, degrees, degrees], (x, d1, d2) => when(x >= 0, () => fRight(x, d1, d2)))
distribution('F.INV', [num, degrees, degrees], (p, d1, d2) => when(p >= 0 && p < 1, () => fInv(p, d1, d2)))
distribution('F.INV.RT FINV', [num, degrees, degrees], (p, d1, d2) => when(p > 0 && p <= 1, () => fInvRT(p, d1, d2)))
distribution('CHISQ.DIST', [num, degrees, flag], (x, df, cumulative) =>
  when(x >= 0, () => (cumulative ? chiCdf : chiPdf)(x, df)),
)
distribution('CHISQ.DIST.RT CHIDIST', [num, degrees], (x, df) => when(x >= 0, () => chiRight(x, df)))
distribution('CHISQ.INV', [num, degrees], (p, df) => when(p >= 0 && p < 1, () => chiInv(p, df)))
distribution('CHISQ.INV.RT CHIINV', [num, degrees], (p, df) => when(p > 0 && p <= 1, () => chiInvRT(p, df)))

// ---- gamma and beta ----

distribution('GAMMA.DIST GAMMADIST', [num, num, num, flag], (x, alpha, beta, cumulative) =>
  when(x >= 0 && alpha > 0 && beta > 0, () => (cumulative ? gammaCdf : gammaPdf)(x, alpha, beta)),
)
distribution('GAMMA.INV GAMMAINV', [num, num, num], (p, alpha, beta) =>
  when(p >= 0 && p < 1 && alpha > 0 && beta > 0, () => gammaInv(p, alpha, beta)),
)
distribution('GAMMALN GAMMALN.PRECISE', [num], x => when(x > 0, () => lgamma(x)))
distribution('GAMMA', [num], gammaFn)

function betaDist(x: number, alpha: number, beta: number, cumulative: boolean, from: number, to: number): number {
  if (!(alpha > 0 && beta > 0 && from < to && from <= x && x <= to)) return Number.NaN
  const width = to - from
  const below = (x - from) / width
  return cumulative ? betaTails(alpha, beta, below, (to - x) / width).lower : betaPdf(below, alpha, beta) / width
}
distribution('BETA.DIST', [num, num, num, flag, numberOr(0), numberOr(1)], betaDist, { min: 4, max: 6 })
distribution(
  'BETADIST',
  [num, num, num, numberOr(0), numberOr(1)],
  (x, alpha, beta, from, to) => betaDist(x, alpha, beta, true, from, to),
  { min: 3, max: 5 },
)
distribution(
  'BETA.INV BETAINV',
  [num, num, num, numberOr(0), numberOr(1)],
  (p, alpha, beta, from, to) =>
    when(p > 0 && p <= 1 && alpha > 0 && beta > 0 && from < to, () => from + (to - from) * betaInv(p, alpha, beta)),
  { min: 3, max: 5 },
)

// ---- normal, lognormal, exponential, Weibull ----

const normal = (x: number, mean: number, deviation: number, cumulative: boolean): number => {
  const z = (x - mean) / deviation
  return when(deviation > 0, () => (cumulative ? normCdf(z) : normPdf(z) / deviation))
}
const lognormal = (x: number, mean: number, deviation: number, cumulative: boolean): number =>
  when(x > 0, () => normal(Math.log(x), mean, deviation, cumulative) / (cumulative ? 1 : x))

distribution('NORM.DIST NORMDIST', [num, num, num, flag], normal)
distribution('NORM.S.DIST', [num, flag], (z, cumulative) => (cumulative ? normCdf : normPdf)(z), ANY)
distribution('NORMSDIST', [num], normCdf, ANY)
distribution(
  'NORM.INV NORMINV',
  [num, num, num],
  (p, mean, deviation) => when(deviation > 0, () => mean + deviation * normInv(p)),
  ANY,
)
distribution('NORM.S.INV NORMSINV', [num], normInv, ANY)
distribution('GAUSS', [num], z => erf(z * Math.SQRT1_2) / 2)
distribution('PHI', [num], normPdf)
distribution('LOGNORM.DIST', [num, num, num, flag], lognormal)
distribution('LOGNORMDIST', [num, num, num], (x, mean, deviation) => lognormal(x, mean, deviation, true))
distribution('LOGNORM.INV LOGINV', [num, num, num], (p, mean, deviation) =>
  when(deviation > 0, () => Math.exp(mean + deviation * normInv(p))),
)
distribution(
  'EXPON.DIST EXPONDIST',
  [num, num, flag],
  (x, lambda, cumulative) =>
    when(x >= 0 && lambda > 0, () => (cumulative ? -Math.expm1(-lambda * x) : lambda * Math.exp(-lambda * x))),
  ANY,
)
distribution('WEIBULL.DIST WEIBULL', [num, num, num, flag], (x, alpha, beta, cumulative) =>
  when(x >= 0 && alpha > 0 && beta > 0, () => {
    const hazard = (x / beta) ** alpha
    return cumulative ? -Math.expm1(-hazard) : (alpha / beta) * (x / beta) ** (alpha - 1) * Math.exp(-hazard)
  }),
)

// ---- whole numbers ----

const isShare = (p: number): boolean => p >= 0 && p <= 1

distribution(
  'BINOM.DIST BINOMDIST',
  [roundedDown, roundedDown, num, flag],
  (k, n, p, cumulative) => when(k >= 0 && k <= n && isShare(p), () => (cumulative ? binomCdf : binomPmf)(k, n, p)),
  ANY,
)
distribution('BINOM.INV CRITBINOM', [whole, num, num], (n, p, alpha) =>
  when(n >= 0 && isShare(p) && isOpen(alpha), () => binomInv(n, p, alpha)),
)
distribution(
  'BINOM.DIST.RANGE',
  [whole, num, whole, v => (v === undefined ? undefined : whole(v))],
  (n, p, from, to = from) =>
    when(n >= 0 && isShare(p) && from >= 0 && from <= to && to <= n, () => binomRange(from, to, n, p)),
  { min: 3, max: 4 },
)
distribution(
  'POISSON.DIST POISSON',
  [roundedDown, num, flag],
  (k, mean, cumulative) => when(k >= 0 && mean >= 0, () => (cumulative ? poissonCdf : poissonPmf)(k, mean)),
  ANY,
)
distribution('NEGBINOM.DIST', [whole, whole, num, flag], (failures, successes, p, cumulative) =>
  when(failures >= 0 && successes >= 1 && isShare(p), () =>
    cumulative ? betaTails(successes, failures + 1, p, 1 - p).lower : negbin(failures, successes, p),
  ),
)
distribution('NEGBINOMDIST', [whole, whole, num], (failures, successes, p) =>
  when(failures >= 0 && successes >= 1 && isShare(p), () => negbin(failures, successes, p)),
)
distribution('HYPGEOM.DIST', [whole, whole, whole, whole, flag], hypgeom)
distribution('HYPGEOMDIST', [whole, whole, whole, whole], (k, n, K, M) => hypgeom(k, n, K, M, false))

// ---- confidence intervals ----

distribution('CONFIDENCE.T', [num, num, whole], (alpha, deviation, size) => {
  if (!(isOpen(alpha) && deviation > 0 && size >= 1)) return ERR.NUM
  return size === 1 ? ERR.DIV0 : (-tInvFull(alpha / 2, Math.min(size - 1, MAX_DEGREES)) * deviation) / Math.sqrt(size)
})
distribution(
  'CONFIDENCE CONFIDENCE.NORM',
  [num, num, num],
  (alpha, deviation, size) =>
    when(isOpen(alpha) && deviation > 0 && size >= 1, () => (-normInv(alpha / 2) * deviation) / Math.sqrt(size)),
  ANY,
)
