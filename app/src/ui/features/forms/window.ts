// The window of a user form: its controls in their frames and pages, the order of the Tab key, the buttons that Enter
// and Escape press, and the events of all that.
import { isSameName } from '../../../engine/core/index.ts'
import { XReturned } from '../../../engine/macros/objects/forms/returned.ts'
import type { FormControlState } from '../../../engine/macros/objects/forms/state.ts'
import type { XUserForm } from '../../../engine/macros/objects/forms/user-form.ts'
import type { App } from '../../app.ts'
import { restCovers } from '../../widgets/busy.ts'
import { closeBox } from '../../widgets/buttons.ts'
import { keepTabInside } from '../../widgets/focus.ts'
import { byId, el, menuOpen } from '../../widgets/index.ts'
import { followPress } from '../../widgets/press.ts'
import { lowerSurfaces } from '../../widgets/surface.ts'
import { type ControlView, letters, makeControl } from './controls.ts'
import { ROLES, type Role } from './design.ts'
import { fireFormEvent } from './events.ts'

/** Where the focus may go while a form waits for an answer. */
const ABOVE = '#dialogs, .menu, .cover, .surfaceBack.raised, .formBack'

/** Pixels of a dragged window that stay in sight. */
const GRIP = 40

/** Orders of controls: that of the Tab key, and from the lowest to the highest. */
const byTab = (a: FormControlState, b: FormControlState): number => a.tab - b.tab
const AS_MADE = (): number => 0

/** Open windows, the latest last. */
const windows: FormWindow[] = []

export class FormWindow {
  readonly app: App
  readonly form: XUserForm
  /** Controls with changes that their form wasn't told of as a whole. */
  readonly edited = new Set<FormControlState>()
  private readonly back: HTMLElement
  private readonly box: HTMLElement
  private readonly title = el('span', { class: 'formName' })
  private readonly body = el('div', { class: 'formBody' })
  private views = new Map<FormControlState, ControlView>()
  private active: FormControlState | null = null
  /** Where the focus goes, while the control before may still refuse. */
  private next: FormControlState | null = null
  private moving: Promise<void> = Promise.resolve()
  private isPaintPlanned = false
  private isMoved = false
  private readonly waiting: (() => void)[] = []
  private uncover: (() => void) | null = null

  constructor(app: App, form: XUserForm, onClose: () => void) {
    this.app = app
    this.form = form
    const bar = el('header', { class: 'formTitle' }, this.title, closeBox(onClose))
    this.box = el(
      'section',
      { class: 'userForm', role: 'dialog', tabindex: -1 },
      bar,
      el('div', { class: 'formRoom' }, this.body),
    )
    this.back = el('div', { class: 'formBack' }, this.box)
    bar.addEventListener('pointerdown', event => this.drag(event))
    // A press on the title or beside the controls leaves the focus with its control, also where the form won't close.
    this.box.addEventListener('mousedown', event => {
      if (event.target === this.body || bar.contains(event.target as Node)) event.preventDefault()
    })
    this.box.addEventListener('focusin', event => this.onFocus(event))
    this.box.addEventListener('keydown', event => this.onKey(event))
    this.box.addEventListener('keyup', event => this.keyEvent('KeyUp', event))
    this.box.addEventListener('keypress', event => this.onCharacter(event))
    this.body.addEventListener('click', ({ target }) => {
      if (target === this.body) this.fireForm('Click')
    })
  }

  // ---- opening and closing ----

