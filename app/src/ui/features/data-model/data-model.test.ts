import assert from 'node:assert/strict'
import { test } from 'node:test'
import { addMeasure, addRelationship } from '../../../engine/data/model/index.ts'
import type { App } from '../../app.ts'
import { loadRest } from '../../compose.ts'
import { headlessApp, messagesOf } from '../../testing/headless.ts'
import { notices } from '../../widgets/index.ts'
import { cellsOf } from '../../window/undo/index.ts'
import { FORMATS, fmtKind, show } from './formats.ts'
import { daxColors, daxNames } from './formula-box.ts'

const SALES = [
  ['CustomerID', 'Amount'],
  [1, 10],
  [2, 20],
  [1, 5],
]
const CUSTOMERS = [
  ['CustomerID', 'Town'],
  [1, 'Ilion'],
  [2, 'Rome'],
]

/** An app whose data model has sales and customers, which are related, and a pivot table of the total by town. */
function withModel(): App {
  const app = headlessApp()
  for (const [at, [name, rows]] of Object.entries({ Sales: SALES, Customers: CUSTOMERS }).entries()) {
    for (const [r, row] of rows.entries())
      for (const [i, v] of row.entries()) app.wb.setValue(app.sheet, r, i + at * 3, v)
    app.wb.addTable(app.sheet, { r1: 0, c1: at * 3, r2: rows.length - 1, c2: at * 3 + 1 }, { name })
    app.tableForModel({ table: name })
  }
  app.modelChanged('Create Relationship', () =>
    addRelationship(app.wb, 'Sales', 'CustomerID', 'Customers', 'CustomerID'),
  )
  app.modelChanged('New Measure', () =>
    addMeasure(app.wb, { name: 'Total', table: 'Sales', expr: 'SUM(Sales[Amount])' }),
  )
  const fields = { rows: ['Customers[Town]'], vals: [{ f: 'Total', measure: true }] }
  app.createPivot({ model: true }, { r: 0, c: 8 }, { fields })
  return app
}
const totals = ({ sheet }: App): unknown[] => [1, 2, 3].map(r => sheet.getValue(r, 9))

test('pivot tables follow each change of the model, and one step takes it back', async () => {
  await loadRest()
  const app = withModel()
  assert.deepEqual(totals(app), [15, 20, 35])
  app.modelChanged('Edit Measure', model => {
    model.measures[0]!.expr = 'MAX(Sales[Amount])'
  })
  assert.deepEqual(totals(app), [10, 20, 20])
  app.undo.undo()
  assert.deepEqual([totals(app), app.wb.model?.measures[0]?.expr], [[15, 20, 35], 'SUM(Sales[Amount])'])
  for (const [name, expr] of [
    ['Share', 'DIVIDE([Total], 2)'],
    ['Twice', '[Share] * 2'],
    ['Other', 'SUM(Sales[Amount])'],
  ] as const) {
    app.modelChanged('New Measure', () => addMeasure(app.wb, { name, table: 'Sales', expr }))
  }
  const asked: string[] = []
  app.dialogs.confirm = async text => asked.push(text) > 0
  await app.deleteMeasure('total')
  assert.match(asked[0]!, /It is used in 1 PivotTable, which.*\n\nShare, Twice use it and will show an error\.$/)
  assert.deepEqual([app.wb.model?.measures.length, app.sheet.pivots[0]?.vals.length], [3, 0])
})

test('who comes to a pivot table is told that the tables of its model have changed since', async t => {
  await loadRest()
  const app = withModel()
  const data = app.sheet
  app.createPivot({ model: true }, null, {
    fields: { rows: ['Customers[Town]'], vals: [{ f: 'Total', measure: true }] },
  })
  const report = app.sheet
  const show = t.mock.method(notices, 'show', () => null)
  const change = (c: number, text: string): void => {
    app.activateSheet(data)
    app.act('Typing', cellsOf(data, [{ r1: 1, c1: c, r2: 1, c2: c }]), () => app.wb.setInput(data, 1, c, text))
    app.activateSheet(report)
  }
  change(6, 'a remark')
  assert.equal(show.mock.callCount(), 0)
  change(1, '11')
  assert.match(String(show.mock.calls[0]?.arguments[0]), /^PivotTable2 shows older figures/)
})

test('who makes a table of the model plain cells hears first what it is needed for', async () => {
  const app = withModel()
  const asked: string[] = []
  app.dialogs.confirm = async text => asked.push(text) < 0
  app.selectCell(1, 0)
  await app.convertTableToRange()
  assert.match(asked.join(), /range\?\n\nThe Data Model reads Sales: /)
  assert.equal(app.sheet.tables.length, 2)
})

test('what the model refuses changes nothing, and the user hears why', () => {
  const app = withModel()
  const steps = app.undo.undos.length
  const again = () => addRelationship(app.wb, 'Sales', 'CustomerID', 'Customers', 'CustomerID')
  assert.equal(app.modelChanged('Create Relationship', again), undefined)
  assert.deepEqual([messagesOf(app), app.undo.undos.length], [['That relationship is already there.'], steps])
})

test('one of the relationships between two tables carries filters', async () => {
  await loadRest()
  const app = withModel()
  app.modelChanged('Create Relationship', () => addRelationship(app.wb, 'Sales', 'Amount', 'Customers', 'CustomerID'))
  const active = (): unknown => app.wb.model?.rels.map(rel => rel.active)
  assert.deepEqual(active(), [true, false])
  await app.setRelActive(app.wb.model!.rels[1]!.id, true)
  assert.deepEqual(active(), [false, true])
})

test('number formats of measures are read back as they were chosen', () => {
  const codes = FORMATS.map(({ code }) => code(2, false))
  assert.deepEqual(codes, ['', '0.00', '$#,##0.00', '0.00%', 'm/d/yyyy'])
  assert.deepEqual(
    codes.map(code => fmtKind(code).id),
    FORMATS.map(({ id }) => id),
  )
  assert.deepEqual(fmtKind('#,##0'), { id: 'number', d: 0, sep: true })
  assert.deepEqual(
    [null, 3, 1234.5, true, 'x'].map(value => show(value)),
    ['(blank)', '3', '1,234.50', 'TRUE', 'x'],
  )
})

test('formulas have colours, and names that fit what is typed', () => {
  const kinds = (line: string, open = '') =>
    daxColors(line, open).tokens.map(({ from, to, kind }) => `${kind} ${line.slice(from, to)}`)
  assert.deepEqual(kinds('VAR x = SUM(Sales[A]) + 1.5 & "a""b" // end'), [
    'kw VAR',
    'fn SUM',
    'name Sales',
    'name [A]',
    'num 1.5',
    'str "a""b"',
    'com // end',
  ])
  assert.deepEqual(
    [daxColors('1 /* 2', '').open !== undefined, kinds('3 */ 4', 'comment')],
    [true, ['com 3 */', 'num 4']],
  )
  const offered = (text: string) => daxNames(withModel().wb)(text, text.length)?.choices.map(({ label }) => label)
  assert.deepEqual(offered('=SUM(Sa'), ['SAMEPERIODLASTYEAR(', 'Sales', 'Sales[CustomerID]', 'Sales[Amount]'])
  assert.deepEqual(
    [offered('=SUM(amo'), offered('=[t'), offered('=1+')],
    [['Sales[Amount]'], ['Customers[Town]', '[Total]'], undefined],
  )
})
