// Exponential smoothing after Holt and Winters: a level, a trend and, when the series repeats, one
// term per position of its season. The smoothing constants are those of a small grid that would have
// predicted the series best, one step at a time.
import { betaTails } from '../dist/beta.ts'
import { normInv } from '../dist/normal.ts'

/** A fitted series, from which any future step can be predicted. */
export interface Model {
  /** The series, one number per step. */
  y: Float64Array
  level: number
  trend: number
  /** What is added at each position of the season; a single 0 without one. */
  seasonal: Float64Array
  alpha: number
  beta: number
  gamma: number
  /** Square root of the mean squared error of the one-step predictions. */
  rmse: number
  /** What each step from the second season on, or from the second step, was predicted as one step before. */
  predictions: Float64Array
}

type Constants = Pick<Model, 'alpha' | 'beta' | 'gamma'>
type Start = Pick<Model, 'level' | 'trend' | 'seasonal'>

const ALPHAS = [0.05, 0.1, 0.2, 0.3, 0.45, 0.6, 0.8, 0.95]
const BETAS = [0.01, 0.05, 0.1, 0.2, 0.4]
const GAMMAS = [0.05, 0.1, 0.3, 0.5]
const LONGEST_SEASON = 24
/** A season is believed when its error is at most this share of that without one. */
const BETTER = 0.8

/** Level, trend and seasonal terms before the first prediction, from the means of the complete seasons. */
function startOf(y: Float64Array, season: number): Start {
  const seasonal = new Float64Array(season)
  if (season === 1) return { level: y[0]!, trend: y[1]! - y[0]!, seasonal }
  const seasons = Math.floor(y.length / season)
  const means = Array.from({ length: seasons }, (_, i) => {
    let sum = 0
    for (let j = 0; j < season; j++) sum += y[i * season + j]!
    return sum / season
  })
  const trend = seasons > 1 ? (means[1]! - means[0]!) / season : 0
  const middle = (season - 1) / 2
  for (let j = 0; j < season; j++) {
    let sum = 0
    for (let i = 0; i < seasons; i++) sum += y[i * season + j]! - (means[i]! + trend * (j - middle))
    seasonal[j] = sum / seasons
  }
  return { level: means[0]! + trend * middle, trend, seasonal }
}

/**
 * Runs through the series and changes `state` into that after its last step. Returns the sum of the
 * squared errors, or infinity as soon as it exceeds `limit`. Predictions are kept when there is room for them.
 */
function smooth(
  y: Float64Array,
  state: Start,
  { alpha, beta, gamma }: Constants,
  limit: number,
  predictions?: Float64Array,
): number {
  const { seasonal } = state
  const season = seasonal.length
  let { level, trend } = state
  let sum = 0
  let position = 0
  for (let t = season; t < y.length; t++) {
    const actual = y[t]!
    const term = seasonal[position]!
    const expected = level + trend
    const error = actual - (expected + term)
    if (predictions) predictions[t - season] = expected + term
    sum += error * error
    if (sum > limit) return Number.POSITIVE_INFINITY
    const next = alpha * (actual - term) + (1 - alpha) * expected
    trend = beta * (next - level) + (1 - beta) * trend
    level = next
    seasonal[position] = gamma * (actual - next) + (1 - gamma) * term
    if (++position === season) position = 0
  }
  state.level = level
  state.trend = trend
  return sum
}

interface Best extends Constants {
  season: number
  /** Mean squared error. */
  score: number
}

/** The constants with the smallest error for a season, if that error is below `limit`. */
function bestConstants(y: Float64Array, season: number, limit: number): Best | null {
  const start = startOf(y, season)
  const count = Math.max(1, y.length - season)
  const state: Start = { ...start, seasonal: new Float64Array(season) }
  let smallest = limit * count
  let best: Constants | null = null
  for (const alpha of ALPHAS) {
    for (const beta of BETAS) {
      for (const gamma of season === 1 ? [0] : GAMMAS) {
        state.level = start.level
        state.trend = start.trend
        state.seasonal.set(start.seasonal)
        const constants = { alpha, beta, gamma }
        const sum = smooth(y, state, constants, smallest)
        if (sum >= smallest) continue
        smallest = sum
        best = constants
      }
    }
  }
  return best && { ...best, season, score: smallest / count }
}

/** Only one series in 300 without a season has one as clear as this by chance. */
const CHANCE = 0.003

/**
 * How likely chance alone makes the positions of a season differ this much, once the trend between its first and
 * last repetition is taken off.
 */
function chanceOf(y: Float64Array, season: number): number {
  const repetitions = Math.floor(y.length / season)
  const meanOf = (from: number): number => {
    let sum = 0
    for (let i = 0; i < season; i++) sum += y[from + i]!
    return sum / season
  }
  const last = (repetitions - 1) * season
  const slope = (meanOf(last) - meanOf(0)) / last
  const straight = y.map((value, i) => value - y[0]! - slope * i)
  const mean = straight.reduce((sum, value) => sum + value, 0) / y.length
  const means = new Float64Array(season)
  straight.forEach((value, i) => {
    means[i % season]! += value / Math.ceil((y.length - (i % season)) / season)
  })
  let between = 0
  let within = 0
  straight.forEach((value, i) => {
    const own = means[i % season]!
    between += (own - mean) ** 2
    within += (value - own) ** 2
  })
  const all = between + within
  const size = y.reduce((most, value) => Math.max(most, Math.abs(value)), 0)
  // What is left by rounding is nothing.
  const nothing = y.length * (size * 1e-12) ** 2
  if (between <= nothing) return 1
  if (within <= nothing) return 0
  return betaTails((y.length - season - 1) / 2, (season - 1) / 2, within / all, between / all).lower
}

