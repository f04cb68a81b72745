// VLOOKUP, HLOOKUP and LOOKUP: a key in the first line of a table finds a value in another line.
import { ERR, isErr, RangeRef, toBool, wholePart, type XLError } from '../../core/index.ts'
import { def, deref1, num, sizeOf, toMatrix } from '../../evaluate/services.ts'
import type { Value, WorksheetFunction } from '../../types.ts'
import { cellValue, type Line, lineOf, valueAt, vectorOf } from './line.ts'
import { findExact, findSorted } from './search.ts'

/** Whether the last argument asks for the nearest key instead of an equal one. */
function wantsNearest(v: Value): boolean | XLError {
  return v === undefined ? true : toBool(deref1(v))
}

/** VLOOKUP, or with `across` HLOOKUP: the same with rows and columns exchanged. */
const tableLookup =
  (across: boolean): WorksheetFunction =>
  ([key, table, index, nearest]) => {
    const value = cellValue(deref1(key))
    if (isErr(value)) return value
    const wanted = num(index)
    if (isErr(wanted)) return wanted
    const sorted = wantsNearest(nearest)
    if (isErr(sorted)) return sorted
    if (isErr(table)) return table
    const area = table instanceof RangeRef ? table : toMatrix(table)
    const line = wholePart(wanted) - 1
    if (line < 0) return ERR.VALUE
    if (line >= (across ? area.rows : area.cols)) return ERR.REF
    const keys = lineOf(area, 0, across)
    const at = sorted ? findSorted(keys, value) : findExact(keys, value)
    if (at < 0) return ERR.NA
    const [r, c] = across ? [line, at] : [at, line]
    const found = area instanceof RangeRef ? area.value(r, c) : area.get(r, c)
    // Without a key and a value it is no record, but mostly the row below the last one.
    const isNoRecord = !sorted && found === null && (value === null || value === '')
    return isNoRecord ? ERR.NA : found
  }
def('VLOOKUP', tableLookup(false), { min: 3, max: 4, lift: [0, 2], emptyIsZero: true })
def('HLOOKUP', tableLookup(true), { min: 3, max: 4, lift: [0, 2], emptyIsZero: true })

/** The keys of LOOKUP and the values beside them. */
function keysAndResults(list: Value, results: Value): [keys: Line, results: Line] {
  if (results !== undefined) return [vectorOf(list), vectorOf(results)]
  // One table: its first line holds the keys and its last one the results, along its longer side.
  const area = list instanceof RangeRef ? list : toMatrix(list)
  const { rows, cols } = area instanceof RangeRef ? area : sizeOf(area)
  const across = cols > rows
  return [lineOf(area, 0, across), lineOf(area, (across ? rows : cols) - 1, across)]
}

def(
  'LOOKUP',
  ([key, list, results]) => {
    const value = cellValue(deref1(key))
    if (isErr(value)) return value
    if (isErr(list)) return list
    const [keys, found] = keysAndResults(list, results)
    const at = findSorted(keys, value)
    return at < 0 ? ERR.NA : valueAt(found, at)
  },
  { min: 2, max: 3, lift: [0] },
)
