// Questions in plain words. A question is read word by word against the columns of the list and their values. Every
// word must find its part in the answer, be one that says nothing, or be told as passed over; what would change the
// answer and isn't understood makes the question one without an answer.
import { spaced } from '../../core/texts.ts'
import {
  type ColumnProfile,
  isMoney,
  isRunning,
  isYesNo,
  type Scale,
  type TableProfile,
  usualAggregate,
} from './profile.ts'
import { type ColumnMention, namesEach, QuestionParts, Refusal, refuse } from './question-parts.ts'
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
  LOW,
  PAY,
  PERIOD_LEADS,
  PIECES,
  RECORDS,
  SALES,
  SCALES,
  SMALL,
  TOTAL,
  TRADING,
} from './vocabulary.ts'
import { isId, isRepeatedId, type Mention, phrase, variants } from './words.ts'

/** What a question lists by, named in it or not. */
type Grouping = ColumnMention | { col: ColumnProfile }

/** What single words of a question say, before it is clear which columns it is about. */
interface Heard {
  readonly top: number | null
  readonly scale: Scale | 'auto' | null
  readonly isLow: boolean
  /** The highest or lowest are asked for. */
  readonly isRanked: boolean
  readonly filters: readonly QuestionFilter[]
  /** Words for the records of the list. */
  readonly records: ReadonlySet<string>
  /** Words that are passed over. */
  readonly unread: string[]
}

/** What the answer lists. */
interface Listing {
  /** The column that groups the records. */
  readonly by: ColumnProfile | null
  /** Where the question names it. */
  readonly mention: ColumnMention | null
  /** The column whose different values are counted. */
  readonly counted: ColumnProfile | null
}