/** The length of the season that is least likely by chance, the shortest of equals; 1 when chance could make any. */
function clearestSeason(y: Float64Array): number {
  let best = { season: 1, chance: CHANCE }
  for (let season = 2; season <= Math.min(LONGEST_SEASON, Math.floor(y.length / 2)); season++) {
    const chance = y.length - season > 2 ? chanceOf(y, season) : 1
    if (chance < best.chance) best = { season, chance }
  }
  return best.season
}

/** The length of the season: a number of steps, 1 for none, or found in the series. */
export type Season = number | 'auto'

function chooseSeason(y: Float64Array, season: Season): Best | null {
  const any = Number.POSITIVE_INFINITY
  if (season !== 'auto') return bestConstants(y, season >= 2 && 2 * season <= y.length ? season : 1, any)
  const plain = bestConstants(y, 1, any)
  const length = clearestSeason(y)
  return (plain && length > 1 && bestConstants(y, length, BETTER * plain.score)) || plain
}

/** The constants of a longer series are chosen by its latest steps, so that no series takes seconds. */
const LONG_SERIES = 20_000

/** Forecasts stand in columns, one formula per date over the same series: the latest fit serves them all. */
let latest: { model: Model; season: Season } | null = null

/** Fits a series of at least 3 numbers; null when they are too large to compute with. */
export function fitSeries(y: Float64Array, season: Season): Model | null {
  const known = latest?.model.y
  if (known && latest?.season === season && known.length === y.length && known.every((v, i) => v === y[i])) {
    return latest.model
  }
  const best = chooseSeason(y.length > LONG_SERIES ? y.subarray(-LONG_SERIES) : y, season)
  if (!best) return null
  const { alpha, beta, gamma } = best
  const state = startOf(y, best.season)
  const predictions = new Float64Array(y.length - best.season)
  const sum = smooth(y, state, best, Number.POSITIVE_INFINITY, predictions)
  const rmse = Math.sqrt(sum / Math.max(1, predictions.length))
  const model: Model = { ...state, y, alpha, beta, gamma, rmse, predictions }
  latest = { model, season }
  return model
}

/** The value predicted for a whole number of steps after the last one; at step 0 the last value itself. */
export function predict({ y, level, trend, seasonal }: Model, step: number): number {
  if (step === 0) return y[y.length - 1]!
  return level + step * trend + seasonal[(y.length + step - 1) % seasonal.length]!
}

/** How far from its prediction a step's value lies at most, with a confidence between 0 and 1. */
export function halfWidth({ rmse, alpha, beta }: Model, step: number, confidence: number): number {
  const growth = 1 + step * beta + (step * (2 * step - 1) * beta * beta) / 6
  return -normInv((1 - confidence) / 2) * rmse * Math.sqrt(1 + (step - 1) * alpha * alpha * growth)
}

export interface ForecastOptions {
  season?: Season
  /** How surely a value lies between the bounds, 0.95 by default. */
  confidence?: number
}

/** Every step's actual value with its prediction from the steps before. */
export const oneStepErrors = ({ y, predictions }: Model): [actual: number, predicted: number][] =>
  Array.from(predictions, (predicted, i) => [y[y.length - predictions.length + i]!, predicted])

/** Predictions with their bounds, and the model that made them. */
export interface Forecast extends Pick<Model, 'y' | 'alpha' | 'beta' | 'gamma' | 'rmse'> {
  values: number[]
  lower: number[]
  upper: number[]
  /** Length of the season, 1 without one. */
  season: number
  errs: [actual: number, predicted: number][]
}

/**
 * Predicts the next `count` steps of an evenly spaced series. Entries that are no numbers are left out;
 * null when fewer than 3 remain.
 */
export function forecast(
  values: readonly unknown[],
  count: number,
  { season = 'auto', confidence = 0.95 }: ForecastOptions = {},
): Forecast | null {
  const y = Float64Array.from(values.filter(v => typeof v === 'number').filter(Number.isFinite))
  const model = y.length < 3 ? null : fitSeries(y, season)
  if (!model) return null
  const steps = Array.from({ length: count }, (_, i) => i + 1)
  const predicted = steps.map(step => predict(model, step))
  const widths = steps.map(step => halfWidth(model, step, confidence))
  const { alpha, beta, gamma, rmse, seasonal } = model
  return {
    values: predicted,
    lower: predicted.map((value, i) => value - widths[i]!),
    upper: predicted.map((value, i) => value + widths[i]!),
    season: seasonal.length,
    rmse,
    alpha,
    beta,
    gamma,
    errs: oneStepErrors(model),
    y,
  }
}
