import assert from 'node:assert/strict'
import { test } from 'node:test'
import { Workbook } from '../index.ts'
import { accepts } from './validation.ts'

test('a limit counts as a number, also one that a formula gives; nothing is above, below or equal to a text', () => {
  const wb = new Workbook()
  const sheet = wb.sheets[0]!
  wb.setInput(sheet, 0, 1, 'n/a')
  wb.setInput(sheet, 1, 1, '=1.1*3')
  const accepted = (limit: string): string => {
    const ops = ['gt', 'lt', 'ge', 'le', 'eq', 'ne', 'between', 'notBetween']
    const holds = (op: string): boolean =>
      accepts(sheet, { type: 'decimal', op, v1: limit, v2: limit }, '3.3', { r: 0, c: 0 })
    return ops.filter(holds).join(' ')
  }
  assert.equal(accepted('=$B$1'), 'ne notBetween')
  assert.equal(accepted('=$B$2'), 'ge le eq between')
  assert.equal(accepted('3'), 'gt ge ne notBetween')
  assert.equal(accepted(''), 'gt ge ne notBetween')
})
