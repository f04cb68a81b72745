import assert from 'node:assert/strict'
import { test } from 'node:test'
import { Sheet, Workbook } from '../../../engine/index.ts'
import { RowSet } from '../../../engine/workbook/row-set.ts'
import { headlessApp } from '../../testing/headless.ts'
import { fillTarget, moveTarget } from './drags.ts'
import { hitLayout } from './hit.ts'
import { Grid } from './index.ts'
import { layOut } from './layout.ts'

const surface = { W: 700, H: 500, labelWidth: (text: string) => text.length * 6 }

/** A sheet of 64 × 20 pixel cells behind headers of 28 × 20. */
const newSheet = (change: Partial<Sheet> = {}): Sheet => Object.assign(new Sheet(new Workbook(), 'Sheet1'), change)

test('a point falls on a header, its edge, an outline button or a cell', () => {
  const cases: [change: Partial<Sheet>, x: number, y: number, expected: object][] = [
    [{}, 28 + 64, 20, { area: 'cell', r: 0, c: 1 }],
    [{}, 10, 10, { area: 'corner', r: -1, c: -1 }],
    [{}, 28 + 30, 10, { area: 'colHeader', r: -1, c: 0 }],
    [{}, 28 + 67, 10, { area: 'colHeader', r: -1, c: 1, resizeCol: 0 }],
    [{}, 28 + 68, 10, { area: 'colHeader', r: -1, c: 1 }],
    [{ zoom: 200 }, 56 + 134, 10, { area: 'colHeader', r: -1, c: 1, resizeCol: 0 }],
    [{}, 10, 42, { area: 'rowHeader', r: 1, c: -1, resizeRow: 0 }],
    [{ hiddenCols: new Set([1]) }, 28 + 64, 10, { area: 'colHeader', r: -1, c: 2, resizeCol: 0 }],
    [{ rowLevels: new Map([[2, 1]]) }, 20, 10, { area: 'outlineLevel', r: -1, c: -1, axis: 'row', level: 2 }],
    [{ rowLevels: new Map([[2, 1]]) }, 5, 65, { area: 'outlineRow', r: 2, c: -1, level: 1 }],
    [{ freeze: { rows: 2, cols: 0 }, view: { top: 50, left: 0 } }, 40, 65, { area: 'cell', r: 50, c: 0 }],
    [{ split: { h: 50, w: 0, top: 7, left: 0 } }, 40, 69, { area: 'cell', r: 9, c: 0 }],
    [{ split: { h: 50, w: 0, top: 7, left: 0 } }, 40, 77, { area: 'cell', r: 0, c: 0 }],
    // Column B of the left pane would end here, under column A of the right one.
    [{ split: { h: 0, w: 100, top: 0, left: 0 } }, 28 + 128, 10, { area: 'colHeader', r: -1, c: 0 }],
  ]
  for (const [change, x, y, expected] of cases) {
    assert.deepEqual(hitLayout(layOut(newSheet(change), surface), x, y), expected)
  }
})

/** A grid of the size above, without a page. */
function gridOf(change: Partial<Sheet>): Grid {
  const app = headlessApp()
  Object.assign(app.sheet, change)
  const grid: Grid = Object.create(Grid.prototype)
  const canvas = { clientWidth: surface.W, clientHeight: surface.H }
  Object.assign(grid, { app, canvas, painter: { width: surface.labelWidth }, layout: null, invalidate() {} })
  return grid
}

