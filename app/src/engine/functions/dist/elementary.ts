// Small differences computed without losing digits: logarithms and powers near 1, where the plain
// formulas subtract almost equal numbers. Distributions and interest both live on them.

/** atanh(v) / v − 1 for |v| ≤ 1/2, which is v²/3 + v⁴/5 + … */
export function atanhRest(v: number): number {
  const square = v * v
  let power = square
  let sum = square / 3
  for (let k = 5; ; k += 2) {
    power *= square
    const next = sum + power / k
    if (!(next > sum)) return next
    sum = next
  }
}

/** ln(1 + u) − u for u > −1, accurate also when u is tiny. */
export function log1pMinus(u: number): number {
  if (u < -0.5 || u > 1) return Math.log1p(u) - u
  const v = u / (2 + u)
  return v * (2 * atanhRest(v) - u)
}

/** (1 + rate)^n, correct also when 1 + rate is no number that a double can hold. */
export function growth(rate: number, n: number): number {
  const base = 1 + rate
  const lost = rate - (base - 1)
  const power = base ** n
  return lost === 0 || base <= 0 || !Number.isFinite(power) ? power : power * (1 + (n * lost) / base)
}

/** (1 + rate)^n − 1, accurate also when it is close to 0. */
export function growthMinus1(rate: number, n: number): number {
  const exponent = n * Math.log1p(rate)
  return Math.abs(exponent) < 1 ? Math.expm1(exponent) : growth(rate, n) - 1
}

/** ln(a / b), accurate also when a and b are close; `difference` is a − b as exactly as it is known. */
export function logRatio(a: number, b: number, difference: number = a - b): number {
  const relative = difference / b
  return Math.abs(relative) < 0.5 ? Math.log1p(relative) : Math.log(a / b)
}

const GAUSS_POINTS = 40

/** Nodes and weights of Gauss-Legendre integration on [0, 1], made on first use. */
let gauss: readonly (readonly [node: number, weight: number])[] | null = null

function gaussRule(): readonly (readonly [number, number])[] {
  const n = GAUSS_POINTS
  return Array.from({ length: n }, (_, i) => {
    let x = Math.cos((Math.PI * (i + 0.75)) / (n + 0.5))
    let slope = 1
    for (let round = 0; round < 8; round++) {
      let before = 1
      let value = x
      for (let k = 2; k <= n; k++) {
        const next = ((2 * k - 1) * x * value - (k - 1) * before) / k
        before = value
        value = next
      }
      slope = (n * (before - x * value)) / (1 - x * x)
      x -= value / slope
    }
    return [(1 + x) / 2, 1 / ((1 - x * x) * slope * slope)] as const
  })
}

/**
 * ∫ exp(logarithm(v)) dv from 0 to where nothing is left of it, at most to `end`. Near 0 the
 * logarithm falls like −slope × v − curvature × v² / 2, and it has no sharp corners.
 */
export function integrateTail(slope: number, curvature: number, end: number, logarithm: (v: number) => number): number {
  const width = Math.min(end, 88 / (slope + Math.sqrt(slope * slope + 88 * curvature)))
  gauss ??= gaussRule()
  let sum = 0
  for (const [node, weight] of gauss) sum += weight * Math.exp(logarithm(width * node))
  return sum * width
}
