// Dates before 1900 are texts, which a sort puts in the order of their letters, behind all other dates.
import { parseDate } from '../../core/index.ts'
import { showsDays } from '../../format/index.ts'
import type { CellValue, Rect } from '../../types.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import type { SortKey } from './order.ts'

/** Rows that are looked at: the order of many tells enough. */
const MOST_ROWS = 1000

/**
 * The first date before 1900 among records that were just sorted by it, unless they stand in the order of time; else
 * null.
 */
export function outOfTime(
  sheet: Sheet,
  { r1, r2 }: Readonly<Rect>,
  { col, dir = 1, by, list }: SortKey,
): string | null {
  if (col === undefined || by || list) return null
  const dayOf = (value: CellValue, r: number): number | null => {
    if (typeof value === 'string') return /\d/.test(value) ? (parseDate(value, -Infinity)?.v ?? null) : null
    return typeof value === 'number' && showsDays(sheet.getStyle(r, col).numFmt) ? value : null
  }
  let early: string | null = null
  let isMixed = false
  let latest = -Infinity
  sheet.eachValue({ r1, c1: col, r2: Math.min(r2, r1 + MOST_ROWS - 1), c2: col }, (value, r) => {
    const day = dayOf(value, r)
    if (day === null) return false
    if (typeof value === 'string' && day < 1) early ??= value
    isMixed ||= day * dir < latest
    latest = Math.max(latest, day * dir)
    return isMixed && early !== null
  })
  return isMixed ? early : null
}
