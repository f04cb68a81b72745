import assert from 'node:assert/strict'
import { existsSync, readFileSync, symlinkSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { dirname, join } from 'node:path'
import { DatabaseSync } from 'node:sqlite'
import { after, beforeEach, test } from 'node:test'
import { clipboard } from '../host/clipboard.ts'
import { voice } from '../host/voice/index.ts'
import type { Question } from '../toolkit/index.ts'
import { fakePrograms } from './fake-programs.ts'
import { inPage, startHost, until } from './host-fixture.ts'

const onLinux = { skip: process.platform !== 'linux' }

// What only Windows offers is done by a program that the test replaces.
const { host, folder, answers, end } = startHost([host => voice(host, 'win32'), host => clipboard(host, 'win32')])
const { resources } = host.folders
symlinkSync(join(import.meta.dirname, '../src/ui/data'), resources)
const window = await host.openWindow()
const other = await host.openWindow()
await other.rename('Budget', null)

const SPEECH = [
  `printf '{"type":"ready","culture":"de-AT","name":"Deutsch"}\\nnoise\\n'`,
  // "für" in two pieces, cut within its second letter.
  `printf '{"type":"text","text":"f\\303'; sleep 0.1; printf '\\274r","confidence":0.9}\\r\\n'`,
]
/** A picture of one pixel. */
const DOT = 'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg=='
const WINDOWS = [
  ['77', 'Über', DOT],
  ['78', 'Budget', DOT],
  ['79', 'Hangs', ''],
] as const
const programs = fakePrograms({
  'xdg-open': `case "$1" in *refused*) exit 3;; esac`,
  lpstat: `if [ "$1" = -d ]; then echo "Systemstandardziel: Office"; else echo Office; echo Floor2; fi`,
  lp: `if [ "$2" = Broken ]; then echo "lp: The printer is gone." >&2; exit 1; fi
    for file; do :; done; cp "$file" '${folder}/printed.pdf'`,
  'powershell.exe': `case $DICTATION_CULTURE in
    '') ${WINDOWS.map(([id, title, png]) => `printf '${id}\\t${Buffer.from(title).toString('base64')}\\t${png}\\r\\n'`).join('; ')};;
    de) echo $$ > '${folder}/listener'; ${SPEECH.join('; ')}; exec sleep 60;;
    it) echo '{"type":"error","code":"nomic"}'; exit 4;;
    *) echo one >&2; echo two >&2; exit 1;; esac`,
})
after(async () => {
  programs.end()
  await end()
})

/** Questions the user was asked, and the answer given to all of them. */
const questions: string[] = []
let agree = false
host.dialogs.confirm = async ({ message }: Question) => {
  questions.push(message)
  return agree
}
beforeEach(() => {
  questions.length = 0
  agree = false
})

const call = (member: string, ...args: unknown[]) =>
  inPage(window, `api.${member}(...${JSON.stringify(args)}).catch(failure => 'rejected: ' + failure.message)`)
const OK = { ok: true }

test('macros read and write files while their page waits', async () => {
  const steps = `[
    api.fsSync('write', 'list.txt', 'a'), api.fsSync('append', 'list.txt', 'ä'), api.fsSync('read', 'list.txt'),
    api.fsSync('dir', '*.TXT'), api.fsSync('mkdir', 'sub'), api.fsSync('chdir', 'sub'), api.fsSync('kill', 'x'),
  ]`
  const gone = { error: 'File not found', code: 53 }
  assert.deepEqual(await inPage(window, steps), [OK, OK, { text: 'aä' }, { names: ['list.txt'] }, OK, OK, gone])
  assert.deepEqual(await inPage(window, `api.fsSync('curdir')`), { path: join(folder, 'sub') })
  assert.deepEqual(await inPage(other, `api.fsSync('curdir')`), { path: folder })
})

test('cells and pictures go over the clipboard, and the last of many copies stays', async () => {
  assert.equal(await call('clipWrite', { text: 'a\t1', html: '<table><tr><td>a</td></tr></table>' }), true)
  const cells = Object(await call('clipRead'))
  assert.deepEqual([cells.text, cells.image], ['a\t1', null])
  assert.match(cells.html, /<td.*>a<\/td>/)

  const many = `Promise.all(Array.from({ length: 3000 }, (_, i) => api.clipWrite({ text: String(i) })))`
  assert.equal(Object(await inPage(window, `${many}.then(() => api.clipRead())`)).text, '2999')

  const draw = `Object.assign(document.createElement('canvas'), { width: 30, height: 20 }).toDataURL('image/jpeg')`
  assert.equal(await inPage(window, `api.clipWriteImage(${draw})`), true)
  const picture = Object(await call('clipRead'))
  assert.deepEqual([picture.text, picture.html, picture.image.slice(0, 27)], ['', '', 'data:image/png;base64,iVBOR'])
  assert.equal(await call('clipWriteImage', 'data:image/png;base64,AAAA'), false)
})

test('pictures are taken of the other windows and of the screen', onLinux, async () => {
  const [budget, mail, ...more] = Object(await call('screenSources', {}))
  assert.equal(budget.name, 'Budget')
  assert.deepEqual(mail, { id: '77', name: 'Über', dataUrl: `data:image/png;base64,${DOT}`, width: 1, height: 1 })
  assert.deepEqual(more, [])
  assert.ok(budget.width > 0 && budget.width <= 1600 && budget.height <= 1000)
  // The screen itself is not there in tests.
  window.view.screenPicture = async () => ({ png: 'AAAA', width: 30, height: 20 })
  const screen = { dataUrl: 'data:image/png;base64,AAAA', width: 30, height: 20 }
  assert.deepEqual(await call('screenSources', { kind: 'screen' }), screen)
  window.view.screenPicture = async () => ({ png: '', width: 0, height: 0 })
  assert.deepEqual(await call('screenSources', { kind: 'screen' }), { error: 'No screen to capture.' })
})

test('links open outside, and whatever runs or leads elsewhere only when its user agrees', onLinux, async () => {
  const opened = () => programs.calls('xdg-open').map(([target]) => target)
  const put = (name: string, mode = 0o644) => {
    writeFileSync(join(folder, name), '#!/bin/sh', { mode })
    return join(folder, name)
  }
  const [plan, script, marked] = [put('plan; touch x.pdf'), put('run.SH'), put('tool', 0o755)]
  symlinkSync(script, join(folder, 'innocent.pdf'))

  assert.equal(await call('openExternal', 'HTTPS://example.com/a "b"'), true)
  assert.equal(await call('openExternal', 'mailto:a@example.com?subject=a "b'), true)
  assert.equal(await call('openExternal', plan), true)
  for (const nothing of [join(folder, 'missing.pdf'), 'javascript:alert(1)']) {
    assert.match(String(await call('openExternal', nothing)), /^rejected: .*The file is not there any more\./)
  }
  assert.deepEqual(await call('openLinked', plan), OK)
  assert.deepEqual(await call('openLinked', join(folder, 'missing.exe')), { error: 'The file is not there any more.' })
  assert.equal(await call('showItem', plan), true)
  await until('the folder is shown', () => opened().length === 5)
  const addresses = ['https://example.com/a%20%22b%22', 'mailto:a@example.com?subject=a%20%22b']
  assert.deepEqual(opened(), [...addresses, plan, plan, folder])
  // Other programs write the blanks of a name as signs, and name a place behind it.
  const address = `${plan.replaceAll(' ', '%20')}#Sheet1!A1`
  for (const target of [address, `file://${address}`]) assert.equal(await call('openExternal', target), true)
  await until('both files are shown', () => opened().length === 7)
  assert.deepEqual(opened().slice(5), [plan, plan])
  assert.equal(questions.length, 0)

  for (const path of [script, marked, join(folder, 'innocent.pdf'), '\\\\server\\share\\a.pdf', '//server/a.pdf']) {
    assert.equal(await call('openExternal', path), true)
    assert.deepEqual(await call('openLinked', path), OK)
    const asked = questions.splice(0).map(question => question.includes(path))
    assert.deepEqual(asked, [true, true], path)
  }
  assert.equal(opened().length, 7)
  agree = true
  await call('openExternal', script)
  assert.equal(opened().at(-1), script)
  assert.match(String(await call('openExternal', 'https://refused.example')), /^rejected: /)
})

test('files kept in a workbook open as copies', onLinux, async () => {
  const base64 = Buffer.from('hello').toString('base64')
  assert.deepEqual(await call('openEmbedded', { name: 'plan:a?.pdf', base64 }), OK)
  const copy = programs.calls('xdg-open').at(-1)?.[0] ?? ''
  assert.match(copy, /quintabel-embedded-\w+\/plan_a_\.pdf$/)
  assert.equal(readFileSync(copy, 'utf8'), 'hello')
  assert.ok('error' in Object(await call('openEmbedded', { name: 'refused', base64 })))

  // What a password protects goes with its window.
  const third = await host.openWindow()
  await inPage(third, `api.openEmbedded({ name: 'secret.txt', base64: '${base64}', secret: true })`)
  const secret = programs.calls('xdg-open').at(-1)?.[0] ?? ''
  assert.ok(existsSync(secret))
  await third.close()
  await until('the copy is gone', () => !existsSync(dirname(secret)))
  assert.ok(existsSync(copy))

  const before = programs.calls('xdg-open').length
  assert.deepEqual(await call('openEmbedded', { name: 'setup.exe', base64 }), OK)
  assert.deepEqual([questions.length, programs.calls('xdg-open').length], [1, before])
})

test('documents become PDF files', async () => {
  const html = `<style>@page { size: 297mm 210mm; margin: 0 }</style>Sales<img src="data:,${'x'.repeat(3_000_000)}">`
  const path = join(folder, 'sales.pdf')
  assert.deepEqual(await call('printPdf', { html, path, pageSize: 'Letter' }), OK)
  const [, width, height] = /MediaBox \[0 0 ([\d.]+) ([\d.]+)/.exec(readFileSync(path, 'latin1')) ?? []
  assert.deepEqual([Math.round(Number(width)), Math.round(Number(height))], [842, 595])
  assert.match(readFileSync(path, 'latin1'), /\/Creator\(Quintabel\)/)
  const lost = await call('printPdf', { html: 'x', path: join(folder, 'none', 'a.pdf') })
  assert.deepEqual(lost, { error: 'The file or its folder could not be found.' })
})

test('printing asks first and hands the wishes to the printer', onLinux, async () => {
  const printers = ['Office', 'Floor2'].map(name => ({ name, displayName: name, isDefault: name === 'Office' }))
  assert.deepEqual(await call('printers'), printers)
  const wanted = { copies: 2, duplex: 'longEdge', collate: false, deviceName: 'Floor2' }
  const request = { html: 'Sales', name: 'Plan.xlsx', pageSize: 'A3', ...wanted }
  assert.deepEqual(await call('print', request), { ok: false, reason: 'Printing was cancelled.' })
  assert.deepEqual(questions, ['Print 2 copies of this document on "Floor2"?'])
  assert.deepEqual(programs.calls('lp'), [])

  agree = true
  assert.deepEqual(await call('print', request), OK)
  const wishes =
    '-d Floor2 -t Plan.xlsx -n 2 -o media=iso_a3_297x420mm -o collate=false -o sides=two-sided-long-edge --'
  assert.equal(programs.calls('lp')[0]?.slice(0, -1).join(' '), wishes)
  assert.match(readFileSync(join(folder, 'printed.pdf'), 'latin1'), /^%PDF/)
  assert.ok(!existsSync(programs.calls('lp')[0]?.at(-1) ?? ''))
  const broken = await call('print', { html: 'Sales', deviceName: 'Broken' })
  assert.deepEqual(broken, { ok: false, reason: 'The printer is gone.' })
})

test('words are looked up without holding up the windows', async () => {
  const [own, all] = [process.threadCpuUsage(), process.cpuUsage()]
  assert.equal(Object(await call('thesaurus', 'Jobs')).senses[0].syn[0], 'occupation')
  // Reading the thesaurus is most of the work, and none of it is done where windows are answered.
  assert.ok(process.threadCpuUsage(own).user < process.cpuUsage(all).user / 3)
  assert.deepEqual(await call('thesaurus', 'xyzzy'), { senses: [] })
  assert.match(String(await call('words')), /\nspreadsheet\n/)
})

function runs(id: number): boolean {
  try {
    return process.kill(id, 0)
  } catch {
    return false
  }
}

test('dictation reaches the page that listens, and no other', onLinux, async () => {
  const listen = 'heard = []; quintabel.onDictate(event => heard.push(event)); 0'
  for (const each of [window, other]) await each.view.evaluate(listen)
  const heard = async () => Object(await inPage(window, 'heard'))

  assert.deepEqual(await call('dictateStart', { culture: 'de' }), OK)
  await until('the phrase is there', async () => (await heard()).length === 2)
  assert.deepEqual(await heard(), [
    { type: 'ready', culture: 'de-AT', name: 'Deutsch' },
    { type: 'text', text: 'für', confidence: 0.9 },
  ])
  assert.equal(await call('dictateStop'), true)

  await call('dictateStart', { culture: 'it' })
  await until('it ends', async () => (await heard()).length === 4)
  await call('dictateStart', { culture: `en'; Remove-Item` })
  await until('it fails', async () => (await heard()).length === 6)
  assert.deepEqual((await heard()).slice(2), [
    { type: 'error', code: 'nomic' },
    { type: 'end' },
    { type: 'error', code: 'failed', message: 'one two' },
    { type: 'end' },
  ])
  assert.deepEqual(await inPage(other, 'heard'), [])

  const third = await host.openWindow()
  const listener = () => Number(readFileSync(join(folder, 'listener'), 'utf8'))
  const earlier = listener()
  await inPage(third, 'api.dictateStart({ culture: "de" })')
  await until('it listens', () => listener() !== earlier && runs(listener()))
  await third.close()
  await until('nobody listens', () => !runs(earlier) && !runs(listener()))
})

test('Get Data reads files, addresses and databases', async () => {
  const path = join(folder, 'shop.db')
  const database = new DatabaseSync(path)
  database.exec('CREATE TABLE sales (a); INSERT INTO sales VALUES (1), (2)')
  database.close()
  assert.deepEqual(await call('dataSqliteTables', path), { tables: [{ name: 'sales', view: false }] })
  const two = { columns: ['a'], rows: [[1]], cut: true }
  assert.deepEqual(await call('dataSqlite', { path, sql: 'SELECT * FROM sales', limit: 1 }), two)

  answers.push(path)
  assert.equal(await call('dataPick'), path)
  assert.equal(await call('dataPick', { title: 'From CSV' }), null)
  const bytes = readFileSync(path)
  const read = Object(await call('dataRead', path))
  assert.deepEqual([read.base64, read.size], [bytes.toString('base64'), bytes.length])
  const missing = "Quintabel couldn't find the file. It may have been moved, renamed or deleted."
  assert.deepEqual(await call('dataRead', join(folder, 'none')), { error: missing })

  const server = createServer((_, response) => response.end('a,b')).listen(0, '127.0.0.1')
  await new Promise(resolve => server.once('listening', resolve))
  const { port } = server.address() as AddressInfo
  assert.equal(Object(await call('dataFetch', `http://127.0.0.1:${port}/a.csv`)).base64, 'YSxi')
  server.closeAllConnections()
  server.close()
})

test('language models answer, or say what is missing', async () => {
  const models = Object(await call('aiModels'))
  assert.ok(Array.isArray(models.models) || typeof models.error === 'string')
  assert.deepEqual(await call('aiAsk', { model: '', prompt: 'hello' }), { error: 'bad request' })
})
