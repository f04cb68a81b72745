// What stands out in a list: shares, ranks, trends, odd values. Each finding has a fixed score for its kind. Nothing
// is said that isn't so, or that is obvious: equal firsts are no winner, and a month that has just begun no fall.
import type { PivotSource } from '../../data/pivot/index.ts'
import type { CellValue } from '../../types.ts'
import { findOverTime } from './find-over-time.ts'
import { areAsOne, findCorrelations, findOutliers } from './find-values.ts'
import { type Group, groupBy, groupingOf, largestFirst, subject, withoutBlank } from './groups.ts'
import type { CardChart, InsertSpec, Insight } from './insight.ts'
import { type PivotSpec, pivotSpec } from './pivot-spec.ts'
import {
  type ColumnProfile,
  comparable,
  isMoney,
  isNamed,
  profile,
  type TableProfile,
  usualAggregate,
} from './profile.ts'
import { andOthers, averageOf, formatShown, pct, totalOf } from './shown.ts'

const MOST_INSIGHTS = 12
/** Columns of a kind that are looked at. */
const MOST_COLUMNS = 3
/** Number columns among which those are found that say something of their own. */
const MOST_LOOKED_AT = 6
/** A category with more values groups nothing that people would read. */
const MOST_VALUES = 40
/** Steps of a scale by which an average is worth a word. */
const LEAST_APART = 0.5
/** Groups in a small chart. */
const MOST_GROUPS = 8

const sumOf = (groups: readonly Group[]): number => groups.reduce((sum, { value }) => sum + value, 0)
const meanOf = (groups: readonly Group[]): number => sumOf(groups) / groups.length

const chartOf = (
  type: CardChart['type'],
  groups: readonly { label: string; value: number }[],
  fmt: string,
  highlight: readonly number[],
): CardChart => ({
  type,
  labels: groups.map(({ label }) => label),
  values: groups.map(({ value }) => value),
  highlight,
  fmt,
})

const pivotInsert = (
  spec: PivotSpec | null,
  chart: 'pie' | 'bar' | 'line' | 'stacked',
  name: string,
): InsertSpec | null => spec && { as: 'pivot', spec, chart, name }

/** The pivot table of a category, without what has none. */
function specBy(source: PivotSource, by: ColumnProfile, m: ColumnProfile | null): PivotSpec | null {
  const { labels, codes } = groupingOf(source, by)
  const blank = labels.findIndex(({ key }) => key === null)
  const agg = m ? usualAggregate(m) : 'count'
  return pivotSpec(source, { by, m, agg, keepRow: blank < 0 ? null : record => codes[record] !== blank })
}

