import assert from 'node:assert/strict'
import { test } from 'node:test'
import { App } from '../../app.ts'
import { headlessApp } from '../../testing/headless.ts'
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
