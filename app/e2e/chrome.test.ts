// What stands around the grid, as a person uses it: names and addresses, sheet tabs, figures of the
// selection, menus and the search for commands.
import assert from 'node:assert/strict'
import { before, test } from 'node:test'
import { openPage, type Page } from './page.ts'

let page: Page

before(async () => {
  page = await openPage()
  await page.evaluate(() => {
    const inputs = {
      A1: '1',
      A2: 'text',
      A3: '2',
      B1: '10%',
      B2: '20%',
      C1: 'one',
      C2: 'two',
      D1: '7',
      F1: '=SEQUENCE(3)',
      K1: '2',
      K2: '4',
      K3: '=SUM(K1:K2)',
      M1: '$5',
      M2: '$5.50',
      N1: '1/2/2027',
      N2: '5000000',
      O1: '1,000',
      O2: '250.75',
      P1: '1/2/2027',
      Q1: '$120.50',
      R1: 'Hours',
      S1: '38:30',
      L1: '=SUM(J1:K1)',
      L2: '=SUM(J2:K2)',
      L3: '=SUM(L1:L2)',
      T1: '1',
      T2: '2',
      U1: '10',
      U2: '20',
      W1: '1',
      W2: '2',
      X1: '=SUMIF(T1:T2,W1,U1:U2)',
      X2: '=SUMIF(T1:T2,W2,U1:U2)',
      W4: '1',
      X4: '2',
      W5: '3',
      X5: '4',
      Y6: '=SUM(W4:X5)',
      V6: '1',
      V7: '-1',
      V8: '=SUM(V6:V7)',
      V9: '4',
      Y1: '1',
      Z1: '=SUMIFS(U2:U3,T2:T3,">="&Y1,T2:T3,"<"&Y1+5)',
    }
    app.wb.batch(() => {
      for (const [address, input] of Object.entries(inputs)) {
        app.wb.setInput(app.sheet, Number(address[1]) - 1, address.charCodeAt(0) - 65, input)
      }
    })
    app.wb.setStyle(app.sheet, 0, 1, { numFmt: '0.00%' })
  })
})

const value = (id: string): Promise<string> => page.locator(`#${id}`).inputValue()
const select = (reference: string): Promise<void> => page.evaluate(text => app.goToReference(text), reference)
const figures = (): Promise<string> =>
  page.evaluate(() => [...document.querySelectorAll('#statusStats > *')].map(field => field.textContent).join('|'))
const tabs = (): Promise<string[]> => page.locator('#sheetTabs [role=tab]').allInnerTexts()
const activeTab = (): Promise<string> => page.locator('#sheetTabs [aria-selected=true]').innerText()
const tab = (name: string) => page.locator(`[data-sheet="${name}"]`)
/** Presses the button of the open message, and tells what it said. */
async function dismiss(): Promise<string> {
  const text = await page.locator('.dialogMessage').innerText()
  await page.locator('.dialogFooter .primary').click()
  return text
}

