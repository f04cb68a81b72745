// Built-in functions on texts. Positions count 16-bit units from 1.
import { VArray } from '../array.ts'
import { compareTexts, given, numStr, scalar, toBool, toInt, toNumber, toStr } from '../convert.ts'
import { fail } from '../errors.ts'
import type { Runtime } from '../host.ts'
import { type MacroValue, NULLV } from '../macro-values.ts'
import { type Arguments, def } from './registry.ts'

export const intOr = (v: MacroValue | undefined, absent: number, rt: Runtime): number =>
  given(v) ? toInt(v, rt) : absent

/** Longer texts are refused where each letter of them costs: they would take the window's memory, or its time. */
const MOST_LETTERS = 100_000_000

function workable(text: string): string {
  if (text.length > MOST_LETTERS) throw fail.text()
  return text
}

/** Whether the comparison that a caller asked for ignores case. */
function isText(v: MacroValue | undefined, absent: boolean, rt: Runtime): boolean {
  const asked = intOr(v, absent ? 1 : 0, rt)
  // -1 leaves it to the module.
  return asked === -1 ? rt.textCompare : asked === 1
}

def('len', 'expression', ([x], rt) => {
  const v = scalar(x, rt)
  return v === NULLV ? NULLV : toStr(v).length
})
def('lenb', 'expression', ([x], rt) => {
  const v = scalar(x, rt)
  return v === NULLV ? NULLV : toStr(v).length * 2
})
/** How many letters are asked for. Code counts on the error where InStr found nothing: Left(s, InStr(s, ",") - 1). */
function lengthIn(n: MacroValue | undefined, rt: Runtime): number {
  const length = toInt(n, rt)
  if (length < 0) throw fail.badCall()
  return length
}
def('left', 'string length', ([s, n], rt) => toStr(s, rt).slice(0, lengthIn(n, rt)))
def('right', 'string length', ([s, n], rt) => {
  const text = toStr(s, rt)
  return text.slice(Math.max(0, text.length - lengthIn(n, rt)))
})
def('mid', 'string start length', ([s, from, n], rt) => {
  const text = toStr(s, rt)
  const start = toInt(from, rt)
  if (start < 1) throw fail.badCall()
  return given(n) ? text.slice(start - 1, start - 1 + lengthIn(n, rt)) : text.slice(start - 1)
})

def('instr', 'start string1 string2 compare', (args, rt) => {
  const first = scalar(args[0], rt)
  const hasStart = args.length > 3 || (args.length > 2 && typeof first !== 'string')
  const [start, a, b, compare] = hasStart ? args : [undefined, ...args]
  const from = intOr(start, 1, rt)
  if (from < 1) throw fail.badCall()
  let text = toStr(a, rt)
  let sought = toStr(b, rt)
  if (isText(compare, rt.textCompare, rt)) {
    text = text.toLowerCase()
    sought = sought.toLowerCase()
  }
  if (sought === '') return from <= text.length ? from : 0
  return text.indexOf(sought, from - 1) + 1
})
def('instrrev', 'stringcheck stringmatch start compare', ([a, b, start, compare], rt) => {
  let text = toStr(a, rt)
  let sought = toStr(b, rt)
  if (isText(compare, false, rt)) {
    text = text.toLowerCase()
    sought = sought.toLowerCase()
  }
  const from = intOr(start, -1, rt)
  const end = from === -1 ? text.length : from
  if (end < 1 || end > text.length || sought.length > end) return 0
  return text.lastIndexOf(sought, end - sought.length) + 1
})

/** Pieces that are joined at once. */
const MOST_PIECES = 10_000

def('replace', 'expression find replace start count compare', ([s, find, by, start, count, compare], rt) => {
  const from = intOr(start, 1, rt)
  if (from < 1) throw fail.badCall()
  const text = workable(toStr(s, rt).slice(from - 1))
  const sought = toStr(find, rt)
  const put = toStr(by, rt)
  const most = intOr(count, -1, rt)
  if (sought === '') return text
  const ignoresCase = isText(compare, false, rt)
  const where = ignoresCase ? text.toLowerCase() : text
  const what = ignoresCase ? sought.toLowerCase() : sought
  let replaced = ''
  let pieces: string[] = []
  let at = 0
  for (let n = 0; most < 0 || n < most; n++) {
    const found = where.indexOf(what, at)
    if (found < 0) break
    pieces.push(text.slice(at, found), put)
    at = found + what.length
    if (pieces.length < MOST_PIECES) continue
    replaced += pieces.join('')
    pieces = []
  }
  return replaced + pieces.join('') + text.slice(at)
})

