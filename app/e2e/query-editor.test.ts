// Cleaning data by clicks alone: three messy exports of a shop become one table, which next month takes one click.
import assert from 'node:assert/strict'
import { test } from 'node:test'
import { openPage, type Page } from './page.ts'

const month = (name: string, more = ''): string => `Report ${name};;;
Order;Town/Region;Apples;Pears
${name}-1;Alby/North;10;2
;;;
${name}-2;Creek/West;;x
Total;;10;2
${more}`

async function openWith(files: { [path: string]: string }): Promise<Page> {
  const page = await openPage()
  await page.clock.resume()
  await page.evaluate(given => {
    app.api.dataRead = async path => {
      const text = given[path]
      return text === undefined ? { error: `${path} is gone.` } : { base64: btoa(text), size: 0, mtime: 0 }
    }
    Object.assign(globalThis, { files: given })
  }, files)
  return page
}

const statusOf = (page: Page, text: string) => page.getByRole('status').getByText(text, { exact: true }).waitFor()

test('three messy exports become one table, and a changed one is refreshed and undone', async () => {
  const page = await openWith({ jan: month('Jan'), feb: month('Feb'), mar: month('Mar') })
  await page.evaluate(async () => {
    for (const name of ['feb', 'mar']) {
      const query = await app.newQuery(name, { kind: 'text', path: name })
      await app.commitQuery({ ...query!, load: { to: 'none' } }, { isNew: true })
    }
    void app.openQueryEditor((await app.newQuery('All', { kind: 'text', path: 'jan' }))!, { isNew: true })
  })
  const editor = page.getByRole('dialog', { name: 'All - Power Query Editor' })
  const tool = (name: string) => editor.getByRole('button', { name, exact: true }).click()
  const pick = (name: string) => page.locator('.menu').last().getByText(name, { exact: true }).click()
  const column = (name: string) => editor.getByRole('columnheader').filter({ hasText: name })
  const dialog = (name: string) => page.getByRole('dialog', { name, exact: true })
  const ok = (name: string) => dialog(name).getByRole('button', { name: 'OK' }).click()

  await statusOf(page, '4 COLUMNS, 6 ROWS')
  await tool('Append Queries')
  for (const name of ['feb', 'mar']) await dialog('Append').getByLabel(name).check()
  await ok('Append')
  await statusOf(page, '4 COLUMNS, 18 ROWS')
  await tool('Remove Rows ▾')
  await pick('Remove Top Rows...')
  await ok('Remove Top Rows')
  await tool('Use First Row as Headers ▾')
  await pick('Use First Row as Headers')
  await column('Town/Region').getByLabel('Sort and filter').click()
  for (const text of ['(null)', 'Town/Region']) await page.locator('.menu').getByLabel(text, { exact: true }).uncheck()
  await page.locator('.menu').getByRole('button', { name: 'OK' }).click()
  await statusOf(page, '4 COLUMNS, 6 ROWS')
  await column('Town/Region').click()
  await tool('Split Column')
  await dialog('Split Column by Delimiter').getByLabel('Delimiter', { exact: true }).selectOption('Custom')
  await dialog('Split Column by Delimiter').getByLabel('Custom delimiter').fill('/')
  await ok('Split Column by Delimiter')
  await column('Apples').click()
  await column('Pears').click({ modifiers: ['Control'] })
  await column('Pears').click({ button: 'right' })
  await pick('Unpivot Columns')
  await column('Value').getByLabel('Whole Number').click()
  await pick('Whole Number')
  await statusOf(page, '5 COLUMNS, 9 ROWS   ·   3 ERRORS')
  await column('Value').click({ button: 'right' })
  await pick('Remove Errors')
  await column('Town/Region.2').click()
  await tool('Group By')
  await dialog('Group By').getByLabel('Operation 1').selectOption('Sum')
  await dialog('Group By').getByLabel('Column 1').selectOption('Value')
  await ok('Group By')
  await statusOf(page, '2 COLUMNS, 1 ROW')
  await tool('Close & Load')
  await editor.waitFor({ state: 'detached' })

  const total = (): Promise<unknown> => page.evaluate(() => app.sheet.getValue(1, 1))
  assert.equal(await total(), 36)
  await page.evaluate(
    text => Object.assign(globalThis, { files: Object.assign(Reflect.get(globalThis, 'files'), { feb: text }) }),
    month('Feb', 'Feb-9;Alby/North;100;'),
  )
  await page.evaluate(() => app.refreshAllData())
  assert.equal(await total(), 136)
  await page.keyboard.press('Control+z')
  assert.equal(await total(), 36)
})

test('who unticks one of the values that a search found keeps the others of these', async () => {
  const page = await openWith({ a: 'Town,Units\nAlby,1\nAlder,2\nAlm,3\nBorg,4' })
  await page.evaluate(async () => {
    void app.openQueryEditor((await app.newQuery('A', { kind: 'text', path: 'a' }))!, { isNew: true })
  })
  await statusOf(page, '2 COLUMNS, 4 ROWS')
  await page.getByRole('columnheader').filter({ hasText: 'Town' }).getByLabel('Sort and filter').click()
  const menu = page.locator('.menu')
  await menu.getByPlaceholder('Search').fill('al')
  await menu.getByLabel('Alder').uncheck()
  await menu.getByRole('button', { name: 'OK' }).click()
  await statusOf(page, '2 COLUMNS, 2 ROWS')
})

test('steps survive a source that is gone, and a window that is closed', async () => {
  const page = await openWith({ a: 'Town,Units\nAlby,1' })
  await page.evaluate(async () => {
    void app.openQueryEditor((await app.newQuery('A', { kind: 'text', path: 'a' }))!, { isNew: true })
  })
  await statusOf(page, '2 COLUMNS, 1 ROW')
  // Typing what to look for is enough to filter by it.
  await page.getByRole('columnheader').filter({ hasText: 'Town' }).getByLabel('Sort and filter').click()
  await page.locator('.menu').getByPlaceholder('Search').fill('ALB')
  await page.locator('.menu').getByPlaceholder('Search').press('Enter')
  await statusOf(page, '2 COLUMNS, 1 ROW')
  await page.getByRole('columnheader').filter({ hasText: 'Units' }).click()
  await page.keyboard.press('Delete')
  await statusOf(page, '1 COLUMN, 1 ROW')
  await page.evaluate(() => Reflect.deleteProperty(Reflect.get(globalThis, 'files'), 'a'))
  await page.getByRole('button', { name: 'Close & Load', exact: true }).click()
  await page.getByRole('alertdialog', { name: 'Get Data' }).getByRole('button', { name: 'Cancel' }).click()
  const steps = (): Promise<unknown> => page.evaluate(() => app._queryEditor?.draft.steps.map(({ type }) => type))
  assert.deepEqual(await steps(), ['promote', 'changeType', 'filter', 'removeCols'])
  assert.equal(await page.evaluate(() => app.isPristine()), false, 'a file that opens takes another window')
  await page.evaluate(() => void app.requestClose())
  await page.getByText('Cancel', { exact: true }).click()
  assert.deepEqual(await steps(), ['promote', 'changeType', 'filter', 'removeCols'])
  await page.keyboard.press('Escape')
  await page.getByRole('button', { name: 'Discard' }).click()
  await page.locator('.qe').waitFor({ state: 'detached' })
  assert.deepEqual(await page.evaluate(() => [app.wb.queries.length, app.undo.undos.length]), [0, 0])
})
