// Columns that are moved in front of the others which formulas read with them, such as the exam before the tests: an
// average goes on from the first column that stays, and leaves the moved one out.
import { overlaps } from '../../core/rects.ts'
import type { Rect } from '../../types.ts'
import type { Cell } from '../../workbook/cell.ts'
import { formulasReading, rectsRead } from '../../workbook/indexing.ts'
import type { Sheet } from '../../workbook/sheet.ts'

/** Rows of moved columns that are looked at: headings may stand above the first record. */
const LOOKED_AT = 20

/** Whether some cells are a column with its heading, and not amounts that were typed into a wrong one. */
const hasHeading = (sheet: Sheet, { r1, c1, r2 }: Rect): boolean =>
  r1 < r2 && sheet.iterValues({ r1, c1, r2, c2: c1 }).some(([, , value]) => typeof value === 'string')

/**
 * Notes a formula that reads some columns together with others. Once these have moved within their rows, call what this
 * returns: it tells whether they stand right before what the formula reads now.
 */
export function noteReadTogether(sheet: Sheet, from: Rect): (to: Rect) => boolean {
  const top = { ...from, r2: Math.min(from.r2, from.r1 + LOOKED_AT - 1) }
  if (!hasHeading(sheet, top)) return () => false
  const readIn = (cell: Cell, rows: Rect): Rect[] =>
    rectsRead(cell).filter(
      read => read.sheet === sheet && read.c1 < read.c2 && overlaps({ ...read, c1: rows.c1, c2: rows.c2 }, rows),
    )
  const isRead = ({ c1, c2 }: Rect): boolean => c1 <= from.c1 && c2 >= from.c2
  const reader = [...formulasReading(sheet, top)].find(cell => readIn(cell, top).some(isRead))
  if (!reader) return () => false
  const { sheet: own, r, c } = reader
  return to => {
    const now = own.getCell(r, c)
    return now?.isFormula === true && readIn(now, to).some(({ c1 }) => c1 === to.c2 + 1)
  }
}
