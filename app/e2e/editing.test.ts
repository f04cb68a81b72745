// Editing as a person does it: with mouse and keyboard, in a real browser.
import assert from 'node:assert/strict'
import { before, test } from 'node:test'
import type { CommitOptions } from '../src/ui/sheet/editor/index.ts'
import { openPage, type Page } from './page.ts'

let page: Page

/** Texts that the editor handed over, with the edited cell; "refused" is not taken. */
declare global {
  var stored: [r: number, c: number, text: string, options: CommitOptions | undefined][]
}

before(async () => {
  page = await openPage()
  await page.evaluate(() => {
    globalThis.stored = []
    app.commitEdit = ({ r, c }, text, options) => {
      if (text === '=refused') return false
      stored.push([r, c, text, options])
      return true
    }
    app.wb.addSheet('Data 2')
    app.sheet.merges.push({ r1: 11, c1: 1, r2: 12, c2: 2 })
  })
})

/** The middle of a cell on the page. */
function middleOf(address: string): Promise<{ x: number; y: number }> {
  const c = address.charCodeAt(0) - 65
  const r = Number(address.slice(1)) - 1
  return page.evaluate(
    ([r, c]) => {
      const { x, y, w, h } = app.grid.rectOf(r, c, r, c)
      const canvas = app.grid.canvas.getBoundingClientRect()
      return { x: canvas.x + x + w / 2, y: canvas.y + y + h / 2 }
    },
    [r, c] as const,
  )
}
async function click(address: string): Promise<void> {
  const { x, y } = await middleOf(address)
  await page.mouse.click(x, y)
}
async function drag(from: string, to: string): Promise<void> {
  const start = await middleOf(from)
  const end = await middleOf(to)
  await page.mouse.move(start.x, start.y)
  await page.mouse.down()
  await page.mouse.move(end.x, end.y, { steps: 3 })
  await page.mouse.up()
}
/** Drags from the header of the first cell's column, or of its row, to that of the other. */
async function dragHeaders(axis: 'column' | 'row', from: string, to: string): Promise<void> {
  const corner = await page.evaluate(() => app.grid.canvas.getBoundingClientRect())
  const header = async (address: string): Promise<[number, number]> => {
    const { x, y } = await middleOf(address)
    return axis === 'column' ? [x, corner.y + 8] : [corner.x + 8, y]
  }
  await page.mouse.move(...(await header(from)))
  await page.mouse.down()
  await page.mouse.move(...(await header(to)))
  await page.mouse.up()
}
/** Opens an edit of a cell in enter mode. */
async function edit(address: string, initial: string): Promise<void> {
  await click(address)
  await page.evaluate(initial => app.editor.begin({ initial }), initial)
}
const shown = (selector: string): Promise<string> => page.locator(`${selector}:not([hidden])`).innerText()

/** The edited text, which both boxes hold; null when no edit is open. */
const text = (): Promise<string | null> =>
  page.evaluate(() => {
    const { active, ta, fx } = app.editor
    if (!active) return null
    return ta.value === fx.value ? ta.value : `${ta.value} <> ${fx.value}`
  })

/** Steps of pointing, with the text after each. */
async function follow(steps: readonly [step: string | (() => Promise<void>), text: string | null][]): Promise<void> {
  for (const [i, [step, expected]] of steps.entries()) {
    if (typeof step === 'function') await step()
    else await page.keyboard.press(step)
    assert.equal(await text(), expected, `step ${i}`)
  }
}
const type = (keys: string) => () => page.keyboard.type(keys)
const shiftClick = (address: string) => async () => {
  await page.keyboard.down('Shift')
  await click(address)
  await page.keyboard.up('Shift')
}

