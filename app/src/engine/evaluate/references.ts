// Several references at once, which OFFSET and INDIRECT give for arrays: the same cells of several sheets, or each row
// of a list by itself. Functions with `eachReference` give one result for each.
import { ERR, Matrix, RangeRef } from '../core/index.ts'
import type { Value } from '../types.ts'
import { bget, deref } from './args.ts'

const isWide = (v: Value): boolean => v instanceof RangeRef && !v.isCell

/** References in the shape of an array. Read as values it holds what stands in single cells, and #VALUE! for areas. */
export class References extends Matrix {
  /** The references themselves, or why one of them isn't there. */
  readonly refs: Matrix
  /** Whether one of them is an area, which has no single value. */
  readonly hasAreas: boolean

  constructor(refs: Matrix) {
    super(refs.map(v => (v instanceof RangeRef ? (v.isCell ? v.value(0, 0) : ERR.VALUE) : v)).data)
    this.refs = refs
    this.hasAreas = refs.flat().some(isWide)
  }
}

/** What a function finds for single values, or all that it finds for the elements of arrays. */
export function findEach(values: readonly Value[], find: (...values: Value[]) => Value): Value {
  const read = values.map(deref)
  const arrays = read.flatMap(v => (v instanceof Matrix ? [v.complete()] : []))
  const rows = Math.max(1, ...arrays.map(array => array.rows))
  const cols = Math.max(1, ...arrays.map(array => array.cols))
  const at = (r: number, c: number): Value => find(...read.map(v => bget(v, r, c)))
  return rows === 1 && cols === 1 ? at(0, 0) : new References(Matrix.fill(rows, cols, at))
}
