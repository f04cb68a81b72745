// Finds the rows of a column, or of several side by side, where all criteria are met. Formulas that
// are filled down a sheet ask the same columns for one value after another: equal values are filed
// together once, and what was found for a criterion is kept while the columns stay as they are.
import { isErr, type RangeRef, type XLError } from '../core/index.ts'
import { valueKey } from '../filters/index.ts'
import { Positions, perList } from '../fn_lookup/indexes.ts'
import type { Line } from '../fn_lookup/line.ts'
import type { CellValue } from '../types.ts'
import { ColumnCache, type WatchedRows } from '../workbook/column-cache.ts'
import { lowerBound } from '../workbook/filled-rows.ts'
import type { Condition } from './conditions.ts'

/** A condition over one column of values. */
export interface ColumnCondition extends Condition {
  line: Line
}

const filing = perList(() => ({ searches: 0, known: 0, positions: new Positions<number | string>() }))
/** Searches of a list after which its values are filed; a few are faster without. */
const SEARCHES_UNFILED = 4

/** Ascending positions of all values filed under a key; null as long as filing them does not pay. */
function filedUnder(values: readonly CellValue[], key: number | string): readonly number[] | null {
  const index = filing(values)
  if (++index.searches <= SEARCHES_UNFILED) return null
  for (; index.known < values.length; index.known++) {
    const own = valueKey(values[index.known]!)
    if (own !== null) index.positions.add(own, index.known)
  }
  return index.positions.of(key)
}

/** Candidates for a match: some positions in the list of one condition. */
interface Candidates {
  filed: readonly number[]
  lo: number
  hi: number
  /** Position of row 0. */
  from: number
}

/** The fewest rows between two that can match, going by what is filed; null when nothing filed tells. */
function fewestCandidates(conditions: readonly ColumnCondition[], start: number, end: number): Candidates | null {
  let fewest: Candidates | null = null
  for (const { line, key } of conditions) {
    if (key === null || !line.shared) continue
    const { from } = line
    const filed = filedUnder(line.values, key)
    if (!filed) continue
    const lo = lowerBound(filed, from + start)
    const hi = lowerBound(filed, from + end)
    if (!fewest || hi - lo < fewest.hi - fewest.lo) fewest = { filed, lo, hi, from }
  }
  return fewest
}

/** Visits the rows from one to another (excluded) where all conditions hold; ends early on true. */
export function eachRow(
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
  const candidates = fewestCandidates(conditions, start, end)
  if (candidates) {
    const { filed, lo, hi, from } = candidates
    for (let i = lo; i < hi; i++) {
      const r = filed[i]! - from
      if (holds(r) && visit(r)) return
    }
  } else for (let r = start; r < end; r++) if (holds(r) && visit(r)) return
}

/** The rows found for some criteria, from the first row on as far as they have been looked for. */
export interface FoundRows {
  readonly lists: readonly (readonly CellValue[])[]
  readonly rows: number[]
  searched: number
  totals: RunningTotals | null
}

/** So few candidates are looked at again faster than anything kept of them is found. */
const FEW = 16
/** Rows kept for one column before everything kept for it is forgotten. */
const MAX_KEPT = 5_000_000

const foundIndex = perList(() => ({ kept: 0, asked: new Set<string>(), found: new Map<string, FoundRows>() }))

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
 * for short columns, a handful of candidates, and the first question of its kind that nothing filed
 * answers. Ask once for each formula.
 */
export function keptRows(conditions: readonly ColumnCondition[], end: number): FoundRows | null {
  if (!conditions.every(({ line }) => line.shared)) return null
  const candidates = fewestCandidates(conditions, 0, end)
  if (candidates && candidates.hi - candidates.lo <= FEW) return null
  const index = foundIndex(conditions[0]!.line.values)
  const question = questionText(conditions)
  let found = index.found.get(question)
  if (!found?.lists.every((list, i) => list === conditions[i]!.line.values)) {
    if (!candidates && !index.asked.has(question)) {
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

/** What some numbers come to. */
export interface Total {
  sum: number
  count: number
}
export interface Summary extends Total {
  /** Infinite without any number. */
  min: number
  max: number
}

/** What a column's numbers come to at the rows found, row after row. */
interface RunningTotals {
  cache: ColumnCache
  watch: WatchedRows
  r1: number
  c: number
  /** Element i is for the first i rows. */
  sums: number[]
  counts: number[]
  mins: number[]
  maxs: number[]
  error: XLError | null
}

function noTotals(cache: ColumnCache, r1: number, c: number): RunningTotals {
  const nothing = { sums: [0], counts: [0], mins: [Number.POSITIVE_INFINITY], maxs: [Number.NEGATIVE_INFINITY] }
  return { cache, watch: cache.watch(c), r1, c, ...nothing, error: null }
}

/**
 * What the numbers in the first column of a reference come to beside the first n rows found; or the
 * first error there. No other cell is read: a total may stand in the column that it adds up.
 */
export function summaryBeside(
  found: Pick<FoundRows, 'rows' | 'totals'>,
  n: number,
  values: RangeRef,
): Summary | XLError {
  const { r1, c1, sheet } = values
  sheet._vcache ??= new ColumnCache()
  const cache = sheet._vcache
  let totals = found.totals
  if (!totals || totals.cache !== cache || totals.watch.stale || totals.r1 !== r1 || totals.c !== c1) {
    totals = noTotals(cache, r1, c1)
    found.totals = totals
  }
  const { sums, counts, mins, maxs, watch } = totals
  while (sums.length <= n && totals.error === null) {
    const i = sums.length - 1
    const row = r1 + found.rows[i]!
    const v = sheet.getValue(row, c1)
    watch.end = Math.max(watch.end, row + 1)
    // Computing that value may itself have asked for these totals and gone on with them.
    if (sums.length - 1 !== i) continue
    if (isErr(v)) {
      totals.error = v
      break
    }
    const isNumber = typeof v === 'number'
    sums.push(isNumber ? sums[i]! + v : sums[i]!)
    counts.push(isNumber ? counts[i]! + 1 : counts[i]!)
    mins.push(isNumber ? Math.min(mins[i]!, v) : mins[i]!)
    maxs.push(isNumber ? Math.max(maxs[i]!, v) : maxs[i]!)
  }
  return n < sums.length ? { sum: sums[n]!, count: counts[n]!, min: mins[n]!, max: maxs[n]! } : totals.error!
}
