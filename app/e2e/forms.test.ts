// A form from its first control to what it writes, and the controls of a sheet, as people use them.
import assert from 'node:assert/strict'
import { test } from 'node:test'
import { type MacroModule, newModule } from '../src/engine/workbook/macro-project.ts'
import { openPage, type Page } from './page.ts'

const cells = (page: Page, ...columns: number[]): Promise<unknown[]> =>
  page.evaluate(columns => columns.map(c => app.sheet.getValue(0, c)), columns)

const control = (type: string, name: string, y: number) => ({ type, name, caption: name, x: 10, y, w: 80, h: 24 })

/** A window with the code editor, where a project of these modules is open. */
async function withModules(...modules: MacroModule[]): Promise<Page> {
  const page = await openPage()
  await page.clock.resume()
  await page.evaluate(async modules => {
    await app.openVbe()
    app.wb.vba!.modules.push(...modules)
    app.vbaChanged()
  }, modules)
  return page
}

test('a form is drawn, named and given code, then filled in by keyboard', async () => {
  const page = await openPage()
  await page.clock.resume()
  await page.evaluate(() => void app.openVbe())
  await page.click('.vbe .tool:has-text("Insert UserForm")')
  const { x, y } = (await page.locator('.designSurface').boundingBox())!
  const draw = async (type: string, left: number, top: number): Promise<void> => {
    await page.click(`.designTools [title=${type}]`)
    await page.mouse.click(x + left, y + top)
  }
  const set = async (property: string, text: string): Promise<void> => {
    const box = page.locator(`.formProps [aria-label="${property}"]`)
    await box.fill(text)
    await box.press('Tab')
  }
  await draw('TextBox', 12, 12)
  await draw('TextBox', 12, 48)
  await draw('ComboBox', 12, 84)
  await set('List (one per line)', 'Small\nLarge')
  await draw('CommandButton', 12, 120)
  await set('(Name)', 'cmdSave')
  await set('Caption', 'Save')
  await page.locator('.designer').press('Delete')
  assert.equal(await page.locator('.designControl').count(), 3)
  await page.locator('.designer').press('Control+z')
  await page.mouse.dblclick(x + 30, y + 130)
  await page.keyboard.type('Range("A1") = TextBox1 & ComboBox1.ListIndex & TextBox2: Unload Me')
  await page.keyboard.press('Shift+F7')
  await page.evaluate(() => {
    const module = app.vbaModules().find(({ kind }) => kind === 'form')!
    module.code += `Private Sub TextBox2_KeyPress(ByVal KeyAscii As MSForms.ReturnInteger)
  If Not Chr(KeyAscii) Like "#" Then KeyAscii = 0
End Sub
Private Sub TextBox2_Exit(ByVal Cancel As MSForms.ReturnBoolean)
  Cancel = Val(TextBox2) > 50
End Sub`
    app.vbaChanged()
  })
  await page.keyboard.press('F5')
  await page.waitForSelector('.formBack.modal input:focus')
  await page.click('.formName')
  await page.keyboard.type('Ann')
  await page.keyboard.press('Tab')
  await page.keyboard.type('7x5')
  // 75 is too much: the focus stays.
  await page.keyboard.press('Tab')
  await page.keyboard.press('Backspace')
  await page.keyboard.press('Tab')
  await page.keyboard.press('ArrowDown')
  await page.keyboard.press('Control+a')
  await page.keyboard.type('large')
  await page.keyboard.press('Enter')
  await page.waitForSelector('.formBack', { state: 'detached' })
  await page.waitForFunction(() => !app.macroRunning)
  assert.deepEqual(await cells(page, 0), ['Ann17'])

  // A form that stays open beside the cells: what its code changes can be undone, too.
  await page.evaluate(async () => {
    app.newCodeModule(false, 'std').code = 'Sub Beside()\n  UserForm1.Show 0\nEnd Sub'
    app.vbaChanged()
    await app.runMacro('Beside')
  })
  await page.locator('.userForm').getByText('Save').click()
  await page.waitForSelector('.formBack', { state: 'detached' })
  assert.deepEqual(await cells(page, 0), [-1])
  await page.evaluate(() => app.doUndo())
  assert.deepEqual(await cells(page, 0), ['Ann17'])
})

