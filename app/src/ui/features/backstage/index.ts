// The File view: pages over the whole window from which people start, find, save, share and print workbooks. What it
// shows is in `view.ts`, which loads later.
import type { App } from '../../app.ts'
import { $$, byId, closeMenus } from '../../widgets/index.ts'

export class Backstage {
  readonly app: App
  isOpen = false
  /** The page that shows. */
  page = 'home'

  constructor(app: App) {
    this.app = app
  }

  /** Goes back to the grid. */
  close(): void {
    if (!this.isOpen) return
    this.isOpen = false
    closeMenus()
    const view = byId('backstage')
    view.hidden = true
    view.replaceChildren()
    for (const dialog of $$('.dialogMask.modeless')) dialog.hidden = false
    this.app.grid.canvas.focus()
    this.app.refreshUI()
  }
}
