// Answers to questions about a list: one value, or groups with the pivot table that shows the same.
import { foldCase, MONTH_NAMES, serialToDate } from '../../core/index.ts'
import { counted, spaced } from '../../core/texts.ts'
import type { PivotSource } from '../../data/pivot/index.ts'
import type { CellValue } from '../../types.ts'
import {
  aggregate,
  type Group,
  type Grouping,
  groupBy,
  groupingOf,
  largestFirst,
  subject,
  yearOfKey,
} from './groups.ts'
import type { InsertSpec } from './insight.ts'
import { pivotSpec, type SpecFilter } from './pivot-spec.ts'
import { type ColumnProfile, isMoney, isRate, type Scale, type TableProfile, timeScale } from './profile.ts'
import type { QuestionFilter, QuestionSpec } from './question-spec.ts'
import { AGG_WORD, type Aggregate, andOthers, averageOf, formatShown, pluralOf, totalOf } from './shown.ts'

interface About {
  title: string
  /** Words of the question that were passed over. */
  unread?: string[]
  /** What else must be known. */
  note?: string
  insert?: InsertSpec
}

export interface ValueAnswer extends About {
  kind: 'value'
  text: string
  value?: number
}

export interface GroupsAnswer extends About {
  kind: 'groups'
  /** The sentence that answers "which". */
  text?: string
  labels: string[]
  values: number[]
  /** The labels with their years, where the short ones would stand twice. */
  longLabels?: string[]
  /** How many of the first groups share the first place. */
  firsts?: number
  fmt?: string
  chartType?: 'line' | 'bar'
}

export type AnalyzeAnswer = ValueAnswer | GroupsAnswer | { error: string }

const UNIT: { readonly [scale in Scale]: string } = { years: 'year', quarters: 'quarter', months: 'month', days: 'day' }

const isFilled = (value: CellValue): boolean => value !== null && String(value).trim() !== ''

/** The filters of one column: what they test, and how a title says them. */
interface ColumnFilter extends SpecFilter {
  shown: string
}

function periodTest(filters: readonly QuestionFilter[]): (value: CellValue) => boolean {
  const both = filters.filter(({ year, month }) => year !== undefined && month !== undefined)
  const years = new Set(filters.flatMap(({ year, month }) => (month === undefined ? (year ?? []) : [])))
  const months = new Set(filters.flatMap(({ year, month }) => (year === undefined ? (month ?? []) : [])))
  return value => {
    if (typeof value !== 'number') return false
    const { y, m } = serialToDate(value)
    if (both.length > 0 && !both.some(({ year, month }) => year === y && month === m)) return false
    return (years.size === 0 || years.has(y)) && (months.size === 0 || months.has(m))
  }
}

/** Of several dates a title names the one whose periods are meant. */
const hasToBeNamed = (col: ColumnProfile, { dates }: TableProfile): boolean => dates.length > 1 && dates.includes(col)

function columnFilter(col: ColumnProfile, filters: readonly QuestionFilter[], table: TableProfile): ColumnFilter {
  const periods = filters.filter(({ year, month }) => year !== undefined || month !== undefined)
  if (periods.length > 0) {
    const monthOf = ({ month }: QuestionFilter): string => (month === undefined ? '' : MONTH_NAMES[month - 1]!)
    const named = periods.map(filter => `${monthOf(filter)} ${filter.year ?? ''}`.trim()).join(', ')
    const shown = hasToBeNamed(col, table) ? `${col.name}: ${named}` : named
    const areYears = periods.every(({ month }) => month === undefined)
    const areMonths = periods.every(({ year }) => year === undefined)
    const group = areYears ? 'years' : areMonths ? 'months' : null
    return { col, test: periodTest(periods), shown, ...(group && { group }) }
  }
  const texts = new Set(filters.map(({ value = '' }) => foldCase(value.trim())))
  const known = new Map<CellValue, boolean>()
  const test = (value: CellValue): boolean => {
    let passes = known.get(value)
    if (passes === undefined) {
      passes = isFilled(value) && texts.has(foldCase(String(value).trim()))
      known.set(value, passes)
    }
    return passes
  }
  return { col, test, shown: `${col.name}: ${filters.map(({ value = '' }) => value).join(' or ')}` }
}

