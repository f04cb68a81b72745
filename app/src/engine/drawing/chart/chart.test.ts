import assert from 'node:assert/strict'
import { test } from 'node:test'
import { chartOf, measure, sceneOf, sheetWith, textsOf } from '../../edit/charts/chart-fixture.ts'
import { seriesFromRange } from '../../edit/charts/index.ts'
import { Workbook } from '../../index.ts'
import { DEFAULT_THEME } from '../../styles/themes.ts'
import type { Chart, ChartSeries, ChartType } from '../records.ts'
import { type Part, partAt, readChart, type Scene, VARIANTS, variantLabel } from './index.ts'
import { shortText } from './label-text.ts'
import type { BoxMark, PathMark, TextMark } from './scene.ts'

const barsOf = ({ marks }: Scene): (BoxMark & { of: Part })[] =>
  marks.filter((mark): mark is BoxMark & { of: Part } => mark.t === 'box' && mark.of?.kind === 'series')
const linesOf = ({ marks }: Scene): PathMark[] =>
  marks.filter((mark): mark is PathMark => mark.t === 'path' && mark.of?.kind === 'series')

const SALES = ['Month|North|South', 'Jan|10|20', 'Feb|30|5', 'Mar||15', 'Apr|20|25']

test('lines are as wide and dashed as their series asks for, and the legend leaves some out', () => {
  const { sheet, rect } = sheetWith(...SALES)
  const chart = chartOf(sheet, rect, 'line', 'plain', { markers: false, legend: 'bottom', title: null })
  Object.assign(chart.series[0]!, { lineWidth: 1, dash: 'dashes' })
  Object.assign(chart.series[1]!, { lineWidth: 0, unlisted: true })
  const scene = sceneOf(sheet, chart)
  assert.deepEqual(
    linesOf(scene).map(({ width, dash }) => [width, dash?.length]),
    [[1, 2]],
  )
  assert.ok(scene.marks.some(({ t, of }) => t === 'dots' && of?.series === 1))
  assert.deepEqual(
    textsOf(scene).filter(text => /North|South/.test(text)),
    ['North'],
  )
})

test('labels stand in bars where their series says so and they have room', () => {
  const { sheet, rect } = sheetWith('Item|Sales', 'Rent|300', 'Car|4')
  for (const [place, inside] of [
    ['end', 1],
    ['middle', 1],
    [undefined, 0],
  ] as const) {
    const chart = chartOf(sheet, rect, 'column', 'clustered', { dataLabels: true, legend: 'none' })
    Object.assign(chart.series[0]!, { labelText: { place } })
    const scene = sceneOf(sheet, chart)
    const labels = scene.marks.filter((mark): mark is TextMark => mark.t === 'text' && mark.of?.kind === 'labels')
    const within = labels.filter(({ y }, i) => y > barsOf(scene)[i]!.y)
    assert.deepEqual([labels.length, within.length], [2, inside], place)
  }
})

test('labels say what their series asks for, and values need no cells', () => {
  const { sheet, rect } = sheetWith('Item|Sales', 'Rent|30', 'Car|10')
  const cases: [ChartType, Partial<ChartSeries>, string[]][] = [
    ['pie', { labelText: { parts: ['category', 'percent'], separator: ' ' } }, ['Rent 75%', 'Car 25%']],
    ['column', { labelText: { parts: ['series', 'value'], format: '0.0' } }, ['Sales, 30.0', 'Sales, 10.0']],
    ['line', { labels: false, pointLabels: [null, 'Least'] }, ['Least']],
    ['column', { val: null, ownVal: { values: [5, 7], format: '0" kg"' } }, ['5 kg', '7 kg']],
  ]
  for (const [type, fields, expected] of cases) {
    const chart = chartOf(sheet, rect, type, 'plain', { dataLabels: true, legend: 'none', title: null })
    Object.assign(chart.series[0]!, fields)
    const labels = sceneOf(sheet, chart).marks.filter(({ of }) => of?.kind === 'labels')
    assert.deepEqual(
      labels.flatMap(mark => (mark.t === 'text' ? mark.text : [])),
      expected,
      JSON.stringify(fields),
    )
  }
})

