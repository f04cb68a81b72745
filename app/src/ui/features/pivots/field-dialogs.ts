// What can be set for one field of a pivot table: how its values are summed up and shown, how its dates are grouped,
// and which of its items show.

import { foldCase } from '../../../engine/core/letter-case.ts'
import {
  nameOf as captionOf,
  fieldCaption,
  fieldItems,
  groupOf,
  hiddenOf,
  isDateField,
  itemNameOf,
  itemsInOrder,
  ofField,
  orderItems,
  type Pivot,
  SHOW_AS,
  showAs,
  sourceHead,
  VAL_FNS,
  valCaption,
} from '../../../engine/data/pivot/index.ts'
import type { App } from '../../app.ts'
import { extend } from '../../compose.ts'
import { field, fields, group, inp, listBox, radios, remark, stack, textIn } from '../../widgets/dialogs.ts'
import { el, type MenuItem, showMenu } from '../../widgets/index.ts'
import { tickList } from '../../widgets/tick-list.ts'
import { regroup } from './areas.ts'

const GROUPS = [
  ['', 'Each date'],
  ['months', 'Months'],
  ['quarters', 'Quarters'],
  ['years', 'Years'],
] as const

const ORDERS = [
  ['up', 'A to Z / Smallest to Largest'],
  ['down', 'Z to A / Largest to Smallest'],
  ['own', 'In this order:'],
] as const

/** A menu offers at most this many items; the dialog has them all. */
const MOST_ITEMS = 1000
/** As many show in the dialog without scrolling. */
const MOST_SEEN = 11

/** Hides exactly these items of a field. */
function hideItems(app: App, pivot: Pivot, name: string, labels: string[]): void {
  app.updatePivot(pivot, 'Filter', changed => {
    changed.hidden = { ...changed.hidden, [name]: labels }
  })
}

/** Labels of hidden items, whatever the case of their letters. */
const hiddenLabels = (pivot: Pivot, name: string): Set<string> => new Set(hiddenOf(pivot, name).map(foldCase))

/** What the items of a field are called in a pivot table. */
const shownName = (pivot: Pivot, name: string) => (label: string) => itemNameOf(pivot, name, label) ?? label

