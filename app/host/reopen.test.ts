import assert from 'node:assert/strict'
import { existsSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { after, test } from 'node:test'
import { reopenAfterUpdate } from './reopen.ts'
import type { Host } from './requests.ts'

const data = mkdtempSync(join(tmpdir(), 'quintabel-reopen-'))
after(() => rmSync(data, { recursive: true, force: true }))
const list = join(data, 'reopen-after-update.json')
const there = join(data, 'there.quinta')
writeFileSync(there, '')
const gone = join(data, 'gone.quinta')
const MINUTE = 60_000

test('workbooks open again after an update restart, once and within the hour', async () => {
  const open = [
    { path: there, recover: null, name: 'there' },
    { path: gone, recover: null, name: 'gone' },
    { path: gone, recover: 'r1', name: 'kept' },
    { path: null, recover: 'r2', name: 'Book2' },
  ]
  const all = [there, `restore:r1|${gone}|kept`, 'restore:r2||Book2']
  const cases: [string, string, string[]][] = [
    ['59 minutes old', JSON.stringify({ at: Date.now() - 59 * MINUTE, open }), all],
    ['61 minutes old', JSON.stringify({ at: Date.now() - 61 * MINUTE, open }), []],
    ['without a time', JSON.stringify({ open }), []],
    ['nothing left', JSON.stringify({ at: Date.now(), open: [open[1]] }), []],
    ['no list', 'null', []],
  ]
  for (const [name, text, expected] of cases) {
    writeFileSync(list, text)
    const windows: unknown[] = []
    const host = { folders: { data }, windows, openWindow: async (target: string) => windows.push(target) }
    assert.equal(await reopenAfterUpdate(host as unknown as Host), expected.length > 0, name)
    assert.deepEqual(windows, expected, name)
    assert.equal(existsSync(list), false, name)
  }
})
