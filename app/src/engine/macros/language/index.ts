// The macro language. An object model gives a program its `Host` and builds its objects on `VObject`; a window runs
// procedures through `runAsync`, a cell through `runSync`.
export { type Bounds, VArray } from './array.ts'
export { VCollection } from './collection.ts'
export { undeclaredName } from './compile/undeclared.ts'
export {
  coerceTo,
  compare,
  dateLiteral,
  defaultFor,
  errorCode,
  errorNumber,
  fmtDate,
  given,
  isNumeric,
  numStr,
  roundHalfEven,
  scalar,
  toBool,
  toDate,
  toInt,
  toNumber,
  toStr,
  typeName,
} from './convert.ts'
export { EndSignal, fail, StopSignal, VbaError, VbaSyntax } from './errors.ts'
export type * from './host.ts'
export { like } from './like.ts'
export * from './macro-values.ts'
export { parseModule } from './parse/module.ts'
export type { ModuleAst, ProcedureNode } from './parse/tree.ts'
export type { DebugRecord } from './run/debug.ts'
export { type DebugCommand, MOST_AT_ONCE, type RunControl, runAsync, runSync } from './run/drivers.ts'
export { type MacroEntry, VbaProgram } from './run/program.ts'