test('the status bar shows average, count and sum of what is selected', async () => {
  const cases = [
    ['A1:A3', 'Average: 1.5|Count: 3|Sum: 3'],
    ['A1', '||'],
    ['C1:C2', '|Count: 2|'],
    ['D1:D2', 'Average: 7||Sum: 7'],
    ['B1:B2', 'Average: 15.00%|Count: 2|Sum: 30.00%'],
    ['A:A', 'Average: 1.5|Count: 3|Sum: 3'],
    // The first amount has no cents, the others have.
    ['M1:M2', 'Average: $5.25|Count: 2|Sum: $10.50'],
    ['O1:O2', 'Average: 625.375|Count: 2|Sum: 1250.75'],
    // Totals among the numbers.
    ['K1:L3', 'Average: 4|Count: 6|Sum: 24 (6 without totals)'],
    ['K3:L3', 'Average: 6|Count: 2|Sum: 12'],
    // What SUMIF finds for the cells beside it is no total of these.
    ['W1:X2', 'Average: 8.25|Count: 4|Sum: 33'],
    ['Y1:Z1', 'Average: 10.5|Count: 2|Sum: 21'],
    ['U1:X2', 'Average: 10.5|Count: 6|Sum: 63 (33 without totals)'],
    // The total of a block stands beside and below it.
    ['W4:Y6', 'Average: 4|Count: 5|Sum: 20 (10 without totals)'],
    ['W6:Y7', 'Average: 10||Sum: 10'],
    // Totals of nothing change nothing.
    ['V6:V9', 'Average: 1|Count: 4|Sum: 4'],
    // No date is that late.
    ['N1:N2', 'Average: 4/7/8808|Count: 2|Sum: 5046389'],
    // Days and prices have no format in common.
    ['P1:Q1', 'Average: 23254.75|Count: 2|Sum: 46509.5'],
    ['R1:S1', 'Average: 38:30|Count: 2|Sum: 38:30'],
  ] as const
  for (const [reference, expected] of cases) {
    await select(reference)
    assert.equal(await figures(), expected, reference)
  }
  // A1 lies in both ranges and counts once.
  await select('A1')
  await page.evaluate(() => {
    app.sel.ranges = [
      { r1: 0, c1: 0, r2: 0, c2: 1 },
      { r1: 0, c1: 0, r2: 1, c2: 0 },
    ]
    app.refreshUI()
  })
  assert.equal(await figures(), 'Average: 0.55|Count: 3|Sum: 1.1')
  // The last amount that was clicked has no cents.
  await select('M2')
  await page.evaluate(() => {
    app.sel.active = { r: 0, c: 12 }
    app.sel.ranges.push({ r1: 0, c1: 12, r2: 0, c2: 12 })
    app.refreshUI()
  })
  assert.equal(await figures(), 'Average: $5.25|Count: 2|Sum: $10.50')

  // What a filter hides is not added up unseen.
  await page.evaluate(() =>
    app.setFilterCriteria(0, { values: ['1'] }, (app.sheet.filter = { r1: 0, c1: 0, r2: 2, c2: 0, criteria: {} })),
  )
  await select('A1:A3')
  assert.equal(await figures(), 'Average: 1||Sum: 1')
  await page.evaluate(() => app.clearAllFilters())
})

test('figures of a large selection follow after the paint, and never those of an earlier one', async () => {
  await page.evaluate(() => {
    app.wb.batch(() => {
      for (let r = 0; r < 90_000; r++) app.wb.setValue(app.sheet, r, 8, 1)
    })
    app.goToReference('I:I')
  })
  await page.waitForFunction(() => document.getElementById('statCount')?.textContent === 'Count: 90000')
  await page.evaluate(() => {
    app.goToReference('I1:I80000')
    app.goToReference('A1:A3')
  })
  // What was being counted must not come after what is selected now.
  await page.clock.runFor(500)
  await page.waitForFunction(() => document.getElementById('statCount')?.textContent === 'Count: 3')
  assert.equal(await figures(), 'Average: 1.5|Count: 3|Sum: 3')
})

test('where figures of a selection are too long for the window, the average is cut first', async () => {
  const viewport = page.viewportSize()!
  await page.evaluate(() => {
    app.wb.batch(() => {
      for (const [r, input] of ['=1/3', '=2000/3', '=SUM(AA1:AA2)'].entries()) app.wb.setInput(app.sheet, r, 26, input)
    })
  })
  await select('AA1:AA3')
  const cut = async (width: number): Promise<string[]> => {
    await page.setViewportSize({ width, height: viewport.height })
    return page.evaluate(() =>
      [...document.querySelectorAll('#statusStats > span')]
        .filter(({ scrollWidth, clientWidth }) => scrollWidth > clientWidth)
        .map(({ id }) => id),
    )
  }
  assert.deepEqual(await cut(1400), [])
  assert.deepEqual(await cut(900), ['statAverage'])
  await page.setViewportSize(viewport)
})

