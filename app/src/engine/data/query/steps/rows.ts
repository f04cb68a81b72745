// Steps that choose and order rows.
import { isErr } from '../../../core/index.ts'
import type { CellValue } from '../../../types.ts'
import type { QueryRow, QueryTable, StepOf } from '../../../workbook/query-records.ts'
import type { Work } from '../environment.ts'
import { cmp, isBlank } from '../query-values.ts'
import { passesFilter } from './filter.ts'
import { RowKeys } from './row-keys.ts'
import { eachRow, keepRows, placeOf, placesOf, placesOrAll } from './table.ts'

export function* filter(table: QueryTable, step: StepOf<'filter'>): Work<QueryTable> {
  const c = placeOf(table, step.col)
  const passes = passesFilter(table.cols[c]!.type, step)
  return { cols: table.cols, rows: yield* keepRows(table.rows, row => passes(row[c]!)) }
}

// ---- sorting ----

type Order = (a: number, b: number) => number

/** Rows that are sorted at a stretch, before what is sorted is merged with pauses. */
const SORTED_AT_ONCE = 32_768

/** Merges two sorted stretches of a list that follow each other into another list. */
function merge(from: Uint32Array, to: Uint32Array, start: number, middle: number, end: number, order: Order): void {
  let [a, b] = [start, middle]
  for (let i = start; i < end; i++) {
    const takeFirst = b >= end || (a < middle && order(from[a]!, from[b]!) <= 0)
    to[i] = takeFirst ? from[a++]! : from[b++]!
  }
}

/** The places 0 to `count` in order; places that are equal stay as they are. */
function* sortedPlaces(count: number, order: Order): Work<Uint32Array> {
  let places = Uint32Array.from({ length: count }, (_, i) => i)
  for (let start = 0; start < count; start += SORTED_AT_ONCE) {
    places.subarray(start, start + SORTED_AT_ONCE).sort((a, b) => order(a, b) || a - b)
    yield
  }
  let merged = new Uint32Array(count)
  for (let size = SORTED_AT_ONCE; size < count; size *= 2) {
    for (let start = 0; start < count; start += 2 * size) {
      merge(places, merged, start, Math.min(start + size, count), Math.min(start + 2 * size, count), order)
      yield
    }
    ;[places, merged] = [merged, places]
  }
  return places
}

export function* sort(table: QueryTable, { keys = [] }: StepOf<'sort'>): Work<QueryTable> {
  const { cols, rows } = table
  const levels = keys.map(({ col, dir }) => ({ c: placeOf(table, col), turn: dir === 'desc' ? -1 : 1 }))
  // Texts are put into small letters once, not for every comparison.
  const columns: CellValue[][] = levels.map(() => [])
  yield* eachRow(rows, row => {
    for (let i = 0; i < levels.length; i++) {
      const value = row[levels[i]!.c]!
      columns[i]!.push(typeof value === 'string' ? value.toLowerCase() : value)
    }
  })
  const order: Order = (a, b) => {
    for (let i = 0; i < levels.length; i++) {
      const difference = cmp(columns[i]![a]!, columns[i]![b]!)
      if (difference !== 0) return difference * levels[i]!.turn
    }
    return 0
  }
  const places = yield* sortedPlaces(rows.length, order)
  return { cols, rows: Array.from(places, place => rows[place]!) }
}

// ---- first and last rows ----

const countOf = (n: number): number => Math.max(Math.trunc(Number(n)) || 0, 0)

const cut =
  (rowsOf: (rows: readonly QueryRow[], n: number) => readonly QueryRow[]) =>
  ({ cols, rows }: QueryTable, { n }: { n: number }): QueryTable => ({ cols, rows: rowsOf(rows, countOf(n)) })

export const removeTop = cut((rows, n) => rows.slice(n))
export const removeBottom = cut((rows, n) => rows.slice(0, Math.max(rows.length - n, 0)))
export const keepTop = cut((rows, n) => rows.slice(0, n))
export const keepBottom = cut((rows, n) => rows.slice(Math.max(rows.length - n, 0)))

// ---- duplicates, blanks and errors ----

export function* removeDup(table: QueryTable, { cols }: StepOf<'removeDup'>): Work<QueryTable> {
  const places = placesOrAll(table, cols)
  const keys = new RowKeys(places.length)
  let met = 0
  const rows = yield* keepRows(table.rows, row => {
    const isNew = keys.add(row, places) === met
    if (isNew) met++
    return isNew
  })
  return { cols: table.cols, rows }
}

export function* keepDup(table: QueryTable, { cols }: StepOf<'keepDup'>): Work<QueryTable> {
  const places = placesOrAll(table, cols)
  const keys = new RowKeys(places.length)
  const counts: number[] = []
  yield* eachRow(table.rows, row => {
    const key = keys.add(row, places)
    counts[key] = (counts[key] ?? 0) + 1
  })
  return { cols: table.cols, rows: yield* keepRows(table.rows, row => counts[keys.find(row, places)]! > 1) }
}

export function* removeBlank({ cols, rows }: QueryTable): Work<QueryTable> {
  return { cols, rows: yield* keepRows(rows, row => !row.every(isBlank)) }
}

export function* removeErrors(table: QueryTable, { cols }: StepOf<'removeErrors'>): Work<QueryTable> {
  const places = placesOrAll(table, cols)
  return { cols: table.cols, rows: yield* keepRows(table.rows, row => !places.some(c => isErr(row[c]))) }
}

// ---- filling gaps ----

/** Fills blanks with the last value that was met in their column. */
function* fill(rows: readonly QueryRow[], places: readonly number[]): Work<QueryRow[]> {
  const last: CellValue[] = places.map(() => null)
  const filled: QueryRow[] = []
  yield* eachRow(rows, row => {
    let copy: CellValue[] | null = null
    places.forEach((c, i) => {
      const value = row[c]!
      if (!isBlank(value)) last[i] = value
      else if (value !== last[i]) (copy ??= row.slice())[c] = last[i]!
    })
    filled.push(copy ?? row)
  })
  return filled
}

export function* fillDown(table: QueryTable, { cols }: StepOf<'fillDown'>): Work<QueryTable> {
  return { cols: table.cols, rows: yield* fill(table.rows, placesOf(table, cols)) }
}

export function* fillUp(table: QueryTable, { cols }: StepOf<'fillUp'>): Work<QueryTable> {
  const rows = yield* fill(table.rows.toReversed(), placesOf(table, cols))
  return { cols: table.cols, rows: rows.reverse() }
}
