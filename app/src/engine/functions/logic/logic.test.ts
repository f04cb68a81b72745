import assert from 'node:assert/strict'
import { test } from 'node:test'
import { Workbook } from '../../index.ts'
import { type FormulaCase, filledWorkbook, mismatches } from '../formula-cases.ts'

const rows = [
  [1, 'TRUE', null],
  [2, null, null],
  [3, 'word', null],
]
const check = (cases: FormulaCase[]) => assert.deepEqual(mismatches(rows, cases), [])

test('a choice evaluates only what it needs and may answer a reference', () => {
  check([
    ['=IF(FALSE,1/0,2)', 2],
    ['=SUM(IF(TRUE,A1:A3))', 6],
    ['=IF(1)', true],
    ['=IF(0)', false],
    ['=IF(TRUE,,5)', 0],
    ['=IF({1,0},,5)', [[0, 5]]],
    ['=IF("yes",1,2)', '#VALUE!'],
    ['=IF(NA(),1,2)', '#N/A'],
    ['=IF(A1:A3>1,"big")', [[false], ['big'], ['big']]],
    [
      '=IF({TRUE,FALSE},{1,2},{3;4})',
      [
        [1, 3],
        [1, 4],
      ],
    ],
    ['=IFS(FALSE,1)', '#N/A'],
    ['=IFS(FALSE,1,TRUE)', '#N/A'],
    ['=IFS(A1:A3>2,"high",A1:A3>1,A1:A3*10,TRUE,"low")', [['low'], [20], ['high']]],
    ['=IFS(A1=2,1/0,A1=1,"one")', 'one'],
    ['=SWITCH(2,1,"a",2,"b")', 'b'],
    ['=SWITCH(3,1,"a","none")', 'none'],
    ['=SWITCH(3,1,"a")', '#N/A'],
    ['=SWITCH("B","b",1)', 1],
    ['=SWITCH(1,"1","text",TRUE,"truth",1,"number")', 'number'],
    ['=SWITCH(C1,0,"zero","","empty",C2,"blank")', 'blank'],
    ['=SWITCH(A1:A3,1,"a",3,"c","-")', [['a'], ['-'], ['c']]],
    ['=IFERROR(1/{1,0},0)', [[1, 0]]],
    ['=IFNA(1/0,0)', '#DIV/0!'],
    ['=SUM(IFERROR(1/0,A1:A2))', 3],
  ])
})

test('truth values are counted in references and read from arguments', () => {
  check([
    ['=AND()', '#VALUE!'],
    ['=AND(C1:C3)', '#VALUE!'],
    ['=AND(A1:B3)', true],
    ['=AND("TRUE",1)', true],
    ['=OR("word",1)', '#VALUE!'],
    ['=OR(B3:C3)', '#VALUE!'],
    ['=OR(FALSE,0,A1)', true],
    ['=XOR(TRUE,TRUE,TRUE)', true],
    ['=NOT(C1)', true],
    ['=NOT({1,0})', [[false, true]]],
  ])
})

test('names inside a formula', () => {
  check([
    ['=LET(x,2,y,x+1,x*y)', 6],
    ['=LET(x,1)', '#VALUE!'],
    ['=LET(x,1,y,2)', '#VALUE!'],
    ['=LET(x,1,LET(x,2,x))', 2],
    ['=LET(r,A1:A3,SUM(r)+ROWS(r))', 9],
    ['=LET(n,LAMBDA(x,x*2),n(4))', 8],
    ['=LAMBDA(x,x+1)(5)', 6],
    ['=LAMBDA(x,x)(1,2)', '#VALUE!'],
    ['=LAMBDA(x,y,ISOMITTED(y))(1)', true],
    ['=LAMBDA(x,x)', '#CALC!'],
    ['=LET(a,1,f,LAMBDA(x,x+a),a,5,f(1))', 2],
  ])
})

test('functions applied over arrays', () => {
  check([
    [
      '=MAP({1,2;3,4},LAMBDA(v,v*10))',
      [
        [10, 20],
        [30, 40],
      ],
    ],
    ['=MAP({1;2},{5},LAMBDA(a,b,a+b))', [[6], ['#N/A']]],
    ['=MAP(A1:A3,5)', '#VALUE!'],
    ['=MAP({-1,2},ABS)', [[1, 2]]],
    ['=REDUCE(0,{1,2,3},LAMBDA(a,b,a+b))', 6],
    ['=REDUCE(,{1,2},LAMBDA(a,b,IF(ISOMITTED(a),b,a*b)))', 2],
    ['=SCAN(0,{1,2,3},LAMBDA(a,b,a+b))', [[1, 3, 6]]],
    ['=BYROW({1,2;3,4},LAMBDA(r,SUM(r)))', [[3], [7]]],
    ['=BYCOL({1,2;3,4},SUM)', [[4, 6]]],
    ['=BYROW({1,2;3,4},LAMBDA(r,TAKE(r,1,1)))', [[1], [3]]],
    [
      '=MAKEARRAY(2,3,LAMBDA(r,c,r*c))',
      [
        [1, 2, 3],
        [2, 4, 6],
      ],
    ],
    ['=MAKEARRAY(0,1,LAMBDA(r,c,1))', '#VALUE!'],
    ['=MAKEARRAY(1E+6,1E+6,LAMBDA(r,c,1))', '#NUM!'],
  ])
})

test('functions that people define keep their letters', () => {
  const wb = filledWorkbook([])
  const sheet = wb.sheets[0]!
  wb.defineName('AddTax', '=LAMBDA(net,net*1.19)')
  wb.defineName('Größe', '=LAMBDA(x,x+1)')
  const cases: [typed: string, input: string, value: number][] = [
    ['=addtax(100)+sum(1)', '=AddTax(100)+SUM(1)', 120],
    ['=größe(1)', '=Größe(1)', 2],
    ['=LET(twice,LAMBDA(x,2*x),twice(4))', '=LET(twice,LAMBDA(x,2*x),twice(4))', 8],
  ]
  for (const [typed, input, value] of cases) {
    const cell = wb.setInput(sheet, 0, 0, typed)
    assert.deepEqual([cell.input, cell.result], [input, value])
    const saved = Workbook.deserialize(wb.serialize()).sheets[0]!.getCell(0, 0)!
    assert.deepEqual([saved.input, saved.result], [input, value])
  }
})
