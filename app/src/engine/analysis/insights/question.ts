// Questions in plain words. A question is read word by word against the columns of the list and their values. Every
// word must find its part in the answer, be one that says nothing, or be told as passed over; what would change the
// answer and isn't understood makes the question one without an answer.
import {
  type ColumnProfile,
  isMoney,
  isRunning,
  isYesNo,
  type Scale,
  spaced,
  type TableProfile,
  usualAggregate,
} from './profile.ts'
import { type ColumnMention, namesEach, QuestionParts, Refusal, refuse } from './question-parts.ts'
import type { QuestionSpec, Unanswered } from './question-spec.ts'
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
    // "What is the highest price by region" asks for a list.
    const isList = grouping && 'to' in grouping && /^(by|per|each|every|across)$/.test(this.before(grouping.from))
    const asksForOne = this.has(['which']) || (this.has(['what']) && !isList)
    // The highest price of each product is one price.
    const before = main ? (free[main.from - 1] ?? '') : ''
    const isExtreme = grouping && 'to' in grouping && this.isLed(grouping) && top === null && !asksForOne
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
    const isOne = asksForOne || isWith === true || isSingle === true || isPeriod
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
