// The dialogs for data, names and functions.
import assert from 'node:assert/strict'
import { before, test } from 'node:test'
import { type DialogCases, press, start, tryAll } from './dialog-cases.ts'
import { openPage, type Page } from './page.ts'

let page: Page
before(async () => {
  page = await openPage()
  // Inputs of the block at A1, row by row.
  await page.evaluate(() => {
    const rows = (): string[] => {
      const { r2, c2 } = app.sheet.usedBounds()
      return Array.from({ length: r2 + 1 }, (_, r) =>
        Array.from({ length: c2 + 1 }, (_, c) => app.sheet.getCell(r, c)?.input ?? '').join('|'),
      )
    }
    Object.assign(globalThis, { rows })
  })
})
declare global {
  var rows: () => string[]
}

const cases: DialogCases = {
  Sort: {
    inputs: ['Name|Size|No.', 'Ann|high|1', 'Bob|low|2', 'Cy|medium|3', 'Dan|low|4'],
    open: () => app.ribbon.exec('sortDialog'),
    async fillIn(dialog, page) {
      await dialog.getByLabel('Column').selectOption('Size')
      await dialog.getByLabel('Order').selectOption('Custom List...')
      await dialog.getByLabel('Custom list').fill('Low, Medium, High')
      await press(page, '+ Add Level')
      await dialog.getByLabel('Column').nth(1).selectOption('No.')
      await dialog.getByLabel('Order').nth(1).selectOption('Z to A / Largest to Smallest')
    },
    look: () => rows(),
    before: ['Name|Size|No.', 'Ann|high|1', 'Bob|low|2', 'Cy|medium|3', 'Dan|low|4'],
    after: ['Name|Size|No.', 'Dan|low|4', 'Bob|low|2', 'Cy|medium|3', 'Ann|high|1'],
  },
  'Data Validation': {
    open: () => app.ribbon.exec('dataValidation'),
    async fillIn(dialog) {
      await dialog.getByLabel('Allow:').selectOption('Whole number')
      await dialog.getByLabel('Data:').selectOption('greater than')
      assert.equal(await dialog.getByLabel('Maximum:').isVisible(), false)
      await dialog.getByLabel('Value:').fill('5')
      await dialog.getByText('Error Alert', { exact: true }).click()
      await dialog.getByLabel('Error message:').fill('More than five.')
    },
    look: () => app.sheet.validations.map(({ type, op, v1, errorMessage }) => [type, op, v1, errorMessage]),
    before: [],
    after: [['whole', 'gt', '5', 'More than five.']],
  },
  'New Name': {
    inputs: ['Net sales|5'],
    open: () => {
      app.selectCell(0, 1)
      app.ribbon.exec('defineName')
    },
    look: () => [...app.wb.names.values()].map(({ name, formula }) => [name, formula.replace(/Sheet\d+/, 'Sheet')]),
    before: [],
    after: [['Net_sales', 'Sheet!$B$1']],
  },
  'Create Names from Selection': {
    inputs: ['|Jan|Feb', 'North|1|2', 'Q1|3|4'],
    open: () => {
      app.setSelection({ r1: 0, c1: 0, r2: 2, c2: 2 })
      app.ribbon.exec('createFromSel')
    },
    fillIn: dialog => dialog.getByLabel('Left column').check(),
    look: () => [...app.wb.names.values()].map(({ name, formula }) => [name, formula.replace(/Sheet\d+/, 'Sheet')]),
    before: [],
    after: [
      ['Jan', 'Sheet!$B$2:$B$3'],
      ['Feb', 'Sheet!$C$2:$C$3'],
      ['North', 'Sheet!$B$2:$C$2'],
      ['Q1_', 'Sheet!$B$3:$C$3'],
    ],
  },
  'Paste Name': {
    open: () => {
      app.wb.defineName('Rate', '=0.05')
      app.wb.defineName('Beside', '=A1')
      app.selectCell(1, 1)
      void app.dialogs.pasteNames()
    },
    ok: 'Paste List',
    look: () => rows(),
    before: [],
    after: ['||', "|Rate|'=0.05", "|Beside|'=B2"],
  },
  'Custom AutoFilter': {
    inputs: ['No.', '1', '2', '3', '4'],
    open: () => {
      app.toggleFilter()
      void app.dialogs.customFilter(0, true)
    },
    async fillIn(dialog) {
      await dialog.getByLabel('First comparison').selectOption('is less than')
      await dialog.getByLabel('First value').fill('2,5')
      await dialog.getByLabel('First value').press('Enter')
      assert.match(await dialog.locator('.complaint').innerText(), /"2,5" is not a number/)
      await dialog.getByLabel('First value').fill('2')
      await dialog.getByLabel('Or', { exact: true }).check()
      await dialog.getByLabel('Second comparison').selectOption('equals')
      await dialog.getByLabel('Second value').fill('4')
    },
    look: () => [1, 2, 3, 4].map(r => app.sheet.isRowFiltered(r)),
    before: [false, false, false, false],
    after: [false, true, true, false],
  },
  'Top 10 AutoFilter': {
    inputs: ['No.', '1', '2', '3', '4'],
    open: () => {
      app.toggleFilter()
      void app.dialogs.top10Filter(0)
    },
    async fillIn(dialog, page) {
      await page.keyboard.type('50')
      await dialog.getByLabel('Unit').selectOption('Percent')
    },
    look: () => [1, 2, 3, 4].map(r => app.sheet.isRowFiltered(r)),
    before: [false, false, false, false],
    after: [true, true, false, false],
  },
  Series: {
    inputs: ['1|10'],
    open: () => {
      app.setSelection({ r1: 0, c1: 0, r2: 2, c2: 1 })
      app.ribbon.exec('fillSeries')
    },
    async fillIn(dialog) {
      await dialog.getByLabel('Step value:').fill('2')
      await dialog.getByLabel('Stop value:').fill('12')
    },
    look: () => rows(),
    before: ['1|10'],
    after: ['1|10', '3|12', '5|', '7|', '9|', '11|'],
  },
  'Convert Text to Columns Wizard': {
    inputs: ['old', 'c'],
    open: () => {
      app.setSelection({ r1: 0, c1: 0, r2: 1, c2: 0 })
      // What is still being typed counts.
      app.editor.begin({ initial: 'a, b' })
      app.ribbon.exec('textToCols')
    },
    async fillIn(dialog, page) {
      await dialog.getByLabel('Comma', { exact: true }).check()
      await dialog.getByLabel('Space', { exact: true }).check()
      await dialog.getByLabel('Treat consecutive').check()
      await dialog.getByLabel('Destination:').fill('B1:C1')
      await press(page, 'Finish')
      assert.equal(await dialog.getByRole('alert').textContent(), 'Destination reference is not valid.')
      await dialog.getByLabel('Destination:').fill('$B$1')
    },
    ok: 'Finish',
    look: () => rows(),
    before: ['a, b', 'c'],
    after: ['a, b|a|b', 'c|c|'],
  },
  'Remove Duplicates': {
    inputs: ['Fruit|No.', 'Apple|1', 'apple|2', 'Pear|3'],
    open: () => app.ribbon.exec('removeDup'),
    async fillIn(dialog, page) {
      await press(page, 'Unselect All')
      await press(page, 'OK')
      await dialog.getByLabel('Fruit').check()
    },
    look: () => rows(),
    before: ['Fruit|No.', 'Apple|1', 'apple|2', 'Pear|3'],
    after: ['Fruit|No.', 'Apple|1', 'Pear|3'],
  },
  'Goal Seek': {
    inputs: ['10|=A1*2', '=SEQUENCE(2)'],
    open: () => {
      app.selectCell(0, 1)
      app.ribbon.exec('goalSeek')
    },
    async fillIn(dialog, page) {
      await dialog.getByLabel('To value:').fill('1,000 units')
      await press(page, 'OK')
      assert.match(String(await dialog.getByRole('alert').textContent()), /^"1,000 units" is not a number/)
      await dialog.getByLabel('To value:').fill('$1,000')
      for (const computed of ['B1', 'A3']) {
        await dialog.getByLabel('By changing cell:').fill(computed)
        await press(page, 'OK')
        assert.equal(await dialog.getByRole('alert').textContent(), 'Cell must contain a value.')
      }
      // Tab leads from field to field, past the buttons that point at cells.
      await dialog.getByLabel('Set cell:').focus()
      for (const text of ['1,000', 'A1']) {
        await page.keyboard.press('Tab')
        await page.keyboard.type(text)
      }
    },
    look: () => [app.sheet.getValue(0, 0), document.querySelector('.dialogMessage')?.textContent ?? null],
    before: [10, 'Goal Seeking with Cell B1 found a solution.\n\nTarget value: 1000\nCurrent value: 1000'],
    after: [500, 'Goal Seeking with Cell B1 found a solution.\n\nTarget value: 1000\nCurrent value: 1000'],
  },
}
test('dialogs for data change what their fields say, as one step to undo', () => tryAll(page, cases))

