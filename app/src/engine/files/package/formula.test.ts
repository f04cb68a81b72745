import assert from 'node:assert/strict'
import { test } from 'node:test'
import '../../index.ts'
import { parse, print } from '../../parser/index.ts'
import {
  fileFormula,
  fitsFile,
  fromExcelFormula,
  legacyIntersect,
  type NameLookup,
  parseFileFormula,
  ruleFormula,
  UnfitFormula,
} from './formula.ts'
import { decodeRange, decodeRef, encodeRange, splitAreas } from './references.ts'

const names: NameLookup = {
  isDefined: name => /^(rate|area)$/i.test(name),
  isArea: name => /^area$/i.test(name),
}

// What people see, and what the file says; "{}" marks an array formula.
const FORMULAS: [string, string][] = [
  ['A1+1', 'A1+1'],
  ['SUM(A1:A3)', 'SUM(A1:A3)'],
  ['@A1:A10', 'A1:A10'],
  ['ISBLANK(@A1:A3)', 'ISBLANK(A1:A3)'],
  ['SUM(@A1:A9)', 'SUM(_xlfn.SINGLE(A1:A9))'],
  ['IF(@A:A>5,1,0)', 'IF(A:A>5,1,0)'],
  ['SEQUENCE(3)*@A1:A9', '{_xlfn.SEQUENCE(3)*_xlfn.SINGLE(A1:A9)}'],
  ['@MyRange', '_xlfn.SINGLE(MyRange)'],
  ['@Area*2', 'Area*2'],
  ['@Table1[Qty]', 'Table1[Qty]'],
  ['Table1[Qty]*2', '{Table1[Qty]*2}'],
  ['Table1[@Qty]*2', 'Table1[[#This Row],[Qty]]*2'],
  ['@(A1:A3)', '_xlfn.SINGLE((A1:A3))'],
  ['A1#', '{_xlfn.ANCHORARRAY(A1)}'],
  ["SUM('Sheet1 (2)'!A1#)", "{SUM(_xlfn.ANCHORARRAY('Sheet1 (2)'!A1))}"],
  ['FILTER(A1:A9,B1:B9>0)', '{_xlfn._xlws.FILTER(A1:A9,B1:B9>0)}'],
  ['CONCAT(A1,B1)', '_xlfn.CONCAT(A1,B1)'],
  ['LET(x,2,x*A1)', '_xlfn.LET(_xlpm.x,2,_xlpm.x*A1)'],
  ['LET(sum,1,sum+1)', '_xlfn.LET(_xlpm.sum,1,_xlpm.sum+1)'],
  ['LAMBDA(a,b,a+b)(1,2)', '_xlfn.LAMBDA(_xlpm.a,_xlpm.b,_xlpm.a+_xlpm.b)(1,2)'],
  ['LET(f,LAMBDA(x,x+1),f(2))', '_xlfn.LET(_xlpm.f,_xlfn.LAMBDA(_xlpm.x,_xlpm.x+1),_xlpm.f(2))'],
  ['SWITCH(A1,1,"one",2,"two","?")', '_xlfn.SWITCH(A1,1,"one",2,"two","?")'],
  ['MAP(A1:A3,B1:B3,LAMBDA(a,b,a+b))', '{_xlfn.MAP(A1:A3,B1:B3,_xlfn.LAMBDA(_xlpm.a,_xlpm.b,_xlpm.a+_xlpm.b))}'],
  ['BYROW(A1:C3,SUM)', '{_xlfn.BYROW(A1:C3,_xleta.SUM)}'],
  ['Rate*2', 'Rate*2'],
  ['SUM(A1:A9*B1:B9)', '{SUM(A1:A9*B1:B9)}'],
  ['SUMPRODUCT(A1:A9*B1:B9)', 'SUMPRODUCT(A1:A9*B1:B9)'],
  ['SUM(IF(A1:A3>0,1,0))', '{SUM(IF(A1:A3>0,1,0))}'],
  ['INDEX(A:A,MATCH(1,B:B,0))', 'INDEX(A:A,MATCH(1,B:B,0))'],
  ['@INDEX(A1:A9,B1)', 'INDEX(A1:A9,B1)'],
  ['SUBSTITUTE(A1,"_xlfn.","")&T.TEST(A1:A3,B1:B3,1,1)', 'SUBSTITUTE(A1,"_xlfn.","")&_xlfn.T.TEST(A1:A3,B1:B3,1,1)'],
]

