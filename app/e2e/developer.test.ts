// The Developer tab's Properties dialogs and the Document Panel.
import assert from 'node:assert/strict'
import { test } from 'node:test'
import { openPage } from './page.ts'

test('properties of sheets and objects are changed in one dialog, and undone', async () => {
  const page = await openPage()
  await page.clock.resume()
  await page.evaluate(() => {
    const sheet = { kind: 'document' as const, code: 'Sub Go()\nEnd Sub', header: [], procAttrs: {}, doc: '' }
    const module = { ...sheet, name: 'Sheet1', stream: 'Sheet1', readOnly: false, private: false }
    app.wb.vba = { name: 'VBAProject', id: null, locked: false, dirty: true, modules: [module], raw: null }
    app.sheet.codeName = 'Sheet1'
    app.wb.addSheet('Other')
  })
  const dialog = page.getByRole('dialog')
  const properties = async (): Promise<void> => {
    await page.evaluate(() => void app.devPropsDialog())
    await dialog.waitFor()
  }
  const press = (name: string): Promise<void> => dialog.getByRole('button', { name, exact: true }).click()
  await properties()
  await dialog.getByLabel('(Name)', { exact: true }).fill('Data')
  await dialog.getByLabel('ScrollArea').fill('A1:')
  await press('OK')
  await dialog.getByText('ScrollArea is a range like A1:H40, or empty.').waitFor()
  await dialog.getByLabel('ScrollArea').fill('$a$1:$h$40')
  await dialog.getByLabel('Visible').selectOption('2 - xlSheetVeryHidden')
  await press('OK')
  await dialog.waitFor({ state: 'detached' })
  const state = (): Promise<unknown> =>
    page.evaluate(() => {
      const [first] = app.wb.sheets
      const { codeName, veryHidden, scrollArea = null, defaultColW } = first!
      return [codeName, app.wb.vba!.modules[0]!.name, veryHidden, scrollArea, defaultColW, app.sheet.name]
    })
  assert.deepEqual(await state(), ['Data', 'Data', true, 'A1:H40', 64, 'Other'])
  await page.evaluate(() => app.undo.undo())
  assert.deepEqual(await state(), ['Sheet1', 'Sheet1', false, null, 64, 'Sheet1'])

  await page.evaluate(() => {
    const anchor = { r: 2, c: 2, dx: 0, dy: 0 }
    app.addObject({ kind: 'shape', shape: 'rect', id: '', w: 120, h: 60, anchor, macro: 'PERSONAL!Mine' })
  })
  await properties()
  assert.deepEqual(await dialog.getByLabel('OnAction (macro)').locator('option').allTextContents(), [
    '(none)',
    'PERSONAL!Mine',
    'Sheet1.Go',
  ])
  await dialog.getByLabel('Text', { exact: true }).fill('Run me')
  await dialog.getByLabel('Width', { exact: true }).fill('2')
  await dialog.getByLabel('Height', { exact: true }).fill('0')
  await dialog.getByLabel('Print object').uncheck()
  await press('OK')
  await dialog.waitFor({ state: 'detached' })
  const { text, w, h, print, macro } = await page.evaluate(() => app.selectedObjs()[0] as Record<string, unknown>)
  assert.deepEqual([text, w, h, print, macro], ['Run me', 4, 60, false, 'PERSONAL!Mine'])

  await page.evaluate(() => void app.toggleDocPanel())
  await page.getByLabel('Author:').fill('Ada')
  await page.keyboard.press('Enter')
  assert.equal(await page.evaluate(() => app.wb.props.author), 'Ada')
})

test('View Code of a control goes to its event procedure, which is made once', async () => {
  const page = await openPage()
  await page.clock.resume()
  await page.evaluate(async () => {
    const anchor = { r: 1, c: 1, dx: 0, dy: 0 }
    const button = {
      ...{ kind: 'control' as const, id: 'b', name: 'CommandButton1', anchor, w: 96, h: 28 },
      control: { type: 'commandbutton', activeX: true },
    }
    app.sheet.objects.push(button)
    await app.viewControlCode(button)
    await app.viewControlCode(button)
  })
  await page.locator('.vbe option', { hasText: 'CommandButton1_Click' }).waitFor({ state: 'attached' })
  const code = await page.evaluate(() => app.vbaModules().find(({ name }) => name === app.sheet.codeName)?.code)
  assert.equal(code, 'Private Sub CommandButton1_Click()\n    \nEnd Sub\n')
})
