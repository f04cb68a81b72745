// A workbook with macros as a person meets it: its bar, its buttons, its events, and a macro that never ends.
import assert from 'node:assert/strict'
import { test } from 'node:test'
import { newModule } from '../src/engine/workbook/macro-project.ts'
import { openPage, type Page } from './page.ts'

const MODULES = [
  newModule('ThisWorkbook', 'document', 'Private Sub Workbook_Open()\n  Range("C1") = "Hello"\nEnd Sub'),
  newModule(
    'Sheet1',
    'document',
    `Private Sub Worksheet_Change(ByVal Target As Range)
  If Target.Column > 1 Then Exit Sub
  Dim t: t = Timer
  Do While Timer < t + 0.3: Loop
  Target.Offset(0, 1) = Target.Value * 2
End Sub`,
  ),
  newModule(
    'Module1',
    'std',
    `Sub Asks()
  If MsgBox("Go on?", vbYesNo + vbQuestion) = vbNo Then Range("D1") = "No, " & InputBox("Why?")
End Sub
Sub Works()
  Dim t: t = Timer
  Do While Timer < t + 0.3: Loop
  Range("F9").Select
End Sub
Sub Endless()
  Do: n = n + 1: Range("E1") = n: Loop
End Sub`,
  ),
]

/** Opens a workbook that came with these modules. */
async function openWithMacros(): Promise<Page> {
  const page = await openPage()
  await page.clock.resume()
  await page.evaluate(async modules => {
    const { wb } = app
    wb.codeName = 'ThisWorkbook'
    wb.sheets[0]!.codeName = 'Sheet1'
    wb.vba = { name: 'VBAProject', id: null, locked: false, dirty: true, raw: null, modules }
    await app.loadWorkbook(wb, '/home/ann/Received.xlsm', 'Received.xlsm')
  }, MODULES)
  return page
}

/** Waits until cells of the first row, or of other rows, hold some texts. */
const holds = (page: Page, cells: readonly (readonly [r: number, c: number, text: string])[]): Promise<unknown> =>
  page.waitForFunction(cells => cells.every(([r, c, text]) => String(app.sheet.getValue(r, c) ?? '') === text), cells, {
    polling: 50,
  })

test('macros wait for their user, then run at events; keys typed meanwhile are not lost', async () => {
  const page = await openWithMacros()
  await page.waitForSelector('text=Macros have been disabled.')
  assert.equal(await page.evaluate(() => app.sheet.getValue(0, 2)), null)
  await page.click('text=Enable Content')
  await holds(page, [[0, 2, 'Hello']])
  await page.evaluate(() => app.grid.canvas.focus())
  await page.keyboard.type('1\n2\n3\n4\n', { delay: 60 })
  await holds(
    page,
    [1, 2, 3, 4].flatMap((n, r) => [[r, 0, `${n}`] as const, [r, 1, `${2 * n}`] as const]),
  )
})

test('macros ask their questions in boxes, and one that never ends can be stopped', async () => {
  const page = await openWithMacros()
  await page.click('text=Enable Content')
  await holds(page, [[0, 2, 'Hello']])
  await page.evaluate(() => void app.runMacro('Asks'))
  await page.click('.dialogFooter >> text=No')
  await page.waitForSelector('text=Why?')
  await page.waitForFunction(() => document.activeElement instanceof HTMLInputElement, null, { polling: 50 })
  await page.keyboard.type('late')
  await page.keyboard.press('Enter')
  await holds(page, [[0, 3, 'No, late']])

  await page.evaluate(() => void app.runMacro('Works'))
  await page.keyboard.type('12345\n', { delay: 30 })
  await holds(page, [[8, 5, '12345']])

  await page.evaluate(() => void app.runMacro('Endless'))
  await page.waitForSelector('text=Running macro "Endless"...')
  await page.keyboard.press('Escape')
  await page.waitForSelector('text=The macro was stopped.')
  await page.keyboard.press('Control+z')
  await holds(page, [[0, 4, '']])
})

test('a recording begins and ends on the status bar, and its key runs it', async () => {
  const page = await openPage()
  await page.clock.resume()
  await page.getByRole('button', { name: 'Record Macro' }).last().click()
  await page.getByLabel('Shortcut key').fill('k')
  await page.getByLabel('Macro name').fill('Rows')
  await page.keyboard.press('Enter')
  await page.getByText('Rows means something else in macros.').waitFor()
  await page.getByLabel('Macro name').fill('Greet')
  await page.keyboard.press('Enter')
  const stop = page.getByRole('button', { name: 'Stop Recording (Greet)' })
  await stop.waitFor()
  await page.evaluate(() => app.grid.canvas.focus())
  await page.keyboard.type('Hello\n')
  await stop.click()
  await page.evaluate(() => app.clearContents())
  await page.evaluate(() => app.selectCell(0, 0))
  await page.evaluate(() => app.clearContents())
  await page.keyboard.press('Control+k')
  await holds(page, [[0, 0, 'Hello']])
})
