// The places along a category axis. Texts stand in the order of their cells. Dates stand in the order of time,
// as far apart as they are: days, months or years, whichever the cells count in.
import { DAY_NAMES, dateToSerial, MONTH_NAMES, SECONDS_A_DAY, serialToDate } from '../../core/index.ts'
import { formatValue, isDateFormat } from '../../format/index.ts'
import type { Categories } from './data.ts'
import { MONTH_STEPS, niceStep, timeTicks } from './ticks.ts'

export interface Slots {
  /** Places along the axis, at least one. */
  readonly count: number
  /** Place of each point; null when the i-th point has the i-th place. */
  readonly places: Int32Array | null
  /** The points from the first place to the last; null when they are in that order. */
  readonly order: Int32Array | null
  /** Levels of names, the innermost last. */
  readonly levels: number
  text(slot: number, level?: number): string
  /** Names that can be left out between others, such as numbers and dates. */
  readonly isCounted: boolean
  /** Places to name when this many names fit; null to name every n-th. */
  named(most: number): readonly number[] | null
  /**
   * The number that a place counts as where lines are fitted, also between two places: the date, or else 1 for the
   * first one.
   */
  x(slot: number): number
  /** The last place comes first. */
  readonly isReversed?: boolean
}

/** Free places before the first point and after the last one. */
export interface FreePlaces {
  readonly before: number
  readonly after: number
}
const NO_FREE: FreePlaces = { before: 0, after: 0 }

interface Unit {
  /** Count of the unit since the calendar's beginning. */
  index(serial: number): number
  serial(index: number): number
  /** Length in days. */
  readonly days: number
  /** All are of the same length, which months are not. */
  readonly isEven?: boolean
}

const partOfDay = (seconds: number): Unit => {
  const perDay = SECONDS_A_DAY / seconds
  const serial = (index: number): number => index / perDay
  return { index: serial => Math.round(serial * perDay), serial, days: 1 / perDay, isEven: true }
}
const DAY: Unit = partOfDay(SECONDS_A_DAY)
const TIMES: readonly Unit[] = [partOfDay(3600), partOfDay(60), partOfDay(1)]

const lastOfMonth = (y: number, m: number): number =>
  serialToDate(dateToSerial(m === 12 ? y + 1 : y, (m % 12) + 1, 1) - 1).d

/** Months or years in which each date is the same day, or the last one. */
function calendarUnit(serials: Float64Array): Unit | null {
  const first = serialToDate(serials[0]!)
  const isLast = first.d === lastOfMonth(first.y, first.m)
  let sameMonth = true
  for (const serial of serials) {
    const { y, m, d } = serialToDate(serial)
    if (d !== first.d && !(isLast && d === lastOfMonth(y, m))) return null
    sameMonth &&= m === first.m
  }
  const dayIn = (y: number, m: number): number => (isLast ? lastOfMonth(y, m) : Math.min(first.d, lastOfMonth(y, m)))
  if (sameMonth) {
    return {
      index: serial => serialToDate(serial).y,
      serial: y => dateToSerial(y, first.m, dayIn(y, first.m)),
      days: 365,
    }
  }
  return {
    index: serial => {
      const { y, m } = serialToDate(serial)
      return y * 12 + m - 1
    },
    serial: index => {
      const y = Math.floor(index / 12)
      const m = (index % 12) + 1
      return dateToSerial(y, m, dayIn(y, m))
    },
    days: 28,
  }
}

/** Places from the first one to name, of dates from one count of a unit to another. */
function namedDates(unit: Unit, first: number, last: number, most: number): number[] {
  if (unit.isEven) {
    return timeTicks(unit.serial(first), unit.serial(last), most, unit.days).map(serial => unit.index(serial) - first)
  }
  // Months are counted from January and years from 0, whatever the day on which they are.
  const length = unit.days > 31 ? 12 : 1
  const months = MONTH_STEPS.find(step => step % length === 0 && ((last - first + 1) * length) / step <= most)
  const step = (months ?? MONTH_STEPS.at(-1)!) / length
  const start = Math.ceil(first / step) * step
  return Array.from({ length: Math.floor((last - start) / step) + 1 }, (_, i) => start + i * step - first)
}

/** The largest unit that tells all dates apart from their neighbours in time. */
function unitOf(serials: Float64Array): Unit {
  if (serials.every(Number.isInteger)) return (serials.length > 1 && calendarUnit(serials)) || DAY
  const isWhole = ({ days }: Unit): boolean =>
    serials.every(serial => Math.abs(serial / days - Math.round(serial / days)) < 1e-4)
  return TIMES.find(isWhole) ?? TIMES.at(-1)!
}

function ascending(values: ArrayLike<number>): boolean {
  for (let i = 1; i < values.length; i++) if (values[i]! < values[i - 1]!) return false
  return true
}

/** Bars are placed at their dates when at least one date in this many has one. */
const LOOSEST = 3

/** Places of points that have a place each, in their order or in another, with free ones before them. */
function placesFrom(before: number, count: number, order: Int32Array | null): Int32Array | null {
  if (!order && before === 0) return null
  const places = new Int32Array(count)
  for (let rank = 0; rank < count; rank++) places[order ? order[rank]! : rank] = rank + before
  return places
}

