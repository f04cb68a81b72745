// The number-format codes that the options of a category stand for, and the options that a code begins with.
import { CURRENCY } from '../../../../engine/styles/accounting.ts'

export type Category =
  | 'General'
  | 'Number'
  | 'Currency'
  | 'Accounting'
  | 'Date'
  | 'Time'
  | 'Percentage'
  | 'Fraction'
  | 'Scientific'
  | 'Text'
  | 'Special'
  | 'Custom'

export const CATEGORIES: readonly Category[] = [
  'General',
  'Number',
  'Currency',
  'Accounting',
  'Date',
  'Time',
  'Percentage',
  'Fraction',
  'Scientific',
  'Text',
  'Special',
  'Custom',
]

/** What the categories with a choice of decimals ask for. */
export interface NumberOptions {
  decimals: number
  /** "1,000" instead of "1000". */
  separator: boolean
  /** Currency sign as it stands in the code; empty without one. */
  symbol: string
  /** Negative numbers: with a sign, in red, in parentheses, or in red parentheses. */
  negative: 0 | 1 | 2 | 3
}

/** Currency signs and what lists call them. */
export const SYMBOLS: readonly (readonly [string, string])[] = [
  ['$', '$'],
  ['', 'None'],
  ['€', '€'],
  ['£', '£'],
  ['¥', '¥'],
  ['CHF ', 'CHF'],
]

/** A code for positive numbers and its ways to show negative ones. */
export function withNegatives(base: string, negative: NumberOptions['negative']): string {
  return [base, `${base};[Red]${base}`, `${base}_);(${base})`, `${base}_);[Red](${base})`][negative]!
}

/** A sign as it stands in a code: letters would be places for hours and the like. */
const inCode = (symbol: string): string => (/[A-Z]/.test(symbol) ? `"${symbol}"` : symbol)

function accounting(symbol: string, digits: string, marks: string): string {
  const sign = symbol === '' ? '' : `"${symbol}"`
  return `_(${sign}* ${digits}_);_(${sign}* (${digits});_(${sign}* "-"${marks}_);_(@_)`
}

/** The code of positive numbers in a category, or the whole code where negative ones have no choice. */
export function codeOf(category: Category, { decimals, separator, symbol }: NumberOptions): string | null {
  const places = decimals > 0 ? `.${'0'.repeat(decimals)}` : ''
  switch (category) {
    case 'Number':
      return `${separator ? '#,##0' : '0'}${places}`
    case 'Currency':
      return `${inCode(symbol)}#,##0${places}`
    case 'Accounting':
      return accounting(symbol, `#,##0${places}`, '?'.repeat(decimals))
    case 'Percentage':
      return `0${places}%`
    case 'Scientific':
      return `0${places}E+00`
    default:
      return null
  }
}

/** The options that the fields start with for a code. */
export function optionsOf(category: Category, code: string): NumberOptions {
  const sign = ['$', '€', '£', '¥', 'CHF '].find(one => code.includes(one))
  return {
    decimals: /\.(0+)/.exec(code)?.[1]?.length ?? 2,
    separator: code.includes('#,##0'),
    symbol: sign ?? (category === 'Accounting' && !code.includes('"') ? '' : '$'),
    negative: 0,
  }
}

/** The code that a category starts with when it is chosen; null keeps the one there is. */
export function firstCode(category: Category, code: string): string | null {
  switch (category) {
    case 'Number':
      return '0.00'
    case 'Currency':
      return /[$€£¥]|CHF/.test(code) ? null : '$#,##0.00'
    case 'Accounting':
      return CURRENCY
    case 'Percentage':
      return '0.00%'
    case 'Scientific':
      return '0.00E+00'
    default:
      return null
  }
}

export interface TypeList {
  /** Codes, with names where their sample would not explain them. */
  types: readonly (readonly [code: string, name?: string])[]
  /** Number that the samples show where the cell has none. */
  sample: number
}

const typesOf = (...codes: string[]): TypeList['types'] => codes.map(code => [code])

const A_MOMENT = 45_322.5638

/** Categories that offer whole codes. */
export const TYPE_LISTS: { readonly [category in Category]?: TypeList } = {
  Date: {
    sample: A_MOMENT,
    types: typesOf(
      'm/d/yyyy',
      'dddd, mmmm d, yyyy',
      'm/d',
      'm/d/yy',
      'mm/dd/yy',
      'd-mmm',
      'd-mmm-yy',
      'dd-mmm-yy',
      'mmm-yy',
      'mmmm-yy',
      'mmmm d, yyyy',
      'm/d/yy h:mm AM/PM',
      'm/d/yy h:mm',
      'mmmmm',
      'mmmmm-yy',
      'd-mmm-yyyy',
      'yyyy-mm-dd',
    ),
  },
  Time: {
    sample: A_MOMENT,
    types: typesOf(
      'h:mm:ss AM/PM',
      'h:mm',
      'h:mm AM/PM',
      'h:mm:ss',
      'm/d/yy h:mm AM/PM',
      'mm:ss.0',
      '[h]:mm:ss',
      'm/d/yy h:mm',
    ),
  },
  Fraction: {
    sample: 1.25,
    types: typesOf('# ?/?', '# ??/??', '# ???/???', '# ?/2', '# ?/4', '# ?/8', '# ??/16', '# ?/10', '# ??/100'),
  },
  Special: {
    sample: 5_551_234_567,
    types: [
      ['00000', 'Zip Code'],
      ['00000-0000', 'Zip Code + 4'],
      ['[<=9999999]###-####;(###) ###-####', 'Phone Number'],
      ['000-00-0000', 'Social Security Number'],
    ],
  },
}
