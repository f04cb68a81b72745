// What a number format says about its numbers (that they are dates, hours, money or a share), and what
// follows from it for a number that is calculated from them.
import { rememberingValues } from '../core/index.ts'
import { compile } from './format.ts'
import { adjustDecimals, TEXT_FORMAT } from './offered.ts'

/**
 * What numbers are by their format: days, moments (a day with a time), times of day with AM or PM, times, shares in
 * percent, amounts of money or of another unit, plain numbers, or, without a format, anything.
 */
export type FormatKind = 'day' | 'moment' | 'clock' | 'time' | 'share' | 'money' | 'unit' | 'number' | 'any'

const kinds = new Map<string, FormatKind>()

function readKind(code: string): FormatKind {
  const { tokens, isDate } = compile(code)[0]!
  if (isDate) {
    const letters = tokens.flatMap(t => (t.k === 'date' || t.k === 'elapsed' ? [t.v[0]!] : []))
    const hasDay = letters.some(letter => 'ymd'.includes(letter)) && !tokens.some(t => t.k === 'elapsed')
    const hasTime = letters.some(letter => 'hMs'.includes(letter))
    if (hasDay) return hasTime ? 'moment' : 'day'
    return tokens.some(t => t.k === 'ampm') ? 'clock' : 'time'
  }
  if (!tokens.some(t => t.k === 'ph' || t.k === 'general')) return 'any'
  if (tokens.some(t => t.k === 'pct')) return 'share'
  const words = tokens.map(t => (t.k === 'lit' ? t.v : '')).join('')
  if (/\p{Sc}/u.test(words)) return 'money'
  // Thousands and millions are units, too: 0.0,,"M".
  const isScaled = tokens[tokens.findLastIndex(t => t.k === 'ph') + 1]?.k === 'comma'
  return isScaled || /[\p{L}°]/u.test(words) ? 'unit' : 'number'
}

export function kindOfFormat(code: string | null | undefined): FormatKind {
  if (!code || code === 'General' || code === TEXT_FORMAT) return 'any'
  let kind = kinds.get(code)
  if (!kind) kinds.set(code, (kind = readKind(code)))
  return kind
}

/** Whether numbers of a format are days, with a time or without. Times and hours alone are amounts. */
export const showsDays = (code: string | null | undefined): boolean => {
  const kind = kindOfFormat(code)
  return kind === 'day' || kind === 'moment'
}

/** Whether numbers of a format are times of day or hours. */
export const showsTimes = (code: string | null | undefined): boolean => {
  const kind = kindOfFormat(code)
  return kind === 'clock' || kind === 'time'
}

/** Whether numbers of a format are minutes and seconds without hours, as those of mm:ss. */
export const showsMinutes = (code: string | null | undefined): boolean => {
  if (kindOfFormat(code) !== 'time') return false
  const letters = compile(code)[0]!.tokens.flatMap(t => (t.k === 'date' || t.k === 'elapsed' ? [t.v[0]] : []))
  return letters.length === 2 && letters[0] !== 'h' && letters[1] === 's'
}

/** The smallest of day, month and year that a date format shows: one of months has no day. */
export function smallestPart(code: string | null | undefined): 'day' | 'month' | 'year' {
  const letters = compile(code).flatMap(({ tokens }) => tokens.flatMap(t => (t.k === 'date' ? [t.v[0]] : [])))
  return letters.includes('m') && !letters.includes('d') ? 'month' : letters.includes('d') ? 'day' : 'year'
}

/** A time's format as one that counts on past 24 hours: [h]:mm for h:mm and for 9:00 AM. */
export function hoursFormat(code: string): string {
  const { tokens } = compile(code)[0]!
  if (tokens.some(t => t.k === 'elapsed')) return code
  const seconds = tokens.findIndex(t => t.k === 'date' && t.v === 's')
  if (seconds < 0) return '[h]:mm'
  const places = tokens[seconds + 1]?.k === 'dot' ? tokens.slice(seconds + 2).filter(t => t.k === 'ph').length : 0
  return `[h]:mm:ss${places > 0 ? `.${'0'.repeat(places)}` : ''}`
}

/** Whether numbers of a format are hours that go on past 24. */
export const countsHours = (code: string | null | undefined): boolean =>
  kindOfFormat(code) === 'time' && hoursFormat(code!) === code

/**
 * The number format of a cell that keeps its own while a number comes from one with another format: hours that go on
 * past 24 do so there, too. In a cell for the time of a day 57:00 would show as 9:00.
 */
export const withHours = (own: string, from: string | null | undefined): string =>
  countsHours(from) && kindOfFormat(own) === 'time' ? own.replace(/^h+/, '[h]') : own

const DECIMALS = /\.[0#?]+/g

/**
 * Of two formats such as $#,##0 and $#,##0.00 the one with cents, which the other would hide; of unlike ones the first.
 */
export function finerFormat(a: string, b: string): string {
  const isLonger = b.length > a.length
  return isLonger && a.replace(DECIMALS, '') === b.replace(DECIMALS, '') ? b : a
}

/** The format with room for 7/16 where it shows fractions such as 3/8: what is calculated from these may be finer. */
export const withFinerFractions = (code: string): string => code.replace(/(?<!\?)\?\/\?(?!\?)/, '??/??')

/** Kinds whose numbers have no decimals in many lists, while what is calculated from them does. */
const OFTEN_WHOLE: ReadonlySet<FormatKind> = new Set(['number', 'money', 'share', 'unit'])

/**
 * The format with two decimals, where it shows whole numbers, amounts or percentages, or with finer fractions: what is
 * calculated from such has them.
 */
export const withDecimals = rememberingValues((code: string): string => {
  const isWhole = OFTEN_WHOLE.has(kindOfFormat(code)) && adjustDecimals(code, -1, null) === code
  return isWhole ? adjustDecimals(adjustDecimals(withFinerFractions(code), 1, null), 1, null) : code
})

const same = (code: string): string => code
const none = (): null => null
const ofSpread = (code: string): string | null => {
  if (showsDays(code)) return null
  return showsTimes(code) ? hoursFormat(code) : withDecimals(code)
}
const ofSum = (code: string): string => (showsTimes(code) ? hoursFormat(code) : withFinerFractions(code))

/** The format of what a function makes of many numbers, by its name in small letters. */
const SUMMARIES: ReadonlyMap<string, (code: string) => string | null> = new Map([
  ['sum', ofSum],
  ['average', withDecimals],
  ['median', withDecimals],
  ['max', same],
  ['min', same],
  ['stdev', ofSpread],
  ['stdevp', ofSpread],
  ['product', none],
  ['var', none],
  ['varp', none],
  ['count', none],
  ['countnums', none],
  ['distinct', none],
])

/**
 * The number format for the total of numbers that have a format: hours add up to [h]:mm, a count is a plain number.
 * `summary` is sum, average, count, max, min, median, product, stdev, var …, in any letter case. Null is General.
 */
export function summaryFormat(summary: string, code: string | null | undefined): string | null {
  return kindOfFormat(code) === 'any' ? null : (SUMMARIES.get(summary.toLowerCase()) ?? same)(code!)
}
