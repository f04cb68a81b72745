// Where the lines of a value axis stand. Steps are those that people count in: 1, 2 or 5 times a power of
// ten, quarters of large ones, and for times minutes, hours, days, months and years.
import { dateToSerial, SECONDS_A_DAY, serialToDate } from '../../core/index.ts'

export interface Scale {
  /** Values at the two ends of the axis. */
  readonly from: number
  readonly to: number
  /** Distance of the lines; 0 where it grows. */
  readonly step: number
  readonly ticks: readonly number[]
  /** Equal distances multiply by the same number. */
  readonly logBase?: number
  /** The axis begins where others end. */
  readonly reversed?: boolean
}

export interface ScaleOptions {
  /** Most steps that fit. */
  readonly most: number
  /** Lengths are compared, so the axis begins at zero. */
  readonly fromZero: boolean
  /** Values are dates or times. */
  readonly isTime?: boolean
  /** All values are whole numbers, so no line stands between two of them. */
  readonly whole?: boolean
  /** The axis leaves zero out when the values span less than this part of the largest. */
  readonly narrow?: number
}

/** Ticks are computed from whole counts of steps, so that 0.1 + 0.2 never shows. */
const multiple = (count: number, step: number): number => Number((count * step).toPrecision(12))

/** The smallest step that people count in and that is not below a length. */
export function niceStep(least: number, whole = false): number {
  if (!(least > 0) || !Number.isFinite(least)) return 1
  if (whole && least <= 1) return 1
  const power = 10 ** Math.floor(Math.log10(least))
  const part = least / power
  const quarters = whole ? power >= 100 : power >= 10 || power <= 0.1
  const factors = quarters ? [1, 2, 2.5, 5, 10] : [1, 2, 5, 10]
  const factor = factors.find(candidate => part <= candidate * (1 + 1e-9)) ?? 10
  return Number((factor * power).toPrecision(12))
}

/** Steps of time axes in days, up to a month. */
const TIME_STEPS: readonly number[] = [
  ...[1, 5, 10, 30, 60, 300, 600, 900, 1800, 3600, 7200, 10_800, 21_600, 43_200].map(s => s / SECONDS_A_DAY),
  ...[1, 2, 3, 7, 14],
]
/** Longer steps, in months. */
export const MONTH_STEPS: readonly number[] = [1, 2, 3, 6, 12, 24, 60, 120, 240, 600, 1200, 6000, 12_000]
const DAYS_A_MONTH = 30.4

/** Dates or times from one to another at steps of the calendar, limited in number. */
export function timeTicks(from: number, to: number, most: number, least = 0): number[] {
  const room = Math.max((to - from) / Math.max(1, most), least)
  const ticks: number[] = []
  const step = TIME_STEPS.find(candidate => candidate >= room * (1 - 1e-9))
  if (step !== undefined) {
    // Several days at a time are counted from the first date.
    const start = step > 1 ? from % step : 0
    const first = Math.ceil((from - start) / step - 1e-6)
    for (let i = first; start + i * step <= to + step * 1e-6; i++) ticks.push(multiple(i, step) + start)
    return ticks
  }
  const months = MONTH_STEPS.find(candidate => candidate * DAYS_A_MONTH >= room) ?? MONTH_STEPS.at(-1)!
  const { y, m } = serialToDate(Math.max(0, from))
  const start = Math.ceil((y * 12 + m - 1) / months) * months
  for (let month = start; ; month += months) {
    const serial = dateToSerial(Math.floor(month / 12), (month % 12) + 1, 1)
    if (!(serial <= to) || ticks.length > most * 2 + 2) return ticks
    if (serial >= from) ticks.push(serial)
  }
}

/** Lines need not begin at zero when all of their values lie within this part of the largest one. */
const NARROW = 1 / 3

/** Values closer together than this part of their size are the same for an axis: its lines could not be told apart. */
const SAME = 1e-10
/** Smaller numbers are zero for an axis. */
const SMALLEST = 1e-290

