// The columns that look-ups and conditional totals have read, so that thousands of formulas over one
// column read it once, and an edit elsewhere does not have them read it again. What is worked out from a
// column (where each value stands, say) is kept by whoever needs it, under the list of values. Whatever
// changes a value, or leaves it to be computed, drops what was read of that row.
import type { CellValue } from '../types.ts'
import { NumberRuns } from './number-runs.ts'

/** What a column is read from. */
interface ValueSource {
  getValue(r: number, c: number): CellValue
}

/** The values of one column from row `r1` on, as far as they have been read. */
export class CachedColumn {
  readonly r1: number
  /** The row after the last one read. */
  end: number
  /** Grows at its end as more rows are read; what is there never changes. */
  readonly values: CellValue[] = []
  /** One of the rows read has changed since. */
  stale = false
  constructor(r1: number) {
    this.r1 = r1
    this.end = r1
  }
  /** Whether any of some rows has been read. */
  holds(r1: number, r2: number): boolean {
    return r2 >= this.r1 && r1 < this.end
  }
}

/** Single cells of one column, as they have been asked for. No other cell is read. */
export class CachedCells {
  private readonly sheet: ValueSource
  private readonly c: number
  private readonly values: (CellValue | undefined)[] = []
  /** One of the cells read has changed since. */
  stale = false
  constructor(sheet: ValueSource, c: number) {
    this.sheet = sheet
    this.c = c
  }
  value(r: number): CellValue {
    const known = this.values[r]
    if (known !== undefined) return known
    const v = this.sheet.getValue(r, this.c)
    this.values[r] = v
    return v
  }
  /** Whether any of some rows has been read. */
  holds(r1: number, r2: number): boolean {
    return r1 === r2 ? this.values[r1] !== undefined : r1 < this.values.length
  }
}

/** Stretches remembered of one column; windows that slide down a long column would otherwise pile up. */
const MAX_STRETCHES = 8
const MAX_ATTEMPTS = 4

/** The columns that have been read on one sheet. */
export class ColumnCache {
  readonly numbers = new NumberRuns()
  /** Numbers of readers that leave some cells out, by what they leave out. */
  private readonly partial = new Map<string, NumberRuns>()
  private readonly columns = new Map<number, CachedColumn[]>()
  private readonly single = new Map<number, CachedCells>()

  /** Forgets what was read of a column; with rows, only where one of these was read. */
  delete(c: number, r1 = 0, r2: number = Number.POSITIVE_INFINITY): void {
    this.numbers.forget(c, r1, r2)
    for (const numbers of this.partial.values()) numbers.forget(c, r1, r2)
    const isKept = (read: CachedColumn | CachedCells) => {
      if (read.holds(r1, r2)) read.stale = true
      return !read.stale
    }
    const single = this.single.get(c)
    if (single && !isKept(single)) this.single.delete(c)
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

  /** The numbers for readers that leave some cells out: the same text for the same ones. */
  numbersWithout(leftOut: string): NumberRuns {
    let numbers = this.partial.get(leftOut)
    if (!numbers) this.partial.set(leftOut, (numbers = new NumberRuns()))
    return numbers
  }
  /** Forgets what such readers have read, after rows were hidden or shown. */
  dropPartial(): void {
    this.partial.clear()
  }

  /** For one who reads a column here and there. The same object as long as none of the cells read changes. */
  cells(sheet: ValueSource, c: number): CachedCells {
    const known = this.single.get(c)
    if (known) return known
    const cells = new CachedCells(sheet, c)
    this.single.set(c, cells)
    return cells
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