/** One reading of one question. */
class Reader extends QuestionParts {
  private whichColumn(): never {
    const { cats, cols } = this.table
    const column = cats[0] ?? cols.find(({ kind }) => kind === 'text')
    const example = column ? ` Name one, like "${column.name}".` : ''
    throw new Refusal(`Which column should I list?${example}`)
  }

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
  private checkValues(grouping: ColumnMention | null, unread: readonly string[]): void {
    if (!grouping || this.isLed(grouping)) return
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

  // ---- the steps of a reading ----

  /** Reads the words that mean the same in any list, and refuses those that would change the answer. */
  private hear(): Heard {
    const top = this.readTop()
    const scale = this.readScale()
    const [isHigh, isLow] = [this.has(HIGH), this.has(LOW)]
    const filters = this.readFilters()
    if (scale) this.dateOfVerb()
    const records = this.recordWords()
    const title = phrase(spaced(this.table.title)).split(' ').flatMap(variants)
    const unread = this.leftWords(new Set([...records, ...title]))
    if (isHigh && isLow) throw new Refusal('Ask for the highest or for the lowest, not for both at once.')
    return { top, scale, isLow, isRanked: isHigh || isLow, filters, records, unread }
  }

  /** Whether the rows are called what the list is called, as in "film with the highest score". */
  private asksForRowWith(): boolean {
    const titles = this.titleWords()
    return this.free.some((word, i) => this.free[i + 1] === 'with' && titles.includes(word))
  }

  /** Finds what the answer lists, when a number is asked for or none. */
  private listing(measure: ColumnProfile | null, { top, scale, isRanked }: Heard): Listing {
    const { counted, by: named } = this.readColumns(measure, scale, isRanked)
    const asksForRows = measure !== null && isRanked && (top !== null || this.asksForRowWith() || this.has(['which']))
    const grouping = this.listedBy(named, asksForRows)
    const by = grouping?.col ?? null
    if (scale && by?.kind !== 'date') {
      const word = SCALES.find(([name]) => name === scale)![1].find(key => this.has([key]))!
      if (by) throw new Refusal(`I can list by one column at a time: ${by.name} or ${word}.`)
      refuse(word)
    }
    for (const column of [by, counted]) if (column) this.usedColumns.add(column)
    return { by, mention: grouping && 'to' in grouping ? grouping : null, counted }
  }

  /** Whether one thing is asked for. "What is the highest price by region" asks for a list. */
  private asksForOne({ mention }: Listing): boolean {
    const isList = mention !== null && /^(by|per|each|every|across)$/.test(this.before(mention.from))
    return this.has(['which']) || (this.has(['what']) && !isList)
  }

  private isRankAt(i: number): boolean {
    return [...HIGH, ...LOW].some(word => word === this.free[i])
  }

  /** How the question says to sum up its number; null when it leaves that open. */
  private saidOf(main: ColumnMention | undefined, listing: Listing, heard: Heard): Aggregate | null {
    const { top, isLow, isRanked, records } = heard
    const said = this.readAggregate(main, isRanked)
    if (!main) return said
    // Units per order are an average.
    const isPerRecord = this.free.some(
      (word, i) => /^(per|each|every)$/.test(word) && records.has(this.free[i + 1] ?? ''),
    )
    if (isPerRecord && (!said || said === 'sum')) return 'average'
    // The highest price of each product is one price.
    const { col, from } = main
    const isOneEach = (!col.adds || PAY.test(col.name)) && this.isRankAt(from - 1)
    const { mention } = listing
    const isExtreme = isOneEach && mention && this.isLed(mention) && top === null && !this.asksForOne(listing)
    return isExtreme && !said ? (isLow ? 'min' : 'max') : said
  }

  /** The same for a question that names no number: mostly it asks how many records there are. */
  private saidOfRecords(
    given: Aggregate | null,
    by: ColumnProfile | null,
    hasYes: boolean,
    heard: Heard,
  ): Aggregate | null {
    const { columns, free, table } = this
    const { isRanked, records, unread } = heard
    let said = given
    const each = columns.find(({ col }) => col !== by && namesEach(col, table))
    if (each) this.usedColumns.add(each.col)
    // "What is the capital of France" asks for no number.
    const names = ['what', 'who', 'which', 'list'].find(word => this.has([word]))
    if (names && !said && !isRanked && (each || hasYes)) refuse(names)
    const namesRecords = each !== undefined || hasYes || free.some(word => records.has(word))
    if (!said && by && this.has(BY_COUNT)) {
      const after = free[free.findIndex(word => /^(most|fewest|least)$/.test(word)) + 1] ?? ''
      if (unread.includes(after)) refuse(after)
      said = 'count'
    } else if (namesRecords && !isRanked && !this.has(['how much']) && (!said || said === 'sum')) {
      // "Malaria cases" are no records of a list called Malaria.
      const next = free.find((word, i) => unread.includes(word) && records.has(free[i - 1] ?? ''))
      if (next !== undefined) refuse(next)
      said = 'count'
    }
    // What was sold or earned is no number of records.
    if (said === 'count' && !namesRecords && free.some(word => TRADING.has(word))) return null
    // What stands in each row once isn't the most popular.
    return said === 'count' && isRanked && by && namesEach(by, table) ? null : said
  }

  /** Refuses what has found no part in the answer and would change it. */
  private checkRest(measure: ColumnProfile | null, main: Mention | undefined, listing: Listing, heard: Heard): void {
    const { columns, free, table } = this
    const { by, counted } = listing
    const { top, isRanked, unread } = heard
    // "How many male members" isn't answered by the number of all.
    const narrowing = counted || !measure ? unread.find(word => !HARMLESS.has(word)) : undefined
    if (narrowing !== undefined) refuse(narrowing)
    if (measure) this.usedColumns.add(measure)
    // The value of the stock is no number of pieces.
    if (measure && free.includes('value') && !isMoney(measure) && table.measures.some(isMoney)) refuse('value')
    for (const mention of columns) if (this.namesRows(mention)) this.usedColumns.add(mention.col)
    this.checkColumns(measure, by)
    const leadsNowhere = free.some((word, i) => /^(by|per)$/.test(word) && unread.includes(free[i + 1] ?? ''))
    if (leadsNowhere || (!by && this.needsList(main, top, isRanked))) this.whichColumn()
    // The first months are no highest ones.
    const isInOrder = by?.kind === 'date' || by?.values?.some(value => typeof value === 'number')
    if (isInOrder && free.includes('first')) refuse('first')
  }

  /** Whether a question can only be answered by a list. */
  private needsList(main: Mention | undefined, top: number | null, isRanked: boolean): boolean {
    const { free } = this
    const isByNumber = main !== undefined && /^(by|per|each|every)$/.test(this.before(main.from))
    // "What do I spend the most on" asks for no amount.
    const traded = free.findIndex(word => TRADING.has(word))
    const asksWhat = traded >= 0 && free.indexOf('most', traded) > traded
    return isByNumber || asksWhat || top !== null || (isRanked && this.has(['which', 'who', 'where', 'when']))
  }

  /** Whether only the first of a ranked list is asked for. */
  private asksForFirst(listing: Listing, top: number | null): boolean {
    const { by, mention } = listing
    if (this.asksForOne(listing)) return true
    if (top !== null) return false
    // "The employee with the highest age" asks which one it is.
    if (mention ? this.free[mention.to] === 'with' && !this.isLed(mention) : this.asksForRowWith()) return true
    // So does the best customer; the best customers are several.
    if (mention && this.isRankAt(mention.from - 1) && !/[^s]s$/.test(this.words[mention.to - 1]!)) return true
    // "The best month" is one, "the highest sales by month" are many.
    const period = this.free.findIndex(word => /^(year|quarter|month|day)$/.test(word))
    return by?.kind === 'date' && period >= 0 && !LEADS.has(this.before(period))
  }

  /** How a number is summed up when the question doesn't say it. */
  private usualFor(measure: ColumnProfile | null, { by }: Listing, { isRanked, isLow }: Heard): Aggregate {
    if (!measure) return 'count'
    if (by || !isRanked) return usualAggregate(measure)
    return this.has(TOTAL) ? 'sum' : isLow ? 'min' : 'max'
  }

  read(): QuestionSpec {
    const heard = this.hear()
    const { top, scale, isLow, isRanked, unread } = heard
    const numbers = this.columns.filter(({ col }) => col.kind === 'measure')
    const main = numbers.find(mention => !this.isSmall(mention)) ?? numbers[0]
    const listing = this.listing(main?.col ?? null, heard)
    const { by, mention, counted } = listing
    const yes = this.readYes(by, unread)
    this.checkValues(mention, unread)

    let measure: ColumnProfile | null = main?.col ?? null
    let said = counted ? 'count' : this.saidOf(main, listing, heard)
    if (!measure && !counted) {
      said = this.saidOfRecords(said, by, yes.length > 0, heard)
      if (said !== 'count') measure = this.onlyMeasure(unread)
    }
    this.checkRest(measure, main, listing, heard)

    const which = by !== null && isRanked && this.asksForFirst(listing, top)
    const saysDay = this.columns.some(own => own.col.kind === 'date' && this.saysDay(own))
    return {
      measure: counted?.name ?? measure?.name ?? null,
      agg: said ?? this.usualFor(measure, listing, heard),
      ...(counted && { distinct: true }),
      by: by?.name ?? null,
      scale: by?.kind === 'date' ? (scale ?? (saysDay ? 'days' : 'auto')) : null,
      filters: [...heard.filters, ...yes],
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
