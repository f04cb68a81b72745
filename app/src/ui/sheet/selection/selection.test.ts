import assert from 'node:assert/strict'
import { test } from 'node:test'
import { addr, MAX_COLS, MAX_ROWS, parseAddr } from '../../../engine/core/index.ts'
import type { Rect } from '../../../engine/types.ts'
import type { App } from '../../app.ts'
import { headlessApp } from '../../testing/headless.ts'
import { rect } from '../../testing/sheet-fixture.ts'
import { call, perform } from '../../window/calls.ts'

const show = ({ r1, c1, r2, c2 }: Rect): string =>
  r1 === r2 && c1 === c2 ? addr(r1, c1) : `${addr(r1, c1)}:${addr(r2, c2)}`
/** Ranges, then the active cell. */
const state = (app: App): string => `${app.sel.ranges.map(show).join(',')} ${addr(app.sel.active.r, app.sel.active.c)}`

interface Setup {
  /** Filled cells, as ranges. */
  data?: string[]
  merges?: string[]
  hiddenRows?: number[]
  /** Runs of rows that a filter hides. */
  filtered?: [first: number, last: number][]
  scrollArea?: string
  /** Cells of a form: the sheet is protected, and only these can be selected, or all. */
  fields?: string[]
  selectLocked?: boolean
}
function sheetWith({
  data = [],
  merges = [],
  hiddenRows = [],
  filtered = [],
  scrollArea,
  fields,
  selectLocked = false,
}: Setup): App {
  const app = headlessApp()
  const { wb, sheet } = app
  wb.batch(() => {
    for (const { r1, c1, r2, c2 } of data.map(rect)) {
      for (let r = r1; r <= r2; r++) for (let c = c1; c <= c2; c++) wb.setValue(sheet, r, c, 1)
    }
  })
  sheet.merges = merges.map(rect)
  for (const row of hiddenRows) sheet.hiddenRows.add(row - 1)
  for (const [first, last] of filtered) sheet.filteredRows.add(first - 1, last - 1)
  sheet.scrollArea = scrollArea
  for (const { r1, c1 } of (fields ?? []).map(rect)) wb.setStyle(sheet, r1, c1, { locked: false })
  if (fields) sheet.protection = { selectLocked }
  return app
}

const click =
  (address: string, extending = false, add = false) =>
  (app: App) => {
    const { r, c } = parseAddr(address)!
    app.selectCell(r, c, extending, add)
  }
const step =
  (dr: number, dc: number, extending = false) =>
  (app: App) =>
    app.moveActive(dr, dc, extending)
const tab =
  (back = false) =>
  (app: App) =>
    app.moveActive(0, back ? -1 : 1, false, true)
const jump =
  (dr: number, dc: number, extending = false) =>
  (app: App) =>
    app.jumpEdge(dr, dc, extending)
const times = <T>(count: number, action: T): T[] => Array.from({ length: count }, () => action)
const column = (c: number) => (app: App) => app.selectCols(c)
const row = (r: number) => (app: App) => app.selectRows(r)
const all = (app: App): void => app.selectAll()
const enter = (app: App): void => app.moveAfterEnter(false)

const LAST = addr(MAX_ROWS - 1, MAX_COLS - 1)
const MERGED = { merges: ['B2:C3'] }
const FORM = { fields: ['B2', 'D2', 'B5'] }

const OPEN_FORM = { ...FORM, selectLocked: true }
const LONG_FORM = { fields: ['B2', 'C70000'], data: ['A1:D1'] }
const TITLE = { merges: ['A1:AF1', 'A2:AF2'] }

const FILTERED: Setup = {
  filtered: [
    [4, 499],
    [501, 900],
  ],
}

