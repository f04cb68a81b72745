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

  await inPage(second, 'api.updateCheck()')
  await until('it is downloaded', () => inPage(first, `api.updateState().then(({ status }) => status === 'ready')`))
  assert.match(JSON.stringify(await inPage(first, 'api.updateNow()')), /"ready".*could not be kept.*"wanted":false/)
  await until('every window hears why', () => inPage(second, `heard.some(([, state]) => state?.message)`))

  await inPage(second, 'globalThis.saved = true')
  void inPage(first, 'api.updateInstall()').catch(() => {})
  await host.ended
  const { open } = JSON.parse(readFileSync(join(data, 'reopen-after-update.json'), 'utf8'))
  assert.deepEqual(open, [shows('Plan'), shows('List')])
  await until('the installer runs', () => feed.installed())
  assert.match(feed.installed() ?? '', /--start$/)
})
