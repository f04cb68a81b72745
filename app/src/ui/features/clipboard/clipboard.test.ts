import assert from 'node:assert/strict'
import { test } from 'node:test'
import type { ClipContent } from '../../../../bridge.ts'
import { KEY, MAX_COLS, parseAddr } from '../../../engine/core/index.ts'
import { WHOLE_SHEET } from '../../../engine/core/rects.ts'
import type { PasteMode, PasteOptions } from '../../../engine/edit/blocks/index.ts'
import { Workbook } from '../../../engine/index.ts'
import type { Rect } from '../../../engine/types.ts'
import { foldOutline, setLevel } from '../../../engine/workbook/outline.ts'
import { RowSet } from '../../../engine/workbook/row-set.ts'
import type { App } from '../../app.ts'
import { headlessApp, memoryHost, messagesOf } from '../../testing/headless.ts'
import { appWithRows, copyTo, cutTo, inputsOf, pasteText, rect } from '../../testing/sheet-fixture.ts'
import { covering } from '../../widgets/busy.ts'
import { notices } from '../../widgets/index.ts'

interface Window {
  app: App
  clipboard: Partial<ClipContent>
}

/** A window with a clipboard of its own, and cells by their address. */
function windowWith(cells: Record<string, string>): Window {
  const clipboard: Partial<ClipContent> = {}
  const host = Object.assign(memoryHost(), {
    clipWrite: async (content: object) => Object.assign(clipboard, content) && (true as const),
    clipRead: async () => ({ ...clipboard }),
  })
  const app = headlessApp(host)
  for (const [address, text] of Object.entries(cells)) {
    const { r, c } = parseAddr(address)!
    app.wb.setInput(app.sheet, r, c, text)
  }
  return { app, clipboard }
}
/** What another program copies takes the place of all that is there. */
const copyElsewhere = (clipboard: Partial<ClipContent>, text: string): void => {
  Object.assign(clipboard, { text, html: '', own: '' })
}
/** Inputs of a rectangle, rows separated by "/". */
const inputs = (app: App, area: string): string => inputsOf(app, area).join('/').replaceAll('|', ' ')

const pastes: [
  what: string,
  cells: Record<string, string>,
  from: string,
  to: string,
  result: [area: string, inputs: string],
  mode?: PasteMode,
  options?: PasteOptions,
][] = [
  ['references move along', { A1: '7', B1: '=A1' }, 'B1', 'B3', ['B3', '=A3']],
  ['a block over itself', { A1: '1', A2: '2', A3: '3' }, 'A1:A3', 'A2', ['A1:A4', '1/1/2/3']],
  ['a larger selection is filled', { A1: '1', B1: '2' }, 'A1:B1', 'D1:G2', ['D1:G2', '1 2 1 2/1 2 1 2']],
  ['one that is no multiple is not', { A1: '1', A2: '2' }, 'A1:A2', 'D1:D3', ['D1:D3', '1/2/']],
  ['a text stays the text it is', { A1: "'00123" }, 'A1', 'B1', ['B1', "'00123"], 'values'],
  ['the value of a formula', { A1: '=1/0', A2: '=2*3' }, 'A1:A2', 'B1', ['B1:B2', '#DIV/0!/6'], 'values'],
  ['an array spreads from its formula', { A1: '=SEQUENCE(2)' }, 'A1:A2', 'C1', ['C1:C2', '=SEQUENCE(2)/']],
  ['a part of it is a value', { A1: '=SEQUENCE(2)' }, 'A2', 'C1', ['C1', '2']],
  ['as values, all of it', { A1: '=SEQUENCE(2)' }, 'A1:A2', 'C1', ['C1:C2', '1/2'], 'values'],
  ['rows become columns', { A1: '1', A2: '2' }, 'A1:A2', 'C4', ['C4:D4', '1 2'], 'transpose'],
  ['links, to blank cells as well', { A1: '1' }, 'A1:A2', 'C1', ['C1:C2', '=A1/=A2'], 'link'],
  ['blank cells empty what lies under them', { A1: '1', C2: 'x' }, 'A1:A2', 'C1', ['C1:C2', '1/']],
  ['or leave it alone', { A1: '1', C2: 'x' }, 'A1:A2', 'C1', ['C1:C2', '1/x'], 'all', { skipBlanks: true }],
  [
    'adding nothing changes nothing',
    { A1: '1', C1: '5', C2: 'x' },
    'A1:A2',
    'C1',
    ['C1:C2', '6/x'],
    'all',
    { op: 'add' },
  ],
  [
    'texts that read as numbers are numbers, others stay',
    { A1: '2', C1: "'12", C2: 'Total', C3: '=1/0' },
    'A1',
    'C1:C4',
    ['C1:C4', '24/Total/=1/0/'],
    'all',
    { op: 'mul' },
  ],
  [
    'rows that become columns read their own cells',
    { B1: '1', B2: '2', B3: '=SUM(B1:B2)', C3: '=B3/$B$1' },
    'B1:C3',
    'E5',
    ['E5:G6', '1 2 =SUM(E5:F5)/  =G5/$B$1'],
    'transpose',
  ],
  [
    'transposed values are values',
    { A1: '5', B1: '=A1*2' },
    'A1:B1',
    'D1',
    ['D1:D2', '5/10'],
    'values',
    { transpose: true },
  ],
  [
    'transposed formats leave the entries alone',
    { A1: '5', B1: '6', D1: 'x', D2: 'y' },
    'A1:B1',
    'D1',
    ['D1:D2', 'x/y'],
    'formats',
    { transpose: true },
  ],
  ['formulas stay formulas', { A1: '3', C1: '=A1-7' }, 'A1', 'C1', ['C1', '=(A1-7)*3'], 'all', { op: 'mul' }],
  [
    'totals and dates that go on follow what they are worked out from',
    { A1: '10', C1: '5', C2: '=C1+7', C3: '=$E$1*2', C4: '=SUM(C1:C3)', E1: '1' },
    'A1',
    'C1:C4',
    ['C1:C4', '50/=C1+7/=($E$1*2)*10/=SUM(C1:C3)'],
    'all',
    { op: 'mul' },
  ],
  [
    'what is worked out from an entry that stays between others is changed itself',
    { A1: '10', C1: '5', C2: '3 boxes', C3: '=LEN(C2)', C4: '7', D4: '=SUM(C:C)' },
    'A1',
    'C1:D4',
    ['C1:D4', '50 /3 boxes /=(LEN(C2))*10 /70 =SUM(C:C)'],
    'all',
    { op: 'mul' },
  ],
  [
    'one budget is added to another with its total',
    { A1: '1', A2: '2', A3: '=SUM(A1:A2)', C1: '10', C2: '20', C3: '=SUM(C1:C2)' },
    'A1:A3',
    'C1',
    ['C1:C3', '11/22/=SUM(C1:C2)'],
    'all',
    { op: 'add' },
  ],
  ['what is left is counted as in formulas', { A1: '0.1', C1: '0.3' }, 'A1', 'C1', ['C1', '0.2'], 'all', { op: 'sub' }],
  ['dividing by nothing', { A1: '0', C1: '5' }, 'A1', 'C1', ['C1', '#DIV/0!'], 'all', { op: 'div' }],
]
test('what is pasted', async () => {
  for (const [what, cells, from, to, [area, expected], mode, options] of pastes) {
    const { app } = windowWith(cells)
    await copyTo(app, from, to, mode, options)
    assert.equal(inputs(app, area), expected, what)
    assert.equal(app.undo.undos.length, 1)
  }
})

test('what is added to cells changes their numbers and not their formats', async () => {
  const { app } = windowWith({ A1: '8/30/2026', A2: '9/6/2026', C1: '364' })
  app.wb.setStyle(app.sheet, 0, 2, { fill: '#ffff00' })
  await copyTo(app, 'C1', 'A1:A2', 'all', { op: 'add' })
  assert.equal(inputs(app, 'A1:A2'), '46628/46635')
  assert.deepEqual({ ...app.sheet.getStyle(1, 0) }, { numFmt: 'm/d/yyyy' })
})

test('formats, notes, links and merged areas come along, and replace what was there', async () => {
  const { app } = windowWith({ A1: '1/5/2024', A2: 'text' })
  const { wb, sheet } = app
  wb.setStyle(sheet, 1, 0, { numFmt: '@', borders: { t: { style: 'thin' } } })
  wb.setInput(sheet, 1, 0, '007')
  sheet.comments.set(0, { text: 'Note', author: 'Ada' })
  sheet.links.set(0, '#A9')
  sheet.merges = [rect('A2:B2'), rect('D2:D5')]
  await copyTo(app, 'A1:B2', 'D1')
  assert.deepEqual([sheet.getValue(0, 3), sheet.getValue(1, 3)], [45_296, '007'])
  assert.deepEqual([sheet.getStyle(0, 3).numFmt, sheet.getStyle(1, 3).numFmt], ['m/d/yyyy', '@'])
  assert.deepEqual(
    [sheet.comments.get(3)?.text, sheet.links.get(3), sheet.merges],
    ['Note', '#A9', [rect('A2:B2'), rect('D2:E2')]],
  )
  app.setSelection(rect('G1'))
  await app.paste('noBorders')
  assert.deepEqual({ ...sheet.getStyle(1, 6) }, { numFmt: '@' })
})

