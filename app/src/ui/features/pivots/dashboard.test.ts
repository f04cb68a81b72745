// A dashboard that is kept for more than a year: every figure on it is what a plain script makes of the records,
// whatever happens to the reports behind it.
import assert from 'node:assert/strict'
import { test } from 'node:test'
import { addr } from '../../../engine/core/index.ts'
import type { Slicer } from '../../../engine/data/pivot/index.ts'
import { readChart, titleOf } from '../../../engine/drawing/chart/index.ts'
import { readXlsx, writeXlsx } from '../../../engine/files/package/index.ts'
import { Workbook } from '../../../engine/index.ts'
import type { App } from '../../app.ts'
import { headlessApp } from '../../testing/headless.ts'

interface Sale {
  month: number
  year: number
  region: string
  product: string
  sales: number
}

const PURPLE = '#800080'
const TITLE = 'Sum of sales, as the board wants it'
const MONTHS = 14

/** The records of a month: more regions and products from time to time. */
function salesOf(n: number): Sale[] {
  const regions = ['South', 'West', 'East', ...(n > 3 ? ['North'] : []), ...(n > 9 ? ['Alps', 'Overseas'] : [])]
  const products = ['Tea', 'Milk', 'Coffee', ...(n > 5 ? ['Cocoa'] : []), ...(n > 12 ? ['Apples'] : [])]
  return regions.flatMap((region, i) =>
    products.map((product, k) => {
      const sales = 10 + ((n * 37 + i * 101 + k * 59) % 90) + (k === Math.floor(n / 2) % products.length ? 400 * n : 0)
      return { month: 1 + ((n - 1) % 12), year: 2026 + Math.floor((n - 1) / 12), region, product, sales }
    }),
  )
}

const sum = (sales: readonly Sale[], test: (sale: Sale) => boolean = () => true): number =>
  sales.filter(test).reduce((total, { sales: amount }) => total + amount, 0)

/** What the dashboard must say, worked out from the records that pass. */
function expected(all: readonly Sale[], regions: readonly string[] | null): { [name: string]: unknown } {
  const sales = regions ? all.filter(({ region }) => regions.includes(region)) : all
  const total = sum(sales)
  const [best] = [...new Set(sales.map(({ product }) => product))]
    .map(name => [name, sum(sales, ({ product }) => product === name)] as const)
    .sort((a, b) => b[1] - a[1])
  return {
    Total: total,
    January: sum(sales, ({ month }) => month === 1),
    'First quarter': sum(sales, ({ month }) => month <= 3),
    'All months': total,
    West: sum(sales, ({ region }) => region === 'West'),
    'Tea in the south': sum(sales, ({ region, product }) => region === 'South' && product === 'Tea'),
    'Share of the west': sum(sales, ({ region }) => region === 'West') / total,
    South: sum(sales, ({ region }) => region === 'South'),
    Best: best![0],
    'Its sales': best![1],
    Named: total,
  }
}

/** The address on the reports' sheet where a row and a column meet that are called so, from a cell on. */
function meeting({ wb }: App, from: number, row: string, column: string): string {
  const sheet = wb.getSheet('Reports')!
  const rows = Array.from({ length: 30 }, (_, r) => r)
  const r = rows.findLast(r => sheet.getValue(r, from) === row)!
  const c = rows.find(i => rows.slice(0, 5).some(head => sheet.getValue(head, from + i) === column))! + from
  return `Reports!${addr(r, c)}`
}

function build(): App {
  const app = headlessApp()
  const { wb } = app
  wb.renameSheet(app.sheet, 'Data')
  for (const [c, text] of ['Day', 'Region', 'Product', 'Sales'].entries()) wb.setInput(app.sheet, 0, c, text)
  wb.addTable(app.sheet, { r1: 0, c1: 0, r2: 1, c2: 3 }, { name: 'Sales' })
  for (const n of [1, 2, 3, 4]) add(app, salesOf(n))
  const src = { table: 'Sales' }
  const vals = [{ f: 'Sales' }]
  const byMonth = { rows: ['Day'], group: { Day: 'months' as const }, vals }
  const first = app.createPivot(src, null, { fields: byMonth, chart: { type: 'line', title: TITLE } })!
  wb.renameSheet(app.sheet, 'Reports')
  const grid = { rows: ['Region'], cols: ['Product'], vals }
  const second = app.createPivot(src, { r: 2, c: 20 }, { fields: grid, chart: {} })!
  const ranked = { rows: ['Product'], vals, sort: { Product: { v: 0, desc: true } } }
  const third = app.createPivot(src, { r: 2, c: 50 }, { fields: ranked })!
  const place = { anchor: { r: 60, c: 0, dx: 0, dy: 0 }, w: 150, h: 200, name: 'Region', caption: 'Region' }
  const tied = { pivot: first.id, also: [second.id, third.id], field: 'Region' }
  app.sheet.objects.push({ id: 'slicer', kind: 'slicer', ...place, src: tied } as Slicer)
  const chart = app.sheet.charts[1]!
  chart.series.find((_, i) => readChart(chart, app.sheet, wb.theme).series[i]!.name === 'Tea')!.color = PURPLE

  const total = meeting(app, 0, 'Grand Total', 'Sum of Sales')
  const months = ['Jan', 'Mar'].map(month => meeting(app, 0, month, 'Sum of Sales').replace('Reports!', ''))
  const west = meeting(app, 20, 'West', 'Grand Total')
  const all = [meeting(app, 20, 'East', 'Row Labels'), meeting(app, 20, 'West', 'Grand Total').replace('Reports!', '')]
  wb.defineName('Everything', total.replace(/([A-Z]+)(\d+)$/, '$$$1$$$2'))
  const figures: { [name: string]: string } = {
    Total: total,
    January: `Reports!${months[0]}`,
    'First quarter': `SUM(Reports!${months.join(':')})`,
    'All months': `SUM(Reports!${months[0]}:${meeting(app, 0, 'Apr', 'Sum of Sales').replace('Reports!', '')})`,
    West: west,
    'Tea in the south': meeting(app, 20, 'South', 'Tea'),
    'Share of the west': `${west}/${total}`,
    South: `IFERROR(VLOOKUP("South",${all.join(':')},COLUMNS(${all.join(':')}),FALSE),0)`,
    Best: 'Reports!AY4',
    'Its sales': 'Reports!AZ4',
    Named: 'Everything',
  }
  const dashboard = wb.addSheet('Dashboard')
  for (const [r, [name, formula]] of Object.entries(figures).entries()) {
    wb.setInput(dashboard, r, 0, name)
    wb.setInput(dashboard, r, 1, `=${formula}`)
  }
  return app
}

