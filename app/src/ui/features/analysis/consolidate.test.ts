import assert from 'node:assert/strict'
import { test } from 'node:test'
import { formatValue } from '../../../engine/format/index.ts'
import { App } from '../../app.ts'
import { headlessApp } from '../../testing/headless.ts'
import { notices } from '../../widgets/index.ts'
import { installConsolidate } from './consolidate.ts'

installConsolidate(App)

test('the labels of a consolidation show whole beside its numbers', async () => {
  const app = headlessApp()
  const { sheet, wb } = app
  for (const [r, name] of ['Washington County, Virginia', 'Bath'].entries()) {
    wb.setInput(sheet, r, 0, name)
    wb.setInput(sheet, r, 1, '5')
  }
  app.selectCell(0, 3)
  const before = sheet.colWidth(3)
  await app.consolidate(['A1:B2'], 'sum', false, true)
  assert.equal(sheet.getValue(0, 4), 5)
  assert.ok(sheet.colWidth(3) > before)
  app.undo.undo()
  assert.equal(sheet.colWidth(3), before)
})

test('days and numbers stay what they are as labels, however they are shown', async () => {
  const app = headlessApp()
  const { sheet, wb } = app
  const rows = ['|Jan 2028', '5/3/2027|1', '5/4/2027|2', '|1/1/2028', '3-May-2027|4', '1001|8']
  for (const [r, row] of rows.entries()) {
    for (const [c, text] of row.split('|').entries()) if (text) wb.setInput(sheet, r, c, text)
  }
  app.selectCell(0, 3)
  await app.consolidate(['A1:B3', 'A4:B6'], 'sum', true, true)
  const [day, next] = [sheet.getValue(1, 0), sheet.getValue(2, 0)]
  const found = [0, 1, 2, 3].map(r => [sheet.getValue(r, 3), sheet.getValue(r, 4)])
  assert.deepEqual(found, [
    [null, sheet.getValue(0, 1)],
    [day, 5],
    [next, 2],
    [1001, 8],
  ])
  assert.deepEqual([sheet.getStyle(0, 4).numFmt, sheet.getStyle(1, 3).numFmt], ['mmm-yy', 'm/d/yyyy'])
})

test('amounts that are texts are told, codes, years above the numbers and what is only counted are not', async t => {
  const app = headlessApp()
  const { sheet, wb } = app
  const told = t.mock.method(notices, 'show', () => null).mock
  const rows = ["x|'4711|'2026", "Ann|'4712|10", "Bob|'0815|20", "x|'4711|'2026", "Ann|'4712|'500"]
  for (const [r, row] of rows.entries())
    for (const [c, text] of row.split('|').entries()) wb.setInput(sheet, r, c, text)
  app.selectCell(0, 5)
  await app.consolidate(['A1:C3'], 'sum', false, true)
  app.selectCell(0, 10)
  await app.consolidate(['A1:C3', 'A4:C5'], 'count', true, true)
  assert.equal(told.callCount(), 0)
  app.selectCell(0, 15)
  await app.consolidate(['A1:C3', 'A4:C5'], 'sum', true, true)
  const said = told.calls.map(({ arguments: args }) => String(args[0]))
  assert.deepEqual(
    said.map(text => text.split('.')[0]),
    ['"500" in Sheet1!C5 is a text, which sums leave out'],
  )
})

test('hours go on past 24, and cents show that only some of the amounts have', async () => {
  const app = headlessApp()
  const { sheet, wb } = app
  for (const [r, row] of ['20:00|$5', '21:30|$7.50'].entries())
    for (const [c, text] of row.split('|').entries()) wb.setInput(sheet, r, c, text)
  app.selectCell(0, 3)
  await app.consolidate(['A1:B1', 'A2:B2'], 'sum', false, false)
  const shown = [3, 4].map(c => formatValue(sheet.getValue(0, c), sheet.getStyle(0, c).numFmt).text)
  assert.deepEqual(shown, ['41:30', '$12.50'])
})

test('names that a summary no longer has are told, as they stay below the new one', async t => {
  const app = headlessApp()
  const { sheet, wb } = app
  const told = t.mock.method(notices, 'show', () => null).mock
  for (const [r, row] of ['Item|Sales', 'Rye|5', 'Tea|9', 'Nuts|2'].entries())
    for (const [c, text] of row.split('|').entries()) wb.setInput(sheet, r, c, text)
  app.dialogs.confirm = async () => true
  app.selectCell(0, 3)
  await app.consolidate(['A1:B4'], 'sum', true, true)
  assert.equal(told.callCount(), 0)
  await app.consolidate(['A1:B3'], 'sum', true, true)
  assert.match(String(told.calls[0]?.arguments[0]), /^Row 4 is left over/)
})

test('a summary over an earlier one keeps none of its numbers where shops sold nothing', async () => {
  const app = headlessApp()
  const { sheet, wb } = app
  const put = (rows: string[]): void => {
    for (const [r, row] of rows.entries())
      for (const [c, text] of row.split('|').entries()) wb.setInput(sheet, r, c, text)
  }
  const summary = (): unknown[][] => [0, 1, 2].map(r => [5, 6, 7].map(c => sheet.getValue(r, c)))
  app.dialogs.confirm = async () => true
  put(['Item|East||Item|West', 'Tea|5||Rye|7', 'Rye|1||Tea|2'])
  app.selectCell(0, 5)
  await app.consolidate(['A1:B3', 'D1:E3'], 'sum', true, true)
  put(['Item|East||Item|West', 'Rye|3||Tea|4', '|||'])
  await app.consolidate(['A1:B2', 'D1:E2'], 'sum', true, true)
  assert.deepEqual(summary(), [
    [null, 'East', 'West'],
    ['Rye', 3, null],
    ['Tea', null, 4],
  ])
})
