import assert from 'node:assert/strict'
import { test } from 'node:test'
import type { Rect } from '../../../engine/types.ts'
import type { App } from '../../app.ts'
import { headlessApp } from '../../testing/headless.ts'
import { appWithRows } from '../../testing/sheet-fixture.ts'
import { type NoticeAction, notices } from '../../widgets/index.ts'

const LAST_ROW = 1_048_575
const LAST_COL = 16_383
const range = (r1: number, c1: number, r2: number, c2: number): Rect => ({ r1, c1, r2, c2 })
const COLUMNS = range(0, 1, LAST_ROW, 4)
const ROWS = range(3, 0, 5, LAST_COL)
const EVERYTHING = range(0, 0, LAST_ROW, LAST_COL)

test('a dragged border sizes its column, or all selected ones, and undo brings back each width', () => {
  const cases: [selected: Rect, width: number, after: number[]][] = [
    [range(0, 1, 0, 4), 90, [64, 120, 90, 64, 64, 64]],
    [COLUMNS, 90, [64, 90, 90, 90, 90, 64]],
    [COLUMNS, 0, [64, 0, 0, 0, 0, 64]],
    [range(0, 4, LAST_ROW, 5), 90, [64, 120, 90, 64, 64, 64]],
  ]
  for (const [selected, width, after] of cases) {
    const app = headlessApp()
    const { sheet } = app
    const widths = (): number[] => [0, 1, 2, 3, 4, 5].map(c => sheet.colWidth(c))
    sheet.colWidths.set(1, 120)
    app.setSelection(selected)
    for (const preview of [70, 5, width]) app.previewColWidth(2, preview)
    if (width > 0) assert.deepEqual(widths(), after)
    app.setColWidths(2, width)
    assert.deepEqual(widths(), after)
    app.doUndo()
    assert.deepEqual(widths(), [64, 120, 64, 64, 64, 64])
    app.doRedo()
    assert.deepEqual(widths(), after)
  }
})

test('rows get heights of the user that no font changes; 0 hides them', () => {
  const app = headlessApp()
  const { sheet } = app
  const heights = (): number[] => [2, 3, 4, 5, 6].map(r => sheet.rowHeight(r))
  sheet.rowHeights.set(4, 50)
  sheet.autoRows.add(4)
  app.setSelection(ROWS)
  app.previewRowHeight(3, 31)
  app.setRowHeights(3, 33)
  assert.deepEqual([heights(), sheet.autoRows.size], [[20, 33, 33, 33, 20], 0])
  app.applyStyle({ size: 40 })
  assert.deepEqual(heights(), [20, 33, 33, 33, 20])
  app.doUndo()
  app.rowHeightSet(0)
  assert.deepEqual(heights(), [20, 0, 0, 0, 20])
  app.unhideRows()
  assert.deepEqual(heights(), [20, 33, 33, 33, 20])
  app.setRowHeights(5, 0)
  app.unhideRows()
  assert.deepEqual(heights(), [20, 20, 20, 20, 20])
  for (let steps = app.undo.undos.length; steps > 0; steps--) app.doUndo()
  assert.deepEqual([heights(), [...sheet.autoRows]], [[20, 20, 50, 20, 20], [4]])
})

test('a height for the whole sheet counts for its blank rows too', () => {
  const app = headlessApp()
  const { sheet } = app
  sheet.rowHeights.set(700, 90)
  app.setSelection(EVERYTHING)
  app.rowHeightSet(30)
  assert.deepEqual([sheet.rowHeight(0), sheet.rowHeight(700), sheet.rowHeight(900_000)], [30, 30, 30])
  app.doUndo()
  assert.deepEqual([sheet.rowHeight(0), sheet.rowHeight(700)], [20, 90])
})

test('hidden rows and columns come back from within and beside the selection, and leave subtotals', () => {
  const app = headlessApp()
  const { wb, sheet } = app
  for (let r = 0; r < 9; r++) wb.setInput(sheet, r, 0, '1')
  wb.setInput(sheet, 0, 5, '=SUBTOTAL(109,A1:A9)')
  const total = (): unknown => sheet.getValue(0, 5)
  app.sel.ranges = [range(1, 0, 2, LAST_COL), range(6, 0, 6, LAST_COL)]
  app.hideRows()
  assert.deepEqual([[...sheet.hiddenRows], total()], [[1, 2, 6], 6])
  app.setSelection(range(3, 0, 5, 0))
  app.unhideRows()
  assert.deepEqual([[...sheet.hiddenRows], total()], [[1], 8])
  app.doUndo()
  assert.equal(total(), 6)
  app.setSelection(range(0, 3, LAST_ROW, LAST_COL))
  app.hideCols()
  assert.equal(sheet.hiddenCols.size, LAST_COL - 2)
  app.setSelection(EVERYTHING)
  app.unhideCols()
  app.unhideRows()
  assert.deepEqual([sheet.hiddenCols.size, sheet.hiddenRows.size, total()], [0, 0, 9])
})

