import assert from 'node:assert/strict'
import { test } from 'node:test'
import { addr, MAX_COLS, MAX_ROWS } from '../../../engine/core/index.ts'
import { addSubtotals, removeSubtotals } from '../../../engine/edit/lists/subtotals.ts'
import type { Rect } from '../../../engine/types.ts'
import { foldOutline, setLevel } from '../../../engine/workbook/outline.ts'
import type { App } from '../../app.ts'
import type { CommitOptions } from '../../sheet/editor/index.ts'
import { messagesOf } from '../../testing/headless.ts'
import { appWith, appWithRows, copyTo, cutTo, inputsOf as inputsIn, rect } from '../../testing/sheet-fixture.ts'
import { notices } from '../../widgets/index.ts'

const LAST_ROW = 1_048_575
const LAST_COL = 16_383
const range = (r1: number, c1: number, r2: number, c2: number): Rect => ({ r1, c1, r2, c2 })

/** The inputs of the sheet as text, by address. */
const inputsOf = ({ sheet }: App): string =>
  [...sheet.cells.values()]
    .filter(({ hasInput }) => hasInput)
    .sort((a, b) => a.key - b.key)
    .map(({ r, c, input }) => `${addr(r, c)} ${input}`)
    .join(', ')

const NO_ROOM = /^To prevent possible loss of data/

test('rows and columns are inserted and deleted as many as the current range has', () => {
  const cases: [what: string, run: (app: App) => void, inputs: string, selected: Rect, active: [number, number]][] = [
    ['insert rows', app => app.insertRows(), 'A1 1, B2 2, D6 3, E6 =B2+D6', range(2, 0, 4, LAST_COL), [2, 2]],
    ['insert columns', app => app.insertCols(), 'A1 1, B2 2, F3 3, G3 =B2+F3', range(0, 2, LAST_ROW, 3), [4, 2]],
    ['delete rows', app => app.deleteRows(), 'A1 1, B2 2', range(2, 2, 2, 2), [2, 2]],
    ['delete columns', app => app.deleteCols(), 'A1 1, B2 2, C3 =B2+#REF!', range(4, 2, 4, 2), [4, 2]],
  ]
  for (const [what, run, inputs, selected, active] of cases) {
    const app = appWith({ A1: '1', B2: '2', D3: '3', E3: '=B2+D3' })
    const before = inputsOf(app)
    app.setSelection(range(2, 2, 4, 3), { r: 4, c: 2 })
    run(app)
    assert.deepEqual(
      [inputsOf(app), app.range, app.sel.active],
      [inputs, selected, { r: active[0], c: active[1] }],
      what,
    )
    app.doUndo()
    assert.equal(inputsOf(app), before, `${what}, undone`)
  }
})

test('inserted or deleted cells are repeated on whole rows and columns as these', () => {
  const cases: [insert: boolean, selected: Rect, expected: string[]][] = [
    [true, range(0, 1, MAX_ROWS - 1, 1), ['a||1', 'b||2']],
    [false, range(0, 0, MAX_ROWS - 1, 0), ['1||', '2||']],
    [true, range(1, 0, 1, MAX_COLS - 1), ['a|1|', '||']],
    [false, range(0, 0, 0, MAX_COLS - 1), ['b|2|', '||']],
  ]
  for (const [insert, selected, expected] of cases) {
    const app = appWithRows('a|1', 'b|2')
    app.sheet.rowHeights.set(1, 50)
    app.shiftCells(rect('F9'), 'down', insert)
    app.setSelection(selected)
    app.repeatLast()
    assert.deepEqual(inputsIn(app, 'A1:C2'), expected)
    assert.equal([...app.sheet.rowHeights.keys()][0], selected.c2 < MAX_COLS - 1 ? 1 : insert ? 2 : 0)
  }
})

test('merged cells of which only a part moves with inserted or deleted cells are told', t => {
  const told = t.mock.method(notices, 'show', () => null)
  const cases: [merged: string, direction: 'down' | 'right', insert: boolean, after: string | null][] = [
    ['B4:D5', 'down', true, null],
    ['B4:D5', 'down', false, null],
    ['D1:E3', 'right', true, null],
    ['C4:C5', 'down', true, 'C5:C6'],
    ['D2:E2', 'right', false, 'C2:D2'],
    ['A4:B5', 'down', true, 'A4:B5'],
  ]
  for (const [merged, direction, insert, after] of cases) {
    const app = appWithRows(...new Array<string>(6).fill('a|b|c|d|e|f'))
    app.sheet.merges = [rect(merged)]
    told.mock.resetCalls()
    assert.ok(app.shiftCells(rect('C2'), direction, insert))
    assert.deepEqual(app.sheet.merges, after ? [rect(after)] : [])
    const texts = told.mock.calls.map(call => String(call.arguments[0]))
    assert.deepEqual(
      texts.map(text => text.startsWith(`${merged} can't stay merged`)),
      after ? [] : [true],
    )
    app.doUndo()
    assert.deepEqual(app.sheet.merges, [rect(merged)])
  }
})

test('formulas that take a column by its number are told when that is another one', t => {
  const told = t.mock.method(notices, 'show', () => null)
  const cases: [formula: string, column: number, deleted: boolean, isTold: boolean][] = [
    ['=VLOOKUP(9,Sheet1!A:C,3,0)', 2, false, true],
    ['=VLOOKUP(9,Sheet1!A:C,3,0)', 1, true, true],
    ['=VLOOKUP(9,Sheet1!A:C,2,0)', 2, false, false],
    ['=VLOOKUP(9,Sheet1!A:C,3,0)', 3, false, false],
    ['=VLOOKUP(9,Sheet1!A:C,3,0)', 0, false, false],
    ['=VLOOKUP(9,Sheet1!A:C,COLUMN(Sheet1!C1),0)', 2, false, false],
    ['=1+INDEX(Prices,1,3)', 1, false, true],
    ['=VLOOKUP(9,Table1,3,0)', 1, false, true],
    ['=VLOOKUP(9,A:C,3,0)', 1, false, false],
    ['=SUM(CHOOSECOLS(FILTER(Table1,Table1[Code]=9),1,3))', 2, false, true],
    ['=SUM(CHOOSECOLS(FILTER(Table1,Table1[Code]=9),1,2))', 2, false, false],
  ]
  for (const [formula, column, deleted, isTold] of cases) {
    const app = appWithRows('Code|Name|Price', '9|Pen|2', '8|Ink|3')
    app.doCreateTable(range(0, 0, 2, 2), true, null)
    const other = app.wb.addSheet('Other')
    app.wb.defineName('Prices', '=Sheet1!$A$2:$C$3')
    for (const r of [4, 5]) app.wb.setInput(other, r, 0, formula)
    told.mock.resetCalls()
    app.setSelection(range(0, column, LAST_ROW, column))
    if (deleted) app.deleteCols()
    else app.insertCols()
    const texts = told.mock.calls.map(({ arguments: [text] }) => String(text))
    assert.equal(
      texts.some(text => /^2 formulas, such as Other!A5, take a column/.test(text)),
      isTold,
      formula + column,
    )
  }
})