/** Types records below the others. */
function add({ wb }: App, sales: readonly Sale[]): void {
  const data = wb.getSheet('Data')!
  const [table] = data.tables
  let r = data.getValue(1, 0) === null ? 1 : table!.r2 + 1
  for (const { month, year, region, product, sales: amount } of sales) {
    const row = [`${month}/15/${year}`, region, product, String(amount)]
    for (const [c, input] of row.entries()) wb.setInput(data, r, c, input)
    r++
  }
  wb.batch(() => {
    table!.r2 = r - 1
    wb.tablesChanged()
  })
}

function figures({ wb }: App): { [name: string]: unknown } {
  const sheet = wb.getSheet('Dashboard')!
  const rows = Array.from({ length: 11 }, (_, r) => [String(sheet.getValue(r, 0)), sheet.getValue(r, 1)] as const)
  return Object.fromEntries(rows)
}

test('a dashboard over three reports is right for fourteen months', async () => {
  let app = build()
  const sales = [1, 2, 3, 4].flatMap(salesOf)
  let regions: string[] | null = null
  const check = (what: string): void => {
    assert.deepEqual(figures(app), expected(sales, regions), what)
    const reports = app.wb.getSheet('Reports')!
    const [line, columns] = reports.charts.map(chart => readChart(chart, reports, app.wb.theme))
    assert.equal(titleOf(line!), TITLE, what)
    const tea = columns!.series.find(({ name }) => name === 'Tea')
    assert.equal(tea?.color ?? PURPLE, PURPLE, what)
  }
  /** A step that one undo takes back. */
  const step = (what: string, change: () => void): void => {
    const before = figures(app)
    change()
    const after = figures(app)
    app.undo.undo()
    assert.deepEqual(figures(app), before, `${what}, undone`)
    app.undo.redo()
    assert.deepEqual(figures(app), after, `${what}, redone`)
  }
  check('new')
  for (let n = 5; n < 5 + MONTHS; n++) {
    sales.push(...salesOf(n))
    add(app, salesOf(n))
    // Sometimes the file is saved before anything is refreshed.
    if (n % 3 === 0) app = await reopened(app, n % 2 ? 'quinta' : 'xlsx')
    step(`refreshed in month ${n}`, () => void app.refreshAllPivots())
    check(`month ${n}`)

    const reports = app.wb.getSheet('Reports')!
    const slicer = reports.objects.find(({ kind }) => kind === 'slicer') as Slicer
    const some = n % 2 ? ['West', 'East'] : ['South', 'Alps', 'East']
    step('slicer', () => app.slicerApply(slicer, some))
    regions = some
    check(`slicer in month ${n}`)
    if (n % 4 === 1) app = await reopened(app, n % 8 === 1 ? 'xlsx' : 'quinta')
    step('clear', () =>
      app.slicerApply(app.wb.getSheet('Reports')!.objects.find(o => o.kind === 'slicer') as Slicer, null),
    )
    regions = null
    check(`slicer cleared in month ${n}`)

    const grid = app.wb.getSheet('Reports')!.pivots[1]!
    const move = (change: object): void =>
      app.updatePivot(grid, 'Move Field', pivot => void Object.assign(pivot, change))
    const { South: _, ...others } = expected(sales, regions)
    step('turned', () => move({ rows: ['Product'], cols: ['Region'] }))
    assert.partialDeepStrictEqual(figures(app), others, `turned in month ${n}`)
    step('filtered', () => move({ rows: ['Region', 'Day'], cols: ['Product'], filters: ['Day'] }))
    step('back', () => move({ rows: ['Region'], filters: [] }))
    check(`fields back in month ${n}`)
  }
})

async function reopened(app: App, form: 'quinta' | 'xlsx'): Promise<App> {
  const next = headlessApp()
  const { wb } = app
  const opened =
    form === 'xlsx'
      ? await readXlsx(await writeXlsx(wb))
      : Workbook.deserialize(JSON.parse(JSON.stringify(wb.serialize())))
  await next.loadWorkbook(opened)
  next.layoutPivots(next.allPivots().filter(({ pv }) => pv.stale))
  return next
}
