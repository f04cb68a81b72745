import assert from 'node:assert/strict'
import { userInfo } from 'node:os'
import { after, test } from 'node:test'
import type { Handlers } from '../host/requests.ts'
import { inPage, startHost, until } from './host-fixture.ts'

/** Stands in for the file steps of macros, and for a service that fails. */
const testService = (): Handlers => ({
  fsSync: (_, ...args) => ({ text: JSON.stringify(args) }),
  words: () => Promise.reject(new Error('There is no word list.')),
})

const { host, folder, links, end } = startHost([testService])
after(end)
const first = await host.openWindow()

test('windows are numbered books or open what they were started for', async () => {
  const file = await host.openWindow('/home/Ann & Bob/Budget #1.xlsx')
  assert.equal(await inPage(first, 'location.search'), '?book=1')
  assert.equal(await inPage(file, 'new URLSearchParams(location.search).get("open")'), '/home/Ann & Bob/Budget #1.xlsx')
  await inPage(first, 'api.newWindow()')
  const second = host.windows.at(-1)!
  assert.equal(await inPage(second, 'location.search'), '?book=2')

  await inPage(file, 'api.setTitle("Budget", "/b.xlsx")')
  assert.deepEqual(await inPage(file, 'api.winList()'), [
    { id: first.id, title: 'Quintabel', visible: true, self: false },
    { id: file.id, title: 'Budget', visible: true, self: true },
    { id: second.id, title: 'Quintabel', visible: true, self: false },
  ])
  assert.equal(await inPage(file, 'document.title'), 'Budget')
  assert.equal(await inPage(first, 'api.winArrange()'), 3)
  assert.equal(await inPage(first, 'api.winArrange("tiled", true)'), 1, 'a new book belongs to no other window')
  await Promise.all([file.close(), second.close()])
  await until('only one window is left', () => host.windows.length === 1)
})

test('a page learns about program and computer', async () => {
  const info = Object(await inPage(first, 'api.info()'))
  assert.match(info.version, /^\d+\.\d+\.\d+$/)
  assert.match(info.runtimeVersion, /^\w+\/\d+/)
  assert.deepEqual([info.platform, info.user, info.docs], [process.platform, userInfo().username, folder])
})

test('a window stays until its page agrees to close it', async () => {
  const window = await host.openWindow()
  for (const times of [1, 2]) {
    await window.view.evaluate('close()')
    await until('the page is asked', async () => (await inPage(window, 'heard.length')) === times)
  }
  assert.ok(host.windows.includes(window))
  // The page may be gone before its answer is.
  await inPage(window, 'api.closeOk()').catch(() => {})
  await until('the window is gone', () => !host.windows.includes(window))

  const dead = await host.openWindow()
  dead.view.receive({ method: 'Inspector.targetCrashed', params: {} })
  await until('a window whose page died is gone', () => !host.windows.includes(dead))
})

test('paired windows scroll together until one of them leaves', async () => {
  const [left, right, other] = [await host.openWindow(), await host.openWindow(), await host.openWindow()]
  const heard = (window: typeof left) =>
    inPage(window, 'heard.splice(0).map(([name, payload]) => name + (payload?.partner ?? payload?.dTop ?? ""))')
  assert.deepEqual(await inPage(left, `api.winSideBySide(${left.id})`), { error: 'none' })
  assert.deepEqual(await inPage(left, `api.winSideBySide(${right.id})`), { ok: true })
  await inPage(right, 'api.sendScroll({ dTop: 3, dLeft: 0 })')
  await until('the scrolling arrives', async () => (await inPage(left, 'heard.length')) === 2)
  assert.deepEqual(await heard(left), [`pair${right.id}`, 'scroll3'])

  assert.equal(await inPage(left, 'api.winResetPos()'), true)
  await inPage(left, 'api.winSyncScroll(false)')
  await inPage(right, 'api.sendScroll({ dTop: 4, dLeft: 0 })')
  await inPage(left, `api.winSideBySide(${other.id})`)
  assert.deepEqual(await heard(right), [`pair${left.id}`, `pair${left.id}`, 'pair'])
  assert.equal(await inPage(right, 'api.winPairState()'), null)

  await other.close()
  await until('the partner is told', async () => (await inPage(left, 'api.winPairState()')) === null)
  assert.equal(await inPage(left, 'api.winResetPos()'), false)
  await inPage(left, `api.winSideBySide(${right.id})`)
  await inPage(right, 'api.winSideBySideOff()')
  assert.equal(await inPage(left, 'api.winPairState()'), null)
  await Promise.all([left.close(), right.close()])
  await until('the others are gone', () => host.windows.length === 1)
})

test('the only visible window cannot be hidden, and a hidden one comes back when it is the last', async () => {
  assert.deepEqual(await inPage(first, 'api.winHide()'), { error: 'last' })
  const other = await host.openWindow()
  assert.deepEqual(await inPage(first, 'api.winHide()'), { ok: true })
  assert.equal(first.view.hidden, true)
  await other.close()
  await until('the hidden window is back', () => host.windows.length === 1 && !first.view.hidden)
})

test('long texts cross whole in both directions, also while the page waits', async () => {
  const result = await inPage(
    first,
    `(text => [api.fsSync('write', 'é.txt', text).text === JSON.stringify(['write', 'é.txt', text]), text.length])('𝄞é\\uFEFFx'.repeat(5_000_000))`,
  )
  assert.deepEqual(result, [true, 25_000_000])
})

test('a failed request fails in the page, and links of the page open outside', async () => {
  assert.equal(await inPage(first, 'api.words().then(String, failure => failure.message)'), 'There is no word list.')
  const addresses = ['https://example.com/a', 'file:///etc/passwd', 'mailto:ann@example.com']
  const click = `${JSON.stringify(addresses)}.forEach(href => {
    const link = Object.assign(document.createElement('a'), { href, target: '_blank' })
    document.body.append(link)
    link.click()
    link.dispatchEvent(new MouseEvent('auxclick', { button: 1, bubbles: true, cancelable: true }))
  })`
  await inPage(first, click)
  await inPage(first, 'open("https://example.com/b")')
  await until('the links arrive', () => links.length === 5)
  const twice = ['https://example.com/a', 'mailto:ann@example.com'].flatMap(address => [address, address])
  assert.deepEqual(links, [...twice, 'https://example.com/b'])
  assert.equal(host.windows.length, 1)
})
