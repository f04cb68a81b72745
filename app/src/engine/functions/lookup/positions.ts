// MATCH, XMATCH and XLOOKUP: where a value stands in a list, and what stands beside it.
import { ERR, isErr, Matrix, RangeRef, type XLError } from '../../core/index.ts'
import { bget, def, deref, deref1, numberIfGiven, sizeOf, toMatrix } from '../../evaluate/services.ts'
import type { CellValue, Value } from '../../types.ts'
import { cellValue, entriesOf, type Line, lengthOf, vectorOf } from './line.ts'
import { findExact, findSorted, findX, type XSearch } from './search.ts'

const position = (at: number): Value => (at < 0 ? ERR.NA : at + 1)

def(
  'MATCH',
  ([key, list, type]) => {
    const kind = numberIfGiven(1)(type)
    if (isErr(kind)) return kind
    if (isErr(list)) return list
    const value = cellValue(deref1(key))
    if (isErr(value)) return value
    const line = vectorOf(list)
    if (kind !== 0) return position(findSorted(line, value, kind < 0))
    // Empty text asks for the next free row; a blank cell is a key that is missing.
    return position(findExact(value === null ? entriesOf(line) : line, value))
  },
  { min: 2, max: 3, lift: [0], emptyIsZero: true },
)

/** Match mode and search mode, as XMATCH and XLOOKUP take them. */
function readSearch(matchMode: Value, searchMode: Value): XSearch | XLError {
  const mode = numberIfGiven(0)(matchMode)
  if (isErr(mode)) return mode
  const order = numberIfGiven(1)(searchMode)
  return isErr(order) ? order : { mode, backward: order === -1 || order === -2 }
}

/** Where XMATCH and XLOOKUP find a value in a list, and the list. */
function locate(value: CellValue, list: Value, search: XSearch): { at: number; keys: Line } {
  const keys = vectorOf(list)
  return { at: findX(keys, value, search), keys }
}

def(
  'XMATCH',
  ([key, list, matchMode, searchMode]) => {
    const value = cellValue(deref1(key))
    if (isErr(value)) return value
    const search = readSearch(matchMode, searchMode)
    if (isErr(search)) return search
    return isErr(list) ? list : position(locate(value, list, search).at)
  },
  { min: 2, max: 4, lift: [0] },
)

def(
  'XLOOKUP',
  ([key, list, results, otherwise, matchMode, searchMode]) => {
    const value = cellValue(deref1(key))
    if (isErr(value)) return value
    const search = readSearch(matchMode, searchMode)
    if (isErr(search)) return search
    if (isErr(list)) return list
    const { at, keys } = locate(value, list, search)
    if (at < 0) return otherwise === undefined ? ERR.NA : deref(otherwise)
    if (results instanceof RangeRef) return beside(results, at, isColumn(list))
    return besideInArray(toMatrix(results), at, keys)
  },
  { min: 3, max: 6, lift: [0] },
)

/** Whether a list of keys runs down. */
function isColumn(list: Value): boolean {
  return list instanceof RangeRef || list instanceof Matrix ? list.rows > 1 || list.cols === 1 : true
}

/** The row, or the column, of a reference at a position; nothing outside it is ever read. */
function beside({ sheet, r1, c1, r2, c2 }: RangeRef, at: number, down: boolean): Value {
  if (down) return r1 + at > r2 ? ERR.VALUE : new RangeRef(sheet, r1 + at, c1, r1 + at, c2)
  return c1 + at > c2 ? ERR.VALUE : new RangeRef(sheet, r1, c1 + at, r2, c1 + at)
}

function besideInArray(m: Matrix, at: number, keys: Line): Value {
  const { rows } = sizeOf(m)
  if (m.cols === 1) return at < rows ? bget(m, at, 0) : ERR.VALUE
  if (m.rows > 1 && rows === lengthOf(keys)) return Matrix.fill(1, m.cols, (_, c) => bget(m, at, c))
  if (m.rows === 1) return at < m.cols ? m.get(0, at) : null
  return at < m.cols ? new Matrix(m.data.map(row => [row[at]])) : ERR.VALUE
}
