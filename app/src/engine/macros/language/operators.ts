// What the operators make of any two values. Code that runs often handles two numbers itself and comes here for the
// rest.
import { VArray } from './array.ts'
import { compare, scalar, toBool, toInt, toNumber, toStr } from './convert.ts'
import { fail } from './errors.ts'
import type { Runtime } from './host.ts'
import { like } from './like.ts'
import { EMPTY, type MacroValue, NULLV, VDate, VObject } from './macro-values.ts'
import type { BinaryOp, CompareOp } from './parse/tree.ts'

const isNull = (a: MacroValue, b: MacroValue): boolean => a === NULLV || b === NULLV

function add(a: MacroValue, b: MacroValue): MacroValue {
  if (isNull(a, b)) return NULLV
  if (typeof a === 'string' && (typeof b === 'string' || b === EMPTY)) return b === EMPTY ? a : a + b
  if (typeof b === 'string' && a === EMPTY) return b
  const sum = toNumber(a) + toNumber(b)
  return a instanceof VDate || b instanceof VDate ? new VDate(sum) : sum
}

function subtract(a: MacroValue, b: MacroValue): MacroValue {
  if (isNull(a, b)) return NULLV
  const difference = toNumber(a) - toNumber(b)
  // Days between two dates are a number.
  return a instanceof VDate && !(b instanceof VDate) ? new VDate(difference) : difference
}

const multiply = (a: MacroValue, b: MacroValue): MacroValue => (isNull(a, b) ? NULLV : toNumber(a) * toNumber(b))

function divide(a: MacroValue, b: MacroValue): MacroValue {
  if (isNull(a, b)) return NULLV
  const divisor = toNumber(b)
  if (divisor === 0) throw fail.zero()
  return toNumber(a) / divisor
}

/** Whole-number division after rounding both sides. */
function quotient(a: MacroValue, b: MacroValue): number {
  const divisor = toInt(b)
  if (divisor === 0) throw fail.zero()
  return Math.trunc(toInt(a) / divisor) + 0
}

/** The rest of that division, with the sign of the left side. */
function modulo(a: MacroValue, b: MacroValue): number {
  const divisor = toInt(b)
  if (divisor === 0) throw fail.zero()
  return (toInt(a) % divisor) + 0
}

function power(a: MacroValue, b: MacroValue): number {
  const result = toNumber(a) ** toNumber(b)
  if (Number.isNaN(result)) throw fail.badCall()
  return result
}

export function join(a: MacroValue, b: MacroValue): MacroValue {
  if (a === NULLV) return b === NULLV ? NULLV : toStr(b)
  return b === NULLV ? toStr(a) : toStr(a) + toStr(b)
}

/** Whether a comparison that came out as `r` (-1, 0 or 1) holds. */
export function holds(op: CompareOp, r: number): boolean {
  switch (op) {
    case '=':
      return r === 0
    case '<>':
      return r !== 0
    case '<':
      return r < 0
    case '>':
      return r > 0
    case '<=':
      return r <= 0
    case '>=':
      return r >= 0
  }
}

/** And, Or and Xor of two Booleans are logical; of anything else they work on the bits. */
function bits(op: 'and' | 'or' | 'xor', a: MacroValue, b: MacroValue): MacroValue {
  const both = typeof a === 'boolean' && typeof b === 'boolean'
  if (a === NULLV || b === NULLV) return bitsOfNull(op, a === NULLV ? b : a)
  const x = toInt(a)
  const y = toInt(b)
  const result = op === 'and' ? x & y : op === 'or' ? x | y : x ^ y
  return both ? result !== 0 : result
}

/** With Null, only what the other side decides alone is known: False And Null, True Or Null. */
function bitsOfNull(op: 'and' | 'or' | 'xor', other: MacroValue): MacroValue {
  if (other === NULLV || op === 'xor') return NULLV
  return (toInt(other) === 0) === (op === 'and') ? other : NULLV
}

export function not(v: MacroValue): MacroValue {
  if (typeof v === 'boolean') return !v
  // People ask in this way whether an array has elements: (Not Not list) = 0.
  if (v instanceof VArray) return v.data.length === 0 ? -1 : -2
  return v === NULLV ? NULLV : ~toInt(v)
}

export function negate(v: MacroValue): MacroValue {
  if (v === NULLV) return NULLV
  return v instanceof VDate ? new VDate(-v.v) : 0 - toNumber(v)
}

const isSame = (a: MacroValue, b: MacroValue): boolean =>
  a === b || (a instanceof VObject && b instanceof VObject && a.same(b))

/** Any binary operator on any two values; objects count by their default members, except for Is. */
export function combine(
  op: BinaryOp,
  left: MacroValue,
  right: MacroValue,
  rt: Runtime | null,
  textMode: boolean,
): MacroValue {
  if (op === 'is') return isSame(left, right)
  const a = scalar(left, rt)
  const b = scalar(right, rt)
  switch (op) {
    case '+':
      return add(a, b)
    case '-':
      return subtract(a, b)
    case '*':
      return multiply(a, b)
    case '/':
      return divide(a, b)
    case '\\':
      return quotient(a, b)
    case 'mod':
      return modulo(a, b)
    case '^':
      return power(a, b)
    case '&':
      return join(a, b)
    case 'like':
      return like(toStr(a), toStr(b), textMode)
    case 'and':
    case 'or':
    case 'xor':
      return bits(op, a, b)
    case 'eqv':
      return toBool(a) === toBool(b)
    case 'imp':
      return !toBool(a) || toBool(b)
    default: {
      const r = compare(a, b, rt, textMode)
      return r === null ? NULLV : holds(op, r)
    }
  }
}