test('drop-down lists and conditional formats come along, in the place of those that were there', async () => {
  const { app } = windowWith({ A1: '1', A2: '9', B1: '5' })
  const { sheet } = app
  sheet.validations = [
    { type: 'list', source: 'a,b', range: rect('A1:A2') },
    { type: 'whole', v1: '=A1', range: rect('D1:D9') },
  ]
  sheet.condFormats = [{ type: 'cellIs', op: 'gt', v1: '=B1', ranges: [rect('A1:A2')], style: { bold: true } }]
  /** What the rules make of a cell: its format and its list or limit. */
  const ruled = (address: string): string => {
    const { r1: r, c1: c } = rect(address)
    const rule = app.validationFor(r, c)
    return `${app.cf.eval(sheet, r, c) ? 'bold ' : ''}${rule?.source ?? rule?.type ?? '-'}`
  }
  await copyTo(app, 'A1:B2', 'D1')
  assert.deepEqual(['D1', 'D2', 'D3', 'E1'].map(ruled), ['a,b', 'bold a,b', 'whole', '-'])
  await copyTo(app, 'A2', 'G1:G3', 'formats')
  app.wb.setInput(sheet, 2, 6, '3')
  assert.deepEqual(['G1', 'G3'].map(ruled), ['-', 'bold -'])
  await copyTo(app, 'A1:A2', 'G1', 'validation')
  assert.deepEqual([inputs(app, 'G1:G3'), ruled('G2'), ruled('G3')], ['//3', 'a,b', 'bold -'])
  await copyTo(app, 'C1', 'D2')
  assert.equal(ruled('D2'), '-')
  app.doUndo()
  assert.equal(ruled('D2'), 'bold a,b')

  await cutTo(app, 'A1:A2', 'A5')
  // They are still compared with B1 and B2.
  assert.deepEqual(['A1', 'A2', 'A5', 'A6'].map(ruled), ['-', '-', 'a,b', 'bold a,b'])
})

test('a filtered list that is pasted over itself keeps its merged title', async () => {
  for (const mode of ['all', 'valuesSrcFmt'] as const) {
    const app = appWithRows('Fees', 'Town|Fee', 'Rome|=1+2', 'Oslo|=1+3', 'Rome|=1+4')
    app.sheet.merges = [rect('A1:B1')]
    app.selectCell(2, 0)
    app.toggleFilter()
    app.setFilterCriteria(0, { values: ['Rome'] })
    await copyTo(app, 'A1:B5', 'A1:B5', mode)
    assert.deepEqual([app.sheet.merges, inputsOf(app, 'B4')], [[rect('A1:B1')], ['=1+3']], mode)
  }
})

test('merged areas never overlap, whatever is pasted onto them', async () => {
  const cases: [from: string, to: string, merges: string[]][] = [
    ['A1:B1', 'D1', ['A1:B1', 'D1:E1']],
    ['A1:B1', 'E1', ['A1:B1', 'E1:F1']],
    ['A1:B2', 'D1:E4', ['A1:B1', 'D1:E1', 'D3:E3']],
    // One cell goes into the merged one.
    ['C1', 'E1', ['A1:B1', 'E1:F1']],
  ]
  for (const [from, to, merges] of cases) {
    const { app } = windowWith({ A1: '1', C1: '3' })
    app.sheet.merges = [rect('A1:B1'), rect('E1:F1')]
    await copyTo(app, from, to)
    assert.deepEqual(new Set(app.sheet.merges), new Set(merges.map(rect)), `${from} ${to}`)
  }
})

test('a selection to the end of the sheet is not filled with millions of cells', async () => {
  const { app } = windowWith({ A1: '1', F3: 'last' })
  await app.copy()
  app.setSelection(rect('A2:E1048576'))
  await app.paste()
  assert.deepEqual([app.range, app.sheet.cells.size], [rect('A2:E3'), 12])
})

test('pasting waits until the clipboard has what was copied', async () => {
  const { app, clipboard } = windowWith({ A1: '=1+1' })
  copyElsewhere(clipboard, 'older')
  const write = app.api.clipWrite
  app.api.clipWrite = async content => {
    await new Promise(resolve => setTimeout(resolve, 5))
    return write(content)
  }
  const copied = app.copy()
  app.setSelection(rect('B1'))
  await Promise.all([copied, app.paste()])
  assert.equal(inputs(app, 'B1'), '=1+1')
})

test('rows grow for what is pasted into them', async () => {
  const { app, clipboard } = windowWith({ A1: 'Title' })
  app.wb.setStyle(app.sheet, 0, 0, { size: 20 })
  await app.copy()
  app.setSelection(rect('A3'))
  await app.paste()
  copyElsewhere(clipboard, 'x\t"two\nlines"\n')
  app.setSelection(rect('A5'))
  await app.paste()
  assert.deepEqual(
    [...app.sheet.rowHeights],
    [
      [0, 35],
      [2, 35],
      [4, 38],
    ],
  )
})

test('copied cells are found where they stand now; what came apart is pasted as its text', async () => {
  const cases: [what: string, change: (app: App) => unknown, pasted: string][] = [
    ['rows above them', app => app.insertRows(), '=D9+1'],
    ['rows above them, taken back', app => [app.insertRows(), app.doUndo()], '3'],
    ['cells above them', app => app.shiftCells(rect('B1:B2'), 'down', true), '=D7+1'],
    ['cells elsewhere', app => app.shiftCells(rect('F1'), 'down', true), '=D9+1'],
    ['a place of their own', app => app.moveRange(rect('B5'), rect('C5'), false), '3'],
    ['no place', app => [app.setSelection(rect('B5')), app.deleteRows()], '3'],
  ]
  for (const [what, change, pasted] of cases) {
    const { app } = windowWith({ A5: '2', B5: '=A5+1' })
    app.setSelection(rect('B5'))
    await app.copy()
    app.setSelection(rect('A1:A3'))
    await change(app)
    app.setSelection(rect('E9'))
    await app.paste()
    assert.equal(inputs(app, 'E9'), pasted, what)
  }
})

test('what was cut moves, and formulas follow it', async () => {
  const { app } = windowWith({ A1: '5', B1: '=A1', D1: '=SUM(A1:A2)', D2: '=SUM(A1:A9)' })
  const other = app.wb.addSheet('Other')
  app.wb.setInput(other, 0, 0, '=Sheet1!$A$1')
  await cutTo(app, 'A1:A2', 'C3')
  assert.equal(inputs(app, 'A1:D3'), ' =C3  =SUM(C3:C4)/   =SUM(A1:A9)/  5 ')
  assert.equal(other.getCell(0, 0)?.input, '=Sheet1!$C$3')
  assert.equal(other.getValue(0, 0), 5)
  app.doUndo()
  assert.equal(inputs(app, 'A1:D3'), '5 =A1  =SUM(A1:A2)/   =SUM(A1:A9)/   ')
  assert.equal(other.getCell(0, 0)?.input, '=Sheet1!$A$1')
  app.doRedo()
  assert.equal(inputs(app, 'B1:D1'), '=C3  =SUM(C3:C4)')

  await cutTo(app, 'B1', 'B2', other)
  assert.deepEqual([inputs(app, 'B2'), app.wb.sheets[0]!.getCell(0, 1)], ['=Sheet1!C3', undefined])

  // Cells that were selected upward are filled from the top.
  await app.cut()
  app.selectCell(6, 0)
  app.selectCell(4, 0, true)
  await app.paste()
  assert.equal(inputs(app, 'A5'), '=Sheet1!C3')
})

test('pasted texts that end in a number are not cut off, so that they stay what they are', async () => {
  const app = headlessApp()
  await pasteText(app, 'A1', 'No\tPart\tNote\nR-2026-000017\tA 1\tas ordered in 2026')
  const { sheet } = app
  const needed = app.grid.textWidth('R-2026-000017', '')
  assert.ok(sheet.ownColWidth(0) >= needed && needed > sheet.defaultColW)
  assert.deepEqual([...sheet.colWidths.keys()], [0])
})

test('whole rows, columns and sheets take their sizes, groups and formats along', async () => {
  const ROW_END = 16_383
  const ALL = { r1: 0, c1: 0, r2: 1_048_575, c2: ROW_END }
  const form = ({ sheet }: App): unknown => [
    [...sheet.rowHeights],
    [...sheet.rowLevels],
    [...sheet.colWidths],
    [...sheet.hiddenRows],
  ]
  const cases: [what: string, range: Rect, to: string, elsewhere: boolean, isCut: boolean, expected: unknown][] = [
    [
      'rows cut',
      { r1: 2, c1: 0, r2: 4, c2: ROW_END },
      'A8',
      false,
      true,
      [[[8, 60]], [8, 9].map(r => [r, 1]), [[2, 150]], [9]],
    ],
    [
      'rows copied',
      { r1: 2, c1: 0, r2: 4, c2: ROW_END },
      'A8',
      true,
      false,
      [[[8, 60]], [8, 9].map(r => [r, 1]), [], [9]],
    ],
    ['a column copied', { ...ALL, c1: 2, c2: 2 }, 'E1', true, false, [[], [], [[4, 150]], []]],
    ['the sheet copied', ALL, 'A1', true, false, [[[3, 60]], [3, 4].map(r => [r, 1]), [[2, 150]], [4]]],
    ['a block of cells', rect('A3:C5'), 'A8', true, false, [[], [], [], []]],
  ]
  for (const [what, range, to, isElsewhere, isCut, expected] of cases) {
    const { app } = windowWith({ A1: 'Estimate', A3: 'Walls', A4: 'Bricks', A5: 'Mortar', C4: '7' })
    const { sheet } = app
    sheet.rowHeights.set(3, 60)
    for (const r of [3, 4]) sheet.rowLevels.set(r, 1)
    sheet.colWidths.set(2, 150)
    sheet.hiddenRows.add(4)
    const before = form(app)
    app.outlineGroups(sheet, 'row')
    app.setSelection(range)
    await app.copy(isCut)
    if (isElsewhere) app.activateSheet(app.wb.addSheet('Second'))
    app.setSelection(rect(to))
    await app.paste()
    assert.deepEqual(form(app), expected, what)
    const grouped = app.outlineGroups(app.sheet, 'row').flatMap(({ a, b }) => [a, b])
    assert.deepEqual(grouped, [...app.sheet.rowLevels.keys()], what)
    app.doUndo()
    assert.deepEqual(form(app), isElsewhere ? [[], [], [], []] : before, what)
  }
})

