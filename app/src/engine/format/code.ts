// Number-format codes taken apart: a code is up to four sections separated by ";", a section is a
// row of tokens with an optional colour and condition in square brackets. Every text is a code:
// what has no meaning is a literal.

import { languageOf } from './languages.ts'

export type Token =
  | { k: 'lit'; v: string }
  /** A character repeated until the cell is full. */
  | { k: 'fill'; v: string }
  /** Hours, minutes or seconds that run on past 24 and 60; one letter for each digit. */
  | { k: 'elapsed'; v: string }
  | { k: 'ampm'; v: 'AM/PM' | 'A/P'; lower: boolean }
  /** A run of n letters; "m" is the month, "M" the minutes. */
  | { k: 'date'; v: string; n: number }
  | { k: 'exp'; v: '+' | '-' }
  /** A place for a digit. */
  | { k: 'ph'; v: '0' | '#' | '?' }
  | { k: 'general' | 'dot' | 'comma' | 'pct' | 'slash' | 'at' }

/** What a token prints in a section of digits that has no other use for it. */
export const literal = (t: Token): string => (t.k === 'lit' ? t.v : t.k === 'pct' ? '%' : '')

export interface Condition {
  op: string
  v: number
}

/** A section as written. Of several colours or conditions the last one counts. */
export interface SectionCode {
  tokens: Token[]
  /** "#" and six lower-case hexadecimal digits. */
  color: string | null
  cond: Condition | null
  /** The language of its names of days and months; null for that of the program. */
  language: string | null
}

const COLORS: ReadonlyMap<string, string> = new Map([
  ['black', '#000000'],
  ['blue', '#0000ff'],
  ['cyan', '#00ffff'],
  ['green', '#008000'],
  ['magenta', '#ff00ff'],
  ['red', '#ff0000'],
  ['white', '#ffffff'],
  ['yellow', '#ffff00'],
])

/** Longer codes are damage: each cell that has one would take its time. */
const LONGEST = 1_000

/** A code from a file, or General in place of one that is too long to be meant. */
export const usableCode = (code: string): string => (code.length > LONGEST ? 'General' : code)

/** The sections of a code; a ";" inside quotes or brackets, or behind a backslash, separates nothing. */
export function splitSections(code: string): string[] {
  const sections: string[] = []
  let start = 0
  let quoted = false
  let bracket = false
  for (let i = 0; i < code.length; i++) {
    const ch = code[i]
    if (ch === '"') quoted = !quoted
    else if (quoted) continue
    else if (ch === '\\') i++
    else if (ch === '[') bracket = true
    else if (ch === ']') bracket = false
    else if (ch === ';' && !bracket) {
      sections.push(code.slice(start, i))
      start = i + 1
    }
  }
  sections.push(code.slice(start))
  return sections
}

/** Takes what a bracket says into the section; a bracket without meaning is passed over. */
function readBracket(text: string, section: SectionCode): void {
  const word = text.toLowerCase()
  const color = COLORS.get(word) ?? (/^color\d+$/.test(word) ? '#000000' : undefined)
  const [, op, number] = /^(<=|>=|<>|<|>|=)(-?[\d.]+)$/.exec(word) ?? []
  if (color) section.color = color
  else if (op && number) {
    const v = Number.parseFloat(number)
    if (!Number.isNaN(v)) section.cond = { op, v }
  } else if (/^[hms]+$/.test(word)) section.tokens.push({ k: 'elapsed', v: word })
  else if (word.startsWith('$')) {
    const [symbol, ...rest] = text.slice(1).split('-')
    if (symbol) section.tokens.push({ k: 'lit', v: symbol })
    section.language = languageOf(rest.join('-')) ?? section.language
  }
}

const SIGNS: ReadonlyMap<string, Token> = new Map<string, Token>([
  ['0', { k: 'ph', v: '0' }],
  ['#', { k: 'ph', v: '#' }],
  ['?', { k: 'ph', v: '?' }],
  ['.', { k: 'dot' }],
  [',', { k: 'comma' }],
  ['%', { k: 'pct' }],
  ['/', { k: 'slash' }],
  ['@', { k: 'at' }],
])

const WORD = /general|am\/pm|a\/p|y+|m+|d+|h+|s+|e[+-]/iy

/** The token that a word or run of letters at `i` makes, with its length. */
function readWord(text: string, i: number): [Token, number] | null {
  WORD.lastIndex = i
  const word = WORD.exec(text)?.[0]
  if (!word) return null
  const lower = word.toLowerCase()
  if (lower === 'general') return [{ k: 'general' }, 7]
  if (lower === 'am/pm') return [{ k: 'ampm', v: 'AM/PM', lower: false }, 5]
  if (lower === 'a/p') return [{ k: 'ampm', v: 'A/P', lower: word[0] === 'a' }, 3]
  if (lower[0] === 'e') return [{ k: 'exp', v: word[1] === '+' ? '+' : '-' }, 2]
  return [{ k: 'date', v: lower[0]!, n: word.length }, word.length]
}

/** An "m" or "mm" beside hours or seconds means minutes. */
function markMinutes(tokens: Token[]): void {
  const times = tokens.filter(t => t.k === 'date' || t.k === 'elapsed')
  times.forEach((token, i) => {
    if (token.k !== 'date' || token.v !== 'm' || token.n > 2) return
    if (times[i - 1]?.v.startsWith('h') || times[i + 1]?.v === 's') token.v = 'M'
  })
}

