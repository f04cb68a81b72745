// Tools that stay beside the sheet during other work: what is watched, copied before, and said.
import assert from 'node:assert/strict'
import { test } from 'node:test'
import type { DictationEvent } from '../bridge.ts'
import { openPage } from './page.ts'

test('a formula is worked out with the Enter key, and its cell watched from anywhere', async () => {
  const page = await openPage()
  await page.evaluate(() => {
    for (const [r, input] of ['2', '=A1*(A1+1)'].entries()) app.wb.setInput(app.sheet, r, 0, input)
    app.selectCell(1, 0)
    void app.evaluateFormulaDialog()
  })
  const formula = page.locator('#evaluation')
  await formula.waitFor()
  assert.equal(await formula.locator('.next').textContent(), 'A1')
  for (let i = 0; i < 5; i++) await page.keyboard.press('Enter')
  assert.deepEqual([await formula.textContent(), await page.textContent('#evaluateNext')], ['=6', 'Restart'])
  await page.keyboard.press('Escape')

  await page.evaluate(() => void app.watchWindow())
  await page.getByRole('button', { name: 'Add Watch...' }).click()
  await page.evaluate(() => {
    app.activateSheet(app.wb.addSheet('Other'))
    app.act('Type', { type: 'workbook' }, () => void app.wb.setInput(app.wb.sheets[0]!, 0, 0, '3'))
  })
  const watched = page.getByRole('grid', { name: 'Watched cells' }).getByRole('row').nth(1)
  assert.equal(await watched.getByRole('gridcell').nth(4).textContent(), '12')
  await watched.dblclick()
  assert.deepEqual(await page.evaluate(() => [app.sheet.name, app.sel.active]), ['Sheet1', { r: 1, c: 0 }])
})

test('copied blocks are pasted below each other, and what is said is typed', async () => {
  const page = await openPage()
  await page.evaluate(() => {
    for (let r = 0; r < 3; r++) app.wb.setInput(app.sheet, r, 0, `item ${r}`)
  })
  for (const rect of [
    { r1: 1, c1: 0, r2: 2, c2: 0 },
    { r1: 0, c1: 0, r2: 0, c2: 0 },
  ]) {
    await page.evaluate(area => app.setSelection(area), rect)
    await page.keyboard.press('Control+c')
  }
  await page.evaluate(() => {
    app.selectCell(0, 2)
    void app.toggleClipPane()
  })
  await page.getByRole('button', { name: 'Paste All' }).click()
  await page.waitForFunction(() => app.sheet.getValue(2, 2) !== null)
  assert.deepEqual(await page.evaluate(() => [0, 1, 2].map(r => app.sheet.getValue(r, 2))), [
    'item 1',
    'item 2',
    'item 0',
  ])

  await page.evaluate(() => {
    app.api.dictateStart = async () => ({ ok: true })
    app.api.onDictate = hear => Object.assign(globalThis, { hear })
    app.selectCell(5, 2)
    void app.toggleDictate()
  })
  await page.getByText('Starting Windows speech recognition').waitFor()
  const say = (text: string) =>
    page.evaluate(event => Reflect.get(globalThis, 'hear')(event), {
      type: 'text',
      text,
      confidence: 0.9,
    } satisfies DictationEvent)
  for (const phrase of ['sold', 'out', 'scratch that', '12 pens', 'next cell']) await say(phrase)
  assert.deepEqual(await page.evaluate(() => [app.sheet.getValue(5, 2), app.sel.active.r]), ['Sold 12 pens', 6])
  // The bar makes room for a cell that it would hide.
  const placeOfBar = async () => (await page.locator('.dictationBar').boundingBox())!
  const low = await placeOfBar()
  await page.evaluate(
    ({ x, y }) => {
      const { left, top } = app.grid.canvas.getBoundingClientRect()
      const { rows, cols } = app.grid.computeLayout()
      const [row, col] = [
        rows.findLast(({ y: start }) => start <= y - top),
        cols.findLast(({ x: start }) => start <= x - left),
      ]
      app.selectCell(row!.r, col!.c)
    },
    { x: low.x + 200, y: low.y + 15 },
  )
  await say('pens')
  assert.ok((await placeOfBar()).y + low.height < low.y)
  await say('stop listening')
  await page.getByText('Dictation is off.').waitFor()
})

test('cells go to the same place on other sheets, but on a protected one only into its free ranges', async () => {
  const page = await openPage()
  const filled = () => page.evaluate(() => app.wb.sheets.map(sheet => [sheet.getValue(0, 0), sheet.getValue(0, 1)]))
  await page.evaluate(() => {
    for (const name of ['Feb', 'Mar', 'Secret']) app.wb.addSheet(name)
    app.wb.sheets[3]!.hidden = true
    app.wb.setInput(app.sheet, 0, 0, '5')
    app.wb.setInput(app.sheet, 0, 1, '=A1*2')
    app.wb.setInput(app.wb.sheets[2]!, 0, 0, '7')
    app.wb.sheets[2]!.protection = {}
    app.setSelection({ r1: 0, c1: 0, r2: 0, c2: 1 })
    void app.fillAcross()
  })
  const ok = page.getByRole('button', { name: 'OK' })
  await ok.click()
  await page.getByText('protected').first().waitFor()
  await ok.click()
  const none = [null, null]
  assert.deepEqual(await filled(), [[5, 10], none, [7, null], none])

  await page.evaluate(() => {
    app.wb.sheets[2]!.allowRanges = [{ title: 'Input', range: { r1: 0, c1: 0, r2: 9, c2: 9 } }]
    void app.fillAcross()
  })
  await ok.click()
  await page.getByText('There\'s already data in A1:B1 on "Mar".').waitFor()
  await ok.click()
  await page.getByText('Filled 2 sheets.').waitFor()
  assert.deepEqual(await filled(), [[5, 10], [5, 10], [5, 10], none])
  await page.keyboard.press('Control+z')
  assert.deepEqual(await filled(), [[5, 10], none, [7, null], none])

  // Of grouped sheets only those are meant.
  await page.evaluate(() => {
    app.setGroup([app.wb.sheets[1]!.uid])
    void app.fillAcross()
  })
  await ok.click()
  await page.getByText('Filled 1 sheet.').waitFor()
  assert.equal(await page.getByText('was changed').count(), 0)
  assert.deepEqual(await filled(), [[5, 10], [5, 10], [7, null], none])
})
