// Colours, trend lines, kinds and axes stay with the series and slices that they were given to.
import assert from 'node:assert/strict'
import { test } from 'node:test'
import { readChart, sliceColor } from '../../../engine/drawing/chart/index.ts'
import type { Chart } from '../../../engine/drawing/records.ts'
import { changeColor, changeSeries, changeType, seriesFromRange } from '../../../engine/edit/charts/index.ts'
import type { App } from '../../app.ts'
import { appWithRows, rect } from '../../testing/sheet-fixture.ts'

const PURPLE = '#8000ff'
const RED = '#ff0000'

const only = ({ sheet }: App): Chart => sheet.charts[0]!

/** Each series with its colour, a palette's one by its place there, and how it is drawn. */
function seriesOf(app: App): string[] {
  const chart = only(app)
  const { series, chart: checked } = readChart(chart, app.sheet, app.wb.theme)
  return series.map(({ name, color, place, kind, secondary }) => {
    const shade = checked.colors.indexOf(color)
    const drawn = chart.type === 'combo' ? ` ${kind}${secondary ? 2 : ''}` : ''
    const trends = chart.series[place]?.trends ? ' trend' : ''
    return `${name} ${shade < 0 ? color : shade}${drawn}${trends}`
  })
}
function slicesOf(app: App): string[] {
  const data = readChart(only(app), app.sheet, app.wb.theme)
  return Array.from({ length: data.count }, (_, i) => {
    const color = sliceColor(data, i)
    const shade = data.chart.colors.indexOf(color)
    return `${data.categories.text(i)} ${shade < 0 ? color : shade}`
  })
}

const SALES = ['Region|Channel|Sales', 'East|Online|5', 'East|Shop|7', 'West|Online|4', 'West|Shop|9', 'West|Partner|3']

/** A chart of a pivot table over sales, with a function that shows only some of its channels. */
function pivotChart(type: Chart['type'], fields: object): { app: App; show(...channels: string[]): void } {
  const app = appWithRows(...SALES)
  const all = ['Online', 'Shop', 'Partner']
  const pivot = app.createPivot(app.parsePivotSource('$A$1:$C$6')!, null, {
    fields: { ...fields, vals: [{ f: 'Sales' }] },
    chart: { type },
  })!
  return {
    app,
    show: (...channels) =>
      app.updatePivot(pivot, 'Filter', changed => {
        changed.hidden = { Channel: all.filter(name => !channels.includes(name)) }
      }),
  }
}

test('series of a PivotChart keep their looks while a slicer hides and shows others', () => {
  const { app, show } = pivotChart('column', { rows: ['Region'], cols: ['Channel'] })
  assert.deepEqual(seriesOf(app), ['Online 0', 'Partner 1', 'Shop 2'])
  app.chartAct('Series Color', chart => changeColor(chart, app.sheet, { kind: 'series', series: 2 }, PURPLE))
  show('Shop')
  assert.deepEqual(seriesOf(app), [`Shop ${PURPLE}`])
  show('Online')
  assert.deepEqual(seriesOf(app), ['Online 0'])
  show('Online', 'Shop', 'Partner')
  assert.deepEqual(seriesOf(app), ['Online 0', 'Partner 1', `Shop ${PURPLE}`])
  for (let i = 0; i < 3; i++) app.undo.undo()
  assert.deepEqual(seriesOf(app), ['Online 0', 'Partner 1', `Shop ${PURPLE}`])
})

test('slices keep their colours in reports, filtered lists and sorted ones', () => {
  const { app, show } = pivotChart('doughnut', { rows: ['Channel'] })
  app.chartAct('Slice Color', chart => changeColor(chart, app.sheet, { kind: 'series', series: 0, point: 2 }, RED))
  show('Partner', 'Shop')
  assert.deepEqual(slicesOf(app), ['Partner 1', `Shop ${RED}`])
  show('Online', 'Shop', 'Partner')
  assert.deepEqual(slicesOf(app), ['Online 0', 'Partner 1', `Shop ${RED}`])

  // What comes while others are hidden gets a colour of its own for good.
  show('Shop')
  app.wb.setInput(app.wb.sheets.find(sheet => sheet !== app.sheet)!, 5, 1, 'Agents')
  app.refreshAllPivots()
  show('Shop', 'Agents')
  const [agents] = slicesOf(app)
  show('Online', 'Shop', 'Partner', 'Agents')
  assert.deepEqual(slicesOf(app), [agents, 'Online 0', `Shop ${RED}`])

  const plain = appWithRows('Channel|Sales', 'Online|5', 'Shop|7', 'Partner|3')
  plain.selectCell(1, 0)
  plain.insertChart('pie', 'plain')
  plain.sheet.filteredRows.add(1)
  plain.sheet.noteChange()
  assert.deepEqual(slicesOf(plain), ['Shop 1', 'Partner 2'])
  plain.chartAct('Slice Color', chart => changeColor(chart, plain.sheet, { kind: 'series', series: 0, point: 0 }, RED))
  plain.sheet.filteredRows.clear()
  plain.wb.setInput(plain.sheet, 1, 0, 'Shop')
  plain.wb.setInput(plain.sheet, 2, 0, 'Online')
  assert.equal(slicesOf(plain)[0], `Shop ${RED}`)
})

