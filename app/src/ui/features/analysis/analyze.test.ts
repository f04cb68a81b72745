import assert from 'node:assert/strict'
import { test } from 'node:test'
import { chartAbs } from '../../../engine/drawing/pixel-places.ts'
import { boxesOverlap } from '../../../engine/drawing/shape/boxes.ts'
import { Workbook } from '../../../engine/index.ts'
import type { App } from '../../app.ts'
import { headlessApp, memoryHost } from '../../testing/headless.ts'
import { rect, typeRows } from '../../testing/sheet-fixture.ts'
import { installAnalyze } from './analyze.ts'

installAnalyze()

const LIST = ['Takings', 'Town|Day|Sales', 'Gent|1/2/2026|$5', 'Cork|1/3/2026|$9', 'Gent|1/4/2026|$2', 'Total||16']

function looking(models: string[] = [], reply: { text: string } | { error: string } = { error: 'offline' }): App {
  const app = headlessApp({ ...memoryHost(), aiModels: async () => ({ models }), aiAsk: async () => reply })
  typeRows(app, 'A1', LIST)
  app.setSelection(rect('B3'))
  app.analyzeLook()
  return app
}

const answerOf = ({ azState }: App) => ('empty' in azState ? null : azState.answer)

test('the pane looks at the list without its title and total, and at nothing where there is none', () => {
  const app = looking()
  assert.ok(!('empty' in app.azState))
  assert.deepEqual([app.azState.name, app.azState.src.size], ['Sheet1!A2:C5', 3])
  app.setSelection(rect('J20'))
  app.analyzeLook()
  assert.deepEqual(app.azState, { empty: true })
})

test('what was found in a workbook goes with it', async () => {
  const app = looking()
  const wb = new Workbook()
  wb.addSheet()
  await app.loadWorkbook(wb)
  assert.deepEqual(app.azState, { empty: true })
})

test('subtotals between the records count nothing twice', async () => {
  const app = headlessApp()
  const rows = [
    'Town|Sales',
    'Gent|5',
    'Gent|9',
    'Gent Total|=SUBTOTAL(9,B2:B3)',
    'Cork|2',
    'Cork Total|=SUBTOTAL(9,B5:B5)',
  ]
  typeRows(app, 'A1', [...rows, 'Grand Total|=SUBTOTAL(9,B2:B6)'])
  app.setSelection(rect('A2'))
  app.analyzeLook()
  await app.analyzeAsk('sales by town')
  assert.partialDeepStrictEqual(answerOf(app), { labels: ['Gent', 'Cork'], values: [14, 2] })
  // Nor would the pivot table that is offered count them.
  assert.ok(JSON.stringify(answerOf(app)).includes('"insert"'))
})

test('a language model is only asked what is not understood here, and its answer is worked out here', async () => {
  const refused = { question: 'sales except Cork', error: `I can't work with "except" yet.` }
  const cases: [reply: { text: string } | { error: string }, answer: object][] = [
    [{ text: '{"measure":"Sales","filters":[{"field":"Town","value":"gent"}]}' }, { value: 7, by: 'small' }],
    [{ text: 'No idea.' }, { error: `${refused.error} (small couldn't answer it either.)` }],
    [{ error: 'offline' }, refused],
  ]
  for (const [reply, expected] of cases) {
    const app = looking(['small'], reply)
    await app.askForModels()
    await app.analyzeAsk(refused.question)
    assert.partialDeepStrictEqual(answerOf(app), expected)
    await app.analyzeAsk('total sales')
    assert.partialDeepStrictEqual(answerOf(app), { value: 16, text: '$16' })
  }
})

test('questions are about the values as they are now, and not about other cells', async () => {
  const app = looking()
  app.wb.setInput(app.sheet, 2, 2, '$6')
  await app.analyzeAsk('total sales')
  assert.partialDeepStrictEqual(answerOf(app), { value: 17 })
  app.wb.insertRows(app.sheet, 0, 1)
  await app.analyzeAsk('total sales')
  assert.match(JSON.stringify(answerOf(app)), /look again/)
  app.analyzeInsert({ as: 'column', value: 2, label: 0 })
  assert.equal(app.sheet.charts.length, 0)
})

test('records that are added below the list count, and an open pane shows changes by itself', async () => {
  const app = looking()
  await app.analyzeAsk('total sales')
  app.wb.deleteRows(app.sheet, 5, 1)
  typeRows(app, 'A6', ['Cork|1/5/2026|$4'])
  app.isPaneOpen = () => true
  app.analyzeAgain()
  assert.partialDeepStrictEqual(answerOf(app), { value: 20 })
  assert.partialDeepStrictEqual(app.azState, { name: 'Sheet1!A2:C6', src: { size: 4 } })
  app.wb.insertRows(app.sheet, 0, 2)
  app.analyzeAgain()
  assert.deepEqual(app.azState, { empty: true })
})

test('charts of the source cover neither it nor each other, and go with one undo each', () => {
  const app = looking()
  app.analyzeInsert({ as: 'column', value: 2, label: 0 })
  const [chart] = app.sheet.charts
  assert.partialDeepStrictEqual(chart, {
    title: 'Sales',
    series: [{ cat: { r1: 2, c1: 0, r2: 4, c2: 0 }, val: { r1: 2, c1: 2, r2: 4, c2: 2 } }],
  })
  app.analyzeInsert({ as: 'column', value: 2, label: 0 })
  const [first, second] = app.sheet.charts.map(one => chartAbs(app.sheet, one))
  const source = chartAbs(app.sheet, { anchor: { r: 1, c: 0, dx: 0, dy: 0 }, w: 3 * 64, h: 4 * 20 })
  assert.deepEqual([boxesOverlap(first!, second!), boxesOverlap(first!, source)], [false, false])
  app.doUndo()
  app.doUndo()
  assert.equal(app.sheet.charts.length, 0)
})
