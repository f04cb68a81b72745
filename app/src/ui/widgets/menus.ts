// Popup menus. Open menus form a stack, each submenu above the menu it came from. They have the keyboard while
// they are open and give it back before anything runs: a command finds the focus where the user left it.

import { $, $$, el, esc } from './elements.ts'
import { icon } from './icons/index.ts'

/** An entry of a popup menu: a separator, a caption, a ready-made element or a command. */
export interface MenuItem {
  sep?: boolean
  header?: string
  node?: HTMLElement
  label?: string
  /** Markup shown instead of the label. */
  html?: string
  /** Name of an icon. */
  icon?: string
  /** The shortcut as shown. */
  kbd?: string | undefined
  checked?: boolean
  disabled?: boolean
  /** A submenu; an operation is asked again each time the submenu opens. */
  sub?: MenuItems | (() => MenuItems)
  /** Runs after every menu has closed. */
  run?: () => void
}
/** Entries of a menu; empty ones are skipped. */
export type MenuItems = readonly (MenuItem | null | undefined | false)[]

export interface MenuOptions {
  /** Nesting level, 0 for a menu that stands for itself. */
  level?: number
  /** Pixels. */
  minWidth?: number
  /** Left edge of the row that opened a submenu. */
  parentLeft?: number
  /** What screen readers call the menu. */
  label?: string | null
  /** Label of the choice that the keyboard begins at. */
  startAt?: string | undefined
  /** The field that is marked as expanded while the menu is open. */
  expands?: HTMLElement
  /** Takes a text that is typed and begins no name, once the menu has closed. */
  onOther?: (text: string) => void
  /** Goes on as Tab does without the menu, which takes the choice that keys have led to. */
  onTab?: (isBack: boolean) => void
}

/** Pixels kept free between a menu and the window's edges. */
const MARGIN = 4

/** Open menus, the outermost first. */
export const openMenus: HTMLElement[] = []
export const menuOpen = (): boolean => openMenus.length > 0

/** What had the keyboard before the first menu opened. */
let opener: HTMLElement | null = null

/** Says who gets the keyboard after a choice from a menu. The window sends it on from its buttons to the cells. */
export const choiceMade = { focusOn: (opener: HTMLElement): HTMLElement => opener }

/** The field whose list is open. */
const expanded: { field: HTMLElement | undefined } = { field: undefined }

/** The row whose submenu is open. */
const expandedRow = (menu: HTMLElement | undefined): HTMLElement | null =>
  menu ? $('.menuRow[aria-expanded="true"]', menu) : null

/** Closes menus and tells whether the keyboard was in one of them. */
function removeMenus(level: number): boolean {
  const closing = openMenus.splice(level)
  const hadFocus = closing.some(menu => menu.contains(document.activeElement))
  for (const menu of closing) menu.remove()
  if (level === 0 && expanded.field) {
    expanded.field.ariaExpanded = 'false'
    expanded.field.removeAttribute('aria-controls')
    expanded.field = undefined
  }
  if (!menuOpen()) stopWatching()
  return hadFocus
}

/** Closes the open menus from a nesting level on, before what was chosen is done. */
export function closeMenus(level = 0): void {
  const row = expandedRow(openMenus[level - 1])
  const hadFocus = removeMenus(level)
  if (row) row.ariaExpanded = 'false'
  const next = row ?? (opener && choiceMade.focusOn(opener))
  if (hadFocus) next?.focus({ preventScroll: true })
}

/** Closes all menus without a choice; the keyboard goes back to where it was. */
export function leaveMenus(): void {
  if (removeMenus(0)) opener?.focus({ preventScroll: true })
}

/** Opens a popup menu at a point of the window; a single element is the whole menu. */
export function showMenu(items: MenuItems | HTMLElement, x: number, y: number, options: MenuOptions = {}): HTMLElement {
  const { level = 0, minWidth = 200, label } = options
  if (level > 0) closeMenus(level)
  else leaveMenus()
  const menu = el('div', {
    class: 'menu',
    role: 'menu',
    tabindex: -1,
    'aria-label': label,
    onMousedown: keepFocus,
    onMousemove: (event: MouseEvent) => pointAt(event, level),
    onContextmenu: preventDefault,
  })
  menu.style.minWidth = `${minWidth}px`
  menu.append(...(items instanceof HTMLElement ? [items] : items.flatMap(item => (item ? menuEntry(item, level) : []))))
  for (const row of $$('.menuRow', menu)) row.tabIndex = -1
  // One with fields is a small dialog to screen readers; in others, whatever can be pressed is a choice.
  if ($(':is(input, select, textarea):not([aria-hidden])', menu)) markAsForm(menu)
  else for (const button of $$('button:not([role])', menu)) button.role = 'menuitem'
  document.body.append(menu)
  openMenus.push(menu)
  place(menu, x, y, level > 0 ? options.parentLeft : undefined)
  if (level === 0) {
    takeFocus(menu, options.startAt)
    Object.assign(typed, { onOther: options.onOther, onTab: options.onTab, isLed: false })
    const { expands } = options
    if (expands) {
      menu.id = 'openList'
      expands.ariaExpanded = 'true'
      expands.setAttribute('aria-controls', menu.id)
      expanded.field = expands
    }
  }
  watch()
  return menu
}

