// Dialogs that add a step to the query, or change one: then `k` is its place and `old` what it is so far.
import { FILTER_OPS, type FilterOp, JOINS, type StepOf } from '../../../../engine/data/query/index.ts'
import { chk, complain, field, fields, inp, num, remark, sel, side, stack } from '../../../widgets/dialogs.ts'
import { type Child, el } from '../../../widgets/index.ts'
import type { QueryEditor } from './window.ts'

/** The values of a record of labels as options of a list. */
export const optionsOf = <K extends string>(labels: { readonly [value in K]: string }): [K, string][] =>
  Object.entries(labels) as [K, string][]

export const joinKinds = optionsOf(JOINS)

// ---- lists to tick ----

export interface TickList {
  element: HTMLElement
  /** Ticked names in the order of the list. */
  readonly ticked: string[]
  show(names: readonly string[], isTicked: (name: string) => boolean): void
  /** Shows a text in place of names. */
  say(content: Child): void
}

export function tickList(names: readonly string[], isTicked: (name: string) => boolean, label: string): TickList {
  const element = el('div', { class: 'checkList', role: 'group', 'aria-label': label })
  let boxes: (readonly [string, HTMLInputElement])[] = []
  const list: TickList = {
    element,
    get ticked() {
      return boxes.filter(([, box]) => box.checked).map(([name]) => name)
    },
    show(now, wanted) {
      const rows = now.map(name => [name, ...chk(name, wanted(name))] as const)
      boxes = rows.map(([name, , box]) => [name, box])
      element.replaceChildren(...rows.map(([, row]) => row))
    },
    say(content) {
      boxes = []
      element.replaceChildren(el('div', null, content))
    },
  }
  list.show(names, isTicked)
  return list
}

// ---- rows ----

const OPERATORS = optionsOf(FILTER_OPS)
const takesValue = (op: string): boolean => op !== 'null' && op !== 'notNull' && op !== ''

export async function filterDialog(
  editor: QueryEditor,
  col?: string,
  k?: number,
  old?: StepOf<'filter'>,
): Promise<void> {
  const column = sel(editor.columns, old?.col ?? col)
  const condition = (op: string, value: string | number | undefined, label: string, first: [string, string][]) => {
    const list = sel([...first, ...OPERATORS], op, { 'aria-label': `${label} condition` })
    const box = inp(value, { 'aria-label': `${label} value`, autofocus: first.length === 0 })
    const follow = (): void => {
      box.disabled = !takesValue(list.value)
    }
    list.addEventListener('change', follow)
    follow()
    return { list, box }
  }
  const first = condition(old?.op ?? 'eq', old?.value, 'First', [])
  const join = sel(
    [
      ['and', 'And'],
      ['or', 'Or'],
    ],
    old?.join ?? 'and',
    { 'aria-label': 'And or or', class: 'qe-andOr' },
  )
  const second = condition(old?.op2 ?? '', old?.value2, 'Second', [['', '(none)']])
  const body = stack(
    remark('Keep rows where'),
    fields(field('Column', column)),
    side(first.list, first.box),
    join,
    side(second.list, second.box),
  )
  if (!(await editor.app.dialogs.form('Filter Rows', body, { width: 500 }))) return
  const step = { type: 'filter', col: column.value, op: first.list.value as FilterOp, value: first.box.value } as const
  const more = {
    join: join.value === 'or' ? 'or' : 'and',
    op2: second.list.value as FilterOp,
    value2: second.box.value,
  } as const
  editor.save(second.list.value === '' ? step : { ...step, ...more }, k)
}

const COUNTS = {
  keepTop: 'Keep Top Rows',
  keepBottom: 'Keep Bottom Rows',
  removeTop: 'Remove Top Rows',
  removeBottom: 'Remove Bottom Rows',
} as const

export async function countDialog(
  editor: QueryEditor,
  type: keyof typeof COUNTS,
  k?: number,
  old?: { n: number },
): Promise<void> {
  const box = num(old?.n ?? 1, { min: 0, step: 1 })
  const count = (): number => (box.value.trim() === '' ? Number.NaN : Math.floor(Number(box.value)))
  const check = (): boolean => count() >= 0 || complain(box, 'Type a number of rows (0 or more).')
  const body = fields(field('Number of rows', box))
  if (await editor.app.dialogs.form(COUNTS[type], body, { check, width: 360 })) editor.save({ type, n: count() }, k)
}

// ---- values ----

export async function replaceDialog(editor: QueryEditor, k?: number, old?: StepOf<'replace'>): Promise<void> {
  if (!old && !editor.needCols()) return
  const cols = old?.cols ?? [...editor.selCols]
  const find = inp(old?.find)
  const replace = inp(old?.replace)
  const [whole, isWhole] = chk('Match entire cell contents', old?.whole)
  const body = stack(
    remark(`Replace one value with another in ${cols.join(', ')}.`),
    fields(field('Value To Find', find), field('Replace With', replace)),
    whole,
  )
  if (!(await editor.app.dialogs.form('Replace Values', body, { width: 460 }))) return
  const { whole: _, ...kept } = old ?? {}
  const texts = { find: find.value, replace: replace.value }
  editor.save({ ...kept, type: 'replace', cols, ...texts, ...(isWhole.checked && { whole: true }) }, k)
}