test('every kind of chart is laid out, small and large, of any data', () => {
  const data = [
    SALES,
    ['Name|Value', 'a|-5', 'b|0', 'c|#N/A'],
    ['Only words|here', 'a|b'],
    ['1|2', '3|4'],
    ['Region|City|Sales', 'North|A|5', '|B|7', 'South|C|1'],
  ]
  for (const rows of data) {
    const { sheet, rect } = sheetWith(...rows)
    for (const [type, sub] of VARIANTS) {
      for (const fields of [{}, { dataLabels: true, legend: 'right', axisTitles: { x: 'x', y: 'y' } }] as const) {
        for (const [w, h] of [
          [480, 288],
          [80, 60],
          [1, 1],
        ] as const) {
          const { marks } = sceneOf(sheet, chartOf(sheet, rect, type, sub, fields), w, h)
          const places = marks.flatMap(mark => (mark.t === 'path' || mark.t === 'dots' ? [] : [mark.x, mark.y]))
          assert.ok(places.every(Number.isFinite), `${type} ${sub} at ${w} × ${h}`)
        }
      }
    }
  }
})

test('a smooth line passes its points and bends between them', () => {
  const { sheet, rect } = sheetWith(...SALES)
  for (const [type, sub] of [
    ['line', 'plain'],
    ['scatter', 'lines'],
  ] as const) {
    const chart = chartOf(sheet, rect, type, sub)
    const [straight] = linesOf(sceneOf(sheet, chart))
    const [bent] = linesOf(sceneOf(sheet, { ...chart, series: chart.series.map(own => ({ ...own, smooth: true })) }))
    const corners = ({ points }: PathMark): string[] =>
      Array.from({ length: points.length / 2 }, (_, i) => `${points[2 * i]} ${points[2 * i + 1]}`)
    const passed = new Set(corners(bent!))
    assert.ok(
      corners(straight!).every(corner => passed.has(corner)),
      type,
    )
    assert.ok(passed.size > 5 * corners(straight!).length, type)
  }
})

test('a record with senseless fields does no harm', () => {
  const { sheet, rect } = sheetWith(...SALES)
  const good = chartOf(sheet, rect, 'column', 'clustered')
  const bad = [
    { type: 'hologram', sub: 7 },
    { series: [null, {}, { val: { r1: -1, c1: 0, r2: 2, c2: 9e9 } }, { val: { s: 999, r1: 0, c1: 0, r2: 1, c2: 1 } }] },
    {
      title: 5,
      legend: 'above',
      palette: 'toString',
      dataLabels: 'x',
      axisTitles: 'y',
      bins: { width: -3 },
      totals: 3,
    },
    { pointColors: [null, 7, 'red'], type: 'pie' },
  ]
  for (const fields of bad) {
    const chart = { ...good, ...fields } as Chart
    assert.ok(sceneOf(sheet, chart).marks.length > 0, JSON.stringify(fields))
  }
})

test('bars begin at zero and are as long as their values', () => {
  const { sheet, rect } = sheetWith(...SALES)
  const heights = barsOf(sceneOf(sheet, chartOf(sheet, rect, 'column', 'clustered'))).map(({ h }) => h)
  // North has a blank in March: seven bars.
  assert.equal(heights.length, 7)
  assert.deepEqual(
    heights.map(h => Math.round((h / heights[0]!) * 10)),
    [10, 30, 20, 20, 5, 15, 25],
  )
  const lying = barsOf(sceneOf(sheet, chartOf(sheet, rect, 'bar', 'stacked')))
  assert.equal(Math.round((lying[1]!.w / lying[0]!.w) * 10), 30)
  assert.equal(Math.round(lying[3]!.x), Math.round(lying[0]!.x + lying[0]!.w), 'the second series stands on the first')
})

test('lines break at blanks, and hidden rows are left out', () => {
  const { sheet, rect } = sheetWith(...SALES)
  const chart = chartOf(sheet, rect, 'line', 'plain')
  assert.deepEqual(
    linesOf(sceneOf(sheet, chart)).map(({ places }) => Array.from(places!)),
    [
      [0, 1, -1, 3],
      [0, 1, 2, 3],
    ],
  )
  sheet.filteredRows.add(2)
  sheet.noteChange()
  const scene = sceneOf(sheet, chart)
  assert.deepEqual(
    linesOf(scene).map(({ places }) => Array.from(places!)),
    [
      [0, -1, 2],
      [0, 1, 2],
    ],
  )
  assert.ok(!textsOf(scene).includes('Feb'))
})

