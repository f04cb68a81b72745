import assert from 'node:assert/strict'
import { test } from 'node:test'
import { addr, overlaps } from '../../../engine/core/index.ts'
import { leftOutOf, type Pivot } from '../../../engine/data/pivot/index.ts'
import { readChart, sliceColor, titleOf } from '../../../engine/drawing/chart/index.ts'
import { anchorAt, chartAbs } from '../../../engine/drawing/pixel-places.ts'
import { StandingAlone } from '../../../engine/edit/blocks/standing-alone.ts'
import { readXlsx, writeXlsx } from '../../../engine/files/package/index.ts'
import { formatValue } from '../../../engine/format/index.ts'
import { deserialize } from '../../../engine/workbook/record.ts'
import type { App } from '../../app.ts'
import { headlessApp, keptNotices, messagesOf } from '../../testing/headless.ts'
import { appWithRows } from '../../testing/sheet-fixture.ts'
import { type MenuItem, type MenuItems, notices } from '../../widgets/index.ts'
import { offered } from '../../window/menus.ts'
import { cellsOf } from '../../window/undo/index.ts'
import { tellLeftOut } from '../notices/index.ts'

const SALES = [
  ['Region', 'Product', 'Sales'],
  ['East', 'Tea', 10],
  ['West', 'Milk', 20],
  ['West', 'Tea', 5],
]

/** An app with sales in A1:C4 and a pivot table of them on a new sheet. */
function withPivot(): { app: App; pivot: Pivot } {
  const app = headlessApp()
  for (const [r, row] of SALES.entries()) for (const [c, v] of row.entries()) app.wb.setValue(app.sheet, r, c, v)
  const src = app.parsePivotSource('$A$1:$C$4')!
  const pivot = app.createPivot(src, null, { fields: { rows: ['Region'], vals: [{ f: 'Sales' }] } })!
  return { app, pivot }
}
const column = (app: App, c: number): unknown[] => [2, 3, 4, 5].map(r => app.sheet.getValue(r, c))

test('a new pivot table comes to a sheet of its own, and one step takes it back', () => {
  const { app } = withPivot()
  assert.deepEqual([app.wb.sheets.indexOf(app.sheet), app.sel.active], [0, { r: 2, c: 0 }])
  assert.deepEqual(column(app, 1), ['Sum of Sales', 10, 25, 35])
  assert.equal(app.pivotHere()?.name, 'PivotTable1')
  app.undo.undo()
  assert.equal(app.wb.sheets.length, 1)
  // So does one with its chart.
  app.createPivot(app.parsePivotSource('$A$1:$C$4')!, null, { fields: { rows: ['Region'] }, chart: {} })
  assert.equal(app.sheet.charts.length, 1)
  app.undo.undo()
  assert.equal(app.wb.sheets.length, 1)
})

test('the chart of a new report stands beside it, also where the window has yet to go there', () => {
  for (const place of [
    { r: 2, c: 25 },
    { r: 80, c: 0 },
  ]) {
    const { app, pivot } = withPivot()
    app.activateSheet(app.wb.sheets[1]!)
    app.grid.scrollIntoView = (top, left) => void (app.sheet.view = { top, left })
    const fields = { rows: ['Region'], vals: [{ f: 'Sales' }] }
    const first = app.undo.undos.at(-1)
    app.createPivot(pivot.src, { ...place, sheet: app.sheet }, { fields, chart: {} })
    const { r, c } = app.sheet.charts[0]!.anchor
    assert.ok(r >= place.r && r < place.r + 15 && c >= place.c && c < place.c + 15, `${r}, ${c}`)
    // One step takes back both, and what prepared them.
    app.undo.join(first)
    app.undo.undo()
    assert.equal(app.undo.undos.length, 0)
  }
})

test('changes and refreshes are steps; a record from before an undo still names its pivot table', () => {
  const { app, pivot } = withPivot()
  app.updatePivot(pivot, 'Filter', changed => {
    changed.hidden = { Region: ['East'] }
  })
  assert.deepEqual(column(app, 1), ['Sum of Sales', 25, 25, null])
  app.undo.undo()
  assert.deepEqual(column(app, 1), ['Sum of Sales', 10, 25, 35])
  app.wb.setValue(app.wb.sheets[1]!, 1, 2, 100)
  assert.deepEqual(column(app, 1), ['Sum of Sales', 10, 25, 35])
  app.refreshPivot(pivot)
  assert.deepEqual(column(app, 1), ['Sum of Sales', 100, 25, 125])
  app.clearPivot()
  assert.equal(app.sheet.getValue(4, 0), 'To build a report, choose fields from the PivotTable Fields list')
  app.deletePivot()
  assert.deepEqual([app.sheet.pivots.length, app.sheet.cells.size], [0, 0])
})

