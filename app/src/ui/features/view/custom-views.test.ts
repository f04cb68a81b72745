import assert from 'node:assert/strict'
import { test } from 'node:test'
import { headlessApp } from '../../testing/headless.ts'

test('a view brings back how sheets were shown, and undo what was shown before it', async () => {
  const app = headlessApp()
  const { wb, sheet } = app
  const other = wb.addSheet('Costs')
  sheet.hiddenCols.add(2)
  sheet.zoom = 80
  sheet.split = { h: 100, w: 0, top: 3, left: 0 }
  sheet.pageSetup = { landscape: true }
  app.selectCell(4, 1)
  await app.addView('Print')
  await app.addView('Screen', { hidden: false, print: false })

  app.activateSheet(other)
  app.selectCell(0, 0)
  sheet.hidden = true
  sheet.hiddenCols.clear()
  sheet.zoom = 120
  sheet.split = undefined
  sheet.pageSetup = null
  const shown = () => [sheet.hidden, [...sheet.hiddenCols], sheet.zoom, sheet.split?.top, sheet.pageSetup]
  const [print, screen] = wb.props.customViews!
  await app.showView(screen!)
  assert.deepEqual(shown(), [false, [], 80, 3, null])
  await app.showView(print!)
  assert.deepEqual(
    [...shown(), app.sheet, app.sel.active],
    [false, [2], 80, 3, { landscape: true }, sheet, { r: 4, c: 1 }],
  )
  app.doUndo()
  app.doUndo()
  assert.deepEqual(shown(), [true, [], 120, undefined, null])
  await app.addView('PRINT')
  assert.deepEqual(
    wb.props.customViews!.map(({ name }) => name),
    ['PRINT', 'Screen'],
  )
})

test('a view neither opens what protection keeps hidden nor hides the last sheet', async () => {
  const app = headlessApp()
  const { wb, sheet } = app
  const secret = wb.addSheet('Pay')
  await app.addView('All')
  sheet.hiddenCols.add(2)
  secret.hidden = true
  sheet.protection = {}
  wb.protection = {}
  await app.showView(wb.props.customViews![0]!)
  assert.deepEqual([[...sheet.hiddenCols], secret.hidden], [[2], true])

  wb.protection = null
  await app.addView('One')
  secret.hidden = false
  sheet.hidden = true
  wb.props.customViews![1]!.sheets[0]!.hidden = true
  await app.showView(wb.props.customViews![1]!)
  assert.equal(wb.sheets.filter(({ hidden }) => hidden).length, 1)
})

test('a view brings the filter of a table back that has another name since', async () => {
  const app = headlessApp()
  const { wb, sheet } = app
  for (const [r, text] of ['Region', 'North', 'South'].entries()) wb.setValue(sheet, r, 0, text)
  const table = wb.addTable(sheet, { r1: 0, c1: 0, r2: 2, c2: 0 })
  table.criteria = { 0: { values: ['North'] } }
  await app.addView('North only')
  table.criteria = {}
  wb.renameTable(table, 'Regions')
  await app.showView(wb.props.customViews![0]!)
  assert.equal(sheet.isRowHidden(2), true)
})

test('a view whose active sheet is gone shows one that it does not hide', async () => {
  const app = headlessApp()
  const { wb, sheet } = app
  const [hidden, last] = [wb.addSheet('Hidden'), wb.addSheet('Last')]
  hidden.hidden = true
  await app.addView('Late')
  hidden.hidden = false
  app.activateSheet(hidden)
  wb.deleteSheet(sheet)
  await app.showView(wb.props.customViews![0]!)
  assert.deepEqual([app.sheet, hidden.hidden], [last, true])
})
