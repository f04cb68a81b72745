import assert from 'node:assert/strict'
import { test } from 'node:test'
import { addr } from '../../../engine/core/index.ts'
import { readChart, sliceColor } from '../../../engine/drawing/chart/index.ts'
import type { Chart, ChartType } from '../../../engine/drawing/records.ts'
import { moveBlock } from '../../../engine/edit/blocks/move.ts'
import { changeColor, resizeSource, switchTotal, totalsOf } from '../../../engine/edit/charts/index.ts'
import type { Rect } from '../../../engine/types.ts'
import type { App } from '../../app.ts'
import { messagesOf } from '../../testing/headless.ts'
import { appWithRows, rect } from '../../testing/sheet-fixture.ts'
import type { ClipItem } from '../clipboard/history.ts'
import { blocksIn, sourceText } from './source-text.ts'
import { newAxisTitles } from './titles.ts'

const salesApp = (): App => appWithRows('Month|North|South', 'Jan|10|20', 'Feb|30|5', 'Mar|15|15')

/** Without a page there is no picture for the clipboard. */
function withoutPictures(app: App): App {
  app.renderChartImage = () => ''
  app.offerPicture = async () => {}
  return app
}
const only = ({ sheet }: App): Chart => {
  assert.equal(sheet.charts.length, 1)
  return sheet.charts[0]!
}
const valuesOf = ({ series }: Chart): unknown[] => series.map(({ val }) => [val!.r1, val!.c1, val!.r2, val!.c2])

test('a chart is made of the selected cells, or of those around a single one', () => {
  const cases: [ranges: string[], values: unknown[]][] = [
    [
      ['B2'],
      [
        [1, 1, 3, 1],
        [1, 2, 3, 2],
      ],
    ],
    [['A1:B4'], [[1, 1, 3, 1]]],
    [['A:B'], [[1, 1, 3, 1]]],
    [['A1:A4', 'C1:C4'], [[1, 2, 3, 2]]],
    [['A1:C1', 'A3:C3'], [[2, 1, 2, 2]]],
  ]
  for (const [ranges, values] of cases) {
    const app = salesApp()
    app.selectCell(1, 1)
    app.sel.ranges = ranges.map(range => (range === 'A:B' ? { r1: 0, c1: 0, r2: 1_048_575, c2: 1 } : rect(range)))
    app.insertChart('column', 'clustered')
    const chart = only(app)
    assert.deepEqual(valuesOf(chart), values, ranges.join())
    assert.deepEqual(
      [chart.series[0]!.cat!.c1, chart.series[0]!.cat!.c2],
      ranges.length > 1 && ranges[0] === 'A1:C1' ? [1, 2] : [0, 0],
    )
    assert.equal(app.selChart, chart.id)
  }
})

test('a chart of all records that a filter shows has the others, too, once it is cleared', () => {
  const cases: [range: string, last: string][] = [
    ['A1:B4', 'B6'],
    ['A1:B2', 'B2'],
    ['A4:B4', 'B6'],
  ]
  for (const [range, last] of cases) {
    const app = appWithRows('Home|Price', 'a|1', 'b|8', 'c|2', 'd|9', 'e|7', 'Total|27')
    app.toggleFilter()
    app.setFilterCriteria(0, { values: ['a', 'c'] })
    app.setSelection(rect(range))
    app.insertChart('column')
    const { r2, c2 } = only(app).series.at(-1)!.val!
    assert.equal(addr(r2, c2), last, range)
  }
})

test('a recommended chart suits all selected cells, and covers no sparklines', () => {
  const app = salesApp()
  app.insertSparkline('line', 'B2:C4', 'D2:D4')
  app.sel.ranges = ['A1:A4', 'C1:C4'].map(rect)
  app.insertChart('recommended')
  assert.deepEqual(valuesOf(only(app)), [[1, 2, 3, 2]])
  const { r, c } = only(app).anchor
  assert.ok(r > 3 || c > 3)
})

test('without numbers the user is told what to select', () => {
  const app = appWithRows('only|words')
  app.insertChart('pie')
  assert.match(messagesOf(app).at(-1)!, /^Select the numbers you want to chart first/)
  assert.equal(app.sheet.charts.length, 0)
})

test('a table is charted without its total row', () => {
  const app = appWithRows('Name|Value', 'a|1', 'b|2', 'Total|3')
  const table = app.wb.addTable(app.sheet, rect('A1:B4'))
  table.totals = true
  app.selectCell(1, 1)
  app.insertChart('column')
  assert.deepEqual(valuesOf(only(app)), [[1, 1, 2, 1]])
})

