// A sheet of 1,000,000 rows and one of a tenth of that, in the page: inserting a row at the top, sorting by a
// column of numbers, undoing both, typing, and the memory all this takes. Opening and saving have a file of
// their own.
import { expect } from './measure.ts'
import { withPage } from './page.ts'

interface Figures {
  /** Milliseconds of a loop over a map of as many entries as the sheet has cells. */
  map: number
  load: number
  insert: number
  undoInsert: number
  sort: number
  undoSort: number
  /** The longest of some keystrokes. */
  typing: number
  /** Megabytes after the heaviest of these. */
  memory: number
}

/** Runs in the page. Three constants and two formulas in each row. */
function figures(rows: number): Figures {
  const time = (work: () => void): number => {
    const start = performance.now()
    work()
    return performance.now() - start
  }
  let most = 0
  const note = (): void => {
    const { memory } = performance as unknown as { memory: { usedJSHeapSize: number } }
    most = Math.max(most, memory.usedJSHeapSize / 1e6)
  }
  const entries = new Map<number, number>()
  for (let i = 0; i < rows * 5; i++) entries.set(i, i)
  const map = time(() => {
    for (const [key, n] of entries) entries.set(key, n + 1)
  })
  entries.clear()

  const cells: [number, number, string, number][] = []
  for (let r = 0; r < rows; r++) {
    const inputs = [r + 1, `Order ${r % 977}`, (r * 7919) % 100_003, `=A${r + 1}*2`, `=C${r + 1}+D${r + 1}`]
    for (const [c, input] of inputs.entries()) cells.push([r, c, String(input), -1])
  }
  const load = time(() => {
    const { wb, sheet } = app
    app.sheet = wb.loadSheet({ name: 'Large', cells })
    wb.deleteSheet(sheet)
    wb.fullRecalc()
  })
  cells.length = 0
  note()
  const { sheet, wb } = app
  const insert = time(() => app.act('Insert', { type: 'workbook' }, () => wb.insertRows(sheet, 0, 1)))
  note()
  const undoInsert = time(() => app.doUndo())
  note()
  const all = { r1: 0, c1: 0, r2: rows - 1, c2: 4 }
  const sort = time(() => app.sortRange(all, [{ col: 2 }], false))
  note()
  const undoSort = time(() => app.doUndo())
  note()
  let typing = 0
  for (let i = 0; i < 20; i++) {
    const cell = { r1: i, c1: 0, r2: i, c2: 0 }
    const keystroke = time(() =>
      app.act('Typing', { type: 'cells', sheet, rects: [cell] }, () => wb.setInput(sheet, i, 0, i)),
    )
    // The first ones are slower: their code is new.
    if (i > 4) typing = Math.max(typing, keystroke)
  }
  return { map, load, insert, undoInsert, sort, undoSort, typing, memory: most }
}

const measured = (rows: number): Promise<Figures> => withPage(page => page.evaluate(figures, rows))

const tenth = await measured(100_000)
const whole = await measured(1_000_000)
const limits: [keyof Figures, string, number][] = [
  ['insert', 'insert a row above 1,000,000 rows', 15],
  ['undoInsert', 'undo it', 8],
  ['sort', 'sort them by a column of numbers', 40],
  ['undoSort', 'undo it', 8],
]
for (const [figure, what, most] of limits) {
  console.log(`     ${what}: ${(whole[figure] / 1000).toFixed(1)} s`)
  expect(`${what}, against a loop over a map of as many cells`, whole[figure] / whole.map, most)
  expect('ten times the rows', whole[figure] / tenth[figure], 12)
}
expect('type beside 1,000,000 rows', whole.typing, 16, ' ms')
expect('memory at most', whole.memory, 1500, ' MB')
