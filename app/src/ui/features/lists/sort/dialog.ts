// The Sort dialog: levels of a column each, of which the first decides before the next. Colours are those of the
// active cell's row, and when columns are sorted it is by that row.
import type { SortKey } from '../../../../engine/edit/sort/order.ts'
import type { Rect } from '../../../../engine/types.ts'
import type { App } from '../../../app.ts'
import { extend } from '../../../compose.ts'
import { button, chk, Dialogs, inp, sel, stack } from '../../../widgets/dialogs.ts'
import { el } from '../../../widgets/index.ts'
import { columnsOf } from '../data-area.ts'
import { NOTHING_THERE, type SortTarget } from './index.ts'

const SORT_ON = [
  ['value', 'Cell Values'],
  ['fill', 'Cell Color'],
  ['color', 'Font Color'],
] as const
const ORDERS = [
  ['1', 'A to Z / Smallest to Largest'],
  ['-1', 'Z to A / Largest to Smallest'],
  ['list', 'Custom List...'],
] as const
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

/** One line of the dialog. */
interface Level {
  element: HTMLElement
  column: HTMLSelectElement
  order: HTMLSelectElement
  key(): SortKey
  /** Offers what fits the place of the level, the names of the columns, and rows or columns to be sorted. */
  show(isFirst: boolean, columns: readonly (readonly [number, string])[], sideways: boolean): void
}

function levelOf({ sheet, sel: { active } }: App, column: number, order = '1'): Level {
  const word = el('span')
  const columns = sel([[column, '']], column, { 'aria-label': 'Column' })
  const row = el('span', null, `Row ${active.r + 1}`)
  const on = sel(SORT_ON, 'value', { 'aria-label': 'Sort on' })
  const orders = sel(ORDERS, order, { 'aria-label': 'Order' })
  const list = inp('', { placeholder: 'e.g. Low, Medium, High', 'aria-label': 'Custom list' })
  const swatch = el('span', { class: 'sample' })
  const colorName = el('span')
  const color = el('div', { class: 'sentence' }, swatch, colorName)

  const colorThere = (): string | null =>
    on.value === 'value'
      ? null
      : (sheet.getStyle(active.r, Number(columns.value))[on.value as 'fill' | 'color'] ?? null)
  const enable = (): void => {
    const byValue = on.value === 'value'
    orders.hidden = !byValue
    list.hidden = !byValue || orders.value !== 'list'
    color.hidden = byValue
    swatch.style.background = colorThere() ?? ''
    colorName.textContent = colorThere() ? 'on top' : on.value === 'fill' ? 'No fill on top' : 'Automatic on top'
    swatch.hidden = colorThere() === null
  }
  for (const box of [columns, on, orders]) box.addEventListener('change', enable)
  enable()

  return {
    element: el('div', { class: 'sortLevel' }, word, columns, row, on, stack(orders, list, color)),
    column: columns,
    order: orders,
    key: () => {
      const col = Number(columns.value)
      if (on.value !== 'value') return { col, dir: 1, by: on.value as 'fill' | 'color', color: colorThere() }
      if (orders.value !== 'list') return { col, dir: orders.value === '-1' ? -1 : 1 }
      const entries = list.value.split(',').map(entry => entry.trim().toLowerCase())
      return { col, dir: 1, list: entries.filter(entry => entry !== '') }
    },
    show(isFirst, names, sideways) {
      word.textContent = isFirst ? 'Sort by' : 'Then by'
      const chosen = columns.value
      columns.replaceChildren(...names.map(([c, name]) => el('option', { value: c }, name)))
      columns.value = chosen
      columns.hidden = sideways
      row.hidden = !sideways
      // Columns are sorted by values only.
      on.disabled = sideways
      orders.options[2]!.disabled = sideways
      if (sideways) {
        on.value = 'value'
        if (orders.value === 'list') orders.value = '1'
      }
      enable()
    },
  }
}

const operations = {
  /** Sorts the data around the selection by several columns, colours or lists of one's own. */
  async sort(this: Dialogs): Promise<void> {
    const { app } = this
    const { sheet } = app
    const target = targetOf(app)
    if (!target) {
      void this.alert(NOTHING_THERE)
      return
    }
    const g: Rect = { ...target.g }
    const { active } = app.sel
    app.setSelection(g, { ...active })

    const [headers, hasHeaders] = chk('My data has headers', target.header)
    const [caseLabel, isCaseSensitive] = chk('Case sensitive')
    const orientation = sel(ORIENTATIONS, 'rows', { 'aria-label': 'Orientation' })
    const levels: Level[] = []
    const lines = el('div', { class: 'sortLevels' })
    const show = (): void => {
      const sideways = orientation.value === 'cols'
      const names = columnsOf(sheet, g, hasHeaders.checked)
      hasHeaders.disabled = isCaseSensitive.disabled = sideways
      for (const [i, level] of levels.entries()) level.show(i === 0, names, sideways)
      lines.replaceChildren(...levels.map(({ element }) => element))
    }
    const add = (column: number, order?: string): void => {
      levels.push(levelOf(app, column, order))
      show()
      lines.scrollTop = lines.scrollHeight
    }
    const remove = (): void => {
      levels.pop()
      show()
    }
    const copy = (): void => {
      const last = levels.at(-1)
      if (last) add(Number(last.column.value), last.order.value === '-1' ? '-1' : '1')
    }
    hasHeaders.addEventListener('change', show)
    orientation.addEventListener('change', show)
    add(active.c >= g.c1 && active.c <= g.c2 ? active.c : g.c1)

    const buttons = [button('+ Add Level', () => add(g.c1)), button('Delete Level', remove), button('Copy Level', copy)]
    const body = stack(
      el('div', { class: 'control' }, buttons, el('span', { class: 'spring' }), headers),
      lines,
      el('div', { class: 'sentence' }, el('span', null, 'Options:'), orientation, caseLabel),
    )
    if (!(await this.form('Sort', body, { width: 680 }))) return
    const keys = levels.map(level => level.key())
    if (keys.length === 0) return
    if (orientation.value === 'rows') app.sortRange(g, keys, hasHeaders.checked, true, isCaseSensitive.checked)
    else {
      const byRow = keys.map(key => ({ ...key, row: active.r }))
      app.sortRange(g, byRow, false, false, isCaseSensitive.checked)
    }
  },
}
type SortDialog = typeof operations
declare module '../../../widgets/dialogs.ts' {
  interface Dialogs extends SortDialog {}
}

export function installSortDialog(): void {
  extend(Dialogs, operations)
}
