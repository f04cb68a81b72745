// Charts and sparklines as people use them: made of selected cells, moved, changed and deleted with the mouse.
import assert from 'node:assert/strict'
import { readFileSync } from 'node:fs'
import { test } from 'node:test'
import type { Chart } from '../src/engine/drawing/records.ts'
import { openPage, type Page } from './page.ts'

const SALES = [
  ['Month', 'North', 'South'],
  ['Jan', 4200, 3100],
  ['Feb', 4800, 3300],
  ['Mar', 5200, 3600],
] as const

let opened: Promise<Page> | undefined

/** One page for all tests; each has a sheet of its own with the same list. */
async function openWithSales(): Promise<Page> {
  opened ??= openPage()
  const page = await opened
  await page.evaluate(rows => {
    const { wb } = app
    const sheet = wb.addSheet()
    app.activateSheet(sheet)
    app.undo.clear()
    for (const [r, row] of rows.entries())
      for (const [c, input] of row.entries()) wb.setInput(sheet, r, c, String(input))
    app.selectCell(0, 0)
  }, SALES)
  return page
}

const chartsOf = (page: Page): Promise<Chart[]> => page.evaluate(() => structuredClone(app.sheet.charts) as Chart[])

/** Lets the page paint, and gives a point of the first chart, in parts of its width and height, on the page. */
async function pointOn(page: Page, across: number, down: number): Promise<[number, number]> {
  await page.clock.runFor(50)
  return page.evaluate(
    ([across, down]) => {
      const box = app.grid.chartRect(app.sheet.charts[0]!)
      const { left, top } = app.grid.canvas.getBoundingClientRect()
      return [left + box.x + across * box.w, top + box.y + down * box.h] as [number, number]
    },
    [across, down] as const,
  )
}

test('a chart is made, moved, resized, changed and deleted with the mouse; each is one step', async () => {
  const page = await openWithSales()
  await page.keyboard.press('Alt+F1')
  const [made] = await chartsOf(page)
  assert.equal(made?.type, 'column')
  assert.deepEqual(made.range, { r1: 0, c1: 0, r2: 3, c2: 2 })

  // By its bare corner, and by its lower right handle.
  const [x, y] = await pointOn(page, 0.02, 0.03)
  await page.mouse.move(x, y)
  await page.mouse.down()
  await page.mouse.move(x + 64, y + 40, { steps: 3 })
  await page.mouse.up()
  const [moved] = await chartsOf(page)
  assert.deepEqual([moved!.anchor.c, moved!.anchor.r], [made.anchor.c + 1, made.anchor.r + 2])
  const [right, bottom] = await pointOn(page, 1, 1)
  await page.mouse.move(right, bottom)
  await page.mouse.down()
  await page.mouse.move(right + 50, bottom + 30, { steps: 3 })
  await page.mouse.up()
  assert.deepEqual(
    (await chartsOf(page)).map(({ w, h }) => [w, h]),
    [[530, 318]],
  )

  await page.getByRole('toolbar', { name: 'Chart' }).getByRole('button', { name: 'Change Chart Type' }).click()
  await page.getByRole('menuitem', { name: 'Stacked Bar', exact: true }).click()
  assert.deepEqual(
    (await chartsOf(page)).map(({ type, sub }) => [type, sub]),
    [['bar', 'stacked']],
  )

  await page.keyboard.press('Delete')
  assert.equal((await chartsOf(page)).length, 0)
  const steps = ['Delete Chart', 'Change Chart Type', 'Resize Chart', 'Move Chart', 'Insert Chart']
  for (const step of steps) {
    assert.equal(await page.evaluate(() => app.undo.undos.at(-1)?.label), step)
    await page.keyboard.press('Control+z')
  }
  assert.equal((await chartsOf(page)).length, 0)
})

