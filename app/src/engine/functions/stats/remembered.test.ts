// Long columns are read once for all formulas about them; an edit must still reach every one.
import assert from 'node:assert/strict'
import { test } from 'node:test'
import { ERR, Workbook } from '../../index.ts'

test('formulas about a long column follow its edits', () => {
  const wb = new Workbook()
  const sheet = wb.sheets[0]!
  const rows = 500
  wb.batch(() => {
    for (let r = 0; r < rows; r++) {
      wb.setInput(sheet, r, 0, r + 1)
      wb.setInput(sheet, r, 1, `=A${r + 1}*2`)
    }
  })
  const formulas = [
    'RANK(7,A1:A500)',
    'RANK(7,A1:A400)',
    'AVERAGE(A1:A500)',
    'LARGE(B1:B500,1)',
    'FORECAST(1000,B1:B500,A1:A500)',
    'FORECAST(1000,A1:A500,B1:B500)',
    'TREND(B1:B500,A1:A500,1000)',
    'TREND(B1:B500,A1:A500,1000,FALSE)',
    'PERCENTRANK(A1:A500,7)',
  ]
  for (const [i, formula] of formulas.entries()) wb.setInput(sheet, i, 3, `=${formula}`)
  const shown = () => formulas.map((_, i) => sheet.getValue(i, 3))
  const round = (values: unknown[]) => values.map(v => (typeof v === 'number' ? Number(v.toPrecision(12)) : v))
  assert.deepEqual(round(shown()), [494, 394, 250.5, 1000, 2000, 500, 2000, 2000, 0.012])

  wb.setInput(sheet, 0, 0, 501)
  assert.deepEqual(round(shown()), [495, 395, 251.5, 1002, 2000, 500, 2000, 2000, 0.01])
  wb.setInput(sheet, 449, 0, '=1/0')
  assert.deepEqual(shown().slice(0, 4), [ERR.DIV0, 395, ERR.DIV0, ERR.DIV0])
  wb.setInput(sheet, 449, 0, null)
  assert.deepEqual(round(shown().slice(0, 3)), [494, 395, Number(((251.5 * 500 - 450) / 499).toPrecision(12))])
})
