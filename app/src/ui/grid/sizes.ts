// What lies beyond the visible rows and columns. A filter may hide hundreds of thousands of rows in
// one run, and a file may bring a height for every row: a frame must not walk through them.
import { MAX_COLS, MAX_ROWS } from '../../engine/core/index.ts'
import type { Sheet } from '../../engine/workbook/sheet.ts'

/** Rows run down the sheet, columns across it. */
export type Axis = 'row' | 'col'

/** First position in ascending numbers whose value is at least `value`. */
function lowerBound(numbers: ArrayLike<number>, value: number): number {
  let low = 0
  let high = numbers.length
  while (low < high) {
    const middle = (low + high) >>> 1
    if (numbers[middle]! < value) low = middle + 1
    else high = middle
  }
  return low
}

type Indexed = ReadonlySet<number> | ReadonlyMap<number, unknown>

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

/** Makes something from a sheet once for as long as what `traces` tells stays the same. */
function remember<T>(traces: (sheet: Sheet) => unknown[], make: (sheet: Sheet) => T): (sheet: Sheet) => T {
  const known = new WeakMap<Sheet, { from: unknown[]; made: T }>()
  return sheet => {
    const from = traces(sheet)
    const last = known.get(sheet)
    if (last?.from.every((trace, i) => trace === from[i])) return last.made
    const made = make(sheet)
    known.set(sheet, { from, made })
    return made
  }
}

// ---- hidden rows ----

/** So many rows are looked at one by one before the runs of hidden rows are found for them. */
const STEPS = 64

const hiddenTraces = (sheet: Sheet): unknown[] => [
  sheet.stamp,
  sheet.hiddenRows,
  sheet.hiddenRows.size,
  sheet.filteredRows,
  sheet.filteredRows.size,
]

/** First and last row of every run of hidden rows, ascending. */
const hiddenRuns = remember(hiddenTraces, sheet => {
  const rows = ascending(sheet.hiddenRows, sheet.filteredRows)
  const first: number[] = []
  const last: number[] = []
  for (let i = 0; i < rows.length; i++) {
    if (rows[i - 1] !== rows[i]! - 1) first.push(rows[i]!)
    if (rows[i + 1] !== rows[i]! + 1) last.push(rows[i]!)
  }
  return { first, last }
})

/** The first row from a row downward that is neither hidden nor filtered out; past the sheet when none is. */
export function nextShownRow(sheet: Sheet, r: number): number {
  for (let i = 0; i < STEPS; i++, r++) if (r >= MAX_ROWS || !sheet.isRowHidden(r)) return r
  const { last } = hiddenRuns(sheet)
  return last[lowerBound(last, r)]! + 1
}

/** The first row from a row upward that is neither hidden nor filtered out; -1 when none is. */
export function previousShownRow(sheet: Sheet, r: number): number {
  for (let i = 0; i < STEPS; i++, r--) if (r < 0 || !sheet.isRowHidden(r)) return r
  const { first } = hiddenRuns(sheet)
  return first[lowerBound(first, r + 1) - 1]! - 1
}

/** The first column from a column to the right that is not hidden; past the sheet when none is. */
export function nextShownCol(sheet: Sheet, c: number): number {
  while (c < MAX_COLS && sheet.colWidth(c) === 0) c++
  return c
}

// ---- summed sizes ----

/** So many rows of special height are summed anew each time: then a height being dragged counts at once. */
const FEW = 1000

const heightTraces = (sheet: Sheet): unknown[] => [
  ...hiddenTraces(sheet),
  sheet.rowHeights,
  sheet.rowHeights.size,
  sheet.defaultRowH,
]

/** Rows that have not the default height, and how many pixels more than that all up to each one take. */
const specialRows = remember(heightTraces, sheet => {
  const rows = ascending(sheet.rowHeights, sheet.hiddenRows, sheet.filteredRows)
  const more = new Float64Array(rows.length + 1)
  for (let i = 0; i < rows.length; i++) more[i + 1] = more[i]! + sheet.rowHeight(rows[i]!) - sheet.defaultRowH
  return { rows, more }
})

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
