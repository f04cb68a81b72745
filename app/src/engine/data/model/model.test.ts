import assert from 'node:assert/strict'
import { test } from 'node:test'
import { writeValues } from '../../edit/blocks/index.ts'
import { Workbook } from '../../index.ts'
import type { CellValue } from '../../types.ts'
import type { CalculatedColumn, Measure } from '../../workbook/model-record.ts'
import { modelFor } from './index.ts'

const SALES: CellValue[][] = [
  ['Day', 'Town', 'Product', 'Amount'],
  [45292, 'Ilion', 1, 10],
  [45293, 'ilion', 2, 20],
  [45323, 'Argos', '2', 30],
  [45324, 'Argos', 9, 40],
  [45325, 'Delos', null, 5],
]
const PRODUCTS: CellValue[][] = [
  ['Code', 'Kind'],
  [1, 'Pot'],
  [2, 'Jar'],
]
const CALENDAR: CellValue[][] = [
  ['Date', 'Month'],
  ...Array.from({ length: 60 }, (_, i) => [45292 + i, i < 31 ? 1 : 2]),
]

function workbook(measures: { [name: string]: string }, cols: CalculatedColumn[] = []): Workbook {
  const wb = new Workbook()
  for (const [name, rows] of Object.entries({ Sales: SALES, Products: PRODUCTS, Calendar: CALENDAR })) {
    const sheet = wb.addSheet(`On ${name}`)
    writeValues(sheet, { r: 0, c: 0 }, rows[0]!.length, rows.flat())
    wb.addTable(sheet, { r1: 0, c1: 0, r2: rows.length - 1, c2: rows[0]!.length - 1 }, { name })
  }
  const rel = (fc: string, tt: string, tc: string) => ({ id: tt, ft: 'Sales', fc, tt, tc, active: true })
  wb.model = {
    tables: ['Sales', 'Products', 'Calendar'],
    rels: [rel('Product', 'Products', 'Code'), rel('Day', 'Calendar', 'Date')],
    measures: Object.entries(measures).map(([name, expr]): Measure => ({ name, table: 'Sales', expr, fmt: '' })),
    cols,
  }
  return wb
}

/** What a formula gives for all the data, or why it gives nothing. */
function result(wb: Workbook, formula: string): unknown {
  try {
    return modelFor(wb).formulaValue(formula)
  } catch (error) {
    return (error as Error).message
  }
}

test('measures follow relationships, filters and current rows', () => {
  const wb = workbook({ Total: 'SUM(Sales[Amount])', Loop: '[Loop] + 1', 'Odd [x]': '7' })
  const cases: [formula: string, expected: unknown][] = [
    ['[Total]', 105],
    // A code typed as text finds its product; codes that no product has belong to a blank one.
    ['CALCULATE([Total], Products[Kind] = "jar")', 50],
    ['CALCULATE([Total], Products[Kind] <> "jar")', 55],
    ['SUMX(VALUES(Products[Kind]), [Total])', 105],
    ['CALCULATE([Total], Sales[Amount] > 10, Sales[Amount] < 40)', 50],
    ['CALCULATE([Total], NOT Sales[Town] = "Argos")', 35],
    ['CALCULATE([Total], ALL(Sales), Sales[Town] = "Delos")', 5],
    ['CALCULATE(CALCULATE([Total], Sales[Town] = "Delos"), Sales[Town] = "Argos")', 5],
    ['CALCULATE(CALCULATE([Total], KEEPFILTERS(Sales[Town] = "Delos")), Sales[Town] = "Argos")', null],
    ['CALCULATE([Total], Calendar[Month] = 1)', 30],
    ['CALCULATE(TOTALYTD([Total], Calendar[Date]), Calendar[Month] = 2)', 105],
    ['CALCULATE(CALCULATE([Total], DATEADD(Calendar[Date], -1, MONTH)), Calendar[Month] = 2)', 30],
    ['CONCATENATEX(VALUES(Sales[Town]), Sales[Town], ",", [Total], DESC)', 'Argos,Ilion,Delos'],
    ['COUNTROWS(TOPN(2, Sales, Sales[Amount]))', 2],
    ['RANKX(ALL(Sales[Town]), [Total], 30)', 2],
    ['SUMX(ALL(Sales[Town], Sales[Product]), [Total])', 105],
    ['COUNTROWS(ALL(Sales[Town], Sales[Product]))', 5],
    [
      'SUMX(FILTER(Sales, Sales[Town] = "argos" && Sales[Amount] > 30), Sales[Amount] * 2 + RELATED(Products[Code]))',
      80,
    ],
    ['LOOKUPVALUE(Products[Kind], Products[Code], 2)', 'Jar'],
    ['0.1 + 0.2 = 0.3 && BLANK() = 0 && NOT BLANK() == 0', true],
    ['SUMX(Sales, SWITCH(Sales[Amount], 10, 0.7, 20, 0.1, 30, -0.8))', 0],
    ['[Odd [x]]]', 7],
    ['IFERROR(1 / 0, 5)', 5],
    [
      'IFERROR([Missing], 5)',
      'The column or measure [Missing] was not found, or it is used where there is no current row.',
    ],
    ['[Loop]', "The measure 'Loop' refers to itself."],
    ['Sales[Amount]', /^A single value for column 'Amount'/],
    ['CALCULATE([Total], Sales[Town] = 5)', /^DAX comparison operations do not support/],
    ['CALCULATE([Total], Sales[Amount] > 1 && Products[Code] = 1)', /^A filter in CALCULATE has to test columns/],
    ['VAR t = 1 RETURN COUNTROWS(t)', /^A table was expected here/],
    ['WEEKDAY(1, 2, 3)', 'WEEKDAY takes at most 2 arguments.'],
    ['NPV(1)', "The function NPV isn't supported by Quintabel's Data Model yet."],
    [`${'('.repeat(100_000)}1`, 'This formula has too many parts inside each other.'],
  ]
  for (const [formula, expected] of cases) {
    const found = result(wb, formula)
    if (expected instanceof RegExp) assert.match(String(found), expected, formula)
    else assert.equal(found, expected, formula.slice(0, 100))
  }
})

