// The Sort dialog.
import { listedColumns, selectedColumns } from '../../../../engine/edit/sort/sideways.ts'
import type { App } from '../../../app.ts'
import { extend } from '../../../compose.ts'
import { chk, Dialogs, sel, sentence, stack } from '../../../widgets/dialogs.ts'
import { el } from '../../../widgets/index.ts'
import { whileCovered } from '../../../window/lasting.ts'
import { isOneCell } from '../data-area.ts'
import { NOTHING_THERE, type SortTarget, toSort } from './index.ts'
import { SortLevels } from './levels.ts'

const ORIENTATIONS = [
  ['rows', 'Sort top to bottom'],
  ['cols', 'Sort left to right'],
] as const

/** What the dialog sorts: all data of the sheet's filter when what is selected lies in it. */
function targetOf(app: App): SortTarget | null {
  const target = app.sortTarget()
  const { filter } = app.sheet
  if (!target || target.table || !filter) return target
  const { g } = target
  const isFiltered = g.r1 >= filter.r1 && g.r2 <= filter.r2 + 1 && g.c1 <= filter.c2 && g.c2 >= filter.c1
  if (!isFiltered) return target
  const { r1, c1, c2 } = filter
  return { g: { r1, c1, r2: app.filterBottom(filter), c2 }, header: true }
}

const operations = {
  /** Sorts the data around the selection by several columns, by colours or by lists of one's own. */
  async sort(this: Dialogs): Promise<void> {
    const { app } = this
    const found = targetOf(app)
    if (!found) {
      void this.alert(NOTHING_THERE)
      return
    }
    const target = await toSort(app, found)
    if (!target) return
    const { g } = target
    const active = { ...app.sel.active }
    const { sheet } = app
    const isSelected = !isOneCell(app) && target === found
    const columns = isSelected
      ? selectedColumns(sheet, app.clipRange(app.range), active.r)
      : listedColumns(sheet, g, active.r)
    const selected = app.selSnapshot()
    app.setSelection(g, active)

    const [headers, hasHeaders] = chk('My data has headers', target.header)
    const [caseLabel, isCaseSensitive] = chk('Case sensitive')
    const orientation = sel(ORIENTATIONS, 'rows', { 'aria-label': 'Orientation' })
    const isSideways = (): boolean => orientation.value === 'cols'
    const levels = new SortLevels(app, g, () => ({ hasHeaders: hasHeaders.checked, sideways: isSideways() }))
    levels.add(active.c >= g.c1 && active.c <= g.c2 ? active.c : g.c1)
    hasHeaders.addEventListener('change', () => levels.show())
    orientation.addEventListener('change', () => {
      hasHeaders.disabled = isCaseSensitive.disabled = isSideways()
      app.setSelection(isSideways() ? columns : g, active)
      levels.show()
    })

    const tools = el('div', { class: 'control' }, levels.buttons, el('span', { class: 'spring' }), headers)
    const body = stack(tools, levels.element, sentence('Options:', orientation, caseLabel))
    const check = (): boolean => levels.check()
    const isSure = await this.form('Sort', body, { width: 680, check })
    // The list was only shown: the user has not selected it.
    app.restoreSel(selected)
    if (!isSure) return
    const keys = levels.keys()
    if (keys.length === 0) return
    const { checked } = isCaseSensitive
    await whileCovered(app, 'Sorting…', app.sheet.cells.size, () => {
      if (!isSideways()) app.sortRange(g, keys, hasHeaders.checked, true, checked)
      else {
        const byRow = keys.map(key => ({ ...key, row: active.r }))
        app.sortRange(columns, byRow, false, false, checked)
      }
    })
  },
}
type SortDialog = typeof operations
declare module '../../../widgets/dialogs.ts' {
  interface Dialogs extends SortDialog {}
}

export function installSortDialog(): void {
  extend(Dialogs, operations)
}
