import assert from 'node:assert/strict'
import { test } from 'node:test'
import type { Node } from '../types.ts'
import { adjustAst, ParseError, parse, print, printFile, shiftAst, someNode, tokenize, tryRef } from './index.ts'

test('typed formulas get one canonical text', () => {
  const cases: [string, string][] = [
    ['=sum(a1 : b2,3)', 'SUM(A1:B2,3)'],
    ['a1+1', 'A1+1'],
    ['=+a1', 'A1'],
    ['=1.50', '1.5'],
    ['=1e3', '1000'],
    ['=1.23456789012345678', '1.23456789012346'],
    ["='Sheet 1'!a1", "'Sheet 1'!A1"],
    ['=sheet1!A1', 'sheet1!A1'],
    ["='Sheet1'!$a:b+O!2:$5", 'Sheet1!$A:B+O!2:$5'],
    ["='O''Brien'!a1:'A1'!B2", "'O''Brien'!A1:'A1'!B2"],
    ['=myName*2', 'myName*2'],
    ['={1,"a";TRUE,#n/a}', '{1,"a";TRUE,#N/A}'],
    ['={-1,+2;#getting_data,"say ""hi"""}', '{-1,2;#VALUE!,"say ""hi"""}'],
    ['=#getting_data', '#GETTING_DATA'],
    ['=_xlfn.XLOOKUP(1,A:A,B:B)', 'XLOOKUP(1,A:A,B:B)'],
    ['=_xlfn._xlws.sort(a1#)', 'SORT(A1#)'],
    ['=SUM(a1#:b2#)+SUM(a1:Data!b2#)', 'SUM(A1#:B2#)+SUM(A1:Data!B2#)'],
    ['=SUM (A1)', 'SUM(A1)'],
    ['=f(,)+f(1,)+f()', 'F(,)+F(1,)+F()'],
    ['=LAMBDA(x,x*2)(3)', 'LAMBDA(x,x*2)(3)'],
    ['=XFD1048576&XFE1&A0', 'XFD1048576&XFE1&A0'],
    ['=a1:b1048577', 'a1:b1048577'],
    ['=Sheet2!#ref!+1', 'Sheet2!#REF!+1'],
    ['=-@a1%%', '-@A1%%'],
    ['="two\nlines"', '"two\nlines"'],
    ['=[ @Qty ]*[@ Unit price]', '[@[Qty ]]*[@[Unit price]]'],
    ['=Table1[[#headers], [ Region]:[Sales]]', 'Table1[[#Headers],[ Region]:[Sales]]'],
    ["=Table1[Q1 '[est']]", "Table1[[Q1 '[est']]]"],
    ['=constructor+__proto__(1)', 'constructor+__PROTO__(1)'],
  ]
  for (const [typed, text] of cases) {
    assert.equal(print(parse(typed)), text)
    assert.equal(print(parse(text)), text)
  }
})

test('operators bind as their ranks say', () => {
  /** Every operation in brackets, so that the shape of the tree shows. */
  const shape = (node: Node): string => {
    if (node.t === 'bin') return `(${shape(node.a)}${node.op}${shape(node.b)})`
    return node.t === 'neg' ? `(-${shape(node.a)})` : print(node)
  }
  const cases: [string, string][] = [
    ['2^3^2', '((2^3)^2)'],
    ['-2^2', '((-2)^2)'],
    ['2^-1', '(2^(-1))'],
    ['1&2=12', '((1&2)=12)'],
    ['1-2*3+4<>5', '(((1-(2*3))+4)<>5)'],
    ['-A1:INDEX(B:B,2)', '(-(A1:INDEX(B:B,2)))'],
  ]
  for (const [formula, expected] of cases) assert.equal(shape(parse(formula)), expected)
})

