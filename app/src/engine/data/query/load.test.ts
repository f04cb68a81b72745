import assert from 'node:assert/strict'
import { test } from 'node:test'
import { KC, KEY } from '../../core/index.ts'
import { Workbook } from '../../index.ts'
import { validate } from '../../rules/placing.ts'
import { noteRewrites, revertRewrites } from '../../snapshot/rewritten.ts'
import type { CellValue } from '../../types.ts'
import type { ColumnType, Query, QueryStep, QueryTable } from '../../workbook/query-records.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import type { FormulaChange } from '../../workbook/workbook.ts'
import { finish } from './environment.ts'
import { loadWork, removeLoad } from './load.ts'
import { planLoad } from './load-plan.ts'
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

test('entries beside the data are counted whose records are elsewhere after a refresh', () => {
  const wb = new Workbook()
  const own = query('Open')
  const cols: [string, ColumnType][] = [
    ['Invoice', 'whole'],
    ['Client', 'text'],
    ['Sum', 'whole'],
  ]
  const { sheet, table } = load(wb, own, result(cols, [1, 'Ann', 5], [2, 'Bob', 7], [3, 'Cid', 9]))
  wb.resizeTable(sheet, table, { r1: 0, c1: 0, r2: 3, c2: 3 })
  wb.setValue(sheet, 2, 3, 'called')
  wb.setValue(sheet, 3, 3, 'paid half')
  const cases: [strayed: number, ...rows: [number, string, number][]][] = [
    [0, [1, 'Ann', 5], [2, 'Bob', 70], [3, 'Cid', 9], [4, 'Dee', 1]],
    [2, [0, 'Zed', 1], [1, 'Ann', 5], [2, 'Bob', 70], [3, 'Cid', 9]],
    [1, [0, 'Zed', 1], [1, 'Ann', 5]],
  ]
  for (const [strayed, ...rows] of cases) assert.equal(load(wb, own, result(cols, ...rows)).strayed, strayed)
})

test('records go by their names, whatever ticks they have', () => {
  const wb = new Workbook()
  const own = query('Meals')
  const cols = ['Class', 'Name', 'Mon', 'Tue', 'Wed', 'Thu'].map((name): [string, ColumnType] => [name, 'text'])
  const meals = (...rows: string[]): QueryTable => {
    return result(cols, ...rows.map(row => ['2b', ...row.split(' ')].map(text => (text === '-' ? null : text))))
  }
  const before = ['Ida x x - -', 'Oskar - x x x', 'Pia x x x x']
  const { sheet, table } = load(wb, own, meals(...before))
  wb.resizeTable(sheet, table, { r1: 0, c1: 0, r2: 3, c2: 6 })
  wb.setValue(sheet, 3, 6, 'no nuts')
  const cases: [strayed: number, ...rows: string[]][] = [
    [1, 'Ida x x - -', 'Jule x - - x', 'Oskar - x x x', 'Pia x x x x'],
    [0, 'Jule - - x -', 'Oskar x - - -', 'Pia - - - -'],
    [0, 'Ida x x - -', 'Oskar - x x x', 'Pia-Marie x x x x'],
    [1, 'Ida x x - -', 'Oskar - x x x', 'Zoe - - - -'],
  ]
  for (const [strayed, ...rows] of cases) {
    load(wb, own, meals(...before))
    assert.equal(load(wb, own, meals(...rows)).strayed, strayed)
  }
})

test('a refresh tells where formulas beside the name of a record show another one now', () => {
  const wb = new Workbook()
  const own = query('Year')
  const cols: [string, ColumnType][] = [
    ['Item', 'text'],
    ['Sum', 'whole'],
  ]
  const { sheet } = load(wb, own, result(cols, ['Sales', 90], ['Costs', 50], ['Profit', 40]))
  const summary = wb.addSheet('Summary')
  wb.setValue(summary, 5, 0, 'Costs')
  wb.setInput(summary, 5, 1, `='${sheet.name}'!B3`)
  const cases: [misled: string[], ...rows: [string, number][]][] = [
    [[], ['Sales', 95], ['Costs', 55], ['Profit', 40], ['Tax', 10]],
    [[], ['Sales', 95], ['All costs', 55], ['Profit', 40]],
    [[], ['Sales', 95], ['Costs', 55]],
    [['Summary'], ['Sales', 95], ['Gifts', 5], ['Costs', 55]],
  ]
  for (const [misled, ...rows] of cases) {
    const done = load(wb, own, result(cols, ...rows))
    assert.deepEqual(
      done.misled.map(({ name }) => name),
      misled,
    )
  }
})

