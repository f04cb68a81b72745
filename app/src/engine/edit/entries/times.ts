// Months and times of a column that look like others: Nov-27 could be a day in November, and 42:15 may be minutes and
// seconds.
import { monthIndex, wholeYear } from '../../core/index.ts'

/** Months as programs write them, Nov-27 for November 2027, though it could be a day. */
const SHORT_MONTH = /^([a-z]+)-(\d\d)$/i

/** Lists leave out months, but not many. Days are further apart when taken for months: Jan-05 and Jan-06 by a year. */
const MOST_APART = 6

/**
 * Whether the texts of a column that could be days are months instead: three or more, not all alike, and each near
 * one before it.
 */
export class Months {
  /** The column held dates in earlier lists: there, a single one is a month. */
  areKnown = false
  readonly #seen = new Set<number>()
  #haveYears = true
  #areNear = true

  add(text: string): void {
    const [, month = '', year] = SHORT_MONTH.exec(text.trim()) ?? []
    const at = wholeYear(Number(year)) * 12 + monthIndex(month)
    if (Number.isNaN(at)) this.#haveYears = false
    if (this.#seen.has(at)) return
    if (this.#seen.size > 0) this.#areNear &&= this.#seen.values().some(one => Math.abs(one - at) <= MOST_APART)
    this.#seen.add(at)
  }
  /** Whether that is sure by now; `count` says how many such texts there are, also of the same month. */
  areSure(count: number): boolean {
    return this.#haveYears && (this.areKnown || (this.#areNear && this.#seen.size > 1 && count > 2))
  }
  /** How such a text is typed to become its month. */
  static typed(text: string): string {
    const [, month = '', year] = SHORT_MONTH.exec(text.trim()) ?? []
    return `${month} ${wholeYear(Number(year))}`
  }
}

/** 42:15 or 9:58.3 */
const SHORT_TIME = /^([0-5]?\d):[0-5]\d(\.\d+)?$/
/** 59.98, which is a time beside 1:02.40 */
export const SECONDS = /^[1-5]\d\.(\d+)$/
/** 1:02:30 */
const LONG_TIME = /^(\d\d?):[0-5]\d:[0-5]\d(?:\.\d+)?$/
/** Longer texts are no times. */
const LONGEST_TIME = 15
/** Someone who works for longer than this each day also adds up hours such as 38:30. */
const SHORT_WORK = 4

/**
 * Whether the times of a column are minutes and seconds below an hour, as sports watches write them: 42:15, 1:02:30,
 * 24:10. Times of the day and hours of work are not.
 */
export class RaceTimes {
  /** They were in earlier lists. */
  areKnown = false
  #short = 0
  /** All of the short ones could be times of the day. */
  #isOfDay = true
  /** Some are 9:58.3, which can't be hours. */
  #hasDecimals = false
  /** How many decimals they have, where all have as many. */
  #places: number | undefined
  /** All plain numbers of the column could be seconds, as 59.98 is beside 1:02.40. */
  #haveSeconds = true
  #leastHours = Infinity
  #endsShort = false
  #hasOthers = false

  add(text: string): void {
    if (text.length > LONGEST_TIME || !text.includes(':')) return
    const time = text.trim()
    const [, minutes, decimals] = SHORT_TIME.exec(time) ?? []
    const hours = LONG_TIME.exec(time)?.[1]
    if (minutes !== undefined) {
      this.#short++
      if (Number(minutes) >= 24) this.#isOfDay = false
      if (decimals) this.#addPlaces(decimals.length - 1)
    } else if (hours !== undefined) this.#leastHours = Math.min(this.#leastHours, Number(hours))
    else if (/^\d/.test(time)) this.#hasOthers = true
    else return
    this.#endsShort = minutes !== undefined
  }
  #addPlaces(places: number): void {
    if (this.#hasDecimals && places !== this.#places) this.#haveSeconds = false
    this.#hasDecimals = true
    this.#places = places
  }
  /** Takes a plain number that stands beside them. */
  addNumber(text: string): void {
    this.#haveSeconds &&= SECONDS.test(text)
  }
  /** Whether a text is a lap of less than a minute. */
  #isSeconds(text: string): boolean {
    return this.#hasDecimals && this.#haveSeconds && SECONDS.exec(text)?.[1]?.length === this.#places
  }
  get areSure(): boolean {
    if (this.#hasDecimals || this.areKnown) return true
    if (this.#short === 0 || this.#isOfDay || this.#hasOthers) return false
    // Where 0:42:15 is written so, 38:30 are hours. A single one at the end adds up those above it.
    const isTotal = this.#short === 1 && this.#endsShort
    return this.#leastHours > 0 && this.#leastHours < SHORT_WORK && !isTotal
  }
  /** How a short time is typed to become what it means; null for any other text. Hours beside 1:02:30 show seconds. */
  typed(text: string): string | null {
    const isAlone = this.#leastHours === Infinity && !this.#hasDecimals && !this.areKnown
    if (isAlone || this.#short === 0) return null
    const time = text.trim()
    if (this.#isSeconds(time)) return `0:${time}`
    if (!/^\d{1,2}:\d\d$/.test(time)) return null
    if (!this.areSure) return `${time}:00`
    return this.#hasDecimals ? `${time}.0` : `0:${time.padStart(5, '0')}`
  }
}
