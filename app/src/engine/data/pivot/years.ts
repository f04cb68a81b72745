// Months and quarters that add up several years: a January of two years looks like a good one, so people must be told.
import { dateToSerial, serialToDate } from '../../core/index.ts'
import { groupOf, type PivotLayout } from '../../workbook/pivot-records.ts'
import type { Workbook } from '../../workbook/workbook.ts'
import { itemsOf } from './items.ts'
import { type PivotSource, pivotSource } from './source.ts'

/** The year of each record, counted from the first one; null when all are of the same. */
function yearsOf(source: PivotSource, at: number): Int16Array | null {
  const values = source.values(at)
  let [lo, hi] = [Infinity, -Infinity]
  for (const value of values) {
    if (typeof value !== 'number' || value < 1) continue
    if (value < lo) lo = value
    if (value > hi) hi = value
  }
  if (hi < lo) return null
  const first = serialToDate(lo).y
  const count = serialToDate(hi).y - first + 1
  if (count < 2) return null
  const starts = Array.from({ length: count }, (_, i) => dateToSerial(first + i, 1, 1))
  return Int16Array.from(values, value => {
    if (typeof value !== 'number' || value < 1) return -1
    const guess = Math.min(count - 1, Math.floor((value - starts[0]!) / 365.25))
    return guess + 1 < count && value >= starts[guess + 1]! ? guess + 1 : guess
  })
}

/** Whether each item of a field has records of one year only, as those of a column with years. */
function tellsApart(source: PivotSource, layout: PivotLayout, field: string, years: Int16Array): boolean {
  const { items, codes } = itemsOf(source, source.fields.indexOf(field), groupOf(layout, field))
  const known = new Int16Array(items.length).fill(-1)
  return years.every((year, i) => {
    const code = codes[i]!
    if (year < 0 || known[code] === year) return true
    if (known[code] !== -1) return false
    known[code] = year
    return true
  })
}

/** The date fields of a pivot table whose months or quarters add up several years. */
export function mixedYears(wb: Workbook, layout: PivotLayout): string[] {
  const isMerged = (field: string): boolean => ['months', 'quarters'].includes(groupOf(layout, field) ?? '')
  const shown = [...layout.rows, ...layout.cols]
  if (!shown.some(isMerged)) return []
  const source = pivotSource(wb, layout)
  const held = shown.filter(field => source?.fields.includes(field))
  return held.filter(field => {
    const years = source && isMerged(field) ? yearsOf(source, source.fields.indexOf(field)) : null
    return years && !held.some(other => other !== field && tellsApart(source!, layout, other, years))
  })
}