const cases: [what: string, setup: Setup, doing: ((app: App) => void)[], expected: string][] = [
  ['a click in a merged area selects it', MERGED, [click('C3')], 'B2:C3 B2'],
  ['Shift+click then widens over what it cuts', MERGED, [click('C3'), click('E5', true)], 'B2:E5 B2'],
  ['Ctrl+click adds a range', {}, [click('B2'), click('D4', false, true)], 'B2,D4 D4'],
  ['clicks stay in the scroll area', { scrollArea: 'B2:D10' }, [click('F20')], 'D10 D10'],
  ['so do steps', { scrollArea: 'B2:D10' }, [click('D10'), step(1, 0)], 'D10 D10'],
  ['extending by keyboard leaves it', { scrollArea: 'B2:D10' }, [click('D10'), step(1, 0, true)], 'D10:D11 D10'],
  ['other texts name no scroll area', { scrollArea: '$B$2' }, [click('F20')], 'F20 F20'],
  ['in a form only its fields can be selected', FORM, [click('B2'), click('C2'), column(1), all], 'B2 B2'],
  ['nor do ranges reach beyond them', FORM, [click('B2'), click('D2', true), step(0, 1, true)], 'B2 B2'],
  ['Tab goes from field to field', FORM, [tab(), tab(), tab()], 'B5 B5'],
  ['after the last to the first, and back', FORM, [click('B5'), tab(), tab(), tab(true), tab(true)], 'B5 B5'],
  ['arrows pass over the rest', FORM, [click('B2'), step(1, 0), step(0, 1)], 'B5 B5'],
  ['so does a page', { fields: ['B2', 'B50'] }, [click('B2'), step(20, 0)], 'B50 B50'],
  ['however far away it is', LONG_FORM, [click('B2'), tab()], 'C70000 C70000'],
  ['and round to the first', LONG_FORM, [click('C70000'), tab(), tab(true)], 'C70000 C70000'],
  ['nor does an arrow stop on the way', LONG_FORM, [click('C70000'), step(-1, 0), tab()], 'B2 B2'],
  ['Tab does where locked cells can be selected, too', OPEN_FORM, [tab(), tab(), tab(), tab(true)], 'D2 D2'],
  ['but arrows step', OPEN_FORM, [click('B2'), step(0, 1)], 'C2 C2'],
  ['a field over several rows is one', { ...OPEN_FORM, ...MERGED }, [tab(), tab(), tab(), tab()], 'B2:C3 B2'],
  ['without fields Tab goes to the next cell', { fields: [], selectLocked: true }, [tab()], 'B1 B1'],
  ['a step skips hidden rows', { hiddenRows: [3, 4, 5] }, [click('B2'), step(1, 0)], 'B6 B6'],
  ['a page is repeated whole', { hiddenRows: [21] }, [step(20, 0)], 'A41 A41'],
  ['in a filtered list it counts the records that show', FILTERED, [click('A3'), step(3, 0)], 'A902 A902'],
  ['also on its way back', FILTERED, [click('A902'), step(-3, 0)], 'A3 A3'],
  ['a step ends at the edge', {}, [click('B2'), step(-9, 0)], 'B1 B1'],
  ['with only hidden rows above it stays', { hiddenRows: [1, 2] }, [click('B3'), step(-1, 0)], 'B3 B3'],
  ['a step leaves a merged area at its far edge', MERGED, [click('B2'), step(1, 0)], 'B4 B4'],
  ['and enters it at its corner', MERGED, [click('D3'), step(0, -1)], 'B2:C3 B2'],
  [
    'the keyboard leaves a title in the column it came from',
    TITLE,
    [click('Z4'), ...times(4, step(-1, 0)), step(1, 0), step(1, 0)],
    'Z3 Z3',
  ],
  ['also in jumps', { ...TITLE, data: ['Z5'] }, [click('Z5'), jump(-1, 0), jump(1, 0)], 'Z5 Z5'],
  ['a click chooses another one', TITLE, [click('Z3'), step(-1, 0), click('Z2'), step(1, 0)], 'A3 A3'],
  ['Tab goes round in the range', {}, [click('A1'), click('C2', true), tab(), tab(), tab()], 'A1:C2 A2'],
  ['Shift+Tab goes round the other way', {}, [click('A1'), click('C2', true), tab(true)], 'A1:C2 C2'],
  ['Enter goes down column by column', {}, [click('A1'), click('C2', true), enter, enter], 'A1:C2 B1'],
  ['a merged area is left like one cell', MERGED, [click('B2'), enter], 'B4 B4'],
  ['also by Tab', MERGED, [click('B2'), tab()], 'D2 D2'],
  [
    'inside a range, covered cells are passed over',
    MERGED,
    [click('A1'), click('C4', true), ...times(5, enter)],
    'A1:C4 B2',
  ],
  ['and left behind the area', MERGED, [click('A1'), click('C4', true), ...times(6, enter)], 'A1:C4 B4'],
  ['backward too', MERGED, [click('A1'), click('C4', true), ...times(4, tab(true)), tab(true)], 'A1:C4 B2'],
  [
    'Enter passes over hidden rows of the range',
    { hiddenRows: [2, 4] },
    [click('A1'), click('B4', true), enter, enter],
    'A1:B4 B1',
  ],
  ['Tab too', { hiddenRows: [2, 4] }, [click('A1'), click('B4', true), tab(), tab()], 'A1:B4 A3'],
  [
    'a range without a row that shows keeps its cell',
    { hiddenRows: [2, 3] },
    [click('A2'), click('A3', true), enter],
    'A2:A3 A2',
  ],
  ['an extension goes on from its end', {}, [click('B2'), step(1, 0, true), step(1, 0, true)], 'B2:B4 B2'],
  [
    'and starts again after a click',
    {},
    [click('B2'), step(1, 0, true), step(1, 0, true), click('D10'), step(1, 0, true)],
    'D10:D11 D10',
  ],
  ['also from where Shift+click left it', {}, [click('B2'), click('D5', true), step(1, 0, true)], 'B2:D6 B2'],
  ['whole columns stay whole while more are taken', {}, [column(1), step(0, 1, true)], `B1:C${MAX_ROWS} B1`],
  ['whole rows too', { data: ['A3'] }, [row(1), step(1, 0, true), jump(1, 0, true)], `A2:${LAST} A2`],
  ['Ctrl+Down ends with the run', { data: ['A1:A5', 'A9'] }, [jump(1, 0)], 'A5 A5'],
  ['on its last row that shows', { data: ['A1:A5', 'A9'], hiddenRows: [5] }, [jump(1, 0)], 'A4 A4'],
  ['over hidden rows', { data: ['A1:A5', 'A9'], hiddenRows: [2, 3] }, [jump(1, 0)], 'A5 A5'],
  ['never to a hidden cell', { data: ['A1', 'A5', 'A9'], hiddenRows: [5] }, [jump(1, 0)], 'A9 A9'],
  ['and upward', { data: ['A1', 'A5:A9'], hiddenRows: [1, 5, 7] }, [click('A9'), jump(-1, 0), jump(-1, 0)], 'A2 A2'],
  ['then goes to the next filled cell', { data: ['A1:A5', 'A9'] }, [click('A5'), jump(1, 0)], 'A9 A9'],
  ['then to the last row', { data: ['A1:A5', 'A9'] }, [click('A9'), jump(1, 0)], `A${MAX_ROWS} A${MAX_ROWS}`],
  ['Ctrl+Right jumps along the row', { data: ['C1:E1'] }, [jump(0, 1), jump(0, 1)], 'E1 E1'],
  ['Ctrl+Left in column A does nothing', {}, [click('A4'), jump(0, -1)], 'A4 A4'],
  ['Ctrl+Up from below goes to the first row', {}, [click('C7'), jump(-1, 0)], 'C1 C1'],
  ['Ctrl+Shift+Down selects the run', { data: ['A1:A5'] }, [jump(1, 0, true)], 'A1:A5 A1'],
  ['Ctrl+End ends where something shows', { data: ['A1:C5'], hiddenRows: [4, 5] }, [app => app.jumpLast()], 'C3 C3'],
  ['but selects all with Shift', { data: ['A1:C5'], hiddenRows: [5] }, [app => app.jumpLast(true)], 'A1:C5 A1'],
  ['Ctrl+Home begins below hidden records', FILTERED, [app => app.selectFirst(3, 0)], 'A500 A500'],
  ['Ctrl+A selects the block with its corners', { data: ['B2:C3', 'D4'] }, [click('C3'), all], 'B2:D4 C3'],
  ['and the sheet the second time', { data: ['B2:C3'] }, [click('C3'), all, all], `A1:${LAST} C3`],
  ['and at once around a lonely cell', { data: ['B2'] }, [click('B2'), all], `A1:${LAST} B2`],
  ['Ctrl+A takes the whole list, however long', { data: ['A1:B5000'] }, [all], 'A1:B5000 A1'],
]
for (const [what, setup, doing, expected] of cases) {
  test(what, () => {
    const app = sheetWith(setup)
    for (const action of doing) action(app)
    assert.equal(state(app), expected)
  })
}