test('the Name Box shows where the selection is, goes to what is typed, and names cells', async () => {
  const box = page.locator('#nameBoxInput')
  const type = async (text: string): Promise<void> => {
    await box.fill(text)
    await box.press('Enter')
  }
  const selected = (): Promise<string> => page.evaluate(() => app.dialogs.selText())

  await type('b2:d6')
  assert.deepEqual([await selected(), await value('nameBoxInput')], ['$B$2:$D$6', 'B2'])
  assert.equal(await page.evaluate(() => document.activeElement?.id), 'grid')
  await type('Block')
  assert.equal(await value('nameBoxInput'), 'Block')
  await type('r5c1')
  await type('Block')
  assert.equal(await selected(), '$B$2:$D$6')

  await type('2x')
  assert.equal(await dismiss(), "Reference isn't valid.")
  assert.equal(await value('nameBoxInput'), 'Block')
  // A name that stands for no cells is not given to others.
  await page.evaluate(() => app.wb.defineName('Rate', '=0.05'))
  await type('rate')
  assert.equal(await dismiss(), "Reference isn't valid.")
  assert.equal(await page.evaluate(() => app.wb.getName('Rate')?.formula), '0.05')

  await box.fill('A1')
  await box.press('Escape')
  assert.equal(await value('nameBoxInput'), 'Block')
  // An entry is stored where it was begun, and what is typed next comes where the Name Box went. A formula that lacks
  // something stays open.
  await page.evaluate(() => app.selectCell(20, 7))
  await page.locator('#grid').press('7')
  await type('J22')
  await page.keyboard.type('=2*')
  await type('A1')
  await page.keyboard.type('4')
  await page.keyboard.press('Enter')
  const typed = await page.evaluate(() => [app.sheet.getCell(20, 7)?.input, app.sheet.getCell(21, 9)?.input])
  assert.deepEqual(typed, ['7', '=2*4'])
  await page.evaluate(() => app.wb.defineName('Total', '=Sums!$C$3', app.wb.addSheet('Sums')))
  await page.locator('#nameBoxDrop').click()
  assert.deepEqual(await page.locator('.menuRow').allInnerTexts(), ['Block', 'Rate', 'Sums!Total'])
  await page.getByText('Sums!Total').click()
  assert.deepEqual(await page.evaluate(() => [app.sheet.name, app.wb.names.size]), ['Sums', 3])
  assert.equal(await selected(), '$C$3')
  await page.evaluate(() => {
    const [first, sums] = app.wb.sheets
    app.activateSheet(first!)
    app.wb.deleteSheet(sums!)
  })
})

test('while cells are dragged over, the Name Box counts them', async () => {
  const corner = (r: number, c: number): Promise<{ x: number; y: number }> =>
    page.evaluate(
      ([r, c]) => {
        const { x, y } = app.grid.rectOf(r, c, r, c)
        const canvas = app.grid.canvas.getBoundingClientRect()
        return { x: canvas.x + x + 8, y: canvas.y + y + 8 }
      },
      [r, c] as const,
    )
  const from = await corner(11, 1)
  const to = await corner(15, 3)
  await page.mouse.move(from.x, from.y)
  await page.mouse.down()
  await page.mouse.move(to.x, to.y, { steps: 3 })
  assert.equal(await value('nameBoxInput'), '5R x 3C')
  await page.mouse.up()
  assert.equal(await value('nameBoxInput'), 'B12')
})

test('the formula bar shows what the active cell holds, and dimmed the formula that fills it', async () => {
  const shown = (): Promise<[string, boolean]> =>
    page.evaluate(() => [app.editor.fx.value, app.editor.fx.classList.contains('muted')])
  await select('F2')
  assert.deepEqual(await shown(), ['=SEQUENCE(3)', true])
  await select('B1')
  assert.deepEqual(await shown(), ['10%', false])
})

