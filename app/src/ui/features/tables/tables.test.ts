import assert from 'node:assert/strict'
import { test } from 'node:test'
import { absRange } from '../../../engine/core/index.ts'
import { pasteBlock } from '../../../engine/edit/blocks/index.ts'
import { dissolveTable } from '../../../engine/edit/tables/making.ts'
import { switchTotals } from '../../../engine/edit/tables/rows.ts'
import { reopened } from '../../../engine/files/package/package-fixture.ts'
import { Workbook } from '../../../engine/index.ts'
import type { Table } from '../../../engine/types.ts'
import { internStyle } from '../../../engine/workbook/style.ts'
import type { App } from '../../app.ts'
import { gridShortcut } from '../../sheet/keys/grid.ts'
import { messagesOf } from '../../testing/headless.ts'
import { appWithRows, inputsOf, rect, type } from '../../testing/sheet-fixture.ts'
import { notices } from '../../widgets/index.ts'
import { parseRange } from './index.ts'

function tableOf(app: App, area: string): Table {
  const table = app.doCreateTable(rect(area), true, 'TableStyleMedium2')
  assert.ok(table)
  app.selectCell(table.r1, table.c1)
  return table
}
const namesOf = (app: App): string =>
  app.sheet.tables.map(t => `${t.name} ${absRange(t)}: ${t.columns.map(c => c.name)}`).join(' | ')

test('a list becomes a table; without headers it gets a row for them', () => {
  const app = appWithRows('Item|4006381333931', 'Pen|2')
  app.wb.setStyle(app.sheet, 0, 0, { fill: '#ffff00', italic: true })
  tableOf(app, 'A1:B2')
  assert.equal(namesOf(app), 'Table1 $A$1:$B$2: Item,4006381333931')
  assert.deepEqual(app.sheet.getCell(0, 0)?.style, { italic: true })

  const bare = appWithRows('x|1', 'y|2')
  assert.ok(bare.doCreateTable(rect('A1:B2'), false, null))
  assert.deepEqual(inputsOf(bare, 'A1:B3'), ['Column1|Column2', 'x|1', 'y|2'])
  bare.doUndo()
  assert.deepEqual([inputsOf(bare, 'A1:B2'), bare.sheet.tables.length], [['x|1', 'y|2'], 0])

  app.wb.setInput(app.sheet, 4, 0, '=SEQUENCE(2)')
  app.sheet.merges.push(rect('D1:E1'))
  for (const area of ['B2:C3', 'D1:D2', 'A5:A6']) assert.equal(app.doCreateTable(rect(area), true, null), false)
  assert.deepEqual(
    messagesOf(app).map(text => text.slice(0, 27)),
    ["A table can't overlap anoth", "A table can't have merged c", "A table can't contain a spi"],
  )
})

test('typing renames columns, fills them and makes the table grow', () => {
  const app = appWithRows('Item|Price|Twice', 'Pen|2', 'Ink|5', '|', '=SUM(B2:B3)')
  tableOf(app, 'A1:C3')
  type(app, 'C2', '=[@Price]*2')
  assert.deepEqual(inputsOf(app, 'C2:C3'), ['=[@Price]*2', '=[@Price]*2'])
  type(app, 'A4', 'Cup')
  assert.equal(namesOf(app), 'Table1 $A$1:$C$4: Item,Price,Twice')
  assert.deepEqual(inputsOf(app, 'A4:C4'), ['Cup||=[@Price]*2'])

  app.wb.defineName('Prices', '=Table1[Price]')
  type(app, 'F1', '=SUM(Prices)+SUM(Table1[Price])')
  type(app, 'B5', '10')
  assert.equal(app.sheet.getValue(0, 5), 34)
  app.doUndo()
  assert.deepEqual([app.sheet.getValue(0, 5), inputsOf(app, 'B5:C5')], [14, ['|']])
  type(app, 'E1', '=SUM(Table1[Price])')
  type(app, 'B1', 'Cost')
  assert.deepEqual(inputsOf(app, 'E1:E1'), ['=SUM(Table1[Cost])'])
  type(app, 'B1', 'item')
  type(app, 'C1', '2024')
  type(app, 'D3', 'new')
  assert.equal(namesOf(app), 'Table1 $A$1:$D$4: Item,item2,2024,Column4')
  assert.equal(app.sheet.getValue(0, 2), '2024')
  app.selectCell(0, 1)
  app.clearContents()
  assert.equal(app.sheet.getValue(0, 1), 'item2')

  type(app, 'E2', '=A2')
  assert.deepEqual(inputsOf(app, 'E1:E2'), ['=SUM(Table1[item2])', '=A2'])
  type(app, 'E1', '')
  type(app, 'E2', '=[@item2]*10')
  assert.deepEqual(inputsOf(app, 'E2:E4'), ['=[@item2]*10', '=[@item2]*10', '=[@item2]*10'])

  // A column that holds something else is left alone.
  type(app, 'B4', '7')
  type(app, 'B2', '=1+1')
  assert.deepEqual(inputsOf(app, 'B2:B4'), ['=1+1', '5', '7'])
})

