// The controls of a user form as elements of its window. Each shows the state that macros read, and writes into it what
// people do; `update` brings it up to date without making it again, so that a caret stays where it is.
import { isSameText } from '../../../engine/core/index.ts'
import {
  chooseOption,
  entryOf,
  type FormControlState,
  pagesOf,
  shownText,
  widthsOf,
} from '../../../engine/macros/objects/forms/state.ts'
import type { FormFont } from '../../../engine/macros/project/form-properties.ts'
import { keysWaitWhile } from '../../widgets/early-keys.ts'
import { el, type MenuItem, showLongMenu } from '../../widgets/index.ts'
import type { FormWindow } from './window.ts'

/** A control as the window has it. */
export interface ControlView {
  readonly element: HTMLElement
  /** What takes the focus; null for labels and frames. */
  readonly input: HTMLElement | null
  update(): void
}

type Maker = (w: FormWindow, c: FormControlState) => ControlView

/** How letters look, as styles of an element. */
export const letters = (
  { name, size, bold, italic, underline }: FormFont,
  align?: string,
): Readonly<Record<string, string>> => ({
  fontFamily: name ? `"${name.replaceAll('"', '')}", Tahoma, Carlito, sans-serif` : '',
  fontSize: size ? `${(size * 4) / 3}px` : '',
  fontWeight: bold ? '700' : '',
  fontStyle: italic ? 'italic' : '',
  textDecoration: underline ? 'underline' : '',
  textAlign: align && align !== 'left' ? align : '',
})

/** How a picture fills its control, as styles of an element. */
export const pictured = (picture: string, mode: string): Readonly<Record<string, string>> => ({
  backgroundImage: picture && `url("${picture}")`,
  backgroundSize: mode === 'stretch' ? '100% 100%' : mode === 'zoom' ? 'contain' : 'auto',
  backgroundPosition: 'center',
  backgroundRepeat: 'no-repeat',
})

const setText = (node: HTMLElement, text: string): void => {
  if (node.textContent !== text) node.textContent = text
}

/**
 * What a control starts with the mouse or a key, once the control before it has let the focus go. A person who types on
 * means the field where its code leaves the focus: the keys wait for that, except for what the code asks.
 */
const press =
  (w: FormWindow, c: FormControlState, run: () => unknown): (() => void) =>
  () => {
    const pressed = w.whenEntered(c).then(async isIn => {
      if (isIn) await run()
      // The window follows its code a moment later.
      await new Promise(resolve => void setTimeout(resolve, 0))
    })
    void keysWaitWhile(() => w.isOnTop, pressed)
  }

const label: Maker = (w, c) => {
  const element = el('div', { class: 'formLabel', onClick: () => w.fire(c, 'Click') })
  element.addEventListener('dblclick', () => w.cancelable(c, 'DblClick'))
  return {
    element,
    input: null,
    update() {
      setText(element, c.caption)
      if (c.picture || element.style.backgroundImage) Object.assign(element.style, pictured(c.picture, c.pictureMode))
    },
  }
}

const frame: Maker = (w, c) => {
  const caption = el('span')
  const element = el('div', { class: 'formFrame', onClick: () => w.fire(c, 'Click') }, caption)
  return {
    element,
    input: null,
    update() {
      const isPage = w.form.loaded.controls.get(c.frame.toLowerCase())?.type === 'multipage'
      element.classList.toggle('page', isPage)
      element.classList.toggle('titled', !isPage && c.caption !== '')
      setText(caption, isPage ? '' : c.caption)
    },
  }
}

const commandbutton: Maker = (w, c) => {
  const input = el('button', { type: 'button', onClick: press(w, c, () => w.fire(c, 'Click')) })
  return {
    element: input,
    input,
    update() {
      setText(input, c.caption)
      input.classList.toggle('default', w.defaultButton === c)
    },
  }
}

const togglebutton: Maker = (w, c) => {
  const flip = (): void => {
    c.value = c.value !== true
    w.repaint()
    w.fire(c, 'Change', 'Click')
  }
  const input = el('button', { type: 'button', onClick: press(w, c, flip) })
  return {
    element: input,
    input,
    update() {
      setText(input, c.caption)
      input.ariaPressed = String(c.value === true)
    },
  }
}

