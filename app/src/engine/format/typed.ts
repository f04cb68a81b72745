// Numbers as people type them, where a format shows less or something else.
import { round15 } from '../core/index.ts'
import { formatValue, isDateFormat, isTimeFormat } from './format.ts'

/** The first number beyond the last date, 12/31/9999. */
const DATES_END = 2_958_466
/** Days whose hours can still be typed. */
const HOURS_END = 10_000 / 24

/** A number as a person would type it into a cell of a number format. */
export function typedNumber(value: number, code = 'General'): string {
  if (isDateFormat(code) && value >= 0 && value < DATES_END) {
    const isSum = /\[h/i.test(code) || (value >= 1 && isTimeFormat(code))
    // Who sees fractions of seconds keeps them when something else is corrected.
    const seconds = /s\.0/i.test(code) ? 'ss.000' : 'ss'
    if (isSum && value < HOURS_END) return formatValue(value, `[h]:mm:${seconds}`).text
    if (value < 1) return formatValue(value, `h:mm:${seconds} AM/PM`).text
    return formatValue(value, Number.isInteger(value) ? 'm/d/yyyy' : `m/d/yyyy h:mm:${seconds} AM/PM`).text
  }
  return code.includes('%') ? `${round15(value * 100)}%` : String(round15(value))
}
