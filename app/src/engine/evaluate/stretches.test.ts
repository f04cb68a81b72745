// Formulas down a table that each add up from their own row on: a quicker way must not change a digit.
import assert from 'node:assert/strict'
import { test } from 'node:test'
import { round15 } from '../core/index.ts'
import { Workbook } from '../index.ts'

const ROWS = 2000

/** A column of numbers with formulas beside it, and the numbers from each row on. */
function filled(numberAt: (r: number) => number, formulaAt: (row: number) => string) {
  const wb = new Workbook()
  const sheet = wb.sheets[0]!
  const numbers = Array.from({ length: ROWS }, (_, r) => numberAt(r))
  wb.batch(() => {
    for (const [r, n] of numbers.entries()) {
      wb.setValue(sheet, r, 0, n)
      wb.setInput(sheet, r, 1, formulaAt(r + 1))
    }
  })
  return { wb, sheet, numbers, results: () => numbers.map((_, r) => sheet.getValue(r, 1)) }
}
const plainSum = (list: readonly number[]): number => round15(list.reduce((sum, n) => sum + n, 0))

const whole = (r: number): number => ((r * 7919) % 1009) - 300
const cents = (r: number): number => whole(r) / 100
const mixed = (r: number): number => (r === 900 ? 1e15 : r % 7 === 0 ? cents(r) : whole(r))

for (const [name, numberAt] of Object.entries({ whole, cents, mixed })) {
  test(`sums from each row to the end are those of adding up: ${name} numbers`, () => {
    const { wb, sheet, numbers, results } = filled(numberAt, row => `=SUM(A${row}:A$${ROWS})`)
    assert.deepEqual(
      results(),
      numbers.map((_, r) => plainSum(numbers.slice(r))),
    )
    numbers[1500] = 0.07
    wb.setValue(sheet, 1500, 0, 0.07)
    assert.deepEqual(
      results(),
      numbers.map((_, r) => plainSum(numbers.slice(r))),
    )
  })
}

test('sums of as many rows each, and extremes and averages to the end', () => {
  const moving = filled(cents, row => `=SUM(A${row}:A${row + 499})`)
  const { numbers } = moving
  assert.deepEqual(
    moving.results(),
    numbers.map((_, r) => plainSum(numbers.slice(r, r + 500))),
  )
  assert.deepEqual(
    filled(cents, row => `=MAX(A${row}:A$${ROWS})-MIN(A${row}:A$${ROWS})`).results(),
    numbers.map((_, r) => round15(Math.max(...numbers.slice(r)) - Math.min(...numbers.slice(r)))),
  )
  const averages = filled(whole, row => `=AVERAGE(A${row}:A$${ROWS})`)
  assert.deepEqual(
    averages.results(),
    averages.numbers.map((_, r) => averages.numbers.slice(r).reduce((sum, n) => sum + n, 0) / (ROWS - r)),
  )
})