test('points beside blanks are drawn, and named in the legend', () => {
  const { sheet, rect } = sheetWith('Part|Old|New', 'a|0.3|4', 'b||5', 'c|0.2|', 'd||2')
  const draw = (type: ChartType, sub: string): Scene =>
    sceneOf(sheet, chartOf(sheet, rect, type, sub, { legend: 'bottom' }))
  // Each part has its slice in one of the rings.
  assert.deepEqual(textsOf(draw('doughnut', 'plain')).slice(-4), ['a', 'b', 'c', 'd'])
  // "Old" has two points by themselves, "New" two that are joined and one alone.
  assert.deepEqual(
    linesOf(draw('area', 'plain')).flatMap(({ places, width, fill }) =>
      fill || width === 3 ? [new Set(Array.from(places!)).size] : [],
    ),
    [1, 1, 2, 1],
  )
  assert.deepEqual(Array.from(linesOf(draw('line', 'stacked'))[0]!.places!), [0, -1, 2])
  const shares = barsOf(draw('pareto', 'plain')).map(({ h }) => h)
  assert.ok(shares[0]! > 80 && shares[1]! > 50, 'bars of small numbers are as high as the chart')
})

test('nobody reads a title or a legend that says nothing', () => {
  const { sheet, rect } = sheetWith('|A|B|C|D', '1|1|2|3|4', '2|5|6|7|8', '3|5|6|7|8', '4|5|6|7|8', '5|5|6|7|8')
  const chart = chartOf(sheet, rect, 'column', 'clustered', { title: 'auto' })
  assert.ok(!textsOf(sceneOf(sheet, chart)).includes('Chart Title'))
  const titled = { ...chart, title: 'Sales' }
  const seen = (h: number): string[] =>
    textsOf(sceneOf(sheet, titled, 300, h)).filter(text => text === 'Sales' || text === 'A')
  assert.deepEqual([seen(200), seen(100), seen(50)], [['Sales', 'A'], ['Sales'], []])
})

test('dates stand in the order of time, as far apart as they are', () => {
  const { sheet, rect } = sheetWith('Day|Price', '1/9/2024|4', '1/1/2024|1', '1/3/2024|2')
  const [line] = linesOf(sceneOf(sheet, chartOf(sheet, rect, 'line', 'plain')))
  const x = Array.from(line!.points).filter((_, i) => i % 2 === 0)
  assert.deepEqual(Array.from(line!.places!), [1, 2, 0])
  assert.equal(Math.round((x[2]! - x[0]!) / (x[1]! - x[0]!)), 4)
})

test('lines by the week show their markers, and those by the day only where these have room', () => {
  const cases: [step: number, count: number, expected: boolean][] = [
    [7, 20, true],
    [-7, 20, true],
    [1, 20, true],
    [1, 140, false],
  ]
  for (const [step, count, expected] of cases) {
    const days = Array.from({ length: count }, (_, i) => new Date(Date.UTC(2024, 5, 3 + step * i)))
    const rows = days.map((day, i) => `${day.getUTCMonth() + 1}/${day.getUTCDate()}/${day.getUTCFullYear()}|${120 + i}`)
    const { sheet, rect } = sheetWith('Day|Pressure', ...rows)
    const { marks } = sceneOf(sheet, chartOf(sheet, rect, 'line', 'markers', { markers: true, legend: 'none' }))
    assert.equal(
      marks.some(({ t }) => t === 'dots'),
      expected,
      `${step} ${count}`,
    )
  }
})

test('a chart by months or years names its first date, whatever the day', () => {
  const dates = (count: number, months: number, day: number): string[] =>
    Array.from({ length: count }, (_, i) => {
      const date = new Date(Date.UTC(2024, i * months + (day === 0 ? 1 : 0), day))
      return `${date.getUTCMonth() + 1}/${date.getUTCDate()}/${date.getUTCFullYear()}|${i}`
    })
  const cases: [rows: string[], first: string[]][] = [
    [dates(36, 1, 28), ['1/28/2024', '7/28/2024']],
    [dates(24, 1, 0), ['1/31/2024', '7/31/2024']],
    [dates(24, 1, 1), ['1/1/2024', '7/1/2024']],
    [dates(30, 12, 0), ['1/31/2025', '1/31/2030']],
  ]
  for (const [rows, first] of cases) {
    const { sheet, rect } = sheetWith('Day|Price', ...rows)
    const texts = textsOf(sceneOf(sheet, chartOf(sheet, rect, 'line', 'plain')))
    assert.deepEqual(texts.filter(text => text.includes('/')).slice(0, 2), first)
  }
})

