// For people who hear the window, see it in colours of their own, or have only a keyboard.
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

test('the keyboard goes through a dialog without choosing anything, and finds a way out of every text', async () => {
  const page = await openPage()
  const focused = (): Promise<string> =>
    page.evaluate(() => {
      const at = document.activeElement as HTMLInputElement
      return at.ariaLabel || at.labels?.[0]?.textContent || at.textContent
    })
  const pressUntil = async (key: string, name: string): Promise<void> => {
    for (let i = 0; i < 30 && (await focused()) !== name; i++) await page.keyboard.press(key)
    assert.equal(await focused(), name)
  }
  await page.evaluate(() => app.ribbon.exec('pivotTable'))
  await page.getByLabel('Table or range', { exact: true }).focus()
  await pressUntil('Tab', 'Location')
  await pressUntil('Tab', 'Cancel')
  assert.equal(await page.getByLabel('New Worksheet').isChecked(), true)
  // Users who begin to point at a cell want the table there.
  await page.getByTitle('Select the cells on the sheet').last().click()
  await page.keyboard.press('Escape')
  assert.equal(await page.getByLabel('Existing Worksheet').isChecked(), true)
  await page.getByText('Cancel', { exact: true }).click()

  // Beside this one the cells can be edited, so Tab doesn't lead into it.
  await page.evaluate(() => app.ribbon.exec('checkAccess'))
  await page.getByText('Inspection results').waitFor()
  await pressUntil('F6', 'Close')
  for (let i = 0; i < 4; i++) await page.keyboard.press('Tab')
  assert.equal(await focused(), 'Close')
  await page.keyboard.press('Enter')

  await page.evaluate(() => app.ribbon.exec('smartArt'))
  await page.getByLabel('Text', { exact: true }).focus()
  await pressUntil('Shift+Tab', 'OK')
  await page.keyboard.press('Escape')

  await page.evaluate(() => app.ribbon.exec('vba'))
  await page.getByLabel('Code', { exact: true }).focus()
  await pressUntil('F6', 'Back to Quintabel')
})

test('screen readers say the cell that the keyboard goes to', async () => {
  const page = await openPage({
    before: () => {
      // What is said can't be found from outside otherwise.
      const attach = Element.prototype.attachShadow
      Element.prototype.attachShadow = function (options) {
        return attach.call(this, { ...options, mode: 'open' })
      }
    },
  })
  await page.evaluate(() => {
    for (const [r, input] of ['Price', '2.5', '=A2*2'].entries()) app.wb.setInput(app.sheet, r, 0, input)
    app.grid.canvas.focus()
  })
  const said = page.locator('.spoken')
  for (const [key, words] of [
    ['ArrowDown', '2.5, A2'],
    ['ArrowDown', '5, formula, A3'],
    ['Shift+ArrowUp', '5, formula, A2:A3 selected'],
    ['ArrowRight', 'B3'],
  ] as const) {
    await page.keyboard.press(key)
    await said.getByText(words, { exact: true }).waitFor()
  }
  await page.evaluate(() => {
    const range = { r1: 0, c1: 0, r2: 0, c2: 0 }
    const other = app.wb.addSheet('Plan')
    other.validations = [{ range, type: 'list', source: 'a,b', inputMessage: 'Choose one' }]
    other.comments.set(0, { text: 'Ask Ada', author: '' })
    other.links.set(0, 'https://example.org/')
  })
  await page.keyboard.press('Control+PageDown')
  await said.getByText('Plan, A1, link, note: Ask Ada, drop-down list, Choose one', { exact: true }).waitFor()
  await page.keyboard.press('Control+PageUp')
  await said.getByText('Sheet1, B3', { exact: true }).waitFor()

  // What was done is heard, also where the active cell looks as before; what is found, while the dialog stays open.
  const hears = async (keys: string[], words: string): Promise<void> => {
    for (const key of keys) await page.keyboard.press(key)
    await said.getByText(words, { exact: true }).waitFor()
  }
  await hears(['Control+Home', 'Control+b'], 'Bold on, Price, A1')
  await hears(['Control+b'], 'Bold off, Price, A1')
  await hears(['Control+z'], 'Undo Bold, Price, A1')
  await hears(['Control+Shift+l'], 'Filter on, Price, A1, filter button')
  await hears(['Control+Shift+l'], 'Filter off, Price, A1')
  // What became of an entry is said where it isn't what was typed.
  await hears(['Control+End', 'ArrowDown', '3', '/', '4', 'Enter'], 'A4 is 4-Mar, A5')
  await hears(['=', '2', '*', '3', 'Enter'], 'A5 is 6, A6')
  await hears(['7', 'Enter'], 'A7')
  await hears(['Control+Home', 'Control+f', '2', 'Enter'], '2.5, A2')
  await hears(['Enter'], '5, formula, A3')
  // Back on the cells, people hear where that is.
  await said.evaluateAll(regions => {
    for (const { shadowRoot } of regions) shadowRoot?.firstElementChild?.replaceChildren()
  })
  await hears(['Escape'], '5, formula, A3')

  // The text keeps the keyboard while functions are suggested.
  await page.keyboard.type('=SU')
  const suggestion = await page.locator('#cellEditor').getAttribute('aria-activedescendant')
  assert.match((await page.locator(`#${suggestion}`).textContent())!, /^SU/)
  await page.keyboard.press('Escape')
  await page.keyboard.press('Escape')

  await page.evaluate(() => {
    app.setSelection({ r1: 0, c1: 0, r2: 2, c2: 0 })
    app.insertChart('column')
  })
  await page.keyboard.press('Tab')
  await said
    .getByText(/^(chart title|series|legend|axis)/)
    .first()
    .waitFor()
})

test('screen readers read a message out when it opens', async () => {
  const page = await openPage()
  await page.evaluate(() => void app.dialogs.alert('The sheet is protected.'))
  const dialog = page.getByRole('alertdialog', { name: 'Quintabel' })
  const text = await dialog.getAttribute('aria-describedby')
  assert.equal(await page.locator(`#${text}`).textContent(), 'The sheet is protected.')
})

test('texts that are written from the right read the same in lists and on tabs', async () => {
  const page = await openPage()
  await page.evaluate(() => {
    for (const [r, text] of ['Word', 'שלום!'].entries()) app.wb.setInput(app.sheet, r, 0, text)
    app.wb.renameSheet(app.sheet, 'דוח!')
    app.setSelection({ r1: 0, c1: 0, r2: 1, c2: 0 })
    app.toggleFilter()
    app.selectCell(0, 0)
    app.grid.canvas.focus()
  })
  await page.keyboard.press('Alt+ArrowDown')
  await page.getByLabel('שלום!').waitFor()
  // The mark stands left of the letters.
  const isRight = (selector: string): Promise<boolean> =>
    page
      .locator(selector)
      .filter({ hasText: '!' })
      .first()
      .evaluate(element => {
        const text = document.createTreeWalker(element, NodeFilter.SHOW_TEXT).nextNode()!
        const leftOf = (at: number): number => {
          const range = document.createRange()
          range.setStart(text, at)
          range.setEnd(text, at + 1)
          return range.getBoundingClientRect().left
        }
        return leftOf(text.textContent!.length - 1) < leftOf(0)
      })
  assert.deepEqual([await isRight('.filterValues label'), await isRight('.sheetTab')], [true, true])
})
