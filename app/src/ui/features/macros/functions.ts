// Functions of the workbook's macros in its formulas: they answer while the macros may run.
import { functionHook } from '../../../engine/macros/calls/cell-functions.ts'
import type { EvalContext, UserFunctionHook, Value } from '../../../engine/types.ts'
import type { App } from '../../app.ts'
import { extend } from '../../compose.ts'

const hooks = new WeakMap<App, UserFunctionHook>()

const operations = {
  /** The value of a call that only a macro function can answer; undefined when there is none. */
  vbaUdf(this: App, name: string, args: Value[], ctx: EvalContext): Value {
    if (!this.macrosEnabled || ctx.wb !== this.wb) return undefined
    let hook = hooks.get(this)
    if (!hook) hooks.set(this, (hook = functionHook(this.vbaOM(), () => this.vbaProgram())))
    return hook(name, args, ctx)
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
}
type MacroFunctions = typeof operations
declare module '../../app.ts' {
  interface App extends MacroFunctions {}
}

export function installMacroFunctions(app: typeof App): void {
  extend(app, operations)
}
