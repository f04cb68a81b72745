// What the columns of a list hold: numbers to add up or to average, dates, numbers that only name something, and
// texts by which records can be grouped.
import { foldCase, isBlank, isYear, serialToDate } from '../../core/index.ts'
import { spaced } from '../../core/texts.ts'
import type { FieldUse, PivotSource } from '../../data/pivot/index.ts'
import { numbersMeant } from '../../edit/lists/numbers-meant.ts'
import { isDateFormat, showsDays } from '../../format/index.ts'
import type { CellValue } from '../../types.ts'
import type { Aggregate } from './shown.ts'

export type ColumnKind = 'measure' | 'date' | 'id' | 'category' | 'text' | 'skip'

export interface ColumnProfile {
  /** Place in the source. */
  i: number
  name: string
  fmt: string
  /** How many values aren't blank, and how many of them differ. */
  filled: number
  distinct: number
  kind: ColumnKind
  /** Measures: whether a total of them means something. Prices, ages and rates are averaged. */
  adds: boolean
  /** Measures: whole numbers of a scale, such as answers from 1 to 5. Each can be counted as well. */
  isScale?: boolean
  /** A category made of years. */
  yearNumbers?: boolean
  /** Categories and texts: their different values as they are first met. */
  values?: readonly CellValue[]
}

export interface TableProfile {
  /** What the list as a whole is called: mostly after its records. */
  title: string
  /** Number of records. */
  n: number
  cols: ColumnProfile[]
  /** Those that show money first. */
  measures: ColumnProfile[]
  ids: ColumnProfile[]
  cats: ColumnProfile[]
  dates: ColumnProfile[]
}

export type Scale = 'years' | 'quarters' | 'months' | 'days'

const YEAR = /year|\b(yr|season)\b/i
const PERIOD = /\b(month|week|quarter)\b/i
const TOTAL = /\b(total|sum)\b/i
const RATE =
  /%|\b(price|unit|each|per|rate|age|average|avg|mean|median|percent|percentage|pct|ratio|margin|score|rating|satisfaction|pace|gpa|bmi|index|yield|temp|temperature|humidity|pressure|speed|windspeed|height|depth|density|thickness|elevation|altitude|economy|latitude|longitude|lat|lon|lng|incidence|efficiency|precio|prix|preis|einzelpreis|unitario|unitaire)\b/i

const YES = new Set(['yes', 'y', 'true'])
const NO = new Set(['no', 'n', 'false'])
const textOf = (value: CellValue): string => String(value).trim().toLowerCase()

export const isYes = (value: CellValue): boolean => YES.has(textOf(value))
/** Whether a category only says yes or no. */
export const isYesNo = ({ kind, values = [] }: ColumnProfile): boolean =>
  kind === 'category' && values.every(value => isYes(value) || NO.has(textOf(value)))

