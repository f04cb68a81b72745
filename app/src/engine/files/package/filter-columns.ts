// Filter criteria of one column each, as files keep them. A file names the texts that show, so its criteria
// are understood only once the cells are there.
import { serialToDate } from '../../core/index.ts'
import { kid, kids, tag, type XmlNode } from '../../core/xml.ts'
import { isDateFormat } from '../../format/index.ts'
import type { AutoFilter, CellValue, CustomCriterion, FilterCriterion, Rect, SortRecord } from '../../types.ts'
import { isCol } from '../../workbook/plain-data.ts'
import { isOn } from './reading.ts'
import { decodeRange, encodeRange } from './references.ts'

interface DateGroup {
  y: number
  m: number | null
  d: number | null
  by: string
  /** Seconds from midnight, for groups of hours, minutes and seconds. */
  time: number
}
/** A date in a cell, and how the cell shows it. */
export interface ShownDate {
  serial: number
  text: string
}
interface FileComparison {
  op: string
  val: string
}

/** A `filterColumn` element, read. */
export type FilterColumnSpec = { colId: number } & (
  | { kind: 'values'; blank: boolean; values: string[]; dates: DateGroup[] }
  | { kind: 'custom'; and: boolean; list: FileComparison[] }
  | { kind: 'top'; bottom: boolean; percent: boolean; n: number }
  | { kind: 'dyn'; type: string }
  | { kind: 'color'; dxfId: number; cell: boolean }
  | { kind: 'other' }
)

const OPERATORS = [
  ['eq', 'equal'],
  ['ne', 'notEqual'],
  ['gt', 'greaterThan'],
  ['ge', 'greaterThanOrEqual'],
  ['lt', 'lessThan'],
  ['le', 'lessThanOrEqual'],
] as const
const OP_TO: ReadonlyMap<string, string> = new Map(OPERATORS)
const OP_FROM: ReadonlyMap<string, string> = new Map(OPERATORS.map(([own, file]) => [file, own]))

/** Comparisons of texts, which files write as patterns. */
const WILD: ReadonlyMap<string, readonly [before: string, after: string]> = new Map([
  ['begins', ['', '*']],
  ['ends', ['*', '']],
  ['contains', ['*', '*']],
])

const escWild = (text: string): string => text.replace(/[*?~]/g, '~$&')
const unwild = (text: string): string => text.replace(/~([*?~])/g, '$1')

// ---- writing ----

/** One comparison; nothing without an operator. */
export function customXml(op: string | null | undefined, value: string | null | undefined): string {
  if (!op) return ''
  const text = value ?? ''
  const isNot = op.startsWith('not')
  const wild = WILD.get(isNot ? op.slice(3).toLowerCase() : op)
  if (wild) {
    const val = `${wild[0]}${escWild(text)}${wild[1]}`
    return tag('customFilter', { operator: isNot ? 'notEqual' : undefined, val })
  }
  const operator = op === 'eq' ? undefined : OP_TO.get(op)
  return tag('customFilter', { operator, val: op === 'eq' || op === 'ne' ? escWild(text) : text })
}

/** Seconds in the groups that are shorter than a day. */
const SECONDS: ReadonlyMap<string, number> = new Map([
  ['hour', 3600],
  ['minute', 60],
  ['second', 1],
])
const secondOfDay = (serial: number): number => Math.round((serial - Math.floor(serial)) * 86_400)

/** A date: all of its day, or just its own second. */
function dateXml(serial: number, isWholeDay: boolean): string {
  const { y: year, m: month, d: day } = serialToDate(serial)
  const time = secondOfDay(serial)
  const date = { year, month, day }
  if (isWholeDay) return tag('dateGroupItem', { ...date, dateTimeGrouping: 'day' })
  const clock = { hour: Math.floor(time / 3600), minute: Math.floor(time / 60) % 60, second: time % 60 }
  return tag('dateGroupItem', { ...date, ...clock, dateTimeGrouping: 'second' })
}

/** Shown texts. Those of dates stand as dates: another program may show them in another way. */
function valuesXml(values: readonly string[], dates: Iterable<ShownDate>): string {
  const wanted = new Set(values)
  const found = new Set<string>()
  const serials = new Set<number>()
  /** Days of which some time is left out. */
  const parted = new Set<number>()
  for (const { serial, text } of wanted.size > 0 ? dates : []) {
    if (wanted.has(text)) {
      found.add(text)
      serials.add(serial)
    } else parted.add(Math.floor(serial))
  }
  const itemOf = (serial: number): string =>
    dateXml(serial, secondOfDay(serial) === 0 && !parted.has(Math.floor(serial)))
  const texts = values.filter(text => !found.has(text)).map(val => tag('filter', { val }))
  const items = new Set([...serials].sort((a, b) => a - b).map(itemOf))
  return [...texts, ...items].join('')
}

