// Values with dates or other times, brought onto steps of equal length.
import { dateToSerial, ERR, isErr, serialToDate, type XLError } from '../../core/index.ts'
import { sizeOf, toMatrices } from '../../evaluate/services.ts'
import type { Value } from '../../types.ts'
import { mean } from '../stats/sums.ts'

/** An evenly spaced series and the way from a time to a place in it. */
export interface Series {
  y: Float64Array
  /** The smallest distance between two times. */
  step: number
  /** Steps from the last one to a time, with a fraction. */
  stepsAfter(time: number): number
}

interface Point {
  time: number
  value: number
}

/** Longest series; a single stray date must not make a series of millions of steps. */
const MAX_STEPS = 1_000_000

/** What several values of one step make together, by the number that the user gives: 1 is the average. */
const AGGREGATIONS: readonly ((values: number[]) => number)[] = [
  mean,
  values => values.length,
  values => values.length,
  values => values.reduce((a, b) => Math.max(a, b)),
  values => {
    const order = values.toSorted((a, b) => a - b)
    return (order[Math.floor((order.length - 1) / 2)]! + order[Math.ceil((order.length - 1) / 2)]!) / 2
  },
  values => values.reduce((a, b) => Math.min(a, b)),
  values => values.reduce((sum, value) => sum + value, 0),
]

/** The points of two arguments, in order of time. Values that are no numbers are left out. */
function readPoints(values: Value, timeline: Value): Point[] | XLError {
  const read = toMatrices([values, timeline])
  const [a, b] = read.map(sizeOf)
  if (a!.rows * a!.cols !== b!.rows * b!.cols || a!.rows * a!.cols < 3) return ERR.NA
  const [amounts, times] = read.map(m => m.flat())
  const wholeColumn = read[1]!.whole !== undefined
  const points: Point[] = []
  for (const [i, time] of times!.entries()) {
    const value = amounts![i]
    if (isErr(time)) return time
    if (typeof time !== 'number') {
      // A whole column is blank below its last date.
      if (wholeColumn && time === null && value === null) continue
      return ERR.VALUE
    }
    if (typeof value === 'number') points.push({ time, value })
  }
  return points.sort((p, q) => p.time - q.time)
}

/** The day of a month's date that stands for the given day; short months end earlier. */
const dayIn = (y: number, m: number, day: number): number =>
  Math.min(dateToSerial(y, m, day), dateToSerial(y, m + 1, 0))

/** Months from the year 0 to a date, counted from the given day of the month, with a fraction. */
function monthsOf(time: number, day: number): number {
  const { y, m } = serialToDate(time)
  const month = time < dayIn(y, m, day) ? m - 1 : m
  const from = dayIn(y, month, day)
  return y * 12 + month + (time - from) / (dayIn(y, month + 1, day) - from)
}

/** The day of the month that all dates fall on, where the end of a short month counts as any later day. */
function commonDay(points: readonly Point[]): number | null {
  const day = points.reduce((latest, { time }) => Math.max(latest, serialToDate(time).d), 0)
  const isOnDay = ({ time }: Point): boolean => {
    const { y, m } = serialToDate(time)
    return time === dayIn(y, m, day)
  }
  return points.every(isOnDay) ? day : null
}

/** The evenly spaced series of values at times; gaps are filled by lines, or by 0 when `completion` is 0. */
export function readSeries(values: Value, timeline: Value, completion: number, aggregation: number): Series | XLError {
  const points = readPoints(values, timeline)
  if (isErr(points)) return points
  const aggregate = AGGREGATIONS[Math.trunc(aggregation) - 1]
  let smallest = Number.POSITIVE_INFINITY
  for (let i = 1; i < points.length; i++) {
    const distance = points[i]!.time - points[i - 1]!.time
    if (distance > 0 && distance < smallest) smallest = distance
  }
  if (!aggregate || smallest === Number.POSITIVE_INFINITY) return ERR.NUM

  // Months differ in length, but one month after the other is one step after the other.
  const day = smallest >= 28 && smallest <= 31 ? commonDay(points) : null
  const first = points[0]!.time
  const stepsTo = (time: number): number =>
    day === null ? (time - first) / smallest : monthsOf(time, day) - monthsOf(first, day)
  const slotOf = (time: number): number => Math.floor(stepsTo(time) + 0.5)
  const last = slotOf(points.at(-1)!.time)
  if (!(last < MAX_STEPS)) return ERR.NUM

  const y = new Float64Array(last + 1)
  let before = -1
  for (let i = 0; i < points.length; ) {
    const slot = slotOf(points[i]!.time)
    const together: number[] = []
    for (; i < points.length && slotOf(points[i]!.time) === slot; i++) together.push(points[i]!.value)
    y[slot] = aggregate(together)
    for (let gap = before + 1; gap < slot && completion !== 0; gap++) {
      y[gap] = y[before]! + ((y[slot]! - y[before]!) * (gap - before)) / (slot - before)
    }
    before = slot
  }
  return { y, step: smallest, stepsAfter: time => withoutNoise(stepsTo(time) - last) }
}

/** A number of steps that is whole except for the rounding of dates with hours in them. */
function withoutNoise(steps: number): number {
  const whole = Math.round(steps)
  return Math.abs(steps - whole) < 1e-6 ? whole : steps
}
