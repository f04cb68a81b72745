// For people who hear the window, or see it in colours of their own.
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

test('in the colours of a high contrast theme, what is chosen shows', async () => {
  const page = await openPage()
  await page.emulateMedia({ forcedColors: 'active' })
  await page.evaluate(() => app.ribbon.exec('formatCells'))
  await page.locator('.dialog').waitFor()
  const isMarked = (chosen: string, other: string): Promise<boolean> =>
    page.evaluate(
      selectors => {
        const [first, second] = selectors.map(selector => getComputedStyle(document.querySelector(selector)!))
        return first!.backgroundColor !== second!.backgroundColor
      },
      [chosen, other],
    )
  assert.ok(await isMarked('#ribbonTabs [aria-selected=true]', '#ribbonTabs [aria-selected=false]'))
  assert.ok(await isMarked('.dialog .tabName:has(:checked)', '.dialog .tabName:not(:has(:checked))'))
  assert.ok(await isMarked('.dialog .row:has(:checked)', '.dialog .row:not(:has(:checked))'))
  assert.ok(await isMarked('#viewButtons [aria-pressed=true]', '#viewButtons [aria-pressed=false]'))
})
