// Slicers and timelines as people use them: with the mouse and with keys, over a table and over pivot tables that
// stand on two sheets.
import assert from 'node:assert/strict'
import { test } from 'node:test'
import { dateToSerial } from '../../../engine/core/index.ts'
import type { Pivot, Slicer, Timeline } from '../../../engine/data/pivot/index.ts'
import type { SlicerTarget } from '../../../engine/data/slicers/index.ts'
import { contrast } from '../../../engine/styles/readable.ts'
import { foldOutline, setLevel } from '../../../engine/workbook/outline.ts'
import type { App } from '../../app.ts'
import type { Point } from '../../sheet/grid/index.ts'
import { headlessApp, keptNotices, messagesOf } from '../../testing/headless.ts'
import { notices } from '../../widgets/index.ts'
import { slicerStyles } from './looks.ts'
import { shownSlicer } from './slicer.ts'
import { shownTimeline } from './timeline.ts'

const DAY = dateToSerial(2024, 1, 15)

/** Sales of four regions in four months, a pivot table beside them and one on another sheet. */
function salesApp(): { app: App; pivots: Pivot[]; target: SlicerTarget } {
  const app = headlessApp()
  const { wb, sheet } = app
  const rows = [
    ['Region', 'Date', 'Units'],
    ...['East', 'West', 'North', 'South'].map((name, i) => [name, DAY + 31 * i, 1 << i]),
  ]
  wb.batch(() => {
    for (const [r, row] of rows.entries()) {
      for (const [c, value] of row.entries()) wb.setValue(sheet, r, c, value)
      if (r > 0) wb.setStyle(sheet, r, 1, { numFmt: 'm/d/yyyy' })
    }
    wb.addTable(sheet, { r1: 0, c1: 0, r2: 4, c2: 2 }, { name: 'Sales' })
  })
  const fields = { rows: ['Region'], vals: [{ f: 'Units' }] }
  const near = app.createPivot({ table: 'Sales' }, { r: 0, c: 5 }, { fields })!
  const far = app.createPivot({ table: 'Sales' }, null, { fields })!
  app.activateSheet(sheet)
  return { app, pivots: [near, far], target: { sheet, pivot: near } }
}

const total = (app: App, { id }: Pivot): unknown => {
  const { sheet, pv } = app.findPivot(id)!
  return sheet.getValue(pv.out!.r2, pv.out!.c2)
}
const slicerOf = (app: App): Slicer => app.objList().find(o => o.kind === 'slicer') as Slicer
const timelineOf = (app: App): Timeline => app.objList().find(o => o.kind === 'timeline') as Timeline

const event = (more: Partial<MouseEvent> = {}): MouseEvent =>
  ({ shiftKey: false, ctrlKey: false, metaKey: false, altKey: false, ...more }) as MouseEvent

/** Presses at a point, moves to another one, and lets go. */
function drag(app: App, from: Point, to: Point, more?: Partial<MouseEvent>): void {
  assert.equal(app.objMouseDown(from, event(more)), true)
  const { drag } = app.grid
  if (!drag || !('move' in drag)) return
  if (to !== from) app.objDragMove(drag, to, event(more))
  app.grid.drag = null
  app.objDragUp(drag, event(more))
}
const middle = ({ x, y, w, h }: { x: number; y: number; w: number; h: number }): Point => ({
  x: x + w / 2,
  y: y + h / 2,
})
function click(app: App, at: number, more?: Partial<MouseEvent>): void {
  const point = middle(shownSlicer(app, slicerOf(app)).cells[at]!)
  drag(app, point, point, more)
}

test('a slicer of a table does as the filter menu: it unfolds what it finds and names totals that count the rest', t => {
  const { app } = salesApp()
  const { wb, sheet } = app
  const { said, show } = keptNotices()
  t.mock.method(notices, 'show', show)
  wb.setInput(sheet, 6, 2, '=SUM(C2:C5)')
  for (const r of [1, 2]) setLevel(sheet, 'row', r, 1)
  foldOutline(sheet, 'row', () => true)
  app.insertSlicers({ sheet, table: sheet.tables[0]! }, ['Region'])
  click(app, 0)
  assert.deepEqual([sheet.isRowHidden(1), sheet.isRowHidden(2)], [false, true])
  assert.match(said().at(-1)!, /^C7 also counts the rows that are hidden\./)
})

