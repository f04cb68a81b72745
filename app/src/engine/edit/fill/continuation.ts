// How a run of cells goes on when it is filled further: numbers follow their trend, dates go by months or
// days, texts count up, days and months go by name. A run that fits none of this is repeated.
import { DAY_NAMES, dateToSerial, MONTH_NAMES, round15, serialToDate } from '../../core/index.ts'
import { hoursFormat, isDateFormat, isTimeFormat, showsTimes, smallestPart } from '../../format/index.ts'
import type { CellValue, Node, Style } from '../../types.ts'

/** What filling looks at in a source cell. */
export interface SourceCell {
  f: Node | null
  value: CellValue
  style: Style | undefined
}

/** The value at a position of a filled line; the source cells have the first positions, from 0 on. */
export type Continuation = (position: number) => number | string

const firstLetters = (names: readonly string[]): string[] => names.map(name => name.slice(0, 3))

/** Lists of words; after the last one comes the first again. */
const LISTS: readonly (readonly string[])[] = [
  firstLetters(DAY_NAMES),
  DAY_NAMES,
  firstLetters(MONTH_NAMES),
  MONTH_NAMES,
  ['Q1', 'Q2', 'Q3', 'Q4'],
]

/** A word in capitals or small letters, as the typed one is. */
export function matchCase(typed: string, word: string): string {
  if (typed === typed.toUpperCase()) return word.toUpperCase()
  return typed === typed.toLowerCase() ? word.toLowerCase() : word
}

/** The last day of the month some months after that of a date. */
const monthEnd = (serial: number, months: number): number => {
  const { y, m } = serialToDate(serial)
  return dateToSerial(y, m + months + 1, 1) - 1
}

/** The day some months after another, at the same time; in a shorter month its last day. */
export function monthsAfter(serial: number, months: number): number {
  const { y, m, d } = serialToDate(serial)
  const day = Math.min(dateToSerial(y, m + months, 1) + d - 1, monthEnd(serial, months))
  return day + serial - Math.floor(serial)
}

/** How dates go on that lie whole months apart: on the same day of the month, or always on the last one. */
function byMonths(serials: readonly number[]): Continuation | null {
  const [first, second] = serials.map(serialToDate)
  const step = (second!.y - first!.y) * 12 + second!.m - first!.m
  if (step === 0) return null
  const start = serials[0]!
  const ways: readonly Continuation[] = [i => monthEnd(start, step * i), i => monthsAfter(start, step * i)]
  return ways.find(way => serials.every((serial, i) => Math.floor(serial) === Math.floor(Number(way(i))))) ?? null
}

/** The straight line that runs closest to some values. */
function trend(values: readonly number[]): Continuation {
  const n = values.length
  const middle = (n - 1) / 2
  const mean = values.reduce((sum, value) => sum + value, 0) / n
  let along = 0
  let spread = 0
  for (const [k, value] of values.entries()) {
    along += (k - middle) * (value - mean)
    spread += (k - middle) ** 2
  }
  const slope = along / spread
  const start = mean - slope * middle
  return i => round15(start + slope * i)
}

/** Dates along their trend. Without a time they get none: it wouldn't show, and no date is equal to half a day more. */
function byDays(serials: readonly number[], format: string | null | undefined): Continuation {
  const next = trend(serials)
  return showsTimes(format) || !serials.every(Number.isInteger) ? next : i => Math.round(Number(next(i)))
}

/** Of a day. */
const HOUR = 1 / 24
const SECONDS = 86_400

/** How a single date or time goes on: by the smallest part that it shows. */
function ofMoment(first: number, format: string | null | undefined): Continuation {
  if (isTimeFormat(format)) return i => round15(first + HOUR * i)
  const part = smallestPart(format)
  return part === 'day' ? i => round15(first + i) : i => monthsAfter(first, i * (part === 'year' ? 12 : 1))
}

/** Times of day, each as near as possible to the one before: midnight lies two hours after 22:00. */
function onOverMidnight(times: readonly number[]): number[] {
  const days: number[] = []
  for (const time of times) days.push(time + Math.round((days.at(-1) ?? time) - time))
  return days
}

