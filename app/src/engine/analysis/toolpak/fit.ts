// Least squares by orthogonal columns: each X column is centred, scaled to length 1 and freed of the earlier ones.
// Unlike sums of squares and products this keeps its digits for dates, years and other columns that hardly vary.
import { mean } from '../../functions/stats/sums.ts'
import { add, type Precise, remaining } from './exact.ts'

type Column = Float64Array

/** Sum of the products of two columns, with what each addition left out. */
function dot(a: Column, b: Column): number {
  let sum = 0
  let rest = 0
  for (let i = 0; i < a.length; i++) {
    const x = a[i]! * b[i]!
    const next = sum + x
    rest += Math.abs(sum) >= Math.abs(x) ? sum - next + x : x - next + sum
    sum = next
  }
  return Number.isFinite(rest) ? sum + rest : sum
}

/** Takes a multiple of another column from a column. */
function subtract(from: Column, times: number, column: Column): void {
  for (let i = 0; i < from.length; i++) from[i]! -= times * column[i]!
}

/** Takes the orthogonal columns out of a column, twice for what rounding left; returns how much of each it had. */
function free(column: Column, orthogonal: readonly Column[]): number[] {
  const parts = orthogonal.map(() => 0)
  for (let pass = 0; pass < 2; pass++) {
    orthogonal.forEach((other, i) => {
      const part = dot(other, column)
      parts[i]! += part
      subtract(column, part, other)
    })
  }
  return parts
}

/** Columns of which less is left than this lose digits that are worked out again. */
const NEARLY_DEPENDENT = 0.01

export interface Fit {
  /** The intercept first, when there is one. */
  beta: number[]
  /** Diagonal of the inverted matrix of squares and products: each one's share of the residual variance. */
  variances: number[]
  residuals: Float64Array
  /** Sums of squares, about the mean when there is an intercept: all of Y, and what the fit leaves. */
  total: number
  left: number
  /** What the fit explains. */
  explained: number
}

/** Fits y to columns of the same length; null when some of them depend on each other. */
export function leastSquares(
  y: readonly number[],
  columns: readonly (readonly number[])[],
  hasIntercept: boolean,
): Fit | null {
  const n = y.length
  const centre = (list: readonly number[]): number => (hasIntercept ? mean(list) : 0)
  const centred = (list: readonly number[], middle: number): Column => {
    const result = new Float64Array(n)
    for (let i = 0; i < n; i++) result[i] = list[i]! - middle
    return result
  }
  const middles = columns.map(centre)
  const lengths: number[] = []
  const orthogonal: Column[] = []
  /** Column j of the triangle: how much of the earlier orthogonal columns it had, and what was left of it. */
  const triangle: number[][] = []
  for (const [j, list] of columns.entries()) {
    const column = centred(list, middles[j]!)
    const length = Math.sqrt(dot(column, column))
    if (!(length > 0)) return null
    let largest = 0
    for (let i = 0; i < n; i++) {
      column[i]! /= length
      largest = Math.max(largest, Math.abs(list[i]!))
    }
    const parts = free(column, orthogonal)
    const left = Math.sqrt(dot(column, column))
    if (!(left > 1e-12 && left > 4 * 2 ** -52 * Math.sqrt(n) * (largest / length))) return null
    for (let i = 0; i < n; i++) column[i]! /= left
    lengths.push(length)
    orthogonal.push(column)
    triangle.push([...parts, left])
  }

  const middleY = centre(y)
  let residuals = centred(y, middleY)
  const total = dot(residuals, residuals)
  const k = columns.length

  /** Solves triangle · x = parts, from the last column up, in the units of the data. */
  const solved = (parts: readonly number[]): number[] => {
    const x = [...parts]
    for (let j = k - 1; j >= 0; j--) {
      x[j]! /= triangle[j]![j]!
      for (let i = 0; i < j; i++) x[i]! -= triangle[j]![i]! * x[j]!
    }
    return x.map((value, j) => value / lengths[j]!)
  }
  /** Coefficients from slopes, for a column with a mean; the intercept makes up for the means. */
  const withIntercept = (slopes: number[], middle: number): number[] =>
    hasIntercept ? [middle - slopes.reduce((sum, slope, j) => sum + slope * middles[j]!, 0), ...slopes] : slopes

  const parts = free(residuals, orthogonal)
  let beta = withIntercept(solved(parts), middleY).map((high): Precise => ({ high, low: 0 }))
  if (triangle.some(column => column.at(-1)! < NEARLY_DEPENDENT)) {
    for (let round = 0; round < 3; round++) {
      const rest = remaining(y, columns, beta, hasIntercept)
      const middle = centre(Array.from(rest))
      const column = centred(Array.from(rest), middle)
      const correction = withIntercept(solved(free(column, orthogonal)), middle)
      if (!correction.every(Number.isFinite)) break
      beta = beta.map((coefficient, j) => add(coefficient, correction[j]!))
    }
    residuals = remaining(y, columns, beta, hasIntercept)
  }

  const inverse = columns.map((_, i) => solved(columns.map((_, j) => (i === j ? 1 : 0))))
  const squares = (list: readonly number[]): number => list.reduce((sum, x) => sum + x * x, 0)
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
