// The pane with lessons beside the grid. While it is open it lies above surfaces over the window, has the class
// "besideSurface" and says its width in the property --lesson-room of the page, which keeps its room free.
import type { App } from '../app.ts'
import { markAsStandIns } from '../compose.ts'

export class Learn {
  readonly app: App
  isOpen = false

  constructor(app: App) {
    this.app = app
  }
  toggle(): void {}
  /** Starts a lesson in this window. */
  start(lesson: string, options?: { fresh?: boolean }): void {}
}
markAsStandIns(Learn.prototype.toggle)
