import assert from 'node:assert/strict'
import { test } from 'node:test'
import { addr, KEY, parseAddr } from '../core/index.ts'
import { shiftCells } from '../edit/blocks/index.ts'
import { Workbook } from '../index.ts'
import type { CellValue, Rect, SheetRef } from '../types.ts'
import { formulasReading } from './indexing.ts'
import { chosenAreas, PRINT_AREAS } from './kept.ts'
import { pivotOf } from './pivot-records.ts'
import type { Sheet } from './sheet.ts'

/** A workbook whose first sheet, Data, holds these inputs. */
function workbook(inputs: { [address: string]: string }): { wb: Workbook; sheet: Sheet } {
  const wb = new Workbook()
  const sheet = wb.sheets[0]!
  wb.renameSheet(sheet, 'Data')
  fill(sheet, inputs)
  return { wb, sheet }
}
function fill(sheet: Sheet, inputs: { [address: string]: string }): void {
  for (const [address, input] of Object.entries(inputs)) {
    const { r, c } = parseAddr(address)!
    sheet.wb.setInput(sheet, r, c, input)
  }
}
const at = (address: string) => parseAddr(address)!
const input = (sheet: Sheet, address: string): string | null | undefined =>
  sheet.getCell(at(address).r, at(address).c)?.input
const value = (sheet: Sheet, address: string): CellValue => sheet.getValue(at(address).r, at(address).c)
const rect = (from: string, to: string): Rect => ({ r1: at(from).r, c1: at(from).c, r2: at(to).r, c2: at(to).c })

test('inserted rows move cells, sizes, merged areas and whatever refers to them', () => {
  const { wb, sheet } = workbook({ A5: 'five', B1: '=SUM(A1:A10)', B9: '=A5', A1048576: 'last' })
  const other = wb.addSheet('Other')
  fill(other, { A1: '=Data!A5', A2: '=A5', A3: '=data!B$7' })
  wb.defineName('Five', '=$A$5')
  sheet.rowHeights.set(4, 44)
  sheet.merges = [rect('B4', 'C6')]
  wb.insertRows(sheet, 4, 2)
  assert.equal(input(sheet, 'A7'), 'five')
  assert.equal(sheet.getCell(4, 0), undefined)
  assert.deepEqual([...sheet.rowHeights], [[6, 44]])
  assert.deepEqual(sheet.merges, [rect('B4', 'C8')])
  assert.deepEqual([input(sheet, 'B1'), input(sheet, 'B11'), value(sheet, 'B11')], ['=SUM(A1:A12)', '=A7', 'five'])
  assert.deepEqual([input(other, 'A1'), input(other, 'A2'), input(other, 'A3')], ['=Data!A7', '=A5', '=data!B$9'])
  assert.equal(wb.getName('Five')?.formula, '$A$7')
  assert.equal(input(sheet, 'A1048576'), undefined)
})

test('deleted rows take with them what lies only in them', () => {
  const { wb, sheet } = workbook({
    A1: '=A3',
    B1: '=SUM(A1:A10)',
    A3: '1',
    A5: '2',
    B5: '=SEQUENCE(2)',
    D1: '=D3',
    D3: '=A5',
  })
  sheet.merges = [rect('F3', 'G4'), rect('F6', 'F9'), rect('H2', 'H3')]
  sheet.links = new Map([
    [KEY(2, 0), 'gone'],
    [KEY(4, 0), 'kept'],
  ])
  sheet.comments = new Map([[KEY(5, 0), { text: 'note', author: '' }]])
  sheet.freeze = { rows: 3, cols: 0 }
  wb.deleteRows(sheet, 2, 2)
  assert.deepEqual([input(sheet, 'A1'), input(sheet, 'B1'), input(sheet, 'D1')], ['=#REF!', '=SUM(A1:A8)', '=#REF!'])
  assert.deepEqual(sheet.merges, [rect('F4', 'F7')])
  assert.deepEqual([...sheet.links], [[KEY(2, 0), 'kept']])
  assert.deepEqual([...sheet.comments.keys()], [KEY(3, 0)])
  assert.equal(sheet.freeze.rows, 2)
  assert.deepEqual([value(sheet, 'B3'), value(sheet, 'B4'), value(sheet, 'B6')], [1, 2, null])
  // Nothing computes a formula that is gone.
  wb.setInput(sheet, 2, 0, '7')
  assert.deepEqual([...wb.unknownCallCells, ...wb._extraDirty], [])
})

