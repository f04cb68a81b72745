import assert from 'node:assert/strict'
import { test } from 'node:test'
import { dateToSerial } from '../../core/index.ts'
import { chartAbs } from '../../drawing/pixel-places.ts'
import { placeBeside } from '../../drawing/placing.ts'
import { boxesOverlap } from '../../drawing/shape/boxes.ts'
import { writeValues } from '../../edit/blocks/index.ts'
import { refilter } from '../../edit/filter/refilter.ts'
import { Workbook } from '../../index.ts'
import type { CellValue } from '../../types.ts'
import { newPivot, type Slicer, type TimelineLevel } from '../pivot/index.ts'
import {
  addControls,
  afterClick,
  afterDrag,
  criterionFor,
  daysText,
  periodsFor,
  slicerModel,
  uniqueName,
} from './index.ts'

const SALES: CellValue[][] = [
  ['Region', 'Product', 'Units'],
  ['West', 'Tea', 10],
  ['East', 'Tea', 9],
  ['east', 'Coffee', 10],
  [null, 'Milk', '10'],
  ['East', 'Coffee', true],
]

function salesBook() {
  const wb = new Workbook()
  const sheet = wb.sheets[0]!
  writeValues(sheet, { r: 0, c: 0 }, 3, SALES.flat())
  const table = wb.addTable(sheet, { r1: 0, c1: 0, r2: SALES.length - 1, c2: 2 }, { name: 'Sales' })
  const slicer = (col: string, more: Partial<Slicer> = {}): Slicer => ({
    ...{ id: col, kind: 'slicer', src: { table: 'sales', col: col.toLowerCase() }, w: 1, h: 1 },
    ...{ anchor: { r: 0, c: 0, dx: 0, dy: 0 }, ...more },
  })
  return { wb, sheet, table, slicer }
}

/** Its buttons: selected ones in brackets, those without data with a minus. */
const shown = (wb: Workbook, slicer: Slicer): string =>
  slicerModel(wb, slicer)
    .items.map(({ label, has, selected }) => (selected ? `[${label}]` : label) + (has ? '' : '-'))
    .join(' ')

test('slicers of a table list what its cells show, and what the other columns leave', () => {
  const { wb, sheet, table, slicer } = salesBook()
  const [region, product] = [slicer('Region'), slicer('Product')]
  assert.equal(shown(wb, region), '[East] [east] [West] [(blank)]')
  assert.equal(shown(wb, slicer('Units')), '[9] [10] [TRUE]')

  const model = slicerModel(wb, region)
  table.criteria[0] = criterionFor(model, afterDrag(model, 3, 1, false)!)
  assert.deepEqual(table.criteria[0], { values: ['east', 'West'], blanks: true })
  refilter(sheet)
  assert.deepEqual([...sheet.filteredRows.runs], [2, 3, 5, 6])
  table.criteria[0] = criterionFor(model, afterClick(model, 2, false)!)
  assert.equal(shown(wb, region), 'East east [West] (blank)')
  assert.equal(shown(wb, product), '[Tea] [Coffee]- [Milk]-')
  assert.equal(shown(wb, { ...product, sort: 'desc' }), '[Tea] [Milk]- [Coffee]-')
  assert.equal(shown(wb, { ...product, noDataLast: false }), '[Coffee]- [Milk]- [Tea]')
  assert.equal(shown(wb, { ...product, hideNoData: true }), '[Tea]')

  // What is typed and how it is formatted shows at once.
  wb.setInput(sheet, 2, 0, 'North')
  wb.setStyle(sheet, 1, 2, { numFmt: '0.0' })
  assert.equal(shown(wb, region), 'east East North [West] (blank)')
  assert.equal(shown(wb, slicer('Units')), '[10.0] [9]- [10]- [TRUE]-')
  table.criteria = { 2: { top: { n: 1 } } }
  assert.equal(shown(wb, region), '[east] [West] [East]- [North]- [(blank)]-')
  assert.match(slicerModel(wb, slicer('Price')).error!, /column this slicer used is gone/)
})

test('slicers of a pivot table call its items as it does', () => {
  const { wb, sheet, slicer } = salesBook()
  const labels = { Product: { Tea: 'Hot drinks' } }
  const pivot = newPivot(wb, { table: 'Sales' }, { r: 9, c: 9 }, { rows: ['Product'], labels })
  sheet.pivots = [pivot]
  const { items } = slicerModel(wb, slicer('Product', { src: { pivot: pivot.id, field: 'Product' } }))
  assert.deepEqual(
    items.map(({ label, name }) => name ?? label),
    ['Coffee', 'Milk', 'Hot drinks'],
  )
})

