import assert from 'node:assert/strict'
import { test } from 'node:test'
import { type Category, codeOf, type NumberOptions, optionsOf, withNegatives } from './number-codes.ts'

const codes: [category: Category, options: Partial<NumberOptions>, code: string][] = [
  ['Number', { decimals: 1, separator: true, negative: 3 }, '#,##0.0_);[Red](#,##0.0)'],
  ['Number', { decimals: 0, negative: 1 }, '0;[Red]0'],
  ['Currency', { decimals: 0, symbol: '' }, '#,##0'],
  ['Currency', { symbol: 'CHF ' }, '"CHF "#,##0.00'],
  ['Accounting', { symbol: '$' }, '_("$"* #,##0.00_);_("$"* (#,##0.00);_("$"* "-"??_);_(@_)'],
  ['Accounting', { decimals: 0, symbol: '' }, '_(* #,##0_);_(* (#,##0);_(* "-"_);_(@_)'],
  ['Percentage', { decimals: 1 }, '0.0%'],
  ['Scientific', {}, '0.00E+00'],
]
test('options of a category make its code', () => {
  for (const [category, options, code] of codes) {
    const all: NumberOptions = { decimals: 2, separator: false, symbol: '$', negative: 0, ...options }
    assert.equal(withNegatives(codeOf(category, all)!, all.negative), code)
  }
})

test('the fields start with what a code says', () => {
  const cases: [Category, string, Partial<NumberOptions>][] = [
    ['Percentage', '0%', { decimals: 2 }],
    ['Currency', '€#,##0.0', { decimals: 1, symbol: '€' }],
    ['Currency', '"CHF "#,##0.00', { symbol: 'CHF ' }],
    ['Number', '#,##0.000_);(#,##0.000)', { decimals: 3, separator: true }],
    ['Accounting', '* #,##0', { symbol: '' }],
  ]
  for (const [category, code, expected] of cases) assert.partialDeepStrictEqual(optionsOf(category, code), expected)
})
