// Trend lines and error bars. In .xls files they are series of their own, which say whose they are.
import type { ChartErrorBars, ChartTrend, ErrorAmount, TrendKind } from '../../../drawing/records.ts'
import type { Fields } from '../records.ts'

const KINDS: readonly TrendKind[] = ['polynomial', 'exponential', 'logarithmic', 'power', 'movingAverage']

/** A number that may be missing; then it has bytes that no number has. */
function numberIn(fields: Fields): number | undefined {
  const value = fields.f64()
  return Number.isFinite(value) ? value : undefined
}

export function readTrend(fields: Fields): ChartTrend {
  const kind = KINDS[fields.u8()] ?? 'polynomial'
  const order = fields.u8()
  const intercept = numberIn(fields)
  const [equation, rSquared] = [fields.u8() !== 0, fields.u8() !== 0]
  const [forward = 0, backward = 0] = [numberIn(fields), numberIn(fields)]
  return {
    kind: kind === 'polynomial' && order < 2 ? 'linear' : kind,
    ...(kind === 'polynomial' && order >= 2 && { order }),
    ...(kind === 'movingAverage' && { period: order }),
    ...(intercept !== undefined && { intercept }),
    ...(forward > 0 && { forward }),
    ...(backward > 0 && { backward }),
    ...(equation && { equation }),
    ...(rSquared && { rSquared }),
  }
}

const AMOUNTS: readonly (ErrorAmount | undefined)[] = [
  undefined,
  'percentage',
  'fixed',
  'standardDeviation',
  'custom',
  'standardError',
]

/** The bars to one side; `cells` has the lengths of those that each point has of its own. */
export function readErrorBars(fields: Fields, cells: ChartErrorBars['plus']): ChartErrorBars {
  const direction = fields.u8()
  const amount = AMOUNTS[fields.u8()] ?? 'fixed'
  const caps = fields.u8() !== 0
  const value = fields.skip(1).f64()
  const side = direction % 2 === 1 ? 'plus' : 'minus'
  return {
    ...(direction <= 2 && { along: 'x' }),
    amount,
    side,
    ...(amount === 'custom' ? { [side]: cells ?? null } : amount !== 'standardError' && { value }),
    ...(!caps && { caps }),
  }
}

/** Bars to both sides are one set here. */
export function joinedBars(bars: readonly ChartErrorBars[]): ChartErrorBars[] {
  return (['x', undefined] as const).flatMap(along => {
    const own = bars.filter(one => one.along === along)
    const [first, other] = own
    if (!first || !other || first.side === other.side || first.amount !== other.amount) return own.slice(0, 1)
    const { side, ...both } = { ...other, ...first }
    return [both]
  })
}
