// How queries name each other, and which table each has filled.
import { isSameName } from '../../core/index.ts'
import type { Query, QueryStep } from '../../workbook/query-records.ts'
import type { TableAt } from '../../workbook/table-operations.ts'
import type { Workbook } from '../../workbook/workbook.ts'

export function usedByStep(step: QueryStep): string[] {
  if (step.type === 'append') return step.queries ?? []
  return step.type === 'join' ? [step.query] : []
}

/** The names of the queries that a query uses, each once. */
export function queryUses({ source, steps }: Pick<Query, 'source' | 'steps'>): string[] {
  const first = source.kind === 'query' && source.query ? [source.query] : []
  return [...new Set([...first, ...steps.flatMap(usedByStep)])]
}

/** Has all queries of a list follow another's new name. */
export function renameQueryRefs(queries: readonly Query[], oldName: string, newName: string): void {
  for (const { source, steps } of queries) {
    if (source.kind === 'query' && source.query === oldName) source.query = newName
    for (const step of steps) {
      if (step.type === 'append') step.queries = step.queries.map(name => (name === oldName ? newName : name))
      else if (step.type === 'join' && step.query === oldName) step.query = newName
    }
  }
}

const LONGEST_NAME = 80

export const hasQuery = ({ queries }: Workbook, name: string, except?: Query['id']): boolean =>
  queries.some(query => query.id !== except && isSameName(query.name, name))

/** A name for a new query that no other has. */
export function newQueryName(wb: Workbook, base?: string): string {
  const name =
    (base || 'Query')
      .replace(/[\\/:*?"<>|[\]]+/g, ' ')
      .replace(/\s+/g, ' ')
      .trim()
      .slice(0, LONGEST_NAME) || 'Query'
  let free = name
  for (let n = 2; hasQuery(wb, free); n++) free = `${name} (${n})`
  return free
}

/** The base with the first number that gives a new name. */
export function numberedName(wb: Workbook, base: string): string {
  let n = 1
  while (hasQuery(wb, base + n)) n++
  return base + n
}

/** The table that a query has filled, while it exists. */
export function loadedTable(wb: Workbook, { load }: Pick<Query, 'load'>): TableAt | null {
  return load?.to === 'table' && load.table !== undefined ? wb.getTable(load.table) : null
}

/** The query that fills a table. */
export const queryOfTable = ({ queries }: Workbook, table: string): Query | null =>
  queries.find(({ load }) => load?.to === 'table' && load.table?.toLowerCase() === table.toLowerCase()) ?? null