test('a line by weeks names its last date', () => {
  for (const weeks of [3, 6, 8]) {
    const days = ['1/3', '1/10', '1/17', '1/24', '1/31', '2/7', '2/14', '2/21'].slice(0, weeks)
    const { sheet, rect } = sheetWith('Day|Weight', ...days.map((day, i) => `${day}/2027|${2 + i}`))
    const texts = textsOf(sceneOf(sheet, chartOf(sheet, rect, 'line', 'markers')))
    assert.ok(texts.includes(`${days.at(-1)}/2027`), `${weeks} weeks: ${texts}`)
  }
})

test('axis numbers are those that people count in', () => {
  const cases: [values: string, texts: string[]][] = [
    ['3|7|9', ['0', '2', '4', '6', '8', '10']],
    ['0.1|0.45|0.2', ['0.0', '0.1', '0.2', '0.3', '0.4', '0.5']],
    ['1|2|1', ['0', '1', '2']],
    ['52000|61000|18000', ['0', '20,000', '40,000', '60,000', '80,000']],
    ['-40|25|60', ['-40', '-20', '0', '20', '40', '60']],
  ]
  for (const [values, expected] of cases) {
    const { sheet, rect } = sheetWith('Name|Value', ...values.split('|').map((value, i) => `n${i}|${value}`))
    const texts = textsOf(sceneOf(sheet, chartOf(sheet, rect, 'column', 'clustered')))
    assert.deepEqual(
      texts.filter(text => /^-?[\d.,]+$/.test(text)),
      expected,
      values,
    )
  }
})

test('texts of an axis never overlap or leave the chart', () => {
  const name = (i: number, length: number): string => `${i} ${'Department '.repeat(length)}`
  for (const count of [3, 12, 40, 300, 3000]) {
    for (const length of [1, 4]) {
      const { sheet, rect } = sheetWith(
        'Name|Value',
        ...Array.from({ length: count }, (_, i) => `${name(i, length)}|${i}`),
      )
      for (const type of ['column', 'area'] as const) {
        const { marks, plot, w } = sceneOf(sheet, chartOf(sheet, rect, type, 'plain'))
        const names = marks.filter((mark): mark is TextMark => mark.t === 'text' && mark.y > plot.y + plot.h + 2)
        for (const [i, { x, y, text, size, turn }] of names.entries()) {
          const width = measure(text, size)
          const [from, to] = turn
            ? [x + width * Math.cos((turn * Math.PI) / 180) * -1, x]
            : [x - width / 2, x + width / 2]
          assert.ok(from >= 0 && to <= w, `${type} of ${count} names: "${text}" leaves the chart`)
          const next = names[i + 1]
          if (!next || next.y !== y) continue
          const needed = turn ? 12 : (width + measure(next.text, size)) / 2
          assert.ok(next.x - x >= needed, `${type} of ${count} names: "${text}" and "${next.text}"`)
        }
      }
    }
  }
})

test('many points are drawn as few, and their highest one shows', () => {
  const wb = new Workbook()
  const sheet = wb.sheets[0]!
  const count = 60_000
  wb.batch(() => {
    for (let r = 0; r < count; r++) wb.setValue(sheet, r, 0, r === 47_777 ? 1000 : r % 100)
  })
  const rect = { r1: 0, c1: 0, r2: count - 1, c2: 0 }
  for (const type of ['line', 'area', 'column', 'scatter'] as const) {
    const { marks } = sceneOf(sheet, chartOf(sheet, rect, type, 'plain'))
    const corners = marks.reduce((sum, mark) => sum + ('points' in mark ? mark.points.length / 2 : 1), 0)
    assert.ok(corners < 40_000, `${type}: ${corners}`)
    const places = marks.flatMap(mark => ('places' in mark ? Array.from(mark.places ?? []) : [mark.of?.point ?? -1]))
    assert.ok(places.includes(47_777), type)
  }
})

