// The last step of a formula: whatever it came to becomes something a cell can hold.
import { ERR, isErr, Lambda, Matrix, RangeRef } from '../core/index.ts'
import type { CellValue, Value } from '../types.ts'

function finalizeSingle(v: Value): CellValue {
  if (typeof v === 'number') return Number.isFinite(v) ? v : ERR.NUM
  if (v === null || v === undefined) return 0
  if (v instanceof Lambda) return ERR.CALC
  return v instanceof Matrix || v instanceof RangeRef ? ERR.VALUE : v
}

/** Whether an array's element can stay as it is. */
const isFinal = (v: Value): boolean =>
  typeof v === 'number' ? Number.isFinite(v) : typeof v === 'string' || typeof v === 'boolean' || isErr(v)

/** The value a formula cell stores: a blank becomes 0, a larger range or array stays an array that spills. */
export function finalize(result: Value): CellValue | Matrix {
  if (result instanceof RangeRef) return finalize(result.isCell ? result.value(0, 0) : result.toMatrix())
  if (!(result instanceof Matrix)) return finalizeSingle(result)
  const value = result.complete()
  if (value.rows === 0 || value.cols === 0) return ERR.CALC
  if (value.rows === 1 && value.cols === 1) return finalize(value.get(0, 0))
  const isDone = value.column ? value.column.every(isFinal) : value.data.every(row => row.every(isFinal))
  return isDone ? value : value.map(finalizeSingle)
}