  /** Shows the window; resolves when it closes. */
  async show(modal: boolean): Promise<void> {
    const isNew = !this.back.isConnected
    this.back.classList.toggle('modal', modal)
    this.box.ariaModal = String(modal)
    if (modal) this.uncover ??= restCovers()
    if (isNew) {
      windows.push(this)
      byId('dialogs').before(this.back)
      if (modal) lowerSurfaces()
      addEventListener('focusin', this.onFocusElsewhere)
    }
    this.paint()
    if (isNew) {
      this.place()
      const { active, loaded } = this.form
      this.focusOn(loaded.controls.get(active) ?? this.order().find(c => this.canEnter(c) && c.tabStop))
    }
    const { promise, resolve } = Promise.withResolvers<void>()
    this.waiting.push(resolve)
    await promise
  }
  close(): void {
    if (!this.back.isConnected) return
    windows.splice(windows.indexOf(this), 1)
    removeEventListener('focusin', this.onFocusElsewhere)
    this.back.remove()
    this.uncover?.()
    this.uncover = null
    for (const resolve of this.waiting.splice(0)) resolve()
    const below = windows.at(-1)
    if (below) below.focusOn(below.active)
    else if (document.activeElement === document.body) this.app.grid.canvas.focus()
  }
  private place(): void {
    const { startUpPosition, left, top } = this.form.loaded
    if (startUpPosition !== 0) return
    const { offsetWidth: width, offsetHeight: height } = this.box
    // The whole form is in sight, on smaller screens, too.
    this.moveTo(`clamp(0px, ${left}px, 100vw - ${width}px)`, `clamp(0px, ${top}px, 100vh - ${height}px)`)
  }
  private moveTo(left: string, top: string): void {
    Object.assign(this.box.style, { position: 'absolute', left, top })
  }
  private drag(press: PointerEvent): void {
    if (press.target instanceof Element && press.target.closest('button')) return
    const { left, top, width } = this.box.getBoundingClientRect()
    const move = (event: PointerEvent): void => {
      this.isMoved = true
      const x = left + event.clientX - press.clientX
      const y = top + event.clientY - press.clientY
      // Enough of the title stays in the window to drag it back.
      this.moveTo(`clamp(${GRIP - width}px, ${x}px, 100vw - ${GRIP}px)`, `clamp(0px, ${y}px, 100vh - ${GRIP}px)`)
    }
    followPress({ move })
  }

  // ---- painting ----

  /** Brings the window up to date once all that changes now has changed. */
  repaint(): void {
    if (this.isPaintPlanned) return
    this.isPaintPlanned = true
    setTimeout(() => {
      this.isPaintPlanned = false
      if (this.back.isConnected && this.form.state) this.paint()
    }, 0)
  }
  private paint(): void {
    const { caption, width, height, backColor, controls } = this.form.loaded
    this.title.textContent = caption
    this.box.ariaLabel = caption
    Object.assign(this.body.style, { width: `${width}px`, height: `${height}px`, background: backColor ?? '' })
    if (this.views.size !== controls.size || [...controls.values()].some(c => !this.views.has(c))) {
      this.views = new Map([...controls.values()].map(c => [c, makeControl(this, c)]))
    }
    for (const [i, c] of this.order(AS_MADE).entries()) this.paintControl(c, i)
    // The Tab key follows the order of the elements.
    const order = this.order().map(c => this.views.get(c)!.element)
    if (order.some((element, i) => this.body.children[i] !== element)) this.body.replaceChildren(...order)
    if (!this.isMoved) this.place()
  }
  private paintControl(c: FormControlState, i: number): void {
    const view = this.views.get(c)!
    const { element, input } = view
    element.classList.add('formControl')
    element.hidden = !this.isVisible(c)
    element.title = c.tip
    Object.assign(element.style, {
      left: `${c.left}px`,
      top: `${c.top}px`,
      width: `${c.width}px`,
      height: `${c.height}px`,
      zIndex: String(i + 1),
      color: c.foreColor ?? '',
      background: c.backColor ?? '',
      ...letters(c.font, c.align),
    })
    const isEnabled = this.isEnabled(c)
    element.classList.toggle('disabled', !isEnabled)
    if (input && 'disabled' in input) input.disabled = !isEnabled
    if (input && c.type !== 'multipage') input.tabIndex = c.tabStop && isEnabled ? 0 : -1
    view.update()
  }
  /** Controls in the order of the Tab key, or in another one: those in a frame follow it. */
  private order(compare = byTab, inside = ''): FormControlState[] {
    const { controls } = this.form.loaded
    const own = [...controls.values()].filter(({ frame }) => {
      const low = frame.toLowerCase()
      return inside === '' ? !controls.has(low) : low === inside
    })
    return own.sort(compare).flatMap(c => [c, ...this.order(compare, c.name.toLowerCase())])
  }
  private around(c: FormControlState): FormControlState | undefined {
    return c.frame ? this.form.loaded.controls.get(c.frame.toLowerCase()) : undefined
  }
  private isVisible(c: FormControlState): boolean {
    const around = this.around(c)
    if (!c.visible) return false
    if (!around) return true
    if (around.type === 'multipage') {
      const pages = [...this.form.loaded.controls.values()].filter(other => this.around(other) === around)
      if (pages.indexOf(c) !== around.value) return false
    }
    return this.isVisible(around)
  }
  private isEnabled(c: FormControlState): boolean {
    const around = this.around(c)
    return c.enabled && (!around || this.isEnabled(around))
  }
  private canEnter(c: FormControlState): boolean {
    return this.views.get(c)?.input !== null && this.isVisible(c) && this.isEnabled(c)
  }

