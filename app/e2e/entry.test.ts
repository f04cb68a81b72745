// The first things a person does in a new workbook: typing, correcting, copying, and moving about with the
// keyboard; and what rules, notes and links say while the mouse and the selection pass over them.
import assert from 'node:assert/strict'
import { before, beforeEach, test } from 'node:test'
import { openPage, type Page } from './page.ts'

let page: Page
before(async () => {
  page = await openPage()
})
beforeEach(() => page.evaluate(() => app.activateSheet(app.wb.addSheet())))

type Press = Pick<KeyboardEventInit, 'key' | 'code' | 'ctrlKey' | 'altKey' | 'modifierAltGraph'>

const press = async (...keys: string[]): Promise<void> => {
  for (const key of keys) await page.keyboard.press(key)
  await page.clock.runFor(50)
}
/** Types a text and stores it with Enter. */
async function enter(...texts: string[]): Promise<void> {
  for (const text of texts) {
    await page.keyboard.type(text)
    await page.keyboard.press('Enter')
  }
}
/** What the cells of a column show, from the first row on. */
const column = (c: number, rows: number): Promise<string[]> =>
  page.evaluate(([c, rows]) => Array.from({ length: rows }, (_, r) => app.sheet.getCell(r, c)?.input ?? ''), [
    c,
    rows,
  ] as const)
const selected = (): Promise<string> => page.locator('#nameBoxInput').inputValue()

/** Points at the middle of a cell. */
async function pointAt(r: number, c: number): Promise<void> {
  const { x, y } = await page.evaluate(
    ([r, c]) => {
      const cell = app.grid.rectOf(r, c, r, c)
      const canvas = app.grid.canvas.getBoundingClientRect()
      return { x: canvas.x + cell.x + cell.w / 2, y: canvas.y + cell.y + cell.h / 2 }
    },
    [r, c] as const,
  )
  await page.mouse.move(x, y)
  await page.clock.runFor(50)
}
const shownTip = (): Promise<string[]> => page.locator('.cellTip:not([hidden])').allInnerTexts()

test('typing, undoing, repeating and clearing', async () => {
  await enter('12', '+A1*2', 'x')
  assert.deepEqual(await column(0, 3), ['12', '=A1*2', 'x'])
  await press('Control+z', 'Control+z')
  assert.deepEqual(await column(0, 3), ['12', '', ''])
  await press('Control+y')
  assert.deepEqual(await column(0, 3), ['12', '=A1*2', ''])
  await press('Control+Home', 'Shift+ArrowDown', 'Control+b', 'Control+c', 'ArrowRight', 'Control+v')
  await page.waitForFunction(() => app.sheet.getCell(1, 1))
  assert.deepEqual(await column(1, 2), ['12', '=B1*2'])
  assert.equal(await page.evaluate(() => app.sheet.getStyle(1, 1).bold), true)
  await press('Delete')
  assert.deepEqual(await column(1, 2), ['', ''])
  await press('Control+z', 'F4', 'Control+z')
  assert.deepEqual(await column(1, 2), ['12', '=B1*2'])
})

test('a formula that needs itself is reported', async () => {
  await enter('=A2', '=A1')
  const notice = 'Circular reference: Sheet3!A1 refers to itself directly or indirectly.'
  assert.equal(await page.locator('.toast', { hasText: 'Circular' }).innerText(), notice)
})

test('notices step off the cell that somebody types in, and off the dialog that is opened then', async () => {
  const isCovered = () =>
    page.evaluate(() => {
      const { r, c } = app.sel.active
      const place = document.querySelector('.dialog')?.getBoundingClientRect() ?? app.grid.placeOnPage(r, c)
      return [...document.querySelectorAll('.toast')].some(toast => {
        const { left, right, top, bottom } = toast.getBoundingClientRect()
        return place.left < right && place.right > left && place.top < bottom && place.bottom > top
      })
    })
  const last = await page.evaluate(() => {
    const { rows, cols } = app.grid.computeLayout()
    return { r: rows.at(-4)!.r, c: cols.at(-4)!.c }
  })
  await page.evaluate(({ r, c }) => app.selectCell(r, c), last)
  await enter('=10<A1<20', '5')
  assert.equal(await page.locator('.toast', { hasText: 'compares TRUE' }).count(), 1)
  assert.equal(await isCovered(), false)
  await press('Control+1')
  assert.equal(await page.locator('.dialog').count(), 1)
  assert.equal(await isCovered(), false)
  await press('Escape')
})

