import assert from 'node:assert/strict'
import { test } from 'node:test'
import { writeValues } from '../../edit/blocks/index.ts'
import { Workbook } from '../../index.ts'
import type { CellValue } from '../../types.ts'
import { pivotOf } from '../../workbook/pivot-records.ts'
import {
  addCalcColumn,
  addMeasure,
  addRelationship,
  addToModel,
  checkDax,
  detectRelationships,
  removeFromModel,
  renameInExpr,
  renameModelMeasure,
  repeatedKeys,
} from './index.ts'

function workbook(tables: { [name: string]: CellValue[][] }): Workbook {
  const wb = new Workbook()
  for (const [name, rows] of Object.entries(tables)) {
    const sheet = wb.addSheet(`On ${name}`)
    const c2 = rows[0]!.length - 1
    writeValues(sheet, { r: 0, c: 0 }, c2 + 1, rows.flat())
    wb.addTable(sheet, { r1: 0, c1: 0, r2: rows.length - 1, c2 }, { name })
    addToModel(wb, name.toLowerCase())
  }
  return wb
}
const orders = (): Workbook =>
  workbook({
    Orders: [
      ['Order ID', 'CustomerID', 'Amount'],
      [1, 'a', 5],
      [2, 'b', 6],
      [3, 'A', 7],
    ],
    Customers: [
      ['ID', 'Backup'],
      ['a', 'b'],
      ['b', 'a'],
    ],
  })

test('formulas follow a renamed table, but not its name in texts, variables and functions', () => {
  const cases: [text: string, from: string, to: string, expected: string][] = [
    ['SUM(sales[Amount])/COUNTROWS(Sales)', 'Sales', 'Sales 2024', "SUM('Sales 2024'[Amount])/COUNTROWS('Sales 2024')"],
    ["SUM('Bob''s' [Amount]) + [Bob's]", "Bob's", 'Sales_2', "SUM(Sales_2 [Amount]) + [Bob's]"],
    ['DATE(2024,1,1) + MAX(Date[Date]) -- Date', 'Date', 'Cal', 'DATE(2024,1,1) + MAX(Cal[Date]) -- Date'],
    ['VAR t = 1 RETURN t + COUNTROWS(x) & "T[a]"', 'T', 'U', 'VAR t = 1 RETURN t + COUNTROWS(x) & "T[a]"'],
    ['SUM(Sales[Amount]) + "', 'Sales', 'Other', 'SUM(Sales[Amount]) + "'],
  ]
  for (const [text, from, to, expected] of cases) assert.equal(renameInExpr(text, from, to), expected)
})

test('the model follows the names of its tables, columns and measures', () => {
  const wb = orders()
  addRelationship(wb, 'Orders', 'CustomerID', 'Customers', 'ID')
  addMeasure(wb, { name: 'Total', table: 'Orders', expr: '=SUM(Orders[Amount])' })
  const net = addCalcColumn(wb, {
    table: 'orders',
    name: 'Net',
    expr: '[Amount] + Orders[Amount] + Customers[Amount] + [Total]',
  })
  const pivot = pivotOf({
    ...{ id: 'p', name: 'P', anchor: { r: 0, c: 9 }, src: { model: true } },
    ...{ rows: ['orders[Amount]'], vals: [{ f: 'Total', measure: true }], hidden: { 'Orders[Amount]': ['5'] } },
  })
  const [sheet] = wb.sheets
  sheet!.pivots = [pivot]
  sheet!.objects = [
    { id: 's', kind: 'slicer', anchor: { r: 0, c: 0, dx: 0, dy: 0 }, src: { pivot: 'p', field: 'Orders[Amount]' } },
  ]

  const { t } = wb.getTable('Orders')!
  wb.renameTableColumn(t, 2, 'Value [EUR]')
  wb.renameTable(t, 'Sold')
  renameModelMeasure(wb, 'Total', 'Sum')
  assert.deepEqual(pivot.rows, ['Sold[Value [EUR]]'])
  assert.deepEqual(pivot.hidden, { 'Sold[Value [EUR]]': ['5'] })
  assert.equal(pivot.vals[0]!.f, 'Sum')
  assert.deepEqual(sheet!.objects[0]!.src, { pivot: 'p', field: 'Sold[Value [EUR]]' })
  assert.equal(wb.model!.measures[0]!.expr, 'SUM(Sold[Value [EUR]]])')
  assert.equal(net.expr, '[Value [EUR]]] + Sold[Value [EUR]]] + Customers[Amount] + [Sum]')
  assert.equal(wb.model!.rels[0]!.ft, 'Sold')
})

test('relationships join a unique column, and names and values suggest them', () => {
  const wb = orders()
  const proposed = { ft: 'Orders', fc: 'CustomerID', tt: 'Customers', tc: 'ID' }
  assert.deepEqual(detectRelationships(wb), [proposed])
  // The column with repeated values becomes the many side.
  const made = addRelationship(wb, 'customers', 'id', 'orders', 'customerid')
  assert.deepEqual({ ...made, id: '' }, { id: '', ...proposed, active: true })
  assert.deepEqual(detectRelationships(wb), [])
  assert.equal(addRelationship(wb, 'Orders', 'CustomerID', 'Customers', 'Backup').active, false)
  assert.throws(() => addRelationship(wb, 'Orders', 'CustomerID', 'Customers', 'ID'), /already there/)
  assert.equal(repeatedKeys(wb).size, 0)
  const { sheet } = wb.getTable('Customers')!
  wb.setInput(sheet, 2, 0, 'A')
  assert.deepEqual(
    [...repeatedKeys(wb)].map(([{ tc }, text]) => [tc, text.split(':')[0]]),
    [['ID', 'Customers[ID] has A more than once']],
  )
  assert.throws(() => addRelationship(wb, 'Orders', 'CustomerID', 'Orders', 'Amount'), /related to itself/)
  removeFromModel(wb, 'ORDERS')
  assert.deepEqual(wb.model, { tables: ['Customers'], rels: [], measures: [], cols: [] })
})

test('measures and calculated columns are refused with a reason', () => {
  const wb = orders()
  const measure =
    (name: string, expr = '1') =>
    () =>
      addMeasure(wb, { name, table: 'Orders', expr })
  measure('Total')()
  assert.throws(measure(' '), { message: 'Give the measure a name.' })
  assert.throws(measure('a]'), { message: "A measure name can't have [ or ] in it." })
  assert.throws(measure('total'), { message: 'There is already a measure named total.' })
  assert.throws(measure('amount'), { message: 'amount is already the name of a column in the Data Model.' })
  assert.throws(measure('New', 'SUM('), { message: 'The formula ends too soon.' })
  assert.throws(() => addCalcColumn(wb, { table: 'Orders', name: 'amount', expr: '1' }), /already has a column/)
  assert.equal(wb.model!.measures.length, 1)
  const cases: [text: string, options: { table?: string; column?: boolean }, expected: string | null][] = [
    ['SUM(Orders[Amount])', {}, null],
    ['Orders[Amount]', { table: 'Orders', column: true }, null],
    ['Customers[ID]', { table: 'Orders', column: true }, "A single value for column 'ID' in table 'Customers'"],
    ['1', { column: true }, 'Pick a table first.'],
  ]
  for (const [text, options, expected] of cases) {
    const checked = checkDax(wb, text, options)
    assert.ok(expected === null ? checked.ok : !checked.ok && checked.error.startsWith(expected), text)
  }
})
