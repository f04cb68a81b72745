// Number sections: digits laid into the places of the code, with literals around and between them.
import { literal, type Token } from './code.ts'
import { fixedDigits } from './digits.ts'
import { fractionLayout } from './fraction.ts'
import { generalNumber } from './general.ts'

/** Where a character stands that is repeated to fill the cell. */
export interface Fill {
  /** Position in the text, where the character stands once. */
  at: number
  ch: string
}

/** A number as text; as a record when a character in it fills the cell. */
export type Laid = string | { text: string; fill: Fill }

/** Lays out a number; a negative one gets a "-" in front when it is `signed`. */
export type Layout = (value: number, signed: boolean) => Laid

/** The digits of a number, ready to be put between the literals. */
interface Digits {
  /** Digits before the point, without leading zeros. */
  whole: string
  fraction: string
  exponent: number
}
/** A literal, something that depends on the number, or the character that fills the cell. */
type Part = string | ((n: Digits) => string) | { fill: string }

type Role = 'whole' | 'fraction' | 'exponent'
/** The places of a section, one character each. */
type Places = Record<Role, string>

const count = (places: string, kind: string) => places.split(kind).length - 1

function grouped(digits: string): string {
  let i = digits.length % 3 || 3
  let text = digits.slice(0, i)
  for (; i < digits.length; i += 3) text += `,${digits.slice(i, i + 3)}`
  return text
}

/** The digits before the point in one piece, padded as the places ask. */
function wholePart(places: string, thousands: boolean): Part {
  const zeros = count(places, '0')
  const spaced = places.includes('?')
  return n => {
    const digits = n.whole.length < zeros ? n.whole.padStart(zeros, '0') : n.whole
    const text = thousands ? grouped(digits) : digits
    if (!spaced || digits.length >= places.length) return text
    return ' '.repeat(count(places.slice(0, places.length - digits.length), '?')) + text
  }
}

/** The digit of one place among literals; the leftmost place takes all digits that are left. */
function digitPart(kind: string, fromRight: number, leftmost: boolean): Part {
  const empty = kind === '0' ? '0' : kind === '?' ? ' ' : ''
  return n => {
    const i = n.whole.length - 1 - fromRight
    return i < 0 ? empty : n.whole.slice(leftmost ? 0 : i, i + 1)
  }
}

