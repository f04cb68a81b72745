// The fields that dialogs are made of, and how they stand: labels beside them in one column, complaints below
// the field that causes them. Keys never reach handlers on a dialog's elements, so whatever can be chosen by
// keyboard is one of the browser's own controls underneath.
import { inOrdinarySigns, parseInput } from '../../engine/core/index.ts'
import { foreignAmount } from '../../engine/review/hints/typed.ts'
import { $, $$, type Attributes, type Child, el, paletteNode, showMenuBelow } from './index.ts'

const OFFER = 'dialogkey'

/**
 * Lets a field do something of its own with keys; `take` returns true for a press that is the field's. Works in dialogs
 * as well, which keep keys from all handlers.
 */
export function ownKeys(field: HTMLElement, take: (event: KeyboardEvent) => boolean): void {
  const isTaken = (event: KeyboardEvent): boolean => {
    if (event.isComposing || event.keyCode === 229 || !take(event)) return false
    event.preventDefault()
    return true
  }
  field.addEventListener('keydown', event => {
    if (event.target === field && isTaken(event)) event.stopPropagation()
  })
  field.addEventListener(OFFER, event => {
    if (event instanceof CustomEvent && isTaken(event.detail)) event.preventDefault()
  })
}

/**
 * Offers a press to the field that has the focus; whether it was one of the field's own. A dialog that has just opened
 * may have taken the focus from the field where the key was pressed.
 */
export const offerKey = (event: KeyboardEvent): boolean =>
  document.activeElement?.dispatchEvent(new CustomEvent(OFFER, { detail: event, cancelable: true })) === false

// ---- single fields ----

/** A drop-down list; each option is its value and label, or a text that serves as both. */
export function sel(
  options: readonly (string | number | readonly [string | number, string])[],
  value?: string | number | null,
  attributes: Attributes = {},
): HTMLSelectElement {
  const entries = options.map(option => (typeof option === 'object' ? option : ([option, String(option)] as const)))
  const list = el(
    'select',
    attributes,
    entries.map(([own, label]) => el('option', { value: String(own) }, label)),
  )
  if (value !== undefined && value !== null) list.value = String(value)
  return list
}

/** The chosen one of the options that a list was made of, with its type. */
export const chosenIn = <V extends string>(list: HTMLSelectElement, options: readonly (readonly [V, string])[]): V =>
  (options[list.selectedIndex] ?? options[0]!)[0]

/** A list of which some rows always show. */
export const listBox = (
  options: Parameters<typeof sel>[0],
  value?: string | number | null,
  rows = 6,
  attributes: Attributes = {},
): HTMLSelectElement => sel(options, value, { class: 'list', size: rows, ...attributes })

/** Texts of several lines, by the boxes that show them in one. */
const severalLines = new WeakMap<HTMLElement, { text: string; shown: string }>()

/** A single-line text box. */
export function inp(value?: string | number | null, attributes: Attributes = {}): HTMLInputElement {
  const box = el('input', { type: 'text', autocomplete: 'off', spellcheck: 'false', ...attributes })
  const text = String(value ?? '')
  box.value = text.replace(/\s*[\r\n]\s*/g, ' ')
  if (/[\r\n]/.test(text)) severalLines.set(box, { text, shown: box.value })
  return box
}

/** The text of a box that may have begun with several lines; they stay until something else is typed. */
export function textIn(box: HTMLInputElement | HTMLTextAreaElement): string {
  const before = severalLines.get(box)
  return before?.shown === box.value ? before.text : box.value
}

/** A box for a number with buttons for single steps; its value is a text still, and may be beyond the steps' ends. */
export const num = (value?: string | number | null, attributes: Attributes = {}): HTMLInputElement =>
  inp(value, { type: 'number', step: 'any', ...attributes })

/** A check box inside its label. */
export function chk(label: string, on?: boolean, attributes: Attributes = {}): [HTMLLabelElement, HTMLInputElement] {
  const box = el('input', { type: 'checkbox', ...attributes })
  box.checked = on === true
  return [el('label', { class: 'check' }, box, el('bdi', null, label)), box]
}

/** A radio button of a group inside its label. */
export function radio(group: string, label: string, on: boolean, value: string): [HTMLLabelElement, HTMLInputElement] {
  const button = el('input', { type: 'radio', name: group, value })
  button.checked = on
  return [el('label', { class: 'check' }, button, el('bdi', null, label)), button]
}

/** Has a field choose the option that it belongs to when it is used; Tab only passes through it. */
export function choosesOption(field: HTMLElement, option: HTMLInputElement): void {
  for (const use of ['pointerdown', 'input']) {
    field.addEventListener(use, () => {
      option.checked = true
    })
  }
}

