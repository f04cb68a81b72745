// Numbers and words as the sentences of Analyze Data show them.
import { formatValue, uncoloredText } from '../../format/index.ts'

export type Aggregate = 'sum' | 'average' | 'count' | 'max' | 'min'

export const AGG_WORD: { readonly [name in Aggregate]: string } = {
  sum: 'Total',
  average: 'Average',
  count: 'Count',
  max: 'Highest',
  min: 'Lowest',
}

/** A number as a sentence shows it: rounded to what people read, in the format of its column. */
export function formatShown(value: number, fmt = 'General'): string {
  const scale = Math.abs(value) >= 100 ? 100 : 10_000
  const rounded = Math.round(value * scale) / scale
  const plain = Number.isInteger(rounded) ? '#,##0' : '#,##0.00'
  // Some formats hide their numbers.
  const own = fmt === 'General' ? '' : uncoloredText(rounded, fmt).trim()
  return own || formatValue(rounded, plain).text.trim()
}

/** A fraction as a percentage: whole from 10% on. */
export function pct(fraction: number): string {
  const percent = fraction * 100
  return `${percent >= 10 ? Math.round(percent) : Math.round(percent * 10) / 10}%`
}

export function plural(word: string): string {
  if (/(s|staff|people|[^\p{L}\p{N}])$/iu.test(word)) return word
  if (/[^aeiou]y$/i.test(word)) return `${word.slice(0, -1)}ies`
  return /(x|ch|sh)$/i.test(word) ? `${word}es` : `${word}s`
}

/** What a sum of a column is called: "total" stands once. */
export const totalOf = (name: string, word = 'total'): string => (/^total\b/i.test(name) ? name : `${word} ${name}`)
/** The same for an average. */
export const averageOf = (name: string, word = 'average'): string =>
  /^(average|avg|mean)\b/i.test(name) ? name : `${word} ${name}`

/** What people call the values of a column, several of them: a "Customer Name" names customers. */
export const pluralOf = (column: string): string => plural(column.replace(/(.)\s+name$/i, '$1'))

/** Those who share a place, in a few words. */
export function andOthers([first = '', second, ...more]: readonly string[]): string {
  if (second === undefined) return first
  return more.length === 0 ? `${first} and ${second}` : `${first} and ${more.length + 1} others`
}
