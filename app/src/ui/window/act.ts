// The one way for commands to change the workbook: a change becomes one undoable step with one
// recalculation, what the gate refuses does not begin, and a failure leaves everything as it was.

import { markDependents } from '../../engine/workbook/marking.ts'
import type { App } from '../app.ts'
import { extend } from '../compose.ts'
import type { Scope } from './undo/scope.ts'
import { WORKBOOK } from './undo/scope.ts'

/** Has table headers and column names agree again on every sheet that a change wrote to. */
function syncHeaders(app: App, stamps: ReadonlyMap<number, number>): void {
  const { wb } = app
  const written = wb.sheets.filter(sheet => sheet.tables.length > 0 && stamps.get(sheet.uid) !== sheet.stamp)
  if (written.length === 0) return
  markDependents(wb)
  for (const sheet of written) app.syncTableHeaders(sheet)
}

const state: {
  /** Repeats the last command on what is selected then. */
  lastAction: (() => void) | null
} = { lastAction: null }

const operations = {
  ...state,

  /**
   * Runs a change as one undoable step and gives back what it returns, or undefined when it was refused
   * or failed; the user has been told then. `label` is what the Undo button shows. The change runs at
   * once and to its end: ask the user before. Returning false says that nothing changed.
   *
   * `repeat` is the command itself, which finds its target again; Repeat (F4) calls it.
   */
  act<T>(this: App, label: string, scope: Scope, change: () => T, repeat?: () => void): T | undefined {
    if (this.editor.active && !this.editor.commit()) return undefined
    if (this.refusesChange(scope)) return undefined
    if (this.wb.batchDepth === 0) this.wb.finishResults()
    let result: T | undefined
    try {
      result = this.undo.run(label, scope, () =>
        this.wb.batch(() => {
          const stamps = new Map(this.wb.sheets.map(sheet => [sheet.uid, sheet.stamp]))
          const made = change()
          syncHeaders(this, stamps)
          return made
        }),
      )
    } catch (failure) {
      // A change that is repeated on grouped sheets fails as a whole.
      if (this.inGroup) throw failure
      this.dialogs.alertFailure(failure)
    }
    // Without a command to call, the change may touch other cells the next time than its scope says.
    const touchesCells = scope.type === 'sheet' || (scope.type === 'cells' && scope.rects.length > 0)
    const again = (): void => {
      if (!touchesCells || !this.refusesChange(this.selScope())) this.act(label, WORKBOOK, change, again)
    }
    this.lastAction = repeat ?? again
    this.refreshUI()
    return result
  },
}
type Running = typeof operations
declare module '../app.ts' {
  interface App extends Running {}
}

export function installRunning(app: typeof App): void {
  extend(app, operations)
}
