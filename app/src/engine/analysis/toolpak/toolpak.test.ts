// The statistical tools by what people read off their tables. Expected numbers were worked out by hand or come from
// published reference data.
import assert from 'node:assert/strict'
import { test } from 'node:test'
import { isErr } from '../../core/index.ts'
import type { InputData, InputValue } from './index.ts'
import * as tools from './index.ts'

/** What stands beside a name in the table; error values by their codes. */
function beside(out: tools.Out, name: string, column = 1): unknown {
  const row = out.cells.find(cells => cells[column - 1] === name || cells[0] === name)
  const entry = row?.[column]
  return isErr(entry) ? entry.code : entry
}
const column = (...values: InputValue[]): InputData => values.map(value => [value])
function near(actual: unknown, expected: unknown, digits = 10): void {
  const isNear =
    typeof actual === 'number' && typeof expected === 'number'
      ? Math.abs(actual - expected) <= Math.abs(expected) * 10 ** -digits
      : actual === expected
  assert.ok(isNear, `${actual} is not ${expected}`)
}

test('data that never vary have no spread, whatever their binary fractions', () => {
  const constant = column(...Array.from({ length: 10 }, () => 19.99))
  const described = tools.descriptive(constant, {})
  near(beside(described, 'Standard Deviation'), 0)
  near(beside(described, 'Skewness'), '#DIV/0!')
  const anova = tools.anovaSingle(
    [0, 1, 2].map(() => [0.1, 0.1]),
    {},
  )
  near(beside(anova, 'Between Groups', 4), '#DIV/0!')
  const paired = tools.tTestPaired(column(1.1, 2.2, 3.3), column(1, 2.1, 3.2), {})
  near(beside(paired, 't Stat'), '#DIV/0!')
})

test('groups have their labels, and rows count only where both have numbers', () => {
  const data: InputData = [
    [2024, null],
    [1, 2],
    [2, null],
    [3, 6],
    [null, 9],
  ]
  const out = tools.correlation(data, { labels: true })
  assert.deepEqual(out.cells[0]!.slice(1), ['2024', 'Column 2'])
  near(beside(out, 'Column 2'), 1)
  near(tools.covariance(data, { labels: true }).cells[2]![1], 2)
})

test('equal values share the best rank; percents are cut off', () => {
  const out = tools.rankPercentile(column(7, 3, 7, null, 1), {})
  assert.deepEqual(out.cells, [
    ['Point', 'Column1', 'Rank', 'Percent'],
    [1, 7, 1, 0.666],
    [3, 7, 1, 0.666],
    [2, 3, 3, 0.333],
    [4, 1, 4, 0],
  ])
})

test('bins hold the numbers up to their edges, also when rounding moved an edge', () => {
  const tenths = Array.from({ length: 10 }, (_, i) => (i + 1) / 10)
  const summed = [0.1]
  for (let i = 1; i < 10; i++) summed.push(summed[i - 1]! + 0.1)
  const out = tools.histogram(column(...tenths), column(...summed), {})
  assert.deepEqual(
    out.cells.map(row => row[1]),
    ['Frequency', ...tenths.map(() => 1), 0],
  )
  const pareto = tools.histogram(column(1, 2, 3, 4, 9, 9), column(2, 4), { pareto: true, cumulative: true })
  assert.deepEqual(
    pareto.cells.map(row => row[3]),
    ['Bin', 2, 4, 'More'],
  )
})

test('regression keeps its digits where columns nearly depend on each other', () => {
  // Published reference data: all coefficients of the polynomial are 1, however far the points are off it.
  const points = [
    ...[760, -2042, 2111, -1684, 3888, 1858, 11379, 17560, 39287, 64382, 113159, 175108, 273291, 400186],
    ...[581243, 811568, 1121004, 1506550, 2002767, 2611612, 3369180],
  ]
  const powers = points.map((_, x) => [1, 2, 3, 4, 5].map(power => x ** power))
  for (const times of [1, 10_000]) {
    const ys = points.map((y, i) => {
      const onCurve = powers[i]!.reduce((sum, x) => sum + x, 1)
      return [onCurve + times * (y - onCurve)]
    })
    const out = tools.regression(ys, powers, {})
    for (const name of ['Intercept', 'X Variable 1', 'X Variable 3', 'X Variable 5']) near(beside(out, name), 1)
    near(beside(out, 'Standard Error'), 2360.14502379268 * times)
  }
  const dates = column(46023, 46024, 46025, 46026)
  near(beside(tools.regression(column(2, 4, 6, 9), dates, {}), 'X Variable 1'), 2.3)
})