test('sheets are added, renamed, moved, copied, hidden and shown by their tabs', async () => {
  await page.locator('#sheetNew').click()
  await page.locator('#sheetNew').click()
  assert.deepEqual([await tabs(), await activeTab()], [['Sheet1', 'Sheet2', 'Sheet3'], 'Sheet3'])
  assert.equal(await page.locator('[data-command=undo]').getAttribute('title'), 'Undo Insert Sheet (Ctrl+Z)')
  assert.equal(await page.locator('#docTitle').textContent(), 'Book1 · Not saved')

  const rename = async (name: string, text: string): Promise<void> => {
    await tab(name).dblclick()
    await page.keyboard.type(text)
    await page.keyboard.press('Enter')
  }
  await rename('Sheet2', '  Data  ')
  await rename('Sheet3', 'data')
  assert.equal(await dismiss(), 'That name is already taken. Try a different one.')
  assert.deepEqual([await tabs(), await activeTab()], [['Sheet1', 'Data', 'Sheet3'], 'Sheet3'])

  await tab('Sheet1').dragTo(tab('Sheet3'))
  assert.deepEqual([await tabs(), await activeTab()], [['Data', 'Sheet3', 'Sheet1'], 'Sheet1'])
  await page.evaluate(() => app.doUndo())
  assert.deepEqual(await tabs(), ['Sheet1', 'Data', 'Sheet3'])
  // Beside the last tab there is room for those that go to the end.
  await tab('Data').dragTo(page.locator('#sheetBar'), { targetPosition: { x: 600, y: 10 } })
  assert.deepEqual(await tabs(), ['Sheet1', 'Sheet3', 'Data'])
  await page.evaluate(() => app.doUndo())
  assert.deepEqual(await tabs(), ['Sheet1', 'Data', 'Sheet3'])

  const choose = async (name: string, entry: string): Promise<void> => {
    await tab(name).click({ button: 'right' })
    await page.locator('.menuRow', { hasText: entry }).first().click()
  }
  await choose('Data', 'Duplicate')
  assert.deepEqual(await tabs(), ['Sheet1', 'Data', 'Data (2)', 'Sheet3'])
  // The menu of any tab among grouped ones means all of them.
  await tab('Sheet1').click()
  await tab('Data').click({ modifiers: ['Shift'] })
  await choose('Data', 'Duplicate')
  assert.deepEqual(await tabs(), ['Sheet1', 'Data', 'Sheet1 (2)', 'Data (3)', 'Data (2)', 'Sheet3'])
  await page.evaluate(() => app.doUndo())
  await choose('Data', 'Hide')
  assert.deepEqual([await tabs(), await activeTab()], [['Sheet1', 'Data (2)', 'Sheet3'], 'Sheet1'])
  await page.locator('#sheetPrev').click()
  assert.equal(await activeTab(), 'Sheet3')
  await choose('Sheet3', 'Delete')
  await choose('Sheet1', 'Unhide...')
  await page.locator('.dialogFooter .primary').click()
  assert.deepEqual([await tabs(), await activeTab()], [['Sheet1', 'Data', 'Data (2)'], 'Data'])
  await page.evaluate(() => app.doUndo())
  assert.deepEqual([await tabs(), await activeTab()], [['Sheet1', 'Data (2)'], 'Sheet1'])
  await page.evaluate(() => app.doRedo())
})

test('pointing at another sheet keeps a formula open; a text is committed first', async () => {
  await tab('Sheet1').click()
  await select('H1')
  await page.evaluate(() => app.editor.begin({ initial: '=SUM(' }))
  await tab('Data').click()
  assert.deepEqual(await page.evaluate(() => [app.sheet.name, app.editor.active]), ['Data', true])
  await page.keyboard.press('Escape')
  assert.equal(await activeTab(), 'Sheet1')
  await page.evaluate(() => app.editor.begin({ initial: 'text' }))
  await tab('Data').click()
  assert.deepEqual(await page.evaluate(() => [app.sheet.name, app.editor.active]), ['Data', false])
  await tab('Sheet1').click()
})