test('controls on a sheet write into their cells, and each press is a step', async () => {
  const page = await openPage()
  await page.clock.resume()
  const { x, y } = (await page.locator('#grid canvas, canvas').first().boundingBox())!
  const draw = async (type: string, top: number): Promise<void> => {
    await page.evaluate(type => app.insertControlMode(type), type)
    await page.mouse.click(x + 100, y + top)
  }
  await draw('checkbox', 60)
  await draw('scroll', 100)
  await draw('combo', 140)
  await page.evaluate(() => {
    const { objects } = app.sheet
    const cells = ['$F$1', '$G$1', '$H$1']
    for (const [i, { control }] of objects.entries())
      Object.assign(control as object, { linked: cells[i], list: ['a', 'b'] })
    app.selectObjs([])
  })
  await page.mouse.click(x + 108, y + 70)
  await page.mouse.click(x + 170, y + 108)
  await page.mouse.click(x + 150, y + 150)
  await page.click('.menu >> text=b')
  assert.deepEqual(await cells(page, 5, 6, 7), [true, 50, 2])
  await page.evaluate(() => {
    app.undo.undo()
    app.undo.undo()
  })
  assert.deepEqual(await cells(page, 5, 6, 7), [true, null, null])
  // A long list opens at what is chosen, and its ends lead on.
  await page.evaluate(() => {
    const { wb, sheet } = app
    wb.batch(() => Array.from({ length: 5000 }, (_, r) => wb.setValue(sheet, r, 9, `Item ${r + 1}`)))
    Object.assign(sheet.objects[2]!.control as object, { items: 'J:J' })
    wb.setValue(sheet, 0, 7, 3000)
    app.grid.invalidate()
  })
  await page.mouse.click(x + 150, y + 150)
  assert.deepEqual(await page.locator('.menu [aria-checked=true] .menuLabel').allTextContents(), ['Item 3000'])
  assert.equal(await page.locator('.menu .menuLabel').first().textContent(), 'and 2,000 more')
  await page.locator('.menu .menuRow').last().click()
  await page.locator('.menu >> text="Item 5000"').click()
  assert.deepEqual(await cells(page, 7), [5000])
  // The thumb follows the mouse.
  await page.mouse.move(x + 170, y + 108)
  await page.mouse.down()
  await page.mouse.move(x + 300, y + 90)
  await page.mouse.up()
  assert.deepEqual(await cells(page, 6), [100])
  // Pressed again without moving, it changes nothing: there is nothing to undo.
  await page.mouse.click(x + 208, y + 108)
  await page.evaluate(() => app.undo.undo())
  assert.deepEqual(await cells(page, 6), [50])
  // A short and thick one has room for its thumb, too.
  await page.evaluate(() => {
    Object.assign(app.sheet.objects[1]!, { w: 80, h: 60 })
    app.wb.setValue(app.sheet, 0, 6, 0)
    app.grid.invalidate()
  })
  await page.mouse.click(x + 152, y + 130)
  assert.deepEqual(await cells(page, 6), [100])
})

test('a form opens another, which can be used however long it takes; larger than the window, it scrolls', async () => {
  const menu = newModule(
    'Menu',
    'form',
    'Private Sub Open_Click()\n  Details.Show\n  Range("B1") = Range("B1") + 1\n  Unload Me\nEnd Sub',
  )
  const find = control('textbox', 'Find', 10)
  menu.form = { caption: 'Menu', w: 200, h: 120, controls: [find, control('commandbutton', 'Open', 50)] }
  const details = newModule(
    'Details',
    'form',
    'Private Sub Done_Click()\n  Range("A1") = Range("A1") & Box & ";"\n  Unload Me\nEnd Sub',
  )
  const controls = [control('textbox', 'Box', 10), control('commandbutton', 'Done', 1160)]
  details.form = { caption: 'Details', w: 1600, h: 1200, controls }

  const page = await withModules(menu, details)
  for (const text of ['one', 'two']) {
    await page.evaluate(() => app.openVbe({ module: 'Menu', line: 2 }))
    // In the code of a form, F5 runs no procedure without its form.
    await page.keyboard.press('F5')
    await page.waitForSelector('.userForm input:focus')
    await page.click('.userForm >> text=Open')
    await page.waitForSelector('[aria-label=Details] input:focus')
    await page.clock.runFor(1000)
    await page.keyboard.type(text)
    const form = (await page.locator('[aria-label=Details]').boundingBox())!
    assert.deepEqual([form.x, form.y, form.width, form.height], [0, 0, 1400, 900])
    await page.click('.userForm >> text=Done')
    await page.waitForSelector('.userForm', { state: 'detached' })
    await page.waitForFunction(() => !app.macroRunning, null, { polling: 50 })
  }
  assert.deepEqual(await cells(page, 0, 1), ['one;two;', 2])
})

