// The numbers of long references, read once for all formulas that add them up, count them or want
// their average. Without them every row of a table with a running total, or with its share of the
// grand total, would read the whole column again.

import { lowerBound } from '../core/filled-rows.ts'
import { isErr, recent, type XLError } from '../core/index.ts'
import type { CellValue, Rect, Value } from '../types.ts'

/** What counts as a number in cells, besides numbers. */
export interface NumsOptions {
  /** Booleans count as 1 and 0. */
  countBoolsInRefs?: boolean
  /** Texts count as 0. */
  textAsZero?: boolean
}

/** The number that a value in a cell or an array counts as; an error as itself, null for what is passed over. */
export function countedAs(v: Value, options: NumsOptions): number | XLError | null {
  if (typeof v === 'number' || isErr(v)) return v
  if (typeof v === 'boolean') return options.countBoolsInRefs ? Number(v) : null
  return typeof v === 'string' && options.textAsZero ? 0 : null
}

/** Numbers that follow one another: list[from] up to list[to], that one left out. */
export interface Stretch {
  /** May hold more than the stretch, and may grow at its end. */
  readonly list: readonly number[]
  readonly from: number
  readonly to: number
  /** How many errors stand between the numbers, and the first of them. */
  readonly errors: number
  readonly firstError: XLError | null
}

/** Where cells are read from. */
export interface Cells {
  getValue(r: number, c: number): CellValue
  eachPosition(rect: Rect, visit: (r: number, c: number) => boolean | undefined): void
}

/** The numbers of some columns from row `r1` on, row by row, as far as they have been read. */
class NumberRun {
  readonly r1: number
  readonly c1: number
  readonly c2: number
  readonly options: NumsOptions
  /** The first position that has not been read. */
  private row: number
  private col: number
  /** The last row that was asked for. */
  private last = -1
  /** One of the cells read has changed since. */
  stale = false
  private numbers: number[] = []
  private rows: number[] = []
  private readonly errors: XLError[] = []
  private readonly errorRows: number[] = []

  constructor({ r1, c1, c2 }: Omit<Rect, 'r2'>, options: NumsOptions) {
    this.r1 = r1
    this.c1 = c1
    this.c2 = c2
    this.options = options
    this.row = r1
    this.col = c1
  }

  private hasRead(r: number, c: number): boolean {
    return r < this.row || (r === this.row && c < this.col)
  }

  /** Whether a reference can be read from here, without reading more than was asked for. */
  leadsTo({ r1, c1, c2 }: Rect, { countBoolsInRefs, textAsZero }: NumsOptions): boolean {
    const { options } = this
    return (
      c1 === this.c1 &&
      c2 === this.c2 &&
      r1 >= this.r1 &&
      r1 <= this.row &&
      countBoolsInRefs === options.countBoolsInRefs &&
      textAsZero === options.textAsZero
    )
  }

  /**
   * Whether any of some rows has been read of a column. Several rows change together where an array comes
   * or goes: that also concerns rows still to be read, since only those filled beforehand are visited.
   */
  holds(c: number, r1: number, r2: number): boolean {
    if (c < this.c1 || c > this.c2 || r2 < this.r1) return false
    return r1 < r2 ? r1 <= this.last : this.hasRead(Math.max(r1, this.r1), c)
  }

  readTo(cells: Cells, r2: number): void {
    if (this.row > r2) return
    this.last = r2
    cells.eachPosition({ r1: this.row, c1: this.c1, r2, c2: this.c2 }, (r, c) => {
      if (this.hasRead(r, c)) return undefined
      this.row = r
      this.col = c
      const v = countedAs(cells.getValue(r, c), this.options)
      // Computing that value may itself have asked for these numbers and read on.
      if (this.hasRead(r, c)) return undefined
      this.col++
      if (typeof v === 'number') {
        this.numbers.push(v)
        this.rows.push(r)
      } else if (v) {
        this.errors.push(v)
        this.errorRows.push(r)
      }
      return undefined
    })
    if (this.row > r2) return
    this.row = r2 + 1
    this.col = this.c1
  }

