// The list of names that a code box offers during typing. Arrow keys go through it, Enter and Tab take a
// name over, Escape closes it; the text keeps the focus all the time.
import type { CodeBox } from './code-box.ts'
import { el } from './elements.ts'
import { icon } from './icons/index.ts'

export interface Completion {
  /** The name as offered. */
  label: string
  /** A few words beside it. */
  detail?: string
  /** Name of an icon. */
  icon?: string
  /** What is written; the label when absent. */
  text?: string
}
export interface Completions {
  /** Where the text starts that a choice replaces, up to the caret. */
  from: number
  choices: readonly Completion[]
}
/** Says what can stand at the caret, given the text and the caret's place in it; null for nothing. */
export type Completer = (text: string, caret: number) => Completions | null

/** More names than these are no help. */
const MOST = 50

export class CompletionList {
  private readonly complete: Completer
  private readonly box: CodeBox
  private readonly element = el('div', { class: 'menu completions', role: 'listbox' })
  private offered: Completions = { from: 0, choices: [] }
  private at = 0
  private caret = 0

  constructor(complete: Completer, box: CodeBox) {
    this.complete = complete
    this.box = box
    this.element.addEventListener('mousedown', event => {
      event.preventDefault()
      const row = event.target instanceof Element ? event.target.closest('.menuRow') : null
      if (row) this.take([...this.element.children].indexOf(row))
    })
  }

  /** Offers what fits the text that was just typed. */
  follow(): void {
    const { text, selection } = this.box
    const offered = selection.start === selection.end ? this.complete(text, selection.end) : null
    const place = this.box.placeOf()
    if (!offered || offered.choices.length === 0 || !place) {
      this.close()
      return
    }
    this.offered = { ...offered, choices: offered.choices.slice(0, MOST) }
    this.caret = selection.end
    this.element.replaceChildren(
      ...this.offered.choices.map(({ label, detail, icon: name }) =>
        el(
          'div',
          { class: 'menuRow', role: 'option' },
          name && el('span', { class: 'menuMark', html: icon(name) }),
          el('span', { class: 'menuLabel' }, label),
          detail && el('span', { class: 'menuKeys' }, detail),
        ),
      ),
    )
    document.body.append(this.element)
    this.show(0)
    const { offsetWidth, offsetHeight } = this.element
    const below = place.bottom + 2
    const top = below + offsetHeight > innerHeight - 4 ? Math.max(4, place.top - offsetHeight - 2) : below
    Object.assign(this.element.style, {
      left: `${Math.max(4, Math.min(place.left - 8, innerWidth - offsetWidth - 4))}px`,
      top: `${top}px`,
    })
  }
  /** Closes the list once the caret has gone somewhere else. */
  check(): void {
    if (this.element.isConnected && this.box.selection.end !== this.caret) this.close()
  }
  close(): void {
    this.element.remove()
  }
  /** What a key does while the list is open; null when it is the text's. */
  keyDoes({ key, shiftKey, ctrlKey, metaKey }: KeyboardEvent): (() => void) | null {
    if (!this.element.isConnected || shiftKey || ctrlKey || metaKey) return null
    const count = this.offered.choices.length
    if (key === 'ArrowDown') return () => this.show((this.at + 1) % count)
    if (key === 'ArrowUp') return () => this.show((this.at + count - 1) % count)
    if (key === 'Enter' || key === 'Tab') return () => this.take(this.at)
    return key === 'Escape' ? () => this.close() : null
  }

  private show(at: number): void {
    this.at = at
    for (const [i, row] of [...this.element.children].entries()) row.ariaSelected = String(i === at)
    this.element.children[at]?.scrollIntoView({ block: 'nearest' })
  }
  private take(at: number): void {
    const choice = this.offered.choices[at]
    this.close()
    if (choice) this.box.replace(this.offered.from, this.box.selection.end, choice.text ?? choice.label)
  }
}
