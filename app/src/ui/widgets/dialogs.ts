// Questions and messages. Every dialog of the program is opened here; none of them blocks: the caller
// goes on when the promise resolves. Features add their own dialogs to the class with `extend`.
import { clamp } from '../../engine/core/numbers.ts'
import { messageOf } from '../../engine/core/texts.ts'
import type { SheetRect } from '../../engine/types.ts'
import type { App } from '../app.ts'
import { AccessKeys } from './access-keys.ts'
import { doAgain, pressAgain } from './again.ts'
import { areDialogsBusy } from './busy.ts'
import { closeBox } from './buttons.ts'
import { doAfterKeptKeys, forgetKeptKeys, isNextEntryNear, isTypedOn, keepForLater, keepKey } from './early-keys.ts'
import { complain, inp, labelOf, offerKey, remark, stack, stepPane, textIn } from './fields.ts'
import { canFocus, keepTabInside } from './focus.ts'
import { $, $$, byId, type Child, closeMenus, el, menuOpen, notices } from './index.ts'
import { followPress } from './press.ts'
import { absoluteText } from './reference-field.ts'

export * from './fields.ts'
export { absoluteText, type ReferenceOptions, refPicker } from './reference-field.ts'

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
  /** It comes while the user is typing: what is typed on is kept for after it, or dropped where it has no place. */
  typedOn?: 'kept' | 'dropped'
  /** Leaves it usable altogether: keys are the dialog's only while it has the focus, which F6 takes there and back. */
  beside?: boolean
}

export interface ModalHandle<T = unknown> {
  close(result: T | string | null): void
  /** The value or label of the button that closed the dialog; null after Escape or the close box. */
  promise: Promise<T | string | null>
  dlg: HTMLElement
  body: HTMLElement
}

export interface FormOptions {
  /** Labels of the buttons. */
  ok?: string
  cancel?: string
  /** Pixels; as wide as its content otherwise. */
  width?: number
  /** Runs at OK, before the form closes. */
  check?: () => unknown
  /** As for dialogs. */
  typedOn?: 'kept'
}

export interface QuestionOptions {
  /** Pixels. */
  width?: number
  /** What is wrong with an answer; it is said below the field, and the question stays. */
  check?: (answer: string) => string | null | Promise<string | null>
}

/** Takes the cells that the mouse points at in place of the selection. */
export interface CellTarget {
  /** A cell is pressed; with Shift the rectangle goes on from the one pressed before. */
  pointStart(r: number, c: number, extending: boolean): void
  pointExtend(r: number, c: number): void
  pointEnd(): void
}
/** Takes them for a dialog, whose cells the grid frames. */
export interface CellPicker extends CellTarget {
  readonly range: SheetRect | null
}

interface OpenDialog {
  mask: HTMLElement
  box: HTMLElement
  footer: HTMLElement
  /** Whether keys go past it now. */
  rests(): boolean
  keys: AccessKeys
  close(result: null): void
}

const OK: DialogButton<never> = { label: 'OK', primary: true }
const TITLE = 'Quintabel'

/** Has a dialog box stand at a place on the page. */
const placeBox = (box: HTMLElement, x: number, y: number): void =>
  void Object.assign(box.style, { position: 'fixed', margin: '0', left: `${x}px`, top: `${y}px` })

/** A press and drag on the title bar moves the dialog box. */
function makeMovable(box: HTMLElement, bar: HTMLElement): void {
  bar.addEventListener('pointerdown', press => {
    if (press.target !== bar) return
    const { left, top } = box.getBoundingClientRect()
    const move = (event: PointerEvent): void => {
      placeBox(box, left + event.clientX - press.clientX, top + event.clientY - press.clientY)
    }
    followPress({ move })
  })
}

/** Pixels between a dialog and what it makes room for. */
const ASIDE = 8

/** Where the room for dialogs ends on the right: the lessons beside them stay on top. */
const endOfRoom = (): number => $('.besideSurface')?.getBoundingClientRect().left || innerWidth

/**
 * Moves a dialog box the least way off a place on the page, or to where it covers the least of it; whether it is free.
 */
