// The words and marks of a formula of the data model. Renames look at them too, so each knows where it stands.
import { DaxError } from '../../workbook/model-record.ts'

export type TokenKind =
  | 'num'
  | 'str'
  /** A name in apostrophes. */
  | 'tab'
  /** A name in brackets. */
  | 'br'
  | 'op'
  | 'id'

export interface Token {
  readonly kind: TokenKind
  /** What it stands for: texts and names without their quotes and brackets. */
  readonly text: string
  readonly from: number
  /** The position after its last character. */
  readonly to: number
}

const SPACE = /\s+|(?:--|\/\/)[^\n]*|\/\*[\s\S]*?(?:\*\/|$)/y
const NUMBER = /(?:\d+\.?\d*|\.\d+)(?:[eE][+-]?\d+)?/y
const MARK = /&&|\|\||<>|<=|>=|==|[-+*/^&=<>(),{}]/y
const WORD = /[\w.\u00c0-\uffff]+/y

interface Quoted {
  kind: TokenKind
  /** The closing mark; two of them stand for one. */
  end: string
  unclosed: string
}
const QUOTED: Readonly<Record<string, Quoted>> = {
  '"': { kind: 'str', end: '"', unclosed: 'A text value is missing its closing quote (").' },
  "'": { kind: 'tab', end: "'", unclosed: "A table name is missing its closing quote (')." },
  '[': { kind: 'br', end: ']', unclosed: 'A column or measure name is missing its closing ].' },
}

function quoted(text: string, from: number, { kind, end, unclosed }: Quoted): Token {
  let name = ''
  for (let at = from + 1; ; ) {
    const close = text.indexOf(end, at)
    if (close < 0) throw new DaxError(unclosed)
    name += text.slice(at, close)
    if (text[close + 1] !== end) return { kind, text: name, from, to: close + 1 }
    name += end
    at = close + 2
  }
}

/** The length of what a pattern finds right at a position. */
function lengthAt(pattern: RegExp, text: string, at: number): number {
  pattern.lastIndex = at
  return pattern.exec(text)?.[0].length ?? 0
}

/** The tokens of a formula; comments and white space are left out. */
export function tokens(text: string): Token[] {
  const found: Token[] = []
  for (let at = 0; at < text.length; ) {
    const space = lengthAt(SPACE, text, at)
    if (space > 0) {
      at += space
      continue
    }
    const quote = QUOTED[text[at]!]
    const token = quote ? quoted(text, at, quote) : plain(text, at)
    found.push(token)
    at = token.to
  }
  return found
}

function plain(text: string, from: number): Token {
  const kinds = [
    ['num', NUMBER],
    ['op', MARK],
    ['id', WORD],
  ] as const
  for (const [kind, pattern] of kinds) {
    const to = from + lengthAt(pattern, text, from)
    if (to > from) return { kind, text: text.slice(from, to), from, to }
  }
  throw new DaxError(`The character ${String.fromCodePoint(text.codePointAt(from)!)} is not expected here.`)
}
