// Questions and messages. Every dialog of the program is opened here; none of them blocks: the caller
// goes on when the promise resolves. Features add their own dialogs to the class with `extend`.
import { addr } from '../../engine/core/index.ts'
import type { App } from '../app.ts'
import { $$, type Attributes, byId, closeMenus, el } from './index.ts'

export interface DialogButton<T = unknown> {
  label: string
  /** Drawn as the default button; Enter presses the first one. */
  primary?: boolean
  /** The dialog's result; the label when absent. */
  value?: T
  /**
   * Runs at the press, and not again before it is done. False keeps the dialog open, any other result becomes
   * the dialog's.
   */
  run?: () => T | false | undefined | Promise<T | false | undefined>
  id?: string
}

export interface DialogOptions<T = unknown> {
  /** Pixels. */
  width?: number | undefined
  onClose?: (result: T | string | null) => void
  /** Leaves the window behind the dialog usable with the mouse. */
  nomask?: boolean
}

export interface ModalHandle<T = unknown> {
  close(result: T | string | null): void
  /** The value or label of the button that closed the dialog; null after Escape or the close box. */
  promise: Promise<T | string | null>
  dlg: HTMLElement
  body: HTMLElement
}

interface OpenDialog {
  footer: HTMLElement
  modeless: boolean
  close(result: null): void
}

const OK: DialogButton<never> = { label: 'OK', primary: true }
const TITLE = 'Quintabel'

/** A press and drag on the title bar moves the dialog box. */
function makeMovable(box: HTMLElement, bar: HTMLElement): void {
  bar.addEventListener('pointerdown', press => {
    if (press.target !== bar) return
    const { left, top } = box.getBoundingClientRect()
    const move = (event: PointerEvent): void => {
      const x = left + event.clientX - press.clientX
      const y = top + event.clientY - press.clientY
      Object.assign(box.style, { position: 'fixed', margin: '0', left: `${x}px`, top: `${y}px` })
    }
    addEventListener('pointermove', move)
    addEventListener('pointerup', () => removeEventListener('pointermove', move), { once: true })
  })
}

const FIELDS = 'input:is([type=text], [type=number], [type=password], :not([type])), select, textarea'

function focusFirst(body: HTMLElement, footer: HTMLElement): void {
  const field = $$('[autofocus]', body)[0] ?? $$(FIELDS, body)[0] ?? $$('.primary', footer)[0]
  field?.focus()
  if (field instanceof HTMLInputElement || field instanceof HTMLTextAreaElement) field.select()
}

/** Presses a button: its `run` decides what becomes of the dialog, and does not run twice at a time. */
function presser<T>(close: (result: T | string) => void): (button: DialogButton<T>) => Promise<void> {
  let isRunning = false
  return async button => {
    if (button.run && isRunning) return
    isRunning = true
    try {
      const own = button.value === undefined ? button.label : button.value
      const result = await button.run?.()
      if (result !== false) close(result === undefined ? own : result)
    } finally {
      isRunning = false
    }
  }
}

const footerOf = <T>(buttons: readonly DialogButton<T>[], press: (button: DialogButton<T>) => void): HTMLElement =>
  el(
    'div',
    { class: 'dialogFooter' },
    buttons.map(button =>
      el(
        'button',
        { type: 'button', id: button.id, class: button.primary ? 'primary' : null, onClick: () => press(button) },
        button.label,
      ),
    ),
  )

/** Escape closes the dialog on top, Enter presses its default button, and nothing behind it hears a key. */
function takeKey(event: KeyboardEvent, { footer, close }: OpenDialog): void {
  event.stopImmediatePropagation()
  if (event.key === 'Escape') {
    event.preventDefault()
    close(null)
    return
  }
  const at = document.activeElement
  const typing = at instanceof HTMLTextAreaElement || at instanceof HTMLButtonElement
  const primary = $$('.primary', footer)[0]
  if (event.key !== 'Enter' || event.shiftKey || typing || !primary) return
  event.preventDefault()
  primary.click()
}

const message = (text: string): HTMLElement => el('div', { class: 'dialogMessage' }, text)

export class Dialogs {
  readonly app: App
  /** Open dialogs, the latest last. */
  private readonly stack: OpenDialog[] = []

  constructor(app: App) {
    this.app = app
  }

  /** Whether a dialog is open; the window's own shortcuts rest meanwhile. */
  get anyOpen(): boolean {
    return this.stack.length > 0
  }
  /** Whether a dialog is open that leaves the grid usable. */
  get modelessOpen(): boolean {
    return this.stack.some(open => open.modeless)
  }
  /** Footer buttons of the dialog on top. */
  get topButtons(): HTMLElement[] {
    const top = this.stack.at(-1)
    return top ? $$('button', top.footer) : []
  }

