// What a query can hold while it runs. Sources that ask for more are refused before they fill the memory of the window,
// and all work in it is lost.
import { MAX_COLS } from '../../../core/index.ts'
import { counted } from '../../../core/texts.ts'
import { QueryError } from '../../../workbook/query-records.ts'

/** At most this many cells, where a row takes as much room as some cells. */
const MOST_CELLS = 80_000_000
const CELLS_A_ROW = 4

/** Fails when there is no memory for a table of this size. */
export function checkMemory(rows: number, cols: number): void {
  if (rows * (cols + CELLS_A_ROW) <= MOST_CELLS) return
  const size = `${counted(rows, 'row')} and ${counted(cols, 'column')}`
  throw new QueryError(`These data are too big for a query: they have ${size}, or more.`)
}

/** The same, or when no sheet has that many columns. */
export function checkSize(rows: number, cols: number): void {
  if (cols > MAX_COLS) {
    throw new QueryError(`These data have more columns than a sheet can hold (${MAX_COLS.toLocaleString('en-US')}).`)
  }
  checkMemory(rows, cols)
}
