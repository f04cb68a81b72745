import assert from 'node:assert/strict'
import { test } from 'node:test'
import { addr, parseArea } from '../../core/index.ts'
import { readChart } from '../../drawing/chart/index.ts'
import type { ChartType } from '../../drawing/records.ts'
import { Workbook } from '../../index.ts'
import { DEFAULT_THEME } from '../../styles/themes.ts'
import type { Rect, SheetRef } from '../../types.ts'
import { chartOf, sheetWith } from './chart-fixture.ts'
import {
  cellsAround,
  changeType,
  chosenChart,
  deletePart,
  recommendedChart,
  seriesFromRange,
  sourceRange,
} from './index.ts'

const SALES = ['Month|North|South', 'Jan|10|20', 'Feb|30|5', 'Mar||15', 'Apr|20|25']

test('series come from a block of cells as people mean it', () => {
  const cases: [rows: string[], type: ChartType | undefined, names: string[], categories: string | null][] = [
    [SALES, undefined, ['North', 'South'], 'A2:A5'],
    [['|2021|2022|2023|2024|2025', 'North|1|2|3|4|5', 'South|3|4|5|6|7'], undefined, ['North', 'South'], 'B1:F1'],
    // Years and points of a scale are headings also beside one.
    [['Region|2023|2024', 'North|1240|1410', 'South|980|1105', 'East|6|5'], undefined, ['2023', '2024'], 'A2:A4'],
    [['Region|2025|2024|2023', 'N|2010|1998|5', 'S|7|8|6', 'E|1|2|3'], undefined, ['2025', '2024', '2023'], 'A2:A4'],
    [['Question|1|2|3', 'Q1|20%|50%|30%', 'Q2|10%|60%|30%', 'Q3|5%|5%|90%'], undefined, ['1', '2', '3'], 'A2:A4'],
    [
      ['Team|0|1|2|Sum', 'A|3|1|2|6', 'B|1|1|5|7', 'C|4|4|4|12', 'D|1|2|3|6'],
      undefined,
      ['0', '1', '2', 'Sum'],
      'A2:A5',
    ],
    [['Sales in May||', 'Item|Old|New', 'Pen|4|6', 'Ink|5|7', 'Cup|5|7'], undefined, ['Old', 'New'], 'A3:A5'],
    [['Ann|3|5', 'Ben|4|6', 'Cy|5|7'], undefined, ['', ''], 'A1:A3'],
    [['Year|Sales', '2020|5', '2021|6', '2022|9'], undefined, ['Sales'], 'A2:A4'],
    [['Week|Sales', '1|5', '2|6', '3|9'], undefined, ['Sales'], 'A2:A4'],
    [['Rooms|Price', '2|5', '3|6', '5|9'], undefined, ['Rooms', 'Price'], null],
    // What formulas count by names their results.
    [
      ['Grade|Students|Share', '1.3|=COUNTIF(H:H,A2)|=B2/9', '2|=COUNTIF(H:H,A3)|=B3/9'],
      undefined,
      ['Students', 'Share'],
      'A2:A3',
    ],
    [['Up to|Share', '10|=COUNTIFS(H:H,"<="&A2)/9', '25|=COUNTIFS(H:H,"<="&A3)/9'], undefined, ['Share'], 'A2:A3'],
    [['Net|Tax', '10|=A2*0.2', '25|=A3*0.2'], undefined, ['Net', 'Tax'], null],
    [['x|y', '1|5', '2|6'], 'scatter', ['y'], 'A2:A3'],
    [['Region|City|Sales', 'N|A|5', 'S|B|7'], undefined, ['Sales'], 'A2:B3'],
    [['Name|Sales|Remark', 'A|5|good', 'B|7|bad'], undefined, ['Sales'], 'A2:A3'],
    [['4', '5', '6'], undefined, [''], null],
  ]
  for (const [rows, type, names, categories] of cases) {
    const { sheet, rect } = sheetWith(...rows)
    const { series } = seriesFromRange(sheet, rect, { type })
    const nameOf = (name: unknown): string => {
      const { r1, c1 } = (name ?? { r1: 99, c1: 0 }) as Rect
      return String(sheet.getValue(r1, c1) ?? '')
    }
    assert.deepEqual(
      series.map(({ name }) => nameOf(name)),
      names,
      rows[0],
    )
    const cat = series[0]!.cat
    const letter = (c: number): string => String.fromCharCode(65 + c)
    assert.equal(cat ? `${letter(cat.c1)}${cat.r1 + 1}:${letter(cat.c2)}${cat.r2 + 1}` : null, categories, rows[0])
  }
})

