import assert from 'node:assert/strict'
import { before, test } from 'node:test'
import { absRange, ERR, KEY, MAX_COLS, numbersFrom, rangeToString } from '../../../engine/core/index.ts'
import { objectsOf } from '../../../engine/drawing/shape/order.ts'
import { reopened } from '../../../engine/files/package/package-fixture.ts'
import { Workbook } from '../../../engine/index.ts'
import { dataR2 } from '../../../engine/tables/index.ts'
import type { CellValue, Rect } from '../../../engine/types.ts'
import { chosenAreas, PRINT_AREAS } from '../../../engine/workbook/kept.ts'
import { newModule } from '../../../engine/workbook/macro-project.ts'
import type { SheetData } from '../../../engine/workbook/record.ts'
import type { App } from '../../app.ts'
import { headlessApp, messagesOf } from '../../testing/headless.ts'
import { appWithRows, copyTo, cutTo, inputsOf, pasteText, rect, type, typeRows } from '../../testing/sheet-fixture.ts'
import { notices } from '../../widgets/index.ts'

/** A table of three records on the first sheet, and on both sheets one of each kind of thing that reads it. */
function readTable(totals: boolean): App {
  const app = appWithRows('Item|Qty|State|Twice', 'a|1|Open|', 'b|2|Done|', 'c|3|Open|')
  const { sheet, wb } = app
  app.doCreateTable(rect('A1:D4'), true, null)
  app.commitEdit({ uid: sheet.uid, r: 1, c: 3 }, '=[@Qty]*2')
  const other = wb.addSheet('Other')
  typeRows(app, 'H1', ['=SUM(B2:B4)|=ROUND(SUM(B$2:B$4)*1.19,2)|=SUM(Quantities)|=SUM(Table1[Twice])'])
  typeRows(app, 'F2', ['=SUM(B$2:B2)', '=SUM(B$2:B3)', '=SUM(B$2:B4)'])
  wb.defineName('Quantities', '=Sheet1!$B$2:$B$4')
  wb.setInput(other, 0, 0, '=VLOOKUP("c",Sheet1!A2:D4,2,0)')
  wb.setInput(other, 1, 0, '=COUNTIFS(Sheet1!$C$2:$C$4,"Open")')
  sheet.condFormats.push({ type: 'dataBar', ranges: [rect('B2:B4')], color: '#ff0000' })
  sheet.validations.push({ type: 'list', range: rect('C2:C4'), source: 'Open,Done' })
  other.condFormats.push({ type: 'formula', ranges: [rect('A1')], formula: '=COUNTIF(Sheet1!$A$2:$A$4,A1)' })
  other.validations.push({ type: 'list', range: rect('B1:B9'), source: '=Sheet1!$A$2:$A$4' })
  const quantities = { s: sheet.uid, ...rect('B2:B4') }
  const val = { ...quantities }
  const chart = { id: 'c', type: 'column', anchor: { r: 5, c: 5, dx: 0, dy: 0 }, w: 300, h: 200, series: [{ val }] }
  other.charts.push(chart as (typeof other.charts)[0])
  other.sparklines.push({ r: 5, c: 0, src: { ...quantities } })
  const control = { kind: 'combo', items: 'Sheet1!$A$2:$A$4', linked: '$C$1' }
  other.objects.push({ id: 'o', kind: 'control', anchor: { r: 0, c: 5, dx: 0, dy: 0 }, w: 90, h: 20, control })
  app.selectCell(0, 0)
  const source = { s: sheet.uid, ...rect('A1:D4') }
  app.createPivot(source, { sheet: other, r: 20, c: 0 }, { fields: { rows: ['Item'], vals: [{ f: 'Qty' }] } })
  app.activateSheet(sheet)
  app.selectCell(1, 0)
  if (totals) app.toggleTotalRow()
  wb.recalc()
  return app
}

/** The whole workbook, its cells in order; names that macros give to its parts aside, and where it is scrolled. */
function saved(app: App): unknown {
  const { codeName: _, ...data } = app.wb.serialize()
  const inOrder = (cells: SheetData['cells']): unknown => cells.toSorted(([r, c], [r2, c2]) => r - r2 || c - c2)
  const sheets = data.sheets.map(({ codeName: _, view: __, cells, ...sheet }) => ({ ...sheet, cells: inOrder(cells) }))
  return { ...data, sheets }
}

const text = ({ r1, c1, r2, c2 }: Rect): string => rangeToString(r1, c1, r2, c2)

/** What everything reads and covers now, a line each. */
function readers(wb: Workbook): string[] {
  const [sheet, other] = wb.sheets
  return [
    ...[7, 8].map(c => sheet!.getCell(0, c)!.input!),
    ...[0, 1].map(r => other!.getCell(r, 0)!.input!),
    wb.getName('Quantities')!.formula,
    ...sheet!.condFormats.flatMap(({ ranges }) => ranges.map(text)),
    ...sheet!.validations.map(({ range }) => text(range)),
    other!.condFormats[0]!.formula!,
    other!.validations[0]!.source!,
    text(other!.charts[0]!.series[0]!.val as Rect),
    text(other!.sparklines[0]!.src),
    String((other!.objects[0]!.control as { items: string }).items),
    text(other!.pivots[0]!.src as Rect),
    absRange(sheet!.tables[0]!),
  ]
}

/** The same for a table whose last record is in some row. */
const reading = (r: number, totals: boolean): string[] => [
  `=SUM(B2:B${r})`,
  `=ROUND(SUM(B$2:B$${r})*1.19,2)`,
  `=VLOOKUP("c",Sheet1!A2:D${r},2,0)`,
  `=COUNTIFS(Sheet1!$C$2:$C$${r},"Open")`,
  `Sheet1!$B$2:$B$${r}`,
  `B2:B${r}`,
  `C2:C${r}`,
  `=COUNTIF(Sheet1!$A$2:$A$${r},A1)`,
  `=Sheet1!$A$2:$A$${r}`,
  `B2:B${r}`,
  `B2:B${r}`,
  `Sheet1!$A$2:$A$${r}`,
  `A1:D${r}`,
  `$A$1:$D$${r + Number(totals)}`,
]

async function runMacro(app: App, code: string): Promise<void> {
  const modules = [newModule('Module1', 'std', `Sub Go()\n${code}\nEnd Sub`)]
  app.wb.vba = { name: 'VBAProject', id: null, locked: false, dirty: false, raw: null, modules }
  app.settings.macroSetting = 'enable'
  await app.loadWorkbook(app.wb, null)
  await app.runMacro('Go')
  app.wb.vba = null
}
/** Headings and five records. */
const LONGER = ['Item\tQty\tState', ...[...'abcde'].map(item => `${item}\t4\tOpen`)].join('\n')

/**
 * Each way in which a table gets records: with totals or without, the last record's row then, and the new record's
 * values.
 */
const WAYS: readonly [name: string, totals: boolean, last: number, grow: (app: App) => unknown][] = [
  ['typed below', false, 5, app => type(app, 'B5', '10')],
  [
    'Tab in the last cell, above the totals',
    true,
    5,
    app => {
      app.setSelection(rect('D4'))
      app.moveActive(0, 1, false, true)
      assert.deepEqual(app.range, rect('A5'))
    },
  ],
  ['pasted below', false, 6, app => pasteText(app, 'A5', 'd\t10\tOpen\ne\t5\tDone')],
  ['pasted over the end', false, 6, app => pasteText(app, 'A3', 'b\t1\tOpen\nc\t2\tOpen\nd\t3\tOpen\ne\t4\tOpen')],
  ['pasted over the totals', true, 6, app => pasteText(app, 'A4', 'c\t1\tOpen\nd\t2\tOpen\ne\t3\tOpen')],
  ['pasted over all of it with headings', false, 6, app => pasteText(app, 'A1', LONGER)],
  ['pasted over the headings and totals', true, 6, app => pasteText(app, 'A1', LONGER)],
  ['a record that is copied onto the totals', true, 5, app => copyTo(app, 'A3:D3', 'A5')],
  ['pasted from the totals on', true, 6, app => pasteText(app, 'A5', 'd\t1\tOpen\ne\t2\tOpen')],
  ['pasted below the totals', true, 5, app => pasteText(app, 'A6', 'd\t3\tOpen')],
  ['filled', false, 6, app => app.fillDrag(rect('A4:D4'), rect('A4:D6'), false)],
  ['filled over the totals', true, 6, app => app.fillDrag(rect('A4:B4'), rect('A4:B6'), false)],
  [
    'inserted above the first record',
    false,
    5,
    app => {
      app.selectCell(1, 0)
      app.insertRows()
    },
  ],
  [
    'inserted in the middle',
    true,
    6,
    app => {
      app.setSelection(rect('A3:A4'))
      app.insertRows()
    },
  ],
  [
    'inserted above the totals',
    true,
    5,
    app => {
      app.selectCell(4, 0)
      app.insertRows()
    },
  ],
  ['a copy pasted below', false, 6, app => copyTo(app, 'A2:D3', 'A5')],
  ['a macro that writes a cell', false, 5, app => runMacro(app, 'Range("B5") = 10')],
  ['a macro that pastes', false, 6, app => runMacro(app, 'Range("A3:D4").Copy Range("A5")')],
  ['a macro that pastes over the totals', true, 6, app => runMacro(app, 'Range("A2:D4").Copy Range("A4")')],
  ['ListRows.Add', false, 5, app => runMacro(app, 'ActiveSheet.ListObjects(1).ListRows.Add.Range(2) = 10')],
  ['ListRows.Add above the totals', true, 5, app => runMacro(app, 'ActiveSheet.ListObjects(1).ListRows.Add')],
  ['Resize Table', false, 6, app => app.resizeTable(app.sheet.tables[0]!, rect('A1:D6'))],
  ['Resize Table with totals', true, 6, app => app.resizeTable(app.sheet.tables[0]!, rect('A1:D7'))],
]

before(async () => {
  // The operations are there once they were loaded.
  await headlessApp().runOpenMacros()
})

for (const [name, totals, last, grow] of WAYS) {
  test(`all that reads a table reads its new records: ${name}`, async () => {
    const app = readTable(totals)
    const before = saved(app)
    assert.deepEqual(readers(app.wb), reading(4, totals))
    await grow(app)
    assert.deepEqual(readers(app.wb), reading(last, totals))
    const twice = Array.from({ length: last - 1 }, () => '=[@Qty]*2')
    assert.deepEqual(inputsOf(app, `D2:D${last}`), twice)
    const sum = [...app.sheet.iterValues(rect(`B2:B${last}`))].reduce((all, [, , value]) => all + Number(value), 0)
    assert.deepEqual(
      [7, 9, 10].map(c => app.sheet.getValue(0, c)),
      [sum, sum, sum * 2],
    )
    app.doUndo()
    assert.deepEqual(saved(app), before)
    app.doRedo()
    const record = Workbook.deserialize(JSON.parse(JSON.stringify(app.wb.serialize())))
    for (const wb of [app.wb, record, await reopened(app.wb)]) {
      assert.deepEqual(readers(wb), reading(last, totals))
    }
  })
}

test('a sheet of another program prints all its areas, also after a new record in one', async () => {
  const app = appWithRows('Day|Rain', '1|2', '2|0')
  app.doCreateTable(rect('A1:B3'), true, null)
  const areas = [rect('A1:B3'), rect('H1:J9')]
  app.sheet.printArea = { ...areas[0]! }
  app.sheet.kept = { elements: [{ name: PRINT_AREAS, element: { xml: '', rels: [] }, areas: [areas] }] }
  app.commitEdit({ uid: app.sheet.uid, r: 3, c: 0 }, '3')
  assert.deepEqual(chosenAreas(app.sheet).map(text), ['A1:B4', 'H1:J9'])
  app.undo.undo()
  assert.deepEqual(chosenAreas(app.sheet).map(text), ['A1:B3', 'H1:J9'])
})

test('a chart below a table makes room for new records', async () => {
  const app = appWithRows('Day|Rain', '1|2', '2|0')
  app.doCreateTable(rect('A1:B3'), true, null)
  const anchor = { r: 3, c: 0, dx: 0, dy: 0 }
  app.sheet.charts.push({ id: 'c', type: 'column', anchor, w: 300, h: 200, series: [] })
  const place = (): number => app.sheet.charts[0]!.anchor.r
  app.commitEdit({ uid: app.sheet.uid, r: 3, c: 0 }, '3')
  app.commitEdit({ uid: app.sheet.uid, r: 3, c: 1 }, '4')
  assert.equal(place(), 5)
  await pasteText(app, 'A5', '4\t1\n5\t2\n6\t3')
  assert.equal(place(), 8)
  app.undo.undo()
  app.undo.undo()
  app.undo.undo()
  assert.equal(place(), 3)
})