/** Counts the different values of a column in each group. */
function distinctBy(source: PivotSource, by: Grouping, of: ColumnProfile, passing: Uint8Array): Group[] {
  const { codes, labels } = groupingOf(source, of)
  const seen = new Map<number, Set<number>>()
  for (let at = 0; at < codes.length; at++) {
    const group = by.codes[at]!
    if (!passing[at] || group < 0 || labels[codes[at]!]?.key === null) continue
    const own = seen.get(group) ?? new Set()
    seen.set(group, own.add(codes[at]!))
  }
  return [...seen].map(([group, own]) => ({ ...by.labels[group]!, n: own.size, value: own.size }))
}

/** The names of the figure that a question asks for: as a title begins and inside a sentence. */
function namesOf({ agg, distinct }: QuestionSpec, measure: ColumnProfile | null): { title: string; words: string } {
  const name = measure?.name
  if (!name) return { title: 'Number of rows', words: 'count' }
  if (distinct) return { title: `Number of ${pluralOf(name)}`, words: `number of ${pluralOf(name)}` }
  if (agg === 'count') return { title: `Count of ${name}`, words: 'count' }
  if (agg === 'sum') return { title: totalOf(name, 'Total'), words: totalOf(name) }
  if (agg === 'average') return { title: averageOf(name, 'Average'), words: averageOf(name) }
  return { title: `${AGG_WORD[agg]} ${name}`, words: name }
}

/** Of expenses with a minus sign, the highest one is the least number. */
const OPPOSITE: { readonly [name: string]: Aggregate | undefined } = { max: 'min', min: 'max' }

/** The highest of some losses is the smallest one. */
const GAINS = /\b(profit|margin|gain|loss|net|balance|result|return|growth|change|difference|variance|p&l)\b/i

const areNegative = (source: PivotSource, measure: ColumnProfile, passing: Uint8Array): boolean =>
  aggregate(source, measure, 'min', passing).value < 0 && aggregate(source, measure, 'max', passing).value <= 0

/** Answers a question over the records of a list. */
export function runQuery(source: PivotSource, table: TableProfile, question: QuestionSpec): AnalyzeAnswer {
  const { cols } = table
  const find = (name: string): ColumnProfile | undefined =>
    cols.find(column => column.name.trim().toLowerCase() === name.trim().toLowerCase())
  const missing = [question.measure, question.by].find(name => name !== null && !find(name))
  if (missing !== undefined && missing !== null) return { error: `There is no column named "${missing}".` }
  const measure = question.measure === null ? null : find(question.measure)!
  const by = question.by === null ? null : find(question.by)!
  const isKnown = question.agg in AGG_WORD
  const wanted = !measure ? 'count' : isKnown ? question.agg : 'sum'
  // A total of rates means nothing.
  const asked = wanted === 'sum' && measure && isRate(measure) ? 'average' : wanted
  if (measure && measure.kind !== 'measure' && asked !== 'count') {
    return { error: `${measure.name} doesn't hold numbers to ${asked === 'average' ? 'average' : 'add up'}.` }
  }
  const byColumn = new Map<ColumnProfile, QuestionFilter[]>()
  for (const filter of question.filters) {
    const col = find(filter.field)
    if (col) byColumn.set(col, [...(byColumn.get(col) ?? []), filter])
  }
  const filters = [...byColumn].map(([col, own]) => columnFilter(col, own, table))
  const passing = new Uint8Array(source.size).fill(1)
  for (const { col, test } of filters) {
    for (const [at, value] of source.values(col.i).entries()) if (passing[at] && !test(value)) passing[at] = 0
  }
  const places = filters.map(({ shown }) => shown)
  if (by && !byColumn.has(by) && hasToBeNamed(by, table)) places.unshift(by.name)
  const place = places.length > 0 ? ` (${places.join(', ')})` : ''
  const names = namesOf({ ...question, agg: asked }, measure)
  const mayBeSpent = measure !== null && asked !== 'count' && isMoney(measure) && !GAINS.test(spaced(measure.name))
  const isSpent = mayBeSpent && areNegative(source, measure, passing)
  const agg = isSpent ? (OPPOSITE[asked] ?? asked) : asked
  const fmt = measure && agg !== 'count' ? measure.fmt : 'General'
  const about = question.unread ? { unread: question.unread } : {}
  const query = { source, question, measure, by, agg, isSpent, filters, passing, place, names, fmt, about } as const
  return by ? groupsAnswer({ ...query, by }) : valueAnswer(query)
}

