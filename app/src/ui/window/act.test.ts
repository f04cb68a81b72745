import assert from 'node:assert/strict'
import { test } from 'node:test'
import type { Rect, Style } from '../../engine/types.ts'
import type { App } from '../app.ts'
import { headlessApp, messagesOf } from '../testing/headless.ts'
import { besideCells, type Scope, WORKBOOK } from './undo/index.ts'

const LOCKED =
  "The cell or chart you're trying to change is on a protected sheet. To make a change, unprotect the sheet (Review > Unprotect Sheet)."

const range = (r1: number, c1: number, r2: number, c2: number): Rect => ({ r1, c1, r2, c2 })
const cells = (app: App, ...rects: Rect[]): Scope => ({ type: 'cells', sheet: app.sheet, rects })
const write = (app: App, r: number, c: number, text: string) => (): string => {
  app.wb.setInput(app.sheet, r, c, text)
  return 'done'
}

test('a command is one step with one calculation', () => {
  const app = headlessApp()
  let calculations = 0
  app.wb.onChange(() => calculations++)
  const result = app.act('Fill', cells(app, range(0, 0, 9, 0)), () => {
    for (let r = 0; r < 10; r++) app.wb.setInput(app.sheet, r, 0, '=1+1')
    return 10
  })
  assert.deepEqual([result, calculations, app.undo.undos.length, app.dirty], [10, 1, 1, true])
})

test('a change that was refused can be told from one that returns nothing', () => {
  const app = headlessApp()
  const nothing = (): void => {}
  assert.equal(app.act('Fill', WORKBOOK, nothing), true)
  app.readOnlyNudge = nothing
  app.readOnly = 'open'
  assert.equal(app.act('Fill', WORKBOOK, nothing), undefined)
})

test('a change that waits for the host is one step, and leaves nothing behind when it fails', async t => {
  t.mock.method(console, 'error', () => {})
  const app = headlessApp()
  const value = (): unknown => app.sheet.getValue(0, 0)
  const load = (text: string, failure?: string) =>
    app.actWaiting('Refresh', WORKBOOK, async step => {
      step.changed = true
      app.wb.setInput(app.sheet, 0, 0, text)
      await Promise.resolve()
      if (failure) throw new Error(failure)
      app.wb.setInput(app.sheet, 1, 0, text)
    })
  assert.deepEqual([await load('5'), app.undo.undos.length, app.dirty], [true, 1, true])
  assert.deepEqual([await load('6', 'No such file'), value(), messagesOf(app)], [undefined, 5, ['No such file']])
  assert.equal(await app.actWaiting('Refresh', WORKBOOK, async () => 'nothing new'), 'nothing new')
  app.doUndo()
  assert.deepEqual([value(), app.undo.undos.length], [null, 0])
})

test('a failure is told once and leaves nothing behind', t => {
  t.mock.method(console, 'error', () => {})
  const app = headlessApp()
  const result = app.act('Paste', cells(app, range(0, 0, 0, 0)), () => {
    app.wb.setInput(app.sheet, 0, 0, '5')
    app.wb.setInput(app.sheet, 0, 1, '=1+')
  })
  assert.equal(result, undefined)
  assert.equal(app.sheet.getValue(0, 0), null)
  assert.equal(messagesOf(app).length, 1)
  app.inGroup = true
  assert.throws(() => app.act('Clear', WORKBOOK, () => assert.fail('no')), /no/)
})

test('an edit that is refused stops the command', () => {
  const app = headlessApp()
  Object.assign(app.editor, { active: true, commit: () => false })
  assert.equal(app.act('Bold', WORKBOOK, write(app, 0, 0, '1')), undefined)
  assert.deepEqual([app.sheet.getValue(0, 0), app.lastAction], [null, null])
  app.undo.run('Typing', WORKBOOK, write(app, 0, 0, '1'))
  app.doUndo()
  assert.equal(app.undo.undos.length, 1)
})

const UNLOCKED: Style = { locked: false }
const protections: [what: string, prepare: (app: App) => void, rect: Rect, refused: boolean][] = [
  ['a locked cell', () => {}, range(3, 3, 3, 3), true],
  ['an unlocked cell', app => app.wb.setStyle(app.sheet, 3, 3, UNLOCKED), range(3, 3, 3, 3), false],
  [
    'an unlocked cell with locked neighbours',
    app => app.wb.setStyle(app.sheet, 3, 3, UNLOCKED),
    range(3, 3, 4, 3),
    true,
  ],
  ['an unlocked column', app => void app.sheet.colStyles.set(3, UNLOCKED), range(0, 3, 1_048_575, 3), false],
  ['two columns, one unlocked', app => void app.sheet.colStyles.set(3, UNLOCKED), range(5, 3, 9, 4), true],
  [
    'one locked cell far down an unlocked column',
    app => {
      app.sheet.colStyles.set(3, UNLOCKED)
      app.wb.setStyle(app.sheet, 900_000, 3, { locked: true })
    },
    range(0, 3, 1_048_575, 3),
    true,
  ],
  [
    'a locked row across an unlocked column',
    app => {
      app.sheet.colStyles.set(3, UNLOCKED)
      app.sheet.rowStyles.set(7, { bold: true })
    },
    range(0, 3, 99, 3),
    true,
  ],
  ['an unlocked row', app => void app.sheet.rowStyles.set(7, UNLOCKED), range(7, 0, 7, 16_383), false],
  [
    'a range that may be edited',
    app => void app.sheet.allowRanges.push({ title: 'Input', range: range(0, 0, 9, 9) }),
    range(2, 2, 9, 9),
    false,
  ],
  [
    'cells beyond such a range',
    app => void app.sheet.allowRanges.push({ title: 'Input', range: range(0, 0, 9, 9) }),
    range(2, 2, 10, 9),
    true,
  ],
]
for (const [what, prepare, rect, refused] of protections) {
  test(`on a protected sheet, ${what} ${refused ? 'cannot' : 'can'} be changed`, () => {
    const app = headlessApp()
    prepare(app)
    app.sheet.protection = {}
    const result = app.act('Clear', cells(app, rect), write(app, rect.r1, rect.c1, '1'))
    assert.deepEqual([result, messagesOf(app)], refused ? [undefined, [LOCKED]] : ['done', []])
    assert.equal(app.undo.undos.length, refused ? 0 : 1)
  })
}

