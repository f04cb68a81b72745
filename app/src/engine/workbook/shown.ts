// The rows and columns around those that are hidden. A filter may hide hundreds of thousands of rows in one
// run: nothing here walks through them.
import { lowerBound } from '../core/filled-rows.ts'
import { MAX_COLS, numbersFrom } from '../core/index.ts'
import type { Rect } from '../types.ts'
import { outlineGroups } from './outline.ts'
import { RowSet } from './row-set.ts'
import type { CellPos } from './selection.ts'
import type { Sheet } from './sheet.ts'

/**
 * The rows that a person's commands leave alone, because they are hidden: those that filters hide, and those
 * of folded groups. Rows that were hidden by hand count as there. Don't change the set.
 */
export function unseenRows(sheet: Sheet): RowSet {
  const folded = sheet.hiddenRows.size > 0 ? outlineGroups(sheet, 'row').filter(({ collapsed }) => collapsed) : []
  if (folded.length === 0) return sheet.filteredRows
  const rows = RowSet.ofRuns(sheet.filteredRows.runs)
  for (const { a, b } of folded) rows.add(a, b)
  return rows
}

/** The columns of folded groups. Those that were hidden by hand count as there. */
export function foldedCols(sheet: Sheet): ReadonlySet<number> {
  const folded = sheet.hiddenCols.size > 0 ? outlineGroups(sheet, 'col').filter(({ collapsed }) => collapsed) : []
  return new Set(folded.flatMap(({ a, b }) => numbersFrom(a, b)))
}

/**
 * The rows of a sheet from one on, without some: what is written into them passes over those as if they weren't there.
 */
export class ShownRows {
  private readonly unseen: RowSet
  /** The first row of each run, and how many rows come before it. */
  private readonly starts: number[] = []
  private readonly before: number[] = []

  constructor(unseen: RowSet, first: number) {
    this.unseen = unseen
    const { runs } = unseen
    let start = first
    let count = 0
    const add = (): void => {
      this.starts.push(start)
      this.before.push(count)
    }
    for (let i = 0; i < runs.length; i += 2) {
      const [from, end] = [runs[i]!, runs[i + 1]!]
      if (end <= start) continue
      if (from > start) {
        add()
        count += from - start
      }
      start = end
    }
    add()
  }

  /** The row at a place, counted from 0. */
  at(i: number): number {
    const run = lowerBound(this.before, i + 1) - 1
    return this.starts[run]! + i - this.before[run]!
  }
  /** The runs of rows between two places. */
  runs(first: number, last: number): [first: number, last: number][] {
    const found: [number, number][] = []
    for (
      let run = lowerBound(this.before, first + 1) - 1;
      run < this.starts.length && this.before[run]! <= last;
      run++
    ) {
      const start = this.starts[run]! + Math.max(0, first - this.before[run]!)
      found.push([
        start,
        Math.min(this.at(last), this.starts[run]! + (this.before[run + 1] ?? Infinity) - this.before[run]! - 1),
      ])
    }
    return found
  }
  /** How many of some rows it has. */
  count(r1: number, r2: number): number {
    return r2 - r1 + 1 - (this.unseen.countBefore(r2 + 1) - this.unseen.countBefore(r1))
  }
}

/** The area that some rows and columns take from a cell on, when they pass over others. */
export function areaPassing(unseen: RowSet, { r, c }: CellPos, rows: number, cols: number): Rect {
  const shown = new ShownRows(unseen, r)
  return { r1: shown.at(0), c1: c, r2: shown.at(rows - 1), c2: c + cols - 1 }
}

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