const DELIMITERS: readonly (readonly [sign: string, label: string])[] = [
  [',', 'Comma'],
  [':', 'Colon'],
  [';', 'Semicolon'],
  [' ', 'Space'],
  ['\t', 'Tab'],
  ['=', 'Equals Sign'],
]
const SPLITS = [
  ['each', 'Each occurrence of the delimiter'],
  ['left', 'Left-most delimiter'],
  ['right', 'Right-most delimiter'],
] as const

export async function splitDialog(editor: QueryEditor, k?: number, old?: StepOf<'split'>): Promise<void> {
  if (!old && !editor.needCols()) return
  const col = old?.col ?? editor.selCols[0]!
  const delim = old ? (old.delim ?? ',') : ','
  const isListed = DELIMITERS.some(([sign]) => sign === delim)
  const list = sel([...DELIMITERS, ['', 'Custom']], isListed ? delim : '')
  const custom = inp(isListed ? '' : delim, { 'aria-label': 'Custom delimiter', class: 'qe-custom' })
  const follow = (): void => {
    custom.hidden = list.value !== ''
  }
  list.addEventListener('change', () => {
    follow()
    if (!custom.hidden) custom.focus()
  })
  follow()
  const at = sel(SPLITS, old?.at ?? 'each')
  const chosen = (): string => list.value || custom.value
  const check = (): boolean => chosen() !== '' || complain(custom, 'Type the custom delimiter.')
  const body = stack(remark(`Split the column ${col}`), fields(field('Delimiter', list, custom), field('Split at', at)))
  if (!(await editor.app.dialogs.form('Split Column by Delimiter', body, { check, width: 460 }))) return
  const [place] = SPLITS.find(([value]) => value === at.value) ?? SPLITS[0]
  const step = { ...old, type: 'split', col, delim: chosen(), at: place } as const
  if (k === undefined) await editor.addTyped(step, ({ isCut = false }) => isCut)
  else editor.save(step, k)
}

const SEPARATORS: readonly (readonly [sign: string, label: string])[] = [
  ['', '--None--'],
  [':', 'Colon'],
  [',', 'Comma'],
  ['=', 'Equals Sign'],
  [';', 'Semicolon'],
  [' ', 'Space'],
  ['\t', 'Tab'],
]

export async function mergeColumnsDialog(editor: QueryEditor, k?: number, old?: StepOf<'merge'>): Promise<void> {
  if (!old && !editor.needCols(2)) return
  const cols = old?.cols ?? [...editor.selCols]
  const { sep = '' } = old ?? {}
  // A separator that came with a file stays in the list.
  const own = SEPARATORS.some(([sign]) => sign === sep) ? [] : [[sep, sep] as const]
  const list = sel([...SEPARATORS, ...own], sep)
  const name = inp(old?.as || 'Merged')
  const body = stack(
    remark(`Merge ${cols.join(', ')}`),
    fields(field('Separator', list), field('New column name', name)),
  )
  if (!(await editor.app.dialogs.form('Merge Columns', body, { width: 460 }))) return
  editor.save({ type: 'merge', cols, sep: list.value, as: name.value.trim() || 'Merged' }, k)
}

// ---- columns ----

export async function indexDialog(editor: QueryEditor, k?: number, old?: StepOf<'index'>): Promise<void> {
  const start = num(old?.start ?? 1)
  const step = num(old?.step ?? 1)
  const body = fields(field('Starting index', start), field('Increment', step))
  if (!(await editor.app.dialogs.form('Add Index Column', body, { width: 360 }))) return
  editor.save({ ...old, type: 'index', start: Number(start.value) || 0, step: Number(step.value) || 1 }, k)
}

export async function chooseDialog(editor: QueryEditor, k?: number, old?: StepOf<'keepCols'>): Promise<void> {
  const list = tickList(editor.columns, name => !old || old.cols.includes(name), 'Columns')
  list.element.classList.add('qe-tall')
  const check = (): boolean => list.ticked.length > 0 || complain(list.element, 'Keep at least one column.')
  const body = stack(list.element)
  if (await editor.app.dialogs.form('Choose Columns', body, { check, width: 380 })) {
    editor.save({ type: 'keepCols', cols: list.ticked }, k)
  }
}

// ---- other queries ----

export async function appendDialog(editor: QueryEditor, k?: number, old?: StepOf<'append'>): Promise<void> {
  const { app, draft } = editor
  // The rows of the source are there already.
  const isThere = (name: string): boolean => draft.source.kind === 'query' && draft.source.query === name
  const names = editor.otherQueries.filter(name => !isThere(name) || old?.queries.includes(name))
  if (names.length === 0) {
    await app.dialogs.alert('There are no other queries to append. Get some data first.')
    return
  }
  const list = tickList(names, name => (old ? old.queries.includes(name) : names.length === 1), 'Queries')
  const check = (): boolean => list.ticked.length > 0 || complain(list.element, 'Tick at least one query.')
  const text = `Add the rows of these queries below the rows of ${draft.name}. Columns are matched by name.`
  if (await app.dialogs.form('Append', stack(remark(text), list.element), { check, width: 440 })) {
    editor.save({ type: 'append', queries: list.ticked }, k)
  }
}
