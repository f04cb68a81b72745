// What the words of a question say one by one: the columns, values and dates of the list that they name, how many
// groups are asked for, and by which periods. A word that has found its part is marked as used.
import { MONTHS } from '../../core/index.ts'
import { spaced } from '../../core/texts.ts'
import type { CellValue } from '../../types.ts'
import { type ColumnProfile, isYes, isYesNo, type Scale, type TableProfile } from './profile.ts'
import type { QuestionFilter } from './question-spec.ts'
import type { Aggregate } from './shown.ts'
import {
  AVERAGE,
  COUNT,
  HIGH,
  isVocabulary,
  LEADS,
  LEAST,
  LOW,
  MOST,
  NUMBERS,
  PERIOD_LEADS,
  RECORDS,
  REFUSED,
  SCALES,
  SMALL,
  SPELLED,
} from './vocabulary.ts'
import { besideColumn, capitalsIn, isStem, likelyWord, type Mention, mentions, phrase } from './words.ts'

/** A question that can't be answered, with the sentence that says why. */
export class Refusal extends Error {
  readonly need?: 'measure'
  constructor(message: string, need?: 'measure') {
    super(message)
    if (need) this.need = need
  }
}
export const refuse = (word: string): never => {
  throw new Refusal(`I can't work with "${word}" yet.`)
}

export type ColumnMention = Mention & { col: ColumnProfile }

const YEAR = /^(19|20)\d\d$/

const textOf = (value: CellValue): string => String(value).trim().toLowerCase()

/** Whether a column names each record: people say "projects" for the rows of such a list. */
export const namesEach = (column: ColumnProfile, { cols, n }: TableProfile): boolean =>
  column === cols.find(({ kind, distinct }) => (kind === 'text' || kind === 'id') && distinct === n)

/** The words of one question, and what single ones of them ask for. */
export class QuestionParts {
  /** As it was typed. */
  private readonly question: string
  protected readonly words: readonly string[]
  protected readonly table: TableProfile
  protected readonly named: Mention[]
  /** The words with a mark in place of each that names something. */
  protected readonly free: string[]
  /** Places of words that have found their part. */
  protected readonly used = new Set<number>()
  protected readonly columns: ColumnMention[]
  /** Columns that have found their part. */
  protected readonly usedColumns = new Set<ColumnProfile>()

  constructor(question: string, words: readonly string[], table: TableProfile) {
    this.question = question
    this.words = words
    this.table = table
    const all = mentions(words, table, capitalsIn(question))
    this.named = all.filter(mention => !this.isKeyWord(mention, all))
    this.free = words.map((word, i) => (this.named.some(({ from, to }) => from <= i && i < to) ? '·' : word))
    this.columns = this.named.flatMap(mention => {
      const [thing] = mention.things
      return thing?.kind === 'column' ? [{ ...mention, col: thing.col }] : []
    })
  }
  /** "Total" is no column in "total units" or "units in total", even when there is one of that name. */
  private isKeyWord(mention: Mention, all: readonly Mention[]): boolean {
    const { from, to, things } = mention
    const word = this.words[from]!
    if (things[0]?.kind !== 'column' || to - from > 1 || !isVocabulary(word)) return false
    if (SMALL.has(word)) return this.words[to] === 'of' && word === 'number'
    const isOther = (other: Mention): boolean => {
      const [thing] = other.things
      return other !== mention && thing?.kind === 'column' && thing.col.kind === 'measure'
    }
    return things[0].col.kind === 'measure' && all.some(isOther)
  }

  // ---- words ----

