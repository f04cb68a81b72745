import assert from 'node:assert/strict'
import { test } from 'node:test'
import { Workbook } from '../../index.ts'
import { isListedName } from './listed.ts'

test('what a list names is no number or day, whatever it reads like', () => {
  const wb = new Workbook()
  const sheet = wb.sheets[0]!
  const cells = ["'0815", "'4711", "'Jan-28", "'12", '13']
  for (const [r, text] of cells.entries()) wb.setInput(sheet, r, 1, text)
  const cases: [source: string, text: string, isName: boolean][] = [
    ['3-5,6-8,9-12', '6-8', true],
    ['0815,4711', '4711', true],
    ['1,2,3', '2', false],
    ['10%,20%', '10%', false],
    ['1/5/2027,1/12/2027', '1/5/2027', false],
    ['3-5,6-8', '7-9', false],
    ['=B1:B2', '4711', true],
    ['=B3', 'Jan-28', true],
    ['=B1:B5', '12', true],
    ['=B1:B5', '13', false],
    ['06,14,22', '14', true],
  ]
  for (const [source, text, isName] of cases) {
    assert.equal(isListedName(sheet, { type: 'list', source }, text, { r: 0, c: 0 }), isName, `${text} of ${source}`)
  }
})