/** The scale of an axis on which values from `low` to `high` show. */
export function scaleFor(low: number, highest: number, options: ScaleOptions): Scale {
  const { most, fromZero, isTime = false, whole = false, narrow = NARROW } = options
  if (!Number.isFinite(low) || !Number.isFinite(highest)) return { from: 0, to: 1, step: 1, ticks: [0, 1] }
  const size = Math.max(Math.abs(low), Math.abs(highest))
  if (size > 0 && size < SMALLEST) return scaleFor(0, 0, options)
  const high = highest - low <= size * SAME ? low : highest
  let from = low
  let to = high
  const isNarrow = !fromZero && high - low < size * narrow && low !== high
  if (!isNarrow && !isTime) {
    from = Math.min(0, low)
    to = Math.max(0, high)
  } else if (fromZero && isTime) from = Math.min(0, low)
  if (from === to) to = from === 0 ? 1 : from + Math.abs(from) * 0.1
  if (isTime) return timeScale(from, to, most)
  // A narrow band gets a little room, so that its ends don't lie on the frame.
  const spare = isNarrow ? (to - from) * 0.05 : 0
  let step = niceStep((to - from + 2 * spare) / most, whole)
  let first = Math.floor((from - spare) / step + 1e-9)
  let last = Math.ceil((to + spare) / step - 1e-9)
  // Rounding outwards at both ends can take one step more than fits.
  // An axis that crosses zero has a step on either side.
  while (last - first > Math.max(most, from < 0 && to > 0 ? 2 : 1)) {
    step = niceStep(step * 1.01, whole)
    first = Math.floor((from - spare) / step + 1e-9)
    last = Math.ceil((to + spare) / step - 1e-9)
  }
  const ticks = Array.from({ length: last - first + 1 }, (_, i) => multiple(first + i, step))
  return withoutEmptySteps({ from: ticks[0]!, to: ticks.at(-1)!, step, ticks }, low, high)
}

/** A value that reaches less than this part of a step beyond zero gets no step of its own. */
const LITTLE = 0.2

/** Cuts an axis a little beyond zero where the values hardly cross it, instead of at the next step. */
function withoutEmptySteps(scale: Scale, low: number, high: number): Scale {
  const { step, ticks } = scale
  const isCutBelow = low < 0 && low > -LITTLE * step && high > 0
  const isCutAbove = high > 0 && high < LITTLE * step && low < 0
  if (isCutBelow === isCutAbove) return scale
  return isCutBelow
    ? { ...scale, from: low, ticks: ticks.filter(tick => tick >= 0) }
    : { ...scale, to: high, ticks: ticks.filter(tick => tick <= 0) }
}

function timeScale(from: number, to: number, most: number): Scale {
  const ticks = timeTicks(from, to, most)
  const step = ticks.length > 1 ? ticks[1]! - ticks[0]! : to - from
  // Durations end on a line; dates end where the values do.
  if (from !== 0) return { from, to, step, ticks }
  const end = Math.ceil(to / step - 1e-9) * step
  return { from, to: end, step, ticks: ends(ticks, end) }
}
const ends = (ticks: readonly number[], end: number): number[] =>
  ticks.length > 0 && ticks.at(-1)! >= end - 1e-9 ? [...ticks] : [...ticks, end]

/** The scale of shares of a whole: up to all of it, and below zero as far as there are negative ones. */
export function percentScale(most: number, low: number, high: number): Scale {
  const to = high > 0 || !(low < 0) ? 1 : 0
  const below = (step: number): number => Math.ceil(Math.min(1, Math.max(0, -low)) / step - 1e-9)
  const step = [0.1, 0.2, 0.25, 0.5].find(candidate => to / candidate + below(candidate) <= most) ?? 1
  const first = -below(step)
  const ticks = Array.from({ length: Math.round(to / step) - first + 1 }, (_, i) => multiple(first + i, step))
  return { from: ticks[0]!, to, step, ticks }
}

/** The same number of steps on another scale, so that its lines stand on those of the first. */
export function alignedTo(first: Scale, low: number, high: number): Scale {
  const steps = first.ticks.length - 1
  // Both axes have zero on the same line when the first has it inside.
  const below = first.ticks.filter(tick => tick < 0).length
  const from = Math.min(0, low)
  const to = Math.max(0, high)
  const least = Math.max(steps - below > 0 ? to / (steps - below) : 0, below > 0 ? -from / below : 0)
  if ((below === 0 && from < 0) || (steps === below && to > 0) || steps < 1) {
    return scaleFor(low, high, { most: Math.max(2, steps), fromZero: true })
  }
  const step = niceStep(least || 1)
  const ticks = Array.from({ length: steps + 1 }, (_, i) => multiple(i - below, step))
  return { from: ticks[0]!, to: ticks.at(-1)!, step, ticks }
}