test('a chart with a line for each year takes in the next year, but no record of the table beside', () => {
  const app = appWithRows('Year|Jan|Feb||Item|Qty', '2025|3|4||a|1', '2026|5|6||b|2')
  const { sheet } = app
  for (const cells of ['A1:C3', 'E1:F3']) app.doCreateTable(rect(cells), true, null)
  const series = [1, 2].map(r => ({ val: { s: sheet.uid, r1: r, c1: 1, r2: r, c2: 2 } }))
  const chart = { id: 'c', type: 'line', anchor: { r: 8, c: 8, dx: 0, dy: 0 }, w: 300, h: 200, series }
  sheet.charts.push(chart as (typeof sheet.charts)[0])
  app.commitEdit({ uid: sheet.uid, r: 3, c: 4 }, 'c')
  assert.equal(sheet.charts[0]!.series.length, 2)
  app.commitEdit({ uid: sheet.uid, r: 3, c: 0 }, '2027')
  assert.equal(sheet.charts[0]!.series.length, 3)
})

test('merged cells that come below a table or beside it are merged no longer in it', async () => {
  for (const to of ['A6:B6', 'C4:D4']) {
    for (const isCopied of [false, true]) {
      const app = appWithRows('Title', '', 'Item|Qty', 'a|1', 'b|2')
      app.sheet.merges = [rect('A1:B1')]
      app.doCreateTable(rect('A3:B5'), true, null)
      await app.moveRange(rect('A1:B1'), rect(to), isCopied)
      const [table] = app.sheet.tables
      assert.notEqual(absRange(table!), '$A$3:$B$5')
      assert.deepEqual(app.sheet.merges, isCopied ? [rect('A1:B1')] : [], to)
    }
  }
})

test('a longer table that is copied over another one brings its records, and beside it stays one of its own', async () => {
  const app = appWithRows('Item|Qty||Item|Qty|||4', 'a|1||a|2', 'b|1||b|2', '|||c|2')
  app.doCreateTable(rect('A1:B3'), true, null)
  app.doCreateTable(rect('D1:E4'), true, null)
  const tables = (): string[] => app.sheet.tables.map(absRange)
  await copyTo(app, 'D1:E4', 'A1')
  assert.deepEqual([tables(), app.sheet.getValue(3, 1)], [['$A$1:$B$4', '$D$1:$E$4'], 2])
  app.doUndo()
  await copyTo(app, 'D1:E4', 'A4')
  assert.deepEqual(tables(), ['$A$1:$B$3', '$D$1:$E$4', '$A$4:$B$7'])
  // A whole column is no list of a million records.
  app.doUndo()
  await copyTo(app, 'H1:H1048576', 'B1')
  assert.deepEqual(tables(), ['$A$1:$B$3', '$D$1:$E$4'])
})

test('blank rows at the end of what comes into a table are no records', async () => {
  const cases: [from: string, to: string, isMoved: boolean, table: string][] = [
    ['E1:F3', 'A4', false, '$A$1:$C$5'],
    ['E1:F3', 'A4', true, '$A$1:$C$5'],
    ['E1:F3', 'A2', true, '$A$1:$C$3'],
    ['E3:F3', 'A4', false, '$A$1:$C$3'],
    ['E1:G3', 'A4', false, '$A$1:$C$5'],
  ]
  for (const [from, to, isMoved, table] of cases) {
    const app = appWithRows('Item|Qty|Twice||c|3', 'a|1|=B2*2||d|4', 'b|2|=B3*2')
    app.doCreateTable(rect('A1:C3'), true, null)
    app.setSelection(rect(from))
    await (isMoved ? app.cut() : app.copy())
    app.setSelection(rect(to))
    await app.paste()
    assert.equal(absRange(app.sheet.tables[0]!), table, `${from} to ${to}`)
  }
  const withTotals = appWithRows('Item|Qty', 'a|1', 'b|2')
  withTotals.doCreateTable(rect('A1:B3'), true, null)
  withTotals.selectCell(1, 0)
  withTotals.toggleTotalRow()
  await copyTo(withTotals, 'E1:F1', 'A5')
  await copyTo(withTotals, 'E1:F2', 'A5')
  assert.equal(absRange(withTotals.sheet.tables[0]!), '$A$1:$B$4')

  const app = appWithRows('Item|Qty||c|d', 'a|1', 'b|2')
  app.doCreateTable(rect('A1:B3'), true, null)
  await copyTo(app, 'D1:E2', 'A4', 'transpose')
  assert.deepEqual([absRange(app.sheet.tables[0]!), inputsOf(app, 'A4:B5')], ['$A$1:$B$5', ['c|', 'd|']])
})

test('records of a table come and go whole, beside what stands there', () => {
  const app = appWithRows('Name|Owes|Twice||x', 'Ann|10|||1', 'Bob|20|||2', 'Cem|30|||3', '|', 'below|5')
  app.doCreateTable(rect('A1:C4'), true, null)
  type(app, 'C2', '=[@Owes]*2')
  const rows = (): string[] => inputsOf(app, 'A1:E7')
  const before = rows()
  app.selectCell(2, 0)
  assert.ok(app.isInRecords())
  app.deleteTableRows()
  assert.deepEqual(rows().slice(1), [
    'Ann|10|=[@Owes]*2||1',
    'Cem|30|=[@Owes]*2||2',
    '||||3',
    'below|5|||',
    '||||',
    '||||',
  ])
  app.doUndo()
  assert.deepEqual(rows(), before)
  app.setSelection(rect('B3:B4'))
  app.insertTableRows()
  assert.deepEqual(app.range, rect('B3:B4'))
  const blank = '||=[@Owes]*2|'
  assert.deepEqual(rows().slice(2, 6), [`${blank}|2`, `${blank}|3`, 'Bob|20|=[@Owes]*2||', 'Cem|30|=[@Owes]*2||'])
  app.doUndo()
  app.selectCell(2, 1)
  app.insertTableCols()
  assert.deepEqual(rows().slice(0, 2), ['Name|Column2|Owes|Twice|', 'Ann||10|=[@Owes]*2|'])
  app.wb.setInput(app.sheet, 1, 2, '50')
  assert.equal(app.sheet.getValue(1, 3), 100)
  app.doUndo()
  // A filter hides one in between.
  app.setFilterCriteria(0, { values: ['Ann', 'Cem'] })
  app.setSelection(rect('A2:A4'))
  app.deleteTableRows()
  assert.deepEqual(inputsOf(app, 'A2:B3'), ['Bob|20', '|'])
  // Cells beside the table and a part of it can't move together.
  app.doUndo()
  app.shiftCells(rect('C2:D2'), 'down', true)
  assert.match(messagesOf(app).at(-1)!, /only a part of the table Table1/)
})

test('who inserts or deletes records is told of entries beside them that stay', t => {
  const told = t.mock.method(notices, 'show', () => null)
  const cases: [rows: string[], selected: string, way: 'insertTableRows' | 'deleteTableRows', isTold: boolean][] = [
    [['No|Name', '1|Ann', '2|Bob', '3|Cem'], 'B3', 'deleteTableRows', true],
    [['No|Name', '1|Ann', '2|Bob', '3|Cem'], 'B3', 'insertTableRows', true],
    [['No|Name', '1|Ann', '2|Bob', '3|Cem'], 'B4', 'deleteTableRows', false],
    [['|Name', '|Ann', '|Bob', '|Cem'], 'B3', 'deleteTableRows', false],
    // Here whole rows give way.
    [['No|Name', '1|Ann', '2|Bob', '3|Cem', '|', 'x|y'], 'B3', 'insertTableRows', false],
  ]
  for (const [rows, selected, way, isTold] of cases) {
    const app = appWithRows(...rows)
    app.doCreateTable(rect('B1:B4'), true, null)
    told.mock.resetCalls()
    app.setSelection(rect(selected))
    app[way]()
    const texts = told.mock.calls.map(({ arguments: [text] }) => String(text))
    assert.equal(
      texts.some(text => text.startsWith('Entries right beside')),
      isTold,
      JSON.stringify([rows, selected, way]),
    )
  }
})

test('what reads a column follows it when the one before it goes', () => {
  const app = appWithRows('Name|Town|Owes', 'Ann|Rome|10', 'Bob|Oslo|20')
  app.doCreateTable(rect('A1:C3'), true, null)
  type(app, 'I9', '=SUM(Table1[Owes])')
  app.selectCell(1, 1)
  app.deleteTableCols()
  type(app, 'B2', '100')
  assert.equal(app.sheet.getValue(8, 8), 120)
})

test('a longer list beside a table stays whole when columns of the table come and go', () => {
  const rows = ['Name|Town|Owes||Code|Price', 'Ann|Rome|10||1|2.5', '||||2|3', '||||3|4']
  for (const isTable of [true, false]) {
    const app = appWithRows(...rows)
    app.doCreateTable(rect('A1:C2'), true, null)
    if (isTable) app.doCreateTable(rect('E1:F4'), true, null)
    app.selectCell(1, 1)
    app.deleteTableCols()
    assert.deepEqual(inputsOf(app, 'D1:E4'), ['Code|Price', '1|2.5', '2|3', '3|4'])
    app.insertTableCols()
    assert.deepEqual(inputsOf(app, 'E1:F4'), ['Code|Price', '1|2.5', '2|3', '3|4'])
    // What stands below would go with the column, and move aside for a new one.
    type(app, 'B6', 'Remarks')
    app.insertTableCols()
    assert.deepEqual(inputsOf(app, 'C6:C6'), ['Remarks'])
    app.doUndo()
    app.deleteTableCols()
    assert.match(
      messagesOf(app).at(-1)!,
      isTable ? /only a part of the table Table2/ : /only a part of the list around E2/,
    )
    assert.deepEqual(inputsOf(app, 'E1:F2'), ['Code|Price', '1|2.5'])
  }
})

test('what reads a whole column, or more rows than the table has, follows it when others come and go', () => {
  const app = appWithRows('Name|Town|Owes', 'Ann|Rome|10', 'Bob|Oslo|20')
  app.doCreateTable(rect('A1:C3'), true, null)
  const sums = app.wb.addSheet('Sums')
  for (const [r, range] of ['C:C', 'C2:C900'].entries()) app.wb.setInput(sums, r, 0, `=SUM(${app.sheet.name}!${range})`)
  const read = (): CellValue[] => [0, 1].map(r => sums.getValue(r, 0))
  app.selectCell(1, 1)
  app.insertTableCols()
  assert.deepEqual(read(), [30, 30])
  app.deleteTableCols()
  app.deleteTableCols()
  type(app, 'B2', '100')
  assert.deepEqual(read(), [120, 120])
})

test('sums of what came in pass over the opening balance of a table, and take in new records', () => {
  const app = appWithRows('Day|In|Balance', '1||500', '2|10|=C2+B3', '3|20|=C3+B4', '4|5|=C4+B5')
  app.doCreateTable(rect('A1:C5'), true, null)
  typeRows(app, 'F1', ['=SUM(B3:B5)', '=MAX(C3:C5)', '=SUM(B4:B5)'])
  type(app, 'B6', '100')
  // The others leave out a record with an amount.
  assert.deepEqual(inputsOf(app, 'F1:F3'), ['=SUM(B3:B6)', '=MAX(C3:C5)', '=SUM(B4:B5)'])
})

test('a range that is written from its last cell to its first one takes in new records', () => {
  const app = appWithRows('Name|Owes', 'Ann|10', 'Bob|20')
  app.doCreateTable(rect('A1:B3'), true, null)
  typeRows(app, 'E1', ['=SUM(B3:B2)', '=SUM($B$3:B$2)'])
  type(app, 'B4', '100')
  assert.deepEqual(
    [0, 1].map(r => app.sheet.getValue(r, 4)),
    [130, 130],
  )
})

test('a running balance goes on over an inserted and after a deleted record', () => {
  const app = appWithRows('In|Balance', '5|=A2', '3|=B2+A3', '2|=B3+A4', '1|=B4+A5')
  app.doCreateTable(rect('A1:B5'), true, null)
  app.selectCell(3, 0)
  app.insertRows()
  type(app, 'A4', '10')
  assert.deepEqual(inputsOf(app, 'B2:B6'), ['=A2', '=B2+A3', '=B3+A4', '=B4+A5', '=B5+A6'])
  assert.equal(app.sheet.getValue(5, 1), 21)
  const left = ['=A2', '=B2+A3', '=B3+A4', '=B4+A5']
  app.selectCell(3, 0)
  app.deleteTableRows()
  assert.deepEqual(inputsOf(app, 'B2:B5'), left)
  app.doUndo()
  // The same for whole rows of the sheet.
  app.selectCell(3, 0)
  app.deleteRows()
  assert.deepEqual(inputsOf(app, 'B2:B5'), left)
  // Without the first record the next one begins.
  for (const remove of [() => app.deleteRows(), () => app.deleteTableRows()]) {
    app.selectCell(1, 0)
    remove()
    assert.deepEqual(inputsOf(app, 'B2:B4'), left.slice(0, 3))
    app.doUndo()
  }
})

