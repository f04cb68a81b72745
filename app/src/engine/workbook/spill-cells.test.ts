import assert from 'node:assert/strict'
import { test } from 'node:test'
import { KEY } from '../core/index.ts'
import { Workbook } from '../index.ts'
import { SpillCells } from './spill-cells.ts'

test('arrays of any size are found by each cell they cover', () => {
  const sheet = new Workbook().sheets[0]!
  const spills = new SpillCells()
  const owners = [0, 1, 2].map(i => sheet.ensureCell(5, i * 20))
  for (const owner of owners) spills.add(owner, { r1: 5, c1: owner.c, r2: 1_000_004, c2: owner.c + 9 })
  assert.equal(spills.size, 30_000_000)
  assert.deepEqual(
    [4, 5, 700_000, 1_000_005].map(r => spills.get(KEY(r, 25))),
    [undefined, owners[1]!.key, owners[1]!.key, undefined],
  )
  assert.deepEqual([...spills.ownersIn({ r1: 0, c1: 9, r2: 9, c2: 20 })], [owners[0], owners[1]])
  spills.delete(owners[1]!)
  assert.deepEqual([spills.has(KEY(9, 25)), spills.has(KEY(9, 45)), spills.size], [false, true, 20_000_000])
})