const tick =
  (type: 'checkbox' | 'radio'): Maker =>
  (w, c) => {
    const input = el('input', { type })
    const text = el('span')
    // The state says what is ticked; a radio button of the browser's would not know the groups.
    input.addEventListener('click', event => {
      event.preventDefault()
      press(w, c, () => {
        if (c.locked || (type === 'radio' && c.value === true)) return
        if (type === 'radio') chooseOption(w.form.loaded, c)
        else c.value = c.value !== true
        w.repaint()
        w.fire(c, 'Change', 'Click')
      })()
    })
    return {
      element: el('label', { class: 'formTick' }, input, text),
      input,
      update() {
        setText(text, c.caption)
        // After the browser has put back what the click changed.
        const show = (): void => {
          input.checked = c.value === true
          input.indeterminate = type === 'checkbox' && c.value === null
        }
        show()
        setTimeout(show, 0)
      },
    }
  }

type TextField = HTMLInputElement | HTMLTextAreaElement

/** Has a box follow the state, but leaves the caret alone during typing. */
function showText(field: TextField, c: FormControlState): void {
  if (field.value !== c.text) {
    const { selectionStart, selectionEnd } = field
    field.value = c.text
    if (document.activeElement === field) field.setSelectionRange(selectionStart, selectionEnd)
  }
}

function followSelection(field: TextField, c: FormControlState): void {
  const note = (): void => {
    c.selStart = field.selectionStart ?? 0
    c.selLength = (field.selectionEnd ?? 0) - c.selStart
  }
  for (const event of ['select', 'keyup', 'mouseup', 'input']) field.addEventListener(event, note)
}

const textbox: Maker = (w, c) => {
  const input: TextField = c.multiLine
    ? el('textarea', { spellcheck: 'false' })
    : el('input', { type: c.passwordChar ? 'password' : 'text', autocomplete: 'off', spellcheck: 'false' })
  input.addEventListener('input', () => {
    c.text = input.value
    w.edited.add(c)
    w.fire(c, 'Change')
  })
  input.addEventListener('dblclick', () => w.cancelable(c, 'DblClick'))
  followSelection(input, c)
  return {
    element: input,
    input,
    update() {
      showText(input, c)
      input.readOnly = c.locked
      if (c.maxLength > 0) input.maxLength = c.maxLength
      else input.removeAttribute('maxlength')
    },
  }
}

// ---- lists ----

/** The columns of an entry that show, with their widths. */
function cells(c: FormControlState, row: readonly string[]): HTMLElement[] {
  const widths = widthsOf(c)
  const n = c.columnCount < 0 ? row.length : Math.max(1, c.columnCount)
  return Array.from({ length: n }, (_, k) => k)
    .filter(k => widths[k] !== 0)
    .map(k => {
      const width = widths[k]
      const style = width ? { flex: `0 0 ${width}px` } : n > 1 ? { flex: '1 0 60px' } : null
      return el('span', { style }, row[k] || ' ')
    })
}

const combobox: Maker = (w, c) => {
  const input = el('input', { type: 'text', autocomplete: 'off', spellcheck: 'false', role: 'combobox' })
  const choose = (i: number): void => {
    if (i < 0 || i >= c.list.length || c.locked) return
    c.listIndex = i
    c.text = shownText(c, i)
    // The next key may mark it, or go on from it.
    showText(input, c)
    w.edited.add(c)
    w.repaint()
    w.fire(c, 'Change', 'Click')
  }
  const open = (): void => {
    if (c.list.length === 0 || !c.enabled) return
    const { left, bottom, width } = element.getBoundingClientRect()
    const { length } = c.list
    const at = (i: number): MenuItem => ({
      label: shownText(c, i) || ' ',
      html: el('span', { class: 'formRow' }, cells(c, c.list[i] ?? [])).outerHTML,
      checked: i === c.listIndex,
      run: () => {
        input.focus()
        choose(i)
      },
    })
    w.fire(c, 'DropButtonClick')
    showLongMenu({ length, at }, c.listIndex, left, bottom, { minWidth: width, label: c.name })
  }
  const button = el(
    'button',
    { type: 'button', tabindex: -1, 'aria-label': 'Open the list', onClick: press(w, c, open) },
    '▾',
  )
  input.addEventListener('input', () => {
    c.text = input.value
    c.listIndex = entryOf(c, c.text)
    // People type small letters for any entry.
    if (c.listIndex < 0) c.listIndex = c.list.findIndex((_, i) => isSameText(shownText(c, i), c.text))
    w.edited.add(c)
    w.fire(c, 'Change', ...(c.listIndex >= 0 ? ['Click'] : []))
  })
  input.addEventListener('click', () => {
    if (c.listOnly) press(w, c, open)()
  })
  input.addEventListener('keydown', event => {
    const { key, altKey, ctrlKey, metaKey } = event
    const step = key === 'ArrowDown' ? 1 : key === 'ArrowUp' ? -1 : 0
    if (key === 'F4' || (altKey && step !== 0)) open()
    else if (step !== 0) choose(Math.min(c.list.length - 1, Math.max(0, c.listIndex + step)))
    else if (c.listOnly && key.length === 1 && !ctrlKey && !metaKey) choose(nextWith(c, key))
    else return
    event.preventDefault()
  })
  followSelection(input, c)
  const element = el('div', { class: 'formCombo' }, input, button)
  return {
    element,
    input,
    update() {
      showText(input, c)
      input.readOnly = c.locked || c.listOnly
      button.disabled = !c.enabled || c.locked
    },
  }
}

