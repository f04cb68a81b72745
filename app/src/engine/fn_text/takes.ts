// Declares what a worksheet function reads its arguments as, so that its own code starts from plain
// texts and numbers. The first argument that cannot be read decides the function's result.
import { isErr, toBool, type XLError } from '../core/index.ts'
import { deref1, num, optNum } from '../evaluate/services.ts'
import type { EvalContext, Value, WorksheetFunction } from '../types.ts'

/** Turns an argument into what a function computes with, or into the error it answers. */
export type Reader<T> = (v: Value) => T | XLError

/**
 * A worksheet function that reads its arguments with `readers`, in order, and answers the first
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
