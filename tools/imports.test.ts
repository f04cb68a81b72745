import assert from 'node:assert/strict'
import { test } from 'node:test'
import { checkImports } from './imports.ts'

test('no part of the program imports one that it may not know', () => {
  assert.deepEqual(checkImports(), [])
})