test('a chart of a list leaves out the totals among its records, also after a row came between these', () => {
  const app = appWithRows('Item|Sum', 'a|10', 'b|20', 'A|=SUM(B2:B3)', 'c|30', 'd|40', 'C|=SUM(B5:B6)', 'e|50')
  app.selectCell(1, 0)
  app.insertChart('pie')
  const shown = (): unknown => {
    const { categories, series, count } = readChart(only(app), app.sheet, app.wb.theme)
    const names = Array.from({ length: count }, (_, i) => categories.text(i))
    return [names.join(' '), series[0]!.values.join(' ')]
  }
  assert.deepEqual(shown(), ['a b c d e', '10 20 30 40 50'])
  app.wb.insertRows(app.sheet, 2, 1)
  app.wb.setValue(app.sheet, 2, 0, 'new')
  app.wb.setValue(app.sheet, 2, 1, 5)
  assert.deepEqual(shown(), ['a new b c d e', '10 5 20 30 40 50'])
})

test('a chart of a table grows with it, on any sheet, and undo takes that back', () => {
  const app = appWithRows('Name|Value', 'a|1', 'b|2')
  const { wb, sheet } = app
  wb.addTable(sheet, rect('A1:B3'))
  app.selectCell(1, 1)
  app.insertChart('column')
  const chart = only(app)
  const other = wb.addSheet('Other')
  const elsewhere = structuredClone({ ...chart })
  for (const { cat, val } of elsewhere.series) for (const ref of [cat, val]) if (ref) ref.s = sheet.uid
  other.charts.push(elsewhere)
  const ends = (): unknown[] => wb.sheets.map(({ charts }) => charts[0]!.series[0]!.val!.r2)
  app.selectCell(3, 0)
  app.commitEdit({ uid: sheet.uid, r: 3, c: 0 }, 'c')
  assert.deepEqual(ends(), [3, 3])
  assert.equal(only(app).range!.r2, 3)
  app.undo.undo()
  assert.deepEqual(ends(), [2, 2])
})

test('rows and columns of a chart are switched and switched back', () => {
  const app = salesApp()
  app.insertChart('column', 'clustered')
  app.switchRowCol()
  assert.equal(only(app).series.length, 3)
  app.switchRowCol()
  assert.equal(only(app).series.length, 2)
  app.undo.undo()
  app.undo.undo()
  app.undo.undo()
  assert.equal(app.sheet.charts.length, 0)
})

test('copies have ids of their own, and show the same cells from another sheet', async () => {
  const app = withoutPictures(salesApp())
  app.insertChart('column', 'clustered')
  const { id } = only(app)
  const first = app.sheet
  app.duplicateChart()
  app.copyChart()
  app.wb.addSheet('Other')
  app.activateSheet(app.wb.sheets[1]!)
  app.pasteChart()
  assert.equal(first.charts.length, 2)
  assert.equal(new Set([...first.charts, ...app.sheet.charts].map(chart => chart.id)).size, 3)
  const copy = only(app)
  assert.notEqual(copy.id, id)
  assert.deepEqual(
    first.charts.map(({ name }) => name),
    ['Chart 1', 'Chart 2'],
  )
  const values = (): number[] => Array.from(readChart(copy, app.sheet, app.wb.theme).series[0]!.values)
  assert.deepEqual(values(), [10, 30, 15])
  app.switchRowCol()
  assert.deepEqual(values(), [10, 20])
  app.lastAction?.()
  app.pasteChart()
  app.lastAction?.()
  assert.equal(new Set(app.sheet.charts.map(chart => chart.id)).size, 3)
})

test('charts and sparklines follow cells that are moved, on any sheet, and undo takes that back', async () => {
  const app = salesApp()
  const { wb, sheet } = app
  app.insertChart('column', 'clustered')
  app.insertSparkline('line', 'B2:C4', 'D2:D4')
  const other = wb.addSheet('Other')
  const elsewhere = structuredClone({ ...only(app) })
  for (const { val } of elsewhere.series) if (val) val.s = sheet.uid
  other.charts.push(elsewhere)
  const shown = (): unknown[] => [
    ...wb.sheets.map(own => Array.from(readChart(own.charts[0]!, own, wb.theme).series[0]!.values)),
    sheet.sparklines.map(({ r, c, src }) => [r, c, src.r1, src.c1]),
  ]
  const before = shown()
  await app.moveRange(rect('A1:D4'), rect('F11:I14'), false)
  const [own, , sparklines] = shown()
  assert.deepEqual(shown().slice(0, 2), before.slice(0, 2))
  assert.deepEqual(own, [10, 30, 15])
  assert.deepEqual(sparklines, [
    [11, 8, 11, 6],
    [12, 8, 12, 6],
    [13, 8, 13, 6],
  ])
  app.undo.undo()
  assert.deepEqual(shown(), before)
  app.undo.redo()
  assert.deepEqual(shown()[1], [10, 30, 15])
})

