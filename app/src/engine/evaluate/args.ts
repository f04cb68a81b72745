// How worksheet functions read their arguments: references become values, and single operations are
// spread over arrays.
import {
  decimalNumber,
  ERR,
  Matrix,
  RangeRef,
  recent,
  remembering,
  toNum,
  toStr,
  wholeBelow,
  wholePart,
  type XLError,
} from '../core/index.ts'
import type { Value } from '../types.ts'

/**
 * One cell gives its value, a larger reference an array; anything else stays as it is. Arrays may store only a part of
 * their elements: who needs all of them asks for `toMatrix`.
 */
export function deref(v: Value): Value {
  if (!(v instanceof RangeRef)) return v
  return v.isCell ? v.value(0, 0) : v.toPart()
}

/** A single value: of an array the top-left element; a larger reference is #VALUE!. */
export function deref1(v: Value): Value {
  if (v instanceof RangeRef) return v.isCell ? v.value(0, 0) : ERR.VALUE
  if (!(v instanceof Matrix)) return v
  return v.cols === 0 ? ERR.CALC : v.get(0, 0)
}

/** Any argument as an array; a single value becomes 1 × 1, an omitted argument a blank. */
export const toMatrix = (v: Value): Matrix => toPart(v).complete()

/** The same for functions that know what to do with elements that are not stored. */
export function toPart(v: Value): Matrix {
  const value = deref(v)
  return value instanceof Matrix ? value : new Matrix([[value === undefined ? null : value]])
}

/**
 * Element (r, c) of an argument that takes part in an operation on arrays: single values, rows and
 * columns repeat; a position beyond an array is #N/A. Whole columns are blank below the used area.
 */
export function bget(m: Value, r: number, c: number): Value {
  if (!(m instanceof Matrix)) return m
  const { whole } = m
  const rows = whole ? whole.rows : m.rows
  const cols = whole ? whole.cols : m.cols
  const row = rows === 1 ? 0 : r
  const col = cols === 1 ? 0 : c
  if (row >= rows || col >= cols) return ERR.NA
  return whole && (row >= m.rows || col >= m.cols) ? whole.rest : m.get(row, col)
}

/** Rows and columns of an array, those included that are not stored. */
export const sizeOf = (m: Matrix): { rows: number; cols: number } => m.whole ?? m

type MatrixFor<T extends readonly Value[]> = { -readonly [K in keyof T]: Matrix }

/**
 * Several arguments as arrays that are read side by side: whole columns are cut to the same rows,
 * although one sheet is filled further down than another. Compare their sizes with `sizeOf`.
 */
export function toMatrices<const T extends readonly Value[]>(values: T): MatrixFor<T>
export function toMatrices(values: readonly Value[]): Matrix[] {
  return sideBySide(values.map(toMatrix))
}

/**
 * The same for functions that know what to do with rows that are not stored: arrays store the same ones, or all of
 * them do.
 */
export function toParts<const T extends readonly Value[]>(values: T): MatrixFor<T>
export function toParts(values: readonly Value[]): Matrix[] {
  const parts = values.map(toPart)
  return parts.every(m => m.whole) ? sideBySide(parts) : sideBySide(parts.map(m => m.complete()))
}

function sideBySide(read: Matrix[]): Matrix[] {
  const cut = read.filter(m => m.whole)
  if (cut.length < 2) return read
  const rows = Math.max(...cut.map(m => m.rows))
  const cols = Math.max(...cut.map(m => m.cols))
  return read.map(m => {
    const { whole } = m
    if (!whole || (m.column && m.rows === rows && cols === 1)) return m
    const height = Math.min(rows, whole.rows)
    if (cols === 1)
      return Matrix.ofColumn(
        Array.from({ length: height }, (_, r) => bget(m, r, 0)),
        whole,
      )
    const { data } = Matrix.fill(height, Math.min(cols, whole.cols), (r, c) => bget(m, r, c))
    return new Matrix(data, whole)
  })
}

/** What a function tells of a cell by its place, or of each cell of an area. */
export function eachCell(ref: RangeRef, fn: (r: number, c: number) => Value): Value {
  return ref.isCell ? fn(ref.r1, ref.c1) : ref.toPart().map((_, r, c) => fn(ref.r1 + r, ref.c1 + c))
}

/** Applies fn to a value, or to every element of an array. */
export function lift1(v: Value, fn: (v: Value) => Value): Value {
  const value = deref(v)
  return value instanceof Matrix ? value.map(fn) : fn(value)
}

/** A result as an element of an array: a look-up's reference to one cell is that cell's value. */
const element = (v: Value): Value => (v instanceof RangeRef && v.isCell ? v.value(0, 0) : v)

/** Operations on arrays are refused beyond this many elements: they would take the memory of the whole window. */
const MOST_ELEMENTS = 25_000_000

/**
 * An operation on up to three long columns, or on some and single values, as a loop over plain lists; null for others.
 * `at` gives what stands below the shortest one.
 */
