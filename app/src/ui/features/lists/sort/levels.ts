// The levels of the Sort dialog, of which the first decides before the next: a column each, and what of its cells
// counts in which order. Colours are those of the active cell's row, and columns are sorted by that row.
import type { SortKey } from '../../../../engine/edit/sort/order.ts'
import { colorShown } from '../../../../engine/rules/shown-color.ts'
import type { Rect } from '../../../../engine/types.ts'
import type { App } from '../../../app.ts'
import { button, chosenIn, complain, inp, sel, stack } from '../../../widgets/dialogs.ts'
import { el } from '../../../widgets/index.ts'
import { columnsOf } from '../data-area.ts'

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
type Order = (typeof ORDERS)[number][0]

const NO_LIST = 'Type the entries in the order you want, separated by commas.'

/** Entries typed as "Low, Medium, High". */
const entriesIn = (text: string): string[] =>
  text
    .split(',')
    .map(entry => entry.trim())
    .filter(entry => entry !== '')

/** How the levels stand: under headers or letters, and for rows or for columns that are sorted. */
export interface LevelOptions {
  hasHeaders: boolean
  sideways: boolean
}

interface Level {
  element: HTMLElement
  /** Says what is missing; false then. */
  check(): boolean
  column(): number
  order(): Order
  key(): SortKey
  show(isFirst: boolean, columns: readonly (readonly [number, string])[], sideways: boolean): void
}

function levelOf({ sheet, sel: { active } }: App, column: number, order: Order): Level {
  const word = el('span')
  const columns = sel([column], column, { 'aria-label': 'Column' })
  const row = el('span', null, `Row ${active.r + 1}`)
  const on = sel(SORT_ON, 'value', { 'aria-label': 'Sort on' })
  const orders = sel(ORDERS, order, { 'aria-label': 'Order' })
  const list = inp('', { placeholder: 'e.g. Low, Medium, High', 'aria-label': 'Custom list' })
  const top = el('div', { class: 'sentence' })
  const element = el('div', { class: 'sortLevel' }, word, columns, row, on, stack(orders, list, top))

  const key = (): SortKey => {
    const col = Number(columns.value)
    const by = chosenIn(on, SORT_ON)
    if (by !== 'value') return { col, by, color: colorShown(sheet, active.r, col, by) }
    const dir = chosenIn(orders, ORDERS)
    return dir === 'list' ? { col, list: entriesIn(list.value) } : { col, dir: dir === '-1' ? -1 : 1 }
  }
  const check = (): boolean => key().list?.length !== 0 || complain(list, NO_LIST)
  /** Shows the colour that goes on top in the place of an order. */
  const choose = (): void => {
    const { by, color } = key()
    orders.hidden = by !== undefined
    list.hidden = by !== undefined || orders.value !== 'list'
    top.hidden = by === undefined
    const sample = el('span', { class: 'sample', style: { background: color ?? '' }, hidden: !color })
    top.replaceChildren(sample, color ? 'on top' : 'No color on top')
  }
  for (const box of [columns, on, orders]) box.addEventListener('change', choose)

  const show: Level['show'] = (isFirst, names, sideways) => {
    word.textContent = isFirst ? 'Sort by' : 'Then by'
    const chosen = columns.value
    columns.replaceChildren(...names.map(([c, name]) => el('option', { value: c }, name)))
    columns.value = chosen
    // Columns are sorted by one row, and only by its values.
    element.hidden = sideways && !isFirst
    columns.hidden = on.disabled = orders.options[2]!.disabled = sideways
    row.hidden = !sideways
    if (sideways) on.value = 'value'
    if (sideways && orders.value === 'list') orders.value = '1'
    choose()
  }
  return { element, key, check, show, column: () => Number(columns.value), order: () => chosenIn(orders, ORDERS) }
}

/** The list of levels and the buttons that make it longer and shorter. */
export class SortLevels {
  readonly element = el('div', { class: 'sortLevels' })
  readonly buttons: readonly HTMLButtonElement[]
  private readonly app: App
  private readonly g: Rect
  private readonly options: () => LevelOptions
  private readonly levels: Level[] = []

  constructor(app: App, g: Rect, options: () => LevelOptions) {
    this.app = app
    this.g = g
    this.options = options
    this.buttons = [
      button('+ Add Level', () => this.add(g.c1)),
      button('Delete Level', () => {
        this.levels.pop()
        this.show()
      }),
      button('Copy Level', () => {
        const last = this.levels.at(-1)
        if (last) this.add(last.column(), last.order() === '-1' ? '-1' : '1')
      }),
    ]
  }

  add(column: number, order: Order = '1'): void {
    this.levels.push(levelOf(this.app, column, order))
    this.show()
    this.element.scrollTop = this.element.scrollHeight
  }
  /** Follows a change of the options. */
  show(): void {
    const { hasHeaders, sideways } = this.options()
    const names = columnsOf(this.app.sheet, this.g, hasHeaders)
    for (const [i, level] of this.levels.entries()) level.show(i === 0, names, sideways)
    for (const one of this.buttons) one.disabled = sideways
    this.element.replaceChildren(...this.levels.map(({ element }) => element))
  }
  /** Whether all that is needed was filled in; the user is told what isn't. */
  check(): boolean {
    return this.levels.every(level => level.check())
  }
  keys(): SortKey[] {
    return this.levels.map(level => level.key())
  }
}
