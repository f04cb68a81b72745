import assert from 'node:assert/strict'
import { join } from 'node:path'
import { test } from 'node:test'
import { readWords, sensesOf, type Words } from './senses.ts'

test('a word is found itself first, then without its ending', () => {
  const words: Words = new Map(
    ['job', 'wire', 'tie', 'ties', 'happy', 'city', 'quick', 'constructor'].map(word => [
      word,
      [['noun', word, [], []]],
    ]),
  )
  const cases: [string, string | undefined][] = [
    [' Happy ', 'happy'],
    ['Jobs', 'job'],
    ['wired', 'wire'],
    ['wiring', 'wire'],
    ['ties', 'ties'],
    ['cities', 'city'],
    ['quickest', 'quick'],
    ['constructor', 'constructor'],
    ['__proto__', undefined],
    ['', undefined],
    ['s', undefined],
  ]
  for (const [word, found] of cases) assert.equal(sensesOf(words, word)[0]?.gloss, found, word)
})

test('the shipped thesaurus knows common words', async () => {
  const words = await readWords(join(import.meta.dirname, '../../src/ui/data/thesaurus.json.gz'))
  assert.deepEqual(sensesOf(words, 'quickly')[0], {
    pos: 'adverb',
    gloss: 'with speed',
    syn: ['rapidly', 'speedily', 'chop-chop', 'apace', 'in short order'],
    ant: ['slowly'],
  })
  assert.ok(sensesOf(words, 'happy')[0]?.ant.includes('unhappy'))
  assert.ok(words.size > 100_000)
})
