// Working with lists as a person does it: pulling the fill handle, sorting, and filtering by the buttons of
// the header.
import assert from 'node:assert/strict'
import { beforeEach, test } from 'node:test'
import { openPage, type Page } from './page.ts'

let page: Page

/** A fresh sheet that holds these rows from A1 on. */
async function show(rows: readonly (readonly string[])[]): Promise<void> {
  await page.evaluate(rows => {
    app.wb.batch(() =>
      rows.forEach((row, r) => {
        row.forEach((text, c) => void app.wb.setInput(app.sheet, r, c, text))
      }),
    )
    app.refreshUI()
  }, rows)
}

/** The displayed texts of the shown rows of a column, without blanks. */
const column = (c: number): Promise<string> =>
  page.evaluate(c => {
    const { sheet } = app
    const texts: string[] = []
    for (let r = 0; r <= sheet.usedBounds().r2; r++) {
      if (!sheet.isRowHidden(r)) texts.push(String(sheet.getValue(r, c) ?? ''))
    }
    return texts.filter(text => text !== '').join(' ')
  }, c)

interface Point {
  x: number
  y: number
}
/** A point of a cell on the page, by parts of its width and height. */
const pointOf = (address: string, right = 0.5, down = 0.5): Promise<Point> =>
  page.evaluate(
    ([address, right, down]) => {
      const c = address.charCodeAt(0) - 65
      const r = Number(address.slice(1)) - 1
      const { x, y, w, h } = app.grid.rectOf(r, c, r, c)
      const canvas = app.grid.canvas.getBoundingClientRect()
      return { x: canvas.x + x + w * right, y: canvas.y + y + h * down }
    },
    [address, right, down] as const,
  )
const click = async (address: string): Promise<void> => {
  const { x, y } = await pointOf(address)
  await page.mouse.click(x, y)
}
async function drag(from: Point, to: Point): Promise<void> {
  await page.mouse.move(from.x, from.y)
  await page.mouse.down()
  await page.mouse.move(to.x, to.y, { steps: 3 })
  await page.mouse.up()
}
const undo = (): Promise<void> => page.keyboard.press('Control+z')

beforeEach(async () => {
  page = await openPage()
})

test('the fill handle copies, counts, shrinks and follows the data beside it', async () => {
  await show([
    ['1', 'x'],
    ['', 'y'],
    ['', 'z'],
  ])
  await click('A1')
  await drag(await pointOf('A1', 1, 1), await pointOf('A4'))
  assert.equal(await column(0), '1 1 1 1')
  await undo()
  assert.equal(await column(0), '1')

  await click('A1')
  await page.keyboard.down('Control')
  await drag(await pointOf('A1', 1, 1), await pointOf('A4'))
  await page.keyboard.up('Control')
  assert.equal(await column(0), '1 2 3 4')

  await drag(await pointOf('A4', 1, 1), await pointOf('A2'))
  assert.equal(await column(0), '1 2')
  await drag(await pointOf('A2', 1, 1), await pointOf('A5'))
  assert.equal(await column(0), '1 2 3 4 5')
  await undo()
  await undo()
  assert.equal(await column(0), '1 2 3 4')
  await undo()

  await click('A1')
  const { x, y } = await pointOf('A1', 1, 1)
  await page.mouse.dblclick(x, y)
  assert.equal(await column(0), '1 1 1')
  await undo()
  assert.equal(await column(0), '1')
})

test('a block moves by its edge, and Undo brings it back with its selection', async () => {
  await show([[], ['1'], ['2']])
  await drag(await pointOf('A2'), await pointOf('A3'))
  await drag(await pointOf('A2', 0.5, 0), await pointOf('C4', 0.5, 0.1))
  assert.equal(await column(2), '1 2')
  await undo()
  assert.equal(await column(0), '1 2')
  assert.deepEqual(await page.evaluate(() => [app.sel.active, app.sel.ranges]), [
    { r: 1, c: 0 },
    [{ r1: 1, c1: 0, r2: 2, c2: 0 }],
  ])
})

