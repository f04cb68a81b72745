// Reference data sets of the National Institute of Standards and Technology (StRD) with their
// certified values.
import assert from 'node:assert/strict'
import { test } from 'node:test'
import { filledWorkbook, mismatches } from '../formula-cases.ts'

const numbers = (text: string): number[] => text.trim().split(/\s+/).map(Number)

/** Michelson's 100 measurements of the speed of light, in km/s above 299,000. */
const MICHELSON = numbers(`
  850 740 900 1070 930 850 950 980 980 880 1000 980 930 650 760 810 1000 1000 960 960 960 940 960 940 880 800 850
  880 900 840 830 790 810 880 880 830 800 790 760 800 880 880 880 860 720 720 620 860 970 950 880 910 850 870 840
  840 850 840 840 840 890 810 810 820 800 770 760 740 750 760 910 920 890 860 880 720 840 850 850 780 890 840 780
  810 760 810 790 810 820 850 870 870 810 740 810 940 950 800 810 870
`)

/** Norris: readings of ozone monitors, y and x. */
const NORRIS = numbers(`
  0.1 0.2 338.8 337.4 118.1 118.2 888.0 884.6 9.2 10.1 228.1 226.5 668.5 666.3 998.5 996.3 449.1 448.6 778.9 777.0
  559.2 558.2 0.3 0.4 0.1 0.6 778.1 775.5 668.8 666.9 339.3 338.0 448.9 447.5 10.8 11.6 557.7 556.0 228.3 228.1
  998.0 995.8 888.8 887.6 119.6 120.2 0.3 0.3 0.6 0.3 557.6 556.8 339.3 339.1 888.0 887.2 998.5 999.0 778.9 779.0
  10.2 11.1 117.6 118.3 228.9 229.2 668.4 669.1 449.2 448.9 0.2 0.5
`)

test('means and deviations of the univariate sets', () => {
  /** 1,001 numbers around a middle, a tenth above and below it. */
  const around = (middle: number) =>
    Array.from({ length: 1001 }, (_, i) => (i === 0 ? middle : i % 2 === 1 ? middle - 0.1 : middle + 0.1))
  const columns = [MICHELSON.map(n => (299_000_000 + n * 1000) / 1e6), around(1.2), around(1_000_000.2)]
  const rows = Array.from({ length: 1001 }, (_, r) => columns.map(column => column[r] ?? null))
  const wb = filledWorkbook(rows.map((row, r) => [...row, [10_000_001, 10_000_003, 10_000_002][r] ?? null]))
  const exact = mismatches(
    wb,
    [
      ['=AVERAGE(A:A)*1000', 299_852.4],
      ['=STDEV.S(A:A)*1000', 79.0105478190518],
      ['=AVERAGE(B:B)', 1.2],
      ['=STDEV.S(B:B)', 0.1],
      ['=AVERAGE(C:C)', 1_000_000.2],
      ['=AVERAGE(D:D)', 10_000_002],
      ['=STDEV.S(D:D)', 1],
    ],
    13,
  )
  assert.deepEqual(exact, [])
  // Tenths near a million have only ten digits left that tell them apart.
  assert.deepEqual(mismatches(wb, [['=STDEV.S(C:C)', 0.1]], 9), [])
})

test('straight lines', () => {
  const rows = Array.from({ length: 36 }, (_, r) => {
    const throughOrigin = r < 11 ? [130 + r, 60 + r] : [null, null]
    return [NORRIS[2 * r]!, NORRIS[2 * r + 1]!, ...throughOrigin]
  })
  const wb = filledWorkbook(rows)
  const failures = mismatches(
    wb,
    [
      ['=INTERCEPT(A:A,B:B)', -0.262323073774029],
      ['=SLOPE(A:A,B:B)', 1.00211681802045],
      ['=STEYX(A:A,B:B)', 0.884796396144373],
      ['=RSQ(A:A,B:B)', 0.999993745883712],
      ['=INDEX(LINEST(A1:A36,B1:B36,TRUE,TRUE),2,1)', 0.000429796848199937],
      ['=INDEX(LINEST(A1:A36,B1:B36,TRUE,TRUE),2,2)', 0.232818234301152],
      ['=INDEX(LINEST(A1:A36,B1:B36,TRUE,TRUE),4,1)', 5436385.54079785],
      ['=INDEX(LINEST(A1:A36,B1:B36,TRUE,TRUE),5,1)', 4255954.13232369],
      ['=INDEX(LINEST(A1:A36,B1:B36,TRUE,TRUE),5,2)', 26.6173985294224],
      [
        '=LINEST(C1:C11,D1:D11,FALSE,TRUE)',
        [
          [2.07438016528926, 0],
          [0.0165289256198347, '#N/A'],
          [0.999365492298663, 3.56753034006338],
          [15750.25, 10],
          [200457.727272727, 127.272727272727],
        ],
      ],
    ],
    13,
  )
  assert.deepEqual(failures, [])
})
