// What queries need of the world around them. The engine reads no files and knows no network: the caller of a query
// brings these along.
import type { CellValue } from '../../types.ts'
import type { QueryStep, QueryTable } from '../../workbook/query-records.ts'
import type { Workbook } from '../../workbook/workbook.ts'

/** A sentence for the user in place of an answer. */
export interface Failure {
  error: string
}
export interface WebAnswer {
  bytes: Uint8Array
  contentType: string
  /** The address after redirects. */
  url: string
}
export interface DatabaseAnswer {
  columns: string[]
  rows: CellValue[][]
}

/** Called when work may pause; resolves when it goes on, and throws to end it. */
export type Pause = () => Promise<void>

export interface QueryEnv {
  /** Long work pauses with it every 40 milliseconds; without it, all is done at a stretch. */
  pause?: Pause
  /** Throws a `QueryError` when the file can't be read; `readWorkbook` does so, too. */
  readBytes(path: string): Promise<Uint8Array>
  readWorkbook(path: string): Promise<Workbook>
  fetchUrl(url: string): Promise<WebAnswer | Failure>
  sqlite(path: string, sql: string): Promise<DatabaseAnswer | Failure>
}

/** What steps reach beside their table. */
export interface StepContext {
  /** Formulas of custom columns read it. */
  wb: Workbook
  /** The result of another query by its exact name; null when there is none. Throws when that query has an error. */
  other(name: string): QueryTable | null
  /** Is told how a step is to be kept, with what the data have told of their columns by now. */
  learn?(step: QueryStep): void
}

/**
 * Work that can pause: it yields after every few thousand rows, so that the window still answers and the user can stop
 * it. `finish` does it at a stretch, `paced` with pauses.
 */
export type Work<T> = Generator<void, T, void>

/** The result of work, at once. */
export function finish<T>(work: Work<T>): T {
  for (;;) {
    const { done, value } = work.next()
    if (done) return value
  }
}

/** Milliseconds of work between two pauses. */
const AT_ONCE = 40

/** The result of work that pauses every 40 milliseconds, or never. */
export async function paced<T>(work: Work<T>, pause: Pause | undefined): Promise<T> {
  if (!pause) return finish(work)
  let began = Date.now()
  for (;;) {
    const { done, value } = work.next()
    if (done) return value
    if (Date.now() - began < AT_ONCE) continue
    await pause()
    began = Date.now()
  }
}
