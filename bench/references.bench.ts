// References to whole columns and rows cost what the sheet holds, and references that a function
// does not read cost nothing.
import { KEY } from '../app/src/engine/core/index.ts'
import { Workbook } from '../app/src/engine/index.ts'
import { expect, time } from './measure.ts'

/** A workbook with this many numbers down column A. */
function column(rows: number): Workbook {
  const wb = new Workbook()
  wb.batch(() => {
    for (let r = 0; r < rows; r++) wb.setInput(wb.sheets[0]!, r, 0, r + 1)
  })
  return wb
}
/** Milliseconds that a formula takes to be entered, over and over, in column H. */
const entering = (wb: Workbook, formula: string, times: number): number =>
  time(() => {
    for (let i = 0; i < times; i++) wb.setInput(wb.sheets[0]!, i, 7, formula)
  }) / times

const small = column(1000)
entering(small, '=SUM(A1:A1000)', 200)
const plain = entering(small, '=SUM(A1:A1000)', 500)
expect('SUM(A:A) over 1,000 cells, against SUM(A1:A1000)', entering(small, '=SUM(A:A)', 500) / plain, 3)
const joined = entering(small, '=TEXTJOIN(",",TRUE,A1:A1000)', 100)
expect('TEXTJOIN of a whole column, against its cells', entering(small, '=TEXTJOIN(",",TRUE,A:A)', 100) / joined, 3)
/** Milliseconds that the first formula over a column takes, which reads all of it, against adding up a plain map. */
function firstSum(rows: number): number {
  const walk = (cells: Map<number, { value: number }>): void => {
    let sum = 0
    for (let r = 0; r < rows; r++) sum += Number(cells.get(KEY(r, 0))!.value)
    if (sum !== (rows * (rows + 1)) / 2) throw new Error('The column holds other numbers')
  }
  const plain = (): Map<number, { value: number }> => {
    const cells = new Map<number, { value: number }>()
    for (let r = 0; r < rows; r++) cells.set(KEY(r, 0), { value: r + 1 })
    return cells
  }
  return (
    time(
      wb => wb.setInput(wb.sheets[0]!, 0, 7, '=SUM(A:A)'),
      () => column(rows),
    ) / time(walk, plain)
  )
}
firstSum(100_000)
expect('read 100,000 cells for SUM(A:A), against a plain map', firstSum(100_000), 10)
expect('read 1,000,000 cells for SUM(A:A), against a plain map', firstSum(1_000_000), 10)

const million = column(1_000_000)
const ten = column(10)
for (const formula of ['=INDEX(A:A,5)', '=ROWS(A:A)']) {
  entering(ten, formula, 200)
  expect(
    `${formula} beside 1,000,000 filled rows, against 10`,
    entering(million, formula, 200) / entering(ten, formula, 200),
    3,
  )
}

const sparse = new Workbook()
sparse.batch(() => {
  for (let i = 0; i < 50; i++) sparse.setInput(sparse.sheets[0]!, i * 19, i * 300, i)
})
const wide = time(() => sparse.sheets[0]!.iterValues({ r1: 0, c1: 0, r2: 999, c2: 16_383 }))
expect('read 50 values spread over 1,000 whole rows', wide, 1, ' ms')

const edits = (count: number): number => {
  const wb = new Workbook()
  const sheet = wb.sheets[0]!
  wb.batch(() => {
    for (let r = 0; r < 1000; r++) wb.setInput(sheet, r, 2, `=A${r + 1}*2`)
  })
  return time(() =>
    wb.batch(() => {
      for (let r = 0; r < count; r++) wb.setInput(sheet, r, 0, r)
    }),
  )
}
edits(20_000)

/** The same count of numbers written into a plain map. */
const written = (count: number): number => {
  const map = new Map<number, { value: number }>()
  return time(() => {
    for (let r = 0; r < count; r++) {
      const known = map.get(KEY(r, 0))
      if (known) known.value = r
      else map.set(KEY(r, 0), { value: r })
    }
  })
}
written(50_000)
// Half a million cells no longer fit the processor's cache, and a plain map slows down as much.
const growth = edits(500_000) / edits(50_000)
expect(
  'growth of ten times the edits in one batch, against that of a plain map',
  growth / (written(500_000) / written(50_000)),
  1.5,
)
