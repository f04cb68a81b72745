// Dates moved by months, and the time between two dates in days, months, years and year fractions.
import { ERR, wholePart } from '../../core/index.ts'
import { def, flag, num, numberOr, takes } from '../../evaluate/services.ts'
import type { Value } from '../../types.ts'
import { keyword } from '../text/characters.ts'
import { asDate, type Day, date, day, daysInMonth, monthStart } from './calendar.ts'

def(
  'EDATE',
  takes([day, num], ([d, months]) => {
    const month = d.m + wholePart(months)
    return asDate(monthStart(d.y, month) + Math.min(d.d, daysInMonth(d.y, month)) - 1)
  }),
  { min: 2, max: 2, lift: 'all' },
)
def(
  'EOMONTH',
  takes([day, num], ([d, months]) => {
    const month = d.m + wholePart(months)
    return asDate(monthStart(d.y, month) + daysInMonth(d.y, month) - 1)
  }),
  { min: 2, max: 2, lift: 'all' },
)

/** Whole days between two dates, times of day left out. */
const daysBetween = (start: number, end: number): number => Math.floor(end) - Math.floor(start)

const wholeMonths = (a: Day, b: Day): number => (b.y - a.y) * 12 + b.m - a.m - (b.d < a.d ? 1 : 0)

/** Days since the start's day of the month came round last; in a shorter month that is its last day. */
function daysBeyondMonths(a: Day, b: Day): number {
  if (b.d >= a.d) return b.d - a.d
  const before = daysInMonth(b.y, b.m - 1)
  return b.d + before - Math.min(a.d, before)
}

/** Days since the start's day of the year came round last. */
function daysBeyondYears(a: Day, b: Day): number {
  const anniversary = monthStart(b.y, a.m) + a.d - 1
  const last = anniversary > b.serial ? monthStart(b.y - 1, a.m) + a.d - 1 : anniversary
  return Math.floor(b.serial) - last
}

/** What DATEDIF counts, by its unit. */
const UNITS: ReadonlyMap<string, (a: Day, b: Day) => number> = new Map([
  ['d', (a, b) => daysBetween(a.serial, b.serial)],
  ['m', wholeMonths],
  ['y', (a, b) => Math.floor(wholeMonths(a, b) / 12)],
  ['ym', (a, b) => wholeMonths(a, b) % 12],
  ['md', daysBeyondMonths],
  ['yd', daysBeyondYears],
])

def(
  'DATEDIF',
  takes([day, day, keyword], ([a, b, unit]) => {
    const count = UNITS.get(unit)
    return count && a.serial <= b.serial ? count(a, b) : ERR.NUM
  }),
  { min: 3, max: 3, lift: 'all' },
)
def(
  'DAYS',
  takes([date, date], ([end, start]) => daysBetween(start, end)),
  { lift: 'all' },
)

/** Days between two dates in a year of twelve months of 30 days, the days of the month given. */
const days360 = (a: Day, d1: number, b: Day, d2: number): number => (b.y - a.y) * 360 + (b.m - a.m) * 30 + d2 - d1

const european = (a: Day, b: Day): number => days360(a, Math.min(a.d, 30), b, Math.min(b.d, 30))

function american(a: Day, b: Day, februaryEnds: boolean): number {
  const d1 = a.d === 31 || (februaryEnds && a.m === 2 && a.d === daysInMonth(a.y, 2)) ? 30 : a.d
  return days360(a, d1, b, b.d === 31 && d1 >= 30 ? 30 : b.d)
}

def(
  'DAYS360',
  takes([day, day, flag], ([a, b, europe]) => (europe ? european(a, b) : american(a, b, true))),
  { lift: 'all' },
)

/** Days between two dates in years of the average length of the calendar years they touch. */
function actualYears(a: Day, b: Day): number {
  const leapYearsTo = (y: number) => Math.floor(y / 4) - Math.floor(y / 100) + Math.floor(y / 400)
  const years = b.y - a.y + 1
  const days = years * 365 + leapYearsTo(b.y) - leapYearsTo(a.y - 1)
  return ((b.serial - a.serial) * years) / days
}

/** Year fractions by their basis, for dates in order. */
const BASES: ReadonlyMap<number, (a: Day, b: Day) => number> = new Map([
  [0, (a, b) => american(a, b, false) / 360],
  [1, actualYears],
  [2, (a, b) => (b.serial - a.serial) / 360],
  [3, (a, b) => (b.serial - a.serial) / 365],
  [4, (a, b) => european(a, b) / 360],
])

def(
  'YEARFRAC',
  takes([day, day, numberOr(0)], ([a, b, basis]): Value => {
    const fraction = BASES.get(basis)
    if (!fraction) return ERR.NUM
    return a.serial <= b.serial ? fraction(a, b) : fraction(b, a)
  }),
  { min: 2, max: 3, lift: 'all' },
)
