import assert from 'node:assert/strict'
import { test } from 'node:test'
import type { Rect, Style } from '../../engine/types.ts'
import type { App } from '../app.ts'
import { headlessApp } from '../headless.ts'

const LAST_ROW = 1_048_575
const LAST_COL = 16_383
const range = (r1: number, c1: number, r2: number, c2: number): Rect => ({ r1, c1, r2, c2 })
const looks = (app: App, cells: [number, number][]): Style[] => cells.map(([r, c]) => ({ ...app.sheet.getStyle(r, c) }))

/** What is formatted before, what is selected, and how four cells look after Bold. */
const FILL: Style = { fill: '#ffff00' }
const BOLD: Style = { bold: true }
const BOTH: Style = { bold: true, fill: '#ffff00' }
const cells: [number, number][] = [
  [0, 1],
  [4, 1],
  [4, 2],
  [900_000, 1],
]
const cases: [what: string, prepare: (app: App) => void, selected: Rect, looks: Style[]][] = [
  ['a block', app => void app.sheet.colStyles.set(1, FILL), range(4, 1, 4, 2), [FILL, BOTH, BOLD, FILL]],
  ['a column', app => void app.sheet.rowStyles.set(4, FILL), range(0, 1, LAST_ROW, 1), [BOLD, BOTH, FILL, BOLD]],
  [
    'a column with filled cells',
    app => void app.sheet.colStyles.set(1, FILL),
    range(0, 1, LAST_ROW, 1),
    [BOTH, BOTH, {}, BOTH],
  ],
  ['a row', app => void app.sheet.colStyles.set(1, FILL), range(4, 0, 4, LAST_COL), [FILL, BOTH, BOLD, FILL]],
  [
    'the rest of a column',
    app => void app.sheet.colStyles.set(1, FILL),
    range(1, 1, LAST_ROW, 1),
    [FILL, BOTH, {}, BOTH],
  ],
  [
    'the sheet',
    app => void app.sheet.colStyles.set(1, FILL),
    range(0, 0, LAST_ROW, LAST_COL),
    [BOTH, BOTH, BOLD, BOTH],
  ],
]
test('formats reach every selected cell, filled or blank, and keep what was there', () => {
  for (const [what, prepare, selected, expected] of cases) {
    const app = headlessApp()
    app.wb.setInput(app.sheet, 4, 1, '1')
    app.wb.setInput(app.sheet, 4, 2, '2')
    prepare(app)
    const before = looks(app, cells)
    app.setSelection(selected)
    app.toggleStyle('bold')
    assert.deepEqual(looks(app, cells), expected, what)
    assert.ok(app.sheet.cells.size < 20, `${what} stores few cells`)
    app.toggleStyle('bold')
    assert.deepEqual(looks(app, cells), before, `${what}, off again`)
    app.doUndo()
    app.doUndo()
    assert.deepEqual(looks(app, cells), before, `${what}, undone`)
  }
})

test('the active cell decides for the whole selection', () => {
  const app = headlessApp()
  app.wb.setStyle(app.sheet, 0, 0, { bold: true, sup: true })
  app.setSelection(range(0, 0, 1, 0))
  app.toggleStyle('bold')
  app.toggleStyle('underline')
  app.toggleStyle('sub')
  const expected = { sub: true, underline: 'single' }
  assert.deepEqual(
    looks(app, [
      [0, 0],
      [1, 0],
    ]),
    [expected, expected],
  )
  assert.deepEqual(
    app.undo.undos.map(({ label }) => label),
    ['Bold', 'Underline', 'Format'],
  )
})

test('rows follow the size of their text, unless the user has set their height', () => {
  const app = headlessApp()
  const { sheet } = app
  app.wb.setInput(sheet, 0, 0, 'text')
  app.wb.setInput(sheet, 1, 0, 'text')
  sheet.rowHeights.set(1, 25)
  app.setSelection(range(0, 0, 1, 0))
  app.applyStyle({ size: 20 })
  assert.deepEqual(
    [...sheet.rowHeights],
    [
      [1, 25],
      [0, 34],
    ],
  )
  app.applyStyle({ size: null })
  assert.deepEqual([...sheet.rowHeights], [[1, 25]])
})

test('clearing takes contents and links, where they can be seen', () => {
  const app = headlessApp()
  const { wb, sheet } = app
  for (let r = 0; r < 3; r++) {
    wb.setInput(sheet, r, 0, String(r + 1))
    sheet.links.set(r * 16_384, 'https://example.com')
  }
  wb.setStyle(sheet, 0, 0, BOLD)
  sheet.comments.set(0, { text: 'Note', author: '' })
  sheet.filteredRows.add(1)
  app.selectCols(0)
  app.clearContents()
  assert.deepEqual(
    [0, 1, 2].map(r => sheet.getValue(r, 0)),
    [null, 2, null],
  )
  assert.deepEqual([[...sheet.links.keys()], sheet.comments.size, sheet.getStyle(0, 0)], [[16_384], 1, BOLD])
  app.doUndo()
  assert.deepEqual([sheet.getValue(2, 0), sheet.links.size], [3, 3])
})
