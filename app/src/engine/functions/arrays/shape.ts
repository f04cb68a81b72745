// How the array functions read their options, and arrays turned on their side.
import { ERR, Matrix, toBool } from '../../core/index.ts'
import { deref1 } from '../../evaluate/services.ts'
import type { Value } from '../../types.ts'

/** An option that is on or off: off when left out, on when it is neither. */
export function flag(v: Value): boolean {
  return v !== undefined && toBool(deref1(v)) !== false
}

/** What fills places without an element. */
export const padding = (v: Value): Value => (v === undefined ? ERR.NA : deref1(v))

/** An array with its rows and columns exchanged. */
export const turned = (m: Matrix): Matrix => Matrix.fill(m.cols, m.rows, (r, c) => m.get(c, r))
