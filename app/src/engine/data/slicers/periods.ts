// The periods of timelines, and the words for a range of them.
import { dateToSerial, LAST_DAY, serialToDate } from '../../core/index.ts'
import type { TimelineLevel } from '../../workbook/pivot-records.ts'

/** A stretch of whole days on a timeline. */
export interface Period {
  /** First and last day. */
  from: number
  to: number
  label: string
  /** What stands above it where a year or month begins; empty elsewhere. */
  top: string
}

export interface Days {
  from: number
  to: number
}

/** Names of months in short. */
const SHORT = ['Jan', 'Feb', 'Mar', 'Apr', 'May', 'Jun', 'Jul', 'Aug', 'Sep', 'Oct', 'Nov', 'Dec'] as const
const monthName = (day: number): string => SHORT[serialToDate(day).m - 1]!
const quarterOf = (day: number): number => Math.ceil(serialToDate(day).m / 3)

/** Periods of some whole months each, from the one in which a day lies to that of another. */
function monthly(lo: number, hi: number, months: number, name: (from: number) => Omit<Period, keyof Days>): Period[] {
  const periods: Period[] = []
  const first = serialToDate(lo)
  let m = first.m - 1 - ((first.m - 1) % months)
  for (let from = dateToSerial(first.y, m + 1, 1); from <= hi; ) {
    m += months
    const next = dateToSerial(first.y + Math.floor(m / 12), (m % 12) + 1, 1)
    periods.push({ from, to: next - 1, ...name(from) })
    from = next
  }
  const [start] = periods
  if (start && months < 12) start.top = String(serialToDate(start.from).y)
  return periods
}

const yearAbove = (from: number): string => {
  const { y, m } = serialToDate(from)
  return m === 1 ? String(y) : ''
}

/** The periods of a timeline in their order. Lists have all of them; days are made when they are asked for. */
export type Periods = Pick<readonly Period[], 'length' | 'at' | 'slice'>

/** Every day from one to another: a single wrong date may make that millions. */
class EveryDay implements Periods {
  readonly length: number
  private readonly first: number

  constructor(first: number, last: number) {
    this.first = first
    this.length = Math.max(0, last - first + 1)
  }
  at(i: number): Period | undefined {
    if (i < 0 || i >= this.length) return undefined
    const day = this.first + i
    const { y, d } = serialToDate(day)
    return { from: day, to: day, label: String(d), top: d === 1 || i === 0 ? `${monthName(day)} ${y}` : '' }
  }
  slice(from = 0, to = this.length): Period[] {
    const count = Math.max(0, Math.min(to, this.length) - from)
    return Array.from({ length: count }, (_, i) => this.at(from + i)!)
  }
}

/** The periods from one day to another; none without a first day. */
export function periodsFor(lo: number | null, hi: number | null, level: TimelineLevel): Periods {
  if (lo === null || hi === null) return []
  const [first, last] = [Math.max(1, lo), Math.min(LAST_DAY, hi)]
  if (level === 'days') return new EveryDay(first, last)
  if (level === 'years') return monthly(first, last, 12, from => ({ label: String(serialToDate(from).y), top: '' }))
  if (level === 'quarters') {
    return monthly(first, last, 3, from => ({ label: `Q${quarterOf(from)}`, top: yearAbove(from) }))
  }
  return monthly(first, last, 1, from => ({ label: monthName(from).toUpperCase(), top: yearAbove(from) }))
}

/** What stands above the first period that shows when no year or month begins there. */
export function headingAt({ from }: Period, level: TimelineLevel): string {
  const { y } = serialToDate(from)
  return level === 'years' ? '' : level === 'days' ? `${monthName(from)} ${y}` : String(y)
}

/** One day in the words of a level. */
const WORDS: { readonly [level in TimelineLevel]: (day: number) => string } = {
  years: day => String(serialToDate(day).y),
  quarters: day => `Q${quarterOf(day)} ${serialToDate(day).y}`,
  months: day => `${monthName(day)} ${serialToDate(day).y}`,
  days(day) {
    const { y, m, d } = serialToDate(day)
    return `${m}/${d}/${y}`
  },
}

/** What a timeline lets through, such as "Jan - Mar 2024". */
export function daysText(days: Days | null, level: TimelineLevel): string {
  if (!days) return 'All Periods'
  const [from, to] = [days.from, days.to].map(WORDS[level]) as [string, string]
  if (from === to) return from
  const isOneYear = serialToDate(days.from).y === serialToDate(days.to).y
  return level === 'months' && isOneYear ? `${monthName(days.from)} - ${to}` : `${from} - ${to}`
}
