import assert from 'node:assert/strict'
import { test } from 'node:test'
import { ERR, parseAddr } from '../../core/index.ts'
import { obstacleTo } from '../../edit/obstacles.ts'
import { Workbook } from '../../index.ts'
import type { DataTable } from '../../workbook/records.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import { fillDataTable, followDataTables, refreshDataTables } from './data-tables.ts'
import { addScenarioSummary, scenarioValue } from './scenarios.ts'

function sheetWith(inputs: { [address: string]: string }): Sheet {
  const [sheet] = new Workbook().sheets
  for (const [address, input] of Object.entries(inputs)) type(sheet!, address, input)
  return sheet!
}
function type(sheet: Sheet, address: string, input: string): void {
  const { r, c } = parseAddr(address)!
  sheet.wb.setInput(sheet, r, c, input)
}
const valuesOf = (sheet: Sheet, ...addresses: string[]): unknown[] =>
  addresses.map(address => {
    const { r, c } = parseAddr(address)!
    return sheet.getValue(r, c)
  })

/** Products of A1 and A2, for 1 and 2 in A1 and 3 and 4 in A2. */
function product(): { sheet: Sheet; table: DataTable } {
  const sheet = sheetWith({ A1: '5', A2: '=3+3', A3: '2', C1: '=A1*A2*A3', D1: '1', E1: '2', C2: '3', C3: '4' })
  const table: DataTable = { r1: 0, c1: 2, r2: 2, c2: 4, row: { r: 0, c: 0 }, col: { r: 1, c: 0 } }
  sheet.dataTables = [table]
  fillDataTable(sheet, table)
  return { sheet, table }
}
const RESULTS = ['D2', 'E2', 'D3', 'E3'] as const

test('a data table tries values and leaves its input cells as they were', () => {
  const { sheet } = product()
  assert.deepEqual(valuesOf(sheet, ...RESULTS), [6, 12, 8, 16])
  assert.deepEqual([sheet.getCell(1, 0)?.input, ...valuesOf(sheet, 'A1', 'A2', 'C1')], ['=3+3', 5, 6, 60])
})

test('a data table follows what its formulas read, wherever it moves', () => {
  const { sheet } = product()
  assert.equal(followDataTables(sheet.wb, 1000), false)
  type(sheet, 'A3', '20')
  assert.deepEqual([followDataTables(sheet.wb, -1), sheet.wb.needsCalc], [false, true])
  assert.equal(followDataTables(sheet.wb, 1000), true)
  assert.deepEqual(valuesOf(sheet, ...RESULTS), [60, 120, 80, 160])
  sheet.wb.insertRows(sheet, 0, 1)
  type(sheet, 'A4', '2')
  followDataTables(sheet.wb, 1000)
  assert.deepEqual(valuesOf(sheet, 'D3', 'E4'), [6, 16])
})

test('a data table follows what only the values read that it tries, beside others with the same input', () => {
  const sheet = sheetWith({ A1: '5', A2: '7', A3: '8', C1: '=IF(A1>10,A2,A3)', B2: '1', B3: '20', D1: '=A1*2' })
  const { wb } = sheet
  const table = (c1: number): DataTable => ({ r1: 0, c1, r2: 2, c2: c1 + 1, row: null, col: { r: 0, c: 0 } })
  type(sheet, 'E2', '1')
  type(sheet, 'E3', '2')
  type(sheet, 'F1', '=A1+1')
  sheet.dataTables = [table(1), table(4)]
  refreshDataTables(wb)
  assert.deepEqual([followDataTables(wb), ...valuesOf(sheet, 'C2', 'C3', 'F2', 'F3')], [false, 8, 7, 2, 3])
  type(sheet, 'A2', '70')
  assert.deepEqual([followDataTables(wb), ...valuesOf(sheet, 'C1', 'C2', 'C3', 'F3')], [true, 8, 8, 70, 3])
  type(sheet, 'H9', 'elsewhere')
  assert.equal(followDataTables(wb), false)
  type(sheet, 'C1', '8')
  assert.deepEqual([followDataTables(wb), ...valuesOf(sheet, 'C3')], [true, 8])
})

test('rows and columns that are inserted in a data table belong to it', () => {
  const { sheet } = product()
  const { wb } = sheet
  wb.insertRows(sheet, 2, 1)
  followDataTables(wb, 1000)
  type(sheet, 'C3', '10')
  followDataTables(wb, 1000)
  wb.insertCols(sheet, 4, 1)
  type(sheet, 'E1', '3')
  type(sheet, 'A4', '20')
  followDataTables(wb, 1000)
  assert.deepEqual(
    valuesOf(sheet, 'D2', 'E2', 'F2', 'D3', 'E3', 'F3', 'D4', 'F4'),
    [60, 180, 120, 200, 600, 400, 80, 160],
  )
  wb.deleteRows(sheet, 2, 1)
  followDataTables(wb, 1000)
  assert.deepEqual([sheet.dataTables.length, ...valuesOf(sheet, 'D2', 'E3')], [1, 60, 240])
  // Without its edge it ends, and its results stay.
  wb.deleteCols(sheet, 2, 1)
  followDataTables(wb, 1000)
  assert.deepEqual([sheet.dataTables.length, ...valuesOf(sheet, 'C2', 'D3')], [0, 60, 240])
})

