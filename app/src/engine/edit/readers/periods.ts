// Totals of a month or a year, named after it: "January" beside =SUM(C2:C9). The next one is no part of it.
import { monthIndex, serialToDate } from '../../core/index.ts'
import { formatValue, isDateFormat } from '../../format/index.ts'
import type { Rect } from '../../types.ts'
import type { CellPos } from '../../workbook/selection.ts'
import type { Sheet } from '../../workbook/sheet.ts'

type Columns = Pick<Rect, 'c1' | 'c2'>

/** The first day that a record names; null without any. */
function dayIn(sheet: Sheet, r: number, { c1, c2 }: Columns): number | null {
  for (let c = c1; c <= c2; c++) {
    const value = sheet.getValue(r, c)
    if (typeof value === 'number' && value >= 1 && isDateFormat(sheet.getStyle(r, c).numFmt)) return value
  }
  return null
}

/** Whether a word names the month or the year of a day, such as "Jan", "january" and "2027". */
function names(word: string, day: number): boolean {
  const { y, m } = serialToDate(day)
  return word === String(y) || monthIndex(word) === m - 1
}

/**
 * Whether the name of a total, left of it or above it, is that of the month or year of one record, but not of another
 * one's; `columns` are those of the list.
 */
export function endsPeriod(sheet: Sheet, total: CellPos, record: number, other: number, columns: Columns): boolean {
  const [last, next] = [dayIn(sheet, record, columns), dayIn(sheet, other, columns)]
  if (last === null || next === null) return false
  const places = [
    { r: total.r, c: total.c - 1 },
    { r: total.r - 1, c: total.c },
  ]
  return places.some(({ r, c }) => {
    const value = r < 0 || c < 0 ? null : sheet.getValue(r, c)
    const name = value === null ? '' : formatValue(value, sheet.getStyle(r, c).numFmt).text
    return name.split(/[^\p{L}\d]+/u).some(word => names(word, last) && !names(word, next))
  })
}