test('data in the way is replaced only after a question, and anything else stays', async () => {
  const { app, pivot } = withPivot()
  const asked: string[] = []
  let answer = false
  app.dialogs.confirm = async text => {
    asked.push(text)
    return answer
  }
  const add = (field: string): void => app.updatePivot(pivot, 'Add Field', changed => changed.cols.push(field))
  const settled = (): Promise<void> => new Promise(resolve => setImmediate(resolve))
  app.wb.setValue(app.sheet, 4, 3, 'note')
  add('Product')
  await settled()
  assert.deepEqual([asked.length, app.sheet.getValue(4, 3), pivot.cols], [1, 'note', []])
  answer = true
  add('Product')
  await settled()
  assert.deepEqual([app.sheet.getValue(4, 3), app.pivotHere()?.cols], [10, ['Product']])
  app.undo.undo()
  assert.equal(app.sheet.getValue(4, 3), 'note')

  app.sheet.merges.push({ r1: 4, c1: 3, r2: 4, c2: 4 })
  add('Product')
  app.wb.setValue(app.wb.sheets[1]!, 3, 0, 'North')
  assert.equal(app.refreshAllPivots(), true)
  assert.match(messagesOf(app).join(), /^The PivotTable "PivotTable1" has no room .* merged cells\.$/)
  assert.deepEqual([asked.length, column(app, 0).at(-1)], [2, 'West'])
})

test('the value cell of a report filter is found', () => {
  const { app, pivot } = withPivot()
  app.updatePivot(pivot, 'Add Field', changed => changed.filters.push('Gone', 'Product'))
  assert.deepEqual(
    [app.pivotFilterCell(2, 1)?.f, app.pivotFilterCell(2, 0), app.pivotFilterCell(3, 1)],
    ['Product', null, null],
  )
})

test('on its cells: records behind a number, folded items, other captions, another order', () => {
  const { app, pivot } = withPivot()
  app.updatePivot(pivot, 'Add Field', changed => changed.rows.push('Product'))
  const labels = (): unknown[] => [2, 3, 4, 5, 6, 7, 8].map(r => app.sheet.getValue(r, 0)).filter(v => v !== null)
  assert.deepEqual(labels(), ['Row Labels', 'East', 'Tea', 'West', 'Milk', 'Tea', 'Grand Total'])
  assert.equal(app.pivotDrill(5, 0), true)
  assert.deepEqual(labels(), ['Row Labels', 'East', 'Tea', 'West', 'Grand Total'])
  app.pivotDrill(5, 0)

  const { uid } = app.sheet
  assert.equal(app.commitEdit({ uid, r: 2, c: 0 }, 'Where'), true)
  assert.equal(app.commitEdit({ uid, r: 8, c: 0 }, 'All'), true)
  assert.equal(app.commitEdit({ uid, r: 5, c: 0 }, 'Elsewhere'), false)
  app.selectCell(5, 1)
  app.sortQuick(-1)
  assert.deepEqual(labels(), ['Where', 'West', 'Milk', 'Tea', 'East', 'Tea', 'All'])
  app.updatePivot(pivot, 'Move Field', changed => changed.vals.unshift({ f: 'Sales', fn: 'min' }))
  assert.deepEqual(app.pivotHere()?.sort, { Region: { v: 1, desc: true } })

  app.pivotDrill(3, 2)
  const { sheet } = app
  assert.deepEqual([sheet.tables[0]?.r2, sheet.getValue(1, 1), sheet.getValue(2, 2)], [2, 'Milk', 5])
})

test('a chart follows the innermost rows of its pivot table, and goes with it', () => {
  const { app, pivot } = withPivot()
  app.updatePivot(pivot, 'Add Field', changed => changed.rows.push('Product'))
  app.insertPivotChart()
  const [chart] = app.sheet.charts
  const places = (): unknown => chart?.series.map(({ val }) => val?.cells?.map(([r, c]) => `${r},${c}`).join(' '))
  assert.deepEqual(places(), ['4,1 6,1 7,1'])
  const names = (): string[] => {
    const { count, levels, text } = readChart(chart!, app.sheet, app.wb.theme).categories
    return Array.from({ length: count }, (_, i) =>
      Array.from({ length: levels }, (_, level) => text(i, level)).join(' '),
    )
  }
  for (const layout of ['tabular', 'compact'] as const) {
    app.updatePivot(pivot, 'Layout', changed => Object.assign(changed, { layout }))
    assert.deepEqual(names(), ['East Tea', 'West Milk', 'West Tea'], layout)
  }
  app.updatePivot(pivot, 'Remove Field', changed => void changed.rows.pop())
  assert.deepEqual(places(), ['3,1 4,1'])
  app.insertChart('pie', 'plain')
  assert.deepEqual([app.sheet.charts[1]?.type, places()], ['pie', ['3,1 4,1']])
  app.deletePivot()
  assert.equal(app.sheet.charts.length, 0)
})