test('what each record calculates with all of them, or with those from it on, takes in new ones', async () => {
  const columns: ((r: number, last: number) => string)[] = [
    (r, last) => `=SUM(B${r}:B$${last})`,
    (r, last) => `=B${r}/SUM(B$2:B$${last})`,
    r => `=B${r}-B${r + 1}`,
    r => `=SUM(B$2:B${r})`,
  ]
  for (const formula of columns) {
    for (const [name, totals, last, grow] of WAYS) {
      const app = readTable(totals)
      type(app, 'D2', formula(2, 4))
      await grow(app)
      const expected = numbersFrom(2, last).map(r => formula(r, last))
      assert.deepEqual(inputsOf(app, `D2:D${last}`), expected, name)
    }
  }
})

test('balances and running totals are those of the new order when a record moves in its table', async () => {
  const order = ['=B2', '=C2+B3', '=C3+B4', '=C4+B5']
  const rows = order.map((balance, i) => `${[1, 20, 300, 4000][i]}|${balance}|=SUM(B$2:B${i + 2})`)
  for (const [from, to, values] of [
    [2, 5, ['20', '300', '1', '4000']],
    [3, 6, ['1', '300', '4000', '20']],
    [5, 2, ['4000', '1', '20', '300']],
    [4, 3, ['1', '300', '20', '4000']],
  ] as const) {
    const app = appWithRows('Id|In|Balance|So far', ...rows.map((row, i) => `${i + 1}|${row}`))
    app.doCreateTable(rect('A1:D5'), true, null)
    const start = saved(app)
    app.selectCell(to - 1, 0)
    if (to < 6) app.insertRows()
    const left = to <= from ? from + 1 : from
    await cutTo(app, `A${left}:D${left}`, `A${to}`)
    // The blank record that is left makes no difference.
    assert.deepEqual([app.sheet.getValue(5, 2), app.sheet.getValue(5, 3)], [4321, 4321])
    app.selectCell(left - 1, 0)
    app.deleteTableRows()
    const expected = order.map((balance, i) => `${values[i]}|${balance}|=SUM(B$2:B${i + 2})`)
    assert.deepEqual(inputsOf(app, 'B2:D5'), expected, `${from} to ${to}`)
    for (let step = to < 6 ? 3 : 2; step > 0; step--) app.doUndo()
    assert.deepEqual(saved(app), start)
  }
})

test('two records of a cash book change places over free cells, and its balances are those of the new order', async () => {
  const balances = [2, 3, 4, 5, 6, 7, 8, 9].map(
    r => `${r === 2 ? '=B2' : `=C${r - 1}+B${r}`}|=SUM(B$2:B${r})|=COUNTIF(A$2:A${r},A${r})`,
  )
  for (const [last, isTable] of [
    [9, false],
    [9, true],
    [7, false],
    [7, true],
  ] as const) {
    for (const [one, other] of [
      [3, 4],
      [4, 3],
      [2, 3],
      [3, 5],
      [3, 6],
      [6, 2],
    ]) {
      const rows = balances.slice(0, last - 1)
      const app = appWithRows('Id|In|Balance|So far|Seen', ...rows.map((row, i) => `n${i}|${2 ** i}|${row}`))
      if (isTable) app.doCreateTable(rect(`A1:E${last}`), true, null)
      const start = saved(app)
      for (const [from, to] of [
        [`A${one}:E${one}`, 'A20'],
        [`A${other}:E${other}`, `A${one}`],
        ['A20:E20', `A${other}`],
      ] as const) {
        await cutTo(app, from, to)
      }
      assert.deepEqual(inputsOf(app, `C2:E${last}`), rows, `${one} and ${other} of ${last - 1}`)
      for (let step = 0; step < 3; step++) app.doUndo()
      assert.deepEqual(saved(app), start)
    }
  }
})

test('a balance that begins again with a later record still does when another one goes to the end', async () => {
  const records = numbersFrom(2, 9).map(r => `n${r}|${r}|${r === 2 || r === 8 ? `=B${r}` : `=C${r - 1}+B${r}`}`)
  const app = appWithRows('Id|In|Balance', ...records)
  await cutTo(app, 'A6:C6', 'A10')
  assert.deepEqual(inputsOf(app, 'C8:C9'), ['=B8', '=C8+B9'])
})

test('a balance with a fee, or behind a blank row, does not read itself when a record above goes to the end', async () => {
  for (const [fee, blank] of [
    [5, 0],
    [0, 7],
  ]) {
    const formula = (r: number) =>
      r === 2 ? '=B2' : `=C${r - (r - 1 === blank ? 2 : 1)}+B${r}${r === fee ? '-1' : ''}`
    const records = numbersFrom(2, 10).map(r => (r === blank ? '' : `n${r}|${r}|${formula(r)}`))
    const app = appWithRows('Id|In|Balance', ...records)
    await cutTo(app, 'A4:C4', 'A11')
    assert.equal(app.wb.circular, null)
  }
})

test('a closing balance on another sheet is still that of all records when the last one moves up', async () => {
  const app = appWithRows('Day|In|Left', '1|1|=B2', ...[3, 4, 5, 6].map(r => `${r}|${10 ** (r - 2)}|=C${r - 1}+B${r}`))
  const sums = app.wb.addSheet('Sums')
  app.wb.setInput(sums, 0, 0, '=Sheet1!C6')
  app.selectCell(2, 0)
  app.insertRows()
  await cutTo(app, 'A7:C7', 'A3')
  assert.deepEqual([sums.getCell(0, 0)?.input, sums.getValue(0, 0)], ['=Sheet1!C6', 11_111])
  assert.deepEqual(inputsOf(app, 'C2:C6'), ['=B2', '=C2+B3', '=C3+B4', '=C4+B5', '=C5+B6'])
  app.doUndo()
  assert.deepEqual([sums.getCell(0, 0)?.input, sums.getValue(0, 0)], ['=Sheet1!C7', 11_111])
})

test('averages of the last records, or of those around, go on over as many when records come or go', () => {
  const formula = (first: number, last: number) => (r: number) => `=AVERAGE(A${r + first}:A${r + last})`
  for (const [of, rows] of [
    [formula(-2, 0), [4, 9]],
    [formula(-4, 0), [6, 9]],
    [formula(-1, 1), [3, 8]],
  ] as const) {
    const [from, to] = rows
    const records = numbersFrom(2, 9).map(r => `${r}|${r < from || r > to ? '' : of(r)}`)
    for (const [change, more] of [
      [(app: App) => app.insertRows(), 2],
      [(app: App) => app.deleteTableRows(), -2],
      [(app: App) => app.deleteRows(), -2],
    ] as const) {
      const app = appWithRows('Day|Average', ...records)
      app.doCreateTable(rect('A1:B9'), true, null)
      const start = saved(app)
      app.setSelection(rect('A6:A7'))
      change(app)
      const expected = numbersFrom(from, to + more).map(of)
      assert.deepEqual(inputsOf(app, `B${from}:B${to + more}`), expected)
      app.doUndo()
      assert.deepEqual(saved(app), start)
    }
  }
})

test('a record that moves above a typed opening balance goes on reading what it read', async () => {
  const app = appWithRows('In|Balance', '5|100', '3|=B2+A3', '2|=B3+A4', '7|=B4+A5')
  app.doCreateTable(rect('A1:B5'), true, null)
  app.selectCell(1, 0)
  app.insertRows()
  await cutTo(app, 'A6:B6', 'A2')
  assert.deepEqual(
    [1, 2, 3, 4].map(r => app.sheet.getValue(r, 1)),
    [112, 100, 103, 105],
  )
})

test('a copy of the first record goes on from the last one', async () => {
  const app = appWithRows('In|Balance', '5|=A2', '3|=B2+A3', '2|=B3+A4')
  app.doCreateTable(rect('A1:B4'), true, null)
  await copyTo(app, 'A2:B3', 'A5')
  assert.deepEqual(inputsOf(app, 'B2:B6'), ['=A2', '=B2+A3', '=B3+A4', '=B4+A5', '=B5+A6'])
})

test('a copy of a record before which there were too few for a whole average has one', async () => {
  const average = (r: number): string => `=AVERAGE(A${Math.max(2, r - 2)}:A${r})`
  const app = appWithRows('Day|Average', ...numbersFrom(2, 7).map(r => `${r}|${average(r)}`))
  app.doCreateTable(rect('A1:B7'), true, null)
  await copyTo(app, 'A3:B3', 'A8')
  assert.deepEqual(inputsOf(app, 'B7:B8'), [7, 8].map(average))
})

test('records that go below the last one with the whole of their rows stay in their table', async () => {
  for (const [table, way, sum] of [
    ['A1:B4', 'cut', 321],
    ['B1:C4', 'cut', 321],
    ['B1:C4', 'copy', 341],
  ] as const) {
    const left = table[0] === 'B' ? '|' : ''
    const app = appWithRows(...['Id|In', '1|1', '2|20||note', '3|300'].map(row => left + row))
    app.doCreateTable(rect(table), true, null)
    type(app, 'H9', '=SUM(Table1[In])')
    const start = saved(app)
    app.setSelection(rect('A3:XFD3'))
    await app[way]()
    app.setSelection(rect('A5:XFD5'))
    await app.paste()
    assert.deepEqual([app.sheet.getValue(8, 7), app.sheet.tables[0]!.columns.length], [sum, 2])
    app.doUndo()
    assert.deepEqual(saved(app), start)
  }
})

test('a short balance goes on over a record that is inserted', () => {
  for (const formulas of [
    ['=A2', '=B2+A3', '=B3+A4', '=B4+A5'],
    ['=B3+A2', '=B4+A3', '=B5+A4', '=A5'],
  ]) {
    const short = formulas[0] === '=A2' ? formulas.slice(0, 3) : ['=B3+A2', '=B4+A3', '=A4']
    for (const at of [1, 2, 3]) {
      const app = appWithRows('In|Balance', ...short.map((formula, i) => `${i + 1}|${formula}`))
      app.doCreateTable(rect('A1:B4'), true, null)
      app.selectCell(at, 0)
      app.insertTableRows()
      assert.deepEqual(inputsOf(app, 'B2:B5'), formulas, `${formulas[0]} at ${at}`)
    }
  }
})

test('a balance without a table goes on from an inserted row once that has its formulas', async () => {
  const rows = [
    'Day|In|Days|Balance',
    '1/1/2027|5||=B2',
    ...[3, 4, 5].map(r => `1/${r}/2027|1|=A${r}-A${r - 1}|=D${r - 1}+B${r}`),
  ]
  const usual = ['=A4-A3|=D3+B4', '=A5-A4|=D4+B5', '=A6-A5|=D5+B6']
  const passing = ['=A4-A3|=D3+B4', '=A5-A3|=D3+B5', '=A6-A5|=D5+B6']
  const commit = (app: App, at: string, text: string) =>
    app.commitEdit({ uid: app.sheet.uid, r: rect(at).r1, c: rect(at).c1 }, text)
  const ways: { [name: string]: (app: App) => unknown } = {
    filled: app => {
      commit(app, 'A4', '1/3/2027')
      app.setSelection(rect('C3:D4'))
      app.fillDir('down')
    },
    copied: app => copyTo(app, 'A3:D3', 'A4'),
    'copied from the next row': app => copyTo(app, 'A5:D5', 'A4'),
    'copied before the day is typed': async app => {
      await copyTo(app, 'C3:D3', 'C4')
      commit(app, 'A4', '1/3/2027')
    },
    typed: app =>
      [
        ['A4', '1/3/2027'],
        ['D4', '=D3+B4'],
        ['C4', '=A4-A3'],
      ].map(([at, text]) => commit(app, at!, text!)),
  }
  for (const [way, fill] of Object.entries(ways)) {
    const app = appWithRows(...rows)
    app.selectCell(3, 0)
    app.insertRows()
    const before = inputsOf(app, 'A1:D7')
    assert.deepEqual(inputsOf(app, 'C5:D6'), passing.slice(1), way)
    await fill(app)
    assert.deepEqual(inputsOf(app, 'C4:D6'), usual, way)
    while (inputsOf(app, 'C4')[0] !== '' || inputsOf(app, 'A4')[0] !== '') app.undo.undo()
    assert.deepEqual(inputsOf(app, 'A1:D7'), before, way)
  }
})

