// Totals of long references share what has been read; an edit, a formula computed late and an array
// that grows must still reach every one of them.
import assert from 'node:assert/strict'
import { test } from 'node:test'
import { ERR, Workbook } from '../index.ts'

const ROWS = 300

/** Column A counts up from 1, B doubles it, C holds a text in every third row. */
function table(): Workbook {
  const wb = new Workbook()
  const sheet = wb.sheets[0]!
  wb.batch(() => {
    for (let r = 0; r < ROWS; r++) {
      wb.setInput(sheet, r, 0, r + 1)
      wb.setInput(sheet, r, 1, `=A${r + 1}*2`)
      if (r % 3 === 0) wb.setInput(sheet, r, 2, 'x')
    }
  })
  return wb
}

test('totals of long references follow every edit', () => {
  const wb = table()
  const sheet = wb.sheets[0]!
  const formulas = [
    'SUM(A1:A250)',
    'SUM(A1:A300)',
    'SUM(A51:A300)',
    'SUM(A:B)',
    'SUM(A1:A300,B1:B300,1)',
    'AVERAGE(A1:A300)',
    'MAX(A1:B300)',
    'MIN(A1:A300)',
    'COUNT(A1:C300)',
    'COUNTA(A1:C300)',
    'AVERAGEA(B1:C300)',
  ]
  for (const [i, formula] of formulas.entries()) wb.setInput(sheet, i, 4, `=${formula}`)
  const shown = () => formulas.map((_, i) => sheet.getValue(i, 4))
  assert.deepEqual(shown(), [31375, 45150, 43875, 135450, 135451, 150.5, 600, 1, 600, 700, 225.75])

  wb.setInput(sheet, 0, 0, -299)
  assert.deepEqual(shown(), [31075, 44850, 43875, 134550, 134551, 149.5, 600, -299, 600, 700, 224.25])
  wb.setInput(sheet, 274, 0, '=NA()')
  const { NA } = ERR
  assert.deepEqual(shown(), [31075, NA, NA, NA, NA, NA, NA, NA, 598, 700, NA])
  wb.setInput(sheet, 274, 0, null)
  assert.deepEqual(shown().slice(7), [-299, 599, 699, (2 * (44850 - 275)) / 400])
})

test('a column may add up its own cells above, whichever is asked for first', () => {
  const wb = table()
  const sheet = wb.sheets[0]!
  wb.batch(() => {
    wb.setInput(sheet, 0, 4, '=SUM(D1:D300)')
    // Every row is one more than all rows above it have on average.
    for (let r = ROWS - 1; r >= 0; r--) wb.setInput(sheet, r, 3, r === 0 ? '=A1' : `=SUM(D$1:D${r})/${r}+1`)
  })
  let total = 0
  for (let r = 0; r < ROWS; r++) total += r === 0 ? 1 : total / r + 1
  assert.equal(Number(sheet.getValue(0, 4)).toPrecision(12), total.toPrecision(12))
})

test('arrays that grow into a reference already read count in it', () => {
  const wb = table()
  const sheet = wb.sheets[0]!
  wb.setInput(sheet, 0, 6, 1)
  wb.setInput(sheet, 0, 5, '=SUM(H1:H300)')
  wb.setInput(sheet, 1, 5, '=SUM(H1:I300)')
  wb.setInput(sheet, 299, 7, 1000)
  wb.setInput(sheet, 0, 7, '=SEQUENCE(G1,2)')
  assert.deepEqual([sheet.getValue(0, 5), sheet.getValue(1, 5)], [1001, 1003])
  wb.setInput(sheet, 0, 6, 3)
  assert.deepEqual([sheet.getValue(0, 5), sheet.getValue(1, 5)], [1009, 1021])
})

test('an array counts in a total that is computed before it', () => {
  const wb = table()
  const sheet = wb.sheets[0]!
  wb.batch(() => {
    wb.setInput(sheet, 0, 4, '=SUM(F:F)')
    wb.setInput(sheet, 0, 5, '=SORT(A1:A300)')
  })
  assert.equal(sheet.getValue(0, 4), 45150)
})

test('an array that is larger than everything else on its sheet counts from its first to its last row', () => {
  const wb = new Workbook()
  const sheet = wb.sheets[0]!
  wb.setInput(sheet, 0, 1, 2)
  wb.setInput(sheet, 0, 0, '=SEQUENCE(B1)')
  wb.setInput(sheet, 0, 2, '=SUM(A:A)')
  for (const rows of [500, 3, 200]) {
    wb.setInput(sheet, 0, 1, rows)
    assert.equal(sheet.getValue(0, 2), (rows * (rows + 1)) / 2)
  }
})