test('clicks and drags select as people expect', () => {
  const { wb, table, slicer } = salesBook()
  const region = slicer('Region')
  const now = () => slicerModel(wb, region)
  assert.deepEqual(afterClick(now(), 2, false), ['West'])
  assert.deepEqual(afterClick(now(), 2, true), ['East', 'east', '(blank)'])
  assert.equal(afterClick(now(), 9, false), undefined)
  assert.equal(afterDrag(now(), 0, 3, false), null)
  table.criteria[0] = { values: ['West'] }
  // Taking the last one away, like selecting all, is no filter.
  assert.equal(afterClick(now(), 2, true), null)
  assert.deepEqual(afterDrag(now(), 1, 0, true), ['East', 'east', 'West'])
})

test('timelines count whole years, quarters, months and days', () => {
  const [lo, hi] = [dateToSerial(2023, 11, 15), dateToSerial(2024, 2, 2)]
  const texts = (level: TimelineLevel) =>
    periodsFor(lo, hi, level)
      .slice()
      .map(({ label, top }) => label + (top && `/${top}`))
  assert.deepEqual(texts('months'), ['NOV/2023', 'DEC', 'JAN/2024', 'FEB'])
  assert.deepEqual(texts('quarters'), ['Q4/2023', 'Q1/2024'])
  assert.deepEqual(texts('years'), ['2023', '2024'])
  assert.deepEqual(texts('days').slice(15, 17), ['30', '1/Dec 2023'])
  assert.deepEqual(
    periodsFor(lo, hi, 'quarters')
      .slice()
      .map(({ to }) => to),
    [dateToSerial(2023, 12, 31), dateToSerial(2024, 3, 31)],
  )
  // Numbers that are no dates of the calendar must not make endless lists.
  const every = periodsFor(1, 1e12, 'days')
  assert.deepEqual(
    [every.length, every.at(45_657), every.at(-1)],
    [2_958_465, { from: 45_658, to: 45_658, label: '1', top: 'Jan 2025' }, undefined],
  )
  assert.equal(periodsFor(1, 1e12, 'years').length, 8100)

  const days = { from: dateToSerial(2023, 11, 1), to: dateToSerial(2024, 2, 29) }
  const march = { from: dateToSerial(2024, 1, 1), to: dateToSerial(2024, 3, 31) }
  assert.deepEqual(
    (['years', 'quarters', 'months', 'days'] as const).map(level => [daysText(days, level), daysText(march, level)]),
    [
      ['2023 - 2024', '2024'],
      ['Q4 2023 - Q1 2024', 'Q1 2024'],
      ['Nov 2023 - Feb 2024', 'Jan - Mar 2024'],
      ['11/1/2023 - 2/29/2024', '1/1/2024 - 3/31/2024'],
    ],
  )
})

test('a new slicer has a name that nothing in the workbook has', () => {
  const { wb, sheet, slicer } = salesBook()
  const group = {
    id: 'g',
    kind: 'group',
    anchor: { r: 0, c: 0, dx: 0, dy: 0 },
    children: [{ ...slicer('x'), name: 'region' }],
  }
  sheet.objects = [group, { ...slicer('y'), name: 'Region 1' }]
  assert.equal(uniqueName(wb, 'Region'), 'Region 2')
})

test('new slicers lie beside what they filter, over no cells and not over each other', () => {
  const { sheet, table } = salesBook()
  // A list of its own beside the table.
  const numbers = Array.from({ length: 30 }, (_, i) => i)
  writeValues(sheet, { r: 0, c: table.c2 + 2 }, 1, numbers)
  const around = { sight: { x: 0, y: 0, w: 1300, h: 600 }, page: { w: 2000, h: 2000 } }
  const added = addControls('slicer', sheet, { sheet, table }, ['Region', 'Product', 'Units'], (cells, w, h) =>
    placeBeside(sheet, cells, w, h, around),
  )
  const boxes = [
    ...added.map(o => chartAbs(sheet, o)),
    { x: 0, y: 0, w: (table.c2 + 1) * 64, h: 120 },
    { x: (table.c2 + 2) * 64, y: 0, w: 64, h: 600 },
  ]
  assert.equal(boxes.length, 5)
  for (const [i, box] of boxes.entries()) {
    assert.ok(!boxes.slice(i + 1).some(other => boxesOverlap(box, other)), `${i}`)
    assert.ok(box.x + box.w <= 1300 && box.y + box.h <= 600, `${i} is in sight`)
  }
})
