import assert from 'node:assert/strict'
import { test } from 'node:test'
import { heightBefore } from '../../../engine/drawing/pixel-places.ts'
import { Sheet, Workbook } from '../../../engine/index.ts'
import { RowSet } from '../../../engine/workbook/row-set.ts'
import { nextShownRow, previousShownRow } from '../../../engine/workbook/shown.ts'
import { headlessApp } from '../../testing/headless.ts'
import { Grid } from './index.ts'
import { type GridLayout, layOut } from './layout.ts'

const surface = { W: 700, H: 500, labelWidth: (text: string) => text.length * 6 }
const newSheet = (change: Partial<Sheet> = {}): Sheet => Object.assign(new Sheet(new Workbook(), 'Sheet1'), change)
const lay = (change: Partial<Sheet> = {}): GridLayout => layOut(newSheet(change), surface)

/** A grid without a page that shows a sheet. */
function gridOf(change: Partial<Sheet>): Grid {
  const app = headlessApp()
  Object.assign(app.sheet, change)
  const grid: Grid = Object.create(Grid.prototype)
  const canvas = { clientWidth: surface.W, clientHeight: surface.H }
  Object.assign(grid, { app, canvas, painter: { width: surface.labelWidth }, layout: null, pane: null })
  grid.computeLayout()
  return grid
}

test('headers and outline bands grow with the zoom, the labels and the levels', () => {
  const cases: [change: Partial<Sheet>, hdrW: number, hdrH: number, olW: number, olH: number][] = [
    [{}, 28, 20, 0, 0],
    [{ zoom: 50 }, 19, 10, 0, 0],
    [{ zoom: 400 }, 112, 80, 0, 0],
    [{ view: { top: 999_990, left: 0 } }, 56, 20, 0, 0],
    [{ showHeadings: false }, 0, 0, 0, 0],
    [{ rowLevels: new Map([[4, 2]]) }, 74, 20, 46, 0],
    [{ colLevels: new Map([[4, 1]]), zoom: 200 }, 56, 100, 0, 60],
  ]
  for (const [change, ...expected] of cases) {
    const { hdrW, hdrH, olW, olH } = lay(change)
    assert.deepEqual([hdrW, hdrH, olW, olH], expected)
  }
})

test('frozen and split sheets fall into panes', () => {
  const split = { h: 100, w: 0, top: 5, left: 0 }
  const cases: [change: Partial<Sheet>, panes: string[]][] = [
    [{}, ['A1 28,20 672x480']],
    [
      { freeze: { rows: 3, cols: 2 }, view: { top: 0, left: 9 } },
      ['A1 28,20 128x60', 'J1 156,20 544x60', 'A4 28,80 128x420', 'J4 156,80 544x420'],
    ],
    [{ split }, ['A6 28,20 672x106', 'A1 28,126 672x374']],
    [
      { split: { ...split, w: 200, left: 3 } },
      ['D6 28,20 206x106', 'A6 234,20 466x106', 'D1 28,126 206x374', 'A1 234,126 466x374'],
    ],
    [{ split: { ...split, h: 468 } }, ['A1 28,20 672x480']],
    [{ split, freeze: { rows: 1, cols: 0 } }, ['A1 28,20 672x20', 'A2 28,40 672x460']],
  ]
  for (const [change, expected] of cases) {
    const panes = lay(change).panes.map(
      ({ r0, c0, x, y, w, h }) => `${String.fromCharCode(65 + c0)}${r0 + 1} ${x},${y} ${w}x${h}`,
    )
    assert.deepEqual(panes, expected)
  }
})

