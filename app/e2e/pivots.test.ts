// Making a pivot table: with the keyboard alone, and by dragging its fields.
import assert from 'node:assert/strict'
import { test } from 'node:test'
import { openPage, type Page } from './page.ts'

async function openSales(): Promise<Page> {
  const page = await openPage()
  await page.evaluate(() => {
    const { wb, sheet } = app
    const rows = Array.from({ length: 12 }, (_, i) => [i % 2 ? 'East' : 'West', 45_300 + i * 15, 10 + i])
    for (const [r, row] of [['Region', 'Day', 'Sales'], ...rows].entries()) {
      for (const [c, value] of row.entries()) wb.setValue(sheet, r, c, value)
      if (r > 0) wb.setStyle(sheet, r, 1, { numFmt: 'm/d/yyyy' })
    }
    app.grid.canvas.focus()
  })
  return page
}

const fields = (page: Page) =>
  page.evaluate(() => {
    const { filters, cols, rows, vals } = app.pivotHere()!
    return [filters, cols, rows, vals.map(({ f }) => f)].map(names => names.join()).join(' | ')
  })

test('the keyboard alone makes a pivot table, ticks its fields and filters it', async () => {
  const page = await openSales()
  const press = async (keys: string): Promise<void> => {
    for (const key of keys.split(' ')) {
      await page.keyboard.press(key)
      await page.clock.runFor(100)
    }
  }
  await press('Alt+q')
  await page.keyboard.type('pivottable')
  await press('Enter Enter F6 Tab Space Tab Tab Space')
  assert.equal(await fields(page), ' |  | Region | Sales')
  // By the sheet tabs and the status bar to the ribbon.
  await press('F6 F6 F6')
  assert.equal(await page.evaluate(() => document.activeElement?.textContent), 'Home')
  await press('F6')

  await press('F6')
  await page.getByRole('button', { name: 'Region, 1 of 1' }).focus()
  await press('Enter Enter')
  assert.equal(await fields(page), 'Region |  |  | Sales')
  assert.equal(await page.evaluate(() => document.activeElement?.ariaLabel), 'Region, 1 of 1')
  await press('Escape ArrowRight Alt+ArrowDown ArrowDown ArrowDown Enter')
  assert.deepEqual(await page.evaluate(() => app.pivotHere()!.hidden), { Region: ['West'] })
})

test('what is wrong with its place is told below the whole box', async () => {
  const page = await openSales()
  await page.evaluate(() => void app.insertPivot())
  const dialog = page.getByRole('dialog', { name: 'Create PivotTable' })
  await dialog.getByLabel('Existing Worksheet').check()
  await dialog.getByRole('button', { name: 'OK' }).click()
  const place = dialog.getByRole('textbox', { name: 'Location' })
  const [complaint, box] = [(await dialog.getByRole('alert').boundingBox())!, (await place.boundingBox())!]
  assert.ok(complaint.y >= box.y + box.height && box.width > complaint.width / 2)
  await place.fill('F2')
  await place.press('Enter')
  await dialog.waitFor({ state: 'detached' })
  assert.deepEqual(await page.evaluate(() => app.sheet.pivots[0]?.anchor), { r: 1, c: 5 })
})

test('a caption typed into a cell is stored once', async () => {
  const page = await openSales()
  await page.evaluate(() => {
    app.createPivot(app.parsePivotSource('$A$1:$C$13')!, null, { fields: { rows: ['Region'], vals: [{ f: 'Sales' }] } })
    app.selectCell(2, 1)
    app.grid.canvas.focus()
  })
  await page.keyboard.type('Sold')
  await page.keyboard.press('Enter')
  const state = () => page.evaluate(() => [app.sheet.getValue(2, 1), app.editor.active, app.undo.undos.at(-1)?.label])
  assert.deepEqual(await state(), ['Sold', false, 'Typing'])
  await page.keyboard.press('Control+z')
  assert.deepEqual(await state(), ['Sum of Sales', false, 'Insert PivotTable'])

  // Going through the formula bar changes nothing, and needs no message.
  await page.keyboard.press('ArrowDown')
  const text = page.getByRole('textbox', { name: 'Formula bar' })
  await text.focus()
  await text.press('Tab')
  assert.deepEqual(await page.evaluate(() => [app.editor.active, app.dialogs.anyOpen]), [false, false])
})

test('a field is dragged from one area to another', async () => {
  const page = await openSales()
  await page.evaluate(() => {
    app.createPivot(app.parsePivotSource('$A$1:$C$13')!, null, {
      fields: { rows: ['Region', 'Day'], vals: [{ f: 'Sales' }] },
    })
  })
  const pane = page.getByRole('region', { name: 'PivotTable Fields' })
  const area = (name: string) => pane.getByRole('list', { name })
  await area('Rows').getByText('Day').dragTo(area('Columns'))
  assert.equal(await fields(page), ' | Day | Region | Sales')
  await pane.getByText('Region').first().dragTo(area('Values'))
  assert.equal(await fields(page), ' | Day | Region | Sales,Region')
})