  /**
   * The same run of one column with the changed rows read again, down to row r2 at least if it reached that far. Null
   * where something else than numbers came or went.
   */
  mended(cells: Cells, changed: readonly number[], r2: number): NumberRun | null {
    // A changed row further down may hold the formula that asks.
    const end = Math.min(this.row, ...changed.filter(r => r > r2))
    const read = new Map<number, number>()
    // Computing a value may change further rows.
    for (let i = 0; i < changed.length; i++) {
      const r = changed[i]!
      if (r >= end) continue
      const place = lowerBound(this.rows, r)
      const n = r > r2 ? null : countedAs(cells.getValue(r, this.c1), this.options)
      if (typeof n !== 'number' || this.rows[place] !== r) return null
      read.set(place, n)
    }
    if (this.errors.length > 0) return null
    const count = lowerBound(this.rows, end)
    const run = new NumberRun(this, this.options)
    run.row = end
    run.last = this.last
    run.numbers = this.numbers.slice(0, count)
    run.rows = this.rows.slice(0, count)
    for (const [place, n] of read) run.numbers[place] = n
    return run
  }

  stretch(r1: number, r2: number): Stretch {
    const { numbers, rows, errors, errorRows } = this
    const firstError = lowerBound(errorRows, r1)
    const errorCount = lowerBound(errorRows, r2 + 1) - firstError
    return {
      list: numbers,
      from: lowerBound(rows, r1),
      to: lowerBound(rows, r2 + 1),
      errors: errorCount,
      firstError: errorCount > 0 ? errors[firstError]! : null,
    }
  }
}

const MAX_ATTEMPTS = 4
/** After more changes, the whole column is read again. */
const FEW_CHANGES = 20

/** A run of one column, and the rows of it that have changed since it was forgotten. */
interface Changed {
  readonly run: NumberRun
  readonly rows: number[]
}

/** The numbers that have been read on one sheet. */
export class NumberRuns {
  private readonly cells: Cells
  /** Runs by their first column. */
  private readonly runs = new Map<number, NumberRun[]>()
  /** Columns that the widest run has besides its first. */
  private reach = 0
  /** By column, the run that was forgotten last. Most edits change one number of a long list. */
  private readonly changed = new Map<number, Changed>()

  constructor(cells: Cells) {
    this.cells = cells
  }

  /** Forgets the runs that have read any of some rows of a column. */
  forget(c: number, r1: number, r2: number): void {
    const changed = this.changed.get(c)
    if (changed?.run.holds(c, r1, r2)) {
      if (r1 === r2 && changed.rows.length < FEW_CHANGES) changed.rows.push(r1)
      else this.changed.delete(c)
    }
    for (let first = c - this.reach; first <= c; first++) {
      const runs = this.runs.get(first)
      if (!runs) continue
      for (const run of runs) {
        if (!run.holds(c, r1, r2)) continue
        run.stale = true
        if (r1 === r2 && run.c1 === run.c2) this.changed.set(c, { run, rows: [r1] })
      }
      if (runs.some(run => run.stale)) {
        this.runs.set(
          first,
          runs.filter(run => !run.stale),
        )
      }
    }
  }

  /** The numbers of a rectangle, row by row. No other cell is read: the one that asks may be next to them. */
  read(rect: Rect, options: NumsOptions): Stretch {
    for (let attempt = 1; ; attempt++) {
      const run = this.runFor(rect, options)
      run.readTo(this.cells, rect.r2)
      // An array that spilled over cells already read makes them wrong: read again, now that it has.
      if (!run.stale || attempt === MAX_ATTEMPTS) return run.stretch(rect.r1, rect.r2)
    }
  }

  private runFor(rect: Rect, options: NumsOptions): NumberRun {
    let runs = this.runs.get(rect.c1)
    if (!runs) this.runs.set(rect.c1, (runs = []))
    this.reach = Math.max(this.reach, rect.c2 - rect.c1)
    return recent(
      runs,
      run => run.leadsTo(rect, options),
      () => this.mended(rect, options) ?? new NumberRun(rect, options),
    )
  }
  private mended(rect: Rect, options: NumsOptions): NumberRun | null {
    const changed = this.changed.get(rect.c1)
    if (!changed?.run.leadsTo(rect, options)) return null
    const run = changed.run.mended(this.cells, changed.rows, rect.r2)
    // Too much changed meanwhile.
    if (this.changed.get(rect.c1) !== changed) return null
    this.changed.delete(rect.c1)
    return run
  }
}
