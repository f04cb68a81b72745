// Quantiles far out in the tails and forecasts far away take no longer than the ones near by; a rank,
// a share or a running total in every row of a long column no more than the rows it has.
import { Workbook } from '../app/src/engine/index.ts'
import { expect, time } from './measure.ts'

const wb = new Workbook()
const sheet = wb.sheets[0]!
const enter = (formula: string): void => void wb.setInput(sheet, 0, 5, formula)

const QUANTILES = [
  'NORM.S.INV(p)',
  'T.INV(p,1)',
  'T.INV(p,1E10)',
  'F.INV(p,1,1E10)',
  'F.INV.RT(p,1E10,1E10)',
  'CHISQ.INV(p,1E10)',
  'CHISQ.INV.RT(p,3)',
  'GAMMA.INV(p,0.001,2)',
  'BETA.INV(p,1E-5,1E5)',
  'BETA.INV(p,1E5,1E-5)',
  'LOGNORM.INV(p,0,1)',
]
for (const p of ['1E-300', '0.9999999999999999']) {
  const slowest = Math.max(...QUANTILES.map(call => time(() => enter(`=${call.replace('p', p)}`))))
  expect(`the slowest quantile at ${p}`, slowest, 5, ' ms')
}
expect(
  'BINOM.INV of 100,000,000 trials',
  time(() => enter('=BINOM.INV(1E8,0.3,0.2)')),
  5,
  ' ms',
)

const POINTS = 1000
wb.batch(() => {
  for (let r = 0; r < POINTS; r++) {
    wb.setInput(sheet, r, 0, r + 1)
    wb.setInput(sheet, r, 1, 50 + ((r * 7919) % 101) + 10 * Math.sin(r / 2))
  }
})
/** Removes the formulas, then changes the series, so that every run fits one of its own. */
const fresh = (): void => {
  wb.batch(() => {
    for (let r = 0; r < 100; r++) wb.setInput(sheet, r, 5, null)
  })
  wb.setInput(sheet, 0, 1, Math.random() * 100)
}
const forecast = (targets: string): number => time(() => enter(`=FORECAST.ETS(${targets},B1:B1000,A1:A1000)`), fresh)
const near = forecast('1001')
expect('a forecast 1,000,000 steps away, against the next step', forecast('1001000') / near, 1.5)
expect('100 targets in one array, against one', forecast('1000+SEQUENCE(100)') / near, 1.5)
const column = time(() => {
  wb.batch(() => {
    for (let r = 0; r < 100; r++) wb.setInput(sheet, r, 5, `=FORECAST.ETS(${1001 + r},B$1:B$1000,A$1:A$1000)`)
  })
}, fresh)
expect('100 targets in a column of formulas, against one', column / near, 10)

/** Time of as many rows with a number each and, beside it, what the formulas of a row ask about the whole column. */
function beside(rows: number, formulas: (cell: string, column: string) => readonly string[]): number {
  const book = new Workbook()
  const list = book.sheets[0]!
  book.batch(() => {
    for (let r = 0; r < rows; r++) book.setInput(list, r, 0, (r * 7919) % 10_007)
  })
  return time(() => {
    book.batch(() => {
      for (let r = 0; r < rows; r++) {
        for (const [i, formula] of formulas(`A${r + 1}`, `A$1:A$${rows}`).entries()) {
          book.setInput(list, r, i + 1, `=${formula}`)
        }
      }
    })
  })
}
const ranks = (rows: number): number =>
  beside(rows, (cell, column) => [`RANK(${cell},${column})`, `(${cell}-AVERAGE(${column}))/STDEV.S(${column})`])
expect('ranks and deviations of 20,000 rows, against 10,000', ranks(20_000) / ranks(10_000), 3)

const shares = (rows: number): number =>
  beside(rows, (cell, column) => [`SUM(A$1:${cell})/SUM(${column})`, `MAX(A$1:${cell})-AVERAGE(A$1:${cell})`])
expect('running totals and shares of 40,000 rows, against 20,000', shares(40_000) / shares(20_000), 3)