/** The next entry that begins with a letter. */
function nextWith(c: FormControlState, letter: string): number {
  const low = letter.toLowerCase()
  const { length } = c.list
  for (let k = 1; k <= length; k++) {
    const i = (Math.max(-1, c.listIndex) + k) % length
    if (shownText(c, i).toLowerCase().startsWith(low)) return i
  }
  return -1
}

/** Entries of a list box that its window has at first. */
const PAGE = 2000

const listbox: Maker = (w, c) => {
  const element = el('div', { class: 'formList', role: 'listbox', tabindex: 0 })
  let shown: string[] = []
  /** How many entries stand in the window: 100,000 would take long. */
  let count = PAGE
  const more = el('div', { class: 'formRow more', role: 'option' })
  /** Where a selection with Shift begins. */
  let anchor = 0
  const choose = (i: number, event: MouseEvent | KeyboardEvent): void => {
    if (i < 0 || i >= c.list.length || !c.enabled || c.locked) return
    const isKey = event instanceof KeyboardEvent
    if (c.multiSelect === 0) c.selected.clear()
    else if (c.multiSelect === 1) {
      if (!isKey || event.key === ' ') toggle(i)
    } else if (event.shiftKey) {
      c.selected.clear()
      for (let k = Math.min(anchor, i); k <= Math.max(anchor, i); k++) c.selected.add(k)
    } else {
      if (!event.ctrlKey) c.selected.clear()
      toggle(i)
    }
    if (!event.shiftKey) anchor = i
    c.listIndex = i
    w.edited.add(c)
    w.repaint()
    w.fire(c, 'Change', 'Click')
  }
  const toggle = (i: number): void => {
    if (!c.selected.delete(i)) c.selected.add(i)
  }
  const placeOf = ({ target }: Event): number =>
    target instanceof Element ? [...element.children].indexOf(target.closest('[role=option]') ?? element) : -1
  element.addEventListener('click', event => {
    if (event.target === more) {
      count += PAGE
      w.repaint()
    } else press(w, c, () => choose(placeOf(event), event))()
  })
  element.addEventListener('dblclick', () => w.cancelable(c, 'DblClick'))
  element.addEventListener('keydown', event => {
    const page = Math.max(1, Math.floor(c.height / 16) - 1)
    const steps: Readonly<Record<string, number>> = {
      ArrowDown: 1,
      ArrowUp: -1,
      PageDown: page,
      PageUp: -page,
      Home: -c.list.length,
      End: c.list.length,
      ' ': 0,
    }
    const by = steps[event.key]
    const isLetter = event.key.length === 1 && event.key !== ' ' && !event.ctrlKey && !event.metaKey && !event.altKey
    if (by === undefined && !isLetter) return
    event.preventDefault()
    const to = by === undefined ? nextWith(c, event.key) : Math.min(c.list.length - 1, Math.max(0, c.listIndex + by))
    choose(to, event)
  })
  return {
    element,
    input: element,
    update() {
      while (c.listIndex >= count) count += PAGE
      const rows = c.list.slice(0, count).map(row => row.join('\t'))
      const look = `${c.columnCount}|${c.columnWidths}`
      if (rows.length !== shown.length || rows.some((row, i) => row !== shown[i]) || element.dataset['look'] !== look) {
        element.replaceChildren(
          ...c.list.slice(0, count).map(row => el('div', { role: 'option', class: 'formRow' }, cells(c, row))),
        )
        element.dataset['look'] = look
        shown = rows
      }
      const left = c.list.length - rows.length
      more.textContent = `and ${left.toLocaleString('en-US')} more`
      if (left > 0) element.append(more)
      else more.remove()
      element.ariaMultiSelectable = String(c.multiSelect > 0)
      for (const [i, row] of [...element.children].slice(0, rows.length).entries()) {
        const isChosen = c.multiSelect > 0 ? c.selected.has(i) : i === c.listIndex
        if ((row.ariaSelected === 'true') !== isChosen) row.ariaSelected = String(isChosen)
        row.classList.toggle('at', i === c.listIndex)
      }
      if (c.listIndex >= 0) element.children[c.listIndex]?.scrollIntoView({ block: 'nearest' })
    },
  }
}