  protected has(keys: readonly string[]): boolean {
    const text = ` ${this.free.join(' ')} `
    return keys.some(key => text.includes(` ${key} `))
  }
  /** The word before a place, without articles. */
  protected before(at: number): string {
    let i = at - 1
    while (i > 0 && /^(the|a|an|our|different|distinct|unique)$/.test(this.free[i]!)) i--
    return this.free[i] ?? ''
  }
  /** Whether "how many" or its like stands before a place, with only words that say nothing or values between. */
  protected isCounted(at: number, isNext: boolean): boolean {
    let i = at - 1
    const isPassed = (word: string): boolean =>
      isNext
        ? // "How many northern customers" counts customers.
          /^(the|our|different|distinct|unique)$/.test(word) || this.isValue(i)
        : word === '·' || (SMALL.has(word) && word !== 'many')
    while (i > 0 && isPassed(this.free[i]!) && !this.isCountWord(i)) i--
    return this.isCountWord(i)
  }
  private isValue(i: number): boolean {
    return this.named.some(({ from, to, things: [thing] }) => from <= i && i < to && thing?.kind === 'value')
  }
  private isCountWord(i: number): boolean {
    const two = `${this.free[i - 1] ?? ''} ${this.free[i] ?? ''}`
    return two === 'how many' || two === 'number of'
  }

  // ---- parts of a question ----

  protected aggregates(): Aggregate[] {
    const keys = [
      ['count', COUNT],
      ['average', AVERAGE],
      ['max', MOST],
      ['min', LEAST],
    ] as const
    return keys.filter(([, words]) => this.has(words)).map(([name]) => name)
  }

  /** How many groups are asked for: "top 3", "3 best". */
  protected readTop(): number | null {
    const ranks: ReadonlySet<string> = new Set([...HIGH, ...LOW, 'first'])
    for (const [i, word] of this.free.entries()) {
      const n = NUMBERS.includes(word) ? NUMBERS.indexOf(word) : /^\d+$/.test(word) ? Number(word) : 0
      if (n === 0 || YEAR.test(word)) continue
      const isRanked =
        (ranks.has(this.free[i - 1] ?? '') && this.free[i - 2] !== 'at') || ranks.has(this.free[i + 1] ?? '')
      const isListed = this.free[i + 1] === '·' && (this.has(HIGH) || this.has(LOW))
      if (!isRanked && !isListed) continue
      this.used.add(i)
      if (this.free[i - 1] === 'first') this.used.add(i - 1)
      return n
    }
    return null
  }

  protected readScale(): Scale | 'auto' | null {
    // Also where a column is called "Time".
    const over = this.words.findIndex((word, i) => word === 'over' && this.words[i + 1] === 'time')
    if (over >= 0 && this.free[over + 1] === '·') {
      this.used.add(over)
      return 'auto'
    }
    for (const [scale, keys] of SCALES) {
      for (const key of keys) {
        const at = ` ${this.free.join(' ')} `.indexOf(` ${key} `)
        if (at < 0) continue
        const i = this.free.join(' ').slice(0, at).split(' ').filter(Boolean).length
        if (key === 'over time') this.used.add(i)
        if (this.isCounted(i, true)) refuse(`how many ${key}`)
        const next = this.words[i + 1] ?? ''
        // "The month of March" and "the year 2024" are no list of months or years.
        const isName =
          (next === 'of' && scale !== 'auto') ||
          YEAR.test(next) ||
          (this.free[i + 1] === '·' && this.monthAt(i + 1) !== null)
        if (!isName || LEADS.has(this.before(i))) return scale
      }
    }
    return null
  }
  private monthAt(at: number): number | null {
    const [thing] = this.named.find(({ from }) => from === at)?.things ?? []
    return thing?.kind === 'month' ? thing.month : null
  }

  /** Whether a column only says whose value stands beside it. */
  protected isLabel({ col, from, to }: ColumnMention): boolean {
    return this.named.some(
      mention =>
        mention.things.some(thing => thing.kind === 'value' && thing.col === col) &&
        besideColumn(this.words, [{ from, to, things: [{ kind: 'column', col }] }], mention, col) !== undefined,
    )
  }

