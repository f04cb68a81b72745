// The dates that a function such as DATESYTD stands for: some of those that a column holds, by the ones that are
// visible.
import { dateToSerial, monthIndex, serialToDate } from '../../core/index.ts'
import { DaxError } from '../../workbook/model-record.ts'
import type { DaxValue } from './model-values.ts'
import { isBlank, num } from './model-values.ts'
import type { Dates } from './table.ts'

/** What a period is worked out from. Dates go by their places among all dates of the column. */
interface Period {
  readonly dates: Dates
  /** In ascending order; there is at least one. */
  readonly visible: Int32Array
  /** The arguments after the column. */
  readonly args: readonly DaxValue[]
  readonly interval: string
}

/** Months counted from year 0. */
const monthOf = (date: number): number => {
  const { y, m } = serialToDate(date)
  return y * 12 + m - 1
}
const startOf = (month: number): number => dateToSerial(Math.floor(month / 12), (month % 12) + 1, 1)
/** The same day of another month, or that month's last day when it is shorter. */
export function movedDay(date: number, months: number): number {
  const month = monthOf(date) + months
  return Math.min(startOf(month) + serialToDate(date).d - 1, startOf(month + 1) - 1)
}

/** The place of the first date that isn't before another. */
function placeOf({ values }: Dates, date: number): number {
  let [low, high] = [0, values.length]
  while (low < high) {
    const middle = (low + high) >> 1
    if (values[middle]! < date) low = middle + 1
    else high = middle
  }
  return low
}
function places(from: number, to: number): Int32Array {
  return Int32Array.from({ length: Math.max(0, to - from) }, (_, i) => from + i)
}
/** All dates from one through another. */
function between(dates: Dates, from: number, to: number): Int32Array {
  const end = placeOf(dates, to)
  return places(placeOf(dates, from), dates.values[end] === to ? end + 1 : end)
}
/** All dates of whole months. */
const inMonths = (dates: Dates, first: number, last: number): Int32Array =>
  places(placeOf(dates, startOf(first)), placeOf(dates, startOf(last + 1)))

const firstOf = ({ dates, visible }: Period): number => dates.values[visible[0]!]!
const lastOf = ({ dates, visible }: Period): number => dates.values[visible.at(-1)!]!

/** Months that are visible as a whole move as a whole, other dates day by day. */
function moved({ dates, visible }: Period, months: number): Int32Array {
  const found = new Set<number>()
  for (let i = 0; i < visible.length; ) {
    const month = monthOf(dates.values[visible[i]!]!)
    const whole = inMonths(dates, month, month)
    let end = i
    while (end < visible.length && visible[end]! <= whole.at(-1)!) end++
    if (end - i === whole.length) for (const place of inMonths(dates, month + months, month + months)) found.add(place)
    else {
      for (const place of visible.subarray(i, end)) {
        const day = movedDay(dates.values[place]!, months)
        const there = placeOf(dates, day)
        if (dates.values[there] === day) found.add(there)
      }
    }
    i = end
  }
  return Int32Array.from(found).sort()
}

function movedDays({ dates, visible }: Period, days: number): Int32Array {
  const found = Array.from(visible, place => {
    const date = dates.values[place]! + days
    const there = placeOf(dates, date)
    return dates.values[there] === date ? there : -1
  })
  return Int32Array.from(found.filter(place => place >= 0))
}

/** Months of each interval; days are none. */
const MONTHS: readonly (readonly [begins: string, months: number])[] = [
  ['day', 0],
  ['year', 12],
  ['quarter', 3],
]
const monthsIn = (interval: string): number => MONTHS.find(([begins]) => interval.startsWith(begins))?.[1] ?? 1

/** The last day of a business year such as "6/30" or "30 June". */
function yearEnd(value: DaxValue): { m: number; d: number } {
  const parts = String(value ?? '').match(/\d+|[a-z]+/gi) ?? []
  const named = parts.map(part => monthIndex(part)).find(month => month >= 0)
  const numbers = parts.map(Number).filter(number => number > 0)
  const [a = 0, b = 0] = numbers
  const [m, d] = named !== undefined ? [named + 1, a] : a > 12 ? [b, a] : [a, b]
  if (m < 1 || m > 12 || d < 1 || d > 31) throw new DaxError(`"${value}" is no end of a year, like "6/30".`)
  return { m, d }
}
function startOfYear(date: number, end: DaxValue): number {
  const { y } = serialToDate(date)
  if (isBlank(end)) return dateToSerial(y, 1, 1)
  const { m, d } = yearEnd(end)
  const endIn = (year: number): number => Math.min(dateToSerial(year, m, d), startOf(year * 12 + m) - 1)
  return (Math.floor(date) > endIn(y) ? endIn(y) : endIn(y - 1)) + 1
}

interface PeriodFunction {
  min: number
  max: number
  places(period: Period): Int32Array
}
const period = (min: number, max: number, find: PeriodFunction['places']): PeriodFunction => ({
  min,
  max,
  places: find,
})

/** By their names. The interval of a function stands after its number. */
export const PERIODS: { readonly [name: string]: PeriodFunction } = {
  DATESYTD: period(1, 2, at => between(at.dates, startOfYear(lastOf(at), at.args[0] ?? null), lastOf(at))),
  DATESQTD: period(1, 1, at => {
    const month = monthOf(lastOf(at))
    return between(at.dates, startOf(month - (month % 3)), lastOf(at))
  }),
  DATESMTD: period(1, 1, at => between(at.dates, startOf(monthOf(lastOf(at))), lastOf(at))),
  SAMEPERIODLASTYEAR: period(1, 1, at => moved(at, -12)),
  DATEADD: period(2, 3, at => {
    const count = Math.trunc(num(at.args[0] ?? null))
    const months = monthsIn(at.interval)
    return months === 0 ? movedDays(at, count) : moved(at, months * count)
  }),
  PARALLELPERIOD: period(2, 3, at => {
    const count = Math.trunc(num(at.args[0] ?? null))
    const months = monthsIn(at.interval) || 1
    const first = monthOf(firstOf(at))
    const last = monthOf(lastOf(at))
    const from = first - (first % months) + months * count
    return inMonths(at.dates, from, last - (last % months) + months * (count + 1) - 1)
  }),
  PREVIOUSYEAR: period(1, 1, at => {
    const { y } = serialToDate(firstOf(at))
    return inMonths(at.dates, (y - 1) * 12, y * 12 - 1)
  }),
  PREVIOUSMONTH: period(1, 1, at => {
    const month = monthOf(firstOf(at)) - 1
    return inMonths(at.dates, month, month)
  }),
  DATESBETWEEN: period(3, 3, at => {
    const [from = null, to = null] = at.args
    const start = isBlank(from) ? -Infinity : num(from)
    return between(at.dates, start, isBlank(to) ? Infinity : num(to))
  }),
}
