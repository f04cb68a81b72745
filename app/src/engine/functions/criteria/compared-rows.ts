// Criteria such as >=10 or <=1/31/2024, asked of a long column by formula after formula: ranks, balances
// up to a date, totals of a month. Where the numbers stand in order, or are put in order, what meets a
// comparison stands side by side.

import { lowerBound } from '../../core/filled-rows.ts'
import { countPassing, recent, remembering } from '../../core/index.ts'
import { perList } from '../../evaluate/list-indexes.ts'
import type { CellValue } from '../../types.ts'
import type { ColumnCondition } from './conditions.ts'
import type { FirstRows, Rows } from './summaries.ts'

/** Rows with the numbers that stand there. */
interface Numbers extends Rows {
  readonly rows: number[]
  readonly numbers: number[]
}

interface ColumnNumbers extends Numbers {
  known: number
  /** They ascend from top to bottom, as dates mostly do. */
  ascending: boolean
}
const columnNumbers = perList(
  (): ColumnNumbers => ({ rows: [], numbers: [], running: null, known: 0, ascending: true }),
)

function numbersOf(values: readonly CellValue[]): ColumnNumbers {
  const index = columnNumbers(values)
  for (; index.known < values.length; index.known++) {
    const v = values[index.known]
    if (typeof v !== 'number') continue
    if (v < index.numbers.at(-1)!) index.ascending = false
    index.numbers.push(v)
    index.rows.push(index.known)
  }
  return index
}

/** The numbers between two places of a column, sorted once many formulas have compared something with them. */
interface Stretch {
  from: number
  to: number
  searches: number
  smaller: Numbers | null
  larger: Numbers | null
}
const stretches = perList((): Stretch[] => [])
/** Searches of a stretch after which its numbers are sorted, which takes as long as many searches. */
const SEARCHES_UNSORTED = 24

const stretchOf = (values: readonly CellValue[], from: number, to: number): Stretch =>
  recent(
    stretches(values),
    other => other.from === from && other.to === to,
    () => ({ from, to, searches: 0, smaller: null, larger: null }),
  )

/** The rows whose numbers a single comparison accepts; null as long as sorting them does not pay. */
export function comparedRows({ line, accepts, test }: ColumnCondition, height: number): FirstRows | null {
  if (accepts === null || !line.shared) return null
  const { values, from } = line
  const column = numbersOf(values)
  if (column.ascending && accepts === 'smaller' && from === 0) {
    return { found: column, n: Math.min(countPassing(column.numbers, test), lowerBound(column.rows, height)) }
  }
  const stretch = stretchOf(values, from, from + height)
  if (++stretch.searches <= SEARCHES_UNSORTED) return null
  stretch[accepts] ??= sorted(column, stretch, accepts === 'smaller' ? 1 : -1)
  return { found: stretch[accepts], n: countPassing(stretch[accepts].numbers, test) }
}

const groups = remembering<readonly number[], GroupStretch[]>(() => [])
/** The first rows of a group, sorted by a column once many formulas have compared something with it there. */
interface GroupStretch {
  values: readonly CellValue[]
  from: number
  n: number
  searches: number
  smaller: Numbers | null
  larger: Numbers | null
}
/** Smaller groups are looked through faster. */
const SMALL_GROUP = 32

/**
 * The rows among some others whose numbers a comparison accepts: of one customer's orders those since a day. Null as
 * long as sorting them does not pay. The others may only grow at their end.
 */
export function comparedWithin({ found, n }: FirstRows, { line, accepts, test }: ColumnCondition): FirstRows | null {
  if (accepts === null || !line.shared || n < SMALL_GROUP) return null
  const { values, from } = line
  const stretch = recent(
    groups(found.rows),
    other => other.values === values && other.from === from && other.n === n,
    () => ({ values, from, n, searches: 0, smaller: null, larger: null }),
  )
  if (++stretch.searches <= SEARCHES_UNSORTED) return null
  stretch[accepts] ??= inOrder(found.rows.slice(0, n), values, from, accepts === 'smaller' ? 1 : -1)
  return { found: stretch[accepts], n: countPassing(stretch[accepts].numbers, test) }
}

/** The rows with numbers among some others by these numbers, ascending, or with sign -1 descending. */
function inOrder(rows: readonly number[], values: readonly CellValue[], from: number, sign: 1 | -1): Numbers {
  const numberAt = (r: number): number => values[from + r] as number
  const order = rows
    .filter(r => typeof values[from + r] === 'number')
    .sort((a, b) => sign * (numberAt(a) - numberAt(b)))
  return { rows: order, numbers: order.map(numberAt), running: null }
}

/** The numbers of a stretch in ascending order, or with sign -1 in descending order. */
function sorted({ rows, numbers }: Numbers, { from, to }: Stretch, sign: 1 | -1): Numbers {
  const order: number[] = []
  for (let i = lowerBound(rows, from); i < rows.length && rows[i]! < to; i++) order.push(i)
  order.sort((a, b) => sign * (numbers[a]! - numbers[b]!))
  return { rows: order.map(i => rows[i]! - from), numbers: order.map(i => numbers[i]!), running: null }
}

/** The rows from one to another (excluded) outside of which no number is where the conditions want it. */
export function narrowed(
  conditions: readonly ColumnCondition[],
  start: number,
  end: number,
): [start: number, end: number] {
  for (const { line, accepts, test } of conditions) {
    if (accepts === null || !line.shared) continue
    const { ascending, numbers, rows } = numbersOf(line.values)
    if (!ascending) continue
    const smaller = accepts === 'smaller'
    const row = (rows[countPassing(numbers, n => test(n) === smaller)] ?? Number.POSITIVE_INFINITY) - line.from
    if (smaller) end = Math.min(end, row)
    else start = Math.max(start, row)
  }
  return [start, end]
}