function dateSlots(
  serials: Float64Array,
  format: string | undefined,
  levels: number,
  bars: boolean,
  { before, after }: FreePlaces,
  shown = format,
): Slots {
  const unit = unitOf(serials)
  const indexes = Float64Array.from(serials, serial => unit.index(serial))
  const order = ascending(serials)
    ? null
    : Int32Array.from(serials.keys()).sort((a, b) => serials[a]! - serials[b]! || a - b)
  const pointAt = (rank: number): number => (order ? order[rank]! : rank)
  const first = indexes[pointAt(0)]! - before
  const last = indexes[pointAt(serials.length - 1)]! + after
  const span = last - first + 1
  let isRepeated = false
  for (let i = 1; i < serials.length && !isRepeated; i++) isRepeated = indexes[pointAt(i)] === indexes[pointAt(i - 1)]
  const show = (serial: number): string => (serial >= 0 ? formatValue(serial, shown).text.trim() : '')
  if (bars && (isRepeated || span - before - after > serials.length * LOOSEST)) {
    // Bars at their dates would hide one another or be too thin to see: only the order is kept.
    return {
      count: before + serials.length + after,
      places: placesFrom(before, serials.length, order),
      order,
      levels,
      isCounted: true,
      text: slot => show(serials[pointAt(slot - before)] ?? -1),
      named: () => null,
      x: slot => slot - before + 1,
    }
  }
  return {
    count: span,
    places: Int32Array.from(indexes, index => index - first),
    order,
    levels,
    isCounted: true,
    text: slot => show(unit.serial(first + slot)),
    named: most => (span <= most ? null : namedDates(unit, first, last, most)),
    x: slot => (unit.isEven ? unit.serial(first + slot) : slot - before + 1),
  }
}

/** The first of numbers that count up by one, such as years; null for others. Without names the points are counted. */
function countedFrom(categories: Categories, count: number): number | null {
  const numbers = categories.numbers()
  if (!numbers) return categories.count === 0 ? 1 : null
  const first = numbers[0] ?? Number.NaN
  const isCounted = Number.isInteger(first) && numbers.length >= count && numbers.every((n, i) => n === first + i)
  return isCounted ? first : null
}

/** The places with round numbers, such as every fifth year, of numbers that count up. */
function roundPlaces(first: number, count: number, most: number): number[] {
  const step = niceStep(count / most, true)
  const start = ((-first % step) + step) % step
  return Array.from({ length: Math.ceil((count - start) / step) }, (_, i) => start + i * step)
}

const isNumeric = (text: string): boolean => /^[\s\d.,:%$€£/-]*$/.test(text)

/** More names than this are no calendar. */
const MOST_NAMES = 400
const namesOf = ({ text }: Categories, count: number): string[] => Array.from({ length: count }, (_, i) => text(i))

/** Whether texts are months or days one after the other: what stands between two of them is clear. */
export function isCalendar(names: readonly string[]): boolean {
  const texts = names.map(name => name.toLowerCase().replace('.', ''))
  return [MONTH_NAMES, DAY_NAMES].some(names => {
    const lower = names.map(name => name.toLowerCase())
    const places = texts.map(text => (text.length < 3 ? -1 : lower.findIndex(name => name.startsWith(text))))
    return places.every((place, i) => place >= 0 && (i === 0 || place === (places[i - 1]! + 1) % lower.length))
  })
}

/** The places of a number of points; `bars` when each needs a place of its own. */
export function slotsOf(categories: Categories, count: number, bars: boolean, free: FreePlaces = NO_FREE): Slots {
  const { levels, format } = categories
  if (levels === 1 && count > 0 && isDateFormat(format)) {
    const serials = categories.numbers()?.subarray(0, count)
    if (serials && serials.length === count && serials.every(serial => serial >= 0)) {
      return dateSlots(serials, format, levels, bars, free, categories.shown)
    }
  }
  const isNumbered = levels === 1 && [0, count - 1].every(i => isNumeric(categories.text(i)))
  const counted = isNumbered ? countedFrom(categories, count) : null
  const { before, after } = free
  const all = before + Math.max(1, count) + after
  /** Counting goes on in free places; they have no names else. */
  const text = (slot: number, level?: number): string => {
    const i = slot - before
    if (i >= 0 && i < count) return categories.text(i, level)
    return counted === null || before + after === 0
      ? ''
      : formatValue(counted + i, categories.shown ?? format).text.trim()
  }
  return {
    count: all,
    places: placesFrom(before, count, null),
    order: null,
    levels,
    text: before + after === 0 ? (slot, level) => categories.text(slot, level) : text,
    isCounted: isNumbered || (levels === 1 && count <= MOST_NAMES && isCalendar(namesOf(categories, count))),
    named: most => (counted === null || all <= most ? null : roundPlaces(counted - before, all, most)),
    x: slot => slot - before + 1,
  }
}

/** The same places from the last to the first. */
export function reversed(slots: Slots): Slots {
  const { count, places, named, text, x } = slots
  const other = (slot: number): number => count - 1 - slot
  return {
    ...slots,
    places: Int32Array.from({ length: places?.length ?? count }, (_, i) => other(places ? places[i]! : i)),
    text: (slot, level) => text(other(slot), level),
    named: most => named(most)?.map(other).reverse() ?? null,
    x: slot => x(other(slot)),
    isReversed: true,
  }
}
