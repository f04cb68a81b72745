import assert from 'node:assert/strict'
import { test } from 'node:test'
import { type FormulaCase, mismatches } from '../formula-cases.ts'

const rows = [
  [1, 2, 'apple'],
  [-4, null, "'3"],
  [9, true, '#N/A'],
]
const check = (cases: FormulaCase[]) => assert.deepEqual(mismatches(rows, cases), [])

test('rounding never shows that fractions are stored in binary', () => {
  check([
    ['=ROUND(1.005,2)', 1.01],
    ['=ROUND(2.5,0)', 3],
    ['=ROUND(-2.5)', -3],
    ['=ROUND(1234.5,-1)', 1230],
    ['=ROUND(15,-1)', 20],
    ['=ROUND(1.5,400)', 1.5],
    ['=ROUND(2^53,0)', 2 ** 53],
    ['=ROUNDUP(-1.1,0)', -2],
    ['=ROUNDDOWN(-1.9,0)', -1],
    ['=ROUNDDOWN(34567,-4)', 30000],
    ['=TRUNC(0.29,2)', 0.29],
    ['=TRUNC(-1.5)', -1],
    ['=INT(-1.5)', -2],
    ['=MROUND(6.05,0.1)', 6.1],
    ['=MROUND(-5,-2)', -6],
    ['=MROUND(5,-2)', '#NUM!'],
    ['=MROUND(5,0)', 0],
    ['=FLOOR(0,0)', 0],
    ['=FLOOR(3,0)', '#DIV/0!'],
    ['=CEILING(3,0)', 0],
    ['=CEILING(2.5,-1)', '#NUM!'],
    ['=CEILING(-2.5,1)', -2],
    ['=CEILING(-2.5,-1)', -3],
    ['=CEILING.PRECISE(4.3,-2)', 6],
    ['=FLOOR.PRECISE(-4.3,-2)', -6],
    ['=CEILING.MATH(-2.5)', -2],
    ['=CEILING.MATH(-2.5,1,1)', -3],
    ['=FLOOR.MATH(-2.5,1,1)', -2],
    ['=FLOOR.MATH(0.3,0.1)', 0.3],
    ['=QUOTIENT(0.3,0.1)', 3],
    ['=QUOTIENT(-7,2)', -3],
    ['=EVEN(-1.5)', -2],
    ['=ODD(0)', 1],
  ])
})

test('a remainder has the sign of the divisor and none of the noise of fractions', () => {
  check([
    ['=MOD(-1,3)', 2],
    ['=MOD(1,-3)', -2],
    ['=MOD(0.6,0.2)', 0],
    ['=MOD(0.9,0.3)', 0],
    ['=MOD(5,0.7)', 0.1],
    ['=MOD(45292.75,1)', 0.75],
    ['=MOD(123456789012347,10)', 7],
    ['=MOD(3,0)', '#DIV/0!'],
  ])
})

test('powers and logarithms', () => {
  check([
    ['=POWER(0,0)', 1],
    ['=POWER(0,-1)', '#DIV/0!'],
    ['=POWER(-8,1/3)', '#NUM!'],
    ['=POWER(10,23)', 1e23],
    ['=LOG(8,2)', 3],
    ['=INT(LOG(1000))', 3],
    ['=LOG(243,3)', 5],
    ['=LOG(10,1)', '#DIV/0!'],
    ['=LOG(100,B2)', 2],
    ['=LOG(100,)', '#NUM!'],
    ['=LN(0)', '#NUM!'],
    ['=SQRT(-1)', '#NUM!'],
    ['=EXP(1000)', '#NUM!'],
    ['=ATAN2(1,1)', Math.PI / 4],
    ['=ATAN2(0,0)', '#DIV/0!'],
    ['=ATAN2(-1,-B2)', Math.PI],
    ['=COT(0)', '#DIV/0!'],
    ['=ACOS(2)', '#NUM!'],
  ])
})

