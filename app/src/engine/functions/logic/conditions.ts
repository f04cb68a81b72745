// Functions that choose between values. They receive formula trees and evaluate only what the choice
// needs; a chosen reference stays a reference, so that SUM(IF(…,A1:A9,B1:B9)) sums its cells.
import { compareValues, ERR, isErr, Matrix, RangeRef, toBool, typeRank } from '../../core/index.ts'
import { evaluate } from '../../evaluate/index.ts'
import { def, deref, liftN } from '../../evaluate/services.ts'
import type { EvalContext, Node, Value } from '../../types.ts'

/** Whether a value stands for several, so that the choice is made for each of them. */
const isMulti = (v: Value): boolean => v instanceof Matrix || (v instanceof RangeRef && !v.isCell)

/** What an argument left empty, as in IF(A1,,1), is chosen as. */
const orZero = (v: Value): Value => (v === undefined ? 0 : v)

/** A branch of IF, or what stands in for one that was not written. */
const branch = (node: Node | undefined, missing: boolean, ctx: EvalContext): Value =>
  node ? orZero(evaluate(node, ctx)) : missing

def(
  'IF',
  ([condition, yes, no], ctx) => {
    const test = evaluate(condition!, ctx)
    if (isMulti(test)) {
      return liftN([test, branch(yes, true, ctx), branch(no, false, ctx)], (element, a, b) => {
        const holds = toBool(element)
        return isErr(holds) ? holds : holds ? a : b
      })
    }
    const holds = toBool(deref(test))
    if (isErr(holds)) return holds
    return holds ? branch(yes, true, ctx) : branch(no, false, ctx)
  },
  { min: 1, max: 3, lazy: true },
)

def(
  'IFS',
  (nodes, ctx) => {
    for (let i = 0; i + 1 < nodes.length; i += 2) {
      const test = evaluate(nodes[i]!, ctx)
      if (isMulti(test)) {
        const others = nodes.slice(i + 1).map(node => evaluate(node, ctx))
        return liftN([test, ...others], firstThatHolds)
      }
      const holds = toBool(deref(test))
      if (isErr(holds)) return holds
      if (holds) return evaluate(nodes[i + 1]!, ctx)
    }
    return ERR.NA
  },
  { min: 2, lazy: true },
)

/** The value behind the first condition that holds, of conditions and values in turn. */
function firstThatHolds(...pairs: Value[]): Value {
  for (let i = 0; i + 1 < pairs.length; i += 2) {
    const holds = toBool(pairs[i])
    if (isErr(holds)) return holds
    if (holds) return pairs[i + 1]
  }
  return ERR.NA
}

const isBlank = (v: Value) => v === null || v === undefined
const isSingle = (v: Value) => isBlank(v) || typeRank(v) < 5

/** Whether SWITCH takes two values for the same: the number 1 is neither the text 1 nor TRUE. */
const sameValue = (a: Value, b: Value): boolean =>
  isSingle(a) && isSingle(b) && typeRank(a) === typeRank(b) && compareValues(a, b) === 0

def(
  'SWITCH',
  ([expression, ...nodes], ctx) => {
    const value = deref(evaluate(expression!, ctx))
    if (value instanceof Matrix) {
      const all = nodes.map(node => evaluate(node, ctx))
      return liftN([value, ...all], (element, ...rest) => switchValue(element, rest.length, i => rest[i]))
    }
    return switchValue(value, nodes.length, i => evaluate(nodes[i]!, ctx))
  },
  { min: 3, lazy: true },
)

/** The result after the first value that is the same; `at` gives the values, results and default in turn. */
function switchValue(value: Value, count: number, at: (i: number) => Value): Value {
  if (isErr(value)) return value
  let i = 0
  for (; i + 1 < count; i += 2) if (sameValue(deref(at(i)), value)) return at(i + 1)
  return i < count ? at(i) : ERR.NA
}

/** IFERROR and IFNA: a second value in place of some errors, looked at only when it is needed. */
function defReplacement(name: string, isReplaced: (v: Value) => boolean): void {
  def(
    name,
    ([node, instead], ctx) => {
      const value = evaluate(node!, ctx)
      if (isMulti(value)) return liftN([value, evaluate(instead!, ctx)], (v, other) => (isReplaced(v) ? other : v))
      return isReplaced(deref(value)) ? evaluate(instead!, ctx) : value
    },
    { min: 2, max: 2, lazy: true },
  )
}
defReplacement('IFERROR', isErr)
defReplacement('IFNA', v => v === ERR.NA)
