import assert from 'node:assert/strict'
import { test } from 'node:test'
import { MAX_ROWS } from '../../core/index.ts'
import { Workbook } from '../../index.ts'
import { filledPart, SPARK_COLOR, SPARK_NEGATIVE, sparkPlaces, sparkShape, sparkValues } from './index.ts'

const NOTHING = Number.NaN

test('a line breaks at blanks and marks its highest and lowest point', () => {
  const { lines, dots } = sparkShape({ type: 'line' }, Float64Array.of(1, 3, NOTHING, 2, 0), 40, 10)
  assert.deepEqual(
    lines.map(line => line.length / 2),
    [2, 2],
  )
  assert.deepEqual(dots, [
    { x: 10, y: 0, color: SPARK_COLOR },
    { x: 40, y: 10, color: SPARK_NEGATIVE },
  ])
  assert.equal(sparkShape({ type: 'line', markers: true }, Float64Array.of(1, 3, 2), 40, 10).dots.length, 3)
})

test('a number between two gaps is a dot, wherever it stands', () => {
  const xs = (...values: number[]): number[] =>
    sparkShape({ type: 'line' }, Float64Array.from(values), 40, 10)
      .dots.map(({ x }) => x)
      .sort((a, b) => a - b)
  assert.deepEqual(xs(2, NOTHING, 1, 3, 2), [0, 20, 30])
  assert.deepEqual(xs(1, 3, 2, NOTHING, 2), [0, 10, 40])
  assert.deepEqual(xs(1, NOTHING, 2, NOTHING, 3), [0, 20, 40])
})

test('columns are as long as their values, wins and losses all alike', () => {
  const values = Float64Array.of(4, -2, 0, NOTHING, 2)
  const barsOf = (type: 'column' | 'winloss'): unknown[] =>
    sparkShape({ type }, values, 50, 60).bars.map(({ h, isNegative }) => [h, isNegative])
  assert.deepEqual(barsOf('column'), [
    [40, false],
    [20, true],
    [0, false],
    [20, false],
  ])
  assert.deepEqual(barsOf('winloss'), [
    [30, false],
    [30, true],
    [30, false],
  ])
})

test('a long line keeps its peaks in a small cell', () => {
  const values = Float64Array.from({ length: 10_000 }, (_, i) => (i === 5555 ? 100 : i % 3))
  const { lines } = sparkShape({ type: 'line' }, values, 50, 20)
  assert.ok(lines[0]!.length < 1000)
  assert.ok(lines[0]!.some((y, i) => i % 2 === 1 && y === 0))
})

test('a sparkline over more cells than a column has shows nothing', () => {
  const wb = new Workbook()
  const [sheet] = wb.sheets
  wb.setInput(sheet!, 1, 0, 5)
  const column = { r1: 0, c1: 0, r2: MAX_ROWS - 1, c2: 0 }
  assert.deepEqual([...sparkValues(sheet!, column)!], [NOTHING, 5])
  assert.equal(sparkValues(sheet!, { ...column, c2: 1 }), null)
})

test('sparklines go one to each row or column of the data', () => {
  const data = { r1: 1, c1: 1, r2: 3, c2: 4 }
  const cases: [location: string, r2: number, c2: number, count: number | null][] = [
    ['a column as high', 3, 5, 3],
    ['a row as wide', 1, 8, 4],
    ['one cell', 1, 5, 1],
    ['a column with a cell for each column of data', 4, 5, 4],
    ['a row with a cell for each row of data', 1, 7, 3],
    ['a column too high', 5, 5, null],
    ['a block', 3, 6, null],
  ]
  for (const [what, r2, c2, count] of cases) {
    assert.equal(sparkPlaces(data, { r1: 1, c1: 5, r2, c2 })?.length ?? null, count, what)
  }
  assert.deepEqual(sparkPlaces(data, { r1: 1, c1: 5, r2: 3, c2: 5 })![2], {
    r: 3,
    c: 5,
    src: { r1: 3, c1: 1, r2: 3, c2: 4 },
  })
  // Shares below each other whose prices stand in columns.
  const prices = { r1: 1, c1: 1, r2: 37, c2: 6 }
  assert.deepEqual(sparkPlaces(prices, { r1: 1, c1: 12, r2: 6, c2: 12 })![5], {
    r: 6,
    c: 12,
    src: { r1: 1, c1: 6, r2: 37, c2: 6 },
  })
})

test('whole columns of data get sparklines as far down as anything stands on their sheet', () => {
  const last = 1_048_575
  const used = { r1: 0, c1: 0, r2: 9, c2: 2 }
  const column = { r1: 0, c1: 3, r2: last, c2: 3 }
  assert.equal(sparkPlaces(...filledPart({ r1: 0, c1: 0, r2: last, c2: 2 }, column, used))!.length, 10)
  // Rows that are still to be filled were meant.
  assert.equal(sparkPlaces(...filledPart({ r1: 0, c1: 0, r2: 19, c2: 2 }, { ...column, r2: 19 }, used))!.length, 20)
})
