// Lists of texts that arrive: from files, queries, other programs, or texts that are split. What a text alone leaves
// open, its column tells, so each is judged as a whole before any of it is stored:
// - What names something stays as it is written: users would hardly notice that 3-2 has become a day in March, 0815 the
//   number 815, or 1.10 the number 1.1.
// - Numbers beside such names are names, too, as 4711 is beside 0815. A few names among many numbers say nothing of
//   them: they are slips, or stand above a table.
import { inOrdinarySigns } from '../../core/index.ts'
import { type Kind, kindOf, ONLY_CHEMICAL } from './kinds.ts'
import { Months, RaceTimes } from './times.ts'

/**
 * Whether a text goes on counting where decimals would begin again, as the position 1.10 does after 1.7, 1.8 and 1.9.
 */
export function countsOn([a, b, c]: readonly [string, string, string], text: string): boolean {
  if (!/\.10+$/.test(text)) return false
  const [whole, part] = text.split('.', 2)
  const before = (n: number): string => `${whole}.${Number(part) - n}`
  return c === before(1) && b === before(2) && a === before(3)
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

  /** What is known of a column, also of one without texts so far. */
  #column(c: number): Column {
    return (this.#columns[c] ??= new Column())
  }

  /** Takes the next text of a column, and returns what it looks like. */
  add(c: number, text: string): Kind | null {
    if (text === '') return null
    const column = this.#column(c)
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
    this.#column(c).decimals.areBesideCommas = true
  }

  /** Tells that a column held numbers in earlier lists: a few names say nothing of these. */
  knowNumbers(c: number): void {
    this.#column(c).hadNumbers = true
  }

  /** Whether the short times of a column are minutes and seconds. */
  areMinutes(c: number): boolean {
    return this.#columns[c]?.times.areSure ?? false
  }
  /** Tells that they were so in earlier lists. */
  knowMinutes(c: number): void {
    this.#column(c).times.areKnown = true
  }

  /** Tells that a column held dates in earlier lists: Nov-27 is a month there. */
  knowDates(c: number): void {
    this.#column(c).months.areKnown = true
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
    return kind === 'dayOfMonth' && column.months.areSure(column.has('dayOfMonth')) ? Months.typed(text) : text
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
        return !hasAmounts || column.has('code') > column.has('decimal', 'amount')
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