/** Without the blanks at the end; a pattern would try each blank of the text again. */
function withoutEnd(text: string): string {
  let end = text.length
  while (text.charCodeAt(end - 1) === 32) end--
  return text.slice(0, end)
}
const withoutStart = (text: string): string => text.replace(/^ +/, '')
def('trim', 'string', ([s], rt) => withoutStart(withoutEnd(toStr(s, rt))))
def('ltrim', 'string', ([s], rt) => withoutStart(toStr(s, rt)))
def('rtrim', 'string', ([s], rt) => withoutEnd(toStr(s, rt)))
def('ucase', 'string', ([s], rt) => toStr(s, rt).toUpperCase())
def('lcase', 'string', ([s], rt) => toStr(s, rt).toLowerCase())
def('strconv', 'string conversion localeid', ([s, mode], rt) => {
  const text = toStr(s, rt)
  const how = toInt(mode, rt)
  if (how === 1) return text.toUpperCase()
  if (how === 2) return text.toLowerCase()
  if (how !== 3) return text
  return text.toLowerCase().replace(/(^|[^\p{L}\p{N}'])(\p{L})/gu, (_, before, letter) => before + letter.toUpperCase())
})
function repeated(character: string, n: MacroValue | undefined, rt: Runtime): string {
  const length = lengthIn(n, rt)
  if (length > MOST_LETTERS) throw fail.text()
  return character.repeat(length)
}
def('space', 'number', ([n], rt) => repeated(' ', n, rt))
def('string', 'number character', ([n, c], rt) => {
  const v = scalar(c, rt)
  const character = typeof v === 'number' ? String.fromCharCode(toInt(v)) : toStr(v).slice(0, 1)
  return repeated(character, n, rt)
})
def('strreverse', 'expression', ([s], rt) =>
  Array.from(workable(toStr(s, rt)))
    .reverse()
    .join(''),
)
def('strcomp', 'string1 string2 compare', ([a, b, compare], rt) =>
  compareTexts(toStr(a, rt), toStr(b, rt), isText(compare, rt.textCompare, rt)),
)

/** The characters of codes 128 to 159, where the language's one-byte texts differ from Unicode. */
const ANSI = '€\u0081‚ƒ„…†‡ˆ‰Š‹Œ\u008dŽ\u008f\u0090‘’“”•–—˜™š›œ\u009džŸ'

def('chr', 'charcode', ([n], rt) => {
  const code = toInt(n, rt)
  return code >= 128 && code < 160 ? ANSI[code - 128]! : String.fromCharCode(code)
})
def('chrw', 'charcode', ([n], rt) => String.fromCharCode(toInt(n, rt)))
const codeOf = ([s]: Arguments, rt: Runtime): number => {
  const text = toStr(s, rt)
  if (text === '') throw fail.badCall()
  return text.charCodeAt(0)
}
def('asc', 'string', (args, rt) => {
  const code = codeOf(args, rt)
  const place = code > 255 ? ANSI.indexOf(String.fromCharCode(code)) : -1
  return place < 0 ? code : place + 128
})
def('ascw', 'string', codeOf)

def('val', 'string', ([s], rt) => {
  const text = toStr(s, rt).replace(/\s/g, '')
  const hex = /^&[hH]([0-9a-fA-F]+)/.exec(text)
  if (hex) return Number.parseInt(hex[1]!, 16)
  const found = /^[+-]?(?:\d+\.?\d*|\.\d+)(?:[eEdD][+-]?\d+)?/.exec(text)
  return found ? Number(found[0].replace(/d/i, 'e')) : 0
})
def('str', 'number', ([n], rt) => {
  const number = toNumber(n, rt)
  return (number < 0 ? '' : ' ') + numStr(number)
})
def('hex', 'number', ([n], rt) => {
  const number = toInt(n, rt)
  const unsigned = number >= 0 ? number : number >= -32_768 ? number + 0x10000 : number + 0x100000000
  return unsigned.toString(16).toUpperCase()
})
def('oct', 'number', ([n], rt) => toInt(n, rt).toString(8))

// ---- texts and arrays ----

export function arrayIn(v: MacroValue | undefined): VArray {
  if (v instanceof VArray) return v
  throw fail.mismatch()
}

def('split', 'expression delimiter limit compare', ([s, delimiter, limit], rt) => {
  const text = workable(toStr(s, rt))
  const by = given(delimiter) ? toStr(delimiter, rt) : ' '
  const most = intOr(limit, -1, rt)
  let parts = text === '' ? [] : by === '' ? [text] : text.split(by)
  if (most > 0 && parts.length > most) parts = [...parts.slice(0, most - 1), parts.slice(most - 1).join(by)]
  const array = VArray.from1D(parts)
  array.elemType = 'string'
  return array
})
def('join', 'sourcearray delimiter', ([array, delimiter], rt) =>
  arrayIn(array)
    .data.map(v => toStr(v, rt))
    .join(given(delimiter) ? toStr(delimiter, rt) : ' '),
)
def('filter', 'sourcearray match include compare', ([array, match, include, compare], rt) => {
  const ignoresCase = isText(compare, false, rt)
  const fold = (text: string): string => (ignoresCase ? text.toLowerCase() : text)
  const sought = fold(toStr(match, rt))
  const wanted = given(include) ? toBool(include, rt) : true
  const texts = arrayIn(array).data.map(v => toStr(v, rt))
  return VArray.from1D(texts.filter(text => fold(text).includes(sought) === wanted))
})
