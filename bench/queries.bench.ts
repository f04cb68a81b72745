// A query over a text file of a million rows, against a plain loop that does the same with the same text.
import {
  applyStep,
  autoSteps,
  finish,
  type QueryStep,
  type QueryTable,
  textTable,
} from '../app/src/engine/data/query/index.ts'
import { Workbook } from '../app/src/engine/index.ts'
import { expect, time } from './measure.ts'

const ROWS = 1_000_000
const CUSTOMERS = 2000

let seed = 1
const below = (n: number): number => {
  seed = (seed * 1_103_515_245 + 12_345) % 2 ** 31
  return seed % n
}

const lines = ['Order,Customer,Region,Units,Price']
for (let i = 0; i < ROWS; i++) {
  lines.push(
    `${i},Customer ${below(CUSTOMERS)},${['North', 'South', 'East'][below(3)]},${below(20)},${below(100_000) / 100}`,
  )
}
const text = lines.join('\n')
const customers = `Name,Town\n${Array.from({ length: CUSTOMERS }, (_, i) => `Customer ${i},Town ${i % 50}`).join('\n')}`

const wb = new Workbook()
const step = (given: object): QueryStep => ({ id: '', ...given }) as QueryStep
const read = (file: string) => finish(textTable(file))
const types = (file: string): QueryStep[] => autoSteps(read(file), () => '')
const [ofOrders, ofCustomers] = [types(text), types(customers)]

const STEPS = [
  ...ofOrders,
  step({ type: 'filter', col: 'Units', op: 'gt', value: '2' }),
  step({ type: 'join', query: 'Customers', left: ['Customer'], right: ['Name'], cols: ['Town'], prefix: '' }),
  step({ type: 'group', keys: ['Town', 'Region'], aggs: [{ name: 'Total', op: 'sum', col: 'Price' }] }),
]

function query(): number {
  const apply = (table: QueryTable, steps: readonly QueryStep[], other: QueryTable | null = null): QueryTable =>
    steps.reduce((result, next) => applyStep(result, next, { wb, other: () => other }), table)
  const known = apply(read(customers), ofCustomers)
  return apply(read(text), STEPS, known).rows.reduce((sum, row) => sum + Number(row[2]), 0)
}

function loop(): number {
  const towns = new Map(customers.split('\n').map(line => line.split(',') as [string, string]))
  const totals = new Map<string, number>()
  const [, ...rows] = text.split('\n')
  for (const row of rows) {
    const [, customer, region, units, price] = row.split(',')
    if (Number(units) <= 2) continue
    const key = `${towns.get(customer!) ?? ''}\n${region}`
    totals.set(key, (totals.get(key) ?? 0) + Number(price))
  }
  return totals.values().reduce((sum, total) => sum + total, 0)
}

if (Math.abs(query() - loop()) > 0.01) throw new Error('The query and the loop disagree.')
expect(
  'a CSV of 1,000,000 rows: read, typed, filtered, joined and grouped, against a plain loop',
  time(query) / time(loop),
  5,
)