test('a whole column or row that goes to another one by arrow keys stays in line below frozen headings', async () => {
  for (const isCut of [false, true]) {
    const { app } = windowWith({ A1: 'Game', B1: 'Goals', B2: '3', B3: '1' })
    const { grid } = app
    Object.defineProperty(grid, 'view', { value: { ...grid.view, top: 1, left: 1 } })
    const move = async (select: () => void, dr: number, dc: number): Promise<void> => {
      select()
      await app.copy(isCut)
      app.moveActive(dr, dc)
      await app.paste()
    }
    await move(() => app.selectCols(1), 0, 2)
    assert.equal(inputs(app, 'D1:D4'), 'Goals/3/1/')
    await move(() => app.selectRows(0), 6, 0)
    assert.equal(inputs(app, 'A7:D7'), isCut ? 'Game   Goals' : 'Game Goals  Goals')
    // A cell that was chosen is where they begin.
    app.selectCols(3)
    await app.copy()
    app.selectCell(10, 6)
    await app.paste()
    assert.equal(inputs(app, 'G12'), '3')
  }
})

test('column widths are pasted as they show, the usual one too', async () => {
  const { app } = windowWith({ A1: '1' })
  const { sheet } = app
  for (const [c, width] of [
    [1, 90],
    [3, 200],
    [4, 200],
  ] as const)
    sheet.colWidths.set(c, width)
  await copyTo(app, 'A1:B1', 'D1', 'colWidths')
  assert.deepEqual(
    [3, 4].map(c => sheet.ownColWidth(c)),
    [sheet.defaultColW, 90],
  )
  app.doUndo()
  assert.deepEqual(
    [3, 4].map(c => sheet.ownColWidth(c)),
    [200, 200],
  )
})

test('a rule stays one where it is pasted, and so does what it compares', async () => {
  const { app } = windowWith({ B2: '100', B3: '50', B4: '20', B5: '80' })
  const { sheet } = app
  const ranges = (): unknown => sheet.condFormats.map(rule => rule.ranges.map(({ r1, c1, r2, c2 }) => [r1, c1, r2, c2]))
  sheet.condFormats = [
    { type: 'dataBar', ranges: [rect('B2:B5')] },
    { type: 'formula', formula: '=B2>$C$1', ranges: [rect('A2:C5')], style: { bold: true } },
  ]
  const before = ranges()
  await copyTo(app, 'B4', 'B3')
  assert.deepEqual(ranges(), before)
  await copyTo(app, 'A5:C5', 'A6')
  assert.deepEqual(ranges(), [[[1, 1, 5, 1]], [[1, 0, 5, 2]]])
  assert.equal(sheet.condFormats[1]?.formula, '=B2>$C$1')
})

test('what hidden columns hold is only replaced by someone who agrees', async () => {
  const { app } = windowWith({ A1: '1', B1: '2', A2: '3', B2: 'kept' })
  app.sheet.hiddenCols.add(1)
  let agrees = false
  app.dialogs.confirm = async () => agrees
  app.setSelection(rect('A1:B1'))
  await app.copy()
  for (const expected of ['3 kept', '1 2']) {
    app.setSelection(rect('A2'))
    await app.paste()
    assert.equal(inputs(app, 'A2:B2'), expected)
    agrees = true
  }
  agrees = false
  app.fillDrag(rect('A1'), rect('A1:C1'), false)
  await Promise.resolve()
  assert.equal(inputs(app, 'A1:C1'), '1 2 ')
})

test('the text of another program is typed in', async () => {
  const { app, clipboard } = windowWith({ A1: '1' })
  await app.copy()
  copyElsewhere(clipboard, 'a\t$5\r\n"two\nlines"\t\r\n')
  app.setSelection(rect('C1'))
  await app.paste()
  assert.equal(inputs(app, 'C1:D2'), 'a $5/two\nlines ')
  assert.deepEqual([app.sheet.getValue(0, 3), app.sheet.getStyle(0, 3).numFmt, app.range], [5, '$#,##0', rect('C1:D2')])

  // Nothing of it is lost at the end of the sheet.
  app.setSelection(rect('A1048576'))
  await app.paste()
  assert.deepEqual([inputs(app, 'A1048576:B1048576'), messagesOf(app).length], [' ', 1])
})

test('a record that leaves a table and comes back reads all of the list again', async () => {
  const drag = (app: App, from: string, to: string): Promise<void> => app.moveRange(rect(from), rect(to), false)
  for (const move of [cutTo, drag]) {
    const { app } = windowWith({ A1: 'Family', B1: 'Rank', C1: 'Rate', E1: '2', E2: '3' })
    const { wb, sheet } = app
    for (const [i, name] of [...'abcabca'].entries()) {
      const row = i + 2
      // One record has a rate of its own.
      const inputs = [name, `=COUNTIF(A$2:A${row},A${row})`, `=B${row}*$E$${name === 'c' ? 2 : 1}`]
      for (const [c, input] of inputs.entries()) wb.setInput(sheet, i + 1, c, input)
    }
    wb.addTable(sheet, rect('A1:C8'))
    await move(app, 'A4:C4', 'G20:I20')
    app.setSelection(rect('A4:C4'))
    app.deleteTableRows()
    await move(app, 'G20:I20', 'A8:C8')
    assert.equal(inputs(app, 'A8:C8'), 'c =COUNTIF(A$2:A8,A8) =B8*$E$2')
    app.doUndo()
    assert.equal(inputs(app, 'A8:C8'), '  ')
  }
})

test('several ranges that are still selected become values in their own places', async () => {
  const { app } = windowWith({ A1: '=1+1', A2: '5', A3: '=2+2', A4: '6', A5: '=3+3', A6: '7' })
  const select = (...areas: string[]): void => {
    app.setSelection(rect(areas[0]!))
    app.sel.ranges = areas.map(rect)
  }
  select('A1', 'A3', 'A5')
  await app.copy()
  await app.paste()
  assert.equal(inputs(app, 'A1:A7'), '=1+1/5/=2+2/6/=3+3/7/')
  await app.paste('values')
  assert.equal(inputs(app, 'A1:A7'), '2/5/4/6/6/7/')
  app.doUndo()
  assert.equal(inputs(app, 'A1:A7'), '=1+1/5/=2+2/6/=3+3/7/')
  await app.paste('transpose')
  assert.equal(messagesOf(app).at(-1), "This action won't work on multiple selections.")
  // Elsewhere they close up.
  app.selectCell(0, 2)
  await app.paste('values')
  assert.equal(inputs(app, 'C1:C4'), '2/4/6/')
})

test('a formula of several lines goes into one cell, several formulas into theirs', async () => {
  const { app, clipboard } = windowWith({ A1: '4' })
  const cases: [text: string, inputs: (string | null)[]][] = [
    ['=LET(\n\tx, A1,\n\tx * 2\n)\n', ['=LET(\n\tx, A1,\n\tx * 2\n)', null]],
    ['=SUM(\r\n  A1,\r\n  2\r\n)\r\n', ['=SUM(\n  A1,\n  2\n)', null]],
    ['=A1\n=A1+1\n', ['=A1', '=A1+1']],
    ['=A1\n-5\n', ['=A1', '-5']],
  ]
  for (const [text, inputs] of cases) {
    copyElsewhere(clipboard, text)
    app.selectCell(3, 3)
    await app.paste()
    assert.deepEqual(
      [3, 4].map(r => app.sheet.getCell(r, 3)?.input ?? null),
      inputs,
    )
    app.doUndo()
  }
})

/** A list with a formula in each record, of which a filter or folded groups hide some rows. */
function listWith(unseen: 'filtered' | 'folded', rows: readonly number[]): Window {
  const list = windowWith({ A1: 'Item', B1: 'Sum', C1: 'Twice' })
  const { wb, sheet } = list.app
  for (const [i, item] of ['a', 'b', 'c', 'd', 'e'].entries()) {
    wb.setValue(sheet, i + 1, 0, item)
    wb.setValue(sheet, i + 1, 1, i + 1)
    wb.setInput(sheet, i + 1, 2, `=B${i + 2}*2`)
  }
  if (unseen === 'filtered') sheet.filteredRows = new RowSet(rows)
  else {
    for (const r of rows) setLevel(sheet, 'row', r, 1)
    foldOutline(sheet, 'row', () => true)
  }
  return list
}