const isSpace = (t: Token): boolean => t.k === 'lit' && t.v.trim() === ''
/** Whether a number's digits show there, or the text of the cell. */
const isPlace = (t: Token | undefined): boolean => t?.k === 'ph' || t?.k === 'general' || t?.k === 'at'
const isDigit = (t: Token | undefined): boolean => t?.k === 'ph' || (t?.k === 'lit' && /^[1-9]$/.test(t.v))

/** What a unit has that no row of digits, such as a phone number, has between its groups. */
const UNIT_SIGN = /[\p{L}\p{Sc}°%]/u

/**
 * Letters behind the places for digits are a unit, as in 0.0 mm or 0 m/s, and no date: they print themselves. So does
 * a number behind them, as in 0.0 L/100 km. `starts` says where each token begins in the text.
 */
function keepUnits(tokens: Token[], text: string, starts: readonly number[]): void {
  const first = tokens.findIndex(t => isPlace(t) || t.k === 'date' || t.k === 'elapsed' || t.k === 'ampm')
  if (!isPlace(tokens[first])) return
  /** Whether a sign of a unit stands behind the last place for a digit, and whether a number of the unit goes on. */
  let isUnit = false
  let isNumber = false
  for (const [i, token] of tokens.entries()) {
    const isFraction = (): boolean =>
      tokens.findLast((t, at) => at < i && !isSpace(t))?.k === 'ph' &&
      isDigit(tokens.find((t, at) => at > i && !isSpace(t)))
    const isWord = token.k === 'date' || token.k === 'ampm' || (token.k === 'slash' && !isFraction())
    const isOfNumber = isNumber && (token.k === 'dot' || token.k === 'comma' || (token.k === 'ph' && token.v === '0'))
    const isEnd = isUnit && token.k === 'dot' && tokens[i + 1]?.k !== 'ph'
    if (isWord || isOfNumber || isEnd) tokens[i] = { k: 'lit', v: text.slice(starts[i], starts[i + 1]) }
    const { k } = tokens[i]!
    const shown = literal(tokens[i]!)
    isNumber = isUnit && (isNumber ? /^[\d.,]$/ : /^[1-9]$/).test(shown)
    isUnit = i > first && k !== 'ph' && k !== 'exp' && (isUnit || UNIT_SIGN.test(shown))
  }
}

/** A section, and where each of its tokens begins in the text. */
function readSection(text: string): SectionCode & { starts: readonly number[] } {
  const starts: number[] = []
  const section = { tokens: [] as Token[], color: null, cond: null, language: null, starts }
  const { tokens } = section
  let i = 0
  /** The text up to a closing character, or to the end; steps behind it. */
  const upTo = (close: string) => {
    const start = i + 1
    const end = text.indexOf(close, start)
    i = end < 0 ? text.length : end + 1
    return text.slice(start, end < 0 ? text.length : end)
  }
  while (i < text.length) {
    const ch = text[i]!
    starts[tokens.length] = i
    if (ch === '"') tokens.push({ k: 'lit', v: upTo('"') })
    else if (ch === '[') readBracket(upTo(']'), section)
    else if (ch === '\\' || ch === '_' || ch === '*') {
      const next = String.fromCodePoint(text.codePointAt(i + 1) ?? 32)
      if (ch === '*') tokens.push({ k: 'fill', v: next })
      else tokens.push({ k: 'lit', v: ch === '_' ? ' ' : text.slice(i + 1, i + 1 + next.length) })
      i += 1 + next.length
    } else {
      const [token, length] = readWord(text, i) ?? [SIGNS.get(ch) ?? { k: 'lit', v: ch }, 1]
      tokens.push(token)
      i += length
    }
  }
  starts[tokens.length] = text.length
  keepUnits(tokens, text, starts)
  markMinutes(tokens)
  return section
}
export const tokenizeSection: (text: string) => SectionCode = readSection

/** Letters that print themselves behind digits. */
const UNIT = /[\p{L}0\]]/u
/** The same in dates, where some letters mean years, eras or weekdays in other programs, and Chinese ones the half day. */
const DATE_SIGN = /^[^abegnr]*[a-z\]][^abegnr]*$/i

/** Puts the units of a section in quotes, and what prints itself in a date, such as the T in yyyy-mm-ddThh:mm. */
function quoteUnits(text: string): string {
  const { tokens, starts } = readSection(text)
  const isDate = tokens.some(t => t.k === 'date' || t.k === 'elapsed')
  if (!isDate && !tokens.some(isPlace)) return text
  const wanted = isDate ? DATE_SIGN : UNIT
  let quoted = text.slice(0, starts[0])
  let unit = ''
  const endUnit = (): void => {
    quoted += wanted.test(unit) ? `"${unit}"` : unit
    unit = ''
  }
  for (const [i, token] of tokens.entries()) {
    const written = text.slice(starts[i], starts[i + 1])
    if (token.k === 'lit' && token.v === written && !isSpace(token)) unit += written
    else {
      endUnit()
      quoted += written
    }
  }
  endUnit()
  return quoted
}

/** A text or colour whose last quote or bracket is missing goes on to the end. */
function withLastSign(code: string): string {
  const bare = code.replaceAll(/[\\_*].|"[^"]*"/g, '')
  return bare.includes('"') ? `${code}"` : /\[[^\]]*$/.test(bare) ? `${code}]` : code
}

/** A code with its units in quotes, as other programs want them: 0.0 "mm" for 0.0 mm or 0.0 "mm. */
export const withQuotedUnits = (code: string): string => splitSections(withLastSign(code)).map(quoteUnits).join(';')
