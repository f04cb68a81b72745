// What a person types into a cell, read as a number, date, time, boolean, error value or text,
// with the number format that the way of typing asks for. Cells beside an entry, and the column of a list that
// arrives, may tell that it is a text all the same: see `edit/entries/`.
import type { CellValue } from '../types.ts'
import { DAY_NAMES, dateToSerial, monthIndex, SECONDS_A_DAY, serialToDate } from './dates.ts'
import { joinedAmount, withNearMinus } from './text-signs.ts'
import { ERROR_CODES } from './values.ts'

/** A typed value and the number format it suggests, if any. */
export interface TypedInput {
  value: CellValue
  fmt: string | null
}
/** A date or time with its format. */
export interface TypedDate {
  v: number
  fmt: string
}
interface TypedNumber {
  value: number
  fmt: string | null
}

// ---- numbers ----

const PLAIN = /^[+-]?(?:(\d{1,3}(?:,\d{3})+)|\d*)(?:\.(\d*))?(?:([eE])[+-]?\d+)?$/
/** Commas only part thousands: anything else with a comma is no number. */
const DIGITS = String.raw`(?:(?:\d{1,3}(?:,\d{3})+|\d+)(?:\.\d*)?|\.\d+)`
const SIGN = '[$€£¥]|CHF'
/** Money, and numbers that are negative by parentheses or by a minus behind them. */
const AMOUNT = new RegExp(String.raw`^(\()?([+-]?)(?:(${SIGN})\s?)?([+-]?)(${DIGITS})(-?)(?:\s?(${SIGN}))?(\))?$`)
/** A share; in parentheses it is one that was lost. */
const PERCENT = new RegExp(String.raw`^(?:([+-]?${DIGITS})\s?%|\((${DIGITS})\s?%\))$`)
const MIXED_FRACTION = /^([+-]?)(\d+) +(\d{1,3})\/(\d{1,3})$/

const plain = (digits: string): number => Number(digits.replaceAll(',', ''))
const hasDecimals = (digits: string): boolean => /\.\d/.test(digits)

/** Money is shown with cents or without, other numbers with the decimals that were typed. */
function amountFormat(digits: string, before: string | undefined, after: string | undefined): string | null {
  const money = hasDecimals(digits) ? '#,##0.00' : '#,##0'
  if (before) return (before === 'CHF' ? '"CHF "' : before) + money
  if (after) return `${money} "${after}"`
  return digits.includes(',') ? `#,##0${'0'.repeat(digits.split('.')[1]?.length ?? 0).replace(/^(?=0)/, '.')}` : null
}

function readAmount(text: string): TypedNumber | null {
  const m = AMOUNT.exec(joinedAmount(text))
  if (!m) return null
  const [, open, outer, before, inner, digits = '', behind, after, close] = m
  const marks = `${outer}${inner}${behind}`
  if (open !== undefined || close !== undefined) {
    if (!open || !close || marks !== '') return null
    return { value: -plain(digits), fmt: before || after ? amountFormat(digits, before, after) : null }
  }
  if (marks.length > 1 || (before && after)) return null
  // In CHF 89.- a dash stands for the cents.
  if (behind && digits.endsWith('.')) return before || after ? readAmount(text.replace('.-', '')) : null
  // A minus behind a whole number may be a grade, or a year that something began in.
  if (behind && !before && !after && !/[.,]\d/.test(digits)) return null
  return { value: marks === '-' ? -plain(digits) : plain(digits), fmt: amountFormat(digits, before, after) }
}

/** The number format that shows a fraction as it was typed, by its denominator. */
export function fractionFormat(denominator: string): string {
  const places = '?'.repeat(denominator.length)
  return `# ${places}/${places}`
}

/** Inches and the like: 5 3/8. The bare 3/8 is a date. */
function readMixedFraction(text: string): TypedNumber | null {
  const m = MIXED_FRACTION.exec(text)
  if (!m) return null
  const [, sign, whole, numerator, denominator = ''] = m
  const part = Number(numerator) / Number(denominator)
  if (!(part < 1)) return null
  return { value: (sign === '-' ? -1 : 1) * (Number(whole) + part), fmt: fractionFormat(denominator) }
}