test('all formulas below an inserted row go on from it, also where that has an entry', () => {
  const months = [3, 4, 5, 6, 7].map(r => `=C${r - 1}/100|9|=C${r - 1}+A${r}-B${r}`)
  const app = appWithRows('Interest|Paid|Rest', '||500', ...months)
  app.selectCell(4, 0)
  app.insertRows()
  for (const [c, text] of ['0', '100', '=C4+A5-B5'].entries()) app.commitEdit({ uid: app.sheet.uid, r: 4, c }, text)
  assert.deepEqual(inputsOf(app, 'A5:C6'), ['0|100|=C4+A5-B5', '=C5/100|9|=C5+A6-B6'])
})

test('whoever passes over a row or a column on purpose goes on doing so', async () => {
  const commit = (app: App, at: string, text: string) =>
    app.commitEdit({ uid: app.sheet.uid, r: rect(at).r1, c: rect(at).c1 }, text)
  const insertRow = (app: App, r: number): void => {
    app.selectCell(r, 0)
    app.insertRows()
  }
  const years = ['|2024|2025|2026|2027', 'Sales|10|11|12|13', 'Growth||=C2/B2-1|=D2/C2-1|=E2/D2-1']
  const loan = ['Paid|Interest|Rest', '||90', ...[2, 3, 4, 5, 6].map(r => `1|=C${r}/9|=C${r}+B${r + 1}-A${r + 1}`)]
  const cases: [name: string, rows: string[], change: (app: App) => unknown, area: string, expected: string[]][] = [
    [
      'a plan between two years',
      years,
      async app => {
        app.selectCell(0, 3)
        app.insertCols()
        await copyTo(app, 'C1:C3', 'D1')
      },
      'E3:F3',
      ['=E2/C2-1|=F2/E2-1'],
    ],
    [
      'a payment that was cancelled',
      ['In|Balance', '5|=A2', '3|=B2+A3', '9|', '2|=B3+A5', '1|=B5+A6'],
      app => commit(app, 'B4', '=B3+A4'),
      'B5:B6',
      ['=B3+A5', '=B5+A6'],
    ],
    [
      'a step that goes back, beside a remark',
      ['Start|9', 'a|=B1-1', 'b|=B2-1', 'c|=B3-1', 'd|=B4-1', 'back|=B3-1', 'e|=B6-1'],
      app => commit(app, 'C5', 'see b'),
      'B6',
      ['=B3-1'],
    ],
    [
      'a row that was put back by hand after another one was inserted',
      loan,
      async app => {
        insertRow(app, 4)
        await copyTo(app, 'A4:C4', 'A5')
        assert.deepEqual(inputsOf(app, 'B6:C6'), ['=C5/9|=C5+B6-A6'])
        commit(app, 'C6', '=C4+B6-A6')
        commit(app, 'D5', 'not paid')
      },
      'C6',
      ['=C4+B6-A6'],
    ],
    [
      'all formulas of a row of which one was changed',
      loan.with(4, '1|=C4/9|=C4+B5-A5-2'),
      async app => {
        insertRow(app, 4)
        await copyTo(app, 'A4:C4', 'A5')
      },
      'B6:C6',
      ['=C4/9|=C4+B6-A6-2'],
    ],
  ]
  for (const [name, rows, change, area, expected] of cases) {
    const app = appWithRows(...rows)
    await change(app)
    assert.deepEqual(inputsOf(app, area), expected, name)
  }
})

test('a new record calculates as those beside it, whatever changes further down', () => {
  const limits = [100, 100, 200, 200, 200].map((limit, i) => `5|=A${i + 2}>${limit}`)
  // A rate that goes on from the month before until another one is typed.
  const rates = ['5', '=B2', '=B3', '6', '=B5'].map(rate => `1|${rate}`)
  const cases: [rows: string[], at: number, expected: string][] = [
    [limits, 3, '=A3>100'],
    [limits, 4, '=A4>100'],
    [limits, 5, '=A5>200'],
    [limits, 7, '=A7>200'],
    [rates, 4, '=B3'],
    [rates, 5, '=B4'],
    [rates, 7, '=B6'],
  ]
  for (const [rows, at, expected] of cases) {
    const app = appWithRows('n|Of', ...rows)
    app.doCreateTable(rect('A1:B6'), true, null)
    app.selectCell(at - 1, 0)
    if (at < 7) app.insertRows()
    type(app, `A${at}`, '7')
    assert.deepEqual(inputsOf(app, `B${at}`), [expected], `${rows[1]} ${at}`)
  }
})

test('the second record of a table calculates what its first one does', () => {
  const app = appWithRows('In|Twice|So far', '5|=A2*2|=SUM(A$2:A2)')
  app.doCreateTable(rect('A1:C2'), true, null)
  app.commitEdit({ uid: app.sheet.uid, r: 2, c: 0 }, '7')
  assert.deepEqual(inputsOf(app, 'B2:C3'), ['=A2*2|=SUM(A$2:A2)', '=A3*2|=SUM(A$2:A3)'])
})

test('what the only record of a table has beside each other is no list that grows with the second one', () => {
  const app = appWithRows('Parcel|Ann|Bob|Cem|Best|Who', 'a|3|2|5|=MIN(B2:D2)|=INDEX($B$1:$D$1,MATCH(E2,$B2:$D2,0))')
  const { sheet, wb } = app
  app.doCreateTable(rect('A1:F2'), true, null)
  typeRows(app, 'H1', ['=SUM(B2:B2)'])
  const overview = wb.addSheet('Overview')
  wb.setInput(overview, 1, 0, '=AVERAGE(Sheet1!B2:D2)')
  sheet.condFormats.push({ type: 'formula', ranges: [rect('B2:D2')], formula: '=B2=MIN($B2:$D2)' })
  sheet.validations.push({ type: 'custom', range: rect('B2'), source: '=SUM($B2:$D2)<100' })
  for (const [c, input] of ['b', '9', '7', '1'].entries()) app.commitEdit({ uid: sheet.uid, r: 2, c }, input)
  wb.recalc()
  assert.deepEqual(inputsOf(app, 'E2:F3'), [
    '=MIN(B2:D2)|=INDEX($B$1:$D$1,MATCH(E2,$B2:$D2,0))',
    '=MIN(B3:D3)|=INDEX($B$1:$D$1,MATCH(E3,$B3:$D3,0))',
  ])
  assert.deepEqual([sheet.getValue(2, 5), sheet.getCell(0, 7)!.input], ['Cem', '=SUM(B2:B3)'])
  assert.equal(overview.getCell(1, 0)!.input, '=AVERAGE(Sheet1!B2:D2)')
  assert.deepEqual(
    [sheet.condFormats[0]!.formula, text(sheet.condFormats[0]!.ranges[0]!), sheet.validations[0]!.source],
    ['=B2=MIN($B2:$D2)', 'B2:D3', '=SUM($B2:$D2)<100'],
  )
})

test('a cash book can begin in a table: its second record leaves the first one alone, and the third goes on', () => {
  const balance = ['=B2', '=C2+B3', '=C3+B4']
  for (const typed of [true, false]) {
    const app = appWithRows('Day|Amount|Balance', '1|10|=B2', ...(typed ? [] : ['2|20|=C2+B3']))
    app.doCreateTable(rect(typed ? 'A1:C2' : 'A1:C3'), true, null)
    if (typed) {
      app.commitEdit({ uid: app.sheet.uid, r: 2, c: 1 }, '20')
      app.commitEdit({ uid: app.sheet.uid, r: 2, c: 2 }, '=C2+B3')
    }
    app.commitEdit({ uid: app.sheet.uid, r: 3, c: 1 }, '5')
    assert.deepEqual(inputsOf(app, 'C2:C4'), balance)
  }
})

test('a column that only some records calculate leaves new ones blank', () => {
  const weeks = [4, 7, 10].flatMap(r => [`|1|`, `|2|`, `|3|=SUM(B${r - 2}:B${r})`])
  const kinds = numbersFrom(2, 9).map(r => `|1|=B${r}${r % 2 === 0 ? '' : '*60'}`)
  for (const rows of [weeks, kinds]) {
    for (const r of [4, 5, 6]) {
      const app = appWithRows('Day|Hours|Sum', ...rows)
      app.doCreateTable({ r1: 0, c1: 0, r2: rows.length, c2: 2 }, true, null)
      app.selectCell(r, 0)
      app.insertRows()
      assert.equal(app.sheet.getCell(r, 2)?.isFormula ?? false, false, `${rows[2]} ${r}`)
    }
  }
})

test('records of a table are compared with the same ones after others came or went', () => {
  // Quarters with those of last year, and readings between which a remark stands.
  const quarters = ['n|Growth', '1|', '2|', '3|', '4|', ...[6, 7, 8, 9, 10].map(r => `${r}|=A${r}/A${r - 4}`)]
  const readings = ['n|Used', '1|', 'read|', '4|=A4-A2', 'read|', '9|=A6-A4', '11|=A7-A6', '15|=A8-A7']
  const cases: [rows: string[], r: number, isInserted: boolean, area: string, expected: string[]][] = [
    // The first year has nothing to be compared with.
    [quarters, 4, true, 'B5', ['']],
    [quarters, 6, true, 'B8:B9', ['=A8/A3', '=A9/A4']],
    [quarters, 6, false, 'B6', ['=A6/A2']],
    [readings, 3, true, 'B5', ['=A5-A2']],
    [readings, 4, false, 'B5', ['=A5-A4']],
  ]
  for (const [rows, r, isInserted, area, expected] of cases) {
    const app = appWithRows(...rows)
    app.doCreateTable({ r1: 0, c1: 0, r2: rows.length - 1, c2: 1 }, true, null)
    app.selectCell(r, 0)
    if (isInserted) app.insertRows()
    else app.deleteRows()
    assert.deepEqual(inputsOf(app, area), expected)
  }
})

test('whichever record moves in its table, the balance adds up all of them', async () => {
  const balances = {
    oldest: ['=A2', '=B2+A3', '=B3+A4-1', '=B4+A5', '=B5+A6', '=B6+A7'],
    newest: ['=B3+A2', '=B4+A3', '=B5+A4', '=B6+A5', '=B7+A6', '=A7'],
  }
  for (const [name, formulas] of Object.entries(balances)) {
    const rows = formulas.map((formula, i) => `${2 ** i}|${formula}`)
    const all = name === 'oldest' ? 62 : 63
    for (const [from, to] of [
      [2, 6],
      [4, 8],
      [5, 2],
      [7, 3],
      [2, 8],
    ] as const) {
      const app = appWithRows('In|Balance', ...rows)
      app.doCreateTable(rect('A1:B7'), true, null)
      app.selectCell(to - 1, 0)
      app.insertRows()
      const row = from >= to ? from + 1 : from
      await cutTo(app, `A${row}:B${row}`, `A${to}`)
      const values = numbersFrom(1, 8).map(r => Number(app.sheet.getValue(r, 1)))
      assert.equal(Math.max(...values), all, `${name} ${from} to ${to}: ${inputsOf(app, 'A2:B9')}`)
    }
  }
})

test('a copied record goes on with the balance of its table, also the first one and in its place', async () => {
  for (const [from, to] of [
    [2, 4],
    [2, 3],
    [4, 2],
    [5, 3],
  ] as const) {
    const balances = [1, 2, 3, 4, 5].map(i => `${10 ** i}|${i === 1 ? '=A2' : `=B${i}+A${i + 1}`}`)
    const app = appWithRows('In|Balance', ...balances)
    app.doCreateTable(rect('A1:B6'), true, null)
    app.selectCell(to - 1, 0)
    app.insertRows()
    const row = from >= to ? from + 1 : from
    await copyTo(app, `A${row}:B${row}`, `A${to}`)
    assert.equal(app.sheet.getValue(6, 1), 111_110 + 10 ** (from - 1), `${from} to ${to}: ${inputsOf(app, 'B2:B7')}`)
  }
  // Who copies a formula alone means that one.
  const app = appWithRows('In|Balance', '1|=A2', '2|=B2+A3', '3|=B3+A4', '4|=B4+A5')
  app.doCreateTable(rect('A1:B5'), true, null)
  await copyTo(app, 'B2', 'B4')
  assert.equal(app.sheet.getCell(3, 1)?.input, '=A4')
})

test('several records that move below the last one of their table go on with its balance', async () => {
  for (const count of [1, 2, 3]) {
    for (const from of [2, 4]) {
      const balances = [1, 2, 3, 4, 5, 6].map(i => `${10 ** i}|${i === 1 ? '=A2' : `=B${i}+A${i + 1}`}`)
      const app = appWithRows('In|Balance', ...balances)
      app.doCreateTable(rect('A1:B7'), true, null)
      await cutTo(app, `A${from}:B${from + count - 1}`, 'A8')
      const what = `${count} from row ${from}`
      assert.equal(app.sheet.getValue(6 + count, 1), 1_111_110, what)
      app.setSelection(rect(`A${from}:A${from + count - 1}`))
      app.deleteTableRows()
      assert.equal(app.sheet.getValue(6, 1), 1_111_110, `${what}, without the rows that they left`)
    }
  }
})

