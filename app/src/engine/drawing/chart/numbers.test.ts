// What the statistical and financial charts make of their numbers.
import assert from 'node:assert/strict'
import { test } from 'node:test'
import { hex } from '../../core/colors.ts'
import type { ChartBins } from '../records.ts'
import { axisNumbers, valueText } from './axis-numbers.ts'
import { binned } from './bins.ts'
import type { ChartData } from './data.ts'
import { PALETTES, paletteColors, paletteOn } from './palettes.ts'
import { boxNumbers } from './quartiles.ts'
import { alignedTo, percentScale, scaleFor, timeTicks } from './ticks.ts'
import { type Branch, treeOf } from './tree.ts'
import { divided } from './treemap.ts'
import { stepsOf, usualTotals } from './waterfall.ts'

const list = (...values: number[]): Float64Array => Float64Array.from(values)

test('values are counted in bins that are closed at their upper end', () => {
  const values = list(1, 2, 3, 4, 5, 10, 11, 12, 20, Number.NaN)
  const cases: [ChartBins, string][] = [
    [{ width: 5 }, '0–5:5 5–10:1 10–15:2 15–20:1'],
    [{ count: 2 }, '1.0–10.5:6 10.5–20.0:3'],
    [{ width: 5, overflow: 10 }, '0–5:5 5–10:1 > 10:3'],
    [{ width: 4, underflow: 2, overflow: 10 }, '≤ 2:2 2–6:3 6–10:1 > 10:3'],
  ]
  for (const [bins, expected] of cases) {
    const shown = binned(values, bins).map(({ name, count }) => `${name}:${count}`)
    assert.equal(shown.join(' '), expected, JSON.stringify(bins))
  }
  const counted = binned(values, {}).reduce((sum, { count }) => sum + count, 0)
  assert.equal(counted, 9, 'every value is in one bin')
})

test('quartiles leave the median out or count it in, and far values stand apart', () => {
  const values = list(1, 2, 3, 4, 5, 6, 7, 40)
  const { q1, median, q3, high, outliers } = boxNumbers(values, false)!
  assert.deepEqual([q1, median, q3, high, outliers], [2.25, 4.5, 6.75, 7, [40]])
  const inclusive = boxNumbers(values, true)!
  assert.deepEqual([inclusive.q1, inclusive.median, inclusive.q3], [2.75, 4.5, 6.25])
  assert.equal(boxNumbers(list(Number.NaN), false), null)
})

test('totals of a waterfall are known by their names, or listed', () => {
  const names = [
    'Start',
    'Net income',
    'Netherlands',
    'Subtotal',
    'Sub Total',
    'Totally',
    'Grand Total',
    'endless',
    'Ending balance',
  ]
  const data = (totals: number[] | null): ChartData =>
    ({
      chart: { totals },
      series: [{ values: list(...names.map(() => 10)), placeOf: (i: number) => i }],
      categories: { count: names.length, text: (i: number) => names[i] },
    }) as unknown as ChartData
  const totalsOf = (totals: number[] | null): string[] =>
    names.filter((_, i) => stepsOf(data(totals))[i]!.kind === 'total')
  assert.deepEqual(totalsOf(null), ['Net income', 'Subtotal', 'Sub Total', 'Grand Total', 'Ending balance'])
  assert.deepEqual(totalsOf([0]), ['Start'])
  const last = (...values: number[]): string | undefined =>
    stepsOf({
      chart: { totals: null },
      series: [{ values: list(...values) }],
      categories: { count: 0 },
    } as unknown as ChartData).at(-1)?.kind
  assert.deepEqual([last(119_962, 33_850.5, -3000, 150_812.5), last(5, 5), last(5, 2, 3)], ['total', 'up', 'up'])
  const customers = ['Start', 'Net new', 'Won back', 'End']
  assert.deepEqual(
    usualTotals([100, 20, 10, 130], i => customers[i]!),
    [3],
  )
  // After a total the next bar begins where the total ends.
  assert.deepEqual(
    stepsOf(data(null))
      .slice(0, 3)
      .map(({ from, to }) => [from, to]),
    [
      [0, 10],
      [0, 10],
      [10, 20],
    ],
  )
})