test('data commands take the whole list, however long', () => {
  const app = sheetWith({ data: ['A1:B5000', 'C5001', 'E1'] })
  assert.equal(show(app.currentRegion(0, 0)!), 'A1:C5001')
  assert.equal(app.currentRegion(0, 9), null)
})

test('whole rows and columns are cut at the used area', () => {
  const app = sheetWith({ data: ['A40'] })
  app.selectCols(2)
  assert.equal(show(app.clipRange(app.range)), 'C1:C40')
  const blank = headlessApp()
  blank.selectRows(4)
  assert.equal(show(blank.clipRange(blank.range)), 'A5')
})

test('Enter follows the options, Shift+Enter goes the other way', () => {
  const app = headlessApp()
  app.setSelection(rect('C3'))
  app.options.moveAfterEnter = false
  app.moveAfterEnter(false)
  assert.equal(state(app), 'C3 C3')
  app.options.enterDirection = 'right'
  app.moveAfterEnter(true)
  assert.equal(state(app), 'B3 B3')
})

test('what is typed next goes into a cell that shows, unless the user went to a hidden one by name', () => {
  const hide = { rows: call('hideRows'), cols: call('hideCols') }
  const cases: [selected: string, hidden: keyof typeof hide, active: string][] = [
    ['B3', 'rows', 'B4 B4'],
    ['B3:C5', 'rows', 'B6 B6'],
    ['B3:C5', 'cols', 'D3 D3'],
    ['B1048576', 'rows', 'B1048575 B1048575'],
  ]
  for (const [selected, hidden, after] of cases) {
    const app = sheetWith({ data: ['A1:D9'] })
    app.setSelection(rect(selected))
    perform(app, hide[hidden])
    assert.equal(show(app.range), selected, 'to show it again')
    const steps = app.undo.undos.length
    perform(app, call('clearContents'))
    perform(app, call('fillDir', 'down'))
    assert.equal(app.undo.undos.length, steps, 'nothing changes that nobody sees')
    app.leaveHidden()
    assert.equal(state(app), after)
    app.goToPlace(selected)
    app.leaveHidden()
    assert.equal(show(app.range), selected)
    perform(app, call('clearContents'))
    assert.equal(app.sheet.getValue(2, 1), selected === 'B1048576' ? 1 : null)
  }
  // A merged area shows as long as one of its cells does.
  const merged = sheetWith({ merges: ['A2:A4'], hiddenRows: [2] })
  merged.selectCell(1, 0)
  merged.leaveHidden()
  assert.equal(state(merged), 'A2:A4 A2')
})

test('a row that is selected at its heading has an active cell that shows', () => {
  const app = sheetWith({ hiddenRows: [1] })
  app.sheet.hiddenCols.add(0)
  app.selectRows(4)
  assert.equal(state(app), 'A5:XFD5 B5')
  app.selectCols(2)
  assert.equal(state(app), 'C1:C1048576 C2')
  // Frozen names and headings show, wherever the sheet was scrolled to.
  const frozen = headlessApp()
  frozen.sheet.freeze = { rows: 1, cols: 1 }
  frozen.sheet.view = { top: 300, left: 20 }
  frozen.selectRows(4)
  assert.equal(state(frozen), 'A5:XFD5 A5')
  frozen.selectCols(2)
  assert.equal(state(frozen), 'C1:C1048576 C1')
})