test('only what shows is copied and cut, closed up, into the rows that show', async () => {
  const cases: [what: string, from: string, to: string, cut: boolean, place: string, there: string, here: string][] = [
    ['copied below', 'A2:C6', 'A9', false, 'A9:C11', 'a 1 =B9*2/c 3 =B10*2/e 5 =B11*2', 'a/b/c/d/e'],
    ['copied beside', 'B2:B6', 'E2', false, 'E2:E6', '1//3//5', 'a/b/c/d/e'],
    ['copied without what they read', 'C2:C6', 'E9', false, 'E9:E11', '2/6/10', 'a/b/c/d/e'],
    ['copied to the end of their column', 'C2:C6', 'C7', false, 'C7:C9', '=B7*2/=B8*2/=B9*2', 'a/b/c/d/e'],
    ['cut', 'A2:C6', 'A9', true, 'A9:C11', 'a 1 =B9*2/c 3 =B10*2/e 5 =B11*2', '/b//d/'],
    ['cut beside', 'A2:A6', 'E2', true, 'E2:E6', 'a//c//e', '/b//d/'],
    ['one cell over a selection', 'B2', 'A2:A6', false, 'A2:A6', '1/b/1/d/1', '1/b/1/d/1'],
    ['two cells', 'B9:B10', 'A2', false, 'A2:A6', 'x/b/y/d/e', 'x/b/y/d/e'],
    ['a whole row', 'A9:XFD9', 'A2:XFD6', false, 'B2:B6', 'x/2/x/4/x', '/b//d/'],
    ['two cells cut', 'B9:B10', 'A2', true, 'A2:A6', 'x/b/y/d/e', 'x/b/y/d/e'],
  ]
  for (const unseen of ['filtered', 'folded'] as const) {
    for (const [what, from, to, cut, place, there, here] of cases) {
      const { app } = listWith(unseen, [2, 4])
      app.wb.setValue(app.sheet, 8, 1, 'x')
      app.wb.setValue(app.sheet, 9, 1, 'y')
      const before = inputs(app, 'A1:F12')
      app.setSelection(rect(from))
      await app.copy(cut)
      app.setSelection(rect(to))
      await app.paste()
      assert.equal(inputs(app, place), there, `${unseen}: ${what}`)
      assert.equal(inputs(app, 'A2:A6'), here, `${unseen}: ${what}`)
      app.doUndo()
      assert.equal(inputs(app, 'A1:F12'), before, `${unseen}: ${what}, undone`)
    }
  }
})

test('who pastes the formulas of what a filter shows gets them, also without the cells that they read', async () => {
  const { app } = listWith('filtered', [2, 4])
  app.setSelection(rect('C2:C6'))
  await app.copy()
  app.setSelection(rect('E9'))
  await app.paste('formulas')
  assert.equal(inputs(app, 'E9:E11'), '=D9*2/=D10*2/=D11*2')
})

test('a record that is cut to another sheet and back is in the balance again', async () => {
  const formulas = [2, 3, 4, 5, 6, 7].map(r => (r === 2 ? '=A2' : `=B${r - 1}+A${r}`))
  const app = appWithRows('In|Balance', ...formulas.map((formula, i) => `${i + 1}|${formula}`))
  const other = app.wb.addSheet()
  const home = app.sheet
  await cutTo(app, 'A4:B4', 'A9', other)
  assert.equal(home.getCell(4, 1)?.input, '=B3+A5')
  await cutTo(app, 'A9:B9', 'A4', home)
  assert.deepEqual(inputsOf(app, 'B2:B7'), formulas)
})

test('a balance over two columns leaves out a record that is cut to another sheet', async () => {
  const record = (r: number): string => `${r === 2 ? '100' : `=D${r - 1}`}|${r}|1|=A${r}+B${r}-C${r}`
  const app = appWithRows('Before|In|Out|After', ...[2, 3, 4, 5, 6].map(record))
  const [home, other] = [app.sheet, app.wb.addSheet()]
  await cutTo(app, 'A4:D4', 'A1', other)
  app.activateSheet(home)
  assert.deepEqual(inputsOf(app, 'A5:A6'), ['=D3', '=D5'])
})

test('a line of a calculation that is cut to another sheet stays what the others read', async () => {
  const sales = ['Item|Value', 'Price|10', 'Pieces|5', 'Sales|=B2*B3', 'Tax|=B4*0.2', 'Left|=B4-B5']
  const discounts = ['Item|Value', 'Price|78.125', 'Member|=B2*0.8', 'Friend|=B3*0.8', 'Early|=B4*0.8', 'Paid|=B5']
  for (const [r, lines] of [3, 4, 5].flatMap(r => [sales, discounts].map(lines => [r, lines] as const))) {
    const app = appWithRows(...lines)
    const [home, other] = [app.sheet, app.wb.addSheet()]
    await cutTo(app, `A${r}:B${r}`, 'A1', other)
    assert.equal(home.getValue(5, 1), 40, lines[r - 1])
  }
})

test('a record that is cut from a table to another sheet leaves a blank one, and what is typed there counts', async () => {
  const balances = [2, 3, 4, 5, 6, 7].map(r => (r === 2 ? '=A2' : `=B${r - 1}+A${r}`))
  for (const r of [2, 4, 7]) {
    const app = appWithRows('In|Balance', ...balances.map((balance, i) => `${i + 1}|${balance}`))
    app.doCreateTable(rect('A1:B7'), true, null)
    const [home, other] = [app.sheet, app.wb.addSheet()]
    await cutTo(app, `A${r}:B${r}`, 'D4', other)
    app.activateSheet(home)
    app.commitEdit({ uid: home.uid, r: r - 1, c: 0 }, '100')
    assert.deepEqual(inputsOf(app, 'B2:B7'), balances)
    assert.equal(home.getValue(6, 1), 121 - (r - 1))
  }
})

test('the totals of a cash book that are cut to another sheet and back stay totals', async () => {
  const balances = [2, 3, 4, 5, 6].map(r => (r === 2 ? '=B2-C2' : `=D${r - 1}+B${r}-C${r}`))
  const records = balances.map((balance, i) => `r${i}|${i + 2}|1|${balance}`)
  const app = appWithRows('Day|In|Out|Balance', ...records, '|', 'Sum|=SUM(B2:B6)|=SUM(C2:C6)|=B8-C8')
  const before = inputsOf(app, 'A1:D10')
  const [home, other] = [app.sheet, app.wb.addSheet()]
  for (const [from, on, to] of [
    ['A7:D9', other, 'A13'],
    ['A13:D15', home, 'A7'],
  ] as const) {
    await cutTo(app, from, to, on)
  }
  assert.deepEqual(inputsOf(app, 'A1:D10'), before)
})

test('what folded groups hold stays when their summing rows go elsewhere and the blank rows are deleted', async () => {
  const cases: [isFirst: boolean, texts: string[], levelled: number[], rows: [number, number]][] = [
    [true, ['One', 'a', 'Two', 'b'], [1, 3], [0, 2]],
    [false, ['a', 'One', 'b', 'Two'], [0, 2], [1, 3]],
  ]
  for (const [isFirst, texts, levelled, [r1, r2]] of cases) {
    const { app } = windowWith(Object.fromEntries(texts.map((text, i) => [`A${i + 1}`, text])))
    const { sheet } = app
    sheet.summaryAbove = isFirst
    for (const r of levelled) setLevel(sheet, 'row', r, 1)
    foldOutline(sheet, 'row', () => true)
    app.setSelection({ r1, c1: 0, r2, c2: MAX_COLS - 1 })
    await app.copy(true)
    app.setSelection(rect('A9'))
    await app.paste()
    app.setSelection({ r1, c1: 0, r2, c2: MAX_COLS - 1 })
    app.deleteRows()
    assert.equal(inputs(app, 'A1:A8'), 'a/b/////One/Two', String(isFirst))
  }
})

test('records that a filter shows calculate as the others of their table do, also when they are copied below it', async () => {
  const { app } = listWith('filtered', [])
  app.wb.addTable(app.sheet, rect('A1:C6'))
  const setColumn = (formula: string): void => void app.commitEdit({ uid: app.sheet.uid, r: 1, c: 2 }, formula)
  setColumn('=[@Sum]*3')
  app.sheet.filteredRows = new RowSet([2, 4])
  app.setSelection(rect('A2:C6'))
  await app.copy()
  for (const to of ['A7', 'E7']) {
    app.setSelection(rect(to))
    await app.paste()
  }
  assert.equal(inputs(app, 'A7:C9'), 'a 1 =[@Sum]*3/c 3 =[@Sum]*3/e 5 =[@Sum]*3')
  assert.equal(inputs(app, 'E7:G9'), 'a 1 =F7*3/c 3 =F8*3/e 5 =F9*3')
  // Over the first records, too.
  app.setSelection(rect('A4:C6'))
  await app.copy()
  app.setSelection(rect('A2'))
  await app.paste()
  assert.equal(inputs(app, 'A2:C2'), 'c 3 =[@Sum]*3')
  setColumn('=[@Sum]*4')
  assert.equal(inputs(app, 'C7:C9'), '=[@Sum]*4/=[@Sum]*4/=[@Sum]*4')

  // What they read of another table, they go on reading.
  app.wb.setValue(app.sheet, 0, 9, 'Rate')
  app.wb.addTable(app.sheet, rect('J1:J2')).name = 'Rates'
  setColumn('=SUM(Rates[Rate])*[@Sum]')
  app.sheet.filteredRows = new RowSet([2, 4])
  app.setSelection(rect('A2:C4'))
  await app.copy()
  app.setSelection(rect('E20'))
  await app.paste()
  assert.equal(inputs(app, 'G20:G21'), '=SUM(Rates[Rate])*F20/=SUM(Rates[Rate])*F21')
})

test('records that a filter shows go on from one another where they are copied or cut below the last one', async () => {
  for (const isCut of [false, true]) {
    const { app } = listWith('filtered', [])
    app.wb.addTable(app.sheet, rect('A1:C6'))
    for (const r of [2, 3, 4, 5, 6]) app.wb.setInput(app.sheet, r - 1, 2, r === 2 ? '=B2' : `=C${r - 1}+B${r}`)
    app.sheet.filteredRows = new RowSet([2, 4])
    app.setSelection(rect('A2:C6'))
    await app.copy(isCut)
    app.setSelection(rect('A7'))
    await app.paste()
    assert.equal(inputs(app, 'A7:C9'), 'a 1 =C6+B7/c 3 =C7+B8/e 5 =C8+B9')
    assert.equal(app.sheet.getValue(8, 2), isCut ? 15 : 24)
  }
})