test('so are those that take a row by its number', t => {
  const told = t.mock.method(notices, 'show', () => null)
  for (const [row, deleted, isTold] of [
    [1, false, true],
    [1, true, true],
    [3, false, false],
    [0, false, false],
  ] as const) {
    const app = appWithRows('Item|Q1|Q2', 'Pen|1|2', 'Ink|3|4', 'Cap|5|6')
    app.wb.setInput(app.wb.addSheet('Other'), 0, 0, '=HLOOKUP("Q2",Sheet1!A1:C4,3,0)')
    told.mock.resetCalls()
    app.setSelection(range(row, 0, row, LAST_COL))
    if (deleted) app.deleteRows()
    else app.insertRows()
    const texts = told.mock.calls.map(({ arguments: [text] }) => String(text))
    assert.equal(
      texts.some(text => /Other!A1 takes a row by its number/.test(text)),
      isTold,
      `${row} ${deleted}`,
    )
  }
})

test('a row that is deleted with a record of the list beside it, which formulas read, is told', t => {
  const told = t.mock.method(notices, 'show', () => null)
  const cases: [formula: (r: number) => string, first: number, last: number, entries: string | null][] = [
    [r => `=VLOOKUP(B${r},$E$2:$F$4,2)`, 2, 2, 'E3:F3'],
    [r => `=SUMIF(E:E,A${r},F:F)`, 1, 2, 'E2'],
    // What it counts is calculated from the entries of its record.
    [() => '=COUNTIF(G$2:G$4,"yes")', 2, 2, 'G3'],
    // What it counts is blank in this record.
    [() => '=COUNTIF(H$2:H$9,"x")', 2, 2, 'E3:H3'],
    [() => '=COUNTIF(H$2:H$9,"x")', 4, 4, null],
    // The row is blank there, with records above and below.
    [() => '=COUNTIF(J$2:J$4,"x")', 2, 2, 'J3'],
    // The scale ends further up; all of it goes; it stands elsewhere.
    [r => `=VLOOKUP(B${r},$E$2:$F$4,2)`, 4, 4, null],
    [r => `=VLOOKUP(B${r},$E$2:$F$4,2)`, 1, 4, null],
    [r => `=VLOOKUP(B${r},Other!$E$2:$F$4,2)`, 2, 2, null],
    // These read their own list, the last ones beyond a blank column.
    [r => `=RANK(B${r},$B$2:$B$5)`, 2, 2, null],
    [r => `=E${r}/SUM(E$2:E$5)`, 2, 2, null],
    [r => `=SUM(E$2:E${r})`, 2, 2, null],
  ]
  for (const [formula, first, last, entries] of cases) {
    const app = appWithRows('Name|Points|Mark||From|Mark', 'Al|1', 'Bo|5', 'Cy|9', 'Di|3')
    app.wb.addSheet('Other')
    for (const r of [1, 2, 3, 4]) app.wb.setInput(app.sheet, r, 2, formula(r + 1))
    for (const r of [1, 2, 3]) {
      for (const c of [4, 5]) app.wb.setInput(app.sheet, r, c, String(r * c))
      app.wb.setInput(app.sheet, r, 6, `=IF(F${r + 1}>5,"yes","no")`)
      if (r !== 2) for (const c of [7, 9]) app.wb.setInput(app.sheet, r, c, 'x')
    }
    told.mock.resetCalls()
    app.setSelection(range(first, 0, last, LAST_COL))
    app.deleteRows()
    const texts = told.mock.calls.map(
      ({ arguments: [text] }) => /^Two lists lost a row here, with C\d and (\S+)\. /.exec(String(text))?.[1],
    )
    assert.equal(texts.find(Boolean) ?? null, entries, `${formula(2)} ${first}`)
  }
})

test('a row that is deleted with the total of a list beside it is told, too', t => {
  const told = t.mock.method(notices, 'show', () => null)
  const cases: [row: number, text: RegExp | null][] = [
    [3, /^Two lists lost a row here, with E4 and A4/],
    [4, null],
  ]
  for (const [row, text] of cases) {
    const app = appWithRows(
      'Stage|Sum||Stage|Sum',
      'Offer|5||Offer|=SUMIF(A:A,D2,B:B)',
      'Talk|7||Talk|=SUMIF(A:A,D3,B:B)',
      'Offer|9||All|=SUM(E2:E3)',
      'Talk|2',
    )
    told.mock.resetCalls()
    app.setSelection(range(row, 0, row, LAST_COL))
    app.deleteRows()
    const all = told.mock.calls.map(({ arguments: [said] }) => String(said))
    if (text) assert.match(all.join('\n'), text)
    else assert.deepEqual(all, [])
  }
})

test('records and columns of a table mislead only formulas whose cells they move', t => {
  const told = t.mock.method(notices, 'show', () => null)
  const cases: [formula: string, run: (app: App) => unknown, isTold: boolean][] = [
    ['=HLOOKUP("Q2",Table1[#All],3,0)', app => app.insertTableRows(), true],
    ['=HLOOKUP("Q2",Table1[#All],3,0)', app => app.deleteTableRows(), true],
    ['=HLOOKUP("Q2",Table1[#All],2,0)', app => app.insertTableRows(), false],
    ['=HLOOKUP("Q2",Sheet1!F1:H4,3,0)', app => app.insertTableRows(), false],
    ['=VLOOKUP("Pen",Table1,3,0)', app => app.insertTableCols(), true],
    ['=VLOOKUP("Pen",Sheet1!A7:C9,3,0)', app => app.insertTableCols(), false],
  ]
  for (const [formula, run, isTold] of cases) {
    const app = appWithRows('Item|Q1|Q2', 'Pen|1|2', 'Ink|3|4', 'Cap|5|6')
    app.doCreateTable(range(0, 0, 3, 2), true, null)
    app.wb.setInput(app.wb.addSheet('Other'), 0, 0, formula)
    told.mock.resetCalls()
    app.selectCell(2, 1)
    run(app)
    const texts = told.mock.calls.map(({ arguments: [text] }) => String(text))
    assert.equal(
      texts.some(text => /Other!A1 takes a (?:row|column) by its number/.test(text)),
      isTold,
      `${formula} ${run}`,
    )
  }
})

