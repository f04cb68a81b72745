// The Tell Me box in the title bar: finds commands by what a person calls them, and runs them.
import { CATALOG } from '../../engine/functions/catalog/index.ts'
import type { App } from '../app.ts'
import { icon } from '../widgets/icons/index.ts'
import { byId, el, esc } from '../widgets/index.ts'
import { mark } from '../widgets/marks.ts'
import { nameOf, type RibbonCommand } from './ribbon/registry.ts'
import { definePens } from './ribbon/tabs.ts'

const MOST_HITS = 12

/** What stands for a text that people copy from a cell, or spell in the British way. */
const SAID_HERE: readonly (readonly [RegExp, string])[] = [
  [/^\s*#{2,}\s*$/, 'autofit column width'],
  [/^\s*#[A-Z\d/]+[!?]?\s*$/i, 'error checking'],
  [/colour/gi, 'color'],
  [/centre/gi, 'center'],
  [/\b([az])-([az])\b/gi, '$1 to $2'],
]

/** Words that don't tell what is wanted. */
const FILLERS: ReadonlySet<string> = new Set(
  'a an the my this that all to of in into on at as for from with by and or how do does can i is it me show make get want please'.split(
    ' ',
  ),
)

/** What people mean by a word that other commands have in their names. */
const MEANT: ReadonlyMap<string, string> = new Map([
  ['settings', 'options'],
  ['preferences', 'options'],
  ['clear', 'clearContents'],
  ['contents', 'pasteValues'],
  ['note', 'newNote'],
  ['notes', 'newNote'],
  ['comments', 'newComment'],
  ['sum', 'autosum'],
  ['total', 'autosum'],
  ['average', 'sumAvg'],
  ['formula', 'insertFunction'],
  ['formulas', 'insertFunction'],
  ['function', 'insertFunction'],
  ['image', 'pictures'],
  ['macro', 'viewMacros'],
  ['macros', 'viewMacros'],
  ['email', 'fileShare'],
  ['csv', 'fromText'],
  ['import', 'getData'],
  ['sheet', 'insertSheet'],
  ['row', 'insertRows'],
  ['rows', 'insertRows'],
  ['column', 'insertCols'],
  ['columns', 'insertCols'],
  ['freeze', 'freezePanes'],
  ['freeze panes', 'freezePanes'],
  ['color', 'fillColor'],
  ['border', 'borders'],
  ['outline', 'group'],
  ['split cells', 'textToCols'],
  ['rules', 'cfManage'],
  ['validation', 'dataValidation'],
  ['text', 'fmtText'],
  ['date', 'fmtShortDate'],
  ['clear filter', 'clearFilter'],
  ['go back', 'undo'],
  ['plus', 'autosum'],
  ['bigger letters', 'growFont'],
  ['smaller letters', 'shrinkFont'],
  ['normal size', 'zoom100'],
  ['keep heading visible', 'freezeRow'],
  ['add chart', 'recCharts'],
])

/** Commands that take something away have one of these in their names, whichever of them is typed. */
const TAKE_AWAY: readonly string[] = ['clear', 'delete', 'remove']
/** The rest of what tells only that a thing shall come or go, not which one. */
const VERBS: ReadonlySet<string> = new Set([...TAKE_AWAY, 'add', 'create', 'insert', 'new', 'put'])

/** The words of a text that tell what is wanted, in lower case. */
function tellingWords(text: string): readonly string[] {
  const words = text.toLowerCase().match(/[^\s,.?!]+/g) ?? []
  const telling = words.filter(word => !FILLERS.has(word))
  return telling.length > 0 ? telling : words
}

/** The commands that fit a text as a whole; when there are none, those that fit each of its words. */
function fitting(app: App, text: string): readonly RibbonCommand[] {
  const { ribbon } = app
  const hits = ribbon.search(text)
  if (hits.length > 0) return hits
  const words = tellingWords(text)
  /** A word in the plural finds what has it in the singular. */
  const findWord = (word: string): readonly RibbonCommand[] => {
    if (TAKE_AWAY.includes(word)) return [...new Set(TAKE_AWAY.flatMap(verb => ribbon.search(verb, text)))]
    const found = ribbon.search(word, text)
    return found.length === 0 && /...s$/.test(word) ? ribbon.search(word.slice(0, -1), text) : found
  }
  const [first = [], ...others] = words.map(findWord)
  const inName = (command: RibbonCommand): number =>
    words.filter(word => ` ${nameOf(command).toLowerCase()}`.includes(` ${word}`)).length
  const behind = (hit: RibbonCommand): number =>
    first.indexOf(hit) + others.reduce((sum, list) => sum + list.indexOf(hit), 0)
  const fit = first
    .filter(hit => others.every(list => list.includes(hit)))
    .toSorted((a, b) => inName(b) - inName(a) || behind(a) - behind(b))
  // What put a thing there often takes it away as well: a split, borders, a password.
  const things = words.filter(word => !VERBS.has(word))
  return fit.length === 0 && things.length > 0 && things.length < words.length ? fitting(app, things.join(' ')) : fit
}

/**
 * The command that has the text as its name comes first; what has no use where the user is, such as a PivotTable's
 * commands away from one, comes last, and not at all beside one of the same name.
 */
export function commandsFor(app: App, typed: string): readonly RibbonCommand[] {
  const text = SAID_HERE.reduce((said, [what, name]) => said.replace(what, name), typed)
  const name = text.trim().toLowerCase()
  const isCalled = (command: RibbonCommand): boolean => nameOf(command).replace(/\.+$/, '').toLowerCase() === name
  const place = (command: RibbonCommand): number => (command.enabled?.() === false ? 2 : isCalled(command) ? 0 : 1)
  const found = fitting(app, text)
  // "Show All Notes" is a command of its own, although "notes" is all that tells.
  const isName = found.some(hit => place(hit) === 0)
  const isFunction = found.length === 0 && CATALOG.has(name.toUpperCase())
  const id = isFunction ? 'insertFunction' : MEANT.get(isName ? name : tellingWords(text).join(' '))
  const meant = app.ribbon.cmds.get(id ?? '')
  const others = found.filter(hit => hit !== meant)
  const hits = [...(meant ? [meant] : []), ...others.toSorted((a, b) => place(a) - place(b))]
  const names = new Map(hits.toReversed().map(hit => [nameOf(hit), hit]))
  return hits.filter(hit => place(hit) < 2 || names.get(nameOf(hit)) === hit).slice(0, MOST_HITS)
}

/** Milliseconds after which the list closes when the box loses the focus. */
const CLOSE_AFTER = 150

export function buildTellMe(app: App): void {
  const box = byId('tellMe')
  const input = byId<HTMLInputElement>('tellMeInput')
  const list = el('div', { id: 'tellMeList', class: 'menu', role: 'listbox', hidden: true })
  box.prepend(el('span', { html: icon('search') }))
  document.body.append(list)
  let hits: readonly RibbonCommand[] = []
  let at = 0

  const draw = (): void => {
    const text = input.value.trim()
    list.hidden = text === ''
    input.ariaExpanded = String(!list.hidden)
    const nothing = el('div', { class: 'menuHeader', role: 'status' }, `No command found for "${text}"`)
    list.replaceChildren(
      ...(hits.length === 0 && text !== '' ? [nothing] : []),
      ...hits.map((hit, i) =>
        el('div', {
          id: `tellMeHit${i}`,
          class: 'menuRow',
          role: 'option',
          'aria-selected': String(i === at),
          title: hit.tip,
          html: `<span class="menuMark">${icon(hit.icon)}</span><span class="menuLabel">${esc(nameOf(hit))}</span>`,
          ...mark('command', hit.id),
          // Before the box loses the focus.
          onMousedown: (event: MouseEvent) => {
            event.preventDefault()
            run(hit)
          },
        }),
      ),
    )
    const { left, bottom, width } = box.getBoundingClientRect()
    Object.assign(list.style, { left: `${left}px`, top: `${bottom + 4}px`, width: `${width}px` })
    list.children[at]?.scrollIntoView({ block: 'nearest' })
    input.setAttribute('aria-activedescendant', hits.length > 0 ? `tellMeHit${at}` : '')
  }
  const find = (): void => {
    hits = commandsFor(app, input.value)
    at = 0
    draw()
  }
  const leave = (): void => {
    input.value = ''
    find()
    input.blur()
    app.grid.canvas.focus()
  }
  const run = (hit: RibbonCommand | undefined): void => {
    if (!hit) return
    leave()
    // Its menu has nothing to do with the button that was pressed last.
    app.ribbon.lastAnchor = null
    app.ribbon.exec(hit.id)
  }
  const move = (by: number): void => {
    at = Math.max(0, Math.min(hits.length - 1, at + by))
    draw()
  }
  const keys = new Map<string, () => void>([
    ['ArrowDown', () => move(1)],
    ['ArrowUp', () => move(-1)],
    ['Enter', () => run(hits[at])],
    ['Escape', leave],
  ])

  input.addEventListener('input', find)
  input.addEventListener('focus', () => {
    // What was searched for before is typed over.
    input.select()
    definePens(app)
    find()
  })
  input.addEventListener('blur', () =>
    setTimeout(() => {
      if (document.activeElement === input) return
      list.hidden = true
      input.ariaExpanded = 'false'
    }, CLOSE_AFTER),
  )
  input.addEventListener('keydown', event => {
    const act = keys.get(event.key)
    if (!act || event.isComposing) return
    event.preventDefault()
    act()
  })
}