test('scrolling steps over hidden rows and stays on the sheet', () => {
  const hidden = { hiddenRows: new RowSet([12, 13, 14, 15]) }
  const cases: [change: Partial<Sheet>, scroll: (grid: Grid) => void, top: number, left: number][] = [
    [{ ...hidden, view: { top: 11, left: 0 } }, grid => grid.step('row', 1), 16, 0],
    [{ ...hidden, view: { top: 16, left: 0 } }, grid => grid.step('row', -2), 10, 0],
    [{ ...hidden }, grid => grid.setTop(13), 16, 0],
    [{ freeze: { rows: 3, cols: 1 } }, grid => grid.step('row', -5), 3, 1],
    [{}, grid => grid.setTop(2e6), 1_048_575, 0],
    [{}, grid => grid.setLeft(2e6), 0, 16_383],
    // 24 rows and 10 columns fit wholly.
    [{}, grid => grid.scrollIntoView(24, 10), 1, 1],
    [{}, grid => grid.scrollIntoView(23, 9), 0, 0],
    [{ view: { top: 50, left: 5 } }, grid => grid.scrollIntoView(20, 2), 20, 2],
    [{ freeze: { rows: 2, cols: 0 }, view: { top: 50, left: 0 } }, grid => grid.scrollIntoView(1, 0), 50, 0],
    [{ rowHeights: new Map([[30, 900]]) }, grid => grid.scrollIntoView(30, 0), 30, 0],
  ]
  for (const [i, [change, scroll, top, left]] of cases.entries()) {
    const grid = gridOf(change)
    grid.computeLayout()
    scroll(grid)
    assert.deepEqual(grid.view, { top, left }, `case ${i}`)
  }
})

test('a page through a filtered list is as long as the window shows', () => {
  const grid = gridOf({ filteredRows: new RowSet(Array.from({ length: 900 }, (_, i) => i + 5)) })
  grid.computeLayout()
  grid.ext = grid.scrollExtent()
  // Rows 1 to 5 and 906 to 924 show: one of them stays in sight.
  assert.equal(grid.scrollPage('row', 1), 23)
  assert.equal(grid.view.top, 923)
})

test('a row that is higher than the window is scrolled through, and read from its end when one comes back', () => {
  const grid = gridOf({ rowHeights: new Map([[1, 1000]]), view: { top: 0, left: 0 } })
  const seen = (scroll: () => unknown): unknown[] => {
    grid.computeLayout()
    scroll()
    const { rows } = grid.computeLayout()
    return [grid.view.top, rows[0]!.y - 20]
  }
  assert.deepEqual(
    seen(() => grid.step('row', 1)),
    [1, 0],
  )
  assert.deepEqual(
    seen(() => grid.step('row', 3)),
    [1, -60],
  )
  // 480 pixels show: a page leaves a part of the last one, and the last page ends with the row.
  assert.deepEqual(
    seen(() => assert.equal(grid.scrollPage('row', 1), 0)),
    [1, -520],
  )
  assert.deepEqual(
    seen(() => assert.notEqual(grid.scrollPage('row', 1), 0)),
    [21, 0],
  )
  // Back again nothing is passed.
  assert.deepEqual(
    [1, 2, 3].map(() => seen(() => grid.scrollPage('row', -1))),
    [
      [2, 0],
      [1, -520],
      [1, -60],
    ],
  )
  assert.deepEqual(
    seen(() => {
      grid.setTop(2)
      grid.computeLayout()
      grid.step('row', -1)
    }),
    [1, -980],
  )
  assert.deepEqual(
    seen(() => grid.setTop(1)),
    [1, 0],
  )
  assert.equal(grid.yOf(2), 1020)
})

test('frozen rows leave room to scroll; those that they hide come into view with their cells', () => {
  const grid = gridOf({ freeze: { rows: 40, cols: 0 } })
  const frozen = (): (number | undefined)[] => {
    const rows = grid.computeLayout().rows.filter(row => row.frozen)
    return [rows[0]?.r, rows.at(-1)?.r]
  }
  // 320 of 480 pixels.
  assert.deepEqual(frozen(), [24, 39])
  grid.scrollIntoView(3, 0)
  assert.deepEqual(frozen(), [3, 18])
  grid.scrollIntoView(20, 0)
  assert.deepEqual(frozen(), [5, 20])
  grid.scrollIntoView(900, 0)
  assert.deepEqual(frozen(), [24, 39])
  assert.ok(grid.computeLayout().rowMap.has(900))
})