test('new rows and columns look like those before them', () => {
  const app = appWith({ A1: 'Item', B1: 'Price', A2: 'Pen', B2: '2' })
  const { wb, sheet } = app
  wb.setStyle(sheet, 1, 1, { numFmt: '0.00', fill: '#ffff00' })
  sheet.rowHeights.set(1, 30)
  sheet.colWidths.set(1, 90)
  sheet.colStyles.set(1, { italic: true })
  app.setSelection(range(2, 0, 3, 0))
  app.insertRows()
  assert.deepEqual(
    [sheet.getStyle(3, 1), sheet.rowHeights.get(3), sheet.getStyle(3, 0)],
    [sheet.getStyle(1, 1), 30, {}],
  )
  app.setSelection(range(0, 2, 0, 2))
  app.insertCols()
  assert.deepEqual(
    [sheet.getStyle(1, 2), sheet.getStyle(9, 2), sheet.colWidth(2)],
    [sheet.getStyle(1, 1), { italic: true }, 90],
  )
  app.doUndo()
  app.doUndo()
  assert.deepEqual([sheet.getCell(3, 1), sheet.rowHeights.size], [undefined, 1])
  app.setSelection(range(0, 0, 0, 0))
  app.insertRows()
  assert.deepEqual({ ...sheet.getStyle(0, 1) }, { italic: true })
})

test('a record below headings looks like the one under it, and the rules of the list cover it', () => {
  const inserts: ((app: App, r: number) => void)[] = [
    (app, r) => {
      app.setSelection(range(r, 0, r, 0))
      app.insertRows()
    },
    // Something else stands beside the list.
    (app, r) => void app.shiftCells(range(r, 0, r, 1), 'down', true),
  ]
  for (const insert of inserts) {
    const app = appWithRows('Item|Amt||Note', 'a|10', 'b|20', 'c|30')
    const { sheet, wb } = app
    for (const c of [0, 1]) wb.setStyle(sheet, 0, c, { fill: '#4472c4', color: '#ffffff' })
    for (const r of [1, 2, 3]) wb.setStyle(sheet, r, 1, { numFmt: '0.0,"K"' })
    sheet.condFormats.push({ type: 'formula', ranges: [range(1, 0, 3, 1)], formula: '=$B2>15' })
    sheet.validations.push({ type: 'whole', op: 'gt', v1: '=B1', range: range(1, 1, 3, 1) })
    insert(app, 1)
    assert.deepEqual([{ ...sheet.getStyle(1, 0) }, sheet.getStyle(1, 1).numFmt], [{}, '0.0,"K"'])
    assert.deepEqual([sheet.condFormats[0]!.ranges, sheet.condFormats[0]!.formula], [[range(1, 0, 4, 1)], '=$B2>15'])
    assert.deepEqual([sheet.validations[0]!.range, sheet.validations[0]!.v1], [range(1, 1, 4, 1), '=B1'])
    // Between records, and behind the last one.
    for (const r of [3, 6]) {
      insert(app, r)
      assert.equal(sheet.getStyle(r, 1).numFmt, '0.0,"K"')
    }
    assert.deepEqual(sheet.condFormats[0]!.ranges, [range(1, 0, 6, 1)])
    for (let step = 0; step < 3; step++) app.doUndo()
    assert.deepEqual([sheet.condFormats[0]!.ranges, sheet.getCell(4, 1)], [[range(1, 0, 3, 1)], undefined])
  }
})

test('rules of many like columns go on over new ones right behind them, and those of a date or status do not', () => {
  const formula = '=AND(B2="E",A2="L")'
  const cases: [covered: string, at: string, after: string][] = [
    ['B2:E3', 'F1:G1', 'B2:G3'],
    ['B2:E3', 'E1', 'B2:F3'],
    ['B2:E3', 'G1', 'B2:E3'],
    ['D2:E3', 'F1', 'D2:E3'],
  ]
  for (const [covered, at, after] of cases) {
    const app = appWithRows('|1|2|3|4|Late', 'Ann|L|E|E|E|=COUNTIF(B2:E2,"E")', 'Bob|E|E|L|E|=COUNTIF(B3:E3,"E")')
    app.sheet.condFormats.push({ type: 'formula', ranges: [rect(covered)], formula })
    app.sheet.validations.push({ type: 'list', source: 'E,L', range: rect(covered) })
    const rules = (): unknown => {
      const { condFormats, validations } = app.sheet
      return [condFormats[0]!.ranges, condFormats[0]!.formula, validations[0]!.range]
    }
    app.setSelection(rect(at))
    app.insertCols()
    assert.deepEqual(rules(), [[rect(after)], formula, rect(after)], `${covered}, ${at}`)
    app.doUndo()
    assert.deepEqual(rules(), [[rect(covered)], formula, rect(covered)], `${covered}, ${at}, undone`)
  }
})

test('a rule that begins with the second record goes on comparing each with the one above', () => {
  for (const [at, formula] of [
    [1, '=$A4<>$A3'],
    [2, '=$A4<>$A3'],
    [3, '=$A3<>$A2'],
  ] as const) {
    const app = appWithRows('Day|Amt', 'a|10', 'a|20', 'b|30', 'c|40')
    const { condFormats, validations } = app.sheet
    condFormats.push({ type: 'formula', ranges: [range(2, 0, 4, 1)], formula: '=$A3<>$A2' })
    validations.push({ type: 'custom', range: range(2, 0, 4, 1), formula: '=$A3<>$A2' })
    app.setSelection(range(at, 0, at, 0))
    app.insertRows()
    const [rule, limit] = [app.sheet.condFormats[0]!, app.sheet.validations[0]!]
    assert.deepEqual([rule.formula, limit.formula], [formula, formula], `row ${at}`)
  }
})

test('such a rule does so after records of a table or a few cells are inserted there', () => {
  for (const isTable of [true, false]) {
    const app = appWithRows('Day|Amt', 'a|10', 'a|20', 'b|30', 'c|40')
    if (isTable) app.wb.addTable(app.sheet, range(0, 0, 4, 1))
    app.sheet.condFormats.push({ type: 'formula', ranges: [range(2, 0, 4, 1)], formula: '=$A3<>$A2' })
    app.setSelection(range(2, 0, 2, 1))
    assert.ok(isTable ? app.insertTableRows() : app.shiftCells(range(2, 0, 2, 1), 'down', true))
    assert.equal(app.sheet.condFormats[0]!.formula, '=$A4<>$A3')
  }
})

test('such a rule does so beyond the columns of a table that moves whole rows of the sheet', () => {
  const app = appWithRows('Day|Amt', 'a|10', 'a|20', 'b|30', 'c|40')
  app.wb.addTable(app.sheet, range(0, 0, 4, 1))
  app.sheet.merges.push(range(6, 0, 6, 3))
  app.sheet.condFormats.push({ type: 'formula', ranges: [range(2, 0, 4, 3)], formula: '=$A3<>$A2' })
  app.setSelection(range(2, 0, 2, 1))
  assert.ok(app.insertTableRows())
  assert.deepEqual(app.sheet.merges, [range(7, 0, 7, 3)])
  assert.equal(app.sheet.condFormats[0]!.formula, '=$A4<>$A3')
})

