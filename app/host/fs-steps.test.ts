import assert from 'node:assert/strict'
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  truncateSync,
  writeFileSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, test } from 'node:test'
import type { FileSteps } from '../bridge.ts'
import { fileSteps, type Steps, takeStep } from './fs-steps.ts'

let documents = ''
let steps: Steps

beforeEach(() => {
  documents = mkdtempSync(join(tmpdir(), 'quintabel-steps-'))
  steps = fileSteps(documents)
})
afterEach(() => rmSync(documents, { recursive: true }))

const take = <K extends keyof FileSteps>(step: K, ...args: Parameters<FileSteps[K]>) => takeStep(steps, step, args)
const put = (name: string, bytes: string | Uint8Array = '') => writeFileSync(join(documents, name), bytes)

const OK = { ok: true }
const MISSING = { missing: true }
const NOT_FOUND = { error: 'File not found', code: 53 }
const EXISTS = { error: 'File already exists', code: 58 }

test('macros write, extend and read files beside their workbook', async () => {
  assert.deepEqual(await take('write', 'a.txt', 'ä'), OK)
  assert.deepEqual(await take('append', 'a.txt', '\r\nb'), OK)
  assert.deepEqual(await take('read', 'a.txt'), { text: 'ä\r\nb' })
  assert.deepEqual(await take('readbin', 'a.txt'), { b64: Buffer.from('ä\r\nb').toString('base64') })
  assert.deepEqual(await take('writebin', 'a.txt', 'AAEC'), OK)
  assert.deepEqual([...readFileSync(join(documents, 'a.txt'))], [0, 1, 2])
  assert.deepEqual(await take('filecopy', 'a.txt', 'b.txt'), OK)
  const about = await take('stat', 'b.txt')
  assert.ok('size' in about && about.size === 3 && !about.dir && Math.abs(about.mtime - Date.now()) < 60_000)
  for (const step of ['read', 'readbin', 'stat'] as const) assert.deepEqual(await take(step, 'none.txt'), MISSING)
})

test('backslashes stand between folders on every computer', async () => {
  assert.deepEqual(await take('mkdir', `${documents}\\sub`), OK)
  assert.deepEqual(await take('write', 'sub\\a.txt', 'a'), OK)
  assert.equal(readFileSync(join(documents, 'sub', 'a.txt'), 'utf8'), 'a')
  assert.deepEqual(await take('dir', `${documents}\\sub\\*.txt`), { names: ['a.txt'] })
})

test('text is read in the encoding it was written in', async () => {
  const cases: [string, number[], string][] = [
    ['UTF-8', [0xc3, 0xa4], 'ä'],
    ['marked UTF-8', [0xef, 0xbb, 0xbf, 0xc3, 0xa4, 0], 'ä\0'],
    ['Western code page', [0x4d, 0xfc, 0x80], 'Mü€'],
    ['bytes, as a zero tells', [0x80, 0, 0xff], '\x80\0ÿ'],
  ]
  for (const [name, bytes, text] of cases) {
    put('x', Uint8Array.from(bytes))
    assert.deepEqual(await take('read', 'x'), { text }, name)
  }
})

test('files of more than 64 MB are refused', async () => {
  put('large')
  truncateSync(join(documents, 'large'), 67_108_865)
  assert.deepEqual(await take('read', 'large'), { error: 'That file is too big to read in a macro.', code: 75 })
  assert.deepEqual(await take('readbin', 'large'), { error: 'That file is too big to open in a macro.', code: 75 })
  truncateSync(join(documents, 'large'), 67_108_864)
  const read = await take('read', 'large')
  assert.ok('text' in read && read.text.length === 67_108_864)
})

