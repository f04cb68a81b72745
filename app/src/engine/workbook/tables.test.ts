import assert from 'node:assert/strict'
import { test } from 'node:test'
import { parseAddr } from '../core/index.ts'
import { ERR, Workbook } from '../index.ts'
import type { Rect, Table } from '../types.ts'
import { pivotOf } from './pivot-records.ts'
import type { Sheet } from './sheet.ts'
import { forEachSlicer } from './table-operations.ts'

const at = (address: string) => parseAddr(address)!
const rect = (from: string, to: string): Rect => ({ r1: at(from).r, c1: at(from).c, r2: at(to).r, c2: at(to).c })
const value = (sheet: Sheet, address: string) => sheet.getValue(at(address).r, at(address).c)
const input = (sheet: Sheet, address: string) => sheet.getCell(at(address).r, at(address).c)?.input
function fill(sheet: Sheet, inputs: { [address: string]: string }): void {
  for (const [address, text] of Object.entries(inputs)) sheet.wb.setInput(sheet, at(address).r, at(address).c, text)
}

/** Table1 in A1:C3 of the first sheet, with formulas inside it, beside it, on a second sheet and in a name. */
function orders(): { wb: Workbook; sheet: Sheet; other: Sheet; table: Table } {
  const wb = new Workbook()
  const sheet = wb.sheets[0]!
  const other = wb.addSheet('Other')
  fill(sheet, { A1: 'Item', B1: 'Qty', C1: 'Total', A2: 'a', B2: '3', A3: 'b', B3: '4' })
  const table = wb.addTable(sheet, rect('A1', 'C3'))
  fill(sheet, { C2: '=[@Qty]*2', C3: '=[@Qty]*2', E1: '=SUM(Table1[Qty])' })
  fill(other, { A1: '=SUM(table1[qty])', A2: '=Twice' })
  wb.defineName('Twice', '=SUM(Table1[Total])')
  return { wb, sheet, other, table }
}
const results = (sheet: Sheet, other: Sheet) => [
  value(sheet, 'C3'),
  value(sheet, 'E1'),
  value(other, 'A1'),
  value(other, 'A2'),
]

test('a new table names its columns and writes the names into the header', () => {
  const wb = new Workbook()
  const sheet = wb.sheets[0]!
  fill(sheet, { A1: 'Sales', B1: 'sales', D1: '2024', E1: 'Jan 2024', F1: '=1/0', G1: '="x"&1' })
  wb.defineName('Table1', '5')
  const table = wb.addTable(sheet, rect('A1', 'G1'))
  const names = ['Sales', 'sales2', 'Column3', '2024', 'Jan-24', 'Column6', 'x1']
  assert.deepEqual([table.name, table.r2], ['Table2', 1])
  assert.deepEqual(
    table.columns.map(column => column.name),
    names,
  )
  assert.deepEqual(
    [...'ABCDEFG'].map(column => value(sheet, `${column}1`)),
    names,
  )
  assert.equal(input(sheet, 'G1'), 'x1')
})

test('formulas over a table that was deleted with its sheet read no new one', () => {
  const { wb, sheet, other } = orders()
  fill(other, { H1: '=SUM(Table1[Qty])', A10: 'Qty', A11: '500' })
  wb.deleteSheet(sheet)
  assert.equal(wb.addTable(other, rect('A10', 'A11')).name, 'Table2')
  assert.equal(value(other, 'H1'), ERR.REF)
})

