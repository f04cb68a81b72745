import assert from 'node:assert/strict'
import { chmodSync, existsSync, mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { after, afterEach, test } from 'node:test'
import { type DesktopWindow, endDialogOf, type FileQuestion, systemDialogs } from '../toolkit/index.ts'
import { inPage, startHost, until } from './host-fixture.ts'

const { host, folder, end } = startHost()
after(end)
const { desktop } = host
const window = await host.openWindow()
const dialogs = systemDialogs(desktop)

/** The windows of the program's own dialogs, newest last. */
const shown: DesktopWindow[] = []
const open = desktop.open.bind(desktop)
desktop.open = async (path, own) => {
  const opened = await open(path, own)
  shown.push(opened)
  return opened
}

const onLinux = { skip: process.platform !== 'linux' }
const types = [
  { name: 'Excel Workbook', extensions: ['xlsx', 'xlsm'] },
  { name: 'CSV', extensions: ['csv'] },
  { name: 'All Files', extensions: ['*'] },
]
const asked: FileQuestion = { title: 'Save "it" $(touch x)', types, start: join(folder, "Ann's; Budget") }

/** The only folder on the PATH while a test asks for files, so that it has the dialog programs it says. */
const programs = join(folder, 'programs')
mkdirSync(programs)
const path = process.env['PATH']
afterEach(() => {
  process.env['PATH'] = path
  shown.length = 0
})
function installDialogProgram(script: string): void {
  writeFileSync(join(programs, 'zenity'), `#!/bin/sh\n${script}\n`)
  chmodSync(join(programs, 'zenity'), 0o755)
}

/** Waits for the next dialog's page and runs code in it. */
async function inDialog(code: string): Promise<void> {
  await until('the dialog stands', () => shown[0]?.evaluate('document.querySelectorAll("footer button").length === 2'))
  await shown[0]?.evaluate(`${code}; 0`)
}
const press = (label: string) =>
  `[...document.querySelectorAll('button')].find(b => b.textContent === '${label}').click()`
const type = (name: string) => `document.querySelector('input').value = ${JSON.stringify(name)}`

test('the own chooser walks folders, makes them and asks before it replaces', onLinux, async () => {
  process.env['PATH'] = programs
  // It would not tell the type.
  installDialogProgram('echo /wrong')
  mkdirSync(join(folder, 'More'))
  writeFileSync(join(folder, 'More', 'Budget.xlsx'), '')
  writeFileSync(join(folder, 'More', 'notes.txt'), '')
  const saving = dialogs.saveFile({ title: 'Save As', types, start: join(folder, 'Book1.xlsx') })
  await inDialog(`document.execCommand('insertText', false, 'Plan.csv')`)
  assert.equal(await shown[0]?.evaluate('document.querySelector("input").value'), 'Plan.csv')
  await inDialog(`${type('Gone/Budget')}; ${press('Save As')}`)
  await until('it refuses', () =>
    shown[0]?.evaluate(`document.body.textContent.includes('"Gone/Budget" was not found.')`),
  )
  await inDialog(`${type('More')}; ${press('Save As')}`)
  await until('the folder is shown', () => shown[0]?.evaluate('document.body.textContent.includes("Budget.xlsx")'))
  assert.equal(await shown[0]?.evaluate('document.body.textContent.includes("notes.txt")'), false)
  // Another type and another folder keep the name that was typed.
  await inDialog(type('Budget.csv'))
  await inDialog(`const types = document.querySelector('[aria-label="File type"]'); types.value = 0; types.onchange()`)
  await until('the name fits', () => shown[0]?.evaluate('document.querySelector("input").value === "Budget.xlsx"'))
  const asks = () => shown[0]?.evaluate('document.body.textContent.includes("already exists")')
  const leave = `dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape' }))`
  for (const back of [press('Cancel'), leave]) {
    await inDialog(press('Save As'))
    await until('it asks', asks)
    await inDialog(back)
    await until('the name is back', () =>
      shown[0]?.evaluate('document.querySelector("input")?.value === "Budget.xlsx"'),
    )
  }
  await inDialog(press('New Folder'))
  await inDialog(`${type('Budget.xlsx')}; ${press('Create')}`)
  await until('it refuses', () => shown[0]?.evaluate(`document.body.textContent.includes('That name is taken.')`))
  await inDialog(`${type('2027')}; ${press('Create')}`)
  await until('it is entered', () => shown[0]?.evaluate('document.querySelector("nav")?.textContent.includes("2027")'))
  await inDialog(press('Save As'))
  assert.equal(await saving, join(folder, 'More', '2027', 'Budget.xlsx'))

  shown.length = 0
  installDialogProgram('exit 3')
  const opening = dialogs.openFile({ title: 'Open', types, start: folder })
  await inDialog(press('Cancel'))
  assert.equal(await opening, null)
})

test('the own dialogs lie over the window that asks, and go with it', onLinux, async () => {
  process.env['PATH'] = programs
  const asking = await host.openWindow()
  shown.length = 0
  const over = (code: string) =>
    asking.view.evaluate(`(document => ${code})(document.querySelector('dialog iframe')?.contentDocument)`)
  const stands = () => over(`document?.querySelectorAll('footer button').length === 2`)
  writeFileSync(join(folder, 'Plan.csv'), '')
  const opening = dialogs.openFile({ title: 'Open', types, start: folder, parent: asking.view })
  await until('the chooser stands', stands)
  await over(`{ document.querySelector('input').value = 'Plan.csv'; document.querySelector('.main').click() }`)
  assert.equal(await opening, join(folder, 'Plan.csv'))
  assert.equal(await asking.view.evaluate(`document.querySelector('dialog')`), null)

  // Escape beside the dialog's page, as after a click there.
  const given = dialogs.openFile({ title: 'Open', types, start: folder, parent: asking.view })
  await until('the chooser stands again', stands)
  await asking.view.evaluate(
    `document.querySelector('dialog').dispatchEvent(new Event('cancel', { cancelable: true }))`,
  )
  assert.equal(await given, null)

  const leftBehind = dialogs.openFile({ title: 'Open', types, start: folder, parent: asking.view })
  await until('the chooser stands once more', stands)
  endDialogOf(asking.view)
  assert.equal(await leftBehind, null)

  const printing = { message: 'Print?', yes: 'Print', no: 'Cancel', isHarmless: true, parent: asking.view }
  const question = dialogs.confirm(printing)
  await until('it asks', stands)
  assert.equal(await over('document.activeElement.textContent'), 'Print')
  await asking.close()
  assert.equal(await question, false)
  assert.equal(shown.length, 0)
})

test('what is typed at once after F12 becomes the name of the file', onLinux, async () => {
  process.env['PATH'] = programs
  const books = startHost([], { hasWorkbooks: true })
  try {
    Object.assign(books.host.dialogs, systemDialogs(books.host.desktop))
    const book = await books.host.openWindow()
    const isReady = `typeof app === 'object' && Boolean(app.sheet && app.grid)`
    await until('the workbook shows', () => inPage(book, isReady).catch(() => false))
    const typing = `(async () => {
      const press = key => document.activeElement.dispatchEvent(
        new KeyboardEvent('keydown', { key, code: key, bubbles: true, cancelable: true }))
      app.grid.canvas.focus()
      press('F12')
      while (!document.querySelector('.cover')) await new Promise(requestAnimationFrame)
      for (const key of ['P', 'l', 'a', 'n', 'Enter']) press(key)
    })()`
    await inPage(book, typing)
    await until('it is saved', () => existsSync(join(books.folder, 'Plan.quinta')))
  } finally {
    await books.end()
  }
})

test('a dialog program gets title and path as they are, and its answer an extension', onLinux, async () => {
  process.env['PATH'] = programs
  const seen = join(folder, 'seen')
  installDialogProgram(`printf '%s\\n' "$@" > '${seen}'; echo '${folder}/chosen'`)
  const question = { ...asked, types: types.slice(0, 1) }
  assert.equal(await dialogs.saveFile(question), join(folder, 'chosen.xlsx'))
  const args = readFileSync(seen, 'utf8').split('\n')
  assert.ok(args.includes(`--title=${question.title}`) && args.includes(`--filename=${question.start}`))
  assert.ok(args.includes('--file-filter=Excel Workbook | *.[xX][lL][sS][xX] *.[xX][lL][sS][mM]'))

  writeFileSync(join(folder, 'chosen.xlsx'), '')
  const saving = dialogs.saveFile(question)
  await inDialog('')
  installDialogProgram('exit 1')
  await inDialog(press('Cancel'))
  assert.equal(await saving, null)

  assert.equal(await dialogs.openFile(question), null)

  installDialogProgram(`printf '%s\\n' "$@" > '${seen}'`)
  await dialogs.openFile({ ...question, start: folder })
  assert.ok(readFileSync(seen, 'utf8').includes(`--filename=${folder}/\n`), 'a folder is entered, not chosen')
})

test('a dialog program ends with the window that asks, and when that asks again', onLinux, async () => {
  process.env['PATH'] = programs
  const started = join(folder, 'started')
  const asking = await host.openWindow()
  const ask = async () => {
    rmSync(started, { force: true })
    const answer = dialogs.openFile({ ...asked, parent: asking.view })
    await until('the dialog is open', () => existsSync(started))
    return { answer }
  }
  installDialogProgram(`echo > '${started}'; exec /bin/sleep 600`)
  const first = await ask()
  const second = await ask()
  assert.equal(await first.answer, null)
  await asking.close()
  assert.equal(await second.answer, null)
})

test('a document becomes a PDF of its own page size, without scripts and network', async () => {
  const html = `<!doctype html><title>Sales</title><style>@page { size: 100mm 50mm; margin: 0 }</style>
    <img src="https://example.com/x.png"><script>document.title = 'script ran'</script>`
  const pdf = (await desktop.pdf(html, { width: 8.5, height: 11, landscape: true })).toString('latin1')
  assert.match(pdf, /^%PDF/)
  assert.match(pdf, /\/Title \(Sales\)/)
  const [width, height] = (/MediaBox \[0 0 (\S+) ([\d.]+)/.exec(pdf) ?? []).slice(1).map(Number)
  assert.deepEqual([Math.round(width ?? 0), Math.round(height ?? 0)], [283, 142])
})

test('text with HTML, and pictures, go over the clipboard', async () => {
  await window.view.writeClipboard({ text: 'a\t1', html: '<table><tr><td>a</td><td>1</td></tr></table>' })
  const copied = await window.view.readClipboard()
  assert.equal(copied.text, 'a\t1')
  assert.match(copied.html, /<td.*>a<\/td><td.*>1<\/td>/)
  assert.equal(copied.png, '')
  await window.view.writeClipboard({ text: 'a\t1', own: 'mark data' })
  assert.deepEqual(await window.view.readClipboard(), { text: 'a\t1', html: '', png: '', own: 'mark data' })
  assert.equal(await window.view.clipboardHolds('mark'), true)
  await window.view.writeClipboard({ png: await window.view.picture() })
  assert.match((await window.view.readClipboard()).png, /^iVBOR/)
})
