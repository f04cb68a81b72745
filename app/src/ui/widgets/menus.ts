// Popup menus. Open menus form a stack, each submenu above the menu it came from. They never take the
// keyboard focus: a command that runs from a menu finds it where the user left it.

import { $$, el, esc } from './elements.ts'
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
}

/** Pixels kept free between a menu and the window's edges. */
const MARGIN = 4

/** Open menus, the outermost first. */
export const openMenus: HTMLElement[] = []
export const menuOpen = (): boolean => openMenus.length > 0

/** Closes the open menus from a nesting level on. */
export function closeMenus(level = 0): void {
  for (const menu of openMenus.splice(level)) menu.remove()
  if (!menuOpen()) stopWatching()
}

/** Opens a popup menu at a point of the window; a single element is the whole menu. */
export function showMenu(items: MenuItems | HTMLElement, x: number, y: number, options: MenuOptions = {}): HTMLElement {
  const level = options.level ?? 0
  closeMenus(level)
  const menu = el('div', { class: 'menu', role: 'menu', onMousedown: keepFocus, onContextmenu: preventDefault })
  menu.style.minWidth = `${options.minWidth ?? 200}px`
  menu.append(...(items instanceof HTMLElement ? [items] : items.flatMap(item => (item ? menuEntry(item, level) : []))))
  document.body.append(menu)
  openMenus.push(menu)
  place(menu, x, y, level > 0 ? options.parentLeft : undefined)
  setTimeout(watch)
  return menu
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
      onMouseenter: () => pointAt(row, level),
      onClick: (event: MouseEvent) => {
        event.stopPropagation()
        if (disabled || sub) return
        closeMenus()
        item.run?.()
      },
    },
    el('span', { class: 'menuMark', html: mark }),
    el('span', { class: 'menuLabel', html: item.html ?? esc(item.label) }),
    item.kbd && el('span', { class: 'menuKeys' }, item.kbd),
    sub && el('span', { class: 'menuArrow', html: icon('chevRight', 'sub') }),
  )
  if (sub && !disabled) {
    submenus.set(row, () => {
      const { left, right, top } = row.getBoundingClientRect()
      showMenu(typeof sub === 'function' ? sub() : sub, right - 2, top - 4, { level: level + 1, parentLeft: left })
    })
  }
  return row
}

/** Marks one row of its menu and shows the submenu it has; submenus of other rows close. */
function pointAt(row: HTMLElement, level: number): void {
  closeMenus(level + 1)
  for (const other of $$('.pointed', openMenus[level])) other.classList.remove('pointed')
  row.classList.add('pointed')
  submenus.get(row)?.()
}

// ---- mouse and keyboard outside the rows ----

const FIELDS = 'input, select, textarea, label, [contenteditable]'
const preventDefault = (event: Event): void => event.preventDefault()

/** A press inside a menu leaves the keyboard focus alone, except on fields to type in. */
function keepFocus(event: MouseEvent): void {
  if (!(event.target instanceof Element && event.target.closest(FIELDS))) event.preventDefault()
}

const inMenu = (target: EventTarget | null): boolean =>
  target instanceof Node && openMenus.some(menu => menu.contains(target))

function pressOutside(event: MouseEvent): void {
  if (!inMenu(event.target)) closeMenus()
}

function watch(): void {
  if (!menuOpen()) return
  addEventListener('mousedown', pressOutside, true)
  document.addEventListener('keydown', onKey, true)
}
function stopWatching(): void {
  removeEventListener('mousedown', pressOutside, true)
  document.removeEventListener('keydown', onKey, true)
}

/** What can be chosen in a menu: its rows, and the colours or samples in a palette. */
const CHOICES = '.menuRow:not([aria-disabled]), button:not(:disabled)'
const choices = (): HTMLElement[] => $$(CHOICES, openMenus.at(-1))

const marked = (): HTMLElement | undefined => choices().find(choice => choice.classList.contains('pointed'))

function mark(next: HTMLElement | undefined): void {
  if (!next) return
  for (const choice of choices()) choice.classList.toggle('pointed', choice === next)
  next.scrollIntoView({ block: 'nearest' })
}

/** Marks what lies in the next line (1) or the one before (-1), as straight below or above as there is, round and round. */
function stepLine(by: 1 | -1): void {
  const all = choices()
  const from = marked()?.getBoundingClientRect()
  const boxes = all.map(choice => choice.getBoundingClientRect())
  const beyond = (box: DOMRect): boolean => !from || (by > 0 ? box.top >= from.bottom - 1 : box.bottom <= from.top + 1)
  const edge = by > 0 ? (boxes.find(beyond) ?? boxes[0]) : (boxes.findLast(beyond) ?? boxes.at(-1))
  if (!edge) return
  const off = (box: DOMRect): number => Math.abs(box.left - (from?.left ?? 0))
  const line = boxes.filter(box => box.top < edge.bottom && box.bottom > edge.top)
  const nearest = line.reduce((best, box) => (off(box) < off(best) ? box : best), line[0] ?? edge)
  mark(all[boxes.indexOf(nearest)])
}

/** Marks the choice beside the marked one, when it stands among others in a line; whether it does. */
function stepAside(by: 1 | -1): boolean {
  const at = marked()
  if (!at || at.matches('.menuRow')) return false
  const beside = choices().filter(choice => !choice.matches('.menuRow'))
  mark(beside[beside.indexOf(at) + by])
  return true
}

function openSubmenu(row: HTMLElement | undefined): void {
  const open = row && submenus.get(row)
  if (!open) return
  open()
  stepLine(1)
}

/** What keys do while a menu is open; Escape belongs to the window, which closes all menus. */
const KEYS = new Map<string, () => void>([
  ['ArrowDown', () => stepLine(1)],
  ['ArrowUp', () => stepLine(-1)],
  ['ArrowRight', () => void (stepAside(1) || openSubmenu(marked()))],
  ['ArrowLeft', () => void (stepAside(-1) || closeMenus(Math.max(1, openMenus.length - 1)))],
  [
    'Enter',
    () => {
      const row = marked()
      if (row && submenus.has(row)) openSubmenu(row)
      else row?.click()
    },
  ],
])

function onKey(event: KeyboardEvent): void {
  const act = KEYS.get(event.key)
  const typing = event.target instanceof Element && inMenu(event.target) && event.target.matches(FIELDS)
  if (!act || typing || event.ctrlKey || event.metaKey || event.altKey) return
  if (choices().length === 0) return
  event.preventDefault()
  event.stopPropagation()
  act()
}
