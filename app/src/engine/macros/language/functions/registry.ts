// The register of built-in functions. Each file of this folder fills in a group of them.
import type { Runtime } from '../host.ts'
import type { Deferred, MacroValue } from '../macro-values.ts'

/** What the caller gave, in the order of the parameters; places that were left out hold MISSING or nothing. */
export type Arguments = readonly (MacroValue | undefined)[]

export interface BuiltinFunction {
  /** Names of the parameters in lower case, for callers that name their arguments. */
  readonly params: readonly string[]
  readonly run: (args: Arguments, rt: Runtime) => MacroValue | Deferred
  /** Whether it may return a `Deferred`: only boxes do. */
  readonly waits: boolean
}

/** Built-in functions by lower-case name. */
export const FN: Map<string, BuiltinFunction> = new Map()

/** Registers a function under one or more names: `def('chr chrw', 'charcode', …)`. */
export function def(names: string, params: string, run: BuiltinFunction['run'], waits = false): void {
  for (const name of names.split(' ')) FN.set(name, { params: params === '' ? [] : params.split(' '), run, waits })
}