/** Shares and ranks of the groups of one category. */
function findGroups(source: PivotSource, m: ColumnProfile, c: ColumnProfile): Insight[] {
  const groups = largestFirst(withoutBlank(groupBy(source, groupingOf(source, c), m, usualAggregate(m))))
  const [top, second] = groups
  if (!top || !second) return []
  // An average of one record is that record.
  if (!m.adds && groups.every(({ n }) => n === 1)) return []
  const found: Insight[] = []
  const { fmt } = m
  const shown = (value: number): string => formatShown(value, fmt)
  const figure = m.adds ? totalOf(m.name) : averageOf(m.name)
  const title = `${m.adds ? totalOf(m.name, 'Total') : averageOf(m.name, 'Average')} by ${c.name}`
  const ids = `${m.i}:${c.i}`
  const others = meanOf(groups.slice(1))
  const sum = sumOf(groups)
  const last = groups.at(-1)!
  const first = groups.slice(0, MOST_GROUPS)
  const spec = specBy(source, c, m)
  const isTied = top.value === second.value
  if (m.adds && !isTied && groups.length >= 3 && sum > 0 && top.value >= sum / 2 && last.value >= 0) {
    // The ring shows shares of everything.
    const rest = { label: 'Other', value: sumOf(groups.slice(MOST_GROUPS - 1)) }
    const slices = groups.length > MOST_GROUPS ? [...first.slice(0, -1), rest] : first
    found.push({
      id: `major:${ids}`,
      kind: 'majority',
      score: 0.9,
      title: `${subject(c, top)} makes up ${top.value > sum / 2 ? 'the majority' : 'half'} of ${m.name}`,
      sub: `${pct(top.value / sum)} of the ${figure} (${shown(top.value)} of ${shown(sum)}).`,
      chart: chartOf('pie', slices, fmt, [0]),
      insert: pivotInsert(spec, 'pie', title),
    })
  }
  // Averages of a scale lie close together.
  if (!isTied && (!m.isScale || top.value - others >= LEAST_APART)) {
    const isNoticeable =
      groups.length >= 3 && others > 0 && top.value >= 1.5 * others && top.value >= 1.25 * second.value
    found.push({
      id: `rank:${ids}`,
      kind: 'rank',
      score: isNoticeable ? 0.85 : 0.6,
      title: `${subject(c, top)} has ${isNoticeable ? 'a noticeably higher' : 'the highest'} ${figure}`,
      sub: `${title}: ${top.label} ${shown(top.value)}, next ${second.label} ${shown(second.value)}.`,
      chart: chartOf('bar', first, fmt, [0]),
      insert: pivotInsert(spec, 'bar', title),
    })
  }
  const average = meanOf(groups.slice(0, -1))
  if (groups.length >= 4 && others > 0 && last.value >= 0 && last.value <= 0.4 * average) {
    if (last.value === groups.at(-2)!.value) return found
    const lowest = groups.slice(-MOST_GROUPS)
    found.push({
      id: `low:${ids}`,
      kind: 'low',
      score: 0.55,
      title: `${subject(c, last)} has a noticeably lower ${figure}`,
      sub: `${last.label}: ${shown(last.value)}, while the others average ${shown(average)}.`,
      chart: chartOf('bar', lowest, fmt, [lowest.length - 1]),
      insert: pivotInsert(spec, 'bar', title),
    })
  }
  return found
}

/** How often the values of a category or the steps of a scale come up; nothing when all do alike. */
function findCounts(source: PivotSource, c: ColumnProfile): Insight[] {
  const groups = largestFirst(withoutBlank(groupBy(source, groupingOf(source, c), null, 'count')))
  const [top, second] = groups
  if (!top || !second || top.value === groups.at(-1)!.value) return []
  const share = top.value / source.size
  const isTied = top.value === second.value
  const isDominant = share >= 0.4 && groups.length >= 3 && !isTied
  const firsts = groups.filter(({ value }) => value === top.value)
  const each = isTied ? 'rows each' : 'rows'
  // Steps stand in their order.
  const shown = c.isScale ? groups.toSorted((a, b) => Number(a.key) - Number(b.key)) : groups.slice(0, MOST_GROUPS)
  return [
    {
      id: `count:${c.i}`,
      kind: 'count',
      score: isDominant ? 0.62 : c.isScale ? 0.61 : 0.45,
      title: isDominant ? `${top.label} comes up most often in ${c.name}` : `How often each ${c.name} comes up`,
      sub: `${andOthers(firsts.map(({ label }) => label))}: ${top.value} of ${source.size} ${each} (${pct(share)}).`,
      chart: chartOf(
        'bar',
        shown,
        'General',
        firsts.map(group => shown.indexOf(group)),
      ),
      insert: pivotInsert(specBy(source, c, null), 'bar', `Count of ${c.name}`),
    },
  ]
}