test('who looks for hidden columns and rows in the wrong place is told, and can show them all', t => {
  const app = headlessApp()
  const { sheet } = app
  const shown: [text: string, action?: NoticeAction][] = []
  t.mock.method(notices, 'show', (text: string, _ms: number, action?: NoticeAction) => {
    shown.push([text, action])
    return null
  })
  app.unhideCols()
  assert.match(shown.at(-1)![0], /^No columns are hidden on this sheet/)
  for (const c of [1, 5]) sheet.hiddenCols.add(c)
  sheet.hiddenRows.add(3, 6)
  app.selectCell(20, 20)
  app.unhideCols()
  app.unhideRows()
  assert.deepEqual([sheet.hiddenCols.size, sheet.hiddenRows.size, app.undo.undos.length], [2, 4, 0])
  for (const [, action] of shown.slice(1)) action!.run()
  assert.deepEqual([sheet.hiddenCols.size, sheet.hiddenRows.size], [0, 0])
  app.doUndo()
  assert.equal(sheet.hiddenRows.size, 4)
})

test('numbers never turn into "####" in columns that the program fitted, nor where they are moved', async () => {
  const app = headlessApp()
  const { wb, sheet } = app
  for (const c of [0, 1]) wb.setInput(sheet, 0, c, '1234')
  app.setSelection(range(0, 0, 0, 1))
  app.autofitCols()
  app.selectCell(0, 1)
  app.colWidthSet(30)
  app.setSelection(range(0, 0, 0, 1))
  app.applyNumFmt('$#,##0.00')
  assert.deepEqual([sheet.colWidth(0), sheet.colWidth(1)], [9 * 7 + 6, 30])
  wb.setInput(sheet, 0, 0, '1234567890')
  await app.moveRange(range(0, 0, 0, 0), range(4, 2, 4, 2), false)
  assert.equal(sheet.colWidth(2), 17 * 7 + 6)
})

test('a date between others may be the widest', () => {
  const app = headlessApp()
  const { wb, sheet } = app
  for (const [r, serial] of [46_569, 46_675, 46_760].entries()) wb.setValue(sheet, r, 0, serial)
  app.setSelection(range(0, 0, 2, 0))
  app.applyNumFmt('m/d/yyyy')
  assert.equal(sheet.colWidth(0), '10/15/2027'.length * 7 + 6)
})

test('columns fit their contents; letters are 7 pixels wide here', () => {
  const app = headlessApp()
  const { wb, sheet } = app
  const inputs: [r: number, c: number, input: string][] = [
    [0, 0, 'Name'],
    [1, 0, 'two\nlonger lines'],
    [2, 0, 'merged over many cells'],
    [9, 0, 'beyond the selected rows'],
    [0, 1, '1234.5'],
    [1, 1, '=1/3'],
    [3, 2, '=SEQUENCE(3,1,99999999)'],
    [0, 4, 'x'.repeat(400)],
  ]
  for (const [r, c, input] of inputs) wb.setInput(sheet, r, c, input)
  wb.setStyle(sheet, 0, 1, { numFmt: '#,##0.00', indent: 2 })
  sheet.merges = [range(2, 0, 2, 3)]
  sheet.filter = { r1: 0, c1: 0, r2: 9, c2: 0, criteria: {} }
  sheet.colWidths.set(3, 200)
  const fitted = (run: (app: App) => void, ...cols: number[]): (number | undefined)[] => {
    run(app)
    return cols.map(c => sheet.colWidths.get(c))
  }
  // Only the rows of a selected range are looked at.
  app.setSelection(range(0, 0, 4, 4))
  assert.deepEqual(
    fitted(app => app.autofitCols(), 0, 1, 2, 3, 4),
    [12 * 7 + 10, 11 * 7 + 10, 9 * 7 + 10, undefined, 1700],
  )
  assert.deepEqual(
    fitted(app => app.autofitCols(0), 0),
    [24 * 7 + 10],
  )
  app.showFormulas = true
  assert.equal(app.measureColWidth(1), 6 * 7 + 18 + 10)
  assert.equal(app.measureColWidth(0, 0, 0), 4 * 7 + 18 + 10)
  assert.equal(app.measureColWidth(3), 0)
})

test('rows fit their contents and come out of hiding', () => {
  const app = headlessApp()
  const { wb, sheet } = app
  wb.setInput(sheet, 0, 0, 'Large')
  wb.setStyle(sheet, 0, 0, { size: 20 })
  for (const r of [0, 1, 2]) sheet.rowHeights.set(r, 90)
  sheet.hiddenRows.add(1)
  app.setSelection(range(0, 0, 1, 0))
  app.autofitRows()
  assert.deepEqual(
    [0, 1, 2].map(r => sheet.rowHeight(r)),
    [35, 20, 90],
  )
  wb.setInput(sheet, 1, 1, '="Dear"&CHAR(10)&"Ann"')
  app.autofitRows()
  assert.equal(sheet.rowHeight(1), 38)
})

test('a column of numbers is as wide as its widest one, and few are measured where digits are equally wide', () => {
  const fit = (widthOf: (letter: string) => number): { width: number; measured: number } => {
    const app = appWithRows(...Array.from({ length: 500 }, (_, r) => String(1000 + ((r * 37) % 500))))
    let measured = 0
    app.grid.textWidth = text => {
      measured++
      return Array.from(text).reduce((sum, letter) => sum + widthOf(letter), 0)
    }
    app.autofitCols(0)
    return { width: app.sheet.colWidth(0), measured }
  }
  const even = fit(() => 30)
  assert.equal(even.width, 4 * 30 + 10)
  assert.ok(even.measured < 30, `${even.measured} texts measured`)
  // 1444 is the widest of them.
  assert.equal(fit(letter => (letter === '4' ? 40 : 30)).width, 30 + 3 * 40 + 10)
})
