// Conditional formats of a plain list go on over records that people add at its end: who has overdue dates in red
// relies on that for new ones, too. So does its print area: on paper one can't see what is missing.
import { MAX_COLS, numbersFrom } from '../../core/index.ts'
import { sameRect } from '../../core/rects.ts'
import type { Node, Rect } from '../../types.ts'
import { chosenAreas, withPrintAreas } from '../../workbook/kept.ts'
import type { ConditionalFormat } from '../../workbook/records.ts'
import { mapConditionFormulas } from '../../workbook/rule-formulas.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import { isFilled } from '../room.ts'
import { listAt } from './list.ts'
import { type Columns, refsOf } from './shared-formulas.ts'
import { isTotalRow, repeats } from './totals.ts'

/** Records that a rule covers at least: fewer may as well be cells of a form. */
const LEAST = 3

/** The records that a rule covers in the columns of a range, also beyond one that was moved away. */
const recordsOf = ({ ranges }: ConditionalFormat, { c1, c2 }: Rect): number =>
  ranges.reduce((sum, each) => sum + (each.c1 === c1 && each.c2 === c2 ? each.r2 - each.r1 + 1 : 0), 0)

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

/** Entries that make a record of a row right below what is printed: one alone may as well be a remark. */
const LEAST_ENTRIES = 2

/** The printed areas that end with the last record of a list, right above some cells of which one is blank. */
function printedAbove(sheet: Sheet, { r1, c1, r2, c2 }: Readonly<Rect>): Rect[] {
  const isEnding = (area: Rect): boolean =>
    area.r2 === r1 - 1 &&
    numbersFrom(Math.max(c1, area.c1), Math.min(c2, area.c2)).some(c => !sheet.getCell(r1, c)?.hasInput) &&
    !isFilled(sheet, { ...area, r1: r2 + 1, r2: r2 + 1 })
  return chosenAreas(sheet).filter(isEnding)
}

/** Has a printed area go on over the rows below it up to another one, if they hold records like those above. */
function goOnPrinting(sheet: Sheet, area: Rect, r2: number): void {
  const last = area.r2
  const r1 = last + 1
  const entries = sheet.filled().columnsIn({ ...area, r1, r2: r1 })
  const alike = entries.filter(c => sheet.getCell(last, c)?.hasInput && isOneMore(sheet, r1, c))
  if (alike.length < Math.min(LEAST_ENTRIES, area.c2 - area.c1 + 1)) return
  // Below a bill, notes stay private.
  const list = listAt(sheet, last, alike[0]!)
  const isList = list?.hasHeader && last - list.r1 >= LEAST
  if (!isList || numbersFrom(last - LEAST + 1, r1).some(r => isTotalRow(sheet, r, area))) return
  const grown = (each: Rect): Rect => (sameRect(each, area) ? { ...area, r2 } : each)
  sheet.kept = withPrintAreas(sheet.kept, grown)
  sheet.printArea = sheet.printArea && grown(sheet.printArea)
}

/**
 * Writes entries into an area, and has the conditional formats and print areas that end with the last records above it
 * go on over those that are one more. Where something stood before, people have ended them on purpose.
 */
export function continuingRules<T>(sheet: Sheet, { r1, c1, r2, c2 }: Readonly<Rect>, write: () => T): T {
  const printed = printedAbove(sheet, { r1, c1, r2, c2 })
  const ending: { rule: ConditionalFormat; range: Rect; columns: number[] }[] = []
  for (const rule of sheet.condFormats) {
    for (const range of rule.ranges) {
      if (range.r2 >= r1 || r1 - range.r2 > MOST_PASSED || recordsOf(rule, range) < LEAST) continue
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
  for (const area of printed) goOnPrinting(sheet, area, r2)
  for (const { rule, range, columns } of ending) {
    if (!columns.some(c => isOneMore(sheet, r1, c)) || isTotalRow(sheet, r1, { c1: 0, c2: range.c2 })) continue
    rule.ranges = rule.ranges.map(each => (each === range ? { ...range, r2 } : each))
  }
  return written
}
