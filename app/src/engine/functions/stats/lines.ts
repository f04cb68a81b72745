// Fitted lines and exponential curves as arrays: TREND, GROWTH, LINEST and LOGEST. Every entry of
// their arguments counts as a number, a blank as 0; what is no number spoils the fit.
import { ERR, isErr, Matrix, toBool, type XLError } from '../../core/index.ts'
import { def, deref1, plainNumber, toMatrices, toMatrix } from '../../evaluate/services.ts'
import type { Value } from '../../types.ts'
import { fitLine, type Line } from './pairs.ts'
import { memoryOfPairs } from './remembered.ts'

/** A fitted line with the shape of the x values it was fitted to, or of the y values without any. */
interface Fit {
  line: Line
  hasIntercept: boolean
  xs: number[]
  shape: Matrix
}

const isGiven = (v: Value): boolean => v !== undefined

/** Fits a line to y values, or to their logarithms; without x values they are 1, 2, 3 and so on. */
function fitLines(knownYs: Value, knownXs: Value, hasIntercept: boolean, logarithms: boolean): Fit {
  const [yValues, xValues] = toMatrices([knownYs, knownXs])
  const numbers = yValues.flat().map(plainNumber)
  const ys = logarithms ? numbers.map(Math.log) : numbers
  const shape = isGiven(knownXs) ? xValues : yValues
  const xs = isGiven(knownXs) ? shape.flat().map(plainNumber) : ys.map((_, i) => i + 1)
  return { line: fitLine(xs, ys, !hasIntercept), hasIntercept, xs, shape }
}

/** Fits known so far, by whether they have an intercept and whether they are those of logarithms. */
const MEMORIES = [memoryOfPairs<Fit>(), memoryOfPairs<Fit>(), memoryOfPairs<Fit>(), memoryOfPairs<Fit>()] as const

function fit(knownYs: Value, knownXs: Value, constant: Value, logarithms: boolean): Fit | XLError {
  const hasIntercept = isGiven(constant) ? toBool(deref1(constant)) : true
  if (isErr(hasIntercept)) return hasIntercept
  const memory = MEMORIES[(hasIntercept ? 1 : 0) + (logarithms ? 2 : 0)]!
  return memory(knownYs, knownXs, () => fitLines(knownYs, knownXs, hasIntercept, logarithms))
}

/** Registers a function that gives the values of a fitted line or curve. */
function predicting(name: string, logarithms: boolean): void {
  const f = ([knownYs, knownXs, newXs, constant]: Value[]): Value => {
    const fitted = fit(knownYs, knownXs, constant, logarithms)
    if (isErr(fitted)) return fitted
    const { line, shape } = fitted
    const predict = (v: Value): number => {
      const y = line.meanY + line.slope * (plainNumber(v) - line.meanX)
      return logarithms ? Math.exp(y) : y
    }
    if (isGiven(newXs)) return toMatrix(newXs).map(predict)
    return Matrix.fill(shape.rows, shape.cols, (r, c) => predict(fitted.xs[r * shape.cols + c]))
  }
  def(name, f, { min: 1, max: 4 })
}
predicting('TREND', false)
predicting('GROWTH', true)

/** Slope, intercept, their standard errors, and how well the line fits. */
function statistics({ n, slope, intercept, meanX, sxx, syy, residual }: Line, hasIntercept: boolean): Matrix {
  const freedom = n - (hasIntercept ? 2 : 1)
  const error = Math.sqrt(residual / freedom)
  const explained = slope * slope * sxx
  return new Matrix([
    [slope, intercept],
    // A line through the origin has no intercept that could be off.
    [error / Math.sqrt(sxx), hasIntercept ? error * Math.sqrt(1 / n + (meanX * meanX) / sxx) : ERR.NA],
    [explained / syy, error],
    [explained / (residual / freedom), freedom],
    [explained, residual],
  ])
}

def('LINEST', ([knownYs, knownXs, constant, stats]) => {
  const fitted = fit(knownYs, knownXs, constant, false)
  if (isErr(fitted)) return fitted
  const wantsStatistics = toBool(deref1(stats))
  if (isErr(wantsStatistics)) return wantsStatistics
  const { line, hasIntercept } = fitted
  return wantsStatistics ? statistics(line, hasIntercept) : new Matrix([[line.slope, line.intercept]])
})

def('LOGEST', ([knownYs, knownXs, constant]) => {
  const fitted = fit(knownYs, knownXs, constant, true)
  return isErr(fitted) ? fitted : new Matrix([[Math.exp(fitted.line.slope), Math.exp(fitted.line.intercept)]])
})
