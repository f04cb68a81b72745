// The codes that the ribbon and the Format Cells dialog offer, and what they ask about a code.
import { COMMA, COMMA_WHOLE, CURRENCY, CURRENCY_WHOLE } from '../styles/accounting.ts'
import type { CellValue } from '../types.ts'
import { splitSections } from './code.ts'
import { compile } from './format.ts'
import { generalNumber } from './general.ts'

/** The code of cells that take whatever is typed as text. */
export const TEXT_FORMAT = '@'

/** The named formats of the ribbon, in its order. */
export const BUILTIN_FORMATS: readonly { name: string; code: string }[] = [
  { name: 'General', code: 'General' },
  { name: 'Number', code: '0.00' },
  { name: 'Currency', code: '$#,##0.00' },
  { name: 'Accounting', code: CURRENCY },
  { name: 'Short Date', code: 'm/d/yyyy' },
  { name: 'Long Date', code: 'dddd, mmmm d, yyyy' },
  { name: 'Time', code: 'h:mm:ss AM/PM' },
  { name: 'Percentage', code: '0.00%' },
  { name: 'Fraction', code: '# ?/?' },
  { name: 'Scientific', code: '0.00E+00' },
  { name: 'Text', code: TEXT_FORMAT },
]

/** The codes of the Format Cells dialog's custom list, in its order. */
export const CUSTOM_FORMATS: readonly string[] = [
  'General',
  '0',
  '0.00',
  '#,##0',
  '#,##0.00',
  '#,##0_);(#,##0)',
  '#,##0_);[Red](#,##0)',
  '#,##0.00_);(#,##0.00)',
  '#,##0.00_);[Red](#,##0.00)',
  '$#,##0_);($#,##0)',
  '$#,##0_);[Red]($#,##0)',
  '$#,##0.00_);($#,##0.00)',
  '$#,##0.00_);[Red]($#,##0.00)',
  '0%',
  '0.00%',
  '0.00E+00',
  '##0.0E+0',
  '# ?/?',
  '# ??/??',
  'm/d/yyyy',
  'd-mmm-yy',
  'd-mmm',
  'mmm-yy',
  'h:mm AM/PM',
  'h:mm:ss AM/PM',
  'h:mm',
  'h:mm:ss',
  'm/d/yyyy h:mm',
  'mm:ss',
  '[h]:mm:ss',
  'mm:ss.0',
  TEXT_FORMAT,
  COMMA_WHOLE,
  CURRENCY_WHOLE,
  COMMA,
  CURRENCY,
  'yyyy-mm-dd',
  'dddd, mmmm d, yyyy',
  'mmmm d, yyyy',
  '00000',
  '000-00-0000',
  '[<=9999999]###-####;(###) ###-####',
]

/** A slash between places for digits; that of a unit such as m/s is none. */
const FRACTION = /[0#?] *\/ *[\d#?]/

/** What the ribbon calls a code: the name of a built-in format, or the kind of format it is. */
export function formatCategory(code: string | null | undefined): string {
  if (!code) return 'General'
  const builtin = BUILTIN_FORMATS.find(f => f.code === code)
  if (builtin) return builtin.name
  if (compile(code)[0]!.isDate) return /[hs]/i.test(code) && !/[yd]/i.test(code) ? 'Time' : 'Date'
  if (code.includes('%')) return 'Percentage'
  if (/e[+-]/i.test(code)) return 'Scientific'
  if (FRACTION.test(code)) return 'Fraction'
  if (/[$€£¥]|"CHF/.test(code)) return code.includes('*') ? 'Accounting' : 'Currency'
  return 'Custom'
}

/** Quoted, bracketed and escaped text, and an exponent with all behind it: no places for decimals. */
const NOT_PLACES = /"[^"]*"?|\[[^\]]*\]?|[\\_*].?|e[+-].*/gis

function adjustSection(section: string, more: boolean): string {
  const places = section.replace(NOT_PLACES, text => ' '.repeat(text.length))
  const insert = (at: number, text: string) => section.slice(0, at) + text + section.slice(at)
  const decimals = /\.[0#?]+/.exec(places)
  if (decimals) {
    const end = decimals.index + decimals[0].length
    if (more) return insert(end, '0')
    return section.slice(0, decimals[0].length === 2 ? decimals.index : end - 1) + section.slice(end)
  }
  const last = Math.max(places.lastIndexOf('0'), places.lastIndexOf('#'))
  // A fraction has no decimals.
  return more && last >= 0 && !FRACTION.test(places) ? insert(last + 1, '.0') : section
}

/**
 * The code with one decimal place more (`delta` above 0) or less. Under General the number of
 * decimals that `value` shows decides where to start.
 */
export function adjustDecimals(code: string | null | undefined, delta: number, value: CellValue): string {
  if (code && code !== 'General') {
    return splitSections(code)
      .map(section => adjustSection(section, delta > 0))
      .join(';')
  }
  const shown = typeof value === 'number' ? generalNumber(value) : ''
  const decimals = shown.includes('E') ? 0 : (shown.split('.')[1]?.length ?? 0)
  const wanted = Math.max(0, decimals + delta)
  return wanted > 0 ? `0.${'0'.repeat(wanted)}` : '0'
}
