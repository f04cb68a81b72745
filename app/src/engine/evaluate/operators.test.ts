import assert from 'node:assert/strict'
import { test } from 'node:test'
import { mismatches } from '../functions/formula-cases.ts'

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
