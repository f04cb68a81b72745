// Cuts the text of an equation into numbers, commands and characters.

export interface Token {
  /** `text`: the words in the braces of a text command, as they were typed. */
  k: 'cmd' | 'num' | 'ch' | 'text'
  v: string
  /** Blanks stand before it that part what is written together. */
  gap?: boolean
}

/** Commands with words in braces. */
export const TEXT_COMMANDS = new Set(['text', 'mathrm', 'operatorname'])

/** The words in braces that begin at a place, and where they end. */
function wordsAt(source: string, start: number): { words: string; end: number } {
  let words = ''
  let depth = 0
  let at = start
  for (; at < source.length; at++) {
    const sign = source[at]!
    if (sign === '\\' && at + 1 < source.length && !/[a-z]/i.test(source[at + 1]!)) {
      words += source[++at]
      continue
    }
    if (sign === '}' && --depth === 0) return { words, end: at + 1 }
    if (sign !== '{' || depth++ > 0) words += sign
  }
  return { words, end: at }
}

/** Signs that people type as several, by the commands for them. */
const TYPED: ReadonlyMap<string, string> = new Map([
  ['<=>', 'Leftrightarrow'],
  ['<->', 'leftrightarrow'],
  ['<=', 'le'],
  ['>=', 'ge'],
  ['<>', 'ne'],
  ['!=', 'ne'],
  ['->', 'to'],
  ['=>', 'Rightarrow'],
  ['+/-', 'pm'],
])

/** Word, sign, number (also 1,000,000), blanks, signs for one (5!=120 has none), any other character. */
const PIECE =
  /\\([a-z]+)|\\([^\n])|(\d{1,3}(?:,\d{3})+(?!\d)(?:\.\d+)?|\d*\.?\d+)|( +)|(<=>|<->|<=|>=|<>|(?<!\d)!=|->|=>|\+\/-)|([\s\S])/iuy

export function tokenize(source: string): Token[] {
  const tokens: Token[] = []
  let isParted = false
  let at = 0
  while (at < source.length) {
    PIECE.lastIndex = at
    const found = PIECE.exec(source)
    if (!found) break
    at = PIECE.lastIndex
    const [, word, sign, number, blanks, typed, character] = found
    if (blanks !== undefined) {
      const before = tokens.at(-1)
      // The blank behind \pi only ends its name.
      const endsName = before?.k === 'cmd' && /^[a-z]/i.test(before.v)
      const joins = before?.k === 'ch' && '/^_'.includes(before.v)
      isParted = before !== undefined && !endsName && !joins
      continue
    }
    const token: Token =
      number !== undefined
        ? { k: 'num', v: number }
        : character !== undefined
          ? { k: 'ch', v: character }
          : { k: 'cmd', v: word ?? sign ?? TYPED.get(typed!)! }
    if (isParted && !(token.k === 'ch' && '/^_'.includes(token.v))) token.gap = true
    isParted = false
    tokens.push(token)
    if (word === undefined || !TEXT_COMMANDS.has(word)) continue
    const braces = /\s*\{/y
    braces.lastIndex = at
    if (!braces.test(source)) continue
    const { words, end } = wordsAt(source, braces.lastIndex - 1)
    tokens.push({ k: 'text', v: words })
    at = end
  }
  return tokens
}
