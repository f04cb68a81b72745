// Where keys go: to what the window shows as active, and nowhere else.
import assert from 'node:assert/strict'
import { before, beforeEach, test } from 'node:test'
import { openPage, type Page } from './page.ts'

let page: Page

before(async () => {
  page = await openPage()
})

/** A sheet with a list, a chart of it, a shape, and the active cell F1, which holds "Here". */
beforeEach(() =>
  page.evaluate(() => {
    const sheet = app.wb.addSheet()
    app.activateSheet(sheet)
    const rows = [
      ['Fruit', 'Sold'],
      ['Apples', '3'],
      ['Pears', '5'],
    ]
    for (const [r, row] of rows.entries()) for (const [c, text] of row.entries()) app.wb.setInput(sheet, r, c, text)
    app.wb.setInput(sheet, 0, 5, 'Here')
    app.setSelection({ r1: 0, c1: 0, r2: 2, c2: 1 })
    app.insertChart('column', 'clustered')
    app.addShapeBetween('rect', 12, 8, 16, 10)
    app.selectCell(0, 5)
    app.undo.clear()
    app.grid.canvas.focus()
  }),
)

type Selected = 'cell' | 'chart' | 'title' | 'shape'
const select = (what: Selected): Promise<void> =>
  page.evaluate(what => {
    const [chart] = app.sheet.charts
    const [shape] = app.objList()
    if (what === 'shape') app.selectObjs([shape!.id])
    else if (what !== 'cell') app.selectChart(chart!.id)
    if (what === 'title') app.chartPart = { kind: 'title' }
  }, what)

/** The cell, the chart's title and the shape's text. */
const texts = (): Promise<unknown[]> =>
  page.evaluate(() => {
    const [shape] = app.objList()
    return [app.sheet.getValue(0, 5), app.sheet.charts[0]?.title, shape?.kind === 'shape' ? shape.text : null]
  })

test('typing goes into what is selected, or nowhere', async () => {
  const cases: [Selected, unknown[]][] = [
    ['cell', ['New', 'auto', undefined]],
    ['chart', ['Here', 'auto', undefined]],
    ['title', ['Here', 'New', undefined]],
    ['shape', ['Here', 'auto', 'New']],
  ]
  for (const [what, expected] of cases) {
    await page.evaluate(() => app.wb.setInput(app.sheet, 0, 5, 'Here'))
    await select(what)
    await page.keyboard.type('New')
    await page.keyboard.press(what === 'chart' || what === 'shape' ? 'Escape' : 'Enter')
    assert.deepEqual(await texts(), expected, what)
    await page.evaluate(() => {
      while (app.undo.undos.length > 0) app.undo.undo()
      app.selectCell(0, 5)
    })
  }
})

test('Ctrl+Backspace leads back to the active cell and leaves what it holds', async () => {
  await select('cell')
  await page.evaluate(() => app.grid.scrollIntoView(500, 60))
  await page.keyboard.press('Control+Backspace')
  assert.equal(await page.evaluate(() => app.grid.isInSight({ r1: 0, c1: 5, r2: 0, c2: 5 })), true)
  await page.keyboard.press('ArrowDown')
  assert.equal((await texts())[0], 'Here')
})

test('after a row was hidden, typing goes into one that shows', async () => {
  await select('cell')
  await page.keyboard.press('Control+9')
  await page.keyboard.type('New')
  await page.keyboard.press('Enter')
  assert.deepEqual(await page.evaluate(() => [0, 1].map(r => app.sheet.getValue(r, 5))), ['Here', 'New'])
  await page.evaluate(() => {
    while (app.undo.undos.length > 0) app.undo.undo()
  })
})

test('an input method composes word after word in cells, titles, shapes and dialogs', async () => {
  const input = await page.context().newCDPSession(page)
  const compose = async (...texts: string[]): Promise<void> => {
    const last = texts.pop()!
    for (const text of texts) {
      await input.send('Input.imeSetComposition', { text, selectionStart: text.length, selectionEnd: text.length })
    }
    await input.send('Input.insertText', { text: last })
  }
  const words = [
    ['に', 'にほ', '日本'],
    ['と', 'とう', '東京'],
    ['ㅎ', '하', '한'],
    ['´', 'é'],
  ]
  await page.evaluate(() => app.selectCell(20, 0))
  for (const word of [...words, ...words, ...words]) {
    await compose(...word)
    await page.keyboard.press('Enter')
  }
  const typed = await page.evaluate(() => Array.from({ length: 12 }, (_, i) => app.sheet.getValue(20 + i, 0)))
  const expected = words.map(word => word.at(-1))
  assert.deepEqual(typed, [...expected, ...expected, ...expected])

  await page.evaluate(() => app.selectCell(0, 5))
  await select('chart')
  await compose('に', '日本')
  assert.deepEqual(await texts(), ['Here', 'auto', undefined])
  await select('title')
  await compose('に', '日本')
  await compose('と', '東京')
  await page.keyboard.press('Enter')
  await select('shape')
  await compose('に', '日本')
  await compose('と', '東京')
  await page.keyboard.press('Escape')
  assert.deepEqual(await texts(), ['Here', '日本東京', '日本東京'])

  await page.evaluate(() => void app.dialogs.prompt('Name', 'Name:'))
  await page.clock.runFor(50)
  await compose('に', '日本')
  assert.equal(await page.getByLabel('Name:').inputValue(), '日本')
  await page.keyboard.press('Escape')
  assert.deepEqual(await texts(), ['Here', '日本東京', '日本東京'])
})

