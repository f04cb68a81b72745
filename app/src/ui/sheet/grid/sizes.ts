// What lies beyond the visible rows and columns. A filter may hide hundreds of thousands of rows in
// one run, and a file may bring a height for every row: a frame must not walk through them.
import { lowerBound } from '../../../engine/workbook/filled-rows.ts'
import type { Sheet } from '../../../engine/workbook/sheet.ts'

/** Rows run down the sheet, columns across it. */
export type Axis = 'row' | 'col'

/** Rows or columns of any collection. */
interface Indexed {
  readonly size: number
  keys(): Iterable<number>
}

/** The indexes that any of the collections has, ascending and each once. */
function ascending(...collections: Indexed[]): Int32Array {
  const all = new Int32Array(collections.reduce((count, { size }) => count + size, 0))
  let n = 0
  let sorted = true
  for (const collection of collections) {
    for (const index of collection.keys()) {
      if (n > 0 && all[n - 1]! >= index) sorted = false
      all[n++] = index
    }
  }
  return sorted ? all : all.sort().filter((index, i) => i === 0 || all[i - 1] !== index)
}

// ---- summed sizes ----

/** Up to this many rows of special height are added up each time, so that a height being dragged counts at once. */
const FEW = 1000

/** Rows that have not the default height, and how many pixels more than that all up to each one take. */
interface SpecialRows {
  rows: Int32Array
  more: Float64Array
  /** What they were found in. */
  from: readonly unknown[]
}
const known = new WeakMap<Sheet, SpecialRows>()

function specialRows(sheet: Sheet): SpecialRows {
  const { stamp, rowHeights, hiddenRows, filteredRows, defaultRowH } = sheet
  const from = [stamp, rowHeights, rowHeights.size, hiddenRows.size, filteredRows.size, defaultRowH]
  const last = known.get(sheet)
  if (last?.from.every((one, i) => one === from[i])) return last
  const rows = ascending(rowHeights, hiddenRows, filteredRows)
  const more = new Float64Array(rows.length + 1)
  for (let i = 0; i < rows.length; i++) more[i + 1] = more[i]! + sheet.rowHeight(rows[i]!) - defaultRowH
  const found = { rows, more, from }
  known.set(sheet, found)
  return found
}

/** Pixels at 100% zoom from the top of the sheet to the top of a row. */
export function heightBefore(sheet: Sheet, r: number): number {
  const even = r * sheet.defaultRowH
  if (sheet.rowHeights.size + sheet.hiddenRows.size + sheet.filteredRows.size > FEW) {
    const { rows, more } = specialRows(sheet)
    return even + more[lowerBound(rows, r)]!
  }
  let more = 0
  for (const row of new Set([...sheet.rowHeights.keys(), ...sheet.hiddenRows, ...sheet.filteredRows])) {
    if (row < r) more += sheet.rowHeight(row) - sheet.defaultRowH
  }
  return even + more
}

/** Pixels at 100% zoom from the left edge of the sheet to that of a column. */
export function widthBefore(sheet: Sheet, c: number): number {
  let more = 0
  for (const col of new Set([...sheet.colWidths.keys(), ...sheet.hiddenCols])) {
    if (col < c) more += sheet.colWidth(col) - sheet.defaultColW
  }
  return c * sheet.defaultColW + more
}
