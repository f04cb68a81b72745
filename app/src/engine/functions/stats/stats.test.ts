import assert from 'node:assert/strict'
import { test } from 'node:test'
import { type FormulaCase, mismatches } from '../formula-cases.ts'

const rows = [
  [2, 'x', 1, 10, null],
  [true, 'y', 2, 'n/a', '#DIV/0!'],
  ['x', null, 3, 30, '=""'],
  [null, null, 4, 50, 5],
]
const check = (cases: FormulaCase[], digits = 14) => assert.deepEqual(mismatches(rows, cases, digits), [])

test('averages and counts read texts, booleans and blanks by where they stand', () => {
  check([
    ['=AVERAGE(A1:A3)', 2],
    ['=AVERAGEA(A1:A3)', 1],
    ['=AVERAGE(B1:B4)', '#DIV/0!'],
    ['=AVERAGE("abc")', '#VALUE!'],
    ['=AVERAGE("4",2)', 3],
    ['=AVERAGE(C:C,E:E)', '#DIV/0!'],
    ['=AVERAGE()', '#VALUE!'],
    ['=COUNT(A1:A3)', 1],
    ['=COUNT(1,"2",TRUE,"x",)', 3],
    ['=COUNT(#N/A)', 0],
    ['=COUNTA(E1:E4)', 3],
    ['=COUNTBLANK(E1:E4)', 2],
    ['=COUNTBLANK(E:E)', 1048574],
    ['=COUNTBLANK({1,2})', '#VALUE!'],
    ['=MAX(B1:B4)', 0],
    ['=MAX(A1:A3,-1)', 2],
    ['=MINA(A1:A3)', 0],
    ['=MAX(-3,"-2")', -2],
    ['=MEDIAN(B1:B4)', '#NUM!'],
    ['=MEDIAN(C1:C4)', 2.5],
    ['=MODE(1,2,2,1)', 2],
    ['=MODE(1,2,3)', '#N/A'],
    ['=MODE.MULT(1,2,2,1,3)', [[1], [2]]],
  ])
  check([['=AVERAGE(0.1,0.2,0.3)', 0.2]], 17)
})

test('spread and shape', () => {
  check([
    ['=STDEV.S(5)', '#DIV/0!'],
    ['=STDEV.P(5)', 0],
    ['=VAR.S(0.1,0.1,0.1)', 0],
    ['=VAR.S(1E9+1,1E9+2,1E9+3)', 1],
    ['=STDEVA(A1:A3)', 1],
    ['=DEVSQ(B1:B4)', 0],
    ['=AVEDEV(B1:B4)', '#NUM!'],
    ['=AVEDEV(4,5,6,7,5,4,3)', 1.02040816326531],
    ['=GEOMEAN(4,5,8,7,11,4,3)', 5.47698696965696],
    ['=HARMEAN(4,5,8,7,11,4,3)', 5.028375962061728],
    ['=GEOMEAN(1,0)', '#NUM!'],
    ['=KURT(2,2,2,2)', '#NUM!'],
    ['=KURT(1,2,3)', '#DIV/0!'],
    ['=KURT(3,4,5,2,3,4,5,6,4,7)', -0.151799637208416],
    ['=SKEW(3,4,5,2,3,4,5,6,4,7)', 0.359543071406797],
    ['=STANDARDIZE({42,45},40,1.5)', [[1.33333333333333, 3.33333333333333]]],
    ['=STANDARDIZE(1,0,0)', '#NUM!'],
    ['=FISHER(0.75)', 0.972955074527657],
    ['=FISHER(1E-10)', 1e-10],
    ['=FISHER(1)', '#NUM!'],
    ['=FISHERINV(400)', 1],
    ['=FISHERINV(-400)', -1],
  ])
})

test('places in an ordered list', () => {
  check([
    ['=LARGE(C1:C4,{1,2})', [[4, 3]]],
    ['=LARGE(C1:C4,0.5)', 4],
    ['=LARGE(C1:C4,B3)', '#NUM!'],
    ['=SMALL(C1:C4,5)', '#NUM!'],
    ['=SMALL(C1:C4,C1:C2)', [[1], [2]]],
    ['=PERCENTILE.INC(C1:C4,0.5)', 2.5],
    ['=PERCENTILE.EXC(C1:C4,0.1)', '#NUM!'],
    ['=PERCENTILE.EXC(C1:C4,0.2)', 1],
    ['=PERCENTILE.EXC(SEQUENCE(48),1/49)', 1],
    ['=PERCENTILE.INC(C1:C4,C1:C2)', '#VALUE!'],
    ['=QUARTILE(C1:C4,1)', 1.75],
    ['=QUARTILE.INC(C1:C4,2.9)', 2.5],
    ['=QUARTILE.INC(C1:C4,5)', '#NUM!'],
    ['=QUARTILE.EXC(C1:C4,1)', 1.25],
    ['=QUARTILE.EXC(C1:C4,0)', '#NUM!'],
    ['=RANK(3,{1,3,5})', 2],
    ['=RANK(1,{1,3,5},1)', 1],
    ['=RANK(1,{1,3,5},)', 3],
    ['=RANK(4,{1,3,5})', '#N/A'],
    ['=RANK.AVG(3,{3,3,5})', 2.5],
    ['=PERCENTRANK.INC(C1:C4,2)', 0.333],
    ['=PERCENTRANK.INC(C1:C4,2,1)', 0.3],
    ['=PERCENTRANK.INC(C1:C4,2.5)', 0.5],
    ['=PERCENTRANK.INC(C1:C4,5)', '#N/A'],
    ['=PERCENTRANK.INC(SEQUENCE(101),30,2)', 0.29],
    ['=AGGREGATE(17,6,C1:C4,1)', 1.75],
  ])
})

