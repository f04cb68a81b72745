import assert from 'node:assert/strict'
import { test } from 'node:test'
import { pullHandle } from './dragging.ts'

test('a pulled handle keeps the opposite side, the smallest size and, asked for, the proportions', () => {
  const box = { x: 100, y: 100, w: 200, h: 100 }
  assert.deepEqual(pullHandle(box, 4, 200, 0, 60, true), { x: 100, y: 100, w: 400, h: 200 })
  assert.deepEqual(pullHandle(box, 0, -200, 0, 60, true), { x: -100, y: 0, w: 400, h: 200 })
  assert.deepEqual(pullHandle(box, 7, 500, 30, 60, false), { x: 240, y: 100, w: 60, h: 100 })
  assert.deepEqual(pullHandle(box, 1, 50, 20, 60, false), { x: 100, y: 120, w: 200, h: 80 })
})
