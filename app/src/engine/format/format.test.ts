import assert from 'node:assert/strict'
import { test } from 'node:test'
import { ERR } from '../core/index.ts'
import type { CellValue } from '../types.ts'
import { withQuotedUnits } from './code.ts'
import {
  adjustDecimals,
  BUILTIN_FORMATS,
  CUSTOM_FORMATS,
  formatCategory,
  formatValue,
  generalNumber,
  uncoloredText,
} from './index.ts'

const ACCOUNTING = BUILTIN_FORMATS[3]!.code

/** Checks rows of [code, value, text]. */
function shows(cases: readonly [code: string, value: CellValue, text: string][]): void {
  for (const [code, value, text] of cases) assert.equal(formatValue(value, code).text, text, `${value} under ${code}`)
}

test('General is as exact as its width allows', () => {
  const cases: [number, number, string][] = [
    [1234567.891, 11, '1234567.891'],
    [1234567.8912, 11, '1234567.891'],
    [123456789012, 11, '1.23457E+11'],
    [99999999999.5, 11, '1E+11'],
    [1 / 3, 11, '0.333333333'],
    [-1 / 3, 11, '-0.33333333'],
    [0.1 + 0.2, 11, '0.3'],
    [0.0000123456789, 11, '1.23457E-05'],
    [0, 11, '0'],
    [1 / 3, 15, '0.3333333333333'],
    [1234.5678, 5, '1235'],
    [-0.4, 2, '0'],
    [-1.5e-300, 6, '-2E-300'],
    [123456, 3, '1E+05'],
  ]
  for (const [value, width, text] of cases) assert.equal(generalNumber(value, width), text)
  assert.deepEqual(formatValue(1 / 3, null, { maxLen: 15 }), { text: '0.3333333333333' })
})

test('numbers', () => {
  shows([
    ['0.00', 1.005, '1.01'],
    ['0.00', -0.001, '0.00'],
    ['0', 2.5, '3'],
    ['0', -2.5, '-3'],
    ['0.0', 0.15, '0.2'],
    ['0.000', 1234.5678949999, '1234.568'],
    ['#,##0', 1234567, '1,234,567'],
    ['#,##0', -1234567, '-1,234,567'],
    ['0,000', 5, '0,005'],
    ['#,##0_);(#,##0)', -5, '(5)'],
    ['#,##0_);(#,##0)', 5, '5 '],
    ['0%', 0.256, '26%'],
    ['#,##0,', 1234567, '1,235'],
    ['0.0,,"M"', 12_345_678, '12.3M'],
    ['0.0##', 1.5, '1.5'],
    ['0.0??', 1.5, '1.5  '],
    ['#.##', 0.5, '.5'],
    ['.00', 0.5, '.50'],
    ['.00', 12.5, '12.50'],
    ['??0', 5, '  5'],
    ['#', 0, ''],
    ['00000', 123, '00123'],
    ['000-00-0000', 123456789, '123-45-6789'],
    ['0-0.0 kg', 12.5, '1-2.5 kg'],
    ['$#,##0.00', -1234.5, '-$1,234.50'],
    ['[$€-407] #,##0.00', 5, '€ 5.00'],
    ['[$-409]0', 5, '5'],
    ['0_😀\\😀', 5, '5 😀'],
    ['General" kg"', -5.5, '-5.5 kg'],
    ['"no places"', 5, 'no places'],
    ['0.00', 1e22, '10000000000000000000000.00'],
    ['0', Number.MAX_VALUE, `17976931348623157${'0'.repeat(292)}`],
    ['#,##0', 1.5e21, '1,500,000,000,000,000,000,000'],
    ['0.0000000000000000000000000', 0.1, '0.1000000000000000000000000'],
    ['0.00', 123456789012345.67, '123456789012346.00'],
    ['@', 5, '5'],
    ['', 5, '5'],
  ])
})