// ---- others ----

/** Scroll bars are stored as spin buttons; these are never that long. */
const isLong = ({ width, height }: FormControlState): boolean =>
  Math.max(width, height) > 60 && Math.max(width, height) > 3 * Math.min(width, height)

const slider: Maker = (w, c) => {
  const input = el('input', { type: 'range', step: 1 })
  input.addEventListener('input', () => {
    c.value = Number(input.value)
    w.fire(c, 'Change')
  })
  input.addEventListener('change', () => w.fire(c, 'Scroll'))
  return {
    element: el('div', { class: c.height > c.width ? 'formSlider upright' : 'formSlider' }, input),
    input,
    update() {
      input.min = String(Math.min(c.min, c.max))
      input.max = String(Math.max(c.min, c.max))
      input.value = String(c.value)
    },
  }
}

const spinbutton: Maker = (w, c) => {
  if (isLong(c)) return slider(w, c)
  const step = (by: 1 | -1) =>
    press(w, c, () => {
      const size = Number(c.looks.get('smallchange')) || 1
      const least = Math.min(c.min, c.max)
      const most = Math.max(c.min, c.max)
      c.value = Math.min(most, Math.max(least, Number(c.value) + by * size))
      w.fire(c, by > 0 ? 'SpinUp' : 'SpinDown', 'Change')
    })
  const isWide = c.width > c.height
  const up = el('button', { type: 'button', 'aria-label': 'More', onClick: step(1) }, isWide ? '▸' : '▴')
  const down = el(
    'button',
    { type: 'button', tabindex: -1, 'aria-label': 'Less', onClick: step(-1) },
    isWide ? '◂' : '▾',
  )
  const element = el('div', { class: isWide ? 'formSpin wide' : 'formSpin' }, isWide ? [down, up] : [up, down])
  element.addEventListener('keydown', ({ key }) => {
    if (key === 'ArrowUp' || key === 'ArrowRight') step(1)()
    else if (key === 'ArrowDown' || key === 'ArrowLeft') step(-1)()
  })
  return {
    element,
    input: up,
    update() {
      up.disabled = !c.enabled
      down.disabled = !c.enabled
    },
  }
}

const multipage: Maker = (w, c) => {
  const strip = el('div', { class: 'formTabs', role: 'tablist' })
  const element = el('div', { class: 'formPages' }, strip)
  const show = (i: number): void => {
    const pages = pagesOf(w.form.loaded.controls.values(), c.name)
    if (!pages[i]?.enabled || i === c.value) return
    c.value = i
    w.repaint()
    w.fire(c, 'Change')
  }
  strip.addEventListener('keydown', event => {
    const by = event.key === 'ArrowRight' ? 1 : event.key === 'ArrowLeft' ? -1 : 0
    if (by === 0) return
    event.preventDefault()
    show(Number(c.value) + by)
  })
  return {
    element,
    input: strip,
    update() {
      const pages = pagesOf(w.form.loaded.controls.values(), c.name)
      const tabs = pages.map((page, i) => {
        const isShown = i === c.value
        const onClick = press(w, c, () => show(i))
        const attributes = { type: 'button', role: 'tab', hidden: !page.visible, disabled: !page.enabled }
        return el(
          'button',
          { ...attributes, 'aria-selected': String(isShown), tabindex: isShown ? 0 : -1, onClick },
          page.caption,
        )
      })
      const said = tabs.map(tab => tab.outerHTML).join('')
      if (strip.dataset['said'] === said) return
      strip.dataset['said'] = said
      const hasKeyboard = strip.contains(document.activeElement)
      strip.replaceChildren(...tabs)
      if (hasKeyboard) w.focusOn(c)
    },
  }
}

const MAKERS: ReadonlyMap<string, Maker> = new Map([
  ['label', label],
  ['frame', frame],
  ['commandbutton', commandbutton],
  ['togglebutton', togglebutton],
  ['textbox', textbox],
  ['checkbox', tick('checkbox')],
  ['optionbutton', tick('radio')],
  ['combobox', combobox],
  ['listbox', listbox],
  ['spinbutton', spinbutton],
  ['multipage', multipage],
])
const stranger: Maker = () => ({ element: el('div'), input: null, update: () => {} })

export const makeControl: Maker = (w, c) => (MAKERS.get(c.type) ?? stranger)(w, c)