  /** Months and years, each month with its year. */
  private readPeriods(): { year?: number; month?: number }[] {
    const { free, table } = this
    const periods: { year?: number; month?: number; at: number }[] = []
    for (let i = 0; i < free.length; i++) {
      const month = this.monthAt(i)
      const isYear = YEAR.test(free[i]!) && !this.used.has(i)
      if (month === null && !isYear) continue
      const last = periods.at(-1)
      const isNext = last?.at === i - 1 || (last?.at === i - 2 && free[i - 1] === 'of')
      if (isYear && isNext && last?.month !== undefined && last.year === undefined) {
        Object.assign(last, { year: Number(free[i]), at: i })
        this.used.add(i)
        continue
      }
      if (isNext) refuse(this.words[i]!)
      if (last && free[i - 1] === 'to') refuse('to')
      // "May" is a month only where one is expected.
      const isLed = PERIOD_LEADS.has(free[i - 1] ?? '') || (last !== undefined && /^(and|or)$/.test(free[i - 1]!))
      const isBefore =
        YEAR.test(free[i + 1] ?? '') || this.columns.some(({ col, from }) => from === i + 1 && col.kind === 'measure')
      if (this.words[i] === 'may' && !isLed && !isBefore) refuse('may')
      if (isYear && table.dates.length === 0 && !table.cats.some(({ yearNumbers }) => yearNumbers)) refuse(free[i]!)
      periods.push(month === null ? { year: Number(free[i]), at: i } : { month, at: i })
      this.used.add(i)
    }
    // "March and April 2024" are months of one year.
    const years = new Set(periods.flatMap(({ year }) => year ?? []))
    const months = periods.filter(({ month }) => month !== undefined)
    if (months.length === 0) return periods
    if (years.size > 1 && periods.some(({ year, month }) => year === undefined || month === undefined)) {
      refuse(String([...years][1]))
    }
    const [year] = years.size === 1 ? years : []
    return months.map(({ month, year: own = year }) => ({ month: month!, ...(own !== undefined && { year: own }) }))
  }

  protected readFilters(): QuestionFilter[] {
    const filters: QuestionFilter[] = []
    const add = (filter: QuestionFilter): void => {
      const same = (other: QuestionFilter): boolean =>
        other.field === filter.field &&
        other.value?.toLowerCase() === filter.value?.toLowerCase() &&
        other.year === filter.year &&
        other.month === filter.month
      if (!filters.some(same)) filters.push(filter)
    }
    for (const mention of this.named) {
      const values = mention.things.filter(thing => thing.kind === 'value')
      if (values.length === 0) continue
      // Low sales aren't the sales of what is marked "Low".
      const isBeforeNumber = this.columns.some(({ col, from }) => from === mention.to && col.kind === 'measure')
      const word = this.words[mention.from]!
      if (isBeforeNumber && /^(high|low|medium|large|small|good|bad)$/.test(word)) refuse(word)
      const beside = values.filter(({ col }) => besideColumn(this.words, this.named, mention, col))
      const [own, other] = beside.length > 0 ? beside : values
      if (other) {
        const text = String(own!.value).trim()
        throw new Refusal(
          `"${text}" stands in ${own!.col.name} and in ${other.col.name}. Ask for "${own!.col.name} ${text}".`,
        )
      }
      this.usedColumns.add(own!.col)
      add({ field: own!.col.name, value: String(own!.value).trim() })
    }
    this.checkPairs(filters)
    const periods = this.readPeriods()
    if (periods.length === 0) return filters
    const { dates, cats } = this.table
    const yearColumn = cats.find(({ yearNumbers }) => yearNumbers)
    const date = this.columns.find(({ col }) => col.kind === 'date')?.col ?? this.dateOfVerb() ?? dates[0]
    for (const { year, month } of periods) {
      if (yearColumn && year !== undefined) {
        this.usedColumns.add(yearColumn)
        add({ field: yearColumn.name, value: String(year) })
        if (month === undefined) continue
      }
      if (!date) continue
      this.usedColumns.add(date)
      const isInColumn = yearColumn !== undefined
      add({
        field: date.name,
        ...(!isInColumn && year !== undefined && { year }),
        ...(month !== undefined && { month }),
      })
    }
    return filters
  }

