// Totals of a month or a year, named after it: "January" beside =SUM(C2:C9). The next one is no part of it.
import { isYear, monthIndex, serialToDate } from '../../core/index.ts'
import { formatValue, isDateFormat } from '../../format/index.ts'
import { isComparison, someNode } from '../../parser/index.ts'
import type { Node, Rect } from '../../types.ts'
import type { CellPos } from '../../workbook/selection.ts'
import type { Sheet } from '../../workbook/sheet.ts'

/** A month, counted from 0, and its year where that is known. */
interface Month {
  readonly m: number
  readonly y: number | null
}

/** The month that a cell names, as a day or a text such as "Jan"; null for all others. */
export function monthAt(sheet: Sheet, r: number, c: number): Month | null {
  const value = sheet.getValue(r, c)
  if (typeof value === 'number' && value >= 1 && isDateFormat(sheet.getStyle(r, c).numFmt)) {
    const { y, m } = serialToDate(value)
    return { m: m - 1, y }
  }
  const m = typeof value === 'string' ? monthIndex(value.trim()) : -1
  return m < 0 ? null : { m, y: null }
}

/** Whether a name is that of a month, or of its year, but not of another one that comes after it. */
export function endsWith(name: string, last: Month, next: Month): boolean {
  const isNextYear = last.y === null || next.y === null ? next.m < last.m : next.y !== last.y
  const isLastYear = (word: string): boolean => isYear(Number(word)) && (last.y ?? Number(word)) === Number(word)
  return name
    .split(/[^\p{L}\d]+/u)
    .some(word => (monthIndex(word) === last.m ? next.m !== last.m : isNextYear && isLastYear(word)))
}

/** Functions that add up or count only what meets a condition. */
const CONDITIONAL = /.IFS?$/

/** Whether a total finds the records that it means by what they hold, as SUMIFS does: it reads those of all months. */
const hasCondition = (total: Node): boolean =>
  someNode(
    total,
    node =>
      node.t === 'fn' && (CONDITIONAL.test(node.name) || (node.name === 'SUMPRODUCT' && someNode(node, isComparison))),
  )

/**
 * Tells of totals beside a list whether their name, left of them or above, is that of the month or year of one record,
 * but not of another one's. Formulas in the columns of the list may be those of records, which stand beside a month, too.
 */
export function totalsUpTo(
  sheet: Sheet,
  record: number,
  other: number,
  { c1, c2 }: Pick<Rect, 'c1' | 'c2'>,
): (total: CellPos) => boolean {
  const monthIn = (r: number): Month | null => {
    for (let c = c1; c <= c2; c++) {
      const month = monthAt(sheet, r, c)
      if (month) return month
    }
    return null
  }
  const [last, next] = [monthIn(record), monthIn(other)]
  if (!last || !next) return () => false
  const isName = (r: number, c: number): boolean => {
    const value = r < 0 || c < 0 ? null : sheet.getValue(r, c)
    return value !== null && endsWith(formatValue(value, sheet.getStyle(r, c).numFmt).text, last, next)
  }
  return ({ r, c }) => {
    if ((c >= c1 && c <= c2) || !(isName(r, c - 1) || isName(r - 1, c))) return false
    const total = sheet.getCell(r, c)?.f
    return !total || !hasCondition(total)
  }
}
