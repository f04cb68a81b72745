import assert from 'node:assert/strict'
import { test } from 'node:test'
import { MAX_COLS, MAX_ROWS } from '../../../engine/core/index.ts'
import type { App } from '../../app.ts'
import { messagesOf } from '../../testing/headless.ts'
import { appWithRows } from '../../testing/sheet-fixture.ts'

const selectRows = (app: App, r1: number, r2: number): void =>
  app.setSelection({ r1, c1: 0, r2, c2: MAX_COLS - 1 }, { r: r1, c: 0 })
const hiddenRows = (app: App): number[] => [...app.sheet.hiddenRows]

test('selected rows are grouped, and their groups fold by signs, levels and commands', async () => {
  const app = appWithRows('Name|Points', 'Ann|5', 'Bob|7', 'Cy|9', 'Total|=SUBTOTAL(109,B2:B4)')
  selectRows(app, 1, 3)
  await app.groupSel(1)
  selectRows(app, 2, 3)
  await app.groupSel(1)
  const steps: [run: () => void, hidden: number[]][] = [
    [() => app.outlineShowLevel('row', 2), [2, 3]],
    [() => app.outlineToggleAt('row', 4, 1), [1, 2, 3]],
    [() => app.outlineToggleAt('row', 4, 1), []],
    [() => app.outlineToggleAt('row', 4, 2), [2, 3]],
    [() => app.detail(false), [1, 2, 3]],
    [() => app.outlineShowLevel('row', 3), []],
  ]
  app.selectCell(1, 0)
  const states = [[] as number[]]
  for (const [run, hidden] of steps) {
    run()
    assert.deepEqual(hiddenRows(app), hidden)
    assert.equal(
      app.sheet.getValue(4, 1),
      [5, 7, 9].reduce((sum, n, i) => sum + (hidden.includes(i + 1) ? 0 : n), 0),
    )
    states.push(hidden)
  }
  for (const hidden of states.reverse().slice(1)) {
    app.doUndo()
    assert.deepEqual(hiddenRows(app), hidden)
  }
  const levels = (): number[][] => [...app.sheet.rowLevels].sort(([a], [b]) => a! - b!)
  app.wb.insertRows(app.sheet, 0, 2)
  app.wb.insertRows(app.sheet, 4, 1)
  app.wb.insertRows(app.sheet, 7, 1)
  assert.deepEqual(levels().join(' '), '3,1 4,1 5,2 6,2')
})

test('a whole sheet is too much to group', async () => {
  const app = appWithRows('Name')
  app.setSelection({ r1: 0, c1: 0, r2: MAX_ROWS - 1, c2: MAX_COLS - 1 }, { r: 0, c: 0 })
  await app.groupSel(1)
  assert.deepEqual(messagesOf(app), ['Select fewer rows or columns to group.'])
})