test('a chart can be moved to the edges of the sheet, not beyond', () => {
  const app = salesApp()
  app.insertChart('column', 'clustered')
  const { id, w, h } = only(app)
  const anchorAfter = (by: number): unknown => {
    app.moveChart(id, by, by, w, h, 'Move Chart')
    return only(app).anchor
  }
  assert.deepEqual(anchorAfter(1e9), { r: 1_048_575, c: 16_383, dx: 63, dy: 19 })
  assert.deepEqual(anchorAfter(-1e9), { r: 0, c: 0, dx: 0, dy: 0 })
})

test('copied charts are kept for the Clipboard pane, which can paste them on any sheet', () => {
  const app = withoutPictures(salesApp())
  const kept: ClipItem[] = []
  app.clipAdd = item => void kept.push(item)
  app.insertChart('column', 'clustered')
  app.chartAct('Chart Title', chart => {
    chart.title = 'Sales'
  })
  app.copyChart()
  const [item] = kept
  assert.ok(item?.kind === 'chart')
  assert.equal(item.label, 'Sales')
  app.wb.addSheet('Other')
  app.activateSheet(app.wb.sheets[1]!)
  app.chartClip = item.chart
  app.pasteChart()
  assert.deepEqual(Array.from(readChart(only(app), app.sheet, app.wb.theme).series[0]!.values), [10, 30, 15])
})

test('new axis titles are the headings of the data, where these say one thing for each axis', () => {
  const cases: [cells: string, type: ChartType, x: string, y: string][] = [
    ['A1:B4', 'scatter', 'A1', 'B1'],
    ['A1:B4', 'bar', 'B1', 'A1'],
    ['A1:C4', 'column', 'A1', 'Axis Title'],
    ['B2:B4', 'column', 'Axis Title', 'Axis Title'],
  ]
  for (const [cells, type, x, y] of cases) {
    const app = appWithRows('Day|North|South', '1|10|20', '2|30|5', '3|15|15')
    app.setSelection(rect(cells))
    app.insertChart(type)
    const titles = newAxisTitles(app, only(app))
    const told = [titles.x, titles.y].map(title => (typeof title === 'string' ? title : addr(title.r1, title.c1)))
    assert.deepEqual(told, [x, y], `${type} of ${cells}`)
  }
})

test('Delete takes out the selected part, and the last series takes the chart with it', () => {
  const app = salesApp()
  app.insertChart('column', 'clustered')
  only(app).series[1]!.trends = [{ kind: 'linear' }]
  only(app).series[1]!.errorBars = [{ amount: 'standardError' }]
  const steps: [part: App['chartPart'], left: (chart: Chart | undefined) => unknown, expected: unknown][] = [
    [{ kind: 'trend', series: 1, point: 0 }, chart => chart!.series[1]!.trends, undefined],
    [{ kind: 'errors', series: 1 }, chart => chart!.series[1]!.errorBars, undefined],
    [{ kind: 'valueAxis' }, chart => chart!.axes, { value: { hidden: true } }],
    [{ kind: 'title' }, chart => chart!.title, null],
    [{ kind: 'legend' }, chart => chart!.legend, 'none'],
    [{ kind: 'series', series: 0 }, chart => chart!.series.length, 1],
    [{ kind: 'series', series: 0 }, chart => chart, undefined],
  ]
  for (const [part, left, expected] of steps) {
    app.chartPart = part
    app.deleteInChart()
    assert.deepEqual(left(app.sheet.charts[0]), expected)
  }
})

