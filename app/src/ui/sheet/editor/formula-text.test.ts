import assert from 'node:assert/strict'
import { test } from 'node:test'
import type { EditedText } from './edit-history.ts'
import {
  callAround,
  cycleAbsolute,
  expectsReference,
  isFormula,
  parametersIn,
  tableFragment,
  wordAround,
  wordBefore,
} from './formula-text.ts'

/** A text with "|" where the caret is. */
function at(marked: string): [text: string, caret: number] {
  const caret = marked.indexOf('|')
  return [marked.replace('|', ''), caret]
}

test('F4 moves the "$" signs of the address at the caret', () => {
  for (const steps of [
    ['=A1|', '=$A$1|', '=A$1|', '=$A1|', '=A1|'],
    ['=SUM(B2:C3|)', '=SUM(B2:$C$3|)'],
    ['=|ab12+C3', '=$ab$12|+C3'],
    ['=SUM(B:D|)', '=SUM($B:$D|)', '=SUM(B:D|)'],
    ['=SUM(2:4|)', '=SUM($2:$4|)'],
  ]) {
    for (const [i, next] of steps.slice(1).entries()) {
      const [text, caret] = at(next)
      assert.deepEqual(cycleAbsolute(...at(steps[i]!)), { text, start: caret, end: caret }, steps[i])
    }
  }
  assert.equal(cycleAbsolute(...at('=SUM|(B2)')), null)
})

/** A text with "|" on both sides of what is selected. */
function selected(marked: string): EditedText {
  const start = marked.indexOf('|')
  return { text: marked.replaceAll('|', ''), start, end: marked.lastIndexOf('|') - 1 }
}

test('F4 moves the "$" signs of all selected addresses', () => {
  for (const [before, after] of [
    ['=SUM(|B2:$B$8|,C3)', '=SUM(|$B$2:$B$8|,C3)'],
    ['=|SUM($B$2:B8)|+C3', '=SUM(|B$2:B$8|)+C3'],
    ['=A1|+|A2', null],
    ["=SUM(|Sheet2!A1:A4|)+'Q1 A2'!B2", "=SUM(Sheet2!|$A$1:$A$4|)+'Q1 A2'!B2"],
    ["=|'Q1 A2'!B2|", "='Q1 A2'!|$B$2|"],
    ['=|LOG10(2)|', null],
  ] as const) {
    const { text, start, end } = selected(before)
    assert.deepEqual(cycleAbsolute(text, start, end), after && selected(after), before)
  }
})

test('a double click selects whole names and addresses', () => {
  for (const [clicked, whole] of [
    ['=A1+$|B|$8*2', '=A1+|$B$8|*2'],
    ['=|Tax|.Rate_1', '=|Tax.Rate_1|'],
    ['=|A1 |+2', '=|A1| +2'],
    ['=SUM|(|1)', '=SUM|(|1)'],
  ] as const) {
    const { text, start, end } = selected(clicked)
    const { start: from, end: to } = selected(whole)
    assert.deepEqual(wordAround(text, start, end), { start: from, end: to }, clicked)
  }
})

test('a reference can be pointed at where one may stand', () => {
  const cases: [string, boolean][] = [
    ['=|', true],
    ['=SUM( |', true],
    ['=A1,|', true],
    ['=A1|', false],
    ['|=A1', false],
    ['="a, |', false],
    ['="a"&|', true],
    ['="say ""hi, |', false],
  ]
  for (const [marked, expected] of cases) assert.equal(expectsReference(...at(marked)), expected, marked)
  for (const text of ['=', '+5', '-A1', '-(']) assert.ok(isFormula(text), text)
  for (const text of ['+', '-', '-5', 'A1', '']) assert.ok(!isFormula(text), text)
})

test('the word at the caret is what a completion replaces', () => {
  const cases: [string, string | undefined][] = [
    ['=su|', 'su'],
    ['=1+Sales_1.x|)', 'Sales_1.x'],
    ['=A1 b|', 'b'],
    ['=1su|', undefined],
    ['="total s|', undefined],
    ['su|', undefined],
    ['=|', undefined],
    ['=2*Añ|', 'Añ'],
  ]
  for (const [marked, word] of cases) assert.equal(wordBefore(...at(marked))?.word, word, marked)
})

test('an open bracket is a reference to a part of a table', () => {
  const cases: [string, object | null][] = [
    ['=SUM(Sales[Un|', { start: 5, table: 'Sales', at: '', part: 'Un' }],
    ['=[@|', { start: 1, table: '', at: '@', part: '' }],
    ['=Sales[@[Unit P|', { start: 1, table: 'Sales', at: '@', part: 'Unit P' }],
    ['=Sales[Qty]|', null],
    ['="[|', null],
  ]
  for (const [marked, expected] of cases) assert.deepEqual(tableFragment(...at(marked)), expected, marked)
})

test('functions that a formula names itself have parameters', () => {
  const formula = '=LET(add, LAMBDA( net, rate , net*(1+rate)), none,LAMBDA(3), add('
  assert.deepEqual([parametersIn(formula, 'ADD'), parametersIn(formula, 'NONE')], [['net', 'rate'], []])
  assert.equal(parametersIn(formula, 'NET'), null)
})

test('the tip follows the function and argument around the caret', () => {
  const cases: [string, [string, number] | null][] = [
    ['=sum(|', ['SUM', 0]],
    ['=IF(A1>0,"a,b",|', ['IF', 2]],
    ['=SUM(1,MAX(2,3),|', ['SUM', 2]],
    ['=SUM(1,MAX(2,|3),4)', ['MAX', 1]],
    ['=IF(A1="a,(b|', ['IF', 0]],
    ['=SUM(1)|', null],
    ['=(1,|', null],
    ['=SUM({1,2|', ['SUM', 0]],
    ['=SUM({1,2},{3;4|', ['SUM', 1]],
    ['=SUM(T[[#All],[a]],|', ['SUM', 1]],
    ['=Größe(1,|', ['GRÖßE', 1]],
  ]
  for (const [marked, expected] of cases) {
    const call = callAround(...at(marked))
    assert.deepEqual(call && [call.name, call.argument], expected, marked)
  }
})