test('the growth since the record before begins with the second one, also when a first one is typed and deleted', () => {
  const growth = ['', '=B3/B2-1', '=B4/B3-1', '=B5/B4-1']
  const app = appWithRows('Year|Sold|Growth', ...growth.map((formula, i) => `${2020 + i}|${i + 5}|${formula}`))
  app.doCreateTable(rect('A1:C5'), true, null)
  app.selectCell(1, 0)
  app.insertRows()
  app.commitEdit({ uid: app.sheet.uid, r: 1, c: 0 }, '2019')
  assert.deepEqual(inputsOf(app, 'C2:C6'), [...growth, '=B6/B5-1'])
  app.selectCell(1, 0)
  app.deleteRows()
  assert.deepEqual(inputsOf(app, 'C2:C5'), growth)
})

test('the change since the record before is that of the new order, and the first one has none', async () => {
  for (const [from, to] of [
    [5, 2],
    [2, 5],
    [3, 6],
  ] as const) {
    const app = appWithRows('n|Change', '1|', ...[3, 4, 5, 6].map(r => `${r * r}|=A${r}-A${r - 1}`))
    app.doCreateTable(rect('A1:B6'), true, null)
    app.selectCell(to - 1, 0)
    app.insertRows()
    const row = from >= to ? from : from - 1
    app.setSelection({ r1: row, c1: 0, r2: row, c2: 1 })
    await app.cut()
    app.selectCell(to - 1, 0)
    await app.paste()
    app.selectCell(row, 0)
    app.deleteRows()
    assert.deepEqual(inputsOf(app, 'B2:B6'), ['', '=A3-A2', '=A4-A3', '=A5-A4', '=A6-A5'], `${from} to ${to}`)
  }
})

test('a task that begins after another one than the one above it goes on doing so, whatever rows come or move', async () => {
  const rows = ['Task|Start|Days|End', '|1|2', '|=D2|3', '|=D3|4', '|=D4|1', '|=D2|2', '|=D6|2', '|=D7|2']
  const plan = rows.map((row, i) => (i === 0 ? row : `${i}${row}|=B${i + 1}+C${i + 1}`))
  const branch = (app: App): string[] => {
    const r = numbersFrom(1, 9).find(row => app.sheet.getValue(row, 0) === 5)!
    return inputsOf(app, `B${r + 1}`)
  }
  for (const to of [3, 5, 9]) {
    const app = appWithRows(...plan)
    app.doCreateTable(rect('A1:D8'), true, null)
    app.selectCell(to - 1, 0)
    app.insertRows()
    const row = to <= 6 ? 7 : 6
    assert.deepEqual(branch(app), ['=D2'])
    await cutTo(app, `A${row}:D${row}`, `A${to}`)
    assert.deepEqual(branch(app), ['=D2'], `to ${to}`)
  }
  // Where most begin after one that was chosen for them, a new one waits for its own.
  const app = appWithRows(
    'Task|Start|Days|End',
    ...['5', '=D2', '=D2', '=D4', '=D3'].map((f, i) => `${i}|${f}|1|=B${i + 2}+C${i + 2}`),
  )
  app.doCreateTable(rect('A1:D6'), true, null)
  app.selectCell(4, 0)
  app.insertRows()
  assert.deepEqual(inputsOf(app, 'B2:D7'), [
    '5|1|=B2+C2',
    '=D2|1|=B3+C3',
    '=D2|1|=B4+C4',
    '||=B5+C5',
    '=D4|1|=B6+C6',
    '=D3|1|=B7+C7',
  ])
})

test('what was left of the last year stays in the balance, wherever it stands and whichever record comes first', () => {
  // Beside the first record, further down, and on another sheet in the same row.
  for (const opening of ['G2', '$G$2', 'E20', '$E$20', 'Other!A2']) {
    const app = appWithRows('In|Balance', `5|=${opening}+A2`, ...[3, 4, 5, 6].map(r => `${r}|=B${r - 1}+A${r}`))
    const { sheet, wb } = app
    const other = wb.addSheet('Other')
    const { r1: r, c1: c } = rect(opening.replace(/Other!|\$/g, ''))
    wb.setInput(opening.startsWith('Other') ? other : sheet, r, c, '1000')
    app.doCreateTable(rect('A1:B6'), true, null)
    const closing = (): unknown => sheet.getValue(dataR2(sheet.tables[0]!), 1)
    for (const insert of [() => app.insertRows(), () => app.insertTableRows()]) {
      app.selectCell(1, 0)
      insert()
      assert.equal(closing(), 1023, opening)
      app.doUndo()
    }
    app.selectCell(1, 0)
    app.deleteTableRows()
    assert.equal(closing(), 1018, opening)
    app.doUndo()
    app.deleteRows()
    // With its row the amount itself is gone.
    assert.deepEqual(closing(), opening.includes('G') ? ERR.REF : 1018, opening)
  }
})

test('with the newest on top, a record with a fee that comes last is no opening balance', async () => {
  const app = appWithRows('In|Balance', '1|=B3+A2', '2|=B4+A3-1', '4|=B5+A4', '8|=B6+A5', '16|=B7+A6', '32|=A7')
  app.doCreateTable(rect('A1:B7'), true, null)
  await cutTo(app, 'A3:B3', 'A8')
  app.selectCell(2, 0)
  app.deleteRows()
  app.commitEdit({ uid: app.sheet.uid, r: 7, c: 0 }, '64')
  assert.equal(app.sheet.getValue(1, 1), 126)
  assert.deepEqual(inputsOf(app, 'B7:B8'), ['=B8+A7-1', '=B9+A8'])
})

test('a copy of a record with an older rate keeps that', async () => {
  const app = appWithRows('In|Balance', '5|=A2', '3|=B2*2+A3', '2|=B3*2+A4', '7|=B4*3+A5', '8|=B5*3+A6')
  app.doCreateTable(rect('A1:B6'), true, null)
  await copyTo(app, 'A3:B3', 'A7')
  assert.deepEqual(inputsOf(app, 'B7'), ['=B6*2+A7'])
})

test('the first records go one by one as they go together', () => {
  const records = [3, 4, 5, 6].map(r => `=A${r - 1}+1|=D${r - 1}|90|=B${r}-C${r}`)
  for (const isTable of [false, true]) {
    const app = appWithRows('No|Open|Paid|Left', '1|1000|90|=B2-C2', ...records)
    if (isTable) app.doCreateTable(rect('A1:D6'), true, null)
    for (const open of [910, 820, 730]) {
      app.selectCell(1, 0)
      app.deleteRows()
      const now = [`=1|=${open}|90|=B2-C2`, '=A2+1|=D2|90|=B3-C3']
      assert.deepEqual(inputsOf(app, 'A2:D3'), now)
      // A record that is inserted on top and deleted again changes nothing.
      app.insertRows()
      app.deleteRows()
      assert.deepEqual(inputsOf(app, 'A2:D3'), now)
    }
  }
})

test('a balance begins with its second record when the first one goes while an inserted column is still blank', () => {
  const app = appWithRows('In|Out|Balance', '5|1|=A2-B2', ...[3, 4, 5].map(r => `5|1|=C${r - 1}+A${r}-B${r}`))
  app.selectCell(0, 1)
  app.insertCols()
  app.selectCell(1, 0)
  app.deleteRows()
  assert.deepEqual(inputsOf(app, 'D2:D4'), ['=A2-C2', '=D2+A3-C3', '=D3+A4-C4'])
})

test('places stay numbered when a record goes while an inserted row is still blank', () => {
  const app = appWithRows('No|Name', '1|a', ...[3, 4, 5, 6, 7].map(r => `=A${r - 1}+1|n${r}`))
  app.selectCell(3, 0)
  app.insertRows()
  app.selectCell(5, 0)
  app.deleteRows()
  assert.deepEqual(inputsOf(app, 'A2:A7'), ['1', '=A2+1', '', '=A3+1', '=A5+1', '=A6+1'])
  // Below the headings the next one begins.
  app.selectCell(1, 0)
  app.insertRows()
  app.selectCell(2, 0)
  app.deleteRows()
  assert.deepEqual(inputsOf(app, 'A2:A4'), ['', '=1', ''])
})

test('a balance with a fee that was added by hand goes on from an inserted record, too', () => {
  const app = appWithRows('In|Balance', '5|=A2', '3|=B2+A3', '2|=B3+A4-1', '7|=B4+A5', '8|=B5+A6')
  app.doCreateTable(rect('A1:B6'), true, null)
  app.selectCell(3, 0)
  app.insertRows()
  assert.deepEqual(inputsOf(app, 'B4:B6'), ['=B3+A4', '=B4+A5-1', '=B5+A6'])
  app.deleteRows()
  assert.deepEqual(inputsOf(app, 'B3:B5'), ['=B2+A3', '=B3+A4-1', '=B4+A5'])
  app.selectCell(2, 0)
  app.deleteRows()
  assert.deepEqual(inputsOf(app, 'B2:B4'), ['=A2', '=B2+A3-1', '=B3+A4'])
  // It can't begin the list, but isn't forgotten either.
  app.selectCell(1, 0)
  app.deleteRows()
  assert.deepEqual(inputsOf(app, 'B2:B3'), ['=#REF!+A2-1', '=B2+A3'])

  const short = appWithRows('In|Balance', '5|=A2', '3|=B2+A3', '2|=B3+A4-1', '7|=B4+A5')
  short.doCreateTable(rect('A1:B5'), true, null)
  short.selectCell(3, 0)
  short.insertRows()
  assert.deepEqual(inputsOf(short, 'B4:B6'), ['=B3+A4', '=B4+A5-1', '=B5+A6'])
})

test('records after a typed opening balance go on from the balance that they had when those before them are deleted', () => {
  const records = [3, 4, 5, 6].map(r => `${r}|=B${r - 1}+A${r}|=B${r - 1}`)
  const cases: [last: number, balances: string[]][] = [
    [1, ['=100+A2|=100', '=B2+A3|=B2']],
    [3, ['=107+A2|=107', '=B2+A3|=B2']],
  ]
  for (const isWhole of [false, true]) {
    for (const [last, expected] of cases) {
      const app = appWithRows('In|Balance|Before', '|100|0', ...records)
      app.wb.addTable(app.sheet, rect('A1:C6'))
      const before = app.sheet.getValue(5, 1)
      app.setSelection({ r1: 1, c1: 0, r2: last, c2: isWhole ? MAX_COLS - 1 : 0 })
      if (isWhole) app.deleteRows()
      else app.deleteTableRows()
      assert.deepEqual(inputsOf(app, 'B2:C3'), expected)
      assert.equal(app.sheet.getValue(5 - last, 1), before)
      app.undo.undo()
      assert.deepEqual(inputsOf(app, 'B2:C3'), ['100|0', '=B2+A3|=B2'])
    }
  }
})

test('a log book goes on from an inserted trip, whether its beginning or its end is typed first', () => {
  const rows = ['From|To|Way', '100|200|=B2-A2', ...[3, 4, 5, 6].map(r => `=B${r - 1}|${r}00|=B${r}-A${r}`)]
  const trip = [
    ['A5', '=B4'],
    ['B5', '450'],
    ['C5', '=B5-A5'],
  ] as const
  for (const order of [trip, trip.toReversed()]) {
    const app = appWithRows(...rows)
    app.selectCell(4, 0)
    app.insertRows()
    assert.deepEqual(inputsOf(app, 'A6:A7'), ['=B4', '=B6'])
    for (const [at, text] of order) app.commitEdit({ uid: app.sheet.uid, r: rect(at).r1, c: rect(at).c1 }, text)
    assert.deepEqual(inputsOf(app, 'A5:C7'), ['=B4|450|=B5-A5', '=B5|500|=B6-A6', '=B6|600|=B7-A7'])
    // Who then has the next trip begin elsewhere means it.
    app.commitEdit({ uid: app.sheet.uid, r: 5, c: 0 }, '=B4')
    app.commitEdit({ uid: app.sheet.uid, r: 4, c: 1 }, '460')
    assert.deepEqual(inputsOf(app, 'A6'), ['=B4'])
  }
})

