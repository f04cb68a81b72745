// The part of a filter's drop-down where a person ticks the values to show, with a box to search among them.

import type { ColumnValues } from '../../../../engine/edit/filter/values.ts'
import type { FilterCriterion } from '../../../../engine/types.ts'
import { chk, inp } from '../../../widgets/dialogs.ts'
import { closeMenus, el } from '../../../widgets/index.ts'

/** More boxes than these are not drawn; searching finds the others. */
const MOST_BOXES = 2000

/** The values of a column as a list to tick. `done` gets what OK stands for: null shows everything. */
export function valueList(
  { texts, hasBlanks }: ColumnValues,
  criterion: FilterCriterion | undefined,
  done: (criterion: FilterCriterion | null) => void,
): { form: HTMLElement; search: HTMLInputElement } {
  const lower = texts.map(text => text.toLowerCase())
  const checked = new Set(criterion?.values ?? texts)
  let blanks = criterion?.values ? criterion.blanks === true : true
  /** What the search finds; every text without one. */
  let found: readonly string[] = texts
  let isTicked = false
  /** The box of each drawn text, and of the blanks (null). */
  const boxes = new Map<string | null, HTMLInputElement>()

  const search = inp('', { placeholder: 'Search', 'aria-label': 'Search' })
  const list = el('div', { class: 'filterValues' })
  const withBlanks = (): boolean => hasBlanks && search.value === ''
  const allTicked = (): boolean => found.every(text => checked.has(text)) && (!withBlanks() || blanks)
  const tick = (text: string | null, on: boolean): void => {
    if (text === null) blanks = on
    else if (on) checked.add(text)
    else checked.delete(text)
  }

  const draw = (): void => {
    const sought = search.value.toLowerCase()
    found = sought === '' ? texts : texts.filter((_, i) => lower[i]!.includes(sought))
    boxes.clear()
    const [allLabel, all] = chk(sought === '' ? '(Select All)' : '(Select All Search Results)', allTicked())
    all.addEventListener('change', () => {
      isTicked = true
      for (const text of found) tick(text, all.checked)
      if (withBlanks()) blanks = all.checked
      for (const box of boxes.values()) box.checked = all.checked
    })
    const boxFor = (text: string | null, label: string, on: boolean): HTMLElement => {
      const [element, box] = chk(label, on)
      boxes.set(text, box)
      box.addEventListener('change', () => {
        isTicked = true
        tick(text, box.checked)
        all.checked = allTicked()
      })
      return element
    }
    const ofTexts = found.slice(0, MOST_BOXES).map(text => boxFor(text, text, checked.has(text)))
    list.replaceChildren(allLabel, ...ofTexts, ...(withBlanks() ? [boxFor(null, '(Blanks)', blanks)] : []))
  }
  search.addEventListener('input', draw)
  draw()

  const onSubmit = (event: Event): void => {
    event.preventDefault()
    closeMenus()
    // Who only types what to look for and presses Enter wants to see that.
    const sought = search.value !== '' && !isTicked ? found.filter(text => checked.has(text)) : []
    if (sought.length > 0) {
      done(sought.length === texts.length && !hasBlanks ? null : { values: sought, blanks: false })
      return
    }
    const isAll = texts.every(text => checked.has(text)) && (!hasBlanks || blanks)
    done(isAll ? null : { values: [...checked], blanks })
  }
  const buttons = el(
    'div',
    { class: 'dialogFooter' },
    el('button', { type: 'submit', class: 'primary' }, 'OK'),
    el('button', { type: 'button', onClick: () => closeMenus() }, 'Cancel'),
  )
  return { form: el('form', { class: 'filterForm', onSubmit }, search, list, buttons), search }
}
