import assert from 'node:assert/strict'
import { test } from 'node:test'
import { dateToSerial } from '../../../engine/core/index.ts'
import { type SplitOptions, splitText } from '../../../engine/edit/split-text.ts'
import { internStyle } from '../../../engine/workbook/style.ts'
import type { App } from '../../app.ts'
import { messagesOf } from '../../testing/headless.ts'
import { appWithRows, inputsOf, rect } from '../../testing/sheet-fixture.ts'
import { notices } from '../../widgets/index.ts'

test('repeated rows go, the others close up with their notes and formulas', () => {
  const app = appWithRows('Fruit|Size', 'Apple|1', 'apple|1', "'5|1", '5|=B3*2', 'APPLE|1')
  app.sheet.comments.set(4 * 16384, { text: 'five', author: '' })
  app.removeDuplicates(rect('A1:B6'), [0, 1], true)
  assert.deepEqual(inputsOf(app, 'A1:B6'), ['Fruit|Size', 'Apple|1', "'5|1", '5|=B2*2', '|', '|'])
  assert.deepEqual([...app.sheet.comments.keys()], [3 * 16384])
  app.doUndo()
  assert.deepEqual(inputsOf(app, 'A3:B5'), ['apple|1', "'5|1", '5|=B3*2'])
  app.removeDuplicates(rect('A2:B3'), [0], false)
  app.removeDuplicates(rect('A4:B5'), [0], false)
  assert.deepEqual(messagesOf(app), [
    '2 duplicate values found and removed; 3 unique values remain.',
    '1 duplicate value found and removed; 1 unique value remain.',
    'No duplicate values found.',
  ])
})

test('rates right beside a list stay when repeated rows go', () => {
  const rates = ['Item|Hours|Price||', 'a|2|=B2*$E$2*$E$3|Rate|10', 'a|2|=B3*$E$2*$E$3|Tax|50%', 'b|4|=B4*$E$2*$E$3']
  const app = appWithRows(...rates)
  app.removeDuplicates(rect('A1:E4'), [0, 1, 2, 3, 4], true)
  assert.deepEqual(inputsOf(app, 'A2:E4'), ['a|2|=B2*$E$2*$E$3|Rate|10', 'b|4|=B3*$E$2*$E$3|Tax|50%', '||||'])
  app.doUndo()
  assert.deepEqual(inputsOf(app, 'A1:E3'), rates.slice(0, 3))

  // Two rates that are the same for now stay two, also where a formula was pointed at another record.
  const alike = appWithRows('Item|Hours|Price||', 'a|2|=B2*$E$2*$E$3|Rate|2', 'a|2|=B3*$E$2*$E$3|Tax|2', 'b|4|=C3*$E$3')
  alike.removeDuplicates(rect('A1:E4'), [0, 1, 2, 3, 4], true)
  assert.deepEqual(inputsOf(alike, 'A2:E3'), ['a|2|=B2*$E$2*$E$3|Rate|2', 'b|4|=C2*$E$3|Tax|2'])
})

test('formulas that were pointed at other records go on reading these when repeated rows go', () => {
  // Each car leaves with the mileage of its last trip, also where that stands in a row that goes.
  const trips = ['No|Car|Start|End', '1|Red|100|160', '1|Red|100|160', '2|Blue|50|90', '3|Red|=D3|200', '4|Blue|=D4|99']
  const app = appWithRows(...trips)
  app.removeDuplicates(rect('A1:D6'), [0, 1, 2, 3], true)
  assert.deepEqual(inputsOf(app, 'A3:D6'), ['2|Blue|50|90', '3|Red|=D2|200', '4|Blue|=D3|99', '|||'])
  app.doUndo()
  assert.deepEqual(inputsOf(app, 'A1:D6'), trips)

  // A row that repeats another one in some columns only may have another sum.
  const sums = appWithRows('Car|Start|End|Sum', 'Red|1|2', 'Red|1|9', 'Blue|3|4', 'Green|5|6', 'Grey|7|8|=SUM(B3:C3)')
  sums.removeDuplicates(rect('A1:D6'), [0], true)
  assert.deepEqual(inputsOf(sums, 'D5:D5'), ['=SUM(#REF!)'])
})

