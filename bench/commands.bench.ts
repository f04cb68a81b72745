// Editing commands on large sheets: formats, sizes, and blocks that move among many formulas.
import { headlessApp } from '../app/src/ui/testing/headless.ts'
import { expect, time } from './measure.ts'

type App = ReturnType<typeof headlessApp>

const LAST_ROW = 1_048_575
const LAST_COL = 16_383

/** A sheet that holds numbers in this many cells, some columns wide. */
function filled(cells: number, width: number): App {
  const app = headlessApp()
  app.wb.batch(() => {
    for (let i = 0; i < cells; i++) app.wb.setValue(app.sheet, Math.floor(i / width), i % width, i)
  })
  return app
}
const empty = (): App => headlessApp()

// ---- formats ----

const bold = (r2: number, c2: number): number =>
  time(app => {
    app.setSelection({ r1: 0, c1: 0, r2, c2 })
    app.toggleStyle('bold')
  }, empty)
expect('make column A bold, against 200,000 cells', bold(LAST_ROW, 0) / bold(199, 999), 0.1)

const sheet = filled(50_000, 10)
const colorSheet = time(() => {
  sheet.setSelection({ r1: 0, c1: 0, r2: LAST_ROW, c2: LAST_COL })
  sheet.applyStyle({ fill: '#ffff00' }, 'Fill Color')
})
expect('colour a sheet of 50,000 cells', colorSheet, 25, ' ms')
expect('cells stored for it', sheet.sheet.cells.size - 50_000, 0, '')

const borders = time(app => {
  app.setSelection({ r1: 0, c1: 0, r2: 199, c2: 999 })
  app.applyBorder('outside')
  app.applyBorder('all')
}, empty)
expect('draw borders around and in 200,000 cells', borders, 210, ' ms')

// ---- sizes ----

const fitAll = (cells: number): number =>
  time(
    app => {
      app.setSelection({ r1: 0, c1: 0, r2: LAST_ROW, c2: LAST_COL })
      app.autofitCols()
    },
    () => filled(cells, 500),
  )
expect('fit all columns to 100,000 cells, against 50,000', fitAll(100_000) / fitAll(50_000), 3)

const fitRows = time(
  app => {
    app.setSelection({ r1: 0, c1: 0, r2: LAST_ROW, c2: LAST_COL })
    app.autofitRows()
  },
  () => {
    const app = filled(20_000, 1)
    app.wb.setStyle(app.sheet, 0, LAST_COL, { bold: true })
    return app
  },
)
expect('fit 20,000 rows of a sheet with a format in its last column', fitRows, 30, ' ms')

const hideRest = time(app => {
  app.setSelection({ r1: 50, c1: 0, r2: LAST_ROW, c2: LAST_COL })
  app.hideRows()
  app.doUndo()
}, empty)
expect('hide the million rows below the data, and undo it', hideRest, 150, ' ms')

const dragRows = empty()
dragRows.setSelection({ r1: 50, c1: 0, r2: LAST_ROW, c2: LAST_COL })
dragRows.previewRowHeight(60, 30)
expect(
  'a step of dragging the height of a million rows',
  time(() => dragRows.previewRowHeight(60, 31)),
  2,
  ' ms',
)

// ---- moving ----

const moving = filled(1000, 1)
moving.wb.batch(() => {
  for (let r = 0; r < 100_000; r++) moving.wb.setInput(moving.sheet, r, 5, `=G${r + 1}+1`)
})
const here = { r1: 0, c1: 0, r2: 999, c2: 0 }
const there = { r1: 0, c1: 2, r2: 999, c2: 2 }
const moved = time(() => {
  for (let i = 0; i < 10; i++) {
    void moving.moveRange(here, there, false)
    void moving.moveRange(there, here, false)
  }
})
expect('move 1,000 cells among 100,000 formulas that do not read them', moved / 20, 8, ' ms')

const shifting = time(
  app => app.shiftCells({ r1: 5, c1: 0, r2: 6, c2: 0 }, 'down', true),
  () => filled(100_000, 10),
)
expect('insert two cells above 10,000', shifting, 60, ' ms')

// ---- many cells at once ----

const CELLS = 400_000
const list = (): App => {
  const app = filled(CELLS, 4)
  app.setSelection({ r1: 0, c1: 0, r2: CELLS / 4 - 1, c2: 3 })
  // A window has the index of filled cells.
  app.sheet.filled()
  return app
}
const filling = time(() => void filled(CELLS, 4))
expect('clear 400,000 cells, against filling them', time(app => app.clearAll(), list) / filling, 2)
const unlike = time(app => app.removeDuplicates(app.range, [0, 1], false), list)
expect('look for duplicates in 100,000 rows, against filling them', unlike / filling, 1.7)
