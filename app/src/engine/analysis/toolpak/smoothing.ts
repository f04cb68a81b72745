// Moving averages and exponential smoothing. Their results are formulas beside the data, so they follow it.
import { ERR, round15 } from '../../core/index.ts'
import { addExactly, type ExactSum, meanOf, NOTHING } from '../../functions/stats/sums.ts'
import type { Result } from './measures.ts'
import { bad, fx, Out } from './out.ts'

/** Addresses of the cells that hold the i-th value of the data, and that get its forecast. */
export interface SeriesCells {
  a: (i: number) => string
  f: (i: number) => string
}
interface SmoothingOptions {
  stdErr?: boolean
  ref: SeriesCells
}

/** For each number the sum of the last `span` numbers up to it, or of as many as there are. */
function runningSums(list: readonly number[], span: number): ExactSum[] {
  let sum = NOTHING
  return list.map((x, i) => {
    const change = i < span ? [x] : [x, -list[i - span]!]
    sum = addExactly(sum, change, 0, change.length)
    return sum
  })
}

/** Writes how far the last `span` forecasts were off, from the first row that has as many. */
function standardErrors(
  out: Out,
  values: readonly number[],
  forecast: readonly Result[],
  span: number,
  from: number,
  { a, f }: SeriesCells,
): void {
  const squares = values.map((x, i) => (typeof forecast[i] === 'number' ? (x - forecast[i]) ** 2 : 0))
  runningSums(squares, span).forEach(({ sum, rest }, i) => {
    if (i < from) {
      out.set(i, 1, ERR.NA)
      return
    }
    const first = i - span + 1
    const formula = `=SQRT(SUMXMY2(${a(first)}:${a(i)},${f(first)}:${f(i)})/${span})`
    out.set(i, 1, fx(formula, Math.sqrt(Math.max(0, sum + rest) / span)))
  })
}

/** Forecasts each value from the one before it and its forecast. The damping factor is the latter's weight. */
export function expSmoothing(values: readonly number[], options: SmoothingOptions & { damping?: number }): Out {
  const { damping = 0.3, ref, stdErr } = options
  if (!(damping >= 0 && damping <= 1)) bad('The damping factor must be between 0 and 1.')
  if (values.length < 2) bad('Exponential smoothing needs at least two numbers.')
  const weight = 1 - damping
  const out = new Out()
  const forecast: Result[] = [ERR.NA, values[0]!]
  out.set(0, 0, ERR.NA)
  out.set(1, 0, fx(`=${ref.a(0)}`, values[0]!))
  let last = values[0]!
  for (let i = 2; i < values.length; i++) {
    last = weight * values[i - 1]! + damping * last
    forecast.push(last)
    out.set(i, 0, fx(`=${round15(weight)}*${ref.a(i - 1)}+${round15(damping)}*${ref.f(i - 1)}`, last))
  }
  if (stdErr) standardErrors(out, values, forecast, 3, 3, ref)
  return out
}

/** The average of the last few values, for each value that has as many. */
export function movingAverage(values: readonly number[], options: SmoothingOptions & { interval?: number }): Out {
  const { interval = 3, ref, stdErr } = options
  const span = Math.trunc(interval)
  if (!(span >= 2)) bad('The interval must be a whole number of 2 or more.')
  if (span > values.length) bad("The interval can't be longer than the data.")
  const out = new Out()
  const forecast = runningSums(values, span).map((sum, i) => {
    const first = i - span + 1
    if (first < 0) {
      out.set(i, 0, ERR.NA)
      return ERR.NA
    }
    const average = meanOf(sum, span)
    out.set(i, 0, fx(`=AVERAGE(${ref.a(first)}:${ref.a(i)})`, average))
    return average
  })
  if (stdErr) standardErrors(out, values, forecast, span, 2 * span - 2, ref)
  return out
}
