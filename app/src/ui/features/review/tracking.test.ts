// With tracking on, whatever changes a cell leaves its entry in the list.
import assert from 'node:assert/strict'
import { mock, test } from 'node:test'
import { addr } from '../../../engine/core/index.ts'
import { writeValues } from '../../../engine/edit/blocks/index.ts'
import { acceptChange, changesOf, rejectAlone, rejectChange } from '../../../engine/review/tracked-changes.ts'
import { newModule } from '../../../engine/workbook/macro-project.ts'
import type { App } from '../../app.ts'
import { headlessApp, memoryHost } from '../../testing/headless.ts'
import { appWithRows, inputsOf, rect } from '../../testing/sheet-fixture.ts'
import { WORKBOOK } from '../../window/undo/index.ts'

const ROWS = ['Item|Amount|Twice', 'c|1200|=B2*2', 'a|300|=B3*2', 'b|20|=B4*2']

/** A ledger whose changes are tracked. */
function ledger(): App {
  const app = appWithRows(...ROWS)
  app.act('Track Changes', WORKBOOK, () => {
    app.wb.props.track = { on: true, changes: [] }
  })
  return app
}
const listed = (app: App): string[] =>
  changesOf(app.wb).map(({ r, c, isGone, from, to }) => `${isGone ? 'gone' : addr(r, c)} ${from}>${to}`)
const select = (app: App, range: string): App => {
  app.setSelection(rect(range))
  return app
}
const search = { what: '20', with: '30', within: 'sheet', lookIn: 'formulas' } as const

const COMMANDS: [what: string, run: (app: App) => unknown, expected: string[]][] = [
  ['typing', app => app.commitEdit({ uid: app.sheet.uid, r: 1, c: 1 }, '12'), ['B2 1200>12']],
  ['typing over a formula', app => app.commitEdit({ uid: app.sheet.uid, r: 1, c: 2 }, '12'), ['C2 2400>12']],
  ['typing the same', app => app.commitEdit({ uid: app.sheet.uid, r: 1, c: 1 }, '1200'), []],
  ['Delete', app => select(app, 'B2:B3').clearContents(), ['B2 1200>null', 'B3 300>null']],
  ['Clear All', app => select(app, 'B2').clearAll(), ['B2 1200>null']],
  ['a format', app => select(app, 'B2').applyStyle({ bold: true }), []],
  [
    'copy and paste',
    async app => {
      await select(app, 'B2').copy()
      await select(app, 'B3').paste()
    },
    ['B3 300>1200'],
  ],
  [
    'cut and paste',
    async app => {
      await select(app, 'B2').cut()
      await select(app, 'B3').paste()
    },
    ['B2 1200>null', 'B3 300>1200'],
  ],
  ['dragging', app => app.moveRange(rect('B2'), rect('E2'), false), ['B2 1200>null', 'E2 null>1200', 'C2 =B2*2>=E2*2']],
  ['Fill Down', app => select(app, 'B2:B4').fillDir('down'), ['B3 300>1200', 'B4 20>1200']],
  ['Replace All', app => app.replaceAll(search), ['B2 1200>1300', 'B4 20>30']],
  [
    'sorting',
    app => select(app, 'A1:C4').sortQuick(1),
    ['A2 c>a', 'A3 a>b', 'A4 b>c', 'B2 1200>300', 'B3 300>20', 'B4 20>1200'],
  ],
  ['a deleted row', app => select(app, 'A2:B2').deleteRows(), ['gone c>null', 'gone 1200>null', 'gone 2400>null']],
  ['an inserted row', app => select(app, 'A2').insertRows(), []],
  ['another name of the sheet', app => app.act('Rename', WORKBOOK, () => app.wb.renameSheet(app.sheet, 'Data')), []],
  [
    'inserted cells',
    app => app.shiftCells(rect('A2:B2'), 'down', true),
    [
      ...['A2 c>null', 'A3 a>c', 'A4 b>a', 'A5 null>b', 'B2 1200>null', 'B3 300>1200', 'B4 20>300', 'B5 null>20'],
      ...['C2 =B2*2>=B3*2', 'C3 =B3*2>=B4*2', 'C4 =B4*2>=B5*2'],
    ],
  ],
  ['deleted cells', app => app.shiftCells(rect('B4'), 'down', false), ['B4 20>null', 'C4 40>#REF!']],
]

