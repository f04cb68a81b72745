import assert from 'node:assert/strict'
import { test } from 'node:test'
import { appWithRows } from '../../testing/sheet-fixture.ts'
import { notices } from '../../widgets/elements.ts'

test('a number that the totals beside it leave out is told when it is typed', t => {
  const told = t.mock.method(notices, 'show', () => null)
  const cases: [rows: string[], r: number, c: number, typed: string, said: string | null][] = [
    [['1', '2', '', '=SUM(A1:A2)'], 2, 0, '3', "The totals in row 4 don't include row 3."],
    [['1|2||=SUM(A1:B1)'], 0, 2, '3', "The totals in column D don't include column C."],
    [['1', '2', '', '=SUM(A1:A2)'], 2, 0, 'x', null],
    [['1', '2', '', '=SUM(A1:A3)'], 2, 0, '3', null],
    [['1', '2', '9', '=SUM(A1:A2)'], 2, 0, '3', null],
    [['1', '2', '', '=MAX(A1:A2)+1'], 2, 0, '3', null],
  ]
  for (const [rows, r, c, typed, said] of cases) {
    const app = appWithRows(...rows)
    const home = { uid: app.sheet.uid, r, c }
    Object.assign(app.editor, { active: true, home, original: app.sheet.getCell(r, c)?.input ?? '' })
    const before = told.mock.callCount()
    assert.ok(app.commitEdit(home, typed))
    const [text] = told.mock.calls[before]?.arguments ?? [null]
    assert.equal(text === null ? null : String(text).split(/(?<=\.) /)[0], said, rows.join('/'))
    if (said === null) continue
    const count = told.mock.callCount()
    app.wb.setInput(app.sheet, r, c, '')
    Object.assign(app.editor, { original: '' })
    app.commitEdit(home, typed)
    assert.equal(told.mock.callCount(), count, 'it is said once')
  }
})
