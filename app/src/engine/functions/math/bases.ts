// Numbers written in other bases and in Roman numerals.
import { ERR, isErr, toStr, type XLError } from '../../core/index.ts'
import { def, deref1, MAX_TEXT, roundedDown, whole } from '../../evaluate/services.ts'
import type { Value, WorksheetFunction } from '../../types.ts'

/** Digits with zeros before them up to a length that is asked for; other lengths ask for nothing. */
function padded(digits: string, length: number | XLError): string | XLError {
  if (typeof length !== 'number' || length <= digits.length) return digits
  return length > MAX_TEXT ? ERR.NUM : digits.padStart(length, '0')
}

/** An argument rounded down, or NaN when it is no number. */
function floored(v: Value): number {
  const n = roundedDown(v)
  return typeof n === 'number' ? n : Number.NaN
}

def(
  'BASE',
  args => {
    const n = floored(args[0])
    const base = floored(args[1])
    if (!(n >= 0 && base >= 2 && base <= 36)) return ERR.NUM
    return padded(BigInt(n).toString(base).toUpperCase(), args[2] === undefined ? 0 : floored(args[2]))
  },
  { lift: 'all' },
)

def(
  'DECIMAL',
  args => {
    const base = floored(args[1])
    if (!(base >= 2 && base <= 36)) return ERR.NUM
    const text = toStr(deref1(args[0]))
    if (isErr(text)) return text
    const m = /^([+-]?)(0x(?=[\da-f]))?([\da-z]{1,1100})$/i.exec(text.trim())
    if (!m || (m[2] && base !== 16)) return ERR.NUM
    let value = 0n
    for (const digit of m[3]!) {
      const d = Number.parseInt(digit, 36)
      if (d >= base) return ERR.NUM
      value = value * BigInt(base) + BigInt(d)
    }
    const size = Number(value)
    return Number.isFinite(size) ? (m[1] === '-' ? -size : size) + 0 : ERR.NUM
  },
  { lift: 'all' },
)

/** Binary, octal and hexadecimal texts hold ten digits; the upper half of them stands for negative numbers. */
interface FixedBase {
  base: 2 | 8 | 16
  digits: RegExp
}
const DIGITS = 10
const FIXED: Record<string, FixedBase> = {
  BIN: { base: 2, digits: /^[01]{1,10}$/ },
  OCT: { base: 8, digits: /^[0-7]{1,10}$/ },
  HEX: { base: 16, digits: /^[\da-f]{1,10}$/i },
}

const toFixedBase =
  (base: number): WorksheetFunction =>
  args => {
    const n = floored(args[0])
    const span = base ** DIGITS
    if (!(n >= -span / 2 && n < span / 2)) return ERR.NUM
    const digits = (n < 0 ? n + span : n).toString(base).toUpperCase()
    return padded(digits, whole(args[1] ?? undefined))
  }
const fromFixedBase =
  ({ base, digits }: FixedBase): WorksheetFunction =>
  args => {
    const v = deref1(args[0])
    const text = typeof v === 'boolean' ? ERR.NUM : toStr(v)
    if (isErr(text) || !digits.test(text)) return ERR.NUM
    const n = Number.parseInt(text, base)
    const span = base ** DIGITS
    return n >= span / 2 ? n - span : n
  }
for (const [name, fixed] of Object.entries(FIXED)) {
  def(`DEC2${name}`, toFixedBase(fixed.base), { lift: 'all' })
  def(`${name}2DEC`, fromFixedBase(fixed), { lift: 'all' })
}

/** Roman numeral pieces, largest first. */
const ROMAN: readonly [number, string][] = [
  [1000, 'M'],
  [900, 'CM'],
  [500, 'D'],
  [400, 'CD'],
  [100, 'C'],
  [90, 'XC'],
  [50, 'L'],
  [40, 'XL'],
  [10, 'X'],
  [9, 'IX'],
  [5, 'V'],
  [4, 'IV'],
  [1, 'I'],
]
def(
  'ROMAN',
  args => {
    let left = roundedDown(args[0])
    if (isErr(left)) return left
    if (left < 0 || left > 3999) return ERR.VALUE
    let text = ''
    for (const [value, piece] of ROMAN) {
      text += piece.repeat(Math.floor(left / value))
      left %= value
    }
    return text
  },
  { lift: 'all' },
)
def(
  'ARABIC',
  args => {
    const v = deref1(args[0])
    if (isErr(v)) return v
    if (typeof v !== 'string') return ERR.VALUE
    const text = v.trim().toUpperCase()
    let at = 0
    let total = 0
    for (const [value, piece] of ROMAN) {
      while (text.startsWith(piece, at)) {
        at += piece.length
        total += value
      }
    }
    return at === text.length ? total : ERR.VALUE
  },
  { lift: 'all' },
)