test('in a long list of items only what is looked for stays', async () => {
  const page = await openSales()
  await page.evaluate(() => {
    for (let r = 1; r <= 12; r++) app.wb.setValue(app.sheet, r, 0, `Town ${r}`)
    app.createPivot(app.parsePivotSource('$A$1:$C$13')!, null, { fields: { rows: ['Region'], vals: [{ f: 'Sales' }] } })
    void app.pivotItemFilter(app.pivotHere()!, 'Region')
  })
  const dialog = page.getByRole('dialog', { name: 'Filter Region' })
  const towns = () => page.evaluate(() => [3, 4, 5, 6].map(r => app.sheet.getValue(r, 0)))
  await dialog.getByLabel('Search').fill('town 1')
  await page.keyboard.press('Enter')
  await dialog.waitFor({ state: 'detached' })
  assert.deepEqual(await towns(), ['Town 1', 'Town 10', 'Town 11', 'Town 12'])

  await page.evaluate(() => void app.pivotItemFilter(app.pivotHere()!, 'Region'))
  await dialog.getByLabel('Search').fill('11')
  await dialog.getByLabel('(Select All Search Results)').uncheck()
  await page.keyboard.press('Enter')
  await dialog.waitFor({ state: 'detached' })
  assert.deepEqual(await towns(), ['Town 1', 'Town 10', 'Town 12', 'Grand Total'])
})

test('a protected sheet can leave its pivot tables in use', async () => {
  const page = await openSales()
  await page.evaluate(() => {
    app.createPivot(app.parsePivotSource('$A$1:$C$13')!, null, { fields: { rows: ['Region'], vals: [{ f: 'Sales' }] } })
    app.selectCell(2, 0)
    void app.dialogs.protectSheet()
  })
  const dialog = page.getByRole('dialog', { name: 'Protect Sheet' })
  await dialog.getByLabel('Use PivotTables and their slicers').check()
  await dialog.getByRole('button', { name: 'OK' }).click()
  await dialog.waitFor({ state: 'detached' })
  const isRefused = await page.evaluate(() => {
    const { sheet } = app
    const cells = [{ r1: 9, c1: 9, r2: 9, c2: 9 }]
    const types = ['pivots', 'contents'] as const
    return types.map(type =>
      app.refusesChange({ type: 'cells', sheet, rects: [], changes: [{ type, sheet, rects: cells }] }),
    )
  })
  assert.deepEqual(isRefused, [false, true])
})

test('the pane that comes with a report leaves the clicked cell selected and in sight', async () => {
  const page = await openSales()
  await page.evaluate(() => {
    app.createPivot(
      app.parsePivotSource('$A$1:$C$13')!,
      { r: 2, c: 18 },
      { fields: { rows: ['Region'], vals: [{ f: 'Sales' }] } },
    )
    app.selectCell(0, 0)
    app.grid.scrollIntoView(0, 0)
  })
  // Clicks that belong together are near each other on a busy computer, too.
  await page.clock.pauseAt(await page.evaluate(() => Date.now() + 1000))
  await page.clock.runFor(1000)
  const { x, y } = await page.evaluate(() => {
    const { left, top } = app.grid.canvas.getBoundingClientRect()
    const box = app.grid.rectOf(3, 19, 3, 19)
    return { x: left + box.x + 40, y: top + box.y + 8 }
  })
  await page.mouse.move(x, y)
  await page.mouse.down()
  await page.clock.runFor(100)
  await page.mouse.move(x + 1, y + 1)
  await page.clock.runFor(300)
  await page.mouse.up()
  await page.clock.runFor(1000)
  const seen = await page.evaluate(() => {
    const { grid, range } = app
    return [range, app.isPaneOpen('pivot'), grid.placeOnPage(3, 19).width > 20]
  })
  assert.deepEqual(seen, [{ r1: 3, c1: 19, r2: 3, c2: 19 }, true, true])

  // The second click of a double click is for the cell, too, and not for what the pane has there.
  await page.evaluate(() => {
    app.selectCell(0, 0)
    app.grid.scrollIntoView(0, 0)
  })
  await page.clock.runFor(1000)
  await page.mouse.click(x, y)
  await page.clock.runFor(150)
  await page.mouse.click(x, y, { clickCount: 2 })
  await page.clock.runFor(1000)
  const report = await page.evaluate(() => [app.allPivots()[0]!.pv.vals.length, app.wb.sheets.length])
  assert.deepEqual(report, [1, 2])
})
