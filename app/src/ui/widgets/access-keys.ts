// Letters that lead to the fields and buttons of a dialog together with Alt, underlined while Alt is held. Each
// label gives the first of its letters that no label before it has, so that every dialog has them without
// a list.
import { $$ } from './index.ts'

const LABELS = 'label, button:not(.closeBox, .swatch)'
/** Enter and Escape press these. */
const ANSWERS = new Set(['OK', 'Cancel'])
/** Name of the page's highlight; the style sheet says how it looks. */
const HIGHLIGHT = 'access-key'

interface Place {
  label: HTMLElement
  /** The text that holds the letter, and where in it. */
  text: Text
  at: number
}

const firstText = (label: HTMLElement): Text | null => {
  const texts = document.createNodeIterator(label, NodeFilter.SHOW_TEXT)
  for (let node = texts.nextNode(); node; node = texts.nextNode()) {
    if (node instanceof Text && node.data.trim() !== '') return node
  }
  return null
}

/** The first free letter that begins a word, or else the first free one; -1 when all are taken. */
function freeLetter(text: string, taken: ReadonlyMap<string, unknown>): number {
  const free = [...text.matchAll(/[\p{L}\d]/gu)].filter(([letter]) => !taken.has(letter.toLowerCase()))
  const first = free.find(({ index }) => index === 0 || /\s/.test(text[index - 1]!)) ?? free[0]
  return first?.index ?? -1
}

/** Buttons that have a label beside them are found by that. */
const givesLetter = (label: HTMLElement): boolean =>
  label.checkVisibility({ visibilityProperty: true }) &&
  !(label instanceof HTMLButtonElement && (label.labels.length > 0 || ANSWERS.has(label.textContent)))

function placesIn(box: HTMLElement): Map<string, Place> {
  const places = new Map<string, Place>()
  for (const label of $$(LABELS, box).filter(givesLetter)) {
    const text = firstText(label)
    const at = text ? freeLetter(text.data, places) : -1
    if (text && at >= 0) places.set(text.data[at]!.toLowerCase(), { label, text, at })
  }
  return places
}

function rangeOf({ text, at }: Place): Range {
  const range = new Range()
  range.setStart(text, at)
  range.setEnd(text, at + 1)
  return range
}

const isToggle = (control: HTMLElement): boolean => control.matches('[type=checkbox], [type=radio]')

function goTo({ label }: Place): void {
  const control = label instanceof HTMLLabelElement ? label.control : label
  control?.focus()
  if (control && (isToggle(control) || control === label)) control.click()
}

export class AccessKeys {
  private readonly box: HTMLElement

  constructor(box: HTMLElement) {
    this.box = box
  }

  private readonly onRelease = (event: KeyboardEvent | FocusEvent): void => {
    if (event.type === 'blur' || ('key' in event && event.key === 'Alt')) this.hide()
  }

  /** Shows the letters while Alt is held, and goes where a letter leads; true when the key was for it. */
  take(event: KeyboardEvent): boolean {
    // AltGr types characters; some systems report it as Ctrl and Alt.
    if (event.ctrlKey || event.metaKey || event.getModifierState('AltGraph')) return false
    if (event.key === 'Alt') {
      event.preventDefault()
      this.show()
      return true
    }
    const letter = /^(?:Key|Digit)(.)$/.exec(event.code)?.[1]?.toLowerCase() ?? event.key.toLowerCase()
    const places = event.altKey ? placesIn(this.box) : null
    const place = places?.get(event.key.toLowerCase()) ?? places?.get(letter)
    if (!place) return false
    event.preventDefault()
    goTo(place)
    return true
  }

  private show(): void {
    const ranges = [...placesIn(this.box).values()].map(rangeOf)
    CSS.highlights.set(HIGHLIGHT, new Highlight(...ranges))
    addEventListener('keyup', this.onRelease, true)
    addEventListener('blur', this.onRelease)
  }
  hide(): void {
    CSS.highlights.delete(HIGHLIGHT)
    removeEventListener('keyup', this.onRelease, true)
    removeEventListener('blur', this.onRelease)
  }
}
