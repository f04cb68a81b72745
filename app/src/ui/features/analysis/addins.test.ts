import assert from 'node:assert/strict'
import { test } from 'node:test'
import { openPage } from '../../../../e2e/page.ts'

test('reference boxes take the cells that are selected while their dialog is open', async () => {
  const page = await openPage()
  await page.evaluate(() => {
    app.wb.addSheet('Q1 data')
    const boxes = app.refBoxes()
    const body = document.createElement('div')
    const count = boxes.other(document.createElement('input'))
    body.append(boxes.make('old'), boxes.make('second'), count)
    app.dialogs.modal('Cells', body, undefined, { nomask: true, onClose: () => boxes.release() })
  })
  await page.clock.runFor(50)
  const texts = (): Promise<string[]> =>
    page.locator('.dialog input').evaluateAll(all => all.map(box => (box instanceof HTMLInputElement ? box.value : '')))
  const cell = (c: number, r: number) => ({ x: 50 + c * 64, y: 30 + r * 20 })
  await page.locator('#grid').click({ position: cell(1, 2) })
  assert.deepEqual(await texts(), ['$B$3', 'second', ''])
  await page.keyboard.press('Tab')
  await page.evaluate(() => app.selectCols(2))
  assert.deepEqual(await texts(), ['$B$3', '$C:$C', ''])
  await page.evaluate(() => {
    app.activateSheet(app.wb.sheets[1]!)
    app.setSelection({ r1: 1, c1: 1, r2: 8, c2: 3 })
    app.selectCell(0, 0, false, true)
  })
  assert.deepEqual(await texts(), ['$B$3', "'Q1 data'!$B$2:$D$9,'Q1 data'!$A$1", ''])
  await page.keyboard.press('Tab')
  await page.evaluate(() => app.selectCell(5, 5))
  assert.equal((await texts())[2], '')
  await page.keyboard.press('Escape')
  await page.evaluate(() => app.selectCell(5, 5))
  assert.equal(await page.evaluate(() => app._refTarget), null)
})

test('add-ins that are switched off leave the Data tab', async () => {
  const page = await openPage()
  await page.evaluate(() => {
    app.ribbon.choose('data')
    void app.addinsDialog()
  })
  await page.clock.runFor(50)
  const solver = page.getByRole('button', { name: 'Solver', exact: true })
  assert.equal(await solver.count(), 1)
  for (const name of ['Analysis ToolPak', 'Solver Add-in']) await page.getByLabel(name).click()
  await page.keyboard.press('Enter')
  await solver.waitFor({ state: 'detached' })
  assert.equal(await page.locator('.toast').count(), 0)
})
