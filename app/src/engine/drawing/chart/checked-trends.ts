// The trend lines of a series with every field usable, and which charts can have them.
import type { Chart, ChartSeries, ChartTrend, ChartType, TrendKind } from '../records.ts'

/** What a trend line is to be. */
export interface Trend {
  readonly kind: TrendKind
  readonly name: string
  readonly order: number
  readonly period: number
  readonly forward: number
  readonly backward: number
  readonly intercept: number | null
  readonly equation: boolean
  readonly rSquared: boolean
}

/** The kinds of trend lines by what they are called, in the order of menus. */
export const TREND_NAMES: Readonly<Record<TrendKind, string>> = {
  linear: 'Linear',
  exponential: 'Exponential',
  logarithmic: 'Logarithmic',
  polynomial: 'Polynomial',
  power: 'Power',
  movingAverage: 'Moving Average',
}
export const TREND_KINDS = Object.keys(TREND_NAMES) as readonly TrendKind[]

export const ORDERS = { min: 2, max: 6 }
export const PERIODS = { min: 2, max: 255 }
/** Trend lines of one series. */
const MOST = 20

const TYPES: readonly ChartType[] = ['column', 'bar', 'line', 'area', 'scatter', 'combo']

/** Whether a series shows the trend lines that it has: it stands on the axis and not on other series. */
export function canHaveTrends({ type, sub }: Pick<Chart, 'type' | 'sub'>, kind?: unknown): boolean {
  if (!TYPES.includes(type)) return false
  return type === 'combo' ? sub !== 'areaCol' || kind !== 'area' : sub !== 'stacked' && sub !== 'percent'
}

const isNumber = (value: unknown): value is number => typeof value === 'number' && Number.isFinite(value)
const between = (value: unknown, { min, max }: { min: number; max: number }): number =>
  isNumber(value) ? Math.min(max, Math.max(min, Math.round(value))) : min
const distance = (value: unknown): number => (isNumber(value) ? Math.max(0, value) : 0)

function checked(trend: ChartTrend): Trend {
  const { name, intercept } = trend
  const kind = Object.hasOwn(TREND_NAMES, trend.kind) ? trend.kind : 'linear'
  // Means end where the points do.
  const isMean = kind === 'movingAverage'
  return {
    kind,
    name: typeof name === 'string' ? name.trim() : '',
    order: between(trend.order, ORDERS),
    period: between(trend.period, PERIODS),
    forward: isMean ? 0 : distance(trend.forward),
    backward: isMean ? 0 : distance(trend.backward),
    intercept: isNumber(intercept) ? intercept : null,
    equation: trend.equation === true,
    rSquared: trend.rSquared === true,
  }
}

/** The trend lines that a series' record holds, at their places. */
export function trendsOf({ trends }: Pick<ChartSeries, 'trends'>): Trend[] {
  const list: unknown = trends
  if (!Array.isArray(list)) return []
  return list.slice(0, MOST).map(trend => checked(typeof trend === 'object' && trend !== null ? trend : {}))
}