test('formulas and records follow new names of tables and columns', () => {
  const { wb, sheet, other, table } = orders()
  const slicer = { id: 's', kind: 'slicer', anchor: { r: 0, c: 0, dx: 0, dy: 0 }, src: { table: 'TABLE1', col: 'Qty' } }
  other.objects = [{ id: 'g', kind: 'group', anchor: slicer.anchor, children: [slicer] }]
  const pivot = pivotOf({
    anchor: { r: 0, c: 0 },
    src: { table: 'Table1' },
    rows: ['Qty'],
    vals: [{ f: 'Qty' }],
    hidden: { Qty: ['3'] },
    sort: { Qty: { v: 0 } },
  })
  other.pivots = [pivot]
  wb.queries = [
    {
      id: 'q',
      name: 'Big',
      source: { kind: 'table', item: { table: 'Table1' } },
      steps: [],
      load: { to: 'table', table: 'Other' },
    },
  ]
  sheet.condFormats = [{ type: 'formula', ranges: [rect('A1', 'A9')], formula: '=SUM(Table1[Qty])>5' }]
  wb.renameTable(table, 'Orders')
  wb.renameTableColumn(table, 1, 'How many?')
  wb.recalc()
  assert.deepEqual([input(sheet, 'C2'), input(sheet, 'E1')], ['=[@[How many?]]*2', '=SUM(Orders[[How many?]])'])
  assert.deepEqual(
    [input(other, 'A1'), wb.getName('Twice')?.formula],
    ['=SUM(Orders[[How many?]])', 'SUM(Orders[Total])'],
  )
  assert.equal(sheet.condFormats[0]!.formula, '=SUM(Orders[[How many?]])>5')
  assert.deepEqual(results(sheet, other), [8, 7, 7, 14])
  const sources: unknown[] = []
  forEachSlicer(wb, found => sources.push(found.src))
  assert.deepEqual(sources, [{ table: 'Orders', col: 'How many?' }])
  assert.deepEqual(
    [pivot.src.table, pivot.rows, pivot.vals, pivot.hidden, pivot.sort],
    ['Orders', ['How many?'], [{ f: 'How many?' }], { 'How many?': ['3'] }, { 'How many?': { v: 0 } }],
  )
  assert.deepEqual(wb.queries[0]!.source, { kind: 'table', item: { table: 'Orders' } })
})

test('a table takes a new size, keeps what stays inside and lets go of the rest', () => {
  const { wb, sheet, other, table } = orders()
  fill(sheet, { A4: 'c', B4: '5', D1: 'qty' })
  table.criteria = { 0: { values: ['a'] } }
  wb.resizeTable(sheet, table, rect('B1', 'D4'))
  wb.recalc()
  assert.deepEqual(
    table.columns.map(column => column.name),
    ['Qty', 'Total', 'qty2'],
  )
  assert.deepEqual([value(sheet, 'D1'), table.criteria], ['qty2', {}])
  assert.deepEqual(results(sheet, other), [8, 12, 12, 14])
  fill(sheet, { C4: '=SUM([Qty])' })
  wb.resizeTable(sheet, table, rect('B1', 'D3'))
  wb.recalc()
  assert.deepEqual([input(sheet, 'C4'), value(sheet, 'C4')], ['=SUM(Table1[Qty])', 7])
  wb.resizeTable(sheet, table, rect('C1', 'C1'))
  wb.recalc()
  assert.deepEqual(
    [table.r2, input(sheet, 'E1'), value(sheet, 'E1'), value(sheet, 'C2')],
    [1, '=SUM(#REF!)', ERR.REF, ERR.REF],
  )
})

test('a table turned into a range leaves plain references', () => {
  const { wb, sheet, other, table } = orders()
  fill(sheet, { F1: '=Table1[#Totals]' })
  sheet.condFormats = [{ type: 'formula', ranges: [rect('A1', 'A9')], formula: '=SUM(Table1[Qty])>5' }]
  wb.removeTable(sheet, table)
  wb.recalc()
  assert.deepEqual([input(sheet, 'C3'), input(sheet, 'E1'), input(sheet, 'F1')], ['=B3*2', '=SUM($B$2:$B$3)', '=#REF!'])
  assert.deepEqual(
    [input(other, 'A1'), wb.getName('Twice')?.formula],
    ['=SUM(Sheet1!$B$2:$B$3)', 'SUM(Sheet1!$C$2:$C$3)'],
  )
  assert.equal(sheet.condFormats[0]!.formula, '=SUM(Sheet1!$B$2:$B$3)>5')
  assert.deepEqual([results(sheet, other), wb.allTables()], [[8, 7, 7, 14], []])
})

test('the tables of a copied sheet are its own', () => {
  const { wb, sheet, other } = orders()
  wb.setInput(sheet, 1, 1, '3')
  const copy = wb.copySheet(sheet)
  assert.deepEqual(
    copy.tables.map(t => t.name),
    ['Table2'],
  )
  wb.setInput(copy, 1, 1, '100')
  assert.deepEqual([value(copy, 'C2'), value(copy, 'E1'), input(copy, 'E1')], [200, 104, '=SUM(Table2[Qty])'])
  assert.deepEqual(results(sheet, other), [8, 7, 7, 14])
})
