// Parts of a formula that stand for rows: tables, columns as lists of their values, and what FILTER, ALL, TOPN and the
// like make of them.
import { isDateFormat } from '../../format/index.ts'
import { DaxError } from '../../workbook/model-record.ts'
import { checkCount } from './arguments.ts'
import { rowsByValue } from './equal-rows.ts'
import { type Filter, type FilterParts, lift, narrow, narrowRows } from './filter.ts'
import { Choice } from './groups.ts'
import type { DaxValue } from './model-values.ts'
import { cmp, isBlank, truthy } from './model-values.ts'
import type { CallNode, DaxNode } from './parse.ts'
import { PERIODS } from './periods.ts'
import { type Env, each, outside, type Rows, type Scope, type Step, valuesOf } from './scope.ts'
import type { Column, ModelTable } from './table.ts'
import { marked, maskOf } from './vectors.ts'

const NO_TABLE = 'A table was expected here, like a table name, FILTER(...), ALL(...) or VALUES(...).'

// ---- columns ----

/** The numbers of the values that a column has in some rows, in the order in which they come. */
function valuesIn(column: Column, rows: Int32Array): Int32Array {
  const { groups, values } = column.items
  const seen = new Uint8Array(values.length)
  const found: number[] = []
  const most = groups.rowsOf(0).length > 0 ? values.length : values.length - 1
  for (let i = 0; i < rows.length && found.length < most; i++) {
    const code = groups.codes[rows[i]!]!
    if (seen[code] === 1) continue
    seen[code] = 1
    found.push(code)
  }
  return Int32Array.from(found)
}

/**
 * The different visible values of a column; rows of other tables without a match count as blank when they
 * `countStrays`.
 */
export function distinct({ model }: Scope, column: Column, filter: Filter, countStrays: boolean): Int32Array {
  const found = valuesIn(column, model.visible.rowsOf(column.table, filter))
  if (!countStrays || found.includes(0) || !model.visible.hasStrays(column.table, filter)) return found
  return Int32Array.from([...found, 0])
}

/** Whether a column holds the days of a calendar that other tables look up. */
function isCalendar(column: Column, { links }: Pick<Filter, 'links'>): boolean {
  const into = links.into(column.table)
  const { values, areDays } = column.dates
  if (into.length === 0 || values.length === 0 || !areDays) return false
  return into.some(({ to }) => to === column) || (values.at(-1)! - values[0]!) / values.length < 2
}
/** Drops what filters a column of dates: in a calendar a day says all, so year and month go too. */
function liftDates(parts: FilterParts, column: Column): void {
  if (isCalendar(column, parts)) lift(parts, column.table)
  else parts.columns.delete(column)
}
/** The same for any column. */
export function liftColumn(parts: FilterParts, column: Column): void {
  if (isDateFormat(column.fmt)) liftDates(parts, column)
  else parts.columns.delete(column)
}

// ---- rows ----

const rowsOfTable = (scope: Scope, table: ModelTable): Rows => ({
  table,
  column: null,
  lifts: null,
  list: ({ filter }) => scope.model.visible.rowsOf(table, filter),
})
const valuesOfColumn = (scope: Scope, column: Column, countStrays: boolean): Rows => ({
  table: column.table,
  column,
  lifts: null,
  list: ({ filter }) => distinct(scope, column, filter, countStrays),
})

const tableNamed = (node: DaxNode | undefined, scope: Scope): ModelTable | null => {
  if (node?.k !== 'tab' && node?.k !== 'ref') return null
  if (scope.vars.includes(node.name.toLowerCase())) return null
  if (node.k === 'ref' && (scope.model.measure(node.name) || !scope.model.table(node.name))) return null
  return scope.table(node.name)
}
const needTable = (node: DaxNode | undefined, scope: Scope): ModelTable => {
  const table = tableNamed(node, scope)
  if (!table) throw new DaxError(NO_TABLE)
  return table
}

type RowsFunction = (args: readonly DaxNode[], scope: Scope, fn: string) => Rows