test('who showed a form goes on once the procedure that hid it is over, also when that one opens another form', async () => {
  const menu = newModule(
    'Menu',
    'form',
    'Private Sub Open_Click()\n  Me.Hide\n  Details.Show\n  Me.Show\nEnd Sub\nPrivate Sub Leave_Click()\n  Unload Me\nEnd Sub',
  )
  const buttons = [control('commandbutton', 'Open', 10), control('commandbutton', 'Leave', 50)]
  menu.form = { caption: 'Menu', w: 200, h: 120, controls: buttons }
  const details = newModule('Details', 'form', 'Private Sub Done_Click()\n  Range("A1") = Box\n  Unload Me\nEnd Sub')
  const controls = [control('textbox', 'Box', 10), control('commandbutton', 'Done', 50)]
  details.form = { caption: 'Details', w: 200, h: 120, controls }
  const main = newModule('Module1', 'std', 'Sub Main()\n  Menu.Show\n  Range("B1") = "after " & Range("A1")\nEnd Sub')
  const page = await withModules(menu, details, main)
  await page.evaluate(() => void app.runMacro('Main'))
  await page.click('.userForm >> text=Open')
  await page.waitForSelector('[aria-label=Details] input:focus')
  await page.keyboard.type('seen')
  await page.click('.userForm >> text=Done')
  await page.click('.userForm >> text=Leave')
  await page.waitForFunction(() => !app.macroRunning, null, { polling: 50 })
  assert.deepEqual(await cells(page, 0, 1), ['seen', 'after seen'])
})

test('a form that leaves the window free can be used also over the one that opened it', async () => {
  const [menu, note] = [
    newModule('Menu', 'form', 'Private Sub Open_Click()\n  Note.Show 0\nEnd Sub'),
    newModule('Note', 'form', 'Private Sub Done_Click()\n  Range("A1") = Box\n  Unload Me\nEnd Sub'),
  ]
  menu.form = { caption: 'Menu', w: 200, h: 120, controls: [control('commandbutton', 'Open', 10)] }
  const controls = [control('textbox', 'Box', 10), control('commandbutton', 'Done', 50)]
  note.form = { caption: 'Note', w: 200, h: 120, controls }
  const page = await withModules(menu, note, newModule('Module1', 'std', 'Sub Main()\n  Menu.Show\nEnd Sub'))
  await page.evaluate(() => void app.runMacro('Main'))
  await page.click('.userForm >> text=Open')
  await page.waitForSelector('[aria-label=Note] input:focus')
  await page.keyboard.type('seen')
  await page.click('.userForm >> text=Done')
  await page.waitForSelector('[aria-label=Note]', { state: 'detached' })
  assert.deepEqual(await cells(page, 0), ['seen'])
  await page.waitForSelector('[aria-label=Menu] button:focus')
})

test('a form gets every key of who types faster than its code works', async () => {
  const scan = newModule(
    'Scan',
    'form',
    `Private Sub OK_Click()
  Dim t: t = Timer
  If Box = "slow" Then
    Do While Timer < t + 0.8: Loop
  End If
  If Box = "ask" Then MsgBox "Sure?"
  Range("A1") = Range("A1") & Box & ";"
  Box = "": Box.SetFocus
End Sub`,
  )
  scan.form = {
    caption: 'Scan',
    w: 200,
    h: 120,
    controls: [control('textbox', 'Box', 10), control('commandbutton', 'OK', 40)],
  }
  const page = await withModules(scan, newModule('Module1', 'std', 'Sub Main()\n  Scan.Show\nEnd Sub'))
  await page.evaluate(() => void app.runMacro('Main'))
  await page.waitForSelector('.userForm input:focus')
  await page.keyboard.type('4711\n4712\nslow\nwrong', { delay: 5 })
  for (const key of ['Control+a', 'x', '3', 'Home', 'Delete']) await page.keyboard.press(key)
  await page.keyboard.type('471\nask\n', { delay: 5 })
  await page.locator('.dialog').getByRole('button', { name: 'OK' }).click()
  await page.keyboard.type('4714\n')
  const text = '4711;4712;slow;4713;ask;4714;'
  await page.waitForFunction(text => app.sheet.getValue(0, 0) === text, text, { polling: 50 })
})

