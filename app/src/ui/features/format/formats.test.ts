import assert from 'node:assert/strict'
import { test } from 'node:test'
import { edgeAt } from '../../../engine/edit/shared-edges.ts'
import { reopened } from '../../../engine/files/package/package-fixture.ts'
import { Workbook } from '../../../engine/index.ts'
import type { Rect, Style } from '../../../engine/types.ts'
import type { App } from '../../app.ts'
import { headlessApp } from '../../testing/headless.ts'
import type { BorderKind } from './borders.ts'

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
  [
    'the rest of the sheet',
    app => void app.sheet.colStyles.set(1, FILL),
    range(1, 0, LAST_ROW, LAST_COL),
    [FILL, BOTH, BOLD, BOTH],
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
    assert.ok(app.sheet.cells.size + app.sheet.rowStyles.size < 20, `${what} stores few formats`)
    app.toggleStyle('bold')
    assert.deepEqual(looks(app, cells), before, `${what}, off again`)
    app.doUndo()
    app.doUndo()
    assert.deepEqual(looks(app, cells), before, `${what}, undone`)
  }
})

test('blank rows keep what their columns bring, however many get a format', () => {
  const app = headlessApp()
  app.sheet.colStyles.set(1, FILL).set(2, FILL)
  app.setSelection(range(0, 0, 60_000, LAST_COL))
  app.toggleStyle('bold')
  assert.deepEqual(
    looks(app, [
      [60_000, 0],
      [60_000, 2],
      [60_001, 2],
    ]),
    [BOLD, BOTH, FILL],
  )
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

test('formats go to the records that a filter shows; a whole column gets its format as such', () => {
  const cases: [selected: Rect, hidden: Style][] = [
    [range(0, 1, 4, 2), {}],
    [range(0, 0, 4, LAST_COL), {}],
    [range(0, 1, LAST_ROW, 1), FILL],
  ]
  for (const [selected, hidden] of cases) {
    const app = headlessApp()
    for (const r of [0, 1, 2, 3]) app.wb.setInput(app.sheet, r, 1, 'x')
    app.sheet.filteredRows.add(1, 2)
    app.setSelection(selected)
    app.applyStyle(FILL)
    const places = [0, 1, 2, 3].map((r): [number, number] => [r, 1])
    assert.deepEqual(looks(app, places), [FILL, hidden, hidden, FILL])
  }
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
      [0, 35],
    ],
  )
  app.applyStyle({ size: null })
  assert.deepEqual([...sheet.rowHeights], [[1, 25]])
})

test('columns grow for numbers that a format would turn into "####", unless their user made them narrow', () => {
  const app = headlessApp()
  const { sheet } = app
  for (const [r, text] of ['998', '-12048.4', '1059.89', 'a long text of words'].entries()) {
    for (const c of [0, 1, 2]) app.wb.setInput(sheet, r, c, text)
  }
  sheet.colWidths.set(1, 30)
  app.setSelection(range(0, 0, 3, 1))
  app.applyNumFmt('$#,##0.00_);($#,##0.00)')
  assert.deepEqual([...sheet.colWidths].toSorted(), [
    [0, '($12,048.40)'.length * 7 + 6],
    [1, 30],
  ])
  app.doUndo()
  assert.deepEqual([...app.sheet.colWidths], [[1, 30]])
})

test('sizes, indents and decimals go step by step, each cell from its own format', () => {
  const cases: [what: string, before: Style, run: (app: App) => void, after: Style][] = [
    ['larger', {}, app => app.fontSizeStep(1), { size: 12 }],
    ['larger than all', { size: 72 }, app => app.fontSizeStep(1), { size: 82 }],
    ['between sizes, up', { size: 11.5 }, app => app.fontSizeStep(1), { size: 12 }],
    ['between sizes, down', { size: 13 }, app => app.fontSizeStep(-1), { size: 12 }],
    ['smaller than all', { size: 8 }, app => app.fontSizeStep(-1), { size: 7 }],
    ['smallest', { size: 1 }, app => app.fontSizeStep(-1), { size: 1 }],
    ['indent', {}, app => app.stepIndent(1), { indent: 1, hAlign: 'left' }],
    ['indent centred', { hAlign: 'center' }, app => app.stepIndent(1), { indent: 1, hAlign: 'left' }],
    ['indent right', { hAlign: 'right', indent: 250 }, app => app.stepIndent(1), { indent: 250, hAlign: 'right' }],
    ['indent back', { indent: 1, hAlign: 'left' }, app => app.stepIndent(-1), { hAlign: 'left' }],
    ['more decimals', {}, app => app.stepDecimals(1), { numFmt: '0.000' }],
    ['fewer decimals', { numFmt: '0.00%' }, app => app.stepDecimals(-1), { numFmt: '0.0%' }],
    ['General', { numFmt: '0%' }, app => app.applyNumFmt('General'), {}],
    ['bottom', { vAlign: 'top' }, app => app.setVAlign('bottom'), {}],
    ['the same alignment', { hAlign: 'right' }, app => app.setAlign('right'), {}],
    ['upright', { rotate: 45 }, app => app.setRotation(0), {}],
  ]
  for (const [what, before, run, after] of cases) {
    const app = headlessApp()
    app.wb.setInput(app.sheet, 0, 0, '1.25')
    app.wb.setStyle(app.sheet, 0, 0, before)
    run(app)
    assert.deepEqual({ ...app.sheet.getStyle(0, 0) }, after, what)
  }
})

