import assert from 'node:assert/strict'
import { test } from 'node:test'
import { EditHistory } from './edit-history.ts'

test('letters in a row are one step, and so is a reference that is moved on to other cells', () => {
  const history = new EditHistory()
  const write = (text: string, again = false): void =>
    history.add({ text, start: text.length, end: text.length }, again)
  const go = (by: 1 | -1, times: number): (string | undefined)[] =>
    Array.from({ length: times }, () => history.step(by)?.text)

  history.begin({ text: '', start: 0, end: 0 })
  for (const text of ['=', '=S', '=SU', '=SUM(', '=SUM(A1']) write(text)
  write('=SUM(A2', true)
  for (const text of ['=SUM(A2)', '=SUM(A2', '=SUM(A']) write(text)
  assert.deepEqual(go(-1, 6), ['=SUM(A2)', '=SUM(A2', '=SUM(', '=SU', '', undefined])
  assert.deepEqual(go(1, 3), ['=SU', '=SUM(', '=SUM(A2'])
  write('=SUM(A2,')
  assert.deepEqual(go(1, 1), [undefined])
  assert.deepEqual(go(-1, 2), ['=SUM(A2', '=SUM('])

  history.begin({ text: 'one two', start: 0, end: 3 })
  for (const [end, text] of ['1 two', '10 two', '100 two'].entries()) {
    history.add({ text, start: end + 1, end: end + 1 })
  }
  assert.deepEqual(go(-1, 2), ['one two', undefined])
})