test('a chart notices when something that it shows has changed, and nothing else', () => {
  const app = salesApp()
  const { wb, sheet } = app
  app.insertChart('column', 'clustered')
  const changes: [what: string, change: () => void, isSeen: boolean][] = [
    ['a value', () => wb.setValue(sheet, 1, 1, 99), true],
    ['a name', () => wb.setInput(sheet, 0, 1, 'West'), true],
    ['another cell', () => wb.setValue(sheet, 9, 9, 1), false],
    ['a cell below the series', () => wb.setValue(sheet, 5, 1, 1), false],
    [
      'a hidden row',
      () => {
        sheet.hiddenRows.add(2)
        sheet.noteChange()
      },
      true,
    ],
    ['a formula that reads another cell', () => wb.setInput(sheet, 1, 1, '=J10*2'), true],
    ['what that formula reads', () => wb.setValue(sheet, 9, 9, 7), true],
  ]
  for (const [what, change, isSeen] of changes) {
    const chart = { ...sheet.charts[0]! }
    const data = readChart(chart, sheet, wb.theme)
    data.watch()
    assert.ok(data.isCurrent(), what)
    change()
    assert.equal(data.isCurrent(), !isSeen, what)
  }
})

test('a chart shows more or fewer cells when the corner of its data is pulled', () => {
  const rangeText = ({ r1, c1, r2, c2 }: Rect): string => `${addr(r1, c1)}:${addr(r2, c2)}`
  const blocks = (chart: Chart): string[] =>
    chart.series.map(({ cat, val }) => `${cat ? rangeText(cat) : ''} ${rangeText(val!)}`)
  // Rows and columns of the new last cell; a colour that was given to a series stays.
  const cases: [cells: string, last: string, series: string[]][] = [
    ['A1:B3', 'B4', ['A2:A4 B2:B4']],
    ['A1:C4', 'C3', ['A2:A3 B2:B3', 'A2:A3 C2:C3']],
    ['A1:B4', 'C4', ['A2:A4 B2:B4', 'A2:A4 C2:C4']],
    ['A1:C2', 'C3', ['B1:C1 B2:C2', 'B1:C1 B3:C3']],
    ['A1:B2', 'B4', ['A2:A4 B2:B4']],
  ]
  for (const [cells, last, series] of cases) {
    const app = salesApp()
    app.sel.ranges = [rect(cells)]
    app.insertChart('column', 'clustered')
    app.chartAct('Color', ({ series: [first] }) => {
      first!.color = '#123456'
    })
    const { r2, c2 } = rect(last)
    app.chartAct('Chart Data Range', chart => resizeSource(chart, app.sheet, r2, c2))
    assert.deepEqual(blocks(only(app)), series, `${cells} to ${last}`)
    assert.equal(only(app).series[0]!.color, '#123456')
    assert.deepEqual([only(app).range!.r2, only(app).range!.c2], [r2, c2])
  }
})

test('Enter and a double click open the selected part of a chart, and search finds what charts can have', () => {
  const app = salesApp()
  app.insertChart('line', 'plain')
  const opened: string[] = []
  const note =
    (name: string) =>
    async (...parts: unknown[]): Promise<void> =>
      void opened.push([name, ...parts].join(' '))
  for (const name of ['formatAxis', 'formatTrend', 'formatErrorBars', 'formatChart'] as const) {
    Object.assign(app.dialogs, { [name]: note(name) })
  }
  for (const part of [
    { kind: 'valueAxis' },
    { kind: 'categoryAxis' },
    { kind: 'trend', series: 1, point: 0 },
    { kind: 'errors', series: 1 },
    { kind: 'legend' },
    null,
  ] as const) {
    app.chartPart = part
    app.openChartPart()
  }
  const expected = ['formatAxis value', 'formatAxis category', 'formatTrend 1 0', 'formatErrorBars 1', 'formatChart']
  assert.deepEqual(opened, [...expected, 'formatChart'])
  const found = ['trendline', 'error bars', 'logarithmic', 'axis title'].map(text => app.ribbon.search(text)[0]?.id)
  assert.deepEqual(found, ['chartTrendline', 'chartErrorBars', 'chartAxes', 'chartAxisTitles'])
})

test('a bar of a waterfall becomes a total by hand, and has the colour of its kind', () => {
  const app = appWithRows('Step|Value', 'Start|50', 'Sold|20', 'Half|70', 'Fees|-5', 'End|65')
  app.selectCell(1, 0)
  app.insertChart('waterfall', 'plain')
  const totals = (): number[] => totalsOf(only(app), app.sheet)
  assert.deepEqual(totals(), [4])
  app.chartAct('Set as Total', chart => switchTotal(chart, app.sheet, 2))
  assert.deepEqual(totals(), [2, 4])
  app.chartAct('Bar Color', chart => changeColor(chart, app.sheet, { kind: 'series', series: 0, point: 3 }, '#ff0000'))
  assert.equal(only(app).downColor, '#ff0000')
  // One that is hidden meanwhile stays a total.
  delete only(app).totals
  app.setSelection({ r1: 5, c1: 0, r2: 5, c2: 16_383 })
  app.hideRows()
  switchTotal(only(app), app.sheet, 2)
  assert.deepEqual(only(app).totals, [2, 4])
})

