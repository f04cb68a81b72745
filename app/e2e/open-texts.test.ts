// Texts that are being typed when the workbook is saved or closed, when AutoSave comes, and when a recovery copy is
// made.
import assert from 'node:assert/strict'
import { test } from 'node:test'
import { openPage, type Page } from './page.ts'

declare global {
  /** The files that were written last, by path; the recovery copy's is "copy". */
  var disk: Map<string, string>
  var isClosed: boolean
}

/** A host with a disk in memory. */
function memoryDisk(): void {
  globalThis.disk = new Map()
  globalThis.isClosed = false
  const textOf = async (pieces: AsyncIterable<string>) => {
    let all = ''
    for await (const piece of pieces) all += piece
    return all
  }
  const answers: Record<string, unknown> = {
    info: async () => ({ version: '1', platform: 'web' }),
    getSettings: async () => ({}),
    saveDialog: async () => '/d/Plan.quinta',
    async writeFile({ path, pieces }: { path: string; pieces: AsyncIterable<string> }) {
      disk.set(path, await textOf(pieces))
      return { ok: true }
    },
    async recoverSave({ pieces }: { pieces: AsyncIterable<string> }) {
      disk.set('copy', await textOf(pieces))
      return true
    },
    recoverLoad: async () => ({ name: 'Plan', saved: Date.now(), text: disk.get('copy') }),
    closeOk() {
      globalThis.isClosed = true
    },
  }
  Object.assign(globalThis, {
    quintabel: new Proxy(answers, { get: (all, name) => all[String(name)] ?? (async () => null) }),
  })
}

/** How each kind of text is opened for typing. What it held before is selected, or there was nothing. */
const KINDS: readonly [what: string, open: (page: Page) => Promise<unknown>][] = [
  ['a cell', page => page.keyboard.press('F2')],
  ['the formula bar', page => page.locator('#fxInput').click()],
  [
    'a shape',
    page =>
      page.evaluate(() => {
        const anchor = { r: 5, c: 1, dx: 0, dy: 0 }
        app.beginObjText(app.addObject({ kind: 'shape', shape: 'rect', id: '', w: 120, h: 60, anchor }))
      }),
  ],
  [
    'the title of a chart',
    async page => {
      await page.evaluate(() => {
        app.selectCell(1, 1)
        app.insertChart('column', 'clustered')
        app.chartPart = { kind: 'title' }
        app.typeChartTitle()
      })
    },
  ],
  [
    'a page header',
    async page => {
      await page.evaluate(() => app.insertHeaderFooter())
      await page.clock.runFor(100)
      await page.locator('.headerEditor').waitFor()
    },
  ],
  ['the name of a sheet', page => page.evaluate(() => app.ribbon.exec('renameSheet'))],
  ['macro code', page => page.evaluate(() => app.openVbe())],
  [
    'a property of the workbook',
    async page => {
      await page.evaluate(() => app.backstage.open('info'))
      await page.getByLabel('Title', { exact: true }).click()
    },
  ],
  ['a note', page => page.evaluate(() => void app.editNote(0, 0))],
]

/** Whether a file holds a text; the recovery copy is the file "copy". */
const holds = (page: Page, text: string, path = '/d/Plan.quinta'): Promise<boolean | undefined> =>
  page.evaluate(([path, text]) => disk.get(path)?.includes(text), [path, text] as const)

/** A window whose workbook is saved, with a text that is being typed. */
async function typing(open: (page: Page) => Promise<unknown>): Promise<Page> {
  const page = await openPage({ before: memoryDisk })
  await page.evaluate(() => {
    for (const [r, text] of ['Sales', '3', '5'].entries()) app.wb.setInput(app.sheet, r, 1, text)
    return app.save()
  })
  await open(page)
  await page.clock.runFor(100)
  await page.keyboard.type('first')
  return page
}