test('a rule that looks for the same entry above each record begins with a new first record', () => {
  const app = appWithRows('Day|Amt', 'a|10', 'a|20', 'b|30', 'c|40')
  app.sheet.condFormats.push({ type: 'formula', ranges: [range(1, 0, 4, 0)], formula: '=COUNTIF(A$2:A2,A2)>1' })
  app.setSelection(range(1, 0, 1, 0))
  app.insertRows()
  const [rule] = app.sheet.condFormats
  assert.deepEqual([rule!.ranges, rule!.formula], [[range(1, 0, 5, 0)], '=COUNTIF(A$2:A2,A2)>1'])
})

test('such a rule may name its own sheet', () => {
  const app = appWithRows('Day|Amt', 'a|10', 'a|20', 'b|30', 'c|40')
  const { condFormats, name } = app.sheet
  condFormats.push({ type: 'formula', ranges: [range(2, 0, 4, 1)], formula: `=$A3<>${name}!$A2` })
  app.setSelection(range(2, 0, 2, 0))
  app.insertRows()
  assert.equal(app.sheet.condFormats[0]!.formula, `=$A4<>${name}!$A3`)
})

test('rules go on over new records at both ends of a group, and are whole again without subtotals', () => {
  const app = appWithRows('City|Amt', 'a|10', 'a|20', 'b|30', 'c|40', 'c|50')
  const { sheet, wb } = app
  sheet.condFormats.push({ type: 'formula', ranges: [range(1, 1, 5, 1)], formula: '=$B2>15' })
  sheet.validations.push({ type: 'whole', op: 'gt', v1: '=A2', range: range(1, 1, 5, 1) })
  const covered = (): unknown => [
    sheet.condFormats.flatMap(({ ranges }) => ranges.map(({ r1, r2 }) => [r1, r2])),
    sheet.validations.map(({ range: { r1, r2 }, v1 }) => [r1, r2, v1]),
  ]
  wb.batch(() => addSubtotals(sheet, range(0, 0, 5, 1), { by: 0, fn: 'sum', columns: [1], replace: true }))
  // Above the first record of the last group and above the only one of the second, and below the last one of the first.
  for (const r of [6, 4, 3]) {
    app.setSelection(range(r, 0, r, 0))
    app.insertRows()
  }
  const groups = [
    [1, 3],
    [5, 6],
    [8, 10],
  ]
  assert.deepEqual(covered(), [groups, groups.map(([r1, r2]) => [r1, r2, `=A${r1! + 1}`])])
  wb.batch(() => removeSubtotals(sheet, range(0, 0, 12, 1)))
  assert.deepEqual(covered(), [[[1, 8]], [[1, 8, '=A2']]])
})

test('rows that are inserted in a protected form are counted', () => {
  const app = appWithRows('What|Amt|Paid', 'a|10|', 'b|20|', 'c|30|', 'Sum||=SUM(C2:C4)')
  const { sheet, wb } = app
  for (const r of [1, 2, 3]) {
    wb.setInput(sheet, r, 2, `=IF(A${r + 1}="","",B${r + 1})`)
    for (const c of [0, 1]) wb.setStyle(sheet, r, c, { locked: false })
  }
  wb.recalc()
  sheet.protection = { insertRows: true }
  const cases: [r: number, sum: number][] = [
    [2, 65],
    [1, 70],
    [6, 75],
  ]
  for (const [r, sum] of cases) {
    app.setSelection(range(r, 0, r, 0))
    app.insertRows()
    for (const [c, text] of ['n', '5'].entries()) assert.ok(app.commitEdit({ uid: sheet.uid, r, c }, text))
    const last = sheet.usedBounds().r2
    assert.equal(sheet.getValue(last, 2), sum, `row ${r + 1}`)
  }
  assert.equal(sheet.getCell(7, 2)?.input, '=SUM(C2:C7)')
})

test('in a protected list the subtotal of a group counts the rows that are inserted at its ends', () => {
  for (const [at, formula] of [
    [1, '=SUBTOTAL(9,B2:B4)'],
    [3, '=SUBTOTAL(9,B2:B4)'],
    [4, '=SUBTOTAL(9,B5:B6)'],
    [5, '=SUBTOTAL(9,B5:B6)'],
  ] as const) {
    const app = appWithRows('City|Amt', 'a|10', 'a|20', 'b|30')
    const { sheet, wb } = app
    wb.batch(() => addSubtotals(sheet, range(0, 0, 3, 1), { by: 0, fn: 'sum', columns: [1], replace: true }))
    for (const c of [0, 1]) wb.setStyle(sheet, at, c, { locked: false })
    sheet.protection = { insertRows: true }
    app.setSelection(range(at, 0, at, 0))
    app.insertRows()
    const total = at < 4 ? 4 : 6
    assert.equal(sheet.getCell(total, 1)?.input, formula, `row ${at + 1}`)
  }
})

test('the fields of a protected form keep their places', () => {
  const app = appWithRows('Hours|Pay', '1|=A2*9', '2|=A3*9', '3|=A4*9')
  const { sheet, wb } = app
  for (const r of [1, 2, 3, 4]) wb.setStyle(sheet, r, 0, { locked: false })
  sheet.protection = { insertRows: true, deleteRows: true }
  const before = JSON.stringify(wb.serialize())
  for (const insert of [true, false])
    for (const direction of ['down', 'right'] as const)
      assert.equal(app.shiftCells(range(2, 0, 2, 0), direction, insert), false)
  app.removeDuplicates(range(1, 0, 4, 0), [0], false)
  app.doCreateTable(range(1, 0, 3, 0), false, null)
  assert.equal(JSON.stringify(wb.serialize()), before)

  // In a table the permissions for rows count.
  const { protection } = sheet
  sheet.protection = null
  app.doCreateTable(range(0, 0, 3, 0), true, null)
  sheet.protection = protection
  app.selectCell(2, 0)
  assert.deepEqual([app.insertTableRows(), app.deleteTableRows()], [true, true])
  sheet.protection = {}
  assert.deepEqual([app.insertTableRows(), app.deleteTableRows()], [false, false])
})

