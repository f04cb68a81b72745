// Sorting a block of cells, for the window and for macros. The caller makes it a step and recalculates.
import { numbersFrom } from '../../core/index.ts'
import type { Rect } from '../../types.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import { Moves } from './moves.ts'
import { type SortKey, sortedCols, sortedRows } from './order.ts'
import { planSort, type SortPlan } from './plan.ts'
import { withoutRates } from './rates-beside.ts'
import { rearrange } from './rearrange.ts'

export interface SortOptions {
  /** The first row, or column, holds headers and stays where it is. */
  header: boolean
  caseSensitive?: boolean
  /** Sorts columns by the values in some rows: the keys name rows. */
  byColumns?: boolean
  /** Rows that sum up others stay, and records stay between them. */
  inGroups?: boolean
}

/** Has the filters that begin at a block's first row show by what it was sorted. */
function noteSort(sheet: Sheet, block: Rect, { col, dir = 1 }: SortKey): void {
  if (col === undefined) return
  const { filter, tables } = sheet
  if (filter?.r1 === block.r1) filter.sort = { col, dir }
  for (const table of tables) {
    const isSorted = table.header && table.r1 === block.r1 && table.c1 <= block.c1 && table.c2 >= block.c2
    if (isSorted) table.sort = { col, dir }
  }
}

/** The records of a block that is sorted by rows: nothing stands below the used cells, and blanks stay at the end. */
export const recordsOf = (sheet: Sheet, { r1, c1, r2, c2 }: Rect, header: boolean): Rect => ({
  r1: header ? r1 + 1 : r1,
  c1,
  r2: Math.min(r2, sheet.usedBounds().r2),
  c2,
})

/** How records were sorted. */
export interface Sorted extends SortPlan {
  readonly keys: readonly SortKey[]
  readonly caseSensitive: boolean
}

/** Whether records still stand in the order that they were brought into: their values may be others since. */
export const isInOrder = (sheet: Sheet, { groups, keys, caseSensitive }: Sorted): boolean =>
  groups.every(rows => sortedRows(sheet, rows, keys, caseSensitive).every((r, i) => r === rows[i]))

/**
 * Sorts the rows of a block by some keys, or its columns. Rows that a filter hides stay where they are. Returns how
 * rows were sorted; null for columns.
 */
export function sortBlock(sheet: Sheet, block: Rect, keys: readonly SortKey[], options: SortOptions): Sorted | null {
  const { header, caseSensitive = false, byColumns = false, inGroups = false } = options
  if (byColumns) {
    const cols = numbersFrom(header ? block.c1 + 1 : block.c1, block.c2)
    rearrange(sheet, block, new Moves(cols, sortedCols(sheet, cols, keys)), false)
    return null
  }
  const by = keys.flatMap(({ col }) => col ?? [])
  const all = recordsOf(sheet, block, header)
  const own = withoutRates(sheet, all)
  const records = by.some(c => c > own.c2) ? all : own
  const plan = planSort(sheet, records, inGroups, by)
  const { groups, kept, linked } = plan
  const sorted = groups.map(rows => sortedRows(sheet, rows, keys, caseSensitive))
  rearrange(sheet, { ...block, c2: records.c2 }, new Moves(groups.flat(), sorted.flat()), true, kept, linked)
  if (keys[0]) noteSort(sheet, block, keys[0])
  return { ...plan, keys, caseSensitive }
}