test('calculated columns are worked out when they are needed, whatever their order', () => {
  const column = (table: string, name: string, expr: string) => ({ table, name, expr })
  const cols: CalculatedColumn[] = [
    column('Products', 'Share', '[Sold] / SUM(Products[Sold])'),
    column('Products', 'Sold', 'SUMX(RELATEDTABLE(Sales), Sales[Double])'),
    column('Sales', 'Double', '[Amount] * 2'),
    column('Sales', 'Kind', 'RELATED(Products[Kind])'),
    column('Sales', 'A', '[B] + 1'),
    column('Sales', 'B', '[A] + 1'),
    column('Sales', 'Wrong', '[Amount'),
  ]
  const wb = workbook({}, cols)
  const values = (table: string, name: string) => {
    const found = modelFor(wb).table(table)!
    return found.values(found.col(name))
  }
  assert.deepEqual(values('Products', 'Share'), [20 / 120, 100 / 120])
  assert.deepEqual(values('Sales', 'Kind'), ['Pot', 'Jar', 'Jar', null, null])
  assert.deepEqual(values('Sales', 'A'), [null, null, null, null, null])
  assert.equal(cols[5]!.error, 'The column B needs its own values.')
  assert.deepEqual(values('Sales', 'Wrong'), [null, null, null, null, null])
  assert.equal(cols[6]!.error, 'A column or measure name is missing its closing ].')

  // An edit counts at once; tables that didn't change aren't read again.
  const sheet = wb.getSheet('On Sales')!
  wb.setInput(sheet, 1, 3, 100)
  assert.deepEqual(values('Sales', 'Double'), [200, 40, 60, 80, 10])
})

test('what filters through a relationship fails once a column of it is gone, and nothing else does', () => {
  const wb = workbook({ Total: 'SUM(Sales[Amount])' })
  const sheet = wb.getSheet('On Products')!
  wb.deleteCols(sheet, 0, 1)
  const cases: [formula: string, expected: unknown][] = [
    ['[Total]', 105],
    ['CALCULATE([Total], Calendar[Month] = 1)', 30],
    ['CALCULATE(COUNTROWS(Products), Products[Kind] = "Jar")', 1],
    // Each kind would have the total of all.
    ['CALCULATE([Total], Products[Kind] = "Jar")', "The column 'Products[Code]' was not found."],
    ['IFERROR(SUMX(VALUES(Products[Kind]), [Total]), 0)', "The column 'Products[Code]' was not found."],
  ]
  for (const [formula, expected] of cases) assert.equal(result(wb, formula), expected, formula)
})

test('a filter goes round a circle of relationships once', () => {
  const wb = workbook({ Total: 'SUM(Sales[Amount])' })
  const rel = (ft: string, fc: string, tt: string, tc: string) => ({ id: ft + tt, ft, fc, tt, tc })
  wb.model!.rels.push(rel('Products', 'Code', 'Calendar', 'Month'), rel('Calendar', 'Month', 'Sales', 'Product'))
  assert.equal(typeof result(wb, 'CALCULATE([Total], Products[Kind] = "Jar")'), 'number')
})
