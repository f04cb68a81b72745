// The Merge dialog: columns of another query for the rows that match.
import { isSameName } from '../../../../engine/core/index.ts'
import type { JoinKind, QueryTable, StepOf } from '../../../../engine/data/query/index.ts'
import { JoinKeys } from '../../../../engine/data/query/steps/row-keys.ts'
import { chosenIn, complain, field, fields, remark, sel, stack } from '../../../widgets/dialogs.ts'
import { el } from '../../../widgets/index.ts'
import { joinKinds, tickList } from './step-dialogs.ts'
import type { QueryEditor } from './window.ts'

const placeOf = (table: QueryTable, name: string): number => table.cols.findIndex(col => col.name === name)
/** How many rows of a table have a match in another one. */
function matchesIn(table: QueryTable, left: string, other: QueryTable, right: string): number {
  const keys = new JoinKeys(1)
  const [ours, theirs] = [[placeOf(table, left)], [placeOf(other, right)]]
  for (const row of other.rows) keys.add(row, theirs)
  return table.rows.reduce((count, row) => count + Number(keys.find(row, ours) >= 0), 0)
}

/** Joins that keep rows which only the other query has. */
const KEEP_OTHERS: ReadonlySet<JoinKind> = new Set(['right', 'full', 'rightAnti'])

export async function joinDialog(editor: QueryEditor, k?: number, old?: StepOf<'join'>): Promise<void> {
  const { app, draft, columns, otherQueries: names } = editor
  if (names.length === 0) {
    await app.dialogs.alert('There are no other queries to merge with. Get some data first.')
    return
  }
  const left = sel(columns, old?.left[0] ?? editor.selCols[0] ?? columns[0])
  const { source } = draft
  const others = names.filter(name => source.kind !== 'query' || name !== source.query)
  const query = sel(names, old?.query ?? others[0] ?? names[0])
  const right = sel([])
  const kind = sel(joinKinds, old?.kind ?? 'left')
  const info = el('div', { class: 'muted qe-matches', role: 'status' })
  const list = tickList([], () => false, 'Columns to bring in')
  let other: QueryTable | null = null
  let loads = 0

  const count = (): void => {
    const { table } = editor.view
    info.textContent = ''
    if (!table || !other || left.value === '' || right.value === '') return
    const n = matchesIn(table, left.value, other, right.value).toLocaleString('en-US')
    info.textContent = `The selection matches ${n} of ${table.rows.length.toLocaleString('en-US')} rows from the first table.`
  }
  const offer = (ticked?: readonly string[]): void => {
    const cols = other?.cols.map(({ name }) => name) ?? []
    list.show(cols, name => (ticked ? ticked.includes(name) : name !== right.value))
  }
  const load = async (): Promise<void> => {
    const own = ++loads
    other = null
    right.replaceChildren()
    info.textContent = ''
    list.say('Loading...')
    const result = await editor.results.resultOf(draft, query.value)
    if (own !== loads) return
    if (!result?.table) {
      list.say(el('div', { class: 'qe-error' }, result?.error.message ?? `The query '${query.value}' wasn't found.`))
      return
    }
    other = result.table
    const cols = other.cols.map(({ name }) => name)
    const isOld = old?.query === query.value
    right.replaceChildren(...sel(cols).options)
    right.value = (isOld && old.right[0]) || (cols.find(name => isSameName(name, left.value)) ?? cols[0] ?? '')
    offer(isOld && old.cols?.length ? old.cols : undefined)
    count()
  }
  left.addEventListener('change', () => {
    const same = other?.cols.find(({ name }) => isSameName(name, left.value))
    if (same) {
      right.value = same.name
      offer()
    }
    count()
  })
  right.addEventListener('change', count)
  query.addEventListener('change', () => void load())
  void load()

  const check = (): boolean => {
    if (right.value === '') return complain(right, 'The other query has no columns to match.')
    return list.ticked.length > 0 || complain(list.element, 'Tick at least one column to bring in.')
  }
  const body = stack(
    remark(`Bring columns from another query into ${draft.name}, for the rows that match.`),
    fields(
      field(`Column in ${draft.name}`, left),
      field('Other query', query),
      field('Matching column', right),
      field('Join kind', kind),
    ),
    info,
    el('b', null, 'Columns to bring in'),
    list.element,
  )
  if (!(await app.dialogs.form('Merge', body, { check, width: 620 }))) return
  // Further pairs of matching columns, which files can bring, stay.
  const before = old?.query === query.value ? old : null
  const pairs = {
    left: [left.value, ...(before?.left.slice(1) ?? [])],
    right: [right.value, ...(before?.right.slice(1) ?? [])],
  }
  const joined = chosenIn(kind, joinKinds)
  // Where rows that only the other query has come in with all they hold, they keep what they would be matched by.
  const rest = Array.from(right.options, ({ value }) => value).filter(name => !pairs.right.includes(name))
  const isAll = list.ticked.join('\n') === rest.join('\n')
  const brings = isAll && KEEP_OTHERS.has(joined) ? {} : { cols: list.ticked }
  editor.save(
    {
      type: 'join',
      query: query.value,
      ...pairs,
      kind: joined,
      ...brings,
      ...(before?.prefix !== undefined && { prefix: before.prefix }),
    },
    k,
  )
}
