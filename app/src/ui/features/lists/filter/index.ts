// Filters: the AutoFilter of a sheet and the filter buttons of its tables. What they hide is found again after
// each change of a criterion, not after each change of a value.

import { holdsCell } from '../../../../engine/core/rects.ts'
import { advancedRows } from '../../../../engine/edit/filter/advanced.ts'
import { refilter } from '../../../../engine/edit/filter/refilter.ts'
import { type FilterTarget, filterBottom, findFilter, nameOf, targetsOf } from '../../../../engine/edit/filter/rows.ts'
import { besideTables, listBesideTables } from '../../../../engine/edit/lists/list.ts'
import { formatValue } from '../../../../engine/format/index.ts'
import type { AutoFilter, FilterCriterion, Rect } from '../../../../engine/types.ts'
import { foldOutline, type OutlineGroup, outlineGroups } from '../../../../engine/workbook/outline.ts'
import { RowSet } from '../../../../engine/workbook/row-set.ts'
import type { Sheet } from '../../../../engine/workbook/sheet.ts'
import type { App } from '../../../app.ts'
import { extend } from '../../../compose.ts'
import { say } from '../../../widgets/spoken.ts'
import { settingOf } from '../../../window/undo/index.ts'
import { dataArea, tellGap } from '../data-area.ts'
import { openFilterMenu } from './menu.ts'
import { tellWholeTotals } from './whole-totals.ts'

const NO_DATA = 'Select a cell in a range of data, then try again.'
const NO_HEADERS = 'A table without a header row has no filter. Turn on Header Row on the Table Design tab first.'
/** Milliseconds that the number of rows found is shown. */
const FOUND_SHOWN = 4000

/**
 * Unfolds the groups of a list's rows where a filter has found some: "3 of 12 records found"
 * over a blank list is no help.
 */
export function unfoldFound(sheet: Sheet, { r1 }: Rect, bottom: number): void {
  const holdsFound = ({ a, b }: OutlineGroup): boolean =>
    sheet.filteredRows.nextOutside(Math.max(a, r1 + 1)) <= Math.min(b, bottom)
  if (outlineGroups(sheet, 'row').some(group => group.collapsed && holdsFound(group)))
    foldOutline(sheet, 'row', group => group.collapsed && !holdsFound(group))
}

const newFilter = ({ r1, c1, r2, c2 }: Rect): AutoFilter => ({ r1, c1, r2, c2, criteria: {} })

const state: {
  /** Sheet and name of the filter that was used last. */
  curFilter: { uid: number; table: string | null } | null
} = { curFilter: null }

