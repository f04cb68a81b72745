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
  // Other windows get the cells themselves as long as there is room for them.
  assert.equal(await clipWrite?.(window, { text: 'a', html: huge, own: 'mark data' }), true)
  assert.equal(await clipWrite?.(window, { text: 'a', html: 'b', own: huge }), false)
  assert.deepEqual(written.slice(2), [['text', 'own'], ['text']])
})

test('a picture that browsers copy is one, and pages with texts or tables are none', async () => {
  const host: Host = Object.create(null)
  const found = { text: '', html: '', png: 'AAAA', own: '' }
  const window: HostWindow = Object.assign(Object.create(null), { view: { readClipboard: async () => ({ ...found }) } })
  const { clipRead } = clipboard(host)
  const cases: [html: string, isPicture: boolean][] = [
    ['', true],
    ['<meta charset="utf-8"><img src="https://example.com/a.png" alt="A photo"/>', true],
    ['<html><body><!--StartFragment--><p>&nbsp;<img src="a.png"></p><!--EndFragment--></body></html>', true],
    ['<img src="a.png">A photo', false],
    ['<table><tr><td><img src="a.png"></td></tr></table>', false],
  ]
  for (const [html, isPicture] of cases) {
    Object.assign(found, { html })
    const content = await clipRead?.(window)
    const expected = {
      text: '',
      html: isPicture ? '' : html,
      image: isPicture ? 'data:image/png;base64,AAAA' : null,
      own: '',
    }
    assert.deepEqual(content, expected, html)
  }
})