test('code of a form that stands still lies above the form; then the form has the keyboard again', async () => {
  const ask = newModule(
    'Ask',
    'form',
    'Private Sub OK_Click()\n  Range("A1") = Box.Text\nEnd Sub\nPrivate Sub Close_Click()\n  Unload Me\nEnd Sub',
  )
  const controls = [
    control('textbox', 'Box', 10),
    control('commandbutton', 'OK', 40),
    control('commandbutton', 'Close', 70),
  ]
  ask.form = { caption: 'Ask', w: 200, h: 120, controls }
  const main = newModule('Module1', 'std', 'Sub Main()\n  Ask.Show\n  Range("B1") = "closed"\nEnd Sub')

  const page = await withModules(ask, main)
  await page.evaluate(() => app.openVbe({ module: 'Ask', line: 2 }))
  await page.keyboard.press('F9')
  // The key waits while the code editor opens.
  await page.waitForFunction(() => app.breakpoints.size === 1, null, { polling: 50 })
  await page.evaluate(() => void app.runMacro('Main'))
  await page.waitForSelector('.userForm input:focus')
  await page.keyboard.type('typed')
  await page.keyboard.press('Enter')
  await page.getByText('Stopped at line 2 in OK_Click.').waitFor()
  await page.click('.vbe .tool:has-text("Run")')
  await page.waitForFunction(() => app.sheet.getValue(0, 0) === 'typed', null, { polling: 50 })
  await page.waitForSelector('.userForm button:focus')
  await page.click('.userForm >> text=Close')
  await page.waitForFunction(() => app.sheet.getValue(0, 1) === 'closed', null, { polling: 50 })
})

test('the keyboard stays with the tabs of a form whose pages change, also for who types fast', async () => {
  const ask = newModule('Ask', 'form', 'Private Sub Cancel_Click()\n  Range("A1") = Pages.Value\n  Unload Me\nEnd Sub')
  const pages = ['One', 'Two', 'Three'].map(name => ({ ...control('frame', name, 40), frame: 'Pages' }))
  const controls = [control('multipage', 'Pages', 10), ...pages, control('commandbutton', 'Cancel', 70)]
  ask.form = { caption: 'Ask', w: 300, h: 120, controls }
  const page = await withModules(ask, newModule('Module1', 'std', 'Sub Main()\n  Ask.Show\nEnd Sub'))
  await page.evaluate(() => void app.runMacro('Main'))
  await page.getByRole('tab', { name: 'Two' }).click()
  await page.getByRole('tab', { name: 'Two', selected: true }).waitFor()
  for (const key of ['ArrowRight', 'ArrowLeft', 'ArrowLeft', 'ArrowRight', 'Escape']) await page.keyboard.press(key)
  await page.waitForSelector('.userForm', { state: 'detached' })
  await page.waitForFunction(() => !app.macroRunning, null, { polling: 50 })
  assert.deepEqual(await cells(page, 0), [1])
})

test('Format Control asks each kind for its own settings, and stores them as they make sense', async () => {
  const page = await openPage()
  await page.clock.resume()
  const dialog = page.getByRole('dialog')
  const format = async (type: string, entries: { [label: string]: string }): Promise<unknown> => {
    await page.evaluate(type => {
      const anchor = { r: 2, c: 4, dx: 0, dy: 0 }
      const control = { type, ...(type === 'scroll' && { value: 3 }) }
      const o = app.addObject({ kind: 'control', id: '', name: type, anchor, w: 96, h: 28, control })
      if (o.kind === 'control') void app.formatControlDialog(o)
    }, type)
    await dialog.waitFor()
    const labels = await dialog.locator('.field label').allTextContents()
    for (const [label, text] of Object.entries(entries)) {
      const box = dialog.getByLabel(label, { exact: true })
      if ((await box.evaluate(own => own.tagName)) === 'SELECT') await box.selectOption(text)
      else await box.fill(text)
    }
    await dialog.getByRole('button', { name: 'OK', exact: true }).click()
    await dialog.waitFor({ state: 'detached' })
    const stored = await page.evaluate(() => {
      const [o] = app.selectedObjs()
      return o?.kind === 'control' ? [o.name, { ...o.control }] : null
    })
    return [labels.join(', '), stored]
  }
  assert.deepEqual(await format('scroll', { 'Minimum value': '', 'Page change': '0', 'Current value': '500' }), [
    'Name, Cell link, Minimum value, Maximum value, Incremental change, Page change, Current value, Assign macro',
    ['scroll', { type: 'scroll', value: 100, min: 0, max: 100, inc: 1, page: 1 }],
  ])
  assert.deepEqual(await format('checkbox', { Name: 'Done', Caption: 'Is done', 'Cell link': '=B2', Value: 'Mixed' }), [
    'Name, Caption, Cell link, Value, Assign macro',
    ['Done', { type: 'checkbox', caption: 'Is done', linked: 'B2', value: '#N/A' }],
  ])
  assert.equal(await page.evaluate(() => String(app.sheet.getValue(1, 1))), '#N/A')
  // A filled cell gives the control its value.
  await page.evaluate(() => app.wb.setValue(app.sheet, 2, 1, 7))
  await format('spin', { 'Cell link': 'B3' })
  assert.equal(await page.evaluate(() => app.sheet.getValue(2, 1)), 7)
})
