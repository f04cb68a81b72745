// What a text of a list looks like by itself: a number, a code, a result, a day.
import { CODE, inOrdinarySigns } from '../../core/index.ts'

/** What a text looks like. Words, times and all that nothing here depends on have no kind. */
export type Kind =
  /** Digits alone. */
  | 'whole'
  | 'decimal'
  /** Money, percentages, and numbers with a sign. */
  | 'amount'
  /** 100- is an amount below or beside 950.50-, and a grade or the beginning of some years elsewhere. */
  | 'minusBehind'
  /** As `CODE` says. */
  | 'code'
  /** 12E3, the number of a part or 12,000. */
  | 'power'
  /** A result or a range; it could be a day without its year, or a month. */
  | 'pair'
  /** 1/2 and 38/39, which may have whole ones beside them. */
  | 'size'
  /** 1 1/2 */
  | 'fraction'
  /** 12,5 and 0,125: decimals as most countries write them, or several answers. */
  | 'comma'
  /** Several numbers, as 1;2 for the answers to a question. */
  | 'several'
  /** 1.10.2 */
  | 'version'
  /** 67-56-1, the number of a chemical. Some could be a day, such as 1918-02-1. */
  | 'chemical'
  /** 3.5.1761, 31.01.26 */
  | 'dottedDay'
  /** Month, day and year as numbers, in whatever order. */
  | 'date'
  /** Mar 14 or 14-Mar */
  | 'dayOfMonth'
  /** It says nothing of what is below it. */
  | 'heading'

/** Numbers of chemicals, and those of them that can't be a day. */
export const CHEMICAL = /^\d{2,7}-\d\d-\d$/
export const ONLY_CHEMICAL = /^(?!\d{4}-(?:0[1-9]|1[0-2])-[1-9]$)/

const KINDS: readonly [RegExp, Kind][] = [
  [CODE, 'code'],
  [/^\d+$/, 'whole'],
  [/^(?!0\d)\d+-$/, 'minusBehind'],
  [/^[-+]?(?:\d+,(?:\d\d?|\d{4,}|\d+[eE][-+]?\d+)|0,\d+)$/, 'comma'],
  [/^\d*\.\d+$/, 'decimal'],
  [/^\d{1,3}\/\d{1,3}$/, 'size'],
  [/^\d{1,3}[-/]\d{1,4}$/, 'pair'],
  [CHEMICAL, 'chemical'],
  [/^\d+ +\d+\/\d+$/, 'fraction'],
  [/^\d+[eE]\d{1,3}$/, 'power'],
  [/^\d{1,2}([-/])\d{1,2}\1(?:\d{4}|\d\d)(?: .*)?$/, 'date'],
  [/^(?:0?[1-9]|[12]\d|3[01])\.(?:0?[1-9]|1[0-2])\.[12]\d{3}$/, 'dottedDay'],
  [/^(?:0[1-9]|[12]\d|3[01])\.(?:0[1-9]|1[0-2])\.\d\d$/, 'dottedDay'],
  [/^\d+(?:\.\d+){2,}$/, 'version'],
  [/^(?=.*\d)[-+(]?(?:[$€£¥]|CHF)?\s?[-+]?(?:\d{1,3}(?:,\d{3})+|\d*)(?:\.\d*)?[-)]?\s?(?:[%$€£¥]|CHF)?$/, 'amount'],
  [/^(?!\d{4}\/)\d+(?:\s*[;,|/+&]\s*\d+)+$/, 'several'],
  [/^\d{1,2}[ -](?:jan|feb|mar|apr|may|jun|jul|aug|sep|oct|nov|dec)[a-z]*$/i, 'dayOfMonth'],
]
const DAY_BEHIND = /^(?:jan|feb|mar|apr|may|jun|jul|aug|sep|oct|nov|dec)[a-z]*[ -]\d{1,2}$/i

/** The kind of a short number in plain digits, which most numbers are; null for all other texts. */
function plainKind(text: string): Kind | null {
  const { length } = text
  if (length > 15 || (length > 1 && text.charCodeAt(0) === 48 && text.charCodeAt(1) !== 46)) return null
  let points = 0
  for (let i = 0; i < length; i++) {
    const code = text.charCodeAt(i)
    if (code === 46) points++
    else if (code < 48 || code > 57) return null
  }
  if (points > 1 || points === length) return null
  return points === 0 ? 'whole' : 'decimal'
}

/** Longer texts are no numbers or days, and may be too long for patterns. */
const LONGEST = 1000

export function kindOf(text: string): Kind | null {
  if (text.length > LONGEST) return null
  const first = text.charCodeAt(0) | 32
  // Most texts are words.
  if (first >= 97 && first <= 122) return DAY_BEHIND.test(text) ? 'dayOfMonth' : null
  const digits = plainKind(text)
  if (digits) return digits
  // A time.
  if (text.includes(':') && !text.includes(' ')) return null
  const plain = inOrdinarySigns(text).trim()
  return KINDS.find(([pattern]) => pattern.test(plain))?.[1] ?? null
}
