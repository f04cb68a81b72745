// Least squares. Where columns nearly depend on each other, the first result is improved until its digits hold.
import { mean } from '../sums.ts'
import { add, exactProduct, type Precise, remaining } from './exact.ts'
import { addTimes, type Column, centred, dot, OrthogonalColumns } from './orthogonal.ts'

/** Columns of which less is left than this lose digits that are worked out again. */
const NEARLY_DEPENDENT = 0.01
const ROUNDS = 3

export interface Fit {
  /** The intercept first, when there is one. */
  beta: number[]
  /** Diagonal of the inverted matrix of squares and products: each one's share of the residual variance. */
  variances: number[]
  residuals: Column
  /** Sums of squares, about the mean when there is an intercept: all of Y, and what the fit leaves. */
  total: number
  left: number
  /** What the fit explains. */
  explained: number
}

const squares = (list: readonly number[]): number => list.reduce((sum, x) => sum + x * x, 0)

/** Fits y to columns of the same length; null when some of them depend on each other. */
export function leastSquares(
  y: readonly number[],
  columns: readonly (readonly number[])[],
  hasIntercept: boolean,
): Fit | null {
  const n = y.length
  const known = OrthogonalColumns.of(columns, hasIntercept)
  if (!known) return null
  /** Coefficients from slopes, for a column with a mean; the intercept makes up for the means of the others. */
  const withIntercept = (slopes: readonly number[], middle: number): number[] =>
    hasIntercept
      ? [middle - slopes.reduce((sum, slope, j) => sum + slope * known.middles[j]!, 0), ...slopes]
      : [...slopes]

  const middle = hasIntercept ? mean(y) : 0
  const residuals = centred(y, middle)
  const total = dot(residuals, residuals)
  const parts = known.free(residuals)
  let beta = withIntercept(known.slopes(parts), middle).map((high): Precise => ({ high, low: 0 }))

  // Corrects coefficients and residuals together (the method of Björck): what both leave of Y, and what the residuals
  // still have in common with the columns, is found with twice the digits.
  for (let round = 0; round < ROUNDS && known.leastLeft < NEARLY_DEPENDENT; round++) {
    const rest = remaining(y, columns, beta, hasIntercept, residuals)
    const common = hasIntercept ? -exactProduct(residuals, null) / n : 0
    const products = columns.map((column, j) => -exactProduct(residuals, column) - known.middles[j]! * common * n)
    const restMiddle = hasIntercept ? mean(Array.from(rest)) : 0
    const change = centred(rest, restMiddle)
    const shared = known.partsOf(products)
    const explained = known.free(change).map((part, j) => part - shared[j]!)
    const correction = withIntercept(known.slopes(explained), restMiddle - common)
    if (!correction.every(Number.isFinite)) break
    beta = beta.map((coefficient, j) => add(coefficient, correction[j]!))
    shared.forEach((part, j) => {
      addTimes(change, part, known.basis[j]!)
    })
    for (let i = 0; i < n; i++) residuals[i]! += change[i]! + common
  }

  const inverse = columns.map((_, i) => known.slopes(columns.map((_, j) => (i === j ? 1 : 0))))
  const variances = columns.map((_, j) => squares(inverse.map(column => column[j]!)))
  if (hasIntercept) variances.unshift(1 / n + squares(inverse.map(column => withIntercept(column, 0)[0]!)))
  return {
    beta: beta.map(({ high }) => high),
    variances,
    residuals,
    total,
    left: dot(residuals, residuals),
    explained: squares(parts),
  }
}