test('what lies under a point is found', () => {
  const { sheet, rect } = sheetWith(...SALES)
  const scene = sceneOf(sheet, chartOf(sheet, rect, 'column', 'clustered'))
  const bar = barsOf(scene).at(-1)!
  assert.deepEqual(partAt(scene, bar.x + bar.w / 2, bar.y + bar.h / 2), { kind: 'series', series: 1, point: 3 })
  assert.equal(partAt(scene, 240, 20)?.kind, 'title')
  assert.equal(partAt(scene, 2, 2), null)
})

test('a chart is called what the menus call it', () => {
  const cases: [Pick<Chart, 'type' | 'sub' | 'markers'>, string][] = [
    [{ type: 'column', sub: 'percent' }, '100% Stacked Column'],
    [{ type: 'line', sub: 'plain', markers: true }, 'Line with Markers'],
    [{ type: 'line', sub: 'markers', markers: false }, 'Line'],
    [{ type: 'line', sub: 'stacked' }, 'Stacked Line'],
    [{ type: 'pie' }, 'Pie'],
    [{ type: 'column', sub: 'cylinder' }, 'Column'],
  ]
  for (const [chart, label] of cases) assert.equal(variantLabel(chart), label)
})

test('a title follows its cell, also while that is hidden or has moved', () => {
  const { sheet, rect } = sheetWith(...SALES)
  const { wb } = sheet
  wb.setInput(sheet, 9, 0, '="Sales "&2024')
  const cell = { s: null, r1: 9, c1: 0, r2: 9, c2: 0 }
  const chart = chartOf(sheet, rect, 'column', 'clustered', { title: cell, axisTitles: { y: { ...cell } } })
  sheet.charts = [chart]
  const count = (text: string): number => textsOf(sceneOf(sheet, chart)).filter(own => own === text).length
  assert.equal(count('Sales 2024'), 2)
  sheet.hiddenRows.add(9)
  wb.setInput(sheet, 9, 0, 'Hidden')
  assert.equal(count('Hidden'), 2)
  wb.insertRows(sheet, 7, 2)
  assert.equal(cell.r1, 11)
  assert.equal(count('Hidden'), 2)
})

test('a colour behind the points fills the plot below all else', () => {
  const { sheet, rect } = sheetWith('Month|Sales', 'Jan|5', 'Feb|7')
  for (const type of ['column', 'scatter'] as const) {
    const look = { plotFill: '#c0c0c0', title: null, legend: 'none' } as const
    const { marks, plot } = sceneOf(sheet, chartOf(sheet, rect, type, '', look))
    assert.deepEqual(marks[0], { t: 'box', ...plot, fill: '#c0c0c0' })
  }
})

test('an axis counts in the format of the largest values', () => {
  const { sheet, rect } = sheetWith('Month|Visitors|Rate', 'Jan|310000|12%', 'Feb|420000|9%')
  for (const type of ['column', 'line', 'radar', 'box', 'scatter'] as const) {
    const chart = {
      ...chartOf(sheet, rect, type, 'plain'),
      series: seriesFromRange(sheet, rect, { byRows: false }).series,
    }
    assert.ok(!textsOf(sceneOf(sheet, chart)).some(text => text.includes('%')), type)
  }
})

test('labels and places of single points stay with them while others are hidden', () => {
  const { sheet, rect } = sheetWith('Item|Sales', 'Rent|30', 'Car|10', 'Food|20')
  sheet.hiddenRows.add(1)
  for (const type of ['column', 'pie'] as const) {
    const chart = chartOf(sheet, rect, type, 'clustered', { legend: 'none', title: null })
    Object.assign(chart.series[0]!, { pointLabels: [null, 'Least'], labels: false, pointExplosions: [0, 0, 0.5] })
    chart.dataLabels = true
    const { marks } = sceneOf(sheet, chart)
    const labels = marks.filter((mark): mark is TextMark => mark.t === 'text' && mark.of?.kind === 'labels')
    assert.deepEqual(
      labels.map(({ text }) => text),
      ['Least'],
      type,
    )
    const centres = new Set(marks.flatMap(mark => (mark.t === 'slice' ? [mark.x] : [])))
    assert.equal(centres.size, type === 'pie' ? 2 : 0)
  }
})

