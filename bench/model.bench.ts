// The data model over a million rows, against plain loops over the same cells.
import { modelFor } from '../app/src/engine/data/model/index.ts'
import { computePivot, type PivotLayout } from '../app/src/engine/data/pivot/index.ts'
import { writeValues } from '../app/src/engine/edit/blocks/index.ts'
import { Workbook } from '../app/src/engine/index.ts'
import type { CellValue } from '../app/src/engine/types.ts'
import { expect, time } from './measure.ts'

const ROWS = 1_000_000
const PRODUCTS = 1000

let seed = 1
const below = (n: number): number => {
  seed = (seed * 1_103_515_245 + 12_345) % 2 ** 31
  return seed % n
}

const wb = new Workbook()
const [sales] = wb.sheets
const products = wb.addSheet('Products')
const rows: CellValue[] = ['Product', 'Year', 'Price', 'Units']
for (let i = 0; i < ROWS; i++) rows.push(below(PRODUCTS), 2015 + below(12), below(100_000) / 100, below(20))
writeValues(sales!, { r: 0, c: 0 }, 4, rows)
const kinds: CellValue[] = ['Code', 'Kind']
for (let i = 0; i < PRODUCTS; i++) kinds.push(i, `Kind ${i % 20}`)
writeValues(products, { r: 0, c: 0 }, 2, kinds)
wb.addTable(sales!, { r1: 0, c1: 0, r2: ROWS, c2: 3 }, { name: 'Sales' })
wb.addTable(products, { r1: 0, c1: 0, r2: PRODUCTS, c2: 1 }, { name: 'Products' })
const measure = (name: string, expr: string) => ({ name, table: 'Sales', expr, fmt: '' })
wb.model = {
  tables: ['Sales', 'Products'],
  rels: [{ id: 'r', ft: 'Sales', fc: 'Product', tt: 'Products', tc: 'Code' }],
  measures: [measure('Total', 'SUM(Sales[Price])'), measure('Revenue', 'SUMX(Sales, Sales[Price] * Sales[Units])')],
  cols: [],
}

const number = (r: number, c: number): number => {
  const value = sales!.getValue(r, c)
  return typeof value === 'number' ? value : 0
}
const looped = (value: (r: number) => number): number =>
  time(() => {
    let sum = 0
    for (let r = 1; r <= ROWS; r++) sum += value(r)
    return sum
  })
const price = looped(r => number(r, 2))
const revenue = looped(r => number(r, 2) * number(r, 3))
const ofKind = looped(r => (products.getValue(1 + number(r, 0), 1) === 'Kind 3' ? number(r, 2) : 0))

/** Another value in the source: the column is read again. */
const edit = (): void => void wb.setInput(sales!, 5, 2, below(100))
const work = (formula: string) => (): void => void modelFor(wb).formulaValue(formula)
const FILTERED = 'CALCULATE([Total], Products[Kind] = "Kind 3")'
expect('a sum over 1,000,000 rows, against a loop over the same cells', time(work('[Total]'), edit) / price, 5)
expect('a product for each row', time(work('[Revenue]'), edit) / revenue, 5)
expect('a filter on another table', time(work(FILTERED), edit) / ofKind, 5)

const layout: PivotLayout = {
  src: { model: true },
  rows: ['Products[Code]'],
  cols: ['Sales[Year]'],
  vals: [{ f: 'Total', measure: true }],
}
const layOut = time(() => void computePivot(wb, layout), edit)
expect('a pivot table of 12,000 cells, against the loop for one', layOut / ofKind, 10)