test('what was used since the record before begins with the second one, whichever cell the formula is typed into', () => {
  const app = appWithRows('Day|Meter|Used', '1|10', '2|15', '3|22')
  tableOf(app, 'A1:C4')
  type(app, 'C3', '=B3-B2')
  assert.deepEqual(inputsOf(app, 'C2:C4'), ['', '=B3-B2', '=B4-B3'])
  type(app, 'C4', '=(B4-B3)*2')
  assert.deepEqual(inputsOf(app, 'C2:C4'), ['', '=(B3-B2)*2', '=(B4-B3)*2'])
  type(app, 'A5', '4')
  type(app, 'B5', '30')
  assert.deepEqual(inputsOf(app, 'C5:C5'), ['=(B5-B4)*2'])
})

test('who types a formula over one of a column learns that the records above have it, too, and how to leave them', t => {
  const said: string[] = []
  t.mock.method(notices, 'show', (text: string) => void said.push(text))
  const cases: [address: string, formula: string, isTold: boolean][] = [
    ['C2', '=B2*5', false],
    ['C2', '=B2*6', false],
    ['C3', '=B3*6', false],
    ['C3', '=B3*7', true],
    ['C4', '=B4*8', false],
  ]
  const app = appWithRows('Date|Hours|Price', '1/2/2026|2', '7/2/2026|5', '8/2/2026|1')
  tableOf(app, 'A1:C4')
  for (const [address, formula, isTold] of cases) {
    said.length = 0
    type(app, address, formula)
    assert.equal(app.sheet.getCell(1, 2)?.input, formula.replace(/\d/, '2'))
    assert.equal(
      said.some(text => text.includes('Ctrl+Enter')),
      isTold,
      formula,
    )
  }
  const other = appWithRows('Date|Hours|Price', '1/2/2026|2|=B2*5', '7/2/2026|5|=B3*5')
  tableOf(other, 'A1:C3')
  other.sheet.filteredRows.add(2)
  type(other, 'C2', '=B2*6')
  assert.match(said.join(), /the filter hides/)

  app.setSelection(rect('C3:C4'))
  app.commitEdit({ uid: app.sheet.uid, r: 2, c: 2 }, '=B3*9', { fillSelection: true })
  assert.deepEqual(inputsOf(app, 'C2:C4'), ['=B2*8', '=B3*9', '=B4*9'])
})

test('who makes a table hears which formulas stand in its headings, or read these as numbers', t => {
  const told = t.mock.method(notices, 'show', () => null)
  const cases: [rows: string[], cell: string | null][] = [
    [['Asset|From|2026|2027', 'Van|2027|=IF(C$1>=$B2,9,0)|=IF(D$1>=$B2,9,0)'], 'C2'],
    [['Asset|From|2026|2027', 'Van|2027|5|=SUM(C:C)'], null],
    [['Item|2026|2027', 'Pen|5|9', '|=HLOOKUP(2027,A1:C2,2,FALSE)'], 'B3'],
    [['Net|19%', '100|=A2*B$1'], null],
    [['Item|Price', 'Pen|=LEN(A$1)'], null],
    [['Item|="Price "&A2', 'Pen|5'], 'B1'],
  ]
  for (const [rows, cell] of cases) {
    const app = appWithRows(...rows)
    told.mock.resetCalls()
    tableOf(app, `A1:${'ABCD'[rows[0]!.split('|').length - 1]}2`)
    const text = String(told.mock.calls[0]?.arguments[0] ?? '')
    assert.equal(
      /^Headings of a table are texts. (?:Formulas such as|The formula in) (\w+) /.exec(text)?.[1] ?? null,
      cell,
      rows.join(),
    )
  }
})

