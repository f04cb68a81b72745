import assert from 'node:assert/strict'
import { beforeEach, test } from 'node:test'
import { openPage, type Page } from '../../../../e2e/page.ts'

let page: Page
beforeEach(async () => {
  page = await openPage()
  await page.evaluate(() => {
    app.api.saveDialog = async () => '/d/Plan.quinta'
    app.api.writeFile = async ({ path, pieces }) => {
      for await (const _ of pieces ?? []);
      return { ok: true, size: 1, mtime: path.length }
    }
  })
})
const press = (name: string) => page.locator('.dialogFooter').getByText(name, { exact: true }).click()
const choose = async (name: string): Promise<void> => {
  await page.evaluate(name => {
    const item = app.sensitivityMenuItems().find(({ label }) => label === name)
    item?.run?.()
  }, name)
  await page.clock.runFor(50)
}
const label = () => page.evaluate(() => app.wb.sensitivity?.name)

test('a stricter label is applied at once, a less strict one after a question, and undo knows both', async () => {
  await choose('Public')
  await choose('Confidential')
  assert.equal(await label(), 'Confidential')
  assert.match((await page.locator('#docTitle').textContent()) ?? '', /Confidential/)
  await choose('Public')
  await press('Cancel')
  assert.equal(await label(), 'Confidential')
  await choose('Remove Label')
  await press('Remove Label')
  assert.deepEqual([await label(), await page.locator('#sensitivityStatus').count()], [undefined, 0])
  await page.evaluate(() => app.doUndo())
  assert.equal(await page.locator('#sensitivityStatus').textContent(), 'Confidential')
  assert.deepEqual(
    await page.evaluate(() => {
      const facts = { page: 1, pages: 1, file: 'Plan', sheet: 'Sheet1', now: 0 }
      return app.printer.headerTexts('header', 'Costs', facts)
    }),
    ['', 'Costs', 'Confidential'],
  )
  await page.evaluate(() => {
    const labels = app.sensitivityLabels().map(own => ({ ...own, header: `${own.name}: board only` }))
    app.settings.sensitivity = { labels }
  })
  await choose('Confidential')
  assert.equal(await page.evaluate(() => app.wb.sensitivity?.header), 'Confidential: board only')
})

test('saving asks for a label where the rules want one, and new workbooks get theirs unasked', async () => {
  await page.evaluate(() => {
    app.settings.sensitivity = { requireOnSave: true }
    void app.save()
  })
  await page.clock.runFor(50)
  await press('OK')
  await page.getByText('General', { exact: true }).click()
  await press('OK')
  await page.clock.runFor(50)
  assert.deepEqual(await page.evaluate(() => [app.wb.sensitivity?.name, app.filePath]), ['General', '/d/Plan.quinta'])
  await page.evaluate(async () => {
    app.settings.sensitivity = { defaultLabel: 'Public' }
    const Workbook = app.wb.constructor as new () => typeof app.wb
    await app.loadWorkbook(new Workbook(), null, 'Book2')
  })
  assert.deepEqual(await page.evaluate(() => [app.wb.sensitivity?.name, app.dirty]), ['Public', false])
})