test('what is composed while a paste still lasts comes after it, in its turn', async () => {
  const input = await page.context().newCDPSession(page)
  await page.evaluate(() => app.selectCell(0, 5))
  await page.keyboard.press('Control+c')
  await page.evaluate(() => {
    app.selectCell(20, 0)
    const { clipRead } = app.api
    app.api.clipRead = async () => {
      await new Promise(resolve => document.addEventListener('read', resolve, { once: true }))
      app.api.clipRead = clipRead
      return {}
    }
  })
  await page.keyboard.press('Control+v')
  await page.keyboard.press('ArrowDown')
  await input.send('Input.insertText', { text: '🙂' })
  await page.keyboard.type('Jos')
  await input.send('Input.imeSetComposition', { text: '´', selectionStart: 1, selectionEnd: 1 })
  await page.evaluate(() => document.dispatchEvent(new Event('read')))
  await input.send('Input.insertText', { text: 'é' })
  await page.keyboard.press('Enter')
  await page.waitForFunction(() => app.sheet.getValue(21, 0) !== null)
  assert.deepEqual(await page.evaluate(() => [20, 21].map(r => app.sheet.getValue(r, 0))), ['Here', '🙂José'])
})

test('whatever chooses a cell ends the selection of a drawing', async () => {
  const nameBox = page.getByLabel('Name Box')
  const ways: { readonly [name: string]: () => Promise<unknown> } = {
    'the Name Box': async () => {
      await nameBox.fill('F1')
      await nameBox.press('Enter')
    },
    'Ctrl+Home': async () => {
      await page.keyboard.press('Control+Home')
      await page.evaluate(() => app.selectCell(0, 5))
    },
    'Find Next': () => page.evaluate(() => void app.findNext({ what: 'Here', within: 'sheet', lookIn: 'formulas' })),
    'undoing a change of cells': async () => {
      await page.evaluate(() => app.selectCell(0, 5))
      await page.keyboard.press('Delete')
      await select('shape')
      await page.keyboard.press('Control+z')
    },
  }
  for (const what of ['chart', 'shape'] as const) {
    for (const [name, choose] of Object.entries(ways)) {
      await select(what)
      assert.equal(await nameBox.inputValue(), what === 'chart' ? 'Chart 1' : 'Rectangle 1')
      await choose()
      assert.equal(await nameBox.inputValue(), 'F1', name)
      await page.keyboard.press('Delete')
      const left = await page.evaluate(() => [app.sheet.getValue(0, 5), app.sheet.charts.length, app.objList().length])
      assert.deepEqual(left, [null, 1, 1], `${name}, ${what}`)
      await page.keyboard.press('Control+z')
    }
  }
})

test('the formula bar belongs to the selected title or shape, and ties it to a cell that is pointed at', async () => {
  const bar = page.locator('#fxInput')
  for (const [what, label] of [
    ['title', 'Chart Title'],
    ['shape', 'Typing'],
  ] as const) {
    await select(what)
    await bar.click()
    await page.keyboard.type('Own')
    await page.keyboard.press('Enter')
    await bar.click()
    await page.keyboard.type(' text')
    await page.keyboard.press('Enter')
    assert.equal(await bar.inputValue(), 'Own text')
    await bar.click()
    await page.keyboard.type('=')
    const { x, y } = await page.evaluate(() => {
      const { left, top } = app.grid.canvas.getBoundingClientRect()
      const box = app.grid.rectOf(1, 0, 1, 0)
      return { x: left + box.x + 20, y: top + box.y + 8 }
    })
    await page.mouse.click(x, y)
    assert.equal(await bar.inputValue(), '=A2')
    await page.keyboard.press('Enter')
    assert.match(await bar.inputValue(), /^=Sheet\d+!\$A\$2$/)
    assert.equal(await page.evaluate(() => app.undo.undos.at(-1)?.label), label)
  }
  const cell = { s: null, r1: 1, c1: 0, r2: 1, c2: 0 }
  const tied = await page.evaluate(() => {
    const [shape] = app.objList()
    return [app.sheet.charts[0]!.title, shape?.kind === 'shape' && shape.textCell, app.sheet.getValue(0, 5)]
  })
  assert.deepEqual(tied, [cell, cell, 'Here'])
  // A whole chart has no text.
  await select('chart')
  await bar.click()
  await page.keyboard.type('lost')
  assert.deepEqual([await bar.inputValue(), (await texts())[0]], ['', 'Here'])
})

