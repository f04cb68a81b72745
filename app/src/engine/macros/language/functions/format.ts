// Format and its relatives. The texts come from the number formats of cells; what macros have on top are named formats
// and a few date letters.
import { formatValue } from '../../../format/index.ts'
import { dateLiteral, fmtDate, given, isNumeric, numStr, scalar, toDate, toNumber, toStr } from '../convert.ts'
import type { Runtime } from '../host.ts'
import { EMPTY, type MacroValue, NULLV, VDate } from '../macro-values.ts'
import { datePart } from './dates.ts'
import { def } from './registry.ts'
import { intOr } from './text.ts'

const NAMED: ReadonlyMap<string, string> = new Map([
  ['currency', '$#,##0.00'],
  ['fixed', '0.00'],
  ['standard', '#,##0.00'],
  ['percent', '0.00%'],
  ['scientific', '0.00E+00'],
  ['long date', 'dddd, mmmm d, yyyy'],
  ['medium date', 'd-mmm-yy'],
  ['short date', 'm/d/yyyy'],
  ['long time', 'h:mm:ss AM/PM'],
  ['medium time', 'h:mm AM/PM'],
  ['short time', 'hh:mm'],
])
const PAIRS: ReadonlyMap<string, readonly [string, string]> = new Map([
  ['yes/no', ['Yes', 'No']],
  ['true/false', ['True', 'False']],
  ['on/off', ['On', 'Off']],
])

/**
 * Pieces of a code: quoted text, escapes, brackets, the marks of morning and afternoon, runs of one letter, the rest.
 */
