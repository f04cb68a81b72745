// How a run of cells goes on when it is filled further: numbers follow their trend, dates go by months or
// days, texts count up, days and months go by name. A run that fits none of this is repeated.
import { DAY_NAMES, dateToSerial, MONTH_NAMES, round15, serialToDate } from '../../core/index.ts'
import { isDateFormat, isTimeFormat } from '../../format/index.ts'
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

/** The day some months after another; in a shorter month its last day. */
export function monthsAfter(serial: number, months: number): number {
  const { y, m, d } = serialToDate(serial)
  const lastDay = serialToDate(dateToSerial(y, m + months + 1, 1) - 1).d
  return dateToSerial(y, m + months, Math.min(d, lastDay))
}

/** Months from each date to the next, when they are the same for all and the day of the month never changes. */
function monthStep(serials: readonly number[]): number | null {
  const dates = serials.map(serialToDate)
  const [first, second] = dates
  const step = (second!.y - first!.y) * 12 + second!.m - first!.m
  const isRegular = dates.every(({ y, m, d }, i) => {
    const before = dates[i - 1]
    return d === first!.d && (!before || (y - before.y) * 12 + m - before.m === step)
  })
  return step !== 0 && isRegular ? step : null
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

/** Of a day. */
const HOUR = 1 / 24

function ofNumbers(cells: readonly SourceCell[], ctrl: boolean): Continuation | null {
  const values = cells.flatMap(({ f, value }) => (f === null && typeof value === 'number' ? [value] : []))
  if (values.length < cells.length) return null
  const first = values[0]!
  const areDates = cells.every(({ style }) => isDateFormat(style?.numFmt))
  if (values.length === 1) {
    const step = isTimeFormat(cells[0]!.style?.numFmt) ? HOUR : 1
    return ctrl || areDates ? i => round15(first + step * i) : null
  }
  const months = areDates ? monthStep(values) : null
  return months === null ? trend(values) : i => monthsAfter(first, months * i)
}

/** A text with a number in it: what stands before, the last digits, and what stands behind them. */
const COUNTED = /^(.*?)(\d+)(\D*)$/s

function ofCounters(texts: readonly string[]): Continuation | null {
  const parts = texts.map(text => COUNTED.exec(text))
  const [, before, digits, behind] = parts[0] ?? []
  if (!digits || !parts.every(part => part?.[1] === before && part?.[3] === behind)) return null
  const first = BigInt(digits)
  const step = texts.length > 1 ? BigInt(parts[1]![2]!) - first : 1n
  return i => {
    const count = first + step * BigInt(i)
    return `${before}${count < 0n ? '0' : String(count).padStart(digits.length, '0')}${behind}`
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
