import assert from 'node:assert/strict'
import { once } from 'node:events'
import { existsSync, mkdirSync, mkdtempSync, rmSync, statSync, symlinkSync, writeFileSync } from 'node:fs'
import { connect } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { after, test } from 'node:test'
import { setTimeout as wait } from 'node:timers/promises'
import { becomeInstance, pipeOf, type Start } from './instance.ts'

const root = mkdtempSync(join(tmpdir(), 'quintabel-instance-'))
after(() => rmSync(root, { recursive: true, force: true }))

const refuse = () => false

test('a start that the ending program refuses takes its place; a long folder is no hindrance', async () => {
  const folder = join(root, 'long '.repeat(40))
  const heard: Start[] = []
  let ending = false
  const first = await becomeInstance(folder, null, later => {
    if (!ending) heard.push(later)
    return !ending
  })
  assert.equal(await becomeInstance(folder, '/a.csv', refuse), null)
  assert.deepEqual(heard, ['/a.csv'])

  ending = true
  const next = becomeInstance(folder, '/b.csv', refuse)
  assert.equal(await Promise.race([next, wait(300, 'waits')]), 'waits')
  first?.release()
  assert.ok(await next)
  assert.equal(heard.length, 1)
  assert.ok(process.platform === 'win32' || existsSync(join(folder, 'instance.sock')))
  ;(await next)?.release()
})

test('a start is answered while its side stays open: pipes of Windows know nothing else', {
  skip: process.platform === 'win32',
}, async () => {
  const folder = join(root, 'pipe')
  const heard: Start[] = []
  const instance = await becomeInstance(folder, null, later => heard.push(later) > 0)
  const socket = connect(join(folder, 'instance.sock'))
  socket.write('"/c.')
  socket.write('csv"\n')
  assert.equal(String((await once(socket, 'data'))[0]), 'ok')
  assert.deepEqual(heard, ['/c.csv'])
  instance?.release()
})

test('each folder has a pipe whose name Windows takes', () => {
  const folders = ['C:\\Users\\Jörg\\AppData\\Roaming\\Quintabel', 'D:\\Q', `C:\\${'long folder\\'.repeat(40)}`]
  const names = folders.map(pipeOf)
  assert.equal(new Set(names).size, folders.length)
  for (const name of names) assert.match(name, /^\\\\\.\\pipe\\[^\\/:]{1,247}$/)
})

test('a folder that was there is closed to others, and a damaged lock stops no start', async () => {
  const folder = join(root, 'open')
  mkdirSync(folder, { mode: 0o755 })
  writeFileSync(join(folder, 'instance.lock'), 'this is no database, and long enough to look like one '.repeat(20))
  const instance = await becomeInstance(folder, null, refuse)
  assert.ok(instance)
  if (process.platform !== 'win32') assert.equal(statSync(folder).mode & 0o777, 0o700)
  instance.release()
})

test('a first start on a full disk says so', { skip: process.platform !== 'linux' }, async () => {
  const folder = join(root, 'full')
  mkdirSync(folder)
  symlinkSync('/dev/full', join(folder, `instance.trial-${process.pid}`))
  await assert.rejects(
    becomeInstance(folder, null, refuse),
    /cannot write into its folder ".*full"\. The disk is full\./,
  )
})