/** Drops what filters a table and the tables that it looks up. */
export function liftAll(parts: FilterParts, table: ModelTable): void {
  for (const reached of parts.links.reach(table)) lift(parts, reached)
}
/** Puts back what filters the whole pivot table, where it concerns some columns. */
export function restore(parts: FilterParts, selected: Filter | null, concerns: (column: Column) => boolean): void {
  for (const [column, choice] of selected?.columns ?? []) if (concerns(column)) narrow(parts, column, choice)
}

const codesOf = (columns: readonly Column[], row: number): string =>
  columns.map(({ items }) => items.groups.codes[row]).join()
/** The first of all rows that are alike in some columns. */
function unlike(columns: readonly Column[], rows: Int32Array): Int32Array {
  const seen = new Set<string>()
  return rows.filter(row => seen.size < seen.add(codesOf(columns, row)).size)
}

/** All rows of a table, or all values of a column; ALLSELECTED leaves what slicers chose. */
const all: RowsFunction = (args, scope, fn) => {
  const [first] = args
  if (!first) throw new DaxError('ALL needs a table or a column.')
  const keepsSelected = fn === 'ALLSELECTED'
  const column = first.k === 'col' ? scope.column(first) : null
  const table = column?.table ?? needTable(first, scope)
  const columns = new Set(args.filter(node => node.k === 'col').map(node => scope.column(node)))
  const lifts = (parts: FilterParts, { filter }: Env): void => {
    if (column) for (const one of columns) liftColumn(parts, one)
    else liftAll(parts, table)
    if (!keepsSelected) return
    const { links } = parts
    restore(parts, filter.selected, other => (column ? other.table === table : links.reach(table).has(other.table)))
  }
  const rowsFor = ({ filter }: Env): Int32Array =>
    keepsSelected && filter.selected ? scope.model.visible.rowsOf(table, filter.selected) : table.rows
  if (columns.size > 1) {
    const together = [...columns]
    if (together.some(each => each.table !== table)) throw new DaxError(`${fn} needs columns of one table.`)
    return { table, column: null, together, lifts, list: env => unlike(together, rowsFor(env)) }
  }
  return { table, column, lifts, list: env => (column ? valuesIn(column, rowsFor(env)) : rowsFor(env)) }
}

const values: RowsFunction = ([node], scope, fn) => {
  const countStrays = fn === 'VALUES'
  if (node?.k === 'col') return valuesOfColumn(scope, scope.column(node), countStrays)
  const source = scope.rows(node!)
  const { table, column } = source
  if (!countStrays || column || !tableNamed(node, scope)) return source
  const list = (env: Env): Int32Array => {
    const rows = source.list(env)
    return scope.model.visible.hasStrays(table, env.filter) ? Int32Array.from([...rows, table.size]) : rows
  }
  return { ...source, list }
}

const filtered: RowsFunction = ([node, condition], scope) => {
  const source = scope.rows(node!)
  const own = scope.inside(source)
  const passes = own.value(condition!)
  const mask = maskOf(condition!, own)
  const likely = rowsByValue(condition!, source, scope)
  const list = (env: Env): Int32Array => {
    const all = source.list(env)
    const rows = likely ? likely(env, all) : all
    const passing = mask?.(env, rows)
    if (passing) return marked(rows, passing)
    const left: number[] = []
    each(env, rows, (inner, row) => {
      if (truthy(passes(inner))) left.push(row)
    })
    return Int32Array.from(left)
  }
  return { ...source, list }
}

const relatedTable: RowsFunction = ([node], scope) => {
  const table = needTable(node, scope)
  const list = (env: Env): Int32Array => scope.model.visible.rowsOf(table, scope.transition(env))
  return { table, column: null, lifts: null, list }
}

// ---- order ----

