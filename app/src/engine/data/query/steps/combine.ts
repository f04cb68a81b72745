// Steps that bring in the result of another query: its rows below, or its columns beside rows that match.
import type { CellValue } from '../../../types.ts'
import {
  type ColumnType,
  type JoinKind,
  type QueryColumn,
  QueryError,
  type QueryRow,
  type QueryTable,
  type StepOf,
} from '../../../workbook/query-records.ts'
import type { StepContext, Work } from '../environment.ts'
import { type FoundType, TypeFinder } from '../found-types.ts'
import { isBlank, isMoment, shower } from '../query-values.ts'
import { checkMemory } from '../sources/size.ts'
import { JoinKeys } from './row-keys.ts'
import { eachRow, mapColumns, mapRows, placesOf, writtenLike } from './table.ts'

function otherTable({ other }: StepContext, name: string): QueryTable {
  const table = other(name)
  if (!table) throw new QueryError(`The query '${name}' wasn't found.`)
  return table
}

// ---- rows below ----

/** Types that hold all values of both; other pairs have none. */
const COMMON: readonly (readonly ColumnType[])[] = [
  ['whole', 'number'],
  ['date', 'datetime'],
  ['time', 'duration'],
]

function commonType(a: ColumnType, b: ColumnType): ColumnType {
  if (a === b) return a
  // Texts beside dates leave these what they are.
  if (a === 'text' && isMoment(b)) return b
  if (b === 'text' && isMoment(a)) return a
  return COMMON.find(types => types.includes(a) && types.includes(b))?.at(-1) ?? 'any'
}

/** What reads a column of codes and one of numbers as one of codes; null where there are no codes. */
function readerOfCodes(columns: readonly (readonly [table: QueryTable, c: number])[]): FoundType['read'] | null {
  const finder = new TypeFinder()
  for (const [{ rows }, c] of columns) for (const row of rows) finder.add(row[c])
  const { type, read } = finder.find()
  return type === 'text' ? read : null
}

const isEmpty = ({ rows }: QueryTable, c: number): boolean => rows.every(row => isBlank(row[c]))

/**
 * How values of a column stand among values of another type: a date as the text it shows, for its number says nothing.
 */
const amongOthers = (type: ColumnType): ((value: CellValue) => CellValue) => {
  const show = shower(type)
  return value => (typeof value === 'number' ? show(value) : value)
}

const foldedName = ({ name }: QueryColumn): string => name.trim().toLowerCase()

/** For each column its place among others: that of the same name, else of one in another letter case; or -1. */
function placesAmong(cols: readonly QueryColumn[], others: readonly QueryColumn[]): number[] {
  const exact = new Map(others.map(({ name }, c) => [name, c]))
  const places = cols.map(({ name }) => exact.get(name) ?? -1)
  const taken = new Set(places)
  const folded = new Map<string, number>()
  others.forEach((other, c) => void (taken.has(c) || folded.set(foldedName(other), c)))
  return places.map((place, i) => {
    if (place >= 0) return place
    const name = foldedName(cols[i]!)
    const like = folded.get(name) ?? -1
    folded.delete(name)
    return like
  })
}

function* appended(table: QueryTable, below: QueryTable): Work<QueryTable> {
  const places = placesAmong(below.cols, table.cols)
  const cols: QueryColumn[] = [...table.cols]
  const from: number[] = cols.map(() => -1)
  /** Changes of columns that get values of another type, here and below. */
  const ours: [c: number, change: (value: CellValue) => CellValue][] = []
  const theirs: typeof ours = []
  below.cols.forEach((col, place) => {
    const c = places[place]!
    if (c < 0) {
      cols.push(col)
      from.push(place)
      return
    }
    from[c] = place
    const { name, type } = cols[c]!
    // Without values, a type says nothing.
    if (type === col.type || isEmpty(below, place)) return
    const common = isEmpty(table, c) ? col.type : commonType(type, col.type)
    cols[c] = { ...writtenLike([cols[c]!]), name, type: common }
    if (common !== 'any') return
    if (isMoment(type)) ours.push([c, amongOthers(type)])
    if (isMoment(col.type)) theirs.push([place, amongOthers(col.type)])
    const read =
      (type === 'text' || col.type === 'text') &&
      readerOfCodes([
        [table, c],
        [below, place],
      ])
    if (!read) return
    cols[c] = { ...writtenLike([cols[c]!]), name, type: 'text' }
    ours.push([c, read])
    theirs.push([place, read])
  })
  const above = ours.length > 0 ? yield* mapColumns(table, ours) : table
  const added = theirs.length > 0 ? yield* mapColumns(below, theirs) : below
  const more: CellValue[] = cols.slice(table.cols.length).map(() => null)
  const rows = more.length > 0 ? yield* mapRows(above.rows, row => row.concat(more)) : [...above.rows]
  yield* eachRow(added.rows, row => void rows.push(from.map(c => (c < 0 ? null : row[c]!))))
  return { cols, rows }
}

