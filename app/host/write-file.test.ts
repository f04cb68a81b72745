import assert from 'node:assert/strict'
import { spawn, spawnSync } from 'node:child_process'
import { lstatSync, mkdtempSync, readdirSync, readFileSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { after, test } from 'node:test'
import { setTimeout as wait } from 'node:timers/promises'
import { writeWhole } from './write-file.ts'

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
  const saving = 'for (let i = 0; ; i++) await writeWhole(path, "abcdefgh"[i % 8].repeat(4_000_000))'
  for (const moment of [150, 223, 297]) {
    const child = spawn(process.execPath, program(saving))
    await wait(moment)
    child.kill('SIGKILL')
    await new Promise(resolve => child.once('close', resolve))
    const text = readFileSync(path, 'utf8')
    assert.equal(text, text.charAt(0).repeat(4_000_000))
  }
})

test('a disk that fills up leaves the old file and no rest', { skip: process.platform === 'win32' }, () => {
  for (const name of readdirSync(folder)) rmSync(join(folder, name))
  writeFileSync(path, 'old')
  const saving =
    'await writeWhole(path, "new".repeat(1_000_000)).then(() => console.log("saved"), () => console.log("failed"))'
  const limited = ['-c', 'trap "" XFSZ; ulimit -f 100; exec "$0" "$@"', process.execPath, ...program(saving)]
  assert.equal(spawnSync('sh', limited, { encoding: 'utf8' }).stdout, 'failed\n')
  assert.equal(readFileSync(path, 'utf8'), 'old')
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
