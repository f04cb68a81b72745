import assert from 'node:assert/strict'
import { test } from 'node:test'
import { ERR } from '../core/index.ts'
import { formatValue } from '../format/index.ts'
import { Workbook } from '../index.ts'
import type { CellValue, SheetRect } from '../types.ts'
import type { Sheet } from '../workbook/sheet.ts'
import { type ConsolidateOptions, consolidated } from './consolidate.ts'
import { addForecastSheet, readTimeline } from './forecast-sheet.ts'

function fill(sheet: Sheet, rows: readonly string[]): SheetRect {
  const inputs = rows.map(row => row.split('|'))
  for (const [r, row] of inputs.entries()) for (const [c, text] of row.entries()) sheet.wb.setInput(sheet, r, c, text)
  return { sheet, r1: 0, c1: 0, r2: rows.length - 1, c2: inputs[0]!.length - 1 }
}

test('ranges are consolidated by their labels or by place', () => {
  const wb = new Workbook()
  const to = { sheet: wb.sheets[0]!, r: 0, c: 0 }
  const east = fill(wb.addSheet('East'), ['|1/31/2026|2024', 'Gent|1|a', 'Varna|2|3'])
  const west = fill(wb.addSheet('West'), ['|2024|', 'varna|10|', 'Tartu|20|'])
  const result = (options: Partial<ConsolidateOptions>): string => {
    const all = { fn: 'sum', topRow: false, leftColumn: false, ...options } as const
    return consolidated([east, west], to, all)
      .map(({ r, c, value }) => `${r}${c}=${value ?? ''}`)
      .join(' ')
  }
  assert.equal(
    result({ topRow: true, leftColumn: true }),
    '01=46053 02=2024 03= 10=Gent 11=1 12= 20=Varna 21=2 22=13 23=0 30=Tartu 32=20 33=0',
  )
  assert.equal(result({ fn: 'count' }), '00=0 01=2 02=1 10=2 11=2 12=1 20=2 21=2 22=1')
})

test('what was sold to the last piece is consolidated to nothing', () => {
  const wb = new Workbook()
  const held = [0.7, 0.1, -0.8].map(pieces => fill(wb.addSheet(), [String(pieces)]))
  for (const fn of ['sum', 'average'] as const) {
    const cells = consolidated(held, { sheet: wb.sheets[0]!, r: 0, c: 0 }, { fn, topRow: false, leftColumn: false })
    assert.deepEqual(cells[0]!.value, 0, fn)
  }
})

test('an amount that is an error is left out of no total', () => {
  const wb = new Workbook()
  const sales = [fill(wb.addSheet(), ['5|=NA()']), fill(wb.addSheet(), ['2|7'])]
  const valuesOf = (fn: ConsolidateOptions['fn']): unknown[] =>
    consolidated(sales, { sheet: wb.sheets[0]!, r: 0, c: 0 }, { fn, topRow: false, leftColumn: false }).map(
      c => c.value,
    )
  assert.deepEqual(
    [valuesOf('sum'), valuesOf('countNums')],
    [
      [7, ERR.NA],
      [2, 1],
    ],
  )
})

test('a forecast goes on at the ends of months, from the last value', () => {
  const wb = new Workbook()
  const ends = ['10/31/2023', '11/30/2023', '12/31/2023', '1/31/2024']
  const data = fill(wb.sheets[0]!, [
    'Sales per month|',
    'Month|Sales',
    ...ends.map((end, i) => `${end}|${10 + i}`),
    'Total|46',
  ])
  const { sheet } = addForecastSheet(readTimeline(data.sheet, data), { count: 3, confidence: 0.95, season: 'auto' })
  const rows = [0, 4, 5, 6, 7].map(r => [0, 1, 2, 3, 4].map(c => sheet.getValue(r, c)))
  assert.deepEqual(rows[0], ['Month', 'Sales', 'Forecast(Sales)', 'Lower Confidence Bound', 'Upper Confidence Bound'])
  assert.deepEqual(rows[1], [45322, 13, 13, 13, 13])
  assert.deepEqual(
    rows.slice(2).map(([date, , value]) => [date, Math.round(Number(value) * 1e9) / 1e9]),
    [
      [45351, 14],
      [45382, 15],
      [45412, 16],
    ],
  )
  assert.deepEqual([sheet.name, sheet.tables[0]?.name, wb.sheets.indexOf(sheet)], ['Forecast', 'Forecast1', 0])
  assert.match(String(sheet.getValue(0, 6)), /"Sheet1" held then/)
})

