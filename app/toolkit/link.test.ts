import assert from 'node:assert/strict'
import { test } from 'node:test'
import { LinkHost } from './link.ts'

/** Asks as a page does, and puts the pieces of the answer together. */
async function ask(answer: unknown): Promise<{ answer: unknown; pieces: number }> {
  const link = new LinkHost(() => answer)
  let reply = await link.reply('/-/1/read', Buffer.from('[]'))
  let text = reply.slice(1)
  let pieces = 1
  for (; reply[0] === '+'; pieces++) {
    reply = await link.reply('/-/1/-', Buffer.alloc(0))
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

test('what is sent along comes as one buffer after the arguments, whatever order it arrives in', async () => {
  const heard: unknown[][] = []
  const link = new LinkHost((name, args) => void heard.push([name, ...args]))
  const post = (path: string, text: string): Promise<string> => link.reply(`/-/${path}`, Buffer.from(text))
  await post('1/*1', 'cd')
  await post('2/*0', 'given up')
  await post('1/*0', 'ab')
  await post('2/!', '')
  await post('1/write', '["/a"]')
  await post('2/write', '["/b"]')
  assert.deepEqual(heard, [
    ['write', '/a', Buffer.from('abcd')],
    ['write', '/b'],
  ])
})
