// Functions that look at tables, filters or current rows.
import { serialToDate } from '../../core/index.ts'
import { DaxError } from '../../workbook/model-record.ts'
import { AGGREGATES, type AggregateName, agg } from './aggregates.ts'
import { checkCount } from './arguments.ts'
import { currentValue, placeOf } from './compile.ts'
import { type Filter, lift } from './filter.ts'
import type { Links } from './links.ts'
import type { DaxValue } from './model-values.ts'
import { cmp, isBlank, num, txt } from './model-values.ts'
import { type CallNode, type ColNode, type DaxNode, walk } from './parse.ts'
import { LAZY, PLAIN } from './plain-functions.ts'
import { ascending, distinct, givesRows, intervalOf, notZero, singleValue, sorted } from './rows.ts'
import { changed, type Env, type Language, outside, Scope, type Step, valuesOf } from './scope.ts'
import type { Column } from './table.ts'
import { totalAt, totalOf, vectorOf } from './vectors.ts'

interface ModelFunction {
  min: number
  max: number
  step(args: readonly DaxNode[], scope: Scope, fn: string): Step
}
const row = (min: number, max: number, step: ModelFunction['step']): ModelFunction => ({ min, max, step })

/** The column that an argument is; `message` when it isn't one. */
function needColumn(node: DaxNode | undefined, scope: Scope, message: string): Column {
  if (node?.k !== 'col') throw new DaxError(message)
  return scope.column(node)
}

/** Keeps the last result: the next row mostly asks under the same filters. */
function perFilter(value: (filter: Filter) => DaxValue): Step {
  let last: Filter | null = null
  let result: DaxValue = null
  return ({ filter }) => {
    if (filter !== last) {
      result = value(filter)
      last = filter
    }
    return result
  }
}

// ---- sums and their like ----

/** The values of a column in the rows that a filter leaves. */
function visibleValues(model: Pick<Language, 'visible'>, column: Column, filter: Filter): readonly DaxValue[] {
  const { table, values } = column
  const rows = model.visible.rowsOf(table, filter)
  if (rows.length === table.size) return values
  const found = new Array<DaxValue>(rows.length)
  for (let i = 0; i < rows.length; i++) found[i] = values[rows[i]!]!
  return found
}

/** Sums up a column in the rows that a filter leaves. */
export function columnTotal(
  model: Pick<Language, 'visible'>,
  name: AggregateName,
  column: Column,
  filter: Filter,
): DaxValue {
  const { numbers, table } = column
  const rows = model.visible.rowsOf(table, filter)
  const isWhole = rows.length === table.size
  const total = numbers && (isWhole ? totalOf(name, numbers, table.size) : totalAt(name, numbers, rows))
  if (total !== null && total !== undefined) return total
  return agg(name, visibleValues(model, column, filter))
}

const ofColumn = (name: AggregateName): ModelFunction =>
  row(1, 1, ([node], scope) => {
    const column = needColumn(node, scope, `${name} needs a column, like ${name}(Sales[Amount]).`)
    if (name === 'DISTINCTCOUNT') return perFilter(filter => distinct(scope, column, filter, false).length || null)
    return perFilter(filter => columnTotal(scope.model, name, column, filter))
  })

/** MIN and MAX also take the smaller or larger of two values. */
const ofTwo = (name: 'MIN' | 'MAX'): ModelFunction => ({
  min: 1,
  max: 2,
  step(args, scope, fn) {
    if (args.length === 1) return ofColumn(name).step(args, scope, fn)
    const [a, b] = args.map(node => scope.value(node)) as [Step, Step]
    const sign = name === 'MIN' ? 1 : -1
    return env => {
      const [x, y] = [a(env), b(env)]
      if (isBlank(x) || isBlank(y)) return isBlank(x) ? y : x
      return cmp(x, y) * sign <= 0 ? x : y
    }
  },
})

/** Fewer rows are worked out one by one. */
const MANY = 100

const iterated = (name: AggregateName): ModelFunction =>
  row(2, 2, ([table, expression], scope) => {
    const source = scope.rows(table!)
    const inner = scope.inside(source)
    const step = inner.value(expression!)
    const vector = vectorOf(expression!, inner)
    return env => {
      const rows = source.list(env)
      const numbers = rows.length >= MANY ? vector?.(env, rows) : null
      const total = numbers ? totalOf(name, numbers, rows.length) : undefined
      return total === undefined ? agg(name, valuesOf(env, rows, step)) : total
    }
  })

