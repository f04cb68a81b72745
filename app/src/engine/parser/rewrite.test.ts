import assert from 'node:assert/strict'
import { test } from 'node:test'
import {
  adjustAst,
  deletedRef,
  deleteSheetInAst,
  keep,
  keptFormula,
  mapSrefs,
  parse,
  parseSaved,
  print,
  renameSheetInAst,
  shiftAst,
  shiftHere,
} from './index.ts'

test('a copied formula moves its relative references', () => {
  const cases: [string, number, number, string][] = [
    ['A1+$A$1+A$1+$A1', 1, 1, 'B2+$A$1+B$1+$A2'],
    ['A1', -1, 0, '#REF!'],
    ['Data!A1:B2', 0, -1, 'Data!#REF!'],
    ['SUM(A1:XFD1)', 0, 1, 'SUM(#REF!)'],
    ['SUM(A:A)', 1, 0, 'SUM(A:A)'],
    ['SUM(A:A)', 1, 1, 'SUM(B:B)'],
    ['SUM(1:1)', 0, 1, 'SUM(1:1)'],
    ['SUM(1:$1)', 2, 1, 'SUM(3:$1)'],
    ['SUM(Table1[Sales])*[@Qty]', 5, 5, 'SUM(Table1[Sales])*[@Qty]'],
    ['IF(A1,-(B1%),C1#)&LAMBDA(x,x+A1)(A1)', 1, 0, 'IF(A2,-(B2%),C2#)&LAMBDA(x,x+A2)(A2)'],
  ]
  for (const [formula, dr, dc, expected] of cases) {
    const tree = parse(formula)
    assert.equal(print(shiftAst(tree, dr, dc)), expected)
    assert.equal(print(tree), formula, 'the tree that was given stays as it is')
  }
  // A record that is sorted goes on reading the same cells of other workbooks.
  assert.equal(print(shiftHere(parseSaved('=[1]Prices!B2*C2'), 3, 0)), '[1]Prices!B2*C5')
})

test('references follow inserted and deleted rows and columns', () => {
  const cases: [string, 'row' | 'col', number, number, string][] = [
    ['A5', 'row', 2, 2, 'A7'],
    ['SUM($A$1:A10)', 'row', 2, 2, 'SUM($A$1:A12)'],
    ['A2', 'row', 2, 2, 'A2'],
    ['SUM(A1:A10)', 'row', 2, -2, 'SUM(A1:A8)'],
    ['SUM(A3:A10)', 'row', 2, -2, 'SUM(A3:A8)'],
    ['SUM(A1:A4)', 'row', 2, -2, 'SUM(A1:A2)'],
    ['SUM(A10:A3)', 'row', 2, -2, 'SUM(A8:A3)'],
    ['A3+A4+A5', 'row', 2, -2, '#REF!+#REF!+A3'],
    ['SUM(A1:C1)', 'col', 1, -1, 'SUM(A1:B1)'],
    // What names the records of a list group by group goes on without a group.
    ['SUM(A$1:A$2,A$4:A$4,A$6:A6)', 'row', 3, -1, 'SUM(A$1:A$2,A$5:A5)'],
    ['SUBTOTAL(9,A4:A4,A6:A7)', 'row', 3, -1, 'SUBTOTAL(9,A5:A6)'],
    ['SUM(A4:A4,B6:B7)+SUM(A4,A6)', 'row', 3, -1, 'SUM(#REF!,B5:B6)+SUM(#REF!,A5)'],
    ['SUM(A3:A3,A4:A4)', 'row', 2, -2, 'SUM(#REF!,#REF!)'],
    ['SUM(A3:A4,A6:A7,-SUM(B3:B4,B6:B7))', 'row', 2, -2, 'SUM(A4:A5,-SUM(B4:B5))'],
    ['SUM(B:C,2:3)', 'col', 1, -1, 'SUM(B:B,2:3)'],
    ['SUM(B:C,2:3)', 'row', 1, 1, 'SUM(B:C,3:4)'],
    ['sheet1!A5+Other!A5', 'row', 0, 1, 'sheet1!A6+Other!A5'],
    // What an insertion pushes past the edge is cut there; further rows do not exist.
    ['SUM(A2:A1048576)', 'row', 0, 1, 'SUM(A3:A1048576)'],
    ['SUM(A1:XFD1)+XFD1', 'col', 0, 1, 'SUM(B1:XFD1)+#REF!'],
  ]
  for (const [formula, axis, at, count, expected] of cases) {
    assert.equal(print(adjustAst(parse(formula), 'Sheet1', 'SHEET1', axis, at, count)), expected)
  }
  assert.equal(print(adjustAst(parse('A5+Sheet1!A5'), 'Other', 'Sheet1', 'row', 0, 1)), 'A5+Sheet1!A6')
})

