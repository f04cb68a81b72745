import assert from 'node:assert/strict'
import { test } from 'node:test'
import type { UpdateState } from '../../../../bridge.ts'
import { openPage, type Page } from '../../../../e2e/page.ts'

declare global {
  /** What the host answers next to an update request. */
  var nextState: UpdateState
}

/** A host whose updates are in the hands of the test. */
function updatingHost(): void {
  globalThis.nextState = { status: 'idle' }
  const state = async (): Promise<UpdateState> => globalThis.nextState
  const answers: { [request: string]: unknown } = {
    getSettings: async () => ({ learnTip: true }),
    // A page of the web has no greeting.
    info: async () => ({ version: '1.0.0', platform: 'web' }),
    updateState: state,
    updateCheck: state,
    updateNow: state,
  }
  Object.assign(globalThis, {
    quintabel: new Proxy(answers, { get: (all, name) => all[String(name)] ?? (async () => null) }),
  })
}
const tell = (page: Page, state: UpdateState): Promise<void> => page.evaluate(now => app.onUpdateStatus(now), state)
const answer = (page: Page, state: UpdateState): Promise<void> =>
  page.evaluate(now => {
    globalThis.nextState = now
  }, state)
const dialogText = (page: Page): Promise<string> => page.locator('.dialog').innerText()

test('the question waits for a pause; Later leaves a button for it', async () => {
  const page = await openPage({ before: updatingHost })
  // Only the test says how much time has passed.
  await page.clock.pauseAt(await page.evaluate(() => Date.now() + 60_000))
  await page.keyboard.press('ArrowDown')
  await tell(page, { status: 'available', version: '1.2.0', prompt: true })
  await page.clock.runFor(1900)
  assert.equal(await page.locator('.dialog').count(), 0)
  await page.clock.runFor(1500)
  assert.match(await dialogText(page), /Update Available[\s\S]*Quintabel 1\.2\.0 is available\./)
  await page.getByRole('button', { name: 'Later' }).click()
  await tell(page, { status: 'ready', version: '1.2.0', prompt: true })
  await page.clock.runFor(5000)
  assert.equal(await page.locator('.dialog').count(), 0)
  await page.getByRole('button', { name: 'Update to 1.2.0' }).click()
  assert.match(await dialogText(page), /Quintabel 1\.2\.0 is available\./)
})

test('the card follows a wanted download, its failure and the next try', async () => {
  const page = await openPage({ before: updatingHost })
  const card = page.locator('#updateCard')
  await answer(page, { status: 'available', version: '2.0', wanted: true })
  await page.evaluate(() => app.updateNow())
  const states: [UpdateState, RegExp][] = [
    [
      { status: 'downloading', version: '2.0', percent: 41, wanted: true },
      /Downloading Quintabel 2\.0 …\s+41%\. You can/,
    ],
    [{ status: 'error', message: 'No connection' }, /The update did not download[\s\S]*No connection[\s\S]*Try Again/],
    [{ status: 'ready', wanted: true }, /Installing the update …/],
  ]
  for (const [state, text] of states) {
    await tell(page, state)
    assert.match(await card.innerText(), text)
  }
  await tell(page, { status: 'error', version: '2.0', message: 'x' })
  await page.getByRole('button', { name: 'Try Again' }).click()
  assert.match(await card.innerText(), /Downloading Quintabel 2\.0 …\s+0%/)

  // The restart was held back for unsaved work: the card goes, the reason and the button stay.
  const heldBack: UpdateState = {
    status: 'ready',
    version: '2.0',
    wanted: false,
    message: 'Quintabel did not restart.',
  }
  await tell(page, heldBack)
  await answer(page, heldBack)
  await page.evaluate(() => app.updateNow())
  assert.equal(await card.count(), 0)
  assert.equal(await page.getByText('Quintabel did not restart.').count(), 1)
  assert.equal(await page.locator('#updatePill').innerText(), 'Update to 2.0')
})

test('Check for Updates answers in words', async () => {
  const page = await openPage({ before: updatingHost })
  const cases: [UpdateState, RegExp][] = [
    [{ status: 'unsupported' }, /^Check for Updates[\s\S]*Updates work in the installed version/],
    [{ status: 'none' }, /You're up to date\. Quintabel 1\.0\.0 is the newest version\./],
    [{ status: 'error', message: 'No connection' }, /could not check for updates right now\.\s+No connection/],
    [{ status: 'downloading', version: '2.0', percent: 7 }, /Quintabel 2\.0 is downloading \(7%\)\. Install it/],
    [{ status: 'ready', version: '2.0' }, /^Update Available/],
  ]
  for (const [state, text] of cases) {
    await answer(page, state)
    await page.evaluate(() => void app.checkForUpdates())
    await page.locator('.dialog').waitFor()
    assert.match(await dialogText(page), text)
    await page.keyboard.press('Escape')
  }
})
