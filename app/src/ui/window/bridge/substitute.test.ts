import assert from 'node:assert/strict'
import { beforeEach, test } from 'node:test'
import { createSubstitute } from './substitute.ts'

const stored = new Map<string, string>()

beforeEach(() => {
  stored.clear()
  Object.assign(globalThis, {
    localStorage: {
      getItem: (key: string) => stored.get(key) ?? null,
      setItem: (key: string, value: string) => stored.set(key, value),
    },
  })
})

test('settings last in the browser; damaged ones make the request fail', async () => {
  const api = createSubstitute()
  assert.deepEqual(await api.getSettings(), {})
  await api.setSettings({ theme: 'dark' })
  assert.deepEqual(await createSubstitute().getSettings(), { theme: 'dark' })
  stored.set('quintabel-settings', '{"theme":')
  await assert.rejects(createSubstitute().getSettings())
})

test('web data comes as base64, a refusal and a dead address as sentences', async t => {
  const api = createSubstitute()
  const bytes = Uint8Array.from({ length: 70_000 }, (_, i) => i % 251)
  const answers: Record<string, () => Response> = {
    'https://a.example/': () => new Response(bytes, { headers: { 'Content-Type': 'text/csv' } }),
    'https://b.example/': () => new Response('', { status: 404 }),
  }
  t.mock.method(globalThis, 'fetch', async (address: string) => {
    const answer = answers[address]
    if (!answer) throw new TypeError('Failed to fetch')
    return answer()
  })
  const found = await api.dataFetch('https://a.example/')
  assert.ok(!('error' in found))
  assert.deepEqual(new Uint8Array(Buffer.from(found.base64, 'base64')), bytes)
  assert.equal(found.contentType, 'text/csv')
  assert.deepEqual(await api.dataFetch('https://b.example/'), { error: 'The web site answered "404".' })
  assert.deepEqual(await api.dataFetch('https://c.example/'), { error: "Quintabel couldn't reach that address." })
})
