// What sorting does to formulas that go on from the record above. A balance runs in the new order, but a list that was
// sorted by it is in none then; and what is compared with the year before is compared with another one.
import { isYear, numbersFrom } from '../../core/index.ts'
import { showsDays } from '../../format/index.ts'
import type { Rect } from '../../types.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import { refsOf, rowRead } from '../lists/shared-formulas.ts'
import { readInRow } from '../readers/in-row.ts'
import { isInOrder, type Sorted } from './sort-block.ts'

/** Whether a value of a record is that of one of some columns, or calculated from them. */
function isMadeFrom(sheet: Sheet, r: number, col: number, columns: ReadonlySet<number>): boolean {
  const cell = sheet.getCell(r, col)
  const read = cell?.isFormula ? readInRow(cell) : []
  return [...columns].some(c => c === col || read.some(({ c1, c2 }) => c1 <= c && c <= c2))
}

/** Records that are looked at: those of one list are alike. */
const LOOKED_AT = 200

/** Whether a cell has a year, or shows a day. */
const isTime = (sheet: Sheet, r: number, c: number, value: unknown): value is number =>
  isYear(value) || (typeof value === 'number' && showsDays(sheet.getStyle(r, c).numFmt))

/** Whether the years or days of some column rise from one record to the next. */
function risesInTime(sheet: Sheet, { r1, c1, r2, c2 }: Rect): boolean {
  const last = Math.min(r2, r1 + LOOKED_AT - 1)
  const rises = (c: number): boolean => {
    let latest = -Infinity
    for (const r of numbersFrom(r1, last)) {
      const value = sheet.getValue(r, c)
      if (!isTime(sheet, r, c, value) || value < latest) return false
      latest = value
    }
    return latest > (sheet.getValue(r1, c) as number)
  }
  return [...numbersFrom(c1, c2)].some(rises)
}

/** The first column whose formulas compare each record with one above, which doesn't go on from others itself. */
function comparing(sheet: Sheet, { r2: r }: Rect, kept: ReadonlySet<number>): number | null {
  const isCompared = (c: number): boolean => {
    const tree = sheet.getCell(r, c)?.f
    const above = tree ? refsOf(tree).filter(ref => !ref.ar1 && (rowRead(ref) ?? r) < r) : []
    return above.length > 0 && above.every(ref => !isMadeFrom(sheet, ref.r1, ref.c1, kept))
  }
  return [...kept].find(isCompared) ?? null
}

/**
 * Notes whether some records stand in the order of time. What it returns gives, once they were sorted, a column whose
 * values are none of this order: those that the list was sorted by are others since, or compare records that don't
 * follow each other in time. Null where all is well.
 */
export function noteGoingOn(sheet: Sheet, records: Rect): (sorted: Sorted) => number | null {
  const wasInTime = records.r2 - records.r1 > 1 && risesInTime(sheet, records)
  return sorted => {
    const { kept, keys } = sorted
    if (kept.size === 0) return null
    const key = keys.find(({ col }) => col !== undefined && isMadeFrom(sheet, records.r2, col, kept))
    if (key?.col !== undefined && !isInOrder(sheet, sorted)) return key.col
    return wasInTime && !risesInTime(sheet, records) ? comparing(sheet, records, kept) : null
  }
}
