// Values in columns of queries: what kind each one is, how it becomes a value of another type, and the text it
// shows. Texts of files are read like typed ones, except where that would change them: codes with leading zeros
// or signs, long numbers, and dates without a year stay texts.
import {
  CODE,
  compareValues,
  dateToSerial,
  ERR,
  isErr,
  listedAmount,
  numToText,
  parseInput,
  parseTime,
  rememberingValues,
  SECONDS_A_DAY,
} from '../../core/index.ts'
import { formatValue } from '../../format/index.ts'
import type { CellValue } from '../../types.ts'
import type { ColumnType, QueryTable } from '../../workbook/query-records.ts'
import { TYPES } from './labels.ts'

/** The type of a single value. */
export type Kind = Exclude<ColumnType, 'any'>

/** Types of columns with numbers that are no times. */
export const NUMBER_TYPES: ReadonlySet<ColumnType> = new Set(['whole', 'number', 'currency', 'percent'])

export const isBlank = (value: CellValue | undefined): value is null | undefined | '' =>
  value === null || value === undefined || value === ''

/** Dates and times: numbers that say nothing without their type. */
export const isMoment = (type: ColumnType | null): boolean =>
  type === 'date' || type === 'datetime' || type === 'time' || type === 'duration'

export const typeLabel = (type: string): string =>
  Object.hasOwn(TYPES, type) ? TYPES[type as ColumnType].label : 'Any'

// ---- reading texts ----

const ISO_DATE = /^(\d{4})-(\d\d)-(\d\d)(?:[T ](\d\d?):(\d\d)(?::(\d\d(?:[.,]\d+)?))?(?:Z|[+-]\d\d:?\d\d)?)?$/

/** The first year whose days have serials. */
const FIRST_YEAR = 1900
/** The serial of the day after the last one, 31 December 9999. */
const END_OF_DAYS = 2_958_466

const isDay = (y: number, m: number, d: number): boolean =>
  y >= FIRST_YEAR && m >= 1 && m <= 12 && d >= 1 && d <= new Date(Date.UTC(y, m, 0)).getUTCDate()

/** Dates with points have the day first wherever people write them: 31.12.2024. */
const DOTTED_DATE = /^(\d{1,2})\.(\d{1,2})\.(\d{4})(?=$| \d\d?:\d\d)/

/** A text as it is typed here, where it writes a date or number in a way of other countries that can't be mistaken. */
export function asTyped(text: string): string {
  return listedAmount(text).replace(
    DOTTED_DATE,
    (_, d: string, m: string, y: string) => `${y}-${m.padStart(2, '0')}-${d.padStart(2, '0')}`,
  )
}

/** The serial of an ISO date, and whether it came with a time; null for other texts and days that don't exist. */
export function parseIso(text: string): { v: number; time: boolean } | null {
  const parts = ISO_DATE.exec(text)
  if (!parts) return null
  const [y, m, d, hours, minutes, seconds] = parts.slice(1).map(part => Number(part?.replace(',', '.') ?? 0)) as [
    number,
    number,
    number,
    number,
    number,
    number,
  ]
  if (!isDay(y, m, d)) return null
  const time = (hours * 3600 + minutes * 60 + seconds) / SECONDS_A_DAY
  return { v: dateToSerial(y, m, d) + time, time: parts[4] !== undefined }
}

/** Numbers with more digits than this lose the last ones. */
const MOST_DIGITS = 15

/** The number of a text that is only digits with a sign and a point at most; NaN for any other text, also for 007. */
export function plainNumber(text: string): number {
  const { length } = text
  const start = text.charCodeAt(0) === 45 ? 1 : 0
  if (length === start || length > MOST_DIGITS) return Number.NaN
  let points = 0
  for (let i = start; i < length; i++) {
    const code = text.charCodeAt(i)
    if (code === 46) points++
    else if (code < 48 || code > 57) return Number.NaN
  }
  if (points > 1 || length - start === points) return Number.NaN
  const isCode = points === 0 && text.charCodeAt(start) === 48 && length > start + 1
  return isCode ? Number.NaN : Number(text)
}

export const numberKind = (value: number): Kind => (Number.isInteger(value) ? 'whole' : 'number')

/** Whether a text names something by its digits. Those of files may have a sign, too: +0200 is a time zone. */
export const isCode = (text: string): boolean => CODE.test(text) || CODE.test(text.replace(/^[-+]/, ''))
/** A month, or the twelfth invoice of a year. */
const NUMBER_AND_YEAR = /^\d+\/\d{4}$/

/** What the number format that typing would give says about a value. */
function kindByFormat(value: number, fmt: string): Kind {
  const hasHours = fmt.includes('h')
  if (/[dy]/.test(fmt)) {
    if (!fmt.includes('y') || value < 1) return 'text'
    return hasHours ? 'datetime' : 'date'
  }
  if (hasHours) return value < 1 ? 'time' : 'duration'
  if (fmt.includes('%')) return 'percent'
  return /[$€£¥]|CHF/.test(fmt) ? 'currency' : numberKind(value)
}

/** The kind of a text by itself; null for blanks. */
export function kindOfText(text: string): Kind | null {
  const plain = plainNumber(text)
  if (!Number.isNaN(plain)) return numberKind(plain)
  const trimmed = text.trim()
  if (trimmed === '') return null
  if (trimmed.length < text.length) return kindOfText(trimmed)
  if (isCode(text) || NUMBER_AND_YEAR.test(text)) return 'text'
  const typed = asTyped(text)
  if (ISO_DATE.test(typed)) {
    const iso = parseIso(typed)
    if (!iso) return 'text'
    return iso.time ? 'datetime' : 'date'
  }
  const { value, fmt } = parseInput(typed)
  if (typeof value === 'boolean') return 'bool'
  if (typeof value !== 'number') return 'text'
  return fmt === null ? numberKind(value) : kindByFormat(value, fmt)
}