test('every command that changes cells leaves its entries; undo and redo leave theirs, and rejecting takes all back', async () => {
  for (const [what, run, expected] of COMMANDS) {
    const app = ledger()
    await run(app)
    const sorted = (list: string[]): string[] => list.toSorted()
    assert.deepEqual(sorted(listed(app)), sorted(expected), what)
    const after = inputsOf(app, 'A1:E5')
    if (app.undo.undos.length > 1) app.doUndo()
    assert.deepEqual(
      inputsOf(app, 'A1:E5').slice(0, 4),
      ROWS.map(row => `${row}||`),
      `${what}, undone`,
    )
    const reversed = expected.map(entry => entry.replace(/(\S+)>(\S+)/, '$2>$1'))
    // Rows that come back bring the list back that was there with them.
    const isBack = expected.some(entry => entry.startsWith('gone'))
    assert.deepEqual(sorted(listed(app)), isBack ? [] : sorted([...expected, ...reversed]), `${what}, undone`)
    app.doRedo()
    assert.deepEqual(inputsOf(app, 'A1:E5'), after, `${what}, again`)
    if (isBack || expected.length === 0) continue
    rejectChange(app.wb, 0, changesOf(app.wb).length)
    assert.deepEqual(
      inputsOf(app, 'A1:E5').slice(0, 4),
      ROWS.map(row => `${row}||`),
      `${what}, rejected`,
    )
  }
})

test('what macros and queries write is listed, too', async () => {
  const { wb } = ledger()
  wb.vba = {
    name: 'VBAProject',
    id: null,
    locked: false,
    dirty: false,
    raw: null,
    modules: [newModule('Module1', 'std', 'Sub Fill()\nRange("B2:B3").Value = 5\nRange("A1") = "New"\nEnd Sub')],
  }
  const app = headlessApp(memoryHost())
  app.settings.macroSetting = 'enable'
  await app.runOpenMacros()
  await app.loadWorkbook(wb, null)
  await app.runMacro('Fill')
  assert.deepEqual(listed(app), ['B2 1200>5', 'B3 300>5', 'A1 Item>New'])

  app.wb.props.track!.changes = []
  await app.actWaiting('Refresh', WORKBOOK, async step => {
    step.changed = true
    writeValues(app.sheet, { r: 1, c: 0 }, 2, ['x', 7])
  })
  assert.deepEqual(listed(app), ['A2 c>x', 'B2 5>7'])
})

