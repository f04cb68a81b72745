// Recalculation: a million formulas against a plain loop that reads, adds and writes as many
// numbers, edits among formulas that do not depend on them, and what cells cost in memory.
import { KEY } from '../app/src/engine/core/index.ts'
import { Workbook } from '../app/src/engine/index.ts'
import { Trials } from '../app/src/engine/workbook/trials.ts'
import { expect, memory, time } from './measure.ts'

const MILLION = 1_000_000
const COLUMNS = 10

const floor = time(
  map => {
    for (const [key, n] of map) map.set(key, n + 1)
  },
  () => {
    const map = new Map<number, number>()
    for (let i = 0; i < MILLION; i++) map.set(KEY(Math.floor(i / COLUMNS), i % COLUMNS), i)
    return map
  },
)

/** A million formulas =A1+1: row after row over ten columns. */
function chain(): Workbook {
  const wb = new Workbook()
  const sheet = wb.sheets[0]!
  wb.batch(() => {
    wb.setInput(sheet, 0, 0, 1)
    for (let i = 1; i < MILLION; i++) {
      const r = Math.floor(i / COLUMNS)
      const c = i % COLUMNS
      const [pr, pc] = c === 0 ? [r - 1, COLUMNS - 1] : [r, c - 1]
      wb.setInput(sheet, r, c, `=${'ABCDEFGHIJ'[pc]}${pr + 1}+1`)
    }
  })
  return wb
}

const inChain = chain()
let n = 1
const chained = time(() => inChain.setInput(inChain.sheets[0]!, 0, 0, ++n))
expect('recalculate 1,000,000 formulas in a chain, against a loop over a map', chained / floor, 3)
expect('add a sheet beside them, against a loop over a map', time(() => void inChain.addSheet()) / floor, 0.6)

const sideBySide = new Workbook()
sideBySide.batch(() => {
  const sheet = sideBySide.sheets[0]!
  sideBySide.setInput(sheet, 0, 0, 1)
  for (let i = 1; i <= MILLION; i++) sideBySide.setInput(sheet, Math.floor(i / COLUMNS) + 1, i % COLUMNS, '=$A$1+1')
})
const parallel = time(() => sideBySide.setInput(sideBySide.sheets[0]!, 0, 0, ++n))
expect('recalculate 1,000,000 formulas side by side, against a loop over a map', parallel / floor, 4)

/** A column of 100,000 formulas, each reading the one above, stored from the bottom: each must wait for the next. */
const upwards = new Workbook()
upwards.batch(() => {
  for (let r = MILLION / 10 - 1; r >= 0; r--) upwards.setInput(upwards.sheets[0]!, r, 0, r === 0 ? 1 : `=A${r}+1`)
})
const waiting = time(() => upwards.fullRecalc())
expect('a chain stored in the bad direction, against a loop over a map', waiting / (floor / 10), 30)

/** Time of 200 edits that no formula depends on. */
function idleEdits(formulas: number): number {
  const wb = new Workbook()
  const sheet = wb.sheets[0]!
  wb.batch(() => {
    for (let r = 0; r < formulas; r++) wb.setInput(sheet, r, 1, `=A${r + 1}+1`)
  })
  return time(() => {
    for (let i = 0; i < 200; i++) wb.setInput(sheet, i, 5, i)
  })
}
idleEdits(1000)
expect('an edit among 100,000 independent formulas, against 10,000', idleEdits(100_000) / idleEdits(10_000), 2)

/** A small model beside 100,000 formulas that have nothing to do with it. */
const model = new Workbook()
model.batch(() => {
  const sheet = model.sheets[0]!
  for (let r = 0; r < MILLION / 10; r++) model.setInput(sheet, r, 5, `=G${r + 1}+1`)
  for (let r = 0; r < 20; r++) {
    model.setInput(sheet, r, 0, r)
    model.setInput(sheet, r, 1, `=A${r + 1}*2`)
  }
  model.setInput(sheet, 0, 2, '=SUM(B1:B20)')
})
const TRIALS = 10_000
const edited = time(() => {
  for (let i = 0; i < TRIALS; i++) model.setInput(model.sheets[0]!, 0, 0, i)
})
const tried = time(() => {
  const sheet = model.sheets[0]!
  const trials = new Trials(
    model,
    Array.from({ length: 20 }, (_, r) => ({ sheet, r, c: 0 })),
  )
  for (let i = 0; i < TRIALS; i++) {
    trials.write(Array.from({ length: 20 }, (_, r) => r + i))
    sheet.getValue(0, 2)
  }
  trials.end()
})
expect('try values in 20 cells, against an edit of one', tried / edited, 4)