test('menus offer what exists, for the cell they are opened on', async () => {
  await page.evaluate(() => void app.sheet.comments.set(0, { text: 'Checked', author: 'Ann' }))
  const entries = async (reference: string): Promise<string[]> => {
    await select(reference)
    await page.evaluate(() => app.showCellMenu(200, 200))
    const labels = await page.locator('.menuLabel').allInnerTexts()
    await page.evaluate(() => app.closeMenus())
    return labels.filter(label => label.includes('Note') || label.includes('Clear'))
  }
  assert.deepEqual(await entries('A1'), ['Clear Contents', 'Edit Note', 'Delete Note'])
  assert.deepEqual(await entries('A2'), ['Clear Contents', 'New Note'])
})

test('a note shows beside its cell, and goes when the cell does', async () => {
  const note = page.getByText('Checked')
  await select('A1')
  const { x, y } = await page.evaluate(() => {
    const canvas = app.grid.canvas.getBoundingClientRect()
    const cell = app.grid.rectOf(0, 0, 0, 0)
    return { x: canvas.x + cell.x + 9, y: canvas.y + cell.y + 9 }
  })
  const shows = async (expected: boolean): Promise<void> => {
    await page.clock.runFor(100)
    assert.equal(await note.isVisible(), expected)
  }
  await page.mouse.move(x, y)
  await shows(true)
  await page.mouse.wheel(0, 200)
  await page.waitForFunction(() => app.grid.rectOf(0, 0, 0, 0).y < 0)
  await shows(false)
  await page.evaluate(() => {
    app.goToReference('A1')
    app.hoverCell(0, 0)
  })
  await shows(true)
  await page.keyboard.press('F2')
  await shows(false)
  await page.keyboard.press('Escape')
})

test('the search box finds a command and runs it', async () => {
  const input = page.locator('#tellMeInput')
  await input.fill('GRID')
  assert.deepEqual(await page.locator('#tellMeList [role=option]').allInnerTexts(), [
    'Gridlines',
    'View Gridlines',
    'Print Gridlines',
    'Align',
    'Add Chart Element',
  ])
  await input.press('Enter')
  assert.deepEqual(await page.evaluate(() => [app.sheet.showGrid, document.activeElement?.id]), [false, 'grid'])
  assert.equal(await input.inputValue(), '')
})

test('the search box knows what newcomers call things, and offers first what can be used', async () => {
  const input = page.locator('#tellMeInput')
  const words = {
    'column chart': 'Insert Column or Bar Chart',
    'icon sets': 'Conditional Formatting',
    'stop recording': 'Record Macro',
    highlighter: 'Highlighter',
    subtotal: 'Subtotal',
    save: 'Save$',
    'drop-down list': 'Data Validation',
  }
  for (const [text, first] of Object.entries(words)) {
    await page.keyboard.press('Alt+Q')
    await page.keyboard.type(text)
    assert.equal(await input.inputValue(), text)
    assert.match(await page.locator('#tellMeList [role=option]').first().innerText(), new RegExp(`^${first}`), text)
    // The text stays: the next one takes its place.
    await page.evaluate(() => app.grid.canvas.focus())
  }
  await input.press('Escape')
})

test('zoom goes to the next ten and stays between 10 and 400', async () => {
  const zoomed = async (from: number, button: string): Promise<string> => {
    await page.evaluate(percent => app.setZoom(percent), from)
    await page.locator(button).click()
    return page.locator('#zoomPercent').innerText()
  }
  assert.deepEqual(
    [
      await zoomed(100, '#zoomIn'),
      await zoomed(100, '#zoomOut'),
      await zoomed(95, '#zoomIn'),
      await zoomed(512, '#zoomIn'),
    ],
    ['110%', '90%', '100%', '400%'],
  )
})

test('the name of a sheet can be read on its colour', async () => {
  const paint = await page.evaluate(() => {
    app.sheet.tabColor = '#ffc000'
    app.renderSheetTabs()
    const { color, webkitTextFillColor } = getComputedStyle(document.querySelector('#sheetTabs [aria-selected=true]')!)
    return { color, webkitTextFillColor }
  })
  assert.equal(paint.webkitTextFillColor, paint.color)
})
