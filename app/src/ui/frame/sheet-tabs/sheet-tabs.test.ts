import assert from 'node:assert/strict'
import { test } from 'node:test'
import { ensureModel } from '../../../engine/workbook/model-record.ts'
import type { App } from '../../app.ts'
import { headlessApp, keptNotices } from '../../testing/headless.ts'
import { notices } from '../../widgets/index.ts'

/** A report about the cells of two sheets: formulas, one by a name and one by a table, a chart and a pivot table. */
function report(): App {
  const app = headlessApp()
  const { wb } = app
  wb.renameSheet(app.sheet, 'Report')
  const [sales, rates] = [wb.addSheet('Sales'), wb.addSheet('Rates')]
  for (const [r, row] of [
    ['Month', 'Sum'],
    ['May', '5'],
    ['June', '7'],
  ].entries())
    for (const [c, text] of row.entries()) wb.setInput(sales, r, c, text)
  wb.setInput(rates, 0, 0, '0.2')
  wb.addTable(sales, { r1: 0, c1: 0, r2: 2, c2: 1 })
  wb.defineName('Rate', '=Rates!$A$1')
  // Only formulas of its own sheet mean this one.
  wb.defineName('Rate', '=Sales!$B$2', sales)
  for (const [r, formula] of ['=Sales!B2', '=SUM(Table1[Sum])', '=A1*Rate', '=A1'].entries()) {
    wb.setInput(app.sheet, r, 0, formula)
  }
  const src = { r1: 0, c1: 0, r2: 2, c2: 1, s: sales.uid }
  app.sheet.validations.push({ type: 'list', range: { r1: 0, c1: 9, r2: 9, c2: 9 }, source: '=Rate' })
  app.createPivot(src, { r: 9, c: 4, sheet: app.sheet }, { fields: { rows: ['Month'], vals: [{ f: 'Sum' }] } })
  const val = { r1: 1, c1: 1, r2: 2, c2: 1, s: sales.uid }
  app.sheet.charts.push({ ...CHART, series: [{ val }] })
  app.sheet.sparklines.push({ r: 0, c: 3, src: val })
  wb.queries.push({ id: 'q', name: 'Q', source: { kind: 'table', item: { table: 'Table1' } }, steps: [], load: null })
  const model = ensureModel(wb)
  model.tables.push('Table1')
  model.measures.push({ name: 'Total', table: 'Table1', expr: 'SUM(Table1[Sum])', fmt: '' })
  for (const [i, fields] of [{ rows: ['Table1[Month]'] }, { vals: [{ f: 'Total', measure: true }] }].entries()) {
    app.createPivot({ model: true }, { r: 19, c: 4 + 9 * i, sheet: app.sheet }, { fields })
  }
  return app
}
const CHART = { id: 'c', type: 'column', w: 99, h: 99, anchor: { r: 0, c: 6, dx: 0, dy: 0 } } as const
const names = ({ wb }: App): string => wb.sheets.map(({ name }) => name).join()

test('before sheets are deleted their user hears what needs them', async () => {
  const cases: [doomed: string[], told: RegExp][] = [
    [
      ['Sales'],
      /delete "Sales"\..*\n\nOther sheets need it for 2 formulas, 1 chart, 3 PivotTables, 1 sparkline, and 1 query, /,
    ],
    [['Rates'], /delete "Rates"\..*\n\nOther sheets need it for 1 formula and 1 drop-down list, /],
    [['Sales', 'Rates'], /delete "Sales" and "Rates"\..*\n\nOther sheets need them for 3 formulas, /],
    [['Report'], /delete "Report"\. Do you want to continue\?$/],
  ]
  for (const [doomed, told] of cases) {
    const app = report()
    const asked: string[] = []
    app.dialogs.confirm = async text => asked.push(text) > 0
    const sheets = doomed.map(name => app.wb.getSheet(name)!)
    app.activateSheet(sheets[0]!)
    app.setGroup(sheets.map(({ uid }) => uid))
    await app.deleteSheet(app.sheet)
    assert.match(asked[0]!, told)
    assert.deepEqual(
      doomed.filter(name => app.wb.getSheet(name)),
      [],
    )
    app.doUndo()
    assert.equal(names(app), 'Report,Sales,Rates')
  }
})

test('grouped sheets are duplicated together, in one step; one goes on where one was', () => {
  const app = report()
  app.selectCell(41, 2)
  app.setGroup([app.wb.getSheet('Sales')!.uid])
  app.duplicateSheet(app.sheet)
  assert.equal(names(app), 'Report,Sales,Report (2),Sales (2),Rates')
  assert.deepEqual([app.sheet.name, app.sel.active], ['Report (2)', { r: 41, c: 2 }])
  app.doUndo()
  assert.equal(names(app), 'Report,Sales,Rates')
})

test('grouped sheets are coloured and hidden together, but never all of them', () => {
  const app = headlessApp()
  while (app.wb.sheets.length < 4) app.wb.addSheet()
  const { sheets } = app.wb
  app.setGroup([sheets[0]!.uid, sheets[1]!.uid])
  app.setTabColor(sheets[1]!, '#ff0000')
  app.hideSheet(sheets[0]!)
  assert.deepEqual(
    sheets.map(({ tabColor, hidden }) => [tabColor, hidden]),
    [
      ['#ff0000', true],
      ['#ff0000', true],
      [null, false],
      [null, false],
    ],
  )
  assert.equal(app.sheet, sheets[2])
  app.selectAllSheets()
  app.hideSheet(app.sheet)
  assert.equal(app.sheet.hidden, false)
  app.doUndo()
  app.doUndo()
  assert.ok(app.wb.sheets.every(({ tabColor, hidden }) => !tabColor && !hidden))
})

test('what is said of grouped sheets goes with the group', t => {
  const { said, show } = keptNotices()
  t.mock.method(notices, 'show', show)
  const app = headlessApp()
  const [first, second] = [app.sheet, app.wb.addSheet('Next')]
  for (const end of [() => app.activateSheet(second), () => app.setGroup([]), () => app.activateSheet(first)]) {
    app.selectAllSheets()
    assert.match(said().join(), /^All sheets are grouped/)
    end()
    assert.deepEqual(said(), [])
  }
})
