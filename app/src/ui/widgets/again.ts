// Presses of keys and of the mouse that code repeats. The browser hears them, but does nothing of its own: what it does
// with a real press in texts, lists and buttons is done here.
import { isCharacter } from './characters.ts'
import { $$ } from './elements.ts'
import { canFocus, stepOn } from './focus.ts'

/** How keys go through a text: where to, by how much, and by how much with Ctrl. */
const STEPS: ReadonlyMap<string, readonly [direction: string, by: string, byWithCtrl: string]> = new Map([
  ['ArrowLeft', ['left', 'character', 'word']],
  ['ArrowRight', ['right', 'character', 'word']],
  ['ArrowUp', ['backward', 'line', 'paragraph']],
  ['ArrowDown', ['forward', 'line', 'paragraph']],
  ['Home', ['backward', 'lineboundary', 'documentboundary']],
  ['End', ['forward', 'lineboundary', 'documentboundary']],
])

/** What the browser itself does with a key in a text. */
function typeInto(page: Document, event: KeyboardEvent): void {
  const { key, ctrlKey, shiftKey, altKey, metaKey } = event
  const step = STEPS.get(key)
  if (isCharacter(event)) page.execCommand('insertText', false, key)
  else if (step && !altKey && !metaKey) {
    const [direction, by, byWithCtrl] = step
    page.getSelection()?.modify(shiftKey ? 'extend' : 'move', direction, ctrlKey ? byWithCtrl : by)
  } else if ((ctrlKey || metaKey) && key.toLowerCase() === 'a') page.execCommand('selectAll')
  else if (ctrlKey || altKey || metaKey) return
  else if (key === 'Enter' && page.activeElement?.matches('textarea')) page.execCommand('insertText', false, '\n')
  else if (key === 'Backspace') page.execCommand('delete')
  else if (key === 'Delete') page.execCommand('forwardDelete')
}

/** How far arrow keys go through options of which one is chosen. */
const ALONG: ReadonlyMap<string, number> = new Map([
  ['ArrowUp', -1],
  ['ArrowLeft', -1],
  ['ArrowDown', 1],
  ['ArrowRight', 1],
])

/** Chooses the next radio button of a group, or the one before. */
function chooseRadio(at: HTMLInputElement, by: number): void {
  const group = $$<HTMLInputElement>('input[type=radio]').filter(({ name }) => name === at.name)
  const free = group.filter(button => button === at || (!button.disabled && button.checkVisibility()))
  const next = free.at((free.indexOf(at) + by) % free.length)!
  next.focus()
  next.click()
}

/** Letters that were typed into a drop-down list: together they begin the name of an option. */
let sought: { list: HTMLSelectElement; text: string; at: number } | null = null
/** Who waits for more than this many milliseconds begins another name. */
const GOES_ON_TYPING = 1000

/** Chooses an option of a drop-down list by an arrow key, Home or End, or by what its name begins with. */
function chooseOption(list: HTMLSelectElement, { key, timeStamp: at }: KeyboardEvent): void {
  const options = [...list.options].filter(({ disabled }) => !disabled)
  const now = options.findIndex(({ selected }) => selected)
  const by = ALONG.get(key)
  let next = by === undefined ? undefined : options[now + by]
  const goesOn = sought?.list === list && at - sought.at < GOES_ON_TYPING
  const text = key.length === 1 ? (goesOn ? sought!.text : '') + key.toLowerCase() : ''
  sought = text === '' ? null : { list, text, at }
  if (key === 'Home') next = options[0]
  else if (key === 'End') next = options.at(-1)
  else if (text !== '') next = options.find(option => option.text.toLowerCase().startsWith(text))
  if (!next || next.selected) return
  next.selected = true
  for (const type of ['input', 'change']) list.dispatchEvent(new Event(type, { bubbles: true }))
}

/** Elements that Enter or the space bar presses. */
const PRESSED: ReadonlyMap<string, string> = new Map([
  ['Enter', 'button, a'],
  [' ', 'button, [type=checkbox], [type=radio]'],
])

/** Presses a key again, where the keyboard belongs now. */
export function pressAgain(event: KeyboardEvent, page: Document): void {
  const target = page.activeElement ?? page.body
  const { key, code, ctrlKey, shiftKey, altKey, metaKey } = event
  const modifierAltGraph = event.getModifierState('AltGraph')
  const again = { key, code, ctrlKey, shiftKey, altKey, metaKey, modifierAltGraph, bubbles: true, cancelable: true }
  if (!target.dispatchEvent(new KeyboardEvent('keydown', again))) return
  const at = page.activeElement
  const box = at?.closest<HTMLElement>('[role=dialog], [role=alertdialog]')
  const pressed = PRESSED.get(key)
  const by = ALONG.get(key)
  const isPlain = !(ctrlKey || altKey || metaKey)
  if (key === 'Tab' && box) stepOn(event, box)
  else if (pressed && at?.matches(pressed))
    at.dispatchEvent(new MouseEvent('click', { bubbles: true, cancelable: true }))
  else if (at instanceof HTMLInputElement && at.type === 'radio') {
    if (by !== undefined && isPlain) chooseRadio(at, by)
  } else if (at instanceof HTMLSelectElement) {
    if (isPlain) chooseOption(at, event)
  } else if (at?.matches('input, textarea, [contenteditable] *')) typeInto(page, event)
  // The key may have given the focus to the cells.
  else if (key.length === 1) (at ?? target).dispatchEvent(new KeyboardEvent('keypress', again))
}

/** These go on with a press, wherever the mouse is by then. */
const GOES_ON = /^mouse(?:move|up)$/

/** What is pressed as a whole where an element is. */
const pressedAt = (element: Element): Element => element.closest('button, label, [role=tab]') ?? element

/** Whether a place still shows what was pressed there, which may have been built again since. */
function isStill(pressed: Element, at: Element): boolean {
  if (pressed.isConnected) return pressed.contains(at)
  const now = pressedAt(at)
  return now.tagName === pressed.tagName && now.textContent === pressed.textContent
}

/** Does again what the mouse did to an element, unless something else has come to lie there. */
export function doAgain(event: MouseEvent, element: EventTarget | null = event.target, type = event.type): void {
  const at = document.elementFromPoint(event.clientX, event.clientY)
  const isThere = at !== null && element instanceof Element && isStill(pressedAt(element), at)
  if (!isThere && !GOES_ON.test(type)) return
  const goesOn = (at ?? document.body).dispatchEvent(new MouseEvent(type, event))
  if (type !== 'mousedown' || !goesOn) return
  let place = at
  while (place && !(place instanceof HTMLElement && canFocus(place))) place = place.parentElement
  if (place instanceof HTMLElement) place.focus()
}
