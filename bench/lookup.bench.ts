// Look-ups and conditional totals filled down a long column: twice as many of them into twice as many
// rows may take little more than twice the time, and whole columns cost what the sheet holds.
import { Workbook } from '../app/src/engine/index.ts'
import { expect, time } from './measure.ts'

const ROWS = 50_000
/** Twice the work, and some more for tables that no longer fit the processor's memory. */
const DOUBLED = 2.5

/** Keys in no order, amounts, groups and days, with one formula in each row. */
function filled(rows: number, formula: (row: number) => string): Workbook {
  const wb = new Workbook()
  const sheet = wb.sheets[0]!
  wb.batch(() => {
    for (let r = 0; r < rows; r++) {
      const line = [
        `key ${(r * 7919) % 1_000_003}`,
        ((r * 31) % 977) / 100,
        `group ${r % 12}`,
        45_000 + r,
        formula(r + 1),
      ]
      for (const [c, typed] of line.entries()) wb.setInput(sheet, r, c, typed)
    }
  })
  return wb
}

const FORMULAS: readonly (readonly [string, (row: number, rows: number) => string])[] = [
  ['VLOOKUP, exact', (row, rows) => `=VLOOKUP(A${row},A$1:B$${rows},2,FALSE)`],
  ['XLOOKUP over whole columns', row => `=XLOOKUP(A${row},A:A,B:B)`],
  ['MATCH, nearest', (row, rows) => `=MATCH(D${row}+0.5,D$1:D$${rows})`],
  ['COUNTIF', (row, rows) => `=COUNTIF(A$1:A$${rows},A${row})`],
  ['MATCH of two joined columns', row => `=MATCH(C${row}&"|"&A${row},INDEX(C:C&"|"&A:A,0),0)`],
  ['COUNTIF so far', row => `=COUNTIF(C$1:C${row},C${row})`],
  ['COUNTIF of larger numbers', row => `=COUNTIF(B:B,">"&B${row})`],
  ['SUMIF', (row, rows) => `=SUMIF(A$1:A$${rows},A${row},B$1:B$${rows})`],
  ['SUMIF of larger amounts', row => `=SUMIF(B:B,">"&B${row})`],
  ['SUMIF up to a day', row => `=SUMIF(D:D,"<="&D${row},B:B)`],
  ['SUMIFS of a week', row => `=SUMIFS(B:B,D:D,">="&D${row},D:D,"<"&D${row}+7)`],
  ['SUMIFS with two criteria', row => `=SUMIFS(B:B,C:C,C${row},B:B,B${row})`],
]

for (const [name, formula] of FORMULAS) {
  const [once, twice] = [ROWS, 2 * ROWS].map(rows => {
    const wb = filled(rows, row => formula(row, rows))
    return time(() => wb.fullRecalc())
  })
  console.log(`     ${name}: ${once!.toFixed(0)} ms for ${ROWS.toLocaleString('en')}`)
  expect(`${name}, twice the formulas into twice the rows`, twice! / once!, DOUBLED)
}

const small = filled(1_000, () => '')
const TIMES = 100
for (const formula of ['=COUNTIF(A:A,"")', '=SUMIFS(B:B,A:A,"x")', '=COUNTIFS(A:A,"",B:B,"")', '=COUNTIFS(A:C,"")']) {
  const typed = time(() => {
    for (let i = 0; i < TIMES; i++) small.setInput(small.sheets[0]!, 0, 9, formula)
  })
  expect(`${formula} over 1,000 rows`, typed / TIMES, 1, ' ms')
}

// An order form beside a long price list: only the first look-up reads the list.
const priceList = filled(ROWS, () => '')
const form = priceList.addSheet()
priceList.setInput(form, 0, 1, '=VLOOKUP(A1,Sheet1!A:B,2,FALSE)')
const edited = time(() => {
  for (let i = 0; i < TIMES; i++) priceList.setInput(form, 0, 0, `key ${i}`)
})
expect('type what is looked up in 50,000 rows', edited / TIMES, 1, ' ms')

// The list's total reads again only the price that was typed.
const prices = priceList.sheets[0]!
const addedUp = time(() => {
  prices.dropAllCache()
  priceList.setInput(form, 1, 1, '=SUM(Sheet1!B:B)')
})
const repriced = time(() => {
  for (let i = 0; i < TIMES; i++) priceList.setInput(prices, i, 1, i)
})
expect('type into a column of 50,000 rows, against adding it up again', repriced / TIMES / addedUp, 0.1)
