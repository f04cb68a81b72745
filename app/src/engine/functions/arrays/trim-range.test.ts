import assert from 'node:assert/strict'
import { test } from 'node:test'
import { mismatches } from '../formula-cases.ts'

test('ranges lose their empty edges', () => {
  const sheet = [[null], [null, "'", 1], [null, null, 2], [null, null, null, null, "'"]]
  const differences = mismatches(sheet, [
    ['=CELL("address",TRIMRANGE(A1:D10))', '$C$2'],
    ['=TRIMRANGE(A1:J10)', [[1], [2]]],
    [
      '=TRIMRANGE(A:J,2,2)',
      [
        [0, 0, 0],
        [0, '', 1],
        [0, 0, 2],
      ],
    ],
    [
      '=TRIMRANGE(A2:E3,0,0)',
      [
        [0, '', 1, 0, 0],
        [0, 0, 2, 0, 0],
      ],
    ],
    ['=TRIMRANGE(A4:E9)', '#CALC!'],
    ['=_TRO_TRAILING(C1:C9)', [[0], [1], [2]]],
    ['=_TRO_LEADING(C1:C3)', [[1], [2]]],
    [
      '=TRIMRANGE({"","";"a","";"","b"})',
      [
        ['a', ''],
        ['', 'b'],
      ],
    ],
    ['=TRIMRANGE({"","x",""},0)', 'x'],
    ['=TRIMRANGE({"",""})', '#CALC!'],
    ['=TRIMRANGE(A1:A5,4)', '#VALUE!'],
  ])
  assert.deepEqual(differences, [])
})