test('a table ends at its last record, and a total moves up to it', () => {
  const list = ['Item|Price', 'a|1', 'b|2', 'a|1', 'a|1', 'Total|=SUM(B2:B5)', 'below|x']
  const app = appWithRows(...list)
  app.wb.setInput(app.sheet, 0, 3, '=SUM(B2:B5)+LEN(A7)')
  app.removeDuplicates(rect('A1:B5'), [0, 1], true)
  assert.deepEqual(inputsOf(app, 'A1:B7'), ['Item|Price', 'a|1', 'b|2', 'Total|=SUM(B2:B3)', '|', '|', 'below|x'])
  assert.deepEqual([app.sheet.getValue(3, 1), app.sheet.getValue(0, 3)], [3, 8])
  app.doUndo()
  assert.deepEqual([inputsOf(app, 'A1:B7'), app.sheet.getValue(0, 3)], [list, 10])

  const other = appWithRows('Item', 'a', 'b', 'a', 'below')
  other.wb.addTable(other.sheet, rect('A1:A4'), {})
  other.removeDuplicates(rect('A1:A4'), [0], true)
  assert.deepEqual([other.sheet.tables[0]!.r2, inputsOf(other, 'A1:A5')], [2, ['Item', 'a', 'b', '', 'below']])

  // A row that was a blank record is none any more, though nothing in it has changed.
  const blank = appWithRows('Item', 'a', 'a', '')
  blank.wb.addTable(blank.sheet, rect('A1:A4'), {})
  blank.wb.setInput(blank.sheet, 3, 2, '=ISERROR(Table1[@Item])')
  assert.equal(blank.sheet.getValue(3, 2), false)
  blank.removeDuplicates(rect('A1:A4'), [0], true)
  assert.deepEqual([blank.sheet.tables[0]!.r2, blank.sheet.getValue(3, 2)], [2, true])
})

test('what compares with the next record, or goes on from the one before, does so without repeated ones', () => {
  const list = [
    'Time|Reading|Used',
    ...[1, 2, 2, 3, 3].map((v, i) => `${v}|${v * 10}|=IF(B${i + 3}="",0,B${i + 3}-B${i + 2})`),
  ]
  const left = [2, 3, 4].map(r => `=IF(B${r + 1}="",0,B${r + 1}-B${r})`)
  for (const [total, isTable] of [
    ['', true],
    ['Total|=SUM(B2:B6)', false],
    ['Total|=SUBTOTAL(9,B2:B6)', false],
  ] as const) {
    const app = appWithRows(...list, total)
    if (isTable) app.doCreateTable(rect('A1:C6'), true, null)
    app.removeDuplicates(rect(total.includes('SUBTOTAL') ? 'A1:C7' : 'A1:C6'), [0], true)
    assert.deepEqual(inputsOf(app, 'C2:C4'), left, total)
  }
  const balances = appWithRows(
    'Id|In|Balance',
    '1|5|=B2',
    '2|3|=C2+B3',
    '2|3|=C3+B4',
    '3|1|=C4+B5',
    'Total|=SUBTOTAL(9,B2:B5)',
  )
  balances.removeDuplicates(rect('A1:C6'), [0], true)
  assert.deepEqual(inputsOf(balances, 'C2:C4'), ['=B2', '=C2+B3', '=C3+B4'])
})

test('dates and invoice numbers that count on stay with their records when others go', () => {
  const list = ['Day|No|Who', '2026-06-01|1001|a', '=A2+1|=B2+1|a', '=A3+1|=B3+1|b', '=A4+1|=B4+1|a', '=A5+1|=B5+1|c']
  const valuesIn = (app: App): string[] =>
    [1, 2, 3, 4, 5].map(r => [0, 1, 2].map(c => app.sheet.getValue(r, c) ?? '').join('|')).filter(row => row !== '||')
  for (const kind of ['list', 'total', 'table']) {
    const app = appWithRows(...list, kind === 'total' ? 'Total||=COUNTA(C2:C6)' : '')
    if (kind === 'table') app.doCreateTable(rect('A1:C6'), true, null)
    const before = valuesIn(app)
    app.removeDuplicates(rect('A1:C6'), [2], true)
    const left = valuesIn(app).slice(0, 3)
    assert.deepEqual(left, [before[0], before[2], before[4]], kind)
    app.doUndo()
    assert.deepEqual(valuesIn(app), before, kind)
    // Sorted, they are made of records further away.
    app.sortRange(rect('A1:C6'), [{ col: 2 }], true)
    const sorted = valuesIn(app)
    app.removeDuplicates(rect('A1:C6'), [2], true)
    assert.deepEqual(valuesIn(app).slice(0, 3), [sorted[0], sorted[3], sorted[4]], kind)
    app.doUndo()
    app.doUndo()
    if (kind !== 'table') continue
    for (const rows of ['3:3', '2:2', '3:4', '2:5', '5:6']) {
      const [from, to] = rows.split(':').map(Number) as [number, number]
      app.selectCell(from - 1, 0)
      app.setSelection(rect(`A${from}:C${to}`))
      app.deleteRows()
      const gone = before.filter((_, i) => i + 2 < from || i + 2 > to)
      assert.deepEqual(valuesIn(app), gone, rows)
      app.doUndo()
    }
  }
})