test('a chart names its series in its title or legend; titles and legends that were chosen or deleted stay', () => {
  const { app, pivot } = withPivot()
  app.insertPivotChart()
  const says = (): unknown[] => {
    const [chart] = app.sheet.charts
    return [titleOf(readChart(chart!, app.sheet, app.wb.theme)), chart!.legend]
  }
  const show = (cols: string[], hidden: string[] = []): unknown[] => {
    app.updatePivot(pivot, 'Filter', changed => Object.assign(changed, { cols, hidden: { Product: hidden } }))
    return says()
  }
  assert.deepEqual(says(), ['Sum of Sales', 'none'])
  assert.deepEqual(show(['Product']), ['Sum of Sales', 'right'])
  assert.deepEqual(show(['Product'], ['Milk']), ['Sum of Sales', 'right'])
  app.chartAct('Chart Title', chart => void (chart.title = 'Sum of sales by product, 2026'))
  assert.deepEqual(show(['Product'], ['Tea']), ['Sum of sales by product, 2026', 'right'])
  app.chartAct('Chart Title', chart => void (chart.title = null))
  assert.deepEqual(show([]), [null, 'none'])
  assert.deepEqual(show(['Product']), [null, 'right'])
  app.chartAct('Legend', chart => void (chart.legend = 'none'))
  show(['Product'], ['Tea'])
  assert.deepEqual(show(['Product']), [null, 'none'])
  app.selectChart(null)
  app.selectCell(3, 0)
  app.insertChart('pie', 'plain')
  assert.equal(app.sheet.charts[1]?.legend, 'right')
})

test('a chart of an Excel workbook gets a legend, too, when its pivot table gets columns', async () => {
  const { app } = withPivot()
  app.insertPivotChart()
  const again = headlessApp()
  await again.loadWorkbook(await readXlsx(await writeXlsx(app.wb)))
  const sheet = again.wb.sheets.find(({ pivots }) => pivots.length > 0)!
  again.activateSheet(sheet)
  const [pivot] = sheet.pivots
  const legendWith = (cols: string[]): unknown => {
    again.updatePivot(pivot!, 'Move Field', changed => void (changed.cols = cols))
    return sheet.charts[0]!.legend
  }
  assert.deepEqual([[], ['Product'], []].map(legendWith), ['none', 'right', 'none'])
})

test('what a filter hid comes back to a chart of an Excel workbook in a colour that nothing else there has', async () => {
  for (const type of ['column', 'pie'] as const) {
    const { app, pivot } = withPivot()
    app.wb.setValue(app.wb.getSheet('Sheet1')!, 3, 1, 'Honey')
    const shows = type === 'pie' ? { rows: ['Product'] } : { rows: ['Region'], cols: ['Product'] }
    app.updatePivot(pivot, 'Fields', changed => Object.assign(changed, shows))
    app.addPivotChart(pivot, type)
    app.updatePivot(pivot, 'Filter', changed => void (changed.hidden = { Product: ['Honey'] }))
    const again = headlessApp()
    await again.loadWorkbook(await readXlsx(await writeXlsx(app.wb)))
    const sheet = again.wb.sheets.find(({ pivots }) => pivots.length > 0)!
    again.activateSheet(sheet)
    again.updatePivot(sheet.pivots[0]!, 'Clear Filter', changed => void (changed.hidden = {}))
    const data = readChart(sheet.charts[0]!, sheet, again.wb.theme)
    const colors = type === 'pie' ? [0, 1, 2].map(i => sliceColor(data, i)) : data.series.map(({ color }) => color)
    assert.equal(new Set(colors.map(color => color.toLowerCase())).size, 3, `${type}: ${colors}`)
  }
})

test('a series of a PivotChart is taken out of its pivot table, not out of the chart', () => {
  const { app, pivot } = withPivot()
  app.updatePivot(pivot, 'Move Field', changed => void (changed.cols = ['Product']))
  app.insertPivotChart()
  app.chartPart = { kind: 'series', series: 1 }
  app.deleteInChart()
  assert.deepEqual([app.sheet.charts.length, app.sheet.charts[0]?.series.length], [1, 2])
})

test('a PivotChart that is copied to another workbook still says what its numbers are', () => {
  const { app, pivot } = withPivot()
  app.updatePivot(pivot, 'Move Field', changed => void (changed.cols = ['Product']))
  app.insertPivotChart()
  const { title } = new StandingAlone(app.sheet, null, []).chart(app.sheet.charts[0]!)
  assert.equal(title, 'Sum of Sales')
})

