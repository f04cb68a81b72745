import assert from 'node:assert/strict'
import { test } from 'node:test'
import { addr } from '../../../engine/core/index.ts'
import type { App } from '../../app.ts'
import { editText } from '../../sheet/editor/edit-text.ts'
import { messagesOf } from '../../testing/headless.ts'
import { appWithRows, inputsOf, rect } from '../../testing/sheet-fixture.ts'
import type { FindOptions } from './index.ts'
import type { SpecialOptions } from './special.ts'

const places = (app: App, options: Partial<FindOptions>): string =>
  app
    .findAll({ what: '', within: 'sheet', lookIn: 'values', ...options })
    .map(({ sheet, r, c }) => (sheet === app.sheet ? '' : `${sheet.name}!`) + addr(r, c))
    .join(' ')

test('cells are found by what they show, by what was typed, or by their notes', () => {
  const app = appWithRows('$5.00|15|=A1+0', 'apple|Pie|5', '|apple pie')
  const other = app.wb.addSheet('Other')
  app.wb.setInput(other, 0, 0, '5')
  app.sheet.comments.set(2, { text: 'has 5 apples', author: '' })

  assert.equal(places(app, { what: '5' }), 'A1 B1 C1 C2')
  assert.equal(places(app, { what: '5', byCols: true }), 'A1 B1 C1 C2')
  assert.equal(places(app, { what: 'p*e', byCols: true }), 'A2 B2 B3')
  assert.equal(places(app, { what: '5', matchEntire: true }), 'C1 C2')
  assert.equal(places(app, { what: 'A1', lookIn: 'formulas' }), 'C1')
  assert.equal(places(app, { what: 'apple', lookIn: 'notes' }), 'C1')
  assert.equal(places(app, { what: '5', within: 'workbook', matchEntire: true }), 'C1 C2 Other!A1')
  app.setSelection(rect('B1:B3'))
  assert.equal(places(app, { what: '5' }), 'B1')
  assert.equal(places(app, { what: '5', within: 'workbook', matchEntire: true }), 'C1 C2 Other!A1')
})

test('Find Next gets on where protection lets nobody select cells', () => {
  const app = appWithRows('cat', 'dog', 'cat')
  app.sheet.protection = { selectLocked: false }
  const options: FindOptions = { what: 'cat', within: 'sheet', lookIn: 'values' }
  assert.deepEqual([app.findNext(options)?.r, app.findNext(options)?.r], [2, 0])
})

test('Find Next goes round, and Replace changes the cell it stands on', () => {
  const app = appWithRows('cat|dog', 'Cattle|=LEN("cat")')
  const options: FindOptions = { what: 'cat', with: 'cow', within: 'sheet', lookIn: 'values' }
  const next = (): string => {
    const hit = app.findNext(options)
    return hit ? addr(hit.r, hit.c) : 'none'
  }
  assert.deepEqual([next(), next()], ['A2', 'A1'])
  app.replaceOne(options)
  assert.deepEqual(inputsOf(app, 'A1:B2'), ['cow|dog', 'Cattle|=LEN("cat")'])
  assert.equal(addr(app.sel.active.r, app.sel.active.c), 'A2')

  // Selected cells stay what is searched.
  const list = appWithRows('cat', 'cat', 'cat', 'cat')
  list.setSelection(rect('A2:A3'))
  for (let i = 0; i < 5; i++) list.replaceOne(options)
  assert.deepEqual([inputsOf(list, 'A1:A4'), list.sel.ranges], [['cat', 'cow', 'cow', 'cat'], [rect('A2:A3')]])
})

test('Replace All is one step, and leaves alone what would be no formula or is locked', () => {
  const app = appWithRows('=SUM(A2)|A2', '7|x')
  const options: FindOptions = { what: 'A2', with: 'B2', within: 'workbook', lookIn: 'values' }
  assert.equal(app.replaceAll(options), 2)
  assert.deepEqual(inputsOf(app, 'A1:B2'), ['=SUM(B2)|B2', '7|x'])
  assert.equal(app.replaceAll({ ...options, what: ')', with: '' }), 0)
  app.doUndo()
  assert.deepEqual(inputsOf(app, 'A1:B2'), ['=SUM(A2)|A2', '7|x'])

  app.wb.setStyle(app.sheet, 0, 1, { locked: false })
  app.sheet.protection = {}
  assert.equal(app.replaceAll({ ...options, within: 'sheet' }), 1)
  assert.deepEqual(inputsOf(app, 'A1:B2'), ['=SUM(A2)|B2', '7|x'])

  const months = appWithRows('cat', 'cat')
  const [feb] = [months.wb.copySheet(months.sheet, 1), months.wb.copySheet(months.sheet, 2)]
  months.setGroup([feb.uid])
  assert.equal(months.replaceAll({ ...options, what: 'cat', within: 'sheet' }), 4)
  assert.deepEqual(
    months.wb.sheets.map(sheet => sheet.getValue(1, 0)),
    ['B2', 'B2', 'cat'],
  )
  assert.deepEqual([months.undo.undos.length, months.isGrouped()], [1, true])
})

