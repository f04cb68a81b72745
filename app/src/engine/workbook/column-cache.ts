// The cells that formulas read where others will ask for them again: look-ups, conditional totals, sums of
// long references. Thousands of formulas over one column read it once, and after an edit only what changed
// is read again. What is worked out from a column (where each value stands, say) is kept by the code that needs
// it, under the list of values. Whatever changes a value, or leaves it to be computed, has it forgotten here.
import { recent } from '../core/index.ts'
import { type Cells, NumberRuns } from '../evaluate/number-runs.ts'
import type { CellValue, Rect } from '../types.ts'

/** The values of one column from row `r1` on, as far as they have been read. */
class CachedColumn {
  readonly r1: number
  /** The row after the last one read. */
  end: number
  /** Grows at its end as more rows are read; what is there never changes. */
  readonly values: CellValue[] = []
  /** One of the rows read has changed since. */
  stale = false
  /** The part that was last asked for as a list of its own. */
  private part: { r1: number; r2: number; values: readonly CellValue[] } | null = null
  constructor(r1: number) {
    this.r1 = r1
    this.end = r1
  }
  partOf(r1: number, r2: number): readonly CellValue[] {
    if (this.part?.r1 !== r1 || this.part.r2 !== r2) {
      this.part = { r1, r2, values: this.values.slice(r1 - this.r1, r2 - this.r1 + 1) }
    }
    return this.part.values
  }
  /** Whether any of some rows has been read. */
  holds(r1: number, r2: number): boolean {
    return r2 >= this.r1 && r1 < this.end
  }
}

/** The values of one row between two columns, as far as they have been read. */
class CachedRow {
  readonly r: number
  readonly c1: number
  readonly c2: number
  readonly values: CellValue[] = []
  /** One of the cells read has changed since. */
  stale = false
  constructor(r: number, c1: number, c2: number) {
    this.r = r
    this.c1 = c1
    this.c2 = c2
  }
}

/** Single cells of one column, as they have been asked for. No other cell is read. */
export class CachedCells {
  private readonly sheet: Cells
  private readonly c: number
  private values: (CellValue | undefined)[] = []
  /** Rises whenever one of the cells read changes. */
  changes = 0
  constructor(sheet: Cells, c: number) {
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
  forget(r1: number, r2: number): void {
    const { values } = this
    if (r1 === 0 && r2 >= values.length) {
      this.values = []
      this.changes++
      return
    }
    for (let r = r1; r <= r2 && r < values.length; r++) {
      if (values[r] === undefined) continue
      values[r] = undefined
      this.changes++
    }
  }
}

/** Changed rows that are remembered one by one. */
const FEW_ROWS = 100

/** Tells code that has read some rows of a column in other ways which of them have changed since. */
export class ColumnWatch {
  private readonly r1: number
  private readonly r2: number
  /** The rows that have changed; null when they are too many, or no longer noted. */
  changed: Set<number> | null = new Set()
  constructor(r1: number, r2: number) {
    this.r1 = r1
    this.r2 = r2
  }
  get stale(): boolean {
    return this.changed === null || this.changed.size > 0
  }
  covers(r1: number, r2: number): boolean {
    return r1 === this.r1 && r2 === this.r2
  }
  note(r1: number, r2: number): void {
    const first = Math.max(r1, this.r1)
    const last = Math.min(r2, this.r2)
    if (last < first || !this.changed) return
    if (last - first + this.changed.size >= FEW_ROWS) this.changed = null
    else for (let r = first; r <= last; r++) this.changed.add(r)
  }
}

const MAX_ATTEMPTS = 4

/** The cells that have been read on one sheet. */
export class ColumnCache implements Cells {
  private readonly sheet: Cells
  private readonly single = new Map<number, CachedCells>()
  private readonly columns = new Map<number, CachedColumn[]>()
  private readonly watches = new Map<number, ColumnWatch[]>()
  /** Rows that many formulas look into, such as the days above a plan. There are few of them. */
  private rows: CachedRow[] = []
  readonly numbers: NumberRuns = new NumberRuns(this)
  /** What readers have read that leave some cells out, by what they leave out. */
  private readonly partial = new Map<string, ColumnCache>()

  constructor(sheet: Cells) {
    this.sheet = sheet
  }