test('rules follow their cells, and their formulas keep meaning the same cells', () => {
  const { wb, sheet } = workbook({})
  const other = wb.addSheet('Other')
  const list = { type: 'list', source: '=$F$1:$F$5' }
  const condition = () => [{ type: 'formula', ranges: [rect('A2', 'D9'), rect('F2', 'F9')], formula: '=$B2>100' }]
  const cases: [string, (wb: Workbook, sheet: Sheet) => void, string | undefined, Rect[] | undefined, string][] = [
    ['row above', () => wb.insertRows(sheet, 0, 1), '=$B3>100', [rect('A3', 'D10'), rect('F3', 'F10')], '=$F$2:$F$6'],
    [
      'first rows gone',
      () => wb.deleteRows(sheet, 1, 2),
      '=$B2>100',
      [rect('A2', 'D7'), rect('F2', 'F7')],
      '=$F$1:$F$3',
    ],
    ['first range gone', () => wb.deleteCols(sheet, 0, 4), '=#REF!>100', [rect('B2', 'B9')], '=$B$1:$B$5'],
    ['all gone', () => wb.deleteRows(sheet, 0, 20), undefined, undefined, '=#REF!'],
  ]
  for (const [name, edit, formula, ranges, source] of cases) {
    sheet.condFormats = condition()
    sheet.validations = [{ ...list, range: rect('A100', 'A100') }]
    other.validations = [{ type: 'list', source: '=Data!$F$1:$F$5', range: rect('A1', 'A1') }]
    edit(wb, sheet)
    assert.equal(sheet.condFormats[0]?.formula, formula, name)
    assert.deepEqual(sheet.condFormats[0]?.ranges, ranges, name)
    assert.equal(other.validations[0]?.source, source.replace('=', '=Data!'), name)
    if (sheet.validations[0]) assert.equal(sheet.validations[0].source, source, name)
  }
})

test('charts lose what they showed of deleted cells, and never show others for it', () => {
  const cells = (from: string, to: string): SheetRef => rect(from, to)
  const cases: [string, (wb: Workbook, sheet: Sheet) => void, names: (string | null)[], values: string[]][] = [
    ['the middle series', (wb, sheet) => wb.deleteCols(sheet, 2, 1), ['B1', 'C1'], ['B2', 'C2']],
    ['the names of the series', (wb, sheet) => wb.deleteRows(sheet, 0, 1), [null, null, null], ['B1', 'C1', 'D1']],
    // Nothing would be left of the chart: the window tells of it.
    ['all series', (wb, sheet) => wb.deleteCols(sheet, 1, 3), ['B1', 'C1', 'D1'], ['B2', 'C2', 'D2']],
  ]
  for (const [name, edit, names, values] of cases) {
    const { wb, sheet } = workbook({ A1: 'Month', B1: 'North', C1: 'South', D1: 'West', B2: '1', C2: '2', D2: '3' })
    const series = ['B', 'C', 'D'].map(c => ({ name: cells(`${c}1`, `${c}1`), val: cells(`${c}2`, `${c}9`) }))
    const place = { anchor: { r: 20, c: 0, dx: 0, dy: 0 }, w: 400, h: 300 }
    sheet.charts = [{ id: 'c', type: 'column', ...place, series }]
    edit(wb, sheet)
    const first = (ref: unknown): string | null => (ref as Rect | null) && addr((ref as Rect).r1, (ref as Rect).c1)
    const shown = sheet.charts[0]!.series
    assert.deepEqual(
      shown.map(one => first(one.name)),
      names,
      name,
    )
    assert.deepEqual(
      shown.map(one => first(one.val)),
      values,
      name,
    )
  }
})