test('counting functions give every digit that a number holds, and end at once when none does', () => {
  check([
    ['=FACT(3.9)', 6],
    ['=FACT(170)', 7.257415615307999e306],
    ['=FACT(171)', '#NUM!'],
    ['=FACT(1E+300)', '#NUM!'],
    ['=FACTDOUBLE(-1)', 1],
    ['=FACTDOUBLE(7)', 105],
    ['=COMBIN(49,6)', 13983816],
    ['=COMBIN(60,30)', 118264581564861420],
    ['=COMBIN(1E+9,5E+8)', '#NUM!'],
    ['=COMBIN(4,5)', '#NUM!'],
    ['=COMBIN("x",2)', '#NUM!'],
    ['=COMBINA(0,1)', 0],
    ['=COMBINA(4,3)', 20],
    ['=PERMUT(5,0)', 1],
    ['=PERMUT(1E+12,1E+12)', '#NUM!'],
    ['=GCD()', 0],
    ['=GCD(12.7,18)', 6],
    ['=GCD(-4,2)', '#NUM!'],
    ['=LCM(24,36)', 72],
    ['=LCM(0,5)', 0],
  ])
})

test('sums take numbers as a person gives them, and the first error', () => {
  check([
    ['=SUM(0.1,0.2)', 0.3],
    ['=SUM(A1:B3)', 8],
    ['=SUM(A1:C3)', '#N/A'],
    ['=SUM("5%",TRUE,)', 1.05],
    ['=SUM("x")', '#VALUE!'],
    ['=SUM(1/0,#N/A)', '#DIV/0!'],
    ['=PRODUCT(A1:B2)', -8],
    ['=PRODUCT(C1)', 0],
    ['=SUMSQ(A1:A3)', 98],
    ['=SUMPRODUCT({0.1},{3})', 0.1 * 3],
    ['=SUMPRODUCT(A1:A3,B1:B3)', 2],
    ['=SUMPRODUCT(A1:A3,B1:B4)', '#VALUE!'],
    ['=SUMPRODUCT((A:A>0)*A:A)', 10],
    ['=SUMX2MY2({1,2},{3})', '#N/A'],
    ['=SUMX2PY2({1,2},{3;4})', 30],
    ['=SUMXMY2({"a"},{"b"})', '#DIV/0!'],
    ['=ABS(A1:A3)', [[1], [4], [9]]],
  ])
})

test('arrays are built up to a size that a sheet can hold', () => {
  check([
    [
      '=SEQUENCE(2,3)',
      [
        [1, 2, 3],
        [4, 5, 6],
      ],
    ],
    ['=SEQUENCE(2.7)', [[1], [2]]],
    ['=SEQUENCE(,3)', [[1, 2, 3]]],
    ['=SEQUENCE(2,1,B2)', [[0], [1]]],
    ['=SEQUENCE(0)', '#CALC!'],
    ['=SEQUENCE(3000,2000)', '#NUM!'],
    ['=RANDARRAY(2,2,5,1)', '#VALUE!'],
    ['=RANDARRAY(1E+9)', '#NUM!'],
    ['=SUM(--ISNUMBER(XMATCH(RANDARRAY(9,9,3,5,TRUE),{3,4,5})))', 81],
    ['=AND(RANDBETWEEN(1.2,2.9)=2)', true],
    ['=RANDBETWEEN(2,1)', '#NUM!'],
    [
      '=MUNIT(2)',
      [
        [1, 0],
        [0, 1],
      ],
    ],
    ['=MUNIT(1E+6)', '#NUM!'],
  ])
})

test('numbers in other bases and Roman numerals', () => {
  check([
    ['=DEC2BIN(-1)', '1111111111'],
    ['=BIN2DEC("1111111111")', -1],
    ['=DEC2BIN(512)', '#NUM!'],
    ['=DEC2BIN(5,8)', '00000101'],
    ['=DEC2HEX(-1)', 'FFFFFFFFFF'],
    ['=DEC2HEX(2^40)', '#NUM!'],
    ['=HEX2DEC("ff")', 255],
    ['=OCT2DEC(7777777777)', -1],
    ['=BASE(255,16)', 'FF'],
    ['=BASE(5,2,8)', '00000101'],
    ['=BASE(5,2,1E+9)', '#NUM!'],
    ['=DECIMAL("FF",16)', 255],
    ['=DECIMAL("12",2)', '#NUM!'],
    ['=DECIMAL(B2,36)', '#NUM!'],
    ['=ROMAN(1999)', 'MCMXCIX'],
    ['=ROMAN(4000)', '#VALUE!'],
    ['=ARABIC("mcmxcix")', 1999],
    ['=ARABIC("IM")', '#VALUE!'],
  ])
})