const ITERATORS: readonly (readonly [fn: string, name: AggregateName])[] = [
  ['SUMX', 'SUM'],
  ['AVERAGEX', 'AVERAGE'],
  ['MINX', 'MIN'],
  ['MAXX', 'MAX'],
  ['COUNTX', 'COUNT'],
  ['COUNTAX', 'COUNTA'],
  ['PRODUCTX', 'PRODUCT'],
  ['MEDIANX', 'MEDIAN'],
]

const joined = row(2, 5, ([table, expression, separator, orderBy, order], scope) => {
  const source = scope.rows(table!)
  const inner = scope.inside(source)
  const step = inner.value(expression!)
  const between = separator && scope.value(separator)
  const by = orderBy && inner.value(orderBy)
  const isAscending = ascending(order, scope, notZero)
  return env => {
    const list = source.list(env)
    const texts = valuesOf(env, list, step)
    const places = by ? sorted(valuesOf(env, list, by), isAscending?.(env) ?? true) : [...texts.keys()]
    const shown = places.map(place => texts[place]!).filter(value => !isBlank(value))
    return shown.map(txt).join(between ? txt(between(env)) : '')
  }
})

/** Whether a formula sees nothing but filters: measures, and what is made of them. */
function isOfMeasures(node: DaxNode, { model, vars }: Scope): boolean {
  let isIt = true
  walk(node, ({ k, ...part }) => {
    const name = 'name' in part ? part.name : ''
    if (k === 'col' || k === 'tab' || k === 'var') isIt = false
    if (k === 'ref' && (!model.measure(name) || vars.includes(name.toLowerCase()))) isIt = false
    if (k === 'call' && 'fn' in part && !Object.hasOwn(PLAIN, part.fn) && !Object.hasOwn(LAZY, part.fn)) isIt = false
  })
  return isIt
}

/** Values by which others are ranked are kept for this many filters. */
const MOST_RANKINGS = 50

const isSameList = (a: Int32Array, b: Int32Array): boolean =>
  a === b || (a.length === b.length && a.every((row, i) => row === b[i]))

/**
 * The results of a formula for all rows of a table, in ascending order. Pivot tables and calculated columns ask for
 * them in each of their rows, which doesn't count where only measures are ranked: they are worked out once for all.
 */
function rankedValues(table: DaxNode, expression: DaxNode, scope: Scope): (env: Env) => readonly DaxValue[] {
  const source = scope.rows(table)
  const entry = new Scope(scope.model, [], scope.vars).inside(source).value(expression)
  const find = ({ vars }: Env, filter: Filter, rows: Int32Array): DaxValue[] => {
    const values = valuesOf(outside(filter, vars), rows, entry).filter(value => !isBlank(value))
    return sorted(values, true).map(place => values[place]!)
  }
  if (!isOfMeasures(expression, scope)) return env => find(env, env.filter, source.list(env))
  const known = new Map<string, { rows: Int32Array; values: readonly DaxValue[] }>()
  return env => {
    const rows = source.list(env)
    const parts = env.filter.parts()
    const columns = source.column ? [source.column] : source.together
    if (columns) for (const column of columns) parts.columns.delete(column)
    else lift(parts, source.table)
    const filter = changed(env.filter, parts)
    const key = `${filter.key}/${rows.length}/${rows[0]}`
    let ranking = known.get(key)
    if (!ranking || !isSameList(ranking.rows, rows)) {
      if (known.size >= MOST_RANKINGS) known.clear()
      known.set(key, (ranking = { rows, values: find(env, filter, rows) }))
    }
    return ranking.values
  }
}

/** How many values of an ascending list come before all that a test holds for. */
function countBefore(values: readonly DaxValue[], test: (value: DaxValue) => boolean): number {
  let [low, high] = [0, values.length]
  while (low < high) {
    const middle = (low + high) >> 1
    if (test(values[middle]!)) high = middle
    else low = middle + 1
  }
  return low
}

const ranked = row(2, 5, ([table, expression, value, order, ties], scope) => {
  const valuesFor = rankedValues(table!, expression!, scope)
  const wanted = scope.value(value ?? expression!)
  const isAscending = ascending(order, scope, given => cmp(given, 1) === 0)
  const isDense = (ties?.k === 'tab' || ties?.k === 'str') && intervalOf(ties) === 'dense'
  return env => {
    const own = wanted(env)
    if (isBlank(own)) return null
    const values = valuesFor(env)
    const better = isAscending?.(env)
      ? values.slice(
          0,
          countBefore(values, other => cmp(other, own) >= 0),
        )
      : values.slice(countBefore(values, other => cmp(other, own) > 0))
    if (!isDense) return better.length + 1
    return 1 + better.filter((other, i) => i === 0 || cmp(other, better[i - 1]!) !== 0).length
  }
})

