import assert from 'node:assert/strict'
import { test } from 'node:test'
import type { DrawingObject } from '../records.ts'
import { cropBetween, cropOf, wholeBox } from './crop.ts'

const picture = (crop: unknown): DrawingObject =>
  ({ id: 'p', kind: 'pic', src: '', anchor: { r: 0, c: 0, dx: 0, dy: 0 }, w: 9, h: 9, crop }) as DrawingObject

test('a record can cut off any part of a picture but not all of it', () => {
  const cases: [crop: unknown, expected: [left: number, top: number, right: number, bottom: number] | null][] = [
    [undefined, null],
    [{ left: 0.25, bottom: 0.5 }, [0.25, 0, 0, 0.5]],
    [{ left: -1, top: Number.NaN, right: '7', bottom: 0 }, null],
    [{ left: 0.5, right: 0.5, top: 0.1, bottom: 0 }, [0, 0.1, 0, 0]],
    [{ left: Number.POSITIVE_INFINITY, top: 0, right: 0, bottom: 0 }, null],
    ['left', null],
  ]
  for (const [crop, expected] of cases) {
    const read = cropOf(picture(crop))
    assert.deepEqual(read && [read.left, read.top, read.right, read.bottom], expected, JSON.stringify(crop))
  }
})

test('the whole picture lies around the part that shows, and cutting it again gives the same part', () => {
  const frame = { x: 100, y: 50, w: 60, h: 30 }
  const crop = { left: 0.2, top: 0, right: 0.2, bottom: 0.25 }
  const whole = wholeBox(frame, crop)
  assert.deepEqual(
    Object.values(whole).map(value => Math.round(value * 1000) / 1000),
    [80, 50, 100, 40],
  )
  assert.deepEqual(cropBetween(whole, frame), crop)
})
