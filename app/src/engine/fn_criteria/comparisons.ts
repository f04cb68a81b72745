// Criteria such as >=10 or <=1/31/2024, asked of a long column by formula after formula: ranks, and
// balances up to a date. The numbers of the column in order answer them without looking at each value.
import { isErr, type RangeRef, toNum, type XLError } from '../core/index.ts'
import { perList } from '../fn_lookup/indexes.ts'
import type { Line } from '../fn_lookup/line.ts'
import type { CellValue } from '../types.ts'
import { ColumnCache, type WatchedRows } from '../workbook/column-cache.ts'
import { lowerBound } from '../workbook/filled-rows.ts'
import { type FoundRows, summaryBeside, type Total } from './found-rows.ts'

/** A comparison with a number. */
export interface Comparison {
  /** "<" or "<=" rather than ">" or ">=". */
  less: boolean
  /** The limit itself belongs to the smaller numbers: so it is for "<=" and ">". */
  limitBelow: boolean
  limit: number
}

/** The comparison that a criterion asks for; null for any other criterion. */
export function readComparison(criterion: CellValue): Comparison | null {
  const m = typeof criterion === 'string' ? /^([<>]=?)(?!>)(.*\d.*)$/s.exec(criterion) : null
  const limit = m && toNum(m[2])
  if (!m || typeof limit !== 'number') return null
  return { less: m[1]!.startsWith('<'), limitBelow: m[1] === '<=' || m[1] === '>', limit }
}

/** How many of the first n numbers of an ascending list stand below the limit. */
function countBelow(ascending: ArrayLike<number>, n: number, { limit, limitBelow }: Comparison): number {
  let lo = 0
  let hi = n
  while (lo < hi) {
    const mid = (lo + hi) >>> 1
    if (ascending[mid]! < limit || (limitBelow && ascending[mid] === limit)) lo = mid + 1
    else hi = mid
  }
  return lo
}

/** The numbers of a column from a position on, with their rows counted from there. */
interface Numbers extends Pick<FoundRows, 'rows' | 'totals'> {
  from: number
  searched: number
  numbers: number[]
  /** They stand in ascending order, as dates mostly do. */
  ascending: boolean
  sorted: Sorted | null
}

/** The first n numbers in ascending order. */
interface Sorted {
  n: number
  /** Null until they are asked for a second time: sorting costs more than looking at each value once. */
  order: Float64Array | null
  beside: Beside | null
}

/** What stands beside the numbers, with what of it was added up beforehand. */
interface Beside {
  cache: ColumnCache
  watch: WatchedRows
  r1: number
  c: number
  /** In the order of the rows, 0 for what is no number; null where an error stands among them. */
  values: Float64Array | null
  /** How many of the first places, in ascending order of the numbers, have a number beside them. */
  counts: Float64Array
  /** Their sums in that order; null where the order of adding matters to the last digit. */
  sums: Float64Array | null
}

const numbersIndex = perList((): { known: Numbers | null } => ({ known: null }))

/** The numbers of a line, looked at down to a height at least. */
function numbersOf({ values, from }: Line, height: number): Numbers {
  const index = numbersIndex(values)
  if (index.known?.from !== from) {
    index.known = { from, searched: 0, rows: [], numbers: [], ascending: true, totals: null, sorted: null }
  }
  const { known } = index
  for (; known.searched < height; known.searched++) {
    const v = values[from + known.searched]
    if (typeof v !== 'number') continue
    if (v < known.numbers.at(-1)!) known.ascending = false
    known.numbers.push(v)
    known.rows.push(known.searched)
  }
  return known
}

/** The first n numbers in ascending order, or null the first time. */
function sortedOf(known: Numbers, n: number): (Sorted & { order: Float64Array }) | null {
  if (known.sorted?.n !== n) {
    known.sorted = { n, order: null, beside: null }
    return null
  }
  const { sorted } = known
  const order = (sorted.order ??= Float64Array.from(known.numbers.slice(0, n)).sort())
  return Object.assign(sorted, { order })
}

