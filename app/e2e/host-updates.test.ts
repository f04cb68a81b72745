import assert from 'node:assert/strict'
import { mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { after, test } from 'node:test'
import { fakeFeed } from './fake-feed.ts'
import { inPage, startHost, until } from './host-fixture.ts'

test('an update restart waits for the work of every window and notes what they show', {
  skip: process.platform === 'win32',
}, async () => {
  const resources = mkdtempSync(join(tmpdir(), 'quintabel-feed-'))
  const feed = await fakeFeed(resources)
  const { host, data, end } = startHost([], { resources })
  after(async () => {
    await end()
    feed.end()
    rmSync(resources, { recursive: true })
  })
  const [first, second] = [await host.openWindow(), await host.openWindow()]
  const shows = (name: string) => ({ path: null, recover: `r-${name}`, name })
  await inPage(first, `api.onUpdatePrepare(async () => (${JSON.stringify(shows('Plan'))}))`)
  await inPage(
    second,
    `api.onUpdatePrepare(() => { if (!globalThis.saved) throw new Error('full disk'); return ${JSON.stringify(shows('List'))} })`,
  )

  assert.deepEqual(await inPage(first, 'api.updateState()'), { status: 'idle', wanted: false })
  await inPage(second, 'api.updateCheck()')
  const last = () => inPage(second, `heard.findLast(([name]) => name === 'update')[1].status`)
  await until('it is downloaded', async () => (await last()) === 'ready')
  assert.match(JSON.stringify(await inPage(first, 'api.updateNow()')), /"ready".*could not be kept.*"wanted":false/)

  await inPage(second, 'globalThis.saved = true')
  void inPage(first, 'api.updateInstall()').catch(() => {})
  await host.ended
  const { open } = JSON.parse(readFileSync(join(data, 'reopen-after-update.json'), 'utf8'))
  assert.deepEqual(open, [shows('Plan'), shows('List')])
  await until('the installer runs', () => feed.installed())
  assert.match(feed.installed() ?? '', /--start$/)
})
