import assert from 'node:assert/strict'
import { type TestContext, test } from 'node:test'
import type { DesktopWindow } from '../toolkit/index.ts'
import { type WindowKeeper, WorkbookWindow } from './window.ts'

/** A window whose page answers only when told to, and whose user is asked with `giveUp`. */
function silentWindow(t: TestContext, giveUp: WindowKeeper['giveUp']) {
  t.mock.timers.enable({ apis: ['setInterval'] })
  const done: string[] = []
  let answer: (value: unknown) => void = () => {}
  const view = {
    evaluate: () =>
      new Promise(resolve => {
        answer = resolve
      }),
    tell: async (message: string) => done.push(message) > 0,
    close: async () => void done.push('closed'),
  }
  const keeper = { giveUp, ended() {} }
  const window = new WorkbookWindow(1, view as unknown as DesktopWindow, keeper as unknown as WindowKeeper)
  t.after(() => window.events.ended())
  const pass = async (seconds: number) => {
    for (let i = 0; i < seconds; i += 10) {
      t.mock.timers.tick(10_000)
      await new Promise(setImmediate)
    }
  }
  const answers = async () => {
    answer(0)
    await new Promise(setImmediate)
  }
  return { done, pass, answers }
}

test('a window that does not answer closes when its user gives it up, not before', async t => {
  let asked = 0
  const { done, pass, answers } = silentWindow(t, async () => ++asked === 2)
  await pass(50)
  await answers()
  await pass(50)
  assert.equal(asked, 0, 'a busy minute is no reason')
  await pass(20)
  assert.deepEqual([asked, done], [1, []])
  await pass(60)
  assert.deepEqual([asked, done], [2, ['closed']])
})

test('a window that answers again while its user is asked may still save its work', async t => {
  let asked = 0
  let close: (isGivenUp: boolean) => void = () => {}
  const { done, pass, answers } = silentWindow(t, () => {
    asked++
    return new Promise(resolve => {
      close = resolve
    })
  })
  await pass(600)
  assert.equal(asked, 1, 'one question at a time')
  await answers()
  close(true)
  await new Promise(setImmediate)
  assert.deepEqual(done, ['closeRequest'])
})
