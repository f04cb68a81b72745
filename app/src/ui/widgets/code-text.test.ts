import assert from 'node:assert/strict'
import { test } from 'node:test'
import { CodeText, difference, findText } from './code-text.ts'

const caret = (at: number) => ({ start: at, end: at })

test('undo takes back typing in one go, and other changes one by one', () => {
  const code = new CodeText('a\r\nb')
  let now = 0
  const type = (text: string, at: number): void =>
    code.replace(at, at, text, caret(at), caret(at + text.length), (now += 100))
  type('x', 1)
  type('y', 2)
  now += 5000
  type('z', 3)
  code.replace(0, 1, '', caret(1))
  assert.equal(code.text, 'xyz\nb')
  assert.deepEqual([code.undo(), code.text], [caret(1), 'axyz\nb'])
  assert.deepEqual([code.undo(), code.text], [caret(3), 'axy\nb'])
  assert.deepEqual([code.undo(), code.text], [caret(1), 'a\nb'])
  assert.equal(code.undo(), null)
  assert.deepEqual([code.redo(), code.text], [caret(3), 'axy\nb'])
  type('!', 0)
  assert.equal(code.redo(), null)
})

test('lines follow every change', () => {
  const code = new CodeText('one\ntwo\nthree')
  code.replace(4, 7, '2\n2\n2', caret(4))
  assert.deepEqual(
    Array.from({ length: code.lines }, (_, line) => code.lineText(line)),
    ['one', '2', '2', '2', 'three'],
  )
  assert.deepEqual(
    [0, 3, 4, 5, 6, 10, 15].map(at => code.lineAt(at)),
    [0, 0, 1, 1, 2, 4, 4],
  )
  code.replace(0, code.length, '', caret(0))
  assert.deepEqual([code.lines, code.lineText(0), code.startOf(7)], [1, '', 0])
})

test('the difference of two texts is what was typed', () => {
  const rows: [old: string, now: string, expected: ReturnType<typeof difference>][] = [
    ['abc', 'abc', null],
    ['abc', 'abxc', { from: 2, oldTo: 2, nowTo: 3 }],
    ['aaa', 'aa', { from: 2, oldTo: 3, nowTo: 2 }],
    ['', 'x', { from: 0, oldTo: 0, nowTo: 1 }],
  ]
  for (const [old, now, expected] of rows) assert.deepEqual(difference(old, now), expected, `${old} → ${now}`)
})

test('finding goes round, whatever the case', () => {
  const text = 'Dim a.b\ndim A_B'
  const found = (sought: string, at: number, backwards = false) => findText(text, sought, caret(at), backwards)?.start
  assert.deepEqual(
    [found('DIM', 1), found('DIM', 9), found('dim', 0, true), found('a.b', 0), found('', 0)],
    [8, 0, 8, 4, undefined],
  )
})
