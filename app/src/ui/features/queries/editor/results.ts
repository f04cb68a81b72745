// What a query gives after each of its steps. Sources, other queries and the results of steps are remembered until
// the user refreshes them, so that going from step to step reads nothing again.

import { pause } from '../../../../engine/core/platform.ts'
import { messageOf } from '../../../../engine/core/texts.ts'
import {
  otherFrom,
  type Pause,
  paced,
  type Query,
  type QueryEnv,
  type QueryRunResult,
  type QueryTable,
  type RunCache,
  runQuery,
  Stopped,
  sourceTable,
  stepWork,
  usedByStep,
} from '../../../../engine/data/query/index.ts'
import type { Workbook } from '../../../../engine/index.ts'

export interface View {
  table: QueryTable | null
  error: string | null
  /** The step that failed, -1 for the source; `table` is then what that step got. */
  errStep: number | null
}

interface Kept {
  input: QueryTable
  /** The step's parameters as text. */
  step: string
  output: QueryTable
}

/** Results of steps are remembered up to this many cells; of longer tables only those around the selected step. */
const MOST_CELLS = 12_000_000

const cellsOf = ({ cols, rows }: QueryTable): number => cols.length * rows.length

export class Results {
  private readonly wb: Workbook
  private readonly env: QueryEnv
  private source: { key: string; read: Promise<QueryTable> } | null = null
  private others: RunCache = new Map()
  private kept: (Kept | undefined)[] = []

  constructor(wb: Workbook, env: QueryEnv) {
    this.wb = wb
    this.env = env
  }

  /** Has everything read again when it is next needed. What is being read is given up. */
  forget(): void {
    this.source = null
    this.others = new Map()
    this.kept = []
  }

  /** The query's table after its first `count` steps. Fails only with what `rest`, called during long work, throws. */
  async after(query: Query, count: number, rest: Pause): Promise<View> {
    // The query may change while this waits.
    const steps = query.steps.slice(0, count)
    let table: QueryTable
    try {
      table = await this.read(query)
      await rest()
    } catch (failure) {
      if (failure instanceof Stopped) throw failure
      return { table: null, error: messageOf(failure), errStep: -1 }
    }
    const others = new Map<string, QueryRunResult | null>()
    for (const name of new Set(steps.flatMap(usedByStep))) others.set(name, await this.resultOf(query, name))
    const context = { wb: this.wb, other: otherFrom(others) }
    for (const [i, { id: _, name, ...parameters }] of steps.entries()) {
      const step = JSON.stringify(parameters)
      const before = this.kept[i]
      if (before?.input === table && before.step === step) {
        table = before.output
        continue
      }
      try {
        const output = await paced(stepWork(table, steps[i]!, context), rest)
        this.kept[i] = { input: table, step, output }
        table = output
      } catch (failure) {
        if (failure instanceof Stopped) throw failure
        return { table, error: messageOf(failure), errStep: i }
      }
    }
    this.trim(count)
    return { table, error: null, errStep: null }
  }

  /** The result of another query as a step of this one gets it; null when there is none of that name. */
  async resultOf({ id, name: own }: Query, name: string): Promise<QueryRunResult | null> {
    const other = this.wb.queries.find(query => query.name === name && query.id !== id)
    if (!other) return null
    return runQuery(this.wb, other, { ...this.env, pause }, { cache: this.others, stack: [own] })
  }

  /** Reads the source once, however often it is asked for meanwhile. */
  private read(query: Query): Promise<QueryTable> {
    const key = JSON.stringify(query.source)
    if (this.source?.key === key) return this.source.read
    this.forget()
    const rest = async (): Promise<void> => {
      await pause()
      if (this.source !== source) throw new Stopped()
    }
    const read = Promise.resolve().then(() => sourceTable(this.wb, query, { ...this.env, pause: rest }))
    const source = { key, read }
    this.source = source
    read.catch(() => {})
    return read
  }

  private trim(count: number): void {
    const cells = this.kept.reduce((sum, kept) => sum + (kept ? cellsOf(kept.output) : 0), 0)
    if (cells > MOST_CELLS) this.kept = this.kept.map((kept, i) => (i >= count - 2 && i < count ? kept : undefined))
  }
}
