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
