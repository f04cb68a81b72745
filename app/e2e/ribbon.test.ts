// The ribbon as a person uses it: commands of every tab, menus, groups without room, the keyboard.
import assert from 'node:assert/strict'
import { before, beforeEach, test } from 'node:test'
import { openPage, type Page } from './page.ts'

let page: Page

before(async () => {
  page = await openPage({ width: 1400, height: 700 })
  page.setDefaultTimeout(6000)
})
beforeEach(async () => {
  await page.evaluate(() => {
    app.closeMenus()
    const sheet = app.wb.addSheet()
    app.wb.batch(() => {
      for (const [r, row] of [
        ['Fruit', 'Sold'],
        ['Plum', '3'],
        ['Fig', '12'],
        ['Kiwi', '7'],
      ].entries()) {
        for (const [c, input] of row.entries()) app.wb.setInput(sheet, r, c, input)
      }
    })
    app.activateSheet(sheet)
    app.selectCell(1, 1)
  })
})

const tab = (id: string): Promise<void> => page.locator(`[data-tab=${id}]`).click()
const command = (id: string) => page.locator(`#ribbon [data-command=${id}]`)
const choose = (name: string): Promise<void> => page.getByRole('menuitem', { name, exact: true }).click()
const options = (name: string): Promise<void> => page.getByRole('button', { name: `${name} options` }).click()
const styleHere = (): Promise<unknown> => page.evaluate(() => app.activeStyle())
const column = (c: number): Promise<unknown> =>
  page.evaluate(c => [0, 1, 2, 3].map(r => app.sheet.getValue(r, c)).join(' '), c)

test('each tab changes the workbook by its buttons and menus', async () => {
  await tab('home')
  await command('bold').click()
  assert.equal(await command('bold').getAttribute('aria-pressed'), 'true')
  await options('Fill Color')
  await page.getByRole('menuitem', { name: 'Light Green', exact: true }).click()
  await command('fillColor').click()
  await command('alignCenter').click()
  // The font of the theme, however it is written, is no format of its own.
  await page.locator('[data-select=font]').fill('calibri')
  await page.keyboard.press('Enter')
  await page.locator('[data-select=size]').fill('12.5')
  await page.keyboard.press('Enter')
  await page.locator('[data-select=numfmt]').fill('percentage')
  await page.keyboard.press('Enter')
  assert.deepEqual(await styleHere(), { bold: true, fill: '#92d050', hAlign: 'center', size: 12.5, numFmt: '0.00%' })
  assert.equal(await page.locator('[data-select=numfmt]').inputValue(), 'Percentage')
  await command('clearAll').click()
  await choose('Clear Formats')
  assert.deepEqual(await styleHere(), {})
  await command('cfMenu').click()
  await page.getByRole('menuitem', { name: 'Data Bars' }).hover()
  await choose('Solid Red Data Bar')
  assert.deepEqual(await page.evaluate(() => app.sheet.condFormats.map(({ type, color }) => [type, color])), [
    ['dataBar', '#ff555a'],
  ])

  await tab('data')
  await command('sortAZ').click()
  assert.equal(await column(1), 'Sold 3 7 12')
  assert.equal(await command('clearFilter').isDisabled(), true)
  await command('filter').click()
  assert.equal(await command('filter').getAttribute('aria-pressed'), 'true')

  await tab('formulas')
  await page.evaluate(() => app.selectCell(4, 1))
  await command('autosum').click()
  await page.keyboard.press('Enter')
  assert.equal(await page.evaluate(() => app.sheet.getValue(4, 1)), 22)
  await command('showFormulas').click()
  assert.equal(await page.evaluate(() => app.showFormulas), true)
  await command('showFormulas').click()

  await tab('pageLayout')
  await command('pageOrientation').click()
  await page.getByRole('menuitemcheckbox', { name: 'Landscape' }).click()
  await page.getByLabel('Width:').selectOption('2 pages')
  await page.getByRole('group', { name: 'Gridlines' }).getByLabel('Print').click()
  assert.deepEqual(
    await page.evaluate(() => {
      const { landscape, fitWide, gridlines } = app.pageSetup()
      return [landscape, fitWide, gridlines]
    }),
    [true, 2, true],
  )

  await tab('view')
  await command('freezeMenu').click()
  await choose('Freeze Top Row')
  await command('freezeMenu').click()
  await choose('Unfreeze Panes')
  await command('freezeMenu').click()
  await page.clock.runFor(10)
  await command('freezeMenu').click()
  assert.equal(await page.getByRole('menu').count(), 0)
  await page.getByLabel('Headings').click()
  assert.deepEqual(await page.evaluate(() => [app.sheet.freeze.rows, app.sheet.showHeadings]), [0, false])

  await tab('insert')
  await page.evaluate(() => app.selectCell(1, 1))
  await command('chartColumn').click()
  await choose('Stacked Column')
  assert.deepEqual(await page.evaluate(() => app.sheet.charts.map(({ type, sub }) => [type, sub])), [
    ['column', 'stacked'],
  ])
})

