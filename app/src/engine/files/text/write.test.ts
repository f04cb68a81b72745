import assert from 'node:assert/strict'
import { test } from 'node:test'
import { COMMAS } from '../../core/text-signs.ts'
import { Workbook } from '../../index.ts'
import { writingText } from './write.ts'

test('rows that are written step by step follow each other as on the sheet, empty ones too', () => {
  const wb = new Workbook()
  const sheet = wb.sheets[0]!
  const filled: [number, number, string][] = [
    [1, 1, 'a,b'],
    [999, 0, '1.5'],
    [1000, 1, 'first of the next step'],
    [3500, 0, 'after an empty step'],
  ]
  for (const [r, c, text] of filled) wb.setInput(sheet, r, c, text)
  const shares: number[] = []
  const steps = writingText(sheet, COMMAS)
  let step = steps.next()
  for (; !step.done; step = steps.next()) shares.push(step.value)
  const lines = Array.from({ length: 3501 }, () => ',')
  lines[1] = ',"a,b"'
  lines[999] = '1.5,'
  lines[1000] = ',first of the next step'
  lines[3500] = 'after an empty step,'
  assert.deepEqual(step.value.split('\r\n'), lines)
  assert.equal(shares.length, 3)
})
