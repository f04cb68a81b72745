// Fitted lines and exponential curves as arrays: TREND, GROWTH, LINEST and LOGEST, of one influence or several side by
// side. A point counts when all its numbers are there.
import { ERR, isErr, Matrix, toBool, type XLError } from '../../core/index.ts'
import { def, deref1, sizeOf, toMatrices, toMatrix } from '../../evaluate/services.ts'
import type { Value } from '../../types.ts'
import { leastSquares } from './least-squares/fit.ts'
import { OrthogonalColumns } from './least-squares/orthogonal.ts'
import { fitLine, type Line } from './pairs.ts'
import { memoryOfPairs } from './remembered.ts'

/** How influences stand in an array: one in all its cells, or several in its columns or rows. */
type Layout = 'one' | 'columns' | 'rows'

interface Points {
  layout: Layout
  /** The numbers of each influence, and what they lead to. */
  xs: number[][]
  ys: number[]
  /** The x values as they were given, or 1, 2, 3 and so on. */
  given: Matrix
}

/** A fitted line, in as many directions as there are influences. */
interface Fit extends Points {
  slopes: readonly number[]
  intercept: number
  predict: (xs: readonly number[]) => number
  statistics: () => Value[][]
}

const isGiven = (v: Value): boolean => v !== undefined

function layoutOf(ys: Matrix, xs: Matrix): Layout | null {
  const [y, x] = [sizeOf(ys), sizeOf(xs)]
  if (y.rows * y.cols === x.rows * x.cols) return 'one'
  if (y.cols === 1 && y.rows === x.rows) return 'columns'
  return y.rows === 1 && y.cols === x.cols ? 'rows' : null
}

/** The influences at each point of an array, as lists of numbers. */
function pointsIn(m: Matrix, layout: Layout): Value[][] {
  if (layout === 'columns') return m.data
  if (layout === 'one') return m.flat().map(v => [v])
  return Array.from({ length: m.cols }, (_, c) => m.data.map(row => row[c]))
}

function readPoints(knownYs: Value, knownXs: Value): Points | XLError {
  const [yValues, xValues] = toMatrices([knownYs, knownXs])
  const given = isGiven(knownXs) ? xValues : Matrix.fill(yValues.rows, yValues.cols, (r, c) => r * yValues.cols + c + 1)
  const layout = layoutOf(yValues, given)
  if (!layout) return ERR.REF
  const all = pointsIn(given, layout)
  const xs: number[][] = (all[0] ?? []).map(() => [])
  const ys: number[] = []
  for (const [i, y] of yValues.flat().entries()) {
    const point = all[i] ?? []
    const failed = [y, ...point].find(isErr)
    if (failed) return failed
    if (typeof y !== 'number' || !point.every(x => typeof x === 'number')) continue
    ys.push(y)
    for (const [k, x] of point.entries()) xs[k]!.push(x)
  }
  return ys.length > 0 ? { layout, xs, ys, given } : ERR.VALUE
}

function fitOne(points: Points, hasIntercept: boolean): Fit {
  const line = fitLine(points.xs[0]!, points.ys, !hasIntercept)
  const { slope, intercept, meanX, meanY } = line
  return {
    ...points,
    slopes: [slope],
    intercept,
    predict: ([x]) => meanY + slope * (x! - meanX),
    statistics: () => statisticsOfLine(line, hasIntercept),
  }
}

/** Places of the columns that don't follow from those before them. */
function independent(columns: readonly (readonly number[])[], hasIntercept: boolean): number[] {
  const kept: number[] = []
  for (const i of columns.keys()) {
    const tried = [...kept, i].map(k => columns[k]!)
    if (OrthogonalColumns.of(tried, hasIntercept)) kept.push(i)
  }
  return kept
}

