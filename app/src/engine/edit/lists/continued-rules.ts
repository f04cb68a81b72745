// Conditional formats of a plain list go on over records that people add at its end: who has overdue dates in red
// relies on that for new ones, too.
import { MAX_COLS, numbersFrom } from '../../core/index.ts'
import type { Node, Rect } from '../../types.ts'
import type { ConditionalFormat } from '../../workbook/records.ts'
import { mapConditionFormulas } from '../../workbook/rule-formulas.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import { isFilled } from '../room.ts'
import { type Columns, refsOf } from './shared-formulas.ts'
import { isTotalRow, repeats } from './totals.ts'

/** Records that a rule covers at least: fewer may as well be cells of a form. */
const LEAST = 3

/**
 * The columns that decide how a rule shows a record: its own, or what its formula reads in the row. Until the date is
 * there, a row that is red when overdue may as well hold a remark.
 */
function decidingColumns(rule: ConditionalFormat, range: Rect): readonly Columns[] {
  const read: Columns[] = []
  const note = (tree: Node): Node => {
    for (const { sheet, ar1, c1, ac2, c2 } of refsOf(tree)) {
      if (sheet === undefined && !ar1) read.push({ c1, c2: ac2 ? c2 : c2 + range.c2 - range.c1 })
    }
    return tree
  }
  if (rule.formula !== undefined) mapConditionFormulas({ ...rule }, note)
  return read.length > 0 ? read : [range]
}

/** Records without an entry in a column that are passed over. */
const MOST_PASSED = 20

/** The row of the last entry above a cell in its column, past records that have none there. */
function entryAbove(sheet: Sheet, r: number, c: number): number {
  const isPassed = (row: number): boolean =>
    !sheet.getCell(row, c)?.hasInput && isFilled(sheet, { r1: row, c1: 0, r2: row, c2: MAX_COLS - 1 })
  let row = r - 1
  while (row > 0 && r - row <= MOST_PASSED && isPassed(row)) row--
  return row
}

/** Whether a new entry is one more like the last one above it. */
function isOneMore(sheet: Sheet, r: number, c: number): boolean {
  const cell = sheet.getCell(r, c)
  if (cell?.isFormula) return repeats(cell, -1)
  const [value, above] = [sheet.getValue(r, c), sheet.getValue(entryAbove(sheet, r, c), c)]
  return value !== null && above !== null && typeof value === typeof above
}

/**
 * Writes entries into an area, and has the conditional formats that end with the last records above it go on over
 * those that are one more. Where something stood before, people have ended them on purpose.
 */
export function continuingRules<T>(sheet: Sheet, { r1, c1, r2, c2 }: Readonly<Rect>, write: () => T): T {
  const ending: { rule: ConditionalFormat; range: Rect; columns: number[] }[] = []
  for (const rule of sheet.condFormats) {
    for (const range of rule.ranges) {
      if (range.r2 >= r1 || r1 - range.r2 > MOST_PASSED || range.r2 - range.r1 + 1 < LEAST) continue
      const deciding = decidingColumns(rule, range)
      const isEnding = (c: number): boolean =>
        deciding.some(part => c >= part.c1 && c <= part.c2) &&
        !sheet.getCell(r1, c)?.hasInput &&
        entryAbove(sheet, r1, c) <= range.r2
      const columns = numbersFrom(c1, c2).filter(isEnding)
      if (columns.length > 0) ending.push({ rule, range, columns })
    }
  }
  const written = write()
  for (const { rule, range, columns } of ending) {
    if (!columns.some(c => isOneMore(sheet, r1, c)) || isTotalRow(sheet, r1, { c1: 0, c2: range.c2 })) continue
    rule.ranges = rule.ranges.map(each => (each === range ? { ...range, r2 } : each))
  }
  return written
}
