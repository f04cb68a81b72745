import assert from 'node:assert/strict'
import { test } from 'node:test'
import { Workbook } from '../../index.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import { EMPTY_STYLE } from '../../workbook/style.ts'
import { tableOverlay } from '../../workbook/table-look.ts'
import { allPivots, type Pivot, pivotOf, planPivot, refreshPivots, writePivot } from './index.ts'

const SALES = [
  ['Region', 'Year', 'Product', 'Sales'],
  ['East', 2023, 'Tea', 10],
  ['West', 2024, 'Milk', 20],
  ['West', 2024, 'Tea', 5],
]

/** A sheet with sales and one with a pivot table at B2. */
function report(fields: Partial<Pivot>): { wb: Workbook; data: Sheet; sheet: Sheet; pivot: Pivot; layOut: () => void } {
  const wb = new Workbook()
  const data = wb.sheets[0]!
  for (const [r, row] of SALES.entries()) for (const [c, v] of row.entries()) wb.setValue(data, r, c, v)
  const sheet = wb.addSheet('Report')
  const src = { s: data.uid, r1: 0, c1: 0, r2: 3, c2: 3 }
  const pivot = pivotOf({
    id: 'p',
    name: 'Sales by region',
    anchor: { r: 1, c: 1 },
    src,
    vals: [{ f: 'Sales' }],
    ...fields,
  })
  sheet.pivots = [pivot]
  const layOut = (): void => {
    wb.batch(() => writePivot(planPivot(sheet, pivot)))
  }
  return { wb, data, sheet, pivot, layOut }
}
const shown = (sheet: Sheet): string[] => {
  const { r1, r2, c1, c2 } = sheet.usedBounds()
  return Array.from({ length: r2 - r1 + 1 }, (_, i) =>
    Array.from({ length: c2 - c1 + 1 }, (_, k) => sheet.getValue(r1 + i, c1 + k) ?? '')
      .join('|')
      .replace(/\|+$/, ''),
  )
}

test('a pivot table is written with its look, and takes its old cells away', () => {
  const { wb, sheet, pivot, layOut } = report({ rows: ['Region'], cols: ['Year'] })
  wb.setInput(sheet, 0, 9, '=SUM(B2:E6)')
  sheet.colStyles.set(2, { numFmt: 'm/d/yyyy' })
  layOut()
  assert.deepEqual(shown(sheet).slice(1), [
    'Sum of Sales|Column Labels',
    'Row Labels|2023|2024|Grand Total',
    'East|10||10',
    'West||25|25',
    'Grand Total|10|25|35',
  ])
  assert.equal(sheet.getValue(0, 9), 4047 + 140)
  const styles = [
    sheet.getCell(2, 4),
    sheet.getCell(3, 1),
    sheet.getCell(3, 2),
    sheet.getCell(4, 2),
    sheet.getCell(5, 3),
  ]
  assert.deepEqual(
    styles.map(cell => cell?.style?.bold ?? (cell?.style === EMPTY_STYLE ? 'plain' : null)),
    [true, null, 'plain', 'plain', true],
  )
  assert.ok(sheet.colWidth(1) > 80)
  assert.deepEqual(pivot.out, { r1: 1, c1: 1, r2: 5, c2: 4 })
  Object.assign(pivot, { cols: [], filters: ['Product'], hidden: { Product: ['milk'] } })
  layOut()
  assert.deepEqual(shown(sheet).slice(1), [
    'Product|Tea',
    '',
    'Row Labels|Sum of Sales',
    'East|10',
    'West|5',
    'Grand Total|15',
  ])
})

test('what stands in the way of a pivot table is found before anything is written', () => {
  const { wb, sheet, pivot, layOut } = report({ rows: ['Region'], cols: ['Year'], filters: ['Product'] })
  const problem = (): string | undefined => planPivot(sheet, pivot).problem?.kind
  wb.setInput(sheet, 1, 3, 'A title beside the filters')
  assert.equal(problem(), undefined)
  layOut()
  assert.equal(sheet.getValue(1, 3), 'A title beside the filters')
  pivot.filters = []
  assert.equal(problem(), 'data')
  wb.setInput(sheet, 1, 3, '')
  wb.addTable(sheet, { r1: 9, c1: 1, r2: 10, c2: 1 })
  assert.equal(problem(), undefined)
  pivot.rows = ['Region', 'Product', 'Year']
  assert.equal(problem(), 'table')
  Object.assign(pivot, { rows: [], anchor: { r: 1, c: 16_382 } })
  assert.equal(problem(), 'edge')
})

test('one with more cells than a window has room for stays as it was', () => {
  const wb = new Workbook()
  const sheet = wb.sheets[0]!
  wb.batch(() => {
    for (let r = 0; r <= 4500; r++) for (const c of [0, 1]) wb.setValue(sheet, r, c, r === 0 ? `F${c}` : r)
  })
  const src = { s: sheet.uid, r1: 0, c1: 0, r2: 4500, c2: 1 }
  const plan = (fields: object): string | undefined =>
    planPivot(sheet, pivotOf({ id: 'p', name: 'P', anchor: { r: 0, c: 3 }, src, ...fields })).problem?.what
  assert.equal(plan({ rows: ['F0'] }), undefined)
  assert.equal(plan({ rows: ['F0'], cols: ['F1'] }), 'what a sheet can hold')
})

