// Finding out which rows of a sheet its filters hide: after a change of criteria or cells, never by itself.
import type { Rect } from '../../types.ts'
import type { ForeignRecord } from '../../workbook/records.ts'
import { RowSet } from '../../workbook/row-set.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import { addHidden, filterBottom, rowsShown, targetsOf } from './rows.ts'

/** The rows of a list that an advanced filter shows; null when it hides none. */
export type AdvancedRows = (list: Rect, criteria: Rect | null, unique: boolean) => readonly number[] | null

/** The list that a sheet's advanced filter works on. */
function advancedList({ advFilter }: Sheet): { list: Rect; criteria: Rect | null; unique: boolean } | null {
  const isRect = (data: unknown): data is Rect =>
    typeof data === 'object' && data !== null && ['r1', 'c1', 'r2', 'c2'].every(side => side in data)
  const record: ForeignRecord | null = advFilter
  if (!isRect(record)) return null
  const { crit, unique }: ForeignRecord = record
  return { list: record, criteria: isRect(crit) ? crit : null, unique: unique === true }
}

/** Finds out again which rows of a sheet its filters hide. */
export function refilter(sheet: Sheet, advancedRows: AdvancedRows = () => null): void {
  const hidden = new RowSet()
  if (sheet.filter) sheet.filter.r2 = filterBottom(sheet, sheet.filter)
  for (const target of targetsOf(sheet)) {
    if (Object.keys(target.criteria).length === 0) continue
    addHidden(hidden, target.r1, filterBottom(sheet, target), rowsShown(sheet, target))
  }
  const advanced = advancedList(sheet)
  const shown = advanced && advancedRows(advanced.list, advanced.criteria, advanced.unique)
  if (advanced && shown) addHidden(hidden, advanced.list.r1, advanced.list.r2, shown)
  if (hidden.equals(sheet.filteredRows)) return
  sheet.filteredRows = hidden
  sheet.wb.rowsHiddenChanged(sheet)
  sheet.wb.recalc()
}