const showsMoney = (fmt: string): boolean => /[$€£¥]|_\(/.test(fmt)

/** Values that differ by more than letter case and blanks around them. */
const identity = (value: CellValue): CellValue =>
  typeof value === 'string' ? `s${foldCase(value.trim())}` : typeof value === 'boolean' ? `b${value}` : value

/** Whether whole numbers follow each other without a gap, in any order. */
function isRun(numbers: readonly number[], distinct: number): boolean {
  if (numbers.length < 5 || distinct !== numbers.length) return false
  let [least, most] = [Infinity, -Infinity]
  for (const number of numbers) {
    if (number < least) least = number
    if (number > most) most = number
  }
  return most - least === numbers.length - 1
}

/** What records are sorted into, also by numbers such as 100 and 200. */
const GROUPS =
  /\b(region|district|country|county|state|department|dept|division|section|cost cent(er|re)|branch|depot|site|team|class|group|category|type|kind|status|route|line|machine|shift|tariff|occupation|gender|sex)$/i

/** A handful of small numbers that come up again and again. */
const MOST_CODES = 12
const LARGEST_CODE = 20
const LEAST_REPEATED = 5
const LEAST_STEPS = 4
/** What surveys write for "no answer" and the like. */
const NO_ANSWER = /^-?(7+|8+|9+|9+[78])$/

/**
 * What a few whole numbers stand for that repeat all the time: steps of a scale follow each other, as 1
 * to 5; codes of groups have gaps or are two or three, such as 1 and 2 with 9 for no answer; 2026 and
 * 2027 are years. Null for amounts.
 */
function codedAs(name: string, numbers: readonly number[], distinct: number): 'scale' | 'groups' | 'years' | null {
  if (distinct < 2 || distinct > MOST_CODES || numbers.length < LEAST_REPEATED * distinct) return null
  const different = [...new Set(numbers)]
  const [least, most] = [Math.min(...different), Math.max(...different)]
  const isRun = most - least === distinct - 1
  if (isRun && isYear(least) && isYear(most)) return 'years'
  if (GROUPS.test(name)) return 'groups'
  if (!different.every(n => (n >= 0 && n <= LARGEST_CODE) || NO_ANSWER.test(String(n)))) return null
  // From 0 on people count.
  return isRun && distinct >= (least === 0 ? LEAST_STEPS - 1 : LEAST_STEPS) ? 'scale' : 'groups'
}

function kindOfNumbers(
  name: string,
  fmt: string,
  numbers: readonly number[],
  distinct: number,
): ColumnKind | 'years' | 'scale' {
  if (showsDays(fmt)) return 'date'
  const words = spaced(name)
  const areWhole = numbers.every(Number.isInteger)
  const within = (from: number, to: number): boolean => areWhole && numbers.every(n => n >= from && n <= to)
  if (YEAR.test(words) && numbers.every(isYear)) return 'years'
  if (PERIOD.test(words) && within(1, 53)) return 'category'
  if (!areWhole || showsMoney(fmt) || isDateFormat(fmt)) return 'measure'
  const meant = numbersMeant(name, distinct >= 0.9 * numbers.length)
  if (meant) return meant === 'names' ? 'id' : 'measure'
  const coded = codedAs(words, numbers, distinct)
  if (coded) return coded === 'groups' ? 'category' : coded
  return isRun(numbers, distinct) ? 'id' : 'measure'
}

function profileColumn(source: PivotSource, i: number): ColumnProfile {
  const name = source.fields[i]!.trim()
  const fmt = source.fmts[i] ?? 'General'
  const numbers: number[] = []
  const different = new Map<CellValue, CellValue>()
  let filled = 0
  for (const value of source.values(i)) {
    if (isBlank(value)) continue
    filled++
    if (typeof value === 'number') numbers.push(value)
    const own = identity(value)
    if (!different.has(own)) different.set(own, value)
  }
  const distinct = different.size
  const column: ColumnProfile = { i, name, fmt, filled, distinct, kind: 'skip', adds: false }
  if (filled === 0) return column
  if (numbers.length >= 2 && numbers.length >= 0.8 * filled) {
    const kind = kindOfNumbers(name, fmt, numbers, distinct)
    column.kind = kind === 'years' ? 'category' : kind === 'scale' ? 'measure' : kind
    if (kind === 'years') column.yearNumbers = true
    if (kind === 'scale') column.isScale = true
    const words = spaced(name)
    // A discount of 0.2 is a rate, whatever its format. Hours are parts of a day.
    const areParts =
      !showsMoney(fmt) && !isDateFormat(fmt) && numbers.every(n => Math.abs(n) <= 1) && !numbers.every(Number.isInteger)
    const isRate = /^\+|%/.test(fmt) || (!TOTAL.test(words) && (areParts || RATE.test(words)))
    column.adds = kind === 'measure' && !isRate
  } else if (filled - numbers.length >= 0.6 * filled) {
    const most = Math.max(2, Math.min(60, Math.ceil(0.7 * source.size)))
    column.kind = distinct < 2 ? 'skip' : distinct <= most ? 'category' : 'text'
  }
  if (column.kind === 'category' || column.kind === 'text') column.values = [...different.values()]
  return column
}

/** Whether a column holds rates: shares of something else, whose total means nothing. */
export const isRate = ({ name, fmt, adds }: ColumnProfile): boolean =>
  !adds && (/%/.test(fmt) || /%|\b(rate|percent|percentage|pct|ratio)\b/i.test(spaced(name)))

const RUNNING = /\b(running|cumulative)\b|\bbalance$/i

/** Whether each row has what all rows up to it come to, as the balance of an account. */
export const isRunning = ({ kind, name }: ColumnProfile, cols: readonly ColumnProfile[]): boolean =>
  kind === 'measure' && RUNNING.test(spaced(name)) && cols.some(column => column.kind === 'date')

/** Tells what each column of a list holds. */
export function profile(source: PivotSource, title = ''): TableProfile {
  const cols = source.fields.map((_, i) => profileColumn(source, i))
  for (const column of cols) if (isRunning(column, cols)) column.adds = false
  const of = (kind: ColumnKind): ColumnProfile[] => cols.filter(column => column.kind === kind)
  const measures = of('measure')
  return {
    title,
    n: source.size,
    cols,
    measures: [...measures.filter(({ fmt }) => showsMoney(fmt)), ...measures.filter(({ fmt }) => !showsMoney(fmt))],
    ids: of('id'),
    cats: of('category'),
    dates: of('date'),
  }
}

/** Letters of a header that a sentence can hold. */
const MOST_LETTERS = 100

/** Whether a column has a header of its own that people can read: "Column4" and whole paragraphs say nothing. */
export const isNamed = ({ name }: ColumnProfile): boolean => !/^Column\d+$/.test(name) && name.length <= MOST_LETTERS

const MONEY = /\b(total|cost|costs|amount|sales|revenue|price|profit|income|spend)\b/i

export const isMoney = ({ fmt, name }: ColumnProfile): boolean => showsMoney(fmt) || MONEY.test(spaced(name))

/** The number columns whose records can be put together: kilograms and hours have no sum. */
export function comparable({ cols, measures }: TableProfile): ColumnProfile[] {
  const hasUnits = cols.some(({ name, distinct }) => /^units?$/i.test(name) && distinct > 1)
  return hasUnits ? measures.filter(isMoney) : measures
}

/** What a pivot table can do with a column. */
export const useOf = ({ kind, adds, isScale }: ColumnProfile): FieldUse =>
  kind === 'measure' ? (adds ? 'sum' : isScale ? 'answers' : 'average') : kind === 'category' ? 'groups' : null

/** How a column is summed up unless a question says how. */
export const usualAggregate = ({ adds }: ColumnProfile): Aggregate => (adds ? 'sum' : 'average')

/** The widest periods that tell the dates of a column apart; null when they are all the same day. */
export function timeScale(source: PivotSource, { i }: ColumnProfile): Scale | null {
  let [first, last] = [Infinity, -Infinity]
  for (const value of source.values(i)) {
    if (typeof value !== 'number') continue
    if (value < first) first = value
    if (value > last) last = value
  }
  if (first > last) return null
  const [from, to] = [serialToDate(first), serialToDate(last)]
  if (from.y !== to.y) return 'years'
  if (from.m !== to.m) return 'months'
  return Math.floor(first) === Math.floor(last) ? null : 'days'
}
