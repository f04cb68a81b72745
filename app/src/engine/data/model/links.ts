// How the tables of the model belong together. A relationship becomes a list: for each row of the many side the row of
// the one side, which is the blank row behind the last one where nothing matches.

import { Groups } from './groups.ts'
import type { DaxValue } from './model-values.ts'
import { joinKey } from './model-values.ts'
import type { Column, ModelTable } from './table.ts'

export class Relation {
  readonly from: Column
  readonly to: Column
  private joined: Groups | null = null

  constructor(from: Column, to: Column) {
    this.from = from
    this.to = to
  }
  /** The rows of the many side by those of the one side. */
  get groups(): Groups {
    return (this.joined ??= this.join())
  }
  private join(): Groups {
    const { values, table } = this.to
    const rowOf = new Map<DaxValue, number>()
    values.forEach((value, row) => {
      const key = joinKey(value)
      if (!rowOf.has(key)) rowOf.set(key, row)
    })
    const { groups, values: items } = this.from.items
    const rows = Int32Array.from(items, value => rowOf.get(joinKey(value)) ?? table.size)
    return new Groups(
      groups.codes.map(code => rows[code]!),
      table.size + 1,
    )
  }
  joins(a: ModelTable, b: ModelTable): boolean {
    const [from, to] = [this.from.table, this.to.table]
    return (from === a && to === b) || (from === b && to === a)
  }
}

/** A relationship that can't be followed any more, for a column of it is gone. */
export interface LostRelation {
  readonly from: ModelTable
  readonly to: ModelTable
  /** The column, with its table. */
  readonly column: string
}

let linksCount = 0

/** The relationships that are active together. */
export class Links {
  readonly id: number = ++linksCount
  readonly active: readonly Relation[]
  /** Those that would be active. */
  readonly lost: readonly LostRelation[]
  private readonly reached = new Map<ModelTable, ReadonlySet<ModelTable>>()
  private readonly others = new Map<Relation, Links>()
  private readonly rows = new Map<string, Int32Array | null>()

  constructor(active: readonly Relation[], lost: readonly LostRelation[]) {
    this.active = active
    this.lost = lost
  }

  from(table: ModelTable): Relation[] {
    return this.active.filter(({ from }) => from.table === table)
  }
  into(table: ModelTable): Relation[] {
    return this.active.filter(({ to }) => to.table === table)
  }
  /** A table and the tables whose filters reach it: its look-up tables, theirs, and so on. */
  reach(table: ModelTable): ReadonlySet<ModelTable> {
    let reached = this.reached.get(table)
    if (!reached) {
      const all = new Set([table])
      for (const next of all) for (const { to } of this.from(next)) all.add(to.table)
      this.reached.set(table, (reached = all))
    }
    return reached
  }

  /** The relationships from a table to one that it looks up; the first way that is found, null when there is none. */
  path(from: ModelTable, to: ModelTable, seen = new Set([from])): Relation[] | null {
    if (from === to) return []
    for (const relation of this.from(from)) {
      const { table } = relation.to
      if (seen.has(table)) continue
      seen.add(table)
      const rest = this.path(table, to, seen)
      if (rest) return [relation, ...rest]
    }
    return null
  }
  /**
   * For each row of a table the row of another that it belongs to, the blank one included; null when there is no way
   * between them.
   */
  related(from: ModelTable, to: ModelTable): Int32Array | null {
    const key = `${from.name}|${to.name}`
    let rows = this.rows.get(key)
    if (rows === undefined) {
      const path = this.path(from, to)
      rows = !path ? null : path.slice(1).reduce((all, { groups }) => follow(all, groups), first(from, path[0]))
      this.rows.set(key, rows)
    }
    return rows
  }

  /** The same with another relationship in place of those between its two tables. */
  using(relation: Relation): Links {
    if (this.active.includes(relation)) return this
    let links = this.others.get(relation)
    if (!links) {
      const { from, to } = relation
      const active = [...this.active.filter(other => !other.joins(from.table, to.table)), relation]
      const lost = this.lost.filter(other => !relation.joins(other.from, other.to))
      this.others.set(relation, (links = new Links(active, lost)))
    }
    return links
  }
}

const first = (table: ModelTable, relation: Relation | undefined): Int32Array =>
  relation ? relation.groups.codes : table.all.list
/** Rows that have no match in between have none behind it either. */
const follow = (rows: Int32Array, { codes, count }: Groups): Int32Array => rows.map(row => codes[row] ?? count - 1)
