import assert from 'node:assert/strict'
import { test } from 'node:test'
import { continued, spokenCommand, spokenText } from './spoken.ts'

test('only a whole phrase is a command', () => {
  const phrases = ['Next cell.', 'NEXT  CELL', 'next cell please', 'scratch that!', 'stop dictating']
  assert.deepEqual(phrases.map(spokenCommand), ['down', 'down', null, 'undo', 'stop'])
})

test('signs are typed where their names were said', () => {
  const cases: readonly [phrase: string, text: string][] = [
    ['we finished the job period', 'we finished the job.'],
    ['we have finished the whole job period', 'we have finished the whole job.'],
    ['thanks period', 'thanks period'],
    ['it is over full stop', 'it is over.'],
    ['ann at sign example dot com', 'ann@example.com'],
    ['12 percent sign comma 5', '12%, 5'],
    ['open paren a close paren', '(a)'],
    ['open parenthesis a close parenthesis', '(a)'],
    ['a forward slash b slash c', 'a / b / c'],
    ['dollar sign 5 dollar sign', '$5 $'],
    ['the comma question mark', 'the,?'],
  ]
  for (const [phrase, text] of cases) assert.equal(spokenText(phrase), text)
})

test('a phrase goes on from what is there', () => {
  assert.equal(continued('', 'two words', true), 'Two words')
  assert.equal(continued('', 'two words', false), 'two words')
  assert.equal(continued('one', 'two', true), ' two')
  assert.equal(continued('one', ', two', true), ', two')
})
