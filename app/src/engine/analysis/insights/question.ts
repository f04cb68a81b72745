// Questions in plain words. A question is read word by word against the columns of the list and their values. Every
// word must find its part in the answer, be one that says nothing, or be told as passed over; what would change the
// answer and isn't understood makes the question one without an answer.
import { MONTHS } from '../../core/index.ts'
import type { CellValue } from '../../types.ts'
import {
  type ColumnProfile,
  isMoney,
  isRunning,
  isYes,
  isYesNo,
  type Scale,
  spaced,
  type TableProfile,
  usualAggregate,
} from './profile.ts'
import type { QuestionFilter, QuestionSpec, Unanswered } from './question-spec.ts'
import type { Aggregate } from './shown.ts'
import {
  ADVERBIAL,
  AMOUNTS,
  AVERAGE,
  BY_COUNT,
  COUNT,
  HARMLESS,
  HIGH,
  isVocabulary,
  LEADS,
  LEAST,
  LOW,
  MOST,
  NUMBERS,
  PAY,
  PERIOD_LEADS,
  PIECES,
  RECORDS,
  REFUSED,
  SALES,
  SCALES,
  SMALL,
  SPELLED,
  TOTAL,
  TRADING,
} from './vocabulary.ts'
import {
  besideColumn,
  capitalsIn,
  isId,
  isRepeatedId,
  isStem,
  likelyWord,
  type Mention,
  mentions,
  phrase,
  variants,
} from './words.ts'

/** A question that can't be answered, with the sentence that says why. */
class Refusal extends Error {
  readonly need?: 'measure'
  constructor(message: string, need?: 'measure') {
    super(message)
    if (need) this.need = need
  }
}
const refuse = (word: string): never => {
  throw new Refusal(`I can't work with "${word}" yet.`)
}

type ColumnMention = Mention & { col: ColumnProfile }
/** What a question lists by, named in it or not. */
type Grouping = ColumnMention | { col: ColumnProfile }

const YEAR = /^(19|20)\d\d$/

const textOf = (value: CellValue): string => String(value).trim().toLowerCase()

/** Whether a column names each record: people say "projects" for the rows of such a list. */
const namesEach = (column: ColumnProfile, { cols, n }: TableProfile): boolean =>
  column === cols.find(({ kind, distinct }) => (kind === 'text' || kind === 'id') && distinct === n)

/** One reading of one question. */
class Reader {
  /** As it was typed. */
  private readonly question: string
  private readonly words: readonly string[]
  private readonly table: TableProfile
  private readonly named: Mention[]
  /** The words with a mark in place of each that names something. */
  private readonly free: string[]
  /** Places of words that have found their part. */
  private readonly used = new Set<number>()
  private readonly columns: ColumnMention[]
  /** Columns that have found their part. */
  private readonly usedColumns = new Set<ColumnProfile>()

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