test('OK in the format dialog changes nothing that nobody changed', async () => {
  const page = await openWithSales()
  await page.keyboard.press('Alt+F1')
  const looks: Partial<Chart>[] = [
    { type: 'column', sub: 'clustered' },
    { type: 'combo', sub: 'colLine', markers: false },
    { type: 'line', sub: 'plain', markers: false, dataLabels: 'value' },
  ]
  for (const look of looks) {
    const before = await page.evaluate(look => {
      const chart = app.sheet.charts[0]!
      Object.assign(chart, look, {
        series: chart.series.map((series: object) => ({ ...series, labelText: { format: '0' } })),
      })
      delete chart.axisTitles
      void app.dialogs.formatChart()
      return structuredClone(chart) as Chart
    }, look)
    await page.getByRole('button', { name: 'OK', exact: true }).click()
    assert.deepEqual((await chartsOf(page))[0], before, look.type)
  }
  const axes = { value: { max: 9000, lines: false } }
  await page.evaluate(axes => {
    app.sheet.charts[0]!.axes = axes
    void app.dialogs.formatAxis('value')
  }, axes)
  await page.getByRole('button', { name: 'OK', exact: true }).click()
  assert.deepEqual((await chartsOf(page))[0]!.axes, axes)
})

test('a chart on another sheet than its data has its series run along their rows', async () => {
  const page = await openWithSales()
  await page.keyboard.press('Alt+F1')
  await page.evaluate(() => {
    app.copyChart()
    app.insertSheet()
    app.pasteChart()
    void app.dialogs.formatChart('data')
  })
  await page.getByLabel('Series in:').selectOption('rows')
  await page.getByRole('button', { name: 'OK', exact: true }).click()
  assert.deepEqual(
    (await chartsOf(page))[0]!.series.map(({ val }) => val!.r1),
    [1, 2, 3],
  )
})

test('the corner of its data gives a chart more cells and fills none; a selected title is typed over', async () => {
  const page = await openWithSales()
  await page.keyboard.press('Alt+F1')
  const corner = await page.evaluate(() => {
    app.wb.setInput(app.sheet, 4, 0, 'Apr')
    const { x, y, w, h } = app.grid.rectOf(0, 0, 3, 2)
    const { left, top } = app.grid.canvas.getBoundingClientRect()
    return { x: left + x + w, y: top + y + h }
  })
  await page.mouse.move(corner.x, corner.y)
  await page.mouse.down()
  await page.mouse.move(corner.x - 4, corner.y + 14, { steps: 3 })
  await page.mouse.up()
  const [chart] = await chartsOf(page)
  assert.deepEqual(
    chart!.series.map(({ val }) => val!.r2),
    [4, 4],
  )
  assert.equal(await page.evaluate(() => app.sheet.getValue(4, 1)), null)

  await page.mouse.click(...(await pointOn(page, 0.5, 0.08)))
  await page.keyboard.type('Sales in 2026')
  await page.keyboard.press('Enter')
  assert.equal((await chartsOf(page))[0]!.title, 'Sales in 2026')

  // A title that was just added is selected, too.
  for (const _ of ['off', 'on']) {
    await page.getByRole('button', { name: 'Add Chart Element' }).click()
    await page.getByRole('menuitemcheckbox', { name: 'Chart Title' }).click()
  }
  await page.keyboard.press('Control+a')
  await page.keyboard.type('By region')
  await page.keyboard.press('Enter')
  assert.equal((await chartsOf(page))[0]!.title, 'By region')
  assert.equal(await page.evaluate(() => app.sheet.getValue(0, 0)), 'Month')
})

