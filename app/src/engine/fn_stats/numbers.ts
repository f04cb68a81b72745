// The numbers that statistics read. The formulas down a table often ask about one long column (the
// rank of every row, its distance from the average): it is read, filtered and sorted once for them all.
import { isErr, RangeRef, type XLError } from '../core/index.ts'
import { nums } from '../evaluate/services.ts'
import { type Line, vectorOf } from '../fn_lookup/line.ts'
import type { CellValue, Value } from '../types.ts'

/** The list that an argument shares with other formulas, if it is a long column of cells. */
function sharedLine(v: Value): Line | null {
  if (!(v instanceof RangeRef) || v.cols > 1 || v.rows === 1) return null
  const line = vectorOf(v)
  return line.shared ? line : null
}

interface Stretch extends Pick<Line, 'from' | 'to'> {
  numbers: readonly number[] | XLError
}

/** Stretches remembered of one column. */
const MAX_STRETCHES = 8
/** The numbers taken out of shared columns, which are replaced as a whole when one of their cells changes. */
const stretches = new WeakMap<readonly CellValue[], Stretch[]>()

function numbersIn({ values, from, to }: Line): readonly number[] | XLError {
  const known = stretches.get(values) ?? []
  const same = known.find(stretch => stretch.from === from && stretch.to === to)
  if (same) return same.numbers
  const cells = values.slice(from, to)
  const numbers = cells.find(isErr) ?? cells.filter(v => typeof v === 'number')
  stretches.set(values, [{ from, to, numbers }, ...known.slice(0, MAX_STRETCHES - 1)])
  return numbers
}

/** The numbers of one argument, or the first error in it. The list may be shared: it is not to be changed. */
export function numbersOf(v: Value): readonly number[] | XLError {
  const line = v instanceof RangeRef ? sharedLine(v) : null
  return line ? numbersIn(line) : nums([v])
}

const orders = new WeakMap<readonly number[], Float64Array>()

/** The numbers of a list in ascending order. */
export function sorted(list: readonly number[]): Float64Array {
  let order = orders.get(list)
  if (!order) {
    order = new Float64Array(list).sort()
    orders.set(list, order)
  }
  return order
}

/** How many numbers of an ordered list come before the first one that `isBefore` denies. */
export function countWhile(order: Float64Array, isBefore: (x: number) => boolean): number {
  let from = 0
  let to = order.length
  while (from < to) {
    const middle = (from + to) >> 1
    if (isBefore(order[middle]!)) from = middle + 1
    else to = middle
  }
  return from
}

const isSame = (a: Line, b: Line): boolean => a.values === b.values && a.from === b.from && a.to === b.to

/**
 * Makes a memory for what two long columns come to together, such as the line through their points.
 * It keeps one result per first column; anything but two long columns is worked out anew.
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
