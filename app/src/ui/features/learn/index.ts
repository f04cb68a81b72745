// The learning centre: lessons on practice workbooks, in a pane beside the sheet. It loads when it is first opened;
// this is the part of it that every window has from its start.
import type { App } from '../../app.ts'
import { keysWaitFor } from '../../widgets/early-keys.ts'
import type { LearningCentre } from './centre.ts'

export class Learn {
  readonly app: App
  /** The pane shows. */
  isOpen = false
  /** A lesson plays by itself. */
  isPlaying = false
  private centre: LearningCentre | null = null

  constructor(app: App) {
    this.app = app
  }

  /** The pane and what goes on in it; loads it. */
  async load(): Promise<LearningCentre> {
    const { LearningCentre } = await keysWaitFor(import('./centre.ts'))
    this.centre ??= new LearningCentre(this.app)
    return this.centre
  }
  /** Shows or hides the pane. */
  async toggle(): Promise<void> {
    const centre = await this.load()
    centre.toggle()
  }
  /** Starts a lesson in this window; with `fresh` in a new one if this one holds the user's own work. */
  async start(lesson: string, { fresh = true }: { fresh?: boolean } = {}): Promise<void> {
    const centre = await this.load()
    await centre.start(lesson, { fresh })
  }
}