test('the layout lists what reaches the canvas, and of many hidden or frozen lines only some', () => {
  const { rows, cols } = lay({ hiddenRows: new RowSet([1, 2]) })
  assert.deepEqual([rows.length, rows[0]!.y, rows[2], cols.length], [26, 20, { r: 2, y: 40, h: 0 }, 11])

  const filtered = lay({ filteredRows: new RowSet().add(10, 900_009) })
  assert.ok(filtered.rows.length < 100)
  assert.equal(filtered.rowMap.get(900_010)!.y, 20 + 10 * 20)
  assert.equal(filtered.rowMap.get(900_009)!.h, 0)

  const hiddenCols = new Set(Array.from({ length: 16_380 }, (_, i) => i + 4))
  assert.ok(lay({ hiddenCols }).cols.length < 50)
  assert.ok(lay({ freeze: { rows: 900_000, cols: 0 } }).rows.length < 1000)
})

test('rows beyond hidden ones are found from both sides', () => {
  const sheet = newSheet({ hiddenRows: new RowSet().add(10, 5009), filteredRows: new RowSet([5010]) })
  assert.deepEqual([nextShownRow(sheet, 9), nextShownRow(sheet, 10), nextShownRow(sheet, 12)], [9, 5011, 5011])
  assert.deepEqual([previousShownRow(sheet, 5011), previousShownRow(sheet, 5010)], [5011, 9])
  sheet.hiddenRows.delete(11)
  assert.equal(nextShownRow(sheet, 10), 11)
})

test('heights are summed with every exception', () => {
  const few: Partial<Sheet> = {
    rowHeights: new Map([
      [2, 50],
      [4, 10],
    ]),
    hiddenRows: new RowSet([4, 6]),
  }
  const many = {
    ...few,
    rowHeights: new Map([...few.rowHeights!, ...Array.from({ length: 5000 }, (_, i) => [i + 100, 30] as const)]),
  }
  for (const change of [few, many]) {
    const sheet = newSheet(change)
    assert.deepEqual(
      [0, 2, 3, 5, 7, 100].map(r => heightBefore(sheet, r)),
      [0, 40, 90, 110, 130, 1990],
    )
  }
  assert.equal(heightBefore(newSheet(many), 1_000_000), 20_000_000 - 10 + 5000 * 10)
})

test('cells have a place on the canvas, also when they do not show', () => {
  const sheet = { hiddenCols: new Set([2]), colWidths: new Map([[1, 100]]), view: { top: 50, left: 3 } }
  const grid = gridOf(sheet)
  assert.deepEqual(
    [3, 2, 1, 0, 4].map(c => grid.xOf(c)),
    [28, 28, -72, -136, 92],
  )
  assert.deepEqual(grid.rectOf(50, 3, 51, 4), { x: 28, y: 20, w: 128, h: 40 })
  assert.ok(grid.xOf(16_383) > surface.W + 5000)
  assert.ok(grid.yOf(1_000_000) > surface.H + 5000)
  const far = gridOf({ view: { top: 1_000_000, left: 0 } })
  assert.ok(far.yOf(0) < -5000)
  const anchor = { r: 49, c: 3, dx: 5, dy: 4 }
  assert.deepEqual(grid.chartRect({ anchor, w: 300, h: 200 }), { x: 33, y: 4, w: 300, h: 200 })

  const frozen = gridOf({ freeze: { rows: 0, cols: 2 }, view: { top: 0, left: 9 } })
  assert.deepEqual(
    [0, 1, 2, 9].map(c => frozen.xOf(c)),
    [28, 92, 156 - 7 * 64, 156],
  )
})

test('a row that shows in two panes has a place in each', () => {
  const grid = gridOf({ split: { h: 100, w: 0, top: 0, left: 0 }, view: { top: 2, left: 0 } })
  const [top, main] = grid.layout!.panes
  assert.equal(grid.yOf(3), 146)
  assert.equal(
    grid.withPane(top!, () => grid.yOf(3)),
    80,
  )
  assert.equal(
    grid.withPane(main!, () => grid.yOf(0)),
    86,
  )
  assert.throws(() => grid.withPane(top!, () => assert.fail()))
  assert.equal(grid.pane, null)
  assert.deepEqual([grid.paneAt(30, 119), grid.paneAt(30, 126), grid.paneAt(5, 126)], [top, main, null])
  assert.equal(gridOf({}).paneAt(100, 100), null)
})