/** A table in A1:C5 with the total row 5, and formulas over its parts in E1 and E2. */
function withTable(totals: boolean): { wb: Workbook; sheet: Sheet } {
  const { wb, sheet } = workbook({
    A1: 'Item',
    B1: 'Qty',
    C1: 'Price',
    A2: 'a',
    B2: '1',
    B3: '2',
    B4: '3',
    B5: '99',
    B6: 'below',
  })
  const table = wb.addTable(sheet, rect('A1', 'C5'))
  table.totals = totals
  fill(sheet, { E1: '=SUM(Table1[Qty])', F1: '=COUNTA(Table1[Price])' })
  return { wb, sheet }
}

test('tables keep their header, one data row and their names', () => {
  const cases: [
    string,
    boolean,
    (wb: Workbook, sheet: Sheet) => void,
    [string, string, boolean] | null,
    string,
    CellValue,
  ][] = [
    ['row inside', true, (wb, s) => wb.insertRows(s, 4, 1), ['A1', 'C6', true], '=SUM(Table1[Qty])', 6],
    ['total row gone', true, (wb, s) => wb.deleteRows(s, 4, 1), ['A1', 'C4', false], '=SUM(Table1[Qty])', 6],
    ['all data gone', true, (wb, s) => wb.deleteRows(s, 1, 3), ['A1', 'C2', false], '=SUM(Table1[Qty])', 0],
    ['all but the header gone', false, (wb, s) => wb.deleteRows(s, 1, 4), ['A1', 'C2', false], '=SUM(Table1[Qty])', 0],
  ]
  for (const [name, totals, edit, expected, formula, sum] of cases) {
    const { wb, sheet } = withTable(totals)
    edit(wb, sheet)
    const [table] = sheet.tables
    assert.deepEqual(
      table && [table.r1, table.r2, table.totals],
      expected && [at(expected[0]).r, at(expected[1]).r, expected[2]],
      name,
    )
    assert.deepEqual([input(sheet, 'E1'), value(sheet, 'E1')], [formula, sum], name)
  }
  const { wb, sheet } = withTable(false)
  fill(sheet, { E7: '=SUM(Table1[Qty])', C2: '=[@Qty]*E2' })
  wb.deleteRows(sheet, 0, 1)
  assert.deepEqual([sheet.tables, input(sheet, 'E6'), input(sheet, 'C1')], [[], '=SUM(#REF!)', '=#REF!*E1'])
})

test('columns inserted in a table become its columns, deleted ones leave their references behind', () => {
  const { wb, sheet } = withTable(false)
  const table = sheet.tables[0]!
  table.criteria = { 1: { values: ['1'] }, 2: { values: ['x'] } }
  table.sort = { col: 1, dir: 1 }
  wb.insertCols(sheet, 1, 1)
  assert.deepEqual(
    table.columns.map(column => column.name),
    ['Item', 'Column2', 'Qty', 'Price'],
  )
  assert.equal(value(sheet, 'B1'), 'Column2')
  assert.deepEqual([Object.keys(table.criteria), table.sort], [['2', '3'], { col: 2, dir: 1 }])
  wb.insertCols(sheet, 0, 1)
  assert.deepEqual([table.c1, table.c2, table.columns.length], [1, 4, 4])
  wb.deleteCols(sheet, 3, 1)
  assert.deepEqual(
    table.columns.map(column => column.name),
    ['Item', 'Column2', 'Price'],
  )
  assert.deepEqual([input(sheet, 'F1'), input(sheet, 'G1')], ['=SUM(#REF!)', '=COUNTA(Table1[Price])'])
  assert.deepEqual([Object.keys(table.criteria), table.sort], [['3'], undefined])
})