test('boxes are those of names that come again, else those of the series', () => {
  const texts = (...rows: string[]): string[] => {
    const { sheet, rect } = sheetWith('Ward|Wait|Care', ...rows)
    return textsOf(sceneOf(sheet, chartOf(sheet, rect, 'box', 'plain', { legend: 'none', title: null })))
  }
  const has = (list: string[], ...names: string[]): boolean => names.every(name => list.includes(name))
  assert.ok(has(texts('Eyes|5|7', 'Ears|9|3', 'Eyes|8|4'), 'Eyes', 'Ears'))
  assert.ok(has(texts('Mon|5|7', 'Tue|9|3', 'Wed|8|4'), 'Wait', 'Care'))
})

test('amounts below zero have no share in a whole, and the chart says so', () => {
  const { sheet, rect } = sheetWith('Position|Value', 'Shares|$60', 'Bonds|$40', 'Debt|-$20')
  for (const type of ['pie', 'doughnut', 'treemap', 'sunburst'] as const) {
    const scene = sceneOf(sheet, chartOf(sheet, rect, type, 'plain', { dataLabels: true, legend: 'bottom' }))
    const texts = textsOf(scene)
    assert.ok(texts.includes('Not shown: Debt -$20'), type)
    assert.ok(!texts.includes('Debt'), type)
    if (type === 'pie') assert.ok(texts.includes('60%') && texts.includes('40%'))
  }
  // Payments are all below zero: their sizes are the shares.
  const payments = sheetWith('Item|Paid', 'Rent|-75', 'Food|-25')
  const texts = textsOf(sceneOf(payments.sheet, chartOf(payments.sheet, payments.rect, 'pie', 'plain')))
  assert.ok(texts.includes('75%') && !texts.some(text => text.startsWith('Not shown')))
})

test('the largest of thousands of names shows wherever it stands, and the small ones are together', () => {
  const wb = new Workbook()
  const sheet = wb.sheets[0]!
  const count = 22_000
  wb.batch(() => {
    for (let r = 0; r < count; r++) {
      wb.setValue(sheet, r, 0, r === count - 1 ? 'BIG' : `Customer ${r}`)
      wb.setValue(sheet, r, 1, r === count - 1 ? 500_000 : 10)
    }
  })
  for (const type of ['pareto', 'treemap', 'sunburst'] as const) {
    const { marks } = sceneOf(sheet, chartOf(sheet, { r1: 0, c1: 0, r2: count - 1, c2: 1 }, type, 'plain'))
    const said = marks.flatMap(({ of }) => of?.says ?? [])
    assert.ok(said.includes('BIG: 500,000'), type)
    assert.ok(
      said.some(text => /^Other: (199|2\d\d),/.test(text)),
      type,
    )
  }
})

test('all hidden rows show where a chart shows hidden ones', () => {
  const wb = new Workbook()
  const sheet = wb.sheets[0]!
  wb.batch(() => {
    for (let r = 0; r < 25_000; r++) wb.setValue(sheet, r, 0, r)
  })
  for (let r = 100; r < 25_000; r++) sheet.filteredRows.add(r)
  const chart = chartOf(sheet, { r1: 0, c1: 0, r2: 24_999, c2: 0 }, 'line', 'plain')
  const count = (fields: object): number => readChart({ ...chart, ...fields }, sheet, DEFAULT_THEME).count
  assert.deepEqual([count({}), count({ hiddenCells: true })], [100, 25_000])
})

test('a chart leaves out series that would fill the memory', () => {
  const { sheet, rect } = sheetWith('|A|B', 'x|1|2', 'y|3|4')
  sheet.wb.setValue(sheet, 1_000_000, 20, 5)
  const chart = chartOf(sheet, rect, 'line', 'plain')
  const [first, second] = chart.series
  const whole = { r1: 0, c1: 0, r2: 1_000_000, c2: 20 }
  const { series } = readChart({ ...chart, series: [{ ...first!, val: whole }, second!] }, sheet, DEFAULT_THEME)
  assert.deepEqual(
    series.map(({ name }) => name),
    ['B'],
  )
})

