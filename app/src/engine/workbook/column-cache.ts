// What look-ups remember of a sheet's columns, so that thousands of look-ups into one column read
// it once. The store drops a column's entries whenever one of its cells changes.
import type { CellValue } from '../types.ts'

/** The values of one column between two rows, read once. */
export interface CachedColumn {
  readonly r1: number
  readonly r2: number
  readonly values: readonly CellValue[]
}

/** Cached column vectors of one sheet, by column. */
export type ColumnCache = Map<number, CachedColumn[]>
