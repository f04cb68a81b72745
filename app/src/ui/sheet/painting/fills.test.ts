import assert from 'node:assert/strict'
import { before, test } from 'node:test'
import type { Style } from '../../../engine/types.ts'
import { canvasPattern, fillCss, paintFill, patternCache } from './fills.ts'

/** What a drawing surface was filled with: a colour, pattern or gradient, and where. */
interface Sketch {
  filled: unknown[][]
}
type Gradient = { shape: number[]; stops: string[] }

function sketch(): Sketch & CanvasRenderingContext2D {
  const gradient = (...shape: number[]) => {
    const stops: string[] = []
    return { shape, stops, addColorStop: (pos: number, color: string) => stops.push(`${color} ${pos}`) }
  }
  const nothing = (): void => {}
  const filled: unknown[][] = []
  const surface = {
    fillStyle: '',
    filled,
    fillRect(this: { fillStyle: string }, ...box: number[]): void {
      filled.push([this.fillStyle, ...box])
    },
    createLinearGradient: gradient,
    createRadialGradient: gradient,
    createPattern: () => ({}),
    save: nothing,
    restore: nothing,
    translate: nothing,
  }
  return Object.assign(Object.create(null), surface)
}

before(() => {
  const createElement = () => ({ getContext: sketch, toDataURL: () => 'data:tile' })
  Object.assign(globalThis, { document: { createElement } })
})

const stops = [
  { pos: -1, color: '#ff0000' },
  { pos: 1, color: 'red;} body{' },
]

test('a gradient spans its cell in its direction, and wins over everything else', () => {
  const painted = (style: Style): Gradient => {
    const ctx = sketch()
    assert.equal(paintFill(ctx, { fill: '#123456', ...style }, 0, 0, 100, 20, '#00ff00'), true)
    const [[fill]] = ctx.filled as [[Gradient]]
    return { shape: fill.shape.map(Math.round), stops: fill.stops }
  }
  const across = painted({ gradient: { type: 'linear', stops }, pattern: { type: 'lightUp' } })
  assert.deepEqual(across, { shape: [0, 10, 100, 10], stops: ['#ff0000 0', '#ffffff 1'] })
  assert.deepEqual(painted({ gradient: { type: 'linear', degree: 45, stops } }).shape, [20, -20, 80, 40])
  assert.deepEqual(painted({ gradient: { type: 'path', stops } }).shape, [50, 10, 0, 50, 10, 51])
  const corner = { type: 'path', left: 1, right: 1, top: 0, bottom: 0, stops } as const
  assert.deepEqual(painted({ gradient: corner }).shape, [100, 0, 0, 100, 0, 102])
})

test('a background given apart replaces the fill', () => {
  const cases: [style: Style, background: string | undefined, expected: unknown[]][] = [
    [{ fill: '#123456' }, undefined, [['#123456', 1, 2, 3, 4]]],
    [{ fill: '#123456' }, '#00ff00', [['#00ff00', 1, 2, 3, 4]]],
    [{ fill: '#123456', pattern: { type: 'solid', color: '#ffffff' } }, undefined, [['#123456', 1, 2, 3, 4]]],
    [{}, undefined, []],
  ]
  for (const [style, background, expected] of cases) {
    const ctx = sketch()
    assert.equal(paintFill(ctx, style, 1, 2, 3, 4, background), expected.length > 0)
    assert.deepEqual(ctx.filled, expected)
  }
  patternCache.clear()
  paintFill(sketch(), { fill: '#123456', pattern: { type: 'lightUp' } }, 0, 0, 9, 9, '#00ff00')
  assert.deepEqual([...patternCache.keys()], ['lightUp|#000000|#00ff00'])
})

test('patterns are made once, and the oldest of too many is forgotten', () => {
  patternCache.clear()
  const first = canvasPattern(sketch(), 'lightUp', '#000000', null)
  assert.equal(canvasPattern(sketch(), 'lightUp'), first)
  for (let i = 0; i < 400; i++) canvasPattern(sketch(), 'lightUp', `#${i}`)
  assert.equal(patternCache.size, 400)
  assert.equal(patternCache.has('lightUp|#000000|'), false)
})

test('printed pages get fills as style sheets, and never other markup', () => {
  const cases: [style: Style, css: string][] = [
    [{}, ''],
    [{ fill: '#123456' }, 'background:#123456;'],
    [{ fill: '"><script>' }, 'background:#ffffff;'],
    [
      { gradient: { type: 'linear', degree: 315, stops } },
      'background:linear-gradient(45deg,#ff0000 -100%,#ffffff 100%);',
    ],
    [
      { gradient: { type: 'path', left: 1, right: 1, top: 0, bottom: 0, stops: [{ pos: 0.335, color: '#abcdef' }] } },
      'background:radial-gradient(circle at 100% 0%,#abcdef 34%);',
    ],
    [{ pattern: { type: 'lightUp' } }, 'background-color:#ffffff;background-image:url(data:tile);'],
  ]
  for (const [style, css] of cases) assert.equal(fillCss(style), css)
  assert.equal(fillCss({ fill: '#123456' }, '#00ff00'), 'background:#00ff00;')
})