test('the total of what a filter shows adds up its copies, and a tax is calculated from that', async () => {
  const records = ['a|2|=B2*3', 'b|4|=B3*3', 'a|1|=B4*3', 'b|9|=B5*3']
  const cases: [total: string, folded: number[], copied: string[]][] = [
    ['=SUBTOTAL(9,C2:C5)', [], ['=SUBTOTAL(9,G10:G11)', '=G12*25%', '=G12+G13']],
    ['=SUBTOTAL(109,$C$2:$C$5)', [], ['=SUBTOTAL(109,G10:G11)', '=G12*25%', '=G12+G13']],
    // What comes with other records, or without its own ones, stays what it was.
    ['=SUM(C2:C5)', [], ['48', '12', '60']],
    ['=SUBTOTAL(9,C1:C5,J1:J5)', [], ['9', '=G12*25%', '=G12+G13']],
    ['=SUBTOTAL(9,C2:C5)', [3], ['9', '2.25', '11.25']],
  ]
  for (const [total, folded, copied] of cases) {
    const app = appWithRows('Who|N|Sum', ...records, `Net||${total}`, 'Tax||=C6*25%', 'Due||=C6+C7')
    app.setSelection(rect('A1:C5'))
    app.toggleFilter()
    app.selectCell(1, 0)
    app.filterBySelected()
    for (const r of folded) setLevel(app.sheet, 'row', r, 1)
    if (folded.length > 0) foldOutline(app.sheet, 'row', () => true)
    app.setSelection(rect('A1:C8'))
    await app.copy()
    app.setSelection(rect('E9'))
    await app.paste()
    assert.deepEqual(inputsOf(app, 'G10:G14').filter(Boolean).slice(-3), copied, total)
  }
})

test('a record that comes above the first one begins the balance, whatever else the table calculates', async () => {
  const rows = [4, 5, 6, 7, 8]
  const balances = rows.map(r => (r === 4 ? '=A4' : `=B${r - 1}+A${r}`))
  const lastThree = rows.map(r => `=SUM(A${Math.max(4, r - 2)}:A${r})`)
  const records = rows.map((r, i) => `${r}|${balances[i]}|${lastThree[i]}`)
  const app = appWithRows('Cash book', '', 'In|Balance|Last three', ...records)
  app.doCreateTable(rect('A3:C8'), true, null)
  app.selectRows(3)
  app.insertRows()
  await cutTo(app, 'A6:C6', 'A4')
  app.selectRows(5)
  app.deleteRows()
  assert.deepEqual(inputsOf(app, 'B4:B8'), balances)
  assert.equal(app.wb.circular, null)
})

test('the total of a filtered table stays with the records that stay', async () => {
  const { app } = listWith('filtered', [])
  const table = app.wb.addTable(app.sheet, rect('A1:C6'))
  app.selectCell(1, 0)
  app.toggleTotalRow()
  const total = inputs(app, 'A7:C7')
  app.filterBySelected()
  for (const to of ['A12', 'E1']) {
    await cutTo(app, 'A1:C7', to)
    assert.equal(inputs(app, 'A1:A7'), 'Item//b/c/d/e/Total', to)
    assert.deepEqual([inputs(app, 'A7:C7'), table.r2], [total, 6], to)
    app.doUndo()
  }
})

test('the totals of a plain list stay with the records that a filter hides, and so does a tax on them', async () => {
  const records = ['a|2|=B2', 'b|4|=C2+B3', 'a|1|=C3+B4', 'b|9|=C4+B5']
  for (const total of ['=SUM(B2:B5)', '=SUBTOTAL(9,B2:B5)']) {
    const app = appWithRows('Who|Sum|Balance', ...records, `Net|${total}`, 'Tax|=B6*25%', 'Due|=B6+B7')
    app.setSelection(rect('A1:C5'))
    app.toggleFilter()
    app.selectCell(1, 0)
    app.filterBySelected()
    const [home, other] = [app.sheet, app.wb.addSheet()]
    await cutTo(app, 'A1:C8', 'A1', other)
    assert.deepEqual(inputsOf(app, 'A1:A5'), ['Who', 'a', 'a', '', ''])
    app.activateSheet(home)
    assert.deepEqual(inputsOf(app, 'B6:B8'), [total, '=B6*25%', '=B6+B7'])
    app.clearAllFilters()
    assert.equal(home.getValue(7, 1), 16.25)
  }
})

test('what is pasted while the chosen cell is hidden goes over the next record only if the user agrees', async () => {
  for (const agrees of [false, true]) {
    const { app } = listWith('filtered', [2, 4])
    app.wb.addTable(app.sheet, rect('A1:C6'))
    app.dialogs.confirm = async () => agrees
    await copyTo(app, 'B2', 'A3')
    await new Promise(setImmediate)
    assert.equal(inputs(app, 'A2:A6'), agrees ? 'a/b/1/d/e' : 'a/b/c/d/e')
    assert.equal(app.sheet.tables[0]!.r2, 5)
  }
})

test('dragging takes only what shows along, too', async () => {
  for (const copy of [false, true]) {
    const { app } = listWith('filtered', [2, 4])
    await app.moveRange(rect('A2:B6'), rect('A9:B13'), copy)
    assert.equal(inputs(app, 'A9:B12'), 'a 1/c 3/e 5/ ')
    assert.equal(inputs(app, 'A2:A6'), copy ? 'a/b/c/d/e' : '/b//d/')
  }
  // Whole columns move as they are.
  const { app } = listWith('filtered', [2, 4])
  await app.moveRange(rect('A1:A1048576'), rect('F1:F1048576'), false)
  assert.equal(inputs(app, 'F1:F6'), 'Item/a/b/c/d/e')
})

test('what another program has copied goes into the rows that show', async () => {
  const { app, clipboard } = listWith('filtered', [2, 4])
  copyElsewhere(clipboard, '1\r\n2\r\n3\r\n4\r\n')
  app.setSelection(rect('A2'))
  await app.paste()
  assert.equal(inputs(app, 'A2:A7'), '1/b/2/d/3/4')
})

test('more values than records that show go over what stands below the list only if the user agrees', async () => {
  for (const agrees of [false, true]) {
    const { app, clipboard } = listWith('filtered', [2, 4])
    app.wb.setInput(app.sheet, 6, 0, '=COUNTA(A2:A6)')
    app.sheet.filter = { ...rect('A1:C6'), criteria: {} }
    app.dialogs.confirm = async () => agrees
    clipboard.text = '1\r\n2\r\n3\r\n4\r\n'
    app.setSelection(rect('A2'))
    await app.paste()
    await new Promise(setImmediate)
    assert.equal(inputs(app, 'A2:A7'), agrees ? '1/b/2/d/3/4' : 'a/b/c/d/e/=COUNTA(A2:A6)')
  }
})

test('a longer list with its headings goes between the hidden records of a filtered one only if the user agrees', async () => {
  const cases: [to: string, rows: number, asks: boolean][] = [
    ['A1', 5, true],
    // As many as show, perhaps changed in another program, and records without headings.
    ['A1', 4, false],
    ['A2', 5, false],
  ]
  for (const [to, rows, asks] of cases) {
    const { app, clipboard } = listWith('filtered', [2, 4])
    app.wb.addTable(app.sheet, rect('A1:C6'))
    let question = ''
    app.dialogs.confirm = async text => {
      question = text
      return false
    }
    copyElsewhere(clipboard, 'Item\tSum\tTwice\r\n'.repeat(rows))
    app.setSelection(rect(to))
    await app.paste()
    assert.deepEqual([/clear the filter/.test(question), inputs(app, 'A2') === 'a'], [asks, asks], `${rows} to ${to}`)
  }
})

test('what was copied stays what showed then, also in the list of copies', async () => {
  const { app, clipboard } = listWith('filtered', [2, 4])
  app.setSelection(rect('A2:C6'))
  await app.copy()
  assert.equal(clipboard.text, 'a\t1\t2\r\nc\t3\t6\r\ne\t5\t10\r\n')
  app.sheet.filteredRows = new RowSet()
  app.setSelection(rect('A9'))
  await app.paste()
  await app.loadRest()
  await app.pasteClip(app.clips[0]!, { r: 8, c: 4 })
  for (const place of ['A9:B12', 'E9:F12']) assert.equal(inputs(app, place), 'a 1/c 3/e 5/ ')
})

