// Built-in functions on dates and times.
import { DAY_NAMES, dateToSerial, MONTH_NAMES, nowSerial, SECONDS_A_DAY, serialToDate } from '../../../core/index.ts'
import { given, splitDate, toBool, toDate, toInt, toStr } from '../convert.ts'
import { fail } from '../errors.ts'
import type { Runtime } from '../host.ts'
import { type MacroValue, VDate } from '../macro-values.ts'
import { type Arguments, def } from './registry.ts'
import { intOr } from './text.ts'

const serialOf = (v: MacroValue | undefined, rt: Runtime): number => toDate(v, rt).v
const secondsOf = (v: MacroValue | undefined, rt: Runtime): number => splitDate(serialOf(v, rt)).seconds
const dayOf = (serial: number): number => splitDate(serial).day

def('now', '', () => new VDate(nowSerial()))
def('date', '', () => new VDate(Math.floor(nowSerial())))
def('time', '', () => {
  const now = nowSerial()
  return new VDate(now - Math.floor(now))
})
def('timer', '', () => {
  const now = new Date()
  return now.getHours() * 3600 + now.getMinutes() * 60 + now.getSeconds() + now.getMilliseconds() / 1000
})
def('year', 'date', ([d], rt) => serialToDate(dayOf(serialOf(d, rt))).y)
def('month', 'date', ([d], rt) => serialToDate(dayOf(serialOf(d, rt))).m)
def('day', 'date', ([d], rt) => serialToDate(dayOf(serialOf(d, rt))).d)
def('hour', 'time', ([d], rt) => Math.floor(secondsOf(d, rt) / 3600))
def('minute', 'time', ([d], rt) => Math.floor(secondsOf(d, rt) / 60) % 60)
def('second', 'time', ([d], rt) => secondsOf(d, rt) % 60)

/** The first day of the week that a caller chose, Sunday being 1. */
const firstDayOf = (v: MacroValue | undefined, rt: Runtime): number => intOr(v, 1, rt) || 1
/** Days from the first day of the week to the day, 0 to 6. */
const daysIntoWeek = (day: number, first: number): number => (serialToDate(day).wd + 1 - first + 7) % 7

def(
  'weekday',
  'date firstdayofweek',
  ([d, first], rt) => daysIntoWeek(dayOf(serialOf(d, rt)), firstDayOf(first, rt)) + 1,
)
def('weekdayname', 'weekday abbreviate firstdayofweek', ([n, short, first], rt) => {
  const day = toInt(n, rt)
  const start = intOr(first, 1, rt)
  if (day < 1 || day > 7 || start < 0 || start > 7) throw fail.badCall()
  const name = DAY_NAMES[(day - 1 + (start || 1) - 1) % 7]!
  return given(short) && toBool(short, rt) ? name.slice(0, 3) : name
})
def('monthname', 'month abbreviate', ([n, short], rt) => {
  const name = MONTH_NAMES[toInt(n, rt) - 1]
  if (!name) throw fail.badCall()
  return given(short) && toBool(short, rt) ? name.slice(0, 3) : name
})

/** Two digits mean 1930 to 2029. */
const fullYear = (y: number): number => (y >= 0 && y < 30 ? y + 2000 : y >= 30 && y < 100 ? y + 1900 : y)

def(
  'dateserial',
  'year month day',
  ([y, m, d], rt) => new VDate(dateToSerial(fullYear(toInt(y, rt)), toInt(m, rt), toInt(d, rt))),
)
def(
  'timeserial',
  'hour minute second',
  ([h, m, s], rt) => new VDate((toInt(h, rt) * 3600 + toInt(m, rt) * 60 + toInt(s, rt)) / SECONDS_A_DAY),
)

/**
 * Day on which week 1 of a year begins; `rule` 1 takes the week of 1 January, 2 that with four days, 3 the first full.
 */
function firstWeek(y: number, first: number, rule: number): number {
  const newYear = dateToSerial(y, 1, 1)
  const before = daysIntoWeek(newYear, first)
  const isLate = (rule === 2 && before > 3) || (rule === 3 && before > 0)
  return newYear - before + (isLate ? 7 : 0)
}

