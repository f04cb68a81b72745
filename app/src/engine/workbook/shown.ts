// The rows and columns around those that are hidden. A filter may hide hundreds of thousands of rows in one
// run: nothing here walks through them.
import { MAX_COLS } from '../core/index.ts'
import type { Sheet } from './sheet.ts'

/** The first row from a row downward that is neither hidden nor filtered out; past the sheet when none is. */
export function nextShownRow({ hiddenRows, filteredRows }: Sheet, r: number): number {
  while (hiddenRows.has(r) || filteredRows.has(r)) r = filteredRows.nextOutside(hiddenRows.nextOutside(r))
  return r
}

/** The first row from a row upward that is neither hidden nor filtered out; -1 when none is. */
export function previousShownRow({ hiddenRows, filteredRows }: Sheet, r: number): number {
  while (hiddenRows.has(r) || filteredRows.has(r)) r = filteredRows.previousOutside(hiddenRows.previousOutside(r))
  return r
}

/** The first column from a column to the right that is not hidden; past the sheet when none is. */
export function nextShownCol(sheet: Sheet, c: number): number {
  while (c < MAX_COLS && sheet.colWidth(c) === 0) c++
  return c
}

/** The first column from a column to the left that is not hidden; -1 when none is. */
export function previousShownCol(sheet: Sheet, c: number): number {
  while (c >= 0 && sheet.colWidth(c) === 0) c--
  return c
}
