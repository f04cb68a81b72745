// Finding out which rows of a sheet its filters hide: after a change of criteria or cells, never by itself.
import { RowSet } from '../../workbook/row-set.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import { filteredBy } from './advanced.ts'
import { addHidden, filterBottom, rowsShown, targetsOf } from './rows.ts'

/** Finds out again which rows of a sheet its filters hide. */
export function refilter(sheet: Sheet): void {
  const hidden = new RowSet()
  if (sheet.filter) sheet.filter.r2 = filterBottom(sheet, sheet.filter)
  for (const target of targetsOf(sheet)) {
    if (Object.keys(target.criteria).length === 0) continue
    addHidden(hidden, target.r1, filterBottom(sheet, target), rowsShown(sheet, target))
  }
  const { advFilter } = sheet
  const shown = advFilter && filteredBy(sheet, advFilter, advFilter.crit, advFilter.unique)
  if (advFilter && shown) addHidden(hidden, advFilter.r1, advFilter.r2, shown)
  if (hidden.equals(sheet.filteredRows)) return
  sheet.filteredRows = hidden
  sheet.wb.rowsHiddenChanged(sheet)
  sheet.wb.recalc()
}
