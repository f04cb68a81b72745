import assert from 'node:assert/strict'
import { test } from 'node:test'
import type { Pivot } from '../../../engine/data/pivot/index.ts'
import type { App } from '../../app.ts'
import { headlessApp } from '../../testing/headless.ts'
import { appWithRows } from '../../testing/sheet-fixture.ts'

const SALES = [
  ['Day', 'Region', 'Sales'],
  [45_000, 'East', 10],
  [45_040, 'West', 20],
  [45_400, 'West', 'none'],
]

/** An app with an empty pivot table of sales on three days. */
function withPivot(): { app: App; pivot: Pivot } {
  const app = headlessApp()
  for (const [r, row] of SALES.entries()) for (const [c, v] of row.entries()) app.wb.setValue(app.sheet, r, c, v)
  for (const r of [1, 2, 3]) app.wb.setStyle(app.sheet, r, 0, { numFmt: 'm/d/yyyy' })
  return { app, pivot: app.createPivot(app.parsePivotSource('$A$1:$C$4')!)! }
}
/** The areas as a text: filters, columns, rows and values. */
const areas = ({ filters, cols, rows, vals }: Pivot): string =>
  [filters, cols, rows, vals.map(({ f, fn }) => `${fn} ${f}`)].map(String).join(' | ')

test('a ticked field goes where it is of use, and leaves every area when it is unticked', () => {
  const { app, pivot } = withPivot()
  for (const field of ['Day', 'Region', 'Sales']) app.togglePivotField(pivot, field, true)
  assert.deepEqual([areas(pivot), pivot.group], [' |  | Day,Region | sum Sales', { Day: 'months' }])
  app.movePivotField(pivot, 'Region', null, 'vals')
  assert.equal(areas(pivot), ' |  | Day,Region | sum Sales,count Region')
  app.togglePivotField(pivot, 'Region', false)
  assert.equal(areas(pivot), ' |  | Day | sum Sales')
})

test('a heading with brackets is called as it is written', () => {
  const app = appWithRows('Item [EN]|Cost [USD]|Price [USD]', 'Tea|2|3', 'Milk|4|6')
  const pivot = app.createPivot(app.parsePivotSource('$A$1:$C$3')!, null, { fields: { filters: ['Item [EN]'] } })!
  for (const field of ['Cost [USD]', 'Price [USD]']) app.togglePivotField(pivot, field, true)
  const shown = [app.sheet.getValue(2, 0), app.sheet.getValue(4, 0), app.sheet.getValue(4, 1)]
  assert.deepEqual(shown, ['Item [EN]', 'Sum of Cost [USD]', 'Sum of Price [USD]'])
})

test('a dragged field lands at the end of an area; values keep their settings among themselves', () => {
  const { app, pivot } = withPivot()
  app.updatePivot(pivot, 'Add Field', changed => {
    changed.rows = ['Region', 'Day']
    changed.vals = [
      { f: 'Sales', fn: 'max', name: 'Best' },
      { f: 'Day', fn: 'count' },
    ]
  })
  app.movePivotField(pivot, 'Region', 'rows', 'rows')
  app.movePivotField(pivot, 'Sales', 'vals', 'vals', 0)
  assert.deepEqual([areas(pivot), pivot.vals[1]?.name], [' |  | Day,Region | count Day,max Sales', 'Best'])
  app.movePivotField(pivot, 'Sales', 'vals', 'cols', 1)
  app.movePivotField(pivot, 'Region', 'rows', 'filters')
  assert.equal(areas(pivot), 'Region | Sales | Day | count Day')
})

test('dates stay single when they were set so, unless the field is ticked again', () => {
  const { app, pivot } = withPivot()
  app.togglePivotField(pivot, 'Day', true)
  app.updatePivot(pivot, 'Group', changed => {
    changed.group = { Day: null }
    changed.hidden = { Day: ['2/8/2024'] }
  })
  app.movePivotField(pivot, 'Day', 'rows', 'cols')
  assert.equal(pivot.group?.['Day'], null)
  app.togglePivotField(pivot, 'Day', false)
  app.togglePivotField(pivot, 'Day', true)
  assert.deepEqual([pivot.group, pivot.hidden], [{ Day: 'months' }, {}])
})
