// Databases, read by a process that ends with its answer, with the window that asked, or when nothing
// comes any more.
import { fork } from 'node:child_process'
import { fileURLToPath } from 'node:url'
import type { Failure, SqliteReply, SqliteTablesReply } from '../../bridge.ts'
import type { Order, Report } from './sqlite-reader.ts'

/** Rows below the header of a full sheet. */
const MAX_ROWS = 1_048_575

/** How long a database may go without giving a row. */
const PATIENCE = 120_000

/** How long a full answer waits to learn whether there is more. */
const MORE_LIMIT = 1000

const READER = fileURLToPath(new URL('./sqlite-reader.ts', import.meta.url))

/** Visible tables and views, tables first. */
const TABLES = `SELECT name, type FROM sqlite_schema
  WHERE type IN ('table', 'view') AND name NOT LIKE 'sqlite\\_%' ESCAPE '\\' ORDER BY type, name`

/** Rows, or a sentence for the user, or what the database itself says. */
type Answer = SqliteReply | Failure | { refused: string }

/** Names a person can tell apart in any letter case: later uses of a name are numbered. */
export function uniqueNames(names: string[]): string[] {
  const used = new Set<string>()
  const counts = new Map<string, number>()
  return names.map(name => {
    const key = name.toLowerCase()
    let unique = name
    let count = counts.get(key) ?? 0
    while (used.has(unique.toLowerCase())) unique = `${name}.${++count}`
    counts.set(key, count)
    used.add(unique.toLowerCase())
    return unique
  })
}

/** Reads rows with a statement until the signal ends it. */
function read(order: Order, signal: AbortSignal, patience = PATIENCE): Promise<Answer> {
  const reader = fork(READER, [], { execArgv: [], serialization: 'advanced', stdio: 'ignore' })
  const stop = () => reader.kill('SIGKILL')
  return new Promise<Answer>(resolve => {
    const found: SqliteReply = { columns: [], rows: [] }
    const late = () => resolve({ error: `The database took too long to answer (${patience / 1000} seconds).` })
    let timer = setTimeout(late, patience)
    const wait = (limit: number, then: () => void) => {
      clearTimeout(timer)
      timer = setTimeout(then, limit)
    }
    reader.on('message', (report: Report) => {
      wait(patience, late)
      if ('columns' in report) found.columns = uniqueNames(report.columns)
      else if ('rows' in report) for (const row of report.rows) found.rows.push(row)
      else if ('full' in report) wait(MORE_LIMIT, () => resolve({ ...found, cut: true }))
      else if ('cut' in report) resolve(report.cut ? { ...found, cut: true } : found)
      else resolve(report)
    })
    reader.once('error', ({ message }) => resolve({ error: message }))
    reader.once('disconnect', () => {
      clearTimeout(timer)
      resolve({ error: 'The database could not be read to its end.' })
    })
    signal.addEventListener('abort', stop)
    reader.send(order)
  }).finally(() => {
    signal.removeEventListener('abort', stop)
    stop()
  })
}

/** Runs a statement that only reads. Without a limit it gives as many rows as a sheet can hold. */
export async function runSqlite(
  { path, sql = '', limit }: { path: string; sql?: string; limit?: number },
  signal: AbortSignal,
  patience?: number,
): Promise<SqliteReply | Failure> {
  const answer = await read({ path, sql, limit: Math.min(limit || MAX_ROWS, MAX_ROWS) }, signal, patience)
  return 'refused' in answer ? { error: `The database answered: ${answer.refused}` } : answer
}

/** Lists the tables and views of a database. */
export async function sqliteTables(path: string, signal: AbortSignal): Promise<SqliteTablesReply | Failure> {
  const answer = await read({ path, sql: TABLES, limit: MAX_ROWS }, signal)
  if ('refused' in answer) return { error: answer.refused }
  if ('error' in answer) return answer
  return { tables: answer.rows.map(([name, type]) => ({ name: String(name), view: type === 'view' })) }
}
