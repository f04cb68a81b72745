// Tools that analyse data: Goal Seek, and what the add-ins share.
import type { App } from '../../app.ts'
import { installAddinSwitches } from './addins.ts'
import { installGoalSeek } from './goal-seek.ts'
import { installReferenceBoxes } from './reference-boxes.ts'

export function installGoalSeeking(app: typeof App): void {
  installGoalSeek(app)
}

/** The switches of the add-ins, and the reference boxes of their dialogs. */
export function installAddins(app: typeof App): void {
  installAddinSwitches(app)
  installReferenceBoxes(app)
}