/** One measure by two categories. */
function findBreakdown(source: PivotSource, m: ColumnProfile, categories: readonly ColumnProfile[]): Insight[] {
  const [c1, c2] = [...categories].sort((a, b) => b.distinct - a.distinct || b.i - a.i)
  if (!m.adds || !c1 || !c2 || c1.distinct > 8 || c2.distinct > 5) return []
  const [outer, inner] = [groupingOf(source, c1), groupingOf(source, c2)]
  const rows = largestFirst(withoutBlank(groupBy(source, outer, m, 'sum'))).slice(0, MOST_GROUPS)
  const series = inner.labels.flatMap((label, code) => {
    if (label.key === null) return []
    const sums = groupBy(
      source,
      outer,
      m,
      'sum',
      Uint8Array.from(inner.codes, own => Number(own === code)),
    )
    const byKey = new Map(sums.map(({ key, value }) => [key, value]))
    return sums.length > 0 ? [{ name: label.label, values: rows.map(({ key }) => byKey.get(key) ?? 0) }] : []
  })
  const pairs = series.flatMap(({ name, values }) => values.map((value, k) => ({ name, value, row: rows[k]! })))
  const [most, next] = pairs.sort((a, b) => b.value - a.value)
  if (rows.length < 2 || series.length < 2 || !most || most.value === next?.value) return []
  const title = `${m.name} by ${c1.name} and ${c2.name}`
  return [
    {
      id: `two:${m.i}:${c1.i}:${c2.i}`,
      kind: 'breakdown',
      score: 0.45,
      title,
      sub: `The most is ${most.row.label} with ${most.name}: ${formatShown(most.value, m.fmt)}.`,
      chart: { type: 'stacked', labels: rows.map(({ label }) => label), values: [], series, fmt: m.fmt },
      insert: pivotInsert(pivotSpec(source, { by: c1, cols: c2, m, agg: 'sum' }), 'stacked', title),
    },
  ]
}

/** Remarks group nothing that people would read. */
const isLong = (value: unknown): boolean => typeof value === 'string' && value.length > 80

/** Whether a number only says something of a category, the same in all its records: their sum means nothing. */
function describes(source: PivotSource, m: ColumnProfile, c: ColumnProfile): boolean {
  if (m.distinct < 5 || isMoney(m) || source.size < 20 * c.distinct) return false
  const { codes } = groupingOf(source, c)
  const known = new Map<number, CellValue>()
  let others = 0
  for (const [at, value] of source.values(m.i).entries()) {
    const code = codes[at]!
    if (!known.has(code)) known.set(code, value)
    if (known.get(code) !== value) others++
  }
  return others <= 0.02 * source.size
}

/** What stands out in a list, the most telling first. */
export function findInsights(source: PivotSource, whole: TableProfile = profile(source)): Insight[] {
  const cats = whole.cats.filter(
    column => isNamed(column) && column.filled >= source.size / 2 && !column.values?.some(isLong),
  )
  // Without headers it is no list of records; the first column often goes without one.
  const filled = whole.cols.slice(1).filter(({ kind }) => kind !== 'skip')
  if (filled.filter(isNamed).length < filled.length / 2) return []
  const named = comparable(whole).filter(m => isNamed(m) && !cats.some(c => describes(source, m, c)))
  // A tax that is a fifth of each amount says nothing new.
  const isNew = (m: ColumnProfile, k: number): boolean => !named.slice(0, k).some(other => areAsOne(source, other, m))
  const table = { ...whole, measures: named.slice(0, MOST_LOOKED_AT).filter(isNew), cats }
  const measures = table.measures.slice(0, MOST_COLUMNS)
  const categories = table.cats.filter(({ distinct }) => distinct <= MOST_VALUES).slice(0, MOST_COLUMNS)
  const scales = named.filter(({ isScale }) => isScale).slice(0, MOST_COLUMNS)
  const [date] = table.dates
  const found = [
    ...measures.flatMap(m => categories.flatMap(c => findGroups(source, m, c))),
    ...(date ? measures.slice(0, 2).flatMap(m => findOverTime(source, m, date)) : []),
    ...findCorrelations(source, table),
    ...measures.flatMap(m => findOutliers(source, table, m)),
    ...[...categories.slice(0, 2), ...scales].flatMap(c => findCounts(source, c)),
    ...(measures[0] ? findBreakdown(source, measures[0], categories) : []),
  ]
  return found.sort((a, b) => b.score - a.score).slice(0, MOST_INSIGHTS)
}
