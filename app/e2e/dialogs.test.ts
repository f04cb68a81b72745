import assert from 'node:assert/strict'
import { test } from 'node:test'
import { type DialogCases, press, start, tryAll } from './dialog-cases.ts'
import { openPage } from './page.ts'

const cases: DialogCases = {
  'Paste Special': {
    inputs: ['2', '5'],
    open: async () => {
      await app.copy()
      app.selectCell(1, 0)
      void app.dialogs.pasteSpecial()
    },
    fillIn: dialog => dialog.getByLabel('Multiply').check(),
    look: () => app.sheet.getValue(1, 0),
    before: 5,
    after: 10,
  },
  'Insert Hyperlink': {
    open: () => app.dialogs.hyperlink(),
    fillIn: (_dialog, page) => page.keyboard.type('example.com'),
    look: () => [app.sheet.links.get(0) ?? null, app.sheet.getValue(0, 0)],
    before: [null, null],
    after: ['https://example.com', 'example.com'],
  },
  'Protect Sheet': {
    open: () => app.dialogs.protectSheet(),
    fillIn: dialog => dialog.getByLabel('Sort').check(),
    look: () => [app.sheet.protection?.sort ?? null, app.isReadOnlyCell(0, 0)],
    before: [null, false],
    after: [true, true],
  },
  'Row Height': {
    open: () => app.dialogs.rowHeight(),
    async fillIn(dialog, page) {
      const height = dialog.getByLabel('Row height')
      await height.fill('410')
      await press(page, 'OK')
      assert.equal(await dialog.getByRole('alert').textContent(), 'Row height must be between 0 and 409.')
      await height.fill('30')
    },
    look: () => app.sheet.rowHeight(0),
    before: 20,
    after: 40,
  },
  'Move or Copy': {
    open: () => app.dialogs.moveCopySheet(app.sheet),
    look: () => app.wb.sheets.indexOf(app.sheet) === 0,
    before: false,
    after: true,
  },
}
test('a dialog changes what its fields say, as one step to undo', async () => tryAll(await openPage(), cases))

test('Move or Copy copies all selected sheets together: they read each other', async () => {
  const page = await openPage()
  await page.evaluate(() => {
    app.wb.addSheet('Parts')
    app.wb.setInput(app.sheet, 0, 0, '=Parts!B2')
    app.setGroup(app.wb.sheets.map(({ uid }) => uid))
    void app.dialogs.moveCopySheet(app.sheet)
  })
  await page.getByLabel('Before sheet:').selectOption('(move to end)')
  await page.getByLabel('Create a copy').check()
  await press(page, 'OK')
  assert.deepEqual(await page.evaluate(() => app.wb.sheets.map(({ name }) => name)), [
    'Sheet1',
    'Parts',
    'Sheet1 (2)',
    'Parts (2)',
  ])
  assert.equal(await page.evaluate(() => app.wb.sheets[2]!.getCell(0, 0)?.input), "='Parts (2)'!B2")
})

test('a link to a place is kept as formulas write it, and follows its cells', async () => {
  const page = await openPage()
  await page.evaluate(() => app.wb.addSheet("Bob's sales"))
  for (const [typed, kept] of [
    ["Bob's sales!B3", "#'Bob''s sales'!B3"],
    ["Bob's sales", "#'Bob''s sales'!A1"],
    ['C3', '#C3'],
  ] as const) {
    await page.evaluate(() => void app.dialogs.hyperlink())
    await page.getByLabel('Link to:').selectOption('place')
    await page.getByPlaceholder('Sheet1!A1').fill(typed)
    await press(page, 'OK')
    assert.equal(await page.evaluate(() => app.sheet.links.get(0)), kept)
  }
  assert.equal(await page.evaluate(() => app.sheet.getValue(0, 0)), "Bob's sales!B3")
})