test('a new chart of a pivot table covers no filled cells, and the window goes to it', () => {
  const { app, pivot } = withPivot()
  const seen: string[] = []
  app.grid.scrollIntoView = (r, c) => void seen.push(addr(r, c))
  app.createPivot(pivot.src, { r: 2, c: 14 }, { fields: { rows: ['Product'], vals: [{ f: 'Sales' }] } })
  assert.deepEqual(seen.slice(-2), ['P6', 'O3'])
  app.createPivot(pivot.src, { r: 2, c: 4 }, { fields: { rows: ['Product'], vals: [{ f: 'Sales' }] } })
  app.selectCell(2, 0)
  app.insertPivotChart()
  const [chart] = app.sheet.charts
  const { x, y, w, h } = chartAbs(app.sheet, chart!)
  const end = anchorAt(app.sheet, x + w, y + h)
  const covered = { r1: chart!.anchor.r, c1: chart!.anchor.c, r2: end.r, c2: end.c }
  assert.ok(app.sheet.pivots.every(({ out }) => out && !overlaps(out, covered)))
  assert.equal(seen.at(-1), addr(covered.r1, covered.c1))
  // It makes room for a report that grows.
  const report = app.createPivot(pivot.src, null, { chart: {} })!
  const place = (): number => app.sheet.charts[0]!.anchor.c
  app.updatePivot(report, 'Add Field', changed => void (changed.vals = [{ f: 'Sales' }]))
  const before = place()
  app.updatePivot(report, 'Add Field', changed => {
    Object.assign(changed, { rows: ['Region'], cols: ['Product', 'Sales'] })
  })
  assert.ok(place() > app.sheet.pivots[0]!.out!.c2)
  app.undo.undo()
  assert.equal(place(), before)
})

test('a chart on another sheet follows as well and keeps its colours; undo takes both back', () => {
  const { app, pivot } = withPivot()
  app.insertPivotChart()
  const [home, source] = app.wb.sheets
  source!.charts.push(...home!.charts.splice(0))
  const shown = (): unknown => app.wb.sheets[1]!.charts[0]!.series.map(({ val, color }) => [val?.s, val?.r2, color])
  Object.assign(source!.charts[0]!.series[0]!, { color: '#ff0000' })
  app.refreshPivot()
  assert.deepEqual(shown(), [[home!.uid, 4, '#ff0000']])
  app.updatePivot(pivot, 'Filter', changed => {
    changed.hidden = { Region: ['West'] }
  })
  assert.deepEqual(shown(), [[home!.uid, 3, '#ff0000']])
  app.undo.undo()
  assert.deepEqual(shown(), [[home!.uid, 4, '#ff0000']])
})

test('a pivot table gets another name, if no other one has it', () => {
  const { app, pivot } = withPivot()
  const other = app.createPivot(pivot.src)!
  assert.deepEqual(
    [app.renamePivotUI('pivottable1'), app.renamePivotUI('pivottable2'), app.renamePivotUI(' ')],
    [false, true, true],
  )
  assert.deepEqual(
    [app.findPivot(other.id)?.pv.name, messagesOf(app)],
    ['pivottable2', ['A PivotTable with that name already exists.']],
  )
})

test('the menu of its cells folds, hides and sums up', () => {
  const { app, pivot } = withPivot()
  app.updatePivot(pivot, 'Add Field', changed => changed.rows.push('Product'))
  const entry = (r: number, c: number, ...path: string[]): MenuItem => {
    app.selectCell(r, c)
    let items: MenuItems = offered(app, [app.pivotEntry()])
    let found: MenuItem | undefined
    for (const label of ['PivotTable', ...path]) {
      found = items.find(item => item && item.label === label) || undefined
      const { sub } = found!
      items = typeof sub === 'function' ? sub() : (sub ?? [])
    }
    return found!
  }
  const choose = (...of: Parameters<typeof entry>): void => void entry(...of).run!()
  choose(3, 0, 'Collapse Entire Field')
  assert.deepEqual(column(app, 0), ['Row Labels', 'East', 'West', 'Grand Total'])
  choose(4, 0, 'Expand')
  choose(3, 0, 'Hide Selected Items')
  assert.deepEqual(column(app, 0), ['Row Labels', 'West', 'Milk', 'Tea'])
  assert.equal(entry(3, 0, 'Keep Only Selected Items').disabled, true)
  choose(5, 1, 'Summarize Values By', 'Count')
  assert.deepEqual(column(app, 1), ['Count of Sales', 2, 1, 1])
  // Thousands are no format for shares.
  app.updatePivot(pivot, 'Format', changed => void (changed.vals[0]!.fmt = '#,##0.0,"k"'))
  choose(5, 1, 'Show Values As', '% of Grand Total')
  assert.equal(app.sheet.getStyle(5, 1).numFmt, '0.00%')
  choose(3, 0, 'Clear Filter From "Region"')
  choose(5, 0, 'Remove "Product"')
  assert.deepEqual(column(app, 0), ['Row Labels', 'East', 'West', 'Grand Total'])
  app.selectCell(30, 0)
  assert.equal(app.pivotEntry(), null)
})