test('records that point at cells follow them', () => {
  const { wb, sheet } = workbook({})
  const other = wb.addSheet('Other')
  const { uid } = sheet
  const anchor = (r: number, c: number) => ({ r, c, dx: 3, dy: 4 })
  const series = { name: { text: 'Sales' }, cat: null, val: { s: uid, ...rect('B2', 'B9') } }
  sheet.charts = [{ id: 'a', type: 'line', anchor: anchor(4, 0), w: 1, h: 1, series: [{ val: rect('B5', 'B5') }] }]
  other.charts = [
    { id: 'b', type: 'line', anchor: anchor(4, 0), w: 1, h: 1, series: [series], range: rect('B2', 'B9') },
  ]
  sheet.sparklines = [
    { r: 4, c: 0, src: rect('B1', 'B9') },
    { r: 9, c: 0, src: rect('B5', 'B5') },
  ]
  const source = { s: uid, ...rect('B1', 'B9') }
  sheet.charts.push({ id: 'p', type: 'column', anchor: anchor(9, 9), w: 1, h: 1, series: [], pivot: 'gone' })
  sheet.pivots = [
    pivotOf({ id: 'gone', anchor: { r: 4, c: 0 }, out: rect('A5', 'B5'), src: { ...source } }),
    pivotOf({ anchor: { r: 3, c: 4 }, out: rect('E4', 'F9'), src: { ...source } }),
  ]
  sheet.objects = [{ id: 'c', kind: 'shape', anchor: anchor(9, 1) }]
  wb.props.watches = [
    { s: uid, r: 4, c: 0 },
    { s: other.uid, r: 4, c: 0 },
    { s: uid, r: 9, c: 0 },
  ]
  sheet.printArea = rect('A1', 'C9')
  sheet.pageSetup = { titleRows: '$1:$5', titleCols: '' }
  sheet.scenarios = [
    {
      name: 'best',
      cells: [
        { r: 4, c: 0, v: 1 },
        { r: 9, c: 0, v: 2 },
      ],
      comment: '',
    },
  ]
  sheet.dataTables = [{ ...rect('A20', 'C22'), row: { r: 9, c: 0 }, col: null }]
  sheet.solver = {
    obj: '$D$10',
    vars: '$A$5,$A$9:$A$12',
    cons: [
      { lhs: '$A$5', rel: '=', rhs: '3' },
      { lhs: '$A$9', rel: '<=', rhs: '$A$5+1' },
    ],
  }
  wb.deleteRows(sheet, 4, 1)
  assert.deepEqual([sheet.charts[0]!.anchor.r, sheet.charts[0]!.series[0]!.val], [4, rect('B5', 'B5')])
  assert.deepEqual(other.charts[0]!.series[0]!.val, { s: uid, ...rect('B2', 'B8') })
  assert.deepEqual([other.charts[0]!.range, other.charts[0]!.anchor.r], [rect('B2', 'B9'), 4])
  assert.deepEqual(sheet.sparklines, [{ r: 8, c: 0, src: rect('B5', 'B5') }])
  assert.deepEqual(sheet.pivots, [
    pivotOf({ anchor: { r: 3, c: 4 }, out: rect('E4', 'F8'), src: { s: uid, ...rect('B1', 'B8') } }),
  ])
  assert.equal(sheet.charts.length, 1)
  assert.equal(sheet.objects[0]!.anchor.r, 8)
  assert.deepEqual(wb.props.watches, [
    { s: other.uid, r: 4, c: 0 },
    { s: uid, r: 8, c: 0 },
  ])
  assert.deepEqual([sheet.printArea, sheet.pageSetup], [rect('A1', 'C8'), { titleRows: '$1:$4', titleCols: '' }])
  assert.deepEqual(sheet.scenarios[0]!.cells, [{ r: 8, c: 0, v: 2 }])
  assert.deepEqual(sheet.dataTables, [{ ...rect('A19', 'C21'), row: { r: 8, c: 0 }, col: null }])
  assert.deepEqual(sheet.solver, {
    obj: '$D$9',
    vars: '$A$8:$A$11',
    cons: [{ lhs: '$A$8', rel: '<=', rhs: '#REF!+1' }],
  })
})

test('the other print areas stay when all cells of the first are deleted', () => {
  const { wb, sheet } = workbook({ A1: '1', A20: '2' })
  const areas = [rect('A1', 'C5'), rect('A10', 'C15'), rect('E10', 'F15')]
  sheet.printArea = areas[0]!
  sheet.kept = { elements: [{ name: PRINT_AREAS, element: { xml: '', rels: [] }, areas: [areas] }] }
  wb.deleteRows(sheet, 0, 6)
  assert.deepEqual(chosenAreas(sheet), [rect('A4', 'C9'), rect('E4', 'F9')])
  wb.deleteCols(sheet, 0, 3)
  assert.deepEqual(chosenAreas(sheet), [rect('B4', 'C9')])
  wb.deleteRows(sheet, 0, 20)
  assert.equal(sheet.printArea, null)
})