test('headings of tables have room for their text beside the button', () => {
  const app = appWithRows('Department|Age', 'IT|30')
  tableOf(app, 'A1:B2')
  type(app, 'C1', 'Years of service')
  const widths = (): (number | undefined)[] => [0, 1, 2].map(c => app.sheet.colWidths.get(c))
  // Letters are 7 pixels wide here.
  assert.deepEqual(widths(), [10 * 7 + 18 + 10, undefined, 16 * 7 + 18 + 10])
  app.doUndo()
  app.doUndo()
  assert.deepEqual(widths(), [undefined, undefined, undefined])
  // Without headings the first row holds a record like any other.
  app.doRedo()
  app.sheet.tables[0]!.header = false
  type(app, 'C1', 'Years of service')
  assert.equal(widths()[2], undefined)
})

test('a new row looks like the rows above it', () => {
  const app = appWithRows('Item|Price|Code', 'Pen|2|', 'Ink|5|')
  for (const r of [1, 2]) {
    app.wb.setStyle(app.sheet, r, 1, { numFmt: '$0.00' })
    app.wb.setStyle(app.sheet, r, 2, { numFmt: '@' })
  }
  // The last one is marked by hand.
  for (const c of [0, 1, 2]) app.wb.setStyle(app.sheet, 2, c, { fill: '#ffff00' })
  tableOf(app, 'A1:C3')
  type(app, 'C4', '007')
  const { sheet } = app
  assert.deepEqual(
    [0, 1, 2].map(c => sheet.getStyle(3, c)),
    [{}, { numFmt: '$0.00' }, { numFmt: '@' }],
  )
  assert.equal(sheet.getValue(3, 2), '007')
  app.doUndo()
  assert.equal(sheet.getCell(3, 1), undefined)
})

test('headers that are pasted one column further keep their names', () => {
  const app = appWithRows('Jan|Feb|Mar', '1|2|3', '|', 'Feb|Mar|Apr')
  tableOf(app, 'A1:C2')
  type(app, 'A5', '=SUM(Table1[Jan])')
  app.act('Paste', { type: 'cells', sheet: app.sheet, rects: [rect('A1:C1')] }, () => {
    pasteBlock(app.sheet, rect('A4:C4'), app.sheet, 0, 0)
  })
  assert.equal(namesOf(app), 'Table1 $A$1:$C$2: Feb,Mar,Apr')
  assert.deepEqual(inputsOf(app, 'A5:A5'), ['=SUM(Table1[Feb])'])
})

test('the total row comes last in a table of another size, and nothing is lost', () => {
  const app = appWithRows('Item|Price', 'Pen|2', 'Ink|5', '|', '|', 'below|')
  const table = tableOf(app, 'A1:B3')
  app.toggleTotalRow()
  app.resizeTable(table, rect('A1:B5'))
  assert.deepEqual(inputsOf(app, 'A4:B6'), ['|', 'Total|=SUBTOTAL(109,[Price])', 'below|'])
  app.resizeTable(table, rect('A1:B6'))
  assert.deepEqual(inputsOf(app, 'A5:B7'), ['|', 'Total|=SUBTOTAL(109,[Price])', 'below|'])
  app.resizeTable(table, rect('A1:B3'))
  assert.deepEqual(inputsOf(app, 'A2:B4'), ['Pen|2', 'Total|=SUBTOTAL(109,[Price])', 'Ink|5'])
  assert.deepEqual([namesOf(app), app.sheet.getValue(2, 1)], ['Table1 $A$1:$B$3: Item,Price', 2])
})

