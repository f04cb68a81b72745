// Number columns that go together, and values far from all others.
import type { PivotSource } from '../../data/pivot/index.ts'
import { saysOnlyTotal } from '../../edit/lists/totals.ts'
import type { CellValue } from '../../types.ts'
import type { Insight } from './insight.ts'
import type { ColumnProfile, TableProfile } from './profile.ts'
import { formatShown } from './shown.ts'
import { type Pair, pearson, quant, spearman } from './statistics.ts'

const MOST_POINTS = 400
const MOST_COLUMNS = 60

/** Whether one column is always the same part or multiple of another one. */
export function areAsOne(source: PivotSource, a: ColumnProfile, b: ColumnProfile): boolean {
  const [xs, ys] = [source.values(a.i), source.values(b.i)]
  let factor: number | null = null
  for (let at = 0; at < xs.length; at++) {
    const [x, y] = [xs[at], ys[at]]
    if (typeof x !== 'number' || typeof y !== 'number') {
      if (typeof x === typeof y) continue
      return false
    }
    if (x === 0 && y === 0) continue
    factor ??= y / x
    if (!(Math.abs(y - x * factor) <= 0.01 + 1e-3 * Math.abs(y))) return false
  }
  return factor !== null
}

/** Whether one of two columns is worked out from the other and a third one: that they go together is no news. */
function isWorkedOut(source: PivotSource, a: ColumnProfile, b: ColumnProfile, table: TableProfile): boolean {
  if (saysOnlyTotal(a.name) || saysOnlyTotal(b.name)) return true
  const [xs, ys] = [source.values(a.i), source.values(b.i)]
  return table.measures.some(({ i }) => {
    if (i === a.i || i === b.i) return false
    const zs = source.values(i)
    const ways = [0, 0, 0, 0, 0]
    let rows = 0
    for (let at = 0; at < xs.length; at++) {
      const [x, y, z] = [xs[at], ys[at], zs[at]]
      if (typeof x !== 'number' || typeof y !== 'number' || typeof z !== 'number') continue
      rows++
      const isNear = (n: number, m: number): boolean => Math.abs(n - m) <= 0.01 + 1e-6 * Math.abs(m)
      const met = [isNear(x * z, y), isNear(y * z, x), isNear(x + z, y), isNear(y + z, x), isNear(x + y, z)]
      for (const [way, isMet] of met.entries()) ways[way]! += Number(isMet)
    }
    return rows > 0 && ways.some(times => times >= 0.9 * rows)
  })
}

/** Whether two columns hold the same thing of different years: big towns stay big. */
const areAlike = (a: ColumnProfile, b: ColumnProfile): boolean =>
  a.name.replace(/\d+/g, '') === b.name.replace(/\d+/g, '')

/** Pairs of number columns of which one mostly grows or falls with the other. */
export function findCorrelations(source: PivotSource, table: TableProfile): Insight[] {
  const columns = table.measures.slice(0, 4).sort((a, b) => a.i - b.i)
  return columns.flatMap((a, k) =>
    columns.slice(k + 1).flatMap((b): Insight[] => {
      const ys = source.values(b.i)
      const pairs = source.values(a.i).flatMap((x, at): Pair[] => {
        const y = ys[at]
        return typeof x === 'number' && typeof y === 'number' ? [[x, y]] : []
      })
      if (pairs.length < 6) return []
      const r = spearman(pairs)
      if (Math.abs(r) < 0.6 || Math.abs(pearson(pairs)) > 0.995 || areAlike(a, b) || isWorkedOut(source, a, b, table))
        return []
      return [
        {
          id: `corr:${a.i}:${b.i}`,
          kind: 'correlation',
          score: 0.75,
          title: r > 0 ? `${a.name} and ${b.name} go up together` : `When ${a.name} goes up, ${b.name} goes down`,
          sub: `Rows with more ${a.name} usually have ${r > 0 ? 'more' : 'less'} ${b.name} (rank correlation ${r.toFixed(2)}, ${pairs.length} rows).`,
          chart: { type: 'scatter', labels: [], values: [], points: pairs.slice(0, MOST_POINTS), fmt: b.fmt },
          insert: { as: 'scatter', x: a.i, y: b.i },
        },
      ]
    }),
  )
}

