import assert from 'node:assert/strict'
import { test } from 'node:test'
import { type FormulaCase, mismatches } from '../formula-cases.ts'

const rows = [
  [3, 'c', 10],
  [1, 'a', 20],
  [null, 'B', 20],
  [2, 'b', 10],
]
const check = (cases: FormulaCase[]) => assert.deepEqual(mismatches(rows, cases), [])

test('FILTER keeps rows or columns', () => {
  check([
    [
      '=FILTER(A1:B4,A1:A4>1)',
      [
        [3, 'c'],
        [2, 'b'],
      ],
    ],
    ['=FILTER(A1:B4,A1:A4>99)', '#CALC!'],
    ['=FILTER(A1:B4,A1:A4>99,)', '#CALC!'],
    ['=FILTER(A1:B4,A1:A4>99,"none")', 'none'],
    ['=FILTER(A1:B2,{FALSE,TRUE})', [['c'], ['a']]],
    ['=FILTER(A1:B4,A1:A3>2)', '#VALUE!'],
    ['=FILTER(A1:B2,{"yes";TRUE})', '#VALUE!'],
    ['=FILTER(A:A,A:A>1)', [[3], [2]]],
  ])
})

test('sorting is stable, ignores letter case and leaves blanks at the end', () => {
  check([
    ['=SORT({3;1;2})', [[1], [2], [3]]],
    ['=SORT(A1:A4)', [[1], [2], [3], [0]]],
    ['=SORT(A1:A4,1,-1)', [[3], [2], [1], [0]]],
    ['=SORT(A1:A4,,-1)', [[3], [2], [1], [0]]],
    ['=SORT({2;"b";TRUE;1;"A"})', [[1], [2], ['A'], ['b'], [true]]],
    [
      '=SORT(B1:C4,{2,1},{1,-1})',
      [
        ['c', 10],
        ['b', 10],
        ['B', 20],
        ['a', 20],
      ],
    ],
    ['=SORT(A1:C4,4)', '#VALUE!'],
    ['=SORT(A1:C4,"x")', '#VALUE!'],
    ['=SORT({3,1,2},1,1,TRUE)', [[1, 2, 3]]],
    ['=SORTBY({"a";"b";"c"},{3;1;2})', [['b'], ['c'], ['a']]],
    ['=SORTBY(B1:B4,C1:C4,-1,B1:B4,1)', [['a'], ['B'], ['b'], ['c']]],
    ['=SORTBY(A1:A3,B1:B4)', '#VALUE!'],
  ])
})

test('UNIQUE tells numbers from texts and keeps the first spelling', () => {
  check([
    ['=UNIQUE({"a";"A";"b";"a"})', [['a'], ['b']]],
    ['=UNIQUE({"a";"A";"b";"a"},,TRUE)', [['b']]],
    ['=UNIQUE({1;"1"})', [[1], ['1']]],
    ['=UNIQUE({1,1;1,1},TRUE)', [[1], [1]]],
    [
      '=UNIQUE({1,2;1,3;1,2})',
      [
        [1, 2],
        [1, 3],
      ],
    ],
    ['=UNIQUE({1;1},,TRUE)', '#CALC!'],
  ])
})

test('arrays cut and put together', () => {
  check([
    ['=TAKE({1;2;3},2)', [[1], [2]]],
    ['=TAKE({1;2;3},-1)', 3],
    ['=TAKE({1;2;3},5)', [[1], [2], [3]]],
    ['=TAKE({1,2;3,4},,-1)', [[2], [4]]],
    ['=TAKE({1;2;3},0)', '#CALC!'],
    ['=TAKE({1;2;3},D1)', '#CALC!'],
    ['=DROP({1;2;3},-1)', [[1], [2]]],
    ['=DROP({1;2;3},3)', '#CALC!'],
    ['=DROP({1;2;3},D1)', [[1], [2], [3]]],
    ['=CHOOSEROWS({1;2;3},-1,1,1)', [[3], [1], [1]]],
    ['=CHOOSEROWS({1;2;3},4)', '#VALUE!'],
    ['=CHOOSECOLS({1,2},0)', '#VALUE!'],
    [
      '=CHOOSECOLS(A1:C2,{3,2})',
      [
        [10, 'c'],
        [20, 'a'],
      ],
    ],
    [
      '=VSTACK({1,2},{3})',
      [
        [1, 2],
        [3, '#N/A'],
      ],
    ],
    [
      '=HSTACK({1;2},{3})',
      [
        [1, 3],
        [2, '#N/A'],
      ],
    ],
    ['=TOCOL({1,2;3,4})', [[1], [2], [3], [4]]],
    ['=TOCOL({1,2;3,4},,TRUE)', [[1], [3], [2], [4]]],
    ['=TOROW(A1:A4,1)', [[3, 1, 2]]],
    ['=TOROW({1,#N/A,2},2)', [[1, 2]]],
    ['=TOCOL(D1:D4,1)', '#CALC!'],
    [
      '=WRAPROWS({1,2,3,4,5},2)',
      [
        [1, 2],
        [3, 4],
        [5, '#N/A'],
      ],
    ],
    [
      '=WRAPCOLS({1,2,3,4,5},2)',
      [
        [1, 3, 5],
        [2, 4, '#N/A'],
      ],
    ],
    [
      '=WRAPROWS({1,2,3},2,0)',
      [
        [1, 2],
        [3, 0],
      ],
    ],
    ['=WRAPROWS({1,2},0)', '#VALUE!'],
    [
      '=EXPAND({1,2},2)',
      [
        [1, 2],
        ['#N/A', '#N/A'],
      ],
    ],
    [
      '=EXPAND({1,2},2,3,0)',
      [
        [1, 2, 0],
        [0, 0, 0],
      ],
    ],
    ['=EXPAND({1,2;3,4},1)', '#VALUE!'],
    ['=EXPAND(1,1E+6,1E+6)', '#NUM!'],
  ])
})
