import assert from 'node:assert/strict'
import { after, test } from 'node:test'
import type { WorkbookWindow } from '../host/window.ts'
import { inPage, startHost, until } from './host-fixture.ts'
import { virtualScreen } from './virtual-screen.ts'

const screen = await virtualScreen(true)
if (screen) process.env['DISPLAY'] = screen.name
after(() => screen?.end())

const placeOf = (window: WorkbookWindow) =>
  window.view.evaluate('[screenX, screenY, outerWidth, outerHeight]') as Promise<number[]>

test('windows share the screen with their title bars, and come back as they were', {
  skip: !screen,
  timeout: 300_000,
}, async () => {
  const { host, end } = startHost([], { headless: false })
  after(end)
  const [one, other] = [await host.openWindow(), await host.openWindow()]
  const whole = await placeOf(one)
  const [, bar = 0, width = 0, height = 0] = whole
  assert.ok(bar > 0, 'the window manager adds a title bar')
  const half = (bar + height) / 2
  const [top, bottom] = [
    [0, bar, width, half - bar],
    [0, half + bar, width, half - bar],
  ]
  const stands = (window: WorkbookWindow, place: number[]) =>
    until(`the window is at ${place}`, async () => String(await placeOf(window)) === String(place))

  await inPage(other, 'api.winHide()')
  await inPage(one, `api.winFocus(${other.id})`)
  await stands(other, whole)
  await inPage(other, 'api.winHide()')
  assert.deepEqual(await inPage(one, `api.winSideBySide(${other.id})`), { ok: true })
  await stands(one, top)
  await stands(other, bottom)

  await inPage(one, 'api.toggleFullScreen()')
  await stands(one, [0, 0, width, bar + height])
  await inPage(one, 'api.toggleFullScreen()')
  await stands(one, top)
  await inPage(one, 'api.winSideBySideOff()')
  await stands(one, whole)
  await stands(other, whole)

  // A window that had another place goes back there, also when the other one leaves the pair.
  const place = { left: 100, top: 200, width: 800, height: 600 }
  await one.view.place(place)
  const before = [100, 200 + bar, 800, 600 - bar]
  await stands(one, before)
  await inPage(other, `api.winSideBySide(${one.id})`)
  await stands(other, top)
  await inPage(other, 'api.winHide()')
  await stands(one, before)
})
