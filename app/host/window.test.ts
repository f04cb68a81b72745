import assert from 'node:assert/strict'
import { test } from 'node:test'
import type { DesktopWindow } from '../toolkit/index.ts'
import { type WindowKeeper, WorkbookWindow } from './window.ts'

test('a window that does not answer closes when its user gives it up, not before', async t => {
  t.mock.timers.enable({ apis: ['setInterval'] })
  let closed = false
  let asked = 0
  let answer: (value: unknown) => void = () => {}
  const view = {
    evaluate: () =>
      new Promise(resolve => {
        answer = resolve
      }),
    close: async () => {
      closed = true
    },
  }
  const keeper = { giveUp: async () => ++asked === 2, ended() {} }
  const window = new WorkbookWindow(1, view as unknown as DesktopWindow, keeper as unknown as WindowKeeper)
  const pass = async (seconds: number) => {
    for (let i = 0; i < seconds; i += 10) {
      t.mock.timers.tick(10_000)
      await new Promise(setImmediate)
    }
  }

  await pass(50)
  answer(0)
  await new Promise(setImmediate)
  await pass(50)
  assert.equal(asked, 0, 'a busy minute is no reason')
  await pass(20)
  assert.deepEqual([asked, closed], [1, false])
  await pass(60)
  assert.deepEqual([asked, closed], [2, true])
  window.events.ended()
})
