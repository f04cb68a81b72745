// Files as a person meets them: real windows, a real disk, and dialogs that answer by themselves.
import assert from 'node:assert/strict'
import {
  copyFileSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  writeFileSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { after, test } from 'node:test'
import { gunzipSync } from 'node:zlib'
import { installBridge } from '../host/bridge-script.ts'
import { WorkbookHost } from '../host/host.ts'
import { pageFiles } from '../host/page-files.ts'
import { services } from '../host/services.ts'
import type { WorkbookWindow } from '../host/window.ts'
import { Desktop, findBrowser, MISSING_BROWSER } from '../toolkit/index.ts'
import { until } from './host-fixture.ts'

const root = mkdtempSync(join(tmpdir(), 'quintabel-files-'))
const documents = join(root, 'Documents')
const copies = join(root, 'data', 'AutoRecover')
mkdirSync(documents)
const folders = { data: join(root, 'data'), documents, resources: join(root, 'resources') }
const page = pageFiles({ ...folders, local: folders.data }, false)

/** Paths that the next dialogs answer. */
const picks: string[] = []

/** Starts the program as its user finds it: with the folders that earlier starts left. */
function start(): { host: WorkbookHost; desktop: Desktop } {
  const browser = findBrowser()
  if (!browser) throw new Error(MISSING_BROWSER)
  const pick = async () => picks.shift() ?? null
  const desktop = new Desktop({ browser, profile: join(root, 'profile'), headless: true, install: installBridge })
  const host = new WorkbookHost({
    desktop,
    dialogs: { openFile: pick, saveFile: pick, confirm: async () => false },
    folders,
    services,
    file: page,
    openLink: () => {},
  })
  return { host, desktop }
}

let running = start()
after(async () => {
  await running.host.quit()
  rmSync(root, { recursive: true, force: true, maxRetries: 20, retryDelay: 100 })
})

/** Runs code in a window's page and gives what it comes to. */
const run = (window: WorkbookWindow, code: string): Promise<unknown> =>
  window.view.evaluate(`(async () => (${code}))()`)
/** Opens a window and waits until its page works and hears the host. */
async function open(target?: string): Promise<WorkbookWindow> {
  const window = await running.host.openWindow(target)
  await until('the page stands', () => window.view.evaluate('Boolean(globalThis.app?.updaterState)'))
  return window
}
const typeInto = (window: WorkbookWindow, text: string): Promise<unknown> =>
  run(window, `app.act('Typing', app.selScope(), () => { app.wb.setInput(app.sheet, 0, 0, ${JSON.stringify(text)}) })`)
const press = (window: WorkbookWindow, label: string): Promise<unknown> =>
  run(
    window,
    `[...document.querySelectorAll('.dialog button, .messageBar button')].find(button => button.textContent === ${JSON.stringify(label)}).click()`,
  )
const shows = (window: WorkbookWindow, text: string): Promise<unknown> =>
  run(window, `document.body.textContent.includes(${JSON.stringify(text)})`)

test('the video of a lesson plays, and leads to the lesson', async () => {
  const name = 'basics.mp4'
  const videos = join(folders.resources, 'videos')
  mkdirSync(videos, { recursive: true })
  copyFileSync(join(import.meta.dirname, '../src/ui/data/videos', name), join(videos, name))
  const window = await open()
  await run(window, 'void app.learn.load().then(centre => centre.watch("basics"))')
  await until('the video plays', () => run(window, 'document.querySelector("video")?.currentTime > 0'))
  await press(window, 'Try it yourself')
  await until('the lesson is there', () => run(window, 'app.lessonBook && !document.querySelector("video")'))
  // With its last window the program would end, and the next test needs it.
  await open()
  await window.close()
})

test('a workbook is saved, opens again in a window of its own, and closes after its question', async () => {
  const first = await open()
  await typeInto(first, '=6*7')
  const path = join(documents, 'Answer.quinta')
  picks.push(path)
  assert.equal(await run(first, 'app.save()'), true)
  assert.equal(JSON.parse(gunzipSync(readFileSync(path)).toString()).sheets[0].cells[0][2], '=6*7')
  await until('it names the file', async () => (await run(first, 'document.title')) === 'Answer.quinta - Quintabel')
  assert.equal(await run(first, "document.querySelector('#docTitle').textContent"), 'Answer.quinta · Saved')

  const second = await open(path)
  await until('the file is open', async () => (await run(second, 'app.fileName')) === 'Answer.quinta')
  assert.equal(await run(second, 'app.sheet.getValue(0, 0)'), 42)

  // Both windows show the file now: the one that saves last must not undo the other unasked.
  await typeInto(second, '43')
  await run(second, 'app.save()')
  await typeInto(first, '44')
  void run(first, 'app.save()')
  await until('it asks', () => shows(first, 'was changed by another window or program'))
  await press(first, 'Cancel')

  await first.view.evaluate('close()')
  await until('it asks', () => shows(first, 'Want to save your changes to Answer.quinta?'))
  await press(first, "Don't Save")
  await until('the window is gone', () => !running.host.windows.includes(first))
  assert.equal(JSON.parse(gunzipSync(readFileSync(path)).toString()).sheets[0].cells[0][2], '43')
})

test('a large text file shows how far it is and opens whole', async () => {
  const rows = 120_000
  const path = join(documents, 'Large.csv')
  writeFileSync(path, Array.from({ length: rows }, (_, i) => `${i},"Müller, ${i % 9}",${i / 4},Delivered`).join('\r\n'))
  const window = await open()
  const told = await run(
    window,
    `new Promise(resolve => {
      const told = []
      const note = () => {
        const text = document.querySelector('.cover [role=status]')?.textContent
        if (text && text !== told.at(-1)) told.push(text)
      }
      new MutationObserver(note).observe(document.body, { childList: true, subtree: true, characterData: true })
      app.openPath(${JSON.stringify(path)}).then(() => resolve(told))
    })`,
  )
  assert.ok(
    Array.isArray(told) && told[0] === 'Opening Large.csv…' && /^Opening Large\.csv… \d+%$/.test(told[1]),
    `${told}`,
  )
  assert.deepEqual(await run(window, `[app.sheet.getValue(${rows - 1}, 0), app.sheet.getValue(3, 1)]`), [
    rows - 1,
    'Müller, 3',
  ])
  assert.equal(await run(window, "document.querySelector('.cover')"), null)
  await run(window, 'app.requestClose()')
})

test('a text file keeps every byte that nobody changed, in the encoding of its program', async () => {
  const text = '"Name";Preis;Stand\n"Müller";12,50;3-2\n"Groß";1.250,00;007\n'
  const files: [name: string, encoding: BufferEncoding, mark: string][] = [
    ['plain.csv', 'utf8', ''],
    ['marked.csv', 'utf8', '\uFEFF'],
    ['western.csv', 'latin1', ''],
    ['wide.txt', 'utf16le', '\uFEFF'],
  ]
  for (const [name, encoding, mark] of files) {
    const path = join(documents, name)
    writeFileSync(path, Buffer.from(mark + text, encoding))
    const window = await open()
    await run(window, `app.openPath(${JSON.stringify(path)}).then(() => {})`)
    await run(
      window,
      "app.act('Typing', { type: 'sheet', sheet: app.sheet }, () => { app.wb.setInput(app.sheet, 1, 1, '13') })",
    )
    assert.equal(await run(window, 'app.save()'), true)
    assert.deepEqual(readFileSync(path), Buffer.from(mark + text.replace('12,50', '13'), encoding), name)
    await run(window, 'app.requestClose()')
  }
})

test('work that was not saved when the program died is offered and restored at the next start', async () => {
  const window = await open()
  await typeInto(window, 'never saved')
  // As at the end of a session: there may be no time for an answer.
  void running.host.askToQuit()
  await until('a copy is kept', () => existsSync(copies) && readdirSync(copies).some(name => name.endsWith('.quinta')))
  const browser = await running.desktop['browser']
  browser?.process.kill('SIGKILL')
  await running.host.ended

  running = start()
  const next = await open()
  await until('the copy is offered', () => shows(next, 'was saved.'))
  // Once is enough.
  const beside = await open()
  await run(beside, 'app.offerRecovered()')
  assert.equal(await shows(beside, 'was saved.'), false)
  await press(next, 'Open')
  await until('it is back', async () => (await run(next, 'app.sheet.getValue(0, 0)')) === 'never saved')
  assert.deepEqual(await run(next, '[app.dirty, app.filePath, app.fileName.endsWith(" (Recovered)")]'), [
    true,
    null,
    true,
  ])

  // The copy belongs to this window now: no other window is offered it, and saving the work removes it.
  const other = await open()
  await run(other, 'app.offerRecovered()')
  assert.equal(await shows(other, 'was saved.'), false)
  picks.push(join(documents, 'Back.quinta'))
  await run(next, 'app.save()')
  await until('the copy is gone', () => readdirSync(copies).length === 0)
})

test('the work of a window that crashes is offered in the one that gets the focus, each time', async () => {
  const others = [...running.host.windows]
  let [window, beside] = [await open(), await open()]
  for (const other of others) await other.close()
  await until('nobody else can get it', () => running.host.windows.length === 2)
  await typeInto(beside, 'something else')
  await typeInto(window, 'never saved')
  await run(window, 'app.keepCopy()')
  const crash = async (crashed: WorkbookWindow, offer: string): Promise<void> => {
    await crashed.close()
    await until(`the copy is offered: ${offer}`, async () => {
      await run(beside, 'dispatchEvent(new Event("focus"))')
      return shows(beside, offer)
    })
  }
  for (let times = 1; times <= 2; times++) {
    await crash(window, '" was saved.')
    await press(beside, 'Open')
    await until('it has a window', () => running.host.windows.length === 2)
    window = running.host.windows.find(other => other !== beside)!
    await until(
      'it is back',
      async () => (await run(window, 'globalThis.app?.sheet?.getValue(0, 0)')) === 'never saved',
    )
  }

  // Who hasn't opened the first one when the next window crashes is offered both.
  await crash(window, '" was saved.')
  const next = await open()
  await typeInto(next, 'not saved either')
  await run(next, 'app.keepCopy()')
  await crash(next, 'before 2 workbooks were saved.')
})

test('a page talks to nobody but the program', async () => {
  const window = await open()
  const refused = `new Promise(resolve => {
    addEventListener('securitypolicyviolation', event => resolve(event.blockedURI))
    fetch('http://127.0.0.1:1/').catch(() => {})
  })`
  assert.equal(await run(window, refused), 'http://127.0.0.1:1/')
})
