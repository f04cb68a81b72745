// Lists of texts that arrive: from files, other programs, or texts that are split. What a text alone leaves open, its
// column tells, so each is judged as a whole before any of it is stored. What may be no number is none: users would
// hardly notice that 3-2 has become a day in March, or 0815 the number 815.
import { CODE, inOrdinarySigns, monthIndex, wholeYear } from '../../core/index.ts'

/** What a text looks like. Words, times and all that nothing here depends on have no kind. */
type Kind =
  /** Digits alone. */
  | 'whole'
  | 'decimal'
  /** Money, percentages, and numbers with a sign. */
  | 'amount'
  /** 100- is an amount below or beside 950.50-, and a grade or the beginning of some years elsewhere. */
  | 'minusBehind'
  /** As `CODE` says. */
  | 'code'
  /** 12E3, the number of a part or 12,000. */
  | 'power'
  /** A result, a range or an answer; it could be a day without its year, or a month. */
  | 'pair'
  /** 1 1/2 */
  | 'fraction'
  /** 12,5 and 0,125: decimals as most countries write them, or several answers. */
  | 'comma'
  /** Several numbers, as 1;2 for the answers to a question. */
  | 'several'
  /** 1.10.2 */
  | 'version'
  /** 67-56-1, the number of a chemical. Some could be a day, such as 1918-02-1. */
  | 'chemical'
  /** 3.5.1761, 31.01.26 */
  | 'dottedDay'
  /** Month, day and year as numbers, in whatever order. */
  | 'date'
  /** Mar 14 or 14-Mar */
  | 'dayOfMonth'

/** Numbers of chemicals, and those of them that can't be a day. */
export const CHEMICAL = /^\d{2,7}-\d\d-\d$/
const ONLY_CHEMICAL = /^(?!\d{4}-(?:0[1-9]|1[0-2])-[1-9]$)/

const KINDS: readonly [RegExp, Kind][] = [
  [CODE, 'code'],
  [/^\d+$/, 'whole'],
  [/^(?!0\d)\d+-$/, 'minusBehind'],
  [/^[-+]?(?:\d+,(?:\d\d?|\d{4,}|\d+[eE][-+]?\d+)|0,\d+)$/, 'comma'],
  [/^\d*\.\d+$/, 'decimal'],
  [/^\d{1,3}[-/]\d{1,4}$/, 'pair'],
  [CHEMICAL, 'chemical'],
  [/^\d+ \d+\/\d+$/, 'fraction'],
  [/^\d+[eE]\d{1,3}$/, 'power'],
  [/^\d{1,2}([-/])\d{1,2}\1(?:\d{4}|\d\d)(?: .*)?$/, 'date'],
  [/^(?:0?[1-9]|[12]\d|3[01])\.(?:0?[1-9]|1[0-2])\.[12]\d{3}$/, 'dottedDay'],
  [/^(?:0[1-9]|[12]\d|3[01])\.(?:0[1-9]|1[0-2])\.\d\d$/, 'dottedDay'],
  [/^\d+(?:\.\d+){2,}$/, 'version'],
  [/^(?=.*\d)[-+(]?(?:[$€£¥]|CHF)?\s?[-+]?(?:\d{1,3}(?:,\d{3})+|\d*)(?:\.\d*)?[-)]?\s?(?:[%$€£¥]|CHF)?$/, 'amount'],
  [/^(?!\d{4}\/)\d+(?:\s*[;,|/+&]\s*\d+)+$/, 'several'],
  [/^\d{1,2}[ -](?:jan|feb|mar|apr|may|jun|jul|aug|sep|oct|nov|dec)[a-z]*$/i, 'dayOfMonth'],
]
const DAY_BEHIND = /^(?:jan|feb|mar|apr|may|jun|jul|aug|sep|oct|nov|dec)[a-z]*[ -]\d{1,2}$/i

/** Months as programs write them, Nov-27 for November 2027, though it could be a day. */
const SHORT_MONTH = /^([a-z]+)-(\d\d)$/i

/**
 * Whether the texts of a column that could be days are months instead: each the next after the one before, over and
 * over.
 */
class Months {
  #first = NaN
  #last = NaN
  #steps = 0
  #areMonths = true

