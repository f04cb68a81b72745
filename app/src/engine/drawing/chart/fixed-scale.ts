// Scales of which a person or a file has fixed something: ends, steps, or that each step multiplies.
import { type AxisRules, FREE_AXIS } from './checked-axes.ts'
import { niceStep, type Scale, type ScaleOptions, scaleFor, timeTicks } from './ticks.ts'

/** Lines that an axis can have at most, whatever its steps are to be. */
const MOST_LINES = 200

export const isFixed = ({ min, max, step, logBase }: AxisRules): boolean =>
  min !== null || max !== null || step !== null || logBase !== null

/** Values from one to another at steps, as whole counts of them. */
function ticksFrom(from: number, to: number, step: number): number[] {
  const count = Math.min(MOST_LINES, Math.floor((to - from) / step + 1e-9))
  return Array.from({ length: count + 1 }, (_, i) => Number((from + i * step).toPrecision(12)))
}

/** A scale on which equal distances multiply; `low` is the smallest value above zero. */
function logScale(low: number, high: number, base: number, rules: AxisRules, { most, fromZero }: ScaleOptions): Scale {
  const power = (value: number): number => Math.log(value) / Math.log(base)
  // A bar needs some height for its value to show.
  const first = fromZero ? Math.ceil(power(low) - 1e-9) - 1 : Math.floor(power(low) + 1e-9)
  const from = rules.min ?? base ** first
  const end = rules.max ?? base ** Math.ceil(power(high) - 1e-9)
  const to = end > from ? end : from * base
  const count = Math.floor(power(to / from) + 1e-9)
  const stride = Math.max(1, Math.ceil(count / most))
  const powers = Array.from({ length: Math.floor(count / stride) + 1 }, (_, i) => from * base ** (i * stride))
  const ticks = powers.map(tick => Number(tick.toPrecision(12)))
  return { from, to, step: 0, ticks, logBase: base }
}

/** The scale from a fixed beginning or the usual one to a fixed end or the first line that no value passes. */
function linearScale(usual: number, high: number, { min, max, step }: AxisRules, options: ScaleOptions): Scale {
  const { most, isTime = false, whole = false } = options
  const start = min ?? usual
  const size = Math.abs(start) * 0.1 || 1
  const end = max ?? (high > start ? high : start + size)
  const first = start < end ? start : end - size
  const isUsable = step !== null && (end - first) / step <= MOST_LINES
  if (!isUsable && isTime) {
    const little = (end - first) * 1e-6
    const ticks = timeTicks(first, end, most).filter(tick => tick >= first - little && tick <= end + little)
    return { from: first, to: end, step: end - first, ticks }
  }
  const each = isUsable && step !== null ? step : niceStep((end - first) / most, whole)
  const from = min === null ? Math.min(first, Math.floor(first / each + 1e-9) * each) : first
  const to = max === null ? from + Math.max(1, Math.ceil((end - from) / each - 1e-9)) * each : end
  return { from, to, step: each, ticks: ticksFrom(from, to, each) }
}

/**
 * The scale of an axis on which values from `low` to `high` show, as far as its rules allow. `least` gives the
 * smallest value above zero.
 */
export function scaleWith(
  rules: AxisRules,
  low: number,
  high: number,
  options: ScaleOptions,
  least: () => number = () => low,
): Scale {
  const { reversed } = rules
  if (!isFixed(rules) || !Number.isFinite(low) || !Number.isFinite(high))
    return { ...scaleFor(low, high, options), reversed }
  const smallest = rules.logBase === null ? 0 : low > 0 ? low : least()
  if (rules.logBase !== null && smallest > 0 && Number.isFinite(smallest) && high > 0) {
    return { ...logScale(smallest, high, rules.logBase, rules, options), reversed }
  }
  const { max } = rules
  const usual = scaleFor(Math.min(low, max ?? low), max ?? high, options)
  return { ...linearScale(usual.from, high, rules, options), reversed }
}

/** Part of an axis's length at which a value lies: 0 at its beginning, 1 at its end, beyond both for other values. */
export function shareOf({ from, to, logBase, reversed }: Scale, value: number): number {
  let share = (value - from) / (to - from)
  // Zero lies infinitely far below on a logarithmic scale; this is far enough to be out of sight.
  if (logBase)
    share =
      value > 0
        ? Math.max(BELOW, (Math.log(value) - Math.log(from)) / (Math.log(to) - Math.log(from)))
        : value <= 0
          ? BELOW
          : value
  return reversed ? 1 - share : share
}
const BELOW = -5

/** The value nearest to another one that lies on an axis. */
export const onScale = ({ from, to }: Scale, value: number): number => Math.min(to, Math.max(from, value))

/** Whether an axis is too short for some values. */
export const isCut = (scale: Scale, low: number, high: number): boolean =>
  low <= high && ![low, high].every(value => Math.abs(shareOf(scale, value) - 0.5) <= 0.5 + 1e-6)

/** The scale of an axis about which nothing is fixed but perhaps its direction. */
export const directed = (scale: Scale, { reversed }: AxisRules = FREE_AXIS): Scale => ({ ...scale, reversed })

/** The texts at an axis's lines, without those for which there is no room between the others. */
export function spaced(texts: readonly string[], length: number, needed: number): readonly string[] {
  const each = length / Math.max(1, texts.length - 1)
  const stride = Math.ceil(needed / each)
  return stride > 1 ? texts.map((text, i) => (i % stride === 0 ? text : '')) : texts
}
