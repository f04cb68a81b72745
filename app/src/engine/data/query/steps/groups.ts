// Rows summed up: one row for every different combination of keys.
import { amountOf, emptySum, include, meanOf, type SizedSum } from '../../../functions/stats/sums.ts'
import type { CellValue } from '../../../types.ts'
import type {
  Aggregate,
  ColumnType,
  GroupOp,
  QueryColumn,
  QueryRow,
  QueryTable,
  StepOf,
} from '../../../workbook/query-records.ts'
import type { Work } from '../environment.ts'
import { cmp, convert, isBlank, isMoment, kindOf, NUMBER_TYPES } from '../query-values.ts'
import { checkMemory } from '../sources/size.ts'
import { RowKeys } from './row-keys.ts'
import { eachRow, placeOf, placesOf, writtenLike } from './table.ts'

/** Takes the values of one column with the numbers of their groups, and gives one value for each group in the end. */
interface Tally {
  take(group: number, value: CellValue): void
  results(groups: number): CellValue[]
}

const listOf = (groups: number, resultOf: (group: number) => CellValue): CellValue[] =>
  Array.from({ length: groups }, (_, group) => resultOf(group))

/** Something for each group that grows with every value. */
function folding<T>(start: () => T, grow: (before: T, value: CellValue) => T, result: (end: T) => CellValue): Tally {
  const state: T[] = []
  return {
    take(group, value) {
      state[group] = grow(group < state.length ? state[group]! : start(), value)
    },
    results: groups => listOf(groups, group => result(group < state.length ? state[group]! : start())),
  }
}

/** The number that a text says. A day or a time is none: they are not added up. */
const numberIn = (text: string): CellValue => (isMoment(kindOf(text)) ? null : convert(text, 'number'))

/** Numbers alone. In columns of texts they are what the texts say. */
const numbers =
  (make: () => Tally) =>
  (type: ColumnType): Tally => {
    const tally = make()
    return {
      take(group, value) {
        const number = type === 'text' && typeof value === 'string' ? numberIn(value) : value
        if (typeof number === 'number') tally.take(group, number)
      },
      results: tally.results,
    }
  }

interface Total extends SizedSum {
  count: number
}
/** What the numbers of each group add up to; a group without any has none. */
function totals(): { all: Total[]; take: Tally['take'] } {
  const all: Total[] = []
  const take = (group: number, value: CellValue): void => {
    const total = (all[group] ??= { ...emptySum(), count: 0 })
    include(total, Number(value))
    total.count++
  }
  return { all, take }
}

function median(values: readonly number[] | undefined): CellValue {
  if (!values || values.length === 0) return null
  const sorted = Float64Array.from(values).sort()
  const middle = Math.floor(sorted.length / 2)
  return sorted.length % 2 === 1 ? sorted[middle]! : (sorted[middle - 1]! + sorted[middle]!) / 2
}

/** Among numbers and dates, a text such as "n/a" is neither the largest nor the smallest. */
const extreme =
  (sign: 1 | -1) =>
  (type: ColumnType): Tally =>
    folding<CellValue>(
      () => null,
      (best, value) => {
        if (isBlank(value) || typeof value === 'object') return best
        if (typeof value === 'string' && type !== 'text' && type !== 'any') return best
        return best === null || cmp(value, best) * sign > 0 ? value : best
      },
      best => best,
    )

const TALLIES: { readonly [op in GroupOp]: (type: ColumnType) => Tally } = {
  sum: numbers(() => {
    const { all, take } = totals()
    const sum = (group: number): CellValue => (all[group] ? amountOf(all[group], all[group].sum) : 0)
    return { take, results: groups => listOf(groups, sum) }
  }),
  avg: numbers(() => {
    const { all, take } = totals()
    const mean = (group: number): CellValue => (all[group] ? meanOf(all[group], all[group].count) : null)
    return { take, results: groups => listOf(groups, mean) }
  }),
  median: numbers(() => {
    const values: number[][] = []
    return {
      take: (group, value) => void (values[group] ??= []).push(Number(value)),
      results: groups => listOf(groups, group => median(values[group])),
    }
  }),
  min: extreme(-1),
  max: extreme(1),
  count: () =>
    folding(
      () => 0,
      count => count + 1,
      count => count,
    ),
  countValues: () =>
    folding(
      () => 0,
      (count, value) => (isBlank(value) ? count : count + 1),
      count => count,
    ),
  countDistinct: () => {
    const met: Set<CellValue>[] = []
    return {
      take: (group, value) => void (met[group] ??= new Set()).add(value === '' ? null : value),
      results: groups => listOf(groups, group => met[group]?.size ?? 0),
    }
  },
}