test('a balance goes on from the record that is left when one goes beside inserted rows that are still blank', () => {
  const app = appWithRows('In|Left', '1|=A2', '2|=B2+A3', '3|=B3+A4', '4|=B4+A5', '5|=B5+A6')
  app.setSelection(rect('A4:B5'))
  app.insertRows()
  app.selectCell(2, 0)
  app.deleteRows()
  assert.deepEqual(inputsOf(app, 'B2:B7'), ['=A2', '', '', '=B2+A5', '=B5+A6', '=B6+A7'])
})

test("what is left of a prepaid card doesn't miss a visit that goes", () => {
  const valuesIn = (app: App): unknown[] => [1, 2, 3, 4, 5].map(r => app.sheet.getValue(r, 1))
  for (const step of ['-$D$1', '-10']) {
    const app = appWithRows('Who|Left||10', 'a|100', `b|=B2${step}`, `b|=B3${step}`, `c|=B4${step}`)
    app.removeDuplicates(rect('A1:B5'), [0], true)
    assert.deepEqual(valuesIn(app), [100, 90, 80, null, null], step)
    app.doUndo()
    app.doCreateTable(rect('A1:B5'), true, null)
    app.selectCell(3, 0)
    app.insertRows()
    assert.deepEqual(valuesIn(app), [100, 90, 80, 70, 60], step)
    app.deleteRows()
    assert.deepEqual(valuesIn(app), [100, 90, 80, 70, null], step)
    // Sorted by who came, each goes on from one further away.
    app.sortRange(rect('A1:B5'), [{ col: 0, dir: -1 }], true)
    app.selectCell(2, 0)
    app.deleteRows()
    assert.deepEqual(valuesIn(app), [70, 80, 100, null, null], step)
  }
})

test('days in a formatted column and repeated names stay with their records when the first one goes', () => {
  const app = appWithRows('Day|Team|Who', '2026-06-01|Red|a', '=A2+7|=B2|b', '=A3+7|=B3|c', '=A4+7|=B4|d')
  app.sheet.colStyles.set(0, internStyle({ numFmt: 'yyyy-mm-dd' })!)
  app.doCreateTable(rect('A1:C5'), true, null)
  const valuesIn = (): unknown[] => [1, 2, 3].map(r => [0, 1, 2].map(c => app.sheet.getValue(r, c)).join(' '))
  const before = valuesIn()
  app.selectCell(1, 0)
  app.deleteRows()
  assert.deepEqual(valuesIn().slice(0, 2), before.slice(1))
  app.selectCell(2, 0)
  app.deleteRows()
  assert.equal(app.sheet.getValue(2, 0), dateToSerial(2026, 6, 22))
})

test('entries beside a table that loses repeated records are told', () => {
  for (const [column, isTold] of [
    ['1 2 3', true],
    ['=A2 =A3 =A4', false],
  ] as const) {
    const app = appWithRows('Item|', ...column.split(' ').map((entry, i) => `${'aab'[i]}|${entry}`))
    app.doCreateTable(rect('A1:A4'), true, null)
    app.removeDuplicates(rect('A1:A4'), [0], true)
    assert.equal(/Entries right beside the table stayed/.test(messagesOf(app).at(-1)!), isTold)
  }
})