test('clicks, drags and arrow keys write references into a formula', async () => {
  await edit('A20', '=SUM(')
  await follow([
    [() => click('B2'), '=SUM(B2'],
    [shiftClick('D4'), '=SUM(B2:D4'],
    [() => click('E5'), '=SUM(E5'],
    [type(','), '=SUM(E5,'],
    [() => drag('F6', 'G9'), '=SUM(E5,F6:G9'],
    ['F4', '=SUM(E5,$F$6:$G$9'],
    ['F4', '=SUM(E5,F$6:G$9'],
    ['F4', '=SUM(E5,$F6:$G9'],
    ['F4', '=SUM(E5,F6:G9'],
    ['F4', '=SUM(E5,$F$6:$G$9'],
    [type('+'), '=SUM(E5,$F$6:$G$9+'],
    ['ArrowDown', '=SUM(E5,$F$6:$G$9+A21'],
    ['ArrowRight', '=SUM(E5,$F$6:$G$9+B21'],
    ['Shift+ArrowDown', '=SUM(E5,$F$6:$G$9+B21:B22'],
    [type('+'), '=SUM(E5,$F$6:$G$9+B21:B22+'],
    [() => click('B12'), '=SUM(E5,$F$6:$G$9+B21:B22+B12:C13'],
    [() => dragHeaders('column', 'F3', 'D3'), '=SUM(E5,$F$6:$G$9+B21:B22+D:F'],
    [() => dragHeaders('row', 'B2', 'B2'), '=SUM(E5,$F$6:$G$9+B21:B22+2:2'],
  ])
  const refs = await page.evaluate(() => app.editor.refs?.map(({ r1, c1 }) => [r1, c1]))
  assert.deepEqual(refs, [
    [4, 4],
    [5, 5],
    [20, 1],
    [1, 0],
  ])
  await page.keyboard.press('Escape')
  assert.equal(await text(), null)
})

test('Ctrl+click points at one more cell', async () => {
  const ctrlClick = (address: string) => async () => {
    await page.keyboard.down('Control')
    await click(address)
    await page.keyboard.up('Control')
  }
  await edit('A20', '=SUM(')
  await follow([
    [ctrlClick('B2'), '=SUM(B2'],
    [ctrlClick('D4'), '=SUM(B2,D4'],
    [shiftClick('E6'), '=SUM(B2,D4:E6'],
    ['Control+z', '=SUM(B2'],
    [() => page.keyboard.press('Escape'), null],
  ])
})

test('arrow keys point at cells that show', async () => {
  await page.evaluate(() => {
    app.sheet.hiddenRows.add(1, 2)
    app.grid.invalidate()
  })
  await page.clock.runFor(50)
  await edit('C4', '=')
  await follow([
    ['ArrowUp', '=C1'],
    ['Shift+ArrowDown', '=C1:C4'],
    [() => page.keyboard.press('Escape'), null],
  ])
  await page.evaluate(() => {
    app.sheet.hiddenRows.delete(1, 2)
    app.grid.invalidate()
  })
  await page.clock.runFor(50)
})

test('Ctrl with arrow keys points at the edge of the data, and what was pointed at can be undone', async () => {
  await page.evaluate(() => {
    for (const r of [4, 5, 6, 7]) app.wb.setInput(app.sheet, r, 5, String(r))
  })
  await edit('H5', '=SUM(')
  await follow([
    ['Control+ArrowLeft', '=SUM(F5'],
    ['Control+Shift+ArrowDown', '=SUM(F5:F8'],
    [type(',12'), '=SUM(F5:F8,12'],
    ['Control+z', '=SUM(F5:F8'],
    ['Control+z', '=SUM('],
    ['Control+y', '=SUM(F5:F8'],
    ['Control+Shift+Z', '=SUM(F5:F8,12'],
    [() => page.keyboard.press('Escape'), null],
  ])
  await page.evaluate(() => {
    for (const r of [4, 5, 6, 7]) app.wb.setInput(app.sheet, r, 5, '')
  })
})