  // ---- the buttons of Enter and Escape ----

  private roleOf(role: Role): FormControlState | undefined {
    const { loaded } = this.form
    const name = loaded[role]
    const controls = [...loaded.controls.values()]
    if (name !== null) return controls.find(c => isSameName(c.name, name))
    return controls.find(c => c.type === 'commandbutton' && ROLES[role].test(c.caption))
  }
  get defaultButton(): FormControlState | undefined {
    return this.roleOf('defaultButton')
  }
  /** Presses a button as the mouse would: the focus goes there. */
  private pressButton(c: FormControlState | undefined): boolean {
    const input = c && this.canEnter(c) ? this.views.get(c)?.input : null
    if (!input) return false
    input.focus()
    input.click()
    return true
  }

  // ---- events ----

  /** Whether nothing lies above the form that its code may have opened. */
  get isOnTop(): boolean {
    return windows.at(-1) === this && !this.app.dialogs.anyOpen && !document.querySelector('.surfaceBack.raised')
  }
  /** Runs event procedures of a control, one after the other; resolves when they are over. */
  fire(c: FormControlState, ...events: readonly string[]): Promise<unknown> {
    const runs = events.flatMap(event =>
      this.back.isConnected && this.form.state ? fireFormEvent(this.app, this.form, `${c.name}_${event}`).done : [],
    )
    return Promise.all(runs)
  }
  private fireForm(event: string): void {
    fireFormEvent(this.app, this.form, `UserForm_${event}`)
  }
  /** Runs one that may refuse; resolves with whether it did. */
  async cancelable(c: FormControlState, event: string): Promise<boolean> {
    const cancel = new XReturned(false)
    const run = fireFormEvent(this.app, this.form, `${c.name}_${event}`, [cancel])
    if (!run.isOver) await run.done
    return cancel.number !== 0
  }

  private onFocus({ target }: FocusEvent): void {
    if (target === this.box && this.active) this.focusOn(this.active)
    const c = target instanceof Node ? this.controlAt(target) : null
    if (!c || c === this.active || c === this.next) return
    this.next = c
    this.moving = this.move(c)
  }
  private controlAt(node: Node): FormControlState | null {
    for (const [c, { element }] of this.views) if (element.contains(node)) return c
    return null
  }
  /** Lets the focus go from one control to another, unless the first one refuses. */
  private async move(to: FormControlState): Promise<void> {
    const from = this.active
    const isRefused = from !== null && this.form.state !== null && (await this.refusesToLeave(from))
    this.next = null
    if (isRefused) {
      this.focusOn(from)
      return
    }
    if (!this.form.isLoaded) return
    this.active = to
    this.form.active = to.name.toLowerCase()
    this.fire(to, 'Enter')
  }
  private async refusesToLeave(c: FormControlState): Promise<boolean> {
    if (this.edited.has(c)) {
      if (await this.cancelable(c, 'BeforeUpdate')) return true
      this.edited.delete(c)
      this.fire(c, 'AfterUpdate')
    }
    return this.cancelable(c, 'Exit')
  }
  /** Resolves with whether a control that was pressed has the focus. */
  async whenEntered(c: FormControlState): Promise<boolean> {
    const view = this.views.get(c)
    if (view && !view.element.contains(document.activeElement)) this.focusOn(c)
    await this.moving
    return this.back.isConnected && this.active === c && this.isEnabled(c)
  }

