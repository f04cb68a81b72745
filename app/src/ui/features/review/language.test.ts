import assert from 'node:assert/strict'
import { before, test } from 'node:test'
import { openPage, type Page } from '../../../../e2e/page.ts'

let page: Page
before(async () => {
  page = await openPage()
  page.setDefaultTimeout(20_000)
  await page.evaluate(() => {
    const senses = [{ pos: 'adjective', gloss: 'of great size', syn: ['large'], ant: ['small'] }]
    Object.assign(app.api, { thesaurus: async () => ({ senses }) })
    app.api.aiModels = async () => ({ models: ['one', 'two'] })
    app.api.aiAsk = async ({ model }) => ({ text: `{"items":["=${model}","1/2"]}` })
  })
})
const fill = (texts: readonly string[]) =>
  page.evaluate(texts => {
    for (const [r, text] of texts.entries()) app.wb.setValue(app.sheet, r, 0, text)
    app.selectCell(0, 0)
    app.grid.canvas.focus()
  }, texts)
const values = () => page.evaluate(() => [0, 1].map(r => app.sheet.getValue(r, 0)))

test('a synonym takes the place of its word, with its capital', async () => {
  await fill(['Big dog', 'x'])
  await page.keyboard.press('Shift+F7')
  await page.getByText('large', { exact: true }).click()
  await page.getByRole('menu').getByText('Insert', { exact: true }).click()
  assert.deepEqual(await values(), ['Large dog', 'x'])
})

test('translations are texts, and go only where the translated text still is', async () => {
  await fill(['a', 'b'])
  await page.evaluate(() => {
    app.extendTo(1, 0)
    void app.translatePane()
  })
  const pane = page.locator('.languagePane')
  await pane.getByText('Translate', { exact: true }).click()
  await page.evaluate(() => void app.wb.setValue(app.sheet, 1, 0, 'mine'))
  await pane.getByText('Insert', { exact: true }).click()
  assert.deepEqual(await values(), ['=two', 'mine'])
  await page.evaluate(() => app.doUndo())
  assert.deepEqual(await values(), ['a', 'mine'])
})

test('the translator takes what is selected when it is asked', async () => {
  await fill(['', 'b'])
  await page.evaluate(() => void app.translatePane())
  const start = page.locator('.languagePane').getByText('Translate', { exact: true })
  assert.equal(await start.isDisabled(), true)
  await page.evaluate(() => {
    app.api.aiAsk = async ({ prompt }) => ({ text: `{"items":["${prompt.endsWith('["b"]') ? 'right' : 'wrong'}"]}` })
    app.selectCell(1, 0)
  })
  await start.click()
  await page.evaluate(() => app.selectCell(0, 0))
  await page.locator('.languagePane').getByText('Insert', { exact: true }).click()
  assert.deepEqual(await values(), ['', 'right'])
})

test('many texts are translated in parts, and what was left out is told', async () => {
  const texts = Array.from({ length: 300 }, (_, i) =>
    i === 7 ? 'x'.repeat(16_000) : i === 9 ? 'odd' : `text ${i % 250}`,
  )
  await fill(texts)
  await page.evaluate(() => {
    app.api.aiAsk = async ({ prompt }) => {
      const items: string[] = JSON.parse(prompt.slice(prompt.indexOf('Items:\n') + 7))
      // It forgets one text, and those that come with it are asked for again.
      return { text: JSON.stringify({ items: items.filter(item => item !== 'odd').map(item => `${item}!`) }) }
    }
    app.selectCell(0, 0)
    app.extendTo(299, 0)
    void app.translatePane()
  })
  const pane = page.locator('.languagePane')
  await pane.getByText('Translate', { exact: true }).click()
  await pane.getByText("1 text wasn't translated: the AI model takes 15,000 characters at once.").waitFor()
  await pane.getByText("1 text wasn't translated: the AI model gave nothing").waitFor()
  await pane.getByText('Insert', { exact: true }).click()
  const now = await page.evaluate(() => Array.from({ length: 300 }, (_, r) => app.sheet.getValue(r, 0)))
  assert.deepEqual(
    now,
    texts.map((text, i) => (i === 7 || i === 9 ? text : `${text}!`)),
  )
})