test('records that a smaller table leaves out keep their results', () => {
  for (const totals of [false, true]) {
    const app = appWithRows('Item|Price|Twice', 'Pen|2|', 'Ink|5|', 'Cap|7|')
    const table = tableOf(app, 'A1:C4')
    type(app, 'C2', '=[@Price]*2')
    type(app, 'E4', '=Table1[@Price]+1')
    if (totals) app.toggleTotalRow()
    if (totals) app.resizeTable(table, rect('A1:C4'))
    app.resizeTable(table, rect('A1:C3'))
    const r = [3, 4, 5].find(r => app.sheet.getValue(r, 0) === 'Cap')!
    assert.deepEqual([app.sheet.getValue(r, 2), app.sheet.getValue(r, 4)], [14, 8])
    type(app, `B${r + 1}`, '8')
    assert.deepEqual([app.sheet.getValue(r, 2), app.sheet.getValue(1, 2)], [16, 4])
  }
})

test('formulas go on reading columns that a smaller table leaves out', () => {
  const cases = [
    ['B1:C3', '=[@Price]*2 =SUM($A$2:$A$3) =A2'],
    ['A1:B3', '=Table1[@Price]*2 =SUM(Table1[Id]) =Table1[@Id]'],
    ['A1:A3', '=B2*2 =SUM(Table1[Id]) =Table1[@Id]'],
  ] as const
  for (const [area, formulas] of cases) {
    const app = appWithRows('Id|Price|Twice', '1|2|', '3|5|')
    const table = tableOf(app, 'A1:C3')
    for (const [at, text] of [
      ['C2', '=[@Price]*2'],
      ['E2', '=SUM(Table1[Id])'],
      ['F2', '=Table1[@Id]'],
    ] as const)
      type(app, at, text)
    app.resizeTable(table, rect(area))
    assert.equal(['C2:C2', 'E2:E2', 'F2:F2'].flatMap(at => inputsOf(app, at)).join(' '), formulas)
    assert.deepEqual([app.sheet.getValue(1, 2), app.sheet.getValue(1, 4), app.sheet.getValue(1, 5)], [4, 4, 1])
  }
})

test('the total row adds up amounts, and counts days and texts', () => {
  for (const [value, total] of [
    ['2', '109'],
    ['1:30', '109'],
    ['5/1/2027', '103'],
    ['x', '103'],
  ] as const) {
    const app = appWithRows('Item|Last', `Pen|${value}`)
    tableOf(app, 'A1:B2')
    app.toggleTotalRow()
    assert.deepEqual(inputsOf(app, 'A3:B3'), [`Total|=SUBTOTAL(${total},[Last])`])
  }
})

test('a table never grows over its neighbour', () => {
  const app = appWithRows('A|B', '1|2', 'C|D', '3|4')
  tableOf(app, 'A1:B2')
  tableOf(app, 'A3:B4')
  type(app, 'A3', 'See')
  assert.equal(namesOf(app), 'Table1 $A$1:$B$2: A,B | Table2 $A$3:$B$4: See,D')

  // An array beside it has no room in it.
  type(app, 'C3', '=SEQUENCE(2)')
  assert.deepEqual([namesOf(app).endsWith(': See,D'), app.sheet.getValue(3, 2)], [true, 2])

  // A header alone would take the next row too.
  const other = appWithRows('A', 'B', '1')
  tableOf(other, 'A2:A3')
  assert.equal(other.doCreateTable(rect('A1'), true, null), false)
})

test('total and header row come and go without touching what is around', () => {
  const app = appWithRows('Item|Unit Price', 'Pen|2', 'Ink|5', 'below|9')
  const other = app.wb.addSheet('Other')
  app.wb.setInput(other, 0, 0, '=Sheet1!B4')
  tableOf(app, 'A1:B3')
  app.toggleTotalRow()
  assert.deepEqual(inputsOf(app, 'A4:B5'), ['Total|=SUBTOTAL(109,[Unit Price])', 'below|9'])
  assert.deepEqual([app.sheet.getValue(3, 1), other.getCell(0, 0)?.input], [7, '=Sheet1!B5'])
  app.setColumnTotal(app.tableHere()!, 0, 'count')
  assert.deepEqual(inputsOf(app, 'A4:A4'), ['=SUBTOTAL(103,[Item])'])
  app.doUndo()
  app.doUndo()
  assert.deepEqual([inputsOf(app, 'A4:B4'), other.getCell(0, 0)?.input], [['below|9'], '=Sheet1!B4'])

  app.selectCell(1, 0)
  app.toggleHeaderRow()
  assert.deepEqual([inputsOf(app, 'A1:B2'), namesOf(app)], [['|', 'Pen|2'], 'Table1 $A$2:$B$3: Item,Unit Price'])
  app.toggleHeaderRow()
  assert.deepEqual(inputsOf(app, 'A1:B2'), ['Item|Unit Price', 'Pen|2'])
})