  /** What was "shipped in May" has its Ship Date there. */
  protected dateOfVerb(): ColumnProfile | undefined {
    for (const [i, word] of this.free.entries()) {
      // "Starting from May" is no start in May.
      if (this.free[i + 1] === 'from') continue
      const isMeant = ({ name }: ColumnProfile): boolean =>
        phrase(spaced(name))
          .split(' ')
          .some(part => isStem(part, word) || (part === 'end' && /^end(s|ed|ing)$/.test(word)))
      const date = this.table.dates.find(isMeant)
      if (!date) continue
      this.used.add(i)
      return date
    }
    return undefined
  }

  /** Refuses values that belong together in another way than as alternatives. */
  private checkPairs(filters: readonly QuestionFilter[]): void {
    const fields = filters.map(({ field }) => field)
    if (new Set(fields).size > 1 && this.free.includes('or')) refuse('or')
    const text = this.question.toLowerCase().replace(/\s+/g, ' ')
    for (const [i, { field, value }] of filters.entries()) {
      // The north east is neither the north nor the east.
      const two = `${filters[i - 1]?.value} ${value}`
      if (fields[i - 1] === field && text.includes(two.toLowerCase())) refuse(two)
      // Kettles of the north and irons of the south are two questions.
      if (i > 1 && fields[i - 1] !== field && fields.slice(0, i - 1).includes(field)) refuse('and')
    }
  }

  /** Columns of yes and no ask for what has a yes: "how many have left". */
  protected readYes(by: ColumnProfile | null, unread: readonly string[]): QuestionFilter[] {
    return this.columns.flatMap(({ col, from, to }) => {
      if (col === by || this.usedColumns.has(col) || col.kind !== 'category') return []
      const yes = (col.values ?? []).findIndex(value => isYes(value))
      if (yes < 0 || !isYesNo(col)) return []
      // "Part time" isn't "Full Time".
      const before = this.free[from - 1] ?? ''
      if (unread.includes(before) && to - from < phrase(spaced(col.name)).split(' ').length) refuse(before)
      this.usedColumns.add(col)
      const value: CellValue = col.values![yes]!
      return [{ field: col.name, value: String(value).trim() }]
    })
  }

  /** Whether a short word stands where a country or state does. */
  private isPlace(i: number): boolean {
    const word = this.words[i]!
    if (word === 'us' && this.words[i - 1] === 'the') return true
    return word.length === 2 && capitalsIn(this.question).has(word) && /^(in|for|of|from|the)$/.test(this.before(i))
  }

  /** Refuses what would change the answer; gives the words that are passed over. */
  protected leftWords(known: ReadonlySet<string>): string[] {
    const left = this.free.flatMap((word, i) => (word === '·' || this.used.has(i) ? [] : [word]))
    for (const word of left) if (REFUSED.has(word) || MONTHS.includes(word) || /\d/.test(word)) refuse(word)
    for (const words of ['at least', 'at most', 'out of', 'how often']) if (this.has([words])) refuse(words)
    // The US isn't us, and orders from OR aren't any orders.
    const place = this.free.find((word, i) => SMALL.has(word) && this.isPlace(i))
    if (place !== undefined) refuse(place.toUpperCase())
    const unread = left.filter(word => !isVocabulary(word) && !RECORDS.has(word) && !known.has(word))
    for (const word of unread) {
      // "Unshipped" is what isn't shipped.
      const positive = /^(?:un|non|in)(.{3,})$/.exec(word)?.[1]
      const isKnown = ({ name, values = [] }: ColumnProfile): boolean =>
        phrase(name) === positive || values.some(value => textOf(value) === positive)
      if (positive && this.table.cats.some(isKnown)) refuse(word)
      const likely = likelyWord(word, this.table, SPELLED)
      if (likely) throw new Refusal(`I don't know "${word}". Did you mean "${likely}"?`)
    }
    for (const word of NUMBERS.slice(2)) if (left.includes(word)) refuse(word)
    return [...new Set(unread)]
  }
}
