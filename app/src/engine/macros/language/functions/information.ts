// Built-in functions that tell what a value is, make and measure arrays, or choose between values.
import { XLError } from '../../../core/index.ts'
import { VArray } from '../array.ts'
import { dateLiteral, given, isNumeric, isTrue, scalar, toInt, typeName } from '../convert.ts'
import { fail } from '../errors.ts'
import type { Runtime } from '../host.ts'
import { EMPTY, type MacroValue, MISSING, NULLV, VDate, VObject } from '../macro-values.ts'
import { type Arguments, def } from './registry.ts'
import { arrayIn, intOr } from './text.ts'

def('isnumeric', 'expression', ([v], rt) => isNumeric(scalar(v, rt)))
def('isempty', 'expression', ([v], rt) => scalar(v, rt) === EMPTY)
def('isnull', 'expression', ([v], rt) => scalar(v, rt) === NULLV)
def('isdate', 'expression', ([x], rt) => {
  const v = scalar(x, rt)
  return v instanceof VDate || (typeof v === 'string' && dateLiteral(v) !== null)
})
def('isarray', 'varname', ([v]) => v instanceof VArray)
def('isobject', 'identifier', ([v]) => v instanceof VObject || v === null)
def('iserror', 'expression', ([v], rt) => scalar(v, rt) instanceof XLError)
def('ismissing', 'argname', ([v]) => v === MISSING)
def('erl', '', (_, rt) => rt.err.label)
def('typename', 'varname', ([v]) => typeName(v))

const TYPE_NUMBERS: ReadonlyMap<string, number> = new Map([
  ['Empty', 0],
  ['Null', 1],
  ['Integer', 2],
  ['Long', 3],
  ['Double', 5],
  ['Date', 7],
  ['String', 8],
  ['Error', 10],
  ['Boolean', 11],
  ['Variant()', 8204],
])
def('vartype', 'varname', ([v]) => TYPE_NUMBERS.get(typeName(v)) ?? 9)

def('array', 'arglist', (args, rt) =>
  VArray.from1D(
    args.map(v => (given(v) ? v : EMPTY)),
    rt.optionBase,
  ),
)

const boundOf = ([array, dimension]: Arguments, rt: Runtime, end: 0 | 1): number => {
  const { bounds, hasBounds } = arrayIn(array)
  const pair = bounds[intOr(dimension, 1, rt) - 1]
  if (!pair || !hasBounds) throw fail.subscript()
  return pair[end]
}
def('ubound', 'arrayname dimension', (args, rt) => boundOf(args, rt, 1))
def('lbound', 'arrayname dimension', (args, rt) => boundOf(args, rt, 0))

const orEmpty = (v: MacroValue | undefined): MacroValue => (v === undefined ? EMPTY : v)

def('iif', 'expression truepart falsepart', ([test, a, b], rt) => orEmpty(isTrue(test, rt) ? a : b))
def('choose', 'index choice', ([index, ...choices], rt) => {
  const v = choices[toInt(index, rt) - 1]
  return v === undefined ? NULLV : v
})
def('switch', 'varexpr', (args, rt) => {
  for (let i = 0; i + 1 < args.length; i += 2) if (isTrue(args[i], rt)) return orEmpty(args[i + 1])
  return NULLV
})
def('nz', 'value valueifnull', ([x, instead], rt) => {
  const v = scalar(x, rt)
  return v === NULLV ? (given(instead) ? instead : EMPTY) : v
})
