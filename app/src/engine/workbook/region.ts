// How data lies on a sheet: the block of filled cells around a position, and where a run of filled or
// blank cells ends. The window's selection, data commands and macros all ask here.

import type { FilledRows } from '../core/filled-rows.ts'
import { lowerBound } from '../core/filled-rows.ts'
import { firstPassing, MAX_COLS, MAX_ROWS } from '../core/index.ts'
import type { Rect } from '../types.ts'
import type { Sheet } from './sheet.ts'
import { nextShownCol, nextShownRow, previousShownCol, previousShownRow } from './shown.ts'

/** Whether a cell holds anything: an input, a result or part of a spilled array. Formats do not count. */
const isFilled = (rows: readonly number[], r: number): boolean => rows[lowerBound(rows, r)] === r

/** Whether a column holds anything from one row to another. */
const columnFilled = (filled: FilledRows, c: number, r1: number, r2: number): boolean => {
  const rows = filled.column(c)
  const at = lowerBound(rows, r1)
  return at < rows.length && rows[at]! <= r2
}

/** Where a run of consecutive rows ends that starts at a place in a column's list. */
function runEnd(rows: readonly number[], from: number, step: 1 | -1): number {
  // The rows ascend and never repeat, so a run is where row and place keep their distance.
  const first = rows[from]!
  const places = step > 0 ? rows.length - from : from + 1
  const length = firstPassing(1, places, n => rows[from + step * n] !== first + step * n)
  return first + step * (length - 1)
}

/** The last row that a block reaches upward or downward through filled cells in its columns. */
function reach(filled: FilledRows, { r1, r2, c1, c2 }: Rect, step: 1 | -1): number {
  let end = step > 0 ? r2 : r1
  for (let moved = true; moved; ) {
    moved = false
    for (let c = c1; c <= c2; c++) {
      const rows = filled.column(c)
      const at = lowerBound(rows, end + step)
      if (rows[at] !== end + step) continue
      end = runEnd(rows, at, step)
      moved = true
    }
  }
  return end
}

/**
 * How far merged cells reach beyond a block sideways where most of its rows have them: such a cell fills all its place.
 */
function withMerged({ merges }: Sheet, { r1, c1, r2, c2 }: Rect): Pick<Rect, 'c1' | 'c2'> {
  let [first, last, rows] = [c1, c2, 0]
  for (const area of merges) {
    const isBeside = area.c1 <= c2 + 1 && area.c2 >= c1 - 1 && area.r1 <= r2 && area.r2 >= r1
    if (!isBeside || (area.c1 >= c1 && area.c2 <= c2)) continue
    first = Math.min(first, area.c1)
    last = Math.max(last, area.c2)
    rows += Math.min(r2, area.r2) - Math.max(r1, area.r1) + 1
  }
  return rows * 2 > r2 - r1 + 1 ? { c1: first, c2: last } : { c1, c2 }
}

/**
 * The block of filled cells around a position, grown while a neighbouring row or column, corners
 * included, holds anything. Null when the cell and all around it are blank.
 */
export function currentRegion(sheet: Sheet, r: number, c: number): Rect | null {
  const filled = sheet.filled()
  const area: Rect = { r1: r, c1: c, r2: r, c2: c }
  for (let grew = true; grew; ) {
    const before = { ...area }
    const around = { ...area, c1: Math.max(0, area.c1 - 1), c2: Math.min(MAX_COLS - 1, area.c2 + 1) }
    area.r1 = reach(filled, around, -1)
    area.r2 = reach(filled, around, 1)
    const touches = (col: number): boolean => columnFilled(filled, col, area.r1 - 1, area.r2 + 1)
    // To the end of the run at once: a list may have thousands of columns.
    while (area.c1 > 0 && touches(area.c1 - 1)) area.c1--
    while (area.c2 < MAX_COLS - 1 && touches(area.c2 + 1)) area.c2++
    if (sheet.merges.length > 0) Object.assign(area, withMerged(sheet, area))
    grew = area.r1 < before.r1 || area.r2 > before.r2 || area.c1 < before.c1 || area.c2 > before.c2
  }
  const single = area.r1 === area.r2 && area.c1 === area.c2
  return single && !isFilled(filled.column(c), r) ? null : area
}

