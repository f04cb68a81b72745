import assert from 'node:assert/strict'
import { test } from 'node:test'
import { Workbook } from '../../index.ts'
import type { PathCommand } from '../records.ts'
import { ALL_SHAPES, arcEnd, arcFrom, isLine, outlineOf, SHAPE_GROUPS, shapeLabel } from './index.ts'
import { inOrder, nextZ, type OrderStep, placeAbove, reorder } from './order.ts'

/** Where the pen is after each command; arcs also give places on their way. */
function trace(cmds: readonly PathCommand[]): { points: [number, number][]; ends: [number, number][] } {
  let [x, y] = [0, 0]
  const points: [number, number][] = []
  const ends: [number, number][] = []
  for (const command of cmds) {
    if (command[0] === 'Z') {
      ends.push([x, y])
      continue
    }
    if (command[0] === 'A') {
      const [, wR, hR, start, sweep] = command
      for (let i = 1; i <= 8; i++) points.push(arcEnd(arcFrom(x, y, wR, hR, start, (sweep * i) / 8)))
      ;[x, y] = arcEnd(arcFrom(x, y, wR, hR, start, sweep))
    } else if (command[0] === 'C') {
      const [, x1, y1, x2, y2, x3, y3] = command
      const between = (t: number, a: number, b: number, c: number, d: number): number =>
        (1 - t) ** 3 * a + 3 * (1 - t) ** 2 * t * b + 3 * (1 - t) * t * t * c + t ** 3 * d
      for (let t = 0.125; t < 1; t += 0.125) points.push([between(t, x, x1, x2, x3), between(t, y, y1, y2, y3)])
      ;[x, y] = [x3, y3]
    } else [x, y] = command.slice(-2) as [number, number]
    points.push([x, y])
  }
  return { points, ends }
}

test('there are 78 shapes in eight groups, each with a name of its own', () => {
  assert.equal(new Set(ALL_SHAPES).size, 78)
  assert.deepEqual(
    SHAPE_GROUPS.map(({ shapes }) => shapes.length),
    [3, 9, 25, 11, 6, 12, 8, 4],
  )
  assert.equal(new Set(ALL_SHAPES.map(shapeLabel)).size, 78)
})

test('every shape fills its frame at every proportion, and its text lies inside', () => {
  for (const [w, h] of [
    [100, 100],
    [300, 60],
    [50, 200],
  ] as const) {
    for (const shape of ALL_SHAPES) {
      const { paths, text } = outlineOf({ shape }, w, h)
      const points = paths.flatMap(({ cmds }) => trace(cmds).points)
      assert.ok(
        points.every(([x, y]) => Number.isFinite(x) && Number.isFinite(y)),
        `${shape} ${w}×${h}: ${points}`,
      )
      const [left, top, right, bottom] = text
      assert.ok(left >= -0.01 && top >= -0.01 && right <= w + 0.01 && bottom <= h + 0.01, `text of ${shape}: ${text}`)
      assert.ok(right > left && bottom > top, `text of ${shape} ${w}×${h}: ${text}`)
      if (/Callout|^math/.test(shape)) continue
      const xs = points.map(([x]) => x)
      const ys = points.map(([, y]) => y)
      const reach = [Math.min(...xs), Math.min(...ys), Math.max(...xs), Math.max(...ys)]
      const slack = /cloud|wave|irregular|Document/.test(shape) ? 0.04 : 0.02
      const ends = [0, 0, w, h]
      for (const [i, at] of reach.entries()) {
        const side = i % 2 === 0 ? w : h
        assert.ok(Math.abs(at - ends[i]!) <= side * slack, `${shape} ${w}×${h} reaches ${reach.map(Math.round)}`)
      }
    }
  }
})

test('arcs lead to where the next line begins: the cloud closes', () => {
  const { cmds } = outlineOf({ shape: 'cloud' }, 200, 100).paths[0]!
  const start = cmds[0] as ['M', number, number]
  const [x, y] = trace(cmds).ends[0]!
  assert.ok(Math.hypot(x - start[1], y - start[2]) < 1, `${x}, ${y}`)
  assert.ok(isLine('arrow') && !isLine('rightArrow'))
})

test('a damaged outline of a file is drawn as far as it can be', () => {
  const geom = JSON.parse('{"paths":[{"cmds":[["M",0,0],["L",1],["X"],null,["L",1,1]]},{}]}')
  const { paths } = outlineOf({ shape: 'freeform', geom }, 10, 20)
  assert.deepEqual(
    paths.map(({ cmds }) => cmds),
    [
      [
        ['M', 0, 0],
        ['L', 10, 20],
      ],
      [],
    ],
  )
  assert.equal(outlineOf({ shape: 'toString' }, 10, 20).paths[0]!.cmds.length, 5)
})

test('charts and objects share one order', () => {
  const sheet = new Workbook().sheets[0]!
  const anchor = { r: 0, c: 0, dx: 0, dy: 0 }
  const put = (z: { [id: string]: number | undefined }): void => {
    const records = Object.entries(z).map(([id, place]) => ({ id, anchor, w: 1, h: 1, ...(place && { z: place }) }))
    sheet.charts = records.filter(({ id }) => id < 'a').map(record => ({ ...record, type: 'line', series: [] }))
    sheet.objects = records.filter(({ id }) => id >= 'a').map(record => ({ ...record, kind: 'shape' }))
  }
  const order = (): string => inOrder(sheet).reduce((ids, { o }) => ids + o.id, '')
  put({ a: undefined, 1: undefined, b: undefined })
  assert.equal(nextZ(sheet), 4)
  assert.equal(order(), '1ab')
  const cases: [ids: string, step: OrderStep, result: string][] = [
    ['a', 'front', '1bcda'],
    ['ac', 'forward', '1badc'],
    ['d', 'back', 'd1abc'],
    ['cd', 'backward', '1acdb'],
    ['cd', 'forward', '1abcd'],
    ['1', 'forward', 'a1bcd'],
  ]
  for (const [ids, step, result] of cases) {
    put({ 1: 1, a: 2, b: 3, c: 4, d: 5 })
    reorder(sheet, new Set(ids), step)
    assert.equal(order(), result, `${ids} ${step}`)
  }
  placeAbove(sheet, 'd', '1')
  assert.equal(order(), 'a1dbc')
  placeAbove(sheet, 'c', null)
  assert.equal(order(), 'ca1db')
})