test('a rule that compares each record with the one above it goes on doing so', () => {
  const cases: readonly [string, (wb: Workbook, sheet: Sheet) => void, formula: string, Rect][] = [
    ['first record deleted', (wb, sheet) => wb.deleteRows(sheet, 1, 1), '=$A2<>$A1', rect('A2', 'B8')],
    ['all but two deleted', (wb, sheet) => wb.deleteRows(sheet, 1, 6), '=$A2<>$A1', rect('A2', 'B3')],
    ['a record in the middle', (wb, sheet) => wb.deleteRows(sheet, 4, 1), '=$A2<>$A1', rect('A2', 'B8')],
    ['a row behind the first', (wb, sheet) => wb.insertRows(sheet, 2, 1), '=$A2<>$A1', rect('A2', 'B10')],
  ]
  for (const [name, edit, formula, range] of cases) {
    const { wb, sheet } = workbook({})
    sheet.condFormats = [{ type: 'formula', ranges: [rect('A2', 'B9')], formula: '=$A2<>$A1' }]
    sheet.validations = [{ type: 'custom', range: rect('A2', 'B9'), formula: '=$A2<>$A1' }]
    edit(wb, sheet)
    assert.deepEqual([sheet.condFormats[0]!.formula, sheet.condFormats[0]!.ranges], [formula, [range]], name)
    assert.deepEqual([sheet.validations[0]!.formula, sheet.validations[0]!.range], [formula, range], name)
  }
})

test('a rule goes on comparing its cells with those beside them when columns and rows come between two of them', () => {
  const cases: readonly [rule: string, (wb: Workbook, sheet: Sheet) => void, now: string][] = [
    ['=C3<>B3', (wb, sheet) => wb.insertCols(sheet, 2, 2), '=E3<>D3'],
    ['=C3<>B3', (_, sheet) => shiftCells(sheet, rect('C3', 'C9'), 'right', true), '=D3<>C3'],
    ['=C3<>D3', (wb, sheet) => wb.insertCols(sheet, 3, 1), '=C3<>D3'],
    ['=$C3=$C4', (wb, sheet) => wb.insertRows(sheet, 3, 1), '=$C3=$C4'],
    ['=$C3=$C4', (wb, sheet) => wb.deleteRows(sheet, 3, 1), '=$C3=$C4'],
    ['=$C3<>$C2', (wb, sheet) => wb.deleteRows(sheet, 2, 6), '=$C3<>$C2'],
    // Cells of some records alone take along what none of the others read.
    ['=$C3="x"', (_, sheet) => shiftCells(sheet, rect('C3', 'C4'), 'right', true), '=$C3="x"'],
    ['=C3>$B3', (wb, sheet) => wb.insertCols(sheet, 2, 1), '=D3>$B3'],
    // What each entry is looked up in is a list, and no distance.
    ['=COUNTIF(H2:H9,$C3)>0', (wb, sheet) => wb.deleteRows(sheet, 1, 1), '=COUNTIF(H2:H8,$C2)>0'],
  ]
  for (const [formula, edit, now] of cases) {
    const { wb, sheet } = workbook({ C3: '1' })
    sheet.condFormats = [{ type: 'formula', ranges: [rect('C3', 'F9')], formula }]
    sheet.validations = [{ type: 'custom', range: rect('C3', 'F9'), formula }]
    edit(wb, sheet)
    assert.deepEqual([sheet.condFormats[0]!.formula, sheet.validations[0]!.formula], [now, now], formula)
  }
})

test('a card follows its cell, and names no other figure once that is deleted', () => {
  const { wb, sheet } = workbook({ B4: '1', B5: '2', B6: '3' })
  const card = (address: string, more = {}) => ({
    ...{ id: address, kind: 'shape', anchor: { r: 9, c: 1, dx: 0, dy: 0 }, textCell: rect(address, address) },
    ...more,
  })
  const people = { text: '2 people', textPlace: [0, 1] }
  sheet.objects = [card('B6', { text: '3' }), card('B5', { text: '2' }), card('B5', people)]
  wb.deleteRows(sheet, 4, 1)
  assert.deepEqual(
    sheet.objects.map(({ text, textCell }) => [text, textCell]),
    [
      ['3', rect('B5', 'B5')],
      ['#REF!', undefined],
      ['#REF! people', undefined],
    ],
  )
})

