import assert from 'node:assert/strict'
import { test } from 'node:test'
import { type FormulaCase, filledWorkbook, mismatches } from '../formula-cases.ts'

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
    ['=AVERAGE(0.1,0.2,-0.3)', 0],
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
    ['=PERCENTILE.INC(C1:C4,C1:C2)', [[4], ['#NUM!']]],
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
      ['=FORECAST(C1:C2,{2,4,6},{1,2,3})', [[2], [4]]],
      ['=RANK(C1:C4,C1:C4)', [[4], [3], [2], [1]]],
      ['=SORTBY(C1:C4,RANK.EQ(C1:C4,C1:C4))', [[4], [3], [2], [1]]],
      ['=PERCENTRANK(C1:C4,{2;3})', [[0.333], [0.666]]],
      ['=QUARTILE(C1:C4,{1;2;3})', [[1.75], [2.5], [3.25]]],
      ['=PERCENTILE.EXC(C1:C4,{0.2,0.5})', [[1, 2.5]]],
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

test('lines leave out points with a missing value, and take several influences', () => {
  const wb = filledWorkbook([
    [1, 2, 5, 3, 'x'],
    [2, 4, 3, 1, 'y'],
    [3, null, 8, 4, ''],
    [4, 8, 1, 1, null],
    [5, 10, 9, 7, null],
    [6, 12, 4, 2, null],
  ])
  const sheet = wb.sheets[0]!
  // Column F is 1 + 2A - 3C + 0.5D, G is 2 - A + A².
  for (let r = 0; r < 6; r++) {
    wb.setInput(sheet, r, 5, `=1+2*A${r + 1}-3*C${r + 1}+D${r + 1}/2`)
    wb.setInput(sheet, r, 6, `=2-A${r + 1}+A${r + 1}^2`)
    wb.setInput(sheet, r, 7, `=EXP(F${r + 1}/10)`)
  }
  assert.deepEqual(
    mismatches(
      wb,
      [
        ['=LINEST(B1:B4,A1:A4)', [[2, 0]]],
        ['=TREND(B1:B4,A1:A4,5)', 10],
        ['=TREND(B1:B4,A1:A4)', [[2], [4], [6], [8]]],
        ['=LINEST(B1:B4,A1:A3)', '#REF!'],
        ['=LINEST(B1:B6,E1:E6)', '#VALUE!'],
        ['=TREND(B1:B4,A1:A4,E4)', '#VALUE!'],
        ['=ROUND(LINEST(G1:G6,A1:A6^{1,2}),9)', [[1, -1, 2]]],
        ['=ROUND(LINEST(F1:F6,HSTACK(A1:A6,C1:D6)),9)', [[0.5, -3, 2, 1]]],
        ['=ROUND(LINEST(TRANSPOSE(G1:G6),TRANSPOSE(A1:A6)^{1;2}),9)', [[1, -1, 2]]],
        ['=ROUND(TREND(F1:F6,HSTACK(A1:A6,C1:D6),{10,1,2;0,0,0}),9)', [[19], [1]]],
        ['=TREND(F1:F6,HSTACK(A1:A6,C1:D6),{10,1})', '#REF!'],
        ['=ROUND(LN(LOGEST(H1:H6,HSTACK(A1:A6,C1:D6))),9)', [[0.05, -0.3, 0.2, 0.1]]],
        // A column that follows from another one adds nothing.
        ['=ROUND(LINEST(G1:G6,HSTACK(A1:A6,A1:A6*2,A1:A6^2)),9)', [[1, 0, -1, 2]]],
      ],
      12,
    ),
    [],
  )
  // The Longley data, whose columns nearly follow from each other: certified values of NIST.
  const longley = [
    [60323, 83, 234289, 2356, 1590, 107608, 1947],
    [61122, 88.5, 259426, 2325, 1456, 108632, 1948],
    [60171, 88.2, 258054, 3682, 1616, 109773, 1949],
    [61187, 89.5, 284599, 3351, 1650, 110929, 1950],
    [63221, 96.2, 328975, 2099, 3099, 112075, 1951],
    [63639, 98.1, 346999, 1932, 3594, 113270, 1952],
    [64989, 99, 365385, 1870, 3547, 115094, 1953],
    [63761, 100, 363112, 3578, 3350, 116219, 1954],
    [66019, 101.2, 397469, 2904, 3048, 117388, 1955],
    [67857, 104.6, 419180, 2822, 2857, 118734, 1956],
    [68169, 108.4, 442769, 2936, 2798, 120445, 1957],
    [66513, 110.8, 444546, 4681, 2637, 121950, 1958],
    [68655, 112.6, 482704, 3813, 2552, 123366, 1959],
    [69564, 114.2, 502601, 3931, 2514, 125368, 1960],
    [69331, 115.7, 518173, 4806, 2572, 127852, 1961],
    [70551, 116.9, 554894, 4007, 2827, 130081, 1962],
  ]
  const fitted = (r: number, c: number) => `=INDEX(LINEST(A1:A16,B1:G16,TRUE,TRUE),${r},${c})`
  assert.deepEqual(
    mismatches(
      longley,
      [
        [fitted(1, 7), -3482258.6345958],
        [fitted(1, 6), 15.0618722713733],
        [fitted(1, 1), 1829.15146461355],
        [fitted(2, 7), 890420.383607373],
        [fitted(3, 1), 0.995479004577296],
        [fitted(3, 2), 304.854073561965],
        [fitted(4, 1), 330.285339234588],
        [fitted(5, 2), 836424.055505915],
        [fitted(5, 3), '#N/A'],
      ],
      12,
    ),
    [],
  )
})
