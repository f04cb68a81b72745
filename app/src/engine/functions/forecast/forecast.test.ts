import assert from 'node:assert/strict'
import { test } from 'node:test'
import { type FormulaCase, mismatches } from '../formula-cases.ts'
import { forecast } from './index.ts'

/** Column A counts on from 1; B rises by 2, C repeats every three steps, D every four. */
const rows = Array.from({ length: 12 }, (_, i) => [
  i + 1,
  2 * (i + 1),
  10 * ((i % 3) + 1),
  [3, 7, 4, 9, 5, 8, 6, 10][i] ?? null,
  `${i + 1}/31/2023`.replace(/^(2)\/31/, '$1/28').replace(/^(4|6|9|11)\/31/, '$1/30'),
])
const check = (cases: FormulaCase[], digits = 14) => assert.deepEqual(mismatches(rows, cases, digits), [])

test('a steady series goes on as it began', () => {
  check([
    ['=FORECAST.ETS({12.5,13,13.5,1000012},B1:B12,A1:A12)', [[25, 26, 27, 2000024]]],
    ['=FORECAST.ETS.CONFINT(13,B1:B12,A1:A12)', 0],
    ['=FORECAST.ETS.SEASONALITY(B1:B12,A1:A12)', 0],
    ['=FORECAST.ETS.SEASONALITY(C1:C12,A1:A12)', 3],
    ['=FORECAST.ETS(13,C1:C12,A1:A12)', 10],
    ['=FORECAST.ETS(13/24,B1:B12,A1:A12/24)', 26],
    ['=FORECAST.ETS(12/24,B1:B12,A1:A12/24)', '#NUM!'],
  ])
  check(
    [
      ['=FORECAST.ETS(9,D1:D8,A1:A8)', 7.2976],
      ['=FORECAST.ETS(9,D1:D8,A1:A8,4)', 6.2609],
      ['=FORECAST.ETS.CONFINT(9,D1:D8,A1:A8,,4)', 0.5025],
      ['=FORECAST.ETS.STAT(D1:D8,A1:A8,1,4)', 0.05],
      ['=FORECAST.ETS.STAT(D1:D8,A1:A8,2,4)', 0.01],
      ['=FORECAST.ETS.STAT(D1:D8,A1:A8,3,4)', 0.05],
      ['=FORECAST.ETS.STAT(D1:D8,A1:A8,8,4)', 1],
      ['=FORECAST.ETS.STAT(D1:D8,A1:A8,9,4)', '#NUM!'],
    ],
    4,
  )
})

test('gaps, repeated times and months become even steps', () => {
  check([
    // 10, 20, 30, 40 with the gap filled; 10, 20, 0, 40 without.
    ['=FORECAST.ETS(4.5,{10,20,40},{1,2,4})', 45],
    ['=FORECAST.ETS(4.5,{10,20,40},{1,2,4},,1)=FORECAST.ETS(4.5,{10,20,0,40},{1,2,3,4})', false],
    ['=FORECAST.ETS(4.5,{10,20,40},{1,2,4},,0)=FORECAST.ETS(4.5,{10,20,0,40},{1,2,3,4})', true],
    ['=FORECAST.ETS(5,{40,10,15,25,30},{4,1,2,2,3})', 50],
    ['=FORECAST.ETS(5,{40,10,5,15,30},{4,1,2,2,3},,,7)', 50],
    ['=FORECAST.ETS(5,{40,10,5,15,30},{4,1,2,2,3},,,8)', '#NUM!'],
    // Ends of months are one step apart, however many days lie between them.
    ['=FORECAST.ETS(DATE(2024,{1,2},{31,29}),B1:B12,E1:E12)', [[26, 28]]],
  ])
})

test('what cannot be forecast is an error, and never a wait', () => {
  check([
    ['=FORECAST.ETS(12,B1:B12,A1:A12)', '#NUM!'],
    ['=FORECAST.ETS(#N/A,B1:B12,A1:A11,-1)', '#N/A'],
    ['=FORECAST.ETS(13,B1:B12,A1:A12,8761)', '#NUM!'],
    ['=FORECAST.ETS(13,B1:B12,A1:A12,2.5)', '#NUM!'],
    ['=FORECAST.ETS(13,C1:C12,A1:A12,7)=FORECAST.ETS(13,C1:C12,A1:A12,0)', true],
    ['=FORECAST.ETS.CONFINT(13,B1:B12,A1:A12,1)', '#NUM!'],
    ['=FORECAST.ETS.CONFINT(13,B1:B12,A1:A12,H1)', '#NUM!'],
    ['=FORECAST.ETS(13,B1:B12,A1:A11)', '#N/A'],
    ['=FORECAST.ETS(13,{1,2},{1,2})', '#N/A'],
    ['=FORECAST.ETS(13,{1,"x",2},{1,2,3})', '#N/A'],
    ['=FORECAST.ETS(13,{1,2,3},{5,5,5})', '#NUM!'],
    ['=FORECAST.ETS(13,{1,2,3},{1,"x",3})', '#VALUE!'],
    ['=FORECAST.ETS(13,{1,2,3},{1,#REF!,3})', '#REF!'],
    ['=FORECAST.ETS(13,{1,#REF!,2,3},{1,2,3,4})=FORECAST.ETS(13,{1,1.5,2,3},{1,2,3,4})', true],
    ['=FORECAST.ETS(1E13,{1,2,3},{1,2,1E12})', '#NUM!'],
  ])
})

test('chance alone makes no season, and a year that repeats under a trend does', () => {
  let seed = 7
  const random = (): number => (seed = (seed * 16807) % 2147483647) / 2147483647
  const series = Array.from({ length: 60 }, () => Array.from({ length: 24 }, () => 500 + 200 * random()))
  const found = series.filter(values => forecast(values, 3)!.season > 1)
  assert.ok(found.length <= 4, `${found.length} of 60`)
  const year = Array.from({ length: 36 }, (_, i) => 900 + 4 * i + 120 * Math.sin(i / 1.9099) + 20 * random())
  assert.equal(forecast(year, 3)!.season, 12)
})

test('the routine behind forecast sheets gives bounds around every value', () => {
  const result = forecast([3, 7, 'x', 4, 9, 5, 8, Number.NaN, 6, 10], 3, { confidence: 0.8 })
  assert.ok(result)
  assert.equal(result.season, 2)
  assert.equal(result.y.length, 8)
  assert.equal(result.errs.length, 6)
  result.values.forEach((value, i) => {
    assert.ok(result.lower[i]! < value && value < result.upper[i]!)
    assert.ok(i === 0 || result.upper[i]! - value > result.upper[i - 1]! - result.values[i - 1]!)
  })
  assert.equal(forecast([1, 2], 3), null)
  assert.equal(forecast([1, 2, 3, 4], 2, { season: 4 })!.season, 1)
})
