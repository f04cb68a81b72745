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

/**
 * What the lines of a logarithmic axis are, times powers of ten: the more of it shows, the fewer between two powers.
 */
const LOG_LINES: readonly (readonly number[])[] = [[1, 2, 3, 4, 5, 6, 8], [1, 2, 5], [1]]

const rounded = (value: number): number => Number(value.toPrecision(12))

/** Powers of a base from below one value to beyond another, each times some factors. */
function logLines(low: number, high: number, base: number, factors: readonly number[]): number[] {
  const power = (value: number): number => Math.log(value) / Math.log(base)
  const first = Math.floor(power(low) + 1e-9)
  const count = Math.min(MOST_LINES, Math.ceil(power(high) - 1e-9) - first + 1)
  const lines = Array.from({ length: count }, (_, i) => factors.map(factor => rounded(factor * base ** (first + i))))
  return lines.flat()
}

/** Whether as many lines as there are stand far enough apart, on a scale that has room for this many steps. */
function areApart(lines: readonly number[], most: number): boolean {
  const whole = Math.log(lines.at(-1)! / lines[0]!)
  return lines.every((line, i) => i === 0 || Math.log(line / lines[i - 1]!) / whole >= 0.9 / most)
}

/** The lines nearest around some values. */
function around(lines: readonly number[], low: number, high: number): number[] {
  const first = lines.findLastIndex(line => line <= low * (1 + 1e-9))
  const last = lines.findIndex(line => line >= high * (1 - 1e-9))
  return lines.slice(Math.max(0, first), last < 0 ? undefined : Math.max(last, first + 1) + 1)
}

/** The lines that show values on a logarithmic axis, from the last one below them to the first above. */
function linesFor(low: number, high: number, base: number, { most, ...options }: ScaleOptions): number[] {
  // Within one power of ten equal steps are as good as any.
  if (base === 10 && high < low * 2)
    return [...scaleFor(low, high, { ...options, most, fromZero: false, narrow: 2 }).ticks]
  const sets = base === 10 ? LOG_LINES : [[1]]
  const found = sets.map(factors => around(logLines(low, high, base, factors), low, high))
  const fitting = found.find(lines => lines.length > 1 && areApart(lines, most))
  const lines = fitting ?? found.at(-1)!
  const stride = Math.max(1, Math.ceil((lines.length - 1) / most))
  const thinned = lines.filter((_, i) => i % stride === 0)
  return thinned.at(-1)! < high ? [...thinned, rounded(thinned.at(-1)! * base ** stride)] : thinned
}

/**
 * A scale on which equal distances multiply; `low` is the smallest value above zero. A step that was chosen is a
 * distance, or for a power of the base what each line multiplies by.
 */
function logScale(low: number, high: number, base: number, rules: AxisRules, options: ScaleOptions): Scale {
  // A bar needs some height for its value to show.
  const power = Math.log(low) / Math.log(base)
  const least = options.fromZero ? base ** (Math.ceil(power - 1e-9) - 1) : low
  const start = rules.min ?? least
  const end = rules.max ?? high
  const usual = linesFor(start, end > start ? end : start * base, base, options)
  const from = rules.min ?? usual[0]!
  const to = rules.max !== null && rules.max > from ? rules.max : usual.at(-1)!
  const ticks = chosenLines(from, to, base, rules.step) ?? usual
  const shown = ticks.filter(tick => tick >= from * (1 - 1e-9) && tick <= to * (1 + 1e-9))
  return { from, to, step: 0, ticks: shown.length > 0 ? shown : [from], logBase: base }
}

/** Lines at the steps that were chosen; null without any, or when they would be too many. */
function chosenLines(from: number, to: number, base: number, step: number | null): number[] | null {
  if (step === null) return null
  const powers = Math.log(step) / Math.log(base)
  const isFactor = powers > 0.5 && Math.abs(powers - Math.round(powers)) < 1e-9
  if (isFactor && to / from >= step) {
    return Array.from({ length: Math.floor(Math.log(to / from) / Math.log(step) + 1e-9) + 1 }, (_, i) =>
      rounded(from * step ** i),
    )
  }
  const first = Math.ceil(from / step - 1e-9)
  const count = Math.floor(to / step + 1e-9) - first + 1
  return count > 0 && count <= MOST_LINES ? Array.from({ length: count }, (_, i) => rounded((first + i) * step)) : null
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

/** The texts at the lines of a scale, without those for which there is no room between the others. */
export function spaced(scale: Scale, texts: readonly string[], length: number, needed: number): readonly string[] {
  if (scale.logBase) return spacedUnevenly(scale, texts, length, needed)
  const each = length / Math.max(1, texts.length - 1)
  const stride = Math.ceil(needed / each)
  // Zero is the last to lose its text.
  const first = Math.max(0, scale.ticks.indexOf(0)) % stride
  return stride > 1 ? texts.map((text, i) => (i % stride === first ? text : '')) : texts
}

/** The same where lines stand closer and closer: powers of the base have their texts first. */
function spacedUnevenly(scale: Scale, texts: readonly string[], length: number, needed: number): readonly string[] {
  const isPower = (i: number): boolean => {
    const power = Math.log(scale.ticks[i]!) / Math.log(scale.logBase!)
    return Math.abs(power - Math.round(power)) < 1e-9
  }
  const places = scale.ticks.map(tick => shareOf(scale, tick) * length)
  const order = [...texts.keys()].sort((a, b) => Number(isPower(b)) - Number(isPower(a)) || a - b)
  const kept: number[] = []
  for (const i of order) if (kept.every(other => Math.abs(places[i]! - places[other]!) >= needed * 0.95)) kept.push(i)
  return texts.map((text, i) => (kept.includes(i) ? text : ''))
}
