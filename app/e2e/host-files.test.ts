import assert from 'node:assert/strict'
import { execFileSync, spawnSync } from 'node:child_process'
import { mkdirSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { after, test } from 'node:test'
import { gunzipSync, gzipSync } from 'node:zlib'
import { inPage, startHost } from './host-fixture.ts'

const { host, folder, data, asked, answers, end } = startHost()
after(end)
const window = await host.openWindow()
const call = (member: string, ...args: unknown[]) =>
  inPage(
    window,
    `api.${member}(...${JSON.stringify(args)}).then(
      answer => { if (answer?.bytes) delete answer.bytes; return answer },
      failure => 'rejected: ' + failure.message)`,
  )

test('files are read as what their extension says', async () => {
  const base64 = (bytes: string | Buffer) => Buffer.from(bytes).toString('base64')
  const compound = Buffer.from([0xd0, 0xcf, 0x11, 0xe0, 1])
  const refused = 'This file is not a valid Excel workbook, or it is password-protected.'
  const cases: [string, string | Buffer, object][] = [
    ['Book.XLSX', 'PK..', { kind: 'xlsx', base64: base64('PK..') }],
    ['sent.xlsx', '\r\nPK..', { kind: 'xlsx', base64: base64('\r\nPK..') }],
    ['secret.xlsx', compound, { kind: 'xlsx', base64: base64(compound) }],
    ['fake.xlsm', 'hello', { error: refused }],
    ['old.xls', 'hello', { kind: 'xls', base64: base64('hello') }],
    ['packed.quinta', gzipSync('{"é":1}'), { kind: 'quinta', text: '{"é":1}' }],
    ['plain.quinta', '{"é":1}', { kind: 'quinta', text: '{"é":1}' }],
    ['Copy', gzipSync('{"é":1}'), { kind: 'quinta', text: '{"é":1}' }],
    // What is left of damaged ones is the page's matter: it gets the bytes.
    ['cut.quinta', gzipSync('{"é":1}').subarray(0, 15), { kind: 'quinta', text: '' }],
    ['broken.quinta', Buffer.from('1f8b0800ffff', 'hex'), { kind: 'quinta', text: '' }],
    ['marked.csv', '\uFEFFä;b', { kind: 'csv', text: 'ä;b', encoding: 'utf-8-bom' }],
    ['wide.csv', Buffer.from('\uFEFFä;b', 'utf16le'), { kind: 'csv', text: 'ä;b', encoding: 'utf-16le' }],
    [
      'western.csv',
      Buffer.from('Müller;5 €'.replace('€', '\x80'), 'latin1'),
      { kind: 'csv', text: 'Müller;5 €', encoding: 'windows-1252' },
    ],
    ['list.tsv', 'a\tb', { kind: 'txt', text: 'a\tb' }],
  ]
  for (const [name, bytes, expected] of cases) {
    const path = join(folder, name)
    writeFileSync(path, bytes)
    const state = 'error' in expected ? {} : { mtime: statSync(path).mtimeMs }
    assert.deepEqual(await call('readFile', path), { path, ...state, ...expected }, name)
  }
  const none = 'There is no ordinary file of that name.'
  assert.deepEqual(await call('readFile', folder), { path: folder, error: none })
  if (process.platform !== 'win32') {
    // Nothing ever writes into it, so reading it waits for good.
    const pipe = join(folder, 'pipe.csv')
    execFileSync('mkfifo', [pipe])
    assert.deepEqual(await call('readFile', pipe), { path: pipe, error: none })
    assert.deepEqual(await inPage(window, `api.fsSync('read', 'pipe.csv')`), { error: 'Bad file mode', code: 54 })
    rmSync(pipe)
  }
  const old = join(folder, 'old.xls')
  const { size, mtimeMs, birthtimeMs } = statSync(old)
  assert.deepEqual(await call('stat', old), { size, mtime: mtimeMs, ctime: birthtimeMs })
  const gone = join(folder, 'gone.xlsx')
  assert.deepEqual([await call('exists', old), await call('exists', gone)], [true, false])
  assert.equal(await call('stat', gone), null)
  assert.deepEqual(await call('readFile', gone), { path: gone, error: 'The file or its folder could not be found.' })
})

test('saving replaces the file whole, and a failure leaves the old one', async () => {
  const path = join(folder, 'Sales.quinta')
  const written = await call('writeFile', { path, text: '{"a":1}', gzip: true })
  assert.deepEqual(written, { ok: true, size: statSync(path).size, mtime: statSync(path).mtimeMs })
  assert.equal(gunzipSync(readFileSync(path)).toString(), '{"a":1}')
  await call('writeFile', { path: join(folder, 'x.csv'), text: 'ä', bom: true })
  assert.equal(readFileSync(join(folder, 'x.csv'), 'hex'), 'efbbbfc3a4')

  await call('writeFile', { path: join(folder, 'empty.txt'), text: '' })
  assert.equal(statSync(join(folder, 'empty.txt')).size, 0)

  const lost = await call('writeFile', { path: join(folder, 'no such folder', 'a.csv'), text: 'x' })
  assert.deepEqual(lost, { error: 'The file or its folder could not be found.' })
  mkdirSync(join(folder, 'folder.csv'))
  assert.match(JSON.stringify(await call('writeFile', { path: join(folder, 'folder.csv'), text: 'x' })), /error/)

  // Two windows that save to one path at once: the last one wins, whole.
  const texts = ['a', 'b', 'c'].map(letter => letter.repeat(300_000))
  await inPage(
    window,
    `Promise.all(${JSON.stringify(texts)}.map(text => api.writeFile({ path: ${JSON.stringify(path)}, text })))`,
  )
  assert.ok(texts.includes(readFileSync(path, 'utf8')))
  assert.deepEqual(
    readdirSync(folder).filter(name => name.includes('.tmp-')),
    [],
  )
})

test('dialogs offer the fitting file type first and give null when cancelled', async () => {
  const chosen = join(folder, 'list.tsv')
  answers.push(chosen)
  assert.deepEqual(await call('openDialog'), {
    path: chosen,
    mtime: statSync(chosen).mtimeMs,
    kind: 'txt',
    text: 'a\tb',
  })
  assert.equal(await call('openDialog', { title: 'Choose' }), null)
  assert.equal(await call('saveDialog', { defaultPath: 'Book1.xlsx' }), null)
  assert.equal(await call('saveDialog', { defaultPath: 'Book1.quinta' }), null)
  const [open, choose, xlsx, quinta] = asked.splice(0)
  assert.deepEqual([open?.title, open?.types[0]?.name, choose?.title], ['Open', 'All Spreadsheets', 'Choose'])
  assert.deepEqual(
    xlsx?.types.slice(0, 2).map(type => type.name),
    ['Excel Workbook', 'Quintabel Workbook'],
  )
  assert.equal(xlsx?.start, join(folder, 'Book1.xlsx'))
  assert.equal(quinta?.types[0]?.name, 'Quintabel Workbook')

  const picture = join(folder, 'a.tiff')
  writeFileSync(picture, 'II')
  answers.push(picture)
  assert.deepEqual(await call('openImage'), { path: picture, name: 'a.tiff', dataUrl: 'data:image/png;base64,SUk=' })
  const large = join(folder, 'large.bin')
  writeFileSync(large, Buffer.alloc(31_457_281))
  answers.push(large)
  const tooLarge = 'That file is larger than 30 MB, too big to put in a workbook.'
  assert.deepEqual(await call('pickAnyFile'), { error: tooLarge })
  rmSync(large)
})

test('settings last, and damaged ones are kept aside before they are replaced', async () => {
  mkdirSync(data, { recursive: true })
  writeFileSync(join(data, 'settings.json'), '{"recent": ["/a.quinta"')
  assert.deepEqual(await call('getSettings'), {})
  assert.equal(await call('setSettings', { theme: 'dark' }), true)
  assert.deepEqual(await call('getSettings'), { theme: 'dark' })
  assert.equal(readFileSync(join(data, 'settings.json'), 'utf8'), '{\n  "theme": "dark"\n}')
  const aside = readdirSync(data).find(name => name.startsWith('settings-damaged'))
  assert.equal(readFileSync(join(data, aside ?? ''), 'utf8'), '{"recent": ["/a.quinta"')
})

test('recovery copies are kept, listed newest first and never outside their folder', async () => {
  const copies = join(data, 'AutoRecover')
  assert.equal(await call('recoverSave', { id: 'r1', name: 'Book1', text: 'one' }), true)
  assert.equal(await call('recoverSave', { id: 'r2', name: 'Book2', text: 'two' }), true)
  writeFileSync(join(copies, 'r3.quinta'), 'not packed')
  writeFileSync(join(copies, 'r1.quinta.bak'), gzipSync('{}'))
  const old = { name: 'Old', saved: 5, text: 'old' }
  writeFileSync(join(copies, 'r0.quinta'), gzipSync(JSON.stringify(old)))
  const halves = [spawnSync(process.execPath, ['-v']).pid, process.pid].map(id => `r9.quinta.tmp-${id}`)
  for (const half of halves) writeFileSync(join(copies, half), 'half')
  const names = async () => Object(await call('recoverList')).map((entry: { name: string }) => entry.name)
  assert.deepEqual(await names(), ['Book2', 'Book1', 'Old'])
  // The first one is not written to its end.
  assert.deepEqual(
    readdirSync(copies).filter(name => name.includes('.tmp-')),
    halves.slice(1),
  )
  assert.deepEqual(await call('recoverLoad', 'r0'), old)
  assert.equal(await call('recoverLoad', 'r3'), null)

  writeFileSync(join(data, 'mine.quinta'), gzipSync(JSON.stringify(old)))
  assert.equal(await call('recoverSave', { id: '../mine', name: '', text: '' }), false)
  assert.equal(await call('recoverLoad', '../mine'), null)
  assert.equal(await call('recoverDelete', '../mine'), true)
  assert.ok(readdirSync(data).includes('mine.quinta'))

  assert.equal(await call('recoverDelete', 'r2'), true)
  assert.equal(await call('recoverDelete', 'r2'), true)
  // Deleted while it is still being written.
  const text = 'long '.repeat(200_000)
  await inPage(
    window,
    `Promise.all([api.recoverSave({ id: 'r4', name: '', text: '${text}' }), api.recoverDelete('r4')])`,
  )
  assert.deepEqual(await names(), ['Book1', 'Old'])
})
