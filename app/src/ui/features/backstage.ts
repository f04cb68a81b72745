// The File view: new, open, info, save and print over the whole window.
import type { App } from '../app.ts'
import { markAsStandIns } from '../compose.ts'

export class Backstage {
  readonly app: App
  isOpen = false

  constructor(app: App) {
    this.app = app
  }
  /** Opens a page of the File view; stays closed when an open cell edit is refused. */
  open(page = 'home'): void {}
  /** Goes back to the grid. */
  close(): void {
    this.isOpen = false
  }
}
markAsStandIns(Backstage.prototype.open)
