// The registry of worksheet functions. Every function of the library is registered here once, when
// the engine is loaded, and formulas find it by its upper-case name.
import { WORKSHEET_FUNCTIONS } from '../parser/index.ts'
import type { FunctionEntry, FunctionOptions, LazyFunction, WorksheetFunction } from '../types.ts'

/** Registered functions by upper-case name. */
export const FUNCS = new Map<string, FunctionEntry>()

/**
 * Registers a function under every name of a space-separated list. With `lazy` it receives its
 * arguments as formula trees and evaluates what it needs; otherwise as values, references unread.
 * It returns problems as error values and never throws.
 */
export function def(names: string, f: LazyFunction, options: FunctionOptions & { lazy: true }): void
export function def(names: string, f: WorksheetFunction, options?: FunctionOptions): void
export function def(
  names: string,
  f: WorksheetFunction | LazyFunction,
  options: FunctionOptions & { lazy?: true } = {},
): void {
  for (const name of names.toUpperCase().split(' ')) {
    FUNCS.set(name, { ...options, name, f } as FunctionEntry)
    WORKSHEET_FUNCTIONS.add(name)
  }
}