test('what is said of single points goes with their cells', () => {
  const app = appWithRows('Step|Value', 'Start|50', 'Sold|20', 'Half|70', 'Fees|-5', 'Left|65')
  app.selectCell(1, 0)
  app.insertChart('waterfall', 'plain')
  app.chartAct('Set as Total', chart => {
    chart.totals = [2, 4]
    chart.series[0]!.pointLabels = [null, null, 'Half a year']
  })
  const marked = (): unknown => [only(app).totals, only(app).series[0]!.pointLabels]
  app.selectChart(null)
  const rows = (r1: number, r2 = r1): void => app.setSelection({ r1, c1: 0, r2, c2: 16_383 })
  rows(3)
  app.insertRows()
  assert.deepEqual(marked(), [
    [3, 5],
    [null, null, null, 'Half a year'],
  ])
  rows(4)
  app.deleteRows()
  assert.deepEqual(marked(), [[4], []])
  app.undo.undo()
  app.undo.undo()
  assert.deepEqual(marked(), [
    [2, 4],
    [null, null, 'Half a year'],
  ])
  rows(1, 2)
  app.hideRows()
  assert.deepEqual(totalsOf(only(app), app.sheet), [0, 2])
  switchTotal(only(app), app.sheet, 1)
  assert.deepEqual(only(app).totals, [2, 3, 4])
})

test('points of single cells keep what is said of them when one of the cells goes elsewhere', () => {
  const app = appWithRows('Item|Sales', 'A|5', 'B|7', 'C|6')
  app.selectCell(1, 0)
  app.insertChart('pie', 'plain')
  const [series] = only(app).series
  // Files name the first one as the rectangle.
  const cells: [number, number][] = [
    [1, 1],
    [3, 1],
  ]
  series!.val = { r1: 1, c1: 1, r2: 1, c2: 1, cells }
  series!.pointLabels = ['first', 'last']
  moveBlock(app.sheet, rect('B2'), app.sheet, { r: 8, c: 5 })
  assert.deepEqual(only(app).series[0]!.pointLabels, ['first', 'last'])
})

test('a new slice has a colour of its own beside those that a file gave to the others', () => {
  const app = appWithRows('Item|Sales', 'A|5', 'B|7', 'C|6')
  app.selectCell(1, 0)
  app.insertChart('pie', 'plain')
  const colors = (): string[] => {
    const data = readChart(only(app), app.sheet, app.wb.theme)
    return [...data.series[0]!.values.keys()].map(i => sliceColor(data, i))
  }
  const before = colors()
  only(app).pointColors = before
  app.wb.insertRows(app.sheet, 2, 1)
  app.wb.setInput(app.sheet, 2, 1, '4')
  const [first, added, ...others] = colors()
  assert.deepEqual([first, ...others], before)
  assert.ok(!before.includes(added!))
})

test('the ranges that a chart names can be used again', () => {
  const cases: [ranges: string[], text: string][] = [
    [['A1:A4', 'C1:C4'], 'A1:A4,C1:C4'],
    [['A1:C1', 'A3:C4'], 'A3:C4,A1:C1'],
  ]
  for (const [ranges, text] of cases) {
    const app = salesApp()
    app.sel.ranges = ranges.map(rect)
    app.insertChart('column', 'clustered')
    assert.equal(sourceText(app, only(app)), text)
  }
})

test('the data of a chart are named as one range or several', () => {
  const app = appWithRows('t1|A||t2|B', '0|5||1|7', '2|6||4|8', '4|7||5|9', '5|8||')
  app.sel.ranges = ['A1:B5', 'D1:E4'].map(rect)
  app.insertChart('scatter', 'plain')
  assert.equal(sourceText(app, only(app)), 'A1:B5,D1:E4')
  assert.deepEqual(blocksIn(app, '$A$1:$B$5, D1:E4')?.blocks, ['A1:B5', 'D1:E4'].map(rect))
  for (const text of ['A1:B5,', 'A1:B5,nonsense('])
    assert.equal(blocksIn(app, text)?.blocks.length ?? 0, text.endsWith('(') ? 0 : 1)
})