test('Replace All tells whether the text stands also beside the selected cells', () => {
  const app = appWithRows('Ben|Ben', 'Ben|Ann')
  const left = (what: string, area: string, within: FindOptions['within'] = 'sheet'): boolean => {
    app.setSelection(rect(area))
    const options: FindOptions = { what, with: `${what}ny`, within, lookIn: 'values' }
    app.replaceAll(options)
    return app.isLeftBeside(options)
  }
  assert.deepEqual([left('Ben', 'A1:A2'), left('Ann', 'B1:B2'), left('Ben', 'A1:B2')], [true, false, false])
  assert.deepEqual([left('Ben', 'A1'), left('Ben', 'A1:A2', 'workbook')], [false, false], 'all were searched')
})

test('Go To Special selects cells by what they are', () => {
  const app = appWithRows('1|two|=1/0', '=A1|', '||=TRUE')
  app.sheet.comments.set(1, { text: 'note', author: '' })
  app.sheet.hiddenRows.add(1)
  const every = { numbers: true, text: true, logicals: true, errors: true }
  const selected = (options: SpecialOptions): string => {
    app.selectCell(0, 0)
    const count = app.goToSpecial(options)
    return `${count}: ${app.sel.ranges.map(({ r1, c1, r2, c2 }) => addr(r1, c1) + (r1 === r2 && c1 === c2 ? '' : `:${addr(r2, c2)}`)).join(' ')}`
  }
  assert.equal(selected({ kind: 'constants', ...every }), '2: A1:B1')
  assert.equal(selected({ kind: 'constants', text: true }), '1: B1')
  assert.equal(selected({ kind: 'formulas', ...every, numbers: false }), '2: C1 C3')
  assert.equal(selected({ kind: 'notes' }), '1: B1')
  assert.equal(selected({ kind: 'blanks' }), '4: B2:B3 C2 A3')
  assert.equal(selected({ kind: 'lastCell' }), '1: C3')
  app.setSelection(rect('A1:B3'))
  assert.equal(app.goToSpecial({ kind: 'visible' }), 2)
  app.setSelection(rect('A1:D3'))
  app.sheet.hiddenCols.add(1)
  app.goToSpecial({ kind: 'visible' })
  assert.deepEqual(app.sel.ranges, ['A1:A1', 'C1:D1', 'A3:A3', 'C3:D3'].map(rect))
  assert.equal(selected({ kind: 'validation' }), '0: A1')
  assert.deepEqual(messagesOf(app), ['No cells were found.'])

  app.wb.setInput(app.sheet, 1_048_575, 16_383, 'x')
  // A walk over all of these cells would not end before the memory does.
  assert.match(selected({ kind: 'blanks' }), /^17179869178: D1:XFC1048576 /)

  const gaps = appWithRows()
  for (let r = 0; r < 24_000; r += 2) gaps.wb.setValue(gaps.sheet, r, 1, r)
  gaps.setSelection(rect('B1:B24000'))
  assert.equal(gaps.goToSpecial({ kind: 'blanks' }), 12_000)
  gaps.commitEdit({ uid: gaps.sheet.uid, r: 1, c: 1 }, '=B1', { fillSelection: true })
  assert.equal(gaps.sheet.getValue(23_999, 1), 23_998)
})

