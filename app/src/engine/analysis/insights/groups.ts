// Records grouped by a column and summed up. A column's groups are numbered once and kept with the source, so that
// each of the many groupings over one list is a pass over two arrays.
import { foldCase, MONTH_NAMES, serialToDate } from '../../core/index.ts'
import type { PivotSource } from '../../data/pivot/index.ts'
import { formatValue } from '../../format/index.ts'
import type { CellValue } from '../../types.ts'
import type { ColumnProfile, Scale } from './profile.ts'
import type { Aggregate } from './shown.ts'

export interface Label {
  /** Blank cells have the key null: no text clashes with it. */
  key: string | number | null
  label: string
}

export interface Group extends Label {
  /** Number of records. */
  n: number
  value: number
}

/** For each record the place of its group among the labels, or -1 for none. */
export interface Grouping {
  labels: Label[]
  codes: Int32Array
}

const BLANK_LABEL = '(blank)'

/** The group of a value: texts that differ in letter case or blanks around them are in one. */
function catLabel(value: CellValue): Label {
  if (value === null || value === '') return { key: null, label: BLANK_LABEL }
  const label = typeof value === 'boolean' ? String(value).toUpperCase() : String(value).trim()
  return label ? { key: foldCase(label), label } : { key: null, label: BLANK_LABEL }
}

/** The period of a date. Its key grows with time; its label is short, so a month doesn't say its year. */
function timeKey(serial: number, scale: Scale, fmt: string): Label {
  const { y, m } = serialToDate(serial)
  switch (scale) {
    case 'years':
      return { key: y, label: String(y) }
    case 'quarters': {
      const quarter = Math.ceil(m / 3)
      return { key: y * 4 + quarter, label: `Qtr${quarter}` }
    }
    case 'months':
      return { key: y * 12 + m, label: MONTH_NAMES[m - 1]!.slice(0, 3) }
    case 'days': {
      const day = Math.floor(serial)
      return { key: day, label: formatValue(day, fmt).text.trim() }
    }
  }
}

/** The year in the key of a month or quarter. */
export const yearOfKey = (key: number, scale: 'months' | 'quarters'): number =>
  Math.floor((key - 1) / (scale === 'months' ? 12 : 4))

const known = new WeakMap<PivotSource, Map<string, Grouping>>()

/** The groups of all records by a column; dates by periods when there is a scale. */
export function groupingOf(source: PivotSource, { i, fmt }: ColumnProfile, scale: Scale | null = null): Grouping {
  const groupings = known.get(source) ?? new Map<string, Grouping>()
  known.set(source, groupings)
  const name = `${i} ${scale ?? ''}`
  const found = groupings.get(name)
  if (found) return found
  const column = source.values(i)
  const codes = new Int32Array(column.length).fill(-1)
  const labels: Label[] = []
  const byValue = new Map<CellValue, number>()
  const byKey = new Map<Label['key'], number>()
  for (let at = 0; at < column.length; at++) {
    const value = column[at]!
    if (scale && typeof value !== 'number') continue
    const own = scale && typeof value === 'number' ? Math.floor(value) : value
    let code = byValue.get(own)
    if (code === undefined) {
      const label = scale && typeof own === 'number' ? timeKey(own, scale, fmt) : catLabel(own)
      code = byKey.get(label.key)
      if (code === undefined) {
        code = labels.push(label) - 1
        byKey.set(label.key, code)
      }
      byValue.set(own, code)
    }
    codes[at] = code
  }
  const grouping = { labels, codes }
  groupings.set(name, grouping)
  return grouping
}

/** What has been seen of some numbers. */
class Tally {
  n = 0
  private numbers = 0
  private sum = 0
  private least = Infinity
  private most = -Infinity

  add(value: CellValue): void {
    this.n++
    if (typeof value !== 'number') return
    this.numbers++
    this.sum += value
    if (value < this.least) this.least = value
    if (value > this.most) this.most = value
  }
  /** NaN without anything to sum up. */
  result(aggregate: Aggregate): number {
    if (aggregate === 'count') return this.n
    if (this.numbers === 0) return NaN
    if (aggregate === 'average') return this.sum / this.numbers
    if (aggregate === 'max') return this.most
    return aggregate === 'min' ? this.least : this.sum
  }
}

/** Sums up a column over the records that pass; without a column the records are counted. */
export function aggregate(
  source: PivotSource,
  measure: ColumnProfile | null,
  name: Aggregate,
  passing: Uint8Array | null = null,
): { n: number; value: number } {
  const values = measure && source.values(measure.i)
  const tally = new Tally()
  for (let at = 0; at < source.size; at++) if (!passing || passing[at]) tally.add(values ? values[at]! : null)
  return { n: tally.n, value: tally.result(measure ? name : 'count') }
}

/** Sums up each group, in the order in which the records have them; groups without a result are left out. */
export function groupBy(
  source: PivotSource,
  { labels, codes }: Grouping,
  measure: ColumnProfile | null,
  name: Aggregate,
  passing: Uint8Array | null = null,
): Group[] {
  const values = measure && source.values(measure.i)
  const tallies = new Map<number, Tally>()
  for (let at = 0; at < codes.length; at++) {
    const code = codes[at]!
    if (code < 0 || (passing && !passing[at])) continue
    let tally = tallies.get(code)
    if (!tally) tallies.set(code, (tally = new Tally()))
    tally.add(values ? values[at]! : null)
  }
  const groups = [...tallies].map(([code, tally]) => ({
    ...labels[code]!,
    n: tally.n,
    value: tally.result(measure ? name : 'count'),
  }))
  return groups.filter(({ value }) => Number.isFinite(value))
}

/** The groups of records that have a value in the column. */
export const withoutBlank = (groups: readonly Group[]): Group[] => groups.filter(({ key }) => key !== null)

/** A group as the subject of a sentence: "Yes" or "3" alone name nothing. */
export const subject = ({ name }: ColumnProfile, { label }: Group): string =>
  /^(yes|no|true|false|.|[\d.,-]+)$/i.test(label) ? `${name} ${label}` : label

/** Largest first; equal ones stay as they are. */
export const largestFirst = (groups: readonly Group[]): Group[] => [...groups].sort((a, b) => b.value - a.value)
