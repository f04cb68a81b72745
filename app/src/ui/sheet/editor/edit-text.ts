// The text that a cell offers for editing: what a person would type to get the cell's contents.
import { round15 } from '../../../engine/core/index.ts'
import { hidesFormula } from '../../../engine/edit/locked.ts'
import { formatValue, isDateFormat, isTimeFormat } from '../../../engine/format/index.ts'
import type { Sheet } from '../../../engine/workbook/sheet.ts'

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

/** What editing a cell starts from: its formula unless protection hides it, or its value as it would be typed. */
export function editText(sheet: Sheet, r: number, c: number): string {
  const cell = sheet.getCell(r, c)
  if (cell?.isFormula && hidesFormula(sheet, r, c)) return ''
  const input = cell?.input ?? ''
  if (!cell || cell.isFormula || typeof cell.value !== 'number') return input
  return typedNumber(cell.value, sheet.getStyle(r, c).numFmt)
}