/** In a dialog, rows are buttons and boxes to tick. */
function markAsForm(menu: HTMLElement): void {
  menu.role = 'dialog'
  menu.ariaLabel ??= 'Options'
  for (const row of $$('[role=menuitem]', menu)) row.role = 'button'
  for (const row of $$('[role=menuitemcheckbox]', menu)) row.role = 'checkbox'
}

/** Entries that a menu shows at once; more would take long. */
const PAGE = 2000

/**
 * Opens a menu of any number of entries with the part around one of them, -1 for the first. Its ends lead on to the
 * rest.
 */
export function showLongMenu(
  { length, at }: { length: number; at(i: number): MenuItem },
  around: number,
  x: number,
  y: number,
  options: MenuOptions = {},
): void {
  const place = Math.max(0, Math.min(around, length - 1))
  const first = place - (place % PAGE)
  const end = Math.min(length, first + PAGE)
  const more = (count: number, to: number): MenuItem | false =>
    count > 0 && {
      label: `and ${count.toLocaleString('en-US')} more`,
      run: () => showLongMenu({ length, at }, to, x, y, options),
    }
  const items = Array.from({ length: end - first }, (_, i) => at(first + i))
  const menu = showMenu([more(first, first - 1), ...items, more(length - end, end)], x, y, options)
  $('[aria-checked=true]', menu)?.scrollIntoView({ block: 'nearest' })
}

/** The element below which a menu is open, and the one whose menu has been closed by the press that is going on. */
const below: { open: HTMLElement | null; closed: HTMLElement | null } = { open: null, closed: null }

/**
 * Opens a menu right below the element that was pressed for it; pressed again, it closes the menu. Without an element
 * on screen the menu opens below the ribbon, `x` pixels from the left.
 */
export function showMenuBelow(
  items: MenuItems | HTMLElement,
  anchor: HTMLElement | null,
  { x = 200, ...options }: MenuOptions & { x?: number } = {},
): void {
  if (anchor && anchor === below.closed) return
  const { left, bottom } = anchor?.getClientRects()[0] ?? { left: x, bottom: 160 }
  const named = anchor && (anchor.ariaLabel ? anchor : $('[aria-label]', anchor))
  showMenu(items, left, bottom + 1, { label: named?.ariaLabel ?? null, ...options })
  below.open = anchor
}

/** A menu that is opened with a key on a button or in a box begins at its first choice, unless it names one. */
function takeFocus(menu: HTMLElement, startAt?: string): void {
  const { activeElement } = document
  opener = activeElement instanceof HTMLElement ? activeElement : null
  typed.text = ''
  below.open = null
  const byKey = opener?.matches(':is(button, input):focus-visible')
  const first = byKey ? $(CHOICES, menu) : null
  const start = startAt ? $$(CHOICES, menu).find(choice => nameOf(choice) === startAt) : undefined
  if (start) goTo(start)
  else (first ?? menu).focus({ preventScroll: true })
}

function place(menu: HTMLElement, x: number, y: number, parentLeft: number | undefined): void {
  const { width, height } = menu.getBoundingClientRect()
  if (x + width > innerWidth - MARGIN) {
    x = Math.max(MARGIN, parentLeft === undefined ? innerWidth - width - MARGIN : parentLeft - width + 2)
  }
  if (y + height > innerHeight - MARGIN) y = Math.max(MARGIN, innerHeight - height - MARGIN)
  Object.assign(menu.style, { left: `${x}px`, top: `${y}px` })
}

// ---- entries ----

/** What the rows of open menus do when they are pointed at. */
const submenus = new WeakMap<Element, () => void>()

function menuEntry(item: MenuItem, level: number): HTMLElement {
  if (item.sep) return el('div', { class: 'menuSeparator', role: 'separator' })
  if (item.header !== undefined) return el('div', { class: 'menuHeader' }, item.header)
  return item.node ?? commandRow(item, level)
}

