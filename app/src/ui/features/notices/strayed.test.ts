import assert from 'node:assert/strict'
import { test } from 'node:test'
import { appWithRows, inputsOf, typeRows } from '../../testing/sheet-fixture.ts'
import { type NoticeAction, notices } from '../../widgets/elements.ts'

test('a record that is moved into the list of another sheet can read that one', async t => {
  const show = t.mock.method(notices, 'show', () => null)
  const record = (r: number, name: string, mark: number, last: number): string =>
    `${name}|${mark}|=B${r}*Weight|=RANK(B${r},B$3:B$${last})`
  const app = appWithRows('Weight|2', 'Name|Mark|Points|Rank', ...['a', 'b', 'c'].map((n, i) => record(i + 3, n, i, 5)))
  const first = app.sheet
  app.insertSheet()
  for (const sheet of [first, app.sheet]) app.wb.defineName('Weight', `=${sheet.name}!$B$1`, sheet)
  typeRows(app, 'A1', [
    'Weight|3',
    'Name|Mark|Points|Rank',
    record(3, 'x', 7, 6),
    record(4, 'y', 8, 6),
    '',
    record(6, 'z', 9, 6),
  ])
  const second = app.sheet

  app.activateSheet(first)
  app.setSelection({ r1: 3, c1: 0, r2: 3, c2: 3 })
  app.cut()
  app.activateSheet(second)
  app.selectCell(4, 0)
  await app.paste()
  assert.deepEqual(inputsOf(app, 'C5:D5'), ['=B5*Sheet1!Weight|=RANK(B5,Sheet1!B$3:B$5)'])

  const [text, , action] = show.mock.calls.at(-1)!.arguments as unknown as [string, number, NoticeAction]
  assert.equal(text, 'Formulas in row 5 still read the sheet "Sheet1".')
  action.run()
  assert.deepEqual(inputsOf(app, 'C5:D5'), ['=B5*Weight|=RANK(B5,B$3:B$6)'])
  assert.deepEqual([second.getValue(4, 2), second.getValue(4, 3)], [3, 4])
  app.doUndo()
  assert.deepEqual(inputsOf(app, 'C5:C5'), ['=B5*Sheet1!Weight'])
})
