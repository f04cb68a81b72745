// What numbers come to: their sum, count, smallest and largest. Formulas down a sheet ask for more and
// more of the same rows, so what the first rows come to is kept for each number of them.
import { isErr, type XLError } from '../../core/index.ts'
import type { CellValue } from '../../types.ts'
import type { CachedCells } from '../../workbook/column-cache.ts'
import { plusNumber, type SizedSum } from '../stats/sums.ts'

/** No digits of the sum are lost, so it is the same in any order of adding. */
export interface Summary extends SizedSum {
  count: number
  /** Infinite without any number. */
  min: number
  max: number
}

export const NOTHING: Summary = {
  sum: 0,
  rest: 0,
  size: 0,
  count: 0,
  min: Number.POSITIVE_INFINITY,
  max: Number.NEGATIVE_INFINITY,
}

/** A summary with one more number in it. */
export function withNumber(before: Summary, n: number): Summary {
  const { sum, rest, size } = plusNumber(before, n)
  return { sum, rest, size, count: before.count + 1, min: Math.min(before.min, n), max: Math.max(before.max, n) }
}

/** What the values come to that `each` passes on until one is an error; that error, if there is one. */
export function summarize(each: (take: (v: CellValue) => boolean) => void): Summary | XLError {
  let summary = NOTHING
  let error: XLError | null = null
  each(v => {
    if (typeof v === 'number') summary = withNumber(summary, v)
    else if (isErr(v)) error = v
    return error !== null
  })
  return error ?? summary
}

/** Rows in some order, prepared for many formulas. */
export interface Rows {
  readonly rows: readonly number[]
  running: RunningSummary | null
}
/** The first n of them: the ones that a formula asks for. */
export interface FirstRows {
  found: Rows
  n: number
}

/** What stands beside some rows, summed up from the first one on. */
interface RunningSummary {
  cells: CachedCells
  /** State of the cells when the first of them was read. */
  changes: number
  r1: number
  /** For 0, 1, 2, … rows the fields of a summary, one after the other. */
  steps: number[]
  /** An error stands beside the next row. */
  failed: boolean
}

const fields = ({ sum, rest, size, count, min, max }: Summary) => [sum, rest, size, count, min, max] as const
const FIELDS = fields(NOTHING).length

function summaryAt(steps: readonly number[], n: number): Summary {
  const at = n * FIELDS
  const [sum, rest, size, count, min, max] = steps.slice(at, at + FIELDS) as [
    number,
    number,
    number,
    number,
    number,
    number,
  ]
  return { sum, rest, size, count, min, max }
}

/** What the numbers of a column come to beside some rows, counted from row r1; null where an error is among them. */
export function summaryBeside({ found, n }: FirstRows, cells: CachedCells, r1: number): Summary | null {
  let { running } = found
  if (running?.cells !== cells || running.changes !== cells.changes || running.r1 !== r1) {
    running = { cells, changes: cells.changes, r1, steps: [...fields(NOTHING)], failed: false }
    found.running = running
  }
  const { steps } = running
  while (steps.length <= n * FIELDS && !running.failed) {
    const known = steps.length
    const i = known / FIELDS - 1
    const v = cells.value(r1 + found.rows[i]!)
    // Computing that value may itself have asked for this summary and gone on with it.
    if (steps.length !== known) continue
    if (isErr(v)) running.failed = true
    else {
      const before = summaryAt(steps, i)
      steps.push(...fields(typeof v === 'number' ? withNumber(before, v) : before))
    }
  }
  return steps.length > n * FIELDS ? summaryAt(steps, n) : null
}
