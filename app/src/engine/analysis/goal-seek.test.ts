import assert from 'node:assert/strict'
import { test } from 'node:test'
import { Workbook } from '../index.ts'
import { seekGoal } from './goal-seek.ts'

test('the value found is the round one, where that is as good', () => {
  const cases: [formula: string, goal: number, input: string | RegExp][] = [
    ['=A1*2', 1000, '500'],
    ['=A1*1.19', 357, '300'],
    ['=A1^2', 2, /^1\.41421356237/],
  ]
  for (const [formula, goal, input] of cases) {
    const wb = new Workbook()
    const sheet = wb.sheets[0]!
    wb.setInput(sheet, 0, 0, '3')
    wb.setInput(sheet, 0, 1, formula)
    const at = (c1: number) => ({ sheet, r1: 0, c1 })
    assert.ok(seekGoal(at(1), at(0), goal)?.ok)
    assert.match(sheet.getCell(0, 0)!.input!, typeof input === 'string' ? new RegExp(`^${input}$`) : input)
  }
})