function commandRow(item: MenuItem, level: number): HTMLElement {
  const { sub, disabled } = item
  const mark = item.checked ? '✓' : item.icon ? icon(item.icon) : ''
  const row = el(
    'div',
    {
      class: 'menuRow',
      role: item.checked === undefined ? 'menuitem' : 'menuitemcheckbox',
      'aria-checked': item.checked === undefined ? null : String(item.checked),
      'aria-disabled': disabled && 'true',
      'aria-haspopup': sub && 'menu',
      'aria-expanded': sub && 'false',
      onClick: (event: MouseEvent) => {
        event.stopPropagation()
        if (disabled || sub) return
        closeMenus()
        item.run?.()
      },
    },
    el('span', { class: 'menuMark', 'aria-hidden': 'true', html: mark }),
    el('span', { class: 'menuLabel', html: item.html ?? esc(item.label) }),
    item.kbd && el('span', { class: 'menuKeys' }, item.kbd),
    sub && el('span', { class: 'menuArrow', html: icon('chevRight', 'sub') }),
  )
  if (sub && !disabled) {
    submenus.set(row, () => {
      const { left, right, top } = row.getBoundingClientRect()
      const options = { level: level + 1, parentLeft: left, label: nameOf(row) }
      showMenu(typeof sub === 'function' ? sub() : sub, right - 2, top - 4, options)
      row.ariaExpanded = 'true'
    })
  }
  return row
}

/**
 * Goes to the choice under the mouse and shows the submenu it has; submenus of other rows close. A mouse that rests
 * while menus open or scroll below it changes nothing.
 */
function pointAt({ target }: MouseEvent, level: number): void {
  const choice = target instanceof Element ? target.closest<HTMLElement>('.menuRow, button') : null
  if (!choice || choice.ariaExpanded === 'true' || (choice.matches(':focus') && !submenus.has(choice))) return
  closeMenus(level + 1)
  // Typing in a menu is not interrupted.
  if (!document.activeElement?.matches(TEXTS)) choice.focus({ preventScroll: true })
  submenus.get(choice)?.()
}

// ---- mouse and keyboard outside the rows ----

const TEXTS = '.menu :is(input, textarea)'
const FIELDS = 'input, select, textarea, label, [contenteditable]'
const preventDefault = (event: Event): void => event.preventDefault()

/** A press inside a menu leaves the keyboard focus alone, except on fields to type in. */
function keepFocus(event: MouseEvent): void {
  if (!(event.target instanceof Element && event.target.closest(FIELDS))) event.preventDefault()
}

const inMenu = (target: EventTarget | null): boolean =>
  target instanceof Node && openMenus.some(menu => menu.contains(target))

function pressOutside(event: MouseEvent): void {
  if (inMenu(event.target)) return
  below.closed = event.target instanceof Node && below.open?.contains(event.target) ? below.open : null
  const forget = (): void => {
    below.closed = null
  }
  addEventListener('click', forget, { once: true })
  addEventListener('mousedown', forget, { once: true, capture: true })
  leaveMenus()
}

/** Takes what is pressed from now on. The press that opened the menu has passed the window already. */
function watch(): void {
  addEventListener('mousedown', pressOutside, true)
  document.addEventListener('keydown', onKey, true)
}
function stopWatching(): void {
  removeEventListener('mousedown', pressOutside, true)
  document.removeEventListener('keydown', onKey, true)
}

/** What can be chosen in a menu: its rows, the colours or samples in a palette, and its fields. */
const CHOICES = '.menuRow:not([aria-disabled]), button:not(:disabled), input'

/** Nesting level of the menu that has the keyboard; of the last one when none has. */
function levelOfFocus(): number {
  const level = openMenus.findIndex(menu => menu.contains(document.activeElement))
  return level < 0 ? openMenus.length - 1 : level
}
const choices = (): HTMLElement[] => $$(CHOICES, openMenus[levelOfFocus()])
/** The choice that has the keyboard; it may be a disabled one that the mouse points at. */
const current = (): HTMLElement | null => $(':is(.menuRow, button, input):focus', openMenus[levelOfFocus()])

function goTo(next: HTMLElement | undefined): void {
  if (!next) return
  closeMenus(levelOfFocus() + 1)
  next.focus({ preventScroll: true })
  next.scrollIntoView({ block: 'nearest' })
  typed.isLed = true
}

