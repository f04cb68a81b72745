// The Insert Function dialog: finds a worksheet function by its name, by words of its description, by its
// category, or among those used last.
import { CATALOG, CATEGORIES, fnsIn } from '../../../engine/functions/catalog/index.ts'
import type { App } from '../../app.ts'
import { extend } from '../../compose.ts'
import { Dialogs, field, fields, inp, labelOf, listBox, sel } from '../../widgets/dialogs.ts'
import { el } from '../../widgets/index.ts'
import { recentFunctions } from '../entry/insert-into-formula.ts'

const RECENT = 'recent'
const ALL = 'all'
const LISTS = [[RECENT, 'Most Recently Used'], [ALL, 'All'], ...CATEGORIES.map(name => [name, name] as const)] as const

/** Names of the functions whose name or description holds a text. */
function functionsWith(text: string): string[] {
  const entries = [...CATALOG.values()]
  return entries.filter(({ name, desc }) => `${name}\n${desc}`.toLowerCase().includes(text)).map(({ name }) => name)
}

function functionsOf(app: App, list: string): readonly string[] {
  if (list === RECENT) return recentFunctions(app)
  return list === ALL ? [...CATALOG.keys()].sort() : fnsIn(list)
}

/** What a function is called with and what it does, as dialogs show it. */
export function describe(name: string): HTMLElement[] {
  const entry = CATALOG.get(name)
  return entry ? [el('b', null, `${name}(${entry.args})`), el('div', null, entry.desc)] : []
}

const operations = {
  /** Has the user choose a function, which goes into the edited formula or is asked for its arguments. */
  async insertFunction(this: Dialogs): Promise<void> {
    const { app } = this
    const search = inp('', { placeholder: 'Type a brief description of what you want to do' })
    const category = sel(LISTS, RECENT)
    const names = listBox([], null, 9)
    const description = el('div', { class: 'functionHelp' })

    const choose = (): void => description.replaceChildren(...describe(names.value))
    const fill = (): void => {
      const text = search.value.trim().toLowerCase()
      const found = text ? functionsWith(text) : functionsOf(app, category.value)
      names.replaceChildren(...found.map(name => el('option', { value: name }, name)))
      // A function that is called exactly so is meant, wherever it stands.
      names.selectedIndex = Math.max(found.indexOf(text.toUpperCase()), found.length > 0 ? 0 : -1)
      choose()
    }
    search.addEventListener('input', fill)
    category.addEventListener('change', () => {
      search.value = ''
      fill()
    })
    names.addEventListener('change', choose)
    names.addEventListener('dblclick', () => {
      if (names.value) close('OK')
    })
    fill()

    const body = fields(
      labelOf(search, 'Search for a function:'),
      search,
      field('Or select a category:', category),
      labelOf(names, 'Select a function:'),
      names,
      description,
    )
    const buttons = [
      { label: 'OK', primary: true, run: () => (names.value === '' ? false : undefined) },
      { label: 'Cancel', value: null },
    ]
    const { promise, close } = this.modal('Insert Function', body, buttons, { width: 440 })
    if ((await promise) === 'OK') app.insertFunctionByName(names.value)
  },
}
type FunctionDialog = typeof operations
declare module '../../widgets/dialogs.ts' {
  interface Dialogs extends FunctionDialog {}
}

export function installFunctionDialog(): void {
  extend(Dialogs, operations)
}