test('a list is sorted, and filtered by the buttons of its header', async () => {
  await show([
    ['Name', 'Team', 'Points'],
    ['Cy', 'Red', '1'],
    ['Ann', 'Blue', '2'],
    ['Bob', 'Red', '3'],
    ['Di', '', '4'],
  ])
  await click('A3')
  await page.locator('[data-tab=data]').click()
  await page.locator('[data-command=sortAZ]').click()
  assert.equal(await column(0), 'Name Ann Bob Cy Di')
  await undo()
  assert.equal(await column(0), 'Name Cy Ann Bob Di')

  await page.keyboard.press('Control+Shift+L')
  const openMenu = async (): Promise<void> => {
    const { x, y } = await pointOf('B1', 1, 1)
    await page.mouse.click(x - 8, y - 8)
  }
  const found = (): Promise<string> => page.locator('#statusMode').innerText()
  const boxes = (): Promise<string[]> => page.locator('.filterValues label').allTextContents()

  await openMenu()
  assert.deepEqual(await boxes(), ['(Select All)', 'Blue', 'Red', '(Blanks)'])
  // Searching begins with the first key, and ticks among what it finds; everything else stays as it was.
  await page.keyboard.type('re')
  assert.deepEqual(await boxes(), ['(Select All Search Results)', 'Red'])
  await page.getByLabel('(Select All Search Results)').uncheck()
  await page.keyboard.press('Enter')
  assert.deepEqual([await column(0), await found()], ['Name Ann Di', '2 of 4 records found'])
  await page.clock.runFor(4000)
  assert.equal(await found(), 'Ready')

  await openMenu()
  await page.getByLabel('(Select All)').check()
  await page.getByLabel('(Blanks)').uncheck()
  await page.getByRole('button', { name: 'OK' }).click()
  assert.equal(await column(0), 'Name Cy Ann Bob')
  // The keyboard is back at the cells.
  await undo()
  assert.equal(await column(0), 'Name Ann Di')
  await openMenu()
  await page.getByText('Clear Filter From "Team"').click()
  assert.equal(await column(0), 'Name Cy Ann Bob Di')
  // Who only types what to look for sees that.
  await openMenu()
  await page.keyboard.type('re')
  await page.keyboard.press('Enter')
  assert.equal(await column(0), 'Name Cy Bob')
  // Also when something else was looked for before.
  await openMenu()
  await page.keyboard.type('bl')
  await page.keyboard.press('Enter')
  assert.equal(await column(0), 'Name Ann')
  await undo()
  await undo()
  // Of the names that are chosen none is blank, also not a record that comes later.
  const { x, y } = await pointOf('A1', 1, 1)
  await page.mouse.click(x - 8, y - 8)
  await page.getByLabel('(Select All)').uncheck()
  await page.getByLabel('Ann').check()
  await page.getByRole('button', { name: 'OK' }).click()
  assert.deepEqual(await page.evaluate(() => app.sheet.filter?.criteria[0]), { values: ['Ann'], blanks: false })
  await undo()
  await undo()
  await undo()
  await undo()
  assert.equal(await page.evaluate(() => app.sheet.filter), null)
})

test('a list is filtered with the keyboard alone', async () => {
  await show([
    ['Name', 'Team'],
    ['Cy', 'Red'],
    ['Ann', 'Blue'],
    ['Bob', 'Red'],
  ])
  await click('B1')
  const press = async (...keys: string[]): Promise<void> => {
    for (const key of keys) await page.keyboard.press(key)
    await page.clock.runFor(50)
  }
  await press('Control+Shift+L', 'Alt+ArrowDown')
  // The search has the keyboard; values stand below it, commands above.
  await press('ArrowDown', 'ArrowDown', 'Space', 'Enter')
  assert.equal(await column(0), 'Name Cy Bob')
  await press('Alt+ArrowDown')
  await press('Shift+Tab', 'Tab', 'ArrowUp', 'ArrowUp', 'Enter')
  assert.equal(await column(0), 'Name Cy Ann Bob')
})

test('menus of an active cell that was scrolled away open in the window', async () => {
  await show(Array.from({ length: 400 }, (_, r) => [r === 0 ? 'Name' : `n${r}`]))
  await click('A1')
  await page.keyboard.press('Control+Shift+L')
  for (const key of ['Alt+ArrowDown', 'Shift+F10']) {
    await page.evaluate(() => app.grid.setTop(300))
    await page.clock.runFor(50)
    await page.keyboard.press(key)
    await page.clock.runFor(50)
    const tops = await page.evaluate(() =>
      [...document.querySelectorAll('.menu')].map(menu => menu.getBoundingClientRect().top).filter(top => top !== 0),
    )
    assert.ok(tops.length === 1 && tops[0]! > 0, `${key}: ${tops}`)
    await page.keyboard.press('Escape')
  }
})