  private has(keys: readonly string[]): boolean {
    const text = ` ${this.free.join(' ')} `
    return keys.some(key => text.includes(` ${key} `))
  }
  /** The word before a place, without articles. */
  private before(at: number): string {
    let i = at - 1
    while (i > 0 && /^(the|a|an|our|different|distinct|unique)$/.test(this.free[i]!)) i--
    return this.free[i] ?? ''
  }
  /** Whether "how many" or its like stands before a place, with only words that say nothing or values between. */
  private isCounted(at: number, isNext: boolean): boolean {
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

  private aggregates(): Aggregate[] {
    const keys = [
      ['count', COUNT],
      ['average', AVERAGE],
      ['max', MOST],
      ['min', LEAST],
    ] as const
    return keys.filter(([, words]) => this.has(words)).map(([name]) => name)
  }

  /** How many groups are asked for: "top 3", "3 best". */
  private readTop(): number | null {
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

  private readScale(): Scale | 'auto' | null {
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
  private isLabel({ col, from, to }: ColumnMention): boolean {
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

  private readFilters(): QuestionFilter[] {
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
  private dateOfVerb(): ColumnProfile | undefined {
    for (const [i, word] of this.free.entries()) {
      const isMeant = ({ name }: ColumnProfile): boolean =>
        phrase(spaced(name))
          .split(' ')
          .some(part => isStem(part, word))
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
  private readYes(by: ColumnProfile | null, unread: readonly string[]): QuestionFilter[] {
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
  private leftWords(known: ReadonlySet<string>): string[] {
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

  private whichColumn(): never {
    const { cats, cols } = this.table
    const column = cats[0] ?? cols.find(({ kind }) => kind === 'text')
    const example = column ? ` Name one, like "${column.name}".` : ''
    throw new Refusal(`Which column should I list?${example}`)
  }

  // ---- the whole question ----

  /** Words for records are those that their numbers and dates are named after: orders have an Order ID. */
  private recordWords(): ReadonlySet<string> {
    const { cols, dates } = this.table
    const ids = cols.filter(column => isId(column) && (column.kind === 'id' || namesEach(column, this.table)))
    const words = [...ids, ...dates].flatMap(({ name }) => phrase(spaced(name)).split(' ').flatMap(variants))
    return new Set([...RECORDS, ...words.filter(word => !isVocabulary(word)), ...this.titleWords()])
  }

  /** A list of members has one row for each of them; one of sales adds amounts up. */
  private titleWords(): string[] {
    const words = phrase(spaced(this.table.title)).split(' ')
    return words.filter(word => !AMOUNTS.has(word) && !isVocabulary(word)).flatMap(variants)
  }

  private isSmall({ from, to }: Mention): boolean {
    return to - from === 1 && SMALL.has(this.words[from]!)
  }
  /** Whether a word before a column says that it is listed by. */
  private isLed({ from }: Mention): boolean {
    const { free } = this
    if (LEADS.has(this.before(from)) || /^(for|of|in) (every|each)$/.test(`${free[from - 2]} ${free[from - 1]}`))
      return true
    return this.used.has(from - 1) && LEADS.has(this.before(from - 1))
  }

  /**
   * What is listed: the column that is named, or the one that tells the rows apart when a question calls them what the
   * list is called, as in "top 3 films".
   */
  private listedBy(named: Grouping | null, asksForRows: boolean): Grouping | null {
    if (named || !asksForRows) return named
    const [col, other] = this.table.cols.filter(column => namesEach(column, this.table))
    const titles = this.titleWords()
    return col && !other && this.free.some(word => titles.includes(word)) ? { col } : null
  }

  /** The budget of the projects in progress is one number, and so is the average age of female members. */
  private namesRows({ col, from }: ColumnMention): boolean {
    const narrows = ({ things: [thing] }: Mention): boolean =>
      thing?.kind === 'value' || (thing?.kind === 'column' && isYesNo(thing.col))
    let at = from
    for (const mention of this.named.toReversed()) if (mention.to === at && narrows(mention)) at = mention.from
    return namesEach(col, this.table) && /^(of|for|per|each|every)$/.test(this.before(at))
  }

  /** The column whose different values are counted, and the one that groups. */
  private readColumns(
    measure: ColumnProfile | null,
    scale: Scale | 'auto' | null,
    isRanked: boolean,
  ): { counted: ColumnProfile | null; by: Grouping | null } {
    const { columns, free, table } = this
    const texts = columns.filter(
      mention => (mention.col.kind === 'category' || mention.col.kind === 'text') && !this.isLabel(mention),
    )
    const isMost = ({ from }: Mention): boolean => isRanked && /^(most|fewest|least)$/.test(free[from - 1] ?? '')
    const isCounted = (mention: ColumnMention): boolean =>
      !measure &&
      !isYesNo(mention.col) &&
      !this.isLed(mention) &&
      (this.isCounted(mention.from, true) || isMost(mention) || (isRepeatedId(mention.col) && !isRanked))
    const counted = texts.find(isCounted)?.col ?? null
    if (counted && this.has(AVERAGE)) refuse('average')
    // An average per employee, of one row each, is the average of the rows.
    const isEach = ({ col, from }: ColumnMention): boolean =>
      namesEach(col, table) && this.has(AVERAGE) && /^(per|each|every)$/.test(this.before(from))
    const ids = columns.filter(({ col }) => col.kind === 'id')
    const led = [...texts, ...ids].find(mention => this.isLed(mention) && !isEach(mention))
    // That is a total of each order before it is an average.
    if (led && isRepeatedId(led.col) && this.has(AVERAGE)) refuse(`average per ${led.col.name}`)
    if (led) return { counted, by: led }
    if (measure || isRanked || this.has(COUNT)) {
      const isPlain = (mention: ColumnMention): boolean =>
        mention.col !== counted &&
        !this.usedColumns.has(mention.col) &&
        (!isYesNo(mention.col) || this.used.has(mention.from - 1)) &&
        !this.namesRows(mention) &&
        (measure !== null || isRanked || !namesEach(mention.col, table))
      const plain = texts.find(isPlain)
      if (plain) return { counted, by: plain }
    }
    const dates = columns.filter(({ col }) => col.kind === 'date')
    const date = scale
      ? (dates[0]?.col ?? this.dateOfVerb() ?? table.dates[0])
      : dates.find(({ col }) => !this.usedColumns.has(col))?.col
    return { counted, by: date && (scale || measure) ? { col: date } : null }
  }

  /** How the records of each group are summed up; null when nothing says so. */
  private readAggregate(main: Mention | undefined, isRanked: boolean): Aggregate | null {
    const [first = null, second = 'sum'] = this.aggregates()
    // "How many units" adds units up.
    const isSum = main && first === 'count' && this.isCounted(main.from, false)
    const found = isSum ? second : first
    if (found === 'count' && this.has(AVERAGE)) refuse('average')
    if (found !== 'average') return found === null && !isRanked && this.has(TOTAL) ? 'sum' : found
    if (this.has(TOTAL)) refuse('total')
    const period = this.free.find(word => ADVERBIAL.has(word))
    return period === undefined ? found : refuse(`average ${period}`)
  }

  /** Refuses "the west region" when the list knows no west. */
  private checkValues(grouping: Grouping | null, unread: readonly string[]): void {
    if (!grouping || !('to' in grouping) || this.isLed(grouping)) return
    const [before = '', after = ''] = [this.free[grouping.from - 1], this.free[grouping.to]]
    const value = unread.includes(before) ? before : PERIOD_LEADS.has(before) && unread.includes(after) ? after : null
    if (value) throw new Refusal(`There is no "${value}" in ${grouping.col.name}.`)
  }

  /** Refuses a question that names more columns than an answer has room for. */
  private checkColumns(measure: ColumnProfile | null, by: ColumnProfile | null): void {
    const left = this.columns.find(
      mention => !this.usedColumns.has(mention.col) && !this.isSmall(mention) && !this.isLabel(mention),
    )
    if (!left) return
    const { kind, name } = left.col
    if (kind === 'measure') throw new Refusal(`Ask for one number at a time: ${measure?.name} or ${name}.`)
    if (by) throw new Refusal(`I can list by one column at a time: ${by.name} or ${name}.`)
    refuse(name)
  }

  read(): QuestionSpec {
    const { columns, free, table } = this
    const top = this.readTop()
    const scale = this.readScale()
    const [isHigh, isLow] = [this.has(HIGH), this.has(LOW)]
    const isRanked = isHigh || isLow
    const filters = this.readFilters()
    if (scale) this.dateOfVerb()
    const records = this.recordWords()
    const unread = this.leftWords(new Set([...records, ...phrase(spaced(table.title)).split(' ').flatMap(variants)]))
    if (isHigh && isLow) throw new Refusal('Ask for the highest or for the lowest, not for both at once.')

    const numbers = columns.filter(({ col }) => col.kind === 'measure')
    const main = numbers.find(mention => !this.isSmall(mention)) ?? numbers[0]
    let measure: ColumnProfile | null = main?.col ?? null
    const { counted, by: named } = this.readColumns(measure, scale, isRanked)
    const isWithRank = free.some((word, i) => free[i + 1] === 'with' && this.titleWords().includes(word))
    const asksForRows = measure !== null && isRanked && (top !== null || isWithRank || this.has(['which']))
    const grouping = this.listedBy(named, asksForRows)
    const by = grouping?.col ?? null
    if (scale && by?.kind !== 'date') {
      const word = SCALES.find(([name]) => name === scale)![1].find(key => this.has([key]))!
      if (by) throw new Refusal(`I can list by one column at a time: ${by.name} or ${word}.`)
      refuse(word)
    }
    for (const column of [by, counted]) if (column) this.usedColumns.add(column)
    const yes = this.readYes(by, unread)
    filters.push(...yes)

    this.checkValues(grouping, unread)

    let explicit = counted ? 'count' : this.readAggregate(main, isRanked)
    // Units per order are an average.
    const isPerRecord = free.some((word, i) => /^(per|each|every)$/.test(word) && records.has(free[i + 1] ?? ''))
    if (measure && isPerRecord && (!explicit || explicit === 'sum')) explicit = 'average'
    // The highest price of each product is one price.
    const before = main ? (free[main.from - 1] ?? '') : ''
    const isExtreme =
      grouping && 'to' in grouping && this.isLed(grouping) && top === null && !this.has(['which', 'what'])
    if (
      isExtreme &&
      measure &&
      (!measure.adds || PAY.test(measure.name)) &&
      !explicit &&
      (isHigh || isLow) &&
      [...HIGH, ...LOW].some(word => word === before)
    ) {
      explicit = isLow ? 'min' : 'max'
    }
    if (!measure && !counted) {
      const each = columns.find(({ col }) => col !== by && namesEach(col, table))
      if (each) this.usedColumns.add(each.col)
      // "What is the capital of France" asks for no number.
      const names = ['what', 'who', 'which', 'list'].find(word => this.has([word]))
      if (names && !explicit && !isRanked && (each || yes.length > 0)) refuse(names)
      const namesRecords = each !== undefined || yes.length > 0 || free.some(word => records.has(word))
      if (!explicit && by && this.has(BY_COUNT)) {
        const after = free[free.findIndex(word => /^(most|fewest|least)$/.test(word)) + 1] ?? ''
        if (unread.includes(after)) refuse(after)
        explicit = 'count'
      } else if (namesRecords && !isRanked && !this.has(['how much']) && (!explicit || explicit === 'sum')) {
        // "Malaria cases" are no records of a list called Malaria.
        const next = free.find((word, i) => unread.includes(word) && records.has(free[i - 1] ?? ''))
        if (next !== undefined) refuse(next)
        explicit = 'count'
      }
      // What was sold or earned is no number of records.
      if (explicit === 'count' && !namesRecords && free.some(word => TRADING.has(word))) explicit = null
      // What stands in each row once isn't the most popular.
      if (explicit === 'count' && isRanked && by && namesEach(by, table)) explicit = null
      if (explicit !== 'count') measure = this.onlyMeasure(unread)
    }
    // "How many male members" isn't answered by the number of all.
    const narrowing = counted || !measure ? unread.find(word => !HARMLESS.has(word)) : undefined
    if (narrowing !== undefined) refuse(narrowing)
    if (measure) this.usedColumns.add(measure)
    // The value of the stock is no number of pieces.
    if (measure && free.includes('value') && !isMoney(measure) && table.measures.some(isMoney)) refuse('value')
    for (const mention of columns) if (this.namesRows(mention)) this.usedColumns.add(mention.col)
    this.checkColumns(measure, by)
    const leadsNowhere = free.some((word, i) => /^(by|per)$/.test(word) && unread.includes(free[i + 1] ?? ''))
    const asksWho = this.has(['which', 'who', 'where', 'when'])
    const isByNumber = !by && main !== undefined && /^(by|per|each|every)$/.test(this.before(main.from))
    // "What do I spend the most on" asks for no amount.
    const traded = free.findIndex(word => TRADING.has(word))
    const asksWhat = !by && traded >= 0 && free.indexOf('most', traded) > traded
    if (leadsNowhere || isByNumber || asksWhat || (!by && (top !== null || (asksWho && isRanked)))) this.whichColumn()
    // The first months are no highest ones.
    const isInOrder = by?.kind === 'date' || by?.values?.some(value => typeof value === 'number')
    if (isInOrder && free.includes('first')) refuse('first')

    let agg: Aggregate = explicit ?? (measure ? usualAggregate(measure) : 'count')
    if (!by && isRanked && !explicit && measure) agg = this.has(TOTAL) ? 'sum' : isLow ? 'min' : 'max'
    // "The employee with the highest age" asks which one it is.
    const isWith =
      top === null &&
      (grouping && 'to' in grouping ? free[grouping.to] === 'with' && !this.isLed(grouping) : isWithRank)
    // So does the best customer; the best customers are several.
    const isSingle =
      grouping &&
      'to' in grouping &&
      top === null &&
      !/[^s]s$/.test(this.words[grouping.to - 1]!) &&
      [...HIGH, ...LOW].some(word => word === free[grouping.from - 1])
    // "The best month" is one, "the highest sales by month" are many.
    const period = free.findIndex(word => /^(year|quarter|month|day)$/.test(word))
    const isPeriod = by?.kind === 'date' && top === null && period >= 0 && !LEADS.has(this.before(period))
    const isOne = this.has(['which', 'what']) || isWith === true || isSingle === true || isPeriod
    const which = by !== null && isRanked && isOne
    const saysDay = columns.some(mention => mention.col.kind === 'date' && this.saysDay(mention))
    return {
      measure: counted?.name ?? measure?.name ?? null,
      agg,
      ...(counted && { distinct: true }),
      by: by?.name ?? null,
      scale: by?.kind === 'date' ? (scale ?? (saysDay ? 'days' : 'auto')) : null,
      filters,
      top: top ?? (which ? 1 : null),
      order: by && (isRanked || top !== null) ? (isLow ? 'asc' : 'desc') : null,
      which,
      ...(unread.length > 0 && { unread }),
    }
  }

  /** Whether a date is named by a word for days. */
  private saysDay({ from, to }: Mention): boolean {
    return this.words.slice(from, to).some(word => /^(date|dates|day|days)$/.test(word))
  }
  /** The number column of a question that names none. */
  private onlyMeasure(unread: readonly string[]): ColumnProfile | null {
    const { cols } = this.table
    const all = this.table.measures
    const measures = all.length > 1 ? all.filter(column => !isRunning(column, cols)) : all
    if (measures.length === 1 && unread.length === 0) return measures[0]!
    if (measures.length === 0 && unread.length === 0) return null
    const sales = measures.filter(({ adds, name }) => adds && SALES.test(spaced(name)))
    const isSold = this.has(['how much']) && this.has(['sell', 'sold'])
    if (isSold && sales.length === 1 && unread.length === 0) return sales[0]!
    const isTraded = this.free.some(word => TRADING.has(word))
    const money = measures.filter(column => column.adds && isMoney(column))
    if (isTraded && this.has(['how much']) && money.length === 1 && unread.length === 0) return money[0]!
    const pieces = measures.filter(({ name }) => PIECES.test(spaced(name)))
    if (isTraded && this.has(['how many']) && pieces.length === 1 && unread.length === 0) return pieces[0]!
    const names = measures.slice(0, 2).map(({ name }) => `"${name}"`)
    const example = names.length > 0 ? ` Name one, like ${names.join(' or ')}.` : ''
    throw new Refusal(`Which number should I use?${example}`, 'measure')
  }
}

const LISTED = /\b((?:jan|feb|mar|apr|may|jun|jul|aug|sep|oct|nov|dec)[a-z]*|(?:19|20)\d\d),/gi

/** Reads a question about a list, or says why it can't be answered. */
export function parseQuestion(question: string, table: TableProfile): QuestionSpec | Unanswered {
  // Between months and years a comma means "and".
  const plain = question.replace(/\b(what|who|where)s\b/gi, '$1').replace(/\b(in|descending) order\b(?! *#?\d)/gi, '$1')
  const text = phrase(plain.replace(LISTED, '$1 and '))
  if (!text) return { error: 'Type a question about your data.' }
  try {
    return new Reader(question, text.split(' '), table).read()
  } catch (failure) {
    if (!(failure instanceof Refusal)) throw failure
    return { error: failure.message, ...(failure.need && { need: failure.need }) }
  }
}