test('two lists side by side', () => {
  check(
    [
      ['=CORREL(C1:C4,D1:D4)', 0.981980506061966],
      ['=CORREL({1,2,3},{0.1,0.2,0.3})', 1],
      ['=CORREL({0.1,0.1,0.1},{1,2,3})', '#DIV/0!'],
      ['=RSQ({2,2,2},{1,2,3})', '#NUM!'],
      ['=COVARIANCE.P({3,2,4,5,6},{9,7,12,15,17})', 5.2],
      ['=COVARIANCE.S({2,4,8},{5,11,12})', 9.66666666666667],
      ['=COVARIANCE.S({2},{5})', '#DIV/0!'],
      ['=SLOPE(D1:D4,C1:C4)', 12.8571428571429],
      ['=SLOPE({1,2,3},{1,2})', '#N/A'],
      ['=SLOPE({#N/A,2},{#REF!,2})', '#REF!'],
      ['=INTERCEPT({2,3,9,1,8},{6,5,11,7,5})', 0.0483870967741939],
      ['=STEYX({1,2},{1,2})', '#DIV/0!'],
      ['=FORECAST(4,{2,4,6},{1,2,3})', 8],
      ['=FORECAST(C1:C2,{2,4,6},{1,2,3})', '#VALUE!'],
      ['=FORECAST(#N/A,{2,4,6},{1,2,3})', '#N/A'],
      ['=TREND({1,2,3})', [[1, 2, 3]]],
      ['=TREND({1;2;3},{1;2;3},{4,5})', [[4, 5]]],
      ['=TREND({2;4},{1;2},3,FALSE)', 6],
      ['=TREND({3;4},{1;2},3,FALSE)', 6.6],
      ['=GROWTH({2;4;8},,4)', 16],
      ['=GROWTH({2;0;8})', [['#NUM!'], ['#NUM!'], ['#NUM!']]],
      ['=LOGEST({2;4;8})', [[2, 1]]],
      ['=LINEST({1,2},{1,2},TRUE,#N/A)', '#N/A'],
    ],
    13,
  )
  check(
    [
      [
        '=LINEST({1,2,4},{1,2,3},TRUE,TRUE)',
        [
          [1.5, -2 / 3],
          [0.288675134594813, 0.623609564462324],
          [0.964285714285714, 0.408248290463863],
          [27, 1],
          [4.5, 1 / 6],
        ],
      ],
    ],
    12,
  )
})

test('tests of samples', () => {
  check([
    ['=T.TEST({1,2,3},{1,2},2,1)', '#N/A'],
    ['=T.TEST(#N/A,{1,2},3,1)', '#NUM!'],
    ['=T.TEST(5,{1,2,3},2,2)', '#DIV/0!'],
    ['=T.TEST({3,4,5,8,9,1,2,4,5},{6,19,3,2,14,4,5,17,1},2,1)', 0.1960157849252821],
    ['=T.TEST(C1:C4,D1:D4,2,1)=T.TEST({1,3,4},{10,30,50},2,1)', true],
    ['=T.TEST({1,2,3},{2,3,4},2,1)', 0],
    ['=F.TEST({6,7,9,15,21},{20,28,31,38,40})', 0.648317846786175],
    ['=F.TEST({1,1,1},{1,2,3})', '#DIV/0!'],
    ['=CHISQ.TEST({58,35;11,25;10,23},{45.35,47.65;17.56,18.44;16.09,16.91})', 0.000308192017008309],
    ['=CHISQ.TEST({1},{1})', '#N/A'],
    ['=CHISQ.TEST({1,2},{1;2})', '#N/A'],
    ['=CHISQ.TEST({1,2,#REF!},{0,2,3})', '#DIV/0!'],
    ['=Z.TEST({1,2,3},2)', 0.5],
    ['=Z.TEST({3,6,7,8,6,5,4,2,1,9},4)', 0.0905741968513638],
    ['=Z.TEST({1,2,3},-1000)', 0],
    ['=Z.TEST({3},2)', '#DIV/0!'],
    ['=Z.TEST(B1:B4,2)', '#N/A'],
  ])
})
