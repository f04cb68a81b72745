// Number sections: digits laid into the places of the code, with literals around and between them.
import type { Token } from './code.ts'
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
type Part = string | ((n: Digits) => string)

/** The places of a section, one character each. */
interface Places {
  whole: string
  fraction: string
  exponent: string
}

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

/** The section's parts in order, and what a comma and a percent sign do to the value. */
function readParts(tokens: readonly Token[], first: number) {
  // The point of .00 stands before all digits; any other is looked for behind the first.
  const later = tokens.findIndex((t, i) => i > first && t.k === 'dot')
  const dot = later < 0 && tokens[first - 1]?.k === 'dot' ? first - 1 : later
  const exp = tokens.findIndex(t => t.k === 'exp')
  const roleOf = (i: number): keyof Places =>
    exp >= 0 && i > exp ? 'exponent' : dot >= 0 && i > dot ? 'fraction' : 'whole'

  const places: Places = { whole: '', fraction: '', exponent: '' }
  const wholePlaces: number[] = []
  tokens.forEach((t, i) => {
    if (t.k !== 'ph') return
    const role = roleOf(i)
    places[role] += t.v
    if (role === 'whole') wholePlaces.push(i)
  })

  let thousands = false
  let scale = 0
  tokens.forEach((t, i) => {
    if (t.k !== 'comma' || i < first) return
    const next = tokens.find((after, j) => j > i && (after.k === 'ph' || after.k === 'dot'))
    if (next?.k !== 'ph') scale++
    else if (dot < 0 || i < dot) thousands = true
  })

  const between = tokens.slice(wholePlaces[0], wholePlaces.at(-1))
  const apart = !thousands && wholePlaces.length > 1 && between.some(t => t.k === 'lit')
  const wholeAt = wholePlaces[0] ?? dot
  const fractionAt = tokens.findIndex((t, i) => t.k === 'ph' && roleOf(i) === 'fraction')
  const exponentAt = tokens.findIndex((t, i) => t.k === 'ph' && roleOf(i) === 'exponent')
  const exponentZeros = count(places.exponent, '0')

  const parts: Part[] = []
  let fill: { part: number; ch: string } | null = null
  const add = (part: Part) => {
    const last = parts.at(-1)
    const joins = typeof part === 'string' && typeof last === 'string' && fill?.part !== parts.length
    if (joins) parts[parts.length - 1] = last + part
    else parts.push(part)
  }
  tokens.forEach((t, i) => {
    const place = wholePlaces.indexOf(i)
    if (apart && place >= 0 && t.k === 'ph') add(digitPart(t.v, wholePlaces.length - 1 - place, place === 0))
    else if (i === wholeAt) add(wholePart(places.whole, thousands))
    if (i === fractionAt) add(fractionPart(places.fraction))
    if (i === exponentAt) add(n => String(Math.abs(n.exponent)).padStart(exponentZeros, '0'))
    if (t.k === 'lit') add(t.v)
    else if (t.k === 'dot') add('.')
    else if (t.k === 'pct') add('%')
    else if (t.k === 'exp') add(n => (n.exponent < 0 ? 'E-' : t.v === '+' ? 'E+' : 'E'))
    else if (t.k === 'fill' && !apart) fill ??= { part: parts.length, ch: t.v }
  })
  return { parts, places, fill: fill as { part: number; ch: string } | null, scale, scientific: exp >= 0 }
}

/** A section without any place for a digit: its texts, and the number itself where it says General. */
function wordsLayout(tokens: readonly Token[], times: number): Layout {
  return (value, signed) => {
    const m = Math.abs(value) * times
    const words = tokens.map(t =>
      t.k === 'lit' ? t.v : t.k === 'pct' ? '%' : t.k === 'general' ? generalNumber(m) : '',
    )
    return (signed && value < 0 ? '-' : '') + words.join('')
  }
}

/** The layout of a section that is neither General, text nor a date. */
export function numberLayout(tokens: readonly Token[]): Layout {
  const times = 100 ** Math.min(tokens.filter(t => t.k === 'pct').length, 100)
  const first = tokens.findIndex(t => t.k === 'ph')
  if (first < 0) return wordsLayout(tokens, times)
  const { parts, places, fill, scale, scientific: inPowers } = readParts(tokens, first)
  const divisor = 1000 ** Math.min(scale, 100)
  const magnitude = (value: number) => Math.min((Math.abs(value) * times) / divisor, Number.MAX_VALUE)

  const slash = tokens.findIndex(t => t.k === 'slash')
  if (slash > 0) {
    const fraction = fractionLayout(tokens, slash)
    return (value, signed) => fraction(magnitude(value), signed && value < 0)
  }

  const decimals = places.fraction.length
  const canVanish = decimals === 0 && !places.whole.includes('0')
  return (value, signed) => {
    const m = magnitude(value)
    let digits: Digits
    if (inPowers && m > 0) digits = scientific(m, places)
    else {
      const [whole, fraction] = fixedDigits(m, decimals)
      digits = { whole, fraction, exponent: 0 }
    }
    const isZero = digits.whole === '0' && !/[1-9]/.test(digits.fraction)
    if (digits.whole === '0') digits.whole = ''
    let text = signed && value < 0 && !isZero ? '-' : ''
    let at = -1
    for (let i = 0; i < parts.length; i++) {
      if (fill?.part === i) {
        at = text.length
        text += fill.ch
      }
      const part = parts[i]!
      text += typeof part === 'string' ? part : part(digits)
    }
    if (fill?.part === parts.length) {
      at = text.length
      text += fill.ch
    }
    if (canVanish && isZero && text.trim() === '') return ''
    return fill ? { text, fill: { at, ch: fill.ch } } : text
  }
}
