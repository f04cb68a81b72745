// The drop-down of a filter's button: sorting by the column, its filters, and the values to show.
import { colToName } from '../../../../engine/core/index.ts'
import { columnValues } from '../../../../engine/edit/filter/column-values.ts'
import { type FilterTarget, filterBottom, isTableFilter, nameOf } from '../../../../engine/edit/filter/rows.ts'
import { formatValue } from '../../../../engine/format/index.ts'
import type { FilterCriterion } from '../../../../engine/types.ts'
import type { App } from '../../../app.ts'
import { showMenu } from '../../../widgets/index.ts'
import { dialog } from '../../../window/calls.ts'
import type { Offer } from '../../../window/commands.ts'
import { offered } from '../../../window/menus.ts'
import { settingOf } from '../../../window/undo/index.ts'
import { sortTogether } from '../sort/index.ts'
import { valueList } from './value-list.ts'

/** Opens the drop-down of a column's filter button at a point of the page. */
export function openFilterMenu(this: App, col: number, x: number, y: number, target?: FilterTarget): void {
  const { sheet } = this
  const filter = target ?? this.activeFilter()
  if (!filter || this.refusesChange(settingOf(sheet, 'filter'))) return
  this.curFilter = { uid: sheet.uid, table: nameOf(filter) }
  const { r1, c1, c2 } = filter
  const bottom = filterBottom(sheet, filter)
  if (!isTableFilter(filter)) filter.r2 = bottom
  const values = columnValues(sheet, filter, col)
  const { isNumeric } = values
  const criterion = filter.criteria[col]
  const name = formatValue(sheet.getValue(r1, col), sheet.getStyle(r1, col).numFmt).text.trim() || colToName(col)

  const set = (wanted: FilterCriterion | null): void => this.setFilterCriteria(col, wanted, filter)
  const list = { g: { r1, c1, r2: bottom, c2 }, header: true, table: isTableFilter(filter) ? filter : undefined }
  const sort = (dir: 1 | -1) => () => sortTogether(this, list, ({ g }) => this.sortRange(g, [{ col, dir }], true))
  /** The dialog sorts the data of the active cell, which may be anywhere else. */
  const sortByColor = (): void => {
    const { r } = this.sel.active
    this.selectCell(r > r1 && r <= bottom ? r : r1 + 1, col)
    void this.dialogs.sort()
  }
  const entries: (Offer | false)[] = [
    { label: isNumeric ? 'Sort Smallest to Largest' : 'Sort A to Z', icon: 'sortAZ', run: sort(1) },
    { label: isNumeric ? 'Sort Largest to Smallest' : 'Sort Z to A', icon: 'sortZA', run: sort(-1) },
    { label: 'Sort by Color...', icon: 'sort', run: sortByColor },
    { sep: true },
    { label: `Clear Filter From "${name}"`, icon: 'clearFilter', disabled: !criterion, run: () => set(null) },
    {
      label: isNumeric ? 'Number Filters...' : 'Text Filters...',
      icon: 'filter',
      does: dialog('customFilter', col, isNumeric),
    },
    isNumeric && { label: 'Top 10...', icon: 'topBottom', does: dialog('top10Filter', col) },
    isNumeric && { label: 'Above Average', run: () => set({ avg: 'above' }) },
    isNumeric && { label: 'Below Average', run: () => set({ avg: 'below' }) },
  ]
  const { form, search } = valueList(values, criterion, wanted => {
    if (wanted || criterion) set(wanted)
    this.grid.canvas.focus()
  })
  showMenu([...offered(this, entries), { node: form }], x, y, { minWidth: 260, label: `Filter of ${name}` })
  search.focus()
}
