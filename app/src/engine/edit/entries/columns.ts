// Lists of texts that arrive: from files, queries, other programs, or texts that are split. What a text alone leaves
// open, its column tells, so each is judged as a whole before any of it is stored:
// - What names something stays as it is written: users would hardly notice that 3-2 has become a day in March, 0815 the
//   number 815, or 1.10 the number 1.1.
// - Numbers beside such names are names, too, as 4711 is beside 0815. A few names among many numbers say nothing of
//   them: they are slips, or stand above a table.
import { CODE, inOrdinarySigns, monthIndex, wholeYear } from '../../core/index.ts'

/** What a text looks like. Words, times and all that nothing here depends on have no kind. */
export type Kind =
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
  /** A result or a range; it could be a day without its year, or a month. */
  | 'pair'
  /** 1/2 and 38/39, which may have whole ones beside them. */
  | 'size'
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
  /** It says nothing of what is below it. */
  | 'heading'

/** Numbers of chemicals, and those of them that can't be a day. */
export const CHEMICAL = /^\d{2,7}-\d\d-\d$/
const ONLY_CHEMICAL = /^(?!\d{4}-(?:0[1-9]|1[0-2])-[1-9]$)/

const KINDS: readonly [RegExp, Kind][] = [
  [CODE, 'code'],
  [/^\d+$/, 'whole'],
  [/^(?!0\d)\d+-$/, 'minusBehind'],
  [/^[-+]?(?:\d+,(?:\d\d?|\d{4,}|\d+[eE][-+]?\d+)|0,\d+)$/, 'comma'],
  [/^\d*\.\d+$/, 'decimal'],
  [/^\d{1,3}\/\d{1,3}$/, 'size'],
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
/** 59.98, which is a time beside 1:02.40 */
const SECONDS = /^[1-5]\d\.(\d+)$/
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
    if (this.#hasDecimals) return true
    if (this.#short === 0 || this.#isOfDay || this.#hasOthers) return false
    // Where 0:42:15 is written so, 38:30 are hours. A single one at the end adds up those above it.
    const isTotal = this.#short === 1 && this.#endsShort
    return this.#leastHours > 0 && this.#leastHours < SHORT_WORK && !isTotal
  }
  /** How a short time is typed to become what it means; null for any other text. Hours beside 1:02:30 show seconds. */
  typed(text: string): string | null {
    if ((this.#leastHours === Infinity && !this.#hasDecimals) || this.#short === 0) return null
    const time = text.trim()
    if (this.#isSeconds(time)) return `0:${time}`
    if (!/^\d{1,2}:\d\d$/.test(time)) return null
    if (!this.areSure) return `${time}:00`
    return this.#hasDecimals ? `${time}.0` : `0:${time.padStart(5, '0')}`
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

/** Numbers, whatever stands beside them in most columns. */
const NUMBERS: ReadonlySet<Kind | null> = new Set(['whole', 'decimal', 'amount', 'fraction'])

/** For each other text in a column, this many of its texts must be days for them to count as such. */
const DAYS_A_TEXT = 4

/** Each name in a column speaks for fewer numbers than this. */
const NUMBERS_A_NAME = 5
/** Whether some names tell what the numbers beside them are. One among many is a slip, or stands above a table. */
const tell = (names: number, numbers: number): boolean => names * NUMBERS_A_NAME > numbers

/** Several answers to a question, which are no slip for a number: 1;2 and 1,3,4, but not 2+1 beds. */
const ANSWERS = /^\d\d?(?:(?:\s*[;|]\s*\d\d?)+|(?:,\s*\d\d?){2,}|(?:,\s+\d\d?)+)$/
/** A question has no more answers to choose from, and a single person may have misread it. */
const [MOST_ANSWERS, FEW_LISTS] = [20, 2]

/** A day without its year, 3.10 or 03.10, and a time such as 08.30. */
const SHORT_DAY = /^(?:(?:0?[1-9]|[12]\d|3[01])\.(?:0?[1-9]|1[0-2])|(?:[01]\d|2[0-3])\.[0-5]\d)$/

/** A single code may be a postcode among other numbers; this many are a list. */
const MANY_CODES = 3

/** The decimals of a column, which could be days, versions or chapters. */
class Decimals {
  /** All could be days or times. */
  areDays = true
  /** Some have zeros in front, as the days 03.10 and 05.11. */
  arePadded = false
  /** They go on counting as chapters do. */
  goOn = false
  /** Numbers beside them have commas: these may be something else. */
  areBesideCommas = false
  #last: [string, string, string] = ['', '', '']
  #least = Infinity
  #longestWithZero = 0

  add(text: string): void {
    this.goOn ||= countsOn(this.#last, text)
    this.#last = [this.#last[1], this.#last[2], text]
    this.areDays &&= SHORT_DAY.test(text)
    this.arePadded ||= /^0\d/.test(text)
    const places = text.length - text.indexOf('.') - 1
    this.#least = Math.min(this.#least, places)
    if (text.endsWith('0')) this.#longestWithZero = Math.max(this.#longestWithZero, places)
  }
  /** Whether 1.10 stands beside 1.9: as numbers they would lose what tells them from 1.1. */
  get loseZeros(): boolean {
    return this.#longestWithZero > this.#least
  }
  get areNames(): boolean {
    return this.goOn || (this.areBesideCommas && (this.loseZeros || (this.areDays && this.#least === 2)))
  }
}

/** What the texts of a column tell of the numbers among them. */
interface Told {
  /** Some texts may stay what they are: in most columns none has to be looked at again. */
  isDoubtful: boolean
  hasAmounts: boolean
  /** Whole numbers are codes, as 4711 is beside 0815. */
  hasCodes: boolean
  /** Whole numbers are sizes, or some of several answers. */
  hasLists: boolean
  hasVersions: boolean
  /** 3.10 is a day, as it is beside 10.12.1625 and 05.11. */
  hasDays: boolean
}

/** The texts of a column that were given so far. */
class Column {
  texts = 0
  readonly months = new Months()
  readonly times = new RaceTimes()
  readonly decimals = new Decimals()
  hasChemicals = false
  hasMinusBehind = false
  /** Earlier lists had many numbers here. */
  hadNumbers = false
  readonly #counts = new Map<Kind | null, number>()
  /** Numbers of digits that its codes have, and how many whole numbers have each. */
  readonly #codes = new Set<number>()
  readonly #wholes: number[] = []
  /** Its different whole numbers, until there are more than answers to a question. */
  readonly #answers = new Set<string>()
  #lists = 0
  #told: Told | undefined

  count(kind: Kind | null, text: string): void {
    this.texts++
    this.#told = undefined
    this.#counts.set(kind, this.has(kind) + 1)
    const { length } = text.trim()
    if (kind === 'code') this.#codes.add(length)
    else if (kind === 'whole') {
      this.#wholes[length] = (this.#wholes[length] ?? 0) + 1
      if (this.#answers.size <= MOST_ANSWERS) this.#answers.add(text)
    } else if (kind === 'several' && ANSWERS.test(text.trim())) this.#lists++
  }
  /** How many texts it has of some kinds. */
  has(...kinds: (Kind | null)[]): number {
    return kinds.reduce((sum, kind) => sum + (this.#counts.get(kind) ?? 0), 0)
  }
  /** Whether some people gave several answers to a question, however many gave one. */
  get #areAnswers(): boolean {
    return !this.hadNumbers && this.#lists >= FEW_LISTS && this.#answers.size <= MOST_ANSWERS
  }
  get told(): Told {
    return (this.#told ??= this.#tell())
  }
  /** Whether a whole number is as long as codes of the column. Beside several, longer ones go on with them. */
  isLikeCodes(length: number): boolean {
    return this.#codes.has(length) || (this.has('code') >= MANY_CODES && length > Math.min(...this.#codes))
  }

  #tell(): Told {
    const { areNames, areDays, arePadded, loseZeros } = this.decimals
    const numbers = this.has(...NUMBERS)
    const hasAmounts = this.has('decimal', 'amount') > 0
    const tellHere = (...names: Kind[]): boolean => !this.hadNumbers && tell(this.has(...names), numbers)

    // Codes are mostly of one length: where others have no zeros in front, 05 is a slip.
    const codes = this.has('code')
    const shortest = Math.min(...this.#codes)
    const count = (isCounted: (length: number) => boolean): number =>
      this.#wholes.reduce((sum, wholes, length) => (isCounted(length) ? sum + wholes : sum), 0)
    const areAlike = codes + count(length => this.isLikeCodes(length)) >= count(length => !this.isLikeCodes(length))
    const hasCodes = codes > 0 && codes >= count(length => length < shortest) && areAlike && !hasAmounts
    return {
      isDoubtful: numbers + this.has(null) < this.texts || areNames || arePadded,
      hasAmounts,
      hasCodes,
      hasLists: !hasAmounts && this.has('fraction') === 0 && (this.#areAnswers || tellHere('comma', 'several', 'size')),
      hasVersions: areNames || tellHere('version'),
      // As numbers, 3.10 and 24.12 would lose what they are: a single whole date is enough there.
      hasDays: areDays && (arePadded || (loseZeros && this.has('dottedDay') > 0) || tellHere('dottedDay')),
    }
  }

  /** Whether it holds numbers below its heading, of which some have a minus behind them; 2+ makes grades of them. */
  get isOfCounts(): boolean {
    const numbers = this.has(...NUMBERS)
    return numbers > 0 && this.texts - numbers - this.has('minusBehind') <= 1
  }
  /** A heading is no day. */
  get isOfDays(): boolean {
    const days = this.has('dayOfMonth')
    return (this.texts - 1 - days) * DAYS_A_TEXT <= days
  }
}

/** The columns of a list: first they are given all texts, then they tell which of them stay texts. */
export class ListedColumns {
  readonly #columns: Column[] = []
  /** Dates that can only have the day first, less those that can only have the month first. */
  #dayFirst: number
  /** Whether some column has amounts such as 950.50-: then returned copies beside them are 3-. */
  #hasMinusBehind = false
  get hasMinusBehind(): boolean {
    return this.#hasMinusBehind
  }

  /** `haveCommas` says that the numbers have decimal commas: who writes so begins dates with the day. */
  constructor(haveCommas = false) {
    this.#dayFirst = haveCommas ? 0.5 : 0
  }

  /** Takes the next text of a column, and returns what it looks like. */
  add(c: number, text: string): Kind | null {
    if (text === '') return null
    const column = (this.#columns[c] ??= new Column())
    column.times.add(text)
    const found = kindOf(text)
    // 01 may be the heading of a month, and balances may stand below the day that they are for.
    const isHeading = column.texts === 0 && (found === 'dottedDay' || (found === 'code' && text.length < 3))
    const kind = isHeading ? 'heading' : found
    column.count(kind, text)
    if (NUMBERS.has(kind)) column.times.addNumber(text)
    switch (kind) {
      case 'decimal':
        column.decimals.add(text)
        break
      case 'chemical':
        column.hasChemicals ||= ONLY_CHEMICAL.test(text.trim())
        break
      case 'amount':
        column.hasMinusBehind ||= /-\s*$/.test(inOrdinarySigns(text))
        this.#hasMinusBehind ||= column.hasMinusBehind
        break
      case 'date': {
        const [first = 0, second = 0] = text.split(/[-/]/, 2).map(Number)
        this.#dayFirst += Number(first > 12) - Number(second > 12)
        break
      }
      case 'dayOfMonth':
        column.months.add(text)
    }
    return found
  }
  /** Takes a text once more that was of this kind. */
  addAgain(c: number, text: string, kind: Kind | null): void {
    this.#columns[c]?.count(kind, text)
  }

  /** Tells that the numbers of a column have points where others have decimal commas. */
  knowCommas(c: number): void {
    const column = (this.#columns[c] ??= new Column())
    column.decimals.areBesideCommas = true
  }

  /** Tells that a column held numbers in earlier lists: a few names say nothing of these. */
  knowNumbers(c: number): void {
    const column = (this.#columns[c] ??= new Column())
    column.hadNumbers = true
  }

  /**
   * Whether the plain numbers of a column are names: codes, versions, days without a year, or one of several answers.
   */
  areNames(c: number): boolean {
    const told = this.#columns[c]?.told
    return told !== undefined && (told.hasCodes || told.hasVersions || told.hasDays || told.hasLists)
  }

  /** How a text of a column is typed to become what it means; null for one that stays a text, however it reads. */
  typed(c: number, text: string): string | null {
    const column = this.#columns[c]
    const time = column?.times.typed(text) ?? null
    if (time !== null) return time
    if (!column?.told.isDoubtful) return text
    const kind = kindOf(text)
    // Among 1 1/2 and the like, 3/4 is a fraction, too.
    if (kind === 'size' && column.has('fraction') > 0) return `0 ${text.trim()}`
    const isCount = column.hasMinusBehind || (this.#hasMinusBehind && column.isOfCounts)
    if (kind === 'minusBehind' && isCount) return `-${text.trim().slice(0, -1)}`
    if (this.#isText(column, kind, text)) return null
    return kind === 'dayOfMonth' && column.months.areSure ? Months.typed(text) : text
  }

  #isText(column: Column, kind: Kind | null, text: string): boolean {
    const { hasAmounts, hasLists, hasVersions, hasDays, hasCodes } = column.told
    switch (kind) {
      case 'code':
      case 'comma':
      case 'pair':
      case 'size':
      case 'several':
      case 'version':
      case 'dottedDay':
        return true
      case 'amount':
        // Beside 12,5 it isn't clear whether 4,583 is a large number.
        return tell(column.has('comma'), column.has('decimal')) && THREE_BEHIND.test(text.trim())
      case 'whole':
        return hasVersions || hasLists || (hasCodes && column.isLikeCodes(text.trim().length))
      case 'decimal':
        return hasVersions || hasDays
      case 'power':
        return !hasAmounts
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
