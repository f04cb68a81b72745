// Arithmetic over all rows at once. A formula such as Sales[Price] * Sales[Units] needs no function call for each of a
// million rows when its columns hold nothing but numbers: then it is a few loops over lists of numbers.
import { emptySum, include } from '../../functions/stats/sums.ts'
import { AGGREGATES, type AggregateName, TOTALS } from './aggregates.ts'
import { compareNumbers, isBlank } from './model-values.ts'
import type { DaxNode } from './parse.ts'
import type { Env, Scope } from './scope.ts'
import type { Column, ModelTable } from './table.ts'

/** A number for each row. Blanks are 0 here and marked with 1 among the blanks. */
export interface Numbers {
  readonly values: Float64Array
  readonly blanks: Uint8Array | null
  /** 0 when one number stands for all rows, else 1. */
  readonly step: 0 | 1
}

/** Works a formula out for some rows; null when it meets something else than numbers. */
export type Vector = (env: Env, rows: Int32Array) => Numbers | null
/** Tells for some rows, with 1 or 0, whether a condition holds. */
export type Mask = (env: Env, rows: Int32Array) => Uint8Array | null

const list = (values: Float64Array, blanks: Uint8Array | null): Numbers => ({ values, blanks, step: 1 })
const single = (value: number | null): Numbers => ({
  values: Float64Array.of(value ?? 0),
  blanks: value === null ? Uint8Array.of(1) : null,
  step: 0,
})

/** The numbers of a column, or null when it holds texts or booleans. */
export function numbersIn(column: readonly unknown[]): Numbers | null {
  const values = new Float64Array(column.length)
  let blanks: Uint8Array | null = null
  for (let i = 0; i < column.length; i++) {
    const value = column[i]
    if (typeof value === 'number') values[i] = value
    else if (value === null || value === '') (blanks ??= new Uint8Array(column.length))[i] = 1
    else return null
  }
  return list(values, blanks)
}

/** The numbers of some rows; the blank row behind the last one counts as blank. */
function taken({ values, blanks }: Numbers, rows: Int32Array): Numbers {
  const found = new Float64Array(rows.length)
  let gaps: Uint8Array | null = null
  for (let i = 0; i < rows.length; i++) {
    const row = rows[i]!
    if (row >= values.length || blanks?.[row] === 1) (gaps ??= new Uint8Array(rows.length))[i] = 1
    else found[i] = values[row]!
  }
  return list(found, gaps)
}

// ---- arithmetic ----

type Loop = (x: Float64Array, i: number, y: Float64Array, j: number, out: Float64Array) => void
/** Each operator has a loop of its own, which the engine below can make fast. `i` and `j` are steps. */
const LOOPS: { readonly [op: string]: Loop } = {
  '+': (x, i, y, j, out) => {
    for (let k = 0; k < out.length; k++) out[k] = x[k * i]! + y[k * j]!
  },
  '-': (x, i, y, j, out) => {
    for (let k = 0; k < out.length; k++) out[k] = x[k * i]! - y[k * j]!
  },
  '*': (x, i, y, j, out) => {
    for (let k = 0; k < out.length; k++) out[k] = x[k * i]! * y[k * j]!
  },
  '/': (x, i, y, j, out) => {
    for (let k = 0; k < out.length; k++) out[k] = x[k * i]! / (y[k * j]! + 0)
  },
}

/** Products are blank where one side is, other results where both are. */
function blanksOf(op: string, a: Numbers, b: Numbers, count: number): Uint8Array | null {
  const needsBoth = op !== '*'
  if (needsBoth ? !a.blanks || !b.blanks : !a.blanks && !b.blanks) return null
  const blanks = new Uint8Array(count)
  for (let k = 0; k < count; k++) {
    const isFirst = a.blanks?.[k * a.step] === 1
    const isSecond = b.blanks?.[k * b.step] === 1
    blanks[k] = (needsBoth ? isFirst && isSecond : isFirst || isSecond) ? 1 : 0
  }
  return blanks
}

function combined(op: string, a: Vector, b: Vector): Vector {
  const loop = LOOPS[op]!
  return (env, rows) => {
    const x = a(env, rows)
    const y = x && b(env, rows)
    if (!x || !y) return null
    const out = new Float64Array(rows.length)
    loop(x.values, x.step, y.values, y.step, out)
    return list(out, blanksOf(op, x, y, rows.length))
  }
}

// ---- what a formula is made of ----

/** The innermost table that is gone through row by row. */
const currentTable = ({ entries }: Scope): ModelTable | null => {
  const last = entries.at(-1)
  return last && !last.column && !last.together ? last.table : null
}

const ofColumn =
  (column: Column): Vector =>
  (_, rows) => {
    const { numbers, table } = column
    return numbers && (rows === table.rows ? numbers : taken(numbers, rows))
  }

function ofRelated(from: ModelTable, column: Column): Vector {
  return ({ filter }, rows) => {
    const related = filter.links.related(from, column.table)
    const { numbers } = column
    return related && numbers && taken(numbers, rows === from.rows ? related : rows.map(row => related[row]!))
  }
}

