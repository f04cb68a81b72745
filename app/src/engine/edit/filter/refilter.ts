// Finding out which rows of a sheet its filters hide: after a change of criteria or cells, never by itself.
import { numbersFrom } from '../../core/index.ts'
import type { Rect } from '../../types.ts'
import { RowSet } from '../../workbook/row-set.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import { refilters } from '../../workbook/structure.ts'
import { summedUpIn } from '../lists/totals.ts'
import { filteredBy } from './advanced.ts'
import { addHidden, bottomWithTotals, filterBottom, rowsShown, targetsOf } from './rows.ts'

type Rows = Pick<Rect, 'r1' | 'r2'>

/**
 * Finds out again which rows of a sheet its filters hide. After records were added, these show whatever
 * they hold, and those above them show or hide as before: they may have been added just now, too, and wait
 * for the rest of their entries.
 */
export function refilter(sheet: Sheet, added?: Rows): void {
  if (sheet.filter) sheet.filter.r2 = filterBottom(sheet, sheet.filter)
  const hidden = hiddenRows(sheet, () => true)
  if (added) {
    hidden.delete(0, added.r2)
    addRuns(hidden, sheet.filteredRows, { r1: 0, r2: added.r1 - 1 })
  }
  showAllBut(sheet, hidden)
}

/** The same only for some rows: those of a table that was filled again. All others show or hide as before. */
export function refilterRows(sheet: Sheet, { r1, r2 }: Rows): void {
  const rows = RowSet.ofRuns(sheet.filteredRows.runs)
  rows.delete(r1, r2)
  addRuns(
    rows,
    hiddenRows(sheet, list => list.r1 <= r2 && r1 <= list.r2),
    { r1, r2 },
  )
  showAllBut(sheet, rows)
}

/** Adds what another set has between two rows. */
function addRuns(rows: RowSet, { runs }: RowSet, { r1, r2 }: Rows): void {
  for (let i = 0; i < runs.length; i += 2) {
    const [first, last] = [Math.max(r1, runs[i]!), Math.min(r2, runs[i + 1]! - 1)]
    if (first <= last) rows.add(first, last)
  }
}

/** The rows that filters hide by what their lists hold now: those of some lists. */
function hiddenRows(sheet: Sheet, isMeant: (list: Rect) => boolean): RowSet {
  const hidden = new RowSet()
  for (const target of targetsOf(sheet).filter(isMeant)) {
    if (Object.keys(target.criteria).length === 0) continue
    const bottom = filterBottom(sheet, target)
    const shown = rowsShown(sheet, target)
    addHidden(hidden, target.r1, bottom, shown)
    // The total of the last group stands below the list, with the grand total. When no record shows, both stay.
    const last = shown.at(-1) ?? bottom
    for (const r of numbersFrom(bottom + 1, bottomWithTotals(sheet, target, bottom))) {
      if (summedUpIn(sheet, r, target)!.r1 > last) hidden.add(r)
    }
  }
  const { advFilter } = sheet
  const shown = advFilter && isMeant(advFilter) && filteredBy(sheet, advFilter, advFilter.crit, advFilter.unique)
  if (advFilter && shown) addHidden(hidden, advFilter.r1, advFilter.r2, shown)
  return hidden
}

function showAllBut(sheet: Sheet, hidden: RowSet): void {
  if (hidden.equals(sheet.filteredRows)) return
  sheet.filteredRows = hidden
  sheet.wb.rowsHiddenChanged(sheet)
  sheet.wb.recalc()
}

refilters.push(refilter)