function moveOff(box: HTMLElement, place: DOMRect): boolean {
  const { left, top, right, bottom, width, height } = box.getBoundingClientRect()
  if (left >= place.right || right <= place.left || top >= place.bottom || bottom <= place.top) return true
  const end = endOfRoom()
  const ways = [
    { x: left, y: place.top - ASIDE - height },
    { x: left, y: place.bottom + ASIDE },
    { x: place.left - ASIDE - width, y: top },
    { x: place.right + ASIDE, y: top },
  ]
  const spots = [end, innerWidth].flatMap(limit =>
    ways.map(({ x, y }) => {
      const spot = { x: clamp(x, 0, Math.max(0, limit - width)), y: clamp(y, 0, innerHeight - height) }
      const across = Math.min(spot.x + width, place.right) - Math.max(spot.x, place.left)
      const down = Math.min(spot.y + height, place.bottom) - Math.max(spot.y, place.top)
      const covered = Math.max(0, across) * Math.max(0, down)
      const hidden = Math.max(0, spot.x + width - end)
      return { ...spot, covered, hidden, way: Math.hypot(spot.x - left, spot.y - top) }
    }),
  )
  const [best] = spots.sort((a, b) => a.covered - b.covered || a.hidden - b.hidden || a.way - b.way)
  placeBox(box, best!.x, best!.y)
  return best!.covered === 0
}