test('rows go on as they are where the one above has other formulas, or not yet what they read', () => {
  const app = appWithRows('In|Balance', '5|=A2', '1|=B2+A3', '|', '1|=B3+A5', '|', '|=B5')
  const commit = (r: number, c: number, text: string) => app.commitEdit({ uid: app.sheet.uid, r, c }, text)
  // A remark, another formula, and the closing balance.
  commit(3, 0, 'March')
  commit(3, 1, '=A3*2')
  commit(5, 1, '=B5+A6')
  assert.deepEqual(inputsOf(app, 'B5:B7'), ['=B3+A5', '=B5+A6', '=B5'])
  // The same formula twice is no list.
  app.commitEdit({ uid: app.sheet.uid, r: 1, c: 4 }, '=A2*2')
  app.commitEdit({ uid: app.sheet.uid, r: 1, c: 3 }, '=A2*2')
  assert.deepEqual(inputsOf(app, 'D2:E2'), ['=A2*2|=A2*2'])
})

test('whichever record goes, and however, the others go on from those that are left', async () => {
  const cases: [formulas: string[], gone: number, expected: string[]][] = [
    // With the newest on top.
    [['=B3+A2', '=B4+A3', '=B5+A4', '=A5'], 2, ['=B3+A2', '=B4+A3', '=A4']],
    [['=B3+A2', '=B4+A3', '=B5+A4', '=A5'], 4, ['=B3+A2', '=B4+A3', '=A4']],
    [['=B3+A2', '=B4+A3', '=A4'], 2, ['=B3+A2', '=A3']],
    [['=A2', '=B2+A3', '=B3+A4'], 2, ['=A2', '=B2+A3']],
    // What was used since the last reading, and until the next one.
    [['', '=A3-A2', '=A4-A3', '=A5-A4'], 1, ['', '=A3-A2', '=A4-A3']],
    [['=A3-A2', '=A4-A3', '=A5-A4', ''], 4, ['=A3-A2', '=A4-A3', '']],
    // An opening balance that is calculated from numbers is like a typed one.
    [['=50+50', '=B2+A3', '=B3+A4', '=B4+A5'], 1, ['=100+A2', '=B2+A3', '=B3+A4']],
    // One that is brought over from elsewhere goes on being so.
    [['=$H$1', '=B2+A3', '=B3+A4', '=B4+A5'], 1, ['=$H$1+A2', '=B2+A3', '=B3+A4']],
    [['=$H$1-$I$1', '=B2+A3', '=B3+A4', '=B4+A5'], 1, ['=($H$1-$I$1)+A2', '=B2+A3', '=B3+A4']],
    // A balance that is blank so far, the numbers of the places, and those of invoices.
    [['', '=B2+A3', '=B3+A4', '=B4+A5'], 1, ['=0+A2', '=B2+A3', '=B3+A4']],
    [['1', '=B2+1', '=B3+1', '=B4+1'], 1, ['=1', '=B2+1', '=B3+1']],
    [['301', '=B2+1', '=B3+1', '=B4+1'], 2, ['301', '=(B2+1)+1', '=B3+1']],
    // Chapters repeat their names.
    [['Food', '=B2', '=B3', 'Rent', '=B5', '=B6'], 4, ['Food', '=B2', '=B3', '="Rent"', '=B5']],
  ]
  for (const [[formulas, gone, expected], isTable] of cases.flatMap(one => [
    [one, true] as const,
    [one, false] as const,
  ])) {
    const app = appWithRows('In|Balance', ...formulas.map((formula, i) => `${i + 1}|${formula}`))
    const area = `B2:B${formulas.length + 1}`
    if (isTable) app.doCreateTable({ r1: 0, c1: 0, r2: formulas.length, c2: 1 }, true, null)
    for (const remove of [
      ...(isTable ? [() => app.deleteTableRows()] : []),
      () => app.deleteRows(),
      () => app.shiftCells({ r1: gone, c1: 0, r2: gone, c2: 2 }, 'down', false),
      () => runMacro(app, `Rows(${gone + 1}).Delete`),
    ]) {
      app.selectCell(gone, 0)
      await remove()
      assert.deepEqual(inputsOf(app, area), [...expected, ''], `${formulas} without ${gone}: ${remove}`)
      app.doUndo()
      assert.deepEqual(inputsOf(app, area), formulas)
    }
  }
})

test('days that are a week after one another stay what they are when a record between them goes', () => {
  for (const isTable of [true, false]) {
    const app = appWithRows('Day|Hours', '2027-01-04|1', '=A2+7|2', '=A3+7|3', '=A4+7|4', '=A5+7|5')
    for (const r of [1, 2, 3, 4, 5]) app.wb.setStyle(app.sheet, r, 0, { numFmt: 'm/d/yyyy' })
    if (isTable) app.doCreateTable({ r1: 0, c1: 0, r2: 5, c2: 1 }, true, null)
    const daysOf = (rows: readonly number[]): unknown[] => rows.map(r => app.sheet.getValue(r, 0))
    const left = daysOf([1, 2, 4, 5])
    app.selectCell(3, 0)
    app.deleteRows()
    assert.deepEqual(daysOf([1, 2, 3, 4]), left, isTable ? 'in a table' : 'without a table')
  }
})

test('a balance without a table goes on when a row beside a blank one is deleted, or one that was cleared', () => {
  for (const isCleared of [true, false]) {
    const app = appWithRows('In|Balance', '1|=A2', ...[3, 4, 5, 6].map(r => `${10 ** (r - 2)}|=B${r - 1}+A${r}`))
    app.selectCell(3, 0)
    if (isCleared) for (const c of [0, 1]) app.wb.setInput(app.sheet, 3, c, null)
    else app.insertRows()
    app.selectCell(isCleared ? 3 : 2, 0)
    app.deleteRows()
    assert.deepEqual(inputsOf(app, 'B2:B5'), [
      '=A2',
      isCleared ? '=B2+A3' : '',
      isCleared ? '=B3+A4' : '=B2+A4',
      '=B4+A5',
    ])
  }
  // Many leave a blank row between two months.
  const months = appWithRows(
    'In|Balance',
    '1|=A2',
    '2|=B2+A3',
    '3|=B3+A4',
    '4|=B4+A5',
    '|',
    '5|=B5+A7',
    '6|=B7+A8',
    '7|=B8+A9',
  )
  for (const [gone, balances] of [
    [4, ['=B3+A4', '', '=B4+A6', '=B6+A7']],
    [6, ['=B3+A4', '=B4+A5', '', '=B5+A7']],
  ] as const) {
    months.selectCell(gone, 0)
    months.deleteRows()
    assert.deepEqual(inputsOf(months, 'B4:B7'), balances)
    months.doUndo()
  }
})

test('totals and the lines of a model show that a row which they read was deleted', () => {
  const cases: [formulas: string[], gone: number, expected: string[]][] = [
    [['=A2', '=B2+A3', '=B3+A4', '=SUM(B2:B4)', '=B4'], 3, ['=A2', '=B2+A3', '=SUM(B2:B3)', '=#REF!']],
    [['9', '4', '=B2-B3', '=B4*0.2', '=B4-B5', '=B6*0.1'], 4, ['9', '4', '=B2-B3', '=B4-#REF!', '=B5*0.1']],
    [['9', '4', '=B2-B3', '=B4*0.2', '=B4-B5', '=B6*0.1'], 1, ['4', '=#REF!-B2', '=B3*0.2', '=B3-B4', '=B5*0.1']],
  ]
  for (const [formulas, gone, expected] of cases) {
    const app = appWithRows('In|Amount', ...formulas.map((formula, i) => `${i + 1}|${formula}`))
    app.selectCell(gone, 0)
    app.deleteRows()
    assert.deepEqual(inputsOf(app, `B2:B${formulas.length}`), expected)
  }
})

test('a balance with corrections in most of its records goes on without one of them', () => {
  const formulas = ['=A2', '=B2+A3', '=B3+A4-1', '=B4+A5+2', '=B5+A6-3', '=B6+A7+4', '=B7+A8']
  for (const gone of [2, 3, 4, 5, 6]) {
    const app = appWithRows('In|Balance', ...formulas.map((formula, i) => `${10 ** i}|${formula}`))
    app.doCreateTable(rect('A1:B8'), true, null)
    const [before, own] = [7, gone].map(r => Number(app.sheet.getValue(r, 1)))
    const change = own! - Number(app.sheet.getValue(gone - 1, 1))
    app.selectCell(gone, 0)
    app.deleteTableRows()
    assert.equal(app.sheet.getValue(6, 1), before! - change, `without ${gone}`)
  }
})

test('a running balance goes on when records go that a filter leaves', () => {
  const cases = [
    ['=A2', '=B2+A3', '=B3+A4', '=B4+A5', '=B5+A6', '=B6+A7'],
    ['=B3+A2', '=B4+A3', '=B5+A4', '=B6+A5', '=B7+A6', '=A7'],
  ]
  for (const [formulas, isTable] of cases.flatMap(one => [[one, true] as const, [one, false] as const])) {
    const app = appWithRows('In|Balance|Kind', ...formulas.map((formula, i) => `${10 ** i}|${formula}|${i % 2}`))
    if (isTable) app.doCreateTable(rect('A1:C7'), true, null)
    app.selectCell(2, 2)
    app.filterBySelected()
    for (const remove of [...(isTable ? [() => app.deleteTableRows()] : []), () => app.deleteRows()]) {
      app.setSelection(rect('A3:A6'))
      remove()
      const balances = [1, 2, 3, 4].map(r => app.sheet.getValue(r, 1))
      assert.deepEqual(
        balances,
        formulas[0] === '=A2' ? [1, 101, 10_101, 110_101] : [110_101, 110_100, 110_000, 100_000],
      )
      app.doUndo()
      assert.deepEqual(inputsOf(app, 'B2:B7'), formulas)
    }
  }
})

test('a running balance begins with a record that is inserted before the first one', () => {
  const cases: [formulas: string[], expected: string[]][] = [
    [
      ['=A2', '=B2+A3', '=B3+A4', '=B4+A5'],
      ['=A2', '=B2+A3', '=B3+A4', '=B4+A5', '=B5+A6'],
    ],
    [
      ['=D1+A2', '=B2+A3', '=B3+A4', '=B4+A5'],
      ['=D1+A2', '=B2+A3', '=B3+A4', '=B4+A5', '=B5+A6'],
    ],
    [
      ['=SUM(B1,A2)', '=SUM(B2,A3)', '=SUM(B3,A4)', ''],
      ['=SUM(B1,A2)', '=SUM(B2,A3)', '=SUM(B3,A4)', '=SUM(B4,A5)', ''],
    ],
    [
      ['100', '=B2+A3', '=B3+A4', '=B4+A5'],
      ['', '100', '=B3+A4', '=B4+A5', '=B5+A6'],
    ],
    // What was used since the last reading.
    [
      ['', '=A3-A2', '=A4-A3', '=A5-A4'],
      ['', '=A3-A2', '=A4-A3', '=A5-A4', '=A6-A5'],
    ],
  ]
  for (const [formulas, expected] of cases) {
    const app = appWithRows('In|Balance', ...formulas.map((formula, i) => `${i + 1}|${formula}`))
    app.doCreateTable(rect('A1:B5'), true, null)
    for (const insert of [() => app.insertTableRows(), () => app.insertRows()]) {
      app.selectCell(1, 0)
      insert()
      assert.deepEqual(inputsOf(app, 'B2:B6'), expected, formulas[0])
      app.doUndo()
      assert.deepEqual(inputsOf(app, 'B2:B6'), [...formulas, ''], formulas[0])
    }
  }
})

test('with the newest on top, a running balance begins with a record that is added below the last one', async () => {
  const formulas = ['=B3+A2', '=B4+A3', '=B5+A4', '=A5']
  const ways: ((app: App) => unknown)[] = [
    app => type(app, 'A6', '9'),
    app => pasteText(app, 'A6', '9'),
    app => app.fillDrag(rect('A5'), rect('A5:A6'), false),
    app => copyTo(app, 'A5', 'A6'),
    app => app.resizeTable(app.sheet.tables[0]!, rect('A1:B6')),
    app => runMacro(app, 'Range("A6") = 10'),
    app => runMacro(app, 'ActiveSheet.ListObjects(1).ListRows.Add'),
    app => {
      app.toggleTotalRow()
      app.selectCell(5, 0)
      app.insertRows()
    },
  ]
  for (const [i, add] of ways.entries()) {
    const app = appWithRows('In|Balance', ...formulas.map((formula, i) => `${i + 1}|${formula}`))
    app.doCreateTable(rect('A1:B5'), true, null)
    await add(app)
    assert.deepEqual(inputsOf(app, 'B2:B6'), ['=B3+A2', '=B4+A3', '=B5+A4', '=B6+A5', '=A6'], `way ${i}`)
    app.doUndo()
    assert.deepEqual(inputsOf(app, 'B2:B5'), formulas, `way ${i}`)
  }
})

