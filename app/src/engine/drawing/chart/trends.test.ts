// Trend lines: where they run, what their equations say, and that no data disturbs a chart that has them.
import assert from 'node:assert/strict'
import { test } from 'node:test'
import { chartOf, sceneOf, sheetWith, textsOf } from '../../edit/charts/chart-fixture.ts'
import type { ChartTrend } from '../records.ts'
import { trendsOf } from './index.ts'
import type { PathMark } from './scene.ts'
import { fitTrend, movingAverage, type TrendFit } from './trend-fit.ts'

const list = (count: number, at: (i: number) => number): Float64Array =>
  Float64Array.from({ length: count }, (_, i) => at(i))

function fitOf(trend: ChartTrend, xs: Float64Array, ys: Float64Array): TrendFit | null {
  return fitTrend(trendsOf({ trends: [trend] })[0]!, xs, ys)
}

test('points on a curve have that curve as their trend line, near zero and far from it', () => {
  const near = list(12, i => i + 1)
  const dates = list(30, i => 45_000 + i)
  const cases: [ChartTrend, xs: Float64Array, f: (x: number) => number, equation: string][] = [
    [{ kind: 'linear' }, near, x => 2.5 * x - 3, 'y = 2.5x - 3'],
    [{ kind: 'linear' }, dates, x => x - 45_000, 'y = x - 45000'],
    [{ kind: 'linear', intercept: 0 }, near, x => 4 * x, 'y = 4x'],
    [{ kind: 'polynomial', order: 3 }, near, x => x ** 3 - 2 * x + 1, 'y = x³ - 2x + 1'],
    [{ kind: 'polynomial', order: 2 }, dates, x => (x - 45_010) ** 2, 'y = x² - 90020x + 2025900100'],
    [{ kind: 'exponential' }, near, x => 3 * Math.exp(0.25 * x), 'y = 3e⁰·²⁵ˣ'],
    [{ kind: 'exponential' }, dates, x => Math.exp(0.02 * (x - 45_000)), 'y = 1.3645E-391e⁰·⁰²ˣ'],
    [{ kind: 'logarithmic' }, near, x => 2 * Math.log(x) + 1, 'y = 2 ln(x) + 1'],
    [{ kind: 'power' }, near, x => 2 * x ** 1.5, 'y = 2x¹·⁵'],
  ]
  for (const [trend, xs, f, equation] of cases) {
    const fit = fitOf(trend, xs, xs.map(f))!
    assert.equal(fit.equation.join(' '), equation)
    assert.equal(fit.rSquared.toFixed(9), '1.000000000', equation)
    const beyond = xs.at(-1)! + 3
    assert.ok(Math.abs(fit.at(beyond) / f(beyond) - 1) < 1e-6, `${equation} goes on`)
  }
})

test('a polynomial of the highest order loses no digits on dates', () => {
  const xs = list(200, i => 45_000 + i)
  const ys = xs.map(x => Math.sin((x - 45_000) / 40) * 100)
  const [far, near] = [xs, xs.map(x => x - 45_000)].map(places => fitOf({ kind: 'polynomial', order: 6 }, places, ys)!)
  assert.ok(far!.rSquared > 0.999)
  for (const i of [0, 99, 199]) assert.ok(Math.abs(far!.at(45_000 + i) - near!.at(i)) < 1e-6)
})

test('points without a line of a kind have none', () => {
  const xs = list(4, i => i)
  const cases: [ChartTrend, xs: Float64Array, ys: Float64Array][] = [
    [{ kind: 'exponential' }, xs, list(4, i => i - 1)],
    [{ kind: 'logarithmic' }, xs, list(4, i => i + 1)],
    [{ kind: 'linear' }, list(4, () => 5), list(4, i => i)],
    [{ kind: 'linear' }, xs, list(4, i => (i === 2 ? 7 : Number.NaN))],
  ]
  for (const [trend, x, y] of cases) assert.equal(fitOf(trend, x, y), null, trend.kind)
})

test('a moving average takes the last numbers together, and no trace of a large one stays', () => {
  const means = movingAverage(Float64Array.of(1, 3, 5, 1e20, 2, 4, 6, Number.NaN, 8), 3)
  assert.deepEqual([...means].map(String), [
    'NaN',
    'NaN',
    '3',
    ...['1e20', '1e20', '1e20'].map(n => String(Number(n) / 3)),
    '4',
    '5',
    '7',
  ])
})