  /** Opens a dialog around an element that the caller built. */
  modal<T = unknown>(
    title: string,
    body: HTMLElement,
    buttons: readonly DialogButton<T>[] = [OK],
    options: DialogOptions<T> = {},
  ): ModalHandle<T> {
    closeMenus()
    const { promise, resolve: settle } = Promise.withResolvers<T | string | null>()
    const close = (result: T | string | null): void => {
      const at = this.stack.indexOf(open)
      if (at < 0) return
      this.stack.splice(at, 1)
      mask.remove()
      removeEventListener('keydown', onKey, true)
      options.onClose?.(result)
      settle(result)
      this.app.grid.canvas.focus()
      this.app.refreshUI()
    }
    const footer = footerOf(buttons, presser(close))
    const closeBox = el(
      'button',
      { type: 'button', class: 'closeBox', title: 'Close', onClick: () => close(null) },
      '✕',
    )
    const bar = el('div', { class: 'dialogTitle' }, title, closeBox)
    const width = options.width === undefined ? null : { width: `${options.width}px` }
    const box = el('div', { class: 'dialog', role: 'dialog', 'aria-label': title, style: width }, bar, body, footer)
    const mask = el('div', { class: options.nomask ? 'dialogMask modeless' : 'dialogMask' }, box)
    const open: OpenDialog = { footer, modeless: options.nomask === true, close }
    const onKey = (event: KeyboardEvent): void => {
      if (this.stack.at(-1) === open) takeKey(event, open)
    }
    makeMovable(box, bar)
    addEventListener('keydown', onKey, true)
    this.stack.push(open)
    byId('dialogs').append(mask)
    setTimeout(() => focusFirst(body, footer), 20)
    return { close, promise, dlg: box, body }
  }

  /** Shows a message; resolves when it closes, with null when no button was pressed. */
  alert(text: string, title = TITLE): Promise<string | null> {
    return this.modal<string>(title, message(text)).promise
  }
  /** Tells of something that went wrong in a command, and leaves it in the log. */
  alertFailure(failure: unknown): void {
    console.error(failure)
    void this.alert((failure instanceof Error && failure.message) || String(failure))
  }
  /** Shows a form that the caller built and reads afterwards; true only for its OK button. */
  async form(
    title: string,
    body: HTMLElement,
    options: { ok?: string; cancel?: string; width?: number } = {},
  ): Promise<boolean> {
    const { ok = 'OK', cancel = 'Cancel', width } = options
    const buttons = [
      { label: ok, primary: true, value: true },
      { label: cancel, value: false },
    ]
    return (await this.modal(title, body, buttons, { width }).promise) === true
  }
  /** Asks; true only for the OK button. */
  confirm(text: string, title = TITLE, ok = 'OK'): Promise<boolean> {
    return this.form(title, message(text), { ok })
  }
  /** Asks with one button per label, the first being the default; null when closed without an answer. */
  async choice<L extends string>(text: string, labels: readonly L[], title = TITLE): Promise<L | null> {
    const buttons = labels.map((label, i) => ({ label, primary: i === 0, value: label }))
    const answer = await this.modal(title, message(text), buttons).promise
    return labels.find(label => label === answer) ?? null
  }
  /** Asks for a text; null when cancelled. */
  prompt(
    title: string,
    label: string,
    value = '',
    options: { multiline?: boolean; width?: number } = {},
  ): Promise<string | null> {
    const field = options.multiline ? el('textarea', { rows: 6, class: 'promptText' }) : inp(value)
    field.value = value
    return this.ask(title, [label && el('label', null, label), field], field, options.width ?? 380)
  }
  /** Asks for a password, with an optional note below it; null when cancelled. */
  password(title: string, label: string, options: { note?: string } = {}): Promise<string | null> {
    const field = inp('', { type: 'password', autocomplete: 'off' })
    const note = options.note && el('div', { class: 'muted' }, options.note)
    return this.ask(title, [el('label', null, label), field, note], field, 320)
  }
  private async ask(
    title: string,
    children: Parameters<typeof el>[2][],
    field: HTMLInputElement | HTMLTextAreaElement,
    width: number,
  ): Promise<string | null> {
    const isAnswered = await this.form(title, el('div', { class: 'dialogFields' }, children), { width })
    return isAnswered ? field.value : null
  }

  /** The current range as dialogs show it, such as $B$2:$D$9. */
  selText(): string {
    const { r1, c1, r2, c2 } = this.app.range
    const first = addr(r1, c1, true, true)
    return r1 === r2 && c1 === c2 ? first : `${first}:${addr(r2, c2, true, true)}`
  }
}

// ---- fields of dialogs ----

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

/** A single-line text box. */
export function inp(value?: string | number | null, attributes: Attributes = {}): HTMLInputElement {
  const box = el('input', { type: 'text', ...attributes })
  box.value = String(value ?? '')
  return box
}

/** A check box inside its label. */
export function chk(label: string, on?: boolean, attributes: Attributes = {}): [HTMLLabelElement, HTMLInputElement] {
  const box = el('input', { type: 'checkbox', ...attributes })
  box.checked = on === true
  return [el('label', { class: 'check' }, box, label), box]
}

/** A radio button of a group inside its label. */
export function radio(group: string, label: string, on: boolean, value: string): [HTMLLabelElement, HTMLInputElement] {
  const button = el('input', { type: 'radio', name: group, value })
  button.checked = on
  return [el('label', { class: 'check' }, button, label), button]
}