/** Whether cells hold times of day, and no hours that go on past 24. */
const areTimesOfDay = (cells: readonly SourceCell[], values: readonly number[]): boolean =>
  values.every(value => value >= 0 && value < 1) &&
  cells.every(({ style }) => isTimeFormat(style?.numFmt) && hoursFormat(style!.numFmt!) !== style!.numFmt)

/** The time of day that a number of days ends with. What is a whole second except for its last digits becomes one. */
function timeOfDay(days: number): number {
  const seconds = days * SECONDS
  const whole = Math.round(seconds)
  const exact = Math.abs(seconds - whole) < 1e-4 ? whole : seconds
  return (exact - Math.floor(exact / SECONDS) * SECONDS) / SECONDS
}

function ofNumbers(cells: readonly SourceCell[], ctrl: boolean): Continuation | null {
  const values = cells.flatMap(({ f, value }) => (f === null && typeof value === 'number' ? [value] : []))
  if (values.length < cells.length) return null
  const areDates = cells.every(({ style }) => isDateFormat(style?.numFmt))
  const format = cells[0]!.style?.numFmt
  // A single lap time is repeated: hours and days more wouldn't show.
  if (values.length === 1 && showsTimes(format) && !isTimeFormat(format)) return null
  if (!areDates) return values.length > 1 ? trend(values) : ctrl ? i => round15(values[0]! + i) : null
  if (areTimesOfDay(cells, values)) {
    const next = values.length > 1 ? trend(onOverMidnight(values)) : ofMoment(values[0]!, format)
    return i => timeOfDay(Number(next(i)))
  }
  return values.length > 1 ? (byMonths(values) ?? byDays(values, format)) : ofMoment(values[0]!, format)
}

/** A text with a number in it: what stands before, the last digits, and what stands behind them. */
const COUNTED = /^(.*?)(\d+)(\D*)$/s

/** What stands behind the number of a place: 1st, 2nd, 3rd, 11th. */
const ordinalEnd = (n: bigint): string =>
  (n / 10n) % 10n === 1n ? 'th' : (['th', 'st', 'nd', 'rd'][Number(n % 10n)] ?? 'th')

function ofCounters(texts: readonly string[]): Continuation | null {
  const parts = texts.map(text => COUNTED.exec(text))
  const areOrdinals = parts.every(part => part && new RegExp(`^${ordinalEnd(BigInt(part[2]!))}\\b`).test(part[3]!))
  if (areOrdinals) for (const part of parts) part![3] = part![3]!.slice(2)
  const [, before, digits, behind] = parts[0] ?? []
  if (!digits || !parts.every(part => part?.[1] === before && part?.[3] === behind)) return null
  const first = BigInt(digits)
  const step = texts.length > 1 ? BigInt(parts[1]![2]!) - first : 1n
  return i => {
    const count = first + step * BigInt(i)
    const shown = count < 0n ? 0n : count
    return `${before}${String(shown).padStart(digits.length, '0')}${areOrdinals ? ordinalEnd(shown) : ''}${behind}`
  }
}

function ofNames(texts: readonly string[]): Continuation | null {
  for (const list of LISTS) {
    const places = texts.map(text => list.findIndex(word => word.toLowerCase() === text.toLowerCase()))
    if (places.includes(-1)) continue
    const { length } = list
    const [first, second = first!] = places
    const step = (second - first! + length) % length || 1
    return i => matchCase(texts[0]!, list[(first! + step * i) % length]!)
  }
  return null
}

/** How some cells go on in the order given; null when they are repeated. `ctrl` has a single number count up. */
export function seriesOf(cells: readonly SourceCell[], ctrl: boolean): Continuation | null {
  const texts = cells.flatMap(({ f, value }) => (f === null && typeof value === 'string' ? [value] : []))
  if (texts.length < cells.length) return ofNumbers(cells, ctrl)
  return ofCounters(texts) ?? ofNames(texts)
}
