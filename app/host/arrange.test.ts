import assert from 'node:assert/strict'
import { test } from 'node:test'
import type { ArrangeMode } from '../bridge.ts'
import { besideMode, placeOf } from './arrange.ts'

test('windows share the work area', () => {
  const area = { left: 0, top: 40, width: 1920, height: 1040 }
  const cases: [ArrangeMode, number, number[][]][] = [
    [
      'horizontal',
      3,
      [
        [0, 40, 1920, 346],
        [0, 386, 1920, 346],
        [0, 732, 1920, 346],
      ],
    ],
    [
      'vertical',
      2,
      [
        [0, 40, 960, 1040],
        [960, 40, 960, 1040],
      ],
    ],
    [
      'tiled',
      2,
      [
        [0, 40, 960, 1040],
        [960, 40, 960, 1040],
      ],
    ],
    [
      'tiled',
      3,
      [
        [0, 40, 960, 520],
        [960, 40, 960, 520],
        [0, 560, 960, 520],
      ],
    ],
    [
      'cascade',
      2,
      [
        [0, 40, 1382, 748],
        [32, 72, 1382, 748],
      ],
    ],
  ]
  for (const [mode, n, expected] of cases) {
    const places = Array.from({ length: n }, (_, i) => placeOf(i, n, mode, area))
    assert.deepEqual(
      places.map(place => [place.left, place.top, place.width, place.height]),
      expected,
      `${mode} ${n}`,
    )
  }
})

test('a long cascade begins again before it leaves the screen', () => {
  const area = { left: 0, top: 0, width: 1000, height: 500 }
  assert.deepEqual([placeOf(5, 9, 'cascade', area).left, placeOf(5, 9, 'cascade', area).top], [160, 20])
})

test('on low screens two windows that are compared stand beside each other', () => {
  const modeFor = (height: number) => besideMode({ left: 0, top: 0, width: 1366, height })
  assert.deepEqual([728, 860, 1040].map(modeFor), ['vertical', 'vertical', 'horizontal'])
})
