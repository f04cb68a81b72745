// What statistics remember of long columns. The formulas down a table often ask about the same ones
// (the rank of every row, a line's value at it): they are sorted, and lines fitted, once for them all.
import { RangeRef, remembering } from '../../core/index.ts'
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