const PIECES = /"[^"]*"?|\\.?|\[[^\]]*\]?|AM\/?PM|A\/P|([a-z])\1*|./gis
const DATE_LETTERS = /^[ymdhnswqt]/i
const PLACEHOLDERS = /^[0#?@]$/

interface Week {
  readonly first: number
  readonly rule: number
}

/** Letters that cells don't know, by how often they stand: what they stand for in a date. */
function dateLetter(piece: string, serial: number, { first, rule }: Week): string | null {
  const part = (interval: string): string => `"${datePart(interval, serial, first, rule)}"`
  switch (piece.toLowerCase()) {
    case 'ampm':
      return 'AM/PM'
    case 'n':
    case 'w':
    case 'ww':
    case 'q':
    case 'y':
      return part(piece)
    case 'nn':
      return `"${String(datePart('n', serial, first, rule)).padStart(2, '0')}"`
    case 'c':
      return `"${fmtDate(serial)}"`
    case 'ddddd':
      return NAMED.get('short date')!
    case 'dddddd':
      return NAMED.get('long date')!
    case 'ttttt':
      return NAMED.get('long time')!
    default:
      return null
  }
}

/** A code as cells understand it, for the value that it is to show. */
function cellCode(code: string, serial: number, week: Week): string {
  const pieces = code.match(PIECES) ?? []
  const isDate = code === 'c' || (pieces.some(p => DATE_LETTERS.test(p)) && !pieces.some(p => PLACEHOLDERS.test(p)))
  return pieces.map(p => (p === '_' ? '\\_' : (isDate && dateLetter(p, serial, week)) || p)).join('')
}

/** What codes for texts are made of: a letter or blank, a letter or nothing, small, capital, filled from the left. */
const TEXT_MARKS = /^[@&<>!]$/

/** The pieces of a code for texts, as in "@@@-@@@@" or ">"; null for one of numbers or dates. */
function textCode(code: string, value: MacroValue): string[] | null {
  const pieces = code.match(PIECES) ?? []
  const isOfNumbers = pieces.some(p => /^[0#?]$/.test(p)) || !pieces.some(p => TEXT_MARKS.test(p))
  const isOfDates = (typeof value !== 'string' || isNumeric(value)) && pieces.some(p => DATE_LETTERS.test(p))
  return isOfNumbers || isOfDates ? null : pieces
}

/** A text whose letters go into the places of a code, from the right unless "!" says otherwise. */
function placed(text: string, pieces: readonly string[]): string {
  const places = pieces.filter(p => p === '@' || p === '&').length
  const missing = Math.max(0, places - text.length)
  const fromLeft = pieces.includes('!')
  const cased = pieces.includes('>') ? text.toUpperCase() : pieces.includes('<') ? text.toLowerCase() : text
  let out = ''
  let place = 0
  let at = 0
  for (const p of pieces) {
    if (p === '@' || p === '&') {
      const isEmpty = fromLeft ? place >= text.length : place < missing
      place++
      if (isEmpty) out += p === '@' ? ' ' : ''
      else {
        // Letters without a place stand before the others, or behind them.
        const end = fromLeft ? at + 1 : text.length - places + place
        out += cased.slice(at, end)
        at = end
      }
    } else if (!TEXT_MARKS.test(p)) out += p.startsWith('"') ? p.replaceAll('"', '') : p.replace(/^\\/, '')
  }
  return out + cased.slice(at)
}

/** The text of a value under a format; an empty one is the general form. */
export function vbaFormat(
  value: MacroValue,
  format: string,
  rt: Runtime | null,
  week: Week = { first: 1, rule: 1 },
): string {
  if (value === EMPTY || value === NULLV) return ''
  const name = format.toLowerCase()
  const pair = PAIRS.get(name)
  if (pair) return pair[toNumber(value, rt) !== 0 ? 0 : 1]
  if (name === '' || name === 'general date') return value instanceof VDate ? fmtDate(value.v) : toStr(value, rt)
  const pieces = NAMED.has(name) ? null : textCode(format, value)
  if (pieces) return placed(toStr(value, rt), pieces)
  let v = value
  if (typeof v === 'string' && !isNumeric(v)) {
    const serial = dateLiteral(v)
    if (serial === null) return format.includes('@') ? formatValue(v, format).text : v
    v = new VDate(serial)
  }
  const number = toNumber(v, rt)
  if (name === 'general number') return numStr(number)
  return formatValue(number, NAMED.get(name) ?? cellCode(format, number, week)).text
}

def('format format$', 'expression format firstdayofweek firstweekofyear', ([v, format, first, rule], rt) => {
  const week = { first: intOr(first, 1, rt) || 1, rule: intOr(rule, 1, rt) || 1 }
  return vbaFormat(scalar(v, rt), given(format) ? toStr(format, rt) : '', rt, week)
})

const NUMBER = 'expression numdigitsafterdecimal includeleadingdigit useparensfornegativenumbers groupdigits'
const withDecimals = (names: string, whole: string, after = ''): void =>
  def(names, NUMBER, ([n, digits, leading, brackets, groups], rt) => {
    const asked = intOr(digits, -1, rt)
    const decimals = asked < 0 ? 2 : asked
    // 0 says no, -1 yes, -2 leaves it as usual.
    const grouped = intOr(groups, -2, rt) === 0 ? whole.replace('#,##0', '0') : whole
    const start = intOr(leading, -2, rt) === 0 ? grouped.replace('0', '#') : grouped
    const code = `${start}${decimals > 0 ? `.${'0'.repeat(decimals)}` : ''}${after}`
    return vbaFormat(toNumber(n, rt), intOr(brackets, -2, rt) === -1 ? `${code};(${code})` : code, rt)
  })
withDecimals('formatnumber', '#,##0')
withDecimals('formatcurrency', '$#,##0')
withDecimals('formatpercent', '0', '%')

const DATE_KINDS = ['General Date', 'Long Date', 'Short Date', 'Long Time', 'Short Time']
def('formatdatetime', 'date namedformat', ([d, kind], rt) =>
  vbaFormat(toDate(d, rt), DATE_KINDS[intOr(kind, 0, rt)] ?? DATE_KINDS[0]!, rt),
)
