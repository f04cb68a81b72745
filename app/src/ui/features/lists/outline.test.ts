import assert from 'node:assert/strict'
import { test } from 'node:test'
import { MAX_COLS, MAX_ROWS } from '../../../engine/core/index.ts'
import { foldOutline, setLevel } from '../../../engine/workbook/outline.ts'
import { RowSet } from '../../../engine/workbook/row-set.ts'
import type { App } from '../../app.ts'
import { messagesOf } from '../../testing/headless.ts'
import { appWithRows, inputsOf, rect } from '../../testing/sheet-fixture.ts'
import type { FindOptions } from '../find/index.ts'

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

test('the signs of groups stand at their totals, above or below them, on one side of the whole sheet', async () => {
  const app = appWithRows(
    '1 Earth|=SUM(B2:B3)',
    'a|1',
    'b|2',
    '2 Walls|=SUM(B5:B6)',
    'c|3',
    'd|4',
    '',
    'x|1',
    '|=SUM(B8:B8)',
  )
  const signs = (): number[] => app.outlineGroups(app.sheet, 'row').map(({ summary }) => summary)
  const steps: [first: number, last: number, signs: number[]][] = [
    [4, 5, [3]],
    [1, 2, [0, 3]],
    // One that has its total on the other side changes nothing for the others.
    [7, 7, [0, 3, 6]],
  ]
  for (const [first, last, expected] of steps) {
    selectRows(app, first, last)
    await app.groupSel(1)
    assert.deepEqual(signs(), expected)
  }
  app.doUndo()
  assert.deepEqual([signs(), app.sheet.summaryAbove], [[0, 3], true])
  app.outlineToggleAt('row', 0, 1)
  assert.deepEqual(hiddenRows(app), [1, 2])
})

test('who folds the group around the active cell goes to its total, and can show its detail again', async () => {
  for (const isAbove of [false, true]) {
    const app = appWithRows(
      'Name|Points',
      isAbove ? 'Total|=SUM(B3:B4)' : '',
      'Ann|5',
      'Bob|7',
      isAbove ? '' : 'Total|=SUM(B3:B4)',
    )
    selectRows(app, 2, 3)
    await app.groupSel(1)
    app.selectCell(2, 1)
    app.detail(false)
    assert.deepEqual(app.sel.active, { r: isAbove ? 1 : 4, c: 1 })
    app.detail(true)
    assert.deepEqual(hiddenRows(app), [])
  }
})

test('a whole sheet is too much to group', async () => {
  const app = appWithRows('Name')
  app.setSelection({ r1: 0, c1: 0, r2: MAX_ROWS - 1, c2: MAX_COLS - 1 }, { r: 0, c: 0 })
  await app.groupSel(1)
  assert.deepEqual(messagesOf(app), ['Select fewer rows or columns to group.'])
})

test('commands leave alone what a folded group or a filter hides', async () => {
  const rows = ['Item|Sum', 'a|1', 'A|1', 'b|2', 'c|3', 'B|5']
  const cells = rect('A3:B6')
  const commands: [what: string, run: (app: App) => void, result: string[]][] = [
    ['Delete', app => app.clearContents(), ['|', 'b|2', 'c|3', '|']],
    ['Clear All', app => app.clearAll(), ['|', 'b|2', 'c|3', '|']],
    [
      'Ctrl+Enter',
      app => app.commitEdit({ uid: app.sheet.uid, r: 2, c: 0 }, 'x', { fillSelection: true }),
      ['x|x', 'b|2', 'c|3', 'x|x'],
    ],
    ['Fill Down', app => app.fillDir('down'), ['A|1', 'b|2', 'c|3', 'A|1']],
    ['Delete Sheet Rows', app => app.deleteRows(), ['b|2', 'c|3', '|', '|']],
    [
      'Replace All',
      app => void app.replaceAll({ what: '5', with: '2', within: 'sheet', lookIn: 'formulas' }),
      ['A|1', 'b|2', 'c|3', 'B|2'],
    ],
    [
      'Replace All of what is hidden, too',
      app => {
        const asked: FindOptions = { what: '1', with: '9', within: 'workbook', lookIn: 'formulas' }
        assert.deepEqual([app.replaceAll(asked), app.countUnseen(asked)], [1, 1])
      },
      ['A|9', 'b|2', 'c|3', 'B|5'],
    ],
  ]
  for (const unseen of ['folded', 'filtered']) {
    for (const [what, run, result] of commands) {
      const app = appWithRows(...rows)
      if (unseen === 'filtered') app.sheet.filteredRows = new RowSet([1, 3, 4])
      else {
        for (const r of [1, 3, 4]) setLevel(app.sheet, 'row', r, 1)
        foldOutline(app.sheet, 'row', () => true)
      }
      app.setSelection(cells)
      run(app)
      assert.deepEqual(inputsOf(app, 'A3:B6'), result, `${what}, ${unseen}`)
      app.doUndo()
    }
  }
})

test('what folded columns hold is only deleted by someone who agrees, and Ctrl+Enter passes over them', async () => {
  const before = ['x|1|2|3|', 'y|4|5|9|']
  const commands: [what: string, run: (app: App) => unknown, result: string[]][] = [
    ['Delete', app => app.clearContents(), ['x||||', 'y|4|5|9|']],
    ['Clear All', app => app.clearAll(), ['x||||', 'y|4|5|9|']],
    ['Delete Sheet Columns', app => app.deleteCols(), ['x||||', 'y||||']],
  ]
  for (const [what, run, result] of commands) {
    for (const agrees of [false, true]) {
      const app = appWithRows(...before)
      for (const c of [1, 2]) setLevel(app.sheet, 'col', c, 1)
      foldOutline(app.sheet, 'col', () => true)
      app.dialogs.confirm = async () => agrees
      app.setSelection(rect('B1:D1'))
      await run(app)
      await Promise.resolve()
      assert.deepEqual(inputsOf(app, 'A1:E2'), agrees ? result : before, what)
      app.setSelection(rect('A1:E1'))
      app.commitEdit({ uid: app.sheet.uid, r: 0, c: 0 }, '7', { fillSelection: true })
      if (!agrees) assert.deepEqual(inputsOf(app, 'A1:E1'), ['7|1|2|7|7'])
    }
  }
})