  /** Forgets what was read of a column; with rows, only where one of these was read. */
  delete(c: number, r1 = 0, r2: number = Number.POSITIVE_INFINITY): void {
    this.single.get(c)?.forget(r1, r2)
    this.numbers.forget(c, r1, r2)
    for (const cache of this.partial.values()) cache.delete(c, r1, r2)
    this.tell(c, r1, r2)
    this.forgetRows(c, r1, r2)
    const stretches = this.columns.get(c)
    if (!stretches?.some(column => column.holds(r1, r2))) return
    for (const column of stretches) column.stale ||= column.holds(r1, r2)
    this.columns.set(
      c,
      stretches.filter(column => !column.stale),
    )
  }

  /**
   * Watches some rows of a column from now on. The watch only holds while this is the sheet's cache: a sheet
   * that forgets everything begins with a new one.
   */
  watch(c: number, r1: number, r2: number): ColumnWatch {
    const watches = this.watches.get(c) ?? []
    const known = watches.find(watch => watch.covers(r1, r2))
    if (known && !known.stale) return known
    // Code that had the old one has read the rows again.
    if (known) known.changed = null
    const watch = new ColumnWatch(r1, r2)
    this.watches.set(c, [...watches.filter(other => other !== known), watch])
    return watch
  }
  private tell(c: number, r1: number, r2: number): void {
    const watches = this.watches.get(c)
    if (!watches) return
    for (const watch of watches) watch.note(r1, r2)
    if (watches.some(({ changed }) => !changed)) {
      this.watches.set(
        c,
        watches.filter(({ changed }) => changed),
      )
    }
  }

  /** For one who reads a column here and there. Always the same object for a column. */
  cells(c: number): CachedCells {
    let cells = this.single.get(c)
    if (!cells) this.single.set(c, (cells = new CachedCells(this.sheet, c)))
    return cells
  }
  getValue(r: number, c: number): CellValue {
    return this.cells(c).value(r)
  }
  eachPosition(rect: Rect, visit: (r: number, c: number) => boolean | undefined): void {
    this.sheet.eachPosition(rect, visit)
  }

  /**
   * The values of a column, read from row r1 or from a row above it, down to row r2 at least. No
   * other row is read: reading may compute formulas, and the one that asks may stand further down.
   */
  read(c: number, r1: number, r2: number): CachedColumn {
    const cells = this.cells(c)
    for (let attempt = 1; ; attempt++) {
      const column = this.stretch(c, r1)
      while (column.end <= r2) {
        const row = column.end
        const v = cells.value(row)
        // Computing that value may itself have looked into this column and read on.
        if (column.end !== row) continue
        column.values.push(v)
        column.end++
      }
      // An array that spilled into rows already read makes them wrong: read again, now that it has.
      if (!column.stale || attempt === MAX_ATTEMPTS) return column
    }
  }

  /** The values of a row between two columns, both included. Formulas over the same cells get the same list. */
  across(r: number, c1: number, c2: number): readonly CellValue[] {
    for (let attempt = 1; ; attempt++) {
      const row = recent(
        this.rows,
        row => row.r === r && row.c1 === c1 && row.c2 === c2,
        () => new CachedRow(r, c1, c2),
      )
      const { values } = row
      while (values.length <= c2 - c1) {
        const i = values.length
        const v = this.sheet.getValue(r, c1 + i)
        // Computing that value may itself have looked into this row and read on.
        if (values.length === i) values.push(v)
      }
      if (!row.stale || attempt === MAX_ATTEMPTS) return values
    }
  }
  private forgetRows(c: number, r1: number, r2: number): void {
    if (this.rows.length === 0) return
    const isRead = ({ r, c1, values }: CachedRow): boolean => r >= r1 && r <= r2 && c >= c1 && c < c1 + values.length
    if (!this.rows.some(isRead)) return
    for (const row of this.rows) row.stale ||= isRead(row)
    this.rows = this.rows.filter(row => !row.stale)
  }

  /** The values of a column between two rows, both included. Formulas over the same rows get the same list. */
  list(c: number, r1: number, r2: number): readonly CellValue[] {
    return this.read(c, r1, r2).partOf(r1, r2)
  }

  /** For readers that leave some cells out: the same text for the same ones, which `cells` gives as blank. */
  without(leftOut: string, cells: Cells): ColumnCache {
    let cache = this.partial.get(leftOut)
    if (!cache) this.partial.set(leftOut, (cache = new ColumnCache(cells)))
    return cache
  }
  /** Forgets what such readers have read, after rows were hidden or shown. */
  dropPartial(): void {
    this.partial.clear()
  }

  private stretch(c: number, r1: number): CachedColumn {
    let stretches = this.columns.get(c)
    if (!stretches) this.columns.set(c, (stretches = []))
    return recent(
      stretches,
      column => column.r1 <= r1 && column.end >= r1,
      () => new CachedColumn(r1),
    )
  }
}
