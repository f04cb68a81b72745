import assert from 'node:assert/strict'
import { test } from 'node:test'
import { clipboard } from './clipboard.ts'
import type { Host, HostWindow } from './requests.ts'

test('copies of any size leave the program alive, the largest without their formats or with a refusal', async () => {
  const written: string[][] = []
  const view = { writeClipboard: async (content: object) => void written.push(Object.keys(content)) }
  const host: Host = Object.create(null)
  const window: HostWindow = Object.assign(Object.create(null), { view })
  const { clipWrite } = clipboard(host)
  const huge = '"€'.repeat(70_000_000)
  assert.equal(await clipWrite?.(window, { text: 'a', html: 'b' }), true)
  assert.equal(await clipWrite?.(window, { text: 'a', html: huge }), true)
  await assert.rejects(async () => clipWrite?.(window, { text: huge }), /too much for the clipboard/)
  assert.deepEqual(written, [['text', 'html'], ['text']])
})