test('a calculated column keeps the rows that people treat otherwise, and goes on in new ones as its last rows do', () => {
  const wb = new Workbook()
  const own = query('Lead')
  const days = (from: number, to: number): CellValue[][] =>
    Array.from({ length: to - from + 1 }, (_, i) => [45293 + from + i, from + i])
  const { sheet, table } = load(wb, own, result(SALES, ...days(1, 6)))
  wb.resizeTable(sheet, table, { r1: 0, c1: 0, r2: 6, c2: 2 })
  for (let r = 1; r < 7; r++) wb.setInput(sheet, r, 2, r < 4 ? `=B${r + 1}*10` : `=B${r + 1}*100`)
  table.columns[2]!.calc = true
  wb.setInput(sheet, 2, 2, '0')
  const cases: [first: number, last: number, strayed: number, results: CellValue[]][] = [
    [1, 8, 0, [10, 0, 30, 400, 500, 600, 700, 800]],
    [1, 5, 0, [10, 0, 30, 400, 500]],
    [1, 6, 0, [10, 0, 30, 400, 500, 600]],
    // One more record on top: those with the older formula, and the 0, stand beside others.
    [0, 6, 2, [0, 0, 20, 300, 400, 500, 600]],
  ]
  for (const [first, last, strayed, results] of cases) {
    const done = load(wb, own, result(SALES, ...days(first, last)))
    assert.deepEqual(
      [
        done.strayed,
        rowsOf(sheet)
          .slice(1)
          .map(row => row[2]),
      ],
      [strayed, results],
    )
  }
  // A running balance goes on, whatever the first record is.
  for (let r = 1; r < 8; r++) wb.setInput(sheet, r, 2, r === 1 ? '=B2' : `=C${r}+B${r + 1}`)
  assert.equal(load(wb, own, result(SALES, ...days(11, 18))).strayed, 0)
  assert.deepEqual(rowsOf(sheet).at(-1), [45293 + 18, 18, 116])
})

test('cells that people marked keep their formats over a refresh, and are counted when their records are elsewhere', () => {
  const wb = new Workbook()
  const own = query('Run')
  const cols: [string, ColumnType][] = [
    ['Day', 'date'],
    ['Value', 'number'],
  ]
  const rows = Array.from({ length: 12 }, (_, i) => [45293 + i, i + 0.5])
  const { sheet } = load(wb, own, result(cols, ...rows))
  const fills = () => rows.map((_, r) => (sheet.getStyle(r + 1, 1).fill ? 1 : 0)).join('')
  wb.setStyle(sheet, 1, 1, { fill: '#ffff00' })
  wb.setStyle(sheet, 4, 1, { fill: '#ffff00' })
  sheet.comments.set(KEY(4, 1), { text: 'bubble', author: 'Vera' })
  sheet.comments.set(KEY(6, 0), { text: 'late', author: 'Vera' })
  assert.deepEqual([load(wb, own, result(cols, ...rows)).strayedMarks, fills()], [0, '100100000000'])

  const [, ...types] = [cols[0]!, cols[0]!, ['Value', 'currency'] as [string, ColumnType]]
  assert.equal(load(wb, own, result(types, ...rows)).strayedMarks, 0)
  assert.deepEqual([fills(), sheet.getStyle(4, 1).numFmt], ['100100000000', sheet.getStyle(5, 1).numFmt])

  assert.equal(load(wb, own, result(cols, [45292, 0], ...rows)).strayedMarks, 3)
  assert.equal(load(wb, own, result(cols, [45292, 0], ...rows.slice(0, 2))).strayedMarks, 2)
  assert.equal(load(wb, { ...own, keepFormat: false }, result(cols, ...rows)).strayedMarks, 0)
  assert.equal(fills(), '000000000000')
})

