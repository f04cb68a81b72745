// What sorting does to formulas that go on from the record above. A balance runs in the new order; what is compared with
// the year before is compared with another one then.
import { numbersFrom } from '../../core/index.ts'
import { showsDays } from '../../format/index.ts'
import { cellsIn } from '../../snapshot/cells.ts'
import type { Rect } from '../../types.ts'
import { rectsRead } from '../../workbook/indexing.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import { refsOf, rowRead } from '../lists/shared-formulas.ts'
import { type SortKey, sortedRows } from './order.ts'
import { planSort } from './plan.ts'

/** Whether a value of a record is calculated from some columns, also through other cells of its row. */
function isMadeFrom(sheet: Sheet, r: number, col: number, columns: ReadonlySet<number>): boolean {
  const read = new Set([col])
  // Those that are added are visited, too.
  for (const c of read) {
    if (columns.has(c)) return true
    const cell = sheet.getCell(r, c)
    const inRow = cell?.isFormula ? rectsRead(cell).filter(({ r1, r2 }) => r1 <= r && r2 >= r) : []
    for (const rect of inRow) {
      if (rect.sheet !== sheet) continue
      for (const { c: other } of cellsIn(sheet, { r1: r, c1: rect.c1, r2: r, c2: rect.c2 })) read.add(other)
    }
  }
  return false
}

/**
 * The column by whose values some records were just sorted, if these are others since: what goes on from the record
 * above is calculated from another one now, and the order is none. Null where all is in order.
 */
export function changedBySorting(
  sheet: Sheet,
  records: Rect,
  keys: readonly SortKey[],
  caseSensitive: boolean,
  inGroups: boolean,
): number | null {
  const { groups, kept } = planSort(sheet, records, inGroups)
  if (kept.size === 0) return null
  const { col } = keys.find(key => key.col !== undefined && isMadeFrom(sheet, records.r2, key.col, kept)) ?? {}
  if (col === undefined) return null
  const isSorted = (rows: readonly number[]): boolean =>
    sortedRows(sheet, rows, keys, caseSensitive).every((r, i) => r === rows[i])
  return groups.every(isSorted) ? null : col
}

/** Records that are looked at: those of one list are alike. */
const LOOKED_AT = 200

/** Whether a cell has a year, or shows a day. */
function isTime(sheet: Sheet, r: number, c: number, value: unknown): boolean {
  if (typeof value !== 'number') return false
  const isYear = Number.isInteger(value) && value >= 1900 && value < 2100
  return isYear || showsDays(sheet.getStyle(r, c).numFmt)
}

/** Whether the years or days of some column rise from one record to the next. */
function risesInTime(sheet: Sheet, { r1, c1, r2, c2 }: Rect): boolean {
  const last = Math.min(r2, r1 + LOOKED_AT - 1)
  const rises = (c: number): boolean => {
    let latest = -Infinity
    for (const r of numbersFrom(r1, last)) {
      const value = sheet.getValue(r, c)
      if (!isTime(sheet, r, c, value) || (value as number) < latest) return false
      latest = value as number
    }
    return latest > (sheet.getValue(r1, c) as number)
  }
  return [...numbersFrom(c1, c2)].some(rises)
}

/** The first column whose formulas compare each record with the one above, which doesn't go on from others itself. */
function comparing(sheet: Sheet, records: Rect): number | null {
  const { r2: r } = records
  const { kept } = planSort(sheet, records, false)
  const isCompared = (c: number): boolean => {
    const tree = sheet.getCell(r, c)?.f
    const above = tree ? refsOf(tree).filter(ref => !ref.ar1 && rowRead(ref) === r - 1) : []
    return above.length > 0 && above.every(ref => !isMadeFrom(sheet, r - 1, ref.c1, kept))
  }
  return [...kept].find(isCompared) ?? null
}

/**
 * Notes a column in which records are compared with the one before them in time. Call what this returns once they were
 * sorted: it gives the column, unless they still stand in the order of time.
 */
export function noteCompared(sheet: Sheet, records: Rect): () => number | null {
  const column = records.r2 - records.r1 > 1 && risesInTime(sheet, records) ? comparing(sheet, records) : null
  return () => (column === null || risesInTime(sheet, records) ? null : column)
}
