// The window of the data model: relating tables with the mouse, and making a measure.
import assert from 'node:assert/strict'
import { test } from 'node:test'
import { openPage, type Page } from './page.ts'

/** A sheet with tables of sales and customers. */
async function openSales(): Promise<Page> {
  const page = await openPage()
  await page.evaluate(() => {
    const { wb, sheet } = app
    const lists = {
      Sales: [
        ['Customer', 'Region', 'Amount'],
        ...Array.from({ length: 12 }, (_, i) => [i % 3, i % 2 ? 'East' : 'West', i]),
      ],
      Customers: [
        ['Customer', 'Town'],
        [0, 'Ilion'],
        [1, 'Rome'],
        [2, 'Troy'],
      ],
    }
    for (const [at, [name, rows]] of Object.entries(lists).entries()) {
      for (const [r, row] of rows.entries()) for (const [i, v] of row.entries()) wb.setValue(sheet, r, at * 4 + i, v)
      wb.addTable(sheet, { r1: 0, c1: at * 4, r2: rows.length - 1, c2: at * 4 + rows[0]!.length - 1 }, { name })
    }
  })
  return page
}

test('tables are related by a drag, and a measure comes out of a formula', async () => {
  const page = await openSales()
  await page.evaluate(() => {
    for (const table of ['Sales', 'Customers']) app.tableForModel({ table })
    void app.powerPivotWindow('Sales', 'diagram')
  })
  const column = (table: string) => page.locator(`[data-table=${table}][data-column=Customer]`)
  await column('Customers').hover()
  await page.mouse.down()
  await column('Sales').hover()
  await page.mouse.up()
  assert.deepEqual(await page.evaluate(() => app.wb.model!.rels.map(({ ft, tt }) => [ft, tt])), [
    ['Sales', 'Customers'],
  ])

  await page.getByRole('button', { name: 'New Measure' }).click()
  await page.getByLabel('Measure name:').fill('Total')
  await page.getByRole('textbox', { name: 'Formula', exact: true }).focus()
  await page.keyboard.press('Control+End')
  await page.keyboard.type('SUM(amo')
  await page.keyboard.press('Enter')
  await page.getByRole('button', { name: 'Check formula' }).click()
  await page.locator('.formulaMessage[data-kind=bad]').waitFor()
  await page.keyboard.type(')')
  await page.getByRole('button', { name: 'OK' }).click()
  await page.getByRole('button', { name: 'Data View' }).click()
  assert.match(await page.locator('.measureRow').innerText(), /Total\s+SUM\(Sales\[Amount\]\)\s+66/)
  // Its format says more than the dialog can.
  await page.evaluate(() => {
    const measure = app.wb.model!.measures[0]!
    measure.fmt = '#,##0 "pcs"'
    void app.measureDialog(measure)
  })
  const dialog = page.getByRole('dialog', { name: 'Edit Measure' })
  const format = () => page.evaluate(() => app.wb.model!.measures[0]!.fmt)
  await dialog.getByLabel('Description:').fill('All pieces')
  await dialog.getByRole('button', { name: 'OK' }).click()
  await dialog.waitFor({ state: 'detached' })
  assert.equal(await format(), '#,##0 "pcs"')
})