export function* append(table: QueryTable, { queries }: StepOf<'append'>, context: StepContext): Work<QueryTable> {
  let result = table
  for (const name of queries ?? []) result = yield* appended(result, otherTable(context, name))
  return result
}

// ---- columns beside ----

interface Joined {
  /** Rows of this table that match nothing stay, alone. */
  left: boolean
  /** So do those of the other table. */
  right: boolean
  /** Rows that match stay, together. */
  matches: boolean
}
const KINDS: { readonly [kind in JoinKind]: Joined } = {
  left: { left: true, right: false, matches: true },
  right: { left: false, right: true, matches: true },
  full: { left: true, right: true, matches: true },
  inner: { left: false, right: false, matches: true },
  leftAnti: { left: true, right: false, matches: false },
  rightAnti: { left: false, right: true, matches: false },
}

/** The columns that come in, under names that are free. */
function broughtColumns(
  table: QueryTable,
  other: QueryTable,
  places: readonly number[],
  prefix: string,
): QueryColumn[] {
  const taken = new Set(table.cols.map(({ name }) => name))
  return places.map(c => {
    const { name, type } = other.cols[c]!
    const base = prefix === '' ? name : `${prefix}.${name}`
    let free = base
    for (let n = 1; taken.has(free); n++) free = `${base}.${n}`
    taken.add(free)
    return { ...writtenLike([other.cols[c]!]), name: free, type }
  })
}

/** Rows by their keys, each key with its rows in order, as chains through plain lists. */
function* chains(rows: readonly QueryRow[], keys: JoinKeys, places: readonly number[]): Work<[number[], Int32Array]> {
  const first: number[] = []
  const last: number[] = []
  const next = new Int32Array(rows.length).fill(-1)
  yield* eachRow(rows, (row, r) => {
    const key = keys.add(row, places)
    if (key === first.length) first.push(r)
    else next[last[key]!] = r
    last[key] = r
  })
  return [first, next]
}

export function* join(table: QueryTable, step: StepOf<'join'>, context: StepContext): Work<QueryTable> {
  const { query, left = [], right = [], kind = 'left', cols: wanted = [], prefix = query } = step
  const other = otherTable(context, query)
  const ours = placesOf(table, left)
  const theirs = placesOf(other, right)
  if (ours.length === 0 || ours.length !== theirs.length) {
    throw new QueryError('Pick the same number of matching columns in both tables.')
  }
  const places =
    wanted.length > 0 ? placesOf(other, wanted) : other.cols.flatMap((_, c) => (theirs.includes(c) ? [] : [c]))
  const keeps = Object.hasOwn(KINDS, kind) ? KINDS[kind] : KINDS.inner

  const keys = new JoinKeys(ours.length)
  const [first, next] = yield* chains(other.rows, keys, theirs)
  const isMatched = new Uint8Array(first.length)
  const nothing: CellValue[] = places.map(() => null)
  const brought = (r: number): CellValue[] => places.map(c => other.rows[r]![c]!)

  const rows: QueryRow[] = []
  const width = table.cols.length + places.length
  yield* eachRow(table.rows, row => {
    const key = keys.find(row, ours)
    if (key < 0) {
      if (keeps.left) rows.push(row.concat(nothing))
      return
    }
    isMatched[key] = 1
    if (keeps.matches) for (let r = first[key]!; r >= 0; r = next[r]!) rows.push(row.concat(brought(r)))
    // A key that many rows of both have gives very many together.
    checkMemory(rows.length, width)
  })
  if (keeps.right) {
    // Keys of the other table that aren't brought along go into the columns that they match.
    const filled = ours.flatMap((c, i) => (places.includes(theirs[i]!) ? [] : [[c, theirs[i]!] as const]))
    const alone: CellValue[] = table.cols.map(() => null)
    yield* eachRow(other.rows, (row, r) => {
      if (isMatched[keys.find(row, theirs)]) return
      const start = [...alone]
      for (const [c, key] of filled) start[c] = row[key]!
      rows.push(start.concat(brought(r)))
    })
  }
  return { cols: [...table.cols, ...broughtColumns(table, other, places, prefix)], rows }
}
