// Operators as functions over the frame. Two numbers, the usual case, are handled on the spot; everything else goes to
// `combine`. Each operator has a function of its own because the platform makes small functions with one purpose fast.
import type { MacroValue } from '../macro-values.ts'
import { combine } from '../operators.ts'
import type { BinaryOp } from '../parse/tree.ts'
import type { Frame } from '../run/frame.ts'
import type { VbaProgram } from '../run/program.ts'
import { type Operand, read } from './body.ts'

type Run = (f: Frame) => MacroValue

/** The value of an operator over two operands; `text` compares without regard to case. */
export function binary(op: BinaryOp, a: Operand, b: Operand, m: VbaProgram, text: boolean): Run {
  const slow = (x: MacroValue, y: MacroValue): MacroValue => combine(op, x, y, m, text)
  const make = FAST[op]
  if (make) return make(a, b, slow)
  return f => slow(read(a, f), read(b, f))
}

type Slow = (x: MacroValue, y: MacroValue) => MacroValue

const FAST: { readonly [op in BinaryOp]?: (a: Operand, b: Operand, slow: Slow) => Run } = {
  '+': (a, b, slow) => f => {
    const x = read(a, f)
    const y = read(b, f)
    return typeof x === 'number' && typeof y === 'number' ? x + y : slow(x, y)
  },
  '-': (a, b, slow) => f => {
    const x = read(a, f)
    const y = read(b, f)
    return typeof x === 'number' && typeof y === 'number' ? x - y : slow(x, y)
  },
  '*': (a, b, slow) => f => {
    const x = read(a, f)
    const y = read(b, f)
    return typeof x === 'number' && typeof y === 'number' ? x * y : slow(x, y)
  },
  '/': (a, b, slow) => f => {
    const x = read(a, f)
    const y = read(b, f)
    return typeof x === 'number' && typeof y === 'number' && y !== 0 ? x / y : slow(x, y)
  },
  mod: (a, b, slow) => f => {
    const x = read(a, f)
    const y = read(b, f)
    return typeof x === 'number' && typeof y === 'number' && y > 0 && x >= 0 && x === (x | 0) && y === (y | 0)
      ? x % y
      : slow(x, y)
  },
  '\\': (a, b, slow) => f => {
    const x = read(a, f)
    const y = read(b, f)
    return typeof x === 'number' && typeof y === 'number' && y > 0 && x >= 0 && x === (x | 0) && y === (y | 0)
      ? (x / y) | 0
      : slow(x, y)
  },
  '&': (a, b, slow) => f => {
    const x = read(a, f)
    const y = read(b, f)
    return typeof x === 'string' && typeof y === 'string' ? x + y : slow(x, y)
  },
  '=': (a, b, slow) => f => {
    const x = read(a, f)
    const y = read(b, f)
    return typeof x === 'number' && typeof y === 'number' ? x === y : slow(x, y)
  },
  '<>': (a, b, slow) => f => {
    const x = read(a, f)
    const y = read(b, f)
    return typeof x === 'number' && typeof y === 'number' ? x !== y : slow(x, y)
  },
  '<': (a, b, slow) => f => {
    const x = read(a, f)
    const y = read(b, f)
    return typeof x === 'number' && typeof y === 'number' ? x < y : slow(x, y)
  },
  '>': (a, b, slow) => f => {
    const x = read(a, f)
    const y = read(b, f)
    return typeof x === 'number' && typeof y === 'number' ? x > y : slow(x, y)
  },
  '<=': (a, b, slow) => f => {
    const x = read(a, f)
    const y = read(b, f)
    return typeof x === 'number' && typeof y === 'number' ? x <= y : slow(x, y)
  },
  '>=': (a, b, slow) => f => {
    const x = read(a, f)
    const y = read(b, f)
    return typeof x === 'number' && typeof y === 'number' ? x >= y : slow(x, y)
  },
  and: (a, b, slow) => f => {
    const x = read(a, f)
    const y = read(b, f)
    return typeof x === 'boolean' && typeof y === 'boolean' ? x && y : slow(x, y)
  },
  or: (a, b, slow) => f => {
    const x = read(a, f)
    const y = read(b, f)
    return typeof x === 'boolean' && typeof y === 'boolean' ? x || y : slow(x, y)
  },
}