test('in a protected model a row gets formulas only where all rows beside it have them', () => {
  const years = [
    '|2024|2025',
    'Price|10|11',
    'Growth||=C2/B2-1',
    'Cost|5|6',
    'Growth||=C4/B4-1',
    'Net|=B2-B4|=C2-C4',
    'Tax|=B6*20%|=C6*20%',
    'Duty|=B7*20%|=C7*20%',
  ]
  for (const r of [2, 3, 4, 5, 6]) {
    const app = appWithRows(...years)
    const values = (): unknown[] => [2, 4, 6, 7].map(i => app.sheet.getValue(i >= r ? i + 1 : i, 2))
    const before = [2, 4, 6, 7].map(i => app.sheet.getValue(i, 2))
    app.sheet.protection = { insertRows: true }
    app.selectCell(r, 0)
    app.insertRows()
    assert.deepEqual(values(), before, `row ${r + 1}`)
    assert.equal(app.sheet.getCell(r, 2)?.hasInput ?? false, false)
  }
})

test('in a protected form a balance begins with the row that is inserted above its first one', () => {
  const app = appWithRows('What|Amt|Left', 'a|10|=B2', 'b|20|=C2+B3', 'c|30|=C3+B4')
  const { sheet, wb } = app
  wb.setStyle(sheet, 1, 1, { locked: false })
  sheet.protection = { insertRows: true }
  app.setSelection(range(1, 0, 2, 0))
  app.insertRows()
  for (const r of [1, 2]) assert.ok(app.commitEdit({ uid: sheet.uid, r, c: 1 }, '5'))
  assert.deepEqual(
    [1, 2, 3, 4, 5].map(r => sheet.getValue(r, 2)),
    [5, 10, 20, 40, 70],
  )
})

test('nothing is pushed off the sheet', () => {
  const cases: [what: string, selected: Rect, run: (app: App) => void][] = [
    ['rows beside whole columns', range(0, 1, LAST_ROW, 1), app => app.insertRows()],
    ['columns beside whole rows', range(1, 0, 1, LAST_COL), app => app.insertCols()],
    ['rows', range(1, 0, 3, 0), app => app.insertRows()],
    ['columns', range(1, 0, 1, 3), app => app.insertCols()],
    ['cells down', range(1, 0, 3, 0), app => app.shiftCells(range(1, 0, 3, 0), 'down', true)],
    ['cells to the right', range(1, 0, 1, 3), app => app.shiftCells(range(0, 0, 0, 3), 'right', true)],
  ]
  for (const [what, selected, run] of cases) {
    const app = appWith({ A1048574: 'last', XFB1: 'last' })
    app.setSelection(selected)
    run(app)
    assert.match(messagesOf(app).at(-1) ?? '', NO_ROOM, what)
    assert.deepEqual([inputsOf(app), app.undo.undos.length], ['XFB1 last, A1048574 last', 0], what)
  }
  const app = appWith({ A1048574: 'last' })
  app.setSelection(range(1, 0, 2, 0))
  app.insertRows()
  assert.equal(inputsOf(app), 'A1048576 last')
})

test('merged cells go on showing their text when its row or column is deleted', () => {
  const groups = ['East|Ulm|10|=SUM(C3:C5)', '|Hof|20', '|Bonn|30', 'West|Kiel|40']
  const app = appWithRows('Sales||||=A3', 'Region|Town|Sold|Sum', ...groups)
  const merged = ['A1:D1', 'A3:A5', 'D3:D5'].map(rect)
  app.sheet.merges = merged.map(area => ({ ...area }))
  const before = inputsIn(app, 'A1:E6')
  const cases: [gone: string, read: string, left: string[], merges: string[]][] = [
    [
      'A3:XFD3',
      'A1:E4',
      ['Sales||||=A3', 'Region|Town|Sold|Sum|', 'East|Hof|20|=SUM(C3:C4)|', '|Bonn|30||'],
      ['A1:D1', 'A3:A4', 'D3:D4'],
    ],
    ['A3:XFD4', 'A3:D4', ['East|Bonn|30|=SUM(C3:C3)', 'West|Kiel|40|'], ['A1:D1']],
    ['A3:XFD5', 'A3:D3', ['West|Kiel|40|'], ['A1:D1']],
    ['A1:A1048576', 'A1:C2', ['Sales||', 'Town|Sold|Sum'], ['A1:C1', 'C3:C5']],
  ]
  for (const [gone, read, left, merges] of cases) {
    app.setSelection(rect(gone))
    if (gone.startsWith('A1')) app.deleteCols()
    else app.deleteRows()
    assert.deepEqual(inputsIn(app, read), left, gone)
    const areas = app.sheet.merges.toSorted((a, b) => a.r1 - b.r1 || a.c1 - b.c1)
    assert.deepEqual(areas, merges.map(rect), gone)
    app.doUndo()
    assert.deepEqual([inputsIn(app, 'A1:E6'), app.sheet.merges], [before, merged], 'undone')
  }
})

test('the total of a chapter that loses its only record is not that of the chapter before', () => {
  for (const [sum, without] of [
    ['SUM(B4:B4)', 'SUM(#REF!)'],
    ['SUBTOTAL(9,B4:B4)', 'SUBTOTAL(9,#REF!)'],
    ['B4', '#REF!'],
  ] as const) {
    const first = sum.replaceAll('B4', 'B2')
    const chapters = ['a|60', `Sum|=${first}`, 'b|13', `Sum|=${sum}`, 'c|5', 'd|6', 'Sum|=SUM(B6:B7)']
    const app = appWithRows('Item|Amount', ...chapters, 'All|=B3+B5+B8')
    app.selectCell(3, 0)
    app.deleteRows()
    assert.deepEqual(inputsIn(app, 'B3:B4'), [`=${first}`, `=${without}`])
  }
})

test('the second of only two records begins the list when the first one is deleted', () => {
  const cases: [rows: string[], left: string][] = [
    [['Day|In|Out|Left', '1|9|2|=B2-C2', '2|5|1|=D2+B3-C3'], '2|5|1|=B2-C2'],
    [['Day|In|Out|Left', '1|9|2|=B2-C2', '2|5|1|=D2+B3-C3', 'Total|=SUM(B2:B3)'], '2|5|1|=B2-C2'],
    [['Day|In|Out|Left', '1|||100', '2|5|1|=D2+B3-C3'], '2|5|1|=100+B2-C2'],
    [['Day|Meter|Used|', '1|900||', '2|950|=B3-B2|'], '2|950||'],
    // Lines of a model have each their own.
    [['Line|Amount||', 'Sales|900||', 'Tax|=B2*0.2||'], 'Tax|=#REF!*0.2||'],
    [['Line|Amount|Rate|', 'Sales|=C2*7|5|', 'Tax|=B2*C3|2|'], 'Tax|=#REF!*C2|2|'],
  ]
  for (const [rows, left] of cases) {
    const app = appWithRows(...rows)
    app.selectRows(1)
    app.deleteRows()
    assert.deepEqual(inputsIn(app, 'A2:D2'), [left])
  }
})

