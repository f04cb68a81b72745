// What a rule must know about all of its cells before it can judge one: their numbers in order, how often
// each value occurs. Rules over the same cells share it, and it lasts until the sheet changes.

import { lowerBound } from '../core/filled-rows.ts'
import { foldCase, KEY } from '../core/index.ts'
import { SameNumbers } from '../core/same-numbers.ts'
import type { CellValue, Rect } from '../types.ts'
import type { Sheet } from '../workbook/sheet.ts'
import type { IconStatistics } from './icon-sets.ts'

/** The filled cells of some ranges; a cell in two of them counts once. */
function valuesIn(sheet: Sheet, ranges: readonly Rect[]): CellValue[] {
  const filled = sheet.filled()
  const columns = filled.filledColumns()
  const values: CellValue[] = []
  const seen = ranges.length > 1 ? new Set<number>() : null
  for (const { r1, c1, r2, c2 } of ranges) {
    for (const c of columns) {
      if (c < c1 || c > c2) continue
      const rows = filled.column(c)
      // A copy: reading a value may compute a formula, which can fill further cells.
      for (const r of rows.slice(lowerBound(rows, r1), lowerBound(rows, r2 + 1))) {
        if (seen?.has(KEY(r, c))) continue
        seen?.add(KEY(r, c))
        const value = sheet.getValue(r, c)
        if (value !== null) values.push(value)
      }
    }
  }
  return values
}

/** As many places from either end are found without putting all numbers in order. */
const FEW = 100

/** The lowest of some numbers, ascending. */
function lowest(numbers: readonly number[]): number[] {
  let kept: number[] = []
  const thin = (): void => {
    kept = kept.sort((a, b) => a - b).slice(0, FEW)
  }
  let limit = Number.POSITIVE_INFINITY
  for (const number of numbers) {
    if (number >= limit) continue
    kept.push(number)
    if (kept.length < 10 * FEW) continue
    thin()
    limit = kept[FEW - 1]!
  }
  thin()
  return kept
}

/** What the cells of a rule amount to. Everything is found out when it is first asked for. */
export class RuleStatistics implements IconStatistics {
  /** The state of the sheet for which it holds. */
  readonly stamp: number
  private readonly values: readonly CellValue[]
  private ordered: readonly number[] | undefined
  private amount: number | undefined
  private outermost: { min: number; max: number } | undefined
  private lowestFew: readonly number[] | undefined
  /** With the other sign. */
  private highestFew: readonly number[] | undefined
  private mean: number | undefined
  private readonly numbers = new SameNumbers()
  private occurrences: ReadonlyMap<CellValue, number> | undefined

  constructor(sheet: Sheet, ranges: readonly Rect[]) {
    this.values = valuesIn(sheet, ranges)
    // Reading may compute formulas, which counts as a change.
    this.stamp = sheet.stamp
  }
  /** The numbers, ascending. */
  get sorted(): readonly number[] {
    this.ordered ??= Array.from(Float64Array.from(this.values.filter(v => typeof v === 'number')).sort())
    return this.ordered
  }
  /** How many numbers there are. */
  get length(): number {
    this.amount ??= this.values.reduce<number>((sum, v) => sum + Number(typeof v === 'number'), 0)
    return this.amount
  }
  /** The number at a place from the lowest or the highest one, which is at 1; not a number when there is none. */
  at(place: number, end: 'lowest' | 'highest'): number {
    if (place > FEW) return this.sorted[end === 'lowest' ? place - 1 : this.sorted.length - place] ?? Number.NaN
    const numbers = (): number[] => this.values.filter(v => typeof v === 'number')
    if (end === 'lowest') this.lowestFew ??= lowest(numbers())
    else this.highestFew ??= lowest(numbers().map(n => -n))
    return end === 'lowest' ? (this.lowestFew![place - 1] ?? Number.NaN) : -(this.highestFew![place - 1] ?? Number.NaN)
  }
  /** Not a number when there are none; `max` likewise. */
  get min(): number {
    return this.ends.min
  }
  get max(): number {
    return this.ends.max
  }
  /** Found without putting all in order: that would take most of a keystroke's time beside 100,000 numbers. */
  private get ends(): { min: number; max: number } {
    if (!this.outermost) {
      let [min, max] = [Number.NaN, Number.NaN]
      for (const value of this.values) {
        if (typeof value !== 'number') continue
        if (!(value >= min)) min = value
        if (!(value <= max)) max = value
      }
      this.outermost = { min, max }
    }
    return this.outermost
  }
  /** The number in the middle, or halfway between the two there. */
  get mid(): number {
    const half = (this.sorted.length - 1) / 2
    return (this.sorted[Math.floor(half)]! + this.sorted[Math.ceil(half)]!) / 2
  }
  get avg(): number {
    if (this.mean === undefined) {
      const numbers = this.values.filter(v => typeof v === 'number')
      this.mean = numbers.reduce((sum, n) => sum + n, 0) / Math.max(1, numbers.length)
    }
    return this.mean
  }
  /** Standard deviation of all numbers. */
  get deviation(): number {
    const { sorted, avg } = this
    return Math.sqrt(sorted.reduce((sum, n) => sum + (n - avg) ** 2, 0) / Math.max(1, sorted.length))
  }
  /**
   * How often a value occurs. Texts are the same in any letter case, numbers except for
   * rounding errors; 1 and "1" differ.
   */
  count(value: CellValue): number {
    this.occurrences ??= this.countAll()
    return this.occurrences.get(this.keyOf(value)) ?? 0
  }
  private countAll(): ReadonlyMap<CellValue, number> {
    const counts = new Map<CellValue, number>()
    for (const value of this.values) {
      const key = this.keyOf(value)
      counts.set(key, (counts.get(key) ?? 0) + 1)
    }
    return counts
  }
  private keyOf(value: CellValue): CellValue {
    if (typeof value === 'number') return this.numbers.of(value)
    return typeof value === 'string' ? foldCase(value) : value
  }
}

const known = new WeakMap<Sheet, Map<string, RuleStatistics>>()

/** What the cells of some ranges amount to at the moment. */
export function statisticsOf(sheet: Sheet, ranges: readonly Rect[]): RuleStatistics {
  const ofSheet = known.get(sheet) ?? new Map<string, RuleStatistics>()
  known.set(sheet, ofSheet)
  const name = ranges.map(({ r1, c1, r2, c2 }) => `${r1},${c1},${r2},${c2}`).join(' ')
  const last = ofSheet.get(name)
  // They change once more when what an entry has left for later is computed.
  if (last && (last.stamp === sheet.stamp || sheet.wb.left)) return last
  for (const [other, { stamp }] of ofSheet) if (stamp !== sheet.stamp) ofSheet.delete(other)
  const statistics = new RuleStatistics(sheet, ranges)
  ofSheet.set(name, statistics)
  return statistics
}
