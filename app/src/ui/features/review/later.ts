// Tools for formulas and sheets that the window offers from its start and loads later.
import type { App } from '../../app.ts'
import { extend, extendLater } from '../../compose.ts'

const state: {
  /** Brings the Watch Window up to date while it is open. */
  watching: (() => void) | null
} = { watching: null }

const operations = {
  ...state,
  /** Has the Watch Window show the values as they are now. */
  renderWatch(this: App): void {
    this.watching?.()
  },
}
type Watched = typeof operations
declare module '../../app.ts' {
  interface App extends Watched {}
}

export function installFormulaToolsLater(app: typeof App): void {
  extend(app, operations)
  extendLater(
    app,
    ['addWatch', 'allowEditRanges', 'deleteWatch', 'evaluateFormulaDialog', 'fillAcross', 'watchWindow'],
    async () => (await import('./formula-tools.ts')).installFormulaTools(),
  )
}