test('a balance goes on from a record that is added between the last two, however it is added', async () => {
  const record = (r: number): string => `x|${r}|${r === 2 ? '=B2' : `=C${r - 1}+B${r}`}`
  const type =
    (options: CommitOptions) =>
    (app: App, r: number): void => {
      for (const [c, text] of record(r).split('|').entries()) {
        app.selectCell(r - 1, c)
        app.commitEdit({ uid: app.sheet.uid, r: r - 1, c }, text, options)
      }
    }
  const ways: ((app: App, r: number) => unknown)[] = [
    type({}),
    // Ctrl+Enter.
    type({ fillSelection: true }),
    (app, r) => copyTo(app, `A${r + 1}:C${r + 1}`, `A${r}`),
    (app, r) => copyTo(app, 'A2:C2', `A${r}`),
  ]
  for (const last of [3, 4, 6]) {
    for (const add of ways) {
      const rows = Array.from({ length: last - 1 }, (_, i) => record(i + 2))
      const app = appWithRows('Day|In|Left', ...rows)
      app.selectCell(last - 1, 0)
      app.insertRows()
      await add(app, last)
      const left = [last, last + 1].map(r => `=C${r - 1}+B${r}`)
      assert.deepEqual(inputsIn(app, `C${last}:C${last + 1}`), left, `${last - 1} records`)
    }
  }
})

test('a balance counts a record in one of two inserted rows, whatever becomes of the other one', async () => {
  const add: { readonly [way: string]: (app: App, r: number) => unknown } = {
    'the first one copied': (app, r) => copyTo(app, 'A2:C2', `A${r}`),
    'another one copied': (app, r) => copyTo(app, 'A3:C3', `A${r}`),
    typed(app, r) {
      for (const [c, text] of ['x', '7', `=C3+B${r}`].entries())
        app.commitEdit({ uid: app.sheet.uid, r: r - 1, c }, text)
    },
  }
  for (const [way, run] of Object.entries(add)) {
    for (const [r, other] of [
      [4, 5],
      [5, 4],
    ] as const) {
      const app = appWithRows('Day|In|Left', 'a|1|=B2', ...[3, 4, 5, 6].map(row => `x|${row}|=C${row - 1}+B${row}`))
      app.setSelection(rect('A4:XFD5'))
      app.insertRows()
      const [before, steps] = [inputsIn(app, 'C2:C8'), app.undo.undos.length]
      await run(app, r)
      assert.deepEqual(inputsIn(app, 'C6'), [`=C${r}+B6`], way)
      app.selectCell(other - 1, 0)
      app.deleteRows()
      assert.deepEqual(inputsIn(app, 'C3:C6'), ['=C2+B3', '=C3+B4', '=C4+B5', '=C5+B6'], way)
      while (app.undo.undos.length > steps) app.doUndo()
      assert.deepEqual(inputsIn(app, 'C2:C8'), before, way)
    }
  }
})

test('a balance begins with the first record that is left, also behind a blank row', () => {
  const cases: [records: number, blank: number, gone: [first: number, last: number], left: string[]][] = [
    [4, 2, [1, 1], ['', '=B3', '=C3+B4', '=C4+B5']],
    [4, 2, [1, 2], ['=B2', '=C2+B3', '=C3+B4', '']],
    [4, 3, [1, 2], ['', '=B3', '=C3+B4', '']],
    [2, 2, [1, 1], ['', '=B3', '', '']],
  ]
  for (const [records, blank, [r1, r2], left] of cases) {
    const rows = ['x|1|=B2', 'x|2|=C2+B3', 'x|3|=C3+B4', 'x|4|=C4+B5'].slice(0, records)
    const app = appWithRows('Day|In|Left', ...rows)
    app.selectCell(blank, 0)
    app.insertRows()
    app.setSelection(range(r1, 0, r2, 0))
    app.deleteRows()
    assert.deepEqual(inputsIn(app, 'C2:C5'), left, `${records} records, row ${blank + 1} blank`)
  }
})

test('a balance begins with the first record that is left, also above one that was corrected', () => {
  const rows = [3, 4, 5, 6].map(r => `x|${r}|${r === 4 ? '500' : `=C${r - 1}+B${r}`}`)
  const app = appWithRows('Day|In|Left', 'x|2|=B2', ...rows)
  app.selectCell(1, 0)
  app.deleteRows()
  assert.deepEqual(inputsIn(app, 'C2:C5'), ['=B2', '500', '=C3+B4', '=C4+B5'])
})

test('records that repeat a price keep it when the one goes where it was typed', () => {
  const app = appWithRows('Item|Price', 'a|2.5', 'b|=B2', 'c|3', 'd|=B4', 'e|=B5', 'f|=B6')
  app.selectCell(3, 0)
  app.deleteRows()
  assert.deepEqual(
    [1, 2, 3, 4, 5].map(r => app.sheet.getValue(r, 1)),
    [2.5, 2.5, 3, 3, 3],
  )
})

test('a filter hides the same records after others came or went as cells', () => {
  const record = rect('A2:B2')
  const cases: [what: string, run: (app: App) => void, towns: string][] = [
    ['delete', app => app.shiftCells(record, 'down', false), 'Oslo* Rome Gent* Rome -'],
    ['insert', app => app.shiftCells(record, 'down', true), '- Rome Oslo* Rome Gent* Rome'],
    ['insert above the list', app => app.shiftCells(rect('A1:B1'), 'down', true), 'Town Rome Oslo* Rome Gent* Rome'],
    ['cells of one column', app => app.shiftCells(rect('B2'), 'down', false), 'Oslo Rome* Gent Rome* -'],
    ['duplicates', app => app.removeDuplicates(rect('A1:B6'), [1], true), 'Rome Oslo* Gent* - -'],
  ]
  for (const [what, run, towns] of cases) {
    const app = appWithRows('Day|Town', '1|Rome', '2|Oslo', '3|Rome', '4|Gent', '5|Rome')
    app.selectCell(1, 1)
    app.toggleFilter()
    app.setFilterCriteria(1, { values: ['Rome'], blanks: false })
    app.setSelection(record)
    const shown = (): string =>
      towns
        .split(' ')
        .map((_, i) => `${app.sheet.getValue(i + 1, 1) ?? '-'}${app.sheet.isRowFiltered(i + 1) ? '*' : ''}`)
        .join(' ')
    const before = [shown(), app.sheet.filter?.r2]
    run(app)
    assert.equal(shown(), towns, what)
    app.doUndo()
    assert.deepEqual([shown(), app.sheet.filter?.r2], before, `${what}, undone`)
  }
})