test('records that only differ in their running totals are told', () => {
  const list = [
    'Order|Sum|So far',
    ...['a|5', 'b|7', 'a|5', 'b|7'].map((row, i) => `${row}|=SUM(B$2:B${i + 2})`),
    '||=0',
  ]
  for (const [cols, told] of [
    [[0, 1, 2], /^No duplicate values found\.\n\nRows that repeat what .* formulas: 2\. /],
    [[0, 1], /^2 duplicate values found and removed; 3 unique values remain\.$/],
    [[2], /^No duplicate values found\.$/],
  ] as const) {
    const app = appWithRows(...list)
    app.removeDuplicates(rect('A1:C6'), cols, true)
    assert.match(messagesOf(app).at(-1)!, told)
  }
  // A balance goes on from a typed one.
  const app = appWithRows('Text|Sum|Balance', 'a|5|105', 'b|7|=C2+B3', 'a|5|=C3+B4', 'b|7|=C4+B5')
  app.removeDuplicates(rect('A1:C5'), [0, 1, 2], true)
  assert.match(messagesOf(app).at(-1)!, /formulas: 2\. /)
})

test('repeated rows that a filter hides stay, and are hidden where they come to', () => {
  const app = appWithRows('Fruit', 'a', 'b', 'b', 'a', 'c')
  app.selectCell(0, 0)
  app.toggleFilter()
  app.setFilterCriteria(0, { values: ['a', 'c'] })
  app.removeDuplicates(rect('A1:A6'), [0], true)
  assert.deepEqual(inputsOf(app, 'A2:A6'), ['a', 'b', 'b', 'c', ''])
  assert.deepEqual(
    [1, 2, 3, 4].map(r => app.sheet.isRowFiltered(r)),
    [false, true, true, false],
  )
})

test('totals among records go on adding up what is left of them', () => {
  const app = appWithRows('Item|Sum', 'a|1', 'a|1', 'b|2', 'A|=SUM(B2:B4)', 'a|1', 'c|3', 'C|=SUM(B6:B7)', 'All|=B5+B8')
  app.removeDuplicates(rect('A1:B8'), [0, 1], true)
  assert.deepEqual(inputsOf(app, 'A2:B9'), [
    ...['a|1', 'b|2', 'A|=SUM(B2:B3)', 'c|3', 'C|=SUM(B5:B5)', 'All|=B4+B6'],
    ...['|', '|'],
  ])
})

test('what reads the totals of a table finds them again when subtotals among its records move up', () => {
  const app = appWithRows('Item|Sum', 'a|1', 'a|1', 'A|=SUM(B2:B3)', 'b|2')
  app.doCreateTable(rect('A1:B5'), true, null)
  app.selectCell(1, 0)
  app.toggleTotalRow()
  app.wb.setInput(app.sheet, 0, 4, '=Table1[[#Totals],[Sum]]')
  app.removeDuplicates(rect('A1:B5'), [0], true)
  app.wb.setInput(app.sheet, 1, 1, '10')
  assert.deepEqual([app.sheet.getValue(4, 1), app.sheet.getValue(0, 4)], [22, 22])
})

test('a text splits at separators or at fixed places', () => {
  const cases: [text: string, options: SplitOptions, fields: string[]][] = [
    ['a,b,,c', { comma: true }, ['a', 'b', '', 'c']],
    ['a,b,,c', { comma: true, consecutive: true }, ['a', 'b', 'c']],
    [',a', { comma: true, consecutive: true }, ['', 'a']],
    ['"1,2",3', { comma: true }, ['1,2', '3']],
    ['5" pipe,"a ""b""",', { comma: true }, ['5" pipe', 'a "b"', '']],
    ['  1.00   12.3 ', { space: true, consecutive: true }, ['1.00', '12.3']],
    ['100.00   -1.2', { space: true, consecutive: true }, ['100.00', '-1.2']],
    [' a', { space: true }, ['', 'a']],
    ['', { space: true, consecutive: true }, ['']],
    ['a b;c|d', { space: true, semicolon: true, other: '|' }, ['a', 'b', 'c', 'd']],
    ['a,b', {}, ['a,b']],
    ['abcdefgh', { fixed: true, breaks: [3, 6] }, ['abc', 'def', 'gh']],
    ['ab', { fixed: true, breaks: [3, 6] }, ['ab', '', '']],
  ]
  for (const [text, options, fields] of cases) assert.deepEqual(splitText(text, options), fields, text)
})

