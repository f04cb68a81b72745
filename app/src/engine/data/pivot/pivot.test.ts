import assert from 'node:assert/strict'
import { test } from 'node:test'
import type { Workbook } from '../../index.ts'
import { Workbook as NewWorkbook } from '../../index.ts'
import {
  computePivot,
  drillRows,
  type Pivot,
  type PivotLayout,
  type PivotResult,
  pivotOf,
  slicerItems,
  sourceHead,
  timelineDates,
  valCaption,
} from './index.ts'

const SALES = [
  ['Region', 'City', 'Year', 'Product', 'Sales', 'Day'],
  ['East', 'Boston', 2023, 'Tea', 10, '1/5/2023'],
  ['East', 'Boston', 2024, 'Tea', 20, '1/9/2024'],
  ['west', 'Denver', 2023, 'Milk', 5, '2/5/2023'],
  ['West', 'Denver', 2024, 'Tea', 7, '3/5/2024'],
]

function withSales(): { wb: Workbook; pivot: Pivot } {
  const wb = new NewWorkbook()
  const sheet = wb.sheets[0]!
  for (const [r, row] of SALES.entries()) for (const [c, v] of row.entries()) wb.setInput(sheet, r, c, String(v))
  const src = { s: sheet.uid, r1: 0, c1: 0, r2: 4, c2: 5 }
  const vals = [{ f: 'Sales', fn: 'sum' }]
  const pivot = pivotOf({
    id: 'p',
    name: 'P',
    anchor: { r: 0, c: 8 },
    src,
    rows: ['Region', 'City'],
    cols: ['Year'],
    vals,
  })
  return { wb, pivot }
}

/** The cells of a pivot table as lines of text. */
function shown(wb: Workbook, pivot: PivotLayout): string[] {
  const { cells, h } = computePivot(wb, pivot) as PivotResult
  const lines: unknown[][] = Array.from({ length: h }, () => [])
  for (const { r, c, v } of cells) lines[r]![c] = v
  return lines.map(line => Array.from(line, v => v ?? '').join('|'))
}

test('a compact pivot table with a report filter, subtotals and totals', () => {
  const { wb, pivot } = withSales()
  assert.deepEqual(shown(wb, { ...pivot, filters: ['Product'] }), [
    'Product|(All)',
    '',
    'Sum of Sales|Column Labels',
    'Row Labels|2023|2024|Grand Total',
    'East|10|20|30',
    'Boston|10|20|30',
    'west|5|7|12',
    'Denver|5|7|12',
    'Grand Total|15|27|42',
  ])
  const hidden = { ...pivot, filters: ['Product'], hidden: { Product: ['milk'] }, grandCols: false }
  const lines = shown(wb, hidden)
  assert.equal(lines[0], 'Product|Tea')
  assert.equal(lines.at(-1), 'Grand Total|10|27')
})

test('tabular layout, percentages, two values and pivot tables without rows', () => {
  const { wb, pivot } = withSales()
  const share = [{ f: 'Sales', show: 'pctCol' }]
  assert.deepEqual(shown(wb, { ...pivot, cols: [], layout: 'tabular', vals: share, hidden: { Region: ['WEST'] } }), [
    'Region|City|Sum of Sales',
    'East|Boston|1',
    'East Total||1',
    'Grand Total||1',
  ])
  const two = [
    { f: 'Sales', fn: 'average' },
    { f: 'City', fn: 'sum', name: 'Texts' },
  ]
  assert.deepEqual(shown(wb, { ...pivot, rows: [], cols: ['Region', 'Year'], vals: two, grandCols: false }), [
    '|Column Labels',
    '|East||||East Total||west||||west Total',
    '|2023||2024||Average of Sales|Texts|2023||2024||Average of Sales|Texts',
    '|Average of Sales|Texts|Average of Sales|Texts|||Average of Sales|Texts|Average of Sales|Texts||',
    'Values|10|0|20|0|15|0|5|0|7|0|6|0',
  ])
  assert.deepEqual(shown(wb, { ...pivot, rows: [], cols: [] }), ['Sum of Sales', '42'])
  const twice = shown(wb, { ...pivot, rows: [], cols: [], vals: [...pivot.vals, ...share] })
  assert.equal(twice[0], 'Sum of Sales|Sum of Sales2')
  const questions = [{ f: 'Q1' }, { f: 'Q1' }, { f: 'Q12' }]
  assert.deepEqual(
    questions.map(value => valCaption({ src: {}, vals: questions }, value)),
    ['Sum of Q1', 'Sum of Q1 (2)', 'Sum of Q12'],
  )
})