function alongColumns(
  values: readonly Value[],
  rows: number,
  fn: (...values: Value[]) => Value,
  at: (r: number, c: number) => Value,
): Matrix | null {
  if (values.length > 3) return null
  if (values.some(v => v instanceof Matrix && !v.column)) return null
  const [a, b, c] = values
  const [left, right, third] = values.map(v => (v instanceof Matrix ? v.column : null))
  const all = Math.min(left?.length ?? rows, right?.length ?? rows, third?.length ?? rows)
  const results: Value[] = []
  if (values.length === 3) {
    for (let r = 0; r < all; r++) {
      results.push(element(fn(left ? left[r] : a, right ? right[r] : b, third ? third[r] : c)))
    }
  } else if (values.length === 1) for (let r = 0; r < all; r++) results.push(element(fn(left![r])))
  else if (left && right) for (let r = 0; r < all; r++) results.push(element(fn(left[r], right[r])))
  else if (left) for (let r = 0; r < all; r++) results.push(element(fn(left[r], b)))
  else if (right) for (let r = 0; r < all; r++) results.push(element(fn(a, right[r])))
  for (let r = all; r < rows; r++) results.push(at(r, 0))
  return Matrix.ofColumn(results)
}

/** Applies fn to several values, element by element where one of them is an array. */
export function liftN(values: readonly Value[], fn: (...values: Value[]) => Value): Value {
  const read = values.map(deref)
  let rows = 1
  let cols = 1
  let wholeRows = 0
  let wholeCols = 0
  let isOpen = false
  let arrays = false
  for (const v of read) {
    if (!(v instanceof Matrix)) continue
    arrays = true
    rows = Math.max(rows, v.rows)
    cols = Math.max(cols, v.cols)
    if (!v.whole) continue
    wholeRows = Math.max(wholeRows, v.whole.rows)
    wholeCols = Math.max(wholeCols, v.whole.cols)
    isOpen ||= v.whole.isOpen
  }
  if (!arrays) return fn(...read)
  if (rows * cols > MOST_ELEMENTS) return ERR.CALC
  const [a, b] = read
  const at =
    read.length === 2
      ? (r: number, c: number) => element(fn(bget(a, r, c), bget(b, r, c)))
      : (r: number, c: number) => element(fn(...read.map(v => bget(v, r, c))))
  const result =
    cols === 1 ? (alongColumns(read, rows, fn, at) ?? Matrix.fill(rows, 1, at)) : Matrix.fill(rows, cols, at)
  if (wholeRows <= rows) return result
  // Below the used area every row gives the same; several values side by side there are rare.
  const rest = at(rows, 0)
  for (let c = 1; c < cols; c++) {
    if (at(rows, c) === rest) continue
    return isOpen || wholeRows * cols > MOST_ELEMENTS ? result : Matrix.fill(wholeRows, cols, at)
  }
  const whole = { rows: wholeRows, cols: Math.max(cols, wholeCols), rest, isOpen }
  return result.column ? Matrix.ofColumn(result.column, whole) : new Matrix(result.data, whole)
}

/** What an operator or a function gave for long columns, each with its whole length, and single values. */
interface ColumnResult {
  by: unknown
  args: readonly unknown[]
  result: Value
}
const columnResults = remembering((_: readonly Value[]): ColumnResult[] => [])
/** What is kept for longer columns would take too much memory. */
export const LONGEST_KEPT = 200_000

/**
 * Works out once what formulas down a table share, such as MONTH(A:A) or A:A&B:B: they all get the same lists of
 * values. `by` stands for the operator or function.
 */
export function onceForColumns(by: unknown, given: readonly Value[], compute: () => Value): Value {
  const arrays = given.filter(arg => arg instanceof Matrix)
  const column = arrays[0]?.column
  if (!column || column.length > LONGEST_KEPT || !arrays.every(m => m.column)) return compute()
  const args = given.flatMap<unknown>(arg => (arg instanceof Matrix ? [arg.column, sizeOf(arg).rows] : [arg]))
  const isSame = (known: ColumnResult): boolean =>
    known.by === by && known.args.length === args.length && known.args.every((arg, i) => arg === args[i])
  return recent(columnResults(column), isSame, () => ({ by, args, result: compute() })).result
}

/**
 * Visits each value of an argument in row-major order, with whether it came from a reference or an
 * array. Blanks of very large references are left out. Ends early when `visit` returns true.
 */
export function eachArg(v: Value, visit: (v: Value, inRef: boolean) => boolean | undefined): void {
  const array = v instanceof Matrix ? v.complete() : null
  if (v instanceof RangeRef) v.each(value => visit(value, true))
  else if (array?.column) {
    for (const value of array.column) if (visit(value, true)) return
  } else if (array) {
    for (const row of array.data) for (const value of row) if (visit(value, true)) return
  } else if (v !== undefined) visit(v, false)
}

/** A single argument as a number. */
export const num = (v: Value): number | XLError => toNum(deref1(v))
/** A single argument as a text. */
export const str = (v: Value): string | XLError => toStr(deref1(v))
/** A single argument as a number, or `d` when it is omitted or blank. */
export function optNum(v: Value, d: number): number | XLError {
  return v === undefined || v === null ? d : num(v)
}

/** A single argument as a whole number, fractions cut off; `d` when it is left out. */
export function whole(v: Value, d = 0): number | XLError {
  const n = v === undefined ? d : num(v)
  return typeof n === 'number' ? wholePart(n) : n
}
/** A single argument rounded down to a whole number. */
export function roundedDown(v: Value): number | XLError {
  const n = num(v)
  return typeof n === 'number' ? wholeBelow(n) : n
}

/** A value as a number where texts count only as plain decimal numerals; NaN for anything else. */
export function plainNumber(v: Value): number {
  if (typeof v === 'number') return v
  if (typeof v === 'boolean') return v ? 1 : 0
  if (v === null || v === undefined) return 0
  if (typeof v !== 'string') return Number.NaN
  const text = v.trim()
  return text === '' ? 0 : (decimalNumber(text) ?? Number.NaN)
}
