import assert from 'node:assert/strict'
import { test } from 'node:test'
import '../../../engine/functions/index.ts'
import { area } from '../templates/draft.ts'
import { BOOKS } from './practice.ts'

test('practice sheets hold the results that their lessons speak of', () => {
  const cases: [book: keyof typeof BOOKS, cell: string, value: unknown][] = [
    ['autoSum', 'D2', 268.5],
    ['evaluate', 'D6', 1012.5],
    ['waterfall', 'B7', 4100],
    ['draw', 'C6', 4020],
    ['controls', 'C4', 2400],
    ['solver', 'D3', 0],
    ['getData', 'B3', 'HERKIMER'],
    ['pageLayout', 'A61', 46_356],
  ]
  for (const [book, cell, value] of cases) {
    const { r1, c1 } = area(cell)
    assert.equal(BOOKS[book]().sheets[0]!.getValue(r1, c1), value, `${book} ${cell}`)
  }
})

test('what stands out in the half year of jobs: more money each month, and a town that is new in April', () => {
  const sheet = BOOKS.analyzeData().sheets[0]!
  const rows = Array.from({ length: 24 }, (_, k) => [1, 3].map(c => sheet.getValue(k + 1, c)))
  assert.equal(rows.findIndex(([town]) => town === 'Frankfort') >= 12, true)
  const months = Array.from({ length: 6 }, (_, m) =>
    rows.slice(4 * m, 4 * m + 4).reduce((sum, [, amount]) => sum + Number(amount), 0),
  )
  assert.deepEqual(
    months,
    [...months].sort((a, b) => a - b),
  )
})