test('a slicer filters its pivot tables on all sheets with clicks and drags, each one step', () => {
  const { app, pivots, target } = salesApp()
  app.insertSlicers(target, ['Region'])
  const [near, far] = pivots as [Pivot, Pivot]
  slicerOf(app).src.also = [far.id]
  const totals = (): unknown[] => [total(app, near), total(app, far)]
  assert.deepEqual(app.selObjs, [slicerOf(app).id])
  assert.equal(app.objFormatLabel(), 'Slicer')

  // East, North, South, West are 1, 4, 8 and 2.
  click(app, 1)
  assert.deepEqual(totals(), [4, 4])
  click(app, 2, { ctrlKey: true })
  assert.deepEqual(totals(), [12, 12])
  click(app, 0, { shiftKey: true })
  assert.deepEqual(totals(), [13, 13])
  const { cells, clear, multi } = shownSlicer(app, slicerOf(app))
  drag(app, middle(cells[3]!), { x: 0, y: middle(cells[2]!).y })
  assert.deepEqual(totals(), [10, 10])
  drag(app, middle(multi!), middle(multi!))
  click(app, 3)
  assert.deepEqual(totals(), [8, 8])
  click(app, 1)
  assert.deepEqual(totals(), [12, 12])
  drag(app, middle(clear!), middle(clear!))
  assert.deepEqual(totals(), [15, 15])
  const steps = ['Slicer', 'Slicer', 'Slicer', 'Slicer', 'Multi-Select', 'Slicer', 'Slicer', 'Clear Filter']
  assert.deepEqual(
    app.undo.undos.slice(-8).map(({ label }) => label),
    steps,
  )
  app.undo.undo()
  assert.deepEqual(totals(), [12, 12])

  // Without it, everything shows again; undo brings both back.
  app.selectObjs([slicerOf(app).id])
  app.deleteObjs()
  assert.deepEqual(totals(), [15, 15])
  app.undo.undo()
  assert.deepEqual(
    [totals(), slicerOf(app).hiddenItems],
    [
      [12, 12],
      ['East', 'West'],
    ],
  )
})

test('slicers of one field show one choice, on whatever sheet; one that filters nothing here stays as it is', () => {
  const { app, pivots, target } = salesApp()
  app.insertSlicers(target, ['Region'])
  const elsewhere = () => app.wb.sheets.find(sheet => sheet !== app.sheet)!.objects
  elsewhere().push({ ...structuredClone(slicerOf(app)), id: 'twin' })
  click(app, 1)
  const hidden = ['East', 'South', 'West']
  assert.deepEqual([slicerOf(app).hiddenItems, elsewhere()[0]!.hiddenItems], [hidden, hidden])
  app.undo.undo()
  assert.deepEqual(elsewhere()[0]!.hiddenItems, [])
  assert.equal(total(app, pivots[0]!), 15)

  const saved = ['Ilion', 'Argos'].map(label => ({ label, selected: true, has: true }))
  Object.assign(slicerOf(app), { src: { pivot: 'gone', field: 'Town' }, saved })
  const steps = app.undo.undos.length
  click(app, 1)
  assert.deepEqual([app.undo.undos.length, slicerOf(app).hiddenItems], [steps, []])
})

test('a timeline leaves the days of some periods, also when Shift extends them', () => {
  const { app, pivots, target } = salesApp()
  app.insertTimelines(target, ['Date'])
  const at = (k: number): Point => {
    const { x, pw, blocks } = shownTimeline(app, timelineOf(app))
    return { x: x + (k + 0.5) * pw, y: blocks.y + 3 }
  }
  drag(app, at(2), at(2))
  assert.deepEqual(timelineOf(app).sel, { from: dateToSerial(2024, 3, 1), to: dateToSerial(2024, 3, 31) })
  assert.equal(total(app, pivots[0]!), 4)
  drag(app, at(3), at(3), { shiftKey: true })
  assert.equal(total(app, pivots[0]!), 12)
  drag(app, at(1), at(0))
  assert.equal(total(app, pivots[0]!), 3)
  app.slicerClear(app.findObj(timelineOf(app).id)!)
  assert.equal(total(app, pivots[0]!), 15)

  // The report filter of that field tells of it.
  const shown = (): unknown[] => [5, 6].map(c => app.sheet.getValue(0, c))
  app.updatePivot(pivots[0]!, 'Fields', pivot => void (pivot.filters = ['Date']))
  assert.deepEqual(shown(), ['Date', '(All)'])
  drag(app, at(1), at(0))
  assert.deepEqual(shown(), ['Date', '(Multiple Items)'])
})

test('a slicer of a table sets its filter, and brings the filter buttons back for that', () => {
  const { app } = salesApp()
  const { sheet, wb } = app
  const table = wb.getTable('Sales')!.t
  app.insertSlicers({ sheet, table }, ['Region', 'Units'])
  assert.deepEqual(
    app.objList().map(({ name, h }) => [name, h]),
    [
      ['Region', 166],
      ['Units', 166],
    ],
  )
  app.selectCell(1, 1)
  app.toggleTableProp('showFilter')
  click(app, 1)
  assert.deepEqual([...sheet.filteredRows.runs], [1, 3, 4, 5])
  assert.deepEqual(
    [sheet.tables[0]!.criteria, sheet.tables[0]!.showFilter],
    [{ 0: { values: ['North'], blanks: false } }, true],
  )
  app.undo.undo()
  assert.deepEqual([...sheet.filteredRows.runs], [])
})

test('pivot tables are laid out again when the sheet with their slicers goes', async () => {
  const { app, pivots } = salesApp()
  const far = app.findPivot(pivots[1]!.id)!
  app.insertSlicers({ sheet: far.sheet, pivot: far.pv }, ['Region'])
  const board = app.wb.addSheet('Board')
  board.objects = app.sheet.objects
  app.sheet.objects = []
  app.activateSheet(board)
  app.slicerClick(slicerOf(app), 0, false)
  assert.equal(total(app, far.pv), 1)
  await app.deleteSheet(board)
  assert.equal(total(app, far.pv), 15)
  assert.deepEqual(messagesOf(app), [])
})

test('the text of selected buttons can be read in every style', () => {
  const hard = slicerStyles(headlessApp().wb.theme).filter(({ sel, selText }) => contrast(sel, selText) < 4.5)
  assert.deepEqual(hard, [])
})
