import assert from 'node:assert/strict'
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { DatabaseSync } from 'node:sqlite'
import { after, test } from 'node:test'
import { runSqlite, sqliteTables, uniqueNames } from './sqlite.ts'

const folder = mkdtempSync(join(tmpdir(), 'quintabel-sqlite-'))
after(() => rmSync(folder, { recursive: true }))
const path = join(folder, 'shop.db')
const database = new DatabaseSync(path)
database.exec(`
  CREATE TABLE sales (id INTEGER PRIMARY KEY AUTOINCREMENT, a, A2);
  INSERT INTO sales (a, A2) VALUES (1.5, 'x'), (NULL, x'0102'), (9007199254740993, -5);
  CREATE TABLE sqliteData (x); CREATE TABLE Äpfel (x); CREATE VIEW big AS SELECT * FROM sales;`)
database.close()

const staying = new AbortController().signal
const run = (sql: string, limit?: number) => runSqlite({ path, sql, limit }, staying)
const ENDLESS = 'WITH RECURSIVE n(x) AS (SELECT 1 UNION ALL SELECT x + 1 FROM n) SELECT'

test('rows come with exact numbers and names that differ', async () => {
  assert.deepEqual(await run('SELECT id, a, a AS A, A2, 1 AS "" FROM sales'), {
    columns: ['id', 'a', 'A.1', 'A2', 'Column5'],
    rows: [
      [1, 1.5, 1.5, 'x', 1],
      [2, null, null, '(binary data)', 1],
      [3, '9007199254740993', '9007199254740993', -5, 1],
    ],
  })
  assert.deepEqual(uniqueNames(['a', 'A', 'a', 'a.1', 'constructor']), ['a', 'A.1', 'a.2', 'a.1.1', 'constructor'])
})

test('an answer says when there are more rows than wanted', async () => {
  const sizes = async (sql: string, limit?: number) => {
    const answer = await run(sql, limit)
    return 'rows' in answer ? [answer.rows.length, answer.cut] : answer
  }
  assert.deepEqual(await sizes('SELECT * FROM sales', 2), [2, true])
  assert.deepEqual(await sizes('SELECT * FROM sales', 3), [3, undefined])
  assert.deepEqual(await sizes(`${ENDLESS} x FROM n`), [1_048_575, true])
  // Looking for the sixth row would take forever.
  assert.deepEqual(await sizes(`${ENDLESS} x FROM n WHERE x < 6`, 5), [5, true])
})

test('more text than the program can hold is refused', async () => {
  const error =
    'This database gives more data than a query can read. Use a SELECT statement with fewer columns or a condition (WHERE).'
  assert.deepEqual(await run(`${ENDLESS} printf('%.*c', 20000000, 'x') FROM n`), { error })
})

test('a statement that never answers is ended, by time or with its window', async () => {
  const endless = { path, sql: `${ENDLESS} count(*) FROM n` }
  const late = { error: 'The database took too long to answer (0.5 seconds).' }
  assert.deepEqual(await runSqlite(endless, staying, 500), late)
  const window = new AbortController()
  setTimeout(() => window.abort(), 200)
  assert.deepEqual(await runSqlite(endless, window.signal), { error: 'The database could not be read to its end.' })
})

test('nothing changes a database', async () => {
  const before = readFileSync(path)
  const refused = { error: 'Quintabel only reads databases: the SQL statement tried to change it.' }
  const none = { error: 'The SQL statement gives no columns. Use a SELECT statement.' }
  const cases: [string, object][] = [
    ['INSERT INTO sales (a) VALUES (1)', refused],
    ['INSERT INTO sales (a) VALUES (1) RETURNING id', refused],
    ['DROP TABLE sales', refused],
    [`VACUUM INTO '${join(folder, 'copy.db')}'`, none],
    [`ATTACH '${join(folder, 'other.db')}' AS other`, none],
    ['', none],
    ['SELECT none FROM sales', { error: 'The database answered: no such column: none' }],
  ]
  for (const [sql, answer] of cases) assert.deepEqual(await run(sql), answer, sql)
  assert.deepEqual(readFileSync(path), before)
})

test('tables and views are listed; what is no database says so', async () => {
  const tables = ['sales', 'sqliteData', 'Äpfel'].map(name => ({ name, view: false }))
  assert.deepEqual(await sqliteTables(path, staying), { tables: [...tables, { name: 'big', view: true }] })

  const text = join(folder, 'notes.db')
  writeFileSync(text, 'These are only notes. '.repeat(100))
  assert.deepEqual(await sqliteTables(text, staying), { error: 'This file is not a SQLite database.' })
  const missing = "Quintabel couldn't find the database. It may have been moved, renamed or deleted."
  assert.deepEqual(await runSqlite({ path: join(folder, 'none.db') }, staying), { error: missing })
  const unopened = await sqliteTables(folder, staying)
  assert.match(JSON.stringify(unopened), /This file could not be opened as a SQLite database\. /)
})