test('Draw, Review and Help do what their buttons say', async () => {
  await tab('draw')
  await command('pen_pen1').click()
  await page.mouse.move(600, 400)
  await page.mouse.down()
  await page.mouse.move(700, 450, { steps: 4 })
  await page.mouse.up()
  await command('drawSelect').click()
  assert.deepEqual(await page.evaluate(() => app.sheet.objects.map(({ kind }) => kind)), ['ink'])

  await tab('review')
  await command('newComment').click()
  const ok = page.getByRole('button', { name: 'OK', exact: true })
  await page.locator('.dialog textarea').fill('Ask Ann')
  await ok.click()
  const notes = (): Promise<string[]> => page.evaluate(() => [...app.sheet.comments.values()].map(({ text }) => text))
  assert.deepEqual(await notes(), ['Ask Ann'])
  await command('deleteComment').click()
  assert.deepEqual(await notes(), [])
  await command('protectSheet').click()
  await ok.click()
  assert.ok(await page.evaluate(() => app.sheet.protection))
  await command('protectSheet').click()
  assert.equal(await page.evaluate(() => app.sheet.protection), null)

  await tab('help')
  await command('about').click()
  assert.match(await page.locator('.dialog').innerText(), /Quintabel/)
  await page.keyboard.press('Escape')
})

test('tabs come with what is selected, and go with it', async () => {
  const tabs = (): Promise<string> => page.locator('[role=tablist][aria-label=Ribbon]').innerText()
  await tab('formulas')
  await page.keyboard.press('Control+t')
  await page.getByRole('button', { name: 'OK', exact: true }).click()
  assert.match(await tabs(), /Table Design/)
  await tab('tableDesign')
  const name = page.getByLabel('Table Name:')
  await name.fill('Fruits')
  await name.press('Enter')
  await page.getByLabel('Total Row').click()
  assert.deepEqual(await page.evaluate(() => app.sheet.tables.map(({ name, totals }) => [name, totals])), [
    ['Fruits', true],
  ])
  // The tab of tables offers more for those that a query fills.
  const ofQuery = page.getByRole('group', { name: 'External Table Data' })
  await page.evaluate(() => {
    app.queryHere = () => ({ id: 'q', name: 'Fruits', source: { kind: 'blank' }, steps: [], load: null })
    app.refreshUI()
  })
  assert.equal(await ofQuery.count(), 1)
  for (const id of ['queryTab', 'tableDesign', 'queryTab', 'tableDesign']) await tab(id)
  await page.evaluate(() => {
    Reflect.deleteProperty(app, 'queryHere')
    app.refreshUI()
  })
  assert.equal(await ofQuery.count(), 0)
  await page.evaluate(() => app.selectCell(20, 5))
  assert.doesNotMatch(await tabs(), /Table Design/)
  assert.equal(await page.locator('[data-tab=formulas]').getAttribute('aria-selected'), 'true')
  assert.equal(await command('insertFunction').isVisible(), true)
})