test('a press on the edge of the selection moves it, unless the painter is to paint there', () => {
  const grid = gridOf({})
  grid.computeLayout()
  const point = { x: 60, y: 41 }
  const press = (): string | undefined =>
    grid.pressSheet(grid.hit(point.x, point.y), point, Object.create({ shiftKey: false }))?.type
  assert.equal(press(), 'move')
  grid.app.formatPainter()
  assert.equal(press(), 'cells')
  assert.equal(grid.app.sel.active.r, 1)
})

test('the fill handle can be taken whole in a cell with a list', () => {
  const grid = gridOf({ validations: [{ range: { r1: 0, c1: 0, r2: 0, c2: 0 }, type: 'list', source: 'a,b' }] })
  grid.computeLayout()
  const { x, y, w, h } = grid.rectOf(0, 0, 0, 0)
  const press = (dx: number, dy: number): string | undefined => {
    const point = { x: x + w + dx, y: y + h + dy }
    const event = Object.create({ shiftKey: false, preventDefault: () => {} })
    return grid.pressSheet(grid.hit(point.x, point.y), point, event)?.type
  }
  grid.app.openValidationList = () => {}
  assert.deepEqual([press(-2, -1), press(1, -1), press(8, -1)], ['fill', 'fill', undefined])
})

test('the bar between panes stays where it is when it is taken in its middle', () => {
  const split = { h: 100, w: 90, top: 0, left: 0 }
  const grid = gridOf({ split })
  const { hdrH, hdrW } = grid.computeLayout()
  const middle = { x: hdrW + 93, y: hdrH + 103 }
  assert.equal(grid.splitBarAt(middle), 'xy')
  grid.drag = { type: 'splitBar', axis: 'xy' }
  grid.pos = () => middle
  grid.onDragMove(Object.create({}))
  assert.deepEqual(grid.sheet.split, { h: 100, w: 90, top: 0, left: 0 })
})

test('a drag of headers over the header of a page selects the nearest cells', () => {
  const grid = gridOf({})
  grid.app.viewMode = 'pagelayout'
  const layout = grid.computeLayout()
  const over = { x: layout.cols[1]!.x + 5, y: layout.hdrH + 5 }
  assert.equal(grid.hit(over.x, over.y).area, 'hf')
  grid.app.selectCols(0)
  grid.drag = { type: 'cols' }
  grid.pos = () => over
  grid.onDragMove(Object.create({}))
  assert.deepEqual(grid.app.range, { r1: 0, c1: 0, r2: 1_048_575, c2: 1 })
})

test('dragging the fill handle fills the longer way or shrinks, and a moved block stays on the sheet', () => {
  const src = { r1: 4, c1: 4, r2: 6, c2: 5 }
  assert.deepEqual(fillTarget(src, 10, 7), { ...src, r2: 10 })
  assert.deepEqual(fillTarget(src, 8, 7), { ...src, r2: 8 })
  assert.deepEqual(fillTarget(src, 5, 1), { ...src, c1: 1 })
  assert.deepEqual(fillTarget(src, 0, 4), { ...src, r1: 0 })
  assert.deepEqual(fillTarget(src, 5, 5), { ...src, r2: 5, shrink: true })
  assert.equal(fillTarget(src, 6, 4), null)

  const drag = { src, r0: 5, c0: 5 }
  assert.deepEqual(moveTarget(drag, 7, 5), { r1: 6, c1: 4, r2: 8, c2: 5 })
  assert.deepEqual(moveTarget(drag, 0, 0), { r1: 0, c1: 0, r2: 2, c2: 1 })
  assert.deepEqual(moveTarget(drag, 1_048_575, 16_383), { r1: 1_048_573, c1: 16_382, r2: 1_048_575, c2: 16_383 })
})