const isFilled = (value: CellValue | undefined): boolean => value !== undefined && value !== null && value !== ''

/** The column that tells records apart. */
const namingColumn = ({ cols, ids, cats }: TableProfile): ColumnProfile | undefined =>
  cols.find(({ kind }) => kind === 'text') ?? ids.find(({ distinct, filled }) => distinct >= 0.9 * filled) ?? cats[0]

/** The only odd record as the subject of a sentence. What several records have in common names none of them. */
function subjectOf(source: PivotSource, table: TableProfile, record: number): string {
  const name = nameOf(source, table, record)
  const by = namingColumn(table)
  if (by?.kind !== 'category' || table.dates.length > 0) return name
  const values = source.values(by.i)
  const isShared = values.some((value, at) => at !== record && value === values[record] && isFilled(value))
  return isShared ? `A row with ${by.name} ${name}` : name
}

/** What people would call a record. */
function nameOf(source: PivotSource, table: TableProfile, record: number): string {
  const by = namingColumn(table)
  const value = by && source.values(by.i)[record]
  if (!by || !isFilled(value)) return `Row ${source.rowOf(record) + 1}`
  if (by.kind === 'id')
    return `${by.name} ${typeof value === 'number' ? formatShown(value, by.fmt === 'General' ? '0' : by.fmt) : String(value)}`
  const text = String(value).trim()
  const [date] = table.dates
  const day = date && source.values(date.i)[record]
  return by.kind === 'category' && date && typeof day === 'number' ? `${text} on ${formatShown(day, date.fmt)}` : text
}

/** Single values far outside the middle half of a column. */
export function findOutliers(source: PivotSource, table: TableProfile, m: ColumnProfile): Insight[] {
  const rows = source.values(m.i).flatMap((value, record) => (typeof value === 'number' ? [{ record, value }] : []))
  if (rows.length < 8) return []
  const sorted = rows.map(({ value }) => value).sort((a, b) => a - b)
  const [q1, q3] = [quant(sorted, 0.25), quant(sorted, 0.75)]
  const width = q3 - q1
  if (width <= 0) return []
  const isOdd = ({ value }: { value: number }): boolean => value > q3 + 2.5 * width || value < q1 - 2.5 * width
  const odd = rows.filter(isOdd)
  const [first] = odd
  if (!first || odd.length > Math.max(3, 0.05 * rows.length)) return []
  const shown = (value: number): string => formatShown(value, m.fmt)
  const name = (record: number): string => nameOf(source, table, record)
  // The first rows, or those around the first odd one.
  const at = rows.indexOf(first)
  const from = at < MOST_COLUMNS ? 0 : Math.min(at - MOST_COLUMNS / 2, rows.length - MOST_COLUMNS)
  const charted = rows.slice(from, from + MOST_COLUMNS)
  return [
    {
      id: `odd:${m.i}`,
      kind: 'outlier',
      score: 0.7,
      title:
        odd.length === 1
          ? `${subjectOf(source, table, first.record)} has an unusually ${first.value > q3 ? 'high' : 'low'} ${m.name}`
          : `${odd.length} rows have unusual ${m.name}`,
      sub:
        odd.length === 1
          ? `${shown(first.value)}, while most are between ${shown(q1)} and ${shown(q3)}.`
          : `${odd
              .slice(0, 3)
              .map(({ record, value }) => `${name(record)}: ${shown(value)}`)
              .join('; ')}.`,
      chart: {
        type: 'column',
        labels: charted.map(({ record }) => name(record)),
        values: charted.map(({ value }) => value),
        highlight: charted.flatMap((row, k) => (isOdd(row) ? [k] : [])),
        fmt: m.fmt,
      },
      insert: { as: 'column', value: m.i, label: namingColumn(table)?.i ?? null },
    },
  ]
}