const numbers = memory(() => {
  const wb = new Workbook()
  wb.batch(() => {
    for (let i = 0; i < 200_000; i++) wb.setInput(wb.sheets[0]!, i, 0, i + 0.5)
  })
  return wb
})
expect('memory of a stored number', numbers.bytes / 200_000, 250, ' bytes')
const formulas = memory(() => {
  const wb = new Workbook()
  wb.batch(() => {
    for (let i = 0; i < 200_000; i++) wb.setInput(wb.sheets[0]!, i, 1, `=A${i + 1}+1`)
  })
  return wb
})
expect('memory of a simple formula with its index entries', formulas.bytes / 200_000, 250, ' bytes')

const windows = memory(() => {
  const wb = new Workbook()
  const sheet = wb.sheets[0]!
  wb.batch(() => {
    for (let r = 0; r < 13_000; r++) wb.setInput(sheet, r, 0, r)
    for (let r = 0; r < 10_000; r++) wb.setInput(sheet, r, 1, `=SUM(A${r + 1}:A${r + 3000})`)
  })
  return wb
})
expect('memory of 10,000 formulas over 3,000 rows each', windows.bytes / 1e6, 8, ' MB')
expect(
  'an edit that 3,000 of them read, in seconds',
  time(() => windows.built.setInput(windows.built.sheets[0]!, 5000, 0, 1)) / 1000,
  0.1,
  ' s',
)

/** Milliseconds to paste cells beside formulas over whole columns that do not hold them. */
function paste(cells: number): number {
  const wb = new Workbook()
  const sheet = wb.sheets[0]!
  wb.batch(() => {
    for (let i = 0; i < 5000; i++) {
      const letter = String.fromCharCode(65 + (i % 20))
      wb.setInput(sheet, i, 30, `=SUM(${letter}:${letter})`)
    }
  })
  return time(() =>
    wb.batch(() => {
      for (let i = 0; i < cells; i++) wb.setInput(sheet, i, 25, i)
    }),
  )
}
const quickestPaste = (cells: number): number => Math.min(...Array.from({ length: 5 }, () => paste(cells)))
expect('ten times the pasted cells beside 5,000 whole-column sums', quickestPaste(200_000) / quickestPaste(20_000), 12)

const spilled = new Workbook()
const entered = time(
  () => spilled.setInput(spilled.sheets[0]!, 0, 0, '=SEQUENCE(100000)*B1'),
  () => spilled.setInput(spilled.sheets[0]!, 0, 0, null),
)
const changed = time(() => spilled.setInput(spilled.sheets[0]!, 0, 1, ++n))
expect('change an array of 100,000 cells, against entering it', changed / entered, 0.8)

/** Calculate rows that each split a text over three cells. */
function split(rows: number): number {
  const wb = new Workbook()
  const sheet = wb.sheets[0]!
  return time(() =>
    wb.batch(() => {
      for (let r = 0; r < rows; r++) {
        wb.setInput(sheet, r, 0, 'a b c')
        wb.setInput(sheet, r, 1, `=TEXTSPLIT(A${r + 1}," ")`)
      }
    }),
  )
}
split(5000)
expect('ten times the rows that each spill an array', split(50_000) / split(5000), 14)

const day = new Workbook()
day.batch(() => {
  for (let r = 0; r < 10_000; r++) day.setInput(day.sheets[0]!, r, 1, `=TODAY()-A${r + 1}`)
})
const now = new Workbook()
now.batch(() => {
  for (let r = 0; r < 10_000; r++) now.setInput(now.sheets[0]!, r, 1, `=NOW()-A${r + 1}`)
})
const edits = (wb: Workbook): number =>
  time(() => {
    for (let i = 0; i < 20; i++) wb.setInput(wb.sheets[0]!, 0, 5, i)
  })
expect('an edit beside 10,000 formulas with TODAY, against NOW', edits(day) / edits(now), 0.08)

const book = new Workbook()
const page = book.sheets[0]!
const LAST = 100_000
book.batch(() => {
  for (let r = 0; r < LAST; r++) {
    book.setValue(page, r, 0, r % 90)
    book.setInput(page, r, 1, r === 0 ? '=A1' : `=B${r}+A${r + 1}`)
  }
})
let amount = 0
const enterAbove = (): void => {
  book.finishResults()
  book.soon(() => book.setValue(page, 5, 0, ++amount))
}
const inOrder = time(() => book.finishResults(), enterAbove)
const fromEnd = time(() => void page.getValue(LAST - 1, 1), enterAbove)
expect('the last of 100,000 balances right after an entry, against computing them in order', fromEnd / inOrder, 5)