test('the mouse is told what a point shows, and a click selects the part that Delete means', async () => {
  const page = await openWithSales()
  await page.evaluate(() => {
    app.setSelection({ r1: 0, c1: 0, r2: 3, c2: 2 })
    app.insertChart('column', 'clustered')
  })
  // Within the tall first column of the last month.
  const [x, y] = await pointOn(page, 0.79, 0.7)
  await page.mouse.move(x, y)
  assert.equal(await page.getByRole('tooltip').filter({ hasText: 'North' }).innerText(), 'North\nMar: 5200')
  await page.mouse.click(x, y)
  await page.keyboard.press('Delete')
  assert.deepEqual(
    (await chartsOf(page)).map(({ series }) => series.length),
    [1],
  )
  const [titleX, titleY] = await pointOn(page, 0.5, 0.08)
  await page.mouse.move(titleX, titleY)
  await page.mouse.click(titleX, titleY, { button: 'right' })
  // Escape closes the menu and leaves the chart selected.
  await page.keyboard.press('Escape')
  assert.notEqual(await page.evaluate(() => app.selChart), null)
  await page.mouse.click(titleX, titleY, { button: 'right' })
  await page.getByRole('menuitem', { name: 'Edit Text...' }).click()
  await page.getByLabel('Text:').fill('Sales')
  await page.getByRole('button', { name: 'OK' }).click()
  assert.deepEqual(
    (await chartsOf(page)).map(({ title }) => title),
    ['Sales'],
  )
  await page.mouse.click(titleX, titleY)
  await page.keyboard.press('Delete')
  assert.deepEqual(
    (await chartsOf(page)).map(({ title }) => title),
    [null],
  )
  // The keyboard alone reaches every part; without a title the legend comes first.
  assert.notEqual((await chartsOf(page))[0]!.legend, 'none')
  await page.keyboard.press('Tab')
  assert.equal(await page.evaluate(() => app.chartPart?.kind), 'legend')
  await page.keyboard.press('Delete')
  assert.equal((await chartsOf(page))[0]!.legend, 'none')
  // The menu of cells is about the one under the mouse, although all of the chart's were selected before it.
  const cell = await page.evaluate(() => {
    const { x, y, width, height } = app.grid.placeOnPage(0, 0)
    return { x: x + width / 2, y: y + height / 2 }
  })
  await page.mouse.click(cell.x, cell.y, { button: 'right' })
  await page.getByRole('menuitem', { name: 'Cut' }).click()
  assert.equal((await chartsOf(page)).length, 1)
  assert.deepEqual(await page.evaluate(() => app.sel.ranges), [{ r1: 0, c1: 0, r2: 0, c2: 0 }])
})

test('a series gets a trend line from its menu, which goes on as far as the dialog says', async () => {
  const page = await openWithSales()
  await page.evaluate(() => app.insertChart('column', 'clustered'))
  const openMenu = async (): Promise<void> => {
    const [x, y] = await pointOn(page, 0.79, 0.7)
    await page.mouse.move(x, y)
    await page.mouse.click(x, y, { button: 'right' })
    await page.getByRole('menuitem', { name: 'Trendline' }).hover()
  }
  await openMenu()
  await page.getByRole('menuitemcheckbox', { name: 'Linear' }).click()
  await openMenu()
  await page.getByRole('menuitem', { name: 'Format Trendline...' }).click()
  await page.getByLabel('Forecast forward:').fill('1')
  await page.getByLabel('Display equation on chart').check()
  await page.getByRole('button', { name: 'OK' }).click()
  const trendsOf = async (): Promise<unknown> => (await chartsOf(page))[0]!.series[0]!.trends
  assert.deepEqual(await trendsOf(), [{ kind: 'linear', forward: 1, equation: true }])
  await page.keyboard.press('Control+z')
  assert.deepEqual(await trendsOf(), [{ kind: 'linear' }])
})

test('the elements of a chart include the trend lines and error bars of each series', async () => {
  const page = await openWithSales()
  await page.evaluate(() => app.insertChart('column', 'clustered'))
  const [{ series }] = (await chartsOf(page)) as [Chart]
  assert.ok(series.length > 1)
  await page.locator('[data-command=chartElements]').click()
  await page.getByRole('menuitem', { name: 'Trendline' }).press('ArrowRight')
  // The submenu of the first series.
  await page.keyboard.press('ArrowRight')
  await page.getByRole('menuitemcheckbox', { name: 'Linear' }).click()
  await page.evaluate(() => {
    app.chartPart = { kind: 'series', series: 1 }
  })
  await page.locator('[data-command=chartElements]').click()
  await page.getByRole('menuitem', { name: 'Error Bars' }).press('ArrowRight')
  await page.getByRole('menuitemcheckbox', { name: 'Percentage' }).click()
  const [changed] = (await chartsOf(page)) as [Chart]
  assert.deepEqual(
    changed.series.slice(0, 2).map(({ trends, errorBars }) => ({ trends, errorBars })),
    [
      { trends: [{ kind: 'linear' }], errorBars: undefined },
      { trends: undefined, errorBars: [{ amount: 'percentage' }] },
    ],
  )
})

