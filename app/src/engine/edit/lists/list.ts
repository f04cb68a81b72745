// What counts as a list: records below each other, with or without headers on top. People write titles above lists and
// totals below them: those stay where they are when a list is sorted, filtered, summed up or made a table.
import { MAX_COLS, MAX_ROWS, numbersFrom } from '../../core/index.ts'
import { contains, overlaps } from '../../core/rects.ts'
import type { Rect } from '../../types.ts'
import { currentRegion, dataBottom } from '../../workbook/region.ts'
import type { CellPos } from '../../workbook/selection.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import { verdict } from './header-row.ts'
import { headingsIn } from './headings.ts'
import { withoutSums } from './sums-beside.ts'
import { isTotalRow, tellsOfRecords, totalGoingOn } from './totals.ts'

export { areOnlyHeadings, detectHeader, hasLabels } from './header-row.ts'
export { isSubtotalRow, isTotalRow, lastTotal, readsOwnColumn, totalsAmong } from './totals.ts'

/** The headers of a list and its records. What stands above and below is no part of it. */
export interface List extends Rect {
  /** Whether the first row names the columns. */
  hasHeader: boolean
}

/** The row of its first record. */
export const firstRecord = ({ r1, hasHeader }: Pick<List, 'r1' | 'hasHeader'>): number => r1 + Number(hasHeader)

/** The cells of a list alone, for what keeps them. */
export const cellsOf = ({ r1, c1, r2, c2 }: Rect): Rect => ({ r1, c1, r2, c2 })

/** The part of some cells without blank rows at both ends; all of them when nothing is there. */
const filledRows = (sheet: Sheet, area: Rect): Rect => ({ ...cellsOf(area), ...sheet.filled().span(area) })

/** The last row of a rectangle that is a record; rows up to `least` are never looked at. */
function lastRecord(sheet: Sheet, { r1, r2, ...columns }: Rect, least: number): number {
  const total = totalGoingOn(sheet, { ...columns, r1: least, r2 })
  let last = total ?? r2
  while (last > least && isTotalRow(sheet, last, columns)) {
    // Many leave blank rows above a total.
    last = filledRows(sheet, { ...columns, r1, r2: last - 1 }).r2
  }
  return Math.max(last, least)
}

/** The list among some cells: without titles, upper rows of headings, blank rows at the ends and totals at the end. */
export function listIn(sheet: Sheet, area: Rect): List {
  const rows = filledRows(sheet, area)
  const { first, hasHeader } = headingsIn(sheet, rows)
  const { c1, c2 } = rows
  return { r1: first - Number(hasHeader), c1, r2: lastRecord(sheet, rows, first), c2, hasHeader }
}

/** Blank rows at most between two parts of a list, and above its total. */
const MOST_BLANK = 3

/** Whether the first row of some cells has a word in each column, and a number below one of them. */
function hasOwnNames(sheet: Sheet, { r1, c1, c2 }: Rect): boolean {
  const columns = numbersFrom(c1, c2)
  return (
    columns.every(c => typeof sheet.getValue(r1, c) === 'string') &&
    columns.some(c => typeof sheet.getValue(r1 + 1, c) === 'number')
  )
}

/**
 * The list that some cells are entries of though blank ones part them from its other columns, as remarks are beside a
 * column of ticks: its headings go on without a gap until above all of them. The cells themselves when there is none, or
 * when they have headings of their own.
 */
function withRecords(sheet: Sheet, part: Rect, r: number): Rect {
  const beside = sheet.filled().columnsIn({ r1: r, c1: 0, r2: r, c2: MAX_COLS - 1 })
  const nearest = [beside.findLast(c => c < part.c1), beside.find(c => c > part.c2)]
  for (const c of nearest) {
    const whole = c === undefined ? null : currentRegion(sheet, r, c)
    if (!whole || !contains(whole, part)) continue
    const { r1, hasHeader } = listIn(sheet, whole)
    if (!hasHeader || r1 >= part.r1 || hasOwnNames(sheet, part)) continue
    const [c1, c2] = [Math.min(c!, part.c1), Math.max(c!, part.c2)]
    if (sheet.filled().columnsIn({ r1, c1, r2: r1, c2 }).length === c2 - c1 + 1) return whole
  }
  return part
}