test('listing and deleting by mask take files only', async () => {
  for (const name of ['a.txt', 'B.TXT', 'ab.txt', 'c.csv', 'c+d.csv']) put(name)
  for (const name of ['x.txt', 'sub']) mkdirSync(join(documents, name))
  writeFileSync(join(documents, 'sub', 'in.txt'), '')
  const list = async (pattern: string, attributes?: number) => {
    const answer = await take('dir', pattern, attributes)
    return 'names' in answer ? answer.names.sort() : answer
  }
  const cases: [string, number, string[]][] = [
    ['*.TXT', 0, ['B.TXT', 'a.txt', 'ab.txt']],
    ['*.TXT', 16, ['B.TXT', 'a.txt', 'ab.txt', 'x.txt']],
    ['?.txt', 0, ['B.TXT', 'a.txt']],
    ['A*b*.t?t', 0, ['ab.txt']],
    ['c+d.csv', 0, ['c+d.csv']],
    ['C.CSV', 0, ['c.csv']],
    ['sub', 0, ['in.txt']],
    ['sub/*', 0, ['in.txt']],
    ['none/*', 0, []],
    ['*', 16, ['B.TXT', 'a.txt', 'ab.txt', 'c+d.csv', 'c.csv', 'sub', 'x.txt']],
    ['x.txt', 16, ['x.txt']],
    ['x.txt/', 16, ['.', '..']],
    ['none', 16, []],
  ]
  for (const [pattern, attributes, names] of cases) assert.deepEqual(await list(pattern, attributes), names, pattern)

  assert.deepEqual(await take('kill', '*.txt'), OK)
  assert.deepEqual(readdirSync(documents).sort(), ['c+d.csv', 'c.csv', 'sub', 'x.txt'])
  assert.deepEqual(await take('kill', '*.tmp'), NOT_FOUND)
  assert.deepEqual(await take('kill', 'none'), NOT_FOUND)
  assert.ok('error' in (await take('kill', 'sub')) && existsSync(join(documents, 'sub')))
})

test('a mask with many stars is matched without trying all ways, which would take years', async () => {
  put('a'.repeat(200))
  assert.deepEqual(await take('dir', `${'*a'.repeat(60)}*b`), { names: [] })
})

test('folders: each window has its own, and failures leave things as they are', async () => {
  const other = fileSteps(documents)
  assert.deepEqual(await take('mkdir', 'sub'), OK)
  assert.deepEqual(await take('mkdir', 'sub'), EXISTS)
  assert.deepEqual(await take('mkdir', 'no/sub'), NOT_FOUND)
  assert.deepEqual(await take('chdir', 'sub'), OK)
  assert.deepEqual(await take('chdir', 'sub'), { error: 'Path not found', code: 76 })
  assert.deepEqual(await take('curdir'), { path: join(documents, 'sub') })
  assert.deepEqual(await takeStep(other, 'curdir', []), { path: documents })
  await take('write', 'one', '1')
  await take('write', 'two', '2')
  assert.deepEqual(await take('name', 'one', 'two'), EXISTS)
  assert.deepEqual(await take('name', 'one', 'three'), OK)
  assert.deepEqual(readdirSync(join(documents, 'sub')).sort(), ['three', 'two'])
  assert.deepEqual(await take('setdir', join(documents, 'none')), OK)
  assert.deepEqual(await take('curdir'), { path: documents })
  assert.match(JSON.stringify(await take('rmdir', 'sub')), /"code":75/)
  assert.deepEqual(await take('kill', 'sub/*'), OK)
  assert.deepEqual(await take('rmdir', 'sub'), OK)
})

test('an empty name and an unknown step are refused', async () => {
  const names = [
    'read',
    'readbin',
    'write',
    'writebin',
    'append',
    'stat',
    'dir',
    'kill',
    'mkdir',
    'rmdir',
    'chdir',
  ] as const
  for (const step of names) assert.deepEqual(await take(step, ''), { error: 'Bad file name or number', code: 52 }, step)
  const unknown = JSON.parse('"constructor"')
  assert.deepEqual(await takeStep(steps, unknown, []), { error: 'Unknown file step: constructor' })
})
