// The Insert Function dialog: finds a worksheet function by its name, by words of its description, by its
// category, or among those used last.
import { CATALOG, CATEGORIES, fnsIn } from '../../../engine/functions/catalog/index.ts'
import type { App } from '../../app.ts'
import { extend } from '../../compose.ts'
import { Dialogs, field, fields, inp, labelOf, listBox, sel } from '../../widgets/dialogs.ts'
import { el } from '../../widgets/index.ts'
import { recentFunctions } from '../entry/insert-into-formula.ts'
import { firstCall } from './calls.ts'

const RECENT = 'recent'
const ALL = 'all'
const LISTS = [[RECENT, 'Most Recently Used'], [ALL, 'All'], ...CATEGORIES.map(name => [name, name] as const)] as const

/** Words that say nothing about a function. */
const FILLERS: ReadonlySet<string> = new Set(
  'a an the of in to from for by with how is if my i and or up that value values'.split(' '),
)
/** A word without what makes it a plural or another form: "looks" and "looking" are "look". */
const stemOf = (word: string): string => (word.length > 4 ? word.replace(/(ing|ed|es|s)$/, '') : word)
/** What people call functions whose description uses other words. */
const ALSO: ReadonlyMap<string, string> = new Map([
  ['XLOOKUP', 'look up find search table'],
  ['VLOOKUP', 'look up find search table'],
  ['HLOOKUP', 'look up find search table'],
  ['UNIQUE', 'count distinct different duplicates'],
  ['COUNTIF', 'count condition'],
  ['COUNTIFS', 'count conditions'],
  ['SUMIF', 'add condition'],
  ['SUMIFS', 'add conditions'],
  ['SUM', 'total add'],
  ['LEFT', 'first letters'],
  ['RIGHT', 'last letters'],
  ['AVERAGE', 'mean'],
  ['CONCAT', 'join combine merge'],
  ['TEXTJOIN', 'join combine merge'],
  ['IF', 'condition decide'],
  ['PMT', 'loan mortgage'],
  ['TODAY', 'date now'],
  ['DATEDIF', 'age years between'],
])

/** How well one word fits a function, 0 being best; null when it doesn't. */
function rankOf({ name, desc }: { name: string; desc: string }, word: string): number | null {
  const own = name.toLowerCase()
  if (own === word) return 0
  const stem = stemOf(word)
  const isAmong = (text: string): boolean =>
    (text.toLowerCase().match(/[\p{L}\p{N}]+/gu) ?? []).some(one => one.startsWith(stem))
  if (own.startsWith(word) || isAmong(ALSO.get(name) ?? '')) return 1
  if (own.includes(word)) return 2
  return isAmong(desc) ? 3 : null
}

/**
 * Names of the functions that fit a text, best first: those that fit most of its words, by their names before others.
 */
export function functionsWith(text: string): string[] {
  const typed = text.toLowerCase().match(/[\p{L}\p{N}.]+/gu) ?? []
  const telling = typed.filter(word => !FILLERS.has(word))
  const words = telling.length > 0 ? telling : typed
  const found = [...CATALOG.values()].flatMap(entry => {
    const ranks = words.map(word => rankOf(entry, word)).filter(rank => rank !== null)
    if (ranks.length === 0) return []
    const sum = ranks.reduce((all, rank) => all + rank, 0)
    return { name: entry.name, hits: ranks.length, sum, isUsual: ALSO.has(entry.name) }
  })
  return found
    .toSorted((a, b) => b.hits - a.hits || a.sum - b.sum || Number(b.isUsual) - Number(a.isUsual))
    .map(({ name }) => name)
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
  /**
   * Has the user choose a function, which goes into the edited formula or is asked for its arguments. On a cell with a
   * formula it asks for the arguments of that one.
   */
  async insertFunction(this: Dialogs): Promise<void> {
    const { app } = this
    const { active } = app.sel
    // Formulas that are hidden or shown in the other notation are left to the formula bar.
    const isReadable = !app.editor.active && !app.sheet.protection && !app.r1c1()
    const own = isReadable ? firstCall(app.sheet.getCell(active.r, active.c)) : null
    if (own) {
      await this.functionArgs(own.name, own)
      return
    }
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
