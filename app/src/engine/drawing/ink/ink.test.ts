import assert from 'node:assert/strict'
import { test } from 'node:test'
import type { InkStroke } from '../records.ts'
import { inkmlToStrokes, inkToInkml } from './inkml.ts'
import { recognize } from './recognize.ts'
import { withoutCircle } from './strokes.ts'

const rounded = (strokes: readonly InkStroke[]) =>
  strokes.map(({ points, ...stroke }) => ({ ...stroke, points: points.map(Math.round) }))

test('ink comes back from InkML at the size that it has on the sheet', () => {
  const strokes: InkStroke[] = [
    { tool: 'pen', color: '#d93025', width: 2, points: [0, 0, 10, 20, 50, 40] },
    { tool: 'highlighter', color: '#ffe600', width: 12, points: [5, 5, 45, 5], pressures: [0.2, 1] },
    { tool: 'pencil', color: '#5a5a5a', width: 3.5, points: [25, 20] },
  ]
  const text = inkToInkml({ strokes, iw: 50, ih: 40, w: 100, h: 40 })
  const back = inkmlToStrokes(text, 100, 40).map(({ pressures, ...stroke }) => ({
    ...stroke,
    pressures: pressures?.map(pressure => Math.round(pressure * 10) / 10),
  }))
  assert.deepEqual(rounded(back), [
    { tool: 'pen', color: '#d93025', width: 2, pressures: undefined, points: [0, 0, 20, 20, 100, 40] },
    { tool: 'highlighter', color: '#ffe600', width: 12, pressures: [0.2, 1], points: [10, 5, 90, 5] },
    { tool: 'pencil', color: '#5a5a5a', width: 3.5, pressures: undefined, points: [50, 20] },
  ])
})

test('ink of other programs: differences, differences of differences, and strokes that lie elsewhere', () => {
  const ink = (trace: string) => `<ink xmlns="http://www.w3.org/2003/InkML"><trace>${trace}</trace></ink>`
  const unit = 1000 / (96 / 2.54)
  const far = [10, 20, 110, 20, 110, 70].map(at => Math.round((at + 500) * unit))
  const moved = inkmlToStrokes(ink(`${far[0]} ${far[1]}, ${far[2]} ${far[3]}, ${far[4]} ${far[5]}`), 200, 100)
  assert.deepEqual(rounded(moved)[0]!.points, [0, 0, 200, 0, 200, 100])
  const plain = inkmlToStrokes(ink('100 100,\'50\'0,50 10,"-50"0'), 100, 100)[0]!.points.map(at =>
    Math.round(at * unit),
  )
  assert.deepEqual(plain, [100, 100, 150, 100, 200, 110, 200, 120])
  assert.deepEqual(inkmlToStrokes('<ink><definitions/></ink>', 10, 10), [])
})

test('an eraser cuts a line exactly where it touches it', () => {
  const stroke: InkStroke = { tool: 'pen', color: '#000000', width: 2, points: [0, 0, 100, 0], pressures: [0, 1] }
  const left = withoutCircle(stroke, 50, 0, 9)
  assert.deepEqual(
    left.map(({ points, pressures }) => [points, pressures]),
    [
      [
        [0, 0, 40, 0],
        [0, 0.4],
      ],
      [
        [60, 0, 100, 0],
        [0.6, 1],
      ],
    ],
  )
  assert.deepEqual(withoutCircle(stroke, 50, 20, 9), [stroke])
  assert.deepEqual(withoutCircle({ ...stroke, points: [49, 0, 51, 0] }, 50, 0, 9), [])
})

/** Points along a line through corners, shaken by a hand. */
function drawn(...corners: number[]): number[] {
  const points: number[] = []
  for (let i = 0; i + 3 < corners.length; i += 2) {
    for (let step = 0; step < 15; step++) {
      const [x1, y1, x2, y2] = corners.slice(i, i + 4) as [number, number, number, number]
      const shake = Math.sin(step * 2.1 + i) * 2
      points.push(x1 + ((x2 - x1) * step) / 15 + shake, y1 + ((y2 - y1) * step) / 15 - shake)
    }
  }
  return points
}

test('drawings become the shapes that were meant, and stay ink when nothing was', () => {
  // Most of a turn from the top, with a ripple.
  const circle = Array.from({ length: 45 }, (_, i) => {
    const angle = (i / 44) * 0.98 * 2 * Math.PI - Math.PI / 2
    const r = 60 * (1 + 0.03 * Math.sin(i * 1.7))
    return [200 + r * Math.cos(angle), 200 + r * Math.sin(angle)]
  }).flat()
  const cases: [string | undefined, number[]][] = [
    ['ellipse', circle],
    ['ellipse', circle.map((at, i) => (i % 2 ? at * 0.5 : at * 1.5))],
    ['rect', drawn(0, 0, 120, 0, 120, 80, 0, 80, 0, 0)],
    ['diamond', drawn(60, 0, 120, 50, 60, 100, 0, 50, 60, 0)],
    ['triangle', drawn(60, 0, 120, 100, 0, 100, 60, 0)],
    ['line', drawn(0, 0, 150, 40)],
    [undefined, drawn(0, 0, 40, 60, 80, 0, 120, 60)],
    [undefined, [5, 5, 8, 8]],
  ]
  for (const [shape, points] of cases) assert.equal(recognize(points)?.shape, shape)
  assert.deepEqual(recognize([100, 52, 0, 50])!, {
    shape: 'line',
    box: { x: 0, y: 52, w: 100, h: 0 },
    flips: { flipH: true },
  })
  assert.deepEqual(recognize(drawn(0, 0, 120, 0, 60, 100, 0, 0))!.flips, { flipV: true })
})