test('many rows deleted in one batch are computed once, and right whenever they are read', () => {
  const { wb, sheet } = workbook({ B1: '=SUM(A1:A100)', C1: '=B1*2' })
  for (let r = 0; r < 100; r++) wb.setInput(sheet, r, 0, r, { recalc: false })
  wb.recalc()
  let events = 0
  wb.onChange(() => events++)
  wb.batch(() => {
    for (let r = 99; r > 0; r -= 2) wb.deleteRows(sheet, r, 1)
    assert.equal(value(sheet, 'C1'), 2 * 50 * 49)
    wb.setInput(sheet, 49, 0, 1000)
  })
  assert.deepEqual([value(sheet, 'B1'), value(sheet, 'C1'), events], [50 * 49 + 902, 2 * (50 * 49 + 902), 1])
  wb.setInput(sheet, 49, 0, 98)
  assert.equal(value(sheet, 'C1'), 2 * 50 * 49)
})

test('many rows come and go at once as they would one by one', () => {
  const build = () => {
    const { wb, sheet } = workbook({ B1: '=SUM(A2:A9)', B2: '=A9', C1: '=SUM(A4:A5)', A2: '2', A5: '5', A9: '9' })
    sheet.merges = [rect('E3', 'F8')]
    sheet.rowHeights.set(4, 50)
    return { wb, sheet }
  }
  const cases: [string, (wb: Workbook, sheet: Sheet) => void, (wb: Workbook, sheet: Sheet, row: number) => void][] = [
    ['delete', (wb, sheet) => wb.deleteEachRow(sheet, [7, 3, 4, 4]), (wb, sheet, r) => wb.deleteRows(sheet, r, 1)],
    ['insert', (wb, sheet) => wb.insertRowsAbove(sheet, [7, 3, 4]), (wb, sheet, row) => wb.insertRows(sheet, row, 1)],
  ]
  for (const [name, atOnce, single] of cases) {
    const one = build()
    atOnce(one.wb, one.sheet)
    const other = build()
    for (const row of [7, 4, 3]) single(other.wb, other.sheet, row)
    // Rows that commands fill at once aren't noted as inserted.
    const saved = ({ wb, sheet }: typeof one) => ({ ...wb.serializeSheet(sheet), uid: 0, insertedRows: [] })
    assert.deepEqual(saved(one), saved(other), name)
    assert.deepEqual(value(one.sheet, 'B1'), value(other.sheet, 'B1'))
  }
})

test('while results wait, arrays keep showing and readers of moved cells are found', () => {
  const { wb, sheet } = workbook({ A5: '=SEQUENCE(2)', C5: '7', D9: '=C5' })
  wb.calcMode = 'manual'
  wb.insertRows(sheet, 0, 1)
  assert.equal(value(sheet, 'A7'), 2)
  wb.batch(() => {
    wb.insertRows(sheet, 0, 1)
    assert.equal(value(sheet, 'A8'), 2)
    assert.deepEqual([...formulasReading(sheet, rect('C7', 'C7'))], [sheet.getCell(10, 3)])
  })
})

test('many sheets get the names that they would get one after the other, and formulas find them', () => {
  const books = [new Workbook(), new Workbook()] as const
  for (const wb of books) for (const name of ['sheet4', 'Sheet7', 'Other']) wb.addSheet(name)
  const [together, singly] = books
  together.setInput(together.sheets[0]!, 0, 0, '=SHEETS()+Sheet9!A1')
  together.addSheets(6, 1)
  for (let i = 0; i < 6; i++) singly.addSheet(undefined, 1 + i)
  const [names, expected] = books.map(wb => wb.sheets.map(({ name }) => name))
  assert.deepEqual(names, expected)
  assert.equal(together.sheets[0]!.getValue(0, 0), 10)
})