// ---- filters ----

const calculated = row(1, Infinity, ([expression, ...filters], scope) => {
  const step = scope.outside().value(expression!)
  const change = scope.model.filters(filters, scope)
  return env => step(outside(change(env), env.vars))
})

/** A total from the start of the year, quarter or month. Only years may end on another day. */
const toDate = (dates: string, mayEnd: boolean): ModelFunction =>
  row(2, Infinity, ([expression, column, ...others], scope, fn) => {
    const ends = others.filter(node => node.k === 'str')
    if (ends.length > (mayEnd ? 1 : 0)) checkCount(fn, 3, 0, 2)
    const period: DaxNode = { k: 'call', fn: dates, args: [column!, ...ends] }
    const filters = others.filter(node => node.k !== 'str')
    return calculated.step([expression!, period, ...filters], scope, fn)
  })

/** The only visible value of a column, or what stands for several. */
function onlyValue(fn: string, [node]: readonly DaxNode[], scope: Scope) {
  const column = needColumn(node, scope, `${fn} needs a column.`)
  return (env: Env): { value: DaxValue } | null => {
    const codes = distinct(scope, column, env.filter, true)
    return codes.length === 1 ? { value: column.items.values[codes[0]!]! } : null
  }
}

const selected = row(1, 2, (args, scope, fn) => {
  const only = onlyValue(fn, args, scope)
  const otherwise = args[1] && scope.value(args[1])
  return env => {
    const found = only(env)
    return found ? found.value : otherwise ? otherwise(env) : null
  }
})
const hasOne = row(1, 1, (args, scope, fn) => {
  const only = onlyValue(fn, args, scope)
  return env => only(env) !== null
})
const isFiltered = row(1, 1, ([node], scope) => {
  if (node?.k === 'col') {
    const column = scope.column(node)
    return ({ filter }) => filter.columns.has(column)
  }
  const { table } = scope.rows(node!)
  return ({ filter }) => filter.isOn(table)
})

// ---- look-ups ----

const related = row(1, 1, ([node], scope) => {
  const column = needColumn(node, scope, 'RELATED needs a column, like RELATED(Customers[Town]).')
  const { table } = column
  const { entries } = scope
  const own = placeOf(scope, column)
  const places = entries.flatMap((entry, i) => (entry.column || entry.together ? [] : [i])).reverse()
  const name = `${(node as ColNode).t}[${(node as ColNode).c}]`
  const message = `The column '${name}' either doesn't exist or doesn't have a relationship to any table available in the current context.`
  if (own >= 0 && own === places[0]) return currentValue(column, own, false)
  let links: Links | null = null
  let found: { place: number; rows: Int32Array } | undefined
  const find = ({ filter }: Env): typeof found => {
    for (const place of places) {
      const rows = place === own ? table.all.list : filter.links.related(entries[place]!.table, table)
      if (rows) return { place, rows }
    }
    return undefined
  }
  return env => {
    if (env.filter.links !== links) {
      found = find(env)
      links = env.filter.links
    }
    if (!found) throw new DaxError(message)
    return column.values[found.rows[env.at[found.place]!]!] ?? null
  }
})

const lookedUp = row(3, Infinity, ([result, ...others], scope) => {
  const column = needColumn(result, scope, 'LOOKUPVALUE needs a column, like LOOKUPVALUE(Customers[Town], ...).')
  const { table } = column
  const pairs = others.slice(0, others.length - (others.length % 2))
  const tests = pairs.flatMap((node, i) => {
    if (i % 2 === 1) return []
    if (node.k !== 'col') throw new DaxError('LOOKUPVALUE needs a column before each value that it looks for.')
    return [{ column: table.column(node.c) ?? null, value: scope.value(pairs[i + 1]!) }]
  })
  const otherwise = others.length % 2 === 1 ? scope.value(others.at(-1)!) : null
  return env => {
    const wanted = tests.map(({ value }) => value(env))
    const found = new Set<DaxValue>()
    for (const row of rowsWith(tests[0]!.column, wanted[0]!) ?? table.rows) {
      if (tests.every((test, i) => cmp(test.column?.values[row] ?? null, wanted[i]!) === 0)) {
        found.add(column.values[row] ?? null)
      }
    }
    if (found.size > 1) throw new DaxError('LOOKUPVALUE found more than one different value.')
    if (found.size === 0) return otherwise ? otherwise(env) : null
    return [...found][0]!
  }
})
/** The rows that hold a value as it is; null when others may equal it, too. */
function rowsWith(column: Column | null, value: DaxValue): Int32Array | null {
  const code = column?.items.codeOf(value)
  return !column || !code || value === 0 || value === false ? null : column.items.groups.rowsOf(code)
}