test('fields and items show what they are called in the pivot table', () => {
  const { wb, pivot } = withSales()
  const called = { names: { Region: 'Area' }, labels: { Region: { East: 'E' }, Year: { 2023: 'Then' } } }
  const some = { ...pivot, ...called, filters: ['Region'], hidden: { Region: ['West'] }, rows: ['City'] }
  assert.deepEqual(shown(wb, some).slice(0, 4), [
    'Area|E',
    '',
    'Sum of Sales|Column Labels',
    'Row Labels|Then|2024|Grand Total',
  ])
  assert.deepEqual(shown(wb, { ...pivot, ...called, cols: [], layout: 'tabular' }).slice(0, 3), [
    'Area|City|Sum of Sales',
    'E|Boston|30',
    'E Total||30',
  ])
})

test('a table without its header row gives its column names and all its rows', () => {
  const { wb, pivot } = withSales()
  const table = wb.addTable(wb.sheets[0]!, { r1: 0, c1: 0, r2: 4, c2: 5 }, { name: 'Sales' })
  Object.assign(table, { header: false, r1: 1 })
  assert.deepEqual(shown(wb, { ...pivot, src: { table: 'Sales' }, rows: [], cols: [] }), ['Sum of Sales', '42'])
})

test('dates in groups, slicers, timelines and the records behind a cell', () => {
  const { wb, pivot } = withSales()
  const months = { ...pivot, rows: ['Day'], cols: [], group: { Day: 'months' as const } }
  assert.deepEqual(shown(wb, months), ['Row Labels|Sum of Sales', 'Jan|30', 'Feb|5', 'Mar|7', 'Grand Total|42'])
  assert.deepEqual(timelineDates(wb, pivot, 'Day'), { lo: 44931, hi: 45356 })

  const control = { anchor: { r: 0, c: 0, dx: 0, dy: 0 }, w: 10, h: 10 }
  const slicer = { ...control, id: 's', kind: 'slicer', src: { pivot: 'p', field: 'Product' }, hiddenItems: ['Milk'] }
  const timeline = {
    ...control,
    id: 't',
    kind: 'timeline',
    src: { pivot: 'p', field: 'Day' },
    sel: { from: 45292, to: 45657 },
  }
  wb.sheets[0]!.objects = [{ ...control, id: 'g', kind: 'group', children: [slicer] }, timeline]
  assert.deepEqual(shown(wb, months), ['Row Labels|Sum of Sales', 'Jan|20', 'Mar|7', 'Grand Total|27'])
  assert.deepEqual(
    slicerItems(wb, pivot, 'Product', 's')?.map(({ label, has }) => [label, has]),
    [
      ['Milk', false],
      ['Tea', true],
    ],
  )
  assert.deepEqual(
    drillRows(wb, months, (computePivot(wb, months) as PivotResult).hitAt(1, 1)!)?.rows.map(({ r }) => r),
    [2],
  )
  assert.match((computePivot(wb, { ...pivot, src: { table: 'None' } }) as { error: string }).error, /is gone/)
})

test('fields below months or years are called by these', () => {
  const wb = new NewWorkbook()
  const sheet = wb.sheets[0]!
  for (const [c, heading] of ['Cost', 'Jan 2028', '2029'].entries()) wb.setInput(sheet, 0, c, heading)
  const src = { s: sheet.uid, r1: 0, c1: 0, r2: 4, c2: 2 }
  assert.deepEqual(sourceHead(wb, { src })?.fields, ['Cost', '1/1/2028', '2029'])
})

test('totals of amounts show the cents that only some of the records have', () => {
  const { wb, pivot } = withSales()
  const [sheet] = wb.sheets
  for (const [i, amount] of ['$10', '$20.50', '$5', '$7'].entries()) wb.setInput(sheet!, i + 1, 4, amount)
  const { cells } = computePivot(wb, pivot) as PivotResult
  assert.deepEqual(
    [...new Set(cells.flatMap(({ v, fmt }) => (typeof v === 'number' && fmt ? fmt : [])))],
    ['$#,##0.00'],
  )
})