for (const [what, open] of KINDS) {
  test(`${what} that is being typed is saved, and goes into recovery copies`, async () => {
    const page = await typing(open)
    // AutoSave waits for a pause, and for the end of an edit that it would cut off.
    await page.evaluate(() => {
      app.options.autoSave = true
    })
    await page.clock.runFor(12_000)
    const isCell = await page.evaluate(() => app.editor.active)
    if (!isCell) await page.waitForFunction(() => !app.dirty)
    assert.equal(await holds(page, 'first'), !isCell)

    await page.keyboard.type('second')
    await page.evaluate(() => {
      app.options.autoSave = false
    })
    await page.clock.runFor(11 * 60_000)
    await page.waitForFunction(() => disk.has('copy'))
    assert.deepEqual([await holds(page, 'firstsecond', 'copy'), await holds(page, 'second')], [true, false])

    await page.keyboard.type('third')
    if (await page.evaluate(() => app.dialogs.anyOpen)) await page.evaluate(() => void app.save())
    else await page.keyboard.press('Control+s')
    await page.waitForFunction(() => !app.dirty)
    assert.equal(await holds(page, 'firstsecondthird'), true)
    await page.context().close()
  })

  test(`${what} that is being typed is asked about when the window closes`, async () => {
    const page = await typing(open)
    await page.evaluate(() => void app.requestClose())
    await page.getByText('Want to save your changes').waitFor()
    await page.keyboard.press('Enter')
    await page.waitForFunction(() => isClosed)
    assert.equal(await holds(page, 'first'), true)
    await page.context().close()
  })
}

test('what is typed while a part of the program still loads is asked about when the window closes', async () => {
  const page = await typing(async () => {})
  await page.keyboard.press('Escape')
  const slow = await page.context().newCDPSession(page)
  await slow.send('Emulation.setCPUThrottlingRate', { rate: 10 })
  await page.evaluate(() => void app.openVbe())
  await page.keyboard.type('first')
  await page.evaluate(() => void app.requestClose())
  await page.getByText('Want to save your changes').waitFor()
  await page.context().close()
})

test('recovered work goes on with the edit of a cell that was open, above what the cell held', async () => {
  const page = await typing(page => page.evaluate(() => app.selectCell(2, 1)))
  const opened = await page.evaluate(async () => {
    await app.keepCopy()
    app.editor.cancel()
    await app.restoreCopy('copy', null, 'Plan (Recovered)')
    return [app.editor.text, app.sheet.getValue(2, 1)]
  })
  assert.deepEqual(opened, ['first', 5])
  await page.keyboard.type('!')
  await page.keyboard.press('Enter')
  assert.equal(await page.evaluate(() => app.sheet.getValue(2, 1)), 'first!')
  await page.context().close()
})

test('a text that takes a while is one step to undo, and none when it is given up', async () => {
  for (const [what, open] of KINDS) {
    if (!/shape|chart|header|sheet|note/.test(what)) continue
    const page = await typing(async page => {
      await page.keyboard.type('later')
      await page.keyboard.press('Enter')
      await page.keyboard.press('Control+z')
      await open(page)
    })
    const steps = () => page.evaluate(() => [app.undo.undos.length, app.undo.redos.length])
    const [undos, redos] = await steps()
    for (const more of ['A', 'B']) {
      await page.clock.runFor(11 * 60_000)
      await page.keyboard.type(more)
    }
    assert.deepEqual(await steps(), [undos! + 1, 0], what)
    // Escape ends the text of a shape and keeps it.
    await page.keyboard.press('Escape')
    assert.deepEqual(await steps(), what === 'a shape' ? [undos! + 1, 0] : [undos, redos], what)
    await page.context().close()
  }
})

test('what was written in a dialog is asked about when the window closes', async () => {
  const page = await typing(page => page.evaluate(() => void app.enterData()))
  await page.keyboard.type('Anna\t12\nBert\t7\nCelia\t30')
  const close = async (answer: string): Promise<void> => {
    await page.evaluate(() => void app.requestClose())
    await page.getByRole('button', { name: answer, exact: true }).click()
  }
  await close('Go Back')
  await page.keyboard.type('0')
  assert.match(await page.locator('.dialog textarea').inputValue(), /Celia\t300$/)
  assert.equal(await page.evaluate(() => isClosed), false)
  await close('Close Anyway')
  await page.waitForFunction(() => isClosed)
  await page.context().close()
})

test('Escape in a note that took a while to write asks whether to keep it', async () => {
  const page = await openPage({ before: memoryDisk })
  const note = () => page.evaluate(() => app.sheet.comments.get(0)?.text)
  const write = async (text: string, ...keys: string[]): Promise<void> => {
    await page.evaluate(() => void app.editNote(0, 0))
    await page.clock.runFor(100)
    await page.keyboard.press('Control+a')
    await page.keyboard.type(text)
    for (const key of keys) {
      await page.keyboard.press(key)
      await page.clock.runFor(100)
    }
  }
  await write('Is this the right term?', 'Escape', 'Enter')
  assert.equal(await note(), 'Is this the right term?')
  await write('The customer has another one.', 'Escape', 'Escape')
  await write('Short', 'Escape')
  assert.equal(await note(), 'Is this the right term?')
  assert.equal(await page.getByRole('dialog').count(), 0)
})
