// Turns the tree of a formula into functions that work it out. What is wrong with a part only shows when that part is
// needed: IF may never come to it.

import { DaxError } from '../../workbook/model-record.ts'
import type { DaxValue } from './model-values.ts'
import { cmp, isBlank, num, truthy, txt } from './model-values.ts'
import type { ColNode, DaxNode } from './parse.ts'
import { type Env, holds, type Scope, type Step } from './scope.ts'
import type { Column } from './table.ts'

const notSingle = ({ t, c }: ColNode): DaxError =>
  new DaxError(
    `A single value for column '${c}' in table '${t}' cannot be determined. This can happen when a measure refers to a column without an aggregation such as SUM, MIN, MAX or COUNT.`,
  )

/** The current value of a column: of the row at some place of the scope, or the value itself. */
export function currentValue(column: Column, place: number, isValue: boolean): Step {
  let values: readonly DaxValue[] | null = null
  return env => {
    values ??= isValue ? column.items.values : column.values
    // Behind the last row there is the blank one.
    return values[env.at[place]!] ?? null
  }
}

/** The innermost place of a scope whose current row or value has a column. */
export function placeOf({ entries }: Scope, column: Column): number {
  return entries.findLastIndex(entry => holds(entry, column))
}

function columnValue(node: ColNode, scope: Scope): Step {
  const { model, entries } = scope
  const table = model.table(node.t)
  const column = table?.column(node.c)
  if (table && !column && model.measure(node.c)) return measureValue(node.c, scope)
  if (!table) throw notSingle(node)
  if (!column) throw new DaxError(`The column '${node.t}[${node.c}]' was not found.`, true)
  const place = placeOf(scope, column)
  if (place >= 0) return currentValue(column, place, entries[place]!.column !== null)
  const isRelated = ({ filter }: Env): boolean =>
    entries.some(entry => !entry.column && entry.table !== table && filter.links.path(entry.table, table) !== null)
  return env => {
    if (!isRelated(env)) throw notSingle(node)
    const name = `${node.t}[${node.c}]`
    throw new DaxError(`The column '${name}' is in a related table. Use RELATED(${name}) to get its value.`)
  }
}

function measureValue(name: string, scope: Scope): Step {
  const { model } = scope
  const measure = model.measure(name)!
  return env => model.measureIn(measure, scope.transition(env))
}

function variable(name: string, { vars }: Scope): Step | null {
  const place = vars.lastIndexOf(name.toLowerCase())
  return place < 0 ? null : env => env.vars[place]!
}

/** A name in brackets: a variable, a measure, or a column of the current row. */
function named(name: string, scope: Scope): Step {
  const found = variable(name, scope)
  if (found) return found
  if (scope.model.measure(name)) return measureValue(name, scope)
  for (let i = scope.entries.length - 1; i >= 0; i--) {
    const entry = scope.entries[i]!
    const held = entry.table.column(name)
    if (held && holds(entry, held)) return currentValue(held, i, entry.column !== null)
  }
  const message = `The column or measure [${name}] was not found, or it is used where there is no current row.`
  throw new DaxError(message, true)
}

// ---- operators ----

type Operator = (a: DaxValue, b: DaxValue) => DaxValue

/** An operator of numbers. Where both are numbers, as in most rows, nothing else is looked at. */
const arithmetic =
  (ofNumbers: (a: number, b: number) => number, isBlankFor: (a: DaxValue, b: DaxValue) => boolean) =>
  (a: Step, b: Step): Step =>
  env => {
    const x = a(env)
    const y = b(env)
    if (typeof x === 'number' && typeof y === 'number') return ofNumbers(x, y)
    return isBlankFor(x, y) ? null : ofNumbers(num(x), num(y))
  }
const both = (a: DaxValue, b: DaxValue): boolean => isBlank(a) && isBlank(b)
const either = (a: DaxValue, b: DaxValue): boolean => isBlank(a) || isBlank(b)
const worked =
  (operator: Operator) =>
  (a: Step, b: Step): Step =>
  env =>
    operator(a(env), b(env))
const compared = (test: (order: number) => boolean) => worked((a, b) => test(cmp(a, b)))

const OPERATORS: { readonly [op: string]: (a: Step, b: Step) => Step } = {
  '&&': (a, b) => env => truthy(a(env)) && truthy(b(env)),
  '||': (a, b) => env => truthy(a(env)) || truthy(b(env)),
  '&': worked((a, b) => txt(a) + txt(b)),
  '+': arithmetic((a, b) => a + b, both),
  '-': arithmetic((a, b) => a - b, both),
  '*': arithmetic((a, b) => a * b, either),
  // A divisor of -0 is 0 like any other.
  '/': arithmetic((a, b) => a / (b + 0), both),
  '^': arithmetic(
    (a, b) => a ** b,
    () => false,
  ),
  '=': compared(order => order === 0),
  '==': worked((a, b) => (either(a, b) ? both(a, b) : cmp(a, b) === 0)),
  '<>': compared(order => order !== 0),
  '<': compared(order => order < 0),
  '>': compared(order => order > 0),
  '<=': compared(order => order <= 0),
  '>=': compared(order => order >= 0),
}

function variables({ defs, body }: DaxNode & { k: 'var' }, scope: Scope): Step {
  let inner = scope
  const steps = defs.map(([name, node]) => {
    const step = inner.value(node)
    inner = inner.withVar(name)
    return step
  })
  const result = inner.value(body)
  return env => {
    const vars = [...env.vars]
    const own = { ...env, vars }
    for (const step of steps) vars.push(step(own))
    return result(own)
  }
}

/** The function for a part of a formula; `call` turns function calls into theirs. */
export function compile(
  node: DaxNode,
  scope: Scope,
  call: (node: DaxNode & { k: 'call' }, scope: Scope) => Step,
): Step {
  switch (node.k) {
    case 'num':
    case 'str':
      return () => node.v
    case 'neg': {
      const a = scope.value(node.a)
      return env => 0 - num(a(env))
    }
    case 'not': {
      const a = scope.value(node.a)
      return env => !truthy(a(env))
    }
    case 'var':
      return variables(node, scope)
    case 'col':
      return columnValue(node, scope)
    case 'ref':
      return named(node.name, scope)
    case 'tab': {
      const found = variable(node.name, scope)
      if (found) return found
      const advice = 'Wrap it in a function like COUNTROWS.'
      throw new DaxError(`A table name (${node.name}) can't be used as a single value. ${advice}`)
    }
    case 'in': {
      const a = scope.value(node.a)
      const list = node.list.map(item => scope.value(item))
      return env => {
        const value = a(env)
        return list.some(item => cmp(value, item(env)) === 0)
      }
    }
    case 'bin':
      return OPERATORS[node.op]!(scope.value(node.a), scope.value(node.b))
    case 'call':
      return call(node, scope)
  }
}
