// Steps that change which columns there are, their names, order and types.
import type { CellValue } from '../../../types.ts'
import type { Work } from '../environment.ts'
import { type ColumnType, type QueryColumn, QueryError, type QueryTable, type StepOf } from '../records.ts'
import { converter, isBlank, isMoment, shower, shown } from '../values.ts'
import { addColumn, eachRow, mapColumns, numberedColumns, pickColumns, placeOf, placesOf, uniqueName } from './table.ts'

/** The first row becomes the names of the columns. */
export function promote(table: QueryTable): QueryTable {
  const [first, ...rows] = table.rows
  if (!first) return table
  const taken = new Set<string>()
  const cols = first.map((value, c): QueryColumn => {
    const base = isBlank(value) ? `Column${c + 1}` : shown(value, 'any')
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

/** The types that a column gets which nobody typed, once values come that its first type would cut short. */
const WIDER: { readonly [type in ColumnType]?: ColumnType } = { whole: 'number', date: 'datetime' }

export function* changeType(table: QueryTable, { cols: types, auto }: StepOf<'changeType'>): Work<QueryTable> {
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
