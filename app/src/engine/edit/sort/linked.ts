// Lists of other sheets that show the records of a list by their place, with entries of their own beside them.
import { cellsIn } from '../../snapshot/cells.ts'
import type { Rect } from '../../types.ts'
import type { Cell } from '../../workbook/cell.ts'
import { readersOfRow } from '../../workbook/indexing.ts'
import type { Sheet } from '../../workbook/sheet.ts'

/** Whether something was typed into the row of a formula. */
const hasEntries = ({ sheet, r }: Cell): boolean =>
  cellsIn(sheet, { r1: r, c1: 0, r2: r, c2: sheet.usedBounds().c2 }).some(cell => cell.hasInput && !cell.isFormula)

/**
 * The sheets whose entries stand beside formulas that read the records one by one. When the records change places, the
 * entries no longer match them. Two records tell: one alone may be read for its own sake.
 */
export function sheetsBeside(sheet: Sheet, records: Rect): Sheet[] {
  if (records.r2 === records.r1) return []
  const second = readersOfRow(sheet, records.r1 + 1, records)
  return [...readersOfRow(sheet, records.r1, records)].flatMap(([other, reader]) => {
    const next = second.get(other)
    return next && next.r !== reader.r && hasEntries(reader) && hasEntries(next) ? other : []
  })
}
