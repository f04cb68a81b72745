// What a formula can see where one of its parts stands. Trees become functions once; those find the current rows and
// the variables by their places, so a table of a million rows costs no look-up of names.

import { DaxError, type Measure } from '../../workbook/model-record.ts'
import { Filter, type FilterParts, lift, narrowRows, type VisibleRows } from './filter.ts'
import { Choice } from './groups.ts'
import type { Relation } from './links.ts'
import type { DaxValue } from './model-values.ts'
import type { ColNode, DaxNode } from './parse.ts'
import type { Column, ModelTable } from './table.ts'

/** Where a formula is worked out. */
export interface Env {
  readonly filter: Filter
  /** For each entry of the scope its current row, or the number of its current value. */
  readonly at: Int32Array
  readonly vars: readonly DaxValue[]
}
/** A part of a formula, ready to be worked out again and again. */
export type Step = (env: Env) => DaxValue

/** Rows of a table, or different values of one of its columns. */
export interface Rows {
  readonly table: ModelTable
  /** Set for values; these go by their numbers among the column's items. */
  readonly column: Column | null
  /** Set for what some columns hold together; a row stands for all that are alike in them. */
  readonly together?: readonly Column[] | undefined
  /** What it lifts as a filter because its rows come from all rows, whatever filters them; null when they don't. */
  readonly lifts: ((parts: FilterParts, env: Env) => void) | null
  list(env: Env): Int32Array
}

/** A table that is gone through row by row, or a column value by value. */
export interface Entry {
  readonly table: ModelTable
  readonly column: Column | null
  readonly together?: readonly Column[] | undefined
  /** The filters hold its current row already. */
  readonly isFilter: boolean
}

/** What formulas need of the model. */
export interface Language {
  readonly visible: VisibleRows
  readonly relations: readonly Relation[]
  table(name: string): ModelTable | null
  measure(name: string): Measure | null
  measureIn(measure: Measure, filter: Filter): DaxValue
  value(node: DaxNode, scope: Scope): Step
  rows(node: DaxNode, scope: Scope): Rows
  /** The filters that arguments of CALCULATE make of those around it. */
  filters(args: readonly DaxNode[], scope: Scope): (env: Env) => Filter
}

const NO_ROWS = new Int32Array(0)

export class Scope {
  readonly model: Language
  readonly entries: readonly Entry[]
  /** Names in lower case. */
  readonly vars: readonly string[]

  constructor(model: Language, entries: readonly Entry[] = [], vars: readonly string[] = []) {
    this.model = model
    this.entries = entries
    this.vars = vars
  }
  value(node: DaxNode): Step {
    return this.model.value(node, this)
  }
  rows(node: DaxNode): Rows {
    return this.model.rows(node, this)
  }

  /** The scope of what is worked out for each row of a table, or for each value. */
  inside({ table, column, together }: Pick<Rows, 'table' | 'column' | 'together'>): Scope {
    return new Scope(this.model, [...this.entries, { table, column, together, isFilter: false }], this.vars)
  }
  /** Without any current row. */
  outside(): Scope {
    return new Scope(this.model, [], this.vars)
  }
  /** The current rows can be read but are filters already. */
  filtered(): Scope {
    const entries = this.entries.map(entry => ({ ...entry, isFilter: true }))
    return new Scope(this.model, entries, this.vars)
  }
  withVar(name: string): Scope {
    return new Scope(this.model, this.entries, [...this.vars, name.toLowerCase()])
  }

  // ---- names ----

  table(name: string): ModelTable {
    const table = this.model.table(name)
    if (!table) throw new DaxError(`The table '${name}' is not in the Data Model.`)
    return table
  }
  column({ t, c }: Pick<ColNode, 't' | 'c'>): Column {
    const column = this.table(t).column(c)
    if (!column) throw new DaxError(`The column '${t}[${c}]' was not found.`, true)
    return column
  }

  /** Has the current rows filter what they can reach; gives the filters as they are when there are none. */
  transition({ filter, at }: Env): Filter {
    const { entries } = this
    if (entries.every(({ isFilter }) => isFilter)) return filter
    const parts = filter.parts()
    entries.forEach(({ table, column, together, isFilter }, i) => {
      if (isFilter) return
      const current = at[i]!
      if (column) parts.columns.set(column, column.only(current))
      else if (together)
        for (const each of together) parts.columns.set(each, each.only(each.items.groups.codes[current]!))
      else {
        lift(parts, table)
        narrowRows(parts, table, Choice.one(table.size + 1, current))
      }
    })
    return changed(filter, parts)
  }
}

/** Whether a column can be read at an entry. */
export const holds = ({ table, column, together }: Entry, wanted: Column): boolean =>
  column ? column === wanted : together ? together.includes(wanted) : table === wanted.table

/** A filter with other parts in the same pivot table. */
export const changed = (filter: Filter, parts: FilterParts): Filter => new Filter(parts, filter.selected)

/** A place without current rows. */
export const outside = (filter: Filter, vars: readonly DaxValue[] = []): Env => ({ filter, at: NO_ROWS, vars })

/** Works a part out for each row. The part must belong to the scope `inside` these rows. */
export function each(env: Env, list: Int32Array, visit: (inner: Env, row: number) => void): void {
  const depth = env.at.length
  const at = new Int32Array(depth + 1)
  at.set(env.at)
  const inner: Env = { filter: env.filter, at, vars: env.vars }
  for (let i = 0; i < list.length; i++) {
    at[depth] = list[i]!
    visit(inner, list[i]!)
  }
}
export function valuesOf(env: Env, list: Int32Array, step: Step): DaxValue[] {
  const values = new Array<DaxValue>(list.length)
  let i = 0
  each(env, list, inner => {
    values[i++] = step(inner)
  })
  return values
}