test('a notice waits for who left right after the entry it is about, and passes once work goes on', async () => {
  const notice = page.locator('.toast', { hasText: 'compares TRUE' })
  await enter('=10<A1<20', '5')
  await page.clock.runFor(180_000)
  assert.equal(await notice.count(), 1)
  await enter('6', '7')
  await page.clock.runFor(60_000)
  assert.equal(await notice.count(), 0)
})

test('keys move the selection', async () => {
  await enter('1', '2', '3')
  const steps: [keys: string, selected: string][] = [
    ['Control+Home', 'A1'],
    ['Control+ArrowDown', 'A3'],
    ['Tab', 'B3'],
    ['Shift+Enter', 'B2'],
    ['Home', 'A2'],
    ['PageDown PageUp', 'A2'],
    ['Control+End', 'A3'],
    ['End', 'A3'],
    ['Control+=', 'A3'],
    ['Alt+ArrowDown', 'A3'],
  ]
  for (const [keys, expected] of steps) {
    await press(...keys.split(' '))
    assert.equal(await selected(), expected, keys)
  }
  await press('Shift+Home', 'Shift+ArrowRight', 'Control+Shift+Home')
  assert.deepEqual(await page.evaluate(() => app.range), { r1: 0, c1: 0, r2: 2, c2: 0 })
  await press('Shift+Space')
  assert.equal(await page.evaluate(() => app.range.c2), 16_383)
})

test('a character begins an edit, whatever keys it takes', async () => {
  const typed: [Press, string | null][] = [
    [{ key: 'a' }, 'a'],
    [{ key: ' ' }, ' '],
    [{ key: '@', ctrlKey: true, altKey: true, modifierAltGraph: true }, '@'],
    [{ key: '1', altKey: true }, null],
    [{ key: 'с', code: 'KeyC', ctrlKey: true }, null],
  ]
  for (const [init, text] of typed) {
    const found = await page.evaluate(init => {
      const canvas = app.grid.canvas
      const send = (kind: string) => canvas.dispatchEvent(new KeyboardEvent(kind, { ...init, cancelable: true }))
      if (send('keydown')) send('keypress')
      const text = app.editor.active ? app.editor.text : null
      if (app.editor.active) app.editor.cancel()
      return [text, app.activeStyle().numFmt]
    }, init)
    assert.deepEqual(found, [text, undefined], init.key)
  }
  // The letter of the Russian keyboard copied the cell.
  assert.equal(await page.evaluate(() => app.clip?.uid === app.sheet.uid), true)
  await press('F2')
  assert.equal(await page.evaluate(() => app.editor.mode), 'edit')
  await press('Escape')
})

test('the cells keep the keyboard after a click beside them', async () => {
  const showGridlines = async (): Promise<void> => {
    await page.locator('[data-tab=view]').click()
    await page.getByLabel('Gridlines').click()
  }
  const clicks: [what: string, click: () => Promise<void>][] = [
    ['the title', () => page.locator('#docTitle').click()],
    ['a check box', showGridlines],
  ]
  for (const [what, click] of clicks) {
    await press('Control+Home')
    await click()
    await enter('1')
    await page.keyboard.type('ab')
    await click()
    await enter('c')
    assert.deepEqual([await column(0, 2), await selected()], [['1', 'abc'], 'A3'], what)
  }
})

test('a shortcut that an input method wants works on the cells, and leaves texts to it', async () => {
  const pressTaken = (id: string): Promise<unknown> =>
    page.evaluate(id => {
      const event = { key: 'Process', code: 'KeyU', ctrlKey: true, shiftKey: true, bubbles: true, cancelable: true }
      document.getElementById(id)?.dispatchEvent(new KeyboardEvent('keydown', event))
      return [document.getElementById('fxExpand')?.ariaExpanded, app.grid.canvas.editContext === null]
    }, id)
  assert.deepEqual(await pressTaken('grid'), ['true', true])
  await page.clock.runFor(10)
  assert.deepEqual(await pressTaken('fxInput'), ['true', false])
  await press('Control+Shift+u')
  assert.deepEqual(await pressTaken('fxInput'), ['false', false])
})

