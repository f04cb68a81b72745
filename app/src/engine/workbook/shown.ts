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

/** How many rows from one up to another are neither hidden nor filtered out. */
export function countShownRows({ hiddenRows, filteredRows }: Sheet, from: number, to: number): number {
  const filtered = (start: number, end: number): number =>
    filteredRows.countBefore(end) - filteredRows.countBefore(start)
  let shown = to - from - filtered(from, to)
  if (hiddenRows.size === 0) return shown
  const { runs } = hiddenRows
  // People hide few rows by hand; a filter may have hidden some of them, too.
  for (let i = 0; i < runs.length && runs[i]! < to; i += 2) {
    const [start, end] = [Math.max(from, runs[i]!), Math.min(to, runs[i + 1]!)]
    if (start < end) shown -= end - start - filtered(start, end)
  }
  return shown
}
