import assert from 'node:assert/strict'
import { test } from 'node:test'
import { appWithRows, cutTo, inputsOf, rect, typeRows } from '../../testing/sheet-fixture.ts'
import { type NoticeAction, notices } from '../../widgets/notices.ts'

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

test('a record that goes to the sheet of another month leaves one balance behind and joins the other', async t => {
  const show = t.mock.method(notices, 'show', () => null)
  const balance = (km: number, r: number): string => `${km}|${r === 2 ? '=A2' : `=B${r - 1}+A${r}`}`
  const cases: [isTable: boolean, rows: string][] = [false, true].flatMap(isTable =>
    ['A4:B4', 'A4:B5', 'A6:B6'].map((rows): [boolean, string] => [isTable, rows]),
  )
  for (const [isTable, rows] of cases) {
    const what = `${rows} ${isTable}`
    const app = appWithRows('Km|Balance', ...[1, 10, 100, 1000, 10_000].map((km, i) => balance(km, i + 2)))
    if (isTable) app.doCreateTable(rect('A1:B6'), true, null)
    const first = app.sheet
    app.insertSheet()
    const second = app.sheet
    typeRows(app, 'A1', ['Km|Balance', ...[2, 20, 200, 2000].map((km, i) => balance(km, i + 2))])
    if (isTable) app.doCreateTable(rect('A1:B5'), true, null)

    app.activateSheet(first)
    app.setSelection(rect(rows))
    await app.cut()
    app.activateSheet(second)
    const { r1, r2 } = rect(rows)
    app.setSelection({ r1: 2, c1: 0, r2: 2 + r2 - r1, c2: 1 })
    app.insertRows()
    app.selectCell(2, 0)
    await app.paste()
    const action = show.mock.calls.at(-1)!.arguments as unknown as [string, number, NoticeAction]
    assert.match(action[0], /^Formulas in row 3 still read the sheet "Sheet1"/, what)
    action[2].run()

    const moved = [1, 10, 100, 1000, 10_000].slice(r1 - 1, r2).reduce((sum, km) => sum + km, 0)
    const last = (sheet: typeof first): unknown =>
      Array.from({ length: 9 }, (_, r) => sheet.getValue(r, 1)).findLast(value => typeof value === 'number')
    assert.deepEqual([last(first), last(second)], [11_111 - moved, 2222 + moved], what)
  }
})

test('a record joins the balance of a table on another sheet as its first one, too, and below its last one', async t => {
  const show = t.mock.method(notices, 'show', () => null)
  for (const at of ['A2', 'A5']) {
    const app = appWithRows('Km|Balance', '1|=A2', '10|=B2+A3', '100|=B3+A4', '1000|=B4+A5')
    app.doCreateTable(rect('A1:B5'), true, null)
    const first = app.sheet
    app.insertSheet()
    const second = app.sheet
    typeRows(app, 'A1', ['Km|Balance', '2|=A2', '20|=B2+A3', '200|=B3+A4'])
    app.doCreateTable(rect('A1:B4'), true, null)
    if (at === 'A2') {
      app.selectCell(1, 0)
      app.insertRows()
    }
    app.activateSheet(first)
    app.setSelection(rect('A3:B3'))
    await app.cut()
    app.activateSheet(second)
    app.setSelection(rect(at))
    const before = show.mock.callCount()
    await app.paste()
    for (const call of show.mock.calls.slice(before))
      (call.arguments as unknown as [string, number, NoticeAction])[2].run()
    assert.deepEqual([first.getValue(4, 1), second.getValue(4, 1)], [1101, 232], at)
  }
})

