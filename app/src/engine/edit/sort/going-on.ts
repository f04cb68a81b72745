// What sorting does to formulas that go on from the record above. A balance runs in the new order, but a list that was
// sorted by it is in none then; and what is compared with the year before is compared with another one.
import { isYear, monthIndex, numbersFrom } from '../../core/index.ts'
import { showsDays } from '../../format/index.ts'
import { isComparison, someNode } from '../../parser/index.ts'
import type { Node, Rect } from '../../types.ts'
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

/** Weeks of a year, the most of what people number in the order of time. */
const WEEKS = 53

/** When the record of a cell was, as far as that says so: by a year, a day, a month's name or the number of a week. */
function timeOf(sheet: Sheet, r: number, c: number): number | null {
  const value = sheet.getValue(r, c)
  if (typeof value === 'string') {
    const month = monthIndex(value)
    return month < 0 ? null : month
  }
  if (typeof value !== 'number') return null
  const isWeek = Number.isInteger(value) && value >= 1 && value <= WEEKS
  return isWeek || isYear(value) || showsDays(sheet.getStyle(r, c).numFmt) ? value : null
}

/** Whether the times of a column rise from one record to the next. Several may be of a day, but not of a week. */
const risesInTime =
  (sheet: Sheet, { r1, r2 }: Rect) =>
  (c: number): boolean => {
    const last = Math.min(r2, r1 + LOOKED_AT - 1)
    let latest = -Infinity
    for (const r of numbersFrom(r1, last)) {
      const time = timeOf(sheet, r, c)
      if (time === null || time < latest || (time === latest && time <= WEEKS)) return false
      latest = time
    }
    return latest > timeOf(sheet, r1, c)!
  }

/** Whether a formula only asks if something is the same: in sorted records it finds those that stand there twice. */
const asksIfSame = (tree: Node, ref: Node): boolean =>
  someNode(tree, node => isComparison(node) && /^(=|<>)$/.test(node.op) && (node.a === ref || node.b === ref))

/** The first column whose formulas compare each record with one above, which doesn't go on from others itself. */
function comparing(sheet: Sheet, { r2: r }: Rect, kept: ReadonlySet<number>): number | null {
  const isCompared = (c: number): boolean => {
    const tree = sheet.getCell(r, c)?.f
    const refs = tree ? refsOf(tree).filter(ref => !asksIfSame(tree, ref)) : []
    const above = refs.filter(ref => !ref.ar1 && (rowRead(ref) ?? r) < r)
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
  const rises = risesInTime(sheet, records)
  const inTime = records.r2 - records.r1 > 1 ? numbersFrom(records.c1, records.c2).filter(rises) : []
  return sorted => {
    const { kept, keys } = sorted
    if (kept.size === 0) return null
    const key = keys.find(({ col }) => col !== undefined && isMadeFrom(sheet, records.r2, col, kept))
    if (key?.col !== undefined && !isInOrder(sheet, sorted)) return key.col
    return inTime.length > 0 && !inTime.some(rises) ? comparing(sheet, records, kept) : null
  }
}
