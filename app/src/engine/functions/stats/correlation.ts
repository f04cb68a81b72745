// How two lists of numbers go together: correlation, covariance and the straight line through their
// points, which also predicts.
import { ERR, isErr, type XLError } from '../../core/index.ts'
import { def, finite, num } from '../../evaluate/services.ts'
import type { FunctionOptions, Value } from '../../types.ts'
import { fitLine, type Line, pairs } from './pairs.ts'
import { memoryOfPairs } from './remembered.ts'

const TWO: FunctionOptions = { min: 2, max: 2 }

const lineThrough = memoryOfPairs<Line | XLError>()

/** The result of a function of two lists; the first list gives the line's x. */
function answer(x: Value, y: Value, compute: (line: Line) => number | XLError): Value {
  const line = lineThrough(x, y, () => {
    const points = pairs(x, y)
    return isErr(points) ? points : fitLine(points.xs, points.ys)
  })
  if (isErr(line)) return line
  const result = compute(line)
  return typeof result === 'number' ? finite(result) : result
}

/** The correlation, never beyond 1 by a rounding error. */
function correlation({ sxx, syy, sxy }: Line): number {
  const product = sxx * syy
  const scale = product > 1e-290 && product < 1e290 ? Math.sqrt(product) : Math.sqrt(sxx) * Math.sqrt(syy)
  return Math.max(-1, Math.min(1, sxy / scale))
}

const correl = (line: Line): number | XLError =>
  line.n < 2 || line.sxx === 0 || line.syy === 0 ? ERR.DIV0 : correlation(line)
def('CORREL PEARSON', ([a, b]) => answer(a, b, correl), TWO)
def('RSQ', ([ys, xs]) => answer(ys, xs, line => correlation(line) ** 2))
def('COVARIANCE.P COVAR', ([a, b]) => answer(a, b, line => line.sxy / line.n))
def('COVARIANCE.S', ([a, b]) => answer(a, b, line => (line.n < 2 ? ERR.DIV0 : line.sxy / (line.n - 1))))

const sloping = (value: (line: Line) => number) => (line: Line) => (line.sxx === 0 ? ERR.DIV0 : value(line))
const slope = sloping(line => line.slope)
const intercept = sloping(line => line.intercept)
def('SLOPE', ([ys, xs]) => answer(xs, ys, slope), TWO)
def('INTERCEPT', ([ys, xs]) => answer(xs, ys, intercept), TWO)
def('STEYX', ([ys, xs]) => answer(xs, ys, line => (line.n < 3 ? ERR.DIV0 : Math.sqrt(line.residual / (line.n - 2)))))

def(
  'FORECAST FORECAST.LINEAR',
  ([at, ys, xs]) => {
    const x = num(at)
    if (isErr(x)) return x
    const yAt = sloping(line => line.meanY + line.slope * (x - line.meanX))
    return answer(xs, ys, yAt)
  },
  { min: 3, max: 3, lift: [0] },
)