const OPTIONS = 'select, [type=radio]'
const FIELDS = 'input:is([type=text], [type=number], [type=password], :not([type])), select, textarea'
function focusFirst(body: HTMLElement, footer: HTMLElement): void {
  const field =
    $$('[autofocus]', body).find(canFocus) ??
    $$(FIELDS, body).find(canFocus) ??
    $$('.primary', footer)[0] ??
    [...$$('button', body), ...$$('button', footer)].find(canFocus)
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
function takeKey(event: KeyboardEvent, { box, footer, keys, close }: OpenDialog): void {
  // A palette or a list that the dialog opened is on top of it.
  if (menuOpen() && event.key !== 'Escape') return
  event.stopImmediatePropagation()
  // Keys that an input method is using belong to it: its Enter accepts a word.
  if (event.isComposing || event.keyCode === 229 || keys.take(event)) return
  if (offerKey(event)) return
  if (event.key === 'Escape') {
    event.preventDefault()
    if (menuOpen()) closeMenus()
    else close(null)
    return
  }
  if (event.key === 'Tab') keepTabInside(event, box)
  if (event.ctrlKey && event.key.startsWith('Page')) stepPane(box, event.key === 'PageDown' ? 1 : -1)
  const at = document.activeElement
  if ((event.ctrlKey || event.metaKey) && event.key.toLowerCase() === 'a' && !at?.matches(FIELDS)) {
    // Where nothing is typed, the browser would select the window behind, too.
    event.preventDefault()
    for (const text of $$('.dialogMessage', box)) getSelection()?.selectAllChildren(text)
  }
  // In a box of several lines Enter begins a new one; with Ctrl it ends the text.
  const typing = at instanceof HTMLTextAreaElement ? !event.ctrlKey : at instanceof HTMLButtonElement
  const primary = $$('.primary', footer)[0]
  if (event.key !== 'Enter' || event.shiftKey || typing || !primary) return
  event.preventDefault()
  primary.click()
}

const OWN_MISTAKES = [TypeError, RangeError, ReferenceError]
const UNFINISHED = 'Something went wrong in Quintabel, and the command was not finished.'

const message = (text: string): HTMLElement => el('div', { class: 'dialogMessage' }, text)

/** How screen readers take a dialog: they read the text of a message out when it opens. */
function spokenAs(body: HTMLElement): { role: string; 'aria-describedby'?: string } {
  if (!body.matches('.dialogMessage')) return { role: 'dialog' }
  body.id ||= `message${crypto.randomUUID()}`
  return { role: 'alertdialog', 'aria-describedby': body.id }
}

const KEPT = 'What you go on typing is entered after this message.'
const REFUSED = 'What you go on typing is not entered.'

/** Keeps what is typed by a user who has not seen a message yet, and says there what becomes of it. */
function keepTyped(event: KeyboardEvent, { box, footer }: OpenDialog, outcome: string): void {
  keepKey(event)
  if (box.classList.contains('interrupting')) return
  box.classList.add('interrupting')
  footer.before(el('p', { class: 'muted', role: 'status' }, outcome))
}

const PRESSES = ['mousedown', 'mouseup', 'click', 'dblclick'] as const

/**
 * Notes which cells are pressed behind a message. What is returned is called when something is typed for them: they are
 * pressed again before that. By itself such a press does nothing.
 */
function aimBehind({ grid, editor }: App, mask: HTMLElement): () => void {
  const presses: (() => void)[] = []
  for (const type of PRESSES) {
    mask.addEventListener(type, event => {
      const below = document.elementsFromPoint(event.clientX, event.clientY).find(element => !mask.contains(element))
      if (event.target !== mask || below !== grid.canvas) return
      presses.push(() => {
        // A text that stays in its cell to be corrected would only be refused once more.
        if (!editor.isRefused) doAgain(event, below)
      })
    })
  }
  return () => presses.splice(0).forEach(doAfterKeptKeys)
}

/** Whether the window behind a dialog can be used. */
const isModeless = ({ nomask, beside }: DialogOptions<never>): boolean => nomask === true || beside === true

/** The elements around the body of a dialog, which its title bar moves. */
function frameOf(
  title: string,
  body: HTMLElement,
  footer: HTMLElement,
  options: DialogOptions<never>,
  onClose: () => void,
): { mask: HTMLElement; box: HTMLElement } {
  const { width, beside } = options
  const modeless = isModeless(options)
  const bar = el('div', { class: 'dialogTitle' }, title, closeBox(onClose))
  const marks = { ...spokenAs(body), 'aria-label': title, 'aria-modal': modeless ? undefined : 'true' }
  // A press between its fields leaves the keys to a dialog that would lose them with the focus.
  const tabindex = beside ? -1 : undefined
  const style = width === undefined ? null : { width: `${width}px` }
  const box = el('div', { class: 'dialog', tabindex, ...marks, style }, bar, body, footer)
  makeMovable(box, bar)
  return { mask: el('div', { class: modeless ? 'dialogMask modeless' : 'dialogMask' }, box), box }
}

export class Dialogs {
  readonly app: App
  /** Open dialogs, the latest last. */
  private readonly stack: OpenDialog[] = []
  /** Takes the cells that are pointed at while a dialog is folded away. */
  picker: CellPicker | null = null

  constructor(app: App) {
    this.app = app
  }

  /** Whether a dialog is open; the window's own shortcuts rest meanwhile. */
  get anyOpen(): boolean {
    return this.stack.some(dialog => !dialog.rests())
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
    const below = this.stack.at(-1)
    const focused = document.activeElement
    const { promise, resolve: settle } = Promise.withResolvers<T | string | null>()
    const close = (result: T | string | null): void => {
      const at = this.stack.indexOf(open)
      if (at < 0) return
      this.stack.splice(at, 1)
      mask.remove()
      open.keys.hide()
      endKeys()
      if (options.typedOn === 'dropped') forgetKeptKeys()
      options.onClose?.(result)
      settle(result)
      this.returnFocus(below, focused)
      this.app.refreshUI()
      later?.()
    }
    const footer = footerOf(buttons, presser(close))
    const { mask, box } = frameOf(title, body, footer, options, () => close(null))
    const rests = (): boolean =>
      mask.hidden === true || (options.beside === true && !box.contains(document.activeElement))
    const open: OpenDialog = { mask, box, footer, rests, keys: new AccessKeys(box), close }
    const later = options.typedOn ? keepForLater(() => this.app.editor.leaveRefused()) : null
    const aim = later && aimBehind(this.app, mask)
    this.stack.push(open)
    byId('dialogs').append(mask)
    const endKeys = this.takeKeys(open, body, options, aim)
    return { close, promise, dlg: box, body }
  }

  /**
   * Gives a dialog the focus and its keys until what is returned is called. With `aim` it came while the user types:
   * that is called before what is typed on is kept.
   */
  private takeKeys(
    open: OpenDialog,
    body: HTMLElement,
    options: DialogOptions<never>,
    aim: (() => void) | null,
  ): () => void {
    const { mask, box, footer, rests } = open
    const isBeside = (event: KeyboardEvent): boolean => isModeless(options) && this.isEditing(event)
    let isFocused = false
    const takeFocus = (): void => {
      isFocused = true
      clearTimeout(opening)
      // A person who is in a field already keeps writing there.
      if (!box.contains(document.activeElement)) focusFirst(body, footer)
    }
    const onKey = (event: KeyboardEvent): void => {
      if (mask.hidden) return
      // What is typed right after the dialog came is meant for it, also where an entry behind it took the focus back.
      if ((!isFocused || this.isEditing(event)) && this.stack.at(-1) === open && !isBeside(event)) {
        takeFocus()
        // The browser has options chosen only by keys that it sent to them.
        if (event.isTrusted && event.target !== document.activeElement && document.activeElement?.matches(OPTIONS)) {
          event.preventDefault()
          event.stopImmediatePropagation()
          pressAgain(event, document)
          return
        }
      }
      if (options.beside && event.key === 'F6' && this.stack.at(-1) === open && !isBeside(event)) {
        event.preventDefault()
        event.stopImmediatePropagation()
        if (rests()) focusFirst(body, footer)
        else this.app.grid.canvas.focus()
        return
      }
      if (rests()) return
      if (this.stack.at(-1) !== open || isBeside(event) || areDialogsBusy()) return
      if (aim && isTypedOn(event)) {
        aim()
        keepTyped(event, open, options.typedOn === 'dropped' ? REFUSED : KEPT)
      } else takeKey(event, open)
    }
    addEventListener('keydown', onKey, true)
    const opening = setTimeout(takeFocus, 20)
    return () => removeEventListener('keydown', onKey, true)
  }

  /**
   * Gives the focus back when a dialog closes. A person who was writing in the dialog below goes on there. One that
   * stands beside the cells keeps the keys anyway.
   */
  private returnFocus(below: OpenDialog | undefined, focused: Element | null): void {
    const wasBelow = this.stack.at(-1) === below && below?.box.contains(focused)
    const place = focused?.matches(FIELDS) ? focused : below?.box.matches('[tabindex]') ? below.box : null
    if (wasBelow && place instanceof HTMLElement) place.focus({ preventScroll: true })
    else this.app.grid.canvas.focus()
  }

  /** Whether a key is pressed in the text of a cell, which can be edited beside a modeless dialog. */
  private isEditing({ target }: KeyboardEvent): boolean {
    const { editor } = this.app
    return editor.active && (target === editor.ta || target === editor.fx)
  }

  /**
   * Has notices, and dialogs that stand beside the cells, step off a place on the page, which is only asked for when
   * there are any; false when the dialogs find no other room.
   */
  uncover(placeOf: () => DOMRect): boolean {
    notices.uncover(placeOf)
    const boxes = this.stack.filter(({ mask }) => !mask.hidden && mask.classList.contains('modeless'))
    if (boxes.length === 0) return true
    const place = placeOf()
    return boxes.map(({ box }) => moveOff(box, place)).every(isFree => isFree)
  }

  /** Closes every open dialog without an answer. */
  closeAll(): void {
    for (const { close } of this.stack.toReversed()) close(null)
  }

  /** Hides the open dialogs while the user points at cells; what is returned shows them again. */
  fold(picker: CellPicker): () => void {
    const hidden = this.stack.map(({ mask }) => mask).filter(mask => !mask.hidden)
    for (const mask of hidden) mask.hidden = true
    const before = this.picker
    this.picker = picker
    return () => {
      for (const mask of hidden) mask.hidden = false
      this.picker = before
    }
  }

  /** Shows a message; resolves when it closes, with null when no button was pressed. */
  alert(text: string, title = TITLE): Promise<string | null> {
    return this.modal<string>(title, message(text), undefined, this.comesBetween()).promise
  }
  /** Says why nothing can be typed where the user has begun to: the rest of it must not close the message. */
  refuseTyping(text: string): void {
    this.modal(TITLE, message(text), undefined, { typedOn: 'dropped' })
  }
  /** How a message opens: one that comes while the user types must not take what is typed on. */
  comesBetween(): { typedOn?: 'kept' } {
    const { active, ta, fx } = this.app.editor
    return active || isNextEntryNear([ta, fx]) ? { typedOn: 'kept' } : {}
  }
  /** Tells of something that went wrong in a command, and leaves it in the log. */
  alertFailure(failure: unknown): void {
    console.error(failure)
    const text = messageOf(failure)
    // A mistake of the program itself speaks to its makers.
    const isOwn = OWN_MISTAKES.some(kind => failure instanceof kind)
    void this.alert(
      isOwn ? `${UNFINISHED}\n\nIf it happens again, tell support (Help > Contact Support): ${text}` : text,
    )
  }
  /** Has another program open an address, such as that of a new email; the user is told when there is none for it. */
  async openAddress(address: string): Promise<void> {
    await this.app.api.openExternal(address).catch(failure => this.alertFailure(failure))
  }
  /**
   * Shows a form that the caller built and reads afterwards; true only for its OK button. A check that returns
   * false, as `complain` does, keeps the form open.
   */
  async form(title: string, body: HTMLElement, options: FormOptions = {}): Promise<boolean> {
    const { ok = 'OK', cancel = 'Cancel', check, ...look } = options
    const run = async (): Promise<boolean | undefined> => ((await check?.()) === false ? false : undefined)
    const buttons = [
      { label: ok, primary: true, value: true, run },
      { label: cancel, value: false },
    ]
    return (await this.modal<boolean>(title, body, buttons, look).promise) === true
  }
  /** Asks; true only for the OK button. */
  confirm(text: string, title = TITLE, ok = 'OK'): Promise<boolean> {
    return this.form(title, message(text), { ok, ...this.comesBetween() })
  }
  /** Asks with one button per label; Enter chooses the first or `usual`. Null when closed without an answer. */
  async choice<L extends string>(
    text: string,
    labels: readonly L[],
    title = TITLE,
    usual: L | undefined = labels[0],
  ): Promise<L | null> {
    const buttons = labels.map(label => ({ label, primary: label === usual, value: label }))
    const answer = await this.modal(title, message(text), buttons, this.comesBetween()).promise
    return labels.find(label => label === answer) ?? null
  }
  /** Asks for a text; null when cancelled. */
  prompt(
    title: string,
    label: string,
    value = '',
    options: QuestionOptions & { multiline?: boolean; onOpen?: (field: HTMLElement & { value: string }) => void } = {},
  ): Promise<string | null> {
    const field = options.multiline ? el('textarea', { rows: 6, class: 'promptText' }) : inp(value)
    if (options.multiline) field.value = value
    if (!label) field.ariaLabel = title
    options.onOpen?.(field)
    return this.ask(title, [label && labelOf(field, label), field], field, { width: 380, ...options })
  }
  /** Asks for a password, with an optional note below it; null when cancelled. */
  password(title: string, label: string, options: QuestionOptions & { note?: string } = {}): Promise<string | null> {
    const field = inp('', { type: 'password', autocomplete: 'off' })
    const note = options.note && remark(options.note)
    return this.ask(title, [labelOf(field, label), field, note], field, { width: 320, ...options })
  }
  private async ask(
    title: string,
    children: Child[],
    field: HTMLInputElement | HTMLTextAreaElement,
    { width, check }: QuestionOptions,
  ): Promise<string | null> {
    const complaintOf = async (): Promise<boolean> => {
      const complaint = await check?.(textIn(field))
      return complaint ? complain(field, complaint) : true
    }
    const isAnswered = await this.form(title, stack(...children), { ...(width && { width }), check: complaintOf })
    return isAnswered ? textIn(field) : null
  }

  /** The current range as dialogs show it, such as $B$2:$D$9. */
  selText(): string {
    return absoluteText(this.app.range)
  }
}
