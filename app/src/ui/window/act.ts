// The one way for commands to change the workbook: a change becomes one undoable step with one
// recalculation, what the gate refuses does not begin, and a failure leaves everything as it was.
import { keepLocks } from '../../engine/edit/kept-locks.ts'
import type { Change } from '../../engine/edit/obstacles.ts'
import { hasCalculatedHeaders } from '../../engine/edit/tables/typing.ts'
import { markDependents } from '../../engine/workbook/marking.ts'
import type { App } from '../app.ts'
import { extend } from '../compose.ts'
import { changesIn } from './gate.ts'
import type { Scope } from './undo/scope.ts'
import { WORKBOOK } from './undo/scope.ts'

/** Has table headers and column names agree again on every sheet that a change wrote to. */
function syncHeaders(app: App, stamps: ReadonlyMap<number, number>): void {
  const { wb } = app
  const written = wb.sheets.filter(sheet => sheet.tables.length > 0 && stamps.get(sheet.uid) !== sheet.stamp)
  // This visits all that depends on the change, such as the balances of a whole year.
  if (written.some(hasCalculatedHeaders)) markDependents(wb)
  for (const sheet of written) app.syncTableHeaders(sheet)
}

/** Has protected sheets keep which of their cells are locked, once a change in a scope is made. */
function keepAllLocks(app: App, scope: Scope): () => void {
  const kept = changesIn(app, scope).flatMap(change =>
    'rects' in change && change.sheet.protection ? [keepLocks(change.sheet, change.rects)] : [],
  )
  return () => {
    for (const putBack of kept) putBack()
  }
}

/** What a change gives back when it was made: true where it returns nothing. */
export type Done<T> = T extends undefined | void ? true : T

/** The sheets as they are, to find those that a change writes to. */
const stampsOf = (app: App): ReadonlyMap<number, number> =>
  new Map(app.wb.sheets.map(sheet => [sheet.uid, sheet.stamp]))

/** What reads no results once it has begun to write: those before it may still be missing. */
const READING_NOTHING: ReadonlySet<Change['type']> = new Set([
  ...(['insertRows', 'insertCols', 'deleteRows', 'deleteCols'] as const),
  ...(['formats', 'notes', 'formatRows', 'formatCols'] as const),
])
const readsNothing = ({ changes = [] }: Scope): boolean =>
  changes.length > 0 && changes.every(({ type }) => READING_NOTHING.has(type))

/** Whether a change can begin: no edit is open that has a mistake, and nothing forbids it. The user has been told. */
function mayBegin(app: App, scope: Scope): boolean {
  if (app.editor.active && !app.editor.commit()) return false
  return !app.refusesChange(scope)
}

/**
 * Runs a change as one undoable step and gives back what it returns, or true when that is nothing; undefined when it
 * was refused or failed, and the user has been told then. `label` is what the Undo button shows. The change runs at
 * once and to its end: ask the user before. Returning false says that nothing changed.
 *
 * `repeat` is the command itself, which finds its target again; Repeat (F4) calls it, and does nothing without one.
 */
function act<T>(this: App, label: string, scope: Scope, change: () => T, repeat?: () => void): Done<T> | undefined
function act(this: App, label: string, scope: Scope, change: () => unknown, repeat?: () => void): unknown {
  if (!mayBegin(this, scope)) return undefined
  const { wb } = this
  if (wb.batchDepth === 0 && !(readsNothing(scope) && wb.soon(() => wb.makeWay()))) wb.finishResults()
  let result: unknown
  try {
    const whole = (): unknown => {
      const stamps = stampsOf(this)
      const putLocksBack = keepAllLocks(this, scope)
      const made = change()
      putLocksBack()
      syncHeaders(this, stamps)
      return made
    }
    const made = wb.soon(() => this.undo.run(label, scope, () => wb.batch(whole)))
    this.computeRest()
    result = made === undefined ? true : made
  } catch (failure) {
    // A change that is repeated on grouped sheets fails as a whole.
    if (this.inGroup) throw failure
    this.dialogs.alertFailure(failure)
  }
  this.lastAction = repeat ?? null
  this.refreshUI()
  return result
}

/** What a change that waits for the host says about itself. */
export interface WaitingChange {
  /** Set it as soon as something of the workbook was changed: without it there is no step. */
  changed: boolean
}

/**
 * The same for a change that waits for the host in between, such as reading a file whose rows it writes. It covers the
 * window meanwhile. The step remembers the whole workbook, whatever the scope says, and Repeat does nothing after it.
 */
async function actWaiting<T>(
  this: App,
  label: string,
  scope: Scope,
  change: (step: WaitingChange) => Promise<T>,
): Promise<Done<T> | undefined>
async function actWaiting(
  this: App,
  label: string,
  scope: Scope,
  change: (step: WaitingChange) => Promise<unknown>,
): Promise<unknown> {
  if (!mayBegin(this, scope)) return undefined
  const { wb, undo } = this
  wb.finishResults()
  const before = undo.capture(WORKBOOK)
  const stamps = stampsOf(this)
  const step: WaitingChange = { changed: false }
  let result: unknown
  try {
    const made = await change(step)
    result = made === undefined ? true : made
    if (step.changed && wb === this.wb) {
      wb.batch(() => syncHeaders(this, stamps))
      undo.record(label, before, undo.capture(WORKBOOK, before))
    }
  } catch (failure) {
    result = undefined
    if (step.changed && wb === this.wb) undo.restore(before)
    this.dialogs.alertFailure(failure)
  }
  this.lastAction = null
  this.refreshUI()
  return result
}

const state: {
  /** Repeats the last command on what is selected then. */
  lastAction: (() => void) | null
} = { lastAction: null }

const operations = { ...state, act, actWaiting }
type Running = typeof operations
declare module '../app.ts' {
  interface App extends Running {}
}

export function installRunning(app: typeof App): void {
  extend(app, operations)
}
