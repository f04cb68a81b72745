import assert from 'node:assert/strict'
import { test } from 'node:test'
import type { ConditionalFormat } from '../workbook/records.ts'
import { defaultThresholds, ICON_SETS, iconIndex, iconSetName, XLS_ICON_SETS } from './icon-sets.ts'

const statistics = (...numbers: number[]) => ({
  min: Math.min(...numbers),
  max: Math.max(...numbers),
  sorted: numbers.toSorted((a, b) => a - b),
})
const upTo100 = statistics(0, 100)

test('a number gets the icon of the last limit that it reaches', () => {
  type Rule = Pick<ConditionalFormat, 'set' | 'thresholds' | 'reverse'>
  const limits = (...values: [number, boolean?][]): Rule => ({
    set: '3Arrows',
    thresholds: values.map(([val, gte = true]) => ({ type: 'num', val, gte })),
  })
  const cases: [rule: Rule, value: number, numbers: ReturnType<typeof statistics>, icon: number][] = [
    [{ set: '3Arrows' }, 32.9, upTo100, 0],
    [{ set: '3Arrows' }, 33, upTo100, 1],
    [{ set: '3Arrows' }, 67, upTo100, 2],
    [{ set: '3Arrows', reverse: true }, 0, upTo100, 2],
    [{ set: '5Rating' }, 80, upTo100, 4],
    [{ set: '3Arrows' }, 7, statistics(7, 7), 2],
    [limits([10], [50, false]), 50, upTo100, 1],
    [limits([10], [50, false]), 50.1, upTo100, 2],
    [limits([90], [10]), 20, upTo100, 2],
    [limits([0.3], [9]), 0.1 + 0.2 - 1e-16, upTo100, 1],
    [{ ...limits([10]), set: '4Arrows' }, 60, upTo100, 2],
    [limits([Number.NaN], [Number.NaN]), 60, upTo100, 0],
  ]
  for (const [i, [rule, value, numbers, icon]] of cases.entries()) {
    assert.equal(iconIndex(rule, value, numbers), icon, `case ${i}`)
  }
  const half: Rule = {
    set: '3Arrows',
    thresholds: [
      { type: 'percentile', val: 50 },
      { type: 'num', val: 99 },
    ],
  }
  assert.deepEqual(
    [2.4, 2.5].map(value => iconIndex(half, value, statistics(4, 1, 3, 2))),
    [0, 1],
  )
})

test('icon sets are found under old names, and every set has as many icons as its name says', () => {
  const names = ['traffic3', '3Stars', 'constructor', undefined]
  assert.deepEqual(names.map(iconSetName), ['3TrafficLights1', '3Stars', '3TrafficLights1', '3TrafficLights1'])
  assert.equal(ICON_SETS.size, 20)
  for (const [name, { icons }] of ICON_SETS) assert.equal(icons.length, Number(name[0]), name)
  assert.ok(XLS_ICON_SETS.every(name => ICON_SETS.has(name)))
  assert.equal(XLS_ICON_SETS[10], '4RedToBlack')
  assert.deepEqual(
    [3, 4, 5].map(n => defaultThresholds(n).map(({ val }) => val)),
    [
      [33, 67],
      [25, 50, 75],
      [20, 40, 60, 80],
    ],
  )
})
