import assert from 'node:assert/strict'
import { test } from 'node:test'
import { NotedRows, RowSet } from './row-set.ts'

test('runs of rows are the same set as the rows one by one', () => {
  let seed = 1
  const random = (below: number): number => {
    seed = (seed * 48_271) % 2_147_483_647
    return seed % below
  }
  const runs = new RowSet()
  const rows = new Set<number>()
  for (let step = 0; step < 3000; step++) {
    const first = random(40)
    const last = first + random(6)
    const adds = random(2) === 0
    let changes = false
    for (let row = first; row <= last; row++) {
      if (rows.has(row) !== adds) changes = true
      if (adds) rows.add(row)
      else rows.delete(row)
    }
    if (adds) runs.add(first, last)
    else assert.equal(runs.delete(first, last), changes)

    assert.deepEqual([[...runs], runs.size], [[...rows].sort((a, b) => a - b), rows.size])
    assert.deepEqual(RowSet.ofRuns(runs.runs), runs)
    const [from, to] = [random(40), random(20)]
    const others = new RowSet([from, from + 2, from + 3, to, to + 1])
    assert.deepEqual(runs.without(others), new RowSet([...runs].filter(r => !others.has(r))))
    const row = random(50)
    let below = row
    while (rows.has(below)) below++
    let above = row
    while (rows.has(above)) above--
    assert.deepEqual([runs.has(row), runs.nextOutside(row), runs.previousOutside(row)], [rows.has(row), below, above])
    assert.equal(runs.countBefore(row), [...rows].filter(one => one < row).length)
    const end = row + random(5)
    assert.equal(
      runs.hasAny(row, end),
      [...rows].some(one => one >= row && one <= end),
    )
  }
})

test('rows that are noted in any order are the same set', () => {
  const noted = new NotedRows()
  const rows = new Set<number>()
  for (let i = 0; i < 60_000; i++) {
    const row = (i * 7919) % 50_021
    noted.add(row, row)
    rows.add(row)
    if (i % 20_000 === 0) assert.equal(noted.rows.size, rows.size)
  }
  noted.add(3, 9)
  assert.deepEqual(
    [...noted.rows],
    [...rows].sort((a, b) => a - b),
  )
  noted.rows.delete(0, 49_999)
  noted.add(50_000, 50_001)
  assert.deepEqual([...noted.rows].slice(0, 3), [50_000, 50_001, 50_002])
})
