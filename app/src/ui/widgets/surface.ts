// A surface lies over the whole window for work that is not about cells: the query editor, the code editor.
// It has the keyboard to itself: shortcuts of the window rest, and whatever gives the focus to something behind
// it, as dialogs do when they close, finds it back where it was on the surface. Dialogs, menus and covers open
// above it.
//
//   const surface = new Surface(app, { name: 'qe', icon: 'queries', title, tools, left, body, right, onClose })
//   surface.open()
//
// Its owner decides what closing means: the close box and Escape only ask, `close` closes.
//
// The pane with lessons stays usable beside it: the pane says its width in the property --lesson-room of the page
// and lies above surfaces.
import type { App } from '../app.ts'
import { isBusy } from './busy.ts'
import { closeBox } from './buttons.ts'
import { keepTabInside, stepOn } from './focus.ts'
import { icon } from './icons/index.ts'
import { type Attributes, byId, type Child, closeMenus, el, leaveMenus, menuOpen } from './index.ts'
import { longBar } from './long-bar.ts'

export interface SurfaceParts {
  /** Class of the panel; the dimmed backdrop around it has the one that adds "-back". */
  name: string
  title: string
  /** Name of an icon. */
  icon: string
  /** What the close box says when the mouse rests on it. */
  closeTip?: string
  /** Buttons in the title bar, before the close box. */
  buttons?: Child
  /** Below the title: tabs, a toolbar. */
  tools?: Child
  /** Columns beside the middle, each as wide as its style says. */
  left?: Child
  body: Child
  right?: Child
  /** Pixels; the window's own width and height limit them. */
  maxWidth?: number
  /** The user wants to close it. */
  onClose: () => void
  /** Keys that nothing on the surface has taken; true for a press that this takes. */
  onKey?: (event: KeyboardEvent) => boolean
}

/** Open surfaces, the latest last. */
const stack: Surface[] = []

/** Whether a surface has the keyboard: the window's shortcuts rest meanwhile. */
export const isSurfaceOpen = (): boolean => document.getElementsByClassName('surfaceBack').length > 0

/** A form of a macro that waits for an answer: it lies above surfaces, except for one that was raised. */
const isFormWaiting = (): boolean => document.querySelector('.formBack.modal') !== null

/** Has forms that wait for an answer lie above all surfaces again, and gives them the keyboard. */
export function lowerSurfaces(): void {
  const raised = stack.filter(({ isRaised }) => isRaised)
  if (raised.length === 0) return
  for (const surface of raised) surface.isRaised = false
  if (isFormWaiting()) [...document.querySelectorAll<HTMLElement>('.formBack.modal > .userForm')].at(-1)?.focus()
}

/** Where the focus may go while a surface is open, beside the surface. */
const ABOVE = '#dialogs, .menu, .cover, .besideSurface'
const TEXTS = 'input, textarea, select'

/** A button of a surface's bars: an icon, a label, or both. */
export const tool = (name: string | null, label: string, onClick: () => void, attributes: Attributes = {}) =>
  el(
    'button',
    { type: 'button', class: 'tool', onClick, ...attributes },
    name && el('span', { class: 'toolIcon', html: icon(name) }),
    label,
  )

/** A thin line between the buttons of a bar. */
export const toolSeparator = (): HTMLElement => el('span', { class: 'toolSeparator', role: 'separator' })

export class Surface {
  /** The panel. */
  readonly element: HTMLElement
  private readonly app: App
  private readonly parts: SurfaceParts
  private readonly back: HTMLElement
  private readonly title: HTMLElement
  private readonly status: HTMLElement
  /** What had the focus last. */
  private focused: HTMLElement

