import assert from 'node:assert/strict'
import { test } from 'node:test'
import { Workbook } from '../index.ts'
import { seekGoal } from './goal-seek.ts'

test('the value found is the round one, where that is as good', () => {
  const cases: [formula: string, goal: number, input: string | RegExp, start?: string][] = [
    ['=A1*2', 1000, '500'],
    ['=A1*1.19', 357, '300'],
    ['=A1^2', 2, /^1\.41421356237/],
    ['=A1^2*3', 5e-10, /^0\.0000129099444/, '1E-6'],
    ['=A1*4.7E-3', 2.35e-12, /^5e-10$/i, '1E-6'],
    ['=A1*4.7E12', 9.4e15, '2000'],
    ['=A1^3-8E-18', 0, /^0\.000002$/, '1E-6'],
    ['=PMT(A1/12,360,200000)', -1000, /^0\.043871/, '0.05'],
    // The line through the first trials leads far past the goal, or to where there is no number.
    ['=A1^5', 1e5, '10', '1'],
    ['=EXP(A1)', 1e6, /^13\.8155105/, '1'],
    ['=SQRT(A1)', 1, '1', '100'],
    ['=10^-A1', 1e-4, '4', '7'],
    ['=MAX(0,A1-100)*0.3', 60, '300', '0'],
    ['=100/A1', 20, '5', '0'],
  ]
  for (const [formula, goal, input, start = '3'] of cases) {
    const wb = new Workbook()
    const sheet = wb.sheets[0]!
    wb.setInput(sheet, 0, 0, start)
    wb.setInput(sheet, 0, 1, formula)
    const at = (c1: number) => ({ sheet, r1: 0, c1 })
    assert.ok(seekGoal(at(1), at(0), goal)?.ok, formula)
    assert.match(sheet.getCell(0, 0)!.input!, typeof input === 'string' ? new RegExp(`^${input}$`) : input, formula)
  }
})

test('the value found shows decimals that its cell had none of', () => {
  const sheet = new Workbook().sheets[0]!
  for (const [c, input] of ['5%', '=10000*(1+A1)'].entries()) sheet.wb.setInput(sheet, 0, c, input)
  seekGoal({ sheet, r1: 0, c1: 1 }, { sheet, r1: 0, c1: 0 }, 10_525)
  assert.deepEqual([sheet.getValue(0, 0), sheet.getStyle(0, 0).numFmt], [0.0525, '0.00%'])
})

test('a result that depends on itself is told as the sheet shows it', () => {
  const wb = new Workbook()
  const sheet = wb.sheets[0]!
  wb.iterative = { enabled: true, max: 100, change: 0.001 }
  for (const [c, input] of ['0.1', '=A1*(1000+C1)/2', '=900+B1'].entries()) wb.setInput(sheet, 0, c, input)
  const found = seekGoal({ sheet, r1: 0, c1: 1 }, { sheet, r1: 0, c1: 0 }, 300)
  assert.deepEqual([found?.ok, found?.value], [true, sheet.getValue(0, 1)])
  assert.ok(Math.abs(Number(found?.value) - 300) < 0.01, String(found?.value))
  wb.recalc(true)
  assert.ok(Math.abs(Number(sheet.getValue(0, 1)) - 300) < 0.01)
})