function readNumber(text: string): TypedNumber | null {
  const m = PLAIN.exec(text)
  // 1,234E-05 is written where the comma stands before decimals.
  if (m?.[1] && m[3] && !text.includes('.')) return null
  if (m && /\d/.test(text)) {
    if (m[1]) return { value: plain(text), fmt: m[2] ? `#,##0.${'0'.repeat(m[2].length)}` : '#,##0' }
    return { value: Number(text), fmt: m[3] ? '0.00E+00' : null }
  }
  const [, gained, lost] = PERCENT.exec(text) ?? []
  const percent = gained ?? lost
  if (percent) {
    return { value: plain(percent) / (lost ? -100 : 100), fmt: hasDecimals(percent) ? '0.00%' : '0%' }
  }
  return readAmount(text)
}

const isDigit = (code: number): boolean => code >= 48 && code <= 57
const isLetter = (code: number): boolean => (code >= 65 && code <= 90) || (code >= 97 && code <= 122)

/** Numbers with more digits than this lose the last ones. */
const MOST_DIGITS = 15
/** A whole number with more digits than a cell can keep: it names something, such as a card or a pallet. */
const isTooExact = (text: string): boolean =>
  text.length > MOST_DIGITS && /^[+-]?\d+$/.test(text) && text.replace(/^[+-]?0*|0+$/g, '').length > MOST_DIGITS

/** The number of a text that is only digits, with a point among them at most; -1 for any other text. */
function digitsOnly(text: string): number {
  if (text.length > MOST_DIGITS) return -1
  let points = 0
  for (let i = 0; i < text.length; i++) {
    const code = text.charCodeAt(i)
    if (!isDigit(code) && (code !== 46 || ++points > 1)) return -1
  }
  return Number(text)
}

// ---- signs of other keyboards ----