const dialogCalled = (name: string) => page.getByRole('dialog', { name, exact: true })

test('a function is found by words, takes its arguments from the sheet, and goes into the cell', async () => {
  await start(page, ['1|2', '3|4', '5|6'], () => {
    app.selectCell(4, 0)
    app.ribbon.exec('insertFunction')
  })
  await page.keyboard.type('SUMIF')
  await press(page, 'OK')
  const dialog = dialogCalled('Function Arguments')
  await page.clock.runFor(50)
  const at = (r: number, c: number): Promise<{ x: number; y: number }> =>
    page.evaluate(
      ([r, c]) => {
        const { x, y, w, h } = app.grid.rectOf(r!, c!, r!, c!)!
        const { left, top } = app.grid.canvas.getBoundingClientRect()
        return { x: left + x + w / 2, y: top + y + h / 2 }
      },
      [r, c],
    )
  const point = async (from: [number, number], to: [number, number]): Promise<void> => {
    const [first, last] = [await at(...from), await at(...to)]
    await page.mouse.move(first.x, first.y)
    await page.mouse.down()
    await page.mouse.move(last.x, last.y)
    await page.mouse.up()
  }
  await point([0, 0], [0, 0])
  await point([0, 0], [2, 0])
  assert.equal(await dialog.getByLabel('range', { exact: true }).inputValue(), 'A1:A3')
  await dialog.getByLabel('criteria').fill('">1"')
  assert.equal(await dialog.getByText('Formula result').textContent(), 'Formula result = 8')
  await dialog.getByLabel('[sum_range]').focus()
  await point([0, 1], [2, 1])
  // Nothing else that a mouse can do leads away from the cell.
  const other = await at(6, 1)
  await page.mouse.click(other.x, other.y, { button: 'right' })
  await page.keyboard.press('Enter')
  assert.deepEqual(await page.evaluate(() => [app.sheet.getCell(4, 0)?.input, app.undo.undos.at(-1)?.label]), [
    '=SUMIF(A1:A3,">1",B1:B3)',
    'Typing',
  ])
})

