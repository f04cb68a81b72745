// Charts over the result of an array formula show all of it, however long it is.
import assert from 'node:assert/strict'
import { test } from 'node:test'
import { reopened } from '../../../engine/files/package/package-fixture.ts'
import type { Sheet } from '../../../engine/workbook/sheet.ts'
import { appWithRows, rect } from '../../testing/sheet-fixture.ts'

const PRICES = ['Day|Ticker|Close']
for (let i = 1; i <= 4; i++) PRICES.push(`1/${i}/2024|KO|${i}`)
for (let i = 1; i <= 9; i++) PRICES.push(`2/${i}/2024|MSFT|${10 * i}`)

/** The last rows of what the first chart and the first sparkline of a sheet show, and of the chart's block. */
function endsOf({ charts, sparklines }: Sheet): unknown[] {
  const [chart] = charts
  const { cat, val } = chart!.series[0]!
  return [cat?.r2, val?.r2, chart!.range?.r2 ?? null, sparklines[0]?.src.r2 ?? null]
}

test('a chart over a filtered list follows its length, through undo, other rows and files', async () => {
  const app = appWithRows(...PRICES)
  const { wb, sheet } = app
  const choose = (ticker: string): void => {
    app.selectCell(0, 6)
    app.commitEdit({ uid: sheet.uid, r: 0, c: 6 }, ticker)
  }
  choose('KO')
  for (const [c, name] of ['Day', 'Ticker', 'Close'].entries()) wb.setInput(sheet, 1, 8 + c, name)
  wb.setInput(sheet, 2, 8, '=FILTER(A2:C14,B2:B14=G1)')
  app.selectCell(2, 8)
  app.insertChart('line', 'plain')
  app.insertSparkline('line', 'K3:K6', 'M3')
  assert.deepEqual(endsOf(sheet), [5, 5, 5, 5])
  choose('MSFT')
  assert.deepEqual(endsOf(sheet), [10, 10, 10, 10])
  const back = await reopened(wb)
  back.setInput(back.sheets[0]!, 0, 6, 'KO')
  assert.deepEqual(endsOf(back.sheets[0]!).slice(0, 2), [5, 5])
  app.undo.undo()
  assert.deepEqual(endsOf(sheet), [5, 5, 5, 5])
  app.undo.redo()
  wb.insertRows(sheet, 0, 2)
  assert.deepEqual(endsOf(sheet), [12, 12, 12, 12])
  wb.setInput(sheet, 2, 6, 'none')
  wb.setInput(sheet, 2, 6, 'KO')
  assert.deepEqual(endsOf(sheet), [7, 7, 7, 7])
  // Results that were made values are a list like any other.
  const area = rect('I5:K8')
  const values = [0, 1, 2, 3].map(i => [0, 1, 2].map(c => sheet.getValue(area.r1 + i, area.c1 + c)))
  wb.batch(() => {
    for (const [i, row] of values.entries())
      for (const [c, v] of row.entries()) wb.setValue(sheet, area.r1 + i, 8 + c, v)
  })
  assert.deepEqual(endsOf(sheet), [7, 7, 7, 7])
})
