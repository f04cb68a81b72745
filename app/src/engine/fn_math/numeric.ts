// How the math functions take their numbers and hand back their results.
import { decimalNumber, ERR, type XLError } from '../core/index.ts'
import { num, optNum } from '../evaluate/services.ts'
import type { Value, WorksheetFunction } from '../types.ts'

/** Largest array that a function builds; beyond it the answer is #NUM!. */
export const MAX_ENTRIES = 5_000_000
/** Longest text that a function builds: what one cell can hold. */
export const MAX_TEXT = 32_767

/** A result as formulas may see it: what is not a finite number is #NUM!, and minus zero is zero. */
export const finite = (n: number): number | XLError => (Number.isFinite(n) ? n + 0 : ERR.NUM)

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

/** A value as a number where texts count only as plain decimal numerals; NaN for anything else. */
export function plainNumber(v: Value): number {
  if (typeof v === 'number') return v
  if (typeof v === 'boolean') return v ? 1 : 0
  if (v === null || v === undefined) return 0
  if (typeof v !== 'string') return Number.NaN
  const text = v.trim()
  return text === '' ? 0 : (decimalNumber(text) ?? Number.NaN)
}
