import assert from 'node:assert/strict'
import { test } from 'node:test'
import type { Value } from '../types.ts'
import {
  colToName,
  compareNumbers,
  compareTexts,
  compareValues,
  compareWithCase,
  datedInput,
  dateToSerial,
  ERR,
  hasTwoKeys,
  nameToCol,
  numberKey,
  numToText,
  parseAddr,
  parseInput,
  quoteSheet,
  SameNumbers,
  serialToDate,
  toNum,
  wholeBelow,
} from './index.ts'

test('typed text is read as a person means it', () => {
  const year = new Date().getFullYear()
  const cases: [string, Value, string | null][] = [
    [' 42 ', 42, null],
    ['00123', 123, null],
    ['1e5', 100000, '0.00E+00'],
    ['1,000', 1000, '#,##0'],
    ['1,234.50', 1234.5, '#,##0.00'],
    ['1,234.', 1234, '#,##0'],
    ['1,00', '1,00', null],
    ['1000,000', '1000,000', null],
    ['(1,250.5)', -1250.5, null],
    ['-$1,234.5', -1234.5, '$#,##0.00'],
    ['$-5', -5, '$#,##0'],
    ['$ -5', -5, '$#,##0'],
    ['- $5', '- $5', null],
    ['12,5%', '12,5%', null],
    ['$12,50', '$12,50', null],
    ['(12,5)', '(12,5)', null],
    ['€12.50', 12.5, '€#,##0.00'],
    ['12.50 €', 12.5, '#,##0.00 "€"'],
    ['-£1,250', -1250, '£#,##0'],
    ['CHF 12.50', 12.5, '"CHF "#,##0.00'],
    ['-$.50', -0.5, '$#,##0.00'],
    ['($950.50)', -950.5, '$#,##0.00'],
    ['(-5)', '(-5)', null],
    ['$ (1,950.50)', -1950.5, '$#,##0.00'],
    ['(5) €', -5, '#,##0 "€"'],
    ['950.00-', -950, null],
    ['1,500.00-', -1500, '#,##0.00'],
    ['2-', '2-', null],
    ['−40', -40, null],
    ['5−9', '5−9', null],
    ['１２３', 123, null],
    ['－１．５', -1.5, null],
    ['９：３０', 9.5 / 24, 'h:mm'],
    ['東京', '東京', null],
    ['5 3/8', 5.375, '# ?/?'],
    ['-1 1/16', -1.0625, '# ??/??'],
    ['5 9/8', '5 9/8', null],
    ['340123450000000018', '340123450000000018', null],
    ['-1234567890123456', '-1234567890123456', null],
    ['5000000000000000', 5e15, null],
    ['12.5 %', 0.125, '0.00%'],
    ['.5%', 0.005, '0.00%'],
    ['(2.5%)', -0.025, '0.00%'],
    ['(-5%)', '(-5%)', null],
    ['5%', 0.05, '0%'],
    ['true', true, null],
    ['#n/a', ERR.NA, null],
    [' word ', ' word ', null],
    ['.', '.', null],
    ['+', '+', null],
    ['1e400', '1e400', null],
    [`$${'9'.repeat(400)}`, `$${'9'.repeat(400)}`, null],
    ['9:05', (9 * 60 + 5) / 1440, 'h:mm'],
    ['9:5', '9:5', null],
    ['13:00 PM', '13:00 PM', null],
    ['12:30 AM', 30 / 1440, 'h:mm AM/PM'],
    ['36:00', 1.5, '[h]:mm'],
    ['120:00', 5, '[h]:mm'],
    ['38:30:30', (38.5 * 3600 + 30) / 86_400, '[h]:mm:ss'],
    // Only seconds have decimals.
    ['4:25.6', 265.6 / 86_400, 'mm:ss.0'],
    ['75:03.25', 4503.25 / 86_400, '[h]:mm:ss.00'],
    ['4:65.6', '4:65.6', null],
    ['9 AM', 9 / 24, 'h:mm AM/PM'],
    ['5pm', 17 / 24, 'h:mm AM/PM'],
    ['13 PM', '13 PM', null],
    ['2/29/2024', 45351, 'm/d/yyyy'],
    ['2/29/2023', '2/29/2023', null],
    ['2/29/1900', '2/29/1900', null],
    ['12/31/1899', '12/31/1899', null],
    ['Jul 4, 1776', 'Jul 4, 1776', null],
    ['2024-03-14', dateToSerial(2024, 3, 14), 'yyyy-mm-dd'],
    ['3/14', dateToSerial(year, 3, 14), 'd-mmm'],
    ['14-Mar-95', dateToSerial(1995, 3, 14), 'd-mmm-yy'],
    ['14 March, 2024', dateToSerial(2024, 3, 14), 'd-mmm-yy'],
    ['Mar 2024', dateToSerial(2024, 3, 1), 'mmm-yy'],
    ['Mar 14', dateToSerial(year, 3, 14), 'd-mmm'],
    ['March 14, 2024', dateToSerial(2024, 3, 14), 'mmmm d, yyyy'],
    ['1/2/2024 25:00', dateToSerial(2024, 1, 2) + 25 / 24, 'm/d/yyyy h:mm'],
    ['1/2/2024 10:70', '1/2/2024 10:70', null],
    ['1/2/2024 9 AM', dateToSerial(2024, 1, 2) + 9 / 24, 'm/d/yyyy h:mm'],
    ['2027-03-05T14:30', dateToSerial(2027, 3, 5) + 14.5 / 24, 'm/d/yyyy h:mm'],
    ['3/2027', dateToSerial(2027, 3, 1), 'mmm-yy'],
    ['13/2027', '13/2027', null],
    ['13/4/2027', '13/4/2027', null],
    ['Friday, March 5, 2027', dateToSerial(2027, 3, 5), 'dddd, mmmm d, yyyy'],
    ['Monday, March 5, 2027', 'Monday, March 5, 2027', null],
    ['Ma 14', 'Ma 14', null],
  ]
  for (const [text, value, fmt] of cases) assert.deepEqual(parseInput(text), { value, fmt }, text)
})