/** What writing the filters of a sheet needs to know of it. */
export interface FilterWriting {
  colorDxf(color: string): number
  /** The dates in a column below the filter's headers. */
  dates(c: number): Iterable<ShownDate>
}

function criterionXml(c: number, criterion: FilterCriterion, { colorDxf, dates }: FilterWriting): string {
  const { values, blanks, custom, top, avg, fill } = criterion
  if (values) return tag('filters', { blank: blanks }, valuesXml(values, dates(c)))
  if (custom) {
    const second = customXml(custom.op2, custom.v2)
    const both = customXml(custom.op1, custom.v1) + second
    return both && tag('customFilters', { and: second !== '' && custom.join !== 'or' }, both)
  }
  if (top) return tag('top10', { top: top.bottom ? '0' : undefined, percent: top.percent, val: String(top.n ?? 10) })
  if (avg) return tag('dynamicFilter', { type: avg === 'below' ? 'belowAverage' : 'aboveAverage' })
  return fill ? tag('colorFilter', { dxfId: String(colorDxf(fill)) }) : ''
}

/** The `filterColumn` elements of a filter that begins at a column. */
export function filterColumnsXml(
  { criteria, c1, noButton = [] }: Pick<AutoFilter, 'criteria' | 'c1' | 'noButton'>,
  writing: FilterWriting,
): string {
  const columns = new Map(noButton.map(c => [c, '']))
  for (const [column, criterion] of Object.entries(criteria)) {
    const xml = criterionXml(Number(column), criterion, writing)
    if (xml) columns.set(Number(column), xml)
  }
  return [...columns]
    .filter(([c]) => c >= c1)
    .sort(([a], [b]) => a - b)
    .map(([c, xml]) => tag('filterColumn', { colId: String(c - c1), hiddenButton: noButton.includes(c) }, xml))
    .join('')
}

/** The element that says by which column the cells below a filter's headers were sorted last. */
export function sortStateXml({ r1, c1, r2, c2, sort }: Rect & { sort?: SortRecord | undefined }): string {
  if (!sort || sort.col < c1 || sort.col > c2 || r2 <= r1) return ''
  const ref = encodeRange({ r1: r1 + 1, c1: sort.col, r2, c2: sort.col })
  const condition = tag('sortCondition', { descending: sort.dir < 0, ref })
  return tag('sortState', { ref: encodeRange({ r1: r1 + 1, c1, r2, c2 }) }, condition)
}

// ---- reading ----

/** The column by which such an element sorts first; undefined for colours and rows, which show no mark. */
export function sortFrom(sortState: XmlNode | undefined): SortRecord | undefined {
  const condition = kid(sortState, 'sortCondition')
  const column = decodeRange(condition?.attrs.get('ref') ?? '')
  const isPlain = (condition?.attrs.get('sortBy') ?? 'value') === 'value' && !isOn(sortState?.attrs.get('columnSort'))
  return column && isPlain ? { col: column.c1, dir: isOn(condition?.attrs.get('descending')) ? -1 : 1 } : undefined
}

const numberOrNull = (text: string | undefined): number | null => (text === undefined ? null : Number(text))

function specOf(column: XmlNode): FilterColumnSpec {
  const colId = Number(column.attrs.get('colId') ?? -1)
  const filters = kid(column, 'filters')
  if (filters) {
    const dates = kids(filters, 'dateGroupItem').map(({ attrs }) => ({
      y: Number(attrs.get('year')),
      m: numberOrNull(attrs.get('month')),
      d: numberOrNull(attrs.get('day')),
      by: attrs.get('dateTimeGrouping') ?? '',
      time: ['hour', 'minute', 'second'].reduce((time, name) => time * 60 + (Number(attrs.get(name)) || 0), 0),
    }))
    const values = kids(filters, 'filter').map(({ attrs }) => attrs.get('val') ?? '')
    return { colId, kind: 'values', blank: isOn(filters.attrs.get('blank')), values, dates }
  }
  const custom = kid(column, 'customFilters')
  if (custom) {
    const list = kids(custom, 'customFilter').map(({ attrs }) => ({
      op: attrs.get('operator') ?? 'equal',
      val: attrs.get('val') ?? '',
    }))
    return { colId, kind: 'custom', and: isOn(custom.attrs.get('and')), list }
  }
  const top = kid(column, 'top10')?.attrs
  if (top) {
    const bottom = top.has('top') && !isOn(top.get('top'))
    return { colId, kind: 'top', bottom, percent: isOn(top.get('percent')), n: Number(top.get('val') ?? 10) }
  }
  const dynamic = kid(column, 'dynamicFilter')?.attrs
  if (dynamic) return { colId, kind: 'dyn', type: dynamic.get('type') ?? '' }
  const color = kid(column, 'colorFilter')?.attrs
  if (!color) return { colId, kind: 'other' }
  const cell = !color.has('cellColor') || isOn(color.get('cellColor'))
  return { colId, kind: 'color', dxfId: Number(color.get('dxfId') ?? -1), cell }
}

