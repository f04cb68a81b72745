import assert from 'node:assert/strict'
import { test } from 'node:test'
import { modelFor } from '../../../data/model/index.ts'
import { openParts, relationships } from '../package-fixture.ts'
import { tableNameFor } from './import.ts'
import { dataModelBytes, type FixtureModel } from './model-fixture.ts'

const MODEL: FixtureModel = {
  tables: [
    {
      name: 'Sales Data',
      columns: [
        { name: 'At', type: 'Date', values: [45292.5, 45293, null] },
        { name: 'Start', type: 'Date', values: [0.25, 0.5, 0.75] },
        { name: 'Town', values: ['Ilion', 'Argos', 'Ilion'] },
        { name: 'Amount', type: 'Currency', values: [50_000, 70_000, 10_000] },
        { name: 'Net', values: [1, 1, 1], expr: '[Amount] / 2' },
        { name: 'Far', values: [7, 8, 9], expr: 'PATHLENGTH([Town])' },
      ],
      rels: { r: ['Town', 'Towns', 'Town'] },
    },
    { name: 'Sales_Data', columns: [{ name: 'Other', values: [1] }] },
    {
      name: 'Towns',
      columns: [
        { name: 'Town', values: ['Ilion', 'Argos'] },
        { name: 'Region', values: ['N', 'S'] },
      ],
    },
  ],
  script: `CREATE MEASURE 'Sales Data'[Total]=SUM([Amount]) + 0*SUM('Sales_Data'[Other]);
CREATE MEASURE [Model].'Sales Data'[Sum of Net]=SUM('Sales Data'[Net]);`,
  formats: { Total: '#,0.0' },
}

const open = (rows = '') =>
  openParts({
    'xl/worksheets/sheet1.xml': `<worksheet><sheetData>${rows}</sheetData></worksheet>`,
    'xl/model/item.data': dataModelBytes(MODEL),
  })

test('the data model of another program comes with its tables on sheets', async () => {
  const wb = await open()
  assert.deepEqual(
    wb.sheets.map(({ name, tables }) => [name, tables[0]?.name]),
    [
      ['Sheet1', undefined],
      ['Sales Data', 'Sales_Data'],
      ['Sales_Data', 'Sales_Data_2'],
      ['Towns', 'Towns'],
    ],
  )
  const sales = modelFor(wb).table('Sales_Data')!
  assert.deepEqual(sales.cols, ['At', 'Start', 'Town', 'Amount', 'Far', 'Net'])
  assert.deepEqual(sales.fmts.slice(0, 4), ['m/d/yyyy h:mm', 'h:mm:ss AM/PM', 'General', '$#,##0.00'])
  // A formula that the program lacks has left its values.
  assert.deepEqual(
    [sales.values(4), sales.values(5)],
    [
      [7, 8, 9],
      [2.5, 3.5, 0.5],
    ],
  )
  const [total, ...others] = wb.model!.measures
  assert.deepEqual([total!.fmt, others], ['#,0.0', []])
  assert.equal(modelFor(wb).formulaValue('CALCULATE([Total], Towns[Region] = "N")'), 6)
  assert.deepEqual(wb.importWarnings, [])
  assert.deepEqual(wb.importRemarks, [
    "Tables that were only in Excel's Data Model were put on 3 new sheets, so you can see and use them.",
  ])
})

test('a table that is on a sheet already is used when it has all columns', async () => {
  const cell = (at: string, text: string): string => `<c r="${at}" t="str"><v>${text}</v></c>`
  const rows = [
    ['Town', 'Region'],
    ['Ilion', 'West'],
  ].map(
    ([town = '', region = ''], i) => `<row r="${i + 1}">${cell(`A${i + 1}`, town)}${cell(`B${i + 1}`, region)}</row>`,
  )
  const open = (columns: readonly string[]) =>
    openParts({
      'xl/worksheets/sheet1.xml': `<worksheet xmlns:r="r"><sheetData>${rows.join('')}</sheetData><tableParts><tablePart r:id="t"/></tableParts></worksheet>`,
      'xl/worksheets/_rels/sheet1.xml.rels': relationships(['t', 'table', '../tables/table1.xml']),
      'xl/tables/table1.xml': `<table id="1" name="towns" displayName="towns" ref="A1:B2"><tableColumns>${columns.map((name, i) => `<tableColumn id="${i + 1}" name="${name}"/>`).join('')}</tableColumns></table>`,
      'xl/model/item.data': dataModelBytes(MODEL),
    })
  const used = await open(['Town', 'Region'])
  assert.deepEqual(used.model!.tables, ['Sales_Data', 'Sales_Data_2', 'towns'])
  assert.deepEqual(used.model!.rels[0]!.tt, 'towns')
  assert.equal(modelFor(used).formulaValue('CALCULATE([Total], towns[Region] = "West")'), 6)
  const other = await open(['Town', 'Area'])
  assert.equal(other.model!.tables[2], 'Towns_2')
})

test('names become names of tables', () => {
  const cases = {
    'Sales Data': 'Sales_Data',
    Q1: '_Q1',
    '2021 Sales': '_2021_Sales',
    R2C3: '_R2C3',
    r: '_r',
    Été: '_t_',
  }
  for (const [name, expected] of Object.entries(cases)) assert.equal(tableNameFor(name), expected)
})
