// The Tell Me box in the title bar: finds commands by what a person calls them, and runs them.
import type { App } from '../app.ts'
import { icon } from '../widgets/icons/index.ts'
import { byId, el, esc } from '../widgets/index.ts'
import { mark } from '../widgets/marks.ts'
import type { RibbonCommand } from './ribbon/registry.ts'
import { definePens } from './ribbon/tabs.ts'

const MOST_HITS = 12
/** The place of commands without a use. */
const LAST = 4

/** What a command is called now. */
const nameOf = ({ label, label2 }: RibbonCommand): string => label2?.() ?? label

/** The commands that fit a text as a whole; when there are none, those that fit each of its words. */
function fitting({ ribbon }: App, text: string): readonly RibbonCommand[] {
  const hits = ribbon.search(text)
  if (hits.length > 0) return hits
  const words = text.trim().toLowerCase().split(/\s+/)
  const [first = [], ...others] = words.map(word => ribbon.search(word))
  const inName = ({ label }: RibbonCommand): number => words.filter(word => label.toLowerCase().includes(word)).length
  return first.filter(hit => others.every(list => list.includes(hit))).toSorted((a, b) => inName(b) - inName(a))
}
/**
 * The commands that have the text as their name come first, those that open a dialog before others; what has no use where the user is, such as a PivotTable's
 * commands away from one, comes last, and not at all beside one of the same name.
 */
function commandsFor(app: App, text: string): readonly RibbonCommand[] {
  const name = text.trim().toLowerCase()
  const place = (command: RibbonCommand): number => {
    if (command.enabled?.() === false) return LAST
    return [`${name}...`, name].indexOf(nameOf(command).toLowerCase()) + 1 || LAST - 1
  }
  const hits = fitting(app, text).toSorted((a, b) => place(a) - place(b))
  const names = new Map(hits.toReversed().map(hit => [hit.label, hit]))
  return hits.filter(hit => place(hit) < LAST || names.get(hit.label) === hit).slice(0, MOST_HITS)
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
    list.hidden = hits.length === 0
    input.ariaExpanded = String(!list.hidden)
    list.replaceChildren(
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
