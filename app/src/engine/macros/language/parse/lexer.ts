// Cuts the text of a module into tokens. It knows no keywords but Rem: which words are keywords depends on where they
// stand, so the parser decides.
import { isDigit } from '../../../parser/characters.ts'
import { dateLiteral } from '../convert.ts'
import { VbaSyntax } from '../errors.ts'

export type TokenKind = 'nl' | 'str' | 'date' | 'num' | 'id' | 'op' | 'eof'

export interface MacroToken {
  readonly t: TokenKind
  /** Text of a string, name or operator. */
  readonly v: string
  /** Value of a number or date. */
  readonly n: number
  readonly line: number
  /** Whether a blank or a continued line stands before it. */
  readonly sp: boolean
  /** First of its line. */
  readonly ls: boolean
  /** Whether a continued line stands before it. */
  readonly cont: boolean
  /** A name in lower case; empty for other tokens. */
  readonly low: string
  /** Whether the name stood in square brackets, so that it is no keyword. */
  readonly br: boolean
  /** The type that a character behind the name declares: Total% is an Integer. */
  readonly type: string | undefined
}

const NUMBER = /(?:\d+\.?\d*|\.\d+)(?:[eEdD][+-]?\d+)?/y
const BASED = /&(?:[hH]([0-9a-fA-F]+)|[oO]([0-7]+))([&^]?)/y
/** Some tools double the carriage return. */
const LINE_END = /\r?\r\n|\r|\n/y
/** Up to 40 characters, so that a lone # costs little. */
const DATED = /#([^#\r\n]{1,40})#/y
/** Brackets may stand inside, as in [Sales[[#All],[Amount]]]. */
const BRACKETED = /\[((?:[^[\]\r\n]|\[(?:[^[\]\r\n]|\[[^[\]\r\n]*\])*\])*)\]/y
const CONTINUED = /_[ \t\xa0]*(?:\r\n|\r|\n|$)/y
/** What may follow an & that is an operator, not the mark of a Long: the start of a value. */
const VALUE_AHEAD = /&(?:["\w\u00C0-\uFFFF]|[ \t]+["(\d])/y
const WORD_AHEAD = /&[ \t]+([A-Za-z]+)/y
/** A ^ that marks a LongLong: nothing to raise to stands behind it. */
const ENDS_VALUE = /\^[ \t]*(?:[\r\n,):'+*/\\<>=]|$)/y
const AFTER_VALUE = new Set(['and', 'or', 'xor', 'eqv', 'imp', 'mod', 'like', 'is', 'to', 'step', 'then', 'as', 'else'])

const TYPES: Readonly<Record<string, string>> = {
  $: 'string',
  '%': 'integer',
  '&': 'long',
  '!': 'single',
  '#': 'double',
  '@': 'currency',
}
const TWO: Readonly<Record<string, string>> = {
  '<>': '<>',
  '<=': '<=',
  '>=': '>=',
  ':=': ':=',
  '=<': '<=',
  '=>': '>=',
  '><': '<>',
}
const ONE = new Set('+-*/\\^&=<>(),.:;!#')
const FILE_WORDS = new Set(['print', 'write', 'input', 'get', 'put', 'close', 'seek', 'lock', 'unlock', 'width', 'as'])

/** Blanks, and what other programs leave in texts: control characters and the blanks of typesetting. */
const isBlank = (c: number): boolean =>
  c <= 32 ? c !== 10 && c !== 13 : c === 0xa0 || c === 0x3000 || c === 0xfeff || (c >= 0x2000 && c <= 0x200b)
const isIdStart = (c: number): boolean =>
  (c >= 65 && c <= 90) || (c >= 97 && c <= 122) || c === 95 || (c >= 0xc0 && !isBlank(c)) || EXTRA_LETTERS.has(c)
/** The letters ª, µ and º, which stand apart from all others. */
const EXTRA_LETTERS = new Set([0xaa, 0xb5, 0xba])

/** Cuts a module line by line, so that no more tokens exist than the parser looks at. */
export class Lexer {
  readonly #text: string
  #at = 0
  #line = 1
  #tokens: MacroToken[] = []
  // What stands before the next token.
  #sp = false
  #ls = true
  #cont = false

  constructor(text: string) {
    this.#text = text
  }

  /**
   * The tokens of the next line, continued ones included, up to its "nl". Behind the last line there is only "eof".
   * Throws `VbaSyntax` without the module's name.
   */
  nextLine(): MacroToken[] {
    this.#tokens = []
    const length = this.#text.length
    if (this.#at > length) this.#emit('eof', '')
    while (this.#at < length) {
      const c = this.#text.charCodeAt(this.#at)
      if (c === 13 || c === 10) {
        this.#emit('nl', '')
        this.#lineEnd()
        this.#ls = true
        return this.#tokens
      }
      this.#token(c)
    }
    if (this.#at === length) {
      this.#emit('nl', '')
      this.#at++
    }
    return this.#tokens
  }

  #match(pattern: RegExp): RegExpExecArray | null {
    pattern.lastIndex = this.#at
    return pattern.exec(this.#text)
  }
  #emit(t: TokenKind, v: string, n = 0, low = '', br = false, type?: string): void {
    this.#tokens.push({ t, v, n, line: this.#line, sp: this.#sp, ls: this.#ls, cont: this.#cont, low, br, type })
    this.#sp = this.#ls = this.#cont = false
  }
  #lineEnd(): void {
    this.#at += this.#match(LINE_END)![0].length
    this.#line++
  }

  /** Reads what begins with the character; blanks and comments give no token. */
  #token(c: number): void {
    if (isBlank(c)) {
      this.#sp = true
      this.#at++
    } else if (c === 95 && (this.#sp || this.#at === 0) && this.#match(CONTINUED)) this.#continue()
    else if (c === 39) this.#comment()
    else if (isIdStart(c)) this.#name()
    else if (c === 34) this.#emit('str', this.#textLiteral())
    else if (isDigit(c) || (c === 46 && isDigit(this.#text.charCodeAt(this.#at + 1)) && !this.#isMember()))
      this.#number()
    else if (!(c === 38 && this.#based()) && !(c === 35 && this.#date()) && !(c === 91 && this.#bracketed())) {
      this.#operator()
    }
  }

  #continue(): void {
    this.#at++
    while (isBlank(this.#text.charCodeAt(this.#at))) this.#at++
    if (this.#at < this.#text.length) this.#lineEnd()
    this.#sp = this.#cont = true
  }

  /** Skips a comment, and the next line, too, where it ends with a blank and an underscore. */
  #comment(): void {
    const text = this.#text
    for (;;) {
      const start = this.#at
      while (this.#at < text.length && text.charCodeAt(this.#at) !== 10 && text.charCodeAt(this.#at) !== 13) this.#at++
      const end = text.slice(Math.max(start, this.#at - 80), this.#at)
      if (this.#at === text.length || !/[ \t]_[ \t]*$/.test(end)) return
      this.#lineEnd()
    }
  }

  #name(): void {
    const text = this.#text
    let end = this.#at + 1
    for (let c = text.charCodeAt(end); isIdStart(c) || isDigit(c); c = text.charCodeAt(++end));
    const name = text.slice(this.#at, end)
    const low = name.toLowerCase()
    const before = this.#tokens.at(-1)
    if (low === 'rem' && (this.#sp || !before || before.v === ':')) {
      this.#comment()
      return
    }
    this.#at += name.length
    this.#emit('id', name, 0, low, false, this.#typeMark(low))
  }
  /** The type character behind a name, if there is one. */
  #typeMark(low: string): string | undefined {
    // ! to &, and @
    const code = this.#text.charCodeAt(this.#at)
    if (code !== 64 && !(code >= 33 && code <= 38)) return undefined
    const c = this.#text[this.#at]!
    if (!(c in TYPES)) return undefined
    const next = this.#text.charCodeAt(this.#at + 1)
    // Sheets!Data and rs![Full Name]
    if (c === '!' && (isIdStart(next) || next === 91)) return undefined
    if (c === '#' && FILE_WORDS.has(low)) return undefined
    if (c === '&') {
      if (this.#match(VALUE_AHEAD)) return undefined
      const word = this.#match(WORD_AHEAD)
      if (word && !AFTER_VALUE.has(word[1]!.toLowerCase())) return undefined
    }
    this.#at++
    return TYPES[c]
  }

  #textLiteral(): string {
    const text = this.#text
    let value = ''
    for (this.#at++; ; this.#at++) {
      const end = text.indexOf('"', this.#at)
      const part = end < 0 ? text.slice(this.#at) : text.slice(this.#at, end)
      if (end < 0 || part.includes('\n') || part.includes('\r')) {
        throw new VbaSyntax('A piece of text is missing its closing quote (").', this.#line)
      }
      value += part
      this.#at = end + 1
      if (text.charCodeAt(this.#at) !== 34) return value
      value += '"'
    }
  }

  /** Whether a point here, without a blank, begins a member and not a number. */
  #isMember(): boolean {
    const before = this.#tokens.at(-1)
    return !this.#sp && before !== undefined && (before.t === 'id' || before.v === ')')
  }
  #number(): void {
    const [digits] = this.#match(NUMBER)!
    this.#at += digits.length
    if (this.#isNumberMark()) this.#at++
    this.#emit('num', digits, Number(digits.replace(/d/i, 'e')))
  }
  /** Whether a type character stands behind a number; & and ^ may be operators. */
  #isNumberMark(): boolean {
    const c = this.#text[this.#at]
    if (c === '&') return !this.#match(VALUE_AHEAD)
    if (c === '^') return this.#match(ENDS_VALUE) !== null
    return c !== undefined && '!#@%'.includes(c)
  }
  /** &HFF and &O17 */
  #based(): boolean {
    const found = this.#match(BASED)
    if (!found) return false
    const [all, hex, octal, long] = found
    this.#at += all.length
    let n = hex ? Number.parseInt(hex, 16) : Number.parseInt(octal!, 8)
    // Four digits are an Integer, eight a Long: their first bit is the sign.
    if (hex && !long && hex.length <= 4 && n > 0x7fff) n -= 0x10000
    else if (hex && hex.length <= 8 && n > 0x7fffffff) n -= 0x100000000
    this.#emit('num', all, n)
    return true
  }
  #date(): boolean {
    const found = this.#match(DATED)
    const serial = found && dateLiteral(found[1]!)
    if (!found || serial === null) return false
    this.#at += found[0].length
    this.#emit('date', found[0], serial)
    return true
  }
  /** A name in square brackets, in one line. */
  #bracketed(): boolean {
    const found = this.#match(BRACKETED)
    if (!found) return false
    this.#at += found[0].length
    this.#emit('id', found[1]!, 0, found[1]!.toLowerCase(), true)
    return true
  }
  #operator(): void {
    const one = this.#text[this.#at]!
    if (!ONE.has(one)) throw new VbaSyntax(`The character "${one}" can't be used here.`, this.#line)
    const two = ':<=>'.includes(one) ? TWO[this.#text.slice(this.#at, this.#at + 2)] : undefined
    this.#at += two === undefined ? 1 : 2
    this.#emit('op', two ?? one)
  }
}
