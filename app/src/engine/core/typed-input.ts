// What a person types into a cell, read as a number, date, time, boolean, error value or text,
// with the number format that the way of typing asks for.
import type { CellValue } from '../types.ts'
import { dateToSerial, monthIndex, SECONDS_A_DAY, serialToDate } from './dates.ts'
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

const PLAIN = /^[+-]?(?:(\d{1,3}(?:,\d{3})+)|\d*)(?:\.(\d*))?(?:([eE])[+-]?\d+)?$/
const PARENTHESISED = /^\((\d[\d,]*(?:\.\d+)?)\)$/
const CURRENCY = /^([+-]?)\$\s?(\d[\d,]*(?:\.(\d*))?)$/
const CURRENCY_SIGN_INSIDE = /^\$\s?([+-])(\d[\d,]*(?:\.(\d*))?)$/
const PERCENT = /^([+-]?(?:\d[\d,]*(?:\.(\d*))?|\.(\d+)))\s?%$/

const plain = (digits: string): number => Number(digits.replaceAll(',', ''))

interface TypedNumber {
  value: number
  fmt: string | null
}

function parseNumber(text: string): TypedNumber | null {
  const m = PLAIN.exec(text)
  if (m && /\d/.test(text)) {
    const value = plain(text)
    if (Number.isNaN(value)) return null
    if (m[1]) return { value, fmt: m[2] ? `#,##0.${'0'.repeat(m[2].length)}` : '#,##0' }
    return { value, fmt: m[3] ? '0.00E+00' : null }
  }
  const bracketed = PARENTHESISED.exec(text)
  if (bracketed) return { value: -plain(bracketed[1]!), fmt: null }
  const money = CURRENCY.exec(text) ?? CURRENCY_SIGN_INSIDE.exec(text)
  if (money) {
    const amount = plain(money[2]!)
    return { value: money[1] === '-' ? -amount : amount, fmt: money[3] ? '$#,##0.00' : '$#,##0' }
  }
  const percent = PERCENT.exec(text)
  if (percent) return { value: plain(percent[1]!) / 100, fmt: (percent[2] ?? percent[3]) ? '0.00%' : '0%' }
  return null
}

const isDigit = (code: number): boolean => code >= 48 && code <= 57
const isLetter = (code: number): boolean => (code >= 65 && code <= 90) || (code >= 97 && code <= 122)

/** The number of a text that is only digits, with a point among them at most; -1 for any other text. */
function digitsOnly(text: string): number {
  if (text.length > 20) return -1
  let points = 0
  for (let i = 0; i < text.length; i++) {
    const code = text.charCodeAt(i)
    if (!isDigit(code) && (code !== 46 || ++points > 1)) return -1
  }
  return Number(text)
}

/** Whether a text begins with a word that rules out a date, TRUE and FALSE. */
function startsAsWords(text: string): boolean {
  let end = 1
  while (isLetter(text.charCodeAt(end))) end++
  if (end === 4 || end === 5) {
    const initial = text.charCodeAt(0) | 32
    if (initial === 116 || initial === 102) return false
  }
  // A date goes on with its day or year: Mar 14, Mar-2024.
  const separator = text.charCodeAt(end)
  if ((separator !== 32 && separator !== 45) || !isDigit(text.charCodeAt(end + 1))) return true
  return monthIndex(text.slice(0, end)) < 0
}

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
  if (first > 127) return { value: text, fmt: null }
  const upper = t.length <= 6 || first === 35 ? t.toUpperCase() : ''
  if (upper === 'TRUE' || upper === 'FALSE') return { value: upper === 'TRUE', fmt: null }
  const error = first === 35 ? ERROR_CODES.get(upper) : undefined
  if (error) return { value: error, fmt: null }
  const typed = parseNumber(t)
  // Beyond what a number can hold, the text says more than "infinite" would.
  if (typed) return Number.isFinite(typed.value) ? typed : { value: text, fmt: null }
  const date = parseTime(t) ?? parseDate(t)
  return date ? { value: date.v, fmt: date.fmt } : { value: text, fmt: null }
}

const TIME = /^(\d{1,2}):(\d\d)(?::(\d\d(?:\.\d*)?))?\s*(?:([AaPp])[Mm]?)?$/

/** A time of day such as 9:05, 1:30 PM or 36:00, as a fraction of a day. */
export function parseTime(text: string): TypedDate | null {
  const m = TIME.exec(text.trim())
  if (!m) return null
  let hours = Number(m[1])
  const minutes = Number(m[2])
  const seconds = Number(m[3] ?? 0)
  if (minutes > 59 || seconds >= 60) return null
  if (m[4]) {
    if (hours > 12) return null
    hours = (hours % 12) + (m[4].toUpperCase() === 'P' ? 12 : 0)
  }
  const fmt = `h:mm${m[3] === undefined ? '' : ':ss'}${m[4] ? ' AM/PM' : ''}`
  return { v: (hours * 3600 + minutes * 60 + seconds) / SECONDS_A_DAY, fmt }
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
  [/^(\d{4})[/-](\d{1,2})[/-](\d{1,2})$/, m => ({ y: m[1], m: Number(m[2]), d: Number(m[3]), fmt: 'yyyy-mm-dd' })],
  [/^(\d{1,2})[/-](\d{1,2})$/, m => ({ y: undefined, m: Number(m[1]), d: Number(m[2]), fmt: 'd-mmm' })],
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
  hasYear: boolean
}

function readDate(text: string): TypedDay | null {
  for (const [layout, read] of DATE_LAYOUTS) {
    const match = layout.exec(text)
    if (!match) continue
    const parts = read(match)
    // A month word that names no month passes the text on to the next layout.
    if (parts.m === 0 && /[A-Za-z]/.test(text)) continue
    const typedYear = parts.y === undefined ? new Date().getFullYear() : Number(parts.y)
    const y = typedYear >= 100 ? typedYear : typedYear + (typedYear < 30 ? 2000 : 1900)
    if (parts.m < 1 || parts.m > 12 || parts.d < 1) return null
    const lastDay = new Date(Date.UTC(2000, parts.m, 0))
    lastDay.setUTCFullYear(y, parts.m, 0)
    if (parts.d > lastDay.getUTCDate()) return null
    return { v: dateToSerial(y, parts.m, parts.d), fmt: parts.fmt, hasYear: parts.y !== undefined }
  }
  return null
}

/** A date and the time behind it, if any, with that time's text. */
function readDateTime(text: string): { day: TypedDay; time: TypedDate | null; timeText: string } | null {
  const t = text.trim()
  const split = /^(.*\d)\s+(\d{1,2}:\d\d.*)$/s.exec(t)
  const day = readDate(split ? split[1]! : t)
  if (!day || !split) return day && { day, time: null, timeText: '' }
  const time = parseTime(split[2]!)
  return time && { day, time, timeText: ` ${split[2]}` }
}

/** A date, or a date and a time. Without a year the current one is meant. */
export function parseDate(text: string): TypedDate | null {
  const found = readDateTime(text)
  if (!found) return null
  const { day, time } = found
  return time ? { v: day.v + time.v, fmt: 'm/d/yyyy h:mm' } : { v: day.v, fmt: day.fmt }
}

/**
 * Typed text as it is kept: a date typed without a year gets the current one, so that it still
 * means the same day next year. Anything else is kept as typed.
 */
export function datedInput(text: string): string {
  const found = readDateTime(text)
  if (!found || found.day.hasYear) return text
  const { y, m, d } = serialToDate(found.day.v)
  return `${m}/${d}/${y}${found.timeText}`
}