test('a refresh tells whether somebody has changed the data, wherever their rows and columns are by now', () => {
  const wb = new Workbook()
  const own = query('Run')
  const cols: [string, ColumnType][] = [
    ['Note', 'text'],
    ['Value', 'number'],
  ]
  const rows: CellValue[][] = [
    ['a', 0.1 + 0.2],
    [null, -999],
    ['n/a', Number.POSITIVE_INFINITY],
    ['', true],
  ]
  const { sheet } = load(wb, own, result(cols, ...rows))
  const isTold = () => load(wb, own, result(cols, ...rows)).wasChanged
  const put = (values: CellValue[][]) => {
    for (const [r, row] of values.entries()) for (const [c, value] of row.entries()) wb.setValue(sheet, r + 1, c, value)
  }
  assert.equal(isTold(), false)
  // Sorted, and with the digits that other programs keep.
  put([
    [null, -999],
    ['a', 0.3],
  ])
  assert.equal(isTold(), false)
  wb.setValue(sheet, 2, 1, null)
  assert.equal(isTold(), true)
  assert.equal(isTold(), false)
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

test('whatever reads the table goes on reading the same columns and all records, wherever they are by now', () => {
  const wb = new Workbook()
  const own = query('Q')
  wb.queries = [own]
  const cols = (...names: string[]): [string, ColumnType][] => names.map(name => [name, 'any'])
  const { sheet, table } = load(wb, own, result(cols('A', 'B'), [1, 2], [3, 4]))
  wb.resizeTable(sheet, table, { r1: 0, c1: 0, r2: 2, c2: 3 })
  for (const r of [1, 2]) {
    wb.setInput(sheet, r, 2, `=B${r + 1}*2`)
    wb.setInput(sheet, r, 3, `=SUM(B$2:B${r + 1})`)
  }
  Object.assign(table, { totals: true, r2: 3 })
  wb.setInput(sheet, 3, 1, '=SUM(B2:B3)')
  wb.setInput(sheet, 3, 3, '=B4/C4')
  wb.setInput(sheet, 3, 2, '=SUBTOTAL(109,[Column3])')
  const [home] = wb.sheets as [Sheet]
  // People write ranges and formulas for the records to come, too.
  const formulas = ['=SUM(Q!B2:B3)', '=Q!B4', '=Q!B2', '=SUM(Q!A2:B3)', '=SUM(Q!B:B)', '=SUM(Q!B2:B900)']
  for (const [r, formula] of formulas.entries()) wb.setInput(home, r, 0, formula)
  // What belongs to a column goes with it.
  sheet.comments.set(KEY(1, 1), { text: 'checked', author: 'Ann' })
  sheet.validations = [{ range: { r1: 1, c1: 1, r2: 2, c2: 1 }, type: 'whole' }]
  const places = (): unknown[] => [
    ...[...sheet.comments.keys()].map(KC),
    ...sheet.validations.map(({ range }) => range.c1),
  ]
  const read = (): CellValue[] => formulas.map((_, r) => home.getValue(r, 0))
  const last = (): CellValue[] => [1, 2, 3].map(i => sheet.getValue(table.r2, table.c2 - 3 + i))
  const editions: [table: QueryTable, read: CellValue[], last: CellValue[]][] = [
    [result(cols('A', 'B'), [1, 2], [3, 4], [5, 6]), [12, 12, 2, 21, 24, 24], [12, 24, 0.5]],
    [result(cols('New', 'A', 'B'), [9, 1, 2], [9, 3, 4], [9, 5, 6]), [12, 12, 2, 21, 24, 24], [12, 24, 0.5]],
    [result(cols('B', 'A'), [7, 1]), [7, 7, 7, 8, 14, 14], [null, 14, 0.5]],
    [result(cols('A', 'B'), [1, 2], [3, 4]), [6, 6, 2, 10, 12, 12], [6, 12, 0.5]],
  ]
  for (const [edition, expected, totals] of editions) {
    load(wb, own, edition)
    assert.deepEqual([read(), last()], [expected, totals], JSON.stringify(edition.cols))
    const c = edition.cols.findIndex(({ name }) => name === 'B')
    assert.deepEqual(places(), [c, c])
  }
})

test('formulas for the records to come go on reading the same columns', () => {
  const wb = new Workbook()
  const own = query('Q')
  wb.queries = [own]
  load(wb, own, result([['Units', 'whole']], [1]))
  const [home] = wb.sheets as [Sheet]
  wb.setInput(home, 0, 0, '=Q!A3')
  const cols: [string, ColumnType][] = [
    ['Shop', 'text'],
    ['Units', 'whole'],
  ]
  load(wb, own, result(cols, ['N', 1], ['S', 2]))
  assert.equal(home.getValue(0, 0), 2)
})

test('columns that got other names in the steps keep their formulas, also when two changed names', () => {
  const wb = new Workbook()
  const own = query('Q')
  wb.queries = [own]
  const { table } = load(wb, own, result(SALES, [45293, 5]))
  wb.renameTableColumn(table, 0, 'When')
  wb.setInput(wb.sheets[0]!, 0, 0, '=SUM(Q[Units])+SUM(Q[When])*10')
  const before = structuredClone(own)
  const rename = (cols: { [column: string]: string }): QueryStep => ({ id: 'r', type: 'rename', cols })
  const editions: [step: QueryStep, names: string[]][] = [
    [rename({ Day: 'Date', Units: 'Sold' }), ['Date', 'Sold']],
    [rename({ Day: 'Sold', Units: 'Date' }), ['Sold', 'Date']],
  ]
  for (const [step, names] of editions) {
    const old = { ...before, steps: own.steps }
    own.steps = [step]
    const edition = result(
      SALES.map(([, type], c) => [names[c]!, type]),
      [1, 5],
    )
    wb.batch(() => finish(loadWork(planLoad(wb, own, edition, old), wb.sheets[0]!)))
    assert.deepEqual([table.columns.map(({ name }) => name), wb.sheets[0]!.getValue(0, 0)], [names, 15])
    assert.deepEqual(own.load?.to === 'table' && own.load.titles, undefined)
  }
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
    ['North\tQ1', 'North_Q1', 'North Q1'],
    ["['Net 2024']", '_Net_2024_', 'Net 2024'],
  ]
  for (const [name, table, sheet] of names)
    assert.deepEqual([tableNameFor(wb, name), sheetNameFor(wb, name)], [table, sheet])
})

test('a column that names, rules or its total read is missed', () => {
  const A1 = { r1: 0, c1: 0, r2: 0, c2: 0 }
  const readers: [what: string, read: (wb: Workbook, sheet: Sheet) => unknown][] = [
    ['a range for more records', wb => wb.setInput(wb.sheets[0]!, 0, 0, '=SUM(Log!B2:B900)')],
    ['a name', wb => wb.defineName('Sold', '=Log!$B$2:$B$3')],
    ['a list', wb => validate(wb.sheets[0]!, [A1], { type: 'list', source: '=Log!$B$2:$B$3' }, { r: 0, c: 0 })],
    [
      'a conditional format of whole records',
      (_, sheet) =>
        sheet.condFormats.push({ type: 'formula', formula: '=$B2>1', ranges: [{ r1: 1, c1: 0, r2: 2, c2: 1 }] }),
    ],
    [
      'its total',
      (wb, sheet) => {
        const [table] = sheet.tables
        Object.assign(table!, { totals: true, r2: 3 })
        wb.setInput(sheet, 3, 1, '=SUBTOTAL(109,[Units])')
      },
    ],
  ]
  for (const [what, read] of readers) {
    const wb = new Workbook()
    const own = query('Log')
    wb.queries = [own]
    const { sheet } = load(wb, own, result(SALES, [45293, 1], [45294, 2]))
    const later = result(SALES.slice(0, 1), [45295])
    assert.deepEqual(planLoad(wb, own, later).missed, [], what)
    read(wb, sheet)
    assert.deepEqual(planLoad(wb, own, later).missed, ['Units'], what)
  }
})