test('pointing at all that a formula fills names its result, however long that will be', async () => {
  await page.evaluate(() => app.wb.setInput(app.sheet, 4, 5, '=SEQUENCE(3)'))
  await edit('H5', '=SUM(')
  await follow([
    [() => drag('F5', 'F6'), '=SUM(F5:F6'],
    [() => drag('F5', 'F7'), '=SUM(F5#'],
  ])
  assert.equal(await page.evaluate(() => app.editor.refs?.[0]?.r2), 6)
  await follow([
    ['F4', '=SUM($F$5#'],
    ['Escape', null],
  ])
  await page.evaluate(() => app.wb.setInput(app.sheet, 4, 5, ''))
})

test('a formula can point at another sheet, and goes home when it is stored', async () => {
  await edit('C3', '=A1+')
  await page.evaluate(() => app.activateSheet(app.wb.sheets[1]!, true))
  await click('B2')
  await page.keyboard.type('*2')
  assert.equal(await text(), "=A1+'Data 2'!B2*2")
  await page.keyboard.press('Enter')
  const end = await page.evaluate(() => [stored.at(-1), app.sheet.name, app.sel.active])
  assert.deepEqual(end, [[2, 2, "=A1+'Data 2'!B2*2", {}], 'Sheet1', { r: 3, c: 2 }])
})

test('a formula points at another sheet by keys alone', async () => {
  await page.evaluate(() => {
    const [here, other] = app.wb.sheets
    app.activateSheet(other!)
    app.selectCell(1, 1)
    app.activateSheet(here!)
  })
  await edit('C3', '=1+')
  for (const key of ['Control+PageDown', 'ArrowDown', 'Shift+ArrowRight']) await page.keyboard.press(key)
  assert.equal(await text(), "=1+'Data 2'!B3:C3")
  await page.keyboard.press('Enter')
  const end = await page.evaluate(() => [stored.at(-1)?.[2], app.sheet.name])
  assert.deepEqual(end, ["=1+'Data 2'!B3:C3", 'Sheet1'])
})

test('keys store the text and move on; what is refused stays open, and Escape drops it', async () => {
  const cases: [key: string, r: number, c: number, options: CommitOptions][] = [
    ['Enter', 6, 3, {}],
    ['Shift+Enter', 4, 3, {}],
    ['Tab', 5, 4, {}],
    ['ArrowLeft', 5, 2, {}],
    ['Control+Enter', 5, 3, { fillSelection: true }],
    ['Control+Shift+Enter', 5, 3, { array: true }],
  ]
  for (const [key, r, c, options] of cases) {
    await edit('D6', '12')
    await page.keyboard.press(key)
    const after = await page.evaluate(() => [stored.at(-1), app.sel.active, document.activeElement?.id])
    assert.deepEqual(after, [[5, 3, '12', options], { r, c }, 'grid'], key)
  }
  const before = await page.evaluate(() => stored.length)
  await edit('D6', '=refused')
  await page.keyboard.press('Enter')
  await click('H9')
  assert.equal(await text(), '=refused')
  await page.keyboard.press('Escape')
  assert.deepEqual(await page.evaluate(() => [stored.length, app.sel.active]), [before, { r: 5, c: 3 }])
})

test('the decimal key of the number pad types a point on every keyboard', async () => {
  const input = await page.context().newCDPSession(page)
  const key = { key: ',', code: 'NumpadDecimal', windowsVirtualKeyCode: 110, isKeypad: true }
  const press = async (): Promise<void> => {
    await input.send('Input.dispatchKeyEvent', { type: 'keyDown', text: ',', ...key })
    await input.send('Input.dispatchKeyEvent', { type: 'keyUp', ...key })
  }
  await click('B5')
  await press()
  await page.keyboard.type('5')
  await press()
  assert.equal(await text(), '.5.')
  await page.keyboard.press('Escape')
  await page.evaluate(() => void app.dialogs.colWidth())
  await page.waitForSelector('.dialog input')
  await page.keyboard.type('12')
  await press()
  await page.keyboard.type('5')
  await page.keyboard.press('Enter')
  assert.equal(await page.evaluate(() => app.sheet.colWidth(1)), 93)
  await page.keyboard.press('Control+z')
})