test('a control is found and used without a mouse, also on a protected sheet', async () => {
  await page.evaluate(() => {
    const { sheet } = app
    app.wb.setInput(sheet, 1, 5, '3')
    const place = { id: '', anchor: { r: 20, c: 1, dx: 0, dy: 0 }, w: 100, h: 20 }
    app.addObject({ ...place, kind: 'control', control: { type: 'checkbox', linked: '$G$1' } })
    app.addObject({ ...place, kind: 'control', control: { type: 'spin', linked: '$F$2', min: 0, max: 9 } })
    app.wb.setStyle(sheet, 0, 6, { locked: false })
    app.wb.setStyle(sheet, 1, 5, { locked: false })
    app.selectCell(0, 5)
    sheet.protection = {}
  })
  // The chart, the shape, and then the controls.
  for (let i = 0; i < 3; i++) await page.keyboard.press('Control+Alt+5')
  await page.keyboard.press('Space')
  // It confirms the tick, as it does what is typed.
  await page.keyboard.press('Enter')
  await page.keyboard.press('Control+Alt+5')
  await page.keyboard.press('ArrowUp')
  await page.keyboard.press('ArrowUp')
  await page.keyboard.type('7')
  await page.keyboard.press('Enter')
  const values = await page.evaluate(() => [
    app.sheet.getValue(0, 5),
    app.sheet.getValue(0, 6),
    app.sheet.getValue(1, 5),
  ])
  assert.deepEqual(values, ['Here', true, 5])
})

test('Ctrl+Z undoes in the workbook from a button, and in a dialog nothing behind it', async () => {
  await page.evaluate(() => app.applyStyle({ bold: true }))
  const nameBox = page.getByLabel('Name Box')
  await nameBox.fill('')
  await nameBox.pressSequentially('B5')
  await nameBox.press('Enter')
  await page.keyboard.press('Control+1')
  await page.clock.runFor(50)
  await page.keyboard.press('Control+z')
  await page.keyboard.type('x')
  assert.equal(await nameBox.inputValue(), 'B5')
  await page.keyboard.press('Escape')
  const undone = (): Promise<number> => page.evaluate(() => app.undo.redos.length)
  assert.equal(await undone(), 0)
  await page.locator('#ribbon button').first().focus()
  await page.keyboard.press('Control+z')
  assert.equal(await undone(), 1)
})

test('while a drawing is selected, no command changes the cells behind it', async () => {
  for (const what of ['chart', 'shape'] as const) {
    await select(what)
    const changed = await page.evaluate(async () => {
      const cellsNow = (): string => {
        const { sheets } = app.wb.serialize()
        const parts = sheets.map(({ cells, styles, merges, rowHeights, colWidths, hiddenRows, hiddenCols, tables }) => [
          ...[cells, styles, merges, rowHeights, colWidths, hiddenRows, hiddenCols, tables],
        ])
        return JSON.stringify(parts)
      }
      // These leave the sheet, the window or the workbook.
      const elsewhere =
        /^(file.*|hideSheet|insertSheet|deleteSheet|hideWindow|newWindow|fullScreen|vba|viewCode|exportPdf)$/
      const [selected] = app.selectedDrawings()
      const before = cellsNow()
      const found: string[] = []
      for (const id of app.ribbon.cmds.keys()) {
        if (elsewhere.test(id)) continue
        app.selectDrawings([selected!.o.id])
        if (!app.hasSelectedDrawing()) throw new Error(`The drawing is gone before ${id}.`)
        app.ribbon.exec(id)
        if (cellsNow() !== before) found.push(id)
        app.dialogs.closeAll()
        while (app.undo.undos.length > 0) app.undo.undo()
      }
      // What commands do later, such as pasting.
      await new Promise(resolve => setTimeout(resolve))
      return cellsNow() === before ? found : [...found, 'something later']
    })
    assert.deepEqual(changed, [], what)
    await page.clock.runFor(100)
    await page.evaluate(() => app.dialogs.closeAll())
  }
})
