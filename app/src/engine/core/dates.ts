// Dates as numbers: days counted so that 1 is 1 January 1900, with a 29 February 1900 that the
// calendar lacks (serial 60), as every spreadsheet counts them. All arithmetic is on UTC days.

export const MS_DAY = 86_400_000
export const SECONDS_A_DAY = 86_400
/** 30 December 1899, the day that dates from March 1900 on are counted from. */
export const EPOCH: number = Date.UTC(1899, 11, 30)
/** Serial of 31 December 9999, the last day that has a date. */
export const LAST_DAY = 2_958_465

export const MONTH_NAMES: readonly string[] = [
  'January',
  'February',
  'March',
  'April',
  'May',
  'June',
  'July',
  'August',
  'September',
  'October',
  'November',
  'December',
]
/** Month names in lower case. */
export const MONTHS: readonly string[] = MONTH_NAMES.map(m => m.toLowerCase())
export const DAY_NAMES: readonly string[] = [
  'Sunday',
  'Monday',
  'Tuesday',
  'Wednesday',
  'Thursday',
  'Friday',
  'Saturday',
]

/** 0-based month whose name begins with the word (three letters at least), or -1. */
export const monthIndex = (word: string): number =>
  word.length < 3 ? -1 : MONTHS.findIndex(m => m.startsWith(word.toLowerCase()))

/** Serial of a calendar date; month and day may run over into neighbouring months and years. */
export function dateToSerial(y: number, m: number, d: number): number {
  if (y === 1900 && m === 2 && d === 29) return 60
  const days = Math.round((Date.UTC(y, m - 1, d) - EPOCH) / MS_DAY)
  return days <= 60 ? days - 1 : days
}

/** A calendar day: month 1-12, weekday 0 for Sunday. */
export interface CalendarDate {
  y: number
  m: number
  d: number
  wd: number
}

/** The day of a serial's whole part. Serials 0 and 60 are the days that only spreadsheets know. */
export function serialToDate(serial: number): CalendarDate {
  const n = Math.floor(serial)
  if (n === 60) return { y: 1900, m: 2, d: 29, wd: 3 }
  if (n === 0) return { y: 1900, m: 1, d: 0, wd: 6 }
  const date = new Date(EPOCH + (n < 60 ? n + 1 : n) * MS_DAY)
  // Weekdays from 0 to 60 count on without a jump, so that day 61 follows day 60.
  const wd = n > 0 && n < 60 ? (n + 6) % 7 : date.getUTCDay()
  return { y: date.getUTCFullYear(), m: date.getUTCMonth() + 1, d: date.getUTCDate(), wd }
}

/** Local date and time now, or at another moment, in whole seconds. */
export function nowSerial(now: Date = new Date()): number {
  const seconds = now.getHours() * 3600 + now.getMinutes() * 60 + now.getSeconds()
  return dateToSerial(now.getFullYear(), now.getMonth() + 1, now.getDate()) + seconds / SECONDS_A_DAY
}

/** Whether a value is a number that is rather a year than an amount. */
export const isYear = (value: unknown): value is number =>
  typeof value === 'number' && Number.isInteger(value) && value >= 1900 && value <= 2100

/** The same for one of several numbers that go on by one, which may be years of history as well. */
export const isYearInRow = (value: number): boolean => Number.isInteger(value) && value >= 1700 && value <= 2200
