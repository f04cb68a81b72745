// Functions of the workbook's macros in its formulas: they answer while the macros may run. Where many take their time,
// the window has the rest computed bit by bit, and stays alive meanwhile.
import { pause } from '../../../engine/core/platform.ts'
import { type FunctionTurns, functionHook } from '../../../engine/macros/calls/cell-functions.ts'
import type { EvalContext, UserFunctionHook, Value } from '../../../engine/types.ts'
import type { Cell } from '../../../engine/workbook/cell.ts'
import { computeAgain } from '../../../engine/workbook/recalc.ts'
import type { App } from '../../app.ts'
import { extend } from '../../compose.ts'
import { runStateOf } from './state.ts'

const sleep = (ms: number): Promise<void> => new Promise(resolve => void setTimeout(resolve, ms))

/** Milliseconds that functions may take at once: after an edit, for a macro that needs their results, and later. */
const AT_ONCE = 1000
const FOR_MACROS = 10_000
const SLICE = 50
/** Between two slices the window has at least this long, and as long as the last one took. */
const REST = 20
const LONGEST_REST = 1000

/** Whose turn it is in a window: that of functions in cells, or that of all else. */
class Turns implements FunctionTurns {
  private readonly app: App
  private readonly waiting = new Set<Cell>()
  private most = AT_ONCE
  private spent = 0
  private isGoingOn = false
  count = 0

  constructor(app: App) {
    this.app = app
  }
  get isOver(): boolean {
    return this.spent > (this.app.macroRunning ? FOR_MACROS : this.most)
  }
  /** Whether formulas wait for their functions. */
  get isWaiting(): boolean {
    return this.waiting.size > 0
  }
  worked(milliseconds: number): void {
    if (milliseconds === 0) return
    // By then, the window has had its turn.
    if (this.spent === 0) void pause().then(() => (this.spent = 0))
    this.spent += milliseconds
  }
  later(cell: Cell): void {
    this.count++
    this.waiting.add(cell)
    void this.goOn()
  }

  private async goOn(): Promise<void> {
    if (this.isGoingOn) return
    this.isGoingOn = true
    let rest = REST
    while (this.isWaiting) {
      await sleep(rest)
      const started = Date.now()
      if (!this.app.macroRunning) this.slice()
      rest = Math.min(LONGEST_REST, Math.max(REST, Date.now() - started))
    }
    this.isGoingOn = false
  }
  /** Computes some of the formulas that wait. */
  slice(): void {
    const { app, waiting } = this
    const end = Date.now() + SLICE
    this.spent = 0
    this.most = SLICE
    for (const cell of waiting) {
      waiting.delete(cell)
      const { sheet, r, c } = cell
      if (sheet.wb === app.wb && app.wb.sheets.includes(sheet) && sheet.getCell(r, c) === cell) {
        computeAgain(app.wb, [cell])
      }
      if (Date.now() > end) break
    }
    this.most = AT_ONCE
    app.version++
    app.grid.invalidate()
  }
}

interface Functions {
  readonly hook: UserFunctionHook
  readonly turns: Turns
}
const functions = new WeakMap<App, Functions>()
function functionsOf(app: App): Functions {
  let own = functions.get(app)
  if (!own) {
    const turns = new Turns(app)
    functions.set(app, (own = { turns, hook: functionHook(app.vbaOM(), () => app.vbaProgram(), turns) }))
  }
  return own
}

const operations = {
  /** The value of a call that only a macro function can answer; undefined when there is none. */
  vbaUdf(this: App, name: string, args: Value[], ctx: EvalContext): Value {
    return this.macrosEnabled && ctx.wb === this.wb ? functionsOf(this).hook(name, args, ctx) : undefined
  },
  /** Has formulas ask for macro functions, or no longer, and computes those that call any. */
  connectUdfs(this: App): void {
    const { wb } = this
    const mayAnswer = this.macrosEnabled && wb.vba !== null
    wb.udf = mayAnswer ? (name, args, ctx) => this.vbaUdf(name, args, ctx) : null
    for (const cell of wb.unknownCallCells) wb.pendingDirty(cell)
    wb.recalc()
    this.version++
    this.grid.invalidate()
  },
  /** Whether formulas still wait for macro functions that take their time. */
  areFunctionsWaiting(this: App): boolean {
    return functions.get(this)?.turns.isWaiting ?? false
  },
  /** Resolves with whether all of them are computed; the user may give up. */
  async finishFunctions(this: App): Promise<boolean> {
    if (!this.areFunctionsWaiting()) return true
    const { turns } = functionsOf(this)
    const { onStop } = runStateOf(this)
    let isStopped = false
    const stop = (): void => void (isStopped = true)
    onStop.add(stop)
    const busy = this.macroBusy('')
    busy.say('Calculating...')
    while (turns.isWaiting && !isStopped) {
      turns.slice()
      await pause()
    }
    busy.close()
    onStop.delete(stop)
    return !isStopped
  },
}
type MacroFunctions = typeof operations
declare module '../../app.ts' {
  interface App extends MacroFunctions {}
}

export function installMacroFunctions(app: typeof App): void {
  extend(app, operations)
}