  /** Gives a control the focus; with `marks`, its text is marked as the state says. */
  focusOn(c: FormControlState | null | undefined, marks = false): void {
    const input = c ? this.views.get(c)?.input : null
    const target = input?.matches('[role=tablist]') ? input.querySelector<HTMLElement>('[aria-selected=true]') : input
    ;(target ?? this.box).focus({ preventScroll: true })
    target?.scrollIntoView({ block: 'nearest', inline: 'nearest' })
    const isText = target instanceof HTMLInputElement || target instanceof HTMLTextAreaElement
    if (c && marks && isText) target.setSelectionRange(c.selStart, c.selStart + c.selLength)
  }
  private readonly onFocusElsewhere = ({ target }: FocusEvent): void => {
    const isAbove = target instanceof Element && target.closest(ABOVE) !== null
    if (!isAbove && this.back.classList.contains('modal') && windows.at(-1) === this) this.focusOn(this.active)
  }

  // ---- keys ----

  private procedureFor(event: string): string | null {
    const name = `${this.active ? this.active.name : 'UserForm'}_${event}`
    return this.form.handlersOf(name).length > 0 ? name : null
  }
  /** Tells of a key; true when the procedure has dropped it. */
  private keyEvent(name: 'KeyDown' | 'KeyUp', event: KeyboardEvent): boolean {
    const procedure = this.procedureFor(name)
    if (!procedure || event.isComposing) return false
    const code = new XReturned(event.keyCode)
    const held = Number(event.shiftKey) + 2 * Number(event.ctrlKey) + 4 * Number(event.altKey)
    fireFormEvent(this.app, this.form, procedure, [code, held])
    return code.number === 0
  }
  /** Tells of a character; the procedure may drop it or put another in its place. */
  private onCharacter(event: KeyboardEvent): void {
    const procedure = event.key.length === 1 && !event.ctrlKey && !event.metaKey ? this.procedureFor('KeyPress') : null
    if (!procedure) return
    const typed = event.key.codePointAt(0) ?? 0
    const character = new XReturned(typed)
    const run = fireFormEvent(this.app, this.form, procedure, [character])
    const insert = (): void => {
      if (character.number > 0) document.execCommand('insertText', false, String.fromCodePoint(character.number))
    }
    if (run.isOver && character.number === typed) return
    event.preventDefault()
    if (run.isOver) insert()
    else void run.done.then(insert)
  }

  private onKey(event: KeyboardEvent): void {
    event.stopPropagation()
    if (event.isComposing || event.keyCode === 229 || menuOpen()) return
    const { key, target } = event
    if (this.keyEvent('KeyDown', event)) event.preventDefault()
    else if (event.defaultPrevented) return
    else if (key === 'Tab') keepTabInside(event, this.box)
    else if (key === 'Escape') {
      event.preventDefault()
      this.pressButton(this.roleOf('cancelButton'))
    } else if (key === 'Enter' && !(target instanceof HTMLButtonElement || target instanceof HTMLTextAreaElement)) {
      event.preventDefault()
      this.onEnter()
    }
  }
  private onEnter(): void {
    const procedure = this.procedureFor('KeyPress')
    if (procedure) fireFormEvent(this.app, this.form, procedure, [new XReturned(13)])
    if (!this.form.state || !this.back.isConnected || this.pressButton(this.defaultButton)) return
    const order = this.order().filter(c => c.tabStop && this.canEnter(c))
    const at = this.active ? order.indexOf(this.active) : -1
    this.focusOn(order[(at + 1) % order.length])
  }
}