/** Whether an argument asks for an ascending order; undefined when it isn't there. */
export function ascending(node: DaxNode | undefined, scope: Scope, isAscending: (value: DaxValue) => boolean) {
  if (!node) return undefined
  const word = node.k === 'tab' ? node.name.toUpperCase() : ''
  if (word === 'ASC' || word === 'DESC') return () => word === 'ASC'
  const step = scope.value(node)
  return (env: Env) => isAscending(step(env))
}
export const notZero = (value: DaxValue): boolean => cmp(value, 0) !== 0

/** Places in a list in the order of its values; equal ones stay as they are. */
export function sorted(list: readonly DaxValue[], isAscending: boolean): number[] {
  const sign = isAscending ? 1 : -1
  return Array.from(list.keys()).sort((a, b) => sign * cmp(list[a]!, list[b]!) || a - b)
}

const top: RowsFunction = ([n, node, expression, order], scope) => {
  const count = scope.value(n!)
  const source = scope.rows(node!)
  const by = scope.inside(source).value(expression!)
  const isAscending = ascending(order, scope, notZero)
  const list = (env: Env): Int32Array => {
    const rows = source.list(env)
    const keys = valuesOf(env, rows, by)
    const places = sorted(keys, isAscending?.(env) ?? false)
    let end = Math.min(places.length, Math.max(0, Math.floor(Number(count(env) ?? 0))))
    while (end > 0 && end < places.length && cmp(keys[places[end]!]!, keys[places[end - 1]!]!) === 0) end++
    return Int32Array.from(places.slice(0, end), place => rows[place]!)
  }
  return { ...source, list }
}

// ---- dates ----

export const intervalOf = (node: DaxNode | undefined): string =>
  node?.k === 'tab' || node?.k === 'ref'
    ? node.name.toLowerCase()
    : node?.k === 'str'
      ? node.v.trim().toLowerCase()
      : ''

/** Functions whose last argument is a word such as MONTH. */
const WITH_INTERVAL = new Set(['DATEADD', 'PARALLELPERIOD'])

const datesOf: RowsFunction = ([first, ...others], scope, fn) => {
  if (first?.k !== 'col') throw new DaxError(`${fn} needs a date column, like Calendar[Date].`)
  const column = scope.column(first)
  const hasInterval = WITH_INTERVAL.has(fn)
  const args = (hasInterval ? others.slice(0, 1) : others).map(node => scope.value(node))
  const interval = (hasInterval && intervalOf(others[1])) || 'day'
  const list = (env: Env): Int32Array => {
    const { dates, items } = column
    const isVisible = new Uint8Array(items.values.length)
    for (const code of valuesIn(column, scope.model.visible.rowsOf(column.table, env.filter))) isVisible[code] = 1
    const places = Int32Array.from(dates.codes.keys()).filter(place => isVisible[dates.codes[place]!] === 1)
    if (places.length === 0) return places
    const period = { dates, visible: places, args: args.map(arg => arg(env)), interval }
    return PERIODS[fn]!.places(period).map(place => dates.codes[place]!)
  }
  return { table: column.table, column, lifts: parts => liftDates(parts, column), list }
}

/** The first or the last value, or the first or last for which an expression isn't blank. */
const outermost: RowsFunction = ([first, expression], scope, fn) => {
  if (first?.k !== 'col') throw new DaxError(`${fn} needs a column, like Calendar[Date].`)
  const column = scope.column(first)
  const source = valuesOfColumn(scope, column, false)
  const step = expression && scope.inside(source).value(expression)
  const list = (env: Env): Int32Array => {
    const codes = source.list(env).filter(code => code !== 0)
    const items = column.items.values
    const ordered = codes.sort((a, b) => cmp(items[a]!, items[b]!))
    if (fn.startsWith('LAST')) ordered.reverse()
    let found = -1
    if (!step) found = ordered[0] ?? -1
    else for (let i = 0; i < ordered.length && found < 0; i++) if (hasValue(env, ordered[i]!, step)) found = ordered[i]!
    return found < 0 ? new Int32Array(0) : Int32Array.of(found)
  }
  return { ...source, list }
}
function hasValue(env: Env, row: number, step: Step): boolean {
  let has = false
  each(env, Int32Array.of(row), inner => {
    has = !isBlank(step(inner))
  })
  return has
}