test('a new record gets the formula of its column, also where the one above was typed over', () => {
  const app = appWithRows('Qty|Twice', '1|', '2|', '3|')
  app.doCreateTable(rect('A1:B4'), true, null)
  type(app, 'B2', '=[@Qty]*2')
  type(app, 'B4', '99')
  type(app, 'A5', '4')
  assert.deepEqual(inputsOf(app, 'B4:B5'), ['99', '=[@Qty]*2'])
})

test('a list that looks up its grades in the formula goes on doing so as a table', () => {
  const grade = (r: number, best = 'A'): string => `=LOOKUP(A${r},{0,50,80},{"F","C","${best}"})`
  const app = appWithRows('Points|Grade|Other', ...[2, 3, 4].map(r => `${r}|${grade(r)}|${grade(r, `A${r}`)}`))
  app.doCreateTable(rect('A1:C4'), true, null)
  type(app, 'A5', '85')
  assert.deepEqual(inputsOf(app, 'A5:C5'), [`85|${grade(5)}|`])
})

/** Each way in which a table loses all its records, and whether that closes up in its columns alone. */
const EMPTYING: readonly [name: string, remove: (app: App) => unknown, isAlone: boolean][] = [
  ['Delete Table Rows', app => app.deleteTableRows(), true],
  ['Delete Sheet Rows', app => app.deleteRows(), false],
  ['a macro that deletes the cells', app => runMacro(app, 'Range("A2:F4").Delete'), true],
  ['a macro that deletes the rows', app => runMacro(app, 'Rows("2:4").Delete'), false],
]
for (const [name, remove, isAlone] of EMPTYING) {
  test(`a table without records goes on calculating the next ones: ${name}`, async () => {
    for (const totals of [false, true]) {
      const app = appWithRows(
        'Qty|Twice|Rate|Next|Sum|Balance',
        '1|=[@Qty]*2|=A2*$H$8|=A3-A2|=SUM(E1,A2)|=A2',
        '2|9|=A3*$H$8|=A4-A3|=SUM(E2,A3)|=F2+A3',
        '3|=[@Qty]*2|=A4*$H$8|=A5-A4|=SUM(E3,A4)|=F3+A4',
        '|||||',
        '|||||',
        '|||||',
        '|||||||5',
      )
      app.doCreateTable(rect('A1:F4'), true, null)
      app.sheet.tables[0]!.columns[1]!.calc = true
      app.selectCell(1, 0)
      if (totals) app.toggleTotalRow()
      const before = saved(app)
      app.setSelection(rect('A2:F4'))
      await remove(app)
      const rate = isAlone ? '$H$8' : '$H$5'
      // How a running balance went on can't be told from its first record.
      assert.deepEqual(inputsOf(app, 'A2:F2'), [`|=[@Qty]*2|=A2*${rate}|=A3-A2|=SUM(E1,A2)|`])
      assert.equal(app.sheet.tables[0]!.totals, totals)
      type(app, 'A2', '7')
      if (!totals) {
        type(app, 'A3', '8')
        assert.deepEqual(inputsOf(app, 'A3:E3'), [`8|=[@Qty]*2|=A3*${rate}|=A4-A3|=SUM(E2,A3)`])
        app.doUndo()
      }
      app.doUndo()
      app.doUndo()
      assert.deepEqual(saved(app), before)
    }
  })
}

test('records that were emptied calculate again once something is entered', async () => {
  const rows = ['Item|Qty|Twice', 'a|1|=[@Qty]*2', 'b|2|=[@Qty]*2', 'c|3|=[@Qty]*2', 'd|4|=[@Qty]*2']
  const emptied = (cells: string): App => {
    const app = appWithRows(...rows.map(row => row.replace(/=.*/, '')))
    app.doCreateTable(rect('A1:C5'), true, null)
    app.commitEdit({ uid: app.sheet.uid, r: 1, c: 2 }, '=[@Qty]*2')
    app.setSelection(rect(cells))
    app.clearContents()
    return app
  }
  const typed = emptied('A3:C3')
  const before = inputsOf(typed, 'A1:C5')
  typed.commitEdit({ uid: typed.sheet.uid, r: 2, c: 0 }, 'new')
  assert.deepEqual(inputsOf(typed, 'A3:C3'), ['new||=[@Qty]*2'])
  typed.doUndo()
  assert.deepEqual(inputsOf(typed, 'A1:C5'), before)

  const pasted = emptied('A3:C4')
  typeRows(pasted, 'F1', ['x|7', 'y|8'])
  pasted.setSelection(rect('F1:G2'))
  await pasted.copy()
  pasted.selectCell(2, 0)
  await pasted.paste()
  assert.deepEqual(inputsOf(pasted, 'A3:C5'), ['x|7|=[@Qty]*2', 'y|8|=[@Qty]*2', rows[4]!])
  pasted.doUndo()
  assert.deepEqual(inputsOf(pasted, 'A3:C4'), ['||', '||'])

  // A formula alone that the user deletes stays away.
  const alone = emptied('C3')
  alone.commitEdit({ uid: alone.sheet.uid, r: 2, c: 0 }, 'new')
  assert.deepEqual(inputsOf(alone, 'A3:C3'), ['new|2|'])
})

test('the note, the link and the picture of a record go with it, also when it was the last one', () => {
  for (const records of [['a|1'], ['a|1', 'b|2']]) {
    const app = appWithRows('Item|Receipt', ...records)
    app.doCreateTable(rect(`A1:B${records.length + 1}`), true, null)
    app.sheet.comments.set(KEY(1, 0), { text: 'Paid?', author: '' })
    app.sheet.links.set(KEY(1, 1), 'receipts/1.jpg')
    app.sheet.objects.push({ id: 'o', kind: 'pic', anchor: { r: 1, c: 1, dx: 2, dy: 2 }, w: 20, h: 10 })
    const before = saved(app)
    app.setSelection(rect(`A2:B${records.length + 1}`))
    app.deleteTableRows()
    const { comments, links, objects } = app.sheet
    assert.deepEqual([comments.size, links.size, objects.length], [0, 0, 0])
    app.doUndo()
    assert.deepEqual(saved(app), before)
  }
})

test('photos stay with their records when others come between them, are copied, and the table is sorted', async () => {
  const app = appWithRows('Item|Photo', 'c', 'b', 'a')
  const { sheet } = app
  app.doCreateTable(rect('A1:B4'), true, null)
  for (const r of [1, 2, 3]) {
    sheet.rowHeights.set(r, 80)
    sheet.objects.push({ id: `of ${'-cba'[r]}`, kind: 'pic', anchor: { r, c: 1, dx: 0, dy: 0 }, w: 40, h: 70 })
  }
  const photos = (): string[] => objectsOf(sheet).map(({ id, anchor, h }) => `${id.slice(0, 4)} ${anchor.r + 1} ${h}`)
  const before = saved(app)
  app.selectCell(2, 0)
  app.insertTableRows()
  assert.deepEqual(photos(), ['of c 2 70', 'of b 4 70', 'of a 5 70'])
  type(app, 'A3', 'x')
  app.setSelection(rect('A2:B2'))
  await app.copy()
  app.setSelection(rect('A6'))
  await app.paste()
  app.selectCell(1, 0)
  app.sortQuick(1)
  assert.deepEqual(inputsOf(app, 'A2:A6'), ['a', 'b', 'c', 'c', 'x'])
  assert.deepEqual(photos().slice(0, 3), ['of c 4 70', 'of b 3 70', 'of a 2 70'])
  assert.match(photos()[3]!, / 5 70$/)
  for (let i = 0; i < 4; i++) app.doUndo()
  assert.deepEqual(saved(app), before)
})

test('in a filtered table Tab in the last record that shows begins a new one, and added records show', async () => {
  const totals = 'Total|=SUBTOTAL(109,[Qty])'
  const ways: [from: string, add: (app: App) => unknown, at: string, below: string[]][] = [
    ['B4', app => app.moveActive(0, 1, false, true), 'A6', ['b|4', '|', totals]],
    ['A4', app => app.insertTableRows(), 'A4', ['a|3', 'b|4', totals]],
    ['A7', app => pasteText(app, 'A7', 'c\t5'), 'A6', ['b|4', 'c|5', totals]],
  ]
  for (const [from, add, at, below] of ways) {
    const app = appWithRows('Item|Qty', 'a|1', 'b|2', 'a|3', 'b|4')
    app.doCreateTable(rect('A1:B5'), true, null)
    app.selectCell(1, 0)
    app.toggleTotalRow()
    app.setFilterCriteria(0, { values: ['a'] }, app.sheet.tables[0]!)
    app.setSelection(rect(from))
    await add(app)
    assert.deepEqual([app.range.r1, app.sheet.isRowHidden(app.range.r1)], [rect(at).r1, false], at)
    assert.deepEqual(inputsOf(app, 'A5:B7'), below, at)
  }
})

test('records that are typed below a filtered table show until it is filtered again', async () => {
  const app = appWithRows('Item|State', 'a|Open', 'b|Done')
  app.doCreateTable(rect('A1:B3'), true, null)
  app.setFilterCriteria(1, { values: ['Open'] }, app.sheet.tables[0]!)
  const hidden = (): string => [...app.sheet.filteredRows].map(r => r + 1).join()
  type(app, 'A4', 'c')
  type(app, 'A5', 'd')
  type(app, 'B4', 'Done')
  app.setSelection(rect('B5'))
  app.moveActive(0, 1, false, true)
  type(app, 'A6', 'e')
  await pasteText(app, 'A7', 'f\tDone')
  assert.deepEqual([app.sheet.tables[0]!.r2, hidden()], [6, '3'])
  app.computeFilteredRows(app.sheet)
  assert.equal(hidden(), '3,4,5,6,7')
})

