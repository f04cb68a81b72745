// The dialogs in which a source is looked at before anything is loaded: a single one with its settings, or several to
// pick from. Both end with loading the data, asking where to, or opening the query editor.
import { messageOf } from '../../../engine/core/texts.ts'
import type { Query, QueryTable } from '../../../engine/data/query/index.ts'
import type { App } from '../../app.ts'
import { type DialogButton, inp, rowList } from '../../widgets/dialogs.ts'
import { icon } from '../../widgets/icons/index.ts'
import { type Child, el } from '../../widgets/index.ts'
import { Preview } from './preview.ts'
import { wasStopped } from './running.ts'

export type Ending = 'load' | 'loadTo' | 'transform'
/** A new query, and what its user wants with it. */
export interface Picked {
  query: Query
  how: Ending
}

export type MakeQuery = () => Promise<Query | null>

const ENDINGS: readonly (readonly [how: Ending, label: string])[] = [
  ['load', 'Load'],
  ['loadTo', 'Load To...'],
  ['transform', 'Transform Data'],
]

const isPicked = (result: Picked | string | null): result is Picked => typeof result === 'object' && result !== null

/** Buttons that make the query and close the dialog; it stays open when no query comes of it. */
function endings(make: MakeQuery): DialogButton<Picked>[] {
  const buttons = ENDINGS.map(
    ([how, label]): DialogButton<Picked> => ({
      label,
      primary: how === 'load',
      run: async () => {
        const query = await make()
        return query ? { query, how } : false
      },
    }),
  )
  return [...buttons, { label: 'Cancel' }]
}

/** Opens a dialog around a body; resolves to the new query and what to do with it, or null. */
export async function sourceDialog(
  app: App,
  title: string,
  body: HTMLElement,
  make: MakeQuery,
): Promise<Picked | null> {
  const result = await app.dialogs.modal<Picked>(title, body, endings(make), { width: 960 }).promise
  return isPicked(result) ? result : null
}

export interface NavigatorItem {
  label: string
  sub: string
  icon?: string
  /** Reads what the preview shows. */
  load: () => QueryTable | Promise<QueryTable>
  make: MakeQuery
}

export interface NavigatorOptions {
  /** Stands below the list. */
  extra?: Child
  /** Makes the query in place of the picked item, unless it gives null. */
  override?: () => MakeQuery | null
}

/** Lets the user pick one of several items, each with a preview. */
export async function navigator(
  app: App,
  title: string,
  items: readonly NavigatorItem[],
  { extra, override }: NavigatorOptions = {},
): Promise<Picked | null> {
  const preview = new Preview(app)
  const heading = el('h3')
  let picked = items[0]!
  let loads = 0
  const pick = async (item: NavigatorItem): Promise<void> => {
    picked = item
    heading.textContent = item.label
    preview.reset()
    preview.say('Loading the preview...')
    const own = ++loads
    try {
      const table = await item.load()
      if (own === loads) preview.show(table)
    } catch (failure) {
      if (own === loads && !wasStopped(failure)) preview.say(messageOf(failure))
    }
  }

  const row = (item: NavigatorItem): readonly [NavigatorItem, Child] => [
    item,
    el(
      'div',
      { class: 'sourceItem', title: item.label },
      el('span', { html: icon(item.icon ?? 'table') }),
      el('div', null, el('div', { class: 'sourceName' }, item.label), el('div', { class: 'muted' }, item.sub)),
    ),
  ]
  const list = rowList(items.map(row), picked, item => void pick(item), {
    class: 'sourceList',
    'aria-label': 'Tables and lists',
    onDblclick: () => app.dialogs.topButtons.find(({ textContent }) => textContent === 'Transform Data')?.click(),
  })
  const search = inp('', { type: 'search', placeholder: 'Search', 'aria-label': 'Search', autofocus: true })
  search.addEventListener('input', () => {
    const wanted = search.value.trim().toLowerCase()
    list.show(items.filter(({ label }) => label.toLowerCase().includes(wanted)).map(row))
    // What is picked stays picked while the search hides it.
    list.value = picked
  })

  const body = el(
    'div',
    { class: 'navigator' },
    el('div', { class: 'navigatorSide' }, search, list.element, extra),
    el('div', { class: 'navigatorMain' }, heading, preview.element),
  )
  const make: MakeQuery = async () => {
    const other = override?.()
    return other ? other() : preview.apply(await picked.make())
  }
  const handle = app.dialogs.modal<Picked>(`Navigator: ${title}`, body, endings(make), { width: 1000 })
  void pick(picked)
  const result = await handle.promise
  return isPicked(result) ? result : null
}
