// Columns that belong together because their headings go on from one to the next, as those of months, days and tests
// do. What comes beside them for another reason, such as a tax or a remark, has a heading of another kind.
import { numbersFrom, serialToDate } from '../../core/index.ts'
import { seriesOf } from '../../edit/fill/continuation.ts'
import type { List } from '../../edit/lists/list.ts'
import { endsWith, monthAt } from '../../edit/readers/periods.ts'
import { isDateFormat } from '../../format/index.ts'
import type { CellValue, Rect } from '../../types.ts'
import type { Sheet } from '../../workbook/sheet.ts'

/** What headings are compared by: April is Apr, too. */
function keyOf(heading: CellValue): CellValue {
  if (typeof heading !== 'string') return heading
  const text = heading.trim().toLowerCase()
  return /^\p{L}+\.?$/u.test(text) ? text.slice(0, 3) : text
}

/** The year of a heading that is a date; null for others. */
function yearOf(sheet: Sheet, r: number, c: number): number | null {
  const value = sheet.getValue(r, c)
  return typeof value === 'number' && isDateFormat(sheet.getStyle(r, c).numFmt) ? serialToDate(value).y : null
}

/** Whether the heading of a column goes on from those before it, the first of which is given. */
function isNext(sheet: Sheet, r: number, first: number, c: number): boolean {
  const keyAt = (column: number): CellValue => keyOf(sheet.getValue(r, column))
  const key = keyAt(c)
  if (key === null || yearOf(sheet, r, c) !== yearOf(sheet, r, c - 1)) return false
  // After December a new year begins.
  for (let column = first; column < c; column++) if (keyAt(column) === key) return false
  return [c - 1, Math.max(first, c - 2)].some(start => {
    const before = numbersFrom(start, c - 1).map(column => ({
      f: null,
      value: sheet.getValue(r, column),
      style: sheet.getStyle(r, column),
    }))
    const next = seriesOf(before, true)
    return next !== null && keyOf(next(before.length)) === key
  })
}

/** The last of some columns up to which the headings of a list go on from those before them; null without any. */
export function endOfSeries(
  sheet: Sheet,
  list: List,
  first: number,
  { c1, c2 }: Pick<Rect, 'c1' | 'c2'>,
): number | null {
  if (!list.hasHeader) return null
  let end = c1 - 1
  while (end < c2 && isNext(sheet, list.r1, first, end + 1)) end++
  return end < c1 ? null : end
}

/** What names the total of a part that has its end, such as Q1, "2nd half" and Workdays. A year is written with more digits. */
const PART = /(?<!\d)\d{1,2}(?!\d)|\b(?:quarter|half|first|last|workday|weekday|season|winter|summer)/i

/** Whether the heading of a total says that this is about a part of the columns: Q1, or "Jan to Mar", which is the last. */
export function isOfPart(sheet: Sheet, { r1: r }: List, total: number, last: number): boolean {
  const name = sheet.getValue(r, total)
  if (typeof name !== 'string') return false
  const [month, next] = [monthAt(sheet, r, last), monthAt(sheet, r, last + 1)]
  if (PART.test(name)) return true
  // "Marketing" isn't about March.
  if (month && next) return endsWith(name, month, next)
  const end = keyOf(sheet.getValue(r, last))
  const words = name.toLowerCase().split(/[^\p{L}\d]+/u)
  return typeof end === 'string' && words.some(word => word.startsWith(end))
}
