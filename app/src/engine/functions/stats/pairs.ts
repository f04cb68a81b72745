// Two lists read side by side, and the straight line through their points.
import { ERR, isErr, Matrix, type XLError } from '../../core/index.ts'
import { sizeOf, toMatrices } from '../../evaluate/services.ts'
import type { Value } from '../../types.ts'
import { mean, total } from './sums.ts'

/**
 * Visits the positions where both arguments hold numbers, in row-major order. The first error value
 * of either, or the first one `visit` returns, ends the walk and is returned; so is #N/A for
 * arguments of different sizes.
 */
export function eachPair(
  first: Value,
  second: Value,
  visit: (x: number, y: number) => XLError | undefined,
): XLError | undefined {
  const read = toMatrices([first, second])
  const [a, b] = read.map(sizeOf)
  if (a!.rows * a!.cols !== b!.rows * b!.cols) return ERR.NA
  const [xs, ys] = a!.rows === b!.rows ? read : read.map(m => new Matrix([m.flat()]))
  const rows = Math.min(xs!.rows, ys!.rows)
  const cols = Math.min(xs!.cols, ys!.cols)
  for (let r = 0; r < rows; r++) {
    for (let c = 0; c < cols; c++) {
      const x = xs!.get(r, c)
      const y = ys!.get(r, c)
      if (isErr(x)) return x
      if (isErr(y)) return y
      const failed = typeof x === 'number' && typeof y === 'number' ? visit(x, y) : undefined
      if (failed) return failed
    }
  }
  return undefined
}

/** The numbers of two arguments that stand at the same positions. */
export function pairs(first: Value, second: Value): { xs: number[]; ys: number[] } | XLError {
  const xs: number[] = []
  const ys: number[] = []
  const failed = eachPair(first, second, (x, y) => {
    xs.push(x)
    ys.push(y)
    return undefined
  })
  return failed ?? { xs, ys }
}

/** A line fitted by least squares, with the sums that its statistics need. */
export interface Line {
  n: number
  slope: number
  intercept: number
  meanX: number
  meanY: number
  /** Squared and mixed deviations from the means; from 0 for a line through the origin. */
  sxx: number
  syy: number
  sxy: number
  /** Sum of the squared distances of the points from the line, along y. */
  residual: number
}

/** The line through points; xs decide how many there are. Through the origin it has no intercept. */
export function fitLine(xs: readonly number[], ys: readonly number[], throughOrigin = false): Line {
  const matching = ys.length > xs.length ? ys.slice(0, xs.length) : ys
  const meanX = throughOrigin ? 0 : mean(xs)
  const meanY = throughOrigin ? 0 : mean(matching)
  const y = (i: number) => (ys[i] ?? Number.NaN) - meanY
  const sxx = total(xs, x => (x - meanX) ** 2)
  const syy = total(xs, (_, i) => y(i) ** 2)
  const sxy = total(xs, (x, i) => (x - meanX) * y(i))
  const slope = sxy / sxx
  const residual = total(xs, (x, i) => (y(i) - slope * (x - meanX)) ** 2)
  return { n: xs.length, slope, intercept: meanY - slope * meanX, meanX, meanY, sxx, syy, sxy, residual }
}