test('references keep their corners as written', () => {
  const cell = { t: 'ref', sheet: undefined, r1: 2, c1: 1, r2: 2, c2: 1, ar1: true, ac1: false, ar2: true, ac2: false }
  assert.deepEqual(parse('b$3'), { ...cell, kind: 'cell' })
  assert.deepEqual(parse('B$3:$A1'), { ...cell, r2: 0, c2: 0, ar2: false, ac2: true, kind: 'range' })
  assert.deepEqual(parse('C:$A'), { ...cell, r1: 0, c1: 2, r2: 1048575, c2: 0, ac2: true, kind: 'cols' })
  assert.deepEqual(parse('10:$30'), {
    ...cell,
    r1: 9,
    c1: 0,
    r2: 29,
    c2: 16383,
    ar1: false,
    ac1: true,
    ac2: true,
    kind: 'rows',
  })
  // The editor frames each of these.
  assert.deepEqual(
    tokenize('SUM(A1,B2:C3)*[x]&"D4"').flatMap(token => (token.kind === 'node' ? [print(token.value)] : [])),
    ['A1', 'B2:C3', '[x]'],
  )
  assert.equal(tryRef('1+data!B2*3', 2)?.end, 9)
  assert.deepEqual([tryRef('LOG10(2)', 0), tryRef('A1.5', 0), tryRef('XFE1', 0)], [null, null, null])
})

test('a name that begins like a cell can end a range', () => {
  for (const formula of ['A1:Q1Total', 'A1:LOG10(5)', "A1:'B2'!C3"]) {
    const tree = parse(formula)
    assert.equal(tree.t === 'bin' && tree.a.t, 'ref', formula)
  }
})

test('a formula that cannot be read says why', () => {
  const cases: [string, string][] = [
    ['="a', 'Missing closing quote'],
    ['=1 2 §', 'Unexpected character §'],
    ["='a", "Unexpected character '"],
    ['=Sheet1!total(1)', 'Unexpected character !'],
    ['=Sheet1!5', 'Bad reference'],
    ["='[1]Test order'!A1", 'Bad reference'],
    ['=Table1[x', 'Missing ]'],
    ['=Table1[[x]', 'Missing ]'],
    ['=Table1[x[y]]', 'Bad table reference'],
    ['=Table1[[x]y]', 'Bad table reference'],
    ['=SUM(1', 'Expected ")"'],
    ['=(1', 'Expected ")"'],
    ['=IF(A1;1;2)', 'Arguments are separated by commas, not by semicolons'],
    ['={1', 'Expected "}"'],
    ['={-"a"}', 'Bad array constant'],
    ['={1:2}', 'Bad array constant'],
    ['={}', 'Bad array constant'],
    ['={1,2;3}', 'Array rows must be the same size'],
    ['=', 'Formula is incomplete'],
    ['=1+', 'Formula is incomplete'],
    ['=)', 'Unexpected )'],
    ['=1 2', 'Unexpected 2'],
    ['=TRUE FALSE', 'Unexpected false'],
    ['=A1 b1', 'Unexpected B1'],
    ['=A1:-B2', 'Unexpected -'],
  ]
  for (const [formula, message] of cases) {
    assert.throws(() => parse(formula), { name: 'ParseError', message }, formula)
  }
})

test('no length or depth of formula exhausts the stack', () => {
  const terms = Array.from({ length: 4000 }, (_, i) => `A${i + 1}`)
  for (const text of [
    terms.join('&'),
    `${'('.repeat(500)}A1${')'.repeat(500)}`,
    `${'IF(A1,'.repeat(500)}2${')'.repeat(500)}`,
  ]) {
    const tree = parse(text)
    assert.equal(print(tree), text)
    assert.ok(!someNode(tree, node => node.t === 'str'))
    assert.equal(print(shiftAst(shiftAst(tree, 1, 1), -1, -1)), text)
  }
  for (const text of [
    '('.repeat(1e5),
    '-'.repeat(1e5),
    `A1${'%'.repeat(1e5)}`,
    `A1${':A1:A1'.repeat(1e4)}`,
    'f('.repeat(1e5),
  ]) {
    assert.throws(() => parse(text), ParseError)
  }
})

