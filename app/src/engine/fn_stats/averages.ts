// Averages, counts, extremes and middle values of lists of numbers.
import { ERR, isErr, Matrix, RangeRef, toNum, type XLError } from '../core/index.ts'
import { def, eachArg, type NumsOptions, nums } from '../evaluate/services.ts'
import { finite } from '../fn_math/numeric.ts'
import type { FunctionOptions, Value } from '../types.ts'
import { mean } from './sums.ts'

/** Booleans and texts of references count as numbers. */
export const COUNT_ALL: NumsOptions = { countBoolsInRefs: true, textAsZero: true }

/** Registers a function of all the numbers among its arguments. */
export function ofList(
  names: string,
  compute: (list: number[]) => number | XLError,
  { reading, ...limits }: FunctionOptions & { reading?: NumsOptions } = {},
): void {
  const f = (args: Value[]): Value => {
    const list = nums(args, reading)
    if (isErr(list)) return list
    const result = compute(list)
    return typeof result === 'number' ? finite(result) : result
  }
  def(names, f, limits)
}

const average = (list: number[]): number | XLError => (list.length === 0 ? ERR.DIV0 : mean(list))
ofList('AVERAGE', average, { min: 1 })
ofList('AVERAGEA', average, { min: 1, reading: COUNT_ALL })

const largest = (list: number[]): number => (list.length === 0 ? 0 : list.reduce((a, b) => Math.max(a, b)))
const smallest = (list: number[]): number => (list.length === 0 ? 0 : list.reduce((a, b) => Math.min(a, b)))
ofList('MAX', largest)
ofList('MIN', smallest)
ofList('MAXA', largest, { reading: COUNT_ALL })
ofList('MINA', smallest, { reading: COUNT_ALL })

/** Numbers in ascending order. */
export const sorted = (list: readonly number[]): Float64Array => new Float64Array(list).sort()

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