test('names are refused when they are taken or no names, and cells keep the look of a table that goes', async () => {
  const app = appWithRows('Item|Price', 'Pen|2', '=SUM(Table1[Price])')
  tableOf(app, 'A1:B2')
  app.wb.defineName('Rate', '=5')
  assert.deepEqual(
    ['A1', 'rate', 'two words', 'Table1', 'Prices'].map(name => app.renameTableUI(name)),
    [false, false, false, true, true],
  )
  app.dialogs.confirm = async () => true
  await app.convertTableToRange()
  assert.deepEqual([namesOf(app), inputsOf(app, 'A3:A3')], ['', ['=SUM($B$2)']])
  assert.equal(app.sheet.getStyle(0, 0).fill, '#4472C4')
})

test('a PivotTable goes on reading the cells of a table that is converted', async () => {
  const app = appWithRows('Item|Price', 'Pen|2', 'Ink|5')
  tableOf(app, 'A1:B3')
  app.toggleTotalRow()
  app.createPivot(
    { table: 'Table1' },
    { r: 0, c: 4 },
    { fields: { rows: ['Item'], vals: [{ f: 'Price', fn: 'sum' }] } },
  )
  app.selectCell(1, 0)
  app.dialogs.confirm = async () => true
  await app.convertTableToRange()
  app.wb.setInput(app.sheet, 1, 1, '20')
  app.refreshAllPivots()
  assert.deepEqual(inputsOf(app, 'E2:F4'), ['Ink|5', 'Pen|20', 'Grand Total|25'])
  app.doUndo()
  app.doUndo()
  assert.deepEqual(app.sheet.pivots[0]!.src, { table: 'Table1' })
})

test('every cell of a table that is converted keeps the look it had, whatever its own', () => {
  for (const style of ['TableStyleLight1', 'TableStyleLight16', 'TableStyleMedium9', 'TableStyleDark3']) {
    for (const more of [
      {},
      { header: false },
      { bandCols: true, lastCol: true },
      { bandRows: false, firstCol: true },
    ]) {
      const app = appWithRows('Item|Price|Sold|Left', ...Array.from({ length: 9 }, (_, i) => `a${i}|${i}|2|3`))
      const table = tableOf(app, 'A1:D10')
      const { sheet, wb } = app
      switchTotals(sheet, table)
      Object.assign(table, { style }, more)
      wb.setStyle(sheet, 3, 1, { fill: '#ff0000' })
      wb.setStyle(sheet, 4, 1, { bold: true, borders: { t: { style: 'thick', color: '#00ff00' } } })
      wb.setStyle(sheet, 5, 1, { bold: true, borders: { t: { style: 'thick', color: '#00ff00' } } })
      sheet.hiddenRows.add(6, 6)
      const cells = Array.from({ length: 44 }, (_, i) => [Math.floor(i / 4), i % 4] as const)
      const shown = cells.map(([r, c]) => internStyle(app.tableStyled(sheet, r, c, sheet.getStyle(r, c))))
      dissolveTable(sheet, table)
      assert.deepEqual(
        cells.map(([r, c]) => internStyle(sheet.getStyle(r, c))),
        shown,
        `${style} ${JSON.stringify(more)}`,
      )
    }
  }
})

test('what stands below a table makes room for its totals, and the table beside it gets no blank record', () => {
  const app = appWithRows('Item|Price||Town|People', 'a|1||Rome|3', 'b|2||Oslo|4', 'c|3||counted in May|', 'd|4|||')
  tableOf(app, 'A1:B5')
  tableOf(app, 'D1:E3')
  app.selectCell(1, 3)
  const before = inputsOf(app, 'A1:E6')
  app.toggleTotalRow()
  assert.deepEqual(inputsOf(app, 'A4:E6'), ['c|3||Total|=SUBTOTAL(109,[People])', 'd|4||counted in May|', '||||'])
  app.doUndo()
  assert.deepEqual(inputsOf(app, 'A1:E6'), before)
})