// ---- differences of dates ----

const monthsTo = (date: number): number => serialToDate(date).y * 12 + serialToDate(date).m - 1
/** What is counted from one date to another, by how the word begins. */
const COUNTED: readonly (readonly [begins: string, count: (date: number) => number])[] = [
  ['day', Math.floor],
  ['month', monthsTo],
  ['quarter', date => Math.floor(monthsTo(date) / 3)],
  ['year', date => serialToDate(date).y],
]
const dateDifference = row(3, 3, ([from, to, interval], scope) => {
  const word = intervalOf(interval)
  const counted = COUNTED.find(([begins]) => word.startsWith(begins))?.[1]
  if (!counted && !word.startsWith('week')) throw new DaxError('DATEDIFF: unknown interval.')
  const [first, last] = [scope.value(from!), scope.value(to!)]
  return env => {
    const [a, b] = [first(env), last(env)]
    if (isBlank(a) || isBlank(b)) return null
    if (counted) return counted(num(b)) - counted(num(a))
    return Math.floor((Math.floor(num(b)) - Math.floor(num(a))) / 7)
  }
})

// ---- all of them ----

const FUNCTIONS: { readonly [name: string]: ModelFunction } = {
  ...Object.fromEntries(Object.keys(AGGREGATES).map(name => [name, ofColumn(name as AggregateName)] as const)),
  MIN: ofTwo('MIN'),
  MAX: ofTwo('MAX'),
  ...Object.fromEntries(ITERATORS.map(([fn, name]) => [fn, iterated(name)])),
  CONCATENATEX: joined,
  RANKX: ranked,
  COUNTROWS: row(1, 1, ([table], scope) => {
    const source = scope.rows(table!)
    return env => source.list(env).length || null
  }),
  CALCULATE: calculated,
  TOTALYTD: toDate('DATESYTD', true),
  TOTALQTD: toDate('DATESQTD', false),
  TOTALMTD: toDate('DATESMTD', false),
  HASONEVALUE: hasOne,
  SELECTEDVALUE: selected,
  ISFILTERED: isFiltered,
  RELATED: related,
  LOOKUPVALUE: lookedUp,
  DATEDIFF: dateDifference,
}

/** Filter arguments of CALCULATE that stand for nothing by themselves. */
const ONLY_FILTERS = new Set(['ALLEXCEPT', 'KEEPFILTERS', 'USERELATIONSHIP'])

/** Whether formulas may use a function. */
export const isFunction = (fn: string): boolean =>
  [FUNCTIONS, PLAIN, LAZY].some(table => Object.hasOwn(table, fn)) || givesRows(fn) || ONLY_FILTERS.has(fn)

/** What works out a function call. */
export function compileCall(node: CallNode, scope: Scope): Step {
  const { fn, args } = node
  if (Object.hasOwn(PLAIN, fn)) {
    const { min, max, value } = PLAIN[fn]!
    checkCount(fn, args.length, min, max)
    const steps = args.map(arg => scope.value(arg))
    const [a, b] = steps
    if (steps.length === 1) return env => value(a!(env))
    if (steps.length === 2) return env => value(a!(env), b!(env))
    return env => value(...steps.map(step => step(env)))
  }
  if (Object.hasOwn(LAZY, fn)) {
    const { min, max, step } = LAZY[fn]!
    checkCount(fn, args.length, min, max)
    return step(...args.map(arg => scope.value(arg)))
  }
  if (Object.hasOwn(FUNCTIONS, fn)) {
    const { min, max, step } = FUNCTIONS[fn]!
    checkCount(fn, args.length, min, max)
    return step(args, scope, fn)
  }
  const single = givesRows(fn) ? singleValue(node, scope) : null
  if (!single) throw new DaxError(`The function ${fn} isn't supported by Quintabel's Data Model yet.`)
  return single
}
