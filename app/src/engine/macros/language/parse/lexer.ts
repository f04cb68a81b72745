// Cuts the text of a module into tokens. It knows no keywords but Rem: which words are keywords depends on where they
// stand, so the parser decides.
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

const ID = /[A-Za-z_\u00C0-\uFEFE\uFF01-\uFFFF][\w\u00C0-\uFEFE\uFF01-\uFFFF]*/y
const NUMBER = /(?:\d+\.?\d*|\.\d+)(?:[eEdD][+-]?\d+)?/y
const BASED = /&(?:[hH]([0-9a-fA-F]+)|[oO]([0-7]+))(&?)/y
/** Up to 40 characters, so that a lone # costs little. */
const DATED = /#([^#\r\n]{1,40})#/y
const CONTINUED = /_[ \t]*(?:\r\n|\r|\n|$)/y
/** What may follow an & that is an operator, not the mark of a Long: the start of a value. */
const VALUE_AHEAD = /&(?:["\w(\u00C0-\uFFFF]|[ \t]+["(\d])/y
const WORD_AHEAD = /&[ \t]+([A-Za-z]+)/y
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

const isBlank = (c: number): boolean => c === 32 || c === 9 || c === 0xa0 || c === 0x3000 || c === 0xfeff
const isIdStart = (c: number): boolean =>
  (c >= 65 && c <= 90) || (c >= 97 && c <= 122) || c === 95 || (c >= 0xc0 && c !== 0xfeff)
const isDigit = (c: number): boolean => c >= 48 && c <= 57

/** The tokens of a module, with a line end and "eof" last. Throws `VbaSyntax` without the module's name. */
export function lex(text: string): MacroToken[] {
  const tokens: MacroToken[] = []
  let at = 0
  let line = 1
  let sp = false
  let ls = true
  let cont = false

  const match = (pattern: RegExp): RegExpExecArray | null => {
    pattern.lastIndex = at
    return pattern.exec(text)
  }
  const emit = (t: TokenKind, v: string, n = 0, low = '', br = false, type?: string): void => {
    tokens.push({ t, v, n, line, sp, ls, cont, low, br, type })
    sp = ls = cont = false
  }
  const lineEnd = (): void => {
    at += text.charCodeAt(at) === 13 && text.charCodeAt(at + 1) === 10 ? 2 : 1
    line++
  }
  /** Skips a comment, and the next line, too, where it ends with a blank and an underscore. */
  const comment = (): void => {
    for (;;) {
      const start = at
      while (at < text.length && text.charCodeAt(at) !== 10 && text.charCodeAt(at) !== 13) at++
      if (at === text.length || !/[ \t]_[ \t]*$/.test(text.slice(Math.max(start, at - 80), at))) return
      lineEnd()
    }
  }
  const textLiteral = (): string => {
    let value = ''
    for (at++; ; at++) {
      const end = text.indexOf('"', at)
      const part = end < 0 ? text.slice(at) : text.slice(at, end)
      if (end < 0 || part.includes('\n') || part.includes('\r')) {
        throw new VbaSyntax('A piece of text is missing its closing quote (").', line)
      }
      value += part
      at = end + 1
      if (text.charCodeAt(at) !== 34) return value
      value += '"'
    }
  }
  /** The type character behind a name, if there is one. */
  const typeMark = (low: string): string | undefined => {
    const c = text[at]
    if (c === undefined || !(c in TYPES)) return undefined
    const next = text.charCodeAt(at + 1)
    if (c === '!' && isIdStart(next)) return undefined
    if (c === '#' && FILE_WORDS.has(low)) return undefined
    if (c === '&') {
      if (match(VALUE_AHEAD)) return undefined
      const word = match(WORD_AHEAD)
      if (word && !AFTER_VALUE.has(word[1]!.toLowerCase())) return undefined
    }
    at++
    return TYPES[c]
  }
  /** Whether a type character stands behind a number; & and ^ may be operators. */
  const isNumberMark = (): boolean => {
    const c = text[at]
    if (c === '&') return !match(VALUE_AHEAD)
    if (c === '^') return !/[\w\s(.-]/.test(text[at + 1] ?? '')
    return c !== undefined && '!#@%'.includes(c)
  }
  const number = (): void => {
    const found = match(NUMBER)!
    at += found[0].length
    if (isNumberMark()) at++
    emit('num', found[0], Number(found[0].replace(/d/i, 'e')))
  }
  const based = (found: RegExpExecArray): void => {
    at += found[0].length
    const [, hex, octal, long] = found
    let n = hex ? Number.parseInt(hex, 16) : Number.parseInt(octal!, 8)
    // Four digits are an Integer, eight a Long: their first bit is the sign.
    if (hex && !long && hex.length <= 4 && n > 0x7fff) n -= 0x10000
    else if (hex && hex.length <= 8 && n > 0x7fffffff) n -= 0x100000000
    emit('num', found[0], n)
  }

  while (at < text.length) {
    const c = text.charCodeAt(at)
    if (isBlank(c)) {
      sp = true
      at++
    } else if (c === 13 || c === 10) {
      emit('nl', '')
      lineEnd()
      ls = true
    } else if (c === 95 && (sp || at === 0) && match(CONTINUED)) {
      at += match(CONTINUED)![0].trimEnd().length
      while (isBlank(text.charCodeAt(at))) at++
      if (at < text.length) lineEnd()
      sp = cont = true
    } else if (c === 39) comment()
    else if (isIdStart(c)) {
      const name = match(ID)![0]
      const low = name.toLowerCase()
      const before = tokens.at(-1)
      if (low === 'rem' && (sp || ls || !before || before.t === 'nl' || before.v === ':')) {
        comment()
        continue
      }
      at += name.length
      emit('id', name, 0, low, false, typeMark(low))
    } else if (c === 34) emit('str', textLiteral())
    else if (isDigit(c) || (c === 46 && isDigit(text.charCodeAt(at + 1)) && !isMember(tokens.at(-1), sp))) number()
    else {
      const based_ = c === 38 ? match(BASED) : null
      const dated = c === 35 ? match(DATED) : null
      const serial = dated ? dateLiteral(dated[1]!) : null
      if (based_) based(based_)
      else if (dated && serial !== null) {
        at += dated[0].length
        emit('date', dated[0], serial)
      } else if (c === 91 && closing(text, at) > 0) {
        const end = closing(text, at)
        const name = text.slice(at + 1, end)
        at = end + 1
        emit('id', name, 0, name.toLowerCase(), true)
      } else {
        const two = TWO[text.slice(at, at + 2)]
        const one = text[at]!
        if (two === undefined && !ONE.has(one)) throw new VbaSyntax(`The character "${one}" can't be used here.`, line)
        at += two === undefined ? 1 : 2
        emit('op', two ?? one)
      }
    }
  }
  emit('nl', '')
  emit('eof', '')
  return tokens
}

/** Whether a point behind a token, without a blank, begins a member and not a number. */
const isMember = (before: MacroToken | undefined, sp: boolean): boolean =>
  !sp && before !== undefined && (before.t === 'id' || before.v === ')')

/** Place of the bracket that closes the one at `at`, in the same line; 0 when there is none. */
function closing(text: string, at: number): number {
  for (let i = at + 1; i < text.length; i++) {
    const c = text.charCodeAt(i)
    if (c === 93) return i
    if (c === 10 || c === 13) return 0
  }
  return 0
}
