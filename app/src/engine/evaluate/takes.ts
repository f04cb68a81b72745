// Declares what a worksheet function reads its arguments as, so that its own code starts from plain
// texts and numbers. The first argument that cannot be read decides the function's result. Below: how
// large a result may be.
import { ERR, isErr, toBool, type XLError } from '../core/index.ts'
import type { EvalContext, Value, WorksheetFunction } from '../types.ts'
import { deref1, num, optNum } from './args.ts'

/** Turns an argument into what a function computes with, or into an error. */
export type Reader<T> = (v: Value) => T | XLError

/**
 * A worksheet function that reads its arguments with `readers`, in order, and returns the first
 * error among them; otherwise what `compute` makes of the values.
 */
export function takes<T extends readonly unknown[]>(
  readers: { readonly [K in keyof T]: Reader<T[K]> },
  compute: (values: T, ctx: EvalContext) => Value,
): WorksheetFunction {
  return (args, ctx) => {
    const values: unknown[] = []
    for (let i = 0; i < readers.length; i++) {
      const value = readers[i]!(args[i])
      if (isErr(value)) return value
      values.push(value)
    }
    return compute(values as unknown as T, ctx)
  }
}

/** A required argument in the list of defaults: left out, it counts as a blank. */
export const REQUIRED = undefined

/**
 * A worksheet function over numbers. There is one default per argument; the first argument that is
 * an error, or no number, is the result.
 */
export function ofNumbers(
  defaults: readonly (number | typeof REQUIRED)[],
  f: (...numbers: number[]) => number | XLError,
): WorksheetFunction {
  return args => {
    const numbers: number[] = []
    for (let i = 0; i < defaults.length; i++) {
      const d = defaults[i]
      const n = d === REQUIRED ? num(args[i]) : optNum(args[i], d)
      if (typeof n !== 'number') return n
      numbers.push(n)
    }
    const result = f(...numbers)
    return typeof result === 'number' ? finite(result) : result
  }
}

/** A number that may be left out or blank. */
export const numberOr =
  (d: number): Reader<number> =>
  v =>
    optNum(v, d)

/** A number that may be left out; a blank cell counts as 0. */
export const numberIfGiven =
  (d: number): Reader<number> =>
  v =>
    v === undefined ? d : num(v)

/** A yes or no that is no when left out. */
export const flag: Reader<boolean> = v => toBool(deref1(v))

/** An argument as it was given, for functions that decide later whether they read it. An error in it is no failure. */
export const asGiven: Reader<{ given: Value }> = given => ({ given })

// ---- results ----

/** Largest array that a function builds; beyond it the result is #NUM!. */
export const MAX_ENTRIES = 5_000_000
/** Longest text that a function builds: what one cell can hold. */
export const MAX_TEXT = 32_767

/** A result as formulas may see it: what is not a finite number is #NUM!, and minus zero is zero. */
export const finite = (n: number): number | XLError => (Number.isFinite(n) ? n + 0 : ERR.NUM)
