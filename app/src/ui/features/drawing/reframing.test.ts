import assert from 'node:assert/strict'
import { test } from 'node:test'
import type { DrawingObject } from '../../../engine/drawing/records.ts'
import { centreOf, turn } from '../../../engine/drawing/shape/boxes.ts'
import { endsOf, type Placement } from '../../../engine/drawing/shape/placement.ts'
import { Workbook } from '../../../engine/index.ts'
import { fallIntoLine, pulled, straight } from './reframing.ts'

const START: Placement = { x: 100, y: 100, w: 200, h: 100, rot: 0, flipH: false, flipV: false }
const FREE = { keep: false, centred: false }
const boxOf = ({ x, y, w, h, flipH, flipV }: Placement) => [x, y, w, h, flipH, flipV]

test('a handle pulls its side or corner, in proportion or about the middle, and over the other side', () => {
  const cases: [handle: number, x: number, y: number, options: Parameters<typeof pulled>[3], expected: unknown[]][] = [
    [4, 350, 260, FREE, [100, 100, 250, 160, false, false]],
    [7, 150, 999, FREE, [150, 100, 150, 100, false, false]],
    [0, 200, 190, { ...FREE, keep: true }, [200, 150, 100, 50, false, false]],
    [3, 320, 0, { ...FREE, centred: true }, [80, 100, 240, 100, false, false]],
    [3, 60, 0, FREE, [60, 100, 40, 100, true, false]],
    [1, 0, 250, FREE, [100, 200, 200, 50, false, true]],
  ]
  for (const [handle, x, y, options, expected] of cases) {
    assert.deepEqual(boxOf(pulled(START, handle, { x, y }, options)), expected, `handle ${handle}`)
  }
})

test('the corner opposite stays in its place on a turned object', () => {
  for (const rot of [30, 90, 200]) {
    const start = { ...START, rot }
    const corner = (o: Placement) => turn({ x: o.x, y: o.y }, centreOf(o), rot)
    const now = pulled(start, 4, turn({ x: 350, y: 260 }, centreOf(START), rot), FREE)
    for (const axis of ['x', 'y'] as const) {
      assert.ok(Math.abs(corner(start)[axis] - corner(now)[axis]) < 1e-6, `${rot}° ${axis}`)
    }
  }
})

test('lines keep their direction, and Shift makes them straight', () => {
  const [from, to] = endsOf({ ...START, flipH: true })
  assert.deepEqual(
    [from, to],
    [
      { x: 300, y: 100 },
      { x: 100, y: 200 },
    ],
  )
  const end = straight({ x: 0, y: 0 }, { x: 100, y: 90 })
  assert.ok(Math.abs(end.x - 95) < 1e-6 && Math.abs(end.y - 95) < 1e-6)
})

test('a dragged box falls into line with neighbours first, then with cells', () => {
  const [sheet] = new Workbook().sheets
  const other = { o: { id: 'o' } as DrawingObject, box: { x: 300, y: 300, w: 100, h: 100 } }
  const near = { sheet: sheet!, others: [other], cells: true, reach: 4 }
  const { dx, dy, guides } = fallIntoLine({ x: 303, y: 65, w: 50, h: 30 }, near)
  // No row ends within reach of its top or bottom.
  assert.deepEqual([dx, dy], [-3, 0])
  assert.deepEqual(
    guides.map(({ axis, at }) => [axis, at]),
    [['x', 300]],
  )
  assert.deepEqual(fallIntoLine({ x: 130, y: 62, w: 50, h: 30 }, near).dx, -2)
  assert.equal(fallIntoLine({ x: 130, y: 62, w: 50, h: 30 }, { ...near, cells: false }).dx, 0)
})
