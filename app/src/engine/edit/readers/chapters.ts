// Chapters in a list, such as those of an estimate: each has a heading with its name, and mostly the total of what stands
// below that.
import { cellsIn } from '../../snapshot/cells.ts'
import type { CellValue, Rect } from '../../types.ts'
import type { Cell } from '../../workbook/cell.ts'
import { rectsRead } from '../../workbook/indexing.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import { isSum } from '../lists/totals.ts'
import type { Reading } from './of-lists.ts'

/** The level of a position: 1 for 2, and 3 for 2.1.12; null for all other values. */
const levelOf = (value: CellValue): number | null =>
  /^\d+(?:\.\d+)*\.?$/.test(String(value)) ? String(value).split('.').filter(Boolean).length : null

/** Whether a formula reads only what stands below its cell, as the total beside the name of a chapter does. */
const readsBelow = (cell: Cell): boolean =>
  rectsRead(cell).every(({ sheet, r1 }) => sheet === cell.sheet && r1 > cell.r)

/** Whether a row sums up what stands below it, and nothing else. */
export function sumsUpBelow(sheet: Sheet, r: number, { c1, c2 }: Rect): boolean {
  const sums = cellsIn(sheet, { r1: r, c1, r2: r, c2 }).filter(({ f }) => f !== null && isSum(f))
  return sums.length > 0 && sums.every(readsBelow)
}

/** Whether two rows have typed entries in the same columns, as headings of chapters do. */
export function isNamedLike(sheet: Sheet, r: number, other: number, { c1, c2 }: Rect): boolean {
  const isNamed = (row: number, c: number): boolean => {
    const cell = sheet.getCell(row, c)
    return Boolean(cell?.hasInput && !cell.isFormula)
  }
  for (let c = c1; c <= c2; c++) if (isNamed(r, c) !== isNamed(other, c)) return false
  return true
}

/** Whether a row has a name as the heading of a group, and nothing to be summed up but what stands below it. */
function isHeadingLike(sheet: Sheet, r: number, columns: Rect, heading: number, group: Reading): boolean {
  if (!isNamedLike(sheet, r, heading, columns)) return false
  const summed = cellsIn(sheet, { r1: r, c1: group.c1, r2: r, c2: group.c2 })
  return summed.every(cell => !cell.hasInput || (cell.isFormula && readsBelow(cell)))
}

/**
 * Whether a row below the last group of a list begins another one. Of groups in each other, which end together,
 * positions such as 1.4 tell which one it follows; without them it is the innermost.
 */
export function opensGroup(
  sheet: Sheet,
  r: number,
  columns: Rect,
  group: Reading,
  readers: readonly Reading[],
): boolean {
  const heading = group.r1 - 1
  // The total of a group stands beside its name, or beside its first record.
  if (group.reader !== heading && group.reader !== group.r1) return false
  if (heading < 0 || !isHeadingLike(sheet, r, columns, heading, group)) return false
  const level = (row: number): number | null => {
    const [first] = sheet.iterValues({ ...columns, r1: row, r2: row })
    return first ? levelOf(first[2]) : null
  }
  const [own, other] = [level(r), level(heading)]
  // One more like the last record of the group.
  if (own === level(group.r2) && isNamedLike(sheet, r, group.r2, columns)) return false
  if (own !== null && other !== null) return own <= other
  return readers.every(({ r1 }) => r1 <= group.r1)
}
