// The menu below a column of the preview: sorting, filtering by a condition, and ticking the values to keep.
import {
  type ColumnType,
  type FilterParameters,
  isBlank,
  NUMBER_TYPES,
  type QueryTable,
  shower,
} from '../../../../engine/data/query/index.ts'
import type { CellValue } from '../../../../engine/types.ts'
import { remark } from '../../../widgets/dialogs.ts'
import { closeMenus, el, type MenuItems, showMenu } from '../../../widgets/index.ts'
import { type Item, tickList } from '../../../widgets/tick-list.ts'
import { filterDialog } from './step-dialogs.ts'
import type { QueryEditor } from './window.ts'

/** Different values that the list shows. */
const MOST_VALUES = 1000
const WIDTH = 270
const TIMES = new Set<ColumnType>(['date', 'datetime', 'time'])

const kindOfFilter = (type: ColumnType): string => {
  if (NUMBER_TYPES.has(type)) return 'Number'
  return TIMES.has(type) ? 'Date' : 'Text'
}

export interface ColumnTexts {
  /** In order: numbers by value, the others as texts. */
  texts: string[]
  hasBlanks: boolean
  /** There are more texts than the list shows. */
  isCut: boolean
}

/** The different texts that a column shows, at most this many. */
export function textsOf({ cols, rows }: QueryTable, c: number, most = MOST_VALUES): ColumnTexts {
  const show = shower(cols[c]!.type)
  const found = new Map<string, CellValue>()
  let hasBlanks = false
  let isCut = false
  for (const row of rows) {
    const value = row[c]!
    if (isBlank(value)) hasBlanks = true
    else {
      const text = show(value)
      if (found.has(text)) continue
      isCut = found.size >= most
      if (isCut) break
      found.set(text, value)
    }
  }
  const { compare } = new Intl.Collator()
  const texts = [...found]
    .sort(([a, x], [b, y]) => (typeof x === 'number' && typeof y === 'number' ? x - y : compare(a, b)))
    .map(([text]) => text)
  return { texts, hasBlanks, isCut }
}

/**
 * The filter that keeps what is ticked, or null when that is all. While the values without a box are ticked, the texts
 * that go are listed, not those that stay: a town that first appears next month must not be missing without a word.
 */
export function filterOf(
  { texts, hasBlanks, isCut }: ColumnTexts,
  ticked: ReadonlySet<Item>,
): Omit<FilterParameters, 'col'> | null {
  const except = texts.filter(text => !ticked.has(text))
  const blanks = ticked.has(null)
  const rest = ticked.has(undefined)
  if (except.length === 0 && blanks && (rest || !isCut)) return null
  return rest ? { except, blanks } : { values: texts.filter(text => ticked.has(text)), blanks: blanks && hasBlanks }
}

function valueForm(table: QueryTable, c: number, done: (filter: Omit<FilterParameters, 'col'>) => void) {
  const shown = textsOf(table, c)
  const { texts, hasBlanks, isCut } = shown
  const ticked = new Set<Item>([...texts, null, undefined])
  const items = hasBlanks ? [null, ...texts] : texts
  const { search, list, chosen } = tickList(items, ticked, 'filterValues', undefined, '(null)')
  const onSubmit = (event: Event): void => {
    event.preventDefault()
    closeMenus()
    const wanted = chosen()
    // Who only types what to look for and presses Enter wants to see that, as in the filters of sheets.
    const isAllTicked = ticked.size === texts.length + 2
    const isOnlySought = isAllTicked && search.value !== '' && (isCut || wanted.size < ticked.size)
    const filter = isOnlySought ? ({ op: 'contains', value: search.value } as const) : filterOf(shown, wanted)
    if (filter) done(filter)
  }
  const form = el(
    'form',
    { class: 'filterForm', onSubmit },
    search,
    list,
    isCut && remark(`The list may be incomplete: it shows the first ${MOST_VALUES.toLocaleString('en-US')} values.`),
    el(
      'div',
      { class: 'dialogFooter' },
      el('button', { type: 'submit', class: 'primary' }, 'OK'),
      el('button', { type: 'button', onClick: () => closeMenus() }, 'Cancel'),
    ),
  )
  return { form, search }
}

/** Opens the menu of a column below its button. */
export function showFilterMenu(editor: QueryEditor, col: string, anchor: HTMLElement): void {
  const { table } = editor.view
  const c = table?.cols.findIndex(({ name }) => name === col) ?? -1
  if (!table || c < 0) return
  const { form, search } = valueForm(table, c, filter => editor.addStep({ type: 'filter', col, ...filter }))
  const sort = (label: string, icon: string, dir: 'asc' | 'desc') => ({
    label,
    icon,
    run: () => editor.addStep({ type: 'sort', keys: [{ col, dir }] }),
  })
  const items: MenuItems = [
    sort('Sort Ascending', 'sortAZ', 'asc'),
    sort('Sort Descending', 'sortZA', 'desc'),
    { sep: true },
    { label: 'Remove Empty', icon: 'clearFilter', run: () => editor.addStep({ type: 'filter', col, op: 'notNull' }) },
    {
      label: `${kindOfFilter(table.cols[c]!.type)} Filters...`,
      icon: 'filter',
      run: () => void filterDialog(editor, col),
    },
    { sep: true },
    { node: form },
  ]
  const { right, bottom } = anchor.getBoundingClientRect()
  showMenu(items, Math.max(4, right - WIDTH), bottom + 2, { minWidth: WIDTH, label: `Sort and filter ${col}` })
  search.focus()
}
