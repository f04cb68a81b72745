import assert from 'node:assert/strict'
import { test } from 'node:test'
import { keep, parseSaved } from '../../../engine/parser/index.ts'
import { updateLinkedCells } from '../../../engine/review/book-links.ts'
import { Workbook } from '../../../engine/workbook/workbook.ts'
import type { App } from '../../app.ts'
import { appWith } from '../../testing/sheet-fixture.ts'
import { notices } from '../../widgets/index.ts'
import { WORKBOOK } from '../../window/undo/index.ts'

/**
 * An order whose amounts are kept: of one nothing is known of the workbook that it reads, of the other the function.
 */
function order(): App {
  const app = appWith({ A1: 'Tea', B1: '2' })
  const { wb, sheet } = app
  wb.props.links = [{ target: 'prices.xlsx', n: 1, sheets: ['Prices'], cells: [] }]
  wb.setFormulaAst(sheet, 0, 2, keep(parseSaved('=VLOOKUP(A1,[1]Prices!A:B,2,0)*B1'), 6))
  wb.setFormulaAst(sheet, 0, 3, keep(parseSaved('=TAXFOR(A1)'), 9))
  return app
}
const type = (app: App, c: number, text: string) => app.commitEdit({ uid: app.sheet.uid, r: 0, c }, text)
const amounts = ({ sheet }: App) => [sheet.getValue(0, 2), sheet.getValue(0, 3)]

test('a notice says once which formulas keep their old results, and reminds of them later', t => {
  t.mock.timers.enable({ apis: ['Date'], now: 0 })
  const show = t.mock.method(notices, 'show', () => null)
  const said = () => {
    const texts = show.mock.calls.map(({ arguments: args }) => String((args as unknown[])[0]).split(':')[0])
    show.mock.resetCalls()
    return texts
  }
  const app = order()
  said()
  type(app, 1, '3')
  assert.deepEqual([amounts(app), said()], [[6, 9], ['C1 still shows its old result']])
  type(app, 1, '4')
  assert.deepEqual(said(), [])
  t.mock.timers.setTime(3_600_000)
  type(app, 1, '5')
  assert.deepEqual(said(), ['C1 still shows its old result'])
  type(app, 0, 'Jam')
  assert.deepEqual(said(), ['C1 still shows its old result', 'D1 still shows its old result'])
  app.doUndo()
  app.selectRows(0)
  app.insertRows()
  app.doUndo()
  type(app, 5, '1')
  assert.deepEqual([amounts(app), said()], [[6, 9], []])
  type(app, 0, 'Milk')
  assert.deepEqual(said(), ['C1 still shows its old result', 'D1 still shows its old result'])
})

test('an entry right after an inserted row, while all formulas wait, has no old results told that it leaves', t => {
  const show = t.mock.method(notices, 'show', () => null)
  const app = order()
  app.wb.batch(() => {
    for (let r = 1; r <= 1500; r++) app.wb.setInput(app.sheet, r, 0, '=B$1*2')
  })
  app.selectRows(5)
  app.insertRows()
  assert.ok(app.wb.left)
  type(app, 5, '1')
  app.wb.batch(() => {})
  assert.equal(app.wb.left, null)
  assert.equal(show.mock.callCount(), 0)
  type(app, 1, '3')
  app.wb.batch(() => {})
  assert.equal(show.mock.callCount(), 1)
})

test('undoing Update Values brings back what was known, for formulas and for what changes later', () => {
  const app = order()
  const update = (price: string): void => {
    const source = new Workbook()
    source.renameSheet(source.sheets[0]!, 'Prices')
    source.setInput(source.sheets[0]!, 0, 0, 'Tea')
    source.setInput(source.sheets[0]!, 0, 1, price)
    app.act('Update Values', WORKBOOK, () => {
      updateLinkedCells(app.wb, app.wb.props.links![0]!, source)
    })
  }
  update('4')
  update('5')
  assert.equal(amounts(app)[0], 10)
  app.doUndo()
  assert.equal(amounts(app)[0], 8)
  type(app, 1, '3')
  assert.equal(amounts(app)[0], 12)
  app.doUndo()
  app.doUndo()
  assert.equal(amounts(app)[0], 6)
})
