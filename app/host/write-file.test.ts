import assert from 'node:assert/strict'
import { spawn, spawnSync } from 'node:child_process'
import { once } from 'node:events'
import {
  chmodSync,
  chownSync,
  lstatSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  symlinkSync,
  utimesSync,
  writeFileSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { after, test } from 'node:test'
import { setTimeout as wait } from 'node:timers/promises'
import { ChangedFile, reasonOf, temporaryFor, writeWhole } from './write-file.ts'

const folder = mkdtempSync(join(tmpdir(), 'quintabel-write-'))
after(() => rmSync(folder, { recursive: true, force: true }))
const path = join(folder, 'Budget.quinta')

/** A program that does something with `writeWhole` and the path. */
const program = (code: string): string[] => [
  '--input-type=module',
  '--eval',
  `import { writeWhole } from ${JSON.stringify(new URL('write-file.ts', import.meta.url).href)}
  const path = ${JSON.stringify(path)}
  ${code}`,
]

test('a program killed while it saves leaves the last whole file', async () => {
  writeFileSync(path, 'a'.repeat(4_000_000))
  const saving =
    'for (let i = 0; ; i++) { await writeWhole(path, "abcdefgh"[i % 8].repeat(4_000_000)); console.log("saved") }'
  for (const moment of [1, 8, 15]) {
    const child = spawn(process.execPath, program(saving))
    await once(child.stdout, 'data')
    await wait(moment)
    child.kill('SIGKILL')
    await new Promise(resolve => child.once('close', resolve))
    const text = readFileSync(path, 'utf8')
    assert.equal(text, text.charAt(0).repeat(4_000_000))
  }
  for (const name of readdirSync(folder)) rmSync(join(folder, name))
})

test('a disk that fills up leaves the old file and no rest', { skip: process.platform === 'win32' }, () => {
  writeFileSync(path, 'old')
  const saving =
    'await writeWhole(path, "new".repeat(1_000_000)).then(() => console.log("saved"), () => console.log("failed"))'
  const limited = ['-c', 'trap "" XFSZ; ulimit -f 100; exec "$0" "$@"', process.execPath, ...program(saving)]
  assert.equal(spawnSync('sh', limited, { encoding: 'utf8' }).stdout, 'failed\n')
  assert.equal(readFileSync(path, 'utf8'), 'old')
  assert.deepEqual(readdirSync(folder), ['Budget.quinta'])
})

test('a file that another program reads is replaced as soon as that ends', {
  skip: process.platform !== 'win32',
}, async () => {
  writeFileSync(path, 'old')
  const reading = `"${process.execPath}" -e "console.log(1); setTimeout(() => {}, 4500)" <"${path}"`
  const reader = spawn('cmd', ['/d', '/s', '/c', `"${reading}"`], { windowsVerbatimArguments: true })
  await once(reader.stdout, 'data')
  assert.equal(await writeWhole(path, 'new').catch(reasonOf), 'The file is open in another program.')
  assert.equal(readFileSync(path, 'utf8'), 'old')
  await writeWhole(path, 'new')
  assert.equal(readFileSync(path, 'utf8'), 'new')
})

test('a name that Windows would take for a part of another file is refused', {
  skip: process.platform !== 'win32',
}, async () => {
  const before = readdirSync(folder)
  await assert.rejects(writeWhole(join(folder, 'Plan: Q1.quinta'), 'new'), /^Error: Windows allows none of these/)
  assert.deepEqual(readdirSync(folder), before)
})

test('a file that was changed since it was seen is left as it is', async () => {
  const { mtimeMs } = await writeWhole(path, 'seen')
  await writeWhole(path, 'mine', mtimeMs)
  utimesSync(path, 1, 1)
  await assert.rejects(writeWhole(path, 'late', mtimeMs), ChangedFile)
  assert.equal(readFileSync(path, 'utf8'), 'mine')
  assert.deepEqual(readdirSync(folder), ['Budget.quinta'])
})

test('a link to a file stays a link, and is the same file', { skip: process.platform === 'win32' }, async () => {
  const link = join(folder, 'link.quinta')
  symlinkSync(path, link)
  await writeWhole(link, 'through the link')
  assert.ok(lstatSync(link).isSymbolicLink())
  assert.equal(readFileSync(path, 'utf8'), 'through the link')
  const texts = [path, link, path].map((name, i) => ({ name, text: String(i).repeat(3_000_000 - i) }))
  await Promise.all(texts.map(({ name, text }) => writeWhole(name, text)))
  assert.ok(texts.some(({ text }) => text === readFileSync(path, 'utf8')))
})

test('a saved file keeps its rights and its group', { skip: process.platform === 'win32' }, async () => {
  writeFileSync(path, 'old')
  chmodSync(path, 0o664)
  if (process.getuid?.() === 0) chownSync(path, 12, 34)
  const { mode, uid, gid } = statSync(path)
  await writeWhole(path, 'new')
  const now = statSync(path)
  assert.deepEqual([now.mode, now.uid, now.gid], [mode, uid, gid])
})

test('a link in the place of the temporary file leads nowhere', { skip: process.platform === 'win32' }, async () => {
  const other = join(folder, 'other')
  writeFileSync(other, 'untouched')
  symlinkSync(other, temporaryFor(path))
  await writeWhole(path, 'new')
  assert.deepEqual([readFileSync(other, 'utf8'), readFileSync(path, 'utf8')], ['untouched', 'new'])
})

test('long names can be saved under, two at a time', async () => {
  const names = ['表', '計'].map(last => join(folder, `${'予算'.repeat(40).slice(1)}${last}.csv`))
  await Promise.all(names.map(name => writeWhole(name, name)))
  for (const name of names) assert.equal(readFileSync(name, 'utf8'), name)
})
