// Steps that change which columns there are, their names, order and types.
import type { CellValue } from '../../../types.ts'
import {
  type ColumnType,
  type QueryColumn,
  QueryError,
  type QueryTable,
  type StepOf,
} from '../../../workbook/query-records.ts'
import type { StepContext, Work } from '../environment.ts'
import { type FoundType, type KnownType, TypeFinder } from '../found-types.ts'
import { TYPES } from '../labels.ts'
import { converter, isMoment, shower, shown } from '../query-values.ts'
import {
  addColumn,
  eachRow,
  mapColumns,
  numberedColumns,
  pickColumns,
  placeOf,
  placesOf,
  uniqueName,
  writtenLike,
} from './table.ts'

/** The type of a column when other values stand among its own: without it, dates would be numbers like others. */
const typeAmong = (type: ColumnType): ColumnType => (TYPES[type].fmt ? type : 'any')

/** The first row becomes the names of the columns, without the blanks at their ends, which can't be seen. */
export function promote(table: QueryTable): QueryTable {
  const [first, ...rows] = table.rows
  if (!first) return table
  const taken = new Set<string>()
  const cols = first.map((value, c): QueryColumn => {
    const type = typeAmong(table.cols[c]!.type)
    const base = shown(value, isMoment(type) ? type : 'any').trim() || `Column${c + 1}`
    let name = base
    for (let n = 1; taken.has(name); n++) name = `${base}_${n}`
    taken.add(name)
    return { ...writtenLike([table.cols[c]!]), name, type }
  })
  return { cols, rows }
}

export const demote = ({ cols, rows }: QueryTable): QueryTable => ({
  cols: numberedColumns(cols.length).map((col, c) => ({
    ...writtenLike([cols[c]!]),
    ...col,
    type: typeAmong(cols[c]!.type),
  })),
  rows: [cols.map(({ name }) => name), ...rows],
})

const ROWS_AT_ONCE = 16_384

/** Finds the types of some columns from all their values; `known` is what earlier data have told of them. */
export function* findTypes(
  { cols, rows }: QueryTable,
  places: readonly number[],
  known: readonly (KnownType | undefined)[] = [],
): Work<FoundType[]> {
  const finders = places.map((c, i) => new TypeFinder(cols[c]!.type, known[i]))
  for (const [i, c] of places.entries()) if (cols[c]!.hasPoints) finders[i]!.knowCommas()
  for (let start = 0; start < rows.length; start += ROWS_AT_ONCE) {
    const end = Math.min(start + ROWS_AT_ONCE, rows.length)
    for (const [i, c] of places.entries()) for (let r = start; r < end; r++) finders[i]!.add(rows[r]![c])
    yield
  }
  if (finders.some(finder => finder.hasMinusBehind)) for (const finder of finders) finder.knowMinusBehind()
  return finders.map(finder => finder.find())
}

/** A step that gives columns the types of their values, and new ones that later data bring; null when all have one. */
export function* typesStep(
  table: QueryTable,
  places: readonly number[],
  newId: () => string,
): Work<StepOf<'changeType'> | null> {
  const found = yield* findTypes(table, places)
  const typed = places.flatMap((c, i) => (found[i]!.type === 'any' ? [] : [[table.cols[c]!.name, found[i]!] as const]))
  if (typed.length === 0) return null
  const words = typed.flatMap(([name, { areWords }]) => (areWords ? [name] : []))
  const minutes = typed.flatMap(([name, { areMinutes }]) => (areMinutes ? [name] : []))
  const cols = Object.fromEntries(typed.map(([name, { type }]) => [name, type]))
  const told = { ...(words.length > 0 && { words }), ...(minutes.length > 0 && { minutes }) }
  return { id: newId(), type: 'changeType', cols, auto: true, ...told }
}

/** The step with types that the user chose for some columns. Its other types are still as the data needs them. */
export function withTypes(
  { auto, words, ...step }: StepOf<'changeType'>,
  chosen: { readonly [column: string]: ColumnType },
): StepOf<'changeType'> {
  const cols = { ...step.cols, ...chosen }
  if (auto === undefined) return { ...step, cols }
  const isOpen = (name: string): boolean => !Object.hasOwn(chosen, name)
  const found = auto === true ? Object.keys(step.cols) : auto
  return { ...step, cols, auto: found.filter(isOpen), ...(words && { words: words.filter(isOpen) }) }
}

/** Whether a step has found out the type of a column, and the user has not chosen it. */
const isFound = ({ auto }: StepOf<'changeType'>, name: string): boolean =>
  auto === true || auto?.includes(name) === true

/**
 * The step with what later data have told of its columns: codes make a column one of texts for good, and so do hours
 * past a day with times. Columns that are new in the data join it.
 */
