import assert from 'node:assert/strict'
import { test } from 'node:test'
import { Workbook } from '../index.ts'

test('formulas end that take far too long, and not those during which the computer slept', t => {
  const wb = new Workbook()
  const sheet = wb.sheets[0]!
  const started = Date.now()
  let looks = 0
  let passed: (look: number) => number
  t.mock.method(Date, 'now', () => started + passed(++looks))
  const resultWhen = (clock: typeof passed): string => {
    looks = 0
    passed = clock
    wb.setInput(sheet, 0, 0, '=SUM(MAP(SEQUENCE(500),LAMBDA(x,x)))')
    return String(sheet.getValue(0, 0))
  }
  const hours = 8 * 3_600_000
  assert.equal(
    resultWhen(look => (look > 9 ? hours : 0)),
    '125250',
  )
  assert.equal(
    resultWhen(look => (look > 9 ? 0 : hours)),
    '125250',
  )
  assert.equal(
    resultWhen(look => look * 5000),
    '#CALC!',
  )
})
