// The steps that most time is spent in: storing into local variables, and tests. Two numbers, or a value of
// the very type of the variable, take the short way; everything else goes to the general one. `s = s + i`
// and `If a < b` are one step each.
import { isTrue } from '../convert.ts'
import type { MacroValue } from '../macro-values.ts'
import { combine, holds } from '../operators.ts'
import type { CompareOp } from '../parse/tree.ts'
import type { Frame, Step, Variable } from '../run/frame.ts'
import type { VbaProgram } from '../run/program.ts'
import { type Body, type Operand, read, type Target } from './body.ts'

/** The numbers that a variable of a type holds without being converted; any number when it takes fractions. */
export function rangeOf(type: string | undefined): readonly [number, number] {
  switch (type) {
    case 'integer':
      return [-32_768, 32_767]
    case 'long':
      return [-2_147_483_648, 2_147_483_647]
    case undefined:
    case 'double':
    case 'single':
    case 'decimal':
      return [-Number.MAX_VALUE, Number.MAX_VALUE]
    default:
      // Nothing lies in this range: everything is converted.
      return [1, 0]
  }
}

type General = (f: Frame, slot: Variable, v: MacroValue) => number

/** A step that stores a value in the local variable `k` of a declared type. */
export function storeLocal(
  m: VbaProgram,
  k: number,
  type: string | undefined,
  value: Operand,
  general: General,
  next: number,
): Step {
  if (type === 'string') {
    return f => {
      const v = read(value, f)
      const slot = f.s[k]!
      if (typeof v !== 'string' || slot.type !== type) return general(f, slot, v)
      slot.v = v
      return next
    }
  }
  const [lowest, highest] = rangeOf(type)
  if (lowest <= highest && type !== undefined) {
    const op = value.of?.op
    if (op === '+' || op === '-') return storeSum(m, k, type, value, general, next)
    const isWhole = highest !== Number.MAX_VALUE
    return f => {
      const v = read(value, f)
      const slot = f.s[k]!
      const fits = typeof v === 'number' && v >= lowest && v <= highest && (!isWhole || v === (v | 0))
      if (!fits || slot.type !== type) return general(f, slot, v)
      slot.v = v
      return next
    }
  }
  return f => {
    const v = read(value, f)
    const slot = f.s[k]!
    // An object that the variable holds takes the value itself.
    if (typeof v === 'object' || typeof slot.v === 'object' || slot.type !== undefined) return general(f, slot, v)
    slot.v = v
    return next
  }
}

/** The same for a sum or difference. */
function storeSum(m: VbaProgram, k: number, type: string, value: Operand, general: General, next: number): Step {
  const { op, a, b } = value.of!
  const [lowest, highest] = rangeOf(type)
  const isWhole = highest !== Number.MAX_VALUE
  // The checks stand in both steps: a function of their own for them would cost as much as the rest.
  const slow = (f: Frame, x: MacroValue, y: MacroValue): number => general(f, f.s[k]!, combine(op, x, y, m, false))
  const sign = op === '+' ? 1 : -1
  if (b.isLiteral && typeof b.lit === 'number' && a.k >= 0) {
    const from = a.k
    const by = sign * b.lit
    return f => {
      const x = f.s[from]!.v
      const slot = f.s[k]!
      if (typeof x === 'number' && slot.type === type) {
        const n = x + by
        if (n >= lowest && n <= highest && (!isWhole || n === (n | 0))) {
          slot.v = n
          return next
        }
      }
      return slow(f, x, b.lit)
    }
  }
  return f => {
    const x = read(a, f)
    const y = read(b, f)
    const slot = f.s[k]!
    if (typeof x === 'number' && typeof y === 'number' && slot.type === type) {
      const n = x + sign * y
      if (n >= lowest && n <= highest && (!isWhole || n === (n | 0))) {
        slot.v = n
        return next
      }
    }
    return slow(f, x, y)
  }
}

/** Writes a test: the steps behind it run when it comes out as `wanted`, otherwise those at `target`. */
export function unless(b: Body, cond: Operand, target: Target, wanted: boolean): void {
  const next = b.here + 1
  const test = tested(b, cond)
  b.emit(f => (test(f) === wanted ? next : target.pc))
}

/** The end of a loop: back to `start` while the test comes out as `wanted`. A round costs this many steps. */
export function again(b: Body, cond: Operand, start: number, wanted: boolean, cost: number): void {
  const next = b.here + 1
  const test = tested(b, cond)
  const { m } = b
  b.emit(f => {
    if (test(f) !== wanted) return next
    return (m.left -= cost) < 0 ? m.tick(f, start) : start
  })
}

/** Whether a condition holds. */
function tested({ m, code }: Body, cond: Operand): (f: Frame) => boolean {
  const { of } = cond
  if (!of || !COMPARISONS.has(of.op)) {
    return f => {
      const v = read(cond, f)
      return typeof v === 'boolean' ? v : isTrue(v, m)
    }
  }
  const { a, b } = of
  const op = of.op as CompareOp
  const less = holds(op, -1)
  const same = holds(op, 0)
  const more = holds(op, 1)
  return f => {
    const x = read(a, f)
    const y = read(b, f)
    if (typeof x === 'number' && typeof y === 'number') return x < y ? less : x > y ? more : same
    return isTrue(combine(op, x, y, m, code.textCompare), m)
  }
}
const COMPARISONS = new Set(['=', '<>', '<', '>', '<=', '>='])