test('hidden sheets are searched, but not gone to, and not at all in a protected workbook', () => {
  const app = appWithRows('|x')
  const secret = app.wb.addSheet('Secret')
  app.wb.setInput(secret, 4, 0, 'pin')
  secret.hidden = true
  const pin: FindOptions = { what: 'pin', with: 'x', within: 'workbook', lookIn: 'formulas' }
  app.selectCell(0, 1)
  assert.equal(app.findNext(pin)?.sheet, secret)
  assert.deepEqual([app.sheet.name, app.sel.active], ['Sheet1', { r: 0, c: 1 }])
  app.wb.protection = {}
  app.markDirty()
  assert.deepEqual([app.findAll(pin).length, app.replaceAll(pin)], [0, 0])
  assert.equal(secret.getValue(4, 0), 'pin')
})

test('what Replace leaves of a text is a number only where it means one', () => {
  const cases: [before: string[], what: string, after: (string | number)[]][] = [
    [['04109 Leipzig', '80331 Leipzig'], ' Leipzig', ['04109', '80331']],
    [['Room 3-4', 'Room 5'], 'Room ', ['3-4', 5]],
    [['No. 007'], 'No. ', ['007']],
    [['12 kg', '3.5 kg'], ' kg', [12, 3.5]],
    [['35 m²', '145,5 m²', '1.099,5 m²', '79,5 m²'], ' m²', [35, 145.5, 1099.5, 79.5]],
    [['1,2 x', '3 x', '1,3 x', '2,3 x'], ' x', ['1,2', '3', '1,3', '2,3']],
    [['#=1+1'], '#', [2]],
    [["'007x"], 'x', ['007']],
    [["'=A1 x"], ' x', ['=A1']],
  ]
  for (const [before, what, after] of cases) {
    const app = appWithRows(...before)
    app.replaceAll({ what, with: '', within: 'sheet', lookIn: 'values' })
    assert.deepEqual(
      after.map((_, r) => app.sheet.getValue(r, 0)),
      after,
    )
  }
  const app = appWithRows("'007")
  assert.equal(places(app, { what: '007', matchEntire: true, lookIn: 'formulas' }), 'A1')
})

test('dates, times and percentages are searched and replaced as they are typed', () => {
  const cases: [typed: string, what: string, by: string, after: string][] = [
    ['4/14/2026', '2026', '2027', '4/14/2027'],
    ['4/14/2026', '46', '48', '4/14/2026'],
    ['2026-04-14', '2026', '2027', '4/14/2027'],
    ['14-Apr-2026', '2026', '2027', '4/14/2027'],
    ['4/14/2026 8:30', '8:30', '9:30', '4/14/2026 9:30:00 AM'],
    ['2:15 PM', '2:15', '2:45', '2:45:00 PM'],
    ['19%', '19', '20', '20%'],
    ['$46.50', '46', '48', '48.5'],
    ['(45)', '-45', '-46', '-46'],
    ['12.50', '12.5', '13.5', '13.5'],
  ]
  for (const [typed, what, by, after] of cases) {
    const app = appWithRows(typed)
    const { numFmt } = app.sheet.getStyle(0, 0)
    app.replaceAll({ what, with: by, within: 'sheet', lookIn: 'values' })
    assert.equal(editText(app.sheet, 0, 0), after, typed)
    assert.equal(app.sheet.getStyle(0, 0).numFmt, numFmt)
    assert.equal(places(app, { what: after, lookIn: 'formulas' }), 'A1')
  }
})

test('Replace looks again at what it has changed, and at formulas that follow a new heading', () => {
  const app = appWithRows('Sum|x', 'aSum|', 'Sum b|2', 'c|3')
  app.doCreateTable({ r1: 0, c1: 0, r2: 3, c2: 0 }, true, null)
  app.wb.setInput(app.sheet, 1, 1, '=Table1[Sum]')
  const options = { what: 'Sum', with: 'Sums', lookIn: 'formulas', within: 'sheet', matchCase: true } as const
  const replaceAt = (r: number, c: number): string => {
    app.selectCell(r, c)
    app.replaceOne(options)
    return app
      .findAll(options)
      .map(hit => `${addr(hit.r, hit.c)} ${hit.text}`)
      .join(', ')
  }
  assert.equal(replaceAt(1, 0), 'A1 Sum, A2 aSums, B2 =Table1[Sum], A3 Sum b')
  assert.equal(replaceAt(0, 0), 'A1 Sums, A2 aSums, B2 =Table1[Sums], A3 Sum b')
  app.doUndo()
  assert.equal(replaceAt(2, 0), 'A1 Sum, A2 aSums, B2 =Table1[Sum], A3 Sums b')
})