  constructor(app: App, parts: SurfaceParts) {
    const { name, closeTip = 'Close', buttons, tools, left, body, right, maxWidth, onClose } = parts
    this.app = app
    this.parts = parts
    this.title = el('span', { class: 'surfaceName' })
    this.status = el('div', { class: 'surfaceStatus', role: 'status' })
    const column = (place: string, content: Child): Child => content && el('div', { class: place }, content)
    this.element = el(
      'section',
      {
        class: `surface ${name}`,
        role: 'dialog',
        'aria-modal': 'true',
        tabindex: -1,
        style: maxWidth === undefined ? null : { maxWidth: `${maxWidth}px` },
      },
      el(
        'header',
        { class: 'surfaceTitle' },
        el('span', { html: icon(parts.icon) }),
        this.title,
        buttons,
        closeBox(onClose, closeTip),
      ),
      tools && longBar(el('div', { class: 'surfaceTools' }, tools)),
      el(
        'div',
        { class: 'surfaceMain' },
        column('surfaceSide', left),
        el('div', { class: 'surfaceBody' }, body),
        column('surfaceSide', right),
      ),
      this.status,
    )
    this.back = el('div', { class: `surfaceBack ${name}-back` }, this.element)
    this.focused = this.element
    this.setTitle(parts.title)
    this.element.addEventListener('keydown', event => this.take(event))
    this.back.addEventListener('mousedown', event => {
      if (event.target === this.back) event.preventDefault()
    })
  }

  get isOpen(): boolean {
    return this.back.isConnected
  }
  /** Whether it lies above forms that wait for an answer. */
  get isRaised(): boolean {
    return this.back.classList.contains('raised')
  }
  set isRaised(isRaised: boolean) {
    this.back.classList.toggle('raised', isRaised)
  }
  private get isCovered(): boolean {
    return !this.isRaised && isFormWaiting()
  }
  setTitle(text: string): void {
    this.title.textContent = text
    this.element.ariaLabel = text
  }
  /** Shows a text in the status line, plain or in the colour of what went wrong or well. */
  setStatus(text: string, kind: 'plain' | 'bad' | 'good' = 'plain'): void {
    this.status.textContent = text
    this.status.dataset['kind'] = kind
  }

  /** Shows the surface and gives it the keyboard. An open edit of a cell is the caller's to store before. */
  open(): void {
    if (this.isOpen) return
    closeMenus()
    stack.push(this)
    byId('dialogs').before(this.back)
    addEventListener('keydown', this.onLostKey, true)
    addEventListener('focusin', this.onFocus)
    this.focus()
  }
  /** Takes the surface off the screen; the cells, or the surface below, have the keyboard again. */
  close(): void {
    if (!this.isOpen) return
    closeMenus()
    stack.splice(stack.indexOf(this), 1)
    removeEventListener('keydown', this.onLostKey, true)
    removeEventListener('focusin', this.onFocus)
    this.back.remove()
    const below = stack.at(-1)
    if (below) below.focus()
    else this.app.grid.canvas.focus()
    this.app.refreshUI()
  }
  /** Gives the focus to what had it last on the surface. */
  focus(): void {
    const { focused, element } = this
    const isThere = element.contains(focused) && focused.checkVisibility()
    ;(isThere ? focused : element).focus({ preventScroll: true })
  }

  private readonly onFocus = ({ target }: FocusEvent): void => {
    if (stack.at(-1) !== this || this.isCovered || !(target instanceof HTMLElement)) return
    if (this.element.contains(target)) this.focused = target
    else if (!target.closest(ABOVE)) this.focus()
  }

  /** Keys that don't come by the panel: those of a menu above it, and those pressed when what had the focus is gone. */
  private readonly onLostKey = (event: KeyboardEvent): void => {
    if (stack.at(-1) !== this || this.isCovered || this.app.dialogs.anyOpen || isBusy()) return
    if (menuOpen()) {
      if (event.key !== 'Escape') return
      event.preventDefault()
      event.stopPropagation()
      leaveMenus()
    } else if (event.target === document.body) {
      this.focus()
      this.take(event)
    }
  }

  private take(event: KeyboardEvent): void {
    event.stopPropagation()
    if (event.isComposing || event.keyCode === 229) return
    const { target, key } = event
    if (this.parts.onKey?.(event)) event.preventDefault()
    else if (key === 'Tab' && !event.defaultPrevented) keepTabInside(event, this.element)
    // Out of code as well, where Tab indents.
    else if (key === 'F6') stepOn(event, this.element)
    else if (key === 'Escape' && !event.defaultPrevented) {
      event.preventDefault()
      if (!(target instanceof Element && target.matches(TEXTS))) this.parts.onClose()
    }
  }
}