test('a forecast shows decimals, and those that only some of the past values have', () => {
  const amounts = ['$5', '$5.50', '$6', '$6.50']
  const cases = [
    [amounts, '$5.00 $7.00'],
    [['5%', '6%', '7%', '8%'], '5% 9.00%'],
  ] as const
  for (const [values, expected] of cases) {
    const data = fill(new Workbook().sheets[0]!, ['Day|Rate', ...values.map((value, i) => `1/${i + 1}/2026|${value}`)])
    const { sheet } = addForecastSheet(readTimeline(data.sheet, data), { count: 1, confidence: 0.95, season: 1 })
    const shown = (r: number, c: number): string => formatValue(sheet.getValue(r, c), sheet.getStyle(r, c).numFmt).text
    assert.equal(`${shown(1, 1)} ${shown(5, 2)}`, expected)
  }
})

test('a month without a record shifts no season of a forecast', () => {
  const sales = [120, 130, 140, 170, 210, 260, 280, 275, 230, 180, 140, 190]
  const months = Array.from({ length: 36 }, (_, i) => {
    const year = Math.floor(i / 12)
    return `${(i % 12) + 1}/1/${2023 + year}|${sales[i % 12]! + 10 * year}`
  })
  const valuesOf = (rows: string[]): CellValue[] => {
    const data = fill(new Workbook().sheets[0]!, ['Month|Sales', ...rows])
    const { sheet } = addForecastSheet(readTimeline(data.sheet, data), { count: 4, confidence: 0.95, season: 'auto' })
    return [1, 2, 3, 4].map(i => sheet.getValue(rows.length + i, 2))
  }
  // February lies on the line between its neighbours.
  assert.deepEqual(valuesOf(months.toSpliced(13, 1)), valuesOf(months))
})

test('a shop that is closed on Sundays and Mondays is so in its forecast', () => {
  const sales = new Map([
    [2, 20],
    [3, 30],
    [4, 40],
    [5, 90],
    [6, 150],
  ])
  // From Tuesday, the 6th, on; the 14th was a holiday.
  const days = Array.from({ length: 52 }, (_, i) => new Date(Date.UTC(2026, 0, 6 + i)))
  const open = days.filter((day, i) => sales.has(day.getUTCDay()) && i !== 8)
  const rows = open.map(day => `${day.getUTCMonth() + 1}/${day.getUTCDate()}/2026|${sales.get(day.getUTCDay())}`)
  const data = fill(new Workbook().sheets[0]!, ['Day|Sales', ...rows])
  const { sheet } = addForecastSheet(readTimeline(data.sheet, data), { count: 6, confidence: 0.95, season: 5 })
  const next = [1, 2, 3, 4, 5, 6].map(i => {
    const r = rows.length + i
    return `${formatValue(sheet.getValue(r, 0), 'ddd').text} ${Math.round(Number(sheet.getValue(r, 2)) / 10)}`
  })
  assert.deepEqual(next, ['Fri 9', 'Sat 15', 'Tue 2', 'Wed 3', 'Thu 4', 'Fri 9'])
})

test('forecasts by quarters, years and weeks keep to their days', () => {
  const cases: { [next: string]: string[] } = {
    '3/31/2024 6/30/2024': ['3/31/2023', '6/30/2023', '9/30/2023', '12/31/2023'],
    '1/1/2025 1/1/2026': ['1/1/2021', '1/1/2022', '1/1/2023', '1/1/2024'],
    '6/17/2024 8/12/2024': ['11/6/2023', '1/1/2024', '2/26/2024', '4/22/2024'],
    // Mondays, Wednesdays and Fridays, and every other day.
    '1/24/2024 1/26/2024': ['8', '10', '12', '15', '17', '19', '22'].map(d => `1/${d}/2024`),
    '1/24/2024 1/26/2024 ': ['8', '10', '12', '14', '16', '18', '20', '22'].map(d => `1/${d}/2024`),
  }
  for (const [next, dates] of Object.entries(cases)) {
    const data = fill(new Workbook().sheets[0]!, ['Day|Sales', ...dates.map((date, i) => `${date}|${10 + i}`)])
    const { sheet } = addForecastSheet(readTimeline(data.sheet, data), { count: 2, confidence: 0.95, season: 1 })
    const shown = [1, 2].map(i => dates.length + i).map(r => formatValue(sheet.getValue(r, 0), 'm/d/yyyy').text)
    assert.equal(shown.join(' '), next.trim())
  }
})

test('what is no series is refused with a reason', () => {
  const [sheet] = new Workbook().sheets
  const cases: [rows: string[], reason: RegExp][] = [
    [['1', '2'], /two columns/],
    [['1|2', '2|x', '3|4'], /at least 4/],
    [['4|1', '3|1', '2|1', '1|1'], /Sort it first/],
    [['1|1', '2|1', '4|1', '3|1', '5|1'], /Sort it first/],
    [['1|1', '2|1', '2|1', '3|1', '4|1'], /more than once/],
  ]
  for (const [rows, reason] of cases) assert.throws(() => readTimeline(sheet!, fill(sheet!, rows)), reason)
})
