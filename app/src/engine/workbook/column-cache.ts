// What look-ups and conditional totals remember of a sheet's columns, so that thousands of formulas
// over one column read it once and find a value in it without searching. The store drops what it
// knows of a column as soon as one of the rows read has changed.
import { isErr, toNum, typeRank, type XLError } from '../core/index.ts'
import type { CellValue } from '../types.ts'

/** What two values share exactly when a look-up calls them equal: texts without regard to letter case. */
const exactKey = (v: CellValue): CellValue => (typeof v === 'string' ? v.toLowerCase() : v)

const NONE: readonly number[] = []

/** Totals of what another list holds at some positions, as far as they have been asked for. */
interface RunningTotals {
  of: ValueList
  shift: number
  /** Element i is the sum, and the count of numbers, at the first i positions. */
  sums: number[]
  counts: number[]
  error: XLError | null
}

/** Sum and count of some numbers. */
export interface Total {
  sum: number
  count: number
}

/**
 * A list of values that only grows at its end. Its indexes are made when they are first asked for
 * and grow with it; positions are 0-based.
 */
export class ValueList {
  readonly values: CellValue[]
  #positions = new Map<CellValue, number | number[]>()
  #indexed = 0
  #numericTexts = new Map<number, number[]>()
  #textsRead = 0
  #latest: number[][] = []
  #totals = new WeakMap<readonly number[], RunningTotals>()
  #sorted: { from: number; to: number; numbers: readonly number[] | null } | null = null
  /** Results of whole searches over this list, by whatever text the searcher identifies them with. */
  readonly remembered = new Map<string, CellValue>()
  /** Tells lists apart in the texts that `remembered` is keyed by. */
  readonly id: number

  static #made = 0
  constructor(values: CellValue[] = []) {
    this.values = values
    this.id = ++ValueList.#made
  }

  /** Ascending positions of the values equal to one, ignoring letter case. Not to be changed. */
  positions(value: CellValue): readonly number[] {
    const { values } = this
    for (let i = this.#indexed; i < values.length; i++) {
      const key = exactKey(values[i]!)
      const found = this.#positions.get(key)
      if (found === undefined) this.#positions.set(key, i)
      else if (typeof found === 'number') this.#positions.set(key, [found, i])
      else found.push(i)
    }
    this.#indexed = values.length
    const found = this.#positions.get(exactKey(value))
    return found === undefined ? NONE : typeof found === 'number' ? [found] : found
  }

  /** Ascending positions of the texts that read as the number. Not to be changed. */
  textsReadingAs(n: number): readonly number[] {
    const { values } = this
    for (let i = this.#textsRead; i < values.length; i++) {
      const v = values[i]!
      if (typeof v !== 'string') continue
      const read = toNum(v)
      if (isErr(read)) continue
      const found = this.#numericTexts.get(read)
      if (found) found.push(i)
      else this.#numericTexts.set(read, [i])
    }
    this.#textsRead = values.length
    return this.#numericTexts.get(n) ?? NONE
  }

  /** The last position up to i that holds a value of a kind (as `typeRank` numbers them), or -1. */
  latestOfKind(rank: number, i: number): number {
    this.#latest[rank] ??= []
    const latest = this.#latest[rank]
    for (let k = latest.length; k <= i; k++) {
      const v = this.values[k]!
      latest.push(v !== null && typeRank(v) === rank ? k : k === 0 ? -1 : latest[k - 1]!)
    }
    return latest[i]!
  }

  /**
   * Sum and count of the numbers that another list holds, `shift` further on, at the first n of some
   * positions, added in their order; or the first error there. `positions` is a list made by this one.
   */
  total(positions: readonly number[], n: number, of: ValueList, shift: number): Total | XLError {
    let known = this.#totals.get(positions)
    if (known?.of !== of || known.shift !== shift) {
      known = { of, shift, sums: [0], counts: [0], error: null }
      this.#totals.set(positions, known)
    }
    const { sums, counts } = known
    while (sums.length <= n && known.error === null) {
      const i = sums.length - 1
      const v = of.values[positions[i]! + shift]
      if (isErr(v)) known.error = v
      else {
        const isNumber = typeof v === 'number'
        sums.push(isNumber ? sums[i]! + v : sums[i]!)
        counts.push(isNumber ? counts[i]! + 1 : counts[i]!)
      }
    }
    return n < sums.length || known.error === null ? { sum: sums[n]!, count: counts[n]! } : known.error
  }

  /**
   * The numbers between two positions (the second one excluded) in ascending order; null the first
   * time a stretch is asked for, when looking at each value costs less than sorting.
   */
  sortedNumbers(from: number, to: number): readonly number[] | null {
    const known = this.#sorted
    if (known?.from !== from || known.to !== to) {
      this.#sorted = { from, to, numbers: null }
      return null
    }
    known.numbers ??= Array.from(
      Float64Array.from(this.values.slice(from, to).filter(v => typeof v === 'number')).sort(),
    )
    return known.numbers
  }
}

/** What a column is read from. */
interface ValueSource {
  getValue(r: number, c: number): CellValue
}

/** The values of one column from row `r1` on, as far as they have been read. */
export class CachedColumn extends ValueList {
  readonly r1: number
  /** One of the rows read has changed since. */
  stale = false
  constructor(r1: number) {
    super()
    this.r1 = r1
  }
  /** The first row not read yet. */
  get end(): number {
    return this.r1 + this.values.length
  }
}

/** Stretches remembered of one column; sliding windows over a long column would otherwise pile up. */
const MAX_STRETCHES = 8
const MAX_ATTEMPTS = 4

/** The columns that look-ups have read on one sheet. */
export class ColumnCache {
  #columns = new Map<number, CachedColumn[]>()

  /** Forgets what was read of a column; with rows, only where one of these was read. */
  delete(c: number, r1 = 0, r2: number = Number.POSITIVE_INFINITY): void {
    const stretches = this.#columns.get(c)
    if (!stretches) return
    const kept = stretches.filter(column => {
      if (r2 >= column.r1 && r1 < column.end) column.stale = true
      return !column.stale
    })
    if (kept.length === stretches.length) return
    if (kept.length > 0) this.#columns.set(c, kept)
    else this.#columns.delete(c)
  }

  /**
   * The values of a column, read from row r1 or from a row above it, down to row r2 at least. No
   * other row is read: reading may compute formulas, and the one that asks may stand further down.
   */
  read(sheet: ValueSource, c: number, r1: number, r2: number): CachedColumn {
    for (let attempt = 1; ; attempt++) {
      const column = this.#stretch(c, r1)
      while (column.end <= r2) {
        const row = column.end
        const v = sheet.getValue(row, c)
        // Computing that value may itself have looked into this column and read on.
        if (column.end === row) column.values.push(v)
      }
      // An array that spilled into rows already read makes them wrong: read again, now that it has.
      if (!column.stale || attempt === MAX_ATTEMPTS) return column
    }
  }

  #stretch(c: number, r1: number): CachedColumn {
    const stretches = this.#columns.get(c) ?? []
    const known = stretches.find(column => column.r1 <= r1 && column.end >= r1)
    if (known) return known
    const column = new CachedColumn(r1)
    this.#columns.set(c, [column, ...stretches.slice(0, MAX_STRETCHES - 1)])
    return column
  }
}