const typeOf = (op: GroupOp, source: ColumnType): ColumnType => {
  if (op.startsWith('count')) return 'whole'
  if (op === 'min' || op === 'max') return source
  if (source === 'time' || source === 'duration') return 'duration'
  // Between days lies a day. Their sum is none.
  return op !== 'sum' && (source === 'date' || source === 'datetime') ? source : 'number'
}

interface Tallied {
  col: QueryColumn
  /** Place of the values; those of the first column for "count", which reads none. */
  c: number
  tally: Tally
}

function tallied(table: QueryTable, { name, op, col }: Aggregate): Tallied {
  const c = op === 'count' ? 0 : placeOf(table, col ?? '')
  const source = table.cols[c]?.type ?? 'any'
  const tally = TALLIES[op]?.(source) ?? { take() {}, results: groups => listOf(groups, () => null) }
  return { col: { name: name || op, type: typeOf(op, source) }, c, tally }
}

export function* group(table: QueryTable, { keys = [], aggs = [] }: StepOf<'group'>): Work<QueryTable> {
  const places = placesOf(table, keys)
  const tallies = aggs.map(aggregate => tallied(table, aggregate))
  const rowKeys = new RowKeys(places.length)
  /** The first row of each group. */
  const firsts: QueryRow[] = []
  yield* eachRow(table.rows, row => {
    const number = rowKeys.add(row, places)
    if (number === firsts.length) firsts.push(row)
    for (let i = 0; i < tallies.length; i++) {
      const { c, tally } = tallies[i]!
      tally.take(number, row[c]!)
    }
  })
  const results = tallies.map(({ tally }) => tally.results(firsts.length))
  return {
    cols: [...places.map(c => table.cols[c]!), ...tallies.map(({ col }) => col)],
    rows: firsts.map((row, g) => [...places.map(c => row[c]!), ...results.map(values => values[g]!)]),
  }
}

// ---- columns into rows ----

function* turned(
  table: QueryTable,
  isTurned: (c: number) => boolean,
  { attr = 'Attribute', value = 'Value' }: { attr?: string; value?: string },
): Work<QueryTable> {
  const { cols } = table
  const all = cols.map((_, c) => c)
  const kept = all.filter(c => !isTurned(c))
  const gone = all.filter(isTurned)
  const types = new Set(gone.map(c => cols[c]!.type))
  const [type = 'any'] = types
  const rows: QueryRow[] = []
  yield* eachRow(table.rows, row => {
    const before = kept.map(c => row[c]!)
    for (const c of gone) if (!isBlank(row[c])) rows.push(before.concat(cols[c]!.name, row[c]!))
    // A wide table gives very many.
    checkMemory(rows.length, before.length + 2)
  })
  const written = writtenLike(gone.map(c => cols[c]!))
  const made: QueryColumn[] = [
    { ...written, name: attr, type: 'text' },
    { ...written, name: value, type: types.size === 1 ? type : 'any' },
  ]
  return { cols: [...kept.map(c => cols[c]!), ...made], rows }
}

const contentOf = ({ type }: QueryColumn): ColumnType => (NUMBER_TYPES.has(type) ? 'number' : type)

/** The columns to turn of later data: a month may have gone, and others may have come that hold the same. */
function turnedNow(table: QueryTable, { cols: chosen, beside }: StepOf<'unpivot'>): readonly number[] {
  const { cols, rows } = table
  const names = new Set(cols.map(({ name }) => name))
  const left = chosen.filter(name => names.has(name))
  if (!beside || left.length === 0) return placesOf(table, chosen)
  const places = placesOf(table, left)
  const known = new Set([...left, ...beside])
  const contents = new Set(places.map(c => contentOf(cols[c]!)))
  const added = cols.flatMap(({ name }, c) => (known.has(name) ? [] : [c]))
  /** Blank ones, too: the month has only begun. */
  const isLikeThem = (c: number): boolean => {
    const { type } = cols[c]!
    if (contents.has(contentOf(cols[c]!))) return true
    const mayHold = type === 'any' && contents.has('number')
    return rows.every(row => isBlank(row[c]) || (mayHold && typeof row[c] === 'number'))
  }
  const alike = added.filter(isLikeThem)
  // Columns that stayed may have other names now: such as a number at the left, or a total at the right.
  const renamed = beside.filter(name => !names.has(name)).length - (added.length - alike.length)
  const first = Math.min(...places)
  const outermost = [...alike.filter(c => c < first), ...alike.filter(c => c > first).toReversed()]
  return [...places, ...outermost.slice(Math.max(0, renamed))]
}

export function* unpivot(table: QueryTable, step: StepOf<'unpivot'>): Work<QueryTable> {
  const places = new Set(turnedNow(table, step))
  return yield* turned(table, c => places.has(c), step)
}

export function* unpivotOther(table: QueryTable, step: StepOf<'unpivotOther'>): Work<QueryTable> {
  const places = new Set(placesOf(table, step.cols))
  return yield* turned(table, c => !places.has(c), step)
}