test('a data table whose input cell was deleted says so in all of its results', () => {
  for (const lose of ['deleteRows', 'deleteCols'] as const) {
    const sheet = sheetWith({ A5: '3', A6: '4', C1: '=A5*A6', D1: '1', E1: '2', C2: '3', C3: '4' })
    sheet.dataTables = [{ r1: 0, c1: 2, r2: 2, c2: 4, row: { r: 4, c: 0 }, col: { r: 5, c: 0 } }]
    refreshDataTables(sheet.wb)
    sheet.wb[lose](sheet, lose === 'deleteRows' ? 4 : 0, 1)
    assert.equal(followDataTables(sheet.wb), true)
    const results = lose === 'deleteRows' ? RESULTS : ['C2', 'D2', 'C3', 'D3']
    assert.deepEqual(valuesOf(sheet, ...results), [ERR.REF, ERR.REF, ERR.REF, ERR.REF])
    assert.equal(followDataTables(sheet.wb), false)
  }
})

test('parts of its results can only be changed together', () => {
  const { sheet } = product()
  const refused = (r1: number, r2: number): boolean =>
    obstacleTo(sheet.wb, [{ type: 'contents', sheet, rects: [{ r1, c1: 3, r2, c2: 4 }] }]) === 'result'
  assert.deepEqual([refused(0, 0), refused(1, 1), refused(1, 2)], [false, true, false])
  for (const address of RESULTS) type(sheet, address, '')
  assert.equal(refreshDataTables(sheet.wb), false)
})

test('results that are deleted come back, and typing over one ends the table', () => {
  const { sheet } = product()
  type(sheet, 'E3', '')
  refreshDataTables(sheet.wb)
  assert.deepEqual(valuesOf(sheet, 'E3'), [16])
  type(sheet, 'D2', 'mine')
  type(sheet, 'A3', '20')
  assert.equal(refreshDataTables(sheet.wb), false)
  assert.deepEqual([sheet.dataTables, ...valuesOf(sheet, ...RESULTS)], [[], 'mine', 12, 8, 16])
})

test('a data table whose formula was cleared waits for the next one', () => {
  const { sheet } = product()
  const formula = sheet.getCell(0, 2)!.input!
  type(sheet, 'C1', '')
  followDataTables(sheet.wb)
  assert.deepEqual(valuesOf(sheet, ...RESULTS), [null, null, null, null])
  followDataTables(sheet.wb)
  type(sheet, 'C1', formula)
  followDataTables(sheet.wb)
  assert.deepEqual(valuesOf(sheet, ...RESULTS), [6, 12, 8, 16])
})

test('a summary compares scenarios and changes nothing', () => {
  const sheet = sheetWith({ B2: '1', B3: '=B2+1', B4: '=B2*B3' })
  sheet.scenarios = [
    {
      name: 'Best',
      cells: [
        { r: 1, c: 1, v: 10 },
        { r: 2, c: 1, v: 5 },
      ],
      comment: '',
    },
    { name: 'Worst', cells: [{ r: 1, c: 1, v: 2 }], comment: '' },
  ]
  const summary = addScenarioSummary(sheet, [{ r: 3, c: 1 }])
  assert.equal(summary.name, 'Scenario Summary')
  assert.deepEqual(valuesOf(summary, 'A5', 'B5', 'C5', 'D5'), ['$B$2', 1, 10, 2])
  assert.deepEqual(valuesOf(summary, 'A6', 'B6', 'C6', 'D6'), ['$B$3', 2, 5, 3])
  assert.deepEqual(valuesOf(summary, 'A9', 'B9', 'C9', 'D9'), ['$B$4', 2, 50, 6])
  assert.deepEqual([sheet.getCell(2, 1)?.input, ...valuesOf(sheet, 'B4')], ['=B2+1', 2])
  assert.equal(addScenarioSummary(sheet, []).name, 'Scenario Summary 2')
})

test('a scenario summary shows rates that its sheet would round', () => {
  const sheet = sheetWith({ A1: '5%', A2: '3%' })
  const rates = [0.075, 0.07].map((v, r) => ({ r, c: 0, v }))
  sheet.scenarios = [{ name: 'Dear', cells: rates, comment: '' }]
  const summary = addScenarioSummary(sheet, [])
  assert.deepEqual(
    [4, 5].map(r => summary.getStyle(r, 2).numFmt),
    ['0.00%', '0%'],
  )
})

test('typed scenario values are read as in the grid', () => {
  const values = ['5%', '1,000', '1/5/2026', 'true', ' x ', ''].map(scenarioValue)
  assert.deepEqual(values, [0.05, 1000, 46027, true, 'x', null])
})
