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
