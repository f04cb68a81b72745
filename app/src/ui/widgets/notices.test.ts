import assert from 'node:assert/strict'
import { test } from 'node:test'
import { openPage } from '../../../e2e/page.ts'

test('who was away reads what was said meanwhile', async () => {
  const page = await openPage()
  const notices = (): Promise<number> => page.getByText('keep a recovery copy').count()
  await page.evaluate(() => {
    app.api.recoverSave = async () => false
    app.grid.canvas.focus()
  })
  await page.keyboard.type('5')
  await page.keyboard.press('Enter')
  await page.clock.runFor(60 * 60_000)
  assert.equal(await notices(), 1)
  await page.mouse.move(300, 300)
  await page.clock.runFor(5000)
  await page.mouse.move(310, 300)
  assert.equal(await notices(), 1)
  await page.clock.runFor(6000)
  assert.equal(await notices(), 0)
})

test('a notice goes with its sheet, and its button does nothing once it is untrue', async () => {
  const page = await openPage()
  const notices = (): Promise<number> => page.locator('.toast').count()
  const steps = await page.evaluate(() => {
    const { sheet } = app
    sheet.hiddenCols.add(6)
    app.unhideCols()
    sheet.hiddenCols.clear()
    document.querySelector<HTMLElement>('.toast button')!.click()
    return app.undo.undos.length
  })
  assert.deepEqual([steps, await notices()], [0, 0])

  await page.evaluate(() => {
    const { sheet } = app
    app.activateSheet(app.wb.addSheet('Results'))
    app.commitEdit({ uid: app.sheet.uid, r: 0, c: 0 }, '2-1')
    app.activateSheet(sheet)
  })
  assert.equal(await page.getByText('On "Results": "2-1" was taken as a date').count(), 1)
  await page.evaluate(() => {
    app.wb.deleteSheet(app.wb.getSheet('Results')!)
    app.refreshUI()
  })
  assert.equal(await notices(), 0)
})

test('who clicks a cell and types, as a notice says, reads no longer that a chart is selected', async () => {
  const page = await openPage()
  const notices = (): Promise<number> => page.getByText('Chart 1 is selected').count()
  await page.evaluate(() => {
    app.commitEdit({ uid: app.sheet.uid, r: 0, c: 0 }, '1')
    app.insertChart('line', 'plain')
    app.refusesCells()
  })
  assert.equal(await notices(), 1)
  await page.evaluate(() => {
    app.selectCell(5, 5)
    app.grid.canvas.focus()
  })
  await page.keyboard.type('4')
  await page.keyboard.press('Enter')
  await page.clock.runFor(1000)
  assert.equal(await notices(), 0)
})
