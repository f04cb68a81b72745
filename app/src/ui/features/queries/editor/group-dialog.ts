// The Group By dialog: the columns whose equal values make one row, and what is worked out for each of these rows.
import { type Aggregate, GROUP_OPS, type GroupOp, type StepOf } from '../../../../engine/data/query/index.ts'
import { button, complain, inp, sel, stack } from '../../../widgets/dialogs.ts'
import { el } from '../../../widgets/index.ts'
import { optionsOf } from './step-dialogs.ts'
import type { QueryEditor } from './window.ts'

const OPERATIONS = optionsOf(GROUP_OPS)

interface Row {
  op: GroupOp
  col: string
  /** Null while the name follows the operation and the column. */
  name: string | null
}

const automaticName = ({ op, col }: Pick<Row, 'op' | 'col'>): string =>
  op === 'count' ? 'Count' : `${GROUP_OPS[op]} of ${col}`
const nameOf = (row: Row): string => (row.name?.trim() || automaticName(row)).trim()

/** The first name that is there twice in any letter case; null without one. */
function nameUsedTwice(keys: readonly string[], names: readonly string[]): string | null {
  const taken = new Set(keys.map(key => key.toLowerCase()))
  for (const name of names) {
    if (taken.has(name.toLowerCase())) return name
    taken.add(name.toLowerCase())
  }
  return null
}

export async function groupDialog(editor: QueryEditor, k?: number, old?: StepOf<'group'>): Promise<void> {
  const { columns } = editor
  const [first] = columns
  if (first === undefined) return
  const keys = old ? [...old.keys] : editor.selCols.length > 0 ? [...editor.selCols] : [first]
  const rows = (old?.aggs ?? [{ name: 'Count', op: 'count' }]).map(({ name, op, col = first }: Aggregate): Row => {
    return { op, col, name: name === automaticName({ op, col }) ? null : name }
  })
  const body = el('div', { class: 'stack qe-group' })

  const remove = <T>(list: T[], i: number) =>
    list.length > 1 &&
    button('Remove', () => {
      list.splice(i, 1)
      draw()
    })
  const keyRow = (key: string, i: number): HTMLElement => {
    const list = sel(columns, key, { 'aria-label': `Grouping ${i + 1}` })
    list.addEventListener('change', () => {
      keys[i] = list.value
    })
    return el('div', { class: 'qe-groupRow' }, list, remove(keys, i))
  }
  const resultRow = (row: Row, i: number): HTMLElement => {
    const name = inp(nameOf(row), { 'aria-label': `Name ${i + 1}` })
    const op = sel(OPERATIONS, row.op, { 'aria-label': `Operation ${i + 1}` })
    const col = sel(columns, row.col, { 'aria-label': `Column ${i + 1}`, disabled: row.op === 'count' })
    name.addEventListener('input', () => {
      row.name = name.value
    })
    const follow = (): void => {
      row.op = OPERATIONS[op.selectedIndex]![0]
      row.col = col.value
      col.disabled = row.op === 'count'
      if (row.name === null) name.value = automaticName(row)
    }
    for (const list of [op, col]) list.addEventListener('change', follow)
    return el('div', { class: 'qe-groupRow' }, name, op, col, remove(rows, i))
  }
  const draw = (): void => {
    const add = (label: string, run: () => void) =>
      el(
        'div',
        null,
        button(label, () => {
          run()
          draw()
        }),
      )
    body.replaceChildren(
      el('b', null, 'Group by'),
      ...keys.map(keyRow),
      add('Add grouping', () => keys.push(first)),
      el('b', null, 'New column name, operation and column'),
      ...rows.map(resultRow),
      add('Add aggregation', () => rows.push({ op: 'sum', col: first, name: null })),
    )
  }
  draw()

  const check = (): boolean => {
    const twice = nameUsedTwice(keys, rows.map(nameOf))
    if (twice === null) return true
    const boxes = [...body.querySelectorAll('input')]
    const box = boxes[rows.findLastIndex(row => nameOf(row) === twice)]
    return complain(box ?? body, `The name "${twice}" is used twice.`)
  }
  if (!(await editor.app.dialogs.form('Group By', stack(body), { check, width: 620 }))) return
  const aggs = rows.map(row => ({ name: nameOf(row), op: row.op, ...(row.op !== 'count' && { col: row.col }) }))
  editor.save({ type: 'group', keys: [...new Set(keys)], aggs }, k)
}
