// The operators of formulas, on single values and element by element on arrays.
import {
  areEqual,
  compareValues,
  ERR,
  isErr,
  isSameNumber,
  Lambda,
  Matrix,
  RangeRef,
  toNum,
  toStr,
  withoutNoise,
  type XLError,
} from '../core/index.ts'
import type { BinaryOp, EvalContext, Value } from '../types.ts'
import { deref, deref1, liftN, onceForColumns } from './args.ts'
import { equalRows } from './equal-rows.ts'

const compare = (op: BinaryOp, order: number): boolean => {
  switch (op) {
    case '<':
      return order < 0
    case '>':
      return order > 0
    case '<=':
      return order <= 0
    default:
      return order >= 0
  }
}

/**
 * A sum is 0 when it is smaller than this part of its larger operand: only rounding errors are left then. Sums of whole
 * numbers have none.
 */
const ROUNDING_ERROR = 4e-14

/** x + y without the rounding errors of binary fractions, so that 1.1*3-3.3 is 0. */
function add(x: number, y: number): number | XLError {
  const n = x + y
  if (!Number.isFinite(n)) return ERR.NUM
  if (n === 0) return 0
  const size = Math.max(Math.abs(x), Math.abs(y))
  if (Math.abs(n) < ROUNDING_ERROR * size && !(Number.isInteger(x) && Number.isInteger(y))) return 0
  return withoutNoise(n, size)
}

/** What an operator for numbers makes of two of them. */
export function calculate(op: BinaryOp, x: number, y: number): number | XLError {
  switch (op) {
    case '+':
      return add(x, y)
    case '-':
      return add(x, -y)
    case '*':
      return finite(x * y)
    case '/':
      return y === 0 ? ERR.DIV0 : finite(x / y)
    default:
      return x === 0 && y === 0 ? ERR.NUM : finite(x ** y)
  }
}
const finite = (n: number): number | XLError => (Number.isFinite(n) ? n : ERR.NUM)

/** An operator applied to two single values; the left error comes first. */
export function arith(op: BinaryOp, a: Value, b: Value): Value {
  if (isErr(a)) return a
  if (isErr(b)) return b
  if (op === '&') {
    const left = toStr(a)
    if (typeof left !== 'string') return left
    const right = toStr(b)
    return typeof right === 'string' ? left + right : right
  }
  if (op === '+' || op === '-' || op === '*' || op === '/' || op === '^') {
    const x = toNum(a)
    if (typeof x !== 'number') return x
    const y = toNum(b)
    return typeof y === 'number' ? calculate(op, x, y) : y
  }
  if (op === '=' || op === '<>') return areEqual(a, b) === (op === '=')
  return compare(op, compareValues(a, b))
}

/** Whether texts differ in their first or last letter, which tells most texts apart without a copy of them. */
function differAtEnds(a: string, b: string): boolean {
  return differ(a.charCodeAt(0), b.charCodeAt(0)) || differ(a.charCodeAt(a.length - 1), b.charCodeAt(b.length - 1))
}
/** The bit by which small and capital letters differ, a to z. */
const SMALL = 32
const differ = (a: number, b: number): boolean => a < 128 && b < 128 && (a | SMALL) !== (b | SMALL)

function isEqual(a: Value, b: Value): Value {
  if (typeof a === 'number' && typeof b === 'number') return isSameNumber(a, b)
  if (typeof a === 'string' && typeof b === 'string' && a !== '' && b !== '' && differAtEnds(a, b)) return false
  return arith('=', a, b)
}

/** The operators that formulas apply most to long columns, with what they mostly meet there first. */
const ELEMENTWISE: ReadonlyMap<BinaryOp, (a: Value, b: Value) => Value> = new Map([
  ['=', isEqual],
  [
    '*',
    (a: Value, b: Value) => {
      if (typeof a === 'number' && typeof b === 'number') return finite(a * b)
      if (typeof a === 'boolean' && typeof b === 'boolean') return Number(a && b)
      return typeof a === 'boolean' && typeof b === 'number' ? finite(a ? b : 0 * b) : arith('*', a, b)
    },
  ],
])

/** An operator applied to two evaluated operands, element by element where one is an array. */
export function binary(op: BinaryOp, a: Value, b: Value): Value {
  if (typeof a === 'number' && typeof b === 'number') {
    if (op === '+') return add(a, b)
    if (op === '*') return finite(a * b)
  }
  if (a instanceof Lambda || b instanceof Lambda) return ERR.CALC
  if (isArea(a) || isArea(b)) {
    const operands = [deref(a), deref(b)] as const
    const equal = op === '=' ? (equalRows(operands[0], operands[1]) ?? equalRows(operands[1], operands[0])) : null
    if (equal) return equal
    const compute = (): Value => liftN(operands, ELEMENTWISE.get(op) ?? ((x, y) => arith(op, x, y)))
    // A:A=D2 is another one in each formula.
    const isShared = op === '&' || (a instanceof RangeRef && b instanceof RangeRef)
    return isShared ? onceForColumns(op, operands, compute) : compute()
  }
  return arith(op, a, b)
}

const isArea = (v: Value): boolean => v instanceof RangeRef || v instanceof Matrix

/** What "@" picks: of a column or row of cells the one beside the formula, of an array the first element. */
export function implicitIntersect(value: Value, ctx: EvalContext): Value {
  if (!(value instanceof RangeRef) || value.isCell) return deref1(value)
  const { row = -1, col = -1 } = ctx
  if (value.c1 === value.c2 && row >= value.r1 && row <= value.r2) return value.sheet.getValue(row, value.c1)
  if (value.r1 === value.r2 && col >= value.c1 && col <= value.c2) return value.sheet.getValue(value.r1, col)
  return ERR.VALUE
}