test('two digits of a year mean the nearest one, and are written out where that may surprise', () => {
  const now = new Date().getFullYear()
  const cases: [ahead: number, fmt: string][] = [
    [0, 'd-mmm-yy'],
    [10, 'd-mmm-yy'],
    [29, 'd-mmm-yyyy'],
    [-40, 'd-mmm-yy'],
    [-70, 'd-mmm-yyyy'],
  ]
  for (const [ahead, fmt] of cases) {
    const year = now + ahead
    const typed = `31-Dec-${String(year % 100).padStart(2, '0')}`
    assert.deepEqual(parseInput(typed), { value: dateToSerial(year, 12, 31), fmt }, typed)
    assert.equal(datedInput(typed), `12/31/${year}`)
  }
  // A year that was typed whole, too: 01 would be another one.
  assert.equal(parseInput('5 May 1901').fmt, 'd-mmm-yyyy')
  assert.equal(parseInput('May 1901').fmt, 'mmm-yyyy')
})

test('a date typed without a year keeps the year it was typed in', () => {
  const year = new Date().getFullYear()
  const cases: [string, string][] = [
    ['3/14', `3/14/${year}`],
    ['Mar 14 10:30', `3/14/${year} 10:30`],
    ['Mar 14 25:00', `3/14/${year} 25:00`],
    ['3/14/2020', '3/14/2020'],
    ['12', '12'],
    ['9:30', '9:30'],
    ['Room 14', 'Room 14'],
  ]
  for (const [text, kept] of cases) assert.equal(datedInput(text), kept)
})

test('numbers show at most 15 digits', () => {
  const cases: [number, string][] = [
    [-0, '0'],
    [0.1 + 0.2, '0.3'],
    [2 / 3, '0.666666666666667'],
    [2 ** 53, '9007199254740990'],
    [1e20, '100000000000000000000'],
    [1e21, '1E+21'],
    [9.999999999999999e20, '1E+21'],
    [1.5e-20, '1.5E-20'],
    [1.2345678901234566e25, '1.2345678901234566E+25'],
    [0.000001, '0.000001'],
    [1e-7, '1E-07'],
    [-1.5e-7, '-1.5E-07'],
    [9.99e-20, '9.99E-20'],
    [Number.NaN, '#NUM!'],
  ]
  for (const [n, text] of cases) assert.equal(numToText(n), text)
})