const operations = {
  /** Asks how a value field is named, summed up and shown; `at` is its place among the values. */
  async valueFieldSettings(this: App, pivot: Pivot, at: number): Promise<void> {
    const value = pivot.vals[at]
    if (!value) return
    const { measure } = value
    const functions = VAL_FNS.filter(([id]) => id !== 'distinct' || pivot.src.model)
    const automatic = (fn: string): string => valCaption(pivot, { f: value.f, fn, ...(measure && { measure }) })
    const shown = valCaption(pivot, value)
    const name = inp(shown)
    const by = listBox(functions, value.fn ?? 'sum', functions.length)
    const show = listBox(SHOW_AS, value.show ?? 'normal', SHOW_AS.length)
    by.ariaLabel = 'Summarize value field by'
    show.ariaLabel = 'Show values as'
    by.addEventListener('change', () => {
      if (!value.name) name.value = automatic(by.value)
    })
    const summed = measure
      ? remark('A measure is worked out by its own formula. Change it with Measures → Manage Measures.')
      : group('Summarize value field by', by)
    const body = stack(
      el('div', null, `${measure ? 'Measure' : 'Source Name'}: ${value.f}`),
      fields(field('Custom Name:', name)),
      summed,
      group('Show values as', show),
    )
    if (!(await this.dialogs.form('Value Field Settings', body, { width: 320 }))) return
    const fn = by.value
    const typed = textIn(name).trim()
    this.updatePivot(pivot, 'Value Field Settings', changed => {
      const own = changed.vals[at]
      if (!own) return
      if (!measure) own.fn = fn
      showAs(own, show.value)
      const isOwn = typed !== automatic(fn) && (typed !== shown || value.name !== undefined)
      if (typed && isOwn) own.name = typed
      else delete own.name
    })
  },
  /** Asks how the dates of a field are grouped. */
  async pivotFieldSettings(this: App, pivot: Pivot, name: string): Promise<void> {
    const head = sourceHead(this.wb, pivot)
    const isDate = head !== null && isDateField(head, name)
    const choice = radios(GROUPS, groupOf(pivot, name) ?? '')
    const body = stack(
      el('div', null, `Field: ${name}`),
      isDate ? group('Group dates by', choice.element) : remark('Grouping is available for date fields.'),
    )
    if (!(await this.dialogs.form('Field Settings', body, { width: 300 })) || !isDate) return
    this.updatePivot(pivot, 'Group', changed => {
      regroup(changed, name, choice.value || null)
      if (changed.hidden) Reflect.deleteProperty(changed.hidden, name)
    })
  },
  /** Asks which items of a field show. */
  async pivotItemFilter(this: App, pivot: Pivot, name: string): Promise<void> {
    const items = fieldItems(this.wb, pivot, name)
    const before = hiddenLabels(pivot, name)
    const ticked = new Set<string | null>(items.filter(label => !before.has(foldCase(label))))
    const { search, list, chosen } = tickList(items, ticked, 'checkList pivotItems', shownName(pivot, name))
    const hidden = (): string[] => {
      const shown = chosen()
      return items.filter(label => !shown.has(label))
    }
    const element = stack(items.length > MOST_SEEN && search, list)
    const check = async (): Promise<boolean> => {
      if (hidden().length < items.length || items.length === 0) return true
      await this.dialogs.alert('Pick at least one item to show.')
      return false
    }
    if (!(await this.dialogs.form(`Filter ${fieldCaption(pivot.src, name)}`, element, { width: 280, check }))) return
    hideItems(this, pivot, name, hidden())
  },
  /** Asks for the order of a field's items: by their labels, or as the user lists them. */
  async pivotItemOrder(this: App, pivot: Pivot, name: string): Promise<void> {
    const nameOf = shownName(pivot, name)
    const items = itemsInOrder(this.wb, pivot, name)
    const names = new Map(items.map(label => [foldCase(nameOf(label)), label]))
    const sort = ofField(pivot.sort, name)
    const choice = radios(ORDERS, sort ? (sort.desc ? 'down' : 'up') : ofField(pivot.order, name) ? 'own' : 'up')
    const list = el('textarea', { rows: MOST_SEEN, 'aria-label': 'Items in their order' }, items.map(nameOf).join('\n'))
    list.addEventListener('input', () => {
      choice.value = 'own'
    })
    const body = stack(choice.element, list, remark('One item in each line. Items that are not listed follow.'))
    if (!(await this.dialogs.form(`Sort ${captionOf(pivot, name)}`, body, { width: 320 }))) return
    const chosen = choice.value
    const labelOf = (text: string): string | undefined => names.get(foldCase(text.trim()))
    // Items may be listed that the data will only have next month.
    const labels = list.value
      .split('\n')
      .flatMap(line => labelOf(line) ?? line.split(',').map(text => labelOf(text) ?? text.trim()))
      .filter(label => label !== '')
    this.updatePivot(pivot, 'Sort', changed => {
      if (chosen === 'own') orderItems(changed, name, labels)
      else changed.sort = { ...changed.sort, [name]: chosen === 'down' ? { desc: true } : {} }
    })
  },
  /** Opens the drop-down of a report filter: everything, one item, or the dialog for several. */
  pivotFilterMenu(this: App, pivot: Pivot, name: string, x: number, y: number, width = 0): void {
    const items = fieldItems(this.wb, pivot, name)
    const hidden = hiddenLabels(pivot, name)
    const shown = items.filter(label => !hidden.has(foldCase(label)))
    const only = shown.length === 1 && items.length > 1 ? shown[0] : undefined
    const nameOf = shownName(pivot, name)
    const entries = items.slice(0, MOST_ITEMS).map((label): MenuItem => {
      const others = (): string[] => items.filter(other => other !== label)
      return { label: nameOf(label), checked: label === only, run: () => hideItems(this, pivot, name, others()) }
    })
    const all = { label: '(All)', checked: shown.length === items.length, run: () => hideItems(this, pivot, name, []) }
    const choose = (): void => void this.pivotItemFilter(pivot, name)
    const left = items.length - entries.length
    const more = left > 0 ? [{ label: `${left.toLocaleString('en-US')} more items...`, run: choose }] : []
    const several = { label: 'Select Multiple Items...', run: choose }
    showMenu([all, { sep: true }, ...entries, ...more, { sep: true }, several], x, y, {
      minWidth: Math.max(150, width),
      label: fieldCaption(pivot.src, name),
    })
  },
}
type FieldDialogs = typeof operations
declare module '../../app.ts' {
  interface App extends FieldDialogs {}
}

export function installPivotFieldDialogs(app: typeof App): void {
  extend(app, operations)
}