/** Goes to the next line (1) or the one before (-1), as straight below or above as there is, round and round. */
function stepLine(by: 1 | -1): void {
  const all = choices()
  const from = current()?.getBoundingClientRect()
  const boxes = all.map(choice => choice.getBoundingClientRect())
  const beyond = (box: DOMRect): boolean => !from || (by > 0 ? box.top >= from.bottom - 1 : box.bottom <= from.top + 1)
  const edge = by > 0 ? (boxes.find(beyond) ?? boxes[0]) : (boxes.findLast(beyond) ?? boxes.at(-1))
  if (!edge) return
  const off = (box: DOMRect): number => Math.abs(box.left - (from?.left ?? 0))
  const line = boxes.filter(box => box.top < edge.bottom && box.bottom > edge.top)
  const nearest = line.reduce((best, box) => (off(box) < off(best) ? box : best), line[0] ?? edge)
  goTo(all[boxes.indexOf(nearest)])
}

/** Goes to the choice beside the current one, when that stands among others in a line; whether it does. */
function stepAside(by: 1 | -1): boolean {
  const at = current()
  if (!at || at.matches('.menuRow')) return false
  const beside = choices().filter(choice => !choice.matches('.menuRow'))
  goTo(beside[beside.indexOf(at) + by])
  return true
}

function openSubmenu(row: HTMLElement | null): void {
  const open = row && submenus.get(row)
  if (!open) return
  open()
  $(CHOICES, openMenus.at(-1))?.focus({ preventScroll: true })
}

function choose(): void {
  const row = current()
  if (row && submenus.has(row)) openSubmenu(row)
  else if (row) row.click()
  // A person who wants nothing of a cell's list goes on typing there.
  else if (typed.onOther) leaveMenus()
}

function leaveByTab({ shiftKey }: KeyboardEvent): void {
  const { onTab, isLed } = typed
  if (onTab && isLed) choose()
  else leaveMenus()
  if (!menuOpen()) onTab?.(shiftKey)
}

/** What keys do while a menu is open; Escape belongs to the window, which closes all menus. */
const KEYS = new Map<string, (event: KeyboardEvent) => void>([
  ['ArrowDown', () => stepLine(1)],
  ['ArrowUp', () => stepLine(-1)],
  ['ArrowRight', () => void (stepAside(1) || openSubmenu(current()))],
  ['ArrowLeft', () => void (stepAside(-1) || closeMenus(Math.max(1, levelOfFocus())))],
  ['Home', () => goTo(choices()[0])],
  ['End', () => goTo(choices().at(-1))],
  ['Enter', choose],
  [' ', choose],
  ['Tab', leaveByTab],
])

const nameOf = (choice: HTMLElement): string =>
  ($('.menuLabel', choice)?.textContent ?? choice.ariaLabel ?? choice.textContent).trim()

/** Milliseconds in which letters typed one after the other belong to one name. */
const TYPING_PAUSE = 700
const typed: { text: string; at: number; isLed: boolean } & Pick<MenuOptions, 'onOther' | 'onTab'> = {
  text: '',
  at: 0,
  // Whether keys have led to a choice since the menu opened.
  isLed: false,
}

/** Goes to the next choice whose name begins with what is typed. */
function typeName({ key, timeStamp }: KeyboardEvent): void {
  const whole = (timeStamp - typed.at < TYPING_PAUSE ? typed.text : '') + key
  Object.assign(typed, { text: whole, at: timeStamp })
  // The same letter again leads to the next name.
  const text = new Set(whole.toLowerCase()).size === 1 ? key.toLowerCase() : whole.toLowerCase()
  const all = choices()
  const from = current()
  const at = from ? all.indexOf(from) + (text.length > 1 ? 0 : 1) : 0
  const next = [...all.slice(at), ...all.slice(0, at)].find(choice => nameOf(choice).toLowerCase().startsWith(text))
  const { onOther } = typed
  if (next || !onOther) {
    goTo(next)
    return
  }
  closeMenus()
  onOther(whole)
}

/** In a menu with fields, Tab goes from one to the next, and round at the ends. */
function tabAmong(fields: readonly HTMLElement[], event: KeyboardEvent): void {
  const at = fields.findIndex(field => field.matches(':focus'))
  const next = event.shiftKey ? (at > 0 ? at - 1 : fields.length - 1) : (at + 1) % fields.length
  event.preventDefault()
  event.stopPropagation()
  goTo(fields[next])
}

function onKey(event: KeyboardEvent): void {
  const { key, target } = event
  if (event.ctrlKey || event.metaKey || event.altKey || event.isComposing) return
  const form = $('form', openMenus[0])
  if (key === 'Tab' && form) {
    tabAmong($$('input, button:not(:disabled)', form), event)
    return
  }
  const isLine = target instanceof HTMLInputElement && (key === 'ArrowUp' || key === 'ArrowDown')
  if (target instanceof Element && inMenu(target) && target.matches(FIELDS) && !isLine) return
  const act = KEYS.get(key) ?? (key.length === 1 ? typeName : null)
  if (!act) return
  event.preventDefault()
  event.stopPropagation()
  act(event)
}