function weekNumber(day: number, first: number, rule: number): number {
  const { y } = serialToDate(day)
  let start = firstWeek(y, first, rule)
  if (day < start) start = firstWeek(y - 1, first, rule)
  else if (rule > 1 && day >= firstWeek(y + 1, first, rule)) start = firstWeek(y + 1, first, rule)
  return Math.floor((day - start) / 7) + 1
}

const quarterOf = (m: number): number => Math.floor((m - 1) / 3) + 1

/** One part of a date by its interval: yyyy, q, m, y, d, w, ww, h, n or s. */
export function datePart(interval: string, serial: number, first: number, rule: number): number {
  const { day, seconds } = splitDate(serial)
  const { y, m, d } = serialToDate(day)
  switch (interval.toLowerCase()) {
    case 'yyyy':
      return y
    case 'q':
      return quarterOf(m)
    case 'm':
      return m
    case 'y':
      return day - dateToSerial(y, 1, 1) + 1
    case 'd':
      return d
    case 'w':
      return daysIntoWeek(day, first) + 1
    case 'ww':
      return weekNumber(day, first, rule)
    case 'h':
      return Math.floor(seconds / 3600)
    case 'n':
      return Math.floor(seconds / 60) % 60
    case 's':
      return seconds % 60
    default:
      throw fail.badCall()
  }
}
def('datepart', 'interval date firstdayofweek firstweekofyear', ([interval, d, first, rule], rt) =>
  datePart(toStr(interval, rt), serialOf(d, rt), firstDayOf(first, rt), intOr(rule, 1, rt) || 1),
)

/** How far a date lies along an interval; differences of these are what DateDiff counts. */
function along(interval: string, serial: number, first: number): number {
  const { day, seconds } = splitDate(serial)
  const { y, m } = serialToDate(day)
  const all = day * SECONDS_A_DAY + seconds
  switch (interval) {
    case 'yyyy':
      return y
    case 'q':
      return y * 4 + quarterOf(m)
    case 'm':
      return y * 12 + m
    case 'y':
    case 'd':
    case 'w':
      return day
    case 'ww':
      return (day - daysIntoWeek(day, first)) / 7
    case 'h':
      return Math.floor(all / 3600)
    case 'n':
      return Math.floor(all / 60)
    case 's':
      return all
    default:
      throw fail.badCall()
  }
}
def('datediff', 'interval date1 date2 firstdayofweek firstweekofyear', ([interval, from, to, first], rt) => {
  const [a, b] = [serialOf(from, rt), serialOf(to, rt)]
  const unit = toStr(interval, rt).toLowerCase()
  const start = firstDayOf(first, rt)
  return Math.round(along(unit, b, start) - along(unit, a, start))
})

/** The same day this many months later, or the last one of a shorter month. */
function addMonths(serial: number, months: number): number {
  const day = Math.floor(serial)
  const { y, m, d } = serialToDate(day)
  const last = serialToDate(dateToSerial(y, m + months + 1, 0)).d
  return dateToSerial(y, m + months, Math.min(d, last)) + serial - day
}
const MONTHS_IN: ReadonlyMap<string, number> = new Map([
  ['yyyy', 12],
  ['q', 3],
  ['m', 1],
])
const DAYS_IN: ReadonlyMap<string, number> = new Map([
  ['y', 1],
  ['d', 1],
  ['w', 1],
  ['ww', 7],
  ['h', 1 / 24],
  ['n', 1 / 1440],
  ['s', 1 / SECONDS_A_DAY],
])

def('dateadd', 'interval number date', ([interval, number, d]: Arguments, rt) => {
  const unit = toStr(interval, rt).toLowerCase()
  const n = toInt(number, rt)
  const serial = serialOf(d, rt)
  const months = MONTHS_IN.get(unit)
  const days = DAYS_IN.get(unit)
  if (months !== undefined) return new VDate(addMonths(serial, n * months))
  if (days === undefined) throw fail.badCall()
  return new VDate(serial + n * days)
})
