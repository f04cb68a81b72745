import assert from 'node:assert/strict'
import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { after, test } from 'node:test'
import { setTimeout as wait } from 'node:timers/promises'
import type { PreparedWindow, UpdateState } from '../bridge.ts'
import { fakeFeed } from '../e2e/fake-feed.ts'
import type { Handlers, Host, HostWindow } from './requests.ts'
import { isNewer, updates } from './updates.ts'

const root = mkdtempSync(join(tmpdir(), 'quintabel-updates-'))
const folders = { data: join(root, 'data'), documents: root, resources: join(root, 'resources') }
mkdirSync(folders.data)
after(() => rmSync(root, { recursive: true, force: true }))

/** A window that answers the question before a restart as told, or not at all. */
function fakeWindow(id: number, answer?: () => PreparedWindow | null) {
  const heard: UpdateState[] = []
  const window = {
    id,
    title: `Book${id}`,
    doc: null,
    // The third is busy and never says.
    view: { hidden: false, focused: () => (id === 3 ? new Promise(() => {}) : Promise.resolve(id === 2)) },
    async send(message: string, payload: unknown) {
      if (message === 'updateStatus') heard.push(payload as UpdateState)
      if (message === 'updatePrepare' && answer) service.updatePrepared?.(window, String(payload), answer())
      return true
    },
    onEnd() {},
  } as unknown as HostWindow
  return { window, heard }
}

/** The installer here is a shell script. */
const onUnix = { skip: process.platform === 'win32' }

let service: Handlers = {}
let quit = 0
function startService(windows: HostWindow[]): void {
  let quitting = () => {}
  service = updates({
    folders,
    windows,
    onQuit: (listener: () => void) => {
      quitting = listener
    },
    quit: async () => {
      quit++
      quitting()
    },
  } as unknown as Host)
}
async function statusBecomes(status: UpdateState['status'], asking: HostWindow): Promise<UpdateState> {
  for (const end = Date.now() + 60_000; Date.now() < end; await wait(10)) {
    const state = await service.updateState?.(asking)
    if (state?.status === status) return state
  }
  throw new Error(`The state never became "${status}"`)
}

test('versions compare by their numbers', () => {
  assert.deepEqual(
    [isNewer('1.10.0', '1.9.3'), isNewer('1.0.0', '1.0.0'), isNewer('0.30.0', '1.0.0')],
    [true, false, false],
  )
})

test('a copy without a feed description has no updates', async () => {
  const { window } = fakeWindow(1)
  startService([window])
  assert.deepEqual(await service.updateNow?.(window), { status: 'unsupported' })
})

const newFeed = async () => {
  const feed = await fakeFeed(folders.resources)
  after(() => feed.end())
  return feed
}

test('an update is offered once, waits for unsaved work, and restarts with everything open again', onUnix, async () => {
  const feed = await newFeed()
  let kept = false
  const saved = { path: '/a.quinta', recover: null, name: 'a' }
  const unsaved = () => ({ path: null, recover: kept ? 'r1' : null, name: 'Book2', ...(!kept && { notKept: true }) })
  const [one, two, empty] = [fakeWindow(1, () => saved), fakeWindow(2, unsaved), fakeWindow(3, () => null)]
  startService([one.window, two.window, empty.window])

  await service.updateCheck?.(one.window)
  assert.equal((await statusBecomes('ready', one.window)).version, '99.0.0')
  const prompts = [one, two, empty].map(({ heard }) => heard.filter(state => state.prompt).map(state => state.status))
  assert.deepEqual(prompts, [[], ['available'], []])

  const refused = await service.updateNow?.(one.window)
  assert.deepEqual([refused?.status, refused?.wanted, quit], ['ready', false, 0])
  assert.match(refused?.message ?? '', /unsaved work in "Book2"/)

  kept = true
  await service.updateNow?.(one.window)
  assert.equal(quit, 1)
  const { open, version } = JSON.parse(readFileSync(join(folders.data, 'reopen-after-update.json'), 'utf8'))
  assert.deepEqual([version, open], ['99.0.0', [saved, { path: null, recover: 'r1', name: 'Book2' }]])
  for (const end = Date.now() + 60_000; Date.now() < end && !feed.installed(); ) await wait(20)
  assert.equal(feed.installed(), `--quiet --after=${process.pid} --start`)
})

test('no newer version, a damaged download and a dead server each end the wish for an update', async () => {
  const { window } = fakeWindow(1)
  rmSync(join(folders.data, 'updates'), { recursive: true, force: true })
  const feed = await newFeed()
  startService([window])
  feed.newest.version = '0.0.1'
  assert.deepEqual(await service.updateNow?.(window), { status: 'none', wanted: false })

  feed.newest = { version: '99.0.1', installers: { [process.platform]: { file: 'setup.run', sha256: 'other' } } }
  await service.updateNow?.(window)
  assert.deepEqual(await statusBecomes('error', window), {
    status: 'error',
    version: '99.0.1',
    message: 'The download is damaged.',
    wanted: false,
  })
  writeFileSync(join(folders.resources, 'app-update.yml'), 'url: http://127.0.0.1:9/\n')
  startService([window])
  assert.equal((await service.updateCheck?.(window))?.status, 'error')
})
