// Averages, counts, extremes and middle values of lists of numbers.
import { ERR, isErr, Matrix, RangeRef, remembering, toNum, type XLError } from '../../core/index.ts'
import {
  accumulating,
  def,
  eachArg,
  finite,
  joinedTotal,
  type NumsOptions,
  numbersOf,
  nums,
  sharedNumbers,
} from '../../evaluate/services.ts'
import type { Value } from '../../types.ts'
import { sorted, sortedStretch } from './remembered.ts'
import { addSized, joinedSized, meanOf, NOTHING } from './sums.ts'

/** Booleans and texts of references count as numbers. */
export const COUNT_ALL: NumsOptions = { countBoolsInRefs: true, textAsZero: true }

/** Shorter lists are quicker to compute with than to look up. */
const LONG_LIST = 200

/** Registers a function of all the numbers among its arguments. */
export function ofList(
  names: string,
  compute: (list: readonly number[]) => number | XLError,
  reading?: NumsOptions,
): void {
  const result = (list: readonly number[]): number | XLError => {
    const computed = compute(list)
    return typeof computed === 'number' ? finite(computed) : computed
  }
  // Formulas that ask about one long reference share its list.
  const shared = remembering(result)
  def(names, args => {
    const list = args.length === 1 ? numbersOf(args[0], reading) : nums(args, reading)
    if (isErr(list)) return list
    return list.length < LONG_LIST ? result(list) : shared(list)
  })
}

const NONE = { ...NOTHING, size: 0, count: 0 }

function defAverage(name: string, reading?: NumsOptions): void {
  const add = (before: typeof NONE, list: readonly number[], from: number, to: number): typeof NONE => ({
    ...addSized(before, list, from, to),
    count: before.count + to - from,
  })
  const join = (a: typeof NONE, b: typeof NONE): typeof NONE => ({ ...joinedSized(a, b), count: a.count + b.count })
  const total = accumulating(NONE, add, reading, joinedTotal(NONE, add, join))
  const f = (args: Value[]): Value => {
    const sum = total(args)
    if (isErr(sum)) return sum
    return sum.count === 0 ? ERR.DIV0 : finite(meanOf(sum, sum.count))
  }
  def(name, f, { min: 1 })
}
defAverage('AVERAGE')
defAverage('AVERAGEA', COUNT_ALL)

/** Registers a search for the number that `better` prefers to all others; `worst` is what any number beats. */
function defExtreme(
  name: string,
  worst: number,
  better: (a: number, b: number) => number,
  reading?: NumsOptions,
): void {
  const best = (before: number, list: readonly number[], from: number, to: number): number => {
    let found = before
    for (let i = from; i < to; i++) found = better(found, list[i]!)
    return found
  }
  const extreme = accumulating(worst, best, reading, joinedTotal(worst, best, better))
  def(name, args => {
    const found = extreme(args)
    return found === worst ? 0 : found
  })
}
defExtreme('MAX', Number.NEGATIVE_INFINITY, Math.max)
defExtreme('MIN', Number.POSITIVE_INFINITY, Math.min)
defExtreme('MAXA', Number.NEGATIVE_INFINITY, Math.max, COUNT_ALL)
defExtreme('MINA', Number.POSITIVE_INFINITY, Math.min, COUNT_ALL)

function median(order: Float64Array): number | XLError {
  const middle = order.length / 2
  return finite(Number.isInteger(middle) ? (order[middle - 1]! + order[middle]!) / 2 : order[Math.floor(middle)]!)
}
def('MEDIAN', args => {
  const shared = args.length === 1 ? sharedNumbers(args[0]) : null
  if (shared) return shared.firstError ?? median(sortedStretch(shared))
  const list = nums(args)
  return isErr(list) ? list : median(sorted(list))
})

/** How many values of an argument pass a test, which also learns whether they come from a reference. */
function countValues(arg: Value, test: (v: Value, inRef: boolean) => boolean): number {
  let n = 0
  eachArg(arg, (v, inRef) => {
    if (test(v, inRef)) n++
    return undefined
  })
  return n
}

const isFilled = (v: Value): boolean => v !== null && v !== undefined

function countNumbers(arg: Value): number {
  const shared = sharedNumbers(arg)
  if (shared) return shared.to - shared.from
  return countValues(
    arg,
    (v, inRef) => typeof v === 'number' || (!inRef && isFilled(v) && typeof toNum(v) === 'number'),
  )
}

function countFilled(arg: Value): number {
  const shared = sharedNumbers(arg, COUNT_ALL)
  return shared ? shared.to - shared.from + shared.errors : countValues(arg, isFilled)
}

def('COUNT', args => args.reduce<number>((n, arg) => n + countNumbers(arg), 0))
def('COUNTA', args => args.reduce<number>((n, arg) => n + countFilled(arg), 0))
def(
  'COUNTBLANK',
  ([range]) => (range instanceof RangeRef ? range.size - countValues(range, v => isFilled(v) && v !== '') : ERR.VALUE),
  { min: 1, max: 1, eachReference: true },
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