test('the stripes of a table count the rows that show', () => {
  const app = appWithRows('Item', 'a', 'b', 'c', 'd', 'e', 'f')
  tableOf(app, 'A1:A7')
  const stripes = (): string =>
    [1, 2, 3, 4, 5, 6]
      .filter(r => !app.sheet.isRowHidden(r))
      .map(r => (app.tableStyled(app.sheet, r, 0, {}).fill ? 'x' : '.'))
      .join('')
  assert.equal(stripes(), 'x.x.x.')
  app.setFilterCriteria(0, { values: ['a', 'c', 'e', 'f'] })
  assert.equal(stripes(), 'x.x.')
  app.sheet.hiddenRows.add(2, 3)
  assert.equal(stripes(), 'x.x')
})

test('references of tables are read without their sheet', () => {
  const cases: [string, string | null][] = [
    ['=Sheet2!$b$3:A1', '$A$1:$B$3'],
    ['A1:B2:C3', '$A$1:$B$2'],
    ['A1:', '$A$1:$A$1'],
    ['XFE1', null],
    ['A0', null],
    ['', null],
  ]
  for (const [text, expected] of cases) {
    const area = parseRange(text)
    assert.equal(area && absRange(area), expected, text)
  }
})

test('a protected sheet keeps its tables as they are', async () => {
  const app = appWithRows('Item|Price', 'Pen|2', 'Ink|5', 'below|9')
  const table = tableOf(app, 'A1:B3')
  for (const [r, c] of [0, 1, 2].flatMap(r => [0, 1].map(c => [r, c] as const))) {
    app.wb.setStyle(app.sheet, r, c, { locked: false })
  }
  app.sheet.protection = {}
  app.toggleTotalRow()
  app.resizeTable(table, rect('A1:C3'))
  app.wb.setStyle(app.sheet, 0, 0, { locked: true })
  app.resizeTable(table, rect('A1:B2'))
  await app.convertTableToRange()
  assert.equal(namesOf(app), 'Table1 $A$1:$B$3: Item,Price')
  assert.equal(messagesOf(app).length, 4)
})

test('no row for headers or totals pushes cells off the sheet', () => {
  const app = appWithRows('x')
  const end = { r1: 1_048_574, c1: 0, r2: 1_048_575, c2: 0 }
  for (const [i, text] of ['Item', '3'].entries()) app.wb.setInput(app.sheet, end.r1 + i, 0, text)
  app.wb.setInput(app.sheet, end.r1 - 1, 0, 'above')
  assert.equal(app.doCreateTable(end, false, null), false)
  assert.ok(app.doCreateTable(end, true, null))
  app.selectCell(end.r1, 0)
  app.toggleTotalRow()
  assert.equal(app.sheet.tables[0]!.totals, false)
  assert.equal(messagesOf(app).filter(message => message.includes('off of the worksheet')).length, 2)
})

test('a cell moved over a heading renames the field of pivot tables elsewhere, and undo takes that back', async () => {
  const app = appWithRows('Item|Price', 'Pen|2', '|', 'Thing|')
  tableOf(app, 'A1:B2')
  app.createPivot(app.parsePivotSource('Table1')!, null, { fields: { rows: ['Item'], vals: [{ f: 'Price' }] } })
  const fields = (): unknown => app.wb.sheets.flatMap(({ pivots }) => pivots.map(({ rows }) => rows))
  app.activateSheet(app.wb.getSheet('Sheet1')!)
  app.dialogs.confirm = async () => true
  await app.moveRange(rect('A4'), rect('A1'), false)
  assert.deepEqual(fields(), [['Thing']])
  app.doUndo()
  assert.deepEqual(fields(), [['Item']])
  app.doRedo()
  assert.deepEqual(fields(), [['Thing']])
})

test('Tab goes from record to record, and begins a new one after the last', () => {
  const cases: [from: string, back: boolean, to: string, totals?: boolean][] = [
    ['B2', false, 'A4'],
    ['A4', true, 'B2'],
    ['B4', false, 'A5'],
    ['B4', false, 'A5', true],
    // A heading beside the others makes a new column.
    ['B1', false, 'C1'],
    ['A2', false, 'B2'],
  ]
  for (const [from, back, to, totals = false] of cases) {
    const app = appWithRows('Item|Price', 'Pen|1', 'Ink|2', 'Cap|3')
    app.doCreateTable(rect('A1:B4'), true, null)
    if (totals) app.toggleTotalRow()
    app.sheet.hiddenRows.add(2)
    app.setSelection(rect(from))
    app.moveActive(0, back ? -1 : 1, false, true)
    assert.deepEqual(app.range, rect(to), from)
  }
})