// ---- all of them ----

interface RowsRow {
  min: number
  max: number
  rows: RowsFunction
}
const row = (min: number, max: number, rows: RowsFunction): RowsRow => ({ min, max, rows })

const calculated: RowsFunction = ([node, ...filters], scope) => {
  const source = scope.outside().rows(node!)
  const change = scope.model.filters(filters, scope)
  return { ...source, list: env => source.list(outside(change(env), env.vars)) }
}

const ROWS: { readonly [name: string]: RowsRow } = {
  FILTER: row(2, 2, filtered),
  ALL: row(0, Infinity, all),
  REMOVEFILTERS: row(0, Infinity, all),
  ALLSELECTED: row(0, Infinity, all),
  VALUES: row(1, 1, values),
  DISTINCT: row(1, 1, values),
  RELATEDTABLE: row(1, 1, relatedTable),
  CALCULATETABLE: row(1, Infinity, calculated),
  TOPN: row(3, 4, top),
  FIRSTDATE: row(1, 1, outermost),
  LASTDATE: row(1, 1, outermost),
  FIRSTNONBLANK: row(1, 2, outermost),
  LASTNONBLANK: row(1, 2, outermost),
  ...Object.fromEntries(Object.entries(PERIODS).map(([name, { min, max }]) => [name, row(min, max, datesOf)])),
}

export const givesRows = (fn: string): boolean => Object.hasOwn(ROWS, fn)

function calledRows({ fn, args }: CallNode, scope: Scope): Rows {
  const found = ROWS[fn]!
  checkCount(fn, args.length, found.min, found.max)
  return found.rows(args, scope, fn)
}

/** The rows that a part of a formula stands for. Throws when it stands for something else. */
export function compileRows(node: DaxNode, scope: Scope): Rows {
  if (node.k === 'col') return valuesOfColumn(scope, scope.column(node), false)
  if (node.k === 'call' && givesRows(node.fn)) return calledRows(node, scope)
  return rowsOfTable(scope, needTable(node, scope))
}

/** Functions that give rows but may stand for their only value. */
const SINGLE = new Set([
  'ALL',
  'REMOVEFILTERS',
  'ALLSELECTED',
  'FILTER',
  'VALUES',
  'DISTINCT',
  'RELATEDTABLE',
  'CALCULATETABLE',
  'TOPN',
])
/** Functions whose only value may be missing. */
const OUTERMOST = new Set(['FIRSTDATE', 'LASTDATE', 'FIRSTNONBLANK', 'LASTNONBLANK'])

/** The only value of a function that gives rows; null when it never stands for one. */
export function singleValue(node: CallNode, scope: Scope): Step | null {
  const { fn } = node
  const mayBeNone = OUTERMOST.has(fn)
  if (!SINGLE.has(fn) && !mayBeNone) return null
  const { column, list } = calledRows(node, scope)
  return env => {
    const found = column ? list(env) : null
    if (column && found?.length === 1) return column.items.values[found[0]!]!
    if (mayBeNone) return null
    const advice = 'Wrap it in COUNTROWS, SUMX or another function that takes a table.'
    throw new DaxError(`${fn} gives a table, not a single value. ${advice}`)
  }
}

/** The rows as a filter on top of others. */
export function narrowTo(parts: FilterParts, { table, column, together }: Rows, list: Int32Array): void {
  if (together) {
    const wanted = new Set(Array.from(list, row => codesOf(together, row)))
    const rows = table.rows.filter(row => wanted.has(codesOf(together, row)))
    narrowRows(parts, table, Choice.of(table.size + 1, rows))
    return
  }
  const choice = (count: number): Choice => Choice.of(count, list.slice().sort())
  if (column) narrow(parts, column, choice(column.items.values.length))
  else narrowRows(parts, table, choice(table.size + 1))
}
