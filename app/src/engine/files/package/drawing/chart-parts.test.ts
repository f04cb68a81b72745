// What charts have besides their series: it comes back from a package as it was.
import assert from 'node:assert/strict'
import { test } from 'node:test'
import { parse } from '../../../core/xml.ts'
import { newChart } from '../../../drawing/chart/index.ts'
import type { Chart, ChartSeries, ChartType } from '../../../drawing/records.ts'
import { seriesFromRange } from '../../../edit/charts/index.ts'
import { type Sheet, Workbook } from '../../../index.ts'
import { openParts, relationships, reopened, savedParts } from '../package-fixture.ts'
import { readChart } from './chart-read.ts'

/** A chart of three months as a package gives it back. */
async function back(type: ChartType, sub: string, change: (chart: Chart, sheet: Sheet) => void): Promise<Chart> {
  const wb = new Workbook()
  const sheet = wb.sheets[0]!
  for (const [r, row] of ['Month|Sales|Costs', 'Jan|5|3', 'Feb|7|4', 'Mar|6|7'].entries()) {
    for (const [c, text] of row.split('|').entries()) wb.setInput(sheet, r, c, text)
  }
  const rect = { r1: 0, c1: 0, r2: 3, c2: 2 }
  const chart = newChart(type, sub, seriesFromRange(sheet, rect, { type }), rect, { r: 5, c: 0, dx: 0, dy: 0 })
  change(chart, sheet)
  sheet.charts = [chart]
  return (await reopened(wb)).sheets[0]!.charts[0]!
}

test('trend lines come back from a package, where the chart shows them', async () => {
  const trends: ChartSeries['trends'] = [
    { kind: 'polynomial', name: 'Fit & more', order: 4, forward: 1.5, equation: true, rSquared: true },
    { kind: 'movingAverage', period: 3 },
    { kind: 'linear', backward: 0.5, intercept: 0 },
  ]
  const cases: [ChartType, string, boolean][] = [
    ['column', 'clustered', true],
    ['line', 'markers', true],
    ['scatter', 'plain', true],
    ['area', 'plain', true],
    ['combo', 'colLineSec', true],
    ['bar', 'stacked', false],
    ['radar', 'plain', false],
  ]
  for (const [type, sub, isKept] of cases) {
    const { series } = await back(type, sub, chart => {
      chart.series[0]!.trends = trends
    })
    assert.deepEqual(series[0]!.trends, isKept ? trends : undefined, `${type} ${sub}`)
  }
})

test('error bars come back from a package, with the cells or numbers that they read', async () => {
  const cells = { s: null, r1: 1, c1: 2, r2: 3, c2: 2 }
  const errorBars: ChartSeries['errorBars'] = [
    { amount: 'custom', plus: cells, minus: { numbers: [1, 0, 2.5] }, caps: false },
    { along: 'x', amount: 'percentage', value: 10, side: 'minus' },
  ]
  const cases: [ChartType, string, number][] = [
    ['scatter', 'plain', 2],
    ['column', 'stacked', 1],
    ['line', 'markers', 1],
    ['area', 'plain', 1],
    ['radar', 'plain', 0],
  ]
  for (const [type, sub, kept] of cases) {
    const { series } = await back(type, sub, chart => {
      chart.series[0]!.errorBars = errorBars
    })
    assert.deepEqual(series[0]!.errorBars, kept > 0 ? errorBars.slice(0, kept) : undefined, `${type} ${sub}`)
  }
})

test('labels, lines, slices off the middle and values without cells come back from a package', async () => {
  const ownVal = { values: [3.5, null, 2], format: '0.0' }
  const cases: [ChartType, Partial<ChartSeries>][] = [
    ['pie', { labelText: { parts: ['category', 'percent'], separator: ' – ' }, explosion: 0.12 }],
    ['pie', { labelText: { parts: ['category'] }, pointExplosions: [undefined, 0.3] }],
    ['column', { labelText: { format: '0.0" kg"', place: 'end' }, pointLabels: [undefined, false, 'Best & last'] }],
    ['line', { labels: false, labelText: { parts: ['series', 'value'], separator: ', ' }, pointLabels: [true] }],
    ['bar', { cat: null, val: null, ownCat: { values: ['Red', 'Green', 'Blue'] }, ownVal }],
    ['scatter', { val: null, ownVal }],
    ['line', { lineWidth: 1, dash: 'dashes' }],
    ['line', { lineWidth: 0 }],
    ['line', { clear: true }],
    ['column', { unlisted: true }],
    ['column', { outline: 2, color: '#ff8000' }],
    ['area', { outline: 1, color: '#ff8000' }],
  ]
  for (const [type, fields] of cases) {
    const { series } = await back(type, 'plain', chart => {
      chart.dataLabels = true
      Object.assign(chart.series[0]!, fields)
    })
    assert.partialDeepStrictEqual(series[0], fields, `${type} ${JSON.stringify(fields)}`)
  }
})

