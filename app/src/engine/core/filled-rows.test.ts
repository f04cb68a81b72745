import assert from 'node:assert/strict'
import { test } from 'node:test'
import { FilledRows } from './filled-rows.ts'

test('filled rows stay in order through single changes and thousands at once', () => {
  const index = new FilledRows()
  const expected = new Set<number>()
  const set = (r: number, filled: boolean): void => {
    index.set(r, 2, filled)
    if (filled) expected.add(r)
    else expected.delete(r)
  }
  const check = (): void =>
    assert.deepEqual(
      index.column(2),
      [...expected].sort((a, b) => a - b),
    )
  for (const changes of [1, 500, 3, 2000, 1]) {
    for (let i = 0; i < changes; i++) set((i * 7919) % 1013, i % 3 !== 0)
    check()
  }
  for (const r of [...expected]) set(r, false)
  assert.deepEqual(index.filledColumns(), [])
  check()
})
