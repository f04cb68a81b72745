// What can be set for one field of a pivot table: how its values are summed up and shown, how its dates are grouped,
// and which of its items show.

import { foldCase } from '../../../engine/core/letter-case.ts'
import {
  fieldCaption,
  fieldItems,
  groupOf,
  hiddenOf,
  isDateField,
  itemNameOf,
  type Pivot,
  SHOW_AS,
  showAs,
  sourceHead,
  VAL_FNS,
  valCaption,
} from '../../../engine/data/pivot/index.ts'
import type { App } from '../../app.ts'
import { extend } from '../../compose.ts'
import { chk, field, fields, group, inp, listBox, radios, remark, stack, textIn } from '../../widgets/dialogs.ts'
import { el, type MenuItem, showMenu } from '../../widgets/index.ts'
import { regroup } from './areas.ts'

const GROUPS = [
  ['', 'Each date'],
  ['months', 'Months'],
  ['quarters', 'Quarters'],
  ['years', 'Years'],
] as const

/** More items than these are not drawn: in the dialog a search finds the others. */
const MOST_ITEMS = 1000
/** As many show without scrolling. */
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

/** A list of items to tick, with a search box above a long one. `hidden` gives those that OK leaves out. */
function itemList(
  items: readonly string[],
  hidden: ReadonlySet<string>,
  nameOf: (label: string) => string,
): { element: HTMLElement; hidden: () => string[] } {
  const off = new Set(items.filter(label => hidden.has(foldCase(label))))
  const isLong = items.length > MOST_SEEN
  const folded = isLong ? items.map(label => foldCase(nameOf(label))) : []
  const boxes = new Map<string, HTMLInputElement>()
  const list = el('div', { class: 'checkList pivotItems' })
  const search = inp('', { placeholder: 'Search', 'aria-label': 'Search' })
  /** What the search finds; every item without one. */
  let found = items
  let isTicked = false
  const isOn = (label: string): boolean => !off.has(label)
  const tick = (label: string, on: boolean): void => void (on ? off.delete(label) : off.add(label))
  const draw = (): void => {
    const sought = foldCase(search.value)
    found = sought === '' ? items : items.filter((_, i) => folded[i]!.includes(sought))
    const [allLabel, all] = chk(sought === '' ? '(Select All)' : '(Select All Search Results)', found.every(isOn))
    all.addEventListener('change', () => {
      isTicked = true
      for (const label of found) tick(label, all.checked)
      for (const box of boxes.values()) box.checked = all.checked
    })
    boxes.clear()
    const rows = found.slice(0, MOST_ITEMS).map(label => {
      const [row, box] = chk(nameOf(label), isOn(label))
      boxes.set(label, box)
      box.addEventListener('change', () => {
        isTicked = true
        tick(label, box.checked)
        all.checked = found.every(isOn)
      })
      return row
    })
    const left = found.length - rows.length
    list.replaceChildren(
      allLabel,
      ...rows,
      ...(left > 0 ? [el('div', { class: 'muted' }, `and ${left.toLocaleString()} more: type to find them`)] : []),
    )
  }
  search.addEventListener('input', draw)
  draw()
  return {
    element: stack(isLong && search, list),
    hidden() {
      // Who only types what to look for and presses Enter wants to see that.
      const wanted = search.value !== '' && !isTicked ? new Set(found.filter(isOn)) : null
      return items.filter(label => (wanted?.size ? !wanted.has(label) : off.has(label)))
    },
  }
}

const operations = {
  /** Asks how a value field is named, summed up and shown; `at` is its place among the values. */
  async valueFieldSettings(this: App, pivot: Pivot, at: number): Promise<void> {
    const value = pivot.vals[at]
    if (!value) return
    const { measure } = value
    const functions = VAL_FNS.filter(([id]) => id !== 'distinct' || pivot.src.model)
    const automatic = (fn: string): string => valCaption({ f: value.f, fn, ...(measure && { measure }) })
    const name = inp(valCaption(value))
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
      if (typed && typed !== automatic(fn)) own.name = typed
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
    const { element, hidden } = itemList(items, hiddenLabels(pivot, name), shownName(pivot, name))
    const check = async (): Promise<boolean> => {
      if (hidden().length < items.length || items.length === 0) return true
      await this.dialogs.alert('Pick at least one item to show.')
      return false
    }
    if (!(await this.dialogs.form(`Filter ${fieldCaption(name)}`, element, { width: 280, check }))) return
    hideItems(this, pivot, name, hidden())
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
    const several = { label: 'Select Multiple Items...', run: () => void this.pivotItemFilter(pivot, name) }
    showMenu([all, { sep: true }, ...entries, { sep: true }, several], x, y, {
      minWidth: Math.max(150, width),
      label: fieldCaption(name),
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
