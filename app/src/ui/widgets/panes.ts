// Panes around the grid. Those beside it share one row with it, so that two features never take the same room; panes
// that would show the same kind of thing replace each other.
import type { App } from '../app.ts'
import { extend } from '../compose.ts'
import { closeBox } from './buttons.ts'
import { firstStop } from './focus.ts'
import { $, $$, byId, el } from './index.ts'
import { setMark } from './marks.ts'

interface SidePane {
  id: string
  element: HTMLElement
  /** Pixels; one above the grid is as wide as the window. */
  width?: number
  /** Right of the grid unless said otherwise. */
  side?: 'left' | 'right' | 'top'
  /** Only one pane of a group is open at a time. */
  group?: string
  /** Stays open when another one needs its room. */
  stays?: boolean
  /** Brings it up to date when it no longer shows what is there: called after every paint of the cells. */
  follow?: () => void
  /** Runs when it closes, for whatever reason. */
  onClose?: () => void
}

/** The line above a pane's content: its name and the cross that closes it. */
export const paneHeader = (title: string, close: () => void): HTMLElement =>
  el('header', { class: 'paneHeader', role: 'none' }, title, closeBox(close))

/** Has Escape give the keyboard back to the cells, unless something in the pane has a use for it. */
export function leaveWithEscape(app: App, pane: HTMLElement): void {
  pane.addEventListener('keydown', event => {
    if (event.key !== 'Escape' || event.defaultPrevented) return
    event.stopPropagation()
    app.grid.canvas.focus()
  })
}

/** Open panes, the latest last. */
const panes = new Map<string, SidePane>()

/** Pixels of the grid's width that panes leave free; the style of the grid says the same. */
const GRID_ROOM = 300

const isBeside = ({ side }: SidePane): boolean => side !== 'top'
const widthOf = ({ width, element }: SidePane): number => width ?? element.offsetWidth

/** Closes the panes that were opened last before a new one, until it has room. */
function makeRoom(app: App, pane: SidePane): void {
  if (!isBeside(pane)) return
  const room = byId('gridArea').clientWidth - GRID_ROOM
  for (;;) {
    const beside = [...panes.values()].filter(isBeside)
    const taken = beside.reduce((sum, open) => sum + widthOf(open), 0)
    const last = beside.findLast(open => open !== pane && !open.stays)
    if (taken <= room || !last) return
    app.closePane(last.id)
  }
}

/** A part of the window that the keyboard goes to as a whole. */
interface Area {
  parts: readonly HTMLElement[]
  enter(): void
}

const operations = {
  /** Opens a pane; the one of the same name or group closes. */
  openPane(this: App, pane: SidePane): void {
    for (const open of [...panes.values()]) {
      if (open.id === pane.id || (pane.group && open.group === pane.group)) this.closePane(open.id)
    }
    panes.set(pane.id, pane)
    pane.element.classList.add('sidePane')
    setMark(pane.element, 'pane', pane.id)
    if (pane.width !== undefined) pane.element.style.width = `${pane.width}px`
    const grid = byId('gridWrap')
    if (pane.side === 'top') byId('gridArea').before(pane.element)
    else if (pane.side === 'left') grid.before(pane.element)
    else grid.after(pane.element)
    makeRoom(this, pane)
  },
  closePane(this: App, id: string): void {
    const pane = panes.get(id)
    if (!pane) return
    panes.delete(id)
    pane.element.remove()
    pane.onClose?.()
  },
  /** Closes a pane whose user is done with it: the keyboard belongs to the cells again. */
  leavePane(this: App, id: string): void {
    this.closePane(id)
    this.grid.canvas.focus()
    this.refreshUI()
  },
  /** Has the open panes follow changes made anywhere, also by undo and macros. */
  followPanes(): void {
    for (const { follow } of panes.values()) follow?.()
  },
  isPaneOpen(this: App, id: string): boolean {
    return panes.has(id)
  },
  /**
   * Takes the keyboard from the cells to what notices offer, into the open panes, one after the other, on to the bars
   * around and back.
   */
  nextArea(this: App, step: 1 | -1 = 1): void {
    const { grid, editor, ribbon } = this
    if (editor.active) return
    const open = [...[...panes.values()].map(({ element }) => element), ...$$('.floatingPanel')]
    const notices = [byId('toasts'), byId('messageBars')].filter(firstStop)
    const areas: Area[] = [
      { parts: [grid.canvas], enter: () => grid.canvas.focus() },
      ...[...notices, ...open].map(pane => ({ parts: [pane], enter: () => firstStop(pane)?.focus() })),
      { parts: [byId('sheetBar')], enter: () => $('#sheetTabs [aria-selected=true]')?.focus() },
      { parts: [byId('statusBar')], enter: () => $('#statusBar button')?.focus() },
      { parts: [byId('ribbonTabs'), byId('ribbon')], enter: () => ribbon.focusTabs() },
    ]
    const at = areas.findIndex(({ parts }) => parts.some(part => part.contains(document.activeElement)))
    areas[(Math.max(0, at) + step + areas.length) % areas.length]!.enter()
  },
}
type Panes = typeof operations
declare module '../app.ts' {
  interface App extends Panes {}
}

export function installPanes(app: typeof App): void {
  extend(app, operations)
}
