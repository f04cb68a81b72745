// Averages, counts, extremes and middle values of lists of numbers.
import { ERR, isErr, Matrix, RangeRef, toNum, type XLError } from '../core/index.ts'
import { def, eachArg, type NumsOptions, nums } from '../evaluate/services.ts'
import { finite } from '../fn_math/numeric.ts'
import type { FunctionOptions, Value } from '../types.ts'
import { numbersOf, sorted } from './numbers.ts'
import { mean } from './sums.ts'

/** Booleans and texts of references count as numbers. */
export const COUNT_ALL: NumsOptions = { countBoolsInRefs: true, textAsZero: true }

/** Shorter lists are quicker to compute with than to look up. */
const LONG_LIST = 200

/** Registers a function of all the numbers among its arguments. */
export function ofList(
  names: string,
  compute: (list: readonly number[]) => number | XLError,
  { reading, ...limits }: FunctionOptions & { reading?: NumsOptions } = {},
): void {
  /** Results by list: formulas that ask about one long column share its list. */
  const results = new WeakMap<readonly number[], number | XLError>()
  const f = (args: Value[]): Value => {
    const list = args.length === 1 && !reading ? numbersOf(args[0]) : nums(args, reading)
    if (isErr(list)) return list
    const known = list.length < LONG_LIST ? undefined : results.get(list)
    if (known !== undefined) return known
    const computed = compute(list)
    const result = typeof computed === 'number' ? finite(computed) : computed
    if (list.length >= LONG_LIST) results.set(list, result)
    return result
  }
  def(names, f, limits)
}

const average = (list: readonly number[]): number | XLError => (list.length === 0 ? ERR.DIV0 : mean(list))
ofList('AVERAGE', average, { min: 1 })
ofList('AVERAGEA', average, { min: 1, reading: COUNT_ALL })

const largest = (list: readonly number[]): number => (list.length === 0 ? 0 : list.reduce((a, b) => Math.max(a, b)))
const smallest = (list: readonly number[]): number => (list.length === 0 ? 0 : list.reduce((a, b) => Math.min(a, b)))
ofList('MAX', largest)
ofList('MIN', smallest)
ofList('MAXA', largest, { reading: COUNT_ALL })
ofList('MINA', smallest, { reading: COUNT_ALL })

ofList('MEDIAN', list => {
  const order = sorted(list)
  const middle = order.length / 2
  return Number.isInteger(middle) ? (order[middle - 1]! + order[middle]!) / 2 : order[Math.floor(middle)]!
})

/** How many of the values the arguments hold pass a test, which also learns whether they come from a reference. */
function countValues(args: readonly Value[], test: (v: Value, inRef: boolean) => boolean): number {
  let n = 0
  for (const arg of args) {
    eachArg(arg, (v, inRef) => {
      if (test(v, inRef)) n++
      return undefined
    })
  }
  return n
}

const isFilled = (v: Value): boolean => v !== null && v !== undefined

def('COUNT', args =>
  countValues(args, (v, inRef) => typeof v === 'number' || (!inRef && isFilled(v) && typeof toNum(v) === 'number')),
)
def('COUNTA', args => countValues(args, isFilled))
def(
  'COUNTBLANK',
  ([range]) =>
    range instanceof RangeRef ? range.size - countValues([range], v => isFilled(v) && v !== '') : ERR.VALUE,
  { min: 1, max: 1 },
)

/** The most frequent number; of several, the one that was counted up first. */
ofList('MODE MODE.SNGL', list => {
  const counts = new Map<number, number>()
  let best = 1
  let mode: number | null = null
  for (const x of list) {
    const n = (counts.get(x) ?? 0) + 1
    counts.set(x, n)
    if (n > best) {
      best = n
      mode = x
    }
  }
  return mode ?? ERR.NA
})

def('MODE.MULT', args => {
  const list = nums(args)
  if (isErr(list)) return list
  const counts = new Map<number, number>()
  let best = 0
  for (const x of list) {
    const n = (counts.get(x) ?? 0) + 1
    counts.set(x, n)
    best = Math.max(best, n)
  }
  if (best < 2) return ERR.NA
  return new Matrix([...counts].filter(([, n]) => n === best).map(([x]) => [x]))
})