test('Tab goes from record to record over hidden columns', () => {
  const app = appWithRows('No|Item|Price|Note', '1|Pen|1|x', '2|Ink|2|y')
  app.doCreateTable(rect('A1:D3'), true, null)
  for (const c of [0, 3]) app.sheet.hiddenCols.add(c)
  app.setSelection(rect('C2'))
  const steps: [back: boolean, to: string][] = [
    [false, 'B3'],
    [true, 'C2'],
    [false, 'B3'],
    [false, 'C3'],
    [false, 'B4'],
  ]
  for (const [back, to] of steps) {
    app.moveActive(0, back ? -1 : 1, false, true)
    assert.deepEqual(app.range, rect(to))
  }
})

test('a total row comes back with what people typed into it, over the records that there are then', async () => {
  const app = appWithRows('Item|Price|Code', 'Pen|2|x', 'Ink|5|y')
  tableOf(app, 'A1:C3')
  app.toggleTotalRow()
  type(app, 'A4', 'My total')
  type(app, 'B4', '=MAX(B2:B3)')
  type(app, 'C4', '')
  app.toggleTotalRow()
  type(app, 'B4', '9')
  app.insertRows()
  app.selectCell(2, 0)
  // Saved while it is hidden, it is all there.
  const record = Workbook.deserialize(JSON.parse(JSON.stringify(app.wb.serialize())))
  for (const wb of [app.wb, record, await reopened(app.wb)]) {
    const [sheet] = wb.sheets
    switchTotals(sheet!, sheet!.tables[0]!)
    assert.deepEqual(
      [0, 1, 2].map(c => sheet!.getCell(5, c)?.input ?? null),
      ['My total', '=MAX(B3:B5)', null],
    )
    switchTotals(sheet!, sheet!.tables[0]!)
  }
})

test('a total that is typed into, filled or copied to other columns adds up these', () => {
  const ways: [way: string, (app: App) => void][] = [
    ['Fill Right', app => (app.setSelection(rect('B4:D4')), app.fillDir('right'))],
    ['dragging', app => app.fillDrag(rect('B4'), rect('B4:D4'), false)],
    [
      'Ctrl+Enter',
      app => {
        app.setSelection(rect('B4:D4'))
        const home = { uid: app.sheet.uid, r: 3, c: 1 }
        app.commitEdit(home, '=SUBTOTAL(109,[Jan])/SUM(Table1[Budget])', { fillSelection: true })
      },
    ],
    [
      'pasting',
      app =>
        app.wb.batch(() => {
          for (const c of [2, 3]) pasteBlock(app.sheet, rect('B4'), app.sheet, 3, c)
        }),
    ],
  ]
  for (const [way, fill] of ways) {
    const app = appWithRows('Item|Jan|Feb|Budget', 'Pen|2|3|40', 'Ink|5|6|70')
    tableOf(app, 'A1:D3')
    app.toggleTotalRow()
    type(app, 'B4', '=SUBTOTAL(109,[Jan])/SUM(Table1[Budget])')
    fill(app)
    const shares = ['Jan', 'Feb', 'Budget'].map(name => `=SUBTOTAL(109,[${name}])/SUM(Table1[Budget])`)
    assert.deepEqual(inputsOf(app, 'B4:D4'), [shares.join('|')], way)
  }
})

test('no shortcut takes the style of a table away', () => {
  const app = appWithRows('Item|Price', 'Pen|2')
  app.doCreateTable(rect('A1:B2'), true, 'TableStyleLight9')
  app.selectCell(1, 0)
  const press = (key: string, shift = false): void => {
    const command = gridShortcut({ key, shift, ctrl: true, alt: false })
    if (typeof command === 'function') command(app, { key, shift, ctrl: true, alt: false })
  }
  press('t')
  press('l')
  press('t', true)
  assert.deepEqual([app.sheet.tables[0]!.style, app.sheet.tables[0]!.totals], ['TableStyleLight9', true])
})
