// Average, count and sum of what is selected. Selections can be huge and this runs at every step of the
// selection, so counting goes by portions: the first one at once, the others after the paint, and none for
// a selection that is no longer the current one.

import { lowerBound } from '../../engine/core/filled-rows.ts'
import { totalsInColumn } from '../../engine/edit/autosum/adding-up.ts'
import { type FormatKind, kindOfFormat } from '../../engine/format/index.ts'
import { include, isNothing } from '../../engine/functions/stats/sums.ts'
import type { Rect } from '../../engine/types.ts'
import type { Sheet } from '../../engine/workbook/sheet.ts'
import { unseenRows } from '../../engine/workbook/shown.ts'

export interface Statistics {
  /** Values of every kind; blank cells do not count. */
  count: number
  numbers: number
  /** The number format of days or hours, when all numbers are such; null for others. */
  moments: string | null
  sum: number
  /** The sum of those numbers that are totals of others among them. */
  sumOfTotals: number
}

/** Days, hours and all other numbers: what is of two kinds has no format in common. */
const KINDS: ReadonlyMap<FormatKind, string> = new Map([
  ['day', 'day'],
  ['moment', 'day'],
  ['clock', 'hours'],
  ['time', 'hours'],
])
const kindOf = (numFmt: string | undefined): string => KINDS.get(kindOfFormat(numFmt)) ?? 'number'

/** Whether numbers of a format are days, times or hours. */
export const showsMoments = (numFmt: string | null | undefined): boolean => KINDS.has(kindOfFormat(numFmt))

/** Cells read between two chances to stop. */
const PORTION = 20_000

/** First and last rows of ranges, those that touch joined, so that no row is in two. */
function joinRuns(ranges: readonly Rect[]): { r1: number; r2: number }[] {
  const joined: { r1: number; r2: number }[] = []
  for (const { r1, r2 } of ranges.length > 1 ? ranges.toSorted((a, b) => a.r1 - b.r1) : ranges) {
    const last = joined.at(-1)
    if (last && r1 <= last.r2 + 1) last.r2 = Math.max(last.r2, r2)
    else joined.push({ r1, r2 })
  }
  return joined
}

/** A part of a column that is selected; `c1` and `c2` are those of the selected ranges around it. */
interface Run extends Rect {
  c: number
}

function* runsOf(ranges: readonly Rect[], columns: readonly number[]): Generator<Run> {
  for (const c of columns) {
    const here = ranges.filter(({ c1, c2 }) => c1 <= c && c <= c2)
    const c1 = Math.min(...here.map(range => range.c1))
    const c2 = Math.max(...here.map(range => range.c2))
    for (const { r1, r2 } of joinRuns(here)) yield { c, r1, c1, r2, c2 }
  }
}

/** The format of the first number where that shows dates or times, as long as the others are of its kind. */
function momentsIn(formats: readonly (string | undefined)[]): string | null {
  const [first] = formats
  return first && showsMoments(first) && formats.every(format => kindOf(format) === kindOf(first)) ? first : null
}

/**
 * Counts the values of ranges, except for those that a filter or a folded group hides; stops for a moment after every
 * portion. A cell in two ranges counts once.
 */
export function* countValues(sheet: Sheet, ranges: readonly Rect[]): Generator<undefined, Statistics> {
  const found: Statistics = { count: 0, numbers: 0, moments: null, sum: 0, sumOfTotals: 0 }
  const total = { sum: 0, rest: 0, size: 0 }
  let read = 0
  const unseen = unseenRows(sheet)
  const filled = sheet.filled()
  const runs = [...runsOf(ranges, filled.filledColumns())]
  /** The first number of a column speaks for it. */
  const formats: (string | undefined)[] = []
  for (const { c, r1, r2 } of runs) {
    let first: number | null = null
    const column = filled.column(c)
    // A list of its own: computing a formula may fill cells.
    const rows = column.slice(lowerBound(column, r1), lowerBound(column, r2 + 1))
    for (const r of rows) {
      if (++read % PORTION === 0) yield
      const value = unseen.has(r) ? null : sheet.getValue(r, c)
      if (value !== null) found.count++
      if (typeof value !== 'number') continue
      found.numbers++
      include(total, value)
      first ??= r
    }
    if (first !== null) formats.push(sheet.getStyle(first, c).numFmt)
  }
  found.moments = momentsIn(formats)
  found.sum = isNothing(total) ? 0 : total.sum
  for (const run of runs) {
    if (read >= PORTION) yield
    for (const r of totalsInColumn(sheet, run, run.c)) {
      const value = unseen.has(r) ? null : sheet.getValue(r, run.c)
      if (typeof value === 'number') found.sumOfTotals += value
    }
  }
  return found
}