const UNUSUAL = /[^ -~]/
const WIDE_SIGNS = /[！-～]/g
/** The minus of printed texts, and what the key of "-" gives while Japanese is typed. */
const PRINTED_MINUS = /(?<=^\(?[$€£¥]?\s?)[−–ー](?=[\d.$€£¥])|(?<=\d[eE])−(?=\d)|(?<=\d)−$/g

/**
 * A text with the digits and signs of Japanese input methods, and the minus of printed texts, in their ordinary form.
 */
export const inOrdinarySigns = (text: string): string =>
  UNUSUAL.test(text)
    ? text
        .replace(WIDE_SIGNS, sign => String.fromCharCode(sign.charCodeAt(0) - 0xfee0))
        .replaceAll('　', ' ')
        .replaceAll('￥', '¥')
        .replace(PRINTED_MINUS, '-')
    : text

/** Whether a character beyond the ordinary ones may begin a number. */
const mayBeginNumber = (code: number): boolean =>
  (code >= 0xff01 && code <= 0xff5e) || '€£¥￥−–ー'.includes(String.fromCharCode(code))

// ---- entries ----

const isWeekday = (word: string): boolean =>
  word.length > 2 && DAY_NAMES.some(name => name.toLowerCase().startsWith(word.toLowerCase()))

/** Whether a text begins with a word that rules out a date, an amount, TRUE and FALSE. */
function startsAsWords(text: string): boolean {
  let end = 1
  while (isLetter(text.charCodeAt(end))) end++
  if (end === 4 || end === 5) {
    const initial = text.charCodeAt(0) | 32
    if (initial === 116 || initial === 102) return false
  }
  if (end === 3 && text.startsWith('CHF')) return false
  const separator = text.charCodeAt(end)
  if (isDigit(text.charCodeAt(text.length - 1)) && (separator === 44 || separator === 32)) {
    if (isWeekday(text.slice(0, end))) return false
  }
  // A date goes on with its day or year: Mar 14, Mar-2024.
  if ((separator !== 32 && separator !== 45) || !isDigit(text.charCodeAt(end + 1))) return true
  return monthIndex(text.slice(0, end)) < 0
}

const readMoment = (text: string): TypedNumber | null => {
  const date = parseTime(text) ?? parseDate(text)
  return date && { value: date.v, fmt: date.fmt }
}

/** Only dates, times and fractions have ":" or "/". */
const readSigns = (text: string): TypedNumber | null =>
  text.includes(':') || text.includes('/')
    ? (readMixedFraction(text) ?? readMoment(text))
    : (readNumber(text) ?? readMoment(text))

/** Digits that name something: zeros in front, a telephone number, more digits than a number keeps. */
export const CODE = /^(?:0\d+|\d{16,}|\+\d{7,})$/

/** Reads typed text as a value; what fits no other kind stays the text itself, spaces included. */
export function parseInput(text: string): TypedInput {
  // Plain numbers and words fill most cells and need none of the patterns below.
  const initial = text.charCodeAt(0)
  if (isDigit(initial)) {
    const value = digitsOnly(text)
    if (value >= 0) return { value, fmt: null }
  } else if (isLetter(initial) && startsAsWords(text)) return { value: text, fmt: null }
  const t = text.trim()
  if (t === '') return { value: null, fmt: null }
  const first = t.charCodeAt(0)
  // Most texts are words: only a digit, a sign, a bracket or a few letters can begin anything else.
  if (first > 127 && !mayBeginNumber(first)) return { value: text, fmt: null }
  const upper = t.length <= 6 || first === 35 ? t.toUpperCase() : ''
  if (upper === 'TRUE' || upper === 'FALSE') return { value: upper === 'TRUE', fmt: null }
  const error = first === 35 ? ERROR_CODES.get(upper) : undefined
  if (error) return { value: error, fmt: null }
  const ordinary = inOrdinarySigns(t)
  const typed = isTooExact(ordinary) ? null : readSigns(ordinary)
  // Beyond what a number can hold, the text says more than "infinite" would.
  return typed && Number.isFinite(typed.value) ? typed : { value: text, fmt: null }
}

/** People don't part the thousands of a number that begins with 0: 0,040 has a decimal comma. */
const SMALL_WITH_COMMA = /^[^\d.\p{L}]*0\d*,\d/u

/**
 * The number that formulas take a text for, null for none. Unlike a cell, they round long whole numbers, and take 0,040
 * for none: it would become 40 unnoticed.
 */
export function numberOfText(text: string): number | null {
  if (SMALL_WITH_COMMA.test(text)) return null
  const { value } = parseInput(text)
  if (typeof value === 'number') return value
  return typeof value === 'string' && isTooExact(text.trim()) ? Number(text) : null
}

/** Longer texts are no amounts. */
export const LONGEST_AMOUNT = 40
/** Signs that part thousands in some countries. A blank may also part two numbers, unless the last has cents. */
const OTHER_GROUPS =
  /(?<=\d)(?:['’\u00a0\u202f]| (?=[\d ]*(?:\.\d\d?(?!\d)|\s?\p{Sc}))|(?<=\p{Sc}.*) )(?=\d{3}(?!\d))/gu
const DASH_FOR_CENTS = /(?<=\d)\.[-–—]{1,2}(?!\d)/
const MAY_BE_OTHER = /\d(?:['’\u00a0\u202f ]\d{3}|\.[-–—])/

/**
 * An amount of a list as it is typed here, though it parts its thousands by apostrophes or blanks or has a dash for its
 * cents: 1'234.50, 1 234.50, 89.-; any other text as it is.
 */
export function ordinaryAmount(field: string): string {
  if (field.length > LONGEST_AMOUNT || !MAY_BE_OTHER.test(field)) return field
  const typed = field.replace(OTHER_GROUPS, ',').replace(DASH_FOR_CENTS, '')
  return typed === field || numberOfText(typed) === null ? field : typed
}

/** The same for a field of a list that arrives, where an amount may also have its minus apart: - 5.00 €. */
export function listedAmount(field: string): string {
  // Most texts are words.
  if (!/\d/.test(field)) return field
  const near = withNearMinus(field)
  if (near === field) return ordinaryAmount(field)
  const typed = ordinaryAmount(near)
  return numberOfText(typed) === null ? field : typed
}

// ---- times ----

const TIME = /^(\d{1,4}):(\d\d)(?::(\d\d(?:\.\d*)?))?\s*(?:([AaPp])[Mm]?)?$/
const HOUR = /^(\d{1,2})()()\s*([AaPp])[Mm]$/
/** Times show at most thousandths of a second. */
const MOST_PLACES = 3
/** Minutes and seconds: only seconds have decimals. */
const LAP = /^(\d{1,4}):([0-5]\d\.(\d+))$/

/** A lap time such as 4:25.6, which shows as it was typed. */
function parseLap(text: string): TypedDate | null {
  const [, minutes, seconds, decimals = ''] = LAP.exec(text) ?? []
  if (minutes === undefined) return null
  const fmt = `${Number(minutes) < 60 ? 'mm' : '[h]:mm'}:ss.${'0'.repeat(Math.min(decimals.length, MOST_PLACES))}`
  return { v: (Number(minutes) * 60 + Number(seconds)) / SECONDS_A_DAY, fmt }
}

/**
 * A time of day such as 9:05, 1:30 PM or 9 AM, a number of hours such as 38:30, or a lap time such as 4:25.6, as a
 * fraction of a day.
 */
export function parseTime(text: string): TypedDate | null {
  const t = text.trim()
  const m = TIME.exec(t) ?? HOUR.exec(t)
  if (!m) return parseLap(t)
  let hours = Number(m[1])
  const minutes = Number(m[2])
  const seconds = Number(m[3] ?? 0)
  if (minutes > 59 || seconds >= 60) return null
  if (m[4]) {
    if (hours > 12) return null
    hours = (hours % 12) + (m[4].toUpperCase() === 'P' ? 12 : 0)
  }
  const fmt = `${hours < 24 ? 'h' : '[h]'}:mm${m[3] ? ':ss' : ''}${m[4] ? ' AM/PM' : ''}`
  return { v: (hours * 3600 + minutes * 60 + seconds) / SECONDS_A_DAY, fmt }
}

// ---- dates ----

/** Two digits of a year mean the nearest one, up to this many years back and ahead. */
const YEARS_BACK = 70
const YEARS_AHEAD = 29
/** Within these, a year is not taken for that of another century. */
const PLAINLY_BACK = 40
const PLAINLY_AHEAD = 10

/** The year that is meant by two digits. */
export function wholeYear(digits: number): number {
  const now = new Date().getFullYear()
  const year = now - (now % 100) + digits
  if (year > now + YEARS_AHEAD) return year - 100
  return year < now - YEARS_BACK ? year + 100 : year
}

/** Whether the last two digits of a year mean that year. */
export const isShortYear = (year: number): boolean => wholeYear(year % 100) === year

function isPlainYear(year: number): boolean {
  const ahead = year - new Date().getFullYear()
  return ahead >= -PLAINLY_BACK && ahead <= PLAINLY_AHEAD
}

interface DateParts {
  y: string | undefined
  m: number
  d: number
  fmt: string
}

/** The ways to write a date, in the order they are tried; the first that matches decides. */
const DATE_LAYOUTS: readonly [RegExp, (m: RegExpExecArray) => DateParts][] = [
  [/^(\d{1,2})[/-](\d{1,2})[/-](\d{2,4})$/, m => ({ y: m[3], m: Number(m[1]), d: Number(m[2]), fmt: 'm/d/yyyy' })],
  [
    // 7440-05-3 is the number of a chemical: so far ahead lies only "never", which is 9999-12-31.
    /^(?!(?:2[2-9]|[3-9]\d)\d\d-\d\d-\d$)(\d{4})[/-](\d{1,2})[/-](\d{1,2})$/,
    m => ({ y: m[1], m: Number(m[2]), d: Number(m[3]), fmt: 'yyyy-mm-dd' }),
  ],
  [/^(\d{1,2})[/-](\d{1,2})$/, m => ({ y: undefined, m: Number(m[1]), d: Number(m[2]), fmt: 'd-mmm' })],
  [/^(\d{1,2})\/(\d{4})$/, m => ({ y: m[2], m: Number(m[1]), d: 1, fmt: 'mmm-yy' })],
  [
    /^(\d{1,2})[ -]([A-Za-z]+)[\s,-]*(\d{2,4})?$/,
    m => ({ y: m[3], m: monthIndex(m[2]!) + 1, d: Number(m[1]), fmt: m[3] ? 'd-mmm-yy' : 'd-mmm' }),
  ],
  [/^([A-Za-z]+)[ -](\d{4})$/, m => ({ y: m[2], m: monthIndex(m[1]!) + 1, d: 1, fmt: 'mmm-yy' })],
  [
    /^([A-Za-z]+)[ -](\d{1,2}),? *(\d{2,4})?$/,
    m => ({ y: m[3], m: monthIndex(m[1]!) + 1, d: Number(m[2]), fmt: m[3] ? 'mmmm d, yyyy' : 'd-mmm' }),
  ],
]

interface TypedDay extends TypedDate {
  /** All digits of the year were typed. */
  hasYear: boolean
}

function readDay(text: string): TypedDay | null {
  for (const [layout, read] of DATE_LAYOUTS) {
    const match = layout.exec(text)
    if (!match) continue
    const parts = read(match)
    // A month word that names no month passes the text on to the next layout.
    if (parts.m === 0 && /[A-Za-z]/.test(text)) continue
    const typedYear = parts.y === undefined ? new Date().getFullYear() : Number(parts.y)
    const isShort = typedYear < 100
    const y = isShort ? wholeYear(typedYear) : typedYear
    if (parts.m < 1 || parts.m > 12 || parts.d < 1) return null
    const lastDay = new Date(Date.UTC(2000, parts.m, 0))
    lastDay.setUTCFullYear(y, parts.m, 0)
    if (parts.d > lastDay.getUTCDate()) return null
    const isClear = isShort ? isPlainYear(y) : isShortYear(y)
    const fmt = isClear ? parts.fmt : parts.fmt.replace(/-yy$/, '-yyyy')
    return { v: dateToSerial(y, parts.m, parts.d), fmt, hasYear: parts.y !== undefined && !isShort }
  }
  return null
}

const NAMED_DAY = /^([A-Za-z]+),? +([A-Za-z].*)$/

/** A date, also behind the name of its weekday: Friday, March 5, 2027. */
function readDate(text: string): TypedDay | null {
  const [, weekday = '', rest = ''] = NAMED_DAY.exec(text) ?? []
  if (!isWeekday(weekday)) return readDay(text)
  const day = readDay(rest)
  const isRight = day && DAY_NAMES[serialToDate(day.v).wd]!.toLowerCase().startsWith(weekday.toLowerCase())
  return isRight ? { ...day, fmt: 'dddd, mmmm d, yyyy' } : null
}

const DATE_AND_TIME = /^(.*\d)\s+(\d{1,2}(?::\d\d.*|\s*[ap]m))$/is
/** How programs write a moment; a time zone behind it is passed over. */
const ISO_MOMENT = /^(\d{4}-\d\d-\d\d)T(\d\d:\d\d(?::\d\d(?:\.\d*)?)?)(?:Z|[+-]\d\d:?\d\d)?$/

/** A date and the time behind it, if any, with that time's text. */
function readDateTime(text: string): { day: TypedDay; time: TypedDate | null; timeText: string } | null {
  const t = text.trim()
  const split = ISO_MOMENT.exec(t) ?? DATE_AND_TIME.exec(t)
  const day = readDate(split ? split[1]! : t)
  if (!day || !split) return day && { day, time: null, timeText: '' }
  const time = parseTime(split[2]!)
  return time && { day, time, timeText: ` ${split[2]}` }
}

/**
 * A date, or a date and a time. Without a year the current one is meant. Cells have no dates before 1900; who can count
 * with them says how far back.
 */
export function parseDate(text: string, earliest = 1): TypedDate | null {
  const found = readDateTime(text)
  if (!found || found.day.v < earliest) return null
  const { day, time } = found
  return time ? { v: day.v + time.v, fmt: 'm/d/yyyy h:mm' } : { v: day.v, fmt: day.fmt }
}

/** The time of day that a text tells, whole days left out; 0 for a date alone, null for other texts. */
export function timeOfDay(text: string): number | null {
  const found = parseTime(text) ?? readDateTime(text)
  if (!found) return null
  const time = 'day' in found ? (found.time?.v ?? 0) : found.v
  return time < 1 ? time : (Math.round(time * SECONDS_A_DAY * 1000) % (SECONDS_A_DAY * 1000)) / (SECONDS_A_DAY * 1000)
}

/**
 * A typed date as it is kept: one without a year, or with two digits of it, gets the whole year, so that it means the
 * same day later on. Anything else is kept as typed.
 */
export function datedInput(text: string): string {
  const found = readDateTime(text)
  if (!found || found.day.hasYear) return text
  const { y, m, d } = serialToDate(found.day.v)
  return `${m}/${d}/${y}${found.timeText}`
}