interface Query {
  source: PivotSource
  question: QuestionSpec
  measure: ColumnProfile | null
  by: ColumnProfile | null
  agg: Aggregate
  /** Its amounts have a minus sign, and the highest is the one that is furthest from 0. */
  isSpent: boolean
  filters: readonly ColumnFilter[]
  passing: Uint8Array
  place: string
  names: { title: string; words: string }
  fmt: string
  about: { unread?: string[] }
}

function valueAnswer({
  source,
  question,
  measure,
  agg,
  filters,
  passing,
  place,
  names,
  fmt,
  about,
}: Query): ValueAnswer {
  const title = `${names.title}${place}`
  const everything = { labels: [{ key: 0, label: '' }], codes: new Int32Array(source.size) }
  const isDistinct = question.distinct && measure
  const { n, value } = isDistinct
    ? { n: 1, value: distinctBy(source, everything, measure, passing)[0]?.value ?? 0 }
    : aggregate(source, measure, agg, passing)
  if (n === 0) return { kind: 'value', title, text: 'No rows match.', ...about }
  if (!Number.isFinite(value)) return { kind: 'value', title, text: 'No numbers to work with.', ...about }
  const spec = isDistinct ? null : pivotSpec(source, { m: measure, agg, filters })
  const insert = spec && { as: 'pivot' as const, spec }
  return { kind: 'value', title, text: formatShown(value, fmt), value, ...about, ...(insert && { insert }) }
}

/** The periods of a question that names none: of two years the months, which say more. */
function usualScale(source: PivotSource, date: ColumnProfile): Scale {
  const scale = timeScale(source, date) ?? 'days'
  return scale === 'years' && groupingOf(source, date, scale).labels.length < 3 ? 'months' : scale
}

type GroupsQuery = Query & { by: ColumnProfile }

/** The groups of the records; `blank` is that of the records without a value in the column. */
interface Groups {
  scale: Scale | null
  grouping: Grouping
  groups: readonly Group[]
  blank: Group | undefined
}

function groupsOf({ source, question, measure, by, agg, passing }: GroupsQuery): Groups {
  const scale = by.kind !== 'date' ? null : isScale(question.scale) ? question.scale : usualScale(source, by)
  const grouping = groupingOf(source, by, scale)
  const all =
    question.distinct && measure
      ? distinctBy(source, grouping, measure, passing)
      : groupBy(source, grouping, measure, agg, passing)
  return {
    scale,
    grouping,
    groups: all.filter(({ key }) => key !== null),
    blank: all.find(({ key }) => key === null),
  }
}

const orderOf = ({ order, top, which }: QuestionSpec): QuestionSpec['order'] =>
  order ?? (which || top === 1 ? 'desc' : null)

/** Whether one group is asked for, and not the first of several. */
const isOne = ({ top, which }: QuestionSpec): boolean => which && (top ?? 1) === 1

/** The groups that an answer has, in its order. */
interface Chosen {
  kept: readonly Group[]
  /** How many of them share the first place. */
  firsts: number
  /** Those left out that have as much as the last one. */
  next: readonly Group[]
  /** They follow each other by themselves, as months and years do. */
  isOrdered: boolean
}

function chosenOf({ question, by, isSpent }: GroupsQuery, { scale, groups }: Groups): Chosen {
  const { top } = question
  const order = orderOf(question)
  // Months and years stay in their order, also where they are plain numbers.
  const isNumbered = scale !== null || (by.values?.every(value => typeof value === 'number') ?? false)
  const isOrdered = order === null && isNumbered
  const sorted = isOrdered
    ? [...groups].sort((a, b) => Number(a.key) - Number(b.key))
    : (order === 'asc') !== isSpent
      ? [...groups].sort((a, b) => a.value - b.value)
      : largestFirst(groups)
  const firsts = sorted.filter(({ value }) => value === sorted[0]!.value).length
  // Items that share the first place all count as first.
  const kept = top && top > 0 ? sorted.slice(0, isOne(question) ? firsts : top) : sorted
  const next = top && !isOne(question) ? sorted.slice(top).filter(({ value }) => value === kept.at(-1)!.value) : []
  return { kept, firsts, next, isOrdered }
}