/** The digits after the point, without the zeros at the end that no "0" place asks for. */
function fractionPart(places: string): Part {
  if (!/[#?]$/.test(places)) return n => n.fraction
  return n => {
    let end = places.length
    let spaces = ''
    while (end > 0 && n.fraction[end - 1] === '0' && places[end - 1] !== '0') {
      if (places[end - 1] === '?') spaces += ' '
      end--
    }
    return n.fraction.slice(0, end) + spaces
  }
}

function plain(m: number, decimals: number): Digits {
  const [whole, fraction] = fixedDigits(m, decimals)
  return { whole, fraction, exponent: 0 }
}

/** Digits and exponent of a number in E notation. */
function scientific(m: number, places: Places): Digits {
  const width = places.whole.length
  const zeros = Math.max(1, count(places.whole, '0'))
  // With ##0.0E+0 the exponent moves in steps of three.
  const step = width > 1 && places.whole.includes('#') ? width : 1
  const limit = step > 1 ? step : zeros
  const decimals = places.fraction.length
  const [mantissa, power] = m.toExponential(14).split('e')
  let exponent = step > 1 ? Math.floor(Number(power) / step) * step : Number(power) - zeros + 1
  const scaled = Number(mantissa) * 10 ** (Number(power) - exponent)
  let [whole, fraction] = fixedDigits(scaled, decimals)
  if (whole.length > limit) {
    exponent += step
    ;[whole, fraction] = fixedDigits(scaled / 10 ** step, decimals)
  }
  return { whole, fraction, exponent }
}

/** Where the decimal point stands; -1 without one. That of .00 stands before all digits. */
function findPoint(tokens: readonly Token[], first: number): number {
  const later = tokens.findIndex((t, i) => i > first && t.k === 'dot')
  return later < 0 && tokens[first - 1]?.k === 'dot' ? first - 1 : later
}

/** What each place for a digit shows; null for the other tokens. */
function rolesOf(tokens: readonly Token[], point: number): (Role | null)[] {
  let role: Role = 'whole'
  return tokens.map((t, i) => {
    if (t.k === 'exp') role = 'exponent'
    else if (i === point && role === 'whole') role = 'fraction'
    return t.k === 'ph' ? role : null
  })
}

/** Commas between digits part the thousands; each comma behind the last digit divides by a thousand. */
function readCommas(tokens: readonly Token[], first: number, point: number): { thousands: boolean; scale: number } {
  let thousands = false
  let scale = 0
  let next: Token | undefined
  for (let i = tokens.length - 1; i > first; i--) {
    const t = tokens[i]!
    if (t.k === 'ph' || t.k === 'dot') next = t
    if (t.k !== 'comma') continue
    if (next?.k !== 'ph') scale++
    else if (point < 0 || i < point) thousands = true
  }
  return { thousands, scale }
}

/** Whether literals stand between the digits before the point, as in 000-00-0000. */
function standApart(tokens: readonly Token[], roles: readonly (Role | null)[]): boolean {
  const between = tokens.slice(roles.indexOf('whole'), roles.lastIndexOf('whole') + 1)
  return between.some(t => t.k === 'lit')
}

function partsOf(
  tokens: readonly Token[],
  roles: readonly (Role | null)[],
  places: Places,
  point: number,
  thousands: boolean,
): Part[] {
  const parts: Part[] = []
  const add = (part: Part) => {
    const last = parts.at(-1)
    if (typeof part === 'string' && typeof last === 'string') parts[parts.length - 1] = last + part
    else parts.push(part)
  }
  const apart = !thousands && standApart(tokens, roles)
  const exponentZeros = count(places.exponent, '0')
  const pending = new Map<Role, Part>([
    ['whole', wholePart(places.whole, thousands)],
    ['fraction', fractionPart(places.fraction)],
    ['exponent', n => String(Math.abs(n.exponent)).padStart(exponentZeros, '0')],
  ])
  /** The first place of a role prints all its digits. */
  const addAll = (role: Role) => {
    const part = pending.get(role)
    if (part && pending.delete(role)) add(part)
  }
  let placesLeft = places.whole.length
  let filled = apart
  tokens.forEach((t, i) => {
    const role = roles[i]
    if (apart && t.k === 'ph' && role === 'whole') {
      const leftmost = pending.delete('whole')
      placesLeft--
      add(digitPart(t.v, placesLeft, leftmost))
    } else if (role) addAll(role)
    else if (t.k === 'dot') {
      if (i === point) addAll('whole')
      add('.')
    } else if (t.k === 'exp') add(n => (n.exponent < 0 ? 'E-' : t.v === '+' ? 'E+' : 'E'))
    else if (t.k === 'fill') {
      if (!filled) add({ fill: t.v })
      filled = true
    } else add(literal(t))
  })
  return parts
}

/** A section without any place for a digit: its texts, and the number itself where it says General. */
function wordsLayout(tokens: readonly Token[], times: number): Layout {
  return (value, signed) => {
    const m = Math.abs(value) * times
    const words = tokens.map(t => (t.k === 'general' ? generalNumber(m) : literal(t)))
    return (signed && value < 0 ? '-' : '') + words.join('')
  }
}

/** The layout of a section that is neither General, text nor a date. */
export function numberLayout(tokens: readonly Token[]): Layout {
  const times = 100 ** Math.min(tokens.filter(t => t.k === 'pct').length, 100)
  const first = tokens.findIndex(t => t.k === 'ph')
  if (first < 0) return wordsLayout(tokens, times)
  const point = findPoint(tokens, first)
  const { thousands, scale } = readCommas(tokens, first, point)
  const divisor = 1000 ** Math.min(scale, 100)
  const magnitude = (value: number) => Math.min((Math.abs(value) * times) / divisor, Number.MAX_VALUE)

  const slash = tokens.findIndex(t => t.k === 'slash')
  if (slash > 0) {
    const fraction = fractionLayout(tokens, slash)
    return (value, signed) => fraction(magnitude(value), signed && value < 0)
  }

  const roles = rolesOf(tokens, point)
  const places: Places = { whole: '', fraction: '', exponent: '' }
  tokens.forEach((t, i) => {
    const role = roles[i]
    if (role && t.k === 'ph') places[role] += t.v
  })
  const parts = partsOf(tokens, roles, places, point, thousands)
  const inPowers = tokens.some(t => t.k === 'exp')
  const decimals = places.fraction.length
  const canVanish = decimals === 0 && !places.whole.includes('0')

  return (value, signed) => {
    const m = magnitude(value)
    const n = inPowers && m > 0 ? scientific(m, places) : plain(m, decimals)
    const isZero = n.whole === '0' && !/[1-9]/.test(n.fraction)
    if (n.whole === '0') n.whole = ''
    let text = signed && value < 0 && !isZero ? '-' : ''
    let fill: Fill | undefined
    for (const part of parts) {
      if (typeof part === 'string') text += part
      else if (typeof part === 'function') text += part(n)
      else {
        fill = { at: text.length, ch: part.fill }
        text += part.fill
      }
    }
    if (canVanish && isZero && text.trim() === '') return ''
    return fill ? { text, fill } : text
  }
}