test('letters behind digits are a unit', () => {
  const cases: [code: string, text: string, quoted: string][] = [
    ['0.0 mm', '12345.7 mm', '0.0 "mm"'],
    ['0 m/s', '12346 m/s', '0 "m/s"'],
    ['0.00 g/L', '12345.68 g/L', '0.00 "g/L"'],
    ['#,##0.0 W/m²', '12,345.7 W/m²', '#,##0.0 "W/m²"'],
    ['0 Days', '12346 Days', '0 "Days"'],
    ['0 dB;-0 dB', '12346 dB', '0 "dB";-0 "dB"'],
    ['0 1/min', '12346 1/min', '0 "1/min"'],
    ['0.0 L/100 km', '12345.7 L/100 km', '0.0 "L/100" "km"'],
    ['0.00 €/1,000 kg', '12345.68 €/1,000 kg', '0.00 "€/1,000" "kg"'],
    ['0 p.a.', '12346 p.a.', '0 "p.a."'],
    ['0 km 000', '12 km 346', '0 "km" 000'],
    ['0.0 "mm"', '12345.7 mm', '0.0 "mm"'],
    ['0.0 "mm', '12345.7 mm', '0.0 "mm"'],
    [String.raw`0.0 \"`, '12345.7 "', String.raw`0.0 \"`],
    ['$#,##0_)', '$12,346 ', '$#,##0_)'],
    ['# ??/100 mm', '12345 68/100 mm', '# ??/100 "mm"'],
    ['General mm', '12345.678 mm', 'General "mm"'],
    ['@ days', '12345.678 days', '@ "days"'],
    ['0.0E+0 Hz', '1.2E+4 Hz', '0.0E+0 "Hz"'],
    ['yyyy-mm-dd', '1933-10-18', 'yyyy-mm-dd'],
    ['mm:ss.0', '16:19.2', 'mm:ss.0'],
    ['yyyy-mm-ddThh:mm', '1933-10-18T16:16', 'yyyy-mm-dd"T"hh:mm'],
    ['[$-411]ggge.m.d', 'ggge.10.18', '[$-411]ggge.m.d'],
    ['(0]', '(12346]', '(0"]"'],
    ['0[Red', '12346', '0[Red]'],
  ]
  for (const [code, text, quoted] of cases) {
    assert.equal(formatValue(12345.678, code).text, text, code)
    assert.equal(withQuotedUnits(code), quoted)
    assert.equal(formatValue(12345.678, quoted).text, text, quoted)
  }
  // Room as wide as a quote or bracket begins no text or colour.
  for (const code of ['0_"', '0_[', '0_");(0)']) assert.equal(withQuotedUnits(code), code)
  assert.equal(formatCategory('0 m/s'), 'Custom')
  assert.equal(adjustDecimals('0 m/s', 1, null), '0.0 m/s')
  assert.equal(adjustDecimals('0.0 L/100 km', 1, null), '0.00 L/100 km')
})

test('powers of ten', () => {
  shows([
    ['0.00E+00', 12345, '1.23E+04'],
    ['0.00E+00', 0.000123, '1.23E-04'],
    ['0.00E+00', 0, '0.00E+00'],
    ['0.00E+00', -9.999, '-1.00E+01'],
    ['0.0E-0', 1000, '1.0E3'],
    ['##0.0E+0', 12345, '12.3E+3'],
    ['##0.0E+0', 999.96, '1.0E+3'],
    ['##0.0E+0', 0.00012, '120.0E-6'],
    ['00.0E+0', 12345, '12.3E+3'],
    ['0.0E+0', 5e-324, '4.9E-324'],
  ])
})

test('fractions', () => {
  shows([
    ['# ?/?', 1.25, '1 1/4'],
    ['# ?/?', 0.25, '1/4'],
    ['# ?/?', 3, '3'],
    ['# ?/?', 0, '0'],
    ['# ?/?', 0.99, '1'],
    ['# ?/?', -1.25, '-1 1/4'],
    ['# ?/?', -0.01, '0'],
    ['?/?', 1.25, '5/4'],
    ['# ?/8', 0.3, '2/8'],
    ['# ?/10', 0.75, '8/10'],
    ['# ??/100', 0.123, '12/100'],
    ['# ??/??', 1.5, '1  1/2'],
    ['# ???/???', Math.PI, '3  16/113'],
    ['# ?/?;(# ?/?)', -2.5, '(2 1/2)'],
    ['# ?/?" in"', 2.5, '2 1/2 in'],
  ])
})