test('rules stay whole when a record is moved to another sheet and its row deleted', async () => {
  for (const isTable of [false, true]) {
    const app = appWithRows('Task|State|Days', 'a|Open|1', 'b|Open|2', 'c|Done|3', 'd|Open|4')
    const { sheet, wb } = app
    const archive = wb.addSheet('Archive')
    if (isTable) app.doCreateTable(rect('A1:C5'), true, null)
    sheet.condFormats.push({ type: 'formula', formula: '=$C2>3', ranges: [rect('A2:C5')], style: { bold: true } })
    sheet.validations.push(
      { type: 'custom', formula: '=A2<>""', range: rect('B2:B5') },
      { type: 'custom', formula: '=B2<>""', range: rect('C2:C5') },
    )
    await cutTo(app, 'A4:C4', 'A1', archive)
    app.activateSheet(sheet)
    app.selectCell(3, 0)
    if (isTable) app.deleteTableRows()
    else app.deleteRows()
    const rules = [
      ...sheet.condFormats.map(({ formula, ranges }) => [formula, ...ranges]),
      ...sheet.validations.map(({ formula, range }) => [formula, range]),
    ]
    const whole = [
      ['=$C2>3', rect('A2:C4')],
      ['=A2<>""', rect('B2:B4')],
      ['=B2<>""', rect('C2:C4')],
    ]
    assert.deepEqual(rules, whole, isTable ? 'table' : 'list')
  }
})

test('deleting rows spares those that a filter hides', () => {
  const app = appWith({ A1: '1', A2: '2', A3: '3', A4: '4', A5: '5' })
  app.sheet.filteredRows.add(2)
  app.setSelection(range(1, 0, 3, 0))
  app.deleteRows()
  assert.deepEqual([inputsOf(app), [...app.sheet.filteredRows]], ['A1 1, A2 3, A3 5', [1]])
  // Deleting once more deletes one that shows.
  assert.deepEqual(app.sel.active, { r: 2, c: 0 })
})

test('who deletes the headings of folded groups is told that their rows stay', t => {
  const told = t.mock.method(notices, 'show', () => null)
  const cases: [first: number, last: number, isTold: boolean][] = [
    [1, 1, true],
    [1, 3, true],
    [4, 4, false],
  ]
  for (const [r1, r2, isTold] of cases) {
    const app = appWith({ A1: 'Plan', A2: 'One', A3: 'a', A4: 'Two', A5: 'end' })
    const { sheet } = app
    sheet.summaryAbove = true
    setLevel(sheet, 'row', 2, 1)
    foldOutline(sheet, 'row', () => true)
    app.setSelection({ r1, c1: 0, r2, c2: 0 })
    told.mock.resetCalls()
    app.deleteRows()
    assert.equal(told.mock.callCount(), isTold ? 1 : 0)
    assert.equal(sheet.getValue(isTold ? 1 : 2, 0), 'a')
  }
})

test('cells with hidden rows between them are neither deleted, merged nor justified', async () => {
  const ways: ((app: App) => unknown)[] = [
    app => app.shiftCells(range(1, 0, 3, 0), 'down', false),
    app => app.merge('cells'),
    app => app.justifyFill(),
  ]
  for (const run of ways) {
    const app = appWith({ A2: '2', A3: '3', A4: '4', A5: '5' })
    app.setSelection(range(1, 0, 3, 0))
    app.sheet.filteredRows.add(2)
    await run(app)
    assert.deepEqual([inputsOf(app), app.sheet.merges.length], ['A2 2, A3 3, A4 4, A5 5', 0])
    assert.match(messagesOf(app).at(-1)!, /^Rows with data are hidden between these cells/)
  }
})

test('cells make room or close the gap within their own rows or columns', () => {
  const cases: [what: string, run: (app: App) => void, inputs: string][] = [
    ['down', app => app.shiftCells(range(1, 1, 2, 1), 'down', true), 'A4 a, B1 1, B6 4, C4 c, D1 =B6'],
    ['up', app => app.shiftCells(range(1, 1, 2, 1), 'down', false), 'A4 a, B1 1, B2 4, C4 c, D1 =B2'],
    ['right', app => app.shiftCells(range(3, 1, 3, 1), 'right', true), 'A4 a, B1 1, C4 4, D1 =C4, D4 c'],
    ['left', app => app.shiftCells(range(3, 0, 3, 0), 'right', false), 'A4 4, B1 1, B4 c, D1 =A4'],
    ['below all cells', app => app.shiftCells(range(8, 1, 8, 1), 'down', true), 'A4 a, B1 1, B4 4, C4 c, D1 =B4'],
  ]
  for (const [what, run, inputs] of cases) {
    const app = appWith({ A4: 'a', B1: '1', B4: '4', C4: 'c', D1: '=B4' })
    const before = inputsOf(app)
    run(app)
    const sorted = (text: string): string[] => text.split(', ').sort()
    assert.deepEqual(sorted(inputsOf(app)), sorted(inputs), what)
    app.doUndo()
    assert.equal(inputsOf(app), before, `${what}, undone`)
  }
})

test('totals, names, charts and rules of the shifted columns grow and shrink; what is wider stays', () => {
  const app = appWith({
    A1: '1',
    A2: '2',
    A3: '3',
    B1: '9',
    A4: '=SUM(A1:A3)',
    C1: '=SUM(A1:B3)',
    C2: '=A3',
    C3: '=SUM(Own)',
  })
  const { wb, sheet } = app
  wb.defineName('Own', '=$A$1:$A$3')
  const val = { s: null, ...range(0, 0, 2, 0) }
  const place = { anchor: { r: 2, c: 0, dx: 0, dy: 0 }, w: 1, h: 1 }
  sheet.charts = [{ id: 'c', type: 'line', ...place, series: [{ val }] }]
  sheet.validations = [{ type: 'whole', range: range(0, 0, 2, 0) }]
  sheet.condFormats = [{ type: 'blanks', ranges: [range(0, 0, 2, 1)] }]
  const state = (): unknown[] => [
    inputsOf(app),
    sheet.charts[0]!.series[0]!.val!.r2,
    sheet.charts[0]!.anchor.r,
    sheet.validations[0]!.range.r2,
    sheet.condFormats[0]!.ranges[0]!.r2,
    sheet.getValue(2, 2),
  ]
  const before = state()
  app.shiftCells(range(1, 0, 1, 0), 'down', true)
  wb.setInput(sheet, 1, 0, '4')
  const inserted = 'A1 1, B1 9, C1 =SUM(A1:B3), A2 4, C2 =A4, A3 2, C3 =SUM(Own), A4 3, A5 =SUM(A1:A4)'
  assert.deepEqual(state(), [inserted, 3, 2, 3, 2, 10])
  assert.equal(sheet.getValue(4, 0), 10)
  app.doUndo()
  assert.deepEqual(state(), before)
  app.shiftCells(range(1, 0, 2, 0), 'down', false)
  const deleted = 'A1 1, B1 9, C1 =SUM(A1:B3), A2 =SUM(A1:A1), C2 =#REF!, C3 =SUM(Own)'
  assert.deepEqual(state(), [deleted, 0, 2, 0, 2, 1])
})