/** Something that is the same for every row: a variable, or the sum of a column under the filters. */
function ofAll(node: DaxNode, scope: Scope): Vector | null {
  const isSum = node.k === 'call' && Object.hasOwn(AGGREGATES, node.fn) && node.args[0]?.k === 'col'
  const isVariable = (node.k === 'tab' || node.k === 'ref') && scope.vars.includes(node.name.toLowerCase())
  if (!isVariable && !(isSum && node.args.length === 1)) return null
  const value = scope.value(node)
  return env => {
    const found = value(env)
    return typeof found === 'number' || isBlank(found) ? single(typeof found === 'number' ? found : null) : null
  }
}

/** What works a formula out for many rows of the scope's innermost table; null when it needs more than arithmetic. */
export function vectorOf(node: DaxNode, scope: Scope): Vector | null {
  const table = currentTable(scope)
  if (!table) return null
  const { model } = scope
  if (node.k === 'num') return () => single(node.v)
  if (node.k === 'col' && model.table(node.t) === table) {
    const column = table.column(node.c)
    return column ? ofColumn(column) : null
  }
  if (node.k === 'ref' && !scope.vars.includes(node.name.toLowerCase()) && !model.measure(node.name)) {
    const column = table.column(node.name)
    return column ? ofColumn(column) : null
  }
  if (node.k === 'call' && node.fn === 'RELATED' && node.args.length === 1 && node.args[0]!.k === 'col') {
    const { t, c } = node.args[0]!
    const column = model.table(t)?.column(c)
    return column && column.table !== table ? ofRelated(table, column) : null
  }
  if (node.k === 'bin' && Object.hasOwn(LOOPS, node.op)) {
    const a = vectorOf(node.a, scope)
    const b = a && vectorOf(node.b, scope)
    return a && b && combined(node.op, a, b)
  }
  return ofAll(node, scope)
}

// ---- conditions ----

/** Whether an operator holds for a smaller, an equal and a larger number. */
const TESTS: { readonly [op: string]: readonly [smaller: 0 | 1, equal: 0 | 1, larger: 0 | 1] } = {
  '=': [0, 1, 0],
  '<>': [1, 0, 1],
  '<': [1, 0, 0],
  '>': [0, 0, 1],
  '<=': [1, 1, 0],
  '>=': [0, 1, 1],
}

/** The same for a condition: comparisons of numbers, joined by && and ||. */
export function maskOf(node: DaxNode, scope: Scope): Mask | null {
  if (node.k !== 'bin') return null
  const { op } = node
  if (op === '&&' || op === '||') {
    const a = maskOf(node.a, scope)
    const b = a && maskOf(node.b, scope)
    if (!a || !b) return null
    return (env, rows) => {
      const x = a(env, rows)
      const y = x && b(env, rows)
      if (!x || !y) return null
      return op === '&&' ? x.map((one, i) => one & y[i]!) : x.map((one, i) => one | y[i]!)
    }
  }
  if (!Object.hasOwn(TESTS, op)) return null
  const [smaller, equal, larger] = TESTS[op]!
  const a = vectorOf(node.a, scope)
  const b = a && vectorOf(node.b, scope)
  if (!a || !b) return null
  return (env, rows) => {
    const x = a(env, rows)
    const y = x && b(env, rows)
    if (!x || !y) return null
    const mask = new Uint8Array(rows.length)
    for (let k = 0; k < mask.length; k++) {
      const order = compareNumbers(x.values[k * x.step]!, y.values[k * y.step]!)
      // What is no number differs from all.
      mask[k] = order < 0 ? smaller : order > 0 ? larger : order === 0 ? equal : smaller & larger
    }
    return mask
  }
}

/** The rows that a mask marks. */
export function marked(rows: Int32Array, mask: Uint8Array): Int32Array {
  const found = new Int32Array(rows.length)
  let count = 0
  for (let i = 0; i < rows.length; i++) if (mask[i] === 1) found[count++] = rows[i]!
  return found.slice(0, count)
}

// ---- sums ----

/** Aggregates that don't need each value. */
const QUICK: { readonly [name in AggregateName]?: (typeof TOTALS)[keyof typeof TOTALS] } = TOTALS

/** Sums numbers up in their order; undefined when this aggregate needs each value. */
export function totalOf(name: AggregateName, { values, blanks, step }: Numbers, count: number) {
  const total = QUICK[name]
  if (!total) return undefined
  const sum = emptySum()
  let found = count
  for (let i = 0; i < count; i++) include(sum, values[i * step]!)
  if (blanks) for (let i = 0; i < count; i++) found -= blanks[i * step]!
  return total(sum, found)
}

/** The same for some rows of a column. */
export function totalAt(name: AggregateName, { values, blanks }: Numbers, rows: Int32Array) {
  const total = QUICK[name]
  if (!total) return undefined
  const sum = emptySum()
  let found = rows.length
  for (let i = 0; i < rows.length; i++) include(sum, values[rows[i]!]!)
  if (blanks) for (let i = 0; i < rows.length; i++) found -= blanks[rows[i]!]!
  return total(sum, found)
}
