// The columns that look-ups and conditional totals have read, so that thousands of formulas over one
// column read it once. What is worked out from a column (where each value stands, say) is kept by
// whoever needs it, under the list of values. The store drops a column when one of its rows changes.
import type { CellValue } from '../types.ts'
import { NumberRuns } from './number-runs.ts'

/** What a column is read from. */
interface ValueSource {
  getValue(r: number, c: number): CellValue
}

/** Rows of a column that somebody has read and wants to be told about. */
export class WatchedRows {
  readonly r1: number
  /** The row after the last one read. */
  end: number
  /** One of the rows read has changed since. */
  stale = false
  constructor(r1: number) {
    this.r1 = r1
    this.end = r1
  }
}

/** The values of one column from row `r1` on, as far as they have been read. */
export class CachedColumn extends WatchedRows {
  /** Grows at its end as more rows are read; what is there never changes. */
  readonly values: CellValue[] = []
}

/** Stretches remembered of one column; windows that slide down a long column would otherwise pile up. */
const MAX_STRETCHES = 8
const MAX_ATTEMPTS = 4

/** The columns that have been read on one sheet. */
export class ColumnCache {
  readonly numbers = new NumberRuns()
  private readonly columns = new Map<number, CachedColumn[]>()
  private readonly watched = new Map<number, WatchedRows>()

  /** Forgets what was read of a column; with rows, only where one of these was read. */
  delete(c: number, r1 = 0, r2: number = Number.POSITIVE_INFINITY): void {
    this.numbers.forget(c, r1, r2)
    const isKept = (rows: WatchedRows) => {
      if (r2 >= rows.r1 && r1 < rows.end) rows.stale = true
      return !rows.stale
    }
    const watched = this.watched.get(c)
    if (watched && !isKept(watched)) this.watched.delete(c)
    const stretches = this.columns.get(c)
    if (!stretches) return
    const kept = stretches.filter(isKept)
    if (kept.length === stretches.length) return
    if (kept.length > 0) this.columns.set(c, kept)
    else this.columns.delete(c)
  }

  /**
   * The values of a column, read from row r1 or from a row above it, down to row r2 at least. No
   * other row is read: reading may compute formulas, and the one that asks may stand further down.
   */
  read(sheet: ValueSource, c: number, r1: number, r2: number): CachedColumn {
    for (let attempt = 1; ; attempt++) {
      const column = this.stretch(c, r1)
      while (column.end <= r2) {
        const row = column.end
        const v = sheet.getValue(row, c)
        // Computing that value may itself have looked into this column and read on.
        if (column.end !== row) continue
        column.values.push(v)
        column.end++
      }
      // An array that spilled into rows already read makes them wrong: read again, now that it has.
      if (!column.stale || attempt === MAX_ATTEMPTS) return column
    }
  }

  /**
   * For one who reads single cells of a column and keeps what they come to: the answer turns stale
   * when a row above its `end` changes. The reader moves `end` behind each row it has read.
   */
  watch(c: number): WatchedRows {
    let rows = this.watched.get(c)
    if (!rows) {
      rows = new WatchedRows(0)
      this.watched.set(c, rows)
    }
    return rows
  }

  private stretch(c: number, r1: number): CachedColumn {
    const stretches = this.columns.get(c) ?? []
    const known = stretches.find(column => column.r1 <= r1 && column.end >= r1)
    if (known) return known
    const column = new CachedColumn(r1)
    this.columns.set(c, [column, ...stretches.slice(0, MAX_STRETCHES - 1)])
    return column
  }
}
