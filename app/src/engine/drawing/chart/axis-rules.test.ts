// Axes of which something is fixed: where their lines stand, and that nothing is drawn beyond them.
import assert from 'node:assert/strict'
import { test } from 'node:test'
import { chartOf, sceneOf, sheetWith, textsOf } from '../../edit/charts/chart-fixture.ts'
import { deletePart, showAxis } from '../../edit/charts/index.ts'
import type { ChartAxis, ChartType } from '../records.ts'
import { partAt } from './index.ts'
import type { BoxMark } from './scene.ts'

const ROWS = ['Month|Sales', 'Jan|20', 'Feb|40', 'Mar|300']

test('an axis has the ends, steps and format that are fixed, and chooses the rest', () => {
  const cases: [ChartAxis, numbers: string][] = [
    [{ min: 10, max: 50, step: 20 }, '10 30 50'],
    [{ max: 100 }, '0 20 40 60 80 100'],
    [{ min: 100 }, '100 150 200 250 300'],
    [{ min: 500 }, '500 510 520 530 540 550'],
    [{ step: 150 }, '0 150 300'],
    [{ logBase: 10 }, '10 20 50 100 200 500'],
    [{ logBase: 10, min: 300, max: 900 }, '300 400 500 600 800'],
    [{ logBase: 10, min: 300, max: 900, step: 100 }, '300 400 500 600 700 800 900'],
    [{ logBase: 10, min: 250, max: 350 }, '260 280 300 320 340'],
    [{ logBase: 10, min: 1, max: 10_000, step: 100 }, '1 100 10,000'],
    [{ logBase: 2, min: 1, max: 64 }, '1 2 4 8 16 32 64'],
    [{ logBase: 10, min: 1, max: 10_000 }, '1 10 100 1,000 10,000'],
    [{ min: 0, max: 300, step: 100, format: '0.0"h"' }, '0.0h 100.0h 200.0h 300.0h'],
    // What can't be is as if it weren't there.
    [{ min: 50, max: 10, step: -1, logBase: 1 }, '0 50 100 150 200 250 300'],
    [{ min: 0, max: 300, step: 1e-9 }, '0 50 100 150 200 250 300'],
  ]
  const { sheet, rect } = sheetWith(...ROWS)
  for (const [value, expected] of cases) {
    const texts = textsOf(sceneOf(sheet, chartOf(sheet, rect, 'column', '', { axes: { value } })))
    const numbers = texts.filter(text => /^[\d.,]+h?$/.test(text))
    assert.equal(numbers.join(' '), expected, JSON.stringify(value))
  }
})

test('bars end at the ends of their axis, and begin at the other side when it is reversed', () => {
  const { sheet, rect } = sheetWith(...ROWS)
  const cases: [ChartType, ChartAxis, category: ChartAxis, shares: [from: number, to: number][]][] = [
    [
      'column',
      { min: 0, max: 80 },
      {},
      [
        [0, 0.25],
        [0, 0.5],
        [0, 1],
      ],
    ],
    [
      'column',
      { min: 30, max: 70 },
      {},
      [
        [0, 0],
        [0, 0.25],
        [0, 1],
      ],
    ],
    [
      'column',
      { min: 0, max: 80, reversed: true },
      { reversed: true },
      [
        [0.75, 1],
        [0.5, 1],
        [0, 1],
      ],
    ],
    [
      'bar',
      { min: 0, max: 80, reversed: true },
      { reversed: true },
      [
        [0.75, 1],
        [0.5, 1],
        [0, 1],
      ],
    ],
  ]
  for (const [type, value, category, expected] of cases) {
    const { marks, plot } = sceneOf(sheet, chartOf(sheet, rect, type, '', { axes: { value, category } }))
    const bars = marks.filter((mark): mark is BoxMark => mark.t === 'box' && mark.of?.kind === 'series')
    const shares = bars.map(({ x, y, w, h }) =>
      type === 'bar'
        ? [(x - plot.x) / plot.w, (x + w - plot.x) / plot.w]
        : [(plot.y + plot.h - y - h) / plot.h, (plot.y + plot.h - y) / plot.h],
    )
    assert.deepEqual(
      shares.map(pair => pair.map(share => Number(share.toFixed(6)))),
      expected,
    )
    const along = bars.map(({ x, y }) => (type === 'bar' ? y : x))
    assert.equal(along[0]! > along[2]!, category.reversed === true, 'the order of the categories')
  }
})

test('an axis is found where its texts stand', () => {
  const { sheet, rect } = sheetWith(...ROWS)
  for (const [type, left, under] of [
    ['column', 'valueAxis', 'categoryAxis'],
    ['bar', 'categoryAxis', 'valueAxis'],
    ['scatter', 'valueAxis', 'categoryAxis'],
  ] as const) {
    const scene = sceneOf(sheet, chartOf(sheet, rect, type, ''))
    const { x, y, w, h } = scene.plot
    assert.equal(partAt(scene, x - 8, y + h / 2)?.kind, left, type)
    assert.equal(partAt(scene, x + w / 2, y + h + 10)?.kind, under, type)
  }
})

test('hidden axes have no texts, and the plot their room', () => {
  const { sheet, rect } = sheetWith(...ROWS)
  for (const type of ['column', 'bar', 'scatter'] as const) {
    const chart = chartOf(sheet, rect, type, '', { title: null })
    const before = sceneOf(sheet, chart)
    for (const kind of ['categoryAxis', 'valueAxis'] as const) assert.ok(deletePart(chart, { kind }))
    const { marks, plot } = sceneOf(sheet, chart)
    assert.ok(!marks.some(({ t }) => t === 'text'), type)
    assert.ok(plot.w > before.plot.w && plot.h > before.plot.h, type)
    for (const axis of ['category', 'value'] as const) showAxis(chart, axis, true)
    assert.equal(chart.axes, undefined)
  }
})
