// Sheets on paper and on pages, the File view, and the dialogs of pages and options.
import assert from 'node:assert/strict'
import { test } from 'node:test'
import { openPage, type Page } from './page.ts'

const settle = (page: Page): Promise<void> => page.clock.runFor(60)
let shared: Promise<Page> | undefined
/** The one window of these tests, with a new workbook in it. */
async function freshPage(): Promise<Page> {
  shared ??= openPage()
  const page = await shared
  page.setDefaultTimeout(15_000)
  await page.evaluate(async () => {
    app.backstage.close()
    app.setViewMode('normal')
    await app.loadWorkbook(Reflect.construct(app.wb.constructor, []))
  })
  return page
}
const press = async (page: Page, name: string): Promise<void> => {
  await page.locator('.dialog').last().locator('.dialogFooter').getByText(name, { exact: true }).click()
  await settle(page)
}

test('a printed sheet shows what the screen shows, cut and repeated by pages', async () => {
  const page = await freshPage()
  const html = await page.evaluate(async () => {
    const { sheet, wb } = app
    const type = (r: number, c: number, text: string): void => void wb.setInput(sheet, r, c, text)
    type(0, 0, 'Amount')
    for (let r = 1; r < 60; r++) type(r, 0, String(r * 10))
    for (let r = 1; r < 60; r++) wb.setStyle(sheet, r, 0, { numFmt: '$#,##0.00', borders: { b: { style: 'thin' } } })
    type(1, 1, '<script>alert(1)</script>')
    type(2, 1, '123456789012')
    wb.setStyle(sheet, 2, 1, { numFmt: '0.00' })
    app.setPageSetup({ titleRows: '$1:$1', header: 'A & B|&[Sheet]|', footer: 'Page &[Page] of &[Pages]' })
    return app.printer.htmlForSheet(sheet)
  })
  const pages = html.split('<svg class="page"').slice(1)
  const textsOf = (markup: string): string[] => [...markup.matchAll(/<text[^>]*>([^<]*)</g)].map(([, text]) => text!)
  assert.equal(pages.length, 2)
  assert.match(html, /@page\{size:8\.5in 11in;margin:0\}/)
  assert.doesNotMatch(html, /<script/i)
  const [first, second] = pages.map(textsOf)
  for (const text of ['A &amp; B', 'Sheet1', 'Page 1 of 2', 'Amount', '$10.00', '$440.00']) {
    assert.ok(first!.includes(text), text)
  }
  // A number that is too wide for its column is "#" signs on paper too.
  assert.ok(first!.some(text => /^#+$/.test(text)))
  for (const text of ['Page 2 of 2', 'Amount', '$450.00', '$590.00']) assert.ok(second!.includes(text), text)
  assert.ok(!second!.includes('$440.00'))
  assert.equal(await page.evaluate(() => app.printer.pageBreaks(app.sheet)?.rowBreaks.join()), '45')
})

test('texts of a hidden column stay hidden where a page or the window begins behind it', async () => {
  const page = await freshPage()
  const { html, hasGridline } = await page.evaluate(async () => {
    const { sheet, wb, grid } = app
    for (const [c, text] of ['Ada', 'earns 7000', '', 'Oslo', 'earns 9000'].entries()) wb.setInput(sheet, 0, c, text)
    for (const c of [1, 4]) sheet.hiddenCols.add(c)
    sheet.links.set(1, 'mailto:ada@example.com')
    sheet.breaks = { rows: [], cols: [2] }
    const html = await app.printer.htmlForSheet(sheet)
    sheet.view = { top: 0, left: 2 }
    grid.render()
    // A text that runs over C1 takes its gridline away.
    const [red] = grid.ctx.getImageData(28 + 63, 22, 1, 1).data
    return { html, hasGridline: red! < 255 }
  })
  assert.doesNotMatch(html, /earns|ada@/)
  assert.equal(html.split('<svg class="page"').length - 1, 2)
  assert.equal(hasGridline, true)
})

test('a column that is wider than the paper is printed whole', async () => {
  const page = await freshPage()
  const html = await page.evaluate(() => {
    const { sheet, wb } = app
    wb.setInput(sheet, 0, 0, 'End')
    wb.setStyle(sheet, 0, 0, { hAlign: 'right' })
    sheet.colWidths.set(0, 1600)
    return app.printer.htmlForSheet(sheet)
  })
  const [, x] = /<text[^>]* x="([\d.]+)"[^>]*>End</.exec(html)!
  // Letter is 816 pixels wide, with a margin of 67 pixels.
  assert.ok(Number(x) > 700 && Number(x) < 750, x)
})

test('a centred text that runs on to both sides takes no page that it does not reach', async () => {
  const page = await freshPage()
  const areas = await page.evaluate(() => {
    const { sheet, wb } = app
    wb.setInput(sheet, 0, 7, 'Offers of all vendors from the north and from the south')
    return ['left', 'center'].map(hAlign => {
      app.setSelection({ r1: 0, c1: 7, r2: 0, c2: 7 })
      app.applyStyle({ hAlign: hAlign as 'left' })
      return app.printer.pageBreaks(sheet)?.area.c2
    })
  })
  assert.deepEqual(areas, [12, 10])
})

test('a sheet becomes a web page with one table', async () => {
  const page = await freshPage()
  const html = await page.evaluate(() => {
    const { sheet, wb } = app
    for (const [c, text] of ['Total', '5', '=B1*2'].entries()) wb.setInput(sheet, 0, c, text)
    wb.setStyle(sheet, 0, 0, { bold: true, font: 'Arial;}</style><script>' })
    sheet.merges.push({ r1: 1, c1: 0, r2: 2, c2: 1 })
    wb.setInput(sheet, 1, 0, 'Both')
    wb.setInput(sheet, 3, 0, 'Runs over B4, and ends before C4')
    wb.setInput(sheet, 3, 2, '52%')
    wb.setInput(sheet, 4, 0, '123456789012')
    wb.setStyle(sheet, 4, 0, { shrink: true })
    return app.printer.htmlForSheet(sheet, { page: false })
  })
  assert.match(html, /<td class="\w+">Total<\/td><td[^>]*>5<\/td><td[^>]*>10<\/td>/)
  assert.match(html, /rowspan="2" colspan="2">Both</)
  assert.match(html, />123456789012</)
  assert.doesNotMatch(html, /<script/)
  const clipped = /<td class="(\w+)">Runs over/.exec(html)?.[1]
  assert.match(html, new RegExp(`\\.${clipped}{[^}]*clip-path:inset\\(-3px -64px -3px`))
})

test('a web page has all areas that are printed, under their titles, and no drawings from elsewhere', async () => {
  const page = await freshPage()
  const html = await page.evaluate(() => {
    const { sheet, wb } = app
    for (const [r, text] of ['Month', 'January', 'February', 'March', 'April'].entries()) {
      wb.setInput(sheet, r, 0, text)
      wb.setInput(sheet, r, 5, `Staff ${r}`)
    }
    const anchor = { r: 0, c: 10, dx: 0, dy: 0 }
    app.addObject({ id: '', kind: 'shape', shape: 'rect', anchor, w: 60, h: 400, name: 'Panel' })
    const areas = [
      { r1: 2, c1: 0, r2: 3, c2: 0 },
      { r1: 4, c1: 5, r2: 4, c2: 5 },
    ]
    sheet.printArea = areas[0]!
    sheet.kept = { elements: [{ name: 'printAreas', element: { xml: '', rels: [] }, areas: [areas] }] }
    sheet.pageSetup = { titleRows: '$1:$1' }
    return app.printer.htmlForSheet(sheet, { page: false })
  })
  const tables = html
    .split('</table>')
    .map(table => [...table.matchAll(/>([^<>\s][^<>]*)<\/td>/g)].map(([, text]) => text))
  assert.deepEqual(tables, [['Month', 'February', 'March'], ['Staff 0', 'Staff 4'], []])
  assert.doesNotMatch(html, /<img/)
})

test('a web page shows whole numbers, and charts below their rows, with whatever fonts a computer has', async () => {
  const page = await freshPage()
  const html = await page.evaluate(async () => {
    const { sheet, wb } = app
    const type = (r: number, c: number, text: string, style: object = {}): void => {
      wb.setInput(sheet, r, c, text)
      wb.setStyle(sheet, r, c, style)
    }
    wb.props.title = 'Offer for Müller'
    for (let r = 0; r < 8; r++) {
      type(r, 0, 'Write to all members of the club about the meeting in spring', { wrap: true })
      type(r, 1, String(3_139_959 + r), { numFmt: '_($* #,##0_)' })
      type(r, 2, '10/12/2027', { shrink: true })
      type(r, 3, 'A text that ends where the next one begins')
      type(r, 4, '=HYPERLINK("https://example.com","Our shop")')
    }
    app.setSelection({ r1: 0, c1: 1, r2: 7, c2: 1 })
    app.insertChart('column')
    sheet.charts[0]!.anchor = { r: 9, c: 0, dx: 5, dy: 5 }
    // It begins in a later cell and lies behind the chart.
    const panel = { id: '', kind: 'shape', shape: 'rect', anchor: { r: 12, c: 1, dx: 0, dy: 0 }, w: 60, h: 40 } as const
    app.addObject({ ...panel, name: 'Panel' })
    sheet.objects[0]!.z = -1
    for (let r = 0; r < 8; r++) sheet.rowHeights.set(r, 20)
    return app.printer.htmlForSheet(sheet, { page: false })
  })
  assert.match(html, /<title>Offer for Müller<\/title>/)
  assert.match(html, /<a href="https:\/\/example.com"[^>]*>Our shop<\/a>/)
  const viewer = await page.context().newPage()
  // Another font than that of the sheet, and a larger one.
  await viewer.setContent(html.replaceAll(/Calibri|Carlito/g, 'Missing').replace('font-size:11pt', 'font-size:13pt'))
  const look = await viewer.evaluate(() => {
    const rows = [...document.querySelectorAll('tr')]
    const isWhole = (cell: Element): boolean => cell.scrollWidth <= cell.clientWidth
    const right = (cell: Element): number => {
      const range = document.createRange()
      range.selectNodeContents(cell)
      return range.getBoundingClientRect().right - cell.getBoundingClientRect().right
    }
    const numbers = rows.slice(0, 8).flatMap(row => [row.cells[1]!, row.cells[2]!])
    return {
      areWhole: numbers.every(cell => isWhole(cell) && right(cell) <= 0),
      isCut: !isWhole(rows[0]!.cells[3]!),
      chart: document.querySelector('img')!.getBoundingClientRect().top,
      above: (() => {
        const panel = document.querySelector('img[alt=Panel]')!
        panel.scrollIntoView()
        const { x, y, width, height } = panel.getBoundingClientRect()
        return document.elementFromPoint(x + width / 2, y + height / 2)?.getAttribute('alt')
      })(),
      end: rows[7]!.getBoundingClientRect().bottom,
    }
  })
  await viewer.close()
  assert.ok(look.areWhole && look.isCut, JSON.stringify(look))
  assert.ok(look.chart > look.end, JSON.stringify(look))
  assert.equal(look.above, 'Chart 1')
})

test('data bars are as long on paper as on the screen', async () => {
  const page = await freshPage()
  const html = await page.evaluate(() => {
    const { sheet, wb } = app
    for (let r = 0; r < 2; r++) wb.setInput(sheet, r, 0, String(5 * (r + 1)))
    sheet.condFormats = [{ type: 'dataBar', color: '#63be7b', ranges: [{ r1: 0, c1: 0, r2: 1, c2: 0 }] }]
    return app.printer.htmlForSheet(sheet)
  })
  const bars = [...html.matchAll(/<linearGradient[^>]* x1="([\d.]+)"[^>]* x2="([\d.]+)"/g)]
  assert.deepEqual(
    bars.map(([, from, to]) => Math.round(Number(to) - Number(from))),
    [30, 60],
  )
})

test('web and mail addresses of a sheet can be clicked in PDF files', async () => {
  const page = await freshPage()
  const html = await page.evaluate(() => {
    const { sheet, wb } = app
    for (const [r, text] of ['Shop', '=HYPERLINK("mailto:a@example.com","Write")', 'Here'].entries()) {
      wb.setInput(sheet, r, 0, text)
    }
    sheet.links.set(0, 'https://example.com/shop').set(2 * 16_384, '#Sheet1!A1')
    return app.printer.htmlForSheet(sheet)
  })
  const paper = await page.context().newPage()
  await paper.setContent(html)
  const pdf = (await paper.pdf({ preferCSSPageSize: true })).toString('latin1')
  await paper.close()
  const addresses = [...pdf.matchAll(/\/URI \(([^)]*)\)/g)].map(([, address]) => address)
  assert.deepEqual(addresses, ['https://example.com/shop', 'mailto:a@example.com'])
  assert.equal(pdf.match(/\/Type \/Page\b/g)?.length, 1)
})

interface Case {
  open: string
  fillIn: (page: Page) => Promise<unknown>
  look: () => unknown
  before: unknown
  after: unknown
}
const cases: { [title: string]: Case } = {
  'Page Setup': {
    open: `pageSetup('page')`,
    async fillIn(page) {
      const dialog = page.locator('.dialog')
      await dialog.getByLabel('Landscape').check()
      await dialog.getByLabel('Pages tall').fill('0')
      await press(page, 'OK')
      assert.equal(await dialog.getByRole('alert').textContent(), 'Enter a number of pages from 1 to 999.')
      await dialog.getByLabel('Pages tall').fill('')
      await dialog.locator('.tabName', { hasText: 'Margins' }).click()
      await dialog.getByLabel('Top:', { exact: true }).fill('1.5')
      await dialog.getByLabel('Bottom:').fill('7')
      await press(page, 'OK')
      assert.match((await dialog.getByRole('alert').textContent())!, /no room/)
      await dialog.getByLabel('Bottom:').fill('0.75')
      await dialog.locator('.tabName', { hasText: 'Sheet' }).click()
      await dialog.getByLabel('Rows to repeat at top:').fill('2')
    },
    look() {
      const { landscape, fitWide, fitTall, margins, titleRows } = app.pageSetup()
      return [landscape, fitWide, fitTall, margins.top, margins.left, titleRows]
    },
    before: [false, null, null, 0.75, 0.7, ''],
    after: [true, 1, null, 1.5, 0.7, '$2:$2'],
  },
  Zoom: {
    open: 'zoom()',
    fillIn: page => page.locator('.dialog').getByLabel('Percent').fill('130'),
    look: () => app.sheet.zoom,
    before: 100,
    after: 130,
  },
}
for (const [title, { open, fillIn, look, before, after }] of Object.entries(cases)) {
  test(`${title} changes the sheet`, async () => {
    const page = await freshPage()
    assert.deepEqual(await page.evaluate(look), before)
    await page.evaluate(`void app.dialogs.${open}`)
    await settle(page)
    await fillIn(page)
    await press(page, 'OK')
    assert.deepEqual(await page.evaluate(look), after)
    if (title === 'Zoom') return
    await page.keyboard.press('Control+z')
    assert.deepEqual(await page.evaluate(look), before)
  })
}

test('options are stored and work at once', async () => {
  const page = await freshPage()
  await page.evaluate('void app.dialogs.options()')
  await settle(page)
  const dialog = page.locator('.dialog')
  await dialog.getByLabel('User name:').fill('Ann')
  await dialog.getByLabel('Show the status bar').uncheck()
  await dialog.getByLabel('Number of sheets:').fill('300')
  await press(page, 'OK')
  assert.equal(await dialog.getByRole('alert').textContent(), 'Enter a whole number from 1 to 255.')
  await dialog.getByLabel('Number of sheets:').fill('3')
  await dialog.getByLabel('Font size:').fill('14')
  await dialog.locator('.tabName', { hasText: 'Formulas' }).click()
  await dialog.getByLabel('Calculate:').selectOption('Manual')
  await dialog.locator('.tabName', { hasText: 'Customize Ribbon' }).click()
  await dialog.locator('.builtInTabs').getByLabel('Draw').uncheck()
  await dialog.getByPlaceholder('Search commands').first().fill('autosum')
  await dialog.getByRole('button', { name: 'Add', exact: true }).first().click()
  await press(page, 'OK')
  assert.equal(await page.locator('#statusBar').isVisible(), false)
  assert.equal(await page.locator('[data-tab=draw]').count(), 0)
  await page.locator('[data-tab=cust0]').click()
  assert.equal(await page.locator('#ribbon [data-command=autosum]').count(), 1)
  const kept = await page.evaluate(async () => {
    const { options } = (await app.api.getSettings()) as { options: { userName: string } }
    app.dirty = false
    await app.newWorkbook()
    return [options.userName, app.wb.calcMode, app.wb.sheets.length, app.sheet.getStyle(9, 9).size]
  })
  assert.deepEqual(kept, ['Ann', 'auto', 3, 14])
})

test('Symbol puts characters into the active cell', async () => {
  const page = await freshPage()
  await page.evaluate(() => {
    app.wb.setInput(app.sheet, 0, 0, '5')
    void app.dialogs.symbol()
  })
  await settle(page)
  await page.locator('.symbols .row', { hasText: '°' }).click()
  await press(page, 'Insert')
  await press(page, 'Insert')
  await press(page, 'Close')
  // Typing goes on behind them.
  await page.keyboard.type('C')
  await page.keyboard.press('Enter')
  assert.equal(await page.evaluate(() => app.sheet.getValue(0, 0)), '5°°C')
})

test('the texts about the program lead to each other', async () => {
  const page = await freshPage()
  const title = (): Promise<string | null> => page.locator('.dialog').last().getAttribute('aria-label')
  await page.evaluate('void app.dialogs.about()')
  await settle(page)
  await page.getByRole('button', { name: 'Terms of Use' }).click()
  await press(page, 'Privacy Policy')
  assert.equal(await title(), 'Privacy Policy')
  await press(page, 'OK')
  await page.getByRole('button', { name: 'Contact Support' }).click()
  await settle(page)
  assert.equal(await title(), 'Contact Support')
  await press(page, 'Close')
  await press(page, 'OK')
  await page.keyboard.press('F1')
  await settle(page)
  assert.equal(await title(), 'Quintabel Help')
  await press(page, 'Close')
})

test('the File view opens, lists files and starts workbooks from templates', async () => {
  const page = await freshPage()
  await page.evaluate(() => {
    const file = (name: string) => ({ path: `/home/ann/${name}`, name, time: Date.now() })
    app.settings.recent = [file('Sales.xlsx'), file('Budget.quinta')]
  })
  await page.getByRole('button', { name: 'File', exact: true }).click()
  await page.getByPlaceholder('Search workbooks').fill('bud')
  const rows = page.locator('.fileRow:visible')
  assert.equal(await rows.count(), 1)
  await rows.getByRole('button', { name: 'Pin to the top' }).click()
  assert.deepEqual(await page.evaluate(() => app.settings.pinned.map(({ name }) => name)), ['Budget.quinta'])
  await page.locator('#backstage nav').getByRole('button', { name: 'Info' }).click()
  await page.getByLabel('Title').fill('Plan')
  await page.keyboard.press('Tab')
  assert.equal(await page.evaluate(() => app.wb.props.title), 'Plan')
  await page.keyboard.press('Escape')
  assert.equal(await page.locator('#backstage').isVisible(), false)
  await page.evaluate(() => void (app.dirty = false))
  await page.evaluate(() => app.backstage.open('new'))
  await page.getByRole('button', { name: /^Household budget/ }).click()
  await page.waitForFunction(() => app.sheet.name === 'Budget')
  assert.deepEqual(await page.evaluate(() => [app.fileName, app.backstage.isOpen]), ['Household budget1', false])
})

test('the Print view shows the pages and changes their setup', async () => {
  const page = await freshPage()
  await page.evaluate(() => {
    for (let r = 0; r < 60; r++) app.wb.setInput(app.sheet, r, 0, `Line ${r + 1}`)
  })
  await page.keyboard.press('Control+p')
  const sheet = page.locator('.previewPlace .sheetPage')
  assert.equal(await sheet.getAttribute('aria-label'), 'Page 1 of 2')
  await page.getByRole('button', { name: 'Next page' }).click()
  assert.equal(await sheet.getAttribute('aria-label'), 'Page 2 of 2')
  await page.keyboard.press('PageUp')
  assert.equal(await sheet.getAttribute('aria-label'), 'Page 1 of 2')
  await page.keyboard.press('PageDown')
  assert.equal(await page.getByText('Line 46', { exact: true }).count(), 1)
  await page.getByLabel('Scaling').focus()
  await page.getByLabel('Scaling').selectOption('Fit Sheet on One Page')
  assert.equal(await page.evaluate(() => document.activeElement?.getAttribute('aria-label')), 'Scaling')
  assert.equal(await sheet.getAttribute('aria-label'), 'Page 1 of 1')
  assert.equal(await page.evaluate(() => app.undo.undos.at(-1)?.label), 'Page Setup')
  // The first letter alone chooses A3.
  await page.getByLabel('Paper').focus()
  await page.keyboard.type('A4')
  assert.equal(await page.evaluate(() => app.pageSetup().paper), 'A4')
})

test('the Print view offers the printers that are there, or leaves all that to the system', async () => {
  const page = await freshPage()
  const office = { name: 'Office', displayName: 'Office' }
  const cases: [object[] | null, string[], string | undefined][] = [
    [[{ ...office, isDefault: true }], ['Default printer', 'Office'], ''],
    [[office, { name: 'Floor2', displayName: 'Floor 2' }], ['Office', 'Floor 2'], 'Office'],
    [[], ['No printer found'], ''],
    [null, [], undefined],
  ]
  for (const [printers, names, wanted] of cases) {
    await page.evaluate(printers => {
      app.wb.setInput(app.sheet, 0, 0, 'x')
      const asked: unknown[] = []
      Object.assign(app.api, {
        info: async () => ({ platform: 'linux' }),
        printers: async () => printers,
        print: async (request: object) => ({ ok: asked.push(request) > 0 }),
      })
      Object.assign(window, { asked })
      app.backstage.close()
      app.backstage.open('print')
    }, printers)
    await settle(page)
    assert.deepEqual(await page.getByLabel('Printer').locator('option').allTextContents(), names)
    assert.equal(await page.getByLabel('Copies').count(), printers ? 1 : 0)
    await page.getByRole('button', { name: 'Print', exact: true }).last().click()
    await page.waitForFunction(() => Reflect.get(window, 'asked').length === 1)
    await settle(page)
    if (wanted !== undefined)
      assert.equal(await page.evaluate(() => Reflect.get(window, 'asked')[0].deviceName), wanted)
    assert.equal(await page.getByText('was sent to the printer').count(), printers ? 1 : 0)
    await page.clock.runFor(20_000)
  }
  // One entry far away from the others would take thousands of pages.
  await page.evaluate(() => {
    app.wb.setInput(app.sheet, 900_000, 0, 'x')
    app.backstage.close()
    app.backstage.open('print')
  })
  await settle(page)
  await page.getByRole('button', { name: 'Print', exact: true }).last().click()
  await page.getByText(/takes [\d,]{6} pages/).waitFor()
  await page.keyboard.press('Enter')
  assert.equal(await page.evaluate(() => Reflect.get(window, 'asked').length), 1)
})

test('headers are typed on the page', async () => {
  const page = await freshPage()
  await page.evaluate(() => {
    for (let r = 0; r < 60; r++) app.wb.setInput(app.sheet, r, 0, 'x')
    app.selectCell(50, 0)
    app.insertHeaderFooter()
  })
  await settle(page)
  await page.keyboard.type('November ')
  await page.getByRole('button', { name: 'Page Number' }).click()
  await page.keyboard.press('Enter')
  assert.equal(await page.evaluate(() => app.pageSetup().header), 'November &[Page]')
  // A click on the header of that page opens it again.
  const zone = await page.evaluate(() => {
    const { left, top } = app.grid.canvas.getBoundingClientRect()
    const box = app.grid.plZoneBox({ kind: 'header', part: 1, r1: 45, c1: 0 })!
    return { x: left + box.x + box.w * 0.9, y: top + box.y + box.h / 2 }
  })
  await page.mouse.click(zone.x, zone.y)
  await page.keyboard.type('Draft')
  await page.keyboard.press('Escape')
  await page.mouse.click(zone.x, zone.y)
  await page.keyboard.type('Final')
  await page.evaluate(() => app.setViewMode('normal'))
  assert.equal(await page.evaluate(() => app.pageSetup().header), '|November &[Page]|Final')
  await page.keyboard.press('Control+z')
  assert.equal(await page.evaluate(() => app.pageSetup().header), 'November &[Page]')
})

test('unsaved work comes back from its copy, and a copy can be deleted', async () => {
  const page = await freshPage()
  await page.evaluate(async () => {
    app.wb.setInput(app.sheet, 0, 0, 'kept')
    const text = JSON.stringify(app.serializeFull())
    const copies = ['Sales', 'Old'].map((name, i) => ({ id: `copy${i}`, name, saved: Date.now() - i * 1e8, text }))
    Object.assign(app.api, {
      recoverList: async () => copies.map(({ id, name, saved }) => ({ id, name, saved })),
      recoverLoad: async (id: string) => copies.find(copy => copy.id === id) ?? null,
      recoverDelete: async (id: string) =>
        copies.splice(
          copies.findIndex(copy => copy.id === id),
          1,
        ),
    })
    await app.loadWorkbook(Reflect.construct(app.wb.constructor, []))
    app.backstage.open('open')
  })
  await page.getByRole('button', { name: 'Recover Unsaved Workbooks' }).click()
  await settle(page)
  await page.locator('.copyRow', { hasText: 'Old' }).click()
  await press(page, 'Delete')
  await press(page, 'Delete')
  await settle(page)
  assert.deepEqual(await page.locator('.copyRow b').allTextContents(), ['Sales'])
  await press(page, 'Open')
  await page.waitForFunction(() => !app.backstage.isOpen)
  const now = await page.evaluate(() => [app.fileName, app.sheet.getValue(0, 0), app.dirty, app.recoverId])
  assert.deepEqual(now, ['Sales (Recovered)', 'kept', true, 'copy0'])
})

test('recovered work is offered once nobody is about to click what the offer moves', async () => {
  const page = await openPage()
  // On a busy computer seconds pass between two moves.
  await page.clock.pauseAt(await page.evaluate(() => Date.now() + 1000))
  await page.evaluate(() => {
    app.api.recoverList = async () => [{ id: 'left', name: 'Sales', saved: 1 }]
    dispatchEvent(new Event('focus'))
  })
  const offer = page.getByText('RECOVERED WORK')
  for (const x of [200, 210, 220]) {
    await page.mouse.move(x, 400)
    await page.clock.runFor(1500)
    assert.equal(await offer.count(), 0)
  }
  await page.clock.runFor(1000)
  await offer.waitFor()
})

test('headers of several lines keep them', async () => {
  const page = await freshPage()
  const header = 'Sales\nNorth||'
  await page.evaluate(header => {
    for (let r = 0; r < 200; r++) app.wb.setInput(app.sheet, r, 0, 'x')
    app.setPageSetup({ header })
    void app.dialogs.pageSetup('page')
  }, header)
  await press(page, 'OK')
  assert.equal(await page.evaluate(() => app.pageSetup().header), header)
  await page.evaluate(() => app.insertHeaderFooter())
  await settle(page)
  // The boxes move with their page, and keep what is typed while they are out of sight.
  await page.keyboard.type('2027')
  await page.mouse.move(600, 600)
  await page.mouse.wheel(0, 1500)
  await settle(page)
  await page.keyboard.type('!')
  assert.ok((await page.locator('.headerEditor').boundingBox())!.y < 0)
  await page.keyboard.press('Enter')
  assert.equal(await page.evaluate(() => app.pageSetup().header), 'Sales\nNorth|2027!|')
})

test('pages show the rows and columns that are frozen elsewhere', async () => {
  const page = await freshPage()
  const corner = (): Promise<unknown> =>
    page.evaluate(() => {
      app.grid.render()
      const { rows, cols } = app.grid.layout!
      return [rows[0]!.r, cols[0]!.c, app.grid.view.top, app.grid.view.left]
    })
  await page.evaluate(() => {
    app.selectCell(6, 2)
    app.freeze('panes')
    app.setViewMode('pagelayout')
  })
  assert.deepEqual(await corner(), [0, 0, 0, 0])
  await page.evaluate(() => {
    app.grid.setTop(50)
    app.grid.step('row', -100)
  })
  assert.deepEqual(await corner(), [0, 0, 0, 0])
  await page.evaluate(() => app.setViewMode('normal'))
  assert.deepEqual(await corner(), [0, 0, 6, 2])
})

test('the active cell stays in view from page to page', async () => {
  const page = await freshPage()
  const isSeen = await page.evaluate(() => {
    app.wb.setInput(app.sheet, 199, 0, 'x')
    app.setViewMode('pagelayout')
    const cells = [
      [44, 0],
      [45, 0],
      [199, 0],
      [0, 30],
    ] as const
    return cells.map(([r, c]) => {
      app.selectCell(r, c)
      app.grid.scrollIntoView(r, c)
      app.grid.render()
      const { rowMap, colMap, W, H } = app.grid.layout!
      const [row, col] = [rowMap.get(r), colMap.get(c)]
      return row !== undefined && col !== undefined && row.y + row.h <= H && col.x + col.w <= W
    })
  })
  assert.deepEqual(isSeen, [true, true, true, true])
})
