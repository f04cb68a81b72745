// XML through a map: imported, mapped by mouse and keyboard, edited and exported.
import assert from 'node:assert/strict'
import { test } from 'node:test'
import { openPage } from './page.ts'

test('XML is imported, edited and exported through a map, by mouse and keyboard', async () => {
  const page = await openPage()
  await page.clock.resume()
  await page.evaluate(() => {
    const order = (id: number): string => `<order id="00${id}"><name>Zoé ${id}</name></order>`
    const text = `<?xml version="1.0" encoding="ISO-8859-1"?><orders day="2024-01-15">${[1, 2].map(order).join('')}</orders>`
    const written: (string | undefined)[] = []
    app.api.dataPick = async () => '/d/Orders.xml'
    app.api.dataRead = async () => ({ base64: btoa(text), size: 0, mtime: 0 })
    app.api.saveDialog = async () => '/d/Out.xml'
    app.api.writeFile = async ({ text }) => ({ ok: true, size: written.push(text) })
    Object.assign(globalThis, { written })
    app.options.showDeveloper = true
    app.ribbon.renderTabs()
    app.selectCell(2, 1)
  })
  await page.getByRole('tab', { name: 'Developer', exact: true }).click()
  const command = (name: string): Promise<void> =>
    page.locator('#ribbon').getByRole('button', { name, exact: true }).click()
  const cells = (): Promise<unknown[]> =>
    page.evaluate(() => [0, 2, 3, 4].map(r => [1, 2].map(c => app.sheet.getValue(r, c))))
  const filled = [
    ['id', 'name'],
    ['001', 'Zoé 1'],
    ['002', 'Zoé 2'],
  ]
  await command('Import')
  await page.getByText('Imported 2 rows from Orders.xml with orders_Map. 1 element of the file is not mapped').waitFor()
  assert.deepEqual(await cells(), [[null, null], ...filled])

  // The day goes to B1: into the pane with F6, along the elements with the arrows, mapped with Enter.
  await command('Source')
  const pane = page.getByRole('region', { name: 'XML Source' })
  await pane.getByText('Sheet1!B3').waitFor()
  await page.evaluate(() => {
    app.selectCell(0, 1)
    app.grid.canvas.focus()
  })
  await page.keyboard.press('F6')
  await page.keyboard.press('Tab')
  await page.keyboard.press('ArrowDown')
  await page.keyboard.press('Enter')
  await pane.getByText('Sheet1!B1').waitFor()
  await command('Import')
  await page.getByText('Imported 2 rows from Orders.xml with orders_Map.', { exact: true }).waitFor()
  assert.deepEqual(await cells(), [['2024-01-15', null], ...filled])

  // A row typed below the list belongs to it.
  await page.evaluate(() => {
    app.selectCell(5, 2)
    app.grid.canvas.focus()
  })
  await page.keyboard.type('Ada\n')
  await command('Export')
  await page.getByText('Exported Out.xml.').waitFor()
  const text = await page.evaluate<string>('written[0]')
  assert.match(text, /<orders day="2024-01-15">\n {2}<order id="001">\n {4}<name>Zoé 1<\/name>/)
  assert.match(text, /<order id="">\n {4}<name>Ada<\/name>\n {2}<\/order>\n<\/orders>\n$/)

  // One step back takes the typed row, the next ones the second import, the mapping, and the list with its map.
  for (let i = 0; i < 4; i++) await page.keyboard.press('Control+z')
  await pane.getByText('None yet.').waitFor()
  assert.deepEqual((await cells()).flat(), new Array(8).fill(null))
})

test('who imports a newer file hears when remarks beside the list belonged to other records', async () => {
  const page = await openPage()
  await page.clock.resume()
  const bring = (names: string): Promise<void> =>
    page.evaluate(async names => {
      const orders = names.split(' ').map(name => `<order><name>${name}</name><sum>5</sum></order>`)
      const base64 = btoa(`<orders>${orders.join('')}</orders>`)
      app.api.dataPick = async () => '/d/Orders.xml'
      app.api.dataRead = async () => ({ base64, size: 0, mtime: 0 })
      await app.xmlImport()
    }, names)
  const said = page.getByText('stayed in their rows')
  await bring('Ada Ben Cleo')
  await page.evaluate(() => {
    for (const [r, text] of ['Remark', 'called', 'paid', 'away'].entries()) app.wb.setInput(app.sheet, r, 2, text)
  })
  await bring('Ada Ben Cleo Dan')
  assert.equal(await said.count(), 0)
  await bring('Cleo Ada')
  await said.waitFor()
  assert.match((await said.textContent()) ?? '', /in "Remark"/)
})
