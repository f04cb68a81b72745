// Splits formula text into tokens. References, sheet names and structured references come out as
// ready tree nodes, so the parser never looks at characters and the editor finds what to colour.
import { inCapitals, numToText } from '../core/index.ts'
import type { BinaryOp, NameNode, RefNode, SrefNode } from '../types.ts'
import {
  APOSTROPHE,
  BACKSLASH,
  BRACKET,
  DOLLAR,
  digitsEnd,
  HASH,
  isDigit,
  isNameStart,
  PAREN,
  POINT,
  QUOTE,
  skipSpaces,
  wordEnd,
} from './characters.ts'
import { ParseError } from './parse-error.ts'
import { type Cursor, readLocalRef, readQuotedSheet, readSheetRef, standsAlone } from './references.ts'
import { isWholeTable, parseSref } from './structured-reference.ts'

export interface OperatorToken {
  kind: 'op'
  value: string
  /** The operator as it joins two operands, and how tightly: 1 loosest. Null when it joins none. */
  infix: BinaryOp | null
  rank: number
}

export type Token =
  | { kind: 'str' | 'err' | 'name'; value: string }
  /** A function's name, with the "(" that follows it. */
  | { kind: 'func'; value: string; label?: string }
  | { kind: 'num'; value: number; text?: string }
  | { kind: 'bool'; value: boolean }
  | { kind: 'node'; value: RefNode | NameNode | SrefNode }
  | OperatorToken
  | { kind: 'eof'; value: '' }

const END: Token = { kind: 'eof', value: '' }

const RANKS: readonly BinaryOp[][] = [['=', '<>', '<', '>', '<=', '>='], ['&'], ['+', '-'], ['*', '/'], ['^']]
const OPERATORS: ReadonlyMap<string, OperatorToken> = new Map(
  [
    ...RANKS.flatMap((ops, i) => ops.map((op): OperatorToken => ({ kind: 'op', value: op, infix: op, rank: i + 1 }))),
    ...[...'%:(),;{}@#'].map((value): OperatorToken => ({ kind: 'op', value, infix: null, rank: 0 })),
  ].map(token => [token.value, token]),
)
/** Operators of one character by its code. */
const SINGLE: readonly (OperatorToken | undefined)[] = Array.from({ length: 128 }, (_, code) =>
  OPERATORS.get(String.fromCharCode(code)),
)

const ERROR_WORDS = [
  'NULL!',
  'DIV/0!',
  'VALUE!',
  'REF!',
  'NAME?',
  'NUM!',
  'N/A',
  'SPILL!',
  'CALC!',
  'CIRC!',
  'GETTING_DATA',
]
const LONGEST_ERROR = Math.max(...ERROR_WORDS.map(word => word.length))

/** Prefixes that workbook files put before the names of newer functions. */
const FILE_PREFIXES = ['_XLFN.', '_XLWS.']

function withoutPrefixes(name: string): string {
  const prefix = FILE_PREFIXES.find(p => name.startsWith(p) && isNameStart(name.charCodeAt(p.length)))
  return prefix ? withoutPrefixes(name.slice(prefix.length)) : name
}

/** Function names as typed and as they are kept, so that a workbook's formulas share their texts. */
const functionNames = new Map<string, string>()

function functionName(typed: string): string {
  let name = functionNames.get(typed)
  if (name === undefined) {
    if (functionNames.size > 5_000) functionNames.clear()
    name = withoutPrefixes(inCapitals(typed))
    functionNames.set(typed, name)
  }
  return name
}