test('groups without room open below their buttons', async () => {
  await tab('home')
  // Half a screen: what is rarely needed makes room for what is needed often.
  await page.setViewportSize({ width: 960, height: 700 })
  const folded = page.locator('#ribbon .folded:visible')
  await folded.getByText('More').waitFor()
  assert.deepEqual(
    await folded.getByRole('button').evaluateAll(buttons => buttons.map(button => button.getAttribute('title'))),
    ['Styles', 'Cells', 'Editing', 'More'],
  )
  await folded.last().click()
  await page.locator('.ribbonPopup').getByRole('button', { name: 'Dictate' }).waitFor()
  await page.setViewportSize({ width: 640, height: 700 })
  const font = page.getByRole('button', { name: 'Font', exact: true })
  const popup = page.locator('.ribbonPopup')
  await font.click()
  assert.equal(await page.evaluate(() => app.ribbon.findCmd('bold')?.closest('.ribbonPopup') !== null), true)
  await popup.getByRole('button', { name: 'Bold' }).click()
  await page.clock.runFor(10)
  assert.deepEqual([await styleHere(), await popup.count()], [{ bold: true }, 0])
  await font.click()
  await font.click()
  assert.equal(await popup.count(), 0)
  await font.press('Enter')
  assert.equal(await popup.locator(':focus').getAttribute('aria-label'), 'Font')
  await page.keyboard.press('Escape')
  assert.deepEqual([await popup.count(), await font.evaluate(button => button.matches(':focus'))], [0, true])
  await font.click()
  await page.keyboard.press('Escape')
  assert.equal(await popup.count(), 0)
  await page.setViewportSize({ width: 1400, height: 700 })
  await command('bold').waitFor()
})

test('the collapsed ribbon lies over the sheet until a command has run', async () => {
  const shows = (): Promise<boolean> => command('italic').isVisible()
  await tab('home')
  await page.locator('[data-tab=home]').dblclick()
  assert.equal(await shows(), false)
  await tab('home')
  assert.equal(await shows(), true)
  await command('italic').click()
  assert.deepEqual([await shows(), await styleHere()], [false, { italic: true }])
  await tab('home')
  await page.clock.runFor(10)
  await page.mouse.click(700, 500)
  assert.equal(await shows(), false)
  await page.keyboard.press('Control+F1')
  assert.deepEqual([await shows(), await page.evaluate(() => app.options.ribbonCollapsed)], [true, false])
})

test('the keyboard reaches tabs, groups and buttons, and the cells get it back', async () => {
  const focused = (): Promise<string | null> => page.evaluate(() => document.activeElement?.ariaLabel ?? null)
  await tab('home')
  await page.keyboard.press('F10')
  await page.keyboard.press('ArrowRight')
  const insert = page.locator('[data-tab=insert]')
  assert.equal(await insert.getAttribute('aria-selected'), 'true')
  // A click on another tab takes the keyboard along.
  await tab('draw')
  await page.keyboard.press('ArrowLeft')
  assert.equal(await insert.getAttribute('aria-selected'), 'true')
  await page.keyboard.press('ArrowLeft')
  await page.keyboard.press('ArrowDown')
  assert.equal(await focused(), 'Paste')
  await page.locator('[data-select=size]').focus()
  await page.keyboard.press('Tab')
  assert.equal(await focused(), 'Increase Font Size')
  await page.keyboard.press('Tab')
  assert.equal(await focused(), 'Top Align')
  await page.keyboard.press('ArrowRight')
  await page.keyboard.press('ArrowDown')
  await page.keyboard.press('ArrowUp')
  assert.equal(await focused(), 'Middle Align')
  await page.keyboard.press('ArrowDown')
  assert.equal(await focused(), 'Center')
  await page.keyboard.press('Enter')
  assert.deepEqual(
    [await styleHere(), await page.evaluate(() => document.activeElement?.id)],
    [{ hAlign: 'center' }, 'grid'],
  )
  await page.keyboard.press('F10')
  await page.keyboard.press('ArrowDown')
  await page.keyboard.press('ArrowDown')
  assert.equal(await focused(), 'Paste options')
  await page.keyboard.press('Enter')
  assert.equal(await page.getByRole('menu', { name: 'Paste' }).locator(':focus').innerText(), 'Paste\nCtrl+V')
  await page.keyboard.press('Escape')
  assert.equal(await focused(), 'Paste options')
  await page.keyboard.press('Escape')
  await page.keyboard.type('7')
  await page.keyboard.press('Enter')
  assert.equal(await page.evaluate(() => app.sheet.getValue(1, 1)), 7)
})