test('the fields of a column become values of their own, over other data only when the user agrees', async () => {
  const app = appWithRows('Ann Lee|old|kept', '4006381333931 10%', '1234.5', "'=== x")
  const before = inputsOf(app, 'A1:C4')
  app.dialogs.confirm = async () => false
  await app.textToColumns(rect('A1:A4'), { space: true })
  assert.deepEqual(inputsOf(app, 'A1:C4'), before)
  app.dialogs.confirm = async () => true
  await app.textToColumns(rect('A1:A4'), { space: true })
  assert.deepEqual(inputsOf(app, 'A1:C4'), ['Ann|Lee|kept', '4006381333931|10%|', '1234.5||', "'===|x|"])
  assert.equal(app.sheet.getValue(1, 1), 0.1)
  await app.textToColumns(rect('A3:A3'), { other: '.', dest: 'D1' })
  assert.deepEqual(inputsOf(app, 'D1:E1'), ['1234|5'])
})

test('who splits lines that were pasted below a list hears that its totals leave them out', async t => {
  const told = t.mock.method(notices, 'show', () => null)
  const app = appWithRows('Item|Units||=SUM(B2:B4)', 'a|1', 'b|2', 'c|3', 'd,4', 'e,5')
  const texts = (): string => told.mock.calls.map(({ arguments: [text] }) => text).join()
  await app.textToColumns(rect('A2:A4'), { comma: true })
  assert.equal(texts(), '')
  await app.textToColumns(rect('A5:A6'), { comma: true })
  assert.match(texts(), /totals of this list don't include rows 5 to 6/)
})

test('texts with the decimal sign of another country become numbers', async () => {
  const app = appWithRows("'35", "'145,5", "'1.337,50 €", "'79,5", "'60,5")
  await app.textToColumns(rect('A1:A5'), {})
  assert.deepEqual(
    [0, 1, 2, 3, 4].map(r => app.sheet.getValue(r, 0)),
    [35, 145.5, 1337.5, 79.5, 60.5],
  )
})

test('dates are split as they are written, and stay dates where there is nothing to split', async () => {
  const app = appWithRows('3 May 1761', '3/5/1905', '3/5/2026 14:30', '38:30')
  await app.textToColumns(rect('A1:A4'), { space: true })
  assert.deepEqual(inputsOf(app, 'A1:C1'), ['3|May|1761'])
  const { sheet } = app
  const days = [1905, 2026].map(year => dateToSerial(year, 3, 5))
  assert.deepEqual(
    [1, 2, 3].map(r => sheet.getValue(r, 0)),
    [...days, 38.5 / 24],
  )
  assert.equal(sheet.getValue(2, 1), 14.5 / 24)
  await app.textToColumns(rect('A2:A2'), { other: '/', dest: 'E1' })
  assert.deepEqual(inputsOf(app, 'E1:G1'), ['3|5|1905'])
})

test('records that a filter hides are not split', async () => {
  const app = appWithRows('Ann Lee|', 'Bob Ray|Rome', 'Cy Fox|')
  app.sheet.filteredRows.add(1)
  app.dialogs.confirm = async () => true
  await app.textToColumns(rect('A1:A3'), { space: true })
  assert.deepEqual(inputsOf(app, 'A1:B3'), ['Ann|Lee', 'Bob Ray|Rome', 'Cy|Fox'])
})

test('columns that would not fit are refused before anything is written', async () => {
  const app = appWithRows('a,b')
  for (const dest of ['XFD1', 'D4']) {
    app.sheet.merges = [rect('D4:E4')]
    await app.textToColumns(rect('A1:A1'), { comma: true, dest })
  }
  assert.equal(app.sheet.cells.size, 1)
  assert.deepEqual(
    messagesOf(app).map(message => message.split('.')[0]),
    ['The columns would reach beyond the end of the sheet', 'Some of these cells are merged'],
  )
})

test('formulas that count new subtotals are named once the results are there, however many wait for them', async () => {
  const many = Array.from({ length: 1200 }, (_, i) => `${i < 600 ? 'a' : 'b'}|${i}|=RANK(B${i + 2},B$2:B$1201)`)
  const app = appWithRows('City|Amount|Place', ...many)
  const show = notices.show
  const told = new Promise<string>(resolve => {
    notices.show = text => (resolve(text), null)
  })
  try {
    await app.addSubtotals(rect('A1:C1201'), 0, 'sum', [1], true)
    // Each total is larger than any amount.
    assert.equal(
      await told,
      'The formulas in C2, C3, C4, C5 and 1,196 more count the new totals, too: their results have changed.',
    )
  } finally {
    notices.show = show
  }
})
