// Groups of rows and columns. Some programs hide what a group folds, and leave out the mark that says so.
import { targetsOf } from '../../../edit/filter/rows.ts'
import { outlineGroups } from '../../../outline.ts'
import type { Sheet } from '../../../workbook/sheet.ts'
import type { BookFeature } from '../features.ts'

function markFolded(sheet: Sheet): void {
  /** Whether a filter may have hidden the rows. */
  const isFiltered = (a: number, b: number): boolean =>
    [...targetsOf(sheet), sheet.advFilter].some(target => target && a <= target.r2 && b > target.r1)
  for (const { a, b, summary } of outlineGroups(sheet, 'row')) {
    if (summary >= 0 && sheet.hiddenRows.nextOutside(a) > b && !isFiltered(a, b)) sheet.rowCollapsed.add(summary)
  }
  for (const { a, b, summary } of outlineGroups(sheet, 'col')) {
    const columns = Array.from({ length: b - a + 1 }, (_, i) => a + i)
    if (summary >= 0 && columns.every(c => sheet.hiddenCols.has(c))) sheet.colCollapsed.add(summary)
  }
}

export const outlines: BookFeature = {
  read({ wb }) {
    for (const sheet of wb.sheets) if (sheet.rowLevels.size + sheet.colLevels.size > 0) markFolded(sheet)
  },
}
