// The Custom Column dialog: a formula that is worked out for every row.
import { applyStep, QueryError, type StepOf } from '../../../../engine/data/query/index.ts'
import { complain, field, fields, inp, listBox, ownKeys, remark, stack } from '../../../widgets/dialogs.ts'
import { el } from '../../../widgets/index.ts'
import type { QueryEditor } from './window.ts'

const HINT =
  'Use [Column Name] for a column and any Quintabel function, like =[Hours]*[Rate] or =IF([Amount]>500,"Large","Small").'

export async function customDialog(editor: QueryEditor, k?: number, old?: StepOf<'custom'>): Promise<void> {
  const { app, columns } = editor
  const name = inp(old?.as || 'Custom')
  const formula = el('textarea', {
    rows: 5,
    class: 'qe-formulaBox',
    'aria-label': 'Custom column formula',
    spellcheck: 'false',
  })
  formula.value = old?.expr ?? '='
  const list = listBox(columns, null, 8, { 'aria-label': 'Available columns', title: 'Double-click to insert' })
  const insert = (): boolean => {
    if (list.selectedIndex < 0) return false
    formula.setRangeText(`[${list.value}]`, formula.selectionStart, formula.selectionEnd, 'end')
    formula.focus()
    return true
  }
  list.addEventListener('dblclick', insert)
  ownKeys(list, ({ key }) => key === 'Enter' && insert())

  const step = () => ({ ...old, type: 'custom', as: name.value.trim(), expr: formula.value }) as const
  const check = (): boolean => {
    if (name.value.trim() === '') return complain(name, 'Type a name for the new column.')
    const { table } = editor.view
    if (!table) return true
    try {
      // One row is enough to tell whether the formula can be read and knows its columns.
      applyStep({ ...table, rows: table.rows.slice(0, 1) }, { id: '', ...step() }, { wb: app.wb, other: () => null })
      return true
    } catch (failure) {
      if (failure instanceof QueryError) return complain(formula, failure.message)
      throw failure
    }
  }
  const body = stack(
    fields(field('New column name', name)),
    el(
      'div',
      { class: 'qe-customParts' },
      stack(el('b', null, 'Custom column formula'), el('div', null, formula), remark(HINT)),
      stack(el('b', null, 'Available columns'), list),
    ),
  )
  if (await app.dialogs.form('Custom Column', body, { check, width: 720 })) editor.save(step(), k)
}
