import assert from 'node:assert/strict'
import { test } from 'node:test'
import { RangeRef } from '../core/index.ts'
import { Workbook } from '../index.ts'
import { readRef } from './references.ts'

test('texts that name cells', () => {
  const wb = new Workbook()
  const sheet = wb.sheets[0]!
  const empty = wb.addSheet('Q1 data')
  wb.setInput(sheet, 19, 3, '1')
  const cases: [text: string, cells: string | null | undefined][] = [
    ['', null],
    [' $B$2:$C$3 ', 'Sheet1 1 1 2 2'],
    ["'Q1 data'!A2", 'Q1 data 1 0 1 0'],
    ['B:B', 'Sheet1 0 1 19 1'],
    ['3:3', 'Sheet1 2 0 2 3'],
    ["'Q1 data'!B:B", 'Q1 data 0 1 0 1'],
    ['OFFSET(A1,1,1)', 'Sheet1 1 1 1 1'],
    ['abc', undefined],
    ['1+2', undefined],
    ['A1:A3,C1:C3', undefined],
    ['=(', undefined],
  ]
  assert.equal(empty.name, 'Q1 data')
  for (const [text, cells] of cases) {
    const ref = readRef(text, sheet)
    const found = ref instanceof RangeRef ? [ref.sheet.name, ref.r1, ref.c1, ref.r2, ref.c2].join(' ') : ref
    assert.equal(found, cells, text)
  }
})
