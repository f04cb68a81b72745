import assert from 'node:assert/strict'
import { test } from 'node:test'
import { Workbook } from '../../index.ts'
import { noteRewrites, revertRewrites } from '../../snapshot/rewritten.ts'
import type { CellValue } from '../../types.ts'
import type { ColumnType, Query, QueryTable } from '../../workbook/query-records.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import type { FormulaChange } from '../../workbook/workbook.ts'
import { finish } from './environment.ts'
import { loadWork, planLoad, removeLoad } from './load.ts'
import { loadedTable } from './references.ts'
import { sheetNameFor, tableNameFor } from './table-names.ts'

const query = (name: string): Query => ({ id: name, name, source: { kind: 'blank' }, steps: [], load: { to: 'table' } })
const result = (cols: [string, ColumnType][], ...rows: CellValue[][]): QueryTable => ({
  cols: cols.map(([name, type]) => ({ name, type })),
  rows,
})
const load = (wb: Workbook, own: Query, table: QueryTable) =>
  wb.batch(() => finish(loadWork(planLoad(wb, own, table), wb.sheets[0]!)))
const rowsOf = (sheet: Sheet): CellValue[][] => {
  const { r2, c2 } = sheet.usedBounds()
  return Array.from({ length: r2 + 1 }, (_, r) => Array.from({ length: c2 + 1 }, (_, c) => sheet.getValue(r, c)))
}
const SALES: [string, ColumnType][] = [
  ['Day', 'date'],
  ['Units', 'whole'],
]

test('a refreshed table keeps what people made of it', () => {
  const wb = new Workbook()
  const own = query('Sales 2024')
  wb.queries = [own]
  const { sheet, table } = load(wb, own, result(SALES, [45293, 1], [45294, 2], [45295, 3]))
  assert.deepEqual([wb.sheets.indexOf(sheet), sheet.name, table.name], [1, 'Sales 2024', 'Sales_2024'])
  assert.equal(sheet.getStyle(1, 0).numFmt, 'm/d/yyyy')

  // The user adds a formula, notes and a total row, formats a column, filters, and reads the table elsewhere.
  wb.resizeTable(sheet, table, { r1: 0, c1: 0, r2: 3, c2: 3 })
  wb.renameTableColumn(table, 2, 'Double')
  wb.renameTableColumn(table, 3, 'Note')
  for (let r = 1; r < 4; r++) wb.setInput(sheet, r, 2, '=[@Units]*2')
  for (const [i, note] of ['=x(', 'second', 'third'].entries()) wb.setValue(sheet, i + 1, 3, note)
  for (let r = 1; r < 4; r++) wb.setStyle(sheet, r, 0, { numFmt: 'd mmm' })
  table.totals = true
  table.r2 = 4
  wb.setInput(sheet, 4, 1, '=SUBTOTAL(109,[Units])')
  table.criteria = { 1: { values: ['2'] } }
  const [home] = wb.sheets
  wb.setInput(home!, 0, 0, '=SUM(Sales_2024[Units])+SUM(Sales_2024[Double])')
  wb.setInput(home!, 1, 0, '=SUM(Sales_2024[Day])')

  load(
    wb,
    own,
    result(
      [
        ['Town', 'text'],
        ['Units', 'whole'],
      ],
      ['007', 10],
      ['=1+1', 20],
    ),
  )
  assert.deepEqual(rowsOf(sheet), [
    ['Town', 'Units', 'Double', 'Note'],
    ['007', 10, 20, '=x('],
    ['=1+1', 20, 40, 'second'],
    [null, 30, null, null],
  ])
  assert.deepEqual([home!.getValue(0, 0), String(home!.getValue(1, 0))], [90, '#REF!'])
  assert.deepEqual(Object.keys(table.criteria), ['1'])
  assert.deepEqual([own.rows, own.lost], [2, 1])

  load(wb, own, result(SALES, [45293, 1], [45294, 2], [45295, 3], [45296, 4]))
  assert.deepEqual(rowsOf(sheet).slice(3), [
    [45295, 3, 6, null],
    [45296, 4, 8, null],
    [null, 10, null, null],
  ])
  removeLoad(wb, own)
  assert.deepEqual([sheet.tables, sheet.cells.size, String(home!.getValue(0, 0))], [[], 0, '#REF!'])
})