test('fewer decimals of a General number are fewer than its column shows', () => {
  const app = headlessApp()
  app.wb.setInput(app.sheet, 0, 0, '=253/3')
  app.stepDecimals(-1)
  assert.equal(app.sheet.getStyle(0, 0).numFmt, '0.0000')
  app.doUndo()
  app.sheet.colWidths.set(0, 200)
  app.stepDecimals(-1)
  assert.equal(app.sheet.getStyle(0, 0).numFmt, '0.0000000')
})

/** The edges of the cells of B2:C3, row by row, where each has a left edge from before on B2 only. */
function edgesAfter(kind: BorderKind, selected: Rect[] = [range(1, 1, 2, 2)]): string[] {
  const app = headlessApp()
  app.wb.setStyle(app.sheet, 1, 1, { borders: { l: { style: 'dotted' } } })
  app.setSelection(selected[0]!)
  app.sel.ranges = selected
  app.borderColor = '#ff0000'
  app.applyBorder(kind)
  const { sheet } = app
  return [
    [1, 1],
    [1, 2],
    [2, 1],
    [2, 2],
  ].map(([r, c]) =>
    Object.entries(sheet.getStyle(r!, c!).borders ?? {})
      .map(([side, edge]) => `${side}:${edge.style}${edge.color ? '' : ' black'}`)
      .join(' '),
  )
}
test('border presets draw by the place of a cell in each selected range', () => {
  const cases: [kind: BorderKind, edges: string[], selected?: Rect[]][] = [
    ['outside', ['l:thin t:thin', 'r:thin t:thin', 'b:thin l:thin', 'b:thin r:thin']],
    ['thickBottom', ['l:dotted black', '', 'b:thick', 'b:thick']],
    ['topDoubleBottom', ['l:dotted black t:thin', 't:thin', 'b:double', 'b:double']],
    ['inside', ['b:thin l:dotted black r:thin', 'b:thin l:thin', 'r:thin t:thin', 'l:thin t:thin']],
    ['none', ['', '', '', '']],
    ['top', ['l:dotted black t:thin', 't:thin', 't:thin', ''], [range(1, 1, 1, 2), range(2, 1, 2, 1)]],
    // Whole columns: no cell is stored for their ends.
    ['outside', ['l:thin', 'r:thin', 'l:thin', 'r:thin'], [range(0, 1, LAST_ROW, 2)]],
    // To the last row from the second one: there is an upper end to be seen.
    ['top', ['l:dotted black t:thin', 't:thin', '', ''], [range(1, 1, LAST_ROW, 2)]],
  ]
  for (const [kind, edges, selected] of cases) assert.deepEqual(edgesAfter(kind, selected), edges, kind)
})

test('the line between two cells goes, or changes, with the edge of either', () => {
  const thin = { style: 'thin' } as const
  const red = { style: 'thin', color: '#ff0000' } as const
  const cases: [what: string, change: (app: App) => void, seen: (typeof thin | undefined)[]][] = [
    ['no border', app => app.applyBorder('none'), [undefined, undefined, undefined, undefined]],
    ['a red one above', app => app.applyBorder('top', red), [red, thin, thin, thin]],
    ['one taken away below', app => app.applyStyle({ borders: { b: null } }), [thin, undefined, thin, thin]],
  ]
  for (const [what, change, seen] of cases) {
    const app = headlessApp()
    const { sheet } = app
    app.setSelection(range(0, 0, 3, 3))
    app.applyBorder('all', thin)
    const around = (): unknown[] => (['t', 'b', 'l', 'r'] as const).map(side => edgeAt(sheet, 1, 1, side))
    app.setSelection(range(1, 1, 1, 1))
    change(app)
    assert.deepEqual(around(), seen, what)
    // The neighbours say nothing else, and keep their other lines.
    const [above, below] = [sheet.getStyle(0, 1).borders, sheet.getStyle(2, 1).borders]
    assert.deepEqual([above?.b, below?.t], [seen[0] === red ? undefined : seen[0], seen[1]], what)
    assert.deepEqual([above?.t, above?.l, below?.b], [thin, thin, thin], what)
    app.doUndo()
    assert.deepEqual([...around(), sheet.getStyle(0, 1).borders?.b], [thin, thin, thin, thin, thin], what)
  }
})

test('a workbook in a font of its own keeps it in new sheets and cleared cells, also after saving', async () => {
  const app = headlessApp()
  Object.assign(app.options, { fontName: 'Arial', fontSize: 14 })
  await app.startBlank()
  const sizeIn = (sheet = app.sheet): number | undefined => sheet.getStyle(0, 0).size
  app.applyStyle({ size: null, bold: true }, 'Font Size')
  assert.equal(sizeIn(), undefined)
  app.fontSizeStep(-1)
  assert.equal(sizeIn(), 10)
  app.clearFormats()
  assert.deepEqual([sizeIn(), app.activeStyle().bold], [14, undefined])
  app.applyCellStyle({}, 'Normal')
  assert.equal(sizeIn(), 14)
  const added = app.wb.addSheet()
  assert.deepEqual([sizeIn(added), added.defaultRowH], [14, app.sheet.defaultRowH])
  for (const wb of [Workbook.deserialize(JSON.parse(JSON.stringify(app.wb.serialize()))), await reopened(app.wb)]) {
    for (const sheet of [wb.sheets[1]!, wb.addSheet()]) {
      assert.deepEqual(sheet.getStyle(0, 0), { font: 'Arial', size: 14 })
    }
  }
})