function widened(step: StepOf<'changeType'>, found: ReadonlyMap<string, FoundType>): StepOf<'changeType'> {
  const cols = { ...step.cols }
  const words = new Set(step.words)
  const minutes = new Set(step.minutes)
  for (const [name, { type, areWords, areMinutes }] of found) {
    if (type === 'any') continue
    const before = Object.hasOwn(cols, name) ? cols[name]! : 'any'
    const isWider = before === 'any' || words.has(name) || type === 'text' || (before === 'time' && type === 'duration')
    if (isWider) cols[name] = type
    if (areWords) words.add(name)
    else words.delete(name)
    if (areMinutes) minutes.add(name)
  }
  const { words: _, auto, ...others } = step
  const names = [...found.keys()].filter(name => Object.hasOwn(cols, name))
  return {
    ...others,
    cols,
    ...(auto !== undefined && { auto: auto === true || [...new Set([...auto, ...names])] }),
    ...(words.size > 0 && { words: [...words] }),
    ...(minutes.size > 0 && { minutes: [...minutes] }),
  }
}

export function* changeType(
  table: QueryTable,
  step: StepOf<'changeType'>,
  { learn }: Pick<StepContext, 'learn'>,
): Work<QueryTable> {
  const { cols: listed = {}, auto, words = [], minutes = [] } = step
  const cols = [...table.cols]
  const changes: [c: number, change: (value: CellValue) => CellValue][] = []
  const retype = (c: number, type: ColumnType, change: (value: CellValue) => CellValue): void => {
    const { name, type: old } = cols[c]!
    cols[c] = { ...writtenLike([cols[c]!]), name, type }
    const show = type === 'text' && isMoment(old) ? shower(old) : null
    changes.push([c, value => (show && typeof value === 'number' ? show(value) : change(value))])
  }

  const chosen = Object.entries(listed).filter(([name]) => !isFound(step, name))
  const places = placesOf(
    table,
    chosen.map(([name]) => name),
  )
  for (const [i, [, type]] of chosen.entries()) retype(places[i]!, type, converter(type))

  if (auto !== undefined) {
    // Behind a split, only its parts are new.
    const areCut = table.cols.some(({ isCut }) => isCut)
    const isOpen = ({ name, type, isCut = false }: QueryColumn, c: number): boolean => {
      if (places.includes(c)) return false
      if (Object.hasOwn(listed, name)) return isFound(step, name)
      return areCut ? isCut : type === 'any'
    }
    const open = table.cols.flatMap((col, c) => (isOpen(col, c) ? [c] : []))
    const known = open.map((c): KnownType | undefined => {
      const { name } = table.cols[c]!
      if (!Object.hasOwn(listed, name)) return undefined
      return { type: listed[name]!, areWords: words.includes(name), areMinutes: minutes.includes(name) }
    })
    const found = yield* findTypes(table, open, known)
    for (const [i, { type, read }] of found.entries()) if (type !== 'any') retype(open[i]!, type, read)
    learn?.(widened(step, new Map(open.map((c, i) => [table.cols[c]!.name, found[i]!]))))
  }
  const { rows } = yield* mapColumns(table, changes)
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
  return yield* addColumn(table, { ...writtenLike([table.cols[c]!]), name, type: table.cols[c]!.type }, row => row[c]!)
}

export function* index(table: QueryTable, { start = 1, step = 1, as }: StepOf<'index'>): Work<QueryTable> {
  const name = uniqueName(table.cols, as || 'Index')
  return yield* addColumn(table, { name, type: 'whole' }, (_, r) => start + r * step)
}

/** Numbers below this are hours where days were: lists don't go back to 1900. */
const FIRST_DAY = 366

/** The type of some numbers of columns that had these types. Days, moments and hours may have shared one column. */
function typeTogether(types: readonly ColumnType[], numbers: readonly number[]): ColumnType {
  const [first = 'any'] = types
  if (types.some(type => type !== first)) return 'any'
  if (first !== 'datetime') return first
  if (numbers.every(number => number < FIRST_DAY)) return 'duration'
  return numbers.every(Number.isInteger) ? 'date' : first
}

export function* transpose({ cols, rows }: QueryTable): Work<QueryTable> {
  const turned: CellValue[][] = cols.map(() => [])
  const among = cols.map(({ type }) => typeAmong(type))
  const types: ColumnType[] = []
  yield* eachRow(rows, row => {
    const own = among.filter((_, c) => typeof row[c] === 'number')
    const numbers = row.filter(value => typeof value === 'number')
    types.push(typeTogether(own, numbers))
    for (let c = 0; c < turned.length; c++) turned[c]!.push(row[c]!)
  })
  const written = writtenLike(cols)
  return {
    cols: numberedColumns(rows.length).map((col, r) => ({ ...written, ...col, type: types[r]! })),
    rows: turned,
  }
}
