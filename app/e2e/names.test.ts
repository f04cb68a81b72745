// Whoever can't see a dialog hears what each of its fields is for.
import assert from 'node:assert/strict'
import { test } from 'node:test'
import { openPage } from './page.ts'

const DIALOGS = [
  ...['cfNewRule', 'cfManage', 'newNote', 'symbol', 'evaluateFormula', 'shareWorkbook', 'formatCells', 'pageSetup'],
  ...['find', 'sortDialog', 'dataValidation', 'solver', 'goalSeek', 'defineName', 'insertFunction', 'pivotTable'],
]

test('the fields and buttons of dialogs and of the window have names', async () => {
  const page = await openPage()
  await page.evaluate(() => {
    for (const [r, input] of ['Jobs', '2', '=A2*2'].entries()) app.wb.setInput(app.sheet, r, 0, input)
    app.selectCell(2, 0)
  })
  for (const id of [null, ...DIALOGS]) {
    await page.evaluate(id => id && app.ribbon.exec(id), id)
    if (id) await page.locator('.dialog').waitFor()
    const nameless = await page.evaluate(() =>
      [...document.querySelectorAll<HTMLInputElement>('input, select, textarea, button, [role=textbox]')]
        .filter(({ ariaLabel, title, labels, type, textContent }) => {
          const text = type === 'button' || type === 'submit' ? textContent : ''
          return !(ariaLabel || title || labels?.length || /[\p{L}\p{N}]/u.test(text))
        })
        .filter(field => field.checkVisibility() && !field.ariaHidden)
        .map(field => field.outerHTML.slice(0, 200)),
    )
    assert.deepEqual(nameless, [], id ?? 'the window')
    await page.evaluate(() => app.dialogs.closeAll())
  }
})