test('dates and times', () => {
  shows([
    ['m/d/yyyy', 45000, '3/15/2023'],
    ['m/d/yyyy', 0, '1/0/1900'],
    ['m/d/yyyy', 1, '1/1/1900'],
    ['m/d/yyyy', 60, '2/29/1900'],
    ['m/d/yyyy', 61, '3/1/1900'],
    ['m/d/yyyy', -1, '#####'],
    ['m/d/yyyy', 2958465, '12/31/9999'],
    ['m/d/yyyy', 1e300, '#####'],
    ['h:mm', -0.5, '#####'],
    ['[h]:mm', -0.5, '#####'],
    ['dddd, mmmm d, yyyy', 45000, 'Wednesday, March 15, 2023'],
    ['[$-407]dddd, d. mmmm yyyy', 46460, 'Sonntag, 14. März 2027'],
    ['[$-de-AT]ddd mmm', 46460, 'So Mär'],
    ['[$-419]d mmmm', 46460, '14 марта'],
    ['[$-419]mmmm', 46460, 'март'],
    ['[$-1010411]mmmm d', 46460, '3月 14'],
    ['[$-409]dddd', 46460, 'Sunday'],
    ['[$-F800]dddd', 46460, 'Sunday'],
    ['ddd mmmmm yy', 45000, 'Wed M 23'],
    ['d-mmm-yy', 45000, '15-Mar-23'],
    ['m/d/yyyy h:mm', 45000.25, '3/15/2023 6:00'],
    ['yyyy-mm-dd"T"hh:mm:ss', 45000.999999, '2023-03-16T00:00:00'],
    ['h:mm:ss AM/PM', 0.5, '12:00:00 PM'],
    ['h:mm:ss AM/PM', 0, '12:00:00 AM'],
    ['hh a/p', 0.75, '06 p'],
    ['[h]:mm:ss', 1.5, '36:00:00'],
    ['[mm]:ss', 1.5, '2160:00'],
    ['h:mm', 0.999999, '0:00'],
    ['mm:ss.0', 83.46 / 86400, '01:23.5'],
    ['[ss].00', 83.46 / 86400, '83.46'],
    ['mm:ss.000', 59.9996 / 86400, '01:00.000'],
    ['mmm', 45000, 'Mar'],
  ])
})

test('sections, conditions and colours', () => {
  const phone = CUSTOM_FORMATS.at(-1)!
  shows([
    [phone, 5551234, '555-1234'],
    [phone, 2125551234, '(212) 555-1234'],
    ['[>=1000]#,##0,"K";0', 1500, '2K'],
    ['[>=1000]#,##0,"K";0', -5, '-5'],
    ['[<0](0);0', -5, '(5)'],
    ['0;[=0]"none"', 5, '5'],
    ['0;(0)', -5, '(5)'],
    ['0;0;"none"', 0, 'none'],
    ['General;-General', -5, '-5'],
    [';;;', 5, ''],
    [';;;', 'abc', ''],
    ['0;0;0;"text"', 'abc', 'text'],
    ['[<=-1000]0.0,"K";0', -1500, '-1.5K'],
    ['[<=-1000]0.0,"K";0', -20, '-20'],
    ['[Red][<0]0;0', -3, '-3'],
    ['[<0]-0;0', -3, '-3'],
    ['[>100]0;[<0]0;0', -3, '-3'],
    ['[<0]"loss";"gain"', -3, 'loss'],
    ['[<=-2]"low";[<=2]"ok";"high"', -1, 'ok'],
    ['0;-0;;@', 0, ''],
    ['0.00', 'abc', 'abc'],
    ['0;0;0;"<"@">"', 'abc', '<abc>'],
    ['0";"0', 12, '1;2'],
    ['0', true, 'TRUE'],
    [';;;', true, ''],
    ['0', ERR.DIV0, '#DIV/0!'],
    ['0', null, ''],
  ])
  assert.deepEqual(formatValue(1, '[Red]0.00'), { text: '1.00', color: '#ff0000' })
  assert.deepEqual(formatValue(1, '[Color 12]0'), { text: '1', color: null })
  assert.deepEqual(formatValue(1, '[color12]0'), { text: '1', color: '#000000' })
  assert.deepEqual(formatValue('a', '[Blue]@'), { text: 'a', color: '#0000ff' })
  assert.deepEqual(formatValue(-1, 'm/d/yyyy;[Red]h:mm'), { text: '0:00', color: '#ff0000' })
})

