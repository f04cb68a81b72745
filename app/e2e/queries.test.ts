// Getting data by clicks alone: a file is looked at, corrected, loaded, and refreshed with its next edition.
import assert from 'node:assert/strict'
import { test } from 'node:test'
import { openPage } from './page.ts'

test('a file is looked at before it is loaded, and its next edition takes one click', async () => {
  const page = await openPage()
  await page.clock.resume()
  await page.evaluate(() => {
    const files = ['Code|Town|Units\n007|Alby|2\n012|"Bra|nd"|x', 'Code|Town|Units\n007|Alby|2.5']
    app.api.dataPick = async () => '/d/Units.txt'
    app.api.dataRead = async () => ({ base64: btoa(files.at(0)!), size: 0, mtime: 0 })
    Object.assign(globalThis, { nextEdition: () => files.shift() })
  })
  await page.getByRole('tab', { name: 'Data', exact: true }).click()
  await page.getByRole('button', { name: 'From Text/CSV' }).click()

  const dialog = page.getByRole('dialog', { name: 'Units.txt' })
  const cells = dialog.getByRole('gridcell')
  assert.deepEqual(await cells.allTextContents(), ['007', 'Alby', '2', '012', 'Bra|nd', 'x'])
  await dialog.getByLabel('Delimiter').selectOption('Comma')
  assert.deepEqual(await cells.allTextContents(), ['007|Alby|2', '012|"Bra|nd"|x'])
  await dialog.getByLabel('Delimiter').selectOption('Pipe')
  await dialog.getByTitle('Whole Number. Click to change the type').last().click()
  await page.locator('.menu').getByText('Decimal Number', { exact: true }).click()
  assert.deepEqual(await cells.allTextContents(), ['007', 'Alby', '2', '012', 'Bra|nd', 'Error'])
  await dialog.getByRole('button', { name: 'Load', exact: true }).click()

  const pane = page.getByRole('region', { name: 'Queries & Connections' })
  await pane.getByText('2 rows loaded. 1 error.').waitFor()
  const rows = (): Promise<unknown[]> =>
    page.evaluate(() => [1, 2].map(r => [0, 1, 2].map(c => String(app.sheet.getValue(r, c)))))
  assert.deepEqual(await rows(), [
    ['007', 'Alby', '2'],
    ['012', 'Bra|nd', '#VALUE!'],
  ])
  await page.evaluate('nextEdition()')
  await pane.getByRole('button', { name: 'Refresh', exact: true }).click()
  await pane.getByText('1 row loaded.').waitFor()
  assert.deepEqual(await rows(), [
    ['007', 'Alby', '2.5'],
    ['null', 'null', 'null'],
  ])
  await page.keyboard.press('Control+z')
  await pane.getByText('2 rows loaded. 1 error.').waitFor()
})

test('what is typed while a refresh waits for its file is entered afterwards, also beside the message that it is gone', async () => {
  const page = await openPage()
  await page.clock.resume()
  await page.evaluate(async () => {
    app.api.dataRead = async () => ({ base64: btoa('Town,Units\nAlby,2'), size: 0, mtime: 0 })
    const query = await app.newQuery('Units', { kind: 'text', path: 'units.csv' })
    await app.commitQuery({ ...query!, load: { to: 'table' } }, { isNew: true })
  })
  const read = { base64: btoa('Town,Units\nAlby,3'), size: 0, mtime: 0 }
  for (const [answer, typed] of [
    [read, '12345'],
    [{ error: 'The file is gone.' }, 'New York'],
  ] as const) {
    await page.evaluate(answer => {
      const { promise, resolve } = Promise.withResolvers<typeof answer>()
      app.api.dataRead = () => promise
      Object.assign(globalThis, { goOn: () => resolve(answer) })
      app.selectCell(0, 6)
      app.grid.canvas.focus()
    }, answer)
    await page.keyboard.press('Control+Alt+F5')
    await page.locator('.cover').waitFor({ state: 'attached' })
    await page.keyboard.type(`${typed}\n`)
    await page.evaluate('goOn()')
    if ('error' in answer) await page.locator('.dialog').getByRole('button', { name: 'OK' }).click()
    await page.waitForFunction(typed => app.sheet.getCell(0, 6)?.input === typed, typed)
  }
  assert.equal(await page.evaluate(() => app.sheet.getValue(1, 1)), 3)
})