test('dates count through the day that 1900 lacks', () => {
  assert.deepEqual(
    [
      [1900, 1, 1],
      [1900, 2, 28],
      [1900, 3, 1],
      [1899, 12, 31],
      [2024, 13, 1],
      [2024, 3, 0],
    ].map(([y, m, d]) => dateToSerial(y!, m!, d!)),
    [1, 59, 61, 0, dateToSerial(2025, 1, 1), dateToSerial(2024, 2, 29)],
  )
  for (const serial of [0, 1, 59, 60, 61, 45292.75]) {
    const { y, m, d } = serialToDate(serial)
    if (serial > 0) assert.equal(dateToSerial(y, m, d), Math.floor(serial))
  }
  const weekdays = Array.from({ length: 70 }, (_, i) => serialToDate(i).wd)
  assert.ok(weekdays.every((wd, i) => i === 0 || wd === (weekdays[i - 1]! + 1) % 7))
})

test('values of all kinds stand in one order', () => {
  const cases: [Value, Value, number][] = [
    [null, 0, 0],
    [null, '', 0],
    [null, false, 0],
    ['a', 'A', 0],
    [1, '1', -1],
    ['10', 99, 1],
    [true, 'zzz', 1],
    [ERR.NA, ERR.DIV0, 1],
  ]
  for (const [a, b, expected] of cases) assert.equal(compareValues(a, b), expected)
  assert.deepEqual([toNum('  '), toNum('TRUE'), toNum(true), toNum('50%')], [ERR.VALUE, ERR.VALUE, 1, 0.5])
  // A number with this many digits is kept as a text; formulas still count with them.
  assert.equal(toNum('340123450000000018'), 34012345 * 1e10)
})

test('texts stand as in a dictionary, and small letters first where nothing else differs', () => {
  const inOrder = [
    '_x',
    '9',
    'a b',
    'a-b',
    'ab',
    'apfel',
    'Apfel',
    'Äpfel',
    'birne',
    'Birne',
    'Nüsse',
    'ny',
    'Öl',
    'Orangen',
    'z',
  ]
  assert.deepEqual(inOrder.toReversed().sort(compareWithCase), inOrder)
  // The quick comparison of plain letters agrees with the slow one.
  const signs = [...'aAbZz09 .-äé\u0301\u00ad']
  const texts = signs.flatMap(a => signs.flatMap(b => [a + b, `${a}${b}a`, `${b}z${a}`]))
  const { compare } = new Intl.Collator(undefined, { sensitivity: 'accent' })
  for (const [i, a] of texts.entries()) {
    const b = texts[(i * 7919) % texts.length]!
    const order = compare(a, b)
    if (order !== 0) assert.equal(compareTexts(a, b), Math.sign(order), JSON.stringify([a, b]))
  }
  assert.notEqual(compareTexts('re\u00adsume', 'resume'), 0)
})

test('numbers that differ by rounding errors only are the same, also where they are filed', () => {
  const same = new SameNumbers()
  for (let second = 1; second < 86_400; second += 7) {
    const time = second / 86_400
    const noisy = time * (1 + 3e-15)
    assert.equal(compareNumbers(time, noisy), 0)
    assert.equal(same.of(time), same.of(noisy))
    if (!hasTwoKeys(time)) assert.equal(numberKey(time), numberKey(noisy))
    assert.equal(compareNumbers(time, time + 1e-9), -1)
  }
  assert.deepEqual([7.999999999999999, 7.9999999999, -0.5].map(wholeBelow), [8, 7, -1])
  // Long numbers are codes.
  assert.equal(compareNumbers(123456789012345, 123456789012346), -1)
  assert.notEqual(same.of(4006381333931001), same.of(4006381333931002))
})

test('addresses and sheet names read back', () => {
  for (const c of [0, 25, 26, 701, 702, 16383]) assert.equal(nameToCol(colToName(c)), c)
  assert.equal(colToName(16383), 'XFD')
  assert.deepEqual(parseAddr(' $b$3 '), { r: 2, c: 1 })
  assert.deepEqual([parseAddr('A0'), parseAddr('XFE1'), parseAddr('A1048577')], [null, null, null])
  assert.deepEqual(['Sheet1', 'Q1 Data', 'AB12', "O'Brien", '2024', 'R1C1'].map(quoteSheet), [
    'Sheet1',
    "'Q1 Data'",
    "'AB12'",
    "'O''Brien'",
    "'2024'",
    'R1C1',
  ])
})
