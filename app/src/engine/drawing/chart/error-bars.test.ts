// Error bars: how long they are, and that they stay in the plot.
import assert from 'node:assert/strict'
import { test } from 'node:test'
import { chartOf, sceneOf, sheetWith } from '../../edit/charts/chart-fixture.ts'
import type { ChartErrorBars, ChartType } from '../records.ts'
import { errorEnds } from './error-bars.ts'
import { errorBarsOf } from './index.ts'
import type { PathMark, Scene } from './scene.ts'

const stemsOf = ({ marks }: Scene): PathMark[] =>
  marks.filter((mark): mark is PathMark => mark.t === 'path' && mark.of?.kind === 'errors')

test('error bars are as long as their amount says', () => {
  const values = Float64Array.of(10, -20, 30, Number.NaN, 40)
  const spread = Math.sqrt(700)
  const cases: [Omit<ChartErrorBars, 'plus' | 'minus'>, low: number[], high: number[]][] = [
    [{ amount: 'fixed', value: 2 }, [8, -22, 28, 38], [12, -18, 32, 42]],
    [{ amount: 'percentage', value: 10 }, [9, -22, 27, 36], [11, -18, 33, 44]],
    [{ amount: 'fixed', value: 2, side: 'plus' }, [10, -20, 30, 40], [12, -18, 32, 42]],
    [{ amount: 'standardDeviation', side: 'minus' }, [10, -20, 30, 40].map(v => v - spread), [10, -20, 30, 40]],
    [{ amount: 'standardError', side: 'minus' }, [10, -20, 30, 40].map(v => v - spread / 2), [10, -20, 30, 40]],
  ]
  for (const [record, low, high] of cases) {
    const bars = { ...errorBarsOf({ errorBars: [record] }, 'line')[0]!, plus: null, minus: null }
    const ends = errorEnds(bars, values)
    const known = (list: Float64Array): number[] =>
      [...list].filter(v => !Number.isNaN(v)).map(v => Number(v.toFixed(9)))
    assert.deepEqual(
      [known(ends.low), known(ends.high)],
      [low, high].map(list => list.map(v => Number(v.toFixed(9)))),
    )
  }
})

test('custom error bars read cells, along Y and in scatter charts along X', () => {
  const { sheet, rect } = sheetWith('x|y', '1|10', '2|20', '3|15')
  for (const [r, value] of [1, 5, 2].entries()) sheet.wb.setValue(sheet, r + 1, 4, value)
  const cells = { r1: 1, c1: 4, r2: 3, c2: 4, s: null }
  const cases: [ChartType, level: number, upright: number][] = [
    ['column', 0, 3],
    ['bar', 3, 0],
    ['scatter', 3, 3],
    ['pie', 0, 0],
  ]
  for (const [type, level, upright] of cases) {
    const chart = chartOf(sheet, rect, type, '')
    chart.series.at(-1)!.errorBars = [
      { amount: 'custom', plus: cells, minus: { numbers: [1] }, caps: false },
      { along: 'x', amount: 'fixed', value: 0.5, caps: false },
    ]
    const scene = sceneOf(sheet, chart)
    const stems = stemsOf(scene).map(({ points }) => Array.from(points))
    const counts = [stems.filter(([, y1, , y2]) => y1 === y2), stems.filter(([x1, , x2]) => x1 === x2)]
    assert.deepEqual(
      counts.map(({ length }) => length),
      [level, upright],
      type,
    )
    const { x, y, w, h } = scene.plot
    for (const [x1, y1, x2, y2] of stems) {
      assert.ok(Math.min(x1!, x2!) >= x - 0.01 && Math.max(x1!, x2!) <= x + w + 0.01, type)
      assert.ok(Math.min(y1!, y2!) >= y - 0.01 && Math.max(y1!, y2!) <= y + h + 0.01, type)
    }
    if (type !== 'column') continue
    const lengths = stems.map(([, y1, , y2]) => Math.abs(y1! - y2!))
    assert.deepEqual(
      lengths.map(length => Math.round((length / lengths[0]!) * 2)),
      [2, 6, 3],
    )
  }
})

test('error bars stay with their points while others are hidden', () => {
  const { sheet, rect } = sheetWith('x|y', '1|10', '2|20', '3|15')
  for (const [r, value] of [1, 5, 2].entries()) sheet.wb.setValue(sheet, r + 1, 4, value)
  sheet.hiddenRows.add(1)
  const cells = { r1: 1, c1: 4, r2: 3, c2: 4, s: null }
  const cases: [plus: ChartErrorBars['plus'], ratio: number][] = [
    [cells, 2.5],
    [{ numbers: [1, 5, 2] }, 2.5],
    [{ ...cells, r2: 1 }, 1],
  ]
  for (const [plus, ratio] of cases) {
    const chart = chartOf(sheet, rect, 'column', '')
    chart.series.at(-1)!.errorBars = [{ amount: 'custom', plus, side: 'plus', caps: false }]
    const [first, second] = stemsOf(sceneOf(sheet, chart)).map(({ points }) => Math.abs(points[1]! - points[3]!))
    assert.equal((first! / second!).toFixed(3), ratio.toFixed(3))
  }
})

test('error bars with senseless fields do no harm', () => {
  const { sheet, rect } = sheetWith('Month|Sales', 'Jan|10', 'Feb|20')
  const bad = [
    7,
    [null, 3],
    [{ amount: 'toString', value: 'x' }],
    [{ amount: 'custom', plus: { numbers: 'x' }, minus: 5 }],
    [{ amount: 'fixed', value: 1e308 }],
  ]
  for (const errorBars of bad) {
    for (const type of ['column', 'scatter'] as const) {
      const chart = chartOf(sheet, rect, type, '')
      Object.assign(chart.series[0]!, { errorBars })
      assert.ok(sceneOf(sheet, chart).marks.length > 0, JSON.stringify(errorBars))
    }
  }
})
