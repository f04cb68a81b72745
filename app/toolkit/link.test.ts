import assert from 'node:assert/strict'
import { test } from 'node:test'
import { LinkHost } from './link.ts'

/** Asks as a page does, and puts the pieces of the answer together. */
async function ask(answer: unknown): Promise<{ answer: unknown; pieces: number }> {
  const link = new LinkHost(() => answer)
  let reply = await link.reply('/-/1/read', '[]')
  let text = reply.slice(1)
  let pieces = 1
  for (; reply[0] === '+'; pieces++) {
    reply = await link.reply('/-/1/-', '')
    text += reply.slice(1)
  }
  return { answer: JSON.parse(text), pieces }
}

test('answers of every shape and size arrive as they were', async () => {
  const long = '"\\é𝄞\n'.repeat(3_000_001)
  const rows = Array.from({ length: 25_000 }, (_, i) => [i, `row ${i}`, null])
  const cases: unknown[] = [
    null,
    true,
    0,
    'text',
    [],
    {},
    { a: [1, { b: 'c' }], d: null },
    { base64: long, size: 1 },
    rows,
    { rows },
  ]
  for (const answer of cases) assert.deepEqual((await ask(answer)).answer, answer)
  assert.equal((await ask(undefined)).answer, null)
  assert.deepEqual((await ask({ version: undefined, status: 'idle' })).answer, { status: 'idle' })
  assert.equal((await ask({ rows })).pieces, 1)
  assert.ok((await ask({ base64: long })).pieces > 1)
})