test('a chart over another workbook shows the values that were saved', async () => {
  const data = (name: string, values: string): string =>
    `<c:${name}><c:numRef><c:f>[1]Sheet1!$A$1:$A$2</c:f><c:numCache><c:ptCount val="2"/>${values}</c:numCache></c:numRef></c:${name}>`
  const chart = `<c:chartSpace><c:chart><c:plotArea><c:barChart><c:ser>${data('val', '<c:pt idx="1"><c:v>7</c:v></c:pt>')}</c:ser></c:barChart></c:plotArea></c:chart></c:chartSpace>`
  const frame = `<xdr:graphicFrame><a:graphic><a:graphicData><c:chart r:id="r1"/></a:graphicData></a:graphic></xdr:graphicFrame>`
  const wb = await openParts({
    'xl/worksheets/sheet1.xml': '<worksheet><sheetData/><drawing r:id="r1"/></worksheet>',
    'xl/worksheets/_rels/sheet1.xml.rels': relationships(['r1', 'drawing', '../drawings/drawing1.xml']),
    'xl/drawings/drawing1.xml': `<xdr:wsDr><xdr:oneCellAnchor><xdr:from><xdr:col>0</xdr:col><xdr:row>0</xdr:row></xdr:from><xdr:ext cx="4000000" cy="3000000"/>${frame}</xdr:oneCellAnchor></xdr:wsDr>`,
    'xl/drawings/_rels/drawing1.xml.rels': relationships(['r1', 'chart', '../charts/chart1.xml']),
    'xl/charts/chart1.xml': chart,
  })
  assert.deepEqual(wb.sheets[0]!.charts[0]!.series[0]!.ownVal, { values: [null, 7] })
  assert.match((await savedParts(wb)).get('xl/charts/chart1.xml')!, /<c:f>\[1\]Sheet1!\$A\$1:\$A\$2<\/c:f>/)
})

test('titles come back from a package with the cells that they follow', async () => {
  assert.equal((await back('box', 'plain', () => {})).title, 'auto')
  assert.equal((await back('box', 'plain', made => void (made.title = 'Sales'))).title, 'Sales')
  const cell = { s: null, r1: 0, c1: 1, r2: 0, c2: 1 }
  const chart = await back('column', 'clustered', made => {
    made.title = cell
    made.axisTitles = { x: 'Months', y: { ...cell } }
  })
  assert.deepEqual([chart.title, chart.axisTitles], [cell, { x: 'Months', y: cell }])
  const { title } = await back('funnel', 'plain', made => {
    made.title = cell
  })
  assert.deepEqual(title, cell)
})

test('what is fixed about axes comes back from a package', async () => {
  const value = { min: 0.5, max: 100, step: 20, logBase: 10, reversed: true, format: '0.0" €"' }
  const names = { reversed: true, format: 'mmm yy', hidden: true }
  const second = { min: 0, max: 50, format: '0%' }
  const cases: [ChartType, string, Chart['axes']][] = [
    ['column', 'clustered', { category: names, value }],
    ['column', 'percent', { value }],
    ['bar', 'clustered', { category: names, value }],
    ['scatter', 'plain', { category: value, value: { max: 9 } }],
    ['combo', 'colLineSec', { category: names, value: { max: 9 }, second }],
    ['line', 'markers', undefined],
    ['bar', 'percent', undefined],
  ]
  for (const [type, sub, axes] of cases) {
    const chart = await back(type, sub, made => {
      if (axes) made.axes = axes
    })
    assert.deepEqual(chart.axes, axes, `${type} ${sub}`)
    assert.equal(chart.series.at(-1)!.axis, sub === 'colLineSec' ? 'secondary' : undefined)
  }
})

test('a waterfall of a row has a name for each of its cells in a package', async () => {
  const wb = new Workbook()
  const sheet = wb.sheets[0]!
  for (const [r, row] of ['Start|Sold|Left', '5|7|12'].entries()) {
    for (const [c, text] of row.split('|').entries()) wb.setInput(sheet, r, c, text)
  }
  const [cat, val] = [0, 1].map(r => ({ r1: r, c1: 0, r2: r, c2: 2 }))
  const place = { anchor: { r: 5, c: 0, dx: 0, dy: 0 }, w: 400, h: 300 }
  sheet.charts = [{ id: 'c', type: 'waterfall', series: [{ name: null, cat: cat!, val: val! }], ...place }]
  const part = (await savedParts(wb)).get('xl/charts/chartEx1.xml')!
  assert.match(part, /<cx:f dir="row">[^<]*<\/cx:f><cx:lvl ptCount="3"><cx:pt idx="0">Start</)
  assert.match(part, /<cx:subtotals><cx:idx val="2"\/><\/cx:subtotals>/)
})

