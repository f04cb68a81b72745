// Functions that call a function value for every element, row or column of an array.
import { ERR, isErr, Lambda, Matrix, wholePart } from '../../core/index.ts'
import { invokeLambda } from '../../evaluate/index.ts'
import { def, deref, MAX_ENTRIES, num, toMatrices, toMatrix } from '../../evaluate/services.ts'
import type { EvalContext, Value } from '../../types.ts'

type Call = (...args: Value[]) => Value

/** A function argument ready to be called, or null when the argument is no function. */
function callable(fn: Value, ctx: EvalContext): Call | null {
  return fn instanceof Lambda ? (...args) => deref(invokeLambda(fn, args, ctx)) : null
}

/** A result as one element of an array: an array of one element is that element. */
function element(v: Value): Value {
  return v instanceof Matrix && v.rows === 1 && v.cols === 1 ? v.get(0, 0) : v
}

def(
  'MAP',
  (args, ctx) => {
    const call = callable(args.at(-1), ctx)
    if (!call) return ERR.VALUE
    const arrays = toMatrices(args.slice(0, -1))
    const rows = Math.max(...arrays.map(m => m.rows))
    const cols = Math.max(...arrays.map(m => m.cols))
    return Matrix.fill(rows, cols, (r, c) =>
      element(call(...arrays.map(m => (r < m.rows && c < m.cols ? m.get(r, c) : ERR.NA)))),
    )
  },
  { min: 2 },
)

def(
  'REDUCE',
  ([start, array, fn], ctx) => {
    const call = callable(fn, ctx)
    if (!call) return ERR.VALUE
    let result = deref(start)
    for (const row of toMatrix(array).data) for (const v of row) result = call(result, v)
    return result
  },
  { min: 3, max: 3 },
)

def(
  'SCAN',
  ([start, array, fn], ctx) => {
    const call = callable(fn, ctx)
    if (!call) return ERR.VALUE
    let result = deref(start)
    const { data } = toMatrix(array)
    return new Matrix(
      data.map(row =>
        row.map(v => {
          result = element(call(result, v))
          return result
        }),
      ),
    )
  },
  { min: 3, max: 3 },
)

def(
  'BYROW',
  ([array, fn], ctx) => {
    const call = callable(fn, ctx)
    if (!call) return ERR.VALUE
    return new Matrix(toMatrix(array).data.map(row => [element(call(new Matrix([row])))]))
  },
  { min: 2, max: 2 },
)

def(
  'BYCOL',
  ([array, fn], ctx) => {
    const call = callable(fn, ctx)
    if (!call) return ERR.VALUE
    const m = toMatrix(array)
    return Matrix.fill(1, m.cols, (_, c) => element(call(new Matrix(m.data.map(row => [row[c]])))))
  },
  { min: 2, max: 2 },
)

def(
  'MAKEARRAY',
  ([height, width, fn], ctx) => {
    const rows = num(height)
    const cols = num(width)
    const call = callable(fn, ctx)
    if (!call || isErr(rows) || isErr(cols) || rows < 1 || cols < 1) return ERR.VALUE
    if (wholePart(rows) * wholePart(cols) > MAX_ENTRIES) return ERR.NUM
    return Matrix.fill(wholePart(rows), wholePart(cols), (r, c) => element(call(r + 1, c + 1)))
  },
  { min: 3, max: 3 },
)
