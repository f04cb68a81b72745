// The row or column that a look-up searches. Long ones come from the sheet's cache: every look-up
// into one of them shares the same list of values, and what is indexed of it.
import { ERR, isErr, type Matrix, RangeRef, remembering } from '../../core/index.ts'
import { sizeOf, toMatrix } from '../../evaluate/services.ts'
import type { CellValue, Value } from '../../types.ts'
import type { Sheet } from '../../workbook/sheet.ts'

/** A stretch of a list of values. */
export interface Line {
  /** May hold more than the stretch, and may grow at its end. */
  readonly values: readonly CellValue[]
  /** First position, and the position after the last one. */
  readonly from: number
  readonly to: number
  /** Other look-ups will search the same list, so that indexing it pays. */
  readonly shared: boolean
  /** What stands behind the stretch, as often as `count` says: of long columns only the filled part is read. */
  readonly behind?: { value: CellValue; count: number }
}

/** Columns and rows of fewer cells are read again each time. */
const SHARED_CELLS = 50
/** Larger references are read only as far as their sheet is used. */
const CLIP_ABOVE = 50_000

const whole = (values: readonly CellValue[], shared = false): Line => ({ values, from: 0, to: values.length, shared })

/** An array's element as a cell would hold it. */
export function cellValue(v: Value): CellValue {
  if (v === undefined) return null
  return typeof v === 'object' && v !== null && !isErr(v) ? ERR.VALUE : v
}

/** The part of a reference that look-ups read. */
const used = (ref: RangeRef): RangeRef | null => (ref.size > CLIP_ABOVE ? ref.clipped() : ref)

/** The cells of a column between two rows, both included. */
export function cellsDown(sheet: Sheet, c: number, r1: number, r2: number): Line {
  const rows = r2 - r1 + 1
  if (rows < SHARED_CELLS) return whole(Array.from({ length: rows }, (_, r) => sheet.getValue(r1 + r, c)))
  const column = sheet.cache.read(c, r1, r2)
  return { values: column.values, from: r1 - column.r1, to: r2 - column.r1 + 1, shared: true }
}

/** A line that goes on with one value up to a length. */
function continued(line: Line, value: CellValue, length: number): Line {
  const count = length - (line.to - line.from)
  return count > 0 ? { ...line, behind: { value, count } } : line
}

/** One column of a reference, counted from its left edge. */
function columnOf(ref: RangeRef, c: number): Line {
  const part = used(ref)
  return continued(part ? cellsDown(part.sheet, ref.c1 + c, part.r1, part.r2) : whole([]), null, ref.rows)
}

/** One row of a reference, counted from its top. */
function rowOf(ref: RangeRef, r: number): Line {
  const { sheet, r1, c1 } = ref
  const cols = used(ref)?.cols ?? 0
  if (cols >= SHARED_CELLS) return continued(whole(sheet.cache.across(r1 + r, c1, c1 + cols - 1), true), null, ref.cols)
  const values = Array.from({ length: cols }, (_, c) => sheet.getValue(r1 + r, c1 + c))
  return continued(whole(values), null, ref.cols)
}

/** Columns already taken out of long arrays, for many look-ups into one array. */
const taken = remembering<Matrix, Map<number, readonly CellValue[]>>(() => new Map())

/** One column of an array. */
function matrixColumn(m: Matrix, c: number): Line {
  if (m.rows < SHARED_CELLS) return whole(m.data.map(row => cellValue(row[c])))
  const columns = taken(m)
  const values =
    columns.get(c) ?? (m.column && c === 0 ? m.column.map(cellValue) : m.data.map(row => cellValue(row[c])))
  columns.set(c, values)
  return whole(values, true)
}

/** One line of a table: a column of it, or with `across` a row. */
export function lineOf(table: Value, index: number, across: boolean): Line {
  if (table instanceof RangeRef) return across ? rowOf(table, index) : columnOf(table, index)
  const m = toMatrix(table)
  const line = across ? whole((m.data[index] ?? []).map(cellValue)) : matrixColumn(m, index)
  return m.whole ? continued(line, cellValue(m.whole.rest), across ? m.whole.cols : m.whole.rows) : line
}

/**
 * The list that an argument stands for: one column of cells from top to bottom, of wider references
 * the first row; of an array its only row, else its first column.
 */
export function vectorOf(v: Value): Line {
  if (v instanceof RangeRef) return lineOf(v, 0, v.cols > 1)
  const m = toMatrix(v)
  return lineOf(m, 0, sizeOf(m).rows === 1)
}

/** A line up to its last entry: below it no record stands that a key could name. */
export function entriesOf(line: Line): Line {
  if (line.behind?.value !== null) return line
  const { behind: _, ...entries } = line
  return entries
}

/** How many values a line has. */
export const lengthOf = ({ from, to, behind }: Line): number => to - from + (behind?.count ?? 0)

/** The value at a position of a line; #N/A beyond its end. */
export function valueAt(line: Line, i: number): CellValue {
  if (line.from + i < line.to) return line.values[line.from + i]!
  return line.behind && i < lengthOf(line) ? line.behind.value : ERR.NA
}
