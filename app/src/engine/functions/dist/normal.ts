// The error function and the normal distribution, with full digits far out in both tails.
// The rational approximations are those of W. J. Cody, Mathematics of Computation 23 (1969).

/** Polynomials by rising power. */
const NEAR_0 = [
  [3209.3775891384694, 377.485237685302, 113.86415415105016, 3.1611237438705655, 0.18577770618460315],
  [2844.2368334391704, 1282.6165260773723, 244.02463793444417, 23.601290952344122, 1],
] as const
const MIDDLE = [
  [
    300.4592610201616, 451.91895371187297, 339.3208167343437, 152.9892850469404, 43.162227222056735, 7.2117582508830935,
    0.564195517478974, -1.3686485738271671e-7,
  ],
  [
    300.4592609569833, 790.950925327898, 931.3540948506096, 638.9802644656312, 277.58544474398764, 77.00015293522947,
    12.782727319629423, 1,
  ],
] as const
const FAR = [
  [-0.002996107077035422, -0.04947309106232507, -0.22695659353968692, -0.2786613086096478, -0.02231924597341847],
  [0.010620923052846792, 0.1913089261078298, 1.051675107067932, 1.9873320181713525, 1],
] as const
const ONE_OVER_SQRT_PI = 0.5641895835477563
const SQRT_2PI = 2.5066282746310007

function quotient([above, below]: readonly [readonly number[], readonly number[]], x: number): number {
  let a = 0
  let b = 0
  for (let i = above.length - 1; i >= 0; i--) a = a * x + above[i]!
  for (let i = below.length - 1; i >= 0; i--) b = b * x + below[i]!
  return a / b
}

/** exp(−x² × scale) without the rounding error of x², which far out would cost digits. */
function expMinusSquare(x: number, scale: number): number {
  const head = Math.trunc(x * 16) / 16
  return Math.exp(-head * head * scale) * Math.exp(-(x - head) * (x + head) * scale)
}

/** exp(x²) erfc(x) for x ≥ 0.5: what is left of erfc when its steep fall is taken out. */
function erfcScaled(x: number): number {
  if (x < 4) return quotient(MIDDLE, x)
  const z = 1 / (x * x)
  return (ONE_OVER_SQRT_PI + z * quotient(FAR, z)) / x
}

/** The error function. */
export function erf(x: number): number {
  const size = Math.abs(x)
  if (size < 0.5) return x * quotient(NEAR_0, x * x)
  return Math.sign(x) * (1 - erfc(size))
}

/** 1 − erf(x), accurate also when it is tiny. */
export function erfc(x: number): number {
  const size = Math.abs(x)
  if (size < 0.5) return 1 - erf(x)
  const tail = size > 30 ? 0 : expMinusSquare(size, 1) * erfcScaled(size)
  return x < 0 ? 2 - tail : tail
}

/** Standard normal probability below z. */
export function normCdf(z: number): number {
  const x = Math.abs(z) * Math.SQRT1_2
  if (x < 0.5) return 0.5 + 0.5 * erf(z * Math.SQRT1_2)
  const tail = x > 30 ? 0 : 0.5 * expMinusSquare(z, 0.5) * erfcScaled(x)
  return z > 0 ? 1 - tail : tail
}

/** Standard normal density. */
export const normPdf = (z: number): number => (Math.abs(z) > 40 ? 0 : expMinusSquare(z, 0.5) / SQRT_2PI)

/** The z below which a standard normal value lies with probability p; not a number unless 0 < p < 1. */
export function normInv(p: number): number {
  if (!(p > 0 && p < 1)) return Number.NaN
  if (p > 0.5) return -normInv(1 - p)
  return -Math.SQRT2 * (p > 0.3 ? erfInvNear0(1 - 2 * p) : erfcInv(2 * p))
}

/** The x with erf(x) = t, for 0 ≤ t < 0.4. */
function erfInvNear0(t: number): number {
  let x = t / (2 * ONE_OVER_SQRT_PI)
  for (let round = 0; round < 5; round++) x -= (erf(x) - t) * (Math.exp(x * x) / (2 * ONE_OVER_SQRT_PI))
  return x
}

/**
 * The x with erfc(x) = t, for t < 0.6: Newton's method on the logarithm, which is nearly a parabola
 * and does not underflow.
 */
function erfcInv(t: number): number {
  const target = Math.log(t)
  let x = Math.sqrt(-target)
  for (let round = 0; round < 40; round++) {
    const scaled = x < 0.5 ? Math.exp(x * x) * erfc(x) : erfcScaled(x)
    const step = ((Math.log(scaled) - x * x - target) * scaled) / (2 * ONE_OVER_SQRT_PI)
    x += step
    if (Math.abs(step) < 1e-9 * x) break
  }
  return x
}