test('a line through five points, with and without a constant', () => {
  const [y, x] = [column(1, 3, 2, 5, 4), column(1, 2, 3, 4, 5)]
  const out = tools.regression(y, x, { stdResiduals: true, normalPlot: true })
  for (const [name, value] of [
    ['Intercept', 0.6],
    ['X Variable 1', 0.8],
    ['Adjusted R Square', 0.52],
    ['Standard Error', Math.sqrt(1.2)],
  ] as const) {
    near(beside(out, name), value)
  }
  assert.deepEqual(out.probabilityAt, { row: 24, col: 5 })
  const zero = tools.regression(y, x, { constZero: true })
  near(beside(zero, 'Intercept', 2), '#N/A')
  near(beside(zero, 'Total'), 5)
})

test('Fourier transforms go back to where they came from', () => {
  const texts = tools.fourier(column(1, 2, 3, 4), {}).cells.map(([text]) => text as string)
  assert.deepEqual(texts, ['10', '-2+2i', '-2', '-2-2i'])
  assert.deepEqual(tools.fourier(column(...texts), { inverse: true }).cells.flat(), ['1', '2', '3', '4'])
  assert.equal(tools.fourier(column('3 + 4 i'), {}).cells[0]![0], '3+4i')
})

test('a seed gives the same random numbers again, and a pattern ends where it ends', () => {
  const uniform = tools.randomNumbers({ count: 3, dist: 'uniform', seed: 1 }).cells.flat()
  assert.deepEqual(uniform, tools.randomNumbers({ count: 3, dist: 'uniform', seed: 0 }).cells.flat())
  near(uniform[0], 0.62707394, 8)
  const p = { from: 1, to: 3, step: 1, repeatEach: 2, repeatSeq: 2 }
  const pattern = tools.randomNumbers({ count: 20, dist: 'patterned', p })
  assert.deepEqual(pattern.cells.flat(), [1, 1, 2, 2, 3, 3, 1, 1, 2, 2, 3, 3])
})

test('what a tool refuses, it refuses in a sentence', () => {
  const five = column(1, 2, 3, 4, 5)
  const ref = { a: String, f: String }
  const refusals: [() => unknown, RegExp][] = [
    [() => tools.anovaSingle(five, {}), /at least two groups/],
    [
      () =>
        tools.anovaTwoRep(
          [
            ['', 'a'],
            ['x', 1],
          ],
          { perSample: 1 },
        ),
      /at least 2 to measure/,
    ],
    [() => tools.descriptive(column(1, 'n/a'), {}), /non-numeric/],
    [() => tools.descriptive(five, { conf: 1.2 }), /less than 100%/],
    [() => tools.movingAverage([1, 2], { interval: 3, ref }), /longer than the data/],
    [() => tools.fourier(column(1, 2, 3), {}), /power of 2/],
    [() => tools.tTestPaired(five, column(1, 2), {}), /same number of values/],
    [() => tools.zTest([], [], { var1: 0, var2: 1 }), /known variance/],
    [
      () =>
        tools.regression(
          five,
          five.map(([x]) => [x!, x!]),
          {},
        ),
      /depend on each other/,
    ],
    [() => tools.randomNumbers({ vars: 1000, count: 1001, dist: 'normal' }), /more than a million/],
    [() => tools.sampling(five, { method: 'periodic', period: 6 }), /period must be/],
    [
      () =>
        tools.covariance(
          Array.from({ length: 1500 }, () => [1, 2]),
          { byRows: true },
        ),
      /don't fit/,
    ],
  ]
  for (const [run, message] of refusals) assert.throws(run, { name: 'Error', message })
})