test('protection leaves alone what stands beside the cells, and the whole workbook', () => {
  const app = headlessApp()
  app.sheet.protection = {}
  for (const scope of [besideCells(app.sheet), WORKBOOK])
    assert.equal(
      app.act('Tab Color', scope, () => 1),
      1,
    )
})

test('repeating runs the command on what is selected then, on whatever sheet, and can be undone', () => {
  const app = headlessApp()
  const bold = (): void => {
    app.act(
      'Bold',
      app.selScope(),
      () => app.forEachSelCell((r, c) => app.wb.setStyle(app.sheet, r, c, { bold: true })),
      bold,
    )
  }
  app.selectCell(0, 0)
  bold()
  const other = app.wb.addSheet()
  app.activateSheet(other)
  app.setSelection(range(4, 4, 5, 4))
  app.repeatLast()
  assert.equal(app.sheet.getStyle(5, 4).bold, true)
  app.doUndo()
  assert.equal(app.sheet.getStyle(5, 4).bold, undefined)
  assert.equal(app.wb.sheets[0]!.getStyle(0, 0).bold, true)
  app.sheet.protection = {}
  app.repeatLast()
  assert.equal(app.sheet.getStyle(5, 4).bold, undefined)
})

test('a step that no command repeats is not repeated, and the last sheet that shows is never hidden', () => {
  const app = headlessApp()
  app.act('Cut', WORKBOOK, () => app.wb.addSheet('Second'))
  app.repeatLast()
  assert.equal(app.wb.sheets.length, 2)
  app.hideSheet(app.sheet)
  app.repeatLast()
  assert.deepEqual(
    app.wb.sheets.map(({ hidden }) => hidden),
    [true, false],
  )
})

test('table headers are compared on every sheet that was written to, with fresh results', () => {
  const app = headlessApp()
  const { wb, sheet } = app
  const other = wb.addSheet('Other')
  const quiet = wb.addSheet('Quiet')
  for (const [at, name] of [
    [other, 'T1'],
    [quiet, 'T2'],
  ] as const) {
    wb.setInput(at, 0, 0, '=Sheet1!A1')
    wb.addTable(at, range(0, 0, 1, 0), { name })
  }
  wb.setInput(other, 0, 0, '=Sheet1!A1')
  const seen: unknown[] = []
  app.syncTableHeaders = at => void seen.push([at.name, at.getValue(0, 0)])
  app.act('Paste', WORKBOOK, () => {
    wb.setInput(sheet, 0, 0, 'Price')
    wb.setInput(other, 5, 5, '1')
  })
  assert.deepEqual(seen, [['Other', 'Price']])
})

test('how much of a selection a step remembers', () => {
  const cases: [Rect, string][] = [
    [range(0, 0, 499, 399), 'cells'],
    [range(0, 0, 500, 399), 'sheet'],
    [range(0, 2, 1_048_575, 2), 'sheet'],
    [range(4, 0, 4, 16_383), 'sheet'],
  ]
  for (const [rect, expected] of cases) {
    const app = headlessApp()
    app.setSelection(rect)
    assert.equal(app.selScope().type, expected)
  }
})

test('selected rows and columns', () => {
  const app = headlessApp()
  app.selectCols(2)
  assert.deepEqual(app.selectedRows(), [0, 1])
  app.sel.ranges = [range(5, 3, 6, 4), range(1, 4, 5, 4)]
  assert.deepEqual(
    [app.selectedRows(), app.selectedCols()],
    [
      [1, 2, 3, 4, 5, 6],
      [3, 4],
    ],
  )
  app.selectRows(49)
  app.selectRows(1_048_575, true)
  assert.equal(app.selectedRows().length, 1_048_527)
})

test('visiting selected cells skips rows that a filter hides, or everything blank', () => {
  const app = headlessApp()
  app.wb.setInput(app.sheet, 2, 0, 'x')
  app.setSelection(range(0, 0, 3, 0))
  app.sheet.filter = { ...range(0, 0, 3, 0), criteria: {} }
  app.sheet.filteredRows.add(1)
  const rows = (includeEmpty: boolean): number[] => {
    const seen: number[] = []
    app.forEachSelCell(r => void seen.push(r), { includeEmpty })
    return seen
  }
  assert.deepEqual([rows(true), rows(false)], [[0, 2, 3], [2]])
})