  add(text: string): void {
    const [, month = '', year] = SHORT_MONTH.exec(text.trim()) ?? []
    const at = Number(year) * 12 + monthIndex(month)
    const step = Math.abs(at - this.#last)
    if (Number.isNaN(this.#first)) this.#first = at
    else if (step === 1) this.#steps++
    else if (step !== 0 && at !== this.#first) this.#areMonths = false
    if (Number.isNaN(at)) this.#areMonths = false
    this.#last = at
  }
  get areSure(): boolean {
    return this.#areMonths && this.#steps > 1
  }
  /** How such a text is typed to become its month. */
  static typed(text: string): string {
    const [, month = '', year] = SHORT_MONTH.exec(text.trim()) ?? []
    return `${month} ${wholeYear(Number(year))}`
  }
}

/** 42:15 or 9:58.3 */
const SHORT_TIME = /^([0-5]?\d):[0-5]\d(\.\d+)?$/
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
class RaceTimes {
  #short = 0
  /** All of the short ones could be times of the day. */
  #isOfDay = true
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
      if (Number(minutes) >= 24 || decimals) this.#isOfDay = false
    } else if (hours !== undefined) this.#leastHours = Math.min(this.#leastHours, Number(hours))
    else if (/^\d/.test(time)) this.#hasOthers = true
    else return
    this.#endsShort = minutes !== undefined
  }
  get areSure(): boolean {
    if (this.#short === 0 || this.#isOfDay || this.#hasOthers) return false
    // Where 0:42:15 is written so, 38:30 are hours. A single one at the end adds up those above it.
    const isTotal = this.#short === 1 && this.#endsShort
    return this.#leastHours > 0 && this.#leastHours < SHORT_WORK && !isTotal
  }
  /** How a short time is typed to become what it means; null for any other text. Hours beside 1:02:30 show seconds. */
  typed(text: string): string | null {
    if (this.#leastHours === Infinity || this.#short === 0) return null
    const time = text.trim()
    if (!/^\d{1,2}:\d\d(?:\.\d+)?$/.test(time)) return null
    return this.areSure ? `0:${time.padStart(5, '0')}` : `${time}:00`
  }
}

/** The kind of a short number in plain digits, which most numbers are; null for all other texts. */
function plainKind(text: string): Kind | null {
  const { length } = text
  if (length > 15 || (length > 1 && text.charCodeAt(0) === 48 && text.charCodeAt(1) !== 46)) return null
  let points = 0
  for (let i = 0; i < length; i++) {
    const code = text.charCodeAt(i)
    if (code === 46) points++
    else if (code < 48 || code > 57) return null
  }
  if (points > 1 || points === length) return null
  return points === 0 ? 'whole' : 'decimal'
}

/**
 * Whether a text goes on counting where decimals would begin again, as the position 1.10 does after 1.7, 1.8 and 1.9.
 */
export function countsOn([a, b, c]: readonly [string, string, string], text: string): boolean {
  if (!/\.10+$/.test(text)) return false
  const [whole, part] = text.split('.', 2)
  const before = (n: number): string => `${whole}.${Number(part) - n}`
  return c === before(1) && b === before(2) && a === before(3)
}

/** Longer texts are no numbers or days, and may be too long for patterns. */
const LONGEST = 1000

function kindOf(text: string): Kind | null {
  if (text.length > LONGEST) return null
  const first = text.charCodeAt(0) | 32
  // Most texts are words.
  if (first >= 97 && first <= 122) return DAY_BEHIND.test(text) ? 'dayOfMonth' : null
  const digits = plainKind(text)
  if (digits) return digits
  // A time.
  if (text.includes(':') && !text.includes(' ')) return null
  const plain = inOrdinarySigns(text).trim()
  return KINDS.find(([pattern]) => pattern.test(plain))?.[1] ?? null
}

const THREE_BEHIND = /^[-+]?\d{1,3},\d{3}$/

const SURE: ReadonlySet<Kind | null> = new Set([null, 'whole', 'decimal', 'amount', 'fraction'])

/** For each other text in a column, this many of its texts must be days for them to count as such. */
const DAYS_A_TEXT = 4

/** Each text such as 1;2 or 38/40 speaks for fewer whole numbers than this. */
const NUMBERS_A_LIST = 5

/** 3.10, a day without its year. Nor is 01.15 an amount, but a chapter. */
const SHORT_DAY = /^(?:0\d+\.\d+|(?:[1-9]|[12]\d|3[01])\.(?:0?[1-9]|1[0-2]))$/

/** A single code may be a postcode among other numbers; this many are a list. */
const MANY_CODES = 3

/** Kinds of names that numbers may stand among: 2 is an answer beside 1;2, and 1.10 a version beside 1.10.2. */
const TELLING: ReadonlySet<Kind | null> = new Set(['code', 'pair', 'several', 'version', 'dottedDay', 'comma'])

/** Texts at the beginning of a column among which a table may have its heading. */
const FIRST_TEXTS = 30
/** More such names are no chance, and fewer numbers no table. */
const [FEW_NAMES, MANY_NUMBERS] = [6, 10]

/**
 * What stands above a table. Files of instruments begin with lines such as "Firmware 1.10.2" or "Serial 004711", which
 * say nothing of the measurements below the heading.
 */
class LinesAbove {
  #texts = 0
  #names = 0
  /** Numbers of digits that its codes have. */
  readonly #codes = new Set<number>()
  #hasHeading = false
  #numbers = 0
  readonly #lengths = new Set<number>()

  add(kind: Kind | null, text: string): void {
    if (this.#names > FEW_NAMES) return
    this.#texts++
    if (TELLING.has(kind)) {
      this.#names++
      if (kind === 'code') this.#codes.add(text.trim().length)
      this.#hasHeading = false
    } else if (kind !== null) {
      if (SURE.has(kind)) this.addNumber(text.length)
    } else if (this.#names > 0 && this.#texts <= FIRST_TEXTS && /\p{L}/u.test(text)) {
      this.#hasHeading = true
      this.#numbers = 0
      this.#lengths.clear()
    }
  }
  /** Takes a plain number with this many characters. */
  addNumber(length: number): void {
    if (!this.#hasHeading) return
    this.#numbers++
    this.#lengths.add(length)
  }

  /** Whether all names stand above the heading of a table of numbers. Postcodes below 04109 are as long as it. */
  get areApart(): boolean {
    if (!this.#hasHeading || this.#names > FEW_NAMES || this.#numbers < MANY_NUMBERS) return false
    return this.#lengths.size > 1 || this.#lengths.isDisjointFrom(this.#codes)
  }
}

/** What the texts of a column have told so far. */
class Column {
  readonly above = new LinesAbove()
  /** Some texts may stay what they are: in most columns none has to be looked at again. */
  isDoubtful = false
  texts = 0
  /** How many of its texts are plain numbers, and how many have a minus behind them. */
  numbers = 0
  behind = 0
  /** Plain numbers beside its texts. */
  plain = 0
  days = 0
  readonly months = new Months()
  readonly times = new RaceTimes()
  codes = 0
  /** Numbers of digits that its codes have. */
  readonly lengths = new Set<number>()
  /** Its last decimals. */
  decimals: [string, string, string] = ['', '', '']
  /** Its texts beside which a whole number may be one of several answers, or a size. */
  lists = 0
  hasCommas = false
  hasVersions = false
  hasChemicals = false
  hasDottedDays = false
  /** All its decimals could be days, as 3.10 is in October, or chapters. */
  hasOnlyDays = true
  hasAmounts = false
  hasMinusBehind = false
  hasFractions = false

  /** Beside 0815, 4711 is a code and 12 is none. Beside several such codes, longer numbers go on with them. */
  isCode({ length }: string): boolean {
    return this.lengths.has(length) || (this.codes >= MANY_CODES && length > Math.min(...this.lengths))
  }
  /** Whether it holds numbers below its heading, of which some have a minus behind them; 2+ makes grades of them. */
  get isOfCounts(): boolean {
    return this.numbers > 0 && this.texts - this.numbers - this.behind <= 1
  }
  /** Among many numbers, a single 12,5 or 1/2 makes no list of answers. */
  get hasLists(): boolean {
    return this.lists * NUMBERS_A_LIST > this.numbers + this.plain
  }
  /** A heading is no day. */
  get isOfDays(): boolean {
    return (this.texts - 1 - this.days) * DAYS_A_TEXT <= this.days
  }
}

/** The columns of a list: first they are given all texts, then they tell which of them stay texts. */
export class ListedColumns {
  readonly #columns: Column[] = []
  /** Dates that can only have the day first, less those that can only have the month first. */
  #dayFirst = 0
  /** Whether some column has amounts such as 950.50-: then returned copies beside them are 3-. */
  #hasMinusBehind = false
  get hasMinusBehind(): boolean {
    return this.#hasMinusBehind
  }

  add(c: number, text: string): void {
    if (text === '') return
    const column = (this.#columns[c] ??= new Column())
    column.texts++
    column.times.add(text)
    const kind = kindOf(text)
    column.above.add(kind, text)
    column.isDoubtful ||= !SURE.has(kind)
    if (kind !== null && SURE.has(kind)) column.numbers++
    switch (kind) {
      case 'minusBehind':
        column.behind++
        break
      case 'code':
        // 01 may be the heading of a month.
        if (column.texts === 1 && text.length < 3) break
        column.codes++
        column.lengths.add(text.trim().length)
        break
      case 'comma':
        column.hasCommas = true
        column.lists++
        break
      case 'several':
        column.lists++
        break
      case 'pair':
        // 5/1951 is a month among years.
        if (/\/\d{1,3}$/.test(text)) column.lists++
        break
      case 'version':
        column.hasVersions = true
        break
      case 'dottedDay':
        // Balances may stand below the day that they are for.
        column.hasDottedDays ||= column.texts > 1
        break
      case 'decimal': {
        const { decimals } = column
        if (countsOn(decimals, text)) {
          column.hasVersions = true
          column.isDoubtful = true
          column.above.add('version', text)
        }
        column.decimals = [decimals[1], decimals[2], text]
        column.hasOnlyDays &&= SHORT_DAY.test(text)
        column.hasAmounts = true
        break
      }
      case 'chemical':
        column.hasChemicals ||= ONLY_CHEMICAL.test(text.trim())
        break
      case 'amount':
        column.hasAmounts = true
        column.hasMinusBehind ||= /-\s*$/.test(inOrdinarySigns(text))
        this.#hasMinusBehind ||= column.hasMinusBehind
        break
      case 'date': {
        const [first = 0, second = 0] = text.split(/[-/]/, 2).map(Number)
        this.#dayFirst += Number(first > 12) - Number(second > 12)
        break
      }
      case 'fraction':
        column.hasFractions = true
        break
      case 'dayOfMonth':
        column.days++
        column.months.add(text)
    }
  }

  /** Tells of a plain number that isn't added, but stands behind what was. */
  addNumber(c: number, text: string): void {
    const column = (this.#columns[c] ??= new Column())
    column.plain++
    if (column.hasOnlyDays && text.includes('.')) column.hasOnlyDays = SHORT_DAY.test(text)
    column.above.addNumber(text.length)
  }

  /** Whether codes and the like of a column only stand above its table of numbers, and say nothing of these. */
  areNamesAbove(c: number): boolean {
    return this.#columns[c]?.above.areApart ?? false
  }

  /** How a text of a column is typed to become what it means; null for one that stays a text, however it reads. */
  typed(c: number, text: string): string | null {
    const column = this.#columns[c]
    const time = column?.times.typed(text) ?? null
    if (time !== null) return time
    if (!column?.isDoubtful) return text
    const kind = kindOf(text)
    // Among 1 1/2 and the like, 3/4 is a fraction, too.
    if (kind === 'pair' && column.hasFractions && text.includes('/')) return `0 ${text.trim()}`
    const isCount = column.hasMinusBehind || (this.#hasMinusBehind && column.isOfCounts)
    if (kind === 'minusBehind' && isCount) return `-${text.trim().slice(0, -1)}`
    if (this.#isText(column, kind, text)) return null
    return kind === 'dayOfMonth' && column.months.areSure ? Months.typed(text) : text
  }

  #isText(column: Column, kind: Kind | null, text: string): boolean {
    const { hasVersions, hasDottedDays, hasOnlyDays, hasLists, hasAmounts, hasFractions } = column
    switch (kind) {
      case 'code':
      case 'comma':
      case 'pair':
      case 'several':
      case 'version':
      case 'dottedDay':
        return true
      case 'amount':
        // Beside 12,5 nobody knows whether 4,583 is a large number.
        return column.hasCommas && THREE_BEHIND.test(text.trim()) && !column.above.areApart
      case 'whole':
        if (column.above.areApart) return false
        if (hasVersions) return true
        return !hasAmounts && ((hasLists && !hasFractions) || column.isCode(text.trim()))
      case 'power':
        return !hasAmounts
      case 'decimal':
        // 3.10 is a day, too, beside such days. Years are numbers.
        return (hasVersions || (hasDottedDays && hasOnlyDays)) && !column.above.areApart
      case 'chemical':
        return column.hasChemicals
      case 'date':
        return this.#dayFirst > 0
      case 'dayOfMonth':
        return !column.isOfDays
      default:
        return false
    }
  }
}
