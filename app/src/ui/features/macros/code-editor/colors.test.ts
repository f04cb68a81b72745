import assert from 'node:assert/strict'
import { test } from 'node:test'
import { highlight } from './colors.ts'

test('comments, texts, keywords and numbers have their colours', () => {
  const cases: [line: string, tokens: string[]][] = [
    ['x = "a""b" \' note', ['str "a""b"', "com ' note"]],
    ['Range("A1").Select: select case n', ['str "A1"', 'kw select', 'kw case']],
    ['x = 1: Rem so', ['num 1', 'com Rem so']],
    ['x1 = 1.5e3 + premium', ['num 1.5e3']],
    ['s = "open', ['str "open']],
  ]
  for (const [line, expected] of cases) {
    const { tokens } = highlight(line)
    assert.deepEqual(
      tokens.map(({ from, to, kind }) => `${kind} ${line.slice(from, to)}`),
      expected,
    )
  }
  const { open } = highlight("' goes on _")
  assert.equal(highlight('in this line', open).tokens[0]?.kind, 'com')
})
