// Dates as the date functions read and return them: serial numbers from 0 (the day before
// 1 January 1900) to 31 December 9999, with the time of day as their fraction.
import { type CalendarDate, dateToSerial, ERR, isErr, LAST_DAY, serialToDate } from '../../core/index.ts'
import { num, type Reader } from '../../evaluate/services.ts'
import type { Value } from '../../types.ts'

/** An argument as a date serial; date texts count, numbers below 0 are #NUM!. */
export const date: Reader<number> = v => {
  const serial = num(v)
  return isErr(serial) || serial >= 0 ? serial : ERR.NUM
}

/** A date with its place in the calendar. */
export interface Day extends CalendarDate {
  /** The date as given, time of day included. */
  serial: number
}

/** An argument as a date in the calendar. */
export const day: Reader<Day> = v => {
  const serial = date(v)
  if (isErr(serial)) return serial
  const found = serialToDate(serial)
  return Number.isNaN(found.y) ? ERR.NUM : { ...found, serial }
}

/** Serial of the first day of a month; the month may run over into other years. */
export function monthStart(year: number, month: number): number {
  const y = year + Math.floor((month - 1) / 12)
  // Years long before 1900 are before every date there is.
  return y < 1000 ? Number.NEGATIVE_INFINITY : dateToSerial(y, month - (y - year) * 12, 1)
}

/** Number of days of a month, by the calendar (28 in February 1900). */
export const daysInMonth = (year: number, month: number): number => new Date(Date.UTC(year, month, 0)).getUTCDate()

/** A serial as a function's result: #NUM! when no date has it. */
export const asDate = (serial: number): Value => (serial >= 0 && serial <= LAST_DAY ? serial : ERR.NUM)

/** Weekday of a serial from 0 on, 0 for Sunday. */
export const weekdayOf = (serial: number): number => (Math.floor(serial) + 6) % 7