/** The kind of a single value; null for blanks and error values. */
export function kindOf(value: CellValue | undefined): Kind | null {
  if (typeof value === 'string') return kindOfText(value)
  if (typeof value === 'number') return numberKind(value)
  return typeof value === 'boolean' ? 'bool' : null
}

// ---- changing types ----

/** The nearest whole number; halves go to the even one. */
function roundHalfEven(value: number): number {
  const below = Math.floor(value)
  if (Math.abs(value - below - 0.5) < 1e-12) return below % 2 === 0 ? below : below + 1
  return Math.round(value)
}

/** What is left of a number in a column of a type. */
const FITTED: { readonly [type in ColumnType]?: (value: number) => number } = {
  whole: roundHalfEven,
  // A cent more or less of a binary fraction must not decide which way a half goes.
  currency: value => Math.floor(Number((value * 10_000).toPrecision(MOST_DIGITS)) + 0.5) / 10_000,
  date: Math.floor,
  time: value => value - Math.floor(value),
}

const CURRENCY = /(?<=^[-+(]?)\p{Sc}\s?|\s?\p{Sc}$/u

/** The number or date of a text. A date that lacks its year or doesn't exist is none. */
function readNumber(text: string): CellValue {
  const trimmed = asTyped(text.trim())
  if (trimmed === '') return null
  if (ISO_DATE.test(trimmed)) return parseIso(trimmed)?.v ?? ERR.VALUE
  const { value, fmt } = parseInput(trimmed)
  if (typeof value !== 'number') {
    const bare = trimmed.replace(CURRENCY, '')
    return bare === trimmed || bare === '' ? ERR.VALUE : readNumber(bare)
  }
  return fmt !== null && /[dy]/.test(fmt) && kindByFormat(value, fmt) === 'text' ? ERR.VALUE : value
}
const readTime = (text: string): CellValue => parseTime(text)?.v ?? readNumber(text)

function readBool(text: string): CellValue {
  const word = text.trim().toLowerCase()
  if (word === '') return null
  return word === 'true' || word === 'false' ? word === 'true' : ERR.VALUE
}

function toBool(value: CellValue): CellValue {
  if (typeof value === 'number') return value !== 0
  return typeof value === 'string' ? readBool(value) : value
}

const toText = (value: CellValue): CellValue => {
  if (typeof value === 'number') return numToText(value)
  return typeof value === 'boolean' ? String(value).toUpperCase() : value
}

/** A function that turns many values into values of a type; what can't be turned becomes #VALUE!. */
export function converter(type: ColumnType): (value: CellValue) => CellValue {
  if (type === 'any') return value => value
  if (type === 'text') return toText
  if (type === 'bool') return toBool
  const read = rememberingValues(type === 'time' ? readTime : readNumber)
  const fit = FITTED[type]
  const isDated = type === 'date' || type === 'datetime'
  return value => {
    if (value === null || isErr(value)) return value
    let result: CellValue = value
    if (typeof value === 'string') {
      const plain = plainNumber(value)
      result = Number.isNaN(plain) ? read(value) : plain + 0
    } else if (typeof value === 'boolean') result = Number(value)
    if (typeof result !== 'number') return result
    if (!Number.isFinite(result) || (isDated && (result < 0 || result >= END_OF_DAYS))) return ERR.VALUE
    return fit ? fit(result) : result
  }
}

/** A value as a value of a type; #VALUE! when it can't be one. */
export const convert = (value: CellValue, type: ColumnType): CellValue => converter(type)(value)

// ---- showing ----

/** Whether a number of hours has seconds, too. */
export const hasSeconds = (value: CellValue | undefined): boolean =>
  typeof value === 'number' && Math.round(value * SECONDS_A_DAY) % 60 !== 0

/** The number format of a type; undefined where it needs none. Hours show their seconds only if there are some. */
export function formatOf(type: ColumnType, withSeconds: boolean): string | undefined {
  const { fmt } = TYPES[type] ?? TYPES.any
  return type === 'duration' && withSeconds ? `${fmt}:ss` : fmt
}

/** The text that a value shows in a column of a type. */
export function shown(value: CellValue | undefined, type: ColumnType): string {
  if (typeof value === 'string') return value
  if (typeof value === 'number') {
    const fmt = formatOf(type, hasSeconds(value))
    return fmt === undefined ? numToText(value) : formatValue(value, fmt).text
  }
  if (typeof value === 'boolean') return value ? 'TRUE' : 'FALSE'
  return isErr(value) ? 'Error' : ''
}

/** The same for many values of a column: formatted numbers are worked out once. */
export function shower(type: ColumnType): (value: CellValue) => string {
  if (TYPES[type]?.fmt === undefined) return value => shown(value, type)
  const shownNumber = rememberingValues((value: number) => shown(value, type))
  return value => (typeof value === 'number' ? shownNumber(value) : shown(value, type))
}

// ---- comparing ----

/** Blanks first, then numbers, texts in any letter case, booleans; error values last. */
export function cmp(a: CellValue, b: CellValue): number {
  if (isBlank(a) || isBlank(b)) return Number(isBlank(b)) - Number(isBlank(a))
  if (isErr(a) || isErr(b)) return Number(isErr(a)) - Number(isErr(b))
  return compareValues(a, b)
}

/** How many values of a table are errors. */
export function queryErrors({ rows }: QueryTable): number {
  let errors = 0
  for (const row of rows) for (const value of row) if (isErr(value)) errors++
  return errors
}
