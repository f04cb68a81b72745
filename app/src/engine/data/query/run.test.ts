import assert from 'node:assert/strict'
import { test } from 'node:test'
import { Workbook } from '../../index.ts'
import type { NewStep, Query, QuerySource } from '../../workbook/query-records.ts'
import type { QueryEnv } from './environment.ts'
import { newQueryName, queryUses, renameQueryRefs } from './references.ts'
import { autoSteps, looksLikeHeaders, runQuery } from './run.ts'
import { parseCsv, rowsTable } from './sources/index.ts'

const typed = (...rows: string[][]): QuerySource => ({ kind: 'blank', cols: ['A', 'B'], rows })
const of = (query: string): QuerySource => ({ kind: 'query', query })
const query = (name: string, source: QuerySource, ...steps: NewStep[]): Query => ({
  id: name,
  name,
  source,
  steps: steps.map((step, i) => ({ id: `${i}`, ...step }) as Query['steps'][0]),
  load: null,
})
function book(...queries: Query[]): Workbook {
  const wb = new Workbook()
  wb.queries = queries
  return wb
}

/** Files by their paths, and how often they were read. */
function envWith(files: { [path: string]: string }): { env: QueryEnv; reads: string[] } {
  const reads: string[] = []
  const nothing = async (): Promise<{ error: string }> => ({ error: 'Nothing there.' })
  const env: QueryEnv = {
    async readBytes(path) {
      reads.push(path)
      return new TextEncoder().encode(files[path])
    },
    readWorkbook: async () => new Workbook(),
    fetchUrl: nothing,
    sqlite: nothing,
  }
  return { env, reads }
}

test('queries that use themselves say so', async () => {
  const cases: [queries: Query[], message: string][] = [
    [[query('A', of('A'))], "The query 'A' can't use itself."],
    [[query('A', of('B')), query('B', of('A'))], "The query 'B' has an error: The query 'B' can't use itself."],
    [
      [query('A', typed(), { type: 'append', queries: ['A'] })],
      "The query 'A' has an error: The query 'A' uses itself (through A).",
    ],
    [
      [
        query('A', typed(), { type: 'append', queries: ['B'] }),
        query('B', typed(), { type: 'append', queries: ['A'] }),
      ],
      "The query 'B' has an error: The query 'A' has an error: The query 'A' uses itself (through A > B).",
    ],
    [[query('A', of('C'))], "The query 'C' wasn't found."],
  ]
  for (const [queries, message] of cases) {
    const { error } = await runQuery(book(...queries), queries[0]!, envWith({}).env)
    assert.equal(error?.message, message)
  }
})

test('a refresh reads a file once, and tells at which step a query failed', async () => {
  const join: NewStep = { type: 'append', queries: ['File'] }
  const file = query('File', { kind: 'text', path: 'f.csv' }, { type: 'promote' })
  const first = query('First', typed(['1', '2']), join)
  const second = query('Second', of('File'), { type: 'keepTop', n: 1 }, { type: 'removeCols', cols: ['C'] }, join)
  const wb = book(file, first, second)
  const { env, reads } = envWith({ 'f.csv': 'A;C\n3;4' })
  const cache = new Map()
  const { table } = await runQuery(wb, first, env, { cache })
  assert.deepEqual(table?.rows, [
    ['1', '2', null],
    ['3', null, '4'],
  ])
  assert.equal((await runQuery(wb, second, env, { cache })).error, null)
  assert.deepEqual(reads, ['f.csv'])
  wb.queries[1]!.steps.push({ id: 'x', type: 'removeCols', cols: ['Gone'] })
  const { error } = await runQuery(wb, first, env)
  assert.deepEqual(error, { step: 1, message: "The column 'Gone' of the table wasn't found." })
})

test('new queries find headers and types by themselves', () => {
  const headers: [row: string, isHeader: boolean][] = [
    ['Name,Age', true],
    ['Name,name', false],
    ['Name,,', false],
    ['Name,Age,', true],
    ['Name,2024-01-01', false],
    ['Name,12', false],
  ]
  for (const [row, isHeader] of headers) assert.equal(looksLikeHeaders(rowsTable(parseCsv(row))), isHeader, row)
  const steps = autoSteps(rowsTable(parseCsv('Name,Age,Left\nAnn,30,\nBo,7,')), () => 'q')
  assert.deepEqual(steps, [
    { id: 'q', type: 'promote' },
    { id: 'q', type: 'changeType', cols: { Name: 'text', Age: 'whole' }, auto: true, words: ['Name'] },
  ])
  assert.deepEqual(autoSteps(rowsTable([['A']]), () => 'q').length, 1)
})

test('queries follow the names of others', () => {
  const append: NewStep = { type: 'append', queries: ['C', 'B'] }
  const user = query('A', of('B'), append, { type: 'join', query: 'D', left: ['A'], right: ['A'] })
  assert.deepEqual(queryUses(user), ['B', 'C', 'D'])
  renameQueryRefs([user], 'B', 'E')
  assert.deepEqual(queryUses(user), ['E', 'C', 'D'])
  const wb = book(query('sales', typed()), query('Sales (2)', typed()))
  const names: [base: string | undefined, name: string][] = [
    ['Sales', 'Sales (3)'],
    ['a/:b [x]', 'a b x'],
    ['<>', 'Query'],
    [undefined, 'Query'],
    ['n'.repeat(100), 'n'.repeat(80)],
  ]
  for (const [base, name] of names) assert.equal(newQueryName(wb, base), name)
})
