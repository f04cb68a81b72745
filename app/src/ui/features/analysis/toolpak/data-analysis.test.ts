import assert from 'node:assert/strict'
import { test } from 'node:test'
import { openPage, type Page } from '../../../../../e2e/page.ts'

/** A window with a small list on its sheet. */
async function withData(): Promise<Page> {
  const page = await openPage()
  await page.evaluate(() => {
    const rows = [
      ['Price', 'Area'],
      [312, 84],
      [455, 120],
      [268, 70],
      [389, 105],
    ]
    app.wb.batch(() => {
      rows.forEach((row, r) => {
        row.forEach((value, c) => void app.wb.setValue(app.sheet, r, c, value))
      })
    })
  })
  return page
}
const settle = (page: Page): Promise<void> => page.clock.runFor(50)

test('a tool is chosen and run by keyboard, and asks before it writes over data', async () => {
  const page = await withData()
  await page.evaluate(() => {
    app.setSelection({ r1: 0, c1: 0, r2: 4, c2: 1 })
    void app.dataAnalysisDialog()
  })
  await settle(page)
  await page.keyboard.type('Corr')
  await page.keyboard.press('Enter')
  await page.getByRole('dialog', { name: 'Correlation' }).waitFor()
  await settle(page)
  assert.equal(await page.getByLabel('Input Range:').inputValue(), '$A$1:$B$5')
  await page.keyboard.press('Enter')
  await page.getByText('Input range contains non-numeric data.').waitFor()
  await page.keyboard.press('Enter')
  await page.getByLabel('Labels in first row').check()
  await page.getByLabel('Output Range', { exact: true }).fill('B4')
  await page.keyboard.press('Enter')
  await page.getByText('Sheet1!$B$4:$D$6').waitFor()
  await page.keyboard.press('Escape')
  await page.getByLabel('Output Range', { exact: true }).fill('D2')
  // Passing through the name of a new sheet asks for none.
  await page.keyboard.press('Tab')
  await page.keyboard.press('Enter')
  await page.getByRole('dialog').waitFor({ state: 'detached' })
  const cells = () =>
    page.evaluate(() => [app.sheet.getValue(3, 3), app.sheet.getValue(3, 5), app.sheet.getValue(3, 1)])
  assert.deepEqual(await cells(), ['Area', 1, 70])
  await page.evaluate(() => app.undo.undo())
  assert.deepEqual(await cells(), [null, null, 70])
})

test('a range that is remembered still means its own sheet', async () => {
  const page = await withData()
  const inputOn = async (sheet: number): Promise<string> => {
    await page.evaluate(at => {
      app.activateSheet(app.wb.sheets[at]!)
      void app.toolDialog('Histogram')
    }, sheet)
    await settle(page)
    const text = await page.getByLabel('Input Range:').inputValue()
    await page.keyboard.press('Escape')
    return text
  }
  await page.evaluate(() => {
    app.wb.addSheet('Other')
    app.setSelection({ r1: 1, c1: 0, r2: 4, c2: 0 })
  })
  assert.equal(await inputOn(0), '$A$2:$A$5')
  assert.equal(await inputOn(1), 'Sheet1!$A$2:$A$5')
})

test('results in a new workbook reach its window once', async () => {
  const page = await withData()
  await page.evaluate(() => {
    app.api.newWindow = async path => {
      document.body.dataset.opened = path ?? ''
      return true
    }
    app.setSelection({ r1: 1, c1: 0, r2: 4, c2: 0 })
    void app.toolDialog('Histogram')
  })
  await page.getByLabel('New Workbook').check()
  await page.keyboard.press('Enter')
  await page.getByRole('dialog').waitFor({ state: 'detached' })
  const target = (await page.locator('body').getAttribute('data-opened')) ?? ''
  await page.evaluate(path => app.openPath(path), target)
  assert.deepEqual(await page.evaluate(() => [app.fileName, app.sheet.getValue(0, 1), app.dirty]), [
    'Book2',
    'Frequency',
    true,
  ])
  await page.evaluate(path => app.openPath(path), target)
  await page.getByText('its contents were not found').waitFor()
})
