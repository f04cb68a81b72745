import assert from 'node:assert/strict'
import { test } from 'node:test'
import type { Rect } from '../../../engine/types.ts'
import type { App } from '../../app.ts'
import { layOut } from '../../sheet/grid/layout.ts'
import { headlessApp } from '../../testing/headless.ts'
import { textsInColumn } from '../entry/cell-lists.ts'

/** A window whose grid shows 20 rows of 20 pixels and 10 columns of 64, headers apart. */
function appWithGrid(zoom = 100): App {
  const app = headlessApp()
  app.sheet.zoom = zoom
  app.sheet.showHeadings = false
  app.grid.computeLayout = () => layOut(app.sheet, { W: 640, H: 400, labelWidth: () => 0 })
  return app
}

test('panes are frozen at the active cell, or down to the first row or column shown', () => {
  type Case = [kind: Parameters<App['freeze']>[0], before: [number, number], frozen: [number, number]]
  const cases: Case[] = [
    ['panes', [0, 0], [2, 3]],
    ['panes', [1, 0], [0, 0]],
    ['row', [0, 0], [10, 0]],
    ['row', [4, 2], [1, 0]],
    ['col', [0, 0], [0, 1]],
    ['unfreeze', [4, 2], [0, 0]],
  ]
  for (const [kind, [rows, cols], frozen] of cases) {
    const app = appWithGrid()
    const { sheet } = app
    sheet.freeze = { rows, cols }
    sheet.view = { top: 9, left: 0 }
    sheet.split = { h: 100, w: 0, top: 0, left: 0 }
    app.selectCell(2, 3)
    app.freeze(kind)
    const isFrozen = frozen[0] + frozen[1] > 0
    assert.deepEqual([sheet.freeze, sheet.split === undefined], [{ rows: frozen[0], cols: frozen[1] }, isFrozen], kind)
    if (kind === 'row') assert.equal(sheet.view.top, frozen[0])
    app.doUndo()
    assert.deepEqual(sheet.freeze, { rows, cols })
  }
})

test('a view is split along the active cell, else through the middle, and shows the same as before', () => {
  type Case = [zoom: number, active: [number, number], split: [h: number, w: number], view: [number, number]]
  const cases: Case[] = [
    [100, [5, 2], [200, 320], [15, 7]],
    [100, [500, 90], [200, 320], [15, 7]],
    [100, [9, 2], [80, 0], [9, 2]],
    [100, [9, 4], [80, 128], [9, 4]],
    [200, [7, 2], [40, 0], [7, 2]],
    // On the last row no pane could be seen below it.
    [100, [24, 3], [0, 64], [5, 3]],
  ]
  for (const [zoom, [r, c], [h, w], [top, left]] of cases) {
    const app = appWithGrid(zoom)
    const { sheet } = app
    sheet.view = { top: 5, left: 2 }
    sheet.rowHeights.set(24, 12)
    if (r === 24) for (const row of [20, 21, 22, 23]) sheet.rowHeights.set(row, 22)
    app.selectCell(r, c)
    app.toggleSplit()
    assert.deepEqual(
      [sheet.split, sheet.view],
      [
        { h, w, top: 5, left: 2 },
        { top, left },
      ],
      `${zoom}% ${r} ${c}`,
    )
    app.toggleSplit()
    assert.deepEqual([sheet.split, sheet.view], [undefined, { top: 5, left: 2 }])
    assert.deepEqual([app.undo.undos.length, app.dirty], [0, false])
  }
})

test('splitting frees frozen panes, and each bar closes its own panes', () => {
  const app = appWithGrid()
  const { sheet } = app
  sheet.freeze = { rows: 1, cols: 1 }
  sheet.view = { top: 3, left: 1 }
  app.selectCell(4, 3)
  app.toggleSplit()
  assert.deepEqual(
    [sheet.freeze, sheet.split],
    [
      { rows: 0, cols: 0 },
      { h: 20, w: 192, top: 3, left: 0 },
    ],
  )
  app.removeSplit('y')
  assert.deepEqual(
    [sheet.split, sheet.view],
    [
      { h: 0, w: 192, top: 3, left: 0 },
      { top: 3, left: 3 },
    ],
  )
  app.removeSplit('x')
  assert.equal(sheet.split, undefined)
})

test('a note keeps its author and goes when its text is emptied', async () => {
  const app = headlessApp()
  const { sheet } = app
  app.options.userName = 'Ada'
  const answers: (string | null)[] = ['First', 'Changed', null, ' \n ']
  const asked: string[] = []
  app.dialogs.prompt = async (title, _label, value) => {
    asked.push(`${title}: ${value ?? ''}`)
    return answers.shift() ?? null
  }
  const notes: unknown[] = []
  for (let i = 0; i < 4; i++) {
    await app.editNote(2, 1)
    app.options.userName = 'Grace'
    notes.push([...sheet.comments.values()].map(({ text, author }) => `${author}: ${text}`).join())
  }
  assert.deepEqual(asked, ['New Note: ', 'Edit Note: First', 'Edit Note: Changed', 'Edit Note: Changed'])
  assert.deepEqual(notes, ['Ada: First', 'Ada: Changed', 'Ada: Changed', ''])
  app.doUndo()
  assert.equal(sheet.comments.size, 1)
  const column: Rect = { r1: 0, c1: 1, r2: 1_048_575, c2: 1 }
  app.setSelection(column)
  app.clearNotes()
  assert.equal(sheet.comments.size, 0)
})

test('a column offers the texts around the active cell up to the next blank ones', () => {
  const app = headlessApp()
  for (const [r, input] of ['Hidden', '', 'Red', '5', '', 'Blue', 'Red', 'apple', '', 'Far'].entries()) {
    app.wb.setInput(app.sheet, r, 0, input)
  }
  app.selectCell(4, 0)
  assert.deepEqual(textsInColumn(app), ['apple', 'Blue', 'Red'])
  app.selectCell(3, 4)
  assert.deepEqual(textsInColumn(app), [])
})