test('each series has all of its labels or none, and smaller or shorter ones before it has none', () => {
  const quarters = ['Quarter|Germany|France|Austria', 'Q1|$128,400|$98,200|$44,100', 'Q2|$131,700|$91,300|$47,900']
  for (let i = 3; i <= 6; i++) quarters.push(`Q${i}|$${120 + 5 * i},600|$${90 + 4 * i},400|$${40 + 3 * i},700`)
  const months = ['Month|A|B|C|D', ...Array.from({ length: 12 }, (_, i) => `m${i}|${i * 9001}|${99_500 - i}|${i}|5000`)]
  const full = ['column', 'line', 'area', 'combo', 'doughnut']
  for (const rows of [quarters, months]) {
    const { sheet, rect } = sheetWith(...rows)
    for (const [type, sub] of VARIANTS.filter(([type]) => type !== 'histogram')) {
      const chart = chartOf(sheet, rect, type, sub, { dataLabels: true, legend: 'right' })
      const count = new Map<number, number>()
      for (const { t, of } of sceneOf(sheet, chart).marks) {
        if (t === 'text' && of?.kind === 'labels') count.set(of.series!, (count.get(of.series!) ?? 0) + 1)
      }
      const what = `${type} ${sub}: ${[...count.values()]}`
      // Bars without a height may go without.
      for (const labels of count.values()) assert.ok(labels >= rows.length - 2, what)
      if (rows === quarters && full.includes(type)) assert.equal(count.size, 3, what)
    }
  }
})

test('small charts use their room, and cut no number', () => {
  const names = Array.from({ length: 12 }, (_, i) => `M${i + 1}|$${(80 + i) * 1000 + 317}`)
  const { sheet, rect } = sheetWith('Month|Sales', ...names)
  const shown = (type: ChartType, fields: Partial<Chart> = {}): string[] =>
    textsOf(sceneOf(sheet, chartOf(sheet, rect, type, 'plain', { title: null, legend: 'none', ...fields }), 260, 170))
  assert.ok(shown('column').includes('$100,000') && !shown('column').includes('$200,000'))
  for (const type of ['treemap', 'sunburst', 'radar', 'histogram'] as const) {
    const cut = shown(type, { dataLabels: true }).filter(text => /\d…$/.test(text))
    assert.deepEqual(cut, [], type)
  }
  assert.ok(shown('sunburst', { dataLabels: true }).includes('M12 $91K'))
})

test('numbers of bars keep clear of a line over them', () => {
  const { sheet, rect } = sheetWith('Q|A|B', 'Q1|100|108', 'Q2|100|108', 'Q3|100|108')
  const chart = chartOf(sheet, rect, 'combo', 'colLine', { dataLabels: true, legend: 'none', title: null })
  const scene = sceneOf(sheet, chart)
  const labels = scene.marks.filter((mark): mark is TextMark => mark.t === 'text' && mark.of?.kind === 'labels')
  const y = linesOf(scene)[0]!.points[1]!
  for (const label of labels)
    assert.ok(Math.abs(label.y - y) > label.size * 0.4, `${label.text} at ${label.y}, not ${y}`)
})

test('rounded labels keep what their format writes around the number', () => {
  const cases: [value: number, format: string | undefined, short: string][] = [
    [128_400, '$#,##0', '$128K'],
    [-1_250_000, '#,##0.00" €"', '-1.3M €'],
    [999_600, undefined, '1M'],
    [59.95, '$0.00', '$60'],
    [0.123, '0.0%', '12.3%'],
    [45_000, 'm/d/yyyy', '3/15/2023'],
    [7, undefined, '7'],
  ]
  for (const [value, format, short] of cases) assert.equal(shortText(value, format), short)
})

test('labels show the cents that only some of the amounts have', () => {
  const cases = [
    [
      ['$10', '$20.50', '$7.25'],
      ['$10.00', '$20.50', '$7.25', '$25'],
    ],
    [
      ['1,000', '250.75', '10.5'],
      ['1,000.00', '250.75', '10.50', '1,200'],
    ],
    [
      ['1,000', '250', '10'],
      ['1,000', '250', '10', '1,200'],
    ],
  ] as const
  for (const [[a, b, c], shown] of cases) {
    const { sheet, rect } = sheetWith('Item|Price', `a|${a}`, `b|${b}`, `c|${c}`)
    const texts = textsOf(sceneOf(sheet, chartOf(sheet, rect, 'column', 'clustered', { dataLabels: true })))
    for (const text of shown) assert.ok(texts.includes(text), text)
  }
})