/** Repeatable random numbers from 0 up to 1. */
function random(seed: number): () => number {
  let state = seed
  return () => {
    state = Math.imul(state ^ (state >>> 15), state | 1) + 0x6d2b79f5
    return ((state ^ (state >>> 14)) >>> 0) / 2 ** 32
  }
}

test('formulas keep their blanks and line breaks', () => {
  for (const text of [
    ' SUM( A1:B2 , 3 )',
    'LET(\n  rate, 0.19,\n  net,  A1 ,\n  net * (1 + rate)\n)',
    '- A1 +  ( B1 )  % & " a  b "',
    'PI( ) + F(\t, )',
    'SUM({1, 2;\n 3, 4}, { 1 })',
    'A1# : B1 *  @ C1:C9',
    'LAMBDA( x , x*2 ) ( 3 )',
    'IF(A1 >= 1,\r\n"x",\r\n"y")',
  ]) {
    assert.equal(print(parse(`=${text}`)), text)
    assert.equal(print(shiftAst(shiftAst(parse(text), 1, 1), -1, -1)), text)
  }
  assert.equal(print(shiftAst(parse('=SUM( A1:A9, \nB1 )'), 2, 1)), 'SUM( B3:B11, \nC3 )')
})

test('every text that is printed parses back to the same text', () => {
  const pieces = [
    ...[
      'a1',
      '$B$3',
      'b$2',
      'a',
      'B',
      'XFD',
      '1',
      '3',
      '1.5',
      '1e5',
      '0',
      '12345678901234567',
      'a0',
      'log10',
      'q1total',
      'x.y',
    ],
    ...[
      '\\z',
      'É',
      'true',
      '"q""x"',
      '#ref!',
      '#n/a',
      "'My Sheet'!",
      'b2!',
      'Data!',
      'sum(',
      'log10(',
      '_xlfn.',
      '{1,-2;"a",#N/A}',
    ],
    ...['(', ')', ')', ',', ':', ':', '+', '-', '*', '^', '&', '=', '<', '>', '%', '#', '@', ' ', ' ', '\n'],
    ...[
      'Table1[Sales]',
      '[@Qty]',
      '[[#Headers],[a]:[b]]',
      '[[ x]]',
      '[[]]',
      "['#All]",
      '[[#all]:[b]]',
      "[a']b]",
      '[@]',
      '[]',
    ],
  ]
  const next = random(1)
  let read = 0
  for (let i = 0; i < 60_000; i++) {
    const length = 1 + Math.floor(next() * 8)
    const typed = Array.from({ length }, () => pieces[Math.floor(next() * pieces.length)]).join('')
    let tree: Node
    try {
      tree = parse(typed)
    } catch (error) {
      assert.ok(error instanceof ParseError, typed)
      continue
    }
    read++
    const moved = [tree, shiftAst(tree, -1, 1), adjustAst(tree, 'Data', 'Data', 'row', 0, -1)]
    for (const text of moved.map(print)) assert.equal(print(parse(text)), text, typed)
    // Other than text, no part of the formula may read differently either.
    if (!/[\d.]e\d/.test(typed)) assert.deepEqual(parse(print(tree)), tree, typed)
  }
  assert.ok(read > 5_000)
})

test('files name the table of every structured reference', () => {
  const cases: [string, string][] = [
    ['Table1[@Qty]*2', 'Table1[[#This Row],[Qty]]*2'],
    ['Table1[@]', 'Table1[#This Row]'],
    ['Table1[@[First]:[Last]]', 'Table1[[#This Row],[First]:[Last]]'],
    ['Table1[#totals]', 'Table1[#Totals]'],
    ['Table1[]', 'Table1[]'],
  ]
  for (const [typed, file] of cases) assert.equal(printFile(parse(typed)), file)
})

test('files have sheets in quotes that are called like cells in the other notation', () => {
  const formula = 'SUM(RC!A1:B2)+r1c1!Rate+C!A:A+Race!A1+R2D2!A1'
  assert.equal(printFile(parse(formula)), "SUM('RC'!A1:B2)+'r1c1'!Rate+'C'!A:A+Race!A1+R2D2!A1")
  assert.equal(print(parse(formula)), formula)
})
