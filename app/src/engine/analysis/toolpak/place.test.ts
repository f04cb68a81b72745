import assert from 'node:assert/strict'
import { test } from 'node:test'
import { areaAt } from '../../core/rects.ts'
import { Workbook } from '../../index.ts'
import * as tools from './index.ts'

/** A sheet with rows from A1 on, and a range over them. */
function sheetWith(rows: (number | string | null)[][]) {
  const wb = new Workbook()
  const sheet = wb.sheets[0]!
  rows.forEach((row, r) => {
    row.forEach((value, c) => {
      if (value !== null) wb.setValue(sheet, r, c, value)
    })
  })
  return { wb, sheet, range: { sheet, ...areaAt({ r: 0, c: 0 }, rows.length, rows[0]!.length) } }
}

test('dates stay dates: as labels, and where a statistic is one', () => {
  const { wb, sheet, range } = sheetWith([
    [46023, 'Day'],
    [3, 46030],
    [5, 46034],
  ])
  wb.setStyle(sheet, 0, 0, { numFmt: 'mmm yyyy' })
  for (const r of [1, 2]) wb.setStyle(sheet, r, 1, { numFmt: 'm/d/yyyy' })
  const data = tools.readRange(range, 'row')
  const out = tools.descriptive(data, { labels: true, formatAt: tools.formatsOf(range) })
  assert.equal(out.cells[0]![0], 'Jan 2026')
  assert.equal(out.st.get('2,3')?.numFmt, 'm/d/yyyy')
  assert.equal(out.st.get('2,1')?.numFmt, undefined)
})

test('results replace what was there with its formats; formulas calculate in cells formatted as Text', () => {
  const { wb, sheet } = sheetWith([[1], [2], [6]])
  wb.setStyle(sheet, 1, 3, { numFmt: '@' })
  wb.setValue(sheet, 2, 3, 0.5)
  wb.setStyle(sheet, 2, 3, { numFmt: '0%', bold: true })
  sheet.merges = [{ r1: 2, c1: 3, r2: 2, c2: 4 }]
  const ref = { a: (i: number) => `A${i + 1}`, f: (i: number) => `D${i + 1}` }
  tools.writeOut(sheet, 0, 3, tools.movingAverage([1, 2, 6], { interval: 2, ref }), false)
  assert.deepEqual([sheet.getValue(1, 3), sheet.getValue(2, 3)], [1.5, 4])
  assert.deepEqual({ ...sheet.getStyle(2, 3) }, { bold: true })
  assert.deepEqual(sheet.merges, [])
  wb.setInput(sheet, 2, 0, '10')
  assert.equal(sheet.getValue(2, 3), 6)
})

test('a shorter or narrower result leaves nothing of an earlier one, and what else stands there alone', () => {
  const { sheet } = sheetWith([[]])
  const data = (count: number, groups = 1): tools.InputData =>
    Array.from({ length: count + 1 }, (_, r) =>
      Array.from({ length: groups }, (__, c) => (r === 0 ? `Group ${c + 1}` : (r * (7 + c)) % 11)),
    )
  const shown = (): number => sheet.iterValues({ r1: 0, c1: 0, r2: 99, c2: 9 }).length
  const rank = (count: number, row = 0): void =>
    tools.writeOut(sheet, row, 0, tools.rankPercentile(data(count), { labels: true }), false)
  const correlate = (groups: number): void =>
    tools.writeOut(sheet, 20, 0, tools.correlation(data(9, groups), { labels: true }), false)
  rank(8)
  rank(4, 9)
  sheet.wb.setValue(sheet, 14, 0, 'My note')
  rank(5)
  rank(4, 9)
  assert.equal(shown(), 6 * 4 + 5 * 4 + 1)
  rank(8)
  assert.equal(shown(), 9 * 4 + 5 * 4 + 1)
  const before = shown()
  correlate(4)
  correlate(3)
  assert.equal(shown() - before, 3 + 3 + 6)
  const analyse = (groups: number): number => {
    tools.writeOut(sheet, 40, 0, tools.anovaSingle(data(9, groups), { labels: true }), false)
    return sheet.iterValues({ r1: 40, c1: 0, r2: 99, c2: 9 }).length
  }
  assert.deepEqual([analyse(3), analyse(6) > analyse(3), analyse(3)], [44, true, 44])
})

test('a result that is renewed leaves another one right beside it alone', () => {
  const data = (name: string): tools.InputData => [[name], [3], [5], [9]]
  const results: { [tool: string]: (name: string) => tools.Out } = {
    descriptive: name => tools.descriptive(data(name), { labels: true }),
    rank: name => tools.rankPercentile(data(name), { labels: true }),
    correlation: name => tools.correlation([[name, 'Cost'], ...[3, 5, 9].map((x, i) => [x, i])], { labels: true }),
  }
  for (const [tool, run] of Object.entries(results)) {
    const { sheet } = sheetWith([[]])
    const first = run('May')
    tools.writeOut(sheet, 0, 0, first, false)
    tools.writeOut(sheet, 0, first.w, run('June'), false)
    const count = (): number => sheet.iterValues({ r1: 0, c1: 0, r2: 99, c2: 19 }).length
    const before = count()
    tools.writeOut(sheet, 0, 0, first, false)
    assert.equal(count(), before, tool)
  }
})

test('charts of a regression find their data, unless these stand in another workbook', () => {
  const { wb, sheet, range } = sheetWith([
    [1, 2],
    [2, 3],
    [4, 5],
    [5, 9],
  ])
  const x = { ...range, c2: 0 }
  const y = { ...range, c1: 1 }
  const read = (part: typeof range) => tools.readRange(part, null)
  const out = tools.regression(read(y), read(x), { lineFitPlots: true, normalPlot: true })
  const sources = { regression: { x, y, skip: 0 } }
  const result = wb.addSheet()
  tools.addCharts(result, 0, 0, out, sources)
  const [fit] = result.charts
  assert.deepEqual(fit?.series[0]?.val, { s: sheet.uid, r1: 0, c1: 1, r2: 3, c2: 1 })
  assert.equal(fit?.series[1]?.val?.s, undefined)
  const other = new Workbook().sheets[0]!
  tools.addCharts(other, 0, 0, out, sources)
  assert.deepEqual(
    other.charts.map(({ title }) => title),
    ['Normal Probability Plot'],
  )
})