test('a dialog beside the cells steps off what it finds', async () => {
  for (const [width, height, hasLessons] of [
    [1024, 500, false],
    [640, 690, false],
    [860, 690, true],
  ] as const) {
    const page = await openPage({ width, height })
    if (hasLessons) await page.evaluate(() => app.ribbon.exec('training'))
    await page.evaluate(() => {
      for (const [r, c] of [
        [3, 7],
        [8, 3],
        [9, 8],
        [60, 12],
      ] as const)
        app.wb.setInput(app.sheet, r, c, 'needle')
      void app.dialogs.findReplace()
    })
    await page.getByLabel('Find what:').fill('needle')
    for (let i = 0; i < 4; i++) {
      await page.keyboard.press('Enter')
      const [row, isCovered] = await page.evaluate(() => {
        const { r, c } = app.sel.active
        const { x, y, width, height } = app.grid.placeOnPage(r, c)
        const found = document.elementFromPoint(x + width / 2, y + height / 2)
        return [r, found !== app.grid.canvas]
      })
      assert.deepEqual([row, isCovered], [[3, 8, 9, 60][i], false], `${width} pixels`)
      // Its buttons stay in reach beside the lessons.
      await page.getByRole('button', { name: 'Close', exact: true }).last().click({ trial: true })
    }
  }
})

test('texts are found and replaced from one dialog, beside which the cells can be edited', async () => {
  const page = await openPage()
  const dialog = await start(page, ['cat', 'dog', 'catcat'], () => app.dialogs.findReplace('replace'))
  const state = (): Promise<unknown> =>
    page.evaluate(() => [app.sel.active.r, ...[0, 1, 2].map(r => app.sheet.getValue(r, 0))])
  await dialog.getByLabel('Find what:').fill('cat')
  await page.keyboard.press('Enter')
  assert.deepEqual(await state(), [2, 'cat', 'dog', 'catcat'])
  await press(page, 'Find All')
  await dialog.getByText('$A$1   cat').click()
  await dialog.getByLabel('Replace with:').fill('cow')
  await press(page, 'Replace')
  assert.deepEqual(await state(), [2, 'cow', 'dog', 'catcat'])
  await press(page, 'Replace All')
  assert.match((await page.locator('.dialogMessage').textContent())!, /We made 1 replacement\.$/)
  await page.keyboard.press('Enter')
  await page.keyboard.press('Enter')
  assert.equal(await dialog.getByRole('alert').textContent(), "We couldn't find what you were looking for.")
  await page.evaluate(() => app.setSelection({ r1: 1, c1: 0, r2: 5, c2: 0 }))
  await press(page, 'Replace All')
  const told = "We couldn't find anything to replace. Only the selected cells were searched."
  await dialog.getByRole('alert').filter({ hasText: told }).waitFor()
  await page.evaluate(() => {
    app.wb.setInput(app.sheet, 0, 0, 'cat')
    app.selectCell(0, 0)
  })
  await press(page, 'Replace All')
  await page.locator('.dialogMessage').waitFor()
  assert.equal(await page.getByText(told).count(), 0, 'it no longer holds')
  await page.keyboard.press('Enter')
  await page.keyboard.press('Escape')
  await page.evaluate(() => {
    app.dialogs.findReplace('replace')
    app.dialogs.findReplace()
  })
  assert.equal(await dialog.getByLabel('Find what:').inputValue(), 'cat')
  assert.equal(await dialog.getByRole('button', { name: 'Replace All' }).count(), 0)

  // It waits under the File view, and leaves the keys to it.
  await page.evaluate(() => app.backstage.open('info'))
  assert.equal(await dialog.isVisible(), false)
  await page.keyboard.press('Escape')
  assert.equal(await dialog.isVisible(), true)

  // What is typed after a click on a cell comes there; after a click on the dialog it doesn't.
  const cell = await page.evaluate(() => {
    const { x, y, width, height } = app.grid.placeOnPage(1, 0)
    return { x: x + width / 2, y: y + height / 2 }
  })
  await page.mouse.click(cell.x, cell.y)
  await page.keyboard.type('bird')
  await page.keyboard.press('Enter')
  await dialog.getByText('Within:').click()
  await page.keyboard.type('no')
  await dialog.locator('.dialogFooter').click({ position: { x: 2, y: 2 } })
  await page.keyboard.type('no')
  assert.deepEqual(await page.evaluate(() => [1, 2].map(r => app.sheet.getValue(r, 0))), ['bird', 'cowcow'])
  await page.keyboard.press('Escape')
  assert.equal(await dialog.isVisible(), false)
})