test('the heading of a value field names it, sorts by it and has its settings', () => {
  const { app, pivot } = withPivot()
  app.updatePivot(pivot, 'Add Field', changed => changed.vals.push({ f: 'Sales', fn: 'min' }))
  const { uid } = app.sheet
  assert.equal(app.commitEdit({ uid, r: 2, c: 2 }, 'Least'), true)
  app.selectCell(2, 2)
  app.sortQuick(-1)
  assert.deepEqual(
    [column(app, 0), column(app, 2)],
    [
      ['Row Labels', 'East', 'West', 'Grand Total'],
      ['Least', 10, 5, 5],
    ],
  )
  const asked: number[] = []
  app.valueFieldSettings = async (_, at) => void asked.push(at)
  app.ribbon.exec('pvSettings')
  app.selectCell(2, 0)
  app.sortQuick(-1)
  app.ribbon.exec('pvSettings')
  assert.deepEqual(
    [column(app, 0), asked],
    [
      ['Row Labels', 'West', 'East', 'Grand Total'],
      [1, 0],
    ],
  )
  app.commitEdit({ uid, r: 2, c: 2 }, '')
  assert.equal(app.sheet.getValue(2, 2), 'Min of Sales')
})

test('items stand in an order of the user: typed over each other, or listed', () => {
  const app = appWithRows('Answer|Count', 'bad|4', 'good|3', 'very bad|2', 'very good|1')
  const fields = { rows: ['Answer'], vals: [{ f: 'Count' }], sort: { Answer: { v: 0 } } }
  app.createPivot(app.parsePivotSource('$A$1:$B$5')!, null, { fields })
  const { uid } = app.sheet
  const answers = (): string => [3, 4, 5, 6].map(r => app.sheet.getValue(r, 0)).join()
  assert.equal(answers(), 'very good,very bad,good,bad')
  assert.equal(app.commitEdit({ uid, r: 3, c: 0 }, 'Very bad'), true)
  assert.equal(app.commitEdit({ uid, r: 4, c: 0 }, 'bad'), true)
  assert.equal(answers(), 'very bad,bad,very good,good')
  const asked: string[] = []
  app.pivotItemOrder = async (_, field) => void asked.push(field)
  app.selectCell(4, 0)
  void app.dialogs.sort()
  assert.deepEqual(asked, ['Answer'])
})

test('the active cell stays in a pivot table that gets smaller', () => {
  const { app, pivot } = withPivot()
  app.selectCell(5, 1)
  app.updatePivot(pivot, 'Remove Field', changed => void (changed.rows = []))
  assert.deepEqual([app.sel.active, app.pivotHere()?.id], [{ r: 3, c: 0 }, pivot.id])
  app.selectCell(30, 0)
  app.updatePivot(pivot, 'Add Field', changed => void (changed.rows = ['Region']))
  assert.deepEqual(app.sel.active, { r: 30, c: 0 })
})

test('a number format of its values stays after a refresh', () => {
  const { app, pivot } = withPivot()
  const formats = (): unknown[] => [3, 5].map(r => app.sheet.getStyle(r, 1).numFmt)
  app.selectCell(3, 1)
  app.applyNumFmt('0.0')
  app.refreshPivot()
  assert.deepEqual(formats(), ['0.0', '0.0'])
  app.undo.undo()
  app.undo.undo()
  assert.deepEqual(formats(), [undefined, undefined])
  // Whole columns are as good, as long as nothing else stands in them.
  app.sel.ranges = [{ r1: 0, c1: 1, r2: 1_048_575, c2: 1 }]
  app.applyNumFmt('0.0')
  app.refreshPivot(pivot)
  assert.deepEqual(formats(), ['0.0', '0.0'])
  app.wb.setValue(app.sheet, 9, 1, 5)
  app.applyNumFmt('0%')
  assert.deepEqual([app.sheet.getStyle(9, 1).numFmt, app.pivotAt(3, 1)?.vals[0]?.fmt], ['0%', '0.0'])
})

