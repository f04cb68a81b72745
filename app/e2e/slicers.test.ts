// Slicers and timelines with the keyboard and the wheel.
import assert from 'node:assert/strict'
import { test } from 'node:test'
import { openPage, type Page } from './page.ts'

/** A table with 12 products over 24 months, a pivot table of it, and a slicer and a timeline for that. */
async function openSales(): Promise<Page> {
  const page = await openPage()
  await page.evaluate(() => {
    const { wb, sheet } = app
    const rows = Array.from({ length: 48 }, (_, i) => [`Item ${10 + (i % 12)}`, 45_000 + i * 15, 1])
    wb.batch(() => {
      for (const [r, row] of [['Product', 'Date', 'Units'], ...rows].entries()) {
        for (const [c, value] of row.entries()) wb.setValue(sheet, r, c, value)
        if (r > 0) wb.setStyle(sheet, r, 1, { numFmt: 'm/d/yyyy' })
      }
      wb.addTable(sheet, { r1: 0, c1: 0, r2: 48, c2: 2 }, { name: 'Sales' })
    })
    const fields = { rows: ['Product'], vals: [{ f: 'Units' }] }
    const pivot = app.createPivot({ table: 'Sales' }, { r: 0, c: 4 }, { fields })!
    app.insertTimelines({ sheet, pivot }, ['Date'])
    app.insertSlicers({ sheet, pivot }, ['Product'])
  })
  return page
}

const state = (page: Page) =>
  page.evaluate(() => {
    const { sheet } = app
    const [timeline, slicer] = app.objList()
    const { out } = sheet.pivots[0]!
    return {
      total: sheet.getValue(out!.r2, out!.c2),
      sel: timeline?.kind === 'timeline' ? timeline.sel : null,
      first: app.slicerScreenRect(slicer!, 'Item 10') !== null,
      last: app.slicerScreenRect(slicer!, 'Item 21') !== null,
      spoken: document.querySelector('.spoken')?.textContent,
    }
  })

test('keys go through buttons and periods, and the wheel scrolls them', async () => {
  const page = await openSales()
  const press = async (keys: string): Promise<void> => {
    for (const key of keys.split(' ')) await page.keyboard.press(key)
  }
  await page.evaluate(() => app.grid.canvas.focus())
  await press('Enter ArrowDown Space')
  let now = await state(page)
  assert.deepEqual([now.total, now.first, now.spoken], [4, true, 'Item 11, selected, 2 of 12'])
  await press('Shift+ArrowDown End')
  now = await state(page)
  assert.deepEqual([now.total, now.first, now.last], [8, false, true])

  const box = (await page.evaluate(() => app.slicerScreenRect(app.objList()[1]!, 'Item 21')))!
  await page.mouse.move(box.x + 5, box.y + 5)
  await page.mouse.wheel(0, -100)
  await page.waitForFunction(() => app.slicerScreenRect(app.objList()[1]!, 'Item 21') === null)
  assert.equal(await page.evaluate(() => app.grid.view.top), 0)

  await press('Escape Shift+Tab Enter ArrowRight Shift+ArrowRight')
  now = await state(page)
  // The dates begin in March: April and May are left.
  assert.equal(now.sel!.to - now.sel!.from + 1, 61)
})
