// Workbook packages in a real browser, which unpacks them, shows how far it is, and stays free meanwhile.
import assert from 'node:assert/strict'
import { randomBytes } from 'node:crypto'
import { test } from 'node:test'
import { label, number, workbookFile } from '../src/engine/files/legacy/xls-fixture.ts'
import { writeXlsx } from '../src/engine/files/package/index.ts'
import { Workbook } from '../src/engine/index.ts'
import { openPage } from './page.ts'

test('a large package shows its progress; who gives up keeps what was there', async () => {
  const wb = new Workbook()
  const [sheet] = wb.sheets
  wb.batch(() => {
    for (let r = 0; r < 20_000; r++) wb.setInput(sheet!, r, 0, String(r), { recalc: false })
  })
  sheet!.background = { src: `data:image/png;base64,${randomBytes(1_500_000).toString('base64')}` }
  const bytes = await writeXlsx(wb)

  const page = await openPage()
  // The window paints only when its clock goes on, so that there is time to give up.
  await page.clock.pauseAt(await page.evaluate(() => Date.now() + 60_000))
  await page.evaluate(base64 => {
    const file = { path: '/d/Large.xlsx', kind: 'xlsx' as const, base64, bytes: Uint8Array.fromBase64(base64) }
    app.api.readFile = async () => file
    void app.openPath(file.path)
  }, bytes.toBase64())
  // A frame takes 16 ms: at most one is painted at a time, so a text that was missed is followed by the next.
  while ((await page.getByText(/Opening Large\.xlsx… (\d+%|working)/).count()) === 0) {
    await page.clock.runFor(10)
    assert.equal(await page.evaluate(() => app.fileName), 'Book1', 'it opened without a word')
  }
  await page.locator('.cover button').click()
  await page.clock.resume()
  await page.locator('.cover').waitFor({ state: 'detached' })
  assert.deepEqual(await page.evaluate(() => [app.fileName, app.wb.sheets[0]!.cells.size]), ['Book1', 0])

  const value = await page.evaluate(async () => {
    await app.openPath('/d/Large.xlsx')
    return [app.fileName, app.sheet.getValue(19_999, 0)]
  })
  assert.deepEqual(value, ['Large.xlsx', 19_999])
})

test('the reader of old workbooks comes with the first of them', async () => {
  const base64 = workbookFile({ sheets: { Budget: [number(1, 2, 40), label(0, 0, 'Old')] } }).toBase64()
  const page = await openPage()
  const opened = await page.evaluate(
    async file => {
      app.api.readFile = async () => file
      await app.openPath(file.path)
      return [app.fileName, app.filePath, app.sheet.name, app.sheet.getValue(1, 2)]
    },
    { path: '/d/Old.xls', kind: 'xls' as const, base64 },
  )
  assert.deepEqual(opened, ['Old.xls', null, 'Budget', 40])
  await page.getByText('your .xls file is not changed').waitFor()
})