test('categories within categories are added up, and fill a rectangle in proportion', () => {
  const rows = [
    ['North', 'A', 5],
    ['', 'B', 7],
    ['South', 'A', 1],
    ['South', 'C', -4],
    ['South', '', 3],
  ] as const
  const data = {
    series: [{ values: list(...rows.map(([, , value]) => value)) }],
    categories: { levels: 2, text: (i: number, level: number) => rows[i]![level as 0 | 1] },
  } as unknown as ChartData
  const show = ({ name, value, branches }: Branch): string =>
    `${name} ${value}${branches.length ? `(${branches.map(show).join()})` : ''}`
  const tree = treeOf(data)
  assert.deepEqual(tree.map(show), ['North 12(B 7,A 5)', 'South 4(A 1)'])
  const room = { x: 10, y: 20, w: 300, h: 100 }
  const areas = divided(tree, room).map(({ box }) => Math.round(box.w * box.h))
  assert.deepEqual(areas, [22_500, 7500])
})

test('axes have steps that people count in', () => {
  const cases: [low: number, high: number, most: number, fromZero: boolean, ticks: number[]][] = [
    [0, 97, 5, true, [0, 20, 40, 60, 80, 100]],
    [980, 1010, 5, false, [970, 980, 990, 1000, 1010, 1020]],
    [980, 1010, 5, true, [0, 250, 500, 750, 1000, 1250]],
    [-0.2, 30, 4, true, [0, 10, 20, 30]],
    [0.1, 0.3, 3, true, [0, 0.1, 0.2, 0.3]],
    [-5, 5, 1, true, [-10, 0, 10]],
    [5, 5, 5, false, [0, 1, 2, 3, 4, 5]],
  ]
  for (const [low, high, most, fromZero, ticks] of cases) {
    assert.deepEqual(scaleFor(low, high, { most, fromZero }).ticks, ticks, `${low} to ${high}`)
  }
  const first = scaleFor(0, 97, { most: 5, fromZero: true })
  assert.equal(alignedTo(first, 0, 0.31).ticks.length, first.ticks.length, 'a second axis shares the gridlines')
  // From 5 March 2024 to 20 February 2025: the first day of every third month.
  assert.deepEqual(timeTicks(45_356, 45_708, 5), [45_383, 45_474, 45_566, 45_658])
})

test('numbers beside an axis have the decimals that they need', () => {
  const cases: [values: number[], step: number, format: string | undefined, texts: string][] = [
    [[0, 0.5, 1], 0.5, undefined, '0.0 0.5 1.0'],
    [[0, 5000, 10_000], 5000, undefined, '0 5,000 10,000'],
    [[0, 0.025, 0.05], 0.025, '0%', '0.0% 2.5% 5.0%'],
    [[0, 500], 500, '$#,##0.00', '$0 $500'],
    [[0, 0.5, 1], 0.5, '0.##', '0.0 0.5 1.0'],
    [[0, 2_000_000], 2_000_000, '0.0,,"M"', '0M 2M'],
    [[-500, 0, 500], 500, '#,##0;[Red]#,##0', '-500 0 500'],
    [[-500, 0, 500], 500, '#,##0;[Red](#,##0)', '(500) 0 500'],
    // Two groups of people on both sides of an axis.
    [[-500, 0, 500], 500, '0;0', '500 0 500'],
  ]
  for (const [values, step, format, texts] of cases) assert.equal(axisNumbers(values, step, format).join(' '), texts)
  assert.equal(valueText(1234.5678, undefined), '1234.57')
  assert.equal(valueText(0.000123, undefined), '0.000123')
})

test('more series than a palette has colours get further shades', () => {
  const theme = { colors: {} } as Parameters<typeof paletteColors>[1]
  assert.equal(new Set(paletteColors('lagoon', theme)).size, 24)
  assert.deepEqual(paletteColors('toString', theme), paletteColors('lagoon', theme))
})

test('neighbours in a palette can be told apart on a dark chart', () => {
  for (const [name, colors] of Object.entries(PALETTES)) {
    const shown = paletteOn('#25282f', colors).map(hex)
    for (let i = 1; i < 4; i++) {
      for (let k = 0; k < i; k++) {
        const difference = Math.hypot(...shown[i]!.map((channel, at) => channel - shown[k]![at]!))
        assert.ok(difference >= 30, `${name}: colours ${k + 1} and ${i + 1}`)
      }
    }
  }
})

test('an axis of shares goes below zero only as far as there are negative ones', () => {
  const cases: [most: number, low: number, high: number, ticks: number[]][] = [
    [5, 0, 1, [0, 0.2, 0.4, 0.6, 0.8, 1]],
    [6, -0.13, 1, [-0.2, 0, 0.2, 0.4, 0.6, 0.8, 1]],
    [4, -0.6, 1, [-1, -0.5, 0, 0.5, 1]],
    [4, -1, 0, [-1, -0.75, -0.5, -0.25, 0]],
  ]
  for (const [most, low, high, ticks] of cases) assert.deepEqual(percentScale(most, low, high).ticks, ticks)
})
