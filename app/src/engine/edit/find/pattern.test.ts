import assert from 'node:assert/strict'
import { test } from 'node:test'
import { growsEvenly } from '../../../../../bench/measure.ts'
import { finder, type SearchedText } from './pattern.ts'

const CASES: readonly (readonly [SearchedText | string, text: string, replaced: string | null])[] = [
  ['cat', 'Cat and cattle', '# and #tle'],
  [{ what: 'cat', matchCase: true }, 'Cat and cattle', 'Cat and #tle'],
  [{ what: '5', matchEntire: true }, '15', null],
  [{ what: '5', matchEntire: true }, '5', '#'],
  ['a?c', 'abc aXc ac', '# # ac'],
  ['a?c', 'ac', null],
  ['~?', 'why? who~', 'why# who~'],
  ['why~', 'why?', '#?'],
  ['a*c', 'xa1c2c a', 'x# a'],
  ['a*c', 'a b\nc', null],
  ['a*b*c', 'acb abxc', '#'],
  ['*b', '1b2b\n3b4', '#\n#4'],
  [{ what: 'a*', matchEntire: true }, 'abc', '#'],
  [{ what: 'a*', matchEntire: true }, 'ab\nc', null],
  [{ what: 'a*a', matchEntire: true }, 'a', null],
  ['İ', 'aİb', 'a#b'],
  ['Total sum', 'The total\u00a0sum of total sums', 'The # of #s'],
  ['\u00a0', 'a b\u00a0c', 'a b#c'],
  ['$1', 'cost $1.50', 'cost #.50'],
]

test('texts are found and replaced, with "*" and "?" for other characters', () => {
  for (const [search, text, replaced] of CASES) {
    const { test, replace } = finder(typeof search === 'string' ? { what: search } : search)
    assert.equal(test(text), replaced !== null, JSON.stringify([search, text]))
    if (replaced !== null) assert.equal(replace(text, '#'), replaced, JSON.stringify([search, text]))
  }
  assert.equal(finder({ what: 'a' }).replace('banana', '$&'), 'b$&n$&n$&')
})

test('no pattern makes a long text slow', () => {
  const search = (size: number): void => {
    const text = 'a'.repeat(size)
    assert.equal(finder({ what: 'a*b*c*d' }).test(text), false)
    assert.equal(finder({ what: 'a*a*a*a*b' }).replace(`${text}\n${text}b`, '#'), `${text}\n#`)
  }
  assert.ok(growsEvenly(search, 320_000))
})
