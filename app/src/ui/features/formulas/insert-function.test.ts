import assert from 'node:assert/strict'
import { test } from 'node:test'
import { appWith } from '../../testing/sheet-fixture.ts'
import { firstCall } from './calls.ts'
import { functionsWith } from './insert-function.ts'

test('functions are found by any words, by their names before their descriptions', () => {
  const cases: { readonly [text: string]: string } = {
    average: 'AVERAGE',
    'look up a value': 'VLOOKUP',
    'count unique': 'UNIQUE',
    'loan payment': 'PMT',
    'join texts': 'TEXTJOIN',
    'first letters of a text': 'LEFT',
    round: 'ROUND',
    'removing spaces': 'TRIM',
  }
  for (const [text, name] of Object.entries(cases)) {
    assert.ok(functionsWith(text).slice(0, 3).includes(name), `${text}: ${functionsWith(text).slice(0, 5)}`)
  }
  assert.equal(functionsWith('average')[0], 'AVERAGE')
  assert.deepEqual(functionsWith('qwertz'), [])
})

test('the first call of a formula is read as it was typed', () => {
  const calls: { readonly [formula: string]: string | null } = {
    '=SUM(A1:A3)': '= SUM [A1:A3] ',
    '=2*ROUND(A1, 2)+1': '=2* ROUND [A1|2] +1',
    '=IF(A1="a,b)",SUM(B1:B2,1),{1,2})': '= IF [A1="a,b)"|SUM(B1:B2,1)|{1,2}] ',
    '=TODAY()': '= TODAY [] ',
    "='My (old), sheet'!A1+MAX(1,,3)": "='My (old), sheet'!A1+ MAX [1||3] ",
    '=A1+B1': null,
    'SUM(1)': null,
  }
  for (const [formula, expected] of Object.entries(calls)) {
    const call = firstCall(appWith({ D9: formula }).sheet.getCell(8, 3))
    assert.equal(call && `${call.before} ${call.name} [${call.args.join('|')}] ${call.after}`, expected, formula)
  }
})