test('menus leave a formula that is being typed as it is', async () => {
  await tab('formulas')
  await page.evaluate(() => app.selectCell(5, 1))
  await page.keyboard.type('=1+')
  await command('recentFns').click()
  await page.clock.runFor(10)
  await page.keyboard.press('Escape')
  await command('recentFns').click()
  await choose('SUM')
  await page.keyboard.type('B2:B4)')
  await page.keyboard.press('Enter')
  assert.equal(await page.evaluate(() => app.sheet.getValue(5, 1)), 23)
})

test('the colour bar of the font shows black for the automatic colour, also where it is drawn later', async () => {
  await tab('home')
  await options('Font Color')
  await choose('Automatic')
  await page.setViewportSize({ width: 640, height: 700 })
  await page.getByRole('button', { name: 'Font', exact: true }).click()
  const bar = page.locator('.ribbonPopup [data-swatch=fontColor]')
  assert.equal(await bar.evaluate(button => button.style.getPropertyValue('--swatch')), '#000')
  await page.keyboard.press('Escape')
  await page.setViewportSize({ width: 1400, height: 700 })
})

test('the right mouse button puts commands on the Quick Access Toolbar', async () => {
  await tab('home')
  await command('wrap').click({ button: 'right' })
  await choose('Add to Quick Access Toolbar')
  const button = page.locator('#qat [data-command=wrap]')
  await button.click()
  assert.deepEqual(await styleHere(), { wrap: true })
  await command('wrap').click({ button: 'right' })
  await choose('Remove from Quick Access Toolbar')
  assert.equal(await button.count(), 0)
})

test('tabs and tools without room are reached by arrows and the wheel', async () => {
  const page = await openPage({ width: 640, height: 690 })
  const help = page.getByRole('tab', { name: 'Help' })
  const isInside = (): Promise<boolean> =>
    help.evaluate(tab => {
      const { left, right, top } = tab.getBoundingClientRect()
      return [left + 4, right - 4].every(x => document.elementFromPoint(x, top + 4) === tab)
    })
  assert.equal(await isInside(), false)
  await page.locator('#ribbonTabs .barArrow.end').click()
  await page.locator('#ribbonTabs .barArrow.end').waitFor({ state: 'hidden' })
  assert.equal(await isInside(), true)
  await page.mouse.move(200, 55)
  await page.mouse.wheel(0, -500)
  await page.locator('#ribbonTabs .barArrow.end').waitFor()
  await page.mouse.wheel(0, 500)
  await page.locator('#ribbonTabs .barArrow.end').waitFor({ state: 'hidden' })
  assert.equal(await isInside(), true)

  // A group that is wider than the window opens inside it.
  await page.evaluate(() => app.ribbon.choose('formulas'))
  await page.getByTitle('Function Library').click()
  const [left, right] = await page.locator('.ribbonPopup button').evaluateAll(buttons => {
    const boxes = buttons.map(button => button.getBoundingClientRect())
    return [Math.min(...boxes.map(box => box.left)), Math.max(...boxes.map(box => box.right))]
  })
  assert.ok(left! >= 0 && right! <= 640, `${left} to ${right}`)
})