test('an input method composes in a cell and on the grid, and keeps its Enter to itself', async () => {
  const input = await page.context().newCDPSession(page)
  const compose = (text: string) =>
    input.send('Input.imeSetComposition', { text, selectionStart: text.length, selectionEnd: text.length })
  for (const inCell of [true, false]) {
    if (inCell) await edit('B5', '')
    else await click('B5')
    await compose('に')
    await compose('にほ')
    await input.send('Input.dispatchKeyEvent', { type: 'rawKeyDown', key: 'Enter', windowsVirtualKeyCode: 229 })
    assert.equal(await text(), 'にほ')
    await input.send('Input.insertText', { text: '日本' })
    await page.keyboard.type('!')
    await page.keyboard.press('Enter')
    assert.deepEqual(await page.evaluate(() => stored.at(-1)), [4, 1, '日本!', {}])
  }

  await click('B5')
  await compose('に')
  await click('C7')
  assert.deepEqual(await page.evaluate(() => [stored.at(-1)?.[2], document.activeElement?.id]), ['に', 'grid'])
  assert.equal(await text(), null)
})

test('text that no key brought begins an edit, and the next composed word is itself', async () => {
  const input = await page.context().newCDPSession(page)
  await click('B5')
  await input.send('Input.insertText', { text: '🙂' })
  assert.equal(await text(), '🙂')
  await page.keyboard.press('Enter')
  await click('B5')
  await input.send('Input.imeSetComposition', { text: 'に', selectionStart: 1, selectionEnd: 1 })
  assert.equal(await text(), 'に')
  await page.keyboard.press('Escape')
  await page.keyboard.press('Escape')
})

