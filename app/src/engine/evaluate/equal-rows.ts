// A:A=D2 over a long column. Formulas down a table each compare the same column with a value of their own, as in
// SUMPRODUCT((A:A=D2)*B:B): the rows that hold it are looked up, instead of comparing all again.
import { areEqual, isErr, Matrix } from '../core/index.ts'
import type { Value } from '../types.ts'
import { LONGEST_KEPT } from './args.ts'
import { perList, positionsOf } from './list-indexes.ts'

/** After this many comparisons of a column it pays to note where its values stand. */
const MANY = 20

interface Compared {
  times: number
  /** What its rows give for a value that none of them holds: errors stay, all others are FALSE. */
  none: Value[]
}
const compared = perList((): Compared => ({ times: 0, none: [] }))

/**
 * Which rows of an array of one long column equal a single value. Null where each must be compared: for the first
 * formulas, and for values that a blank equals, too.
 */
export function equalRows(array: Value, value: Value): Matrix | null {
  if (!(array instanceof Matrix && array.column) || array.column.length > LONGEST_KEPT) return null
  if (!value || (typeof value !== 'number' && typeof value !== 'string')) return null
  const { column, whole } = array
  const known = compared(column)
  const found = ++known.times > MANY ? positionsOf(column, value) : null
  if (!found) return null
  const compare = (v: Value): Value => (isErr(v) ? v : areEqual(v, value))
  const { none } = known
  for (let r = none.length; r < column.length; r++) none.push(isErr(column[r]) ? column[r] : false)
  const rows = none.slice()
  for (const r of found) rows[r] = compare(column[r])
  const isLonger = whole && whole.rows > column.length
  return Matrix.ofColumn(rows, isLonger ? { ...whole, rest: compare(whole.rest) } : undefined)
}