/** The filled cells around a position; around a total that stands apart, those that it sums up. */
function regionOf(sheet: Sheet, r: number, c: number): Rect | null {
  const part = currentRegion(sheet, r, c)
  const region = part && withRecords(sheet, part, r)
  const rows = region && filledRows(sheet, region)
  if (!rows || rows.r1 < 2 || rows.r1 !== rows.r2 || !isTotalRow(sheet, rows.r1, rows)) return region
  const { c1, c2 } = rows
  const above = sheet.filled().span({ r1: Math.max(0, rows.r1 - 1 - MOST_BLANK), c1, r2: rows.r1 - 1, c2 })
  return above
    ? currentRegion(sheet, above.r2, sheet.filled().columnsIn({ r1: above.r2, c1, r2: above.r2, c2 })[0]!)
    : region
}

/** The columns of a list up to the blank ones around a column: a title above these may join it to another list. */
function columnsAround(sheet: Sheet, { r1, c1, r2, c2 }: Rect, c: number): Pick<Rect, 'c1' | 'c2'> {
  const filled = new Set(sheet.filled().columnsIn({ r1, c1, r2, c2 }))
  if (filled.size === c2 - c1 + 1) return { c1, c2 }
  const isMerged = (at: number): boolean => sheet.merges.some(area => overlaps(area, { r1, c1: at, r2, c2: at }))
  const blank = numbersFrom(c1, c2).filter(at => !filled.has(at) && !isMerged(at))
  if (blank.includes(c)) return { c1, c2 }
  return { c1: (blank.findLast(at => at < c) ?? c1 - 1) + 1, c2: (blank.find(at => at > c) ?? c2 + 1) - 1 }
}

/** The list around a position, which may stand right beside it; null when there is nothing. */
export function listAt(sheet: Sheet, r: number, c: number): List | null {
  const region = regionOf(sheet, r, c)
  if (!region) return null
  const columns = sheet.filled().columnsIn(region)
  const filled = { ...region, c1: columns[0] ?? region.c1, c2: columns.at(-1) ?? region.c2 }
  const list = listIn(sheet, { ...filled, c2: withoutSums(sheet, filled) })
  const own = columnsAround(sheet, list, c)
  return own.c1 === list.c1 && own.c2 === list.c2 ? list : listIn(sheet, { ...region, ...own })
}

/**
 * Where the records will be that follow some rows, once these are deleted, if the last of them repeats the headings of
 * the list above: an export that was pasted there began with them. Null for other rows.
 */
export function belowRepeatedHeadings(sheet: Sheet, { r1, r2 }: Pick<Rect, 'r1' | 'r2'>): Rect | null {
  const repeated = sheet.iterValues({ r1: r2, c1: 0, r2, c2: MAX_COLS - 1 })
  // Most rows that are deleted are records: their list need not be looked for.
  if (repeated.length < 2 || repeated.some(([, , value]) => typeof value !== 'string')) return null
  const [first, last] = [repeated[0]![1], repeated.at(-1)![1]]
  const list = listAt(sheet, r2, first)
  if (!list || list.r1 >= r1 || list.r2 <= r2) return null
  if (repeated.some(([, c, value]) => sheet.getValue(list.r1, c) !== value)) return null
  return { r1, c1: first, r2: list.r2 - (r2 - r1 + 1), c2: last }
}

