// Workbooks that count days from 1904, as those of old Macs do. Here days count from 1900; a file that counted
// otherwise goes on doing so, because formulas may hold its numbers, and other workbooks read them.
import type { Workbook } from '../../workbook/workbook.ts'

/** Days between the starts of the two ways to count dates. */
export const SINCE_1904 = 1462

/** Whether a number format shows a day, month or year. */
export function showsDay(code: string | undefined): boolean {
  if (!code) return false
  const plain = code.replace(/"[^"]*"|\\.|_.|\[[^\]]*\]/g, '').split(';')[0]!
  return /[yd]/i.test(plain) || (/m/i.test(plain) && !/[hs]/i.test(plain))
}

/**
 * Whether a workbook can be written with days that count from 1904. Charts and pivot tables keep days of their own, and
 * nothing is earlier.
 */
export function countsFrom1904({ kept, sheets, chartPivots }: Workbook): boolean {
  if (!kept?.from1904 || chartPivots.length > 0) return false
  return sheets.every(sheet => {
    if (sheet.charts.length + sheet.pivots.length + sheet.keptPivots.length > 0) return false
    for (const { r, c, value } of sheet.cells.values()) {
      if (typeof value === 'number' && value < SINCE_1904 && showsDay(sheet.getStyle(r, c).numFmt)) return false
    }
    return true
  })
}