test('completions and tips accompany a formula', async () => {
  await edit('B5', '=su')
  assert.match(await shown('#autoComplete'), /^SUBSTITUTE\nSUBTOTAL\nSUM\n/)
  await page.keyboard.press('ArrowDown')
  await page.keyboard.press('ArrowDown')
  assert.match(await shown('#fnTip'), /^SUM\(number1/)
  await page.keyboard.press('Tab')
  assert.equal(await text(), '=SUM(')
  await page.keyboard.type('1,')
  assert.equal(await page.locator('#fnTip b').innerText(), '[number2]')
  await page.keyboard.type('ab')
  await page.keyboard.press('Escape')
  assert.equal(await text(), '=SUM(1,ab')
  await page.keyboard.press('Escape')
  assert.equal(await text(), null)
})

test('Tab after a whole name goes on to the next cell; after its beginning it completes it', async () => {
  await page.evaluate(() => app.wb.defineName('NetTotal', '1'))
  await edit('B5', '=nett')
  await page.keyboard.press('Tab')
  assert.equal(await text(), '=NetTotal')
  await page.keyboard.press('Tab')
  assert.equal(await text(), null)
  assert.deepEqual(await page.evaluate(() => [stored.at(-1)?.[2], app.sel.active]), ['=NetTotal', { r: 4, c: 2 }])
})

test('the tip scrolls with its box and hides where the box does', async () => {
  await edit('B9', '=SUM(1')
  await page.keyboard.type(',')
  const scroll = async (top: number): Promise<number | null> => {
    await page.evaluate(top => {
      app.grid.setTop(top)
      app.grid.render()
    }, top)
    const tip = page.locator('#fnTip')
    return (await tip.isVisible()) ? Math.round((await tip.boundingBox())!.y) : null
  }
  const [before, scrolled, away, back] = [await scroll(0), await scroll(3), await scroll(30), await scroll(0)]
  assert.deepEqual([scrolled, away, back], [before! - 60, null, before])
  for (const _ of 'ab') await page.keyboard.press('Escape')
})

test('the tip never covers the list', async () => {
  await page.evaluate(() => app.wb.defineName('Sales', '1'))
  await edit('B5', '=SUM(1')
  await page.keyboard.type(',sa')
  assert.match(await shown('#autoComplete'), /^Sales/)
  const [list, tip] = await Promise.all(['#autoComplete', '#fnTip'].map(id => page.locator(id).boundingBox()))
  assert.ok(tip!.x > list!.x + list!.width)
  for (const _ of 'ab') await page.keyboard.press('Escape')
})

test('the button of a cell with a list works, also where frozen columns end', async () => {
  const isOn = (dx: number): Promise<boolean | undefined> =>
    page.evaluate(dx => {
      const { x, y, w, h } = app.grid.rectOf(4, 1, 4, 1)
      const hit = app.grid.hit(x + w + dx, y + h - 5)
      return hit.area === 'cell' ? hit.validationBtn : undefined
    }, dx)
  await page.evaluate(() => {
    const { sheet, grid } = app
    sheet.validations = [{ range: { r1: 4, c1: 1, r2: 4, c2: 1 }, type: 'list', source: 'a,b' }]
    sheet.freeze = { rows: 0, cols: 2 }
    sheet.view = { top: 0, left: 5 }
    app.selectCell(4, 1)
    grid.render()
  })
  assert.deepEqual([await isOn(5), await isOn(25)], [true, false])
  await page.evaluate(() => {
    app.sheet.validations[0]!.inCellDropdown = false
  })
  assert.ok(!(await isOn(5)))
  await page.evaluate(() => {
    app.sheet.validations = []
    app.sheet.freeze = { rows: 0, cols: 0 }
    app.sheet.view = { top: 0, left: 0 }
    app.grid.render()
  })
})

test('the box of a long text stays on the grid, shows its caret, and stands for the text of its cell', async () => {
  await page.evaluate(() => app.wb.setInput(app.sheet, 3, 3, 'Many words. '.repeat(300)))
  await click('D4')
  await page.keyboard.press('F2')
  await page.keyboard.press('Alt+Enter')
  const [below, beneath, beside] = await page.evaluate(() => {
    const { ta } = app.editor
    const { canvas, ctx } = app.grid
    app.grid.render()
    // Row 4 of columns F and G, which the text ran over.
    const { data } = ctx.getImageData(28 + 5 * 64 + 1, 81, 120, 17)
    const dark = data.filter((part, i) => i % 4 === 0 && part < 128).length
    const free = canvas.getBoundingClientRect().bottom - ta.getBoundingClientRect().bottom
    return [free >= 0, ta.scrollHeight - ta.clientHeight - ta.scrollTop, dark]
  })
  assert.deepEqual([below, beneath, beside], [true, 0, 0])
  await page.keyboard.press('Escape')
  await page.evaluate(() => app.wb.setInput(app.sheet, 3, 3, ''))
})

test('the box over a cell that is higher than the window ends with the grid, and shows its caret', async () => {
  const text = Array.from({ length: 60 }, (_, i) => `Line ${i + 1}`).join('\n')
  const seen = await page.evaluate(async text => {
    const { wb, sheet, grid, editor } = app
    wb.setInput(sheet, 30, 3, text)
    wb.setStyle(sheet, 30, 3, { wrap: true })
    sheet.rowHeights.set(30, 1200)
    app.selectCell(30, 3)
    grid.scrollIntoView(30, 3)
    grid.render()
    editor.begin({ mode: 'edit' })
    const { ta } = editor
    const [box, cells] = [ta.getBoundingClientRect(), grid.canvas.getBoundingClientRect()]
    const isInside = box.bottom <= cells.bottom && box.top >= cells.top
    const isAtEnd = ta.scrollTop + ta.clientHeight >= ta.scrollHeight - 1
    editor.cancel()
    wb.setInput(sheet, 30, 3, null)
    sheet.rowHeights.delete(30)
    return { isInside, isAtEnd }
  }, text)
  assert.deepEqual(seen, { isInside: true, isAtEnd: true })
})

test('a text that is read from the right grows to the left of its cell, while formulas stay as they are', async () => {
  const typed = (text: string): Promise<string[]> =>
    page.evaluate(text => {
      const { editor, grid } = app
      grid.setTop(0)
      app.selectCell(2, 4)
      grid.render()
      const { x, w } = grid.rectOf(2, 4, 2, 4)
      editor.begin({ initial: text })
      const { ta, fx } = editor
      const grows = ta.offsetLeft < x - 2 ? 'left' : ta.offsetLeft + ta.offsetWidth > x + w + 2 ? 'right' : 'no'
      const found = [getComputedStyle(ta).direction, getComputedStyle(fx).direction, ta.style.textAlign, grows]
      editor.cancel()
      return found
    }, text)
  assert.deepEqual(await typed('שלום עולם, מה שלומך היום?'), ['rtl', 'rtl', 'right', 'left'])
  assert.deepEqual(await typed('="שלום עולם, מה שלומך היום?"'), ['ltr', 'ltr', 'left', 'right'])
})

test('a text with several lines wraps in its cell, a formula does not', async () => {
  for (const [typed, isWider] of [
    ['a text of many words', false],
    ['=IF(A1>100,"many","few")', true],
  ] as const) {
    await edit('B5', typed)
    await page.keyboard.press('Alt+Enter')
    assert.equal(await page.evaluate(() => app.editor.ta.offsetWidth > 70), isWider, typed)
    await page.keyboard.press('Escape')
  }
})

test('typing brings the cell back into view, but leaves the cells that a formula points at', async () => {
  for (const [typed, top] of [
    ['12', 4],
    ['=1+', 50],
  ] as const) {
    await edit('B5', typed)
    await page.evaluate(() => app.grid.setTop(50))
    await page.keyboard.type('3')
    assert.equal(await page.evaluate(() => app.grid.view.top), top)
    await page.keyboard.press('Escape')
    await page.evaluate(() => app.grid.setTop(0))
  }
})

test('the formula bar and the cell hold one text', async () => {
  await click('B5')
  await page.locator('#fxInput').click()
  await page.keyboard.type('=1+')
  await click('C7')
  await page.keyboard.press('ArrowLeft')
  await page.keyboard.type('$')
  assert.equal(await text(), '=1+C$7')
  assert.equal(await page.evaluate(() => app.statusMode), 'Edit')
  await page.keyboard.press('Escape')
  assert.equal(await page.evaluate(() => document.activeElement?.id), 'grid')
})

test('a press into a long formula leaves the text under the mouse', async () => {
  const formula = `=${Array.from({ length: 200 }, (_, i) => i + 100).join('+')}`
  await page.evaluate(formula => app.wb.setInput(app.sheet, 4, 1, formula), formula)
  await click('A1')
  await click('B5')
  await page.locator('#fxInput').click({ position: { x: 60, y: 12 } })
  await page.keyboard.type('7')
  const [caret, scrolled] = await page.evaluate(() => [app.editor.fx.selectionStart, app.editor.fx.scrollLeft])
  assert.ok(caret! > 4 && caret! < 12, `caret at ${caret}`)
  assert.equal(scrolled, 0)
  await page.keyboard.press('End')
  await page.keyboard.press('Escape')
  assert.equal(await page.evaluate(() => app.editor.fx.scrollLeft), 0)
  await page.evaluate(() => app.wb.setInput(app.sheet, 4, 1, ''))
})

test('the wheel scrolls whole rows and loses nothing', async () => {
  const { x, y } = await middleOf('D9')
  await page.mouse.move(x, y)
  for (let i = 0; i < 33; i++) await page.mouse.wheel(0, 100)
  await page.waitForFunction(() => app.grid.view.top === 100)
  await page.mouse.wheel(0, -1e6)
  await page.waitForFunction(() => app.grid.view.top === 0)
})

test('Ctrl and the wheel zoom about the pointer, but not while a swipe still rolls on', async () => {
  /** Turns the wheel over K20 in one go, after a pause; what is there then, with the zoom and the first row. */
  const turn = async (...turns: [deltaY: number, ctrlKey: boolean][]): Promise<number[]> => {
    const last = await page.evaluate(() => new Event('now').timeStamp)
    await page.waitForFunction(last => new Event('now').timeStamp > last + 200, last)
    return page.evaluate(turns => {
      const { canvas } = app.grid
      const { x, y } = canvas.getBoundingClientRect()
      const at = { x: 700, y: 390 }
      for (const [deltaY, ctrlKey] of turns) {
        const place = { clientX: x + at.x, clientY: y + at.y }
        canvas.dispatchEvent(new WheelEvent('wheel', { deltaY, ctrlKey, ...place, cancelable: true }))
      }
      const { rows, cols } = app.grid.computeLayout()
      const row = rows.findLast(row => row.y <= at.y)!
      const col = cols.findLast(col => col.x <= at.x)!
      return [app.sheet.zoom, app.grid.view.top, row.r, col.c]
    }, turns)
  }
  const [, , row, col] = await turn()
  // Spreading two fingers to twice their distance comes as small turns that add up to 100 × ln 2.
  const pinched = await turn(...Array.from({ length: 16 }, () => [(-100 * Math.LN2) / 16, true] as [number, boolean]))
  assert.equal(pinched[0], 200)
  assert.ok(Math.abs(pinched[2]! - row!) <= 1 && Math.abs(pinched[3]! - col!) <= 1, `${pinched}`)
  assert.equal((await turn([100, true]))[0], 190)
  await page.evaluate(() => {
    app.setZoom(100)
    app.grid.setTop(0)
    app.grid.setLeft(0)
  })
  assert.deepEqual((await turn([99, false], [99, true], [110, true])).slice(0, 2), [100, 9])
  await page.evaluate(() => app.grid.setTop(0))
})

test('dragging beyond the edge scrolls at a steady pace, however the mouse moves', async () => {
  const { x, y } = await middleOf('B5')
  const bottom = await page.evaluate(() => app.grid.canvas.getBoundingClientRect().bottom)
  await page.clock.pauseAt(await page.evaluate(() => Date.now() + 1000))
  const top = (): Promise<number> => page.evaluate(() => app.grid.view.top)
  await page.mouse.move(x, y)
  await page.mouse.down()
  for (let i = 0; i < 20; i++) await page.mouse.move(x + i, bottom - 1)
  assert.equal(await top(), 0)
  await page.clock.runFor(1000)
  const [atEdge, isWhole] = await page.evaluate(() => {
    const { rows, H } = app.grid.computeLayout()
    const last = rows.find(({ r }) => r === app.range.r2)!
    return [app.grid.view.top, last.y + last.h <= H]
  })
  assert.ok(atEdge >= 8 && atEdge <= 11, `${atEdge} rows`)
  assert.ok(isWhole)
  await page.mouse.move(x, bottom + 60)
  await page.clock.runFor(1000)
  assert.ok((await top()) > atEdge + 20)
  await page.mouse.up()
  await page.clock.resume()
  await page.evaluate(() => {
    app.grid.setTop(0)
    app.selectCell(0, 0)
  })
})

test('the fill handle, header edges and selection edges each drag what they stand for', async () => {
  await page.evaluate(() => {
    const called: unknown[] = []
    Object.assign(globalThis, { called })
    for (const name of ['fillDrag', 'setColWidths', 'moveRange'] as const) {
      Object.assign(app, { [name]: (...values: unknown[]) => void called.push([name, ...values]) })
    }
    app.setSelection({ r1: 1, c1: 1, r2: 2, c2: 2 })
  })
  const { x, y } = await middleOf('C3')
  const pull = async (fromX: number, fromY: number, toX: number, toY: number, givesUp = false): Promise<void> => {
    await page.mouse.move(fromX, fromY)
    await page.mouse.down()
    await page.mouse.move(toX, toY, { steps: 2 })
    if (givesUp) await page.keyboard.press('Escape')
    await page.mouse.up()
  }
  await pull(x + 32, y + 10, x, y + 60, true)
  await pull(x, y + 10, x + 64, y + 30, true)
  await pull(x + 32, y + 10, x, y + 60)
  await pull(x, y + 10, x + 64, y + 30)
  const headerY = await page.evaluate(() => app.grid.canvas.getBoundingClientRect().y + 8)
  await pull(x + 32, headerY, x + 52, headerY)
  const src = { r1: 1, c1: 1, r2: 2, c2: 2 }
  assert.deepEqual(await page.evaluate('called'), [
    ['fillDrag', src, { ...src, r2: 5 }, false],
    ['moveRange', src, { r1: 2, c1: 2, r2: 3, c2: 3 }, false],
    ['setColWidths', 2, 84],
  ])
})

test('a command that lasts says what it does, and Escape takes it back although it is done by then', async () => {
  const shown = await page.evaluate(() => {
    const { wb, sheet } = app
    wb.batch(() => {
      for (let r = 0; r < 100_001; r++) for (let c = 4; c < 6; c++) wb.setValue(sheet, r, c, r)
    })
    app.setSelection({ r1: 0, c1: 4, r2: 100_000, c2: 5 })
    app.dirty = false
    // Keys that were pressed while a command held the window arrive after it.
    const { clearContents } = app
    app.clearContents = () => {
      clearContents.call(app)
      setTimeout(() => dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape' })))
    }
    app.ribbon.exec('clearContents')
    return document.querySelector('.cover [role=status]')?.textContent
  })
  assert.equal(shown, 'Clearing cells…')
  await page.waitForFunction(() => !document.querySelector('.cover'))
  const left = await page.evaluate(() => [app.sheet.getValue(100_000, 5), app.dirty, app.undo.redos.length])
  assert.deepEqual(left, [100_000, false, 0])
})

test('what is typed while a command lasts comes afterwards, whole', async () => {
  const cover = await page.evaluate(() => {
    stored.length = 0
    app.selectCell(5, 8)
    app.grid.canvas.focus()
    app.ribbon.exec('insertRows')
    const isCovered = document.querySelector('.cover') !== null
    for (const key of ['1', '2', 'Enter']) {
      app.grid.canvas.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true }))
    }
    return isCovered
  })
  assert.ok(cover)
  await page.waitForFunction(() => stored.length > 0)
  assert.deepEqual(await page.evaluate(() => stored[0]?.slice(0, 3)), [5, 8, '12'])
  assert.equal(await page.evaluate(() => app.sheet.getValue(6, 4)), 5)
})

test('a tab and a cell that are pressed while a command lasts are both selected', async () => {
  const at = await middleOf('C4')
  const tab = await page.locator('#sheetTabs [role=tab]', { hasText: 'Data 2' }).boundingBox()
  await page.evaluate(
    places => {
      app.ribbon.exec('insertRows')
      const cover = document.querySelector('.cover')!
      for (const [x, y] of places) {
        const press = { clientX: x, clientY: y, bubbles: true }
        for (const type of ['pointerdown', 'pointerup']) cover.dispatchEvent(new PointerEvent(type, press))
      }
    },
    [
      [tab!.x + 9, tab!.y + 9],
      [at.x, at.y],
    ] as const,
  )
  await page.waitForFunction(() => app.sheet.name === 'Data 2' && app.sel.active.r === 3)
  assert.deepEqual(await page.evaluate(() => app.range), { r1: 3, c1: 2, r2: 3, c2: 2 })
})