test('a slice that comes between others takes the colour of none', () => {
  const app = appWithRows('Item|Cost', 'Rent|8', 'Food|4', 'Fun|1')
  app.selectCell(1, 0)
  app.insertChart('pie', 'plain')
  app.chartAct('Slice Color', chart => changeColor(chart, app.sheet, { kind: 'series', series: 0, point: 1 }, RED))
  app.selectCell(2, 0)
  app.insertRows()
  for (const [c, text] of ['Gifts', '2'].entries()) app.wb.setInput(app.sheet, 2, c, text)
  assert.deepEqual(slicesOf(app), ['Rent 0', 'Gifts 3', `Food ${RED}`, 'Fun 2'])
  // Another colour later changes nothing of that.
  app.sheet.charts = [{ ...only(app) }]
  changeColor(only(app), app.sheet, { kind: 'series', series: 0, point: 3 }, PURPLE)
  assert.deepEqual(slicesOf(app), ['Rent 0', 'Gifts 3', `Food ${RED}`, `Fun ${PURPLE}`])
  app.wb.setInput(app.sheet, 1, 0, 'Mortgage')
  assert.deepEqual(slicesOf(app), ['Mortgage 0', 'Gifts 3', `Food ${RED}`, `Fun ${PURPLE}`])
})

test('a column more or less, or rows for columns, takes no looks from other series', () => {
  const app = appWithRows('Month|Online|Shop|Partner', 'Jan|5|7|3', 'Feb|4|9|2', 'Mar|4|8|2', 'Apr|1|9|2')
  app.setSelection(rect('A1:A5'))
  app.sel.ranges = ['A1:A5', 'C1:D5'].map(rect)
  app.insertChart('combo', 'colLineSec')
  app.chartAct('Series', chart => {
    Object.assign(chart.series[1]!, { color: RED, trends: [{ kind: 'linear' }] })
  })
  const before = ['Shop 0 column', `Partner ${RED} line2 trend`]
  assert.deepEqual(seriesOf(app), before)
  const show = (area: string): void =>
    app.chartAct('Data', chart => changeSeries(chart, app.sheet, seriesFromRange(app.sheet, rect(area)).series))
  show('A1:D5')
  assert.deepEqual(seriesOf(app), ['Online 2 column', ...before])
  show('A1:B5')
  assert.deepEqual(seriesOf(app), ['Online 2 column'])
  show('A1:D5')
  assert.deepEqual(seriesOf(app), ['Online 2 column', ...before])
  app.chartAct('Type', chart => changeType(chart, 'column', 'clustered', app.sheet))
  only(app).range = rect('A1:D5')
  app.switchRowCol()
  assert.deepEqual(seriesOf(app), ['Jan 0', 'Feb 1', 'Mar 2', 'Apr 3'])
  app.switchRowCol()
  assert.deepEqual(seriesOf(app), ['Online 2', 'Shop 0', `Partner ${RED} trend`])
  // Cells with other headings are a new list: the chart looks as it did.
  for (const [c, name] of ['Month', 'A', 'B', 'C'].entries()) app.wb.setInput(app.sheet, 9, c, name)
  for (const r of [10, 11, 12, 13]) for (const c of [0, 1, 2, 3]) app.wb.setInput(app.sheet, r, c, c ? '5' : `m${r}`)
  show('A10:D14')
  assert.deepEqual(seriesOf(app), ['A 2', 'B 0', `C ${RED} trend`])
})
