// The incomplete beta function, on which Student's t, F, binomial and beta probabilities rest. Its
// argument comes as the pair x and y = 1 − x, so that neither loses digits when it is close to 0.
import { integrateTail, log1pMinus } from './elementary.ts'
import { deviance, fromLower, fromUpper, stirlingError, type Tails } from './gamma.ts'

/** x^a y^b / B(a, b): the beta density times x y. */
export function betaTerm(a: number, b: number, x: number, y: number): number {
  const n = a + b
  const ahead = b * x - a * y
  const exponent =
    stirlingError(n) - stirlingError(a) - stirlingError(b) - deviance(a, n * x, ahead) - deviance(b, n * y, -ahead)
  return Math.sqrt((a / n) * (b / (2 * Math.PI))) * Math.exp(exponent)
}

/** From these parameters on the fraction would need thousands of steps; the tail is integrated instead. */
const LARGE_PARAMETERS = 5000

/** This close to an end a few terms of the power series are enough, where the fraction may need thousands. */
const CLOSE_TO_END = 1e-6

/** Probabilities of the beta distribution below and above x, where y = 1 − x. */
export function betaTails(a: number, b: number, x: number, y: number): Tails {
  if (x <= 0) return fromLower(0)
  if (y <= 0) return fromUpper(0)
  if (a === b && x === y) return fromLower(0.5)
  if (x < CLOSE_TO_END && b * x < 1) return fromLower(series(a, b, x, y))
  if (y < CLOSE_TO_END && a * y < 1) return fromUpper(series(b, a, y, x))
  return a * y >= b * x ? fromLower(tailBelow(a, b, x, y)) : fromUpper(tailBelow(b, a, y, x))
}

/** Probability below x when x lies below the mean. */
function tailBelow(a: number, b: number, x: number, y: number): number {
  const term = betaTerm(a, b, x, y)
  if (term === 0) return 0
  const ahead = a * y - b * x
  return a > LARGE_PARAMETERS && b > LARGE_PARAMETERS
    ? term * integrated(a, b, x, y, ahead)
    : term / fraction(a, b, x, y, ahead)
}

function series(a: number, b: number, x: number, y: number): number {
  let term = 1
  let sum = 1
  for (let k = 1; term > sum * 1e-17; k++) {
    term *= (x * (a + b + k - 1)) / (a + k)
    sum += term
  }
  return (betaTerm(a, b, x, y) / a) * sum
}

function integrated(a: number, b: number, x: number, y: number, ahead: number): number {
  const slope = (ahead + x - y) / y
  const odds = x / y
  const curvature = a - 1 + (b - 1) * odds * odds
  const logarithm = (v: number) => -slope * v + (a - 1) * log1pMinus(-v) + (b - 1) * log1pMinus(v * odds)
  return integrateTail(slope, curvature, 1, logarithm) / y
}

/** The continued fraction of A. R. DiDonato and A. H. Morris (1992), by the method of Lentz. */
function fraction(a: number, b: number, x: number, y: number, ahead: number): number {
  const denominator = (m: number) =>
    m + (m * (b - m) * x) / (a + 2 * m - 1) + ((a + m) * (ahead + 1 + m * (1 + y))) / (a + 2 * m + 1)
  let result = (a * (ahead + 1)) / (a + 1)
  let c = result
  let d = 0
  for (let m = 1; m < 100_000; m++) {
    const k = a + 2 * m - 1
    const numerator = ((a + m - 1) / k) * ((a + b + m - 1) / k) * m * (b - m) * x * x
    const term = denominator(m)
    d = 1 / (term + numerator * d)
    c = term + numerator / c
    const factor = c * d
    result *= factor
    if (!(Math.abs(factor - 1) >= 2e-16)) break
  }
  return result
}