test('without fields it shows its name and what to do, and without a source what is wrong', () => {
  const { sheet, pivot, layOut } = report({ vals: [] })
  layOut()
  assert.deepEqual(shown(sheet).slice(0, 3), [
    'Sales by region',
    '',
    'To build a report, choose fields from the PivotTable Fields list',
  ])
  assert.deepEqual(pivot.out, { r1: 1, c1: 1, r2: 18, c2: 3 })
  pivot.src = { table: 'Gone' }
  layOut()
  assert.match(shown(sheet)[2]!, /source data is gone/)
})

test('a pivot table over another one sees what that shows now', () => {
  const { wb, data, sheet, pivot, layOut } = report({ rows: ['Region'] })
  layOut()
  const second = pivotOf({
    ...pivot,
    id: 'q',
    anchor: { r: 1, c: 5 },
    src: { s: sheet.uid, r1: 1, c1: 1, r2: 3, c2: 2 },
  })
  Object.assign(second, { rows: ['Row Labels'], vals: [{ f: 'Sum of Sales' }], out: null })
  sheet.pivots.push(second)
  wb.batch(() => {
    wb.setInput(data, 1, 3, 100)
    for (const each of sheet.pivots) writePivot(planPivot(sheet, each))
  })
  assert.deepEqual([sheet.getValue(2, 2), sheet.getValue(2, 6)], [100, 100])
})

test('a refresh goes on until pivot tables show what formulas read from others', () => {
  const { wb, data, sheet } = report({ rows: ['Region'] })
  const totals = wb.addSheet('Totals', 0)
  for (const [r, texts] of [
    ['Region', 'Share'],
    ['=Report!B3', '=Report!C3/10'],
    ['=Report!B4', '=Report!C4/10'],
  ].entries())
    for (const [c, text] of texts.entries()) wb.setInput(totals, r, c, text)
  const src = { s: totals.uid, r1: 0, c1: 0, r2: 2, c2: 1 }
  totals.pivots = [pivotOf({ id: 'q', name: 'Q', anchor: { r: 0, c: 3 }, src, vals: [{ f: 'Share' }] })]
  const refresh = (): void => wb.batch(() => void refreshPivots(allPivots(wb)))
  refresh()
  wb.setValue(data, 1, 3, 110)
  refresh()
  assert.deepEqual([totals.getValue(1, 3), sheet.getValue(2, 2)], [13.5, 110])
})

test('a report filter tells what a slicer of its field leaves', () => {
  const { sheet, pivot, layOut } = report({ filters: ['Product'] })
  const slicer = {
    id: 's',
    kind: 'slicer',
    anchor: { r: 0, c: 9, dx: 0, dy: 0 },
    src: { pivot: 'p', field: 'Product' },
  }
  sheet.objects = [{ ...slicer, hiddenItems: ['Milk'] }]
  layOut()
  assert.equal(sheet.getValue(pivot.anchor.r, pivot.anchor.c + 1), 'Tea')
})

test('columns get wider for longer texts, and otherwise keep the width that they were given', () => {
  const { wb, data, sheet, pivot, layOut } = report({ vals: [] })
  const width = () => sheet.colWidths.get(1)!
  layOut()
  const box = width()
  Object.assign(pivot, { rows: ['Region'], vals: [{ f: 'Sales' }] })
  wb.setValue(data, 1, 0, 'The eastern districts')
  layOut()
  const widened = width()
  assert.ok(widened > box)
  assert.equal(sheet.colWidths.get(3), undefined, 'the box of a table without fields needed more')
  const heading = () => sheet.getStyle(1, 2).hAlign
  assert.equal(heading(), 'right')
  sheet.colWidths.set(1, 90)
  sheet.colWidths.set(2, 60)
  layOut()
  assert.deepEqual([width(), heading()], [90, 'left'], 'people read the beginning of a heading that is cut')
  wb.setValue(data, 1, 0, 'The eastern districts, all')
  layOut()
  assert.ok(width() > widened)
})

test('numbers that come below a longer heading get the width that they need', () => {
  const { wb, data, sheet, pivot, layOut } = report({ rows: ['Region'], cols: ['Year'], vals: [] })
  layOut()
  wb.setValue(data, 1, 3, 1_234_567)
  Object.assign(pivot, { vals: [{ f: 'Sales', fmt: '#,##0.00' }] })
  layOut()
  assert.equal(sheet.getValue(5, 2), 1_234_567)
  assert.ok(sheet.colWidth(2) > '1,234,567.00'.length * 7, 'it would show as ####')
})

test('a style colours the whole table as it does any other, unless a file has only its headings so', () => {
  const { sheet, pivot, layOut } = report({ rows: ['Region'], cols: ['Year'], style: 'TableStyleMedium10' })
  const fills = (): unknown[] => [1, 2, 3, 4, 5].map(r => sheet.getStyle(r, 3).fill)
  layOut()
  const table = { ...sheet.pivots[0]!.out!, r1: 2, header: true, totals: true, style: pivot.style!, bandRows: true }
  const like = { ...table, bandCols: false, firstCol: false, lastCol: false }
  const [header, ...others] = [2, 3, 4, 5].map(r => tableOverlay(like, r, 3)?.fill)
  assert.deepEqual(fills(), [header, header, ...others])
  assert.equal(new Set(fills()).size, 3)
  pivot.headsOnly = true
  layOut()
  assert.deepEqual(fills(), [header, header, undefined, undefined, header])
})
