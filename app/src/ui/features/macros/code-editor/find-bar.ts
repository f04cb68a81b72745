// Finding and replacing in the code that shows.
import { closeBox } from '../../../widgets/buttons.ts'
import { button, inp, ownKeys } from '../../../widgets/dialogs.ts'
import { el } from '../../../widgets/index.ts'
import type { Vbe } from './window.ts'

export class FindBar {
  readonly element: HTMLElement
  private readonly editor: Vbe
  private readonly sought = inp('', { placeholder: 'Find', 'aria-label': 'Find' })
  private readonly match = el('div', { class: 'vbe-match' })
  private readonly by = inp('', { placeholder: 'Replace with', 'aria-label': 'Replace with' })

  constructor(editor: Vbe) {
    this.editor = editor
    this.element = el(
      'div',
      { class: 'vbe-find', role: 'search', hidden: true },
      this.sought,
      button('Find Next', () => this.findNext()),
      this.by,
      button('Replace', () => this.replaceOne()),
      button('Replace All', () => this.replaceAll()),
      closeBox(() => this.toggle(false)),
    )
    ownKeys(this.sought, ({ key, shiftKey }) => {
      if (key !== 'Enter') return false
      // The next Enter is for the next match, not for the code.
      if (this.findNext(shiftKey)) {
        this.showMatch()
        this.sought.focus()
      }
      return true
    })
    this.sought.addEventListener('blur', () => this.match.remove())
  }

  get isOpen(): boolean {
    return !this.element.hidden
  }
  toggle(shown = !this.isOpen): void {
    this.element.hidden = !shown
    const { box } = this.editor
    if (!shown) {
      box.focus()
      return
    }
    const selected = box.selectedText
    if (selected && !selected.includes('\n')) this.sought.value = selected
    this.sought.focus()
    this.sought.select()
  }

  /** The selection of a box shows only while it has the focus. */
  private showMatch(): void {
    const { box } = this.editor
    const { start, end } = box.selection
    const from = box.placeOf(start)
    const to = box.placeOf(end)
    const sheet = box.element.firstElementChild
    if (!from || !to || !sheet) return
    const { left, top } = sheet.getBoundingClientRect()
    Object.assign(this.match.style, {
      left: `${from.left - left}px`,
      top: `${from.top - top}px`,
      width: `${to.left - from.left}px`,
      height: `${from.height}px`,
    })
    sheet.append(this.match)
  }

  /** Selects the next match, or the one before; whether there is one. */
  private findNext(backwards = false): boolean {
    const { box, surface } = this.editor
    const { value } = this.sought
    if (value === '') return false
    const isFound = box.find(value, backwards)
    if (!isFound) surface.setStatus(`"${value}" was not found.`, 'bad')
    return isFound
  }
  private replaceOne(): void {
    const { box } = this.editor
    const { value } = this.sought
    if (value === '') return
    const { start, end } = box.selection
    if (!box.readOnly && box.selectedText.toLowerCase() === value.toLowerCase()) box.replace(start, end, this.by.value)
    this.findNext()
  }
  private replaceAll(): void {
    const { box, surface } = this.editor
    const { value } = this.sought
    if (value === '' || box.readOnly) return
    surface.setStatus(`${box.replaceAll(value, this.by.value)} replacement(s) made.`)
  }
}
