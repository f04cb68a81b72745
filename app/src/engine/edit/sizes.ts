// Widths of columns and heights of rows, as users set them. Without a size they are hidden, and keep the one that
// they had.
import type { Sheet } from '../workbook/sheet.ts'

/** Gives columns a width in pixels. */
export function sizeColumns(sheet: Sheet, cols: Iterable<number>, width: number): void {
  for (const c of cols) {
    if (width === 0) sheet.hiddenCols.add(c)
    else {
      sheet.hiddenCols.delete(c)
      sheet.colWidths.set(c, width)
      sheet.autoCols.delete(c)
    }
  }
}

/** Gives rows a height in pixels, which no longer follows their contents. */
export function sizeRows(sheet: Sheet, rows: Iterable<number>, height: number): void {
  for (const r of rows) {
    if (height === 0) sheet.hiddenRows.add(r)
    else {
      sheet.hiddenRows.delete(r)
      sheet.rowHeights.set(r, height)
      sheet.autoRows.delete(r)
    }
  }
  sheet.wb.rowsHiddenChanged(sheet)
}
