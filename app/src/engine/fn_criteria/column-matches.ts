// Finds the rows of a column, or of several side by side, where all criteria are met. Formulas that
// are filled down a sheet ask the same columns for one value after another: equal values are filed
// together once, and what was found for a criterion is kept while the columns stay as they are.
import { isErr, Matrix, type RangeRef, toNum, type XLError } from '../core/index.ts'
import { valueKey } from '../filters/index.ts'
import { lowerBound, perList, sortedNumbers } from '../fn_lookup/indexes.ts'
import { cellsDown, type Line, lineOf } from '../fn_lookup/line.ts'
import type { CellValue } from '../types.ts'
import { ColumnCache, type WatchedRows } from '../workbook/column-cache.ts'
import type { Condition } from './conditions.ts'

/** A condition over one column of values. */
interface ColumnCondition extends Condition {
  line: Line
}

/** Sum and count of some numbers. */
export interface Total {
  sum: number
  count: number
}

const filing = perList(() => ({ known: 0, positions: new Map<number | string, number[]>() }))

/** Ascending positions of all values filed under a key. */
function filedUnder(values: readonly CellValue[], key: number | string): readonly number[] {
  const index = filing(values)
  for (; index.known < values.length; index.known++) {
    const own = valueKey(values[index.known]!)
    if (own === null) continue
    const filed = index.positions.get(own)
    if (filed) filed.push(index.known)
    else index.positions.set(own, [index.known])
  }
  return index.positions.get(key) ?? []
}

/** Visits the rows from one to another (excluded) where all conditions hold; ends early on true. */
function eachRow(
  conditions: readonly ColumnCondition[],
  start: number,
  end: number,
  visit: (r: number) => boolean | undefined,
): void {
  const [first, ...others] = conditions.map(
    ({ line: { values, from }, test }) =>
      (r: number) =>
        test(values[from + r]),
  )
  const holds = others.length === 0 ? first! : (r: number) => first!(r) && others.every(test => test(r))
  // The condition with the fewest candidates leads.
  let lead: { filed: readonly number[]; from: number; lo: number; hi: number } | null = null
  for (const { line, key } of conditions) {
    if (key === null || !line.shared) continue
    const filed = filedUnder(line.values, key)
    const lo = lowerBound(filed, line.from + start)
    const hi = lowerBound(filed, line.from + end)
    if (!lead || hi - lo < lead.hi - lead.lo) lead = { filed, from: line.from, lo, hi }
  }
  if (lead) {
    for (let i = lead.lo; i < lead.hi; i++) {
      const r = lead.filed[i]! - lead.from
      if (holds(r) && visit(r)) return
    }
  } else for (let r = start; r < end; r++) if (holds(r) && visit(r)) return
}

/** The rows found for some criteria, from the first row on as far as they have been looked for. */
interface Found {
  lists: (readonly CellValue[])[]
  rows: number[]
  searched: number
  totals: RunningTotals | null
}

/** Rows kept for one column before everything kept for it is forgotten. */
const MAX_KEPT = 5_000_000

const foundIndex = perList(() => ({ kept: 0, asked: new Set<string>(), found: new Map<string, Found>() }))

/** What tells a question from others about the same first column. */
function questionText(conditions: readonly ColumnCondition[]): string {
  let text = ''
  for (const { criterion, line } of conditions) {
    const written = String(criterion)
    text += `${line.from} ${typeof criterion} ${written.length} ${written}`
  }
  return text
}

/**
 * The rows where all conditions hold, kept for the next time; null where keeping them does not pay:
 * for short columns, and for the first question of its kind that no filing answers.
 */
function keptRows(conditions: readonly ColumnCondition[], end: number): Found | null {
  if (!conditions.every(({ line }) => line.shared)) return null
  const index = foundIndex(conditions[0]!.line.values)
  const question = questionText(conditions)
  let found = index.found.get(question)
  if (!found?.lists.every((list, i) => list === conditions[i]!.line.values)) {
    if (conditions.every(({ key }) => key === null) && !index.asked.has(question)) {
      index.asked.add(question)
      return null
    }
    found = { lists: conditions.map(({ line }) => line.values), rows: [], searched: 0, totals: null }
    index.found.set(question, found)
  }
  const { rows, searched } = found
  if (searched < end) {
    const before = rows.length
    eachRow(conditions, searched, end, r => {
      rows.push(r)
      return undefined
    })
    found.searched = end
    index.kept += rows.length - before
    if (index.kept > MAX_KEPT) {
      index.found.clear()
      index.kept = 0
    }
  }
  return found
}