function fitSeveral(points: Points, hasIntercept: boolean): Fit | XLError {
  const { xs, ys } = points
  const kept = independent(xs, hasIntercept)
  const fitted = leastSquares(
    ys,
    kept.map(i => xs[i]!),
    hasIntercept,
  )
  if (!fitted || kept.length === 0) return ERR.NUM
  const { beta, variances, total, left, explained } = fitted
  const first = hasIntercept ? 1 : 0
  /** Numbers of the kept columns among those of all: others have no influence of their own. */
  const spread = (numbers: readonly number[]): number[] =>
    xs.map((_, i) => (kept.includes(i) ? numbers[first + kept.indexOf(i)]! : 0))
  const slopes = spread(beta)
  const intercept = hasIntercept ? beta[0]! : 0
  const statistics = (): Value[][] => {
    const freedom = ys.length - kept.length - first
    const variance = left / freedom
    const errors = variances.map(share => Math.sqrt(share * variance))
    const rest = Array.from({ length: xs.length - 1 }, () => ERR.NA)
    return [
      [...slopes.toReversed(), intercept],
      [...spread(errors).toReversed(), hasIntercept ? errors[0]! : ERR.NA],
      [explained / total, Math.sqrt(variance), ...rest],
      [explained / kept.length / variance, freedom, ...rest],
      [explained, left, ...rest],
    ]
  }
  const predict = (x: readonly number[]): number => slopes.reduce((sum, slope, i) => sum + slope * x[i]!, intercept)
  return { ...points, slopes, intercept, predict, statistics }
}

/** Slope, intercept, their standard errors, and how well the line fits. */
function statisticsOfLine({ n, slope, intercept, meanX, sxx, syy, residual }: Line, hasIntercept: boolean): Value[][] {
  const freedom = n - (hasIntercept ? 2 : 1)
  const error = Math.sqrt(residual / freedom)
  const explained = slope * slope * sxx
  return [
    [slope, intercept],
    // A line through the origin has no intercept that could be off.
    [error / Math.sqrt(sxx), hasIntercept ? error * Math.sqrt(1 / n + (meanX * meanX) / sxx) : ERR.NA],
    [explained / syy, error],
    [explained / (residual / freedom), freedom],
    [explained, residual],
  ]
}

/** Fits known so far, by whether they have an intercept and whether they are those of logarithms. */
const MEMORIES = Array.from({ length: 4 }, () => memoryOfPairs<Fit | XLError>())

/** Fits a line to y values, or to their logarithms. */
function fit(knownYs: Value, knownXs: Value, constant: Value, logarithms: boolean): Fit | XLError {
  const hasIntercept = isGiven(constant) ? toBool(deref1(constant)) : true
  if (isErr(hasIntercept)) return hasIntercept
  const memory = MEMORIES[(hasIntercept ? 1 : 0) + (logarithms ? 2 : 0)]!
  return memory(knownYs, knownXs, () => {
    const read = readPoints(knownYs, knownXs)
    if (isErr(read)) return read
    const points = logarithms ? { ...read, ys: read.ys.map(Math.log) } : read
    return points.layout === 'one' ? fitOne(points, hasIntercept) : fitSeveral(points, hasIntercept)
  })
}

/** Registers a function that gives the values of a fitted line or curve. */
function predicting(name: string, logarithms: boolean): void {
  const f = ([knownYs, knownXs, newXs, constant]: Value[]): Value => {
    const fitted = fit(knownYs, knownXs, constant, logarithms)
    if (isErr(fitted)) return fitted
    const { layout, xs, given } = fitted
    const at = isGiven(newXs) ? toMatrix(newXs) : given
    const predict = (point: readonly Value[]): Value => {
      if (!point.every(x => typeof x === 'number')) return point.find(isErr) ?? ERR.VALUE
      const y = fitted.predict(point)
      return logarithms ? Math.exp(y) : y
    }
    if (layout === 'one') return at.map(x => predict([x]))
    if ((layout === 'columns' ? at.cols : at.rows) !== xs.length) return ERR.REF
    const results = pointsIn(at, layout).map(predict)
    return layout === 'columns' ? Matrix.ofColumn(results) : new Matrix([results])
  }
  def(name, f, { min: 1, max: 4 })
}
predicting('TREND', false)
predicting('GROWTH', true)

/** Registers a function that gives the factors of a fit, the last one first, and how good they are. */
function describing(name: string, logarithms: boolean): void {
  const f = ([knownYs, knownXs, constant, stats]: Value[]): Value => {
    const fitted = fit(knownYs, knownXs, constant, logarithms)
    if (isErr(fitted)) return fitted
    const wantsStatistics = toBool(deref1(stats))
    if (isErr(wantsStatistics)) return wantsStatistics
    const factors = [...fitted.slopes.toReversed(), fitted.intercept]
    const shown = logarithms ? factors.map(Math.exp) : factors
    return new Matrix(wantsStatistics ? [shown, ...fitted.statistics().slice(1)] : [shown])
  }
  def(name, f, { min: 1, max: 4 })
}
describing('LINEST', false)
describing('LOGEST', true)