test('Go To knows the names, and Go To Special selects cells of a kind', async () => {
  const page = await openPage()
  const dialog = await start(page, ['1', 'x', '=A1'], () => {
    app.wb.defineName('Rate', `=${app.sheet.name}!$B$5`)
    app.wb.defineName('Own', '=$C$3', app.wb.sheets[0])
    void app.dialogs.goTo()
  })
  const places = (): Promise<unknown> =>
    page.evaluate(() => [app.sheet.name, ...app.sel.ranges.map(({ r1, c1 }) => [r1, c1])])
  await dialog.getByLabel('Go to:').selectOption('Rate')
  await page.keyboard.press('Enter')
  assert.deepEqual(await places(), ['Sheet2', [4, 1]])

  await page.evaluate(() => void app.dialogs.goTo())
  await press(page, 'Special...')
  await dialog.getByLabel('Text').uncheck()
  await press(page, 'OK')
  assert.deepEqual(await places(), ['Sheet2', [0, 0]])

  // A name of another sheet is no new name of this one.
  await page.evaluate(() => void app.dialogs.goTo())
  await dialog.getByLabel('Go to:').selectOption('Own')
  await press(page, 'OK')
  assert.deepEqual(await places(), ['Sheet1', [2, 2]])

  // What is mistyped is said, and becomes no name.
  await page.evaluate(() => void app.dialogs.goTo())
  await dialog.getByLabel('Reference:').fill('Rtae')
  await press(page, 'OK')
  await page.getByRole('alertdialog').getByText("Reference isn't valid.").waitFor()
  assert.equal(await page.evaluate(() => app.wb.getName('Rtae')), null)
})

test('a protection with a password is confirmed, and comes off only with it', async () => {
  const page = await openPage()
  const dialogs = await start(page, [], () => app.dialogs.protectSheet())
  await dialogs.locator('[type=password]').fill('secret')
  for (const again of ['Secret', 'secret']) {
    await page.keyboard.press('Enter')
    await page.clock.runFor(50)
    await dialogs.last().locator('[type=password]').fill(again)
    await page.keyboard.press('Enter')
    if (again === 'Secret') await dialogs.getByText('Confirmation password is not identical.').waitFor()
  }
  await dialogs.waitFor({ state: 'detached' })
  await page.evaluate(() => void app.dialogs.unprotectSheet())
  for (const password of ['Secret', 'secret']) {
    await dialogs.getByLabel('Password:').fill(password)
    await page.keyboard.press('Enter')
    if (password === 'Secret') await dialogs.getByText('CAPS LOCK').waitFor()
  }
  await dialogs.waitFor({ state: 'detached' })
  assert.equal(await page.evaluate(() => app.sheet.protection), null)
})

test('while a field asks for cells, a press on the sheet behind the dialog points at them', async () => {
  const page = await openPage()
  const dialog = await start(page, ['4', '=A1*2'], () => {
    app.selectCell(1, 0)
    app.dialogs.goalSeek()
  })
  const cell = await page.evaluate(() => {
    const { x, y, w, h } = app.grid.rectOf(0, 0, 0, 0)
    const canvas = app.grid.canvas.getBoundingClientRect()
    return { x: canvas.x + x + w / 2, y: canvas.y + y + h / 2 }
  })
  const changing = dialog.getByLabel('By changing cell:')
  await dialog.getByLabel('To value:').fill('10')
  await page.mouse.click(cell.x, cell.y)
  assert.equal(await changing.inputValue(), '', 'no field asked')
  await changing.focus()
  await page.mouse.click(cell.x, cell.y)
  assert.equal(await changing.inputValue(), '$A$1')
  await page.keyboard.press('Enter')
  await page.getByText('found a solution').waitFor()
  assert.equal(await page.evaluate(() => app.sheet.getValue(0, 0)), 5)
})
