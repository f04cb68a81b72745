// The part of a filter's drop-down where a person ticks the values to show, with a box to search among them.
import type { FilterCriterion } from '../../../engine/types.ts'
import { chk, inp } from '../../dialogs.ts'
import { closeMenus, el } from '../../dom/index.ts'
import type { ColumnValues } from './values.ts'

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
  let found: readonly string[] = texts

  const search = inp('', { placeholder: 'Search', 'aria-label': 'Search' })
  const list = el('div', { class: 'filterValues' })
  const isSearching = (): boolean => search.value !== ''
  const allChecked = (): boolean => found.every(text => checked.has(text)) && (isSearching() || !hasBlanks || blanks)

  const draw = (): void => {
    const sought = search.value.toLowerCase()
    found = isSearching() ? texts.filter((_, i) => lower[i]!.includes(sought)) : texts
    const [allLabel, all] = chk(isSearching() ? '(Select All Search Results)' : '(Select All)', allChecked())
    all.addEventListener('change', () => {
      for (const text of found) {
        if (all.checked) checked.add(text)
        else checked.delete(text)
      }
      if (!isSearching()) blanks = all.checked
      draw()
    })
    const ofTexts = found.slice(0, MOST_BOXES).map(text => {
      const [label, box] = chk(text, checked.has(text))
      box.addEventListener('change', () => {
        if (box.checked) checked.add(text)
        else checked.delete(text)
        all.checked = allChecked()
      })
      return label
    })
    const [blanksLabel, blanksBox] = chk('(Blanks)', blanks)
    blanksBox.addEventListener('change', () => {
      blanks = blanksBox.checked
      all.checked = allChecked()
    })
    list.replaceChildren(allLabel, ...ofTexts, ...(hasBlanks && !isSearching() ? [blanksLabel] : []))
  }
  search.addEventListener('input', draw)
  draw()

  const onSubmit = (event: Event): void => {
    event.preventDefault()
    closeMenus()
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