test('a total of selected cells goes below them, and arguments complete a formula that is being typed', async () => {
  await start(page, ['1', '3', '5'], () => {
    app.setSelection({ r1: 0, c1: 0, r2: 2, c2: 0 })
    void app.dialogs.functionArgs('SUM')
  })
  assert.equal(await dialogCalled('Function Arguments').getByText('Formula result').textContent(), 'Formula result = 9')
  await press(page, 'OK')
  assert.deepEqual(await page.evaluate(() => rows()), ['1', '3', '5', '=SUM(A1:A3)'])

  await page.evaluate(() => app.selectCell(5, 0))
  await page.keyboard.type('=2*MAX(')
  await page.keyboard.press('Control+a')
  await page.clock.runFor(50)
  await page.keyboard.type('A1:A3')
  await page.keyboard.press('Enter')
  assert.equal(await page.evaluate(() => app.editor.text), '=2*MAX(A1:A3)')
  await page.keyboard.press('Escape')
})

test('totals mean their cells in R1C1 notation too, where C3 is a column', async () => {
  await start(page, ['||1', '||2', '||4'], () => {
    app.options.r1c1 = true
    app.setSelection({ r1: 0, c1: 2, r2: 2, c2: 2 })
    void app.dialogs.functionArgs('SUM')
  })
  assert.equal(await dialogCalled('Function Arguments').getByText('Formula result').textContent(), 'Formula result = 7')
  await press(page, 'OK')
  await page.evaluate(async () => {
    app.selectCell(4, 2)
    await app.autoSum('MAX')
    app.editor.commit()
    app.options.r1c1 = false
  })
  // The total is no number among them.
  assert.deepEqual((await page.evaluate(() => rows())).slice(3), ['||=SUM(C1:C3)', '||=MAX(C1:C3)'])
})

