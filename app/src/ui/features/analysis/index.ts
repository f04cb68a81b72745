// What-if analysis: Goal Seek.
import type { App } from '../../app.ts'
import { installGoalSeek } from './goal-seek.ts'

export function installGoalSeeking(app: typeof App): void {
  installGoalSeek(app)
}