test('what a filter finds comes into view', async () => {
  await show(Array.from({ length: 400 }, (_, r) => [r === 0 ? 'Name' : r < 9 ? 'early' : 'late', String(r)]))
  await page.evaluate(() => {
    app.sheet.freeze.rows = 1
    app.toggleFilter()
    app.grid.setTop(300)
    app.setFilterCriteria(0, { values: ['early'] })
  })
  assert.equal(await page.evaluate(() => app.grid.view.top), 1)
})

test('Enter deletes whole records, so that those which a filter or a folded group hides keep their cells', async () => {
  const hidden = [
    () => {
      app.toggleFilter()
      app.setFilterCriteria(0, { values: ['old'] })
    },
    async () => {
      app.setSelection({ r1: 3, c1: 0, r2: 4, c2: 16_383 })
      await app.groupSel(1)
      app.outlineShowLevel('row', 1)
    },
  ]
  for (const hide of hidden) {
    await page.evaluate(() => app.activateSheet(app.wb.addSheet()))
    await show([
      ['Medicine', 'Packs'],
      ['old', '1'],
      ['old', '2'],
      ['Salt', '3'],
      ['Tea', '4'],
    ])
    await click('A2')
    await page.evaluate(hide)
    await drag(await pointOf('A2'), await pointOf('A3'))
    await page.keyboard.press('Control+-')
    await page.getByRole('dialog', { name: 'Delete', exact: true }).waitFor()
    await page.keyboard.press('Enter')
    const left = await page.evaluate(() => [1, 2].map(r => [0, 1].map(c => app.sheet.getValue(r, c))))
    assert.deepEqual(left, [
      ['Salt', 3],
      ['Tea', 4],
    ])
  }
})

test('tables and PivotTables of all records that a filter shows have those at the end that it hides', async () => {
  await show([
    ['Home', 'Price'],
    ['a', '1'],
    ['b', '8'],
    ['a', '2'],
    ['b', '9'],
  ])
  await click('A2')
  await page.evaluate(() => {
    app.toggleFilter()
    app.setFilterCriteria(0, { values: ['a'] })
  })
  await page.waitForFunction(() => app.grid.rectOf(2, 0, 2, 0).h === 0)
  await drag(await pointOf('A1'), await pointOf('B4'))
  for (const open of [() => void app.createTable(), () => void app.insertPivot()]) {
    await page.evaluate(open)
    assert.match(await page.locator('.dialog input[type=text]').first().inputValue(), /\$A\$1:\$B\$5$/)
    await page.keyboard.press('Escape')
  }
})

test('AutoSum proposes a total that pointing at cells replaces', async () => {
  await show([['1'], ['2'], [], ['5', '6']])
  await click('A3')
  await page.keyboard.press('Alt+=')
  assert.equal(await page.locator('#cellEditor').inputValue(), '=SUM(A1:A2)')
  await drag(await pointOf('A4'), await pointOf('B4'))
  await page.keyboard.press('Enter')
  assert.equal(await column(0), '1 2 11 5')
})

test('what advises to undo a change goes when that is done, so that nobody undoes more', async () => {
  await show([
    ['Pen', '1.5', '', '=VLOOKUP("Pen",A1:B2,2,FALSE)'],
    ['Pad', '3'],
  ])
  await page.evaluate(() => {
    app.selectCols(1)
    app.insertCols()
  })
  const advice = page.locator('.toast', { hasText: 'or undo this' })
  assert.equal(await advice.count(), 1)
  await undo()
  assert.equal(await advice.count(), 0)
})

test('what is said about rows names their sheet while another one shows', async () => {
  await show([['3'], ['4'], ['5'], ['', '', '=SUM(A1:A3)']])
  await page.evaluate(() => app.selectCell(3, 0))
  await page.keyboard.type('6')
  await page.keyboard.press('Enter')
  const said = "The totals of this list don't include row 4."
  const notice = page.locator('.toast', { hasText: said })
  const texts = [await notice.innerText()]
  for (const step of [1, -1] as const) {
    await page.evaluate(step => {
      if (app.wb.sheets.length === 1) app.insertSheet()
      else app.cycleSheet(step)
    }, step)
    texts.push(await notice.innerText())
  }
  assert.deepEqual(
    texts.map(text => text.slice(0, text.indexOf(said))),
    ['', 'On "Sheet1": ', ''],
  )
})
