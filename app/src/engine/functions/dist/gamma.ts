// The gamma function and what the distributions build on it: logarithms that keep their digits where
// Γ itself overflows, where its logarithm crosses zero and where large terms nearly cancel.
import { atanhRest, integrateTail, log1pMinus } from './elementary.ts'

const HALF_LOG_2PI = 0.9189385332046727
const ONE_MINUS_EULER = 0.42278433509846713

/** (ζ(n) − 1) / n for n = 2, 3, …: how ln Γ runs around 2. */
const AROUND_TWO: readonly number[] = [
  0.3224670334241132, 0.0673523010531981, 0.020580808427784546, 0.007385551028673986, 0.0028905103307415234,
  0.001192753911703261, 0.0005096695247430425, 0.00022315475845357939, 9.945751278180853e-5, 4.492623673813314e-5,
  2.050721277567069e-5, 9.439488275268397e-6, 4.374866789907488e-6, 2.039215753801366e-6, 9.55141213040742e-7,
  4.492469198764566e-7, 2.1207184805554665e-7, 1.0043224823968099e-7, 4.7698101693639804e-8, 2.2711094608943164e-8,
  1.0838659214896955e-8, 5.183475041970047e-9, 2.4836745438024785e-9, 1.1921401405860912e-9, 5.731367241678862e-10,
  2.7595228851242334e-10, 1.330476437424449e-10, 6.4229645638381e-11,
]

/** ln Γ(2 + z) for |z| ≤ 1/2. */
function lgammaAt2(z: number): number {
  let sum = 0
  for (let i = AROUND_TWO.length - 1; i >= 0; i--) sum = AROUND_TWO[i]! - z * sum
  return z * (ONE_MINUS_EULER + z * sum)
}

/** Stirling's correction for x ≥ 10: 1/(12x) − 1/(360x³) + … */
function stirlingSeries(x: number): number {
  const u = 1 / (x * x)
  const rest = 1 / 1260 - u * (1 / 1680 - u * (1 / 1188 - u * (691 / 360360 - u * (1 / 156 - u * (3617 / 122400)))))
  return (1 / 12 - u * (1 / 360 - u * rest)) / x
}

/** What Stirling's formula for ln Γ(x + 1) leaves out, x > 0: ln Γ(x + 1) − (x + ½) ln x + x − ln √2π. */
export function stirlingError(x: number): number {
  if (x < 0.5) return lgammaAt2(x) - Math.log1p(x) - (x + 0.5) * Math.log(x) + x - HALF_LOG_2PI
  let sum = 0
  for (; x < 10; x++) sum += atanhRest(1 / (2 * x + 1))
  return sum + stirlingSeries(x)
}

/** ln |Γ(x)|. */
export function lgamma(x: number): number {
  if (x >= 10) return (x - 0.5) * (Math.log(x) - 1) + (HALF_LOG_2PI - 0.5) + stirlingSeries(x)
  if (x <= 0) return Math.log(Math.PI / Math.abs(Math.sin(Math.PI * (x % 1)))) - lgamma(1 - x)
  if (x < 0.5) return lgammaAt2(x) - Math.log1p(x) - Math.log(x)
  if (x < 1.5) return lgammaAt2(x - 1) - Math.log(x)
  let product = 1
  while (x > 2.5) product *= --x
  return Math.log(product) + lgammaAt2(x - 2)
}

/** 0!, 1!, … 170!, each the nearest double. */
const FACTORIALS: number[] = []

function factorials(): number[] {
  let product = 1n
  for (let n = 0n; n <= 170n; n++) FACTORIALS.push(Number((product *= n || 1n)))
  return FACTORIALS
}

/** Γ(x); not a number at 0 and the negative whole numbers, infinite above 171.6. */
export function gammaFn(x: number): number {
  if (Number.isInteger(x)) {
    if (x <= 0) return Number.NaN
    return (FACTORIALS.length > 0 ? FACTORIALS : factorials())[x - 1] ?? Number.POSITIVE_INFINITY
  }
  if (x > 172) return Number.POSITIVE_INFINITY
  if (x < -184) return 0
  let factor = 1
  let divisor = 1
  while (x > 2.5) factor *= --x
  for (; x < 1.5; x++) divisor *= x
  return (Math.exp(lgammaAt2(x - 2)) * factor) / divisor
}

/** k ln(k / mean) + mean − k, given also `ahead` = mean − k as exactly as the caller knows it. */
export function deviance(k: number, mean: number, ahead: number): number {
  const ratio = ahead / k
  return ratio > -0.5 && ratio < 1 ? -k * log1pMinus(ratio) : k * (Math.log(k) - Math.log(mean)) + ahead
}

/** x^a e^−x / Γ(a): the gamma density times x, for a > 0 and x > 0. */
export function gammaTerm(a: number, x: number): number {
  return Math.sqrt(a / (2 * Math.PI)) * Math.exp(-stirlingError(a) - deviance(a, x, x - a))
}

/** From this shape on the sums would need thousands of terms; the tail is integrated instead. */
const LARGE_SHAPE = 5000

/** Probabilities below and above a value. The smaller one has all its digits. */
export interface Tails {
  lower: number
  upper: number
}

export const fromLower = (lower: number): Tails => ({ lower, upper: 1 - lower })
export const fromUpper = (upper: number): Tails => ({ lower: 1 - upper, upper })

/** Probabilities of the gamma distribution with shape a and scale 1. */
export function gammaTails(a: number, x: number): Tails {
  if (x <= 0) return fromLower(0)
  if (x === Number.POSITIVE_INFINITY) return fromUpper(0)
  const term = gammaTerm(a, x)
  if (a > LARGE_SHAPE) return x < a ? fromLower(term * integratedBelow(a, x)) : fromUpper(term * integratedAbove(a, x))
  return x < a + 1 ? fromLower(term * seriesBelow(a, x)) : fromUpper(term * fractionAbove(a, x))
}

const integratedBelow = (a: number, x: number): number =>
  integrateTail(a - 1 - x, a - 1, 1, v => (x - a + 1) * v + (a - 1) * log1pMinus(-v))

const integratedAbove = (a: number, x: number): number =>
  integrateTail(x - a + 1, a - 1, Number.POSITIVE_INFINITY, v => (a - 1 - x) * v + (a - 1) * log1pMinus(v))

function seriesBelow(a: number, x: number): number {
  let term = 1 / a
  let sum = term
  for (let k = a + 1; term > sum * 1e-17; k++) {
    term *= x / k
    sum += term
  }
  return sum
}

/** 1 / (x + 1 − a − 1(1 − a) / (x + 3 − a − 2(2 − a) / …)) for x ≥ a + 1. */
function fractionAbove(a: number, x: number): number {
  let b = x + 1 - a
  let c = Number.POSITIVE_INFINITY
  let d = 1 / b
  let result = d
  for (let i = 1; i < 100_000; i++) {
    const coefficient = i * (a - i)
    b += 2
    d = 1 / (coefficient * d + b)
    c = b + coefficient / c
    const factor = c * d
    result *= factor
    if (!(Math.abs(factor - 1) >= 2e-16)) break
  }
  return result
}

/** The regularized upper incomplete gamma function Q(a, x). */
export const gammaQ = (a: number, x: number): number => gammaTails(a, x).upper