test('filtering at its cells filters its items, not rows of the sheet', () => {
  const { app } = withPivot()
  app.selectCell(4, 0)
  app.filterBySelected()
  assert.deepEqual([app.sheet.filter, column(app, 0)], [null, ['Row Labels', 'West', 'Grand Total', null]])
  const asked: string[] = []
  app.pivotItemFilter = async (_, field) => void asked.push(field)
  app.toggleFilter()
  assert.deepEqual([app.sheet.filter, asked], [null, ['Region']])
  app.selectCell(3, 1)
  app.filterBySelected()
  assert.match(messagesOf(app).join(), /can't change this part/)
})

test('what a pivot table leaves out of its data after a change is told', () => {
  const { app, pivot } = withPivot()
  const leftOut = (): string[] => leftOutOf(app.wb, app.allPivots())
  const data = app.wb.sheets[1]!
  const write = (r: number, row: (string | number)[]): void => {
    for (const [c, v] of row.entries()) app.wb.setValue(data, r, c, v)
  }
  write(4, ['A remark'])
  assert.deepEqual(leftOut(), [])
  write(4, ['East', 'Tea', 1])
  write(5, ['Total', '', 36])
  write(0, ['Area'])
  app.createPivot(pivot.src)
  assert.deepEqual(leftOut(), [
    "PivotTable2, PivotTable1: 1 row below the data isn't counted. Take in all rows with Change Data Source.",
    'PivotTable1: the data has no column "Region" any more.',
  ])
})

test('who comes to a pivot table with older figures is told once and can refresh it', t => {
  const app = appWithRows('Who|Sum', 'Tom|1', 'Eva|2', '|')
  const data = app.sheet
  const notice = { remove: t.mock.fn() }
  const show = t.mock.method(notices, 'show', () => notice)
  const said = (): string[] => show.mock.calls.map(({ arguments: [text] }) => (text as string).split(':')[0]!)
  const pivot = app.createPivot(app.parsePivotSource('$A$1:$B$3')!, null, {
    fields: { rows: ['Who'], vals: [{ f: 'Sum' }] },
  })!
  const report = app.sheet
  const visit = (): void => {
    app.activateSheet(data)
    app.activateSheet(report)
  }
  const total = (): unknown => report.getValue(pivot.anchor.r + 3, pivot.anchor.c + 1)
  const change = (r: number, c: number, text: string): unknown =>
    app.act('Typing', cellsOf(data, [{ r1: r, c1: c, r2: r, c2: c }]), () => app.wb.setInput(data, r, c, text))
  visit()
  // What the pivot table doesn't read leaves it as it is.
  change(3, 3, 'x')
  visit()
  assert.deepEqual(said(), [])
  change(1, 1, '10')
  visit()
  visit()
  assert.deepEqual(said(), ['PivotTable1 shows older figures'])
  assert.equal(total(), 3)
  const [, , action] = show.mock.calls[0]!.arguments as unknown as [string, number, { run: () => void }]
  action.run()
  assert.equal(total(), 12)
  visit()
  assert.equal(said().length, 1)
  // A refresh in another way no longer tells it.
  change(1, 1, '20')
  visit()
  assert.equal(notice.remove.mock.callCount(), 1)
  app.refreshPivot(pivot)
  assert.equal(notice.remove.mock.callCount(), 2)
  // Other fields show the data as it is now, too.
  change(1, 1, '30')
  visit()
  app.updatePivot(pivot, 'Fields', next => void next.rows.pop())
  assert.equal(notice.remove.mock.callCount(), 3)
  // So is who comes to a chart of it on another sheet.
  app.insertSheet()
  const dashboard = app.sheet
  app.activateSheet(report)
  app.addPivotChart(pivot)
  dashboard.charts.push(...report.charts.splice(0))
  const before = said().length
  change(1, 1, '40')
  app.activateSheet(data)
  app.activateSheet(dashboard)
  assert.equal(said().length, before + 1)
})

test('who takes records in beside the pivot table that lacks them is told to refresh it', t => {
  const app = appWithRows('Who|Sum', 'Tom|1', 'Eva|2', 'Ida|')
  const data = app.sheet
  const pivot = app.createPivot(app.parsePivotSource('$A$1:$B$3')!, null, {
    fields: { rows: ['Who'], vals: [{ f: 'Sum' }] },
  })!
  const remove = t.mock.fn()
  const show = t.mock.method(notices, 'show', () => ({ remove }))
  const last = () => show.mock.calls.at(-1)!.arguments as unknown as [text: string, ms: number, { run: () => void }]
  const record = { r1: 3, c1: 0, r2: 3, c2: 1 }
  app.act('Typing', cellsOf(data, [record]), () => app.wb.setInput(data, 3, 1, '4'))
  tellLeftOut(app, data, record)
  const [text, , include] = last()
  assert.match(text, /^The charts and PivotTables of this list don't include row 4/)
  app.refreshPivot(pivot)
  assert.match(last()[0], /1 row below the data isn't counted/)
  // Nothing but the range that is read changes then.
  const report = app.sheet
  app.activateSheet(data)
  app.activateSheet(report)
  include.run()
  assert.match(last()[0], /shows older figures/)
  const told = show.mock.callCount()
  const removed = remove.mock.callCount()
  app.refreshPivot(pivot)
  // Both what was left out and the older figures are no longer true.
  assert.deepEqual([show.mock.callCount() - told, remove.mock.callCount() - removed], [0, 2])
})

test('who comes to a pivot table hears, too, that its data was changed before the workbook was saved', async t => {
  const { app } = withPivot()
  const show = t.mock.method(notices, 'show', () => null)
  const said = (): unknown[] => show.mock.calls.map(({ arguments: [text] }) => text)
  const visit = async (): Promise<void> => {
    await app.loadWorkbook(deserialize(structuredClone(app.wb.serialize())))
    const [report, data] = app.wb.sheets
    for (const sheet of [data!, report!, data!, report!]) app.activateSheet(sheet)
  }
  await visit()
  assert.deepEqual(said(), [])
  app.wb.setValue(app.wb.sheets[1]!, 1, 2, 100)
  await visit()
  assert.deepEqual(said(), ['PivotTable1 shows older figures: its data has changed since.'])
})

test('who refreshes only one of two pivot tables with older figures is told of the other', t => {
  const app = appWithRows('Who|Sum', 'Tom|1', 'Eva|2')
  const data = app.sheet
  const src = app.parsePivotSource('$A$1:$B$3')!
  const fields = { rows: ['Who'], vals: [{ f: 'Sum' }] }
  const first = app.createPivot(src, null, { fields })!
  const second = app.createPivot(src, { r: 2, c: 10 }, { fields })!
  const report = app.sheet
  const show = t.mock.method(notices, 'show', () => null)
  const named = (): string[] => show.mock.calls.map(({ arguments: [text] }) => String(text).split(' ')[0]!)
  const change = (text: string): void => {
    app.activateSheet(data)
    app.act('Typing', cellsOf(data, [{ r1: 1, c1: 1, r2: 1, c2: 1 }]), () => app.wb.setInput(data, 1, 1, text))
    app.activateSheet(report)
  }
  change('10')
  app.refreshPivot(first)
  app.refreshPivot(second)
  assert.deepEqual(named(), ['PivotTable1', 'PivotTable2'])
  change('20')
  app.refreshAllPivots()
  assert.deepEqual(named(), ['PivotTable1', 'PivotTable2', 'PivotTable1'])
})

test('the refresh that brings a second year says once that months add up both', () => {
  const app = appWithRows('Day|Sales|Year', '1/5/2026|10|2026', '2/5/2026|20|2026', '|0|2027')
  const told: string[] = []
  const { show } = notices
  notices.show = text => (told.push(text), null)
  try {
    const fields = { rows: ['Day'], group: { Day: 'months' as const }, vals: [{ f: 'Sales' }] }
    const src = app.parsePivotSource('$A$1:$C$4')!
    app.createPivot(src, null, { fields })
    app.createPivot(src, null, { fields: { ...fields, cols: ['Year'] } })
    app.refreshAllPivots()
    assert.deepEqual(told, [])
    app.wb.setInput(app.wb.getSheet('Sheet1')!, 3, 0, '1/7/2027')
    app.refreshAllPivots()
    app.refreshAllPivots()
    assert.deepEqual(told, [
      'PivotTable1: each month adds up all years of Day. For years, right-click a month: PivotTable → Group Dates.',
    ])
  } finally {
    notices.show = show
  }
})

test('amounts that are texts or errors, which a total leaves out, are told once, and again when new ones come', t => {
  const app = appWithRows('Code|Sum|Who', "'4711|10|Ann", "'0815|'500|Bob", "'4712|20|Ann", '|0|')
  const told: string[] = []
  t.mock.method(notices, 'show', (text: string) => {
    told.push(text)
    return null
  })
  const data = app.sheet
  const src = app.parsePivotSource('$A$1:$C$5')!
  const fields = { rows: ['Who'], vals: [{ f: 'Code', fn: 'count' as const }] }
  app.createPivot(src, null, { fields })
  assert.deepEqual(told, [])
  app.createPivot(src, null, { fields: { ...fields, vals: [{ f: 'Sum' }] } })
  app.refreshAllPivots()
  const mend = 'To make numbers of such cells, give them the format General and choose Text to Columns on the Data tab.'
  const hintOf = (what: string): string => `${what} is a text, which sums leave out. ${mend}`
  assert.deepEqual(told.splice(0), [hintOf('"500" in Sheet1!B3')])
  app.wb.setValue(data, 2, 1, 500)
  app.refreshAllPivots()
  app.wb.setInput(data, 4, 1, "'7")
  app.refreshAllPivots()
  assert.deepEqual(told.splice(0), [hintOf('"7" in Sheet1!B5')])
  for (const input of ['=1/0', '=1/0', '3', '=NA()']) {
    app.wb.setInput(data, 3, 1, input)
    app.refreshAllPivots()
  }
  const missing = (error: string): string => `Sheet1!B4 is ${error}, which totals leave out. Mend it, then refresh.`
  assert.deepEqual(told, [missing('#DIV/0!'), missing('#N/A')])
})

test('what is said of formulas that read a pivot table, or of records it lacks, goes once that is mended', t => {
  const { said, show } = keptNotices()
  t.mock.method(notices, 'show', show)
  t.mock.timers.enable({ apis: ['setTimeout'] })
  const app = appWithRows('Who|Year|Sum', 'Tom|2025|1', 'Eva|2026|2')
  const fields = { rows: ['Who'], vals: [{ f: 'Sum' }], layout: 'tabular' as const }
  const pivot = app.createPivot(app.parsePivotSource('$A$1:$C$3')!, null, { fields })!
  const { sheet, wb } = app
  const data = wb.sheets.find(other => other !== sheet)!
  wb.setInput(sheet, 0, 5, '=VLOOKUP("Eva",A:B,2,FALSE)')
  wb.setInput(sheet, 0, 6, '=B4')
  const saidWith = (...rows: string[]): string => {
    app.updatePivot(pivot, 'Fields', next => void (next.rows = rows))
    t.mock.timers.tick(500)
    return said().join()
  }
  assert.match(saidWith('Who', 'Year'), /another column/)
  assert.match(saidWith('Year'), /no longer shows what Sheet\d!G1 reads/)
  assert.equal(saidWith('Who'), '')
  for (const [c, text] of ['Ida', '2026', '4'].entries()) wb.setInput(data, 3, c, text)
  app.refreshPivot(pivot)
  assert.match(said().join(), /1 row below the data isn't counted/)
  app.updatePivot(pivot, 'Change Data Source', next => void (next.src = app.parsePivotSource(`${data.name}!A1:C4`)!))
  t.mock.timers.tick(500)
  assert.equal(said().join(), '')
})

test('a new item that counts beside the one that was chosen is told once', () => {
  const app = appWithRows('Funder|Sum', 'City|10', 'Lottery|20', 'Own|5', '|0', '|0')
  const told: string[] = []
  const { show } = notices
  notices.show = text => (told.push(text), null)
  try {
    const data = app.sheet
    const fields = { filters: ['Funder'], vals: [{ f: 'Sum' }], hidden: { Funder: ['Lottery', 'Own', '(blank)'] } }
    app.createPivot(app.parsePivotSource('$A$1:$B$6')!, null, { fields })
    const refreshWith = (r: number, funder: string): void => {
      app.wb.setInput(data, r, 0, funder)
      app.refreshAllPivots()
    }
    refreshWith(4, 'Own')
    refreshWith(1, 'Lottery')
    refreshWith(1, 'city')
    assert.deepEqual(told, [])
    refreshWith(5, 'Europe')
    app.refreshAllPivots()
    assert.deepEqual(told, ['PivotTable1: "Europe" is new in Funder and counts, too. Choose again to leave it out.'])
  } finally {
    notices.show = show
  }
})

test('a refresh tells which entries beside a pivot table stand beside other rows now', t => {
  const app = appWithRows('Name|Sum', 'Ben|10', 'Dora|20', 'Finn|5')
  const told: string[] = []
  t.mock.method(notices, 'show', (text: string) => {
    told.push(text)
    return null
  })
  const data = app.sheet
  app.createPivot(app.parsePivotSource('$A$1:$B$4')!, null, { fields: { rows: ['Name'], vals: [{ f: 'Sum' }] } })
  const { sheet } = app
  app.wb.setInput(sheet, 3, 2, 'paid')
  app.wb.setInput(sheet, 5, 2, 'late')
  const refreshWith = (r: number, name: string): void => {
    app.wb.setInput(data, r, 0, name)
    app.refreshPivot()
  }
  refreshWith(2, 'Cleo')
  assert.deepEqual(told, [])
  refreshWith(3, 'Al')
  const where = '2 entries stand beside other rows now, or have none'
  const text = `The rows of PivotTable1 have moved, but what you typed beside them has not: ${where}.`
  assert.deepEqual(told.splice(0), [`${text} Undo brings the earlier rows back.`])
  app.refreshAllPivots()
  assert.deepEqual(told, [])
})

test('a column of days is one, also where the first record has none', () => {
  const app = appWithRows('Name|Left', 'Ann|', 'Bob|12/31/2025', 'Cem|1/31/2026')
  const pivot = app.createPivot(app.parsePivotSource('$A$1:$B$4')!)!
  app.togglePivotField(pivot, 'Left', true)
  assert.deepEqual(
    [3, 4, 5].map(r => app.sheet.getValue(r, 0)),
    ['Jan', 'Dec', '(blank)'],
  )
})

test('totals show the decimals that only some records have', () => {
  const app = appWithRows('City|Whole|Parts|Cents', 'Rome|1,000|1,000|$5', 'Rome|250|-250.75|$5.50')
  const vals = ['Whole', 'Parts', 'Cents'].map(f => ({ f }))
  app.createPivot(app.parsePivotSource('$A$1:$D$3')!, null, { fields: { rows: ['City'], vals } })
  const texts = [1, 2, 3].map(c => formatValue(app.sheet.getValue(3, c), app.sheet.getStyle(3, c).numFmt).text)
  assert.deepEqual(texts, ['1,250', '749.25', '$10.50'])
})

test('hours are added up, and dates with a time label the rows', () => {
  const app = appWithRows('Start|Hours|Done', '1/5/2026 8:00|7:30|17:30:00', '1/6/2026 8:00|20:15|9:00 AM')
  const pivot = app.createPivot(app.parsePivotSource('$A$1:$C$3')!)!
  for (const field of ['Start', 'Hours', 'Done']) app.togglePivotField(pivot, field, true)
  assert.deepEqual([pivot.rows, pivot.vals.map(({ f, fn }) => `${fn} ${f}`)], [['Start'], ['sum Hours', 'sum Done']])
  const { text } = formatValue(app.sheet.getValue(4, 1), app.sheet.getStyle(4, 1).numFmt)
  assert.equal(text, '27:45')
})
