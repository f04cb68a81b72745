// The look of rows and columns that were just inserted: that of a neighbour, so that a list stays one.
import { MAX_COLS, MAX_ROWS, numbersFrom } from '../core/index.ts'
import { cellsIn } from '../snapshot/cells.ts'
import type { Sheet } from '../workbook/sheet.ts'

/** Gives blank rows the formats of another row, and its height where a person has set it. */
export function formatRowsLike(sheet: Sheet, first: number, count: number, like: number): void {
  if (like < 0 || like >= MAX_ROWS) return
  const { rowStyles, rowHeights, autoRows, wb } = sheet
  const formatted = cellsIn(sheet, { r1: like, c1: 0, r2: like, c2: MAX_COLS - 1 }).filter(({ style }) => style)
  const rowStyle = rowStyles.get(like)
  const height = autoRows.has(like) ? undefined : rowHeights.get(like)
  for (const r of numbersFrom(first, first + count - 1)) {
    if (rowStyle) rowStyles.set(r, rowStyle)
    if (height !== undefined) rowHeights.set(r, height)
    for (const { c, style } of formatted) wb.setStyleObj(sheet, r, c, style)
  }
}

/** Gives blank columns the formats and the width of another column. */
export function formatColsLike(sheet: Sheet, first: number, count: number, like: number): void {
  if (like < 0 || like >= MAX_COLS) return
  const { colStyles, colWidths, wb } = sheet
  const formatted = cellsIn(sheet, { r1: 0, c1: like, r2: MAX_ROWS - 1, c2: like }).filter(({ style }) => style)
  const colStyle = colStyles.get(like)
  const width = colWidths.get(like)
  for (const c of numbersFrom(first, first + count - 1)) {
    if (colStyle) colStyles.set(c, colStyle)
    if (width !== undefined) colWidths.set(c, width)
    for (const { r, style } of formatted) wb.setStyleObj(sheet, r, c, style)
  }
}