test('an axis ends where its dialog says, and a title follows a cell', async () => {
  const page = await openWithSales()
  await page.evaluate(() => app.insertChart('column', 'clustered'))
  const openMenu = async (across: number, down: number): Promise<void> => {
    const [x, y] = await pointOn(page, across, down)
    await page.mouse.move(x, y)
    await page.mouse.click(x, y, { button: 'right' })
  }
  await openMenu(0.05, 0.5)
  await page.getByRole('menuitem', { name: 'Format Axis...' }).click()
  await page.getByLabel('Smallest value:').fill('7000')
  await page.getByLabel('Largest value:').fill('6000')
  await page.getByRole('button', { name: 'OK' }).click()
  assert.match(await page.getByRole('alert').innerText(), /larger number/)
  await page.getByLabel('Smallest value:').fill('')
  await page.getByRole('button', { name: 'OK' }).click()
  assert.deepEqual((await chartsOf(page))[0]!.axes, { value: { max: 6000 } })

  await openMenu(0.5, 0.08)
  await page.getByRole('menuitem', { name: 'Edit Text...' }).click()
  await page.getByLabel('Text:').fill('=B1')
  await page.getByRole('button', { name: 'OK' }).click()
  assert.deepEqual((await chartsOf(page))[0]!.title, { s: null, r1: 0, c1: 1, r2: 0, c2: 1 })
  await openMenu(0.5, 0.08)
  await page.getByRole('menuitem', { name: 'Edit Text...' }).click()
  assert.match(await page.getByLabel('Text:').inputValue(), /^=Sheet\d+!\$B\$1$/)
  await page.keyboard.press('Escape')
})

test('the dialog changes title, legend and cells of a chart in one step', async () => {
  const page = await openWithSales()
  await page.evaluate(() => app.insertChart('column', 'percent'))
  const [x, y] = await pointOn(page, 0.02, 0.03)
  await page.mouse.dblclick(x, y)
  await page.clock.runFor(50)
  await page.getByLabel('Title text').fill('Sales by region')
  await page.getByLabel('Legend:').selectOption('Right')
  await page.getByRole('dialog').getByText('Data', { exact: true }).click()
  await page.getByLabel('Chart data range:').fill('nowhere')
  await page.getByRole('button', { name: 'OK' }).click()
  assert.match(await page.getByRole('alert').innerText(), /not a range of cells/)
  await page.getByLabel('Chart data range:').fill('A1:B4')
  await page.getByRole('button', { name: 'OK' }).click()
  const [chart] = await chartsOf(page)
  assert.equal(chart!.title, 'Sales by region')
  assert.equal(chart!.legend, 'right')
  assert.equal(chart!.sub, 'percent')
  assert.deepEqual(
    chart!.series.map(({ val }) => val),
    [{ s: null, r1: 1, c1: 1, r2: 3, c2: 1 }],
  )
  await page.keyboard.press('Control+z')
  assert.equal((await chartsOf(page))[0]!.series.length, 2)

  // A column that came between the others is taken in by naming the same cells once more.
  await page.evaluate(() => {
    const [chart] = app.sheet.charts
    app.selectCell(0, 1)
    app.insertCols()
    for (let r = 0; r < 4; r++) app.wb.setValue(app.sheet, r, 1, r === 0 ? 'New' : r)
    app.selectChart(chart!.id)
    void app.dialogs.formatChart('data')
  })
  const range = page.getByLabel('Chart data range:')
  await range.fill(await range.inputValue())
  await page.getByRole('button', { name: 'OK' }).click()
  assert.deepEqual(
    (await chartsOf(page))[0]!.series.map(({ val }) => val!.c1),
    [1, 2, 3],
  )
})

test('a chart is saved as a picture, large enough for print', async () => {
  const page = await openWithSales()
  await page.evaluate(() => app.insertChart('pie'))
  const downloading = page.waitForEvent('download')
  await page.evaluate(() => app.saveChartPicture())
  const download = await downloading
  assert.equal(download.suggestedFilename(), 'Chart.png')
  const picture = readFileSync(await download.path())
  assert.deepEqual([picture.readUInt32BE(16), picture.readUInt32BE(20)], [1440, 864])
})

