// Tools that analyse data: Goal Seek, and what the add-ins share.
import type { App } from '../../app.ts'
import { installAddinSwitches } from './addins.ts'
import { installGoalSeek } from './goal-seek.ts'
import { installReferenceBoxes } from './reference-boxes.ts'
import { installToolPak } from './toolpak/index.ts'

export function installGoalSeeking(app: typeof App): void {
  installGoalSeek(app)
}

/** The switches of the add-ins, the reference boxes of their dialogs, and the statistical tools. */
export function installAddins(app: typeof App): void {
  installAddinSwitches(app)
  installReferenceBoxes(app)
  installToolPak(app)
}