test('formulas are written as the file wants them and come back the same', () => {
  for (const [shown, stored] of FORMULAS) {
    const tree = parse(`=${shown}`)
    const { text, array } = fileFormula(tree, names)
    assert.ok(fitsFile(tree, text), shown)
    assert.equal(array ? `{${text}}` : text, stored, shown)
    const read = parseFileFormula(text)
    assert.equal(print(array ? read : legacyIntersect(read, names)), shown)
  }
})

test('formulas that other programs take for damage are not written', () => {
  for (const text of ['SUM(A2:9)', 'ROUND()']) assert.equal(fitsFile(parse(text), text), false, text)
})

test('formulas from before arrays spilled take one cell of a range', () => {
  const cases: [string, string][] = [
    ['A1:A9', '@A1:A9'],
    ['ABS(A1:A3)', 'ABS(@A1:A3)'],
    ['SUM(ABS(A1:A3))', 'SUM(ABS(A1:A3))'],
    ['ROW(B5:B9)', 'ROW(B5)'],
    ['IFERROR(VLOOKUP(A:A,D:E,2,0),"")', 'IFERROR(VLOOKUP(@A:A,D:E,2,0),"")'],
    ['IF(A:A>0,B:B,Area)', 'IF(@A:A>0,@B:B,@Area)'],
    ['INDIRECT(A1)', '@INDIRECT(A1)'],
    ['OFFSET(A1,1,1)*2', 'OFFSET(A1,1,1)*2'],
    ['Table1[Qty]*2', '@Table1[Qty]*2'],
    ['INDEX(Table1[Qty],MATCH(A1,B:B,0))', 'INDEX(Table1[Qty],MATCH(A1,B:B,0))'],
    ['-(B1:B3)+1', '-(@B1:B3)+1'],
  ]
  for (const [stored, shown] of cases) assert.equal(print(legacyIntersect(parse(stored), names)), shown)
  const sum = parse('SUM(A1:A9)')
  assert.equal(legacyIntersect(sum), sum)
  assert.equal(fromExcelFormula('_xlfn.ANCHORARRAY(INDEX(A:A,1))'), 'ANCHORARRAY(INDEX(A:A,1))')
  assert.equal(ruleFormula('=IFNA(A1,1)'), '_xlfn.IFNA(A1,1)')
  assert.equal(ruleFormula('=IFNA(A1,'), 'IFNA(A1,')
  assert.throws(() => ruleFormula('=SUM(A2:9)>1'), UnfitFormula)
})

test('A1 texts of parts', () => {
  assert.deepEqual(decodeRef('$B$7'), { r: 6, c: 1 })
  for (const text of ['XFE1', 'A1048577', 'A0', 'A', 'Sheet1!A1', '']) assert.equal(decodeRef(text), null, text)
  const ranges: [string, string | null][] = [
    ['C3:A1', 'A1:C3'],
    ['B2', 'B2'],
    ['B:D', 'B1:D1048576'],
    ['3:5', 'A3:XFD5'],
    ['XFC1:XFF9999999', 'XFC1:XFD1048576'],
    ['Sheet1!A1', null],
  ]
  for (const [text, expected] of ranges) {
    const rect = decodeRange(text)
    assert.equal(rect && encodeRange(rect), expected, text)
  }
  assert.deepEqual(splitAreas("'Sales, EU'!$A$1:$C$5, Sheet2!$1:$3"), ["'Sales, EU'!$A$1:$C$5", 'Sheet2!$1:$3'])
})
