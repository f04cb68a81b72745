// Reads one SQLite database in a process of its own: a statement may take forever, and only a process can
// be ended while the database is busy. Gets one order, sends the rows in portions and then what ends them.
import { accessSync, constants } from 'node:fs'
import type { DatabaseSync, SQLOutputValue, StatementSync } from 'node:sqlite'
import { friendly } from './failures.ts'

export type Cell = string | number | null

export interface Order {
  path: string
  sql: string
  limit: number
}

/** What the reader sends, in this order; the last three end it. */
export type Report =
  | { columns: string[] }
  | { rows: Cell[][] }
  /** As many rows as were wanted: what follows says whether there are more. */
  | { full: true }
  | { cut: boolean }
  /** A sentence for the user. */
  | { error: string }
  /** What the database itself says. */
  | { refused: string }

/** Rows and characters that are sent at once: whichever is reached first. */
const PORTION = 5000
const PORTION_TEXT = 2 ** 24
/** Characters that all rows may have together: more would end the program, or the page that gets them. */
const MOST_TEXT = 2 ** 28

const NO_COLUMNS = 'The SQL statement gives no columns. Use a SELECT statement.'
const TOO_MUCH =
  'This database gives more data than a query can read. Use a SELECT statement with fewer columns or a condition (WHERE).'
const READS_ONLY = 'Quintabel only reads databases: the SQL statement tried to change it.'

const send = (report: Report) => new Promise<void>(resolve => process.send?.(report, () => resolve()))

const messageOf = (failure: unknown): string => (failure instanceof Error ? failure.message : String(failure))

/** A value as a cell can hold it. Whole numbers that a cell would round come as text. */
function cellOf(value: SQLOutputValue | undefined): Cell {
  if (typeof value === 'bigint') return Number.isSafeInteger(Number(value)) ? Number(value) : String(value)
  if (value instanceof Uint8Array) return '(binary data)'
  return value ?? null
}

/** About how many characters a row takes on its way. */
const lengthOf = (row: readonly Cell[]): number =>
  row.reduce((sum: number, cell) => sum + (typeof cell === 'string' ? cell.length : 4), 0)

async function openDatabase(path: string): Promise<DatabaseSync> {
  const sqlite = await import('node:sqlite').catch(() => null)
  if (!sqlite) throw new Error("This version of Quintabel can't read SQLite databases.")
  try {
    accessSync(path)
  } catch (failure) {
    throw new Error(friendly(failure, 'the database'))
  }
  try {
    accessSync(path, constants.R_OK)
    return new sqlite.DatabaseSync(path, { readOnly: true })
  } catch (failure) {
    throw new Error(`This file could not be opened as a SQLite database. ${friendly(failure, 'the database')}`)
  }
}

/** Prepares a statement, and tells whether running it would change the database. */
async function prepare(database: DatabaseSync, sql: string): Promise<{ statement: StatementSync; changes: boolean }> {
  const { constants: codes } = await import('node:sqlite')
  const changing = new Set([codes.SQLITE_INSERT, codes.SQLITE_UPDATE, codes.SQLITE_DELETE, codes.SQLITE_ALTER_TABLE])
  let changes = false
  database.setAuthorizer(action => {
    changes ||= changing.has(action)
    return codes.SQLITE_OK
  })
  return { statement: database.prepare(sql), changes }
}

async function sendRows(database: DatabaseSync, sql: string, limit: number): Promise<Report> {
  if (sql.trim() === '') return { error: NO_COLUMNS }
  const { statement, changes } = await prepare(database, sql)
  const columns = statement.columns().map(({ name }, i) => name || `Column${i + 1}`)
  if (columns.length === 0) return { error: changes ? READS_ONLY : NO_COLUMNS }
  await send({ columns })

  statement.setReadBigInts(true)
  statement.setReturnArrays(true)
  let portion: Cell[][] = []
  let count = 0
  let text = 0
  let sent = 0
  for (const row of statement.iterate()) {
    if (count === limit) return { cut: true }
    const cells = Object.values(row).map(cellOf)
    text += lengthOf(cells)
    if (text > MOST_TEXT) return { error: TOO_MUCH }
    portion.push(cells)
    count++
    if (portion.length === PORTION || text - sent > PORTION_TEXT || count === limit) {
      await send({ rows: portion })
      portion = []
      sent = text
    }
    if (count === limit) await send({ full: true })
  }
  await send({ rows: portion })
  return { cut: false }
}

async function answer({ path, sql, limit }: Order): Promise<Report> {
  let database: DatabaseSync
  try {
    database = await openDatabase(path)
  } catch (failure) {
    return { error: messageOf(failure) }
  }
  try {
    return await sendRows(database, sql, limit)
  } catch (failure) {
    const message = messageOf(failure)
    if (/not a database/i.test(message)) return { error: 'This file is not a SQLite database.' }
    return /readonly/i.test(message) ? { error: READS_ONLY } : { refused: message }
  } finally {
    database.close()
  }
}

process.once('message', async (order: Order) => {
  await send(await answer(order))
  process.disconnect?.()
})
