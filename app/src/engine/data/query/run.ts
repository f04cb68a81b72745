// Running queries: the source is read, the queries that steps name are run, and the steps are applied in order. One
// cache serves a whole refresh, so that a query that several others use runs once.
import { messageOf } from '../../core/texts.ts'
import {
  type Query,
  QueryError,
  type QuerySource,
  type QueryStep,
  type QueryTable,
} from '../../workbook/query-records.ts'
import type { Workbook } from '../../workbook/workbook.ts'
import { finish, paced, type QueryEnv, type StepContext, type Work } from './environment.ts'
import { isBlank, kindOf } from './query-values.ts'
import { queryUses, usedByStep } from './references.ts'
import { loadSource } from './sources/index.ts'
import { promote, typesStep } from './steps/columns.ts'
import { stepWork } from './steps/index.ts'

/** Where the data of a query come from, and what is done with them. */
export type Recipe = Pick<Query, 'source' | 'steps'>

/**
 * What a run gives: a table, or why there is none and at which step, -1 for the source. `recipe` is that of the query
 * with what the data have told by now; `keepRecipes` stores it.
 */
export type QueryRunResult =
  { table: QueryTable; error: null; recipe: Recipe } | { table: null; error: { step: number; message: string } }

/** Results of queries by their exact names. */
export type RunCache = Map<string, QueryRunResult>

export interface RunOptions {
  cache?: RunCache
  /** Names of the queries that are being run, outermost first. */
  stack?: readonly string[]
}

/** A source can be read before its query exists. */
export type SourceOnly = Pick<Query, 'source'> & Partial<Query>

const failed = (step: number, message: string): QueryRunResult => ({ table: null, error: { step, message } })

/** Ends runs without being taken for a failure of the source or a step: the person has had enough. */
export class Stopped extends Error {
  override name = 'Stopped'
}

const failedAt = (step: number, failure: unknown): QueryRunResult => {
  if (failure instanceof Stopped) throw failure
  return failed(step, messageOf(failure))
}

const namedQuery = (wb: Workbook, name: string): Query | undefined => wb.queries.find(query => query.name === name)

/** The table that a query begins with; fails with a sentence for the user. */
export async function sourceTable(
  wb: Workbook,
  query: SourceOnly,
  env: QueryEnv,
  { cache = new Map(), stack = [] }: RunOptions = {},
): Promise<QueryTable> {
  const { source, id, name = '' } = query
  if (source.kind !== 'query') return loadSource(source, wb, env)
  const other = namedQuery(wb, source.query)
  if (!other) throw new QueryError(`The query '${source.query}' wasn't found.`)
  if (other.id === id || other.name === name || stack.includes(other.name)) {
    throw new QueryError(`The query '${name}' can't use itself.`)
  }
  const { table, error } = await runQuery(wb, other, env, { cache, stack: [...stack, name] })
  if (error) throw new QueryError(`The query '${other.name}' has an error: ${error.message}`)
  return table
}

/** How steps reach other queries, given the results of these. */
export const otherFrom =
  (results: ReadonlyMap<string, QueryRunResult | null>): StepContext['other'] =>
  name => {
    const result = results.get(name)
    if (!result) return null
    if (result.error) throw new QueryError(`The query '${name}' has an error: ${result.error.message}`)
    return result.table
  }

/** Runs the queries that steps name, for `otherFrom`. */
async function othersOf(
  wb: Workbook,
  { name, steps }: Pick<Query, 'name' | 'steps'>,
  env: QueryEnv,
  { cache = new Map(), stack = [] }: RunOptions = {},
): Promise<Map<string, QueryRunResult | null>> {
  const results = new Map<string, QueryRunResult | null>()
  for (const used of new Set(steps.flatMap(usedByStep))) {
    const other = namedQuery(wb, used)
    results.set(used, other ? await runQuery(wb, other, env, { cache, stack: [...stack, name] }) : null)
  }
  return results
}

/** Runs a whole query. What goes wrong stands in the result; only `Stopped` is thrown. */
export async function runQuery(
  wb: Workbook,
  query: Query,
  env: QueryEnv,
  { cache = new Map(), stack = [] }: RunOptions = {},
): Promise<QueryRunResult> {
  const { name } = query
  if (stack.includes(name)) return failed(-1, `The query '${name}' uses itself (through ${stack.join(' > ')}).`)
  const known = cache.get(name)
  if (known) return known
  const result = await runAll(wb, query, env, { cache, stack })
  cache.set(name, result)
  return result
}

/** A source with what reading it has told of how it is written. */
export const withFound = (source: QuerySource, { found }: QueryTable): QuerySource =>
  found && (source.kind === 'text' || source.kind === 'web') ? { ...source, found } : source

async function runAll(wb: Workbook, query: Query, env: QueryEnv, options: RunOptions): Promise<QueryRunResult> {
  let table: QueryTable
  try {
    table = await sourceTable(wb, query, env, options)
  } catch (failure) {
    return failedAt(-1, failure)
  }
  const source = withFound(query.source, table)
  const steps = [...query.steps]
  const other = otherFrom(await othersOf(wb, query, env, options))
  for (const [i, step] of query.steps.entries()) {
    const learn = (now: QueryStep): void => void (steps[i] = now)
    try {
      table = await paced(stepWork(table, step, { wb, other, learn }), env.pause)
    } catch (failure) {
      return failedAt(i, failure)
    }
  }
  return { table, error: null, recipe: { source, steps } }
}

/** Stores what runs have told of the data of a query and of those that it uses, also through others. */
export function keepRecipes(wb: Workbook, query: Query, results: RunCache): void {
  const met = new Set([query])
  for (const one of met) {
    const result = results.get(one.name)
    if (result?.table) Object.assign(one, result.recipe)
    for (const name of queryUses(one)) {
      const other = namedQuery(wb, name)
      if (other) met.add(other)
    }
  }
}

// ---- the steps that a new query begins with ----

/** Whether the first row holds names of columns: words only, most of them there, none twice. */
export function looksLikeHeaders({ rows: [first = []] }: QueryTable): boolean {
  const words = first.filter(value => !isBlank(value))
  if (!words.every(value => kindOf(value) === 'text')) return false
  if (words.length < first.length) return words.length >= Math.max(1, Math.ceil(0.6 * first.length))
  return new Set(words.map(value => String(value).toLowerCase())).size === words.length
}

/** Headers and types for the table of a source that knows neither, as work that can pause. */
export function* autoWork(table: QueryTable, newId: () => string): Work<QueryStep[]> {
  const { typed, named, rows } = table
  if (typed) return []
  const steps: QueryStep[] = []
  let promoted = table
  if (!named && rows.length > 1 && looksLikeHeaders(table)) {
    steps.push({ id: newId(), type: 'promote' })
    promoted = promote(table)
  }
  const types = yield* typesStep(promoted, [...promoted.cols.keys()], newId)
  return types ? [...steps, types] : steps
}

export const autoSteps = (table: QueryTable, newId: () => string): QueryStep[] => finish(autoWork(table, newId))

const alone: StepContext['other'] = () => null

/** The table as a new query would show it; what previews of sources show. */
export function withAuto(table: QueryTable, wb: Workbook): QueryTable {
  let n = 0
  const steps = autoSteps(table, () => `p${n++}`)
  return steps.reduce((result, step) => finish(stepWork(result, step, { wb, other: alone })), table)
}
