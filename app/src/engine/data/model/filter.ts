// Filter contexts: what filters the tables of the model while a formula is worked out, and which rows it leaves.
// A context never changes. Two that filter the same way mostly have the same name, by which rows and results are kept.
import { DaxError } from '../../workbook/model-record.ts'
import { Choice, type Groups, type RowTest, rowsPassing } from './groups.ts'
import type { Links } from './links.ts'
import type { Column, ModelTable } from './table.ts'

/** What a filter is made of. To change one, work on a copy. */
export interface FilterParts {
  /** Items of columns that pass. */
  columns: Map<Column, Choice>
  /** Rows of tables that pass, of which the last is the blank one. */
  rows: Map<ModelTable, Choice>
  links: Links
}

export class Filter implements Readonly<FilterParts> {
  readonly columns: Map<Column, Choice>
  readonly rows: Map<ModelTable, Choice>
  readonly links: Links
  /** What the whole pivot table is filtered by; null outside of one. */
  readonly selected: Filter | null
  private name: string | null = null

  constructor({ columns, rows, links }: FilterParts, selected: Filter | null) {
    this.columns = columns
    this.rows = rows
    this.links = links
    this.selected = selected
  }
  parts(): FilterParts {
    return { columns: new Map(this.columns), rows: new Map(this.rows), links: this.links }
  }
  /** The name of all that it filters. */
  get key(): string {
    this.name ??= `${this.keyOf(() => true)}${this.selected && this.selected !== this ? `/${this.selected.key}` : ''}`
    return this.name
  }
  /** The name of what it does to some tables. */
  keyOf(counts: (table: ModelTable) => boolean): string {
    let key = String(this.links.id)
    for (const [column, { id }] of this.columns) if (counts(column.table)) key += `|${column.id}:${id}`
    for (const [table, { id }] of this.rows) if (counts(table)) key += `|${table.columns[0]?.id}r${id}`
    return key
  }
  /** Whether it filters a table itself or one whose filters reach it. */
  isOn(table: ModelTable): boolean {
    const reach = this.links.reach(table)
    for (const { table: filtered } of this.columns.keys()) if (reach.has(filtered)) return true
    for (const filtered of this.rows.keys()) if (reach.has(filtered)) return true
    return false
  }
}

/** Lets only some items of a column pass that passed before. */
export function narrow({ columns }: FilterParts, column: Column, choice: Choice): void {
  const before = columns.get(column)
  columns.set(column, before ? before.and(choice) : choice)
}
/** Lets only some rows pass that passed before. */
export function narrowRows({ rows }: FilterParts, table: ModelTable, choice: Choice): void {
  const before = rows.get(table)
  rows.set(table, before ? before.and(choice) : choice)
}
/** Drops all that filters a table by itself. */
export function lift({ columns, rows }: FilterParts, table: ModelTable): void {
  for (const column of columns.keys()) if (column.table === table) columns.delete(column)
  rows.delete(table)
}

/** Rows are kept for at most this many filters, and this many in all. */
const MOST_FILTERS = 100_000
const MOST_ROWS = 30_000_000

/** The rows that filters leave, kept until too many are known. */
export class VisibleRows {
  private readonly known = new Map<string, Choice>()
  private count = 0

  /** The rows of a table that pass, with the blank one behind the last row when blanks pass everywhere. */
  of(table: ModelTable, filter: Filter): Choice {
    return this.find(table, filter, [])
  }
  /** The same without the blank row. Fails where a filter would have to follow a relationship that has lost a column. */
  rowsOf(table: ModelTable, filter: Filter): Int32Array {
    const { links } = filter
    const lost = links.lost.find(({ from, to }) => links.reach(table).has(from) && filter.isOn(to))
    if (lost) throw new DaxError(`The column '${lost.column}' was not found.`, true)
    const choice = this.of(table, filter)
    if (choice === table.all) return table.rows
    const { list } = choice
    return list.at(-1) === table.size ? list.subarray(0, -1) : list
  }

  /**
   * Whether rows of other tables that match none here are visible. `waiting` are tables that are being asked already:
   * relationships may run in a circle.
   */
  hasStrays(table: ModelTable, filter: Filter, waiting: readonly ModelTable[] = []): boolean {
    if (!this.of(table, filter).has(table.size)) return false
    return filter.links.into(table).some(relation => {
      const { table: other } = relation.from
      if (waiting.includes(other)) return false
      const strays = relation.groups.rowsOf(table.size)
      if (strays.length > 0 && strays.some(row => this.of(other, filter).has(row))) return true
      return this.hasStrays(other, filter, [...waiting, table])
    })
  }

  private find(table: ModelTable, filter: Filter, waiting: readonly ModelTable[]): Choice {
    if (!filter.isOn(table)) return table.all
    const { links } = filter
    const reach = links.reach(table)
    const key = `${table.columns[0]?.id}/${filter.keyOf(other => reach.has(other))}`
    const known = this.known.get(key)
    if (known) return known
    const tests: RowTest[] = []
    let blankPasses = true
    const add = (groups: Groups | null, choice: Choice, blank: number): void => {
      if (choice.isAll) return
      tests.push({ groups, choice })
      blankPasses &&= choice.has(blank)
    }
    for (const [column, choice] of filter.columns) if (column.table === table) add(column.items.groups, choice, 0)
    const own = filter.rows.get(table)
    if (own) add(null, own, table.size)
    let isRound = false
    for (const relation of links.from(table)) {
      const { table: other } = relation.to
      if (!filter.isOn(other)) continue
      // A filter goes round a circle of relationships once at most.
      if (other === table || waiting.includes(other)) isRound = true
      else add(relation.groups, this.find(other, filter, [...waiting, table]), other.size)
    }
    const choice = tests.length === 0 ? table.all : withBlank(table, rowsPassing(table.size, tests), blankPasses)
    if (!isRound && waiting.every(other => !reach.has(other))) this.keep(key, choice)
    return choice
  }
  private keep(key: string, choice: Choice): void {
    if (this.known.size >= MOST_FILTERS || this.count > MOST_ROWS) {
      this.known.clear()
      this.count = 0
    }
    this.known.set(key, choice)
    this.count += choice.size
  }
}

function withBlank({ size }: ModelTable, rows: Int32Array, blankPasses: boolean): Choice {
  if (!blankPasses) return Choice.of(size + 1, rows)
  const all = new Int32Array(rows.length + 1)
  all.set(rows)
  all[rows.length] = size
  return Choice.of(size + 1, all)
}
