// What statistics remember of long columns. The formulas down a table often ask about the same ones
// (the rank of every row, a line's value at it): they are sorted, and lines fitted, once for them all.

import { lowerBound } from '../../core/filled-rows.ts'
import { RangeRef, recent, remembering } from '../../core/index.ts'
import type { Stretch } from '../../evaluate/services.ts'
import type { CellValue, Value } from '../../types.ts'
import { type Line, vectorOf } from '../lookup/line.ts'

/** The list that an argument shares with other formulas, if it is a long column of cells. */
function sharedLine(v: Value): Line | null {
  if (!(v instanceof RangeRef) || v.cols > 1 || v.rows === 1) return null
  const line = vectorOf(v)
  return line.shared ? line : null
}

/** The numbers of a list in ascending order. */
export const sorted: (list: readonly number[]) => Float64Array = remembering(list => new Float64Array(list).sort())

/** The numbers of a stretch of a list in ascending order, with room to grow. */
interface Ordered {
  from: number
  to: number
  numbers: Float64Array
}
const ordered = remembering((_: readonly number[]): Ordered[] => [])
/** When the next formula's stretch begins or ends further away than this, sorting again is about as quick. */
const NEAR = 32

function insert(numbers: Float64Array, length: number, n: number): void {
  const at = lowerBound(numbers.subarray(0, length), n)
  numbers.copyWithin(at + 1, at, length)
  numbers[at] = n
}
function remove(numbers: Float64Array, length: number, n: number): void {
  const at = lowerBound(numbers.subarray(0, length), n)
  numbers.copyWithin(at, at + 1, length)
}

/**
 * The numbers of a long stretch in ascending order, to be read at once: for a formula whose stretch is nearly the
 * one of the formula above, only the numbers that came or went are moved.
 */
export function sortedStretch({ list, from, to }: Stretch): Float64Array {
  const known = ordered(list)
  const near = recent(
    known,
    own =>
      Math.abs(own.from - from) <= NEAR &&
      Math.abs(own.to - to) <= NEAR &&
      Math.max(own.to, to) - Math.min(own.from, from) <= own.numbers.length,
    () => {
      const numbers = new Float64Array(Math.ceil((to - from) * 1.5) + 2 * NEAR)
      numbers.set(list.slice(from, to))
      numbers.subarray(0, to - from).sort()
      return { from, to, numbers }
    },
  )
  const { numbers } = near
  while (near.from > from) insert(numbers, near.to - near.from, list[--near.from]!)
  while (near.to < to) insert(numbers, near.to - near.from, list[near.to++]!)
  while (near.to > to) remove(numbers, near.to - near.from, list[--near.to]!)
  while (near.from < from) remove(numbers, near.to - near.from, list[near.from++]!)
  return numbers.subarray(0, to - from)
}

const isSame = (a: Line, b: Line): boolean => a.values === b.values && a.from === b.from && a.to === b.to

/**
 * Makes a memory for what two long columns come to together, such as the line through their points.
 * It keeps one result per first column; anything but two long columns is worked out again.
 */
export function memoryOfPairs<T>(): (first: Value, second: Value, compute: () => T) => T {
  const known = new WeakMap<readonly CellValue[], { a: Line; b: Line; result: T }>()
  return (first, second, compute) => {
    const a = sharedLine(first)
    const b = a && sharedLine(second)
    if (!b) return compute()
    const last = known.get(a.values)
    if (last && isSame(last.a, a) && isSame(last.b, b)) return last.result
    const result = compute()
    known.set(a.values, { a, b, result })
    return result
  }
}
