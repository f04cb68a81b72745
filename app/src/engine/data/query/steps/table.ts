// What steps share: finding columns, naming new ones, and walking many rows with pauses.
import type { CellValue } from '../../../types.ts'
import {
  type ColumnType,
  type QueryColumn,
  QueryError,
  type QueryRow,
  type QueryTable,
} from '../../../workbook/query-records.ts'
import type { Work } from '../environment.ts'

/** The place of a column; throws when the table has none of that name, whatever blanks stand around it. */
export function placeOf({ cols }: QueryTable, name: string): number {
  const exact = cols.findIndex(col => col.name === name)
  const place = exact >= 0 ? exact : cols.findIndex(col => col.name.trim() === name.trim())
  if (place < 0) throw new QueryError(`The column '${name}' of the table wasn't found.`)
  return place
}

export function placesOf(table: QueryTable, names: readonly string[] = []): number[] {
  if (names.length < 3) return names.map(name => placeOf(table, name))
  const places = new Map<string, number>()
  table.cols.forEach(({ name }, c) => void (places.has(name) || places.set(name, c)))
  return names.map(name => places.get(name) ?? placeOf(table, name))
}

/** The same, where no names stand for all columns. */
export const placesOrAll = (table: QueryTable, names: readonly string[] = []): number[] =>
  names.length > 0 ? placesOf(table, names) : table.cols.map((_, c) => c)

/** A name that no column has yet: the one wanted, or with a point and a number behind it. */
export function uniqueName(cols: readonly { readonly name: string }[], base: string): string {
  const isTaken = (name: string): boolean => cols.some(col => col.name === name)
  let name = base
  for (let n = 1; isTaken(name); n++) name = `${base}.${n}`
  return name
}

/** "Column1" and so on. */
export const numberedColumns = (count: number): QueryColumn[] =>
  Array.from({ length: count }, (_, c) => ({ name: `Column${c + 1}`, type: 'any' }))

/** Rows between two places where work may pause. */
const ROWS_AT_ONCE = 4096

/** Visits all rows in order. */
export function* eachRow(rows: readonly QueryRow[], visit: (row: QueryRow, r: number) => void): Work<void> {
  for (let start = 0; start < rows.length; start += ROWS_AT_ONCE) {
    const end = Math.min(start + ROWS_AT_ONCE, rows.length)
    for (let r = start; r < end; r++) visit(rows[r]!, r)
    yield
  }
}

/** A row for each row. */
export function* mapRows(rows: readonly QueryRow[], change: (row: QueryRow, r: number) => QueryRow): Work<QueryRow[]> {
  const changed: QueryRow[] = []
  yield* eachRow(rows, (row, r) => void changed.push(change(row, r)))
  return changed
}

/** The rows that pass. */
export function* keepRows(rows: readonly QueryRow[], passes: (row: QueryRow, r: number) => boolean): Work<QueryRow[]> {
  const kept: QueryRow[] = []
  yield* eachRow(rows, (row, r) => void (passes(row, r) && kept.push(row)))
  return kept
}

/** A table with other values in some columns; the change of each column stands beside its place. */
export function* mapColumns(
  { cols, rows }: QueryTable,
  changes: readonly (readonly [place: number, change: (value: CellValue) => CellValue])[],
): Work<QueryTable> {
  const changed = yield* mapRows(rows, row => {
    const copy = row.slice()
    for (const [c, change] of changes) copy[c] = change(row[c]!)
    return copy
  })
  return { cols, rows: changed }
}

/** What a column that is made of others has in common with them: how numbers are written in its texts. */
export const writtenLike = (cols: readonly QueryColumn[]): Pick<QueryColumn, 'hasCommas' | 'hasPoints'> => ({
  ...(cols.some(({ hasCommas }) => hasCommas) && { hasCommas: true }),
  ...(cols.some(({ hasPoints }) => hasPoints) && { hasPoints: true }),
})

/** The columns with another type for some of them. */
export const retyped = (cols: readonly QueryColumn[], places: readonly number[], type: ColumnType): QueryColumn[] =>
  cols.map((col, c) => (places.includes(c) ? { ...col, type } : col))

/** A table whose columns are these places of another, in this order. */
export function* pickColumns({ cols, rows }: QueryTable, places: readonly number[]): Work<QueryTable> {
  const picked = yield* mapRows(rows, row => places.map(c => row[c]!))
  return { cols: places.map(c => cols[c]!), rows: picked }
}

/** A table with one more column at its end. */
export function* addColumn(
  { cols, rows }: QueryTable,
  col: QueryColumn,
  valueFor: (row: QueryRow, r: number) => CellValue,
): Work<QueryTable> {
  const longer = yield* mapRows(rows, (row, r) => row.concat([valueFor(row, r)]))
  return { cols: [...cols, col], rows: longer }
}