/** Sums of a column's numbers at the rows found, row after row. */
interface RunningTotals {
  cache: ColumnCache
  watch: WatchedRows
  r1: number
  c: number
  /** Element i is the total of the first i rows. */
  sums: number[]
  counts: number[]
  error: XLError | null
}

/** Conditions over columns of equal height. */
export class ColumnMatches {
  private readonly conditions: readonly ColumnCondition[]
  private readonly height: number

  /** Reads the first rows of the conditions' one-column areas. */
  constructor(conditions: readonly Condition[], height: number) {
    this.height = height
    this.conditions = conditions.map(condition => {
      const { area } = condition
      const line =
        area instanceof Matrix ? lineOf(area, 0, false) : cellsDown(area.sheet, area.c1, area.r1, area.r1 + height - 1)
      return { ...condition, line }
    })
  }

  /** Visits the matching rows in order; ends early when `visit` returns true. */
  each(visit: (r: number) => boolean | undefined): void {
    const found = keptRows(this.conditions, this.height)
    if (!found) {
      eachRow(this.conditions, 0, this.height, visit)
      return
    }
    for (const r of found.rows) if (r >= this.height || visit(r)) return
  }

  count(): number {
    const ordered = this.countInOrder()
    if (ordered !== null) return ordered
    const found = keptRows(this.conditions, this.height)
    if (found) return lowerBound(found.rows, this.height)
    let count = 0
    eachRow(this.conditions, 0, this.height, () => {
      count++
      return undefined
    })
    return count
  }

  /** The count for a single criterion such as >=10, read off the numbers in order. */
  private countInOrder(): number | null {
    const [{ criterion, line }, second] = this.conditions as [ColumnCondition, ColumnCondition?]
    if (second || !line.shared || typeof criterion !== 'string') return null
    const [, operator, operand] = /^([<>]=?)(?!>)(.*\d.*)$/s.exec(criterion) ?? []
    const limit = operand === undefined ? null : toNum(operand)
    const numbers = typeof limit === 'number' ? sortedNumbers(line.values, line.from, line.from + this.height) : null
    if (!numbers || typeof limit !== 'number') return null
    const below = lowerBound(numbers, limit)
    if (operator === '<') return below
    if (operator === '>=') return numbers.length - below
    let upTo = below
    while (upTo < numbers.length && numbers[upTo] === limit) upTo++
    return operator === '<=' ? upTo : numbers.length - upTo
  }

  /** Sum and count of the numbers beside the matching rows, in the first column of a reference; or the first error. */
  total(values: RangeRef): Total | XLError | null {
    const found = keptRows(this.conditions, this.height)
    if (!found) return null
    const { r1, c1, sheet } = values
    sheet._vcache ??= new ColumnCache()
    const cache = sheet._vcache
    let totals = found.totals
    if (!totals || totals.cache !== cache || totals.watch.stale || totals.r1 !== r1 || totals.c !== c1) {
      totals = { cache, watch: cache.watch(c1), r1, c: c1, sums: [0], counts: [0], error: null }
      found.totals = totals
    }
    const n = lowerBound(found.rows, this.height)
    const { sums, counts, watch } = totals
    while (sums.length <= n && totals.error === null) {
      const i = sums.length - 1
      const row = r1 + found.rows[i]!
      const v = sheet.getValue(row, c1)
      watch.end = Math.max(watch.end, row + 1)
      if (isErr(v)) totals.error = v
      else {
        const isNumber = typeof v === 'number'
        sums.push(isNumber ? sums[i]! + v : sums[i]!)
        counts.push(isNumber ? counts[i]! + 1 : counts[i]!)
      }
    }
    return n < sums.length ? { sum: sums[n]!, count: counts[n]! } : totals.error
  }
}
