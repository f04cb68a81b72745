import assert from 'node:assert/strict'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { after, beforeEach, test } from 'node:test'
import { ask, modelsOf } from './ai.ts'

/** What the server answers next, and what it was asked. */
let answer = { status: 200, body: '' }
let asked: [string | undefined, string][] = []

const server = createServer(async (request, response) => {
  let body = ''
  for await (const piece of request) body += piece
  asked.push([request.url, body])
  if (answer.status > 0) response.writeHead(answer.status, { Location: '/elsewhere' }).end(answer.body)
})
await new Promise<void>(resolve => server.listen(0, '127.0.0.1', resolve))
const site = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
after(() => {
  server.closeAllConnections()
  server.close()
})
beforeEach(() => {
  asked = []
})

test('models that can answer are listed, smallest first', async () => {
  const sizes = {
    'big:4b': 4e9,
    'BGE-m3': 1,
    'nomic-embed-text': 2,
    'small:1b': 2e9,
    'all-minilm': 3,
    unknown: undefined,
  }
  const models = Object.entries(sizes).map(([name, size]) => ({ name, size }))
  answer = { status: 200, body: JSON.stringify({ models }) }
  assert.deepEqual(await modelsOf(site), { models: ['unknown', 'small:1b', 'big:4b'] })
  answer = { status: 200, body: '{}' }
  assert.deepEqual(await modelsOf(site), { models: [] })
})

test('a question is one request for JSON', async () => {
  answer = { status: 200, body: '{"response":"{\\"a\\":1}"}' }
  assert.deepEqual(await ask(site, 'small', 'x'.repeat(20_000)), { text: '{"a":1}' })
  const [[path, body] = []] = asked
  assert.equal(path, '/api/generate')
  assert.deepEqual(JSON.parse(body ?? ''), {
    model: 'small',
    prompt: 'x'.repeat(20_000),
    stream: false,
    format: 'json',
    options: { temperature: 0 },
  })
})

test('refusals come back as data, and nothing follows the server elsewhere', async () => {
  const cases: [number, string, string][] = [
    [404, '{"error":"model not found"}', 'model not found'],
    [500, '{"error":{"code":5}}', 'Ollama answered "500".'],
    [502, 'Bad Gateway', 'Ollama answered "502".'],
    [307, '', 'Ollama answered "307".'],
  ]
  for (const [status, body, error] of cases) {
    answer = { status, body }
    assert.deepEqual(await ask(site, 'small', 'hello'), { error })
  }
  assert.equal(asked.length, cases.length)
  assert.deepEqual(await ask(site, 'small', 'x'.repeat(20_001)), { error: 'bad request' })
  assert.deepEqual(await ask(site, '', 'hello'), { error: 'bad request' })
  assert.equal(asked.length, cases.length)

  answer = { status: 0, body: '' }
  assert.deepEqual(await modelsOf(site, 100), { error: 'timeout' })
  assert.deepEqual(await modelsOf('http://127.0.0.1:1'), { error: 'offline' })
})