test('matrices are singular by what they hold, not by how small their numbers are', () => {
  check([
    ['=MDETERM({1,2;3,4})', -2],
    ['=MDETERM({1,2,3;4,5,6;7,8,9})', 0],
    ['=MDETERM({1,2})', '#VALUE!'],
    [
      '=MINVERSE({1,2;3,4})',
      [
        [-2, 1],
        [1.5, -0.5],
      ],
    ],
    ['=MINVERSE({1,2;2,4})', '#NUM!'],
    ['=MINVERSE({0.1,0.2;0.2,0.4})', '#NUM!'],
    [
      '=MINVERSE({1E-20,0;0,4})',
      [
        [1e20, 0],
        [0, 0.25],
      ],
    ],
    ['=MMULT({1,2;3,4},{1;1})', [[3], [7]]],
    ['=MMULT({1,2,3;1,2,3},{1,2,3;1,2,3})', '#VALUE!'],
    ['=MMULT({1,"x"},{1;1})', '#NUM!'],
  ])
})

test('sums and differences hide the rounding errors of binary fractions, and nothing else', () => {
  check([
    ['=1.1*3-3.3', 0],
    ['=0.1+0.2-0.3', 0],
    ['=-3.3+1.1*3', 0],
    ['=1E-300-2E-300', -1e-300],
    ['=1000000.001-1000000', 0.001],
    ['=54321.987-54320.986-1.001', 0],
    ['=12345678.95-12345678.9', 0.05],
    ['=12.345678-12.34-0.005678', 0],
    ['=SUM(8.12345678,-8.12)', 0.00345678],
    ['=1000/7-142', 0.8571428571428612],
    ['=SUM(2558,4.44,-2558)', 4.44],
    ['=SUM(25580000,4.44,-25580000)', 4.44],
    ['=SUM(100/7,5000,-5000)', 14.285714285714675],
    ['=SUMPRODUCT({2558;4.44;-2558},{1;1;1})', 4.44],
    ['=MOD(633.841,0.4)', 0.241],
    ['=1E308+1E308', '#NUM!'],
  ])
})

test('counts and places are the numbers that show, although binary fractions leave them a little beside those', () => {
  check([
    // 0.29*100 is stored below 29, 0.07*100 above 7, 13 minutes as minutes below 13.
    ['=LEN(REPT("x",0.29*100))', 29],
    ['=INDEX(SEQUENCE(40),0.29*100)', 29],
    ['=INDEX(SEQUENCE(40),("0:13"+0)*1440)', 13],
    ['=SMALL(SEQUENCE(40),0.07*100)', 7],
    ['=CHOOSE(2.3/0.1-20,"a","b","c")', 'c'],
    ['=MONTH(EDATE("1/15/2027",0.57*100-50))', 8],
    ['=DAY(DATE(2027,1,0.29*100))', 29],
    ['=MID("abc",2.9,1.9)', 'b'],
    ['=ODD(("15:25"+0)*1440)', 925],
    ['=CHAR(0.57*100)', '9'],
    ['=ROMAN(0.29*100)', 'XXIX'],
    ['=RANDBETWEEN(29,0.29*100)', 29],
    ['=BASE(2^52,10)', '4503599627370496'],
    ['=QUARTILE(SEQUENCE(5),0.3/0.1)', 4],
    ['=QUARTILE.EXC(SEQUENCE(7),0.3/0.1)', 6],
    ['=DDB(1000,0,4,0.3/0.1)', 125],
    ['=DB(1000,100,4,0.3/0.1)=DB(1000,100,4,3)', true],
    ['=EFFECT(0.12,0.3/0.1)=EFFECT(0.12,3)', true],
    ['=CUMPRINC(0.01,60,1000,1,0.29*100)=CUMPRINC(0.01,60,1000,1,29)', true],
  ])
})