test('marked ranges are copied together when they share their rows or columns; formulas as values', async () => {
  const cases: [ranges: string[], result: string | null, filtered?: number[]][] = [
    [['A1:C1', 'A3:C3', 'A6:C6'], 'Item Sum Twice/b 2 4/e 5 10'],
    [['C2:C3', 'A2:A3'], 'a 2/b 4'],
    [['A1:A2', 'C1:C2', 'A5:A5', 'C5:C5'], 'Item Twice/a 2/d 8'],
    [['A1:A6', 'C1:C6'], 'Item Twice/a 2/c 6/e 10', [2, 4]],
    [['A3', 'C3'], 'b 4', [2, 4]],
    [['A1:A2', 'C2:C3'], null],
    [['A1:B2', 'A2:B3'], null],
  ]
  for (const [ranges, result, filtered = []] of cases) {
    const { app } = listWith('filtered', filtered)
    app.sel.ranges = ranges.map(rect)
    await app.copy()
    if (result === null) {
      assert.match(messagesOf(app).at(-1)!, /^This action won't work on multiple selections, unless/)
      continue
    }
    app.setSelection(rect('A9'))
    await app.paste()
    const rows = result.split('/')
    const end = 'ABC'[rows[0]!.split(' ').length - 1]
    assert.equal(inputs(app, `A9:${end}${8 + rows.length}`), result)
  }
})

test('who copies marked columns hears that the rows of folded groups stay', async t => {
  const { app } = listWith('folded', [2, 4])
  const said = t.mock.method(notices, 'show', () => null)
  app.sel.ranges = ['A1:A6', 'C1:C6'].map(rect)
  await app.copy()
  assert.match(String(said.mock.calls[0]?.arguments[0]), /^The rows of folded groups are not copied/)
})

test('totals of folded groups are copied as numbers, formats and rules along with them', async () => {
  const { app } = windowWith({ A1: 'a', B1: '1', A2: 'A', B2: '=SUBTOTAL(9,B1:B1)', A3: 'b', B3: '2', A4: 'B' })
  const { wb, sheet } = app
  wb.setInput(sheet, 3, 1, '=SUBTOTAL(9,B3:B3)')
  wb.setStyle(sheet, 3, 1, { bold: true })
  sheet.condFormats = [{ type: 'cellIs', op: 'gt', v1: 1, ranges: [rect('B3:B4')], style: { fill: '#ff0000' } }]
  for (const r of [0, 2]) setLevel(sheet, 'row', r, 1)
  foldOutline(sheet, 'row', () => true)
  await copyTo(app, 'A1:B4', 'D7')
  assert.equal(inputs(app, 'D7:E8'), 'A 1/B 2')
  assert.equal(sheet.getStyle(7, 4).bold, true)
  assert.deepEqual(sheet.condFormats[0]!.ranges, [rect('B3:B4'), rect('E8')])
})

test('cells copied in another window arrive as they looked', async () => {
  const { app, clipboard } = windowWith({})
  copyElsewhere(clipboard, '002434\t12/31/2024\t+4144047711700\t4006381333931000017\r\n')
  await app.paste()
  const { sheet } = app
  const values = [0, 1, 2, 3].map(c => sheet.getValue(0, c))
  assert.deepEqual(values, ['002434', 45_657, '+4144047711700', '4006381333931000017'])
  assert.ok(sheet.colWidth(1) > sheet.defaultColW)
})

test('what was copied from a workbook goes into the next one in the same window', async () => {
  const { app } = windowWith({ A1: '2.345', B1: '=A1*2' })
  app.wb.setStyle(app.sheet, 0, 0, { numFmt: '0.0' })
  app.setSelection(rect('A1:B1'))
  await app.copy()
  await app.loadWorkbook(new Workbook(), null)
  app.setSelection(rect('A3'))
  await app.paste()
  assert.equal(inputs(app, 'A3:B3'), '2.345 =A3*2')
})

test('links of copied cells open the same files from a workbook in another folder', async () => {
  for (const [path, link] of [
    ['/d/Other.quinta', 'plan.pdf'],
    ['/e/Other.quinta', '/d/plan.pdf'],
    [null, '/d/plan.pdf'],
  ] as const) {
    const { app } = windowWith({ A1: 'Plan' })
    app.filePath = '/d/Book.quinta'
    app.sheet.links.set(0, 'plan.pdf')
    app.setSelection(rect('A1'))
    await app.copy()
    await app.loadWorkbook(new Workbook(), path)
    await app.paste()
    assert.deepEqual([app.sheet.getValue(0, 0), app.sheet.links.get(0)], ['Plan', link])
  }
})

test('without its folded rows, a sheet has the right values in another workbook', async () => {
  const { app } = windowWith({
    A1: '=Unit',
    B1: '=Sheet1!$A$4',
    C1: '=A1&"s"',
    A2: 'folded',
    A3: 'm',
    A4: 'kg',
    A5: 'L',
  })
  app.wb.defineName('Unit', '=Sheet1!$A$4')
  app.wb.recalc()
  setLevel(app.sheet, 'row', 1, 1)
  foldOutline(app.sheet, 'row', () => true)
  app.setSelection(WHOLE_SHEET)
  await app.copy()
  await app.loadWorkbook(new Workbook(), null)
  await app.paste()
  assert.equal(inputs(app, 'A1:C4'), 'kg kg =A1&"s"/m  /kg  /L  ')
})

test('who copies a sheet with hidden rows is told that its charts stay behind', async t => {
  const told = t.mock.method(notices, 'show', () => {})
  const { app } = windowWith({ A1: '1', A2: '2', A3: '3' })
  const place = { anchor: { r: 0, c: 2, dx: 0, dy: 0 }, w: 200, h: 90 }
  app.sheet.charts.push({ id: 'c', type: 'column', series: [], ...place })
  app.setSelection(WHOLE_SHEET)
  await app.copy()
  assert.equal(told.mock.callCount(), 0)
  app.sheet.filteredRows.add(1)
  await app.copy()
  assert.match(String(told.mock.calls[0]?.arguments[0]), /^Charts and shapes are not copied/)
})

test('a whole sheet brings the merged areas and rules of blank cells', async () => {
  const { app, clipboard } = windowWith({ A1: 'Stock', A2: '1' })
  app.sheet.merges.push(rect('A1:F1'))
  app.sheet.validations.push({ type: 'list', source: 'mL,L', range: rect('B2:B500') })
  app.sheet.condFormats.push({ type: 'cellIs', op: 'gt', v1: 5, ranges: [rect('H1:H9')], style: { bold: true } })
  app.setSelection(WHOLE_SHEET)
  await app.copy()
  assert.equal(clipboard.text?.trimEnd(), 'Stock\r\n1')
  await app.loadWorkbook(new Workbook(), null)
  await app.paste()
  const { merges, validations, condFormats } = app.sheet
  const areas = [merges[0], validations[0]?.range, condFormats[0]?.ranges[0]]
  assert.deepEqual(areas, [rect('A1:F1'), rect('B2:B500'), rect('H1:H9')])
})

test('a whole sheet brings the drawings beside its cells, also without any cells', async () => {
  const sheets: Record<string, string>[] = [{ A1: '1', A2: '2' }, {}]
  for (const cells of sheets) {
    for (const isElsewhere of [false, true]) {
      const { app } = windowWith(cells)
      const place = { anchor: { r: 9, c: 5, dx: 4, dy: 4 }, w: 200, h: 90 }
      app.sheet.charts.push({ id: 'c', type: 'column', series: [{ name: null, val: rect('A1:A2') }], ...place })
      app.sheet.objects.push({ id: 's', kind: 'shape', shape: 'rect', ...place })
      app.setSelection(WHOLE_SHEET)
      await app.copy()
      if (isElsewhere) await app.loadWorkbook(new Workbook(), null)
      else app.activateSheet(app.wb.addSheet('Second'))
      await app.paste()
      const { charts, objects } = app.sheet
      assert.deepEqual([charts[0]?.anchor, objects[0]?.anchor], [place.anchor, place.anchor])
    }
  }
})

test('what was cut in another window stays there, and not without a word', async t => {
  const told: string[] = []
  t.mock.method(notices, 'show', (text: string) => void told.push(text))
  const { app, clipboard } = windowWith({ A1: '2', B1: '=A1*2' })
  const other = windowWith({})
  app.setSelection(rect('A1:B1'))
  for (const cut of [false, true]) {
    await app.copy(cut)
    Object.assign(other.clipboard, clipboard)
    await other.app.paste()
    assert.equal(inputs(other.app, 'A1:B1'), '2 =A1*2')
    assert.equal(told.length, cut ? 1 : 0)
  }
  assert.match(told[0]!, /also stay in the window/)
})

test('who copies more than other windows can read hears of it', async t => {
  const told: string[] = []
  t.mock.method(notices, 'show', (text: string) => void told.push(text))
  const { app } = windowWith({ A1: '2' })
  for (const hasRoom of [true, false]) {
    app.api.clipWrite = async () => hasRoom
    app.setSelection(rect('A1'))
    await app.copy()
    await app.offerPicture(null)
    assert.equal(told.length, hasRoom ? 0 : 2)
  }
})

test('letters that come in parts, and words with soft hyphens, are found like typed ones', async () => {
  const { app, clipboard } = windowWith({ C1: 'Müller', C2: '한' })
  // As PDFs write them; what has no whole letter stays as it is.
  copyElsewhere(clipboard, 'Mu\u0308ller\t5\n\u1112\u1161\u11ab\t6\nx\u0304\t7\n\ufa19\t8')
  await app.paste()
  app.wb.setInput(app.sheet, 0, 3, '=SUMIF(A1:A2,C1,B1:B2)+SUMIF(A1:A2,C2,B1:B2)')
  assert.equal(app.sheet.getValue(0, 3), 11)
  assert.equal(inputs(app, 'A3:A4'), 'x\u0304/\ufa19')
  copyElsewhere(clipboard, 'Haupt\u00adventil')
  await app.paste()
  clipboard.html = '<table><tr><td>Haupt&shy;ventil</td><td>1</td></tr></table>'
  app.selectCell(1, 0)
  await app.paste()
  assert.equal(inputs(app, 'A1:A2'), 'Hauptventil/Hauptventil')
})

test('a table of a web page keeps its rows and columns', async () => {
  const { app, clipboard } = windowWith({})
  // As browsers write a selection; their text has each line break of a cell as a new row.
  const rows = [
    '<tr><th colspan="2">Place</th><th>People</th></tr>',
    '<tr><td>Rome</td><td>Italy<br>(IT)</td><td align="right">2,800,000</td></tr>',
    '<tr><td></td><td></td><td></td></tr>',
    '<tr><td rowspan="2">Oslo</td><td><a href="https://example.com/">Norway</a></td><td>700,000</td></tr>',
    '<tr><td>N &amp; O</td><td>1</td></tr>',
  ]
  const html = `<h2>Cities</h2><table class="w"><tbody>${rows.join('')}</tbody></table><br class="Apple-interchange-newline">`
  copyElsewhere(clipboard, 'Cities\nPlace\tPeople\nRome\tItaly\n(IT)\t2,800,000\n')
  clipboard.html = html
  await app.paste()
  assert.equal(
    inputs(app, 'A1:C6'),
    'Cities  /Place  People/Rome Italy\n(IT) 2,800,000/  /Oslo Norway 700,000/ N & O 1',
  )
  assert.equal(app.sheet.getValue(2, 2), 2_800_000)
  // A small table in a cell takes nothing apart, and one that only lays out others is none.
  copyElsewhere(clipboard, 'x')
  const nested = '<table><tr><td>4</td><td>kg</td></tr></table>'
  const list = `<table><tr><td>Nut</td><td>1.5</td></tr><tr><td>Axe</td><td>2</td></tr><tr><td>${nested}</td><td>3</td></tr></table>`
  for (const [html, expected] of [
    [list, 'Nut 1.5 /Axe 2 /4 kg 3 /  '],
    [
      `<table><tr><td>Order</td><td>12</td></tr><tr><td colspan=2>${list}</td></tr></table>`,
      'Order 12 /Nut 1.5 /Axe 2 /4 kg 3 ',
    ],
    [
      `<table><tr><td>${list}</td></tr><tr><td>Ann<br>Rome</td><td>Bo</td></tr><tr><td>Total</td><td>6.5</td></tr></table>`,
      'Nut 1.5 /Axe 2 /4 kg 3 /Ann  /Rome Bo  /Total 6.5 ',
    ],
  ] as const) {
    clipboard.html = html
    app.setSelection(rect('H1'))
    await app.paste()
    assert.equal(inputs(app, `H1:J${expected.split('/').length}`), expected)
    app.doUndo()
  }
  // Without a table, the text says all.
  copyElsewhere(clipboard, 'a\tb')
  clipboard.html = '<meta charset="utf-8"><div><span>a</span>\t<b>b</b></div>'
  app.setSelection(rect('E1'))
  await app.paste()
  assert.equal(inputs(app, 'E1:F1'), 'a b')
})

const overMerged: readonly (readonly [what: string, merged: string[], text: string, result: string])[] = [
  ['goes into the cells that show', ['B2:C2', 'B3:C3'], '3\tLamp\t20\n4\tChair\t30', '3 Lamp  20/4 Chair  30'],
  [
    'has blank fields for those under them when it comes from such cells',
    ['B2:C2', 'B3:C3'],
    '3\tLamp\t\t20',
    '3 Lamp  20/   ',
  ],
  [
    'goes on below the last row of such a list',
    ['B1:C1', 'B2:C2'],
    '3\tLamp\t20\n4\tChair\t30',
    '3 Lamp  20/4 Chair  30',
  ],
  ['has them split where rows are merged unlike', ['B2:C2'], '3\tLamp\t20\n4\tChair\t30', '3 Lamp 20 /4 Chair 30 '],
  ['has them split where they go over several rows', ['B2:B3'], '3\tLamp\n4\tChair', '3 Lamp  /4 Chair  '],
]
for (const [what, merged, text, result] of overMerged) {
  test(`a text that is pasted over merged cells ${what}`, async () => {
    const { app, clipboard } = windowWith({})
    app.sheet.merges = merged.map(rect)
    copyElsewhere(clipboard, text)
    app.setSelection(rect('A2'))
    await app.paste()
    assert.equal(inputs(app, 'A2:D3'), result)
    const covered = app.sheet.merges.flatMap(({ r1, c1, c2 }) =>
      app.sheet.getValue(r1, c2) === null || c1 === c2 ? [] : [r1],
    )
    assert.deepEqual(covered, [])
  })
}

test('only rows of folded groups are said to stay: those that were hidden by hand are copied', async t => {
  const told: string[] = []
  t.mock.method(notices, 'show', (text: string) => void told.push(text))
  for (const unseen of ['filtered', 'folded'] as const) {
    const { app, clipboard } = listWith(unseen, [4])
    app.sheet.hiddenRows.add(2, 2)
    app.setSelection(rect('A2:A6'))
    await app.copy()
    assert.equal(clipboard.text, 'a\r\nb\r\nc\r\ne\r\n')
    assert.equal(told.length, unseen === 'folded' ? 1 : 0)
  }
})

test('hidden rows and columns are copied, which is said once of a list that others may get', async t => {
  const told: string[] = []
  t.mock.method(notices, 'show', (text: string) => void told.push(text))
  const { app, clipboard } = windowWith({ A1: 'ID', B1: 'Name', C1: 'Q1', A2: '7', B2: 'Ann', C2: '3' })
  app.sheet.hiddenCols.add(1)
  // A record or a column goes elsewhere in the workbook.
  for (const range of ['A2:C2', 'A1:C1048576']) {
    app.setSelection(rect(range))
    await app.copy()
  }
  app.setSelection(rect('A1:C2'))
  await app.copy(true)
  assert.deepEqual(told, [])
  await app.copy()
  assert.equal(clipboard.text, 'ID\tName\tQ1\r\n7\tAnn\t3\r\n')
  assert.match(told.join(), /^A hidden column is copied, too\./)
  await app.copy()
  app.sel.ranges = [rect('A1:A2'), rect('C1:C2')]
  await app.copy()
  assert.deepEqual([clipboard.text, told.length], ['ID\tQ1\r\n7\t3\r\n', 1])
  // Rows that a filter hides stay behind.
  for (const [isFiltered, said] of [
    [false, /^Hidden rows and columns are copied, too\./],
    [true, /^A hidden column is copied, too\./],
  ] as const) {
    const { app } = windowWith({ A1: 'ID', B1: 'Name', C1: 'Q1', A2: '7', B2: 'Ann', C2: '3', A3: '8' })
    app.sheet.hiddenCols.add(1)
    app.sheet.hiddenRows.add(1)
    if (isFiltered) app.sheet.filteredRows.add(1)
    app.setSelection(rect('A1:C3'))
    await app.copy()
    assert.match(told.slice(-1).join(), said)
  }
})

test('what other programs get', async () => {
  const { app, clipboard } = windowWith({ A1: '4006381333931', B1: '50%', A2: 'say "hi"', A3: 'hidden' })
  app.sheet.filteredRows.add(2)
  app.wb.setStyle(app.sheet, 0, 1, {
    bold: true,
    font: 'Arial;background:url(http://example.com/"><b>)',
    hAlign: 'left;background:url(//example.com)' as 'left',
    fill: '#ff0000',
  })
  app.selectCols(0)
  app.extendCols(1)
  await app.copy()
  assert.equal(clipboard.text, '4006381333931\t50%\r\n"say ""hi"""\t\r\n')
  const cell = /<td[^>]*>50%<\/td>/.exec(clipboard.html ?? '')?.[0]
  const font = 'font-family:Arialbackgroundurlhttpexamplecomb,[^;]*'
  const style = `padding:0 3px;font-size:11pt;font-weight:bold;${font};text-align:right;background:#ff0000;white-space:nowrap`
  assert.match(cell ?? '', new RegExp(`^<td style="${style}">50%</td>$`))

  app.wb.setInput(app.sheet, 0, 0, 'Main Street 1\nLondon')
  await app.copy()
  assert.match(clipboard.html ?? '', />Main Street 1<br>London<\/td>/)
})

test('a far-off format does not make a copy larger', async () => {
  const { app, clipboard } = windowWith({ A1: '1', B3: '2' })
  app.wb.setStyle(app.sheet, 1_048_575, 16_383, { bold: true })
  app.selectAll()
  app.selectAll()
  await app.copy()
  await app.clipComplete
  assert.equal(clipboard.text, '1\r\n\r\n\t2\r\n')
})

test('what cannot be pasted is said, and changes nothing', async () => {
  const { app } = windowWith({ A1: '1', A2: '2' })
  await copyTo(app, 'A1:A2', 'C1048576')
  app.setSelection(rect('A1'))
  app.sel.ranges.push(rect('C1'))
  await app.cut()
  assert.deepEqual(messagesOf(app), [
    'The data cannot be pasted because the copy area and the paste area are not the same size.',
    "This action won't work on multiple selections.",
  ])
  assert.equal(app.undo.undos.length, 0)
})

test('a pasted list is read with the signs of its numbers', async () => {
  const cases: [text: string, values: unknown[][]][] = [
    [
      'Preis\tMiete\tab\n220.500 €\t735,50 €\t20.3.2027\n1.401.000 €\t1.337,50 €\t1.4.2027\n99.500 €\t85,00 €\t2.5',
      [
        ['Preis', 'Miete', 'ab'],
        [220_500, 735.5, '20.3.2027'],
        [1_401_000, 1337.5, '1.4.2027'],
        [99_500, 85, '2.5'],
      ],
    ],
    [
      'Loyer\t1\u202f250,00 €\nGaz\t1 089,50 €\nEau\t12\u00a0000,00 €',
      [
        ['Loyer', 1250],
        ['Gaz', 1089.5],
        ['Eau', 12_000],
      ],
    ],
    [
      "Miete\t1'250\nStrom\t85,50\nGas\t1'120,75\nWasser\t12,30",
      [
        ['Miete', 1250],
        ['Strom', 85.5],
        ['Gas', 1120.75],
        ['Wasser', 12.3],
      ],
    ],
    [
      '850\t2.5\n1.250\t3.25\n1.100\t4',
      [
        [850, 2.5],
        [1250, 3.25],
        [1100, 4],
      ],
    ],
    [
      'Jan\t601 234 567\t12,50\nEwa\t512 345 678\t1 250,00\nIza\t\t125 430 250,00',
      [
        ['Jan', '601 234 567', 12.5],
        ['Ewa', '512 345 678', 1250],
      ],
    ],
    ['89,-\t1.250,-\t1 250,– €', [[89, 1250, 1250]]],
    [
      'Rent\t- 1 250.00 €\t- 5\nPay\t2 000.00 €\t- 12.50 each',
      [
        ['Rent', -1250, '- 5'],
        ['Pay', 2000, '- 12.50 each'],
      ],
    ],
    [
      'Miete\t- 1.250,00 €\nLohn\t– 89,50\nGas\t- 7,25 €',
      [
        ['Miete', -1250],
        ['Lohn', -89.5],
        ['Gas', -7.25],
      ],
    ],
    [
      'Jan\t601\u00a0234\u00a0567\t12.50\nEwa\t512\u00a0345\u00a0678\t1\u00a0250.00',
      [
        ['Jan', '601\u00a0234\u00a0567', 12.5],
        ['Ewa', '512\u00a0345\u00a0678', 1250],
      ],
    ],
    [
      "1'250.50\tCHF 2’100\t5'11\n89.50\tCHF 60\tit's",
      [
        [1250.5, 2100, "5'11"],
        [89.5, 60, "it's"],
      ],
    ],
    [
      '$1,250.00\t1.250\n$85.50\t0.850\n$90.00\t1.100',
      [
        [1250, 1.25],
        [85.5, 0.85],
        [90, 1.1],
      ],
    ],
  ]
  for (const [text, values] of cases) {
    const { app, clipboard } = windowWith({})
    copyElsewhere(clipboard, text)
    await app.paste()
    assert.deepEqual(
      values.map((row, r) => row.map((_, c) => app.sheet.getValue(r, c))),
      values,
    )
  }
})

test('several answers in a cell are taken for no decimals', async t => {
  const told: string[] = []
  t.mock.method(notices, 'show', (text: string) => void told.push(text))
  for (const last of ['1,3,4', '1, 3', '1,3']) {
    const { app, clipboard } = windowWith({})
    copyElsewhere(clipboard, `Which\n1,2\n3\n${last}`)
    await app.paste()
    assert.equal(told.length, last === '1,3' ? 1 : 0)
  }
})

test('what is pasted from a page brings its links, and none stays behind under another text', async () => {
  const { app, clipboard } = windowWith({ A1: 'Old', A2: 'Same', A3: 'https://a.example/1' })
  for (const r of [0, 1, 2]) app.sheet.links.set(KEY(r, 0), 'https://a.example/1')
  const linkAt = (r: number, c: number): string | undefined => app.sheet.links.get(KEY(r, c))
  copyElsewhere(clipboard, 'New\nSame\nhttps://a.example/2\nhttps://a.example/3')
  await app.paste()
  assert.deepEqual(
    [0, 1, 2, 3].map(r => linkAt(r, 0)),
    [undefined, 'https://a.example/1', 'https://a.example/2', undefined],
  )
  app.doUndo()
  assert.equal(linkAt(0, 0), 'https://a.example/1')

  const row = (name: string, href: string): string =>
    `<tr><td>${name}</td><td><a class=m href=${href}><b>Map</b></a></td></tr>`
  const html = `<table>${row('A', '"https://m.example/?q=1&amp;z=2"')}${row('B', "'javascript:alert(1)'")}</table>
    <p>Found: 2</p><p><a href="https://m.example/all">All maps</a></p>`
  Object.assign(clipboard, { text: 'A\tMap\nB\tMap', html })
  await app.paste()
  assert.deepEqual([linkAt(0, 0), linkAt(0, 1), linkAt(1, 1)], [undefined, 'https://m.example/?q=1&z=2', undefined])
  assert.deepEqual([inputs(app, 'A3'), linkAt(2, 0), linkAt(3, 0)], ['Found: 2', undefined, 'https://m.example/all'])
  assert.equal(app.sheet.getValue(0, 1), 'Map')
})

test('what was copied is pasted, also after its cells went elsewhere', async () => {
  const list = {
    A1: 'Item',
    B1: 'Sum',
    A2: 'Tea',
    B2: '3',
    A3: 'Salt',
    B3: '1',
    A4: 'Rice',
    B4: '=1+1',
    A5: 'Oil',
    B5: '9',
  }
  const sortBySum = (app: App): void => {
    app.setSelection(rect('B2'))
    app.sortQuick(1)
  }
  const at = (app: App, insert: () => void): void => {
    app.setSelection(rect('A2'))
    insert()
  }
  const above = (app: App): void => at(app, () => app.insertTableRows())
  const before = (app: App): void => at(app, () => app.insertTableCols())
  const undone = (app: App): void => {
    sortBySum(app)
    app.doUndo()
  }
  const cases: [what: string, copied: string, change: (app: App) => unknown, pasted: string][] = [
    ['a record above it', 'A4:B4', above, 'Rice =1+1'],
    ['a column before it', 'A4:B4', before, 'Rice =1+1'],
    ['sorted, one record', 'A4:B4', sortBySum, 'Rice =1+1'],
    ['sorted, several records', 'A2:B3', sortBySum, 'Tea 3/Salt 1'],
    ['sorted and undone', 'A4:B4', undone, 'Rice =1+1'],
  ]
  for (const [what, from, change, pasted] of cases) {
    const { app } = windowWith(list)
    app.wb.addTable(app.sheet, rect('A1:B5'))
    app.setSelection(rect(from))
    await app.copy()
    await change(app)
    app.setSelection(rect('H1'))
    await app.paste()
    assert.equal(inputs(app, from === 'A2:B3' ? 'H1:I2' : 'H1:I1'), pasted, what)
  }
})

test('who empties copied cells, or types over them, pastes what stood there', async () => {
  const { app } = windowWith({ A1: '4.125', B1: "'007", C1: '=A1*2' })
  const type = (r: number, c: number, text: string): unknown => app.commitEdit({ r, c, uid: app.sheet.uid }, text)
  const pasted = async (to: string): Promise<string> => {
    app.setSelection(rect(to))
    await app.paste()
    return inputs(app, to)
  }
  app.setSelection(rect('A1:B1'))
  await app.copy()
  app.clearContents()
  assert.equal(inputs(app, 'A1:B1'), ' ')
  assert.equal(await pasted('E1:F1'), "4.125 '007")
  app.doUndo()
  app.doUndo()
  // Now the cells hold it again.
  assert.deepEqual([app.clip?.active, await pasted('E2:F2')], [true, "4.125 '007"])
  type(0, 0, '5')
  assert.equal(await pasted('E3:F3'), "4.125 '007")
  assert.equal(await app.hasCopiedCells(), true)
  app.setSelection(rect('C1'))
  await app.copy()
  type(0, 2, '=A1*3')
  assert.equal(await pasted('C4'), '=A4*3')
  app.setSelection(rect('C1'))
  await app.paste('values')
  assert.deepEqual([inputs(app, 'C1'), await pasted('C5')], ['15', '15'])
  // A block that is pasted one row further down covers a part of itself.
  for (const r of [0, 1, 2]) type(r, 7, String(r + 1))
  app.setSelection(rect('H1:H3'))
  await app.copy()
  assert.equal(await pasted('H2:H4'), '1/2/3')
  assert.equal(await pasted('J1:J3'), '1/2/3')
})

test('what is pasted comes where it was asked for, also when the mouse goes elsewhere meanwhile', async () => {
  const { app, clipboard } = windowWith({ A1: '1', A2: '2', E9: 'kept' })
  const { sheet: first, api } = app
  const second = app.wb.addSheet('Second')
  const { clipRead } = api
  /** Pastes at a cell, and clicks on another sheet before the clipboard answers. */
  const paste = async (to: string): Promise<void> => {
    app.activateSheet(first)
    app.setSelection(rect(to))
    api.clipRead = async mark => {
      app.activateSheet(second)
      app.setSelection(rect('E9'))
      return clipRead(mark)
    }
    await app.paste()
    assert.deepEqual([app.sheet.name, app.range], ['Second', rect('E9')])
    app.activateSheet(first)
  }
  app.setSelection(rect('A1:A2'))
  await app.cut()
  await paste('C1')
  assert.equal(inputs(app, 'A1:C2'), '  1/  2')
  copyElsewhere(clipboard, 'x\ty')
  await paste('C4')
  assert.equal(inputs(app, 'C4:D4'), 'x y')
  assert.equal(second.cells.size, 0)
  app.doUndo()
  assert.equal(inputs(app, 'C4:D4'), ' ')
})

test('while a long clipboard is read the window says so and holds the mouse back', async t => {
  t.mock.timers.enable({ apis: ['setTimeout'] })
  const close = t.mock.fn()
  const show = t.mock.method(covering, 'show', () => ({
    say: () => {},
    fill: () => {},
    painted: async () => {},
    close,
  }))
  const { app } = windowWith({})
  for (const [after, covers] of [
    [50, 0],
    [500, 1],
  ] as const) {
    const { promise, resolve } = Promise.withResolvers<Partial<ClipContent>>()
    app.api.clipRead = () => promise
    const pasted = app.paste()
    t.mock.timers.tick(after)
    resolve({ text: 'x', html: '' })
    await pasted
    assert.deepEqual([show.mock.callCount(), close.mock.callCount()], [covers, covers])
    assert.equal(inputs(app, 'A1'), 'x')
  }
})

test('hours over a time of day stay hours', async () => {
  for (const mode of ['values', 'formulas'] as const) {
    const { app } = windowWith({ A1: '20:00', B1: '15:30', C1: '38:30', D1: '0:00', D2: '$1.00' })
    await copyTo(app, 'C1', 'D1:D2', mode)
    const shown = [0, 1].map(r => app.sheet.getStyle(r, 3).numFmt)
    assert.deepEqual(shown, ['[h]:mm', '$#,##0.00'], mode)
    await copyTo(app, 'A1', 'B1', mode)
    assert.equal(app.sheet.getStyle(0, 1).numFmt, 'h:mm')
  }
})