const rankOf = (question: QuestionSpec): string => (orderOf(question) === 'asc' ? 'lowest' : 'highest')

/** What an answer is called: "Region with the highest Sales", "Top 3 Regions by Sales", "Total Sales by Region". */
function headOf({ question, measure, by, agg, names }: GroupsQuery, scale: Scale | null): string {
  const { top, distinct } = question
  const unit = scale ? UNIT[scale].replace(/^./, letter => letter.toUpperCase()) : by.name
  if (isOne(question)) return `${unit} with the ${rankOf(question)} ${names.words}`
  if (!top) return `${names.title} by ${scale ? UNIT[scale] : by.name}`
  const what = agg === 'count' && !distinct ? 'count' : (measure?.name ?? 'count')
  const isNamed = agg === 'average' || agg === 'max' || agg === 'min'
  const end = orderOf(question) === 'asc' ? 'Bottom' : 'Top'
  return `${end} ${top} ${top === 1 ? unit : pluralOf(unit)} by ${isNamed ? names.words : what}`
}

/** The sentence that says which group, or groups, are the first. */
function firstsText({ question, names, fmt }: GroupsQuery, { kept, firsts }: Chosen, nameOf: (group: Group) => string) {
  const winners = kept.slice(0, firsts).map(nameOf)
  const figure = `the ${rankOf(question)} ${names.words}: ${formatShown(kept[0]!.value, fmt)}.`
  return firsts === 1 ? `${winners[0]} has ${figure}` : `${andOthers(winners)} have ${figure}`
}

/** The pivot table that shows the same; null when none does. */
function specOf(query: GroupsQuery, { scale, grouping, groups, blank }: Groups, kept: readonly Group[]) {
  const { source, question, measure, by, agg, filters } = query
  if (question.distinct) return null
  const keys = new Set(kept.map(({ key }) => key))
  const isWhole = keys.size === grouping.labels.length || (keys.size === groups.length && !blank)
  const isKept = (record: number): boolean => keys.has(grouping.labels[grouping.codes[record]!]?.key ?? null)
  return pivotSpec(source, { by, m: measure, agg, scale, filters, keepRow: isWhole ? null : isKept })
}

function groupsAnswer(query: GroupsQuery): GroupsAnswer {
  const { question, by, place, names, fmt, about } = query
  const found = groupsOf(query)
  const { scale, groups, blank } = found
  if (groups.length === 0) {
    const title = `${names.title} by ${scale ? UNIT[scale] : by.name}${place}`
    return { kind: 'groups', title, labels: [], values: [], text: 'No rows match.', ...about }
  }
  const chosen = chosenOf(query, found)
  const { kept, firsts, next, isOrdered } = chosen
  const longOf = ({ key, label }: Group): string =>
    scale === 'months' || scale === 'quarters' ? `${label} ${yearOfKey(Number(key), scale)}` : label
  const isTwice = new Set(groups.map(({ label }) => label)).size < groups.length
  const shownOf = (group: Group): string => (isTwice ? longOf(group) : group.label)
  const spec = specOf(query, found, kept)
  const notes = [
    blank && `${counted(blank.n, 'row has', 'rows have')} no ${by.name}.`,
    next.length > 0 &&
      `${next.length === 1 ? `${shownOf(next[0]!)} has` : `${next.length} others have`} as much as the last one here.`,
    // Pivot tables know no years of months.
    spec && isTwice && scale && `In a PivotTable the ${UNIT[scale]}s of all years stand together.`,
  ].filter(Boolean)
  const chartType = scale || isOrdered ? 'line' : 'bar'
  const { which } = question
  return {
    kind: 'groups',
    title: `${headOf(query, scale)}${place}`,
    ...(which && { text: firstsText(query, chosen, group => (scale ? shownOf(group) : subject(by, group))) }),
    labels: kept.map(({ label }) => label),
    values: kept.map(({ value }) => value),
    ...(isTwice && { longLabels: kept.map(longOf) }),
    ...(which && { firsts }),
    fmt,
    chartType,
    ...about,
    ...(notes.length > 0 && { note: notes.join(' ') }),
    ...(spec && { insert: { as: 'pivot', spec, chart: chartType } }),
  }
}

const isScale = (scale: QuestionSpec['scale']): scale is Scale => scale !== null && scale !== 'auto'
