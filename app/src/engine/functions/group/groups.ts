// Rows that share their keys, the order in which groups are shown, and what a function makes of them.
import { compareValues, ERR, foldCase, isErr, Lambda, Matrix, SameNumbers } from '../../core/index.ts'
import { deref, invokeLambda } from '../../evaluate/index.ts'
import type { EvalContext, Value } from '../../types.ts'
import { isEmpty, type SortKey } from './options.ts'

/** Rows with equal keys, by their numbers in input order, with the keys as the first of them has them. */
export interface Group {
  keys: readonly Value[]
  rows: number[]
}

/** A text that two keys share when they belong together: letter case does not matter, the kind of value does. */
function identity(v: Value, same: SameNumbers): string {
  if (isEmpty(v)) return ''
  if (typeof v === 'number') return String(same.of(v))
  if (typeof v === 'string') return `t${foldCase(v)}`
  return isErr(v) ? `e${v.code}` : `${typeof v} ${v}`
}

/** Whether two keys belong to one group. */
export function sameKey(a: Value, b: Value): boolean {
  const same = new SameNumbers()
  return identity(a, same) === identity(b, same)
}

/** Groups rows by the keys that stand in their places in `keys`, in order of first appearance. */
export function groupRows(keys: readonly (readonly Value[])[], rows: readonly number[]): Group[] {
  const groups = new Map<string, Group>()
  const same = new SameNumbers()
  for (const row of rows) {
    const own = keys[row]!
    const id = own.length === 1 ? identity(own[0], same) : JSON.stringify(own.map(v => identity(v, same)))
    const group = groups.get(id)
    if (group) group.rows.push(row)
    else groups.set(id, { keys: own, rows: [row] })
  }
  return [...groups.values()]
}

/** Numbers, texts, booleans, then errors, and empty values last. */
export function compareKeys(a: Value, b: Value): number {
  if (isEmpty(a) || isEmpty(b)) return Number(isEmpty(a)) - Number(isEmpty(b))
  if (isErr(a) || isErr(b)) return Number(isErr(a)) - Number(isErr(b))
  return compareValues(a, b)
}

/** The first difference that the sort keys find; `valueAt` gives what two groups have in a column. */
export function compareBy(keys: readonly SortKey[], difference: (column: number) => number): number {
  for (const { column, direction } of keys) {
    const order = difference(column) * direction
    if (order !== 0) return order
  }
  return 0
}

/** Applies the function of a summary to one value column of some rows. */
export type Aggregate = (rows: readonly number[], column: number, comparedWith: readonly number[]) => Value

/**
 * The function of a summary over its value columns. PERCENTOF, and a LAMBDA with two parameters, also
 * receive the column of the rows that they compare with.
 */
export function aggregateOf(fn: Lambda, values: readonly (readonly Value[])[], ctx: EvalContext): Aggregate {
  const compares = fn.native === 'PERCENTOF' || fn.params.length >= 2
  const columnOf = (rows: readonly number[], column: number) => new Matrix(rows.map(row => [values[row]![column]]))
  // Many groups are compared with the same rows, whose columns are built once.
  const comparisons = new Map<readonly number[], Matrix[]>()
  const comparison = (rows: readonly number[], column: number): Matrix => {
    const columns = comparisons.get(rows) ?? []
    comparisons.set(rows, columns)
    return (columns[column] ??= columnOf(rows, column))
  }
  return (rows, column, comparedWith) => {
    const own = columnOf(rows, column)
    const result = deref(invokeLambda(fn, compares ? [own, comparison(comparedWith, column)] : [own], ctx))
    const single = result instanceof Matrix ? (result.rows === 0 ? ERR.CALC : result.get(0, 0)) : result
    return single ?? 0
  }
}

/** An argument that must be a function. */
export const asFunction = (v: Value): Lambda | null => (v instanceof Lambda ? v : null)

/** A row of a result: whatever is empty shows as empty text. */
export const shownRow = (cells: readonly Value[]): Value[] => cells.map(v => (isEmpty(v) ? '' : v))