test('cells inserted across a table are new rows of it', () => {
  const app = appWith({
    A1: 'Item',
    B1: 'Price',
    A2: 'Pen',
    B2: '2',
    A3: 'Ink',
    B3: '3',
    C2: 'x',
  })
  app.wb.addTable(app.sheet, range(0, 0, 2, 1), {})
  app.wb.setInput(app.sheet, 0, 3, '=SUM(Table1[Price])')
  app.shiftCells(range(1, 0, 1, 1), 'down', true)
  app.wb.setInput(app.sheet, 1, 1, '5')
  assert.deepEqual([app.sheet.tables[0]!.r2, app.sheet.getValue(0, 3), app.sheet.getValue(1, 2)], [3, 10, 'x'])
})

test('deleted cells take their notes and links along', () => {
  const app = appWith({ B2: 'gone', B3: 'stays' })
  app.sheet.comments.set(1 * 16_384 + 1, { text: 'of B2', author: '' })
  app.sheet.links.set(2 * 16_384 + 1, 'https://example.com')
  app.shiftCells(range(1, 1, 1, 1), 'down', false)
  assert.deepEqual([app.sheet.comments.size, [...app.sheet.links.keys()]], [0, [1 * 16_384 + 1]])
})

test('a dragged block takes formulas along, and asks before it replaces data', async () => {
  const cases: [target: Rect, copy: boolean, answer: boolean, asked: number, inputs: string, selected: Rect][] = [
    [range(0, 3, 1, 3), false, true, 0, 'B1 =D1, C2 x, D1 5, D2 =B1', range(0, 3, 1, 3)],
    [range(1, 0, 2, 0), false, true, 0, 'A2 5, A3 =B1, B1 =A2, C2 x', range(1, 0, 2, 0)],
    [range(0, 3, 1, 3), true, true, 0, 'A1 5, A2 =B1, B1 =A1, C2 x, D1 5, D2 =E1', range(0, 3, 1, 3)],
    [range(0, 2, 1, 2), false, true, 1, 'B1 =C1, C1 5, C2 =B1', range(0, 2, 1, 2)],
    [range(0, 2, 1, 2), false, false, 1, 'A1 5, A2 =B1, B1 =A1, C2 x', range(0, 0, 1, 0)],
  ]
  for (const [target, copy, answer, questions, inputs, selected] of cases) {
    const app = appWith({ A1: '5', A2: '=B1', B1: '=A1', C2: 'x' })
    const before = inputsOf(app)
    let asked = 0
    app.dialogs.confirm = async () => {
      asked++
      return answer
    }
    await app.moveRange(range(0, 0, 1, 0), target, copy)
    assert.deepEqual([inputsOf(app).split(', ').sort().join(', '), asked, app.range], [inputs, questions, selected])
    app.doUndo()
    assert.equal(inputsOf(app), before)
  }
})

test('arrays make room for merged cells that come, and spread again when they go', async () => {
  const merged = range(5, 1, 5, 2)
  const aside = range(9, 1, 9, 2)
  const cases: [what: string, merges: Rect[], run: (app: App) => unknown, spread: boolean][] = [
    ['moved away', [merged], app => app.moveRange(merged, aside, false), true],
    ['replaced', [merged], app => app.moveRange(aside, merged, true), true],
    ['deleted', [merged], app => app.shiftCells(merged, 'right', false), true],
    ['moved there', [aside], app => app.moveRange(aside, merged, false), false],
  ]
  for (const [what, merges, run, spread] of cases) {
    const app = appWith({ B5: '=SEQUENCE(3)' })
    app.dialogs.confirm = async () => true
    app.sheet.merges = merges
    app.wb.fullRecalc()
    await run(app)
    assert.equal(app.sheet.getValue(6, 1), spread ? 3 : null, what)
    app.doUndo()
    assert.equal(app.sheet.getValue(6, 1), merges[0] === merged ? null : 3, `${what}, undone`)
  }
})

test('cells stay where a table would come to lie on another one', () => {
  const app = appWith({ A1: 'Item', B1: 'Price', A2: 'Pen', B2: '2', A6: 'Town' })
  const { sheet, wb } = app
  wb.addTable(sheet, range(0, 0, 3, 1), {})
  wb.addTable(sheet, range(5, 0, 6, 0), {})
  const rows = (): unknown => sheet.tables.map(({ r1, r2 }) => [r1, r2])
  app.shiftCells(range(2, 0, 4, 0), 'down', false)
  assert.match(messagesOf(app).at(-1)!, /a table would come to lie on another one/)
  assert.deepEqual(
    [rows(), app.undo.undos.length],
    [
      [
        [0, 3],
        [5, 6],
      ],
      0,
    ],
  )
  app.shiftCells(range(4, 0, 4, 0), 'down', false)
  assert.deepEqual(rows(), [
    [0, 3],
    [4, 5],
  ])
})

test('a chart of single cells goes on showing those that are left, also when the first one is deleted', t => {
  const told = t.mock.method(notices, 'show', () => null)
  const cases: [deleted: Rect, left: [number, number][], isTold: boolean][] = [
    [
      range(1, 0, 1, LAST_COL),
      [
        [2, 1],
        [4, 1],
      ],
      false,
    ],
    [
      range(3, 0, 3, LAST_COL),
      [
        [1, 1],
        [4, 1],
      ],
      false,
    ],
    [
      range(1, 0, 5, LAST_COL),
      [
        [1, 1],
        [3, 1],
        [5, 1],
      ],
      true,
    ],
  ]
  for (const [deleted, left, isTold] of cases) {
    const app = appWithRows('Item|Sum', 'a|1', 'Group|9', 'b|2', 'Group|9', 'c|3')
    // Files say where the first cell is, and list the others.
    const val = {
      ...range(1, 1, 1, 1),
      cells: [
        [1, 1],
        [3, 1],
        [5, 1],
      ] as [number, number][],
    }
    app.sheet.charts.push({
      id: 'c',
      type: 'pie',
      anchor: { r: 9, c: 3, dx: 0, dy: 0 },
      w: 99,
      h: 99,
      series: [{ val }],
    })
    app.setSelection(deleted)
    told.mock.resetCalls()
    app.deleteRows()
    assert.deepEqual(app.sheet.charts[0]!.series[0]!.val!.cells, left)
    assert.equal(told.mock.callCount() > 0, isTold)
  }
})
