// Steps that change which columns there are, their names, order and types.
import type { CellValue } from '../../../types.ts'
import {
  type ColumnType,
  type QueryColumn,
  QueryError,
  type QueryTable,
  type StepOf,
} from '../../../workbook/query-records.ts'
import type { Work } from '../environment.ts'
import { converter, isMoment, shower, shown, TypeFinder } from '../query-values.ts'
import { addColumn, eachRow, mapColumns, numberedColumns, pickColumns, placeOf, placesOf, uniqueName } from './table.ts'

/** The first row becomes the names of the columns, without the blanks at their ends: nobody sees these. */
export function promote(table: QueryTable): QueryTable {
  const [first, ...rows] = table.rows
  if (!first) return table
  const taken = new Set<string>()
  const cols = first.map((value, c): QueryColumn => {
    const base = shown(value, 'any').trim() || `Column${c + 1}`
    let name = base
    for (let n = 1; taken.has(name); n++) name = `${base}_${n}`
    taken.add(name)
    return { name, type: 'any' }
  })
  return { cols, rows }
}

export const demote = ({ cols, rows }: QueryTable): QueryTable => ({
  cols: numberedColumns(cols.length),
  rows: [cols.map(({ name }) => name), ...rows],
})

const ROWS_AT_ONCE = 16_384

const isWord = (value: CellValue | undefined): boolean => typeof value === 'string' && /[^\s\d]/.test(value)

/**
 * Whether a column holds numbers and words. One "n/a" makes no texts of the numbers that a source gives: people calculate
 * with them. Beside codes such as 007, they are codes.
 */
const isMixed = (rows: QueryTable['rows'], c: number): boolean =>
  rows.some(row => typeof row[c] === 'number') && rows.some(row => isWord(row[c]))

/** The types of columns, each found from all its values; of all columns without `places`. */
export function* typesOf({ cols, rows }: QueryTable, places = cols.map((_, c) => c)): Work<ColumnType[]> {
  const finders = places.map(() => new TypeFinder())
  let open = places.map((c, i) => ({ c, finder: finders[i]! }))
  for (let start = 0; start < rows.length && open.length > 0; start += ROWS_AT_ONCE) {
    const end = Math.min(start + ROWS_AT_ONCE, rows.length)
    open = open.filter(({ c, finder }) => {
      for (let r = start; r < end; r++) if (!finder.add(rows[r]![c])) return false
      return true
    })
    yield
  }
  return finders.map(({ type }, i) => (type === 'text' && isMixed(rows, places[i]!) ? 'any' : type))
}

/** The step with types that the user chose for some columns. Its other types are still as the data needs them. */
export function withTypes(
  { auto, ...step }: StepOf<'changeType'>,
  chosen: { readonly [column: string]: ColumnType },
): StepOf<'changeType'> {
  const cols = { ...step.cols, ...chosen }
  if (auto === undefined) return { ...step, cols }
  const found = auto === true ? Object.keys(step.cols) : auto
  return { ...step, cols, auto: found.filter(name => !Object.hasOwn(chosen, name)) }
}

/** The types of columns for which the user chose none, once values come that its first type would cut short. */
const WIDER: { readonly [type in ColumnType]?: ColumnType } = { whole: 'number', date: 'datetime' }

/** The types of columns that a step does not know: they are new in the data, or had no values before. */
function* newTypes(table: QueryTable, known: StepOf<'changeType'>['cols']): Work<{ [column: string]: ColumnType }> {
  const places = table.cols.flatMap(({ name, type }, c) => (type === 'any' && !Object.hasOwn(known, name) ? [c] : []))
  const types = yield* typesOf(table, places)
  return Object.fromEntries(
    places.flatMap((c, i) => (types[i] === 'any' ? [] : [[table.cols[c]!.name, types[i]!] as const])),
  )
}

export function* changeType(table: QueryTable, { cols: listed = {}, auto }: StepOf<'changeType'>): Work<QueryTable> {
  const types = auto === undefined ? listed : { ...(yield* newTypes(table, listed)), ...listed }
  const isFound = (name: string): boolean => auto === true || auto?.includes(name) === true
  const names = new Set(table.cols.map(({ name }) => name))
  const wanted = Object.entries(types ?? {}).filter(([name]) => names.has(name) || !isFound(name))
  const places = placesOf(
    table,
    wanted.map(([name]) => name),
  )
  const cols = [...table.cols]
  const widened = new Set<number>()
  const changes = wanted.map(([name, type], i): [number, (value: CellValue) => CellValue] => {
    const c = places[i]!
    const old = cols[c]!.type
    cols[c] = { name, type }
    if (type === 'text' && isMoment(old)) {
      const show = shower(old)
      const toText = converter(type)
      return [c, value => (typeof value === 'number' ? show(value) : toText(value))]
    }
    const wider = isFound(name) && WIDER[type]
    if (!wider) return [c, converter(type)]
    const change = converter(wider)
    return [
      c,
      value => {
        const changed = change(value)
        if (typeof changed === 'number' && !Number.isInteger(changed)) widened.add(c)
        return changed
      },
    ]
  })
  const { rows } = yield* mapColumns(table, changes)
  for (const c of widened) cols[c] = { ...cols[c]!, type: WIDER[cols[c]!.type]! }
  return { cols, rows }
}

export function* removeCols(table: QueryTable, { cols }: StepOf<'removeCols'>): Work<QueryTable> {
  const gone = new Set(placesOf(table, cols))
  return yield* pickColumns(
    table,
    table.cols.flatMap((_, c) => (gone.has(c) ? [] : [c])),
  )
}

export function* keepCols(table: QueryTable, { cols }: StepOf<'keepCols'>): Work<QueryTable> {
  return yield* pickColumns(table, placesOf(table, cols))
}

export function* reorder(table: QueryTable, { cols }: StepOf<'reorder'>): Work<QueryTable> {
  const first = new Set(placesOf(table, cols))
  return yield* pickColumns(table, [...first, ...table.cols.flatMap((_, c) => (first.has(c) ? [] : [c]))])
}

export function rename(table: QueryTable, { cols: names }: StepOf<'rename'>): QueryTable {
  const cols = [...table.cols]
  for (const [from, to] of Object.entries(names ?? {})) {
    const c = placeOf(table, from)
    if (table.cols.some((col, other) => other !== c && col.name === to)) {
      throw new QueryError(`The column '${to}' already exists.`)
    }
    cols[c] = { ...cols[c]!, name: to }
  }
  return { cols, rows: table.rows }
}

export function* duplicate(table: QueryTable, { col, as }: StepOf<'duplicate'>): Work<QueryTable> {
  const c = placeOf(table, col)
  const name = uniqueName(table.cols, as || `Copy of ${col}`)
  return yield* addColumn(table, { name, type: table.cols[c]!.type }, row => row[c]!)
}

export function* index(table: QueryTable, { start = 1, step = 1, as }: StepOf<'index'>): Work<QueryTable> {
  const name = uniqueName(table.cols, as || 'Index')
  return yield* addColumn(table, { name, type: 'whole' }, (_, r) => start + r * step)
}

export function* transpose({ cols, rows }: QueryTable): Work<QueryTable> {
  const turned: CellValue[][] = cols.map(() => [])
  yield* eachRow(rows, row => {
    for (let c = 0; c < turned.length; c++) turned[c]!.push(row[c]!)
  })
  return { cols: numberedColumns(rows.length), rows: turned }
}
