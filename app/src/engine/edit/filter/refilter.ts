// Finding out which rows of a sheet its filters hide: after a change of criteria or cells, never by itself.
import type { Rect } from '../../types.ts'
import { RowSet } from '../../workbook/row-set.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import { addHidden, filterBottom, rowsShown, targetsOf } from './rows.ts'

/** The rows of a list that an advanced filter shows; null when it hides none. */
export type AdvancedRows = (list: Rect, criteria: Rect | null, unique: boolean) => readonly number[] | null

/** Finds out again which rows of a sheet its filters hide. */
export function refilter(sheet: Sheet, advancedRows: AdvancedRows = () => null): void {
  const hidden = new RowSet()
  if (sheet.filter) sheet.filter.r2 = filterBottom(sheet, sheet.filter)
  for (const target of targetsOf(sheet)) {
    if (Object.keys(target.criteria).length === 0) continue
    addHidden(hidden, target.r1, filterBottom(sheet, target), rowsShown(sheet, target))
  }
  const { advFilter } = sheet
  const shown = advFilter && advancedRows(advFilter, advFilter.crit, advFilter.unique)
  if (advFilter && shown) addHidden(hidden, advFilter.r1, advFilter.r2, shown)
  if (hidden.equals(sheet.filteredRows)) return
  sheet.filteredRows = hidden
  sheet.wb.rowsHiddenChanged(sheet)
  sheet.wb.recalc()
}
