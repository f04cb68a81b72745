// Dialogs as a person uses them: opened, filled in, confirmed, and their change undone.
import assert from 'node:assert/strict'
import type { Locator } from 'playwright-core'
import type { Page } from './page.ts'

/** Presses a button of the dialog on top. */
export const press = async (page: Page, name: string): Promise<void> => {
  await page.clock.runFor(50)
  await page.locator('.dialog').last().getByRole('button', { name, exact: true }).click()
  await page.clock.runFor(50)
}
/** Opens a dialog on a new sheet with rows of inputs, their fields separated by "|"; nothing can be undone. */
export async function start(page: Page, inputs: readonly string[], open: () => unknown): Promise<Locator> {
  await page.evaluate(given => {
    app.activateSheet(app.wb.addSheet())
    for (const [r, row] of given.entries()) {
      for (const [c, input] of row.split('|').entries()) app.wb.setInput(app.sheet, r, c, input)
    }
    app.undo.clear()
  }, inputs)
  await page.evaluate(`void (${open})()`)
  const dialog = page.locator('.dialog')
  await dialog.waitFor()
  await page.clock.runFor(50)
  return dialog
}

interface DialogCase {
  inputs?: string[]
  open: () => unknown
  /** Label of the button that confirms. */
  ok?: string
  fillIn?: (dialog: Locator, page: Page) => Promise<unknown>
  /** What the dialog was to change, and how that is before it, after it and after undoing it. */
  look: () => unknown
  before: unknown
  after: unknown
}
/** Cases by the title of their dialog. */
export type DialogCases = { [title: string]: DialogCase }

/** Changes something with each dialog and undoes it, as one step. */
export async function tryAll(page: Page, cases: DialogCases): Promise<void> {
  for (const [title, { inputs = [], open, fillIn, ok = 'OK', look, before, after }] of Object.entries(cases)) {
    const dialog = await start(page, inputs, open)
    assert.equal(await dialog.getAttribute('aria-label'), title)
    await fillIn?.(dialog, page)
    await press(page, ok)
    assert.equal(await page.getByRole('dialog', { name: title, exact: true }).count(), 0, title)
    assert.deepEqual(await page.evaluate(look), after, title)
    await page.evaluate(() => app.doUndo())
    assert.deepEqual(await page.evaluate(look), before, `${title}, undone`)
    while ((await dialog.count()) > 0) await page.keyboard.press('Escape')
  }
}
