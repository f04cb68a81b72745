// SORT, SORTBY, UNIQUE and FILTER: rows put in order, told apart and picked out. With by_col the same
// happens to columns: the array is turned before and after.
import { compareValues, ERR, foldCase, isErr, Matrix, SameNumbers, toBool, toNum, wholePart } from '../../core/index.ts'
import { def, deref, deref1, plainNumber, sizeOf, toMatrices, toMatrix, toParts } from '../../evaluate/services.ts'
import type { Value, WorksheetFunction } from '../../types.ts'
import { flag, turned } from './shape.ts'

type Row = readonly Value[]

/** One sort key: its value for each row. */
interface SortKey {
  values: readonly Value[]
  descending: boolean
}

const isBlank = (v: Value) => v === null || v === undefined

function compareBy({ values, descending }: SortKey, a: number, b: number): number {
  const x = values[a]
  const y = values[b]
  // Blanks stand last in either direction.
  if (isBlank(x) || isBlank(y)) return Number(isBlank(x)) - Number(isBlank(y))
  const order = compareValues(x, y)
  return descending ? -order : order
}

/** Rows in the order of their keys; equal ones keep their place. */
function sortRows(rows: readonly Row[], keys: readonly SortKey[]): Value[][] {
  const order = rows.map((_, i) => i)
  order.sort((a, b) => {
    for (const key of keys) {
      const by = compareBy(key, a, b)
      if (by !== 0) return by
    }
    return 0
  })
  return order.map(i => [...rows[i]!])
}

const numbersOr1 = (v: Value): number[] => (v === undefined ? [1] : toMatrix(v).flat().map(plainNumber))

def(
  'SORT',
  ([array, index, order, byCol]) => {
    if (isErr(array)) return array
    const across = flag(byCol)
    const source = toMatrix(array)
    const { data, cols } = across ? turned(source) : source
    const indexes = numbersOr1(index).map(wholePart)
    const orders = numbersOr1(order)
    if (!indexes.every(k => k >= 1 && k <= cols)) return ERR.VALUE
    const keys = indexes.map((k, i) => ({
      values: data.map(row => row[k - 1]),
      descending: (orders[i] ?? orders[0]!) < 0,
    }))
    const sorted = new Matrix(sortRows(data, keys))
    return across ? turned(sorted) : sorted
  },
  { min: 1, max: 4 },
)

def(
  'SORTBY',
  ([array, ...by]) => {
    const lists = by.filter((_, i) => i % 2 === 0)
    const [source, ...columns] = toMatrices([array, ...lists])
    const { data } = source
    const keys: SortKey[] = []
    for (const [i, column] of columns.entries()) {
      const { rows, cols } = sizeOf(column)
      if (rows * cols !== sizeOf(source).rows) return isErr(lists[i]) ? lists[i] : ERR.VALUE
      const order = by[i * 2 + 1]
      const direction = order === undefined ? 1 : toNum(deref1(order))
      keys.push({ values: column.flat(), descending: typeof direction === 'number' && direction < 0 })
    }
    return new Matrix(sortRows(data, keys))
  },
  { min: 2 },
)

/** Numbers the rows of an array so that equal rows have the same number. */
function numberRows(rows: readonly Row[]): number[] {
  // Pairs of (number so far, next value) are numbered column by column: no texts are joined.
  let numbers = rows.map(() => 0)
  const width = rows[0]?.length ?? 0
  for (let c = 0; c < width; c++) {
    const known = new Map<number, Map<Value, number>>()
    const same = new SameNumbers()
    /** What two values share exactly when they are the same. */
    const identity = (v: Value): Value => {
      if (typeof v === 'number') return same.of(v)
      return typeof v === 'string' ? foldCase(v) : v === undefined ? null : v
    }
    let next = 0
    numbers = numbers.map((number, r) => {
      let values = known.get(number)
      if (!values) known.set(number, (values = new Map()))
      const key = identity(rows[r]![c])
      let found = values.get(key)
      if (found === undefined) values.set(key, (found = next++))
      return found
    })
  }
  return numbers
}

def(
  'UNIQUE',
  ([array, byCol, once]) => {
    if (isErr(array)) return array
    const across = flag(byCol)
    const source = toMatrix(array)
    const { data } = across ? turned(source) : source
    const numbers = numberRows(data)
    const counts = new Map<number, number>()
    for (const n of numbers) counts.set(n, (counts.get(n) ?? 0) + 1)
    const onlySingles = flag(once)
    const taken = new Set<number>()
    const rows = data.filter((_, r) => {
      const n = numbers[r]!
      if (taken.has(n) || (onlySingles && counts.get(n)! > 1)) return false
      taken.add(n)
      return true
    })
    if (rows.length === 0) return ERR.CALC
    const distinct = new Matrix(rows)
    return across ? turned(distinct) : distinct
  },
  { min: 1, max: 3 },
)

/** FILTER: keeps the rows, or the columns, whose element of the second argument is true. */
const filter: WorksheetFunction = ([array, include, ifEmpty]) => {
  if (isErr(array)) return array
  if (isErr(include)) return include
  let [source, tests] = toParts([array, include])
  if (tests.whole && toBool(tests.whole.rest) === true) [source, tests] = [source.complete(), tests.complete()]
  const size = sizeOf(source)
  const testSize = sizeOf(tests)
  const rowwise = testSize.cols === 1 && testSize.rows === size.rows
  if (!rowwise && !(testSize.rows === 1 && testSize.cols === size.cols)) return ERR.VALUE
  const kept: boolean[] = []
  for (const v of tests.column ?? tests.flat()) {
    const truth = toBool(v)
    if (isErr(truth)) return truth
    kept.push(truth)
  }
  if (!kept.includes(true)) return ifEmpty === undefined ? ERR.CALC : deref(ifEmpty)
  if (rowwise && source.column) return Matrix.ofColumn(source.column.filter((_, r) => kept[r]))
  if (rowwise) return new Matrix(source.data.filter((_, r) => kept[r]))
  return new Matrix(source.data.map(row => row.filter((_, c) => kept[c])))
}
def('FILTER', filter, { min: 2, max: 3 })