let groups = 0

export interface Choices<V extends string> {
  element: HTMLElement
  /** The chosen value; the first one until something is chosen. */
  value: V
}

/** One choice out of a few that all show, each a value and its label. */
export function radios<V extends string>(options: readonly (readonly [V, string])[], value: V): Choices<V> {
  const group = `choice${++groups}`
  const buttons = options.map(([own, label]) => radio(group, label, own === value, own))
  const labels = buttons.map(([label]) => label)
  return {
    element: el('div', { class: 'stack', role: 'radiogroup' }, labels),
    get value() {
      return (options[buttons.findIndex(([, button]) => button.checked)] ?? options[0]!)[0]
    },
    set value(chosen) {
      for (const [i, [, button]] of buttons.entries()) button.checked = options[i]![0] === chosen
    },
  }
}

export interface RowList<V> {
  element: HTMLElement
  value: V | undefined
  /** Shows other rows; a value that is still among them stays chosen. */
  show(rows: readonly (readonly [V, Child])[]): void
}

/** A list whose rows may show anything: samples, pictures, several columns. Arrow keys go through it. */
export function rowList<V>(
  rows: readonly (readonly [V, Child])[],
  value: V | undefined,
  onPick: (value: V) => void,
  attributes: Attributes = {},
): RowList<V> {
  const group = `rows${++groups}`
  const { class: kind, ...others } = attributes
  const element = el('div', { role: 'radiogroup', ...others, class: kind ? `rowList ${kind}` : 'rowList' })
  const list: RowList<V> = {
    element,
    value,
    show(now) {
      element.replaceChildren(
        ...now.map(([own, content]) => {
          const button = el('input', { type: 'radio', name: group })
          button.checked = own === list.value
          button.addEventListener('change', () => {
            list.value = own
            onPick(own)
          })
          return el('label', { class: 'row' }, button, content)
        }),
      )
      if (!now.some(([own]) => own === list.value)) list.value = undefined
    },
  }
  list.show(rows)
  return list
}

/** A button inside a dialog's body. */
export const button = (label: Child, onClick: () => void, attributes: Attributes = {}): HTMLButtonElement =>
  el('button', { type: 'button', ...attributes, onClick }, label)

export interface ColorField {
  element: HTMLButtonElement
  /** Null for the automatic colour, or for none. */
  value: string | null
}

/**
 * A button that shows a colour and opens the palette. Its first entry picks no colour; null leaves it out.
 * `automatic` is what that looks like: black unless told otherwise, as texts and lines of cells are.
 */
export function colorField(
  value: string | null | undefined,
  first: string | null = 'Automatic',
  onPick: (color: string | null) => void = () => {},
  automatic = first === 'Automatic' ? '#000000' : '',
): ColorField {
  const sample = el('span', { class: 'sample' })
  const name = el('span')
  const open = (): void => {
    const pick = (color: string | null): void => {
      show(color)
      element.focus()
      onPick(color)
    }
    const options = first === 'Automatic' ? { autoLabel: first, automatic } : { noneLabel: first }
    showMenuBelow(paletteNode(pick, options), element)
  }
  const element = button([sample, name], open, { class: 'colorField', 'aria-haspopup': 'menu' })
  let color: string | null = null
  const show = (now: string | null): void => {
    color = now
    sample.style.background = now ?? automatic
    name.textContent = now === null ? first : 'Color'
    element.title = now ?? ''
  }
  show(value ?? null)
  return {
    element,
    get value() {
      return color
    },
    set value(now) {
      show(now)
    },
  }
}

// ---- where fields stand ----

const CONTROLS = 'input, select, textarea, button'
let labelled = 0

/** The label of a field, or of the first one in an element. */
export function labelOf(control: HTMLElement, text: string): HTMLLabelElement {
  const target = control.matches(CONTROLS) ? control : $(CONTROLS, control)
  if (target) target.id ||= `field${++labelled}`
  return el('label', { for: target?.id }, text)
}

/** A field with its label beside it, and what stands after it, such as a unit. For use in `fields`. */
export const field = (label: string, control: HTMLElement, ...after: Child[]): HTMLElement =>
  el('div', { class: 'field' }, labelOf(control, label), el('div', { class: 'control' }, control, after))

/** Fields below each other, all labels and all boxes in a line; what is no `field` takes the whole width. */
export const fields = (...children: Child[]): HTMLElement => el('div', { class: 'fields' }, children)

/** Things below each other that belong together, under a caption. */
export const group = (caption: string, ...children: Child[]): HTMLElement =>
  el('fieldset', { class: 'stack' }, el('legend', null, caption), children)