test('series that are alone on the axis at the other side have the first one', async () => {
  const chart = await back('combo', 'colLineSec', made => {
    for (const series of made.series) series.axis = 'secondary'
  })
  assert.deepEqual([chart.axes, chart.series.map(({ axis }) => axis)], [undefined, [undefined, undefined]])
})

test('series keep their colours in a package, and white borders are no colours of series', async () => {
  const cases: [ChartType, string, string | undefined][] = [
    ['column', 'clustered', '#123456'],
    ['line', 'plain', '#123456'],
    ['scatter', 'plain', '#123456'],
    ['radar', 'filled', '#123456'],
    ['pie', 'plain', undefined],
  ]
  for (const [type, sub, color] of cases) {
    const { series } = await back(type, sub, chart => {
      chart.series[0]!.color = '#123456'
    })
    assert.equal(series[0]!.color, color, `${type} ${sub}`)
  }
})

test('what is added to a chart of a package takes further colours of those that it has', async () => {
  for (const [type, palette] of [
    ['column', 'theme'],
    ['column', 'ocean'],
    ['pie', 'theme'],
    ['pie', 'ocean'],
    ['waterfall', 'theme'],
    ['treemap', 'theme'],
  ] as const) {
    const chart = await back(type, 'plain', made => void (made.palette = palette))
    assert.equal(chart.palette, palette, `${type} ${palette}`)
  }
})

test('waterfalls keep the colours of their bars in a package, and plain radar charts have no points', async () => {
  const look = { upColor: '#112233', downColor: '#445566', totalColor: '#778899' }
  const made = await back('waterfall', 'plain', chart => {
    chart.series[0]!.val = { r1: 1, c1: 1, r2: 4, c2: 1 }
    Object.assign(chart, { ...look, totals: [2] })
  })
  // Nothing goes down.
  assert.partialDeepStrictEqual(made, { upColor: '#112233', totalColor: '#778899', totals: [2] })
  const { upColor } = await back('waterfall', 'plain', (chart, sheet) => {
    Object.assign(chart, look)
    sheet.hiddenRows.add(2)
  })
  assert.equal(upColor, look.upColor, 'beside a hidden bar')
  const many = await back('waterfall', 'plain', chart => {
    const values = Array.from({ length: 3000 }, (_, i) => (i % 2 ? -1 : 2))
    Object.assign(chart, { ...look, series: [{ name: null, cat: null, val: null, ownVal: { values } }] })
  })
  assert.partialDeepStrictEqual(many, { upColor: look.upColor, downColor: look.downColor })
  for (const sub of ['plain', 'markers', 'filled']) assert.equal((await back('radar', sub, () => {})).sub, sub)
})

test('the slices of a pie keep their colours in a package also where each has several names', async () => {
  const looks = [{ of: 'slice', name: 'C', shade: 1, color: '#123456' }] as const
  const columns: Partial<ChartSeries> = { cat: { s: null, r1: 1, c1: 2, r2: 3, c2: 3 } }
  const own: Partial<ChartSeries> = { cat: null, ownCat: { values: ['x', 'A', 'x', 'B', 'y', 'C'], levels: 2 } }
  for (const names of [columns, own]) {
    const { pointColors } = await back('pie', 'plain', (chart, sheet) => {
      for (const [i, name] of ['A', 'B', 'C'].entries()) sheet.wb.setInput(sheet, i + 1, 3, name)
      Object.assign(chart, { looks, series: [{ ...chart.series[0]!, ...names }] })
    })
    assert.equal(pointColors?.[2]?.toLowerCase(), '#123456')
  }
})

test('charts of all kinds keep values that no cells have, with all levels of names', async () => {
  const own = { ownVal: { values: [5, null, 7.5], format: '0.0' } }
  const names = { values: ['North', 'A "1"', 'North', 'B', 'South', ''], levels: 2 }
  for (const type of ['column', 'waterfall', 'funnel', 'box', 'pareto', 'histogram', 'treemap', 'sunburst'] as const) {
    const { series } = await back(type, 'plain', chart => {
      chart.series = [{ name: { text: 'Own' }, cat: null, val: null, ...own, ownCat: names }]
    })
    const ownCat =
      type === 'histogram' ? undefined : type === 'column' ? { values: ['North A "1"', 'North B', 'South'] } : names
    assert.deepEqual([series[0]?.ownVal, series[0]?.ownCat], [own.ownVal, ownCat], type)
  }
  // Of more levels than a chart can show the innermost stay.
  const deep = { values: [...'ABCDEFGH'], levels: 8 }
  const { series } = await back('sunburst', 'plain', chart => {
    chart.series = [{ name: null, cat: null, val: null, ownVal: { values: [5] }, ownCat: deep }]
  })
  assert.deepEqual(series[0]?.ownCat, { values: [...'CDEFGH'], levels: 6 })
})