test('sparklines go into the cells beside their numbers, or into those selected for them', async () => {
  const page = await openWithSales()
  await page.evaluate(() => {
    app.setSelection({ r1: 1, c1: 4, r2: 3, c2: 4 })
    void app.dialogs.sparklines('column')
  })
  await page.clock.runFor(50)
  const proposed = ['Data Range:', 'Location Range:'].map(label => page.getByLabel(label).inputValue())
  assert.deepEqual(await Promise.all(proposed), ['', 'E2:E4'])
  await page.getByText('Cancel', { exact: true }).click()
  await page.evaluate(() => {
    app.setSelection({ r1: 1, c1: 1, r2: 3, c2: 2 })
    void app.dialogs.sparklines('column')
  })
  await page.clock.runFor(50)
  assert.equal(await page.getByLabel('Location Range:').inputValue(), 'D2:D4')
  await page.getByRole('button', { name: 'OK' }).click()
  const cells = await page.evaluate(() => app.sheet.sparklines.map(({ r, c, src }) => [r, c, src.r1, src.c1, src.c2]))
  assert.deepEqual(cells, [
    [1, 3, 1, 1, 2],
    [2, 3, 2, 1, 2],
    [3, 3, 3, 1, 2],
  ])
  // The column of the larger number is painted in its colour.
  await page.clock.runFor(50)
  const color = await page.evaluate(() => {
    const { x, y, h } = app.grid.rectOf(1, 3, 1, 3)
    const { scale } = app.grid.painter
    return [...app.grid.ctx.getImageData((x + 12) * scale, (y + h - 6) * scale, 1, 1).data.slice(0, 3)]
  })
  assert.deepEqual(color, [0xe8, 0x77, 0x2e])
  await page.evaluate(() => {
    app.selectCell(2, 3)
    app.clearSparklines()
  })
  assert.equal(await page.evaluate(() => app.sheet.sparklines.length), 2)
})

test('Hebrew names on charts and in shapes are read from the right, with their signs and numbers', async () => {
  const page = await openWithSales()
  const painted = await page.evaluate(() => {
    const found = new Map<string, string>()
    const { prototype } = CanvasRenderingContext2D
    const { fillText } = prototype
    prototype.fillText = function (text, x, y) {
      found.set(text, this.direction)
      fillText.call(this, text, x, y)
    }
    app.wb.setInput(app.sheet, 0, 1, 'מכירות Q1!')
    app.insertChart('column', 'clustered')
    const anchor = { r: 25, c: 0, dx: 0, dy: 0 }
    app.addObject({ kind: 'shape', shape: 'rect', id: '', w: 200, h: 60, anchor, text: 'שלום!' })
    app.grid.render()
    prototype.fillText = fillText
    return ['מכירות Q1!', 'South', 'שלום!'].map(text => found.get(text))
  })
  assert.deepEqual(painted, ['rtl', 'ltr', 'rtl'])
})

test('a workbook with charts and shapes leaves the memory when another takes its place', async () => {
  const page = await openPage()
  await page.evaluate(rows => {
    for (const [r, row] of rows.entries())
      for (const [c, input] of row.entries()) app.wb.setInput(app.sheet, r, c, String(input))
    app.insertChart('column', 'clustered')
    app.addObject({ kind: 'shape', shape: 'rect', id: '', w: 120, h: 60, anchor: { r: 1, c: 1, dx: 0, dy: 0 } })
    app.grid.render()
    Object.assign(globalThis, { old: new WeakRef(app.wb) })
    return app.newFromTemplate('budget')
  }, SALES)
  const session = await page.context().newCDPSession(page)
  const isGone = () => page.evaluate(() => (Reflect.get(globalThis, 'old') as WeakRef<object>).deref() === undefined)
  // Whatever still waits for its time may hold it until then.
  for (let tries = 0; tries < 100 && !(await isGone()); tries++) {
    await page.clock.runFor(10_000)
    await session.send('HeapProfiler.collectGarbage')
  }
  assert.ok(await isGone())
})
