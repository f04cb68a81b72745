// What a pivot table adds up: for each value field a running total for every crossing of a row and a column item.
// Totals stand side by side in lists of numbers; records go into them in their order, also into those of outer items.
import { amountOf, roundedOff } from '../../functions/stats/sums.ts'
import type { CellValue } from '../../types.ts'
import type { PivotValue } from '../../workbook/pivot-records.ts'
import { itemsOf } from './items.ts'
import { Pairs } from './pairs.ts'
import type { PivotSource } from './source.ts'
import type { AxisTree } from './tree.ts'

/** The total of one value field at a crossing; null for a blank cell. */
type Result = (crossing: number) => number | null

/** Which crossings each record belongs to. */
class Crossings {
  /** Numbers of the crossings by row and column node. */
  private readonly pairs: Pairs
  /** For each record the place of its first crossing in `all`; negative when it doesn't pass. */
  private readonly starts: Int32Array
  private readonly all: number[] = []
  /** As many crossings has a record: its innermost items, the outer ones and the grand totals. */
  private readonly each: number

  constructor(rows: AxisTree, cols: AxisTree, passing: Uint8Array | null) {
    const { leaves } = rows
    this.pairs = new Pairs(rows.size, cols.size)
    this.each = (rows.depth + 1) * (cols.depth + 1)
    this.starts = new Int32Array(leaves.length)
    const innermost = new Pairs(rows.size, cols.size)
    for (let i = 0; i < leaves.length; i++) {
      if (passing !== null && passing[i] === 0) {
        this.starts[i] = -1
        continue
      }
      const row = leaves[i]!
      const col = cols.leaves[i]!
      let number = innermost.find(row, col)
      if (number === 0) {
        number = innermost.add(row, col)
        this.list(rows, cols, row, col)
      }
      this.starts[i] = (number - 1) * this.each
    }
  }
  private list(rows: AxisTree, cols: AxisTree, row: number, col: number): void {
    for (let r = row; ; r = rows.parents[r]!) {
      for (let c = col; ; c = cols.parents[c]!) {
        this.all.push(this.pairs.find(r, c) || this.pairs.add(r, c))
        if (c === 0) break
      }
      if (r === 0) break
    }
  }

  /** The number of a crossing; 0 when no record has it. */
  find(row: number, col: number): number {
    return this.pairs.find(row, col)
  }
  /** One more than the highest number. */
  get size(): number {
    return this.pairs.count + 1
  }

  /** Adds up the numbers of the records. Values that are no numbers only count if `countsAll` is set. */
  sums(column: readonly CellValue[], countsAll: boolean): { sums: Float64Array; counts: Int32Array } {
    const { starts, all, each, size } = this
    const sums = new Float64Array(size)
    const counts = new Int32Array(size)
    /** What the sums have lost by rounding, and what went into them without its sign. */
    const rests = new Float64Array(size)
    const sizes = new Float64Array(size)
    for (let i = 0; i < column.length; i++) {
      const start = starts[i]!
      const value = column[i]!
      if (start < 0 || value === null || value === '') continue
      const isNumber = typeof value === 'number'
      if (!isNumber && !countsAll) continue
      for (let k = start; k < start + each; k++) {
        const crossing = all[k]!
        counts[crossing]!++
        if (!isNumber) continue
        const before = sums[crossing]!
        const next = before + value
        sums[crossing] = next
        rests[crossing]! += roundedOff(before, value, next)
        sizes[crossing]! += Math.abs(value)
      }
    }
    for (let k = 0; k < size; k++) {
      sums[k] = amountOf({ sum: sums[k]!, rest: rests[k]!, size: sizes[k]! }, sums[k]!)
    }
    return { sums, counts }
  }
  /** Calls `join` for every record and each of its crossings. */
  visit(join: (crossing: number, record: number) => void): void {
    const { starts, all, each } = this
    for (let i = 0; i < starts.length; i++) {
      const start = starts[i]!
      if (start >= 0) for (let k = start; k < start + each; k++) join(all[k]!, i)
    }
  }
}

/** Joins the numbers of the records two by two. */
const joined =
  (join: (total: number, value: number) => number) =>
  (crossings: Crossings, column: readonly CellValue[]): Result => {
    const totals = new Float64Array(crossings.size).fill(Number.NaN)
    crossings.visit((crossing, record) => {
      const value = column[record]
      if (typeof value !== 'number') return
      const total = totals[crossing]!
      totals[crossing] = Number.isNaN(total) ? value : join(total, value)
    })
    return crossing => (Number.isNaN(totals[crossing]!) ? null : totals[crossing]!)
  }

/** Counts different values; texts in any letter case are one. */
function distinct(crossings: Crossings, source: PivotSource, at: number): Result {
  const { items, codes } = itemsOf(source, at)
  const seen = Array.from({ length: crossings.size }, () => new Set<number>())
  crossings.visit((crossing, record) => {
    const code = codes[record]!
    if (items[code]!.sort[0] !== 2) seen[crossing]!.add(code)
  })
  return crossing => seen[crossing]!.size || null
}

const WAYS: Readonly<Record<string, (crossings: Crossings, column: readonly CellValue[]) => Result>> = {
  count: (crossings, column) => {
    const { counts } = crossings.sums(column, true)
    return crossing => counts[crossing]! || null
  },
  countNums: (crossings, column) => {
    const { counts } = crossings.sums(column, false)
    return crossing => counts[crossing]! || null
  },
  average: (crossings, column) => {
    const { sums, counts } = crossings.sums(column, false)
    return crossing => (counts[crossing]! > 0 ? sums[crossing]! / counts[crossing]! : null)
  },
  max: joined(Math.max),
  min: joined(Math.min),
  product: joined((total, value) => total * value),
}
/** Where there are only texts, the sum is 0. */
const sum = (crossings: Crossings, column: readonly CellValue[]): Result => {
  const { sums, counts } = crossings.sums(column, true)
  return crossing => (counts[crossing]! > 0 ? sums[crossing]! : null)
}

/** Gives the total of a value field, by its place, at a row and a column node; null when no record is there. */
export type TotalAt = (row: number, col: number, vi: number) => number | null

/** Adds up all records that pass. */
export function addUp(
  source: PivotSource,
  vals: readonly PivotValue[],
  rows: AxisTree,
  cols: AxisTree,
  passing: Uint8Array | null,
): TotalAt {
  if (vals.length === 0) return () => null
  const crossings = new Crossings(rows, cols, passing)
  const results = vals.map(({ f, fn = 'sum' }) => {
    const at = source.fields.indexOf(f)
    if (fn === 'distinct') return distinct(crossings, source, at)
    return (Object.hasOwn(WAYS, fn) ? WAYS[fn]! : sum)(crossings, source.values(at))
  })
  return (row, col, vi) => {
    const crossing = crossings.find(row, col)
    return crossing === 0 ? null : results[vi]!(crossing)
  }
}