test('a record in a row that was inserted on top of a list begins its balance', async t => {
  const show = t.mock.method(notices, 'show', () => null)
  for (const row of ['A2:B2', 'A3:B3']) {
    const app = appWithRows('Km|Balance', '1|=A2', '10|=B2+A3', '100|=B3+A4')
    const first = app.sheet
    app.insertSheet()
    const second = app.sheet
    typeRows(app, 'A1', ['Km|Balance', '2|=A2', '20|=B2+A3', '200|=B3+A4'])
    app.selectCell(1, 0)
    app.insertRows()
    app.activateSheet(first)
    app.setSelection(rect(row))
    await app.cut()
    app.activateSheet(second)
    app.selectCell(1, 0)
    const before = show.mock.callCount()
    await app.paste()
    const told = show.mock.calls.slice(before).map(call => call.arguments as unknown as [string, number, NoticeAction?])
    told.find(([text]) => text.startsWith('Formulas in row 2 still read'))?.[2]?.run()
    assert.deepEqual(inputsOf(app, 'B2:B4'), ['=A2', '=B2+A3', '=B3+A4'], row)
  }
})

test('records that a filter shows leave the balance of their list, and the first one begins no other anew', async t => {
  const show = t.mock.method(notices, 'show', () => null)
  const app = appWithRows('Km|Who|Balance', '1|a|=A2', '10|b|=C2+A3', '100|a|=C3+A4', '1000|b|=C4+A5', '10000|b|=C5+A6')
  const first = app.sheet
  app.insertSheet()
  const second = app.sheet
  typeRows(app, 'A1', ['Km|Who|Balance', '2|c|=A2', '20|c|=C2+A3', '200|c|=C3+A4', '2000|c|=C4+A5'])
  app.activateSheet(first)
  app.selectCell(1, 1)
  app.toggleFilter()
  app.setFilterCriteria(1, { values: ['a'], blanks: false })
  await cutTo(app, 'A2:C4', 'A6', second)
  assert.deepEqual(inputsOf(app, 'C6:C6'), ['=C5+A6'])
  const told = show.mock.calls.map(call => call.arguments as unknown as [string, number, NoticeAction?])
  told.find(([text]) => text.startsWith('Formulas in row 7 still read'))![2]!.run()
  assert.deepEqual([first.getValue(5, 2), second.getValue(6, 2)], [11_010, 2323])
})

test('copies of filtered records go on with the balance of the list that they join, and are values elsewhere', async () => {
  for (const isTable of [true, false]) {
    const app = appWithRows('Km|Who|Balance', '1|a|=A2', '10|b|=C2+A3', '100|a|=C3+A4', '1000|b|=C4+A5')
    const first = app.sheet
    app.insertSheet()
    const second = app.sheet
    typeRows(app, 'A1', ['Km|Who|Balance', '2|c|=A2', '20|c|=C2+A3', '200|c|=C3+A4'])
    if (isTable) app.doCreateTable(rect('A1:C4'), true, null)
    app.activateSheet(first)
    app.selectCell(1, 1)
    app.toggleFilter()
    app.setFilterCriteria(1, { values: ['b'], blanks: false })
    app.setSelection(rect('A3:C5'))
    await app.copy()
    app.activateSheet(second)
    app.selectCell(4, 0)
    await app.paste()
    assert.deepEqual(inputsOf(app, 'C5:C6'), ['=C4+A5', '=C5+A6'])
    app.selectCell(4, 6)
    await app.paste()
    assert.deepEqual(inputsOf(app, 'I5:I6'), ['11', '1111'])
  }
})

test('a year that is cut in two goes on with its balance on the next sheet', async () => {
  const app = appWithRows('Km|Balance', '1|=A2', '10|=B2+A3', '100|=B3+A4', '1000|=B4+A5')
  const first = app.sheet
  app.insertSheet()
  const second = app.sheet
  typeRows(app, 'A1', ['Km|Balance'])
  app.activateSheet(first)
  await cutTo(app, 'A2:B3', 'A2', second)
  assert.deepEqual([first.getCell(3, 1)?.input, first.getValue(4, 1)], ['=Sheet2!B3+A4', 1111])
})