test('a name that is merged over two rows of headings names its series', () => {
  const { sheet, rect } = sheetWith(
    'Name|Fees||Sum',
    '|Old|New|',
    'Ann|31|24|55',
    'Bob|27|13|40',
    'Cy|8|9|17',
    'Di|3|8|11',
  )
  sheet.merges = ['A1:A2', 'B1:C1', 'D1:D2'].map(text => parseArea(text)!)
  const names = readChart(chartOf(sheet, rect, 'column', ''), sheet, DEFAULT_THEME).series.map(({ name }) => name)
  assert.deepEqual(names, ['Old', 'New', 'Sum'])
})

test('a histogram counts all columns of one kind', () => {
  const parts = ['Sample|Part 1|Part 2|Part 3', '1|4|5|6', '2|5|6|7', '3|4|5|7']
  const cases: [rows: string[], values: Rect][] = [
    [parts, { r1: 1, c1: 1, r2: 3, c2: 3 }],
    [['4|5', '5|6', '4|7'], { r1: 0, c1: 0, r2: 2, c2: 1 }],
    // Ages and incomes have nothing to do with each other.
    [['Age|Income', '34|5200', '51|4100', '29|3900'], { r1: 1, c1: 0, r2: 3, c2: 0 }],
  ]
  for (const [rows, values] of cases) {
    const { sheet, rect } = sheetWith(...rows)
    assert.deepEqual(chartOf(sheet, rect, 'histogram', 'plain').series[0]?.val, values, rows[0])
  }
  const { sheet, rect } = sheetWith(...parts)
  // Charts from other programs don't say which block they were made from.
  const chart = chartOf(sheet, rect, 'column', 'clustered', { range: null })
  const columns = structuredClone(chart.series)
  changeType(chart, 'histogram', 'plain', sheet)
  assert.deepEqual(
    readChart(chart, sheet, DEFAULT_THEME).series.map(({ values }) => [...values]),
    [[4, 5, 6, 5, 6, 7, 4, 5, 7]],
  )
  changeType(chart, 'column', 'clustered', sheet)
  assert.partialDeepStrictEqual(chart.series, columns)
})

test('a series that was deleted stays away when the chart gets another type', () => {
  const { sheet, rect } = sheetWith('Name|Age|Income', 'Ann|34|5200', 'Ben|51|4100', 'Cleo|29|3900')
  for (const type of ['histogram', 'scatter'] as const) {
    const chart = chartOf(sheet, rect, 'column', 'clustered')
    assert.ok(deletePart(chart, { kind: 'series', series: 0 }))
    const [income] = structuredClone(chart.series)
    changeType(chart, type, 'plain', sheet)
    assert.deepEqual(
      chart.series.map(({ val }) => val),
      [income?.val],
      type,
    )
  }
})

test('a chart without a source range finds it in its series, when these fill a block', () => {
  const { sheet, rect } = sheetWith(...SALES)
  const chart = chartOf(sheet, rect, 'column', 'clustered', { range: null })
  assert.deepEqual(sourceRange(chart), { s: null, ...rect })
  chart.series[1]!.val = { r1: 1, c1: 7, r2: 4, c2: 7 }
  assert.equal(sourceRange(chart), null)
})

test('the recommended chart suits the cells', () => {
  const dates = Array.from({ length: 5 }, (_, i) => `1/${i + 1}/2024|${i}`)
  const cases: [rows: string[], type: string][] = [
    [SALES, 'column clustered'],
    [['Day|Price', ...dates], 'line markers'],
    [['Part|Share', 'a|5', 'b|3', 'c|1'], 'pie plain'],
    [['Month|Region|Sales', 'Jan|North|5', 'Feb|South|3', 'Mar|North|1'], 'column clustered'],
    [['Region|Sales', 'North|5', 'South|3', 'North|1'], 'column clustered'],
    [['Quarter|Share', 'Q1|5', 'Q2|3', 'Q3|1'], 'column clustered'],
    [['Day|Share', 'Monday|5', 'Tuesday|3'], 'column clustered'],
    [['Height|Weight', '170|70', '180|80', '165|60', '190|95'], 'scatter plain'],
    [['Department|Old|New', 'Research and Development|5|8', 'Customer Service|7|6'], 'bar clustered'],
    // Percentages have the second axis, wherever they stand; small amounts of the same kind don't.
    [['Month|Revenue|Growth', 'Jan|5000|0.1', 'Feb|7000|0.2'], 'combo colLineSec column,line2'],
    [['Month|Sales|Margin|Costs', 'Jan|$50|12%|$30', 'Feb|$70|15%|$40'], 'combo colLineSec column,line2,column'],
    [['Day|Visits|Share', '1/1/2024|900|5%', '1/2/2024|800|7%'], 'combo colLineSec line,line2'],
    [['Name|Hours|Pay', 'Ann|7:30|112.5', 'Ben|8:15|120'], 'combo colLineSec line2,column'],
    [
      ['Tea|Sales|Costs|Tax|Margin', 'Mint|$500|$300|$20|12%', 'Rose|$700|$400|$30|15%'],
      'combo colLineSec column,column,column,line2',
    ],
    [['Month|Rent|Food|Tea', 'Jan|$900|$400|$9', 'Feb|$900|$380|$8'], 'column clustered'],
  ]
  for (const [rows, expected] of cases) {
    const { sheet, rect } = sheetWith(...rows)
    const { type, sub, series } = recommendedChart(sheet, [rect])!
    const kinds = type === 'combo' ? [series.map(({ kind, axis }) => `${kind}${axis ? 2 : ''}`).join()] : []
    assert.equal([type, sub, ...kinds].join(' '), expected, rows[0])
  }
})