test('a refresh fills the same columns, also where the table gave them other names or people did', () => {
  const wb = new Workbook()
  const own = query('Units')
  wb.queries = [own]
  const cols: [string, ColumnType][] = [
    ['id', 'whole'],
    ['ID', 'whole'],
    ['', 'whole'],
  ]
  const { sheet, table } = load(wb, own, result(cols, [1, 2, 3]))
  wb.setInput(wb.sheets[0]!, 0, 0, '=SUM(Units[ID2])*100+SUM(Units[Column3])*10+SUM(Units[id])')
  const notes: FormulaChange[] = []
  noteRewrites(wb, notes, () => wb.renameTableColumn(table, 0, 'Code'))
  wb.setStyle(sheet, 1, 1, { numFmt: '000' })

  load(wb, own, result(cols, [4, 5, 6]))
  assert.deepEqual(rowsOf(sheet), [
    ['Code', 'ID2', 'Column3'],
    [4, 5, 6],
  ])
  assert.equal(wb.sheets[0]!.getValue(0, 0), 564)
  assert.equal(sheet.getStyle(1, 1).numFmt, '000')

  revertRewrites(wb, notes)
  assert.deepEqual(own.load, {
    to: 'table',
    sheet: sheet.uid,
    table: 'Units',
    cols: ['id', 'ID2', 'Column3'],
    types: { id: 'whole', ID2: 'whole', Column3: 'whole' },
  })
})

test('a result that has no room is refused before anything changes', () => {
  const wb = new Workbook()
  const [home] = wb.sheets
  const own = query('Q')
  own.load = { to: 'table', at: { sheet: home!.uid, r: 2, c: 1 } }
  wb.queries = [own]
  const rows = (count: number): QueryTable => ({
    ...result([['A', 'any']]),
    rows: Array.from({ length: count }, (_, i) => [i]),
  })
  load(wb, own, rows(0))
  assert.deepEqual([loadedTable(wb, own)?.t.r2, own.rows], [3, 0])
  wb.setInput(home!, 5, 1, 'mine')
  const refusals: [change: () => void, count: number, message: RegExp][] = [
    [() => {}, 4, /would cover cells that aren't empty next to its table/],
    [() => wb.addTable(home!, { r1: 5, c1: 1, r2: 6, c2: 1 }), 4, /cover another table \(Table1\)/],
    [() => {}, 1_048_575, /more than a sheet can hold/],
    [() => {}, 1_048_574, /more rows than fit on the sheet from B3/],
    [() => void (home!.protection = {}), 1, /The sheet "Sheet1" is protected/],
  ]
  for (const [change, count, message] of refusals) {
    change()
    assert.throws(() => planLoad(wb, own, rows(count)), { name: 'QueryError', message })
  }
})

test('sheets and tables get names that they can have', () => {
  const wb = new Workbook()
  wb.addSheet('Taken')
  wb.addTable(wb.sheets[0]!, { r1: 0, c1: 0, r2: 1, c2: 0 }, { name: 'Sales' })
  const names: [query: string, table: string, sheet: string][] = [
    ['sales', 'sales_2', 'sales'],
    ['2024 Sales', '_Sales', '2024 Sales'],
    ['AB12', '_AB12', 'AB12'],
    ['12%', 'Query', '12%'],
    ["'taken'", '_taken_', 'taken (2)'],
    ['Où: été?', 'Où_été_', 'Où  été'],
  ]
  for (const [name, table, sheet] of names)
    assert.deepEqual([tableNameFor(wb, name), sheetNameFor(wb, name)], [table, sheet])
})
