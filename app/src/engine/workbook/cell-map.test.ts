import assert from 'node:assert/strict'
import { test } from 'node:test'
import { KEY, MAX_COLS, MAX_ROWS } from '../core/index.ts'
import { Workbook } from '../index.ts'
import { Cell } from './cell.ts'
import { CellMap } from './cell-map.ts'

test('cells are found and walked as in a plain map', () => {
  const sheet = new Workbook().sheets[0]!
  const cells = new CellMap()
  const plain = new Map<number, Cell>()
  let seed = 7
  const random = (below: number): number => {
    seed = (Math.imul(seed, 1103515245) + 12345) & 0x7fffffff
    return (seed >> 8) % below
  }
  for (let i = 0; i < 30_000; i++) {
    const far = random(50) === 0
    const r = far ? random(MAX_ROWS) : random(300)
    const c = far ? random(MAX_COLS) : random(20)
    if (random(5) < (i % 10_000 < 6000 ? 1 : 4)) {
      assert.equal(cells.delete(KEY(r, c)), plain.delete(KEY(r, c)))
    } else {
      const cell = new Cell(sheet, r, c)
      cells.set(KEY(r, c), cell)
      plain.set(KEY(r, c), cell)
    }
    if (i % 100 === 0) assert.equal(cells.get(Number.NaN), undefined)
    assert.equal(cells.get(KEY(r, c)), plain.get(KEY(r, c)))
    if (i % 3000 === 0) {
      assert.deepEqual([...cells.keys()], [...plain.keys()])
      const odd = [...plain.values()].filter(({ r }) => r % 2 === 1)
      const [rows, columns] = [odd.map(({ r }) => r), odd.map(({ c }) => c)]
      const around = [Math.min(...rows), Math.min(...columns), Math.max(...rows), Math.max(...columns)]
      if (odd.length > 0) assert.deepEqual(Object.values(cells.around(({ r }) => r % 2 === 1)), around)
    }
  }
  assert.deepEqual([...cells.values()], [...plain.values()])
  assert.equal(cells.size, plain.size)

  // Cells that come and go during a walk.
  const seen: Cell[] = []
  for (const cell of cells.values()) {
    seen.push(cell)
    if (cell.c < 10) cells.delete(cell.key)
    if (seen.length === 5) cells.add(new Cell(sheet, 5000, 5000))
  }
  assert.equal(seen.filter(cell => cell.c === 5000).length, 1)
  assert.ok([...cells.values()].every(cell => cell.c >= 10))
})
