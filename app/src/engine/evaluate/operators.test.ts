import assert from 'node:assert/strict'
import { test } from 'node:test'
import { filledWorkbook, mismatches } from '../functions/formula-cases.ts'
import { Workbook } from '../index.ts'
import { binary } from './operators.ts'

test('what binary fractions leave of a difference is 0, what whole numbers leave is not', () => {
  assert.deepEqual(
    mismatches(
      [],
      [
        ['=1.1*3-3.3', 0],
        ['=34.000000000001-34', 0],
        ['=34.00000000001-34', 0.00000000001],
        ['=123456789012345-123456789012344', 1],
        ['=123456789012344+-123456789012345', -1],
      ],
      3,
    ),
    [],
  )
})

test('times that show the same are the same, however they were calculated', () => {
  const time = (minutes: number): number => (minutes * 60) / 86_400
  for (const day of [0, 46_000]) {
    for (let start = 0; start < 1440; start += 15) {
      for (let end = start + 5; end <= 1440; end += 5) {
        const worked = binary('-', day + time(end), day + time(start))
        const label = `${start} to ${end}`
        assert.equal(binary('=', worked, time(end - start)), true, label)
        assert.equal(binary('>=', binary('*', worked, 24), (end - start) / 60), true, label)
        assert.equal(binary('>', binary('+', day + time(start), time(end - start)), day + time(end)), false, label)
      }
    }
  }
})

test('criteria, look-ups and rounding take calculated times for typed ones', () => {
  const formulas = [
    'IF(C1*24>=8,"full","part")',
    'COUNTIF(C:C,">=8:00")',
    'COUNTIF(C:C,8/24)',
    'COUNTIFS(C1:C300,TIME(8,0,0),A1:A300,"8:00")',
    'INT(C1*24)',
    'MATCH(TIME(8,0,0),C1:C300,0)',
    'XMATCH(TIME(8,0,0),C:C,0,-1)',
    'VLOOKUP("8:00"+0,C:D,2,FALSE)',
    'ROWS(UNIQUE(VSTACK(C1:C300,TIME(8,0,0))))',
    'RANK(TIME(8,0,0),C1:C300)',
    'MOD(B1+46000,1)=B1',
  ]
  const wb = new Workbook()
  const sheet = wb.sheets[0]!
  wb.batch(() => {
    for (let r = 0; r < 300; r++) {
      wb.setInput(sheet, r, 0, '8:00')
      wb.setInput(sheet, r, 1, '16:00')
      wb.setInput(sheet, r, 2, `=B${r + 1}-A${r + 1}`)
      wb.setInput(sheet, r, 3, r)
    }
  })
  // Columns that are asked again and again are searched in other ways.
  for (let round = 0; round < 30; round++) {
    wb.batch(() => formulas.forEach((formula, i) => void wb.setInput(sheet, i, 5 + round, `=${formula}`)))
    const values = formulas.map((_, i) => sheet.getValue(i, 5 + round))
    assert.deepEqual(values, ['full', 300, 300, 300, 8, 1, 300, 0, 1, 1, true], `round ${round}`)
  }
})

test('sums beyond all numbers are no 0', () => {
  const rows = [
    [1e308, 'a'],
    [1e308, 'a'],
    [1, 'a'],
  ]
  const formulas = ['=SUM(A1:A3)', '=SUMIF(B1:B3,"a",A1:A3)', '=SUMPRODUCT((B1:B3="a")*A1:A3)']
  assert.deepEqual(
    mismatches(
      rows,
      formulas.map(formula => [formula, '#NUM!'] as const),
    ),
    [],
  )
})

test('nothing is left of what was bought and sold', () => {
  const wb = filledWorkbook([])
  const sheet = wb.sheets[0]!
  const shares = Array.from({ length: 40 }, (_, i) => Math.round(10_000 * (0.1 + ((i * 7919) % 97) / 13)) / 10_000)
  for (const count of [2, 3, 7, 20, 39]) {
    const bought = shares.slice(0, count)
    const sold = -Math.round(10_000 * bought.reduce((sum, n) => sum + n, 0)) / 10_000
    wb.batch(() => {
      for (let r = 0; r < 300; r++) wb.setValue(sheet, r, 0, bought[r] ?? (r === count ? sold : null))
      for (let r = 0; r < 300; r++) {
        wb.setValue(sheet, r, 1, r <= count ? 'KO' : null)
        wb.setValue(sheet, r, 2, 1)
      }
    })
    const formulas = ['SUM(A1:A50)', 'SUM(A:A)', 'SUMIFS(A:A,B:B,"KO")', 'SUMIF(B1:B50,"KO",A1:A50)']
    const products = ['SUMPRODUCT((B1:B50="KO")*A1:A50)', 'SUMPRODUCT(A1:A300,C1:C300)', 'SUBTOTAL(9,A1:A50)']
    assert.deepEqual(
      mismatches(
        wb,
        [...formulas, ...products].map(formula => [`=${formula}`, 0] as const),
      ),
      [],
    )
  }
})