/** The columns of an `autoFilter` element. */
export const readFilterColumns = (autoFilter: XmlNode | undefined): FilterColumnSpec[] =>
  kids(autoFilter, 'filterColumn')
    // Columns that only hide their button filter nothing.
    .filter(({ children }) => children.length > 0)
    .map(specOf)
    .filter(({ colId }) => colId >= 0)

/** The columns of such an element, which begins at some column, whose header shows no button. */
export function withoutButton(autoFilter: XmlNode | undefined, c1: number): Pick<AutoFilter, 'noButton'> {
  const hidden = kids(autoFilter, 'filterColumn').filter(({ attrs }) => isOn(attrs.get('hiddenButton')))
  const columns = hidden.map(({ attrs }) => c1 + Number(attrs.get('colId'))).filter(isCol)
  return columns.length > 0 ? { noButton: columns } : {}
}

const hasWildcard = (text: string): boolean => /[*?]/.test(text.replace(/~[*?~]/g, ''))

/** A comparison of a file as the program has it; null when it has none like it. */
export function customFrom({ op, val }: FileComparison): { op: string; v: string } | null {
  if ((op === 'equal' || op === 'notEqual') && hasWildcard(val)) {
    const lead = val.startsWith('*')
    const trail = val.length > 1 && /^(?:[^~]|~.)*\*$/s.test(val)
    const inner = val.slice(lead ? 1 : 0, trail ? -1 : undefined)
    if (hasWildcard(inner) || (!lead && !trail)) return null
    const own = lead && trail ? 'contains' : trail ? 'begins' : 'ends'
    const name = op === 'equal' ? own : `not${own[0]!.toUpperCase()}${own.slice(1)}`
    return { op: name, v: unwild(inner) }
  }
  const own = OP_FROM.get(op)
  return own ? { op: own, v: unwild(val) } : null
}

/** A data cell of a filtered column. */
export interface FilteredCell {
  v: CellValue
  fmt: string | undefined
  /** What it shows. */
  text: string
}

/** Whether a date belongs to one of some groups of years, months, days or times. */
function isInGroup(dates: readonly DateGroup[], serial: number): boolean {
  const { y, m, d } = serialToDate(serial)
  const time = secondOfDay(serial)
  const isAtTime = (group: DateGroup): boolean => {
    const unit = SECONDS.get(group.by)
    return unit === undefined || Math.floor(time / unit) === Math.floor(group.time / unit)
  }
  return dates.some(
    group =>
      isAtTime(group) &&
      group.y === y &&
      (group.m === null || group.by === 'year' || group.m === m) &&
      (group.d === null || group.by === 'year' || group.by === 'month' || group.d === d),
  )
}

function valuesFrom(
  { values, dates, blank }: Extract<FilterColumnSpec, { kind: 'values' }>,
  cells: Iterable<FilteredCell>,
  fold: (text: string) => string,
): FilterCriterion {
  const wanted = new Set(values.map(fold))
  const shown = new Set(values)
  for (const { v, fmt, text } of cells) {
    if (text === '' || shown.has(text)) continue
    const isWanted =
      wanted.has(fold(text)) ||
      (dates.length > 0 && typeof v === 'number' && isDateFormat(fmt ?? '') && isInGroup(dates, v))
    if (isWanted) shown.add(text)
  }
  return { values: [...shown], blanks: blank }
}

function comparisonsFrom({ and, list }: Extract<FilterColumnSpec, { kind: 'custom' }>): FilterCriterion | null {
  const [first, second] = list.map(customFrom)
  if (!first || (list.length > 1 && !second)) return null
  const custom: CustomCriterion = { op1: first.op, v1: first.v }
  return { custom: second ? { ...custom, op2: second.op, v2: second.v, join: and ? 'and' : 'or' } : custom }
}

/**
 * What a column of a file's filter means; null when the program has no such filter. Texts that `fold` makes the same
 * are shown together.
 */
export function criteriaFrom(
  spec: FilterColumnSpec,
  cells: () => Iterable<FilteredCell>,
  fold: (text: string) => string,
  dxfFill: (id: number) => string | null,
): FilterCriterion | null {
  switch (spec.kind) {
    case 'values':
      return valuesFrom(spec, cells(), fold)
    case 'custom':
      return comparisonsFrom(spec)
    case 'top':
      return { top: { n: spec.n, percent: spec.percent, bottom: spec.bottom } }
    case 'dyn':
      if (spec.type === 'aboveAverage') return { avg: 'above' }
      return spec.type === 'belowAverage' ? { avg: 'below' } : null
    case 'color': {
      const fill = spec.cell ? dxfFill(spec.dxfId) : null
      return fill === null ? null : { fill }
    }
    default:
      return null
  }
}