test('the first entry of a new record keeps to the rules of its column', () => {
  const app = appWithRows('Item|State', 'a|Open', 'b|Done')
  app.doCreateTable(rect('A1:B3'), true, null)
  app.sheet.validations.push({ type: 'list', range: rect('B2:B3'), source: 'Open,Done' })
  assert.equal(app.commitEdit({ uid: app.sheet.uid, r: 3, c: 1 }, 'nonsense'), false)
  assert.match(messagesOf(app).at(-1)!, /doesn't match/)
  type(app, 'B4', 'Open')
  assert.equal(app.commitEdit({ uid: app.sheet.uid, r: 4, c: 1 }, 'nonsense'), false)
})

test('a rule that every number comes once lets new numbers into the next record, and no others', () => {
  for (const [formula, isDoubleRefused] of [
    ['=COUNTIF($A$2:$A$3,A2)=1', true],
    ['=COUNTIF(Table1[No],A2)=1', false],
    ['=COUNTIF(Numbers,A2)=1', false],
  ] as const) {
    const app = appWithRows('No|Name', '1|Ada', '2|Bob')
    app.doCreateTable(rect('A1:B3'), true, null)
    app.wb.defineName('Numbers', '=Sheet1!$A$2:$A$3')
    app.sheet.validations.push({ type: 'custom', range: rect('A2:A3'), formula })
    const enter = (r: number, text: string): boolean => app.commitEdit({ uid: app.sheet.uid, r, c: 0 }, text)
    assert.equal(enter(3, '3'), true, formula)
    assert.equal(enter(3, '2'), false, formula)
    assert.equal(enter(4, '3'), !isDoubleRefused, formula)
  }
})

test('what is typed below a table is no record when it says that totals follow', () => {
  for (const [text, isRecord] of [
    ['Total:', false],
    ['Subtotal', false],
    ['Sub Total:', false],
    ['Total 2027', false],
    ['Total Energy', true],
  ] as const) {
    const app = appWithRows('Item|Price', 'Pen|2', 'Ink|5')
    app.doCreateTable(rect('A1:B3'), true, null)
    app.commitEdit({ uid: app.sheet.uid, r: 3, c: 0 }, text)
    assert.equal(app.sheet.tables[0]!.r2, isRecord ? 3 : 2, text)
  }
})

test('totals that are filled down stay totals, and what stands below them is no record', () => {
  const app = readTable(true)
  const [table] = app.sheet.tables
  const area = { ...table! }
  const totals = inputsOf(app, 'A5:D5')
  app.fillDrag(rect('B5'), rect('B5:B7'), false)
  typeRows(app, 'B6', ['Tax|7'])
  app.fillDrag(rect('B6:C6'), rect('B6:C8'), false)
  assert.deepEqual(app.sheet.tables[0], area)
  assert.deepEqual(inputsOf(app, 'A5:D5'), totals)
  assert.deepEqual(inputsOf(app, 'B6:C8'), ['Tax|7', 'Tax|7', 'Tax|7'])
})

test('records that come with totals of their own take the place of all, totals over totals', async () => {
  const app = appWithRows(
    'Item|Qty',
    'a|1',
    'b|2',
    '|',
    '|',
    '|',
    'Item|Qty',
    'x|4',
    'y|5',
    'z|6',
    'Total|=SUM(B8:B10)',
  )
  app.doCreateTable(rect('A1:B3'), true, null)
  app.selectCell(1, 0)
  app.toggleTotalRow()
  await copyTo(app, 'A8:B11', 'A2')
  assert.deepEqual(inputsOf(app, 'A2:B6'), ['x|4', 'y|5', 'z|6', 'Total|=SUM(B2:B4)', '|'])
  assert.equal(app.sheet.tables[0]!.r2, 4)
})

test('formulas go on reading the records of a table whose headings are deleted', t => {
  const told = t.mock.method(notices, 'show', () => null)
  const app = appWithRows('Item|Qty|Worth', 'a|1', 'b|2')
  app.doCreateTable(rect('A1:C3'), true, null)
  app.commitEdit({ uid: app.sheet.uid, r: 1, c: 2 }, '=[@Qty]*10')
  app.wb.setInput(app.sheet, 1, 4, '=SUM(Table1[Worth])')
  app.setSelection({ r1: 0, c1: 0, r2: 0, c2: 16_383 })
  app.deleteRows()
  assert.deepEqual(inputsOf(app, 'A1:E2'), ['a|1|=B1*10||=SUM($C$1:$C$2)', 'b|2|=B2*10||'])
  assert.match(String(told.mock.calls.at(-1)?.arguments[0]), /^Table1 is a normal range now/)
  app.doUndo()
  assert.deepEqual([app.sheet.tables.length, inputsOf(app, 'E2:E2')], [1, ['=SUM(Table1[Worth])']])
})

test('what reads a table goes on when all its records are deleted', () => {
  for (const remove of [(app: App) => app.deleteRows(), (app: App) => app.deleteTableRows()]) {
    const app = appWithRows('Item|In', 'a|5', 'b|7')
    app.doCreateTable(rect('A1:B3'), true, null)
    const other = app.wb.addSheet('Other')
    app.wb.setInput(other, 0, 0, '=SUM(Sheet1!B2:B3)')
    app.setSelection(rect('A2:B3'))
    remove(app)
    typeRows(app, 'A2', ['c|1', 'd|2'])
    assert.equal(app.sheet.tables[0]!.r2, 1)
    assert.equal(other.getValue(0, 0), 1)
  }
})

/** Where whole columns of a table are moved to, its headings and first record then, and the sum of those of a state. */
const COLUMN_MOVES: readonly [from: string, to: string, heads: string, record: string, ofState: number][] = [
  ['B1:B4', 'E1', 'Item|Column5|Twice|State|In', 'a||=[@In]*2|x|5', 16],
  ['B1:C4', 'E1', 'Item|Column5|Column6|State|In|Twice', 'a|||x|5|=[@In]*2', 16],
  ['C1:D4', 'D1', 'Item|In|Column5|Twice|State', 'a|5||=[@In]*2|x', 16],
  // Over another one, whose records are gone then.
  ['B1:B4', 'D1', 'Item|State|Twice|In', 'a||=[@In]*2|5', 0],
  ['B1:C4', 'C1', 'Item|State|In|Twice', 'a||5|=[@In]*2', 0],
  ['B1:B1048576', 'D1', 'Item|State|Twice|In', 'a||=[@In]*2|5', 0],
]
for (const [from, to, heads, record, ofState] of COLUMN_MOVES) {
  test(`columns moved within their table keep their names: ${from} to ${to}`, async () => {
    const app = appWithRows('Item|In|Twice|State', 'a|5||x', 'b|7||y', 'c|9||y')
    app.doCreateTable(rect('A1:D4'), true, null)
    type(app, 'C2', '=[@In]*2')
    typeRows(app, 'H1', ['=SUM(Table1[In])|=SUMIFS(Table1[In],Table1[State],"y")|=SUM(B2:B4)'])
    const before = saved(app)
    app.dialogs.confirm = async () => true
    app.setSelection(rect(from))
    await app.cut()
    app.selectCell(0, rect(to).c1)
    await app.paste()
    const { columns } = app.sheet.tables[0]!
    assert.equal(columns.map(({ name }) => name).join('|'), heads)
    assert.deepEqual(
      inputsOf(app, 'A1:F2').map(row => row.replace(/\|+$/, '')),
      [heads, record],
    )
    assert.deepEqual(
      [7, 8, 9].map(c => app.sheet.getValue(0, c)),
      [21, ofState, 21],
    )
    app.doUndo()
    assert.deepEqual(saved(app), before)
  })
}

test('records that are moved below the last one go on counting', async () => {
  const app = appWithRows('Item|In', 'a|5', 'b|7', 'c|9')
  app.doCreateTable(rect('A1:B4'), true, null)
  typeRows(app, 'H1', ['=SUM(Table1[In])'])
  await app.moveRange(rect('A2:B2'), rect('A5:B5'), false)
  assert.deepEqual(inputsOf(app, 'A2:B5'), ['|', 'b|7', 'c|9', 'a|5'])
  assert.equal(app.sheet.getValue(0, 7), 21)
  // A part of one is none.
  await app.moveRange(rect('A3'), rect('A6'), false)
  assert.equal(app.sheet.tables[0]!.r2, 4)
})

test('a list that became a table calculates new records, though its last ones were typed over', () => {
  const app = appWithRows('Item|In|Twice', ...[2, 3, 4, 5].map(r => `a|${r}|=B${r}*2`))
  app.doCreateTable(rect('A1:C5'), true, null)
  for (const r of [2, 3, 4]) app.commitEdit({ uid: app.sheet.uid, r, c: 2 }, '99')
  app.commitEdit({ uid: app.sheet.uid, r: 5, c: 1 }, '7')
  assert.deepEqual(inputsOf(app, 'A4:C6'), ['a|4|99', 'a|5|99', '|7|=B6*2'])
})

test('amounts that are moved below the last record are those of a new one, and count once', async () => {
  for (const [area, to, gross] of [
    ['B2', 'B5', [0, 14, 18, 10]],
    ['A2:B2', 'A5:B5', [0, 14, 18, 10]],
    ['B3:B4', 'B4:B5', [10, 0, 14, 18]],
  ] as const) {
    const app = appWithRows('Item|In|Twice', 'a|5|=B2*2', 'b|7|=B3*2', 'c|9|=B4*2')
    app.doCreateTable(rect('A1:C4'), true, null)
    const before = saved(app)
    await app.moveRange(rect(area), rect(to), false)
    const results = [1, 2, 3, 4].map(r => app.sheet.getValue(r, 2))
    assert.deepEqual([app.sheet.tables[0]!.r2, results], [4, gross], area)
    app.doUndo()
    assert.deepEqual(saved(app), before)
  }
  // Totals make room.
  const app = appWithRows('Item|In|Twice', 'a|5|=B2*2', 'b|7|=B3*2')
  app.doCreateTable(rect('A1:C3'), true, null)
  app.selectCell(1, 0)
  app.toggleTotalRow()
  await app.moveRange(rect('B2:B3'), rect('B3:B4'), false)
  assert.deepEqual(inputsOf(app, 'A2:C5'), ['a||=B2*2', 'b|5|=B3*2', '|7|=B4*2', 'Total||=SUBTOTAL(109,[Twice])'])
})

test('an amount that moves away from a new first record leaves the change since that one as it is', async () => {
  const app = appWithRows('Item|In|Change', 'a|5|', 'b|7|=B3-B2', 'c|9|=B4-B3', 'd|8|=B5-B4', 'e||=B6-B5')
  app.doCreateTable(rect('A1:C6'), true, null)
  app.selectRows(1)
  app.insertRows()
  app.commitEdit({ uid: app.sheet.uid, r: 1, c: 1 }, '30')
  await app.moveRange(rect('B2'), rect('B7'), false)
  assert.deepEqual(inputsOf(app, 'B2:C4'), ['|', '5|=B3-B2', '7|=B4-B3'])
  assert.equal(app.sheet.getValue(6, 2), 22)
})

test('records that move down over the end of their table stay in it, and a whole table only moves', async () => {
  for (const [area, to, r1] of [
    ['A2:C4', 'A3:C5', 0],
    ['A1:C4', 'A2:C5', 1],
  ] as const) {
    const app = appWithRows('Item|In|Twice', 'a|5|=B2*2', 'b|7|=B3*2', 'c|9|=B4*2')
    app.doCreateTable(rect('A1:C4'), true, null)
    typeRows(app, 'H1', ['=SUM(Table1[In])'])
    await app.moveRange(rect(area), rect(to), false)
    const { tables } = app.sheet
    assert.deepEqual([tables[0]!.r1, tables[0]!.r2, app.sheet.getValue(0, 7)], [r1, 4, 21], area)
  }
})

test('a new record takes nothing that belongs to another one on the sheet of last month', () => {
  const names = ['Al', 'Bo', 'Di']
  const app = appWithRows('Name|Left', ...names.map((name, i) => `${name}|${i + 5}`), 'Total|18')
  app.wb.renameSheet(app.sheet, 'May')
  app.insertSheet()
  typeRows(app, 'A1', [
    'Name|Before|Due|Left',
    ...names.map((name, i) => `${name}|=May!B${i + 2}|2|=B${i + 2}+C${i + 2}`),
  ])
  app.doCreateTable(rect('A1:D4'), true, null)
  app.selectCell(2, 0)
  app.insertTableRows()
  assert.deepEqual(inputsOf(app, 'A3:D4'), ['|||=B3+C3', 'Bo|=May!B3|2|=B4+C4'])
  app.commitEdit({ uid: app.sheet.uid, r: 5, c: 0 }, 'Ed')
  assert.deepEqual(inputsOf(app, 'A6:D6'), ['Ed|||=B6+C6'])
})

test('what is filled through the last records leaves the columns beside it alone', () => {
  // The balance begins again in the third record.
  const app = appWithRows('Day|In|Balance', '1|5|=B2', '2|6|=C2+B3', '3|7|=B4', '4|8|=C4+B5')
  app.doCreateTable(rect('A1:C5'), true, null)
  const before = saved(app)
  app.fillDrag(rect('A3:B3'), rect('A3:B7'), false)
  assert.deepEqual(inputsOf(app, 'C2:C7'), ['=B2', '=C2+B3', '=B4', '=C4+B5', '=C5+B6', '=C6+B7'])
  app.doUndo()
  assert.deepEqual(saved(app), before)
})

test('records written over emptied ones are undone with the formulas that went on from them', async () => {
  // The newest is on top, and each balance goes on from the one below.
  const app = appWithRows('Day|In|Balance', '4|8|=C3+B2', '3|7|=C4+B3', '|||', '|||')
  app.doCreateTable(rect('A1:C5'), true, null)
  const before = saved(app)
  app.setSelection(rect('A3:B3'))
  app.copy()
  app.selectCell(4, 0)
  await app.paste()
  assert.notDeepEqual(saved(app), before)
  app.doUndo()
  assert.deepEqual(saved(app), before)
})

test('a table takes in what Ctrl+Enter writes right below or beside it, and undo takes it out', () => {
  const cases: [cells: string, text: string, size: string, total: string, inputs: string[]][] = [
    ['B5', '7', 'A1:C5', '=SUM(B2:B5)', ['|7|=B5*2|']],
    ['B5:B6', '7', 'A1:C6', '=SUM(B2:B6)', ['|7|=B5*2|', '|7|=B6*2|']],
    ['D2:D4', '=B2*3', 'A1:D4', '=SUM(B2:B4)', ['|||']],
    // A formula for the chosen cells alone, and an entry further away.
    ['C2', '=B2*3', 'A1:C4', '=SUM(B2:B4)', ['|||']],
    ['B6', '7', 'A1:C4', '=SUM(B2:B4)', ['|||', '|7||']],
  ]
  for (const [cells, entry, size, total, inputs] of cases) {
    const app = appWithRows('Item|Qty|Twice', 'a|1|=B2*2', 'b|2|=B3*2', 'c|3|=B4*2')
    app.doCreateTable(rect('A1:C4'), true, null)
    typeRows(app, 'H1', ['=SUM(B2:B4)'])
    const before = saved(app)
    app.setSelection(rect(cells))
    const { r1: r, c1: c } = rect(cells)
    app.commitEdit({ uid: app.sheet.uid, r, c }, entry, { fillSelection: true })
    const { r1, c1, r2, c2 } = app.sheet.tables[0]!
    assert.equal(text({ r1, c1, r2, c2 }), size, cells)
    assert.deepEqual(inputsOf(app, `A5:D${4 + inputs.length}`), inputs, cells)
    assert.deepEqual(inputsOf(app, 'H1'), [total], cells)
    app.doUndo()
    assert.deepEqual(saved(app), before, cells)
  }
})