test('references and names follow their sheet', () => {
  const tree = parse('data!A1+Data!Rate+Data2!A1+Data')
  assert.equal(print(renameSheetInAst(tree, 'DATA', 'Q1 Sales')), "'Q1 Sales'!A1+'Q1 Sales'!Rate+Data2!A1+Data")
  assert.equal(print(deleteSheetInAst(tree, 'data')), 'data!#REF!+Data!#REF!+Data2!A1+Data')
})

test('a reference that takes the place of a called function still reads as one', () => {
  const text = print(mapSrefs(parse('Table1[f](1)'), () => deletedRef('Data')))
  assert.equal(print(parse(text)), text)
})

test('formulas that are kept as texts follow their sheets, and other workbooks keep theirs', () => {
  const kept = keep("SUM((Data!A1,'data'!B2,[1]Data!C3,'[1]Data'!D4,Data2!E5))&\"Data!\"", 'Data!A1')
  const texts = [renameSheetInAst(kept, 'Data', 'Q1 Sales'), deleteSheetInAst(kept, 'Data')].map(tree => [
    keptFormula(tree),
    tree.t === 'fn' && tree.args[1],
  ])
  const text = (one: string, two: string) => `SUM((${one}A1,${two}B2,[1]Data!C3,'[1]Data'!D4,Data2!E5))&"Data!"`
  const value = { t: 'str', v: 'Data!A1' }
  assert.deepEqual(texts, [
    [{ t: 'str', v: text("'Q1 Sales'!", "'Q1 Sales'!") }, value],
    [{ t: 'str', v: text('#REF!', '#REF!') }, value],
  ])
})

test('references through several sheets, and errors, keep their meaning in kept formulas', () => {
  const order = ['Jan', 'Feb', 'Mar', 'Value']
  const cases: [text: string, sheet: string, renamed: string, deleted: string][] = [
    ['SUM(Jan:Mar!A1)', 'Jan', "SUM('Q 1:Mar'!A1)", 'SUM(Feb:Mar!A1)'],
    ["SUM('Jan:Mar'!A1)", 'Mar', "SUM('Jan:Q 1'!A1)", 'SUM(Jan:Feb!A1)'],
    ['SUM(Jan:Mar!A1)', 'Feb', 'SUM(Jan:Mar!A1)', 'SUM(Jan:Mar!A1)'],
    ['SUM([1]Jan:Mar!A1)', 'Mar', 'SUM([1]Jan:Mar!A1)', 'SUM([1]Jan:Mar!A1)'],
    ['(Jan!A1:Jan!B2,#VALUE!)', 'Jan', "('Q 1'!A1:'Q 1'!B2,#VALUE!)", '(#REF!A1:#REF!B2,#VALUE!)'],
    ['IFNA((A1,B1),#VALUE!)', 'Value', 'IFNA((A1,B1),#VALUE!)', 'IFNA((A1,B1),#VALUE!)'],
  ]
  for (const [text, sheet, renamed, deleted] of cases) {
    const kept = keep(text, 1)
    const texts = [renameSheetInAst(kept, sheet, 'Q 1'), deleteSheetInAst(kept, sheet, order)].map(keptFormula)
    assert.deepEqual(
      texts.map(tree => tree.t === 'str' && tree.v),
      [renamed, deleted],
      text,
    )
  }
})