test('where colours do not show, a loss that only they tell has a minus', () => {
  const cases: [value: CellValue, code: string, text: string][] = [
    [-4100, '#,##0;[Red]#,##0', '-4,100'],
    [-4100, '_($#,##0_);[Red]_($#,##0_)', ' -$4,100 '],
    [-4100, '#,##0;[Red](#,##0)', '(4,100)'],
    [-4100, '[Red]0', '-4100'],
    [-0.2, '0;[Red]0', '0'],
    [5, '0;[Red]0', '5'],
    // Such a format is there to leave the minus out.
    [-5, '0;0', '5'],
    ['a', '[Blue]@', 'a'],
  ]
  for (const [value, code, text] of cases) assert.equal(uncoloredText(value, code), text, code)
})

test('accounting leaves one character to fill the cell', () => {
  const fill = { at: 2, ch: ' ' }
  assert.deepEqual(formatValue(1234.5, ACCOUNTING), { text: ' $ 1,234.50 ', color: null, fill })
  assert.deepEqual(formatValue(-1234.5, ACCOUNTING), { text: ' $ (1,234.50)', color: null, fill })
  assert.deepEqual(formatValue(0, ACCOUNTING), { text: ' $ -   ', color: null, fill })
  assert.deepEqual(formatValue('abc', ACCOUNTING), { text: ' abc ', color: null })
  assert.deepEqual(formatValue(-5, '$*-0*x'), { text: '-$-5', color: null, fill: { at: 2, ch: '-' } })
})

test('the ribbon names the kind of a code', () => {
  for (const { name, code } of BUILTIN_FORMATS) assert.equal(formatCategory(code), name)
  const cases: [string, string][] = [
    ['h:mm', 'Time'],
    ['d-mmm-yy', 'Date'],
    ['m/d/yyyy h:mm', 'Date'],
    ['#,##0', 'Custom'],
    ['$#,##0_);($#,##0)', 'Currency'],
    ['_($* #,##0_)', 'Accounting'],
    ['0%', 'Percentage'],
    ['0.0E+0', 'Scientific'],
    ['# ??/??', 'Fraction'],
  ]
  for (const [code, category] of cases) assert.equal(formatCategory(code), category)
})

test('one decimal more or less', () => {
  const cases: [code: string, more: string, less: string][] = [
    ['0.00', '0.000', '0.0'],
    ['0.0', '0.00', '0'],
    ['0.#', '0.#0', '0'],
    ['#,##0', '#,##0.0', '#,##0'],
    ['#,##0_);(#,##0)', '#,##0.0_);(#,##0.0)', '#,##0_);(#,##0)'],
    ['0.0%;[Red]-0.0%', '0.00%;[Red]-0.00%', '0%;[Red]-0%'],
    ['m/d/yyyy', 'm/d/yyyy', 'm/d/yyyy'],
    ['mm:ss.0', 'mm:ss.00', 'mm:ss'],
    ['0E+00', '0.0E+00', '0E+00'],
    ['0" of 10"', '0.0" of 10"', '0" of 10"'],
    ['[<=9999999]0;"0.0"', '[<=9999999]0.0;"0.0"', '[<=9999999]0;"0.0"'],
    ['# ??/100', '# ??/100', '# ??/100'],
  ]
  for (const [code, more, less] of cases) {
    assert.equal(adjustDecimals(code, 1, null), more)
    assert.equal(adjustDecimals(code, -1, null), less)
  }
  assert.equal(adjustDecimals('General', 1, 1.23456), '0.000000')
  assert.equal(adjustDecimals(null, -1, 3), '0')
  assert.equal(adjustDecimals('', 1, 1e20), '0.0')
})