test('a chart asked for in one cell shows the list around it without its totals', () => {
  const cases: [rows: string[], areas: string, type?: ChartType][] = [
    [['Region|Q1|Q2|Total', 'North|1|2|3', 'South|4|5|9', 'Total|5|7|12'], 'A1:C3'],
    [['Region|Q1|Q2|Sum', 'North|1|2|=SUM(B2:C2)', 'South|4|5|=SUM(B3:C3)', '|=SUM(B2:B3)|=SUM(C2:C3)|'], 'A1:C3'],
    [['Region|All|Men|Women|Others', 'North|7|1|2|4', 'South|12|4|5|3'], 'A1:A3 C1:E3'],
    [['Sales in May', 'Item|Sold', 'Pen|2', 'Ink|3'], 'A2:B4'],
    [['Item|Sold', 'Pen|2', 'Ink|3', '', 'Total|=SUM(B2:B3)', ''], 'A1:B3'],
    // Numbers that tell records apart are no amounts; years name them.
    [['Invoice|Client|Paid', '1004|Ann|50', '1005|Ben|70', '1009|Ann|20'], 'B1:C4'],
    [['Invoice|Client|Paid', '1004|Ann|50', '1005|Ben|70', '1009|Ann|20'], 'A1:C4', 'scatter'],
    [['Invoice|Client|Paid', '1005|Ben|70', '1004|Ann|50', '1009|Ann|20'], 'B1:C4'],
    [['Order no.|Day|Paid', '1009|1/2/2026|70', '1005|1/3/2026|50', '1004|1/4/2026|20'], 'B1:C4'],
    [['Year|Event|Guests', '2021|Fair|50', '2022|Race|70', '2023|Fair|20'], 'A1:C4'],
    [['Hours|Client|Paid', '2|Ann|50', '4|Ben|70', '5|Ann|20'], 'A1:C4'],
    // The time beside a day belongs to it; hours beside a name are amounts.
    [['Day|Time|Temp', '1/2/2026|8:00|5', '1/3/2026|9:30|7'], 'A1:A3 C1:C3'],
    [['Day|From|To|Hours|Pay', '1/2/2026|8:00|9:00|=C2-B2|9', '1/3/2026|9:30|11:00|=C3-B3|14'], 'A1:A3 D1:E3'],
    [['Day|Hours|Pay', '1/2/2026|38:30|9', '1/3/2026|41:15|14'], 'A1:C3'],
    [['Day|From|To', '1/2/2026|8:00|9:00', '1/3/2026|9:30|11:00'], 'A1:C3'],
    [['Name|Hours|Pay', 'Ann|7:30|112.5', 'Ben|8:15|120'], 'A1:C3'],
    // A balance is no total, and something must be left to show.
    [['Month|Before|Added|After', 'Jan|1|2|3', 'Feb|3|4|7'], 'A1:D3'],
    [['Region|Total', 'North|3', 'South|9'], 'A1:B3'],
    [['Step|Value', 'Start|5', 'Sold|3', 'End|=SUM(B2:B3)'], 'A1:B4', 'waterfall'],
  ]
  for (const [rows, expected, type] of cases) {
    const { sheet } = sheetWith(...rows)
    const areas = cellsAround(sheet, rows.length - 2, 1, type)
    const text = areas.map(({ r1, c1, r2, c2 }) => `${addr(r1, c1)}:${addr(r2, c2)}`).join(' ')
    assert.equal(text, expected, rows.join(' / '))
  }
})

