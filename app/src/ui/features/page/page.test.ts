import assert from 'node:assert/strict'
import { test } from 'node:test'
import { MAX_ROWS } from '../../../engine/core/index.ts'
import type { App } from '../../app.ts'
import { headlessApp } from '../../testing/headless.ts'

interface Case {
  does: (app: App) => unknown
  look: (app: App) => unknown
  after: unknown
  /** Before it, and again after undoing it. */
  before: unknown
  steps?: number
}
const breaks = ({ sheet }: App): unknown => sheet.breaks && [sheet.breaks.rows, sheet.breaks.cols]
const cases: { [what: string]: Case } = {
  'a page break at C5 starts a page at its row and column, once': {
    does(app) {
      app.selectCell(4, 2)
      app.pageBreak('insert')
      app.pageBreak('insert')
    },
    look: breaks,
    after: [[4], [2]],
    before: null,
    steps: 2,
  },
  'one in the first column breaks only between rows': {
    does(app) {
      app.selectCell(7, 0)
      app.pageBreak('insert')
    },
    look: breaks,
    after: [[7], []],
    before: null,
  },
  'a break is taken back where it is': {
    does(app) {
      app.sheet.breaks = { rows: [3, 4], cols: [2] }
      app.selectCell(4, 2)
      app.pageBreak('remove')
    },
    look: breaks,
    after: [[3], []],
    before: [[3, 4], [2]],
  },
  'one margin changes and the others stay': {
    does: app => app.setPageSetup({ margins: { top: 2 } }),
    look: app => app.pageSetup().margins,
    after: { top: 2, bottom: 0.75, left: 0.7, right: 0.7, header: 0.3, footer: 0.3 },
    before: { top: 0.75, bottom: 0.75, left: 0.7, right: 0.7, header: 0.3, footer: 0.3 },
  },
  'whole columns as print area end with the last row in use': {
    does(app) {
      app.wb.setInput(app.sheet, 8, 1, 'x')
      app.sel = { ranges: [{ r1: 0, c1: 0, r2: MAX_ROWS - 1, c2: 2 }], active: { r: 0, c: 0 }, anchor: { r: 0, c: 0 } }
      app.setPrintArea(true)
    },
    look: app => app.sheet.printArea,
    after: { r1: 0, c1: 0, r2: 8, c2: 2 },
    before: null,
  },
}
for (const [what, { does, look, after, before, steps = 1 }] of Object.entries(cases)) {
  test(what, () => {
    const app = headlessApp()
    does(app)
    assert.deepEqual(look(app), after)
    for (let i = 0; i < steps; i++) app.doUndo()
    assert.deepEqual(look(app), before)
  })
}

test('gridlines and headings are printed or not, each time as a step', () => {
  const app = headlessApp()
  for (const command of ['gridPrint', 'headPrint', 'headPrint']) app.ribbon.exec(command)
  const { gridlines, headings } = app.pageSetup()
  assert.deepEqual([gridlines, headings, app.dirty, app.undo.undos.length], [true, false, true, 3])
})