const ELSEWHERE = /\[\d+\][^\s!'"(),;:+\-*/^&=<>[\]{}]*!/y

/** Names of worksheet functions, which are always written in capitals. The registry of functions fills it. */
export const WORKSHEET_FUNCTIONS = new Set<string>()

/** Whether a name in capitals is that of a worksheet function; of all names as long as none is registered. */
export const isWorksheetFunction = (name: string): boolean =>
  WORKSHEET_FUNCTIONS.size === 0 || WORKSHEET_FUNCTIONS.has(name)

/** Reads tokens one after the other; ends with an endless row of end tokens. */
export class Tokenizer implements Cursor {
  readonly text: string
  pos: number
  /** Where the last token begins, and the blanks and line breaks before it. */
  start = 0
  gap = ''
  readonly isSaved: boolean

  /** `isSaved` texts come from files and may name other workbooks. */
  constructor(text: string, pos: number, isSaved = false) {
    this.text = text
    this.pos = pos
    this.isSaved = isSaved
  }

  next(): Token {
    const { text } = this
    const start = skipSpaces(text, this.pos)
    const code = text.charCodeAt(start)
    this.gap = start === this.pos ? '' : text.slice(this.pos, start).replaceAll('\u00a0', ' ')
    this.start = start
    this.pos = start
    if (start >= text.length) return END
    if (isNameStart(code)) return this.referenceOrWord()
    if (isDigit(code)) return this.reference() ?? this.number()
    if (code === DOLLAR) return this.reference() ?? this.unexpected()
    if (code === QUOTE) return this.string()
    if (code === BRACKET) return (this.isSaved && this.elsewhere()) || this.structured(start, undefined)
    if (code === APOSTROPHE) return this.quotedSheet() ?? this.unexpected()
    if (code === BACKSLASH) return this.word(wordEnd(text, start))
    if (code === POINT) return isDigit(text.charCodeAt(start + 1)) ? this.number() : this.unexpected()
    return (code === HASH ? this.error() : null) ?? this.operator(code)
  }

  private referenceOrWord(): Token {
    const reference = this.reference()
    if (reference) return reference
    const { text, pos } = this
    const end = wordEnd(text, pos)
    if (text[end] !== '!') return this.word(end)
    this.pos = end + 1
    return this.sheetReference(text.slice(pos, end), pos) ?? this.word(end)
  }

  /** A reference to another workbook, such as [1]Prices!A1 or [1]!Rate. */
  private elsewhere(): Token | null {
    ELSEWHERE.lastIndex = this.pos
    const [prefix] = ELSEWHERE.exec(this.text) ?? []
    if (prefix === undefined) return null
    const start = this.pos
    this.pos += prefix.length
    return this.sheetReference(prefix.slice(0, -1), start)
  }

  private reference(): Token | null {
    const start = this.pos
    const ref = readLocalRef(this)
    if (ref && this.text.charCodeAt(this.pos) !== BRACKET) return { kind: 'node', value: ref }
    this.pos = start
    return null
  }

  private quotedSheet(): Token | null {
    const start = this.pos
    const sheet = readQuotedSheet(this)
    return sheet === null ? null : this.sheetReference(sheet, start)
  }

  /** Reads on behind a sheet name's "!"; goes back to `start` when no reference follows. */
  private sheetReference(sheet: string, start: number): Token | null {
    const node = readSheetRef(this, sheet)
    if (node && standsAlone(this.text, this.pos)) return { kind: 'node', value: node }
    this.pos = start
    return null
  }

  /** The word from here to `end`: a table, function, truth value or name. */
  private word(end: number): Token {
    const { text, pos } = this
    const word = text.slice(pos, end)
    if (text.charCodeAt(end) === BRACKET) return this.structured(end, word)
    const next = skipSpaces(text, end)
    if (text.charCodeAt(next) === PAREN) {
      this.pos = next + 1
      const value = this.isSaved ? inCapitals(word) : functionName(word)
      const isOwn = value.length === word.length && value !== word && !isWorksheetFunction(value)
      return isOwn ? { kind: 'func', value, label: word } : { kind: 'func', value }
    }
    this.pos = end
    if (word.length === 4 && word.toUpperCase() === 'TRUE') return { kind: 'bool', value: true }
    if (word.length === 5 && word.toUpperCase() === 'FALSE') return { kind: 'bool', value: false }
    return { kind: 'name', value: word }
  }

  private structured(bracket: number, table: string | undefined): Token {
    const { node, end } = parseSref(this.text, bracket, table)
    // Files and records write out what people leave out.
    if (this.isSaved && isWholeTable(node)) node.isBare = true
    this.pos = end
    return { kind: 'node', value: node }
  }

  private string(): Token {
    const { text, pos } = this
    let end = text.indexOf('"', pos + 1)
    let doubled = false
    while (end >= 0 && text.charCodeAt(end + 1) === QUOTE) {
      doubled = true
      end = text.indexOf('"', end + 2)
    }
    if (end < 0) throw new ParseError('Missing closing quote')
    this.pos = end + 1
    const value = text.slice(pos + 1, end)
    return { kind: 'str', value: doubled ? value.replaceAll('""', '"') : value }
  }

  private number(): Token {
    const { text, pos: start } = this
    let pos = digitsEnd(text, start)
    if (text.charCodeAt(pos) === POINT) pos = digitsEnd(text, pos + 1)
    if (text[pos] === 'E' || text[pos] === 'e') {
      const digits = text[pos + 1] === '+' || text[pos + 1] === '-' ? pos + 2 : pos + 1
      // Without digits of its own the letter begins a name.
      if (isDigit(text.charCodeAt(digits))) pos = digitsEnd(text, digits)
    }
    this.pos = pos
    const value = Number(text.slice(start, pos))
    if (!Number.isFinite(value)) return { kind: 'num', value, text: text.slice(start, pos) }
    // More digits than are printed would change the result when the formula is next read from its text.
    return { kind: 'num', value: pos - start > 15 ? Number(numToText(value)) : value }
  }

  /** An error literal such as #N/A; null where "#" is the spill operator. */
  private error(): Token | null {
    const { text, pos } = this
    const following = text.slice(pos + 1, pos + 1 + LONGEST_ERROR).toUpperCase()
    const word = ERROR_WORDS.find(w => following.startsWith(w))
    if (!word) return null
    this.pos = pos + 1 + word.length
    return { kind: 'err', value: `#${word}` }
  }

  private operator(code: number): Token {
    const single = SINGLE[code]
    if (!single) return this.unexpected()
    // Only "<" and ">" begin a longer operator.
    const double = code === 60 || code === 62 ? OPERATORS.get(this.text.slice(this.pos, this.pos + 2)) : undefined
    const token = double ?? single
    this.pos += token.value.length
    return token
  }

  private unexpected(): never {
    throw new ParseError(`Unexpected character ${this.text[this.pos]}`)
  }
}

/** All tokens of a formula without its "=", an end token last. Throws ParseError. */
export function tokenize(text: string): Token[] {
  const tokenizer = new Tokenizer(text, 0)
  const tokens = [tokenizer.next()]
  while (tokens.at(-1) !== END) tokens.push(tokenizer.next())
  return tokens
}
