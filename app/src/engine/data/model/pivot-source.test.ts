import assert from 'node:assert/strict'
import { test } from 'node:test'
import { writeValues } from '../../edit/blocks/index.ts'
import { Workbook } from '../../index.ts'
import type { CellValue } from '../../types.ts'
import { computePivot, fieldItems, type PivotLayout, pivotOf, slicerItems, summedColumns } from '../pivot/index.ts'
import { addMeasure, addRelationship, addToModel } from './index.ts'

const TABLES: { [name: string]: CellValue[][] } = {
  Sales: [
    ['Year', 'Town', 'Amount'],
    [2023, 'A', 10],
    [2023, 'B', 20],
    [2024, 'A', 40],
    [2024, '?', 80],
  ],
  Towns: [
    ['Town', 'Region'],
    ['A', 'East'],
    ['B', 'West'],
    ['C', 'North'],
  ],
  Years: [['Year'], [2022], [2023], [2024]],
  Notes: [['Text'], ['x']],
}

function workbook(): Workbook {
  const wb = new Workbook()
  for (const [name, rows] of Object.entries(TABLES)) {
    const sheet = wb.addSheet(`On ${name}`)
    const c2 = rows[0]!.length - 1
    writeValues(sheet, { r: 0, c: 0 }, c2 + 1, rows.flat())
    wb.addTable(sheet, { r1: 0, c1: 0, r2: rows.length - 1, c2 }, { name })
    addToModel(wb, name)
  }
  addRelationship(wb, 'Sales', 'Town', 'Towns', 'Town')
  addRelationship(wb, 'Sales', 'Year', 'Years', 'Year')
  const measures = {
    Total: 'SUM(Sales[Amount])',
    Share: 'DIVIDE([Total], CALCULATE([Total], ALLSELECTED(Towns)))',
    Before: 'CALCULATE([Total], FILTER(ALL(Years), Years[Year] = MAX(Years[Year]) - 1))',
    Broken: '[Nothing]',
  }
  for (const [name, expr] of Object.entries(measures)) addMeasure(wb, { name, table: 'Notes', expr, fmt: '0.0' })
  return wb
}

/** The cells row by row, blank ones as '-'. */
function shown(wb: Workbook, fields: Partial<PivotLayout>): string[] {
  const record = pivotOf({ id: 'p', anchor: { r: 0, c: 0 }, src: { model: true }, ...fields })
  const result = computePivot(wb, record)
  assert.ok(!('error' in result))
  const lines: string[][] = Array.from({ length: result.h }, () => Array<string>(result.w).fill('-'))
  for (const { r, c, v } of result.cells) lines[r]![c] = String(v ?? '-')
  return lines.map(line => line.join(' '))
}
const measure = (f: string) => ({ f, measure: true, name: f })

test('a pivot table joins the tables of the model', () => {
  const wb = workbook()
  const region = 'Towns[Region]'
  const year = 'Years[Year]'
  const cases: [fields: Partial<PivotLayout>, lines: string[]][] = [
    // Sales in towns that the other table lacks make a blank row, so the rows add up.
    [
      { rows: [region], vals: [measure('Total'), { f: 'Sales[Amount]', fn: 'max', name: 'Largest' }] },
      ['Row Labels Total Largest', 'East 50 40', 'West 20 20', '(blank) 80 80', 'Grand Total 150 80'],
    ],
    [
      { rows: [region], vals: [measure('Share')], hidden: { [region]: ['(blank)'] } },
      ['Row Labels Share', `East ${50 / 70}`, `West ${20 / 70}`, 'Grand Total 1'],
    ],
    // 2022 had no sales and no year before, 2023 had none the year before.
    [
      { rows: [year], cols: [region], vals: [measure('Before')], grandCols: false },
      ['Before Column Labels -', 'Row Labels East West', '2024 10 20', 'Grand Total 10 20'],
    ],
    [
      { rows: ['Sales[Town]'], vals: [measure('Broken')], grandRows: false },
      ['Row Labels Broken', '? #ERROR', 'A #ERROR', 'B #ERROR'],
    ],
    [{ rows: [region] }, ['Row Labels', 'East', 'North', 'West', '(blank)', 'Grand Total']],
  ]
  for (const [fields, lines] of cases) assert.deepEqual(shown(wb, fields), lines)
})

test('slicers offer all items of their table, and filter what belongs to it', () => {
  const wb = workbook()
  const pivot = pivotOf({ id: 'p', anchor: { r: 0, c: 0 }, src: { model: true }, vals: [measure('Total')] })
  assert.deepEqual(fieldItems(wb, pivot, 'Towns[Region]'), ['East', 'North', 'West', '(blank)'])
  const src = { pivot: 'p', field: 'Towns[Region]' }
  const slicer = {
    id: 's',
    kind: 'slicer',
    anchor: { r: 0, c: 0, dx: 0, dy: 0 },
    src,
    hiddenItems: ['East', '(blank)'],
  }
  wb.sheets[0]!.objects = [slicer]
  assert.deepEqual(
    slicerItems(wb, pivot, 'Towns[Region]', 's')?.map(({ has }) => has),
    [true, false, true, true],
  )
  const result = computePivot(wb, pivot)
  assert.ok(!('error' in result))
  assert.deepEqual(
    result.cells.map(({ v }) => v),
    ['Total', 20],
  )
})

test('tables that nothing joins are told', () => {
  const wb = workbook()
  const record = pivotOf({ anchor: { r: 0, c: 0 }, src: { model: true }, rows: ['Notes[Text]', 'Towns[Region]'] })
  const result = computePivot(wb, record)
  assert.ok(!('error' in result))
  assert.equal(result.warn, 'Relationships between tables may be needed.')
})

test('the values that are summed up are known by their cells', () => {
  const wb = workbook()
  const vals = [{ f: 'Sales[Amount]' }, { f: 'Sales[Town]', fn: 'count' as const }, measure('Total')]
  const columns = summedColumns(wb, pivotOf({ id: 'p', anchor: { r: 0, c: 0 }, src: { model: true }, vals }))
  assert.deepEqual(
    columns.map(({ sheet, c, values, rowOf }) => values.map((value, i) => value === sheet.getValue(rowOf(i), c))),
    [[true, true, true, true]],
  )
})