/** How many numbers of a line meet a comparison; null when looking at each value is as good. */
export function countCompared(line: Line, height: number, comparison: Comparison): number | null {
  const known = numbersOf(line, height)
  const n = lowerBound(known.rows, height)
  const order = known.ascending ? known.numbers : sortedOf(known, n)?.order
  if (!order) return null
  const below = countBelow(order, n, comparison)
  return comparison.less ? below : n - below
}

/** Sums of numbers with so few binary places and so small a total come out the same in any order. */
const PLACES = 1024
const MAX_EXACT = 2 ** 42

/**
 * Reads what stands beside the first n numbers. Null while a value there still waits to be computed:
 * it may be the very total that is asked for.
 */
function readBeside(known: Numbers, n: number, { sheet, r1, c1 }: RangeRef): Beside | null {
  const rows = known.rows.slice(0, n).map(r => r1 + r)
  if (rows.some(r => sheet.getCell(r, c1)?.dirty || sheet.spillOwnerAt(r, c1)?.dirty)) return null
  sheet._vcache ??= new ColumnCache()
  const cache = sheet._vcache
  const watch = cache.watch(c1)
  watch.end = Math.max(watch.end, (rows.at(-1) ?? 0) + 1)
  const cells = rows.map(r => sheet.getValue(r, c1))
  const counts = new Float64Array(n + 1)
  const beside: Beside = { cache, watch, r1, c: c1, values: null, counts, sums: null }
  if (cells.some(isErr)) return beside
  const values = Float64Array.from(cells, v => (typeof v === 'number' ? v : 0))
  const size = values.reduce((total, v) => total + Math.abs(v), 0)
  const exact = size <= MAX_EXACT && values.every(v => Number.isInteger(v * PLACES))
  const sums = new Float64Array(n + 1)
  const places = Array.from({ length: n }, (_, i) => i).sort((a, b) => known.numbers[a]! - known.numbers[b]!)
  for (const [i, place] of places.entries()) {
    counts[i + 1] = counts[i]! + (typeof cells[place] === 'number' ? 1 : 0)
    sums[i + 1] = sums[i]! + values[place]!
  }
  return { ...beside, values, sums: exact ? sums : null }
}

/** Adds up the values beside the numbers that meet a comparison, row after row. */
function addUp(numbers: readonly number[], values: Float64Array, { less, limit, limitBelow }: Comparison): number {
  let sum = 0
  // Adding 0 for the others is quicker than stepping over them.
  if (less && limitBelow) for (let i = 0; i < values.length; i++) sum += numbers[i]! <= limit ? values[i]! : 0
  else if (less) for (let i = 0; i < values.length; i++) sum += numbers[i]! < limit ? values[i]! : 0
  else if (limitBelow) for (let i = 0; i < values.length; i++) sum += numbers[i]! > limit ? values[i]! : 0
  else for (let i = 0; i < values.length; i++) sum += numbers[i]! >= limit ? values[i]! : 0
  return sum
}

/**
 * Sum and count of the numbers beside those that meet a comparison, in the first column of a
 * reference, or the first error there; null where only looking at each cell tells.
 */
export function totalCompared(
  line: Line,
  height: number,
  comparison: Comparison,
  values: RangeRef,
): Total | XLError | null {
  const known = numbersOf(line, height)
  const n = lowerBound(known.rows, height)
  if (known.ascending && comparison.less) {
    return summaryBeside(known, countBelow(known.numbers, n, comparison), values)
  }
  const sorted = sortedOf(known, n)
  if (!sorted) return null
  let { beside } = sorted
  const { sheet, r1, c1 } = values
  if (!beside || beside.cache !== sheet._vcache || beside.watch.stale || beside.r1 !== r1 || beside.c !== c1) {
    beside = readBeside(known, n, values)
    sorted.beside = beside
  }
  if (!beside?.values) return null
  const { counts, sums } = beside
  const below = countBelow(sorted.order, n, comparison)
  const [first, last] = comparison.less ? [0, below] : [below, n]
  const sum = sums ? sums[last]! - sums[first]! : addUp(known.numbers, beside.values, comparison)
  return { sum, count: counts[last]! - counts[first]! }
}