test('a histogram counts several columns also after it was in a package', async () => {
  const val = { r1: 1, c1: 1, r2: 3, c2: 2 }
  const { series } = await back('histogram', 'plain', chart => void (chart.series = [{ name: null, cat: null, val }]))
  assert.equal(series.length, 1)
  assert.partialDeepStrictEqual(series[0]!.val, val)
})

test('points keep their marks in a package', async () => {
  const marker = { shape: 'diamond', size: 12 } as const
  for (const [type, sub] of [
    ['line', 'markers'],
    ['scatter', 'plain'],
    ['scatter', 'lines'],
  ] as const) {
    const { series } = await back(type, sub, chart => void (chart.series[0]!.marker = marker))
    assert.deepEqual([series[0]!.marker, series[1]?.marker], [marker, undefined], `${type} ${sub}`)
  }
})

test('the colour behind the points comes back from a package', async () => {
  const chart = await back('column', 'clustered', made => void (made.plotFill = '#c0c0c0'))
  assert.equal(chart.plotFill, '#c0c0c0')
  const plain = await back('column', 'clustered', () => {})
  assert.equal(plain.plotFill, undefined)
})

test('pies keep their place and hole, titles their letters, and fills from colour to colour the one in their middle', async () => {
  const look = { hole: 0.75, start: 90, titleLook: { size: 16, bold: true } }
  const made = await back('doughnut', 'plain', chart => void Object.assign(chart, { title: 'Share', ...look }))
  assert.partialDeepStrictEqual(made, look)
  const stop = (pos: number, color: string): string => `<a:gs pos="${pos}"><a:srgbClr val="${color}"/></a:gs>`
  const fill = `<a:gradFill><a:gsLst>${stop(0, '000000')}${stop(50000, '4EA72E')}${stop(100000, 'FFFFFF')}</a:gsLst></a:gradFill>`
  const series = `<c:ser><c:spPr>${fill}<a:ln><a:solidFill><a:srgbClr val="FFFFFF"/></a:solidFill></a:ln></c:spPr><c:val><c:numRef><c:f>A1:A2</c:f></c:numRef></c:val></c:ser>`
  const xml = `<c:chartSpace><c:chart><c:plotArea><c:barChart>${series}</c:barChart></c:plotArea></c:chart></c:chartSpace>`
  assert.equal(readChart(parse(xml), new Set())?.series[0]?.color, '#4ea72e')
  const pale = xml.replace(
    fill,
    '<a:solidFill><a:srgbClr val="FF0000"><a:alpha val="40000"/></a:srgbClr></a:solidFill>',
  )
  assert.equal(readChart(parse(pale), new Set())?.series[0]?.color, '#ff9999', 'what shines through is pale')
  const bubbles = xml.replaceAll('barChart', 'bubbleChart')
  assert.equal(readChart(parse(bubbles), new Set())?.sub, 'plain', 'bubbles are not joined')
})

test('charts look as their files say: labels, clear and single bars, stacks with lines, totals left out', async () => {
  const ref = (name: string, area: string, count: number): string =>
    `<c:${name}><c:numRef><c:f>Sheet1!${area}</c:f><c:numCache><c:ptCount val="${count}"/></c:numCache></c:numRef></c:${name}>`
  const bars = `<c:barChart><c:grouping val="stacked"/><c:ser><c:spPr><a:noFill/></c:spPr>${ref('val', '$A$1:$A$4', 3)}</c:ser><c:ser><c:dPt><c:idx val="1"/><c:spPr><a:solidFill><a:srgbClr val="FF0000"/></a:solidFill></c:spPr></c:dPt><c:dLbls><c:showVal val="1"/></c:dLbls>${ref('val', '$B$1:$B$4', 3)}</c:ser><c:dLbls><c:showVal val="0"/></c:dLbls><c:gapWidth val="50"/></c:barChart>`
  const line = `<c:lineChart><c:ser>${ref('val', '$C$1:$C$4', 3)}</c:ser></c:lineChart>`
  const xml = `<c:chartSpace><c:pivotSource/><c:chart><c:plotArea>${bars}${line}</c:plotArea></c:chart><c:spPr><a:noFill/></c:spPr></c:chartSpace>`
  const read = readChart(parse(xml), new Set())
  assert.partialDeepStrictEqual(read, {
    type: 'combo',
    stacked: 'stacked',
    gap: 0.5,
    background: null,
    hiddenCells: true,
    dataLabels: 'value',
    series: [
      { clear: true, labels: false, val: { r1: 0, r2: 2 } },
      { pointColors: [undefined, '#ff0000'], val: { r2: 2 } },
      { labels: false, kind: 'line' },
    ],
  })
})
