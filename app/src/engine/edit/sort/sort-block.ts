// Sorting a block of cells, for the window and for macros. The caller makes it a step and recalculates.
import { numbersFrom } from '../../core/index.ts'
import type { Rect } from '../../types.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import { type SortKey, sortedCols, sortedRows } from './order.ts'
import { Moves, rearrange } from './rearrange.ts'

export interface SortOptions {
  /** The first row, or column, holds headers and stays where it is. */
  header: boolean
  caseSensitive?: boolean
  /** Sorts columns by the values in some rows: the keys name rows. */
  byColumns?: boolean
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

/** Sorts the rows of a block by some keys, or its columns. Rows that a filter hides stay where they are. */
export function sortBlock(sheet: Sheet, block: Rect, keys: readonly SortKey[], options: SortOptions): void {
  const { header, caseSensitive = false, byColumns = false } = options
  if (byColumns) {
    const cols = numbersFrom(header ? block.c1 + 1 : block.c1, block.c2)
    rearrange(sheet, block, new Moves(cols, sortedCols(sheet, cols, keys)), false)
    return
  }
  // Nothing stands below the used cells, and what is blank stays at the end.
  const r2 = Math.min(block.r2, sheet.usedBounds().r2)
  const rows = numbersFrom(header ? block.r1 + 1 : block.r1, r2).filter(r => !sheet.isRowFiltered(r))
  rearrange(sheet, block, new Moves(rows, sortedRows(sheet, rows, keys, caseSensitive)), true)
  if (keys[0]) noteSort(sheet, block, keys[0])
}