/** The part of a block that is on a cell's side of the tables around it; null when they take all of it. */
export function besideTables({ tables }: Sheet, block: Rect, { r, c }: CellPos): Rect | null {
  const rest = { ...block }
  for (const table of tables) {
    if (!overlaps(table, rest)) continue
    if (r > table.r2) rest.r1 = table.r2 + 1
    else if (r < table.r1) rest.r2 = table.r1 - 1
    else if (c > table.c2) rest.c1 = table.c2 + 1
    else if (c < table.c1) rest.c2 = table.c1 - 1
  }
  return rest.r1 <= rest.r2 && rest.c1 <= rest.c2 ? rest : null
}

/** The list around a position outside of tables, without those that stand right beside it. */
export function listBesideTables(sheet: Sheet, r: number, c: number): List | null {
  const list = listAt(sheet, r, c)
  const own = list && besideTables(sheet, list, { r, c })
  return own && (contains(own, list!) ? list : listIn(sheet, own))
}

/** The last row of a list with the records that were added below it since. */
export const listBottom = (sheet: Sheet, list: Rect): number =>
  lastRecord(sheet, { ...list, r2: dataBottom(sheet, list) }, list.r2)

/** The blank row that ends a list though records follow; null when none do. Another list has headers of its own. */
export function gapBelow(sheet: Sheet, { r1, c1, r2, c2 }: Rect): number | null {
  const gap = r2 + 1
  const filled = sheet.filled()
  const rows = { r1: gap, c1, r2: gap, c2 }
  if (gap + 1 >= MAX_ROWS || filled.columnsIn(rows).length > 0) return null
  const next = filled.span({ ...rows, r2: Math.min(MAX_ROWS - 1, r2 + 1 + MOST_BLANK) })?.r1
  if (next === undefined || isTotalRow(sheet, next, rows) || tellsOfRecords(sheet, next, { ...rows, r1 })) return null
  const columns = filled.columnsIn({ ...rows, r1: next, r2: next })
  const kinds = columns.map(c => [typeof sheet.getValue(next, c), typeof sheet.getValue(r2, c)])
  const isLike = kinds.every(([kind, above]) => kind === above || above === 'object')
  // A title or other data may stand there: records fill mostly the same columns.
  const shared = kinds.filter(([, above]) => above !== 'object').length
  const most = Math.max(columns.length, filled.columnsIn({ ...rows, r1: r2, r2 }).length)
  const isRecord = (columns.length > 1 || r1 === r2 || c1 === c2) && shared * 2 > most
  const below = { ...rows, r1: next, r2: dataBottom(sheet, { ...rows, r1: next, r2: next }) }
  return isLike && isRecord && verdict(sheet, below) !== true ? gap : null
}

/** Fewer records may stand beside another small list of as many. */
const LEAST_BESIDE = 3

/** Whether some cells of two lists' first rows say the same, as headings of one list don't. */
function shareHeadings(sheet: Sheet, one: Rect, other: Rect): boolean {
  const [names, others] = [one, other].map(({ r1, c1, c2 }) =>
    Array.from(sheet.iterValues({ r1, c1, r2: r1, c2 }), ([, , value]) => value),
  )
  return names!.some(name => others!.includes(name))
}

/**
 * The blank column next to a list beyond which another one takes the same rows: mostly it is one list into which a
 * column was inserted. Null without any, and where months have a list each, or what came in and what was paid.
 */
export function gapBeside(sheet: Sheet, list: Rect): number | null {
  const { r1, c1, r2, c2 } = list
  const isAlike = (c: number): boolean => {
    const isNamed = c >= 0 && c < MAX_COLS && sheet.getValue(r1, c) !== null
    const other = isNamed && r2 - r1 >= LEAST_BESIDE ? listAt(sheet, r1, c) : null
    return other?.r1 === r1 && other.r2 === r2 && !shareHeadings(sheet, list, other)
  }
  const sides = [
    { blank: c1 - 1, beyond: c1 - 2 },
    { blank: c2 + 1, beyond: c2 + 2 },
  ]
  return sides.find(({ beyond }) => isAlike(beyond))?.blank ?? null
}