/** Things below each other. */
export const stack = (...children: Child[]): HTMLElement => el('div', { class: 'stack' }, children)

/** Words and fields in one line that reads as a sentence. */
export const sentence = (...parts: (string | HTMLElement | false)[]): HTMLElement =>
  el(
    'div',
    { class: 'sentence' },
    parts.map(part => (typeof part === 'string' ? el('span', null, part) : part)),
  )

/** Things side by side, which share the width; buttons and check boxes keep their own. */
export const side = (...children: Child[]): HTMLElement => el('div', { class: 'side' }, children)

/** A list or the like with the buttons that work on it in one column beside it. */
export const withButtons = (main: HTMLElement, ...buttons: HTMLElement[]): HTMLElement =>
  el('div', { class: 'withButtons' }, main, el('div', { class: 'buttonColumn' }, buttons))

/** A muted remark. */
export const remark = (text: string): HTMLElement => el('div', { class: 'muted remark' }, text)

// ---- complaints ----

const unmark = (control: HTMLElement, text: HTMLElement | null): void => {
  control.removeAttribute('aria-invalid')
  text?.remove()
}

const complaintOf = (control: HTMLElement): HTMLElement | null =>
  $('.complaint', control.closest<HTMLElement>('.control') ?? control.parentElement ?? control)

/** Takes back what `complain` said about a field: it holds no longer, though the field is as it was. */
export const takeBack = (control: HTMLElement): void => unmark(control, complaintOf(control))

/**
 * Says below a field what is wrong with it and puts the caret there; the text goes with the next change. Returns
 * false, so that a check or a button can return it to keep its dialog open.
 */
export function complain(control: HTMLElement, text: string): false {
  const place = control.closest('.control') ?? control.parentElement
  complaintOf(control)?.remove()
  const message = el('div', { class: 'complaint', role: 'alert' }, text)
  place?.append(message)
  control.ariaInvalid = 'true'
  control.dispatchEvent(new CustomEvent('complaint', { bubbles: true }))
  control.focus()
  if (control instanceof HTMLInputElement) control.select()
  const clear = (): void => unmark(control, message)
  for (const change of ['input', 'change']) control.addEventListener(change, clear, { once: true })
  return false
}

/** Complains about a field whose text is no number. */
export const complainOfNumber = (box: HTMLInputElement): false =>
  complain(box, `"${box.value.trim()}" is not a number. Type it like 1,234.5.`)

/** Whether a field holds a number or a date as cells take them, or nothing; else it complains. */
export function holdsNumber(box: HTMLInputElement): boolean {
  const { value } = parseInput(box.value)
  return value === null || typeof value === 'number' || complainOfNumber(box)
}

/**
 * Whether a field holds no number as other countries write it, such as 3,5, which would be a text that no number is
 * above or below; else it complains.
 */
export const holdsNoForeignNumber = (box: HTMLInputElement): boolean =>
  foreignAmount(box.value) === null || complainOfNumber(box)

/** A size in points or characters as it was typed, with a point or a comma; NaN when it begins with no number. */
export const sizeIn = (text: string): number => Number.parseFloat(inOrdinarySigns(text).replace(',', '.'))

// ---- panes ----

/**
 * Panes of which one shows, under a row with their names; the dialog is as large as the largest of them needs.
 * A field that is complained about brings its pane to the front.
 */
export function tabs(
  panes: readonly (readonly [name: string, pane: HTMLElement])[],
  first = panes[0]?.[0],
  onShow: (name: string) => void = () => {},
): HTMLElement {
  const group = `tabs${++groups}`
  const names = panes.map(([name, pane]) => {
    const [label, button] = radio(group, name, name === first, name)
    label.className = 'tabName'
    label.dataset.name = name
    const show = (): void => {
      for (const [own, other] of panes) other.classList.toggle('behind', own !== name)
      onShow(name)
    }
    button.addEventListener('change', show)
    pane.addEventListener('complaint', () => {
      if (!button.checked) button.click()
    })
    pane.classList.add('pane')
    pane.classList.toggle('behind', name !== first)
    return label
  })
  const stacked = el(
    'div',
    { class: 'panes' },
    panes.map(([, pane]) => pane),
  )
  return el('div', { class: 'tabs' }, el('div', { class: 'tabNames', role: 'radiogroup' }, names), stacked)
}

/** Goes to the next pane of a dialog or to the one before, round and round. */
export function stepPane(dialog: HTMLElement, by: 1 | -1): void {
  const names = $$<HTMLInputElement>('.tabNames input', dialog)
  const next = names.at((names.findIndex(({ checked }) => checked) + by) % names.length)
  next?.focus()
  next?.click()
}
