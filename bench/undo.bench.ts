// Undo: what a keystroke costs among many cells and much that stands beside them, and that steps cost
// what is stored, never what is selected.
import { headlessApp } from '../app/src/ui/testing/headless.ts'
import { besideCells, type Scope, WORKBOOK } from '../app/src/ui/window/undo/index.ts'
import { best, expect, time } from './measure.ts'

type App = ReturnType<typeof headlessApp>

/** A sheet with formulas and numbers in its first ten columns. */
function filled(rows: number): App {
  const app = headlessApp()
  app.wb.batch(() => {
    for (let r = 0; r < rows; r++) {
      for (let c = 0; c < 10; c++) app.wb.setInput(app.sheet, r, c, c < 5 ? `=ROW()+${c}` : r * c)
    }
  })
  return app
}

let typed = 0
/** Milliseconds of typing 50 numbers beside the data, each a step of its own. */
const typing = (app: App, scope: () => Scope): number =>
  best(() => {
    for (let i = 0; i < 50; i++) app.act('Typing', scope(), () => app.wb.setInput(app.sheet, 5, 20, ++typed))
  })
const oneCell = (app: App) => (): Scope => ({
  type: 'cells',
  sheet: app.sheet,
  rects: [{ r1: 5, c1: 20, r2: 5, c2: 20 }],
})

const large = filled(10_000)
expect(
  'type among 100,000 cells, against among 1,000',
  typing(large, oneCell(large)) / typing(filled(100), oneCell(large)),
  2,
)

const { sheet } = large
for (let r = 0; r < 100_000; r++) sheet.filteredRows.add(r * 2 + 20_000)
sheet.hiddenRows.add(300_000, 1_048_575)
for (let r = 0; r < 10_000; r++) sheet.comments.set(r * 16384, { text: `Note ${r}`, author: 'Ada' })
expect('type into a sheet of 10,000 notes and 800,000 hidden rows', typing(large, oneCell(large)) / 50, 16, ' ms')
expect('type into a whole-workbook step of 100,000 cells', typing(large, () => WORKBOOK) / 50, 30, ' ms')

/** Milliseconds of undoing and redoing a change of the whole column A. */
function column(cells: number): number {
  const app = headlessApp()
  const write = (): void => {
    for (let r = 0; r < cells; r++) app.wb.setInput(app.sheet, r, 0, ++typed)
  }
  write()
  app.act('Fill', { type: 'cells', sheet: app.sheet, rects: [{ r1: 0, c1: 0, r2: 1_048_575, c2: 0 }] }, write)
  app.act('Tab Color', besideCells(app.sheet), () => {})
  return time(() => {
    for (const step of [app.doUndo, app.doUndo, app.doRedo, app.doRedo]) step.call(app)
  })
}
expect('undo in column A with 100,000 cells, against with 50,000', column(100_000) / column(50_000), 5)
