import assert from 'node:assert/strict'
import { test } from 'node:test'
import { esc } from '../../../core/xml.ts'
import { ReadFormula } from '../../../workbook/cell-block.ts'
import { FilledDown } from './filled-down.ts'

const FORMULA = new ReadFormula(4, { t: 'num', v: 0 })

test('a formula goes on in the next row when only its moving rows are one higher', () => {
  const cases: [text: string, below: string, goesOn: boolean][] = [
    ['A1*$B$1+Data!C1', 'A2*$B$1+Data!C2', true],
    ['VLOOKUP($A1,$F$1:$G$99,2,FALSE)', 'VLOOKUP($A2,$F$1:$G$99,2,FALSE)', true],
    ['IF(A1>1,"A1",LOG10(B1))', 'IF(A2>1,"A1",LOG10(B2))', true],
    ['SUM(A9:B10)', 'SUM(A10:B11)', true],
    // Rows that stay where they should move, or the other way round.
    ['A1*B1', 'A2*B1', false],
    ['A1*2', 'A2*3', false],
    ['A1&"A1"', 'A2&"A2"', false],
    ["'A1'!B1", "'A2'!B2", false],
    ['XFE1', 'XFE2', false],
    ['A1048576', 'A1048577', false],
    // Running totals, whole rows, tables and spilled areas are read one by one.
    ['SUM(A$1:A1)', 'SUM(A$1:A2)', false],
    ['SUM(A1:A$9)', 'SUM(A2:A$9)', false],
    ['SUM(1:1)', 'SUM(1:1)', false],
    ['SUM(T[a])+A1', 'SUM(T[a])+A2', false],
    ['SUM(A1#)', 'SUM(A2#)', false],
  ]
  for (const [text, below, goesOn] of cases) {
    assert.equal(new FilledDown(text, FORMULA).goesOn(5, below), goesOn, text)
    assert.equal(
      new FilledDown(text, FORMULA).goesOnIn(5, `<f>${esc(below)}</f>`, 3, esc(below).length + 3),
      goesOn,
      text,
    )
  }
  const inFile: [text: string, below: string, goesOn: boolean][] = [
    ['IF(A1>1,"<&",B1)', 'IF(A2>1,"&lt;&amp;",B2)', true],
    ['IF(A1>1,"<&",B1)', 'IF(A2&gt;1,"&lt;&amp;",B2)', true],
    ['IF(A1>1,"<&",B1)', 'IF(A2&gt;1,&quot;&lt;&amp;&quot;,B2)', true],
    ['A1="&gt;"', 'A2="&gt;"', false],
  ]
  for (const [text, below, goesOn] of inFile) {
    assert.equal(new FilledDown(text, FORMULA).goesOnIn(5, below, 0, below.length), goesOn, below)
  }
  assert.equal(new FilledDown('A1', FORMULA).goesOn(6, 'A3'), false)
})