test('a moving average looks back in time, whatever the order of the rows', () => {
  const days = Array.from({ length: 9 }, (_, i) => `1/${i + 1}/2024|${i * i}`)
  const averages = [days, days.toReversed()].flatMap(rows =>
    (['line', 'scatter'] as const).map(type => {
      const { sheet, rect } = sheetWith('Day|Price', ...rows)
      const chart = chartOf(sheet, rect, type, 'plain')
      chart.series[0]!.trends = [{ kind: 'movingAverage', period: 4 }]
      const line = sceneOf(sheet, chart).marks.find(mark => mark.t === 'path' && mark.of?.kind === 'trend') as PathMark
      const corners = Array.from({ length: line.points.length / 2 }, (_, i) => [
        line.points[2 * i]!,
        line.points[2 * i + 1]!,
      ])
      const drawn = corners.filter(([x]) => !Number.isNaN(x)).map(corner => corner.map(Math.round).join())
      return drawn.sort().join(' ')
    }),
  )
  assert.deepEqual([averages[2], averages[3]], [averages[0], averages[1]])
  assert.equal(averages[0]!.split(' ').length, 6)
})

test('trend lines are drawn where series stand alone, with room for what they foretell', () => {
  const { sheet, rect } = sheetWith('Month|Sales', 'Jan|10', 'Feb|20', 'Mar|30', 'Apr|40')
  const trends: ChartTrend[] = [{ kind: 'linear', forward: 2, equation: true }]
  const cases = [
    ['column', 'clustered', true],
    ['bar', 'clustered', true],
    ['line', 'plain', true],
    ['area', 'plain', true],
    ['scatter', 'plain', true],
    ['column', 'stacked', false],
    ['pie', 'plain', false],
    ['radar', 'plain', false],
  ] as const
  for (const [type, sub, isShown] of cases) {
    const chart = chartOf(sheet, rect, type, sub)
    chart.series[0]!.trends = trends
    const scene = sceneOf(sheet, chart)
    const line = scene.marks.find((mark): mark is PathMark => mark.t === 'path' && mark.of?.kind === 'trend')
    assert.equal(Boolean(line), isShown, type)
    assert.equal(
      textsOf(scene).some(text => text.startsWith('y = 10x')),
      isShown,
      type,
    )
    if (!line) continue
    // Six months or X values: the line ends at 60, within the plot.
    const { x, y, w, h } = scene.plot
    for (let i = 0; i < line.points.length; i += 2) {
      assert.ok(line.points[i]! >= x && line.points[i]! <= x + w + 0.01, type)
      assert.ok(line.points[i + 1]! >= y - 0.01 && line.points[i + 1]! <= y + h, type)
    }
  }
})

test('a trend line has bright edges over columns, another colour over crowds, and leaves single points whole', () => {
  const linesOver = (type: 'column' | 'scatter', count: number): (string | undefined)[] => {
    const { sheet, rect } = sheetWith('X|Y', ...Array.from({ length: count }, (_, i) => `${i}|${i}`))
    const chart = chartOf(sheet, rect, type, '')
    chart.series = chart.series.slice(-1)
    chart.series[0]!.trends = [{ kind: 'linear' }]
    return sceneOf(sheet, chart).marks.flatMap(mark =>
      mark.t === 'path' && mark.of?.kind === 'trend' ? mark.line : [],
    )
  }
  const [color] = linesOver('scatter', 9)
  assert.deepEqual(linesOver('column', 9), ['#ffffff', color])
  const crowded = linesOver('scatter', 900)
  assert.deepEqual([crowded.length, crowded[0] === color], [1, false])
})

test('a trend line with senseless fields does no harm', () => {
  const { sheet, rect } = sheetWith('Month|Sales', 'Jan|10', 'Feb|20', 'Mar|5')
  const bad = [
    5,
    [null],
    [{ kind: 'toString', order: -1, period: 'x', forward: 1e300 }],
    [{ kind: 'movingAverage', period: 0 }],
  ]
  for (const trends of bad) {
    for (const type of ['column', 'scatter'] as const) {
      const chart = chartOf(sheet, rect, type, '')
      Object.assign(chart.series[0]!, { trends })
      assert.ok(sceneOf(sheet, chart).marks.length > 0, JSON.stringify(trends))
    }
  }
})
