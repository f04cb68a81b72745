// Goal Seek as a command: the search is one step, which a failed one leaves out.
import { type CellRef, type GoalSeekResult, seekGoal } from '../../../engine/analysis/goal-seek.ts'
import type { App } from '../../app.ts'
import { extend } from '../../compose.ts'

const operations = {
  /** Changes one cell until another one reaches the goal, or comes as near as the search gets. */
  goalSeek(this: App, target: CellRef, changing: CellRef, goal: number): GoalSeekResult {
    const { sheet, r1, c1 } = changing
    const before = target.sheet.getValue(target.r1, target.c1)
    const scope = { type: 'cells', sheet, rects: [{ r1, c1, r2: r1, c2: c1 }] } as const
    const found = this.act('Goal Seek', scope, () => seekGoal(target, changing, goal) ?? false)
    return found || { ok: false, value: before }
  },
}
type GoalSeeking = typeof operations
declare module '../../app.ts' {
  interface App extends GoalSeeking {}
}

export function installGoalSeek(app: typeof App): void {
  extend(app, operations)
}