test('two runs of a measurement come into one chart, each at its own times', () => {
  const cases: [rows: string[], ranges: string[], x: string[]][] = [
    [
      ['t1|A||t2|B', '0|5||1|7', '2|6||4|8', '4|7||5|9', '5|8||'],
      ['A1:B5', 'D1:E4'],
      ['A2:A5', 'D2:D4'],
    ],
    [
      ['t1|A||t2|B', '9|5||1|7', '2|6||4|8', '4|7||3|9'],
      ['A1:B4', 'D1:E4'],
      ['A2:A4', 'D2:D4'],
    ],
    [
      ['t|A||B|C', '0|5||9|7', '2|6||4|8', '4|7||5|9'],
      ['A1:B4', 'D1:E4'],
      ['A2:A4', 'A2:A4', 'A2:A4'],
    ],
  ]
  for (const [rows, ranges, x] of cases) {
    const { sheet } = sheetWith(...rows)
    const areas = ranges.map(range => parseArea(range)!)
    const { series } = chosenChart(sheet, areas, 'scatter', 'plain')!
    const cats = series.map(({ cat }) => `${addr(cat!.r1, cat!.c1)}:${addr(cat!.r2, cat!.c2)}`)
    assert.deepEqual(cats, x, rows[0])
    if (new Set(x).size > 1) assert.equal(recommendedChart(sheet, areas)!.type, 'scatter')
  }
})

test('series of headings and of records further down run as the records are', () => {
  const rows = ['Day|Adult|Child', 'Price|18|7.5', '1/2/2026|64|9', '1/3/2026|88|12', '1/4/2026|41|23', '1/5/2026|59|4']
  const cases: [ranges: string[], names: string, categories: string, values: string][] = [
    [['A1:C1', 'A3:C6'], 'B1 C1', 'A3:A6', 'B3:B6 C3:C6'],
    [['A3:C6', 'A1:C1'], 'B1 C1', 'A3:A6', 'B3:B6 C3:C6'],
    [['A1:C1', 'A5:C5'], 'A5', 'B1:C1', 'B5:C5'],
    [['A1:C1', 'A3:C3', 'A5:C5'], 'A3 A5', 'B1:C1', 'B3:C3 B5:C5'],
  ]
  const text = (ref: SheetRef): string => `${addr(ref.r1, ref.c1)}:${addr(ref.r2, ref.c2)}`
  for (const [ranges, names, categories, values] of cases) {
    const { sheet } = sheetWith(...rows)
    const areas = ranges.map(range => parseArea(range)!)
    const { series } = chosenChart(sheet, areas, 'column', 'clustered')!
    assert.equal(series.map(({ name }) => text(name as SheetRef).split(':')[0]).join(' '), names, ranges.join())
    assert.equal(text(series[0]!.cat as SheetRef), categories, ranges.join())
    assert.equal(series.map(({ val }) => text(val as SheetRef)).join(' '), values, ranges.join())
  }
})

test('in stacked bars of one amount the dates beside it are where the bars begin', () => {
  const rows = ['Task|Start|End|Days|Cost', 'Build|8/17/2026|9/4/2026|19|300', 'Hang|9/7/2026|9/18/2026|12|200']
  const cases: [ranges: string[], sub: string, columns: string][] = [
    [['A1:B3', 'D1:D3'], 'stacked', 'BD'],
    [['A1:D3'], 'stacked', 'BD'],
    [['A1:B3', 'D1:D3'], 'clustered', 'D'],
    [['A1:E3'], 'stacked', 'DE'],
    [['A1:A3', 'C1:C3'], 'clustered', 'C'],
  ]
  for (const [ranges, sub, columns] of cases) {
    const { sheet } = sheetWith(...rows)
    const areas = ranges.map(range => parseArea(range)!)
    const { series } = chosenChart(sheet, areas, 'bar', sub)!
    assert.equal(series.map(({ val }) => 'ABCDE'[val!.c1]).join(''), columns, `${ranges} ${sub}`)
  }
})

test('a chart has as many series as files can have, and long counts are no series', () => {
  const wb = new Workbook()
  const sheet = wb.sheets[0]!
  wb.batch(() => {
    for (let c = 0; c < 300; c++) wb.setValue(sheet, 0, c, `s${c}`)
    for (let r = 1; r < 302; r++) for (let c = 0; c < 300; c++) wb.setValue(sheet, r, c, r * c + 0.5)
  })
  const { series, leftOut } = seriesFromRange(sheet, { r1: 0, c1: 0, r2: 301, c2: 299 })
  assert.deepEqual([series.length, leftOut], [255, 45])
  const long = wb.addSheet('Long')
  wb.batch(() => {
    for (const [c, name] of ['Nr', 'Weight'].entries()) wb.setValue(long, 0, c, name)
    for (let r = 1; r < 7000; r++) for (const c of [0, 1]) wb.setValue(long, r, c, c === 0 ? r : r % 7)
  })
  assert.deepEqual(
    seriesFromRange(long, { r1: 0, c1: 0, r2: 6999, c2: 1 }).series.map(({ val }) => val?.c1),
    [1],
  )
})
