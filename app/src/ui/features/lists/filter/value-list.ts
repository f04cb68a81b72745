// The part of a filter's drop-down where a person ticks the values to show, with a box to search among them.

import type { ColumnValues } from '../../../../engine/edit/filter/column-values.ts'
import type { FilterCriterion } from '../../../../engine/types.ts'
import { closeMenus, el } from '../../../widgets/index.ts'
import { tickList } from '../../../widgets/tick-list.ts'

/** The values of a column as a list to tick. `done` gets what OK stands for: null shows everything. */
export function valueList(
  { texts, hasBlanks }: ColumnValues,
  criterion: FilterCriterion | undefined,
  done: (criterion: FilterCriterion | null) => void,
): { form: HTMLElement; search: HTMLInputElement } {
  const isBlankOn = criterion?.values ? criterion.blanks === true : true
  const ticked = new Set<string | null>(criterion?.values ?? texts)
  if (isBlankOn) ticked.add(null)
  const { search, list, chosen } = tickList(hasBlanks ? [...texts, null] : texts, ticked, 'filterValues')

  const onSubmit = (event: Event): void => {
    event.preventDefault()
    closeMenus()
    const shown = chosen()
    const blanks = shown.has(null)
    const isAll = texts.every(text => shown.has(text)) && (!hasBlanks || blanks)
    done(isAll ? null : { values: [...shown].filter(text => typeof text === 'string'), blanks })
  }
  const buttons = el(
    'div',
    { class: 'dialogFooter' },
    el('button', { type: 'submit', class: 'primary' }, 'OK'),
    el('button', { type: 'button', onClick: () => closeMenus() }, 'Cancel'),
  )
  return { form: el('form', { class: 'filterForm', onSubmit }, search, list, buttons), search }
}
