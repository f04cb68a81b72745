import assert from 'node:assert/strict'
import { test } from 'node:test'
import { openPage, type Page } from '../../../e2e/page.ts'

declare global {
  /** Saves that the page counted. */
  var toldSaves: number
  /** Lets the host answer with its first settings. */
  var answerSettings: () => void
}

/** A host that keeps its settings in the page's storage and answers nothing else. */
function pretendedHost(): void {
  const stored = () => JSON.parse(localStorage.getItem('stored') ?? '{"lastVersion":"1.0","learnTip":false}')
  const first = localStorage.getItem('stored')
    ? null
    : new Promise<void>(resolve => {
        globalThis.answerSettings = resolve
      })
  const answers: { [request: string]: unknown } = {
    getSettings: async () => {
      await first
      return stored()
    },
    setSettings: async (settings: unknown) => localStorage.setItem('stored', JSON.stringify(settings)),
    info: async () => ({ version: '1.1', platform: 'linux' }),
    updateState: async () => ({ status: 'idle', prompt: true }),
  }
  Object.assign(globalThis, {
    quintabel: new Proxy(answers, { get: (all, name) => all[String(name)] ?? (async () => null) }),
  })
}
const stored = (page: Page): Promise<{ [member: string]: unknown }> =>
  page.evaluate(() => JSON.parse(localStorage.getItem('stored') ?? '{}'))

test('a page without a host stands, named by its number', async () => {
  const page = await openPage({ start: 'book=3' })
  assert.equal(await page.evaluate(() => app.fileName), 'Book3')
  assert.equal(await page.evaluate(() => document.activeElement?.id), 'grid')
})

test('a dialog that comes up while the window starts keeps the keyboard', async () => {
  const page = await openPage()
  await page.evaluate(() => void app.dialogs.prompt('Note', ''))
  await page.keyboard.type('Te')
  await page.evaluate(() => app.startUp())
  await page.keyboard.type('a')
  assert.equal(await page.getByRole('dialog').getByRole('textbox').inputValue(), 'Tea')
})

test('a new version and the lessons are mentioned once', async () => {
  const page = await openPage({ before: pretendedHost })
  // What shows only for seconds must not go while a busy computer looks for it.
  await page.clock.pauseAt(await page.evaluate(() => Date.now() + 60_000))
  await page.evaluate(() => answerSettings())
  await page.getByText('Quintabel 1.1 is installed.').waitFor()
  await page.clock.runFor(10_000)
  // It waits until the box that greets new users is closed.
  const hint = page.getByText('New to Quintabel? Help → Learn')
  assert.equal(await hint.count(), 0)
  await page.getByRole('button', { name: 'OK' }).click()
  await page.clock.runFor(3000)
  await hint.waitFor()
  await page.clock.resume()
  await page.waitForFunction(() => localStorage.getItem('stored')?.includes('"learnTip":true'))
  assert.deepEqual(
    [(await stored(page))['lastVersion'], await page.evaluate(() => app.updaterState?.prompt)],
    ['1.1', false],
  )
  await page.reload()
  await page.waitForFunction(() => app.settings.learnTip)
  await page.clock.runFor(4000)
  assert.equal(await page.locator('.toast').count(), 0)
})

test('AutoSave writes only native files that changed, and a failed one again after the next change', async () => {
  const page = await openPage()
  await page.evaluate(() => {
    app.options.autoSave = true
    app.save = async () => {
      toldSaves++
      app.dirty = app.filePath === '/full-disk.quinta'
      return !app.dirty
    }
  })
  const rounds: [path: string | null, changes: number, saves: number][] = [
    ['/a.xlsx', 1, 0],
    [null, 1, 0],
    ['/full-disk.quinta', 1, 1],
    ['/full-disk.quinta', 0, 0],
    ['/full-disk.quinta', 1, 1],
    ['/a.QUINTA', 1, 1],
    ['/a.QUINTA', 0, 0],
  ]
  for (const [path, changes, saves] of rounds) {
    await page.evaluate(
      ([to, count]) => {
        globalThis.toldSaves = 0
        app.filePath = to
        if (count > 0) app.markDirty()
      },
      [path, changes] as const,
    )
    await page.clock.runFor(20_000)
    assert.equal(await page.evaluate(() => toldSaves), saves, `${path} after ${changes} changes`)
  }
})

test('options show at once', async () => {
  const page = await openPage()
  await page.evaluate(() => {
    Object.assign(app.options, { showStatusBar: false, autoSave: true })
    app.applyOptions()
  })
  assert.equal(await page.locator('#statusBar').isVisible(), false)
  assert.equal(await page.locator('#autoSave').getAttribute('aria-checked'), 'true')
})