test('names are edited where they are listed, and formulas follow a new name', async () => {
  const dialog = await start(page, ['10|=A1*Tax'], () => {
    app.wb.defineName('Tax', '=0.5')
    app.wb.defineName('Taken', '=1')
    app.ribbon.exec('nameManager')
  })
  const state = (): Promise<unknown> =>
    page.evaluate(() => [app.sheet.getCell(0, 1)?.input, app.sheet.getValue(0, 1), app.undo.undos.length])
  await dialog.getByText('Tax', { exact: true }).click()
  await dialog.getByLabel('Refers to:').fill('=0.5+')
  await page.keyboard.press('Enter')
  await dialog.getByRole('alert').waitFor()
  await dialog.getByLabel('Refers to:').fill('=0.2')
  // The next name is marked, and the formula of this one stored.
  await dialog.getByText('Taken', { exact: true }).click()
  assert.equal(await dialog.getByLabel('Refers to:').inputValue(), '=1')
  assert.deepEqual(await state(), ['=A1*Tax', 2, 1])

  await dialog.getByText('Tax', { exact: true }).click()
  await press(page, 'Edit...')
  for (const name of ['Taken', 'A1', 'Levy']) {
    await dialogCalled('Edit Name').getByLabel('Name:').fill(name)
    await press(page, 'OK')
  }
  assert.deepEqual(await state(), ['=A1*Levy', 2, 2])

  await dialog.getByText('Levy', { exact: true }).click()
  await press(page, 'Delete')
  await press(page, 'OK')
  await dialog.locator('.primary').click()
  assert.equal(await dialog.count(), 0)
  assert.equal(await page.evaluate(() => app.wb.names.has('levy')), false)
  await page.evaluate(() => {
    for (let i = 0; i < 3; i++) app.doUndo()
  })
  assert.deepEqual(await state(), ['=A1*Tax', 5, 0])
})

test('whoever cancels a dialog that marks a whole list has selected what was selected before', async () => {
  for (const open of [() => app.dialogs.sort(), () => app.dialogs.removeDuplicates()]) {
    const dialog = await start(page, ['Name|Age', 'Cy|3', 'Ann|1'], open)
    assert.equal(await page.evaluate(() => app.range.r2), 2)
    await page.keyboard.press('Escape')
    await dialog.waitFor({ state: 'detached' })
    await page.waitForFunction(() => app.range.r2 === 0)
  }
})

test('sorting and removing duplicates ask before they tear a list apart', async () => {
  const cases: [name: string, open: () => unknown][] = [
    [
      'Sort',
      () => {
        app.selectCols(0)
        return app.dialogs.sort()
      },
    ],
    [
      'Remove Duplicates',
      () => {
        app.selectCols(0)
        return app.dialogs.removeDuplicates()
      },
    ],
  ]
  for (const [name, open] of cases) {
    const dialog = await start(page, ['Name|Age', 'Cy|3', 'Ann|1'], open)
    await dialog.getByText('Only a part of the list is selected').waitFor()
    await press(page, 'The Whole List')
    await page.getByRole('dialog', { name, exact: true }).waitFor()
    assert.equal(await page.evaluate(() => app.range.c2), 1)
    await page.keyboard.press('Escape')
    await dialog.waitFor({ state: 'detached' })
  }
})

test('a new table says which rows it takes for records, also when they were selected', async () => {
  const ways = [
    () => app.createTable(),
    () => {
      app.selectAll()
      return app.createTable()
    },
  ]
  for (const open of ways) {
    const dialog = await start(page, ['Job|Cost', 'a|1', 'b|2', 'Roof|=SUM(B2:B3)', 'c|4'], open)
    await dialog.getByText('Some of these rows sum up others.').waitFor()
    await page.keyboard.press('Escape')
    await dialog.waitFor({ state: 'detached' })
  }
})