test('Escape leads from the buttons back to the cells', async () => {
  await press('Alt+q', 'Tab')
  assert.equal(await page.evaluate(() => document.activeElement?.tagName), 'BUTTON')
  await press('Escape')
  await enter('1')
  assert.deepEqual(await column(0, 1), ['1'])
})

test('a rule tells what to type, and keeps anything else out', async () => {
  await page.evaluate(() => {
    const range = { r1: 0, c1: 0, r2: 0, c2: 0 }
    app.sheet.validations = [{ range, type: 'whole', v1: 1, v2: 10, inputTitle: 'Pieces', inputMessage: '1 to 10' }]
    app.refreshUI()
  })
  await page.clock.runFor(50)
  assert.deepEqual(await shownTip(), ['Pieces\n1 to 10'])
  // The message leaves with its cell.
  await page.evaluate(() => app.grid.setTop(5))
  await page.clock.runFor(50)
  assert.deepEqual(await shownTip(), [])
  await page.evaluate(() => app.grid.setTop(0))
  await enter('11')
  await page.clock.runFor(50)
  const message = page.locator('.dialogMessage')
  assert.match(await message.innerText(), /^This value doesn't match/)
  // Shortcuts of the window rest, and the text is still there to be corrected.
  await press('Alt+q', 'Enter')
  assert.equal(await message.count(), 0)
  assert.deepEqual(await shownTip(), [])
  await press('End', 'Backspace', 'Enter')
  assert.deepEqual(await column(0, 1), ['1'])
})

test('the list of a cell and what is said about it can both be read', async () => {
  await page.evaluate(() => {
    const range = { r1: 0, c1: 0, r2: 0, c2: 0 }
    app.sheet.validations = [{ range, type: 'list', source: 'Ulm,Bern', inputMessage: 'Where is it?' }]
    app.selectCell(0, 0)
    // The sheet was scrolled away from the cell.
    app.grid.setTop(40)
    app.openValidationList()
  })
  await page.clock.runFor(50)
  assert.equal(await page.evaluate(() => app.grid.view.top), 0)
  const [list, tip] = await Promise.all(
    ['.menu[role=menu]', '.cellTip:not([hidden])'].map(box => page.locator(box).boundingBox()),
  )
  assert.ok(tip!.x >= list!.x + list!.width)
  await press('Escape')
  await page.evaluate(() => {
    app.sheet.validations = []
  })
})

test('a list offers and enters dates and percentages as its cells show them', async () => {
  const offered = await page.evaluate(() => {
    const { wb, sheet } = app
    wb.setInput(sheet, 40, 2, 'Nov 2027')
    wb.setInput(sheet, 41, 2, '19%')
    sheet.validations = [{ range: { r1: 40, c1: 3, r2: 41, c2: 3 }, type: 'list', source: '=$C$41:$C$42' }]
    app.selectCell(40, 3)
    app.openValidationList()
    return [...document.querySelectorAll('.menu [role^=menuitem]')].map(({ textContent }) => textContent)
  })
  assert.deepEqual(offered, ['Nov-27', '19%'])
  await press('ArrowDown', 'Enter')
  const entered = await page.evaluate(() => {
    const { sheet } = app
    sheet.validations = []
    return [sheet.getValue(40, 3) === sheet.getValue(40, 2), sheet.getStyle(40, 3).numFmt]
  })
  assert.deepEqual(entered, [true, 'mmm-yy'])
  await press('Control+z')
  assert.deepEqual(await page.evaluate(() => [app.sheet.getValue(40, 3), app.sheet.getStyle(40, 3).numFmt]), [
    null,
    undefined,
  ])
})

test('notes appear beside the pointer, and links open with Ctrl', async () => {
  await page.evaluate(() => {
    app.sheet.comments.set(0, { text: 'Check\nthis', author: 'Ada' })
    app.sheet.comments.set(20, { text: 'A note at the edge of the window turns to the other side', author: '' })
  })
  await enter('=HYPERLINK("#C7")')
  await pointAt(0, 0)
  assert.deepEqual(await shownTip(), ['Ada:\nCheck\nthis'])
  await pointAt(0, 20)
  const note = await page.locator('.cellTip:not([hidden])').boundingBox()
  assert.ok(note && note.x + note.width < 1400 - 64, 'the note stands left of its cell')
  await pointAt(1, 1)
  assert.deepEqual(await shownTip(), [])

  await pointAt(0, 0)
  await page.keyboard.down('Control')
  await page.mouse.down()
  await page.mouse.up()
  await page.keyboard.up('Control')
  await page.clock.runFor(50)
  assert.equal(await selected(), 'C7')
})

test('who changes a text in its cell keeps the bold words in it', async () => {
  await page.evaluate(() => {
    const words = { text: 'Note: sum', runs: [{ n: 5, look: { bold: true } }, { n: 4 }], xml: '' }
    app.wb.setValue(app.sheet, 0, 0, words.text)
    app.wb.setStyle(app.sheet, 0, 0, { words })
    app.selectCell(0, 0)
    app.grid.canvas.focus()
  })
  const words = () => page.evaluate(() => app.sheet.getCell(0, 0)?.style?.words)
  await page.keyboard.press('F2')
  await page.keyboard.type(' of all')
  await page.keyboard.press('Enter')
  const changed = await words()
  assert.deepEqual([changed?.text, changed?.runs.map(({ n }) => n)], ['Note: sum of all', [5, 11]])
  await page.keyboard.press('Control+z')
  assert.equal((await words())?.text, 'Note: sum')
})

/** Rules for the first column, by what they ask for. */
const ATLEAST_10 = { type: 'whole', op: 'ge', v1: 10 }
const WARNED = { type: 'decimal', op: 'le', v1: 5000, errorStyle: 'warning' as const }
const TOLD = { type: 'decimal', op: 'le', v1: 5000, errorStyle: 'information' as const }
const ONE_OF = { type: 'list', source: 'red,green,blue' }
const CODES = Array.from({ length: 60 }, (_, i) => String(4006381330000 + i))

const refusals: [
  what: string,
  rule: Record<string, unknown> | null,
  typed: string[],
  answer: string,
  stored: string[],
][] = [
  [
    'a refused value gives way to the next entry',
    ATLEAST_10,
    ['11', '5', '30', '40', '50'],
    'OK',
    ['11', '30', '40', '50'],
  ],
  ['a formula with a mistake stays as a text', null, ['11', '=12+', '13', '14'], 'OK', ['11', "'=12+", '13', '14']],
  ['so does a text that looks like one', null, ['11', '-ing form', '13', '14'], 'OK', ['11', '-ing form', '13', '14']],
  ['and a text that is in no list', ONE_OF, ['red', 'pink', 'green', 'blue'], 'OK', ['red', 'green', 'blue']],
  ['an entry that a rule warns of stays', WARNED, ['80', '8000', '90'], 'Yes', ['80', '8000', '90']],
  ['or gives way', WARNED, ['80', '8000', '90'], 'No', ['80', '90']],
  ['one that a rule only tells of stays', TOLD, ['80', '8000', '90'], 'OK', ['80', '8000', '90']],
  [
    'codes of a scanner',
    { type: 'textLength', op: 'eq', v1: 13 },
    CODES.map((code, i) => (i % 20 === 4 ? code.slice(1) : code)),
    'OK',
    CODES.filter((_, i) => i % 20 !== 4),
  ],
]
for (const [what, rule, typed, answer, stored] of refusals) {
  test(`no entry is lost or joined to another while a message is open: ${what}`, async () => {
    await page.evaluate(rule => {
      if (rule) app.sheet.validations.push({ range: { r1: 0, c1: 0, r2: 99, c2: 0 }, type: '', ...rule })
    }, rule)
    await enter(...typed)
    while ((await column(0, stored.length)).join() !== stored.join()) {
      const button = page.locator('.dialog').getByRole('button', { name: answer, exact: true })
      await button.click()
      await page.waitForFunction(
        count => app.dialogs.anyOpen || (!app.editor.active && app.sheet.cells.size >= count),
        stored.length,
      )
    }
    assert.deepEqual(await column(0, stored.length + 1), [...stored, ''])
  })
}

test('entries that come to a locked cell leave the message open that says so, and go nowhere', async () => {
  await page.evaluate(() => {
    for (const r of [0, 1, 9]) app.wb.setStyle(app.sheet, r, 0, { locked: false })
    app.sheet.protection = {}
  })
  await enter('11', '12', '13', '14', '15')
  assert.match(await page.locator('.dialog').innerText(), /protected sheet.*typing is not entered/s)
  await page.locator('.dialog').getByRole('button', { name: 'OK' }).click()
  assert.deepEqual([await column(0, 4), await selected()], [['11', '12', '', ''], 'A3'])
  await page.evaluate(() => app.selectCell(9, 0))
  await enter('16')
  assert.deepEqual((await column(0, 10)).slice(8), ['', '16'])
})

test('what is typed on after a refused entry of a row stays in its own column', async () => {
  await page.evaluate(
    rule => void app.sheet.validations.push({ range: { r1: 0, c1: 1, r2: 9, c2: 1 }, ...rule }),
    ATLEAST_10,
  )
  await page.keyboard.type('Acid')
  for (const text of ['5', '20', '30']) {
    await page.keyboard.press('Tab')
    await page.keyboard.type(text)
  }
  await page.keyboard.press('Enter')
  await page.locator('.dialog').getByRole('button', { name: 'OK' }).click()
  await page.waitForFunction(() => app.sheet.cells.size >= 3 && !app.editor.active)
  const row = await page.evaluate(() => [0, 1, 2, 3, 4].map(c => app.sheet.getCell(0, c)?.input ?? ''))
  assert.deepEqual(row, ['Acid', '', '20', '30', ''])
  // Records that are typed before anybody reads the message begin where Home takes them.
  await page.evaluate(() => app.selectCell(5, 0))
  for (const record of [
    ['Base', '5', '21'],
    ['Salt', '22', '23'],
    ['Soda', '24', '25'],
  ]) {
    for (const [c, text] of record.entries()) {
      if (c > 0) await page.keyboard.press('Tab')
      await page.keyboard.type(text)
    }
    await press('Enter', 'Home')
  }
  await page.locator('.dialog').getByRole('button', { name: 'OK' }).click()
  await page.waitForFunction(() => app.sheet.getCell(7, 2) !== undefined && !app.editor.active)
  assert.deepEqual((await column(0, 8)).slice(5), ['Base', 'Salt', 'Soda'])
  assert.deepEqual((await column(1, 8)).slice(5), ['', '22', '24'])
  // Who passes over a column does so after the message, too.
  await page.evaluate(() => app.selectCell(2, 1))
  await page.keyboard.type('5')
  await press('Tab', 'Tab')
  await page.keyboard.type('30')
  await press('Tab')
  await page.locator('.dialog').getByRole('button', { name: 'OK' }).click()
  await page.waitForFunction(() => app.sheet.getCell(2, 3) !== undefined && !app.editor.active)
  assert.deepEqual([await column(2, 3), await selected()], [['20', '', ''], 'E3'])
  // Who reads the message first corrects the entry.
  await page.evaluate(() => app.selectCell(1, 1))
  await page.keyboard.type('5')
  await press('Tab', 'Enter')
  await page.keyboard.type('50')
  await press('Tab')
  assert.deepEqual(await column(1, 2), ['', '50'])
  assert.equal(await selected(), 'C2')
})

test('a message that comes between two keys takes none of them', async () => {
  const cases: [before: string[], begun: string, after: string[], stored: string[]][] = [
    [[], 'New', [' York', 'Rome'], ['New York', 'Rome']],
    [[], '12', ['', '34'], ['12', '34']],
    [['x'], '', ['3 1/4', '7'], ['x', '3 1/4', '7']],
  ]
  // Keys would wait for the macros while these load.
  await page.evaluate(() => app.runOpenMacros())
  // On a busy computer a second between two keys is nothing.
  await page.clock.pauseAt(await page.evaluate(() => Date.now() + 1000))
  for (const [before, begun, after, stored] of cases) {
    await page.evaluate(() => app.activateSheet(app.wb.addSheet()))
    await enter(...before)
    await page.keyboard.type(begun)
    await page.evaluate(() => void app.dialogs.alert('The file has been read.'))
    await page.clock.runFor(50)
    await enter(...after)
    await page.locator('.dialog').getByRole('button', { name: 'OK' }).click()
    await page.waitForFunction(count => app.sheet.cells.size >= count && !app.editor.active, stored.length)
    assert.deepEqual(await column(0, stored.length + 1), [...stored, ''])
  }
  // Macros that events run ask, too.
  await enter('150')
  await page.evaluate(() => void app.vbaMsgBox('So much?', 4))
  await page.clock.runFor(50)
  await enter('20')
  await page.locator('.dialog').getByRole('button', { name: 'Yes' }).click()
  await page.waitForFunction(() => app.sheet.cells.size >= 5 && !app.editor.active)
  assert.deepEqual(await column(0, 6), ['x', '3 1/4', '7', '150', '20', ''])
  // Nor does the Enter of an entry agree to anything.
  const answer = page.evaluate(() => app.dialogs.confirm('Replace the data?'))
  await page.clock.runFor(50)
  await enter('30')
  await page.locator('.dialog').getByRole('button', { name: 'Cancel' }).click()
  await page.waitForFunction(() => app.sheet.cells.size >= 6 && !app.editor.active)
  assert.deepEqual([await answer, ...(await column(0, 7)).slice(4)], [false, '20', '30', ''])
  // Once it could be read, the space bar answers it.
  await page.keyboard.type('a')
  await page.evaluate(() => void app.dialogs.alert('The file has been read.'))
  await page.clock.runFor(2000)
  await press('Space')
  assert.equal(await page.locator('.dialog').count(), 0)
  await page.clock.resume()
})

test('a message takes no keys that a busy computer brings to it late', async () => {
  const cases: [begun: string, after: string[], stored: string[]][] = [
    ['New', [' York', 'Rome'], ['New York', 'Rome']],
    ['12', ['', '34'], ['12', '34']],
  ]
  for (const [begun, after, stored] of cases) {
    await page.evaluate(() => app.activateSheet(app.wb.addSheet()))
    await page.keyboard.type(begun)
    await page.evaluate(() => {
      const timeStamp = performance.now()
      const isLate = (event: Event): unknown => Object.defineProperty(event, 'timeStamp', { value: timeStamp })
      addEventListener('keydown', isLate, { capture: true, once: true })
      void app.dialogs.alert('The file has been read.')
    })
    await page.clock.runFor(2000)
    await enter(...after)
    await page.locator('.dialog').getByRole('button', { name: 'OK' }).click()
    await page.waitForFunction(count => app.sheet.cells.size >= count && !app.editor.active, stored.length)
    assert.deepEqual(await column(0, stored.length + 1), [...stored, ''])
  }
  /** Has the next entry end with a message, after some milliseconds. */
  const tellAfterEntry = (ms: number): Promise<void> =>
    page.evaluate(ms => {
      app.activateSheet(app.wb.addSheet())
      const { dialogs, editor } = app
      const { commit } = editor
      editor.commit = (...how) => {
        editor.commit = commit
        const isDone = editor.commit(...how)
        const now = performance.now.bind(performance)
        performance.now = () => now() + ms
        void dialogs.alert('It is stored.')
        return isDone
      }
    }, ms)
  const close = (text: string): Promise<void> =>
    page.locator('.dialog', { hasText: text }).getByRole('button', { name: 'OK' }).click()
  await tellAfterEntry(5000)
  await enter('12', '34')
  await close('It is stored.')
  await page.waitForFunction(() => app.sheet.cells.size >= 2 && !app.editor.active)
  assert.deepEqual(await column(0, 3), ['12', '34', ''])
  // One message follows another, while entries that arrow keys end still wait.
  await tellAfterEntry(0)
  await page.keyboard.type('12')
  await page.evaluate(() => void app.dialogs.alert('The file has been read.'))
  for (const key of ['ArrowDown', '3', '4', 'ArrowDown']) await page.keyboard.press(key)
  await close('The file has been read.')
  await close('It is stored.')
  await page.waitForFunction(() => app.sheet.cells.size >= 2 && !app.editor.active)
  assert.deepEqual(await column(0, 3), ['12', '34', ''])
})

test('a refused entry can be corrected with the keyboard', async () => {
  await page.evaluate(
    rule => void app.sheet.validations.push({ range: { r1: 0, c1: 0, r2: 9, c2: 0 }, ...rule }),
    ATLEAST_10,
  )
  await enter('5')
  await press('Enter', 'ArrowRight', '0', 'Enter')
  assert.deepEqual(await column(0, 2), ['50', ''])
  assert.equal(await selected(), 'A2')
})

test('the welcome that comes while somebody types takes none of it', async () => {
  await page.keyboard.type('Fl')
  await page.evaluate(() => void app.dialogs.legalNotice())
  await page.clock.runFor(50)
  await enter('our', '12')
  await press('Enter')
  await page.clock.runFor(500)
  assert.deepEqual(await column(0, 3), ['Flour', '12', ''])
  // A file's cells are not typed over before the user begins to.
  await page.clock.runFor(2000)
  await press('ArrowUp', 'ArrowUp')
  await page.evaluate(() => {
    Object.assign(app.start, { open: '/home/ada/Stock.quinta' })
    void app.dialogs.legalNotice()
  })
  await page.clock.runFor(50)
  await enter('9')
  await press('Enter')
  await page.clock.runFor(500)
  assert.equal(await page.locator('.dialog').count(), 0)
  assert.deepEqual(await column(0, 3), ['Flour', '12', ''])
  await page.evaluate(() => Object.assign(app.start, { open: undefined }))
})

test('Tab keys that pass over cells are kept for after a message, too', async () => {
  await page.keyboard.type('x')
  await page.evaluate(() => void app.dialogs.legalNotice())
  await page.clock.runFor(50)
  await press('Tab', 'Tab', 'y', 'Enter')
  await press('Enter')
  await page.clock.runFor(500)
  assert.deepEqual(await page.evaluate(() => [0, 1, 2].map(c => app.sheet.getValue(0, c))), ['x', null, 'y'])
})

test('a text that the open list of a cell lacks is typed into the cell', async () => {
  await page.evaluate(() => {
    const range = { r1: 0, c1: 0, r2: 9, c2: 0 }
    app.sheet.validations.push({ range, type: 'list', source: 'red,green', showError: false })
  })
  await press('Alt+ArrowDown')
  await enter('green')
  await press('ArrowDown', 'Alt+ArrowDown')
  await enter('4006381')
  assert.deepEqual(await column(0, 3), ['green', '4006381', ''])
  // Who fills rows with Tab goes on with it, with a choice and without one.
  await press('Alt+ArrowDown', 'ArrowDown', 'Tab')
  assert.equal(await selected(), 'B3')
  await press('ArrowLeft', 'ArrowDown', 'Alt+ArrowDown', 'Tab')
  assert.equal(await selected(), 'B4')
  await press('ArrowLeft', 'Alt+ArrowDown', 'Enter')
  await enter('green')
  assert.deepEqual(await column(0, 5), ['green', '4006381', 'red', 'green', ''])
})

test('Bold for marked letters leaves the others as they are, and waits for the text', async () => {
  const looks = (): Promise<unknown> =>
    page.evaluate(() => {
      const { words, ...own } = app.sheet.getStyle(0, 0)
      return [own, words?.runs.map(({ n, look }) => [n, look ?? null])]
    })
  const mark = (from: number, to: number): Promise<void> =>
    page.evaluate(([from, to]) => app.editor.input.setSelectionRange(from, to), [from, to] as const)
  await enter('Pay within 14 days')
  await press('ArrowUp', 'F2')
  await mark(11, 18)
  await page.evaluate(() => app.ribbon.exec('bold'))
  await press('Escape')
  assert.deepEqual(await looks(), [{}, undefined])

  await press('F2')
  await mark(11, 18)
  await press('Control+b')
  await mark(3, 3)
  await page.keyboard.type(' us')
  await press('Enter')
  const bold = [
    [14, null],
    [7, { bold: true }],
  ]
  assert.deepEqual(await looks(), [{}, bold])
  await press('ArrowUp', 'F2', 'Control+a', 'Control+i', 'Control+z', 'Enter', 'Control+z')
  assert.deepEqual(await looks(), [{}, undefined])
  await press('F2', 'Control+a', 'Control+i', 'Enter')
  assert.deepEqual(await looks(), [{ italic: true }, undefined])
})

test('the date and the time of this moment are typed one after the other', async () => {
  await press('Control+;', 'Space', 'Control+Shift+Semicolon', 'Enter')
  await page.keyboard.type('Due ')
  await press('Control+;', 'Enter')
  const [value, due, now, day] = await page.evaluate(() => {
    const now = new Date()
    const minutes = (now.getTime() - now.getTimezoneOffset() * 60_000) / 60_000
    const values = [0, 1].map(r => app.sheet.getValue(r, 0))
    return [...values, minutes / 1440 + 25_569, now.toLocaleDateString('en-US')]
  })
  assert.ok(Math.abs(Number(value) - Number(now)) < 2 / 1440, `${value} ${now}`)
  assert.equal(due, `Due ${day}`)
})
