// Formulas down a table that each read a long column: four times the rows may cost little more than four times the
// time. And arithmetic with whole columns, against a loop over plain lists.
import { Workbook } from '../app/src/engine/index.ts'
import { best, expect } from './measure.ts'

/**
 * A table of groups, amounts with cents and days in no order, with a formula in each row; `#`
 * is the row, `$N` the last one.
 */
function table(rows: number, formula: string): Workbook {
  const wb = new Workbook()
  const sheet = wb.sheets[0]!
  wb.later(() => {
    for (let r = 0; r < rows; r++) {
      wb.setValue(sheet, r, 0, `Group ${r % 20}`)
      wb.setValue(sheet, r, 1, ((r * 7919) % 10_007) / 100)
      wb.setValue(sheet, r, 2, (r * 31_337) % rows)
      wb.setInput(sheet, r, 3, `=${formula.replaceAll('$N', `$${rows}`).replaceAll('#', String(r + 1))}`)
    }
  })
  wb.recalc()
  return wb
}

/** Milliseconds to calculate all again after an edit. */
function edit(rows: number, formula: string): number {
  const wb = table(rows, formula)
  let n = 0
  return best(() => wb.setValue(wb.sheets[0]!, rows - 1, 1, ++n / 100))
}

for (const [what, formula, most] of [
  ['totals of a group from a day on', 'SUMIFS(B:B,A:A,A#,C:C,">="&C#)', 9],
  ['sums of what is left', 'SUM(B#:B$N)', 13],
  ['the largest from each row on', 'MAX(B#:B$N)', 9],
  ['products up to each row', 'SUMPRODUCT(B$1:B#,C$1:C#)', 10],
  ['medians up to each row', 'MEDIAN(B$1:B#)', 13],
] as const) {
  expect(`40,000 ${what}, against 10,000`, edit(40_000, formula) / edit(10_000, formula), most)
}

const ROWS = 100_000
const columns = table(ROWS, 'B#')
const amounts = Array.from({ length: ROWS }, (_, r) => columns.sheets[0]!.getValue(r, 1) as number)
const groups = Array.from({ length: ROWS }, (_, r) => columns.sheets[0]!.getValue(r, 0) as string)
let sum = 0
const loop = best(() => {
  for (let g = 0; g < 20; g++) {
    const group = `Group ${g}`
    for (let r = 0; r < ROWS; r++) sum += Number(groups[r] === group) * amounts[r]!
  }
})
const arithmetic = best(() =>
  columns.batch(() => {
    for (let g = 0; g < 20; g++) {
      columns.setInput(columns.sheets[0]!, g, 5, `=SUMPRODUCT((A$1:A$${ROWS}=A${g + 1})*B$1:B$${ROWS})`)
    }
  }),
)
expect('multiply two columns of 100,000 in a formula, against a loop over lists', arithmetic / loop, 9)
if (!(sum > 0)) throw new Error('The loop added up nothing.')
