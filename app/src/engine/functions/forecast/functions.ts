// FORECAST.ETS and its companions. An array of targets is computed from one fit of the series.
import { ERR, isErr, toNum, type XLError } from '../../core/index.ts'
import { def, deref1, finite, lift1, num, optNum } from '../../evaluate/services.ts'
import type { Value } from '../../types.ts'
import { mean } from '../stats/sums.ts'
import { readSeries, type Series } from './series.ts'
import { fitSeries, halfWidth, type Model, oneStepErrors, predict, type Season } from './smoothing.ts'

const HOURS_IN_YEAR = 8760

/** 0 asks for no season, 1 for one that is found in the series. */
function readSeason(v: Value): Season | XLError {
  if (v === undefined) return 'auto'
  const n = num(v)
  if (isErr(n)) return n
  if (n < 0 || n > HOURS_IN_YEAR || !Number.isInteger(n)) return ERR.NUM
  return n === 0 ? 1 : n === 1 ? 'auto' : n
}

interface Fitted {
  series: Series
  model: Model
}

/** Reads and fits a series; the first argument with an error decides. */
function fitArguments(
  values: Value,
  timeline: Value,
  seasonality: Value,
  dataCompletion: Value,
  aggregation: Value,
): Fitted | XLError {
  const season = readSeason(seasonality)
  if (isErr(season)) return season
  const completion = dataCompletion === undefined ? 1 : num(dataCompletion)
  if (isErr(completion)) return completion
  const aggregate = optNum(deref1(aggregation), 1)
  if (isErr(aggregate)) return aggregate
  const series = readSeries(values, timeline, completion, aggregate)
  if (isErr(series)) return series
  const model = series.y.length < 3 ? null : fitSeries(series.y, season)
  return model ? { series, model } : ERR.NA
}

/** Gives every target after the end of the series what `compute` makes of its distance in steps. */
function forTargets(
  targets: Value,
  fit: () => Fitted | XLError,
  compute: (model: Model, steps: number) => number,
): Value {
  let fitted: Fitted | XLError | undefined
  return lift1(targets, v => {
    const target = toNum(v)
    if (isErr(target)) return target
    fitted ??= fit()
    if (isErr(fitted)) return fitted
    const steps = fitted.series.stepsAfter(target)
    return steps > 0 ? finite(compute(fitted.model, steps)) : ERR.NUM
  })
}

def(
  'FORECAST.ETS',
  ([targets, values, timeline, ...options]) => {
    const [seasonality, completion, aggregation] = options
    const fit = () => fitArguments(values, timeline, seasonality, completion, aggregation)
    return forTargets(targets, fit, (model, steps) => {
      const before = Math.floor(steps)
      const value = predict(model, before)
      return before === steps ? value : value + (predict(model, before + 1) - value) * (steps - before)
    })
  },
  { min: 3, max: 6 },
)

def(
  'FORECAST.ETS.CONFINT',
  ([targets, values, timeline, confidenceLevel, ...options]) => {
    const [seasonality, completion, aggregation] = options
    const confidence = confidenceLevel === undefined ? 0.95 : num(confidenceLevel)
    const fit = () => {
      if (isErr(confidence)) return confidence
      if (!(confidence > 0 && confidence < 1)) return ERR.NUM
      return fitArguments(values, timeline, seasonality, completion, aggregation)
    }
    return forTargets(targets, fit, (model, steps) => halfWidth(model, Math.ceil(steps), Number(confidence)))
  },
  { min: 3, max: 7 },
)

def(
  'FORECAST.ETS.SEASONALITY',
  ([values, timeline, completion, aggregation]) => {
    const fitted = fitArguments(values, timeline, undefined, completion, aggregation)
    if (isErr(fitted)) return fitted
    const season = fitted.model.seasonal.length
    return season === 1 ? 0 : season
  },
  { min: 2, max: 4 },
)

/** Mean of something over all one-step predictions. */
const meanOf = (model: Model, term: (actual: number, predicted: number) => number): number =>
  mean(oneStepErrors(model).map(([actual, predicted]) => term(actual, predicted)))
const meanError = (model: Model): number => meanOf(model, (actual, predicted) => Math.abs(actual - predicted))

/** Mean error of predicting every value by the one before it. */
const naiveError = ({ y }: Model): number =>
  y.reduce((sum, value, i) => (i === 0 ? 0 : sum + Math.abs(value - y[i - 1]!)), 0) / (y.length - 1)

/** What FORECAST.ETS.STAT tells, by its number from 1. */
const STATISTICS: readonly ((fitted: Fitted) => number)[] = [
  ({ model }) => model.alpha,
  ({ model }) => model.beta,
  ({ model }) => model.gamma,
  ({ model }) => meanError(model) / naiveError(model),
  ({ model }) =>
    meanOf(model, (actual, predicted) => {
      const size = Math.abs(actual) + Math.abs(predicted)
      return size === 0 ? 0 : (2 * Math.abs(actual - predicted)) / size
    }),
  ({ model }) => meanError(model),
  ({ model }) => model.rmse,
  ({ series }) => series.step,
]

def(
  'FORECAST.ETS.STAT',
  ([values, timeline, type, seasonality, completion, aggregation]) => {
    const n = num(type)
    if (isErr(n)) return n
    const statistic = STATISTICS[Math.trunc(n) - 1]
    if (!statistic) return ERR.NUM
    const fitted = fitArguments(values, timeline, seasonality, completion, aggregation)
    return isErr(fitted) ? fitted : finite(statistic(fitted))
  },
  { min: 3, max: 6 },
)
