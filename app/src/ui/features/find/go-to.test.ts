import assert from 'node:assert/strict'
import { test } from 'node:test'
import { headlessApp, messagesOf } from '../../testing/headless.ts'

test('texts are read as references to cells of this or another sheet', () => {
  const app = headlessApp()
  app.wb.addSheet('My Sheet')
  app.wb.addSheet("Ann's")
  app.wb.defineName('Total', "='My Sheet'!$B$9")
  app.wb.defineName('Rate', '=0.05')
  app.wb.defineName('Rate', '=$A$1:$A$3', app.sheet)

  const cases: [text: string, cells: string | null][] = [
    [' b2 ', 'Sheet1 1,1,1,1'],
    ['D9:$B$2', 'Sheet1 1,1,8,3'],
    ['c:e', 'Sheet1 0,2,1048575,4'],
    ['$5:3', 'Sheet1 2,0,4,16383'],
    ['r2c3', 'Sheet1 1,2,1,2'],
    ['ｂ２：Ｄ９', 'Sheet1 1,1,8,3'],
    ["'My Sheet'!A1:B2", 'My Sheet 0,0,1,1'],
    ["'ann''s'!C:C", "Ann's 0,2,1048575,2"],
    ['total', 'My Sheet 8,1,8,1'],
    ['Rate', 'Sheet1 0,0,2,0'],
    ["'My Sheet'!Rate", null],
    ['Nowhere!A1', null],
    ['XFE1', null],
    ['A1048577', null],
    ['0:3', null],
    ['A1:B2:C3', null],
    ['', null],
  ]
  for (const [text, expected] of cases) {
    const found = app.parseRefText(text)
    const cells = found && `${found.sheet.name} ${[found.r1, found.c1, found.r2, found.c2]}`
    assert.equal(cells, expected, text)
  }
})

test('a new name is given to the selection; names that exist stay as they are', t => {
  t.mock.method(console, 'error', () => {})
  const app = headlessApp()
  app.wb.renameSheet(app.sheet, 'Q 1')
  app.setSelection({ r1: 1, c1: 1, r2: 8, c2: 1 })
  app.goToReference('Sales')
  assert.equal(app.wb.getName('sales')?.formula, "'Q 1'!$B$2:$B$9")
  app.doUndo()
  assert.equal(app.wb.getName('Sales'), null)

  app.wb.defineName('Rate', '=0.05')
  for (const text of ['Rate', '2x', 'R']) app.goToReference(text)
  assert.equal(app.wb.getName('Rate')?.formula, '0.05')
  const invalid = "Reference isn't valid."
  assert.deepEqual(messagesOf(app), [invalid, invalid, 'The name that you entered is not valid.'])

  // The name of a table stands for its data.
  app.doCreateTable({ r1: 1, c1: 1, r2: 3, c2: 2 }, true, null)
  app.goToReference('table1')
  assert.deepEqual([app.range, app.wb.getName('Table1')], [{ r1: 2, c1: 1, r2: 3, c2: 2 }, null])
})

test('a cell under a merged area is none to go to: the whole area is selected, and what is typed shows', () => {
  const app = headlessApp()
  app.sheet.merges = [{ r1: 1, c1: 1, r2: 1, c2: 2 }]
  const cases: [text: string, range: number[]][] = [
    ['C2', [1, 1, 1, 2]],
    ['B2', [1, 1, 1, 2]],
    ['C1:C3', [0, 1, 2, 2]],
    ['C:C', [0, 2, 1_048_575, 2]],
  ]
  for (const [text, range] of cases) {
    app.goToReference(text)
    const { r1, c1, r2, c2 } = app.range
    assert.deepEqual([r1, c1, r2, c2], range, text)
  }
  app.goToReference('C2')
  assert.deepEqual(app.sel.active, { r: 1, c: 1 })
})