test('a change that is rejected alone goes back where its record was sorted to; rejecting the rest restores the list', async () => {
  const rows = ['Name|Paid|Sum|Twice', 'c|no|30|=C2*2', 'a|yes|10|=C3*2', 'b|no|20|=C4*2']
  const sort = (column: string) => (app: App) => select(app, `${column}1`).sortQuick(1)
  const type = (r: number, c: number, text: string) => (app: App) => app.commitEdit({ uid: app.sheet.uid, r, c }, text)
  const cases: [what: string, steps: ((app: App) => unknown)[], alone: number, left: string[]][] = [
    ['a number', [type(1, 2, '99'), sort('A')], 0, ['a|yes|10|=C2*2', 'b|no|20|=C3*2', 'c|no|30|=C4*2']],
    [
      'a value that others have, too',
      [type(1, 1, 'yes'), sort('A')],
      0,
      ['a|yes|10|=C2*2', 'b|no|20|=C3*2', 'c|no|30|=C4*2'],
    ],
    ['a formula', [type(1, 3, '5'), sort('A')], 0, ['a|yes|10|=C2*2', 'b|no|20|=C3*2', 'c|no|30|=C4*2']],
    ['sorted twice', [type(1, 2, '25'), sort('A'), sort('C')], 0, ['a|yes|10|=C2*2', 'b|no|20|=C3*2', 'c|no|30|=C4*2']],
    [
      'the first of two',
      [type(1, 2, '98'), type(1, 2, '99'), sort('A')],
      0,
      ['a|yes|10|=C2*2', 'b|no|20|=C3*2', 'c|no|99|=C4*2'],
    ],
    [
      'dragged since',
      [type(1, 2, '99'), app => app.moveRange(rect('A2:D2'), rect('A5:D5'), false)],
      0,
      ['|||', 'a|yes|10|=C3*2', 'b|no|20|=C4*2', 'c|no|30|=C5*2'],
    ],
    [
      'sorted, and the row deleted that it was typed into',
      [type(1, 2, '99'), sort('A'), app => select(app, 'A2').deleteRows()],
      0,
      ['b|no|20|=C2*2', 'c|no|30|=C3*2'],
    ],
    [
      'cells inserted above',
      [type(2, 1, 'no'), app => app.shiftCells(rect('A2:D2'), 'down', true)],
      0,
      ['|||', 'c|no|30|=C3*2', 'a|yes|10|=C4*2', 'b|no|20|=C5*2'],
    ],
  ]
  for (const [what, steps, alone, left] of cases) {
    const app = appWithRows(...rows)
    app.wb.props.track = { on: true, changes: [] }
    for (const step of steps) await step(app)
    assert.equal(rejectAlone(app.wb, alone), 0, what)
    assert.deepEqual(inputsOf(app, `A2:D${left.length + 1}`), left, what)
    // Deleted rows don't come back.
    if (left.length < 3) continue
    assert.equal(rejectChange(app.wb, 0, changesOf(app.wb).length), 0, what)
    assert.deepEqual(inputsOf(app, 'A1:D4'), rows, `${what}, all rejected`)
  }
})

test('rejecting all loses no record that came from a row which was deleted since', () => {
  const rows = ['Name|Sum', 'a|1', 'b|1', 'c|2', 'd|3']
  const cases: [what: string, steps: ((app: App) => unknown)[], left: string[]][] = [
    [
      'a sorted list',
      [app => select(app, 'A1:B5').sortQuick(-1), app => app.commitEdit({ uid: app.sheet.uid, r: 4, c: 1 }, '77')],
      ['c|2', 'b|1', 'a|1', '|'],
    ],
    ['a record at the end', [app => app.moveRange(rect('A2:B2'), rect('A6:B6'), false)], ['b|1', 'c|2', 'd|3', 'a|1']],
    ['emptied cells', [app => select(app, 'B2:B5').clearContents()], ['b|1', 'c|2', 'd|3', '|']],
  ]
  for (const [what, steps, left] of cases) {
    for (const atOnce of [true, false]) {
      const app = appWithRows(...rows)
      app.wb.props.track = { on: true, changes: [] }
      mock.timers.enable({ apis: ['Date'], now: 1 })
      for (const step of [...steps, (app: App) => select(app, 'A2').deleteRows()]) {
        step(app)
        mock.timers.tick(1000)
      }
      mock.timers.reset()
      while (changesOf(app.wb).length > 0) rejectChange(app.wb, 0, atOnce ? changesOf(app.wb).length : 1)
      assert.deepEqual(inputsOf(app, 'A2:B5'), left, `${what}${atOnce ? ', at once' : ''}`)
    }
  }
})

test('what was accepted stays when an earlier change is rejected', () => {
  const app = ledger()
  for (const text of ['1', '2', '3']) app.commitEdit({ uid: app.sheet.uid, r: 1, c: 1 }, text)
  acceptChange(app.wb, 1)
  assert.equal(rejectChange(app.wb, 0, 2), 1)
  assert.deepEqual(inputsOf(app, 'B2'), ['2'])
})
