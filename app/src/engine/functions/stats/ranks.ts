// Places in an ordered list: the k-th largest, percentiles, and the rank of a number.
import {
  compareNumbers,
  countPassing,
  ERR,
  isErr,
  round15,
  toNum,
  wholeAbove,
  wholePart,
  type XLError,
} from '../../core/index.ts'
import { def, finite, lift1, num, numbersOf } from '../../evaluate/services.ts'
import type { Value } from '../../types.ts'
import { sorted } from './remembered.ts'

/** Registers a function of an ordered list and one more number. */
function ofSorted(names: string, compute: (order: Float64Array, x: number) => number | XLError): void {
  const f = ([array, second]: Value[]): Value => {
    const list = numbersOf(array)
    if (isErr(list)) return list
    const x = num(second)
    if (isErr(x)) return x
    const result = compute(sorted(list), x)
    return typeof result === 'number' ? finite(result) : result
  }
  def(names, f, { min: 2, max: 2, lift: [1] })
}

/** Registers a function that picks the k-th element, for every k of an array. */
function pickingKth(name: string, place: (k: number, count: number) => number): void {
  const f = ([array, k]: Value[]): Value => {
    const list = numbersOf(array)
    if (isErr(list)) return list
    const order = sorted(list)
    return lift1(k, v => {
      const n = toNum(v)
      return isErr(n) ? n : (order[place(wholeAbove(n), order.length)] ?? ERR.NUM)
    })
  }
  def(name, f, { min: 2, max: 2 })
}
pickingKth('LARGE', (k, count) => count - k)
pickingKth('SMALL', k => k - 1)

/** The value at a place between two elements, counted from 0. */
function interpolate(order: Float64Array, place: number): number {
  const low = Math.floor(place)
  const value = order[low]!
  return low === place ? value : value + (place - low) * (order[low + 1]! - value)
}

/** The value below which lies the share p, with the smallest element at 0 and the largest at 1. */
const inclusive = (order: Float64Array, p: number): number | XLError =>
  p >= 0 && p <= 1 && order.length > 0 ? interpolate(order, (order.length - 1) * p) : ERR.NUM

/** The same with room for smaller and larger values on either side of the list. */
function exclusive(order: Float64Array, p: number): number | XLError {
  // 1/49 of 49 is a little below 1 in binary fractions, but it means the first element.
  const place = round15((order.length + 1) * p) - 1
  return p > 0 && p < 1 && place >= 0 && place <= order.length - 1 ? interpolate(order, place) : ERR.NUM
}

ofSorted('PERCENTILE PERCENTILE.INC', inclusive)
ofSorted('PERCENTILE.EXC', exclusive)
ofSorted('QUARTILE QUARTILE.INC', (order, quart) => inclusive(order, wholePart(quart) / 4))
ofSorted('QUARTILE.EXC', (order, quart) => exclusive(order, wholePart(quart) / 4))

/** Registers a ranking; `rank` knows how many entries are better than the number and how many equal it. */
function ranking(names: string, rank: (better: number, equal: number) => number): void {
  const f = ([number, ref, order]: Value[]): Value => {
    const list = numbersOf(ref)
    if (isErr(list)) return list
    const x = num(number)
    if (isErr(x)) return x
    const ascending = num(order)
    if (isErr(ascending)) return ascending
    const ordered = sorted(list)
    const smaller = countPassing(ordered, other => compareNumbers(other, x) < 0)
    const notLarger = countPassing(ordered, other => compareNumbers(other, x) <= 0)
    if (smaller === notLarger) return ERR.NA
    return rank(ascending === 0 ? ordered.length - notLarger : smaller, notLarger - smaller)
  }
  def(names, f, { min: 2, max: 3, lift: [0] })
}
ranking('RANK RANK.EQ', better => better + 1)
ranking('RANK.AVG', (better, equal) => better + (equal + 1) / 2)

/** Where x stands in the list, from 0 for the smallest to 1 for the largest. */
function share(order: Float64Array, x: number): number | XLError {
  const last = order.length - 1
  if (last < 0) return ERR.NUM
  if (x < order[0]! || x > order[last]!) return ERR.NA
  const above = countPassing(order, other => other < x)
  if (order[above] === x) return above / last
  const below = order[above - 1]!
  return (above - 1 + (x - below) / (order[above]! - below)) / last
}

def(
  'PERCENTRANK PERCENTRANK.INC',
  ([array, number, significance]) => {
    const list = numbersOf(array)
    if (isErr(list)) return list
    const x = num(number)
    if (isErr(x)) return x
    const digits = significance === undefined ? 3 : num(significance)
    if (isErr(digits)) return digits
    const place = share(sorted(list), x)
    if (isErr(place)) return place
    const factor = 10 ** digits
    return finite(Math.floor(round15(place * factor)) / factor)
  },
  { min: 2, max: 3, emptyIsZero: true, lift: [1] },
)