/** The last row of the data in a rectangle's columns that goes on below it without a blank row. */
export const dataBottom = (sheet: Sheet, rect: Rect): number => reach(sheet.filled(), rect, 1)

/** The nearest of some ascending positions beyond one, in the direction of travel. */
function nextOf(positions: readonly number[], from: number, step: 1 | -1): number | undefined {
  return step > 0 ? positions[lowerBound(positions, from + 1)] : positions[lowerBound(positions, from) - 1]
}

/**
 * Where Ctrl+arrow leads from a cell: to the end of the run of filled cells that it stands in, else to the
 * next filled cell, else to the edge of the sheet. Hidden rows and columns count as not there. Null when
 * nothing shows beyond the cell.
 */
export function dataEdge(sheet: Sheet, r: number, c: number, dr: number, dc: number): { r: number; c: number } | null {
  const down = dr !== 0
  const forward = (down ? dr : dc) > 0
  const step = forward ? 1 : -1
  const [nextShown, previousShown] = down ? [nextShownRow, previousShownRow] : [nextShownCol, previousShownCol]
  const last = down ? MAX_ROWS - 1 : MAX_COLS - 1
  /** The first index that shows from one on, in the direction of travel, or against it. */
  const ahead = (i: number): number => (forward ? nextShown(sheet, i) : previousShown(sheet, i))
  const back = (i: number): number => (forward ? previousShown(sheet, i) : nextShown(sheet, i))
  const isBeyond = (i: number): boolean => i < 0 || i > last

  const from = down ? r : c
  let at = ahead(from + step)
  if (isBeyond(at)) return null
  const filled = sheet.filled()
  const line = down ? filled.column(c) : filled.filledColumns().filter(column => isFilled(filled.column(column), r))
  if (isFilled(line, from) && isFilled(line, at)) {
    for (let next = at; !isBeyond(next) && isFilled(line, next); next = ahead(at + step)) {
      at = back(runEnd(line, lowerBound(line, next), step))
    }
  } else {
    while (!isBeyond(at) && !isFilled(line, at)) at = ahead(nextOf(line, at, step) ?? (forward ? last + 1 : -1))
    if (isBeyond(at)) at = back(forward ? last : 0)
  }
  return down ? { r: at, c } : { r, c: at }
}

/**
 * The same for macros. Hidden cells are there for them: the row below the last record must be free, also while a
 * filter hides that record. Without anything beyond the cell, the edge of the sheet.
 */
export function filledEdge(sheet: Sheet, r: number, c: number, dr: number, dc: number): { r: number; c: number } {
  const down = dr !== 0
  const step = (down ? dr : dc) > 0 ? 1 : -1
  const last = down ? MAX_ROWS - 1 : MAX_COLS - 1
  const filled = sheet.filled()
  const line = down ? filled.column(c) : filled.filledColumns().filter(column => isFilled(filled.column(column), r))
  const from = down ? r : c
  const isInRun = isFilled(line, from) && isFilled(line, from + step)
  const to = isInRun ? runEnd(line, lowerBound(line, from), step) : (nextOf(line, from, step) ?? (step > 0 ? last : 0))
  return down ? { r: to, c } : { r, c: to }
}

/** Whole rows and columns cut where their sheet's cells end; at least their first row or column stays. */
export function clipToUsed(sheet: Sheet, { r1, c1, r2, c2 }: Readonly<Rect>): Rect {
  if (r2 < MAX_ROWS - 1 && c2 < MAX_COLS - 1) return { r1, c1, r2, c2 }
  const used = sheet.usedBounds()
  return {
    r1,
    c1,
    r2: r2 === MAX_ROWS - 1 ? Math.max(r1, Math.min(r2, used.r2)) : r2,
    c2: c2 === MAX_COLS - 1 ? Math.max(c1, Math.min(c2, used.c2)) : c2,
  }
}
