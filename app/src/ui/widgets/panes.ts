// Panes beside the grid. They share one row with it, so that two features never take the same room; panes
// that would show the same kind of thing replace each other.
import type { App } from '../app.ts'
import { extend } from '../compose.ts'
import { byId } from './index.ts'
import { setMark } from './marks.ts'

export interface SidePane {
  id: string
  element: HTMLElement
  /** Pixels. */
  width: number
  /** Right of the grid unless said otherwise. */
  side?: 'left' | 'right'
  /** Only one pane of a group is open at a time. */
  group?: string
  /** Follows the closing, whoever closed it. */
  onClose?: () => void
}

const panes = new Map<string, SidePane>()

const operations = {
  /** Opens a pane; the one of the same name or group closes. */
  openPane(this: App, pane: SidePane): void {
    for (const open of [...panes.values()]) {
      if (open.id === pane.id || (pane.group && open.group === pane.group)) this.closePane(open.id)
    }
    panes.set(pane.id, pane)
    pane.element.classList.add('sidePane')
    setMark(pane.element, 'pane', pane.id)
    pane.element.style.width = `${pane.width}px`
    const grid = byId('gridWrap')
    if (pane.side === 'left') grid.before(pane.element)
    else grid.after(pane.element)
  },
  closePane(this: App, id: string): void {
    const pane = panes.get(id)
    if (!pane) return
    panes.delete(id)
    pane.element.remove()
    pane.onClose?.()
  },
  isPaneOpen(this: App, id: string): boolean {
    return panes.has(id)
  },
}
type Panes = typeof operations
declare module '../app.ts' {
  interface App extends Panes {}
}

export function installPanes(app: typeof App): void {
  extend(app, operations)
}