const operations = {
  ...state,
  openFilterMenu,

  /** Filters of a sheet (the active one unless given) whose buttons are shown. */
  filterTargets(this: App, sheet?: Sheet): FilterTarget[] {
    return targetsOf(sheet ?? this.sheet)
  },
  /**
   * The filter that a cell of the active sheet belongs to. A table whose buttons are hidden keeps
   * its cells from the AutoFilter.
   */
  filterAt(this: App, r: number, c: number): FilterTarget | null {
    const { tables, filter } = this.sheet
    const table = tables.find(own => own.header && holdsCell(own, r, c))
    if (table) return table.showFilter ? table : null
    return filter && holdsCell(filter, r, c) ? filter : null
  },
  /** The filter that commands mean: the one used last, else that of the active cell or of the sheet. */
  activeFilter(this: App): FilterTarget | null {
    const { sheet, curFilter } = this
    const { r, c } = this.sel.active
    const last = curFilter?.uid === sheet.uid ? findFilter(sheet, curFilter.table) : null
    return last && targetsOf(sheet).includes(last) ? last : (this.filterAt(r, c) ?? sheet.filter)
  },
  /** The last data row of a filter, the sheet's AutoFilter unless given. */
  filterBottom(this: App, target?: FilterTarget): number {
    const { sheet } = this
    const filter = target ?? sheet.filter
    return filter ? filterBottom(sheet, filter) : -1
  },

  /** Gives the data around the active cell an AutoFilter, or takes the sheet's away; a table has its own buttons. */
  toggleFilter(this: App): void {
    const { sheet, wb } = this
    const { r, c } = this.sel.active
    if (wb.tableAt(sheet, r, c)) {
      this.toggleTableProp('showFilter')
      return
    }
    const data = sheet.filter ? null : dataArea(this)
    const area = data && besideTables(sheet, data, { r, c })
    if (!sheet.filter && !area) {
      void this.dialogs.alert(NO_DATA)
      return
    }
    const change = (): void => {
      sheet.filter = area && newFilter(area)
      this.computeFilteredRows(sheet)
    }
    const done = this.act('Filter', settingOf(sheet, 'filter'), change, () => this.toggleFilter())
    if (done && area) tellGap(this, area, 'filtered')
  },
  /** The rows of a list that meet criteria on the same sheet; throws a sentence when those name an unknown column. */
  advancedRows(sheet: Sheet, list: Rect, criteria: Rect | null, unique: boolean): number[] {
    return advancedRows({ ...list, sheet }, criteria && { ...criteria, sheet }, unique)
  },
  /** Finds out again which rows of a sheet its filters hide. */
  computeFilteredRows(this: App, sheet?: Sheet): void {
    refilter(sheet ?? this.sheet)
  },
  /**
   * Filters a column, or with null shows all of it again; by the active filter unless another is given. `added` is the
   * filter of a list that has none yet, and gets it in the same step.
   */
  setFilterCriteria(
    this: App,
    col: number,
    criterion: FilterCriterion | null,
    target?: FilterTarget | null,
    added?: AutoFilter | null,
  ): void {
    const { sheet } = this
    const filter = added ?? target ?? this.activeFilter()
    if (!filter) return
    const table = nameOf(filter)
    const change = (): FilterTarget | false => {
      if (added) sheet.filter = added
      const own = findFilter(sheet, table)
      if (!own) return false
      if (criterion) own.criteria[col] = criterion
      else delete own.criteria[col]
      this.computeFilteredRows(sheet)
      if (criterion) unfoldFound(sheet, own, filterBottom(sheet, own))
      return own
    }
    const done = this.act('Filter', settingOf(sheet, 'filter'), change, () => this.setFilterCriteria(col, criterion))
    if (!done) return
    this.leaveFiltered()
    const { r1 } = done
    const bottom = filterBottom(sheet, done)
    const total = bottom - r1
    const rows = Array.from({ length: total }, (_, i) => r1 + 1 + i)
    const found = rows.filter(r => !sheet.isRowFiltered(r))
    this.showFound(found, total)
    if (found.length < total) tellWholeTotals(this, sheet, { ...done, r2: bottom })
  },
  /** Says for a while how many rows a filter shows, and scrolls to them when all lie above what is in view. */
  showFound(this: App, rows: readonly number[], total: number): void {
    const { grid } = this
    const last = rows.at(-1)
    if (last !== undefined && last < grid.view.top) grid.setTop(rows[0]!)
    const text = `${rows.length} of ${total} records found`
    this.setMode(text)
    say(this, text)
    const { wb, sheet } = this
    const hidden = RowSet.ofRuns(sheet.filteredRows.runs)
    const end = (): void => {
      stopListening()
      clearTimeout(timer)
      if (this.statusMode === text) this.setMode('Ready')
    }
    // Undoing the filter makes it untrue at once.
    const stopListening = wb.onChange(() => {
      if (!wb.sheetByUid(sheet.uid)?.filteredRows.equals(hidden)) end()
    })
    const timer = setTimeout(end, FOUND_SHOWN)
  },
  /**
   * Shows every row again: ends the advanced filter, or else clears the criteria of one that has some. That is the
   * filter of the active cell before the one used last, and any other comes after these.
   */
  clearAllFilters(this: App): void {
    const { sheet } = this
    const { r, c } = this.sel.active
    const filter = [this.filterAt(r, c), this.activeFilter(), ...targetsOf(sheet)].find(
      own => own && Object.keys(own.criteria).length > 0,
    )
    if (!sheet.advFilter && !filter) return
    const change = (): void => {
      if (sheet.advFilter) sheet.advFilter = null
      else if (filter) filter.criteria = {}
      this.computeFilteredRows(sheet)
    }
    this.act('Clear Filter', settingOf(sheet, 'filter'), change, () => this.clearAllFilters())
  },
  /** Filters again by what the cells hold now. */
  reapplyFilter(this: App): void {
    const { sheet } = this
    if (targetsOf(sheet).length === 0) return
    const again = (): void => this.reapplyFilter()
    if (this.act('Reapply', settingOf(sheet, 'filter'), () => this.computeFilteredRows(sheet), again))
      this.leaveFiltered()
  },
  /**
   * Makes a record active that shows when a filter has hidden the active one: what is typed next would
   * change a hidden cell.
   */
  leaveFiltered(this: App): void {
    if (this.sheet.isRowFiltered(this.sel.active.r)) this.leaveHidden()
  },
  /** Shows only the rows that have the active cell's value in its column. */
  filterBySelected(this: App): void {
    const { sheet } = this
    const { r, c } = this.sel.active
    if (this.refusesChange(settingOf(sheet, 'filter'))) return
    const table = this.wb.tableAt(sheet, r, c)
    if (table && !table.header) {
      void this.dialogs.alert(NO_HEADERS)
      return
    }
    if (table && !table.showFilter) this.toggleTableProp('showFilter')
    const own = this.filterAt(r, c) ?? sheet.filter
    const list = own ? null : listBesideTables(sheet, r, c)
    const added = list && newFilter(list)
    const target = own ?? added
    if (!target || c < target.c1 || c > target.c2) return
    this.curFilter = { uid: sheet.uid, table: nameOf(target) }
    const value = sheet.getValue(r, c)
    const text = value === null ? '' : formatValue(value, sheet.getStyle(r, c).numFmt).text
    this.setFilterCriteria(c, { values: [text], blanks: text === '' }, own, added)
    this.lastAction = () => this.filterBySelected()
  },
}
type Filters = typeof operations
declare module '../../../app.ts' {
  interface App extends Filters {}
}

export function installFilters(app: typeof App): void {
  extend(app, operations)
}
