// Pivot tables, slicers and timelines as they are saved, and the names of what they show.
import { MAX_COLS, MAX_ROWS } from '../core/index.ts'
import type { CellPlacement } from '../drawing/records.ts'
import type { Anchor, Rect, SheetRef } from '../types.ts'
import type { KeptTable, PivotDress } from './kept-pivots.ts'
import { isRecord, isRect } from './plain-data.ts'
import type { ObjectRecord } from './records.ts'

export type PivotGroup = 'years' | 'quarters' | 'months'

/** Something kept for fields of the source, by their names. */
export type ByField<T> = { [field: string]: T }

/** A value field. */
export interface PivotValue {
  /** The source field, or the name of a measure. */
  f: string
  /** How values are summed up; "sum" when missing. */
  fn?: string
  /** How the sum is shown; "normal" when missing. */
  show?: string
  /** Own caption. */
  name?: string
  /** Own number format; without one that of the source field. */
  fmt?: string
  measure?: boolean
}

/**
 * What a pivot table reads: a table, a rectangle of the sheet with uid `s` (header row included), or the data model.
 */
export interface PivotSrc extends Partial<Rect> {
  table?: string
  s?: number
  model?: boolean
}

/** How the items of a field are sorted. */
export interface FieldSort {
  /** Place in `vals` of the value whose totals decide; without it the labels do. */
  v?: number
  /** From the last to the first, or from the largest to the smallest. */
  desc?: boolean
}

/** Words in the headers that a user has replaced. */
export interface PivotCaptions {
  rows?: string
  cols?: string
  total?: string
}

/**
 * What a pivot table shows, wherever it may stand. Fields that an area names but the source doesn't have stay in
 * the record, and everything passes them by.
 */
export interface PivotLayout {
  src: PivotSrc
  /** Names of source fields, the outermost first. */
  rows: string[]
  cols: string[]
  vals: PivotValue[]
  filters?: string[]
  /** Labels of the items that aren't shown. */
  hidden?: ByField<string[]>
  /** Null: every date is an item of its own. */
  group?: ByField<PivotGroup | null>
  /** Fields that are sorted otherwise than by ascending labels. */
  sort?: ByField<FieldSort>
  /** Labels in the order that a user gave to them; items that came later follow. Only for fields without `sort`. */
  order?: ByField<string[]>
  /** Labels of the items whose inner items are folded away. */
  folded?: ByField<string[]>
  /** What fields are called here instead. */
  names?: ByField<string>
  /** What items are called here instead, by their labels. */
  labels?: ByField<{ [label: string]: string }>
  layout?: 'compact' | 'tabular'
  /**
   * These three are on unless they are false. `grandRows` is the row below all others,
   * `grandCols` the columns at the right.
   */
  subtotals?: boolean
  grandRows?: boolean
  grandCols?: boolean
  captions?: PivotCaptions
}

/** Cells to which something refers that don't say by themselves what is meant. */
export interface PivotReading extends Rect {
  /** What they stand for, in the words of the module that lays pivot tables out again. */
  means: string
  /** The pivot table has no place for it any more; otherwise it is only filtered out. */
  isGone?: boolean
  /**
   * Who means this, where others mean something else by the same cells: formulas, by their cells, and names, charts and
   * the like, by what they are called.
   */
  by?: SheetRef[]
  records?: string[]
}

/** A column of formulas beside a pivot table: one for each of its items so far. */
export interface FilledBeside extends Rect {
  /** The cell below them is that beside the total. */
  hasTotal?: boolean
}

/** A pivot table, kept with the sheet that shows it. */
export interface Pivot extends PivotLayout {
  id: string
  name: string
  /** Top-left cell. */
  anchor: { r: number; c: number }
  filters: string[]
  /** Name of a table style. */
  style?: string | null
  /** Only headings and totals have colours of the style, as other programs show it unless told otherwise. */
  headsOnly?: boolean
  /** The rectangle around the cells that the last layout wrote; `shownRects` tells which of them are its own. */
  out?: Rect | null
  /** Rows at the top of `out` that only hold report filters; without it there are as many as the filters need. */
  top?: number
  /** What was read of it and doesn't show now, or not as a whole. */
  reads?: PivotReading[]
  /** Rows and columns of earlier layouts, in their order, for `reads` that speak of some of them. */
  lines?: string[][]
  /** Where the user's formulas beside it are, a column in each, that go along with its rows. */
  beside?: FilledBeside[]
  /** How deep each row of a compact report is, one sign for each: its cells can lose their indents. */
  levels?: string
  /** Fields that the last layout passed by, because its source lacked them; all when there was nothing to show. */
  missing?: string[]
  /** Date fields whose months or quarters add up several years, since the last layout. */
  mixedYears?: string[]
  /** The items that fields had at the last layout, where a few of them were chosen; and those that had come since. */
  known?: ByField<string[]>
  added?: ByField<string[]>
  /** How its file defines it, for as long as its cells are those of the file. */
  kept?: KeptTable
  /** How these cells show headings and totals that have no format of their own. */
  dress?: PivotDress
  /** Its cells don't show it yet: it is laid out when the workbook opens. */
  stale?: boolean
}

/** A button of a slicer that can't filter here. */
export interface SavedButton {
  label: string
  selected: boolean
  has: boolean
}

interface Control extends ObjectRecord {
  /** Its cache as its file has it, and its settings of then. */
  keptCache?: { text: string; said: string }
  name?: string
  caption?: string
  style?: string
  /** A style that its file made for itself: there it has that one until another is chosen here. */
  fileStyle?: string
  anchor: Anchor
  w: number
  h: number
  z?: number
  placement?: CellPlacement
}
export interface Slicer extends Control {
  kind: 'slicer'
  /** `also`: further pivot tables that it filters. */
  src: { pivot?: string; also?: string[]; field?: string; table?: string; col?: string }
  hiddenItems?: string[]
  /** Columns of buttons, and the height of one in pixels where that isn't the usual one. */
  cols?: number
  btnH?: number
  noHeader?: boolean
  sort?: 'desc'
  hideNoData?: boolean
  noDataLook?: boolean
  noDataLast?: boolean
  /** What it shows while all that it filters is kept as the file has it. */
  saved?: SavedButton[]
}
export type TimelineLevel = 'years' | 'quarters' | 'months' | 'days'
export interface Timeline extends Control {
  kind: 'timeline'
  src: { pivot?: string; also?: string[]; field?: string }
  level?: TimelineLevel
  /** First and last day that pass; null for all. */
  sel?: { from: number; to: number } | null
  /** The first and last day that it shows while all that it filters is kept as the file has it. */
  saved?: { from: number; to: number }
}

// ---- captions ----

/** Ways to sum up, in the order that lists show them. The last is for the data model alone. */
export const VAL_FNS: readonly (readonly [id: string, label: string])[] = [
  ['sum', 'Sum'],
  ['count', 'Count'],
  ['average', 'Average'],
  ['max', 'Max'],
  ['min', 'Min'],
  ['product', 'Product'],
  ['countNums', 'Count Numbers'],
  ['distinct', 'Distinct Count'],
]
const FN_LABELS = new Map(VAL_FNS)

export const SHOW_AS: readonly (readonly [id: string, label: string])[] = [
  ['normal', 'No Calculation'],
  ['pctGrand', '% of Grand Total'],
  ['pctCol', '% of Column Total'],
  ['pctRow', '% of Row Total'],
]

const fnLabel = (id?: string): string => FN_LABELS.get(id ?? 'sum') ?? 'Sum'

/** Table and column of a field of the data model, such as Sales[Price [USD]]; null for other fields. */
export function modelField(field: string): { table: string; column: string } | null {
  const bracket = field.indexOf('[')
  if (bracket < 1 || !field.endsWith(']')) return null
  return { table: field.slice(0, bracket), column: field.slice(bracket + 1, -1) }
}

/**
 * What a field of a source is called by itself. Only the data model puts tables before its
 * columns: "Price [USD]" is whole.
 */
export const fieldCaption = ({ model }: PivotSrc, field: string): string =>
  (model && modelField(field)?.column) || field

/** What a pivot table calls a field. */
export const nameOf = ({ names, src }: Pick<PivotLayout, 'names' | 'src'>, field: string): string =>
  ofField(names, field) || fieldCaption(src, field)

/** What a pivot table calls an item instead of its label; undefined when nothing else. */
export function itemNameOf({ labels }: Pick<PivotLayout, 'labels'>, field: string, label: string): string | undefined {
  const own = ofField(labels, field)
  return own && ofField(own, label)
}

const plainCaption = ({ f, fn, name, measure }: PivotValue, src: PivotSrc): string =>
  name || (measure ? f : `${fnLabel(fn)} of ${fieldCaption(src, f)}`)

/** What a value field is called in a pivot table: the same field once more has a number behind it. */
export function valCaption({ src, vals }: Pick<PivotLayout, 'src' | 'vals'>, value: PivotValue): string {
  const caption = plainCaption(value, src)
  const before = value.name
    ? 0
    : vals.slice(0, Math.max(0, vals.indexOf(value))).filter(other => plainCaption(other, src) === caption).length
  if (before === 0) return caption
  // "Sum of Q12" would be that of another question than Q1.
  return /\d$/.test(caption) ? `${caption} (${before + 1})` : `${caption}${before + 1}`
}

// ---- records from files ----

const texts = (data: unknown): string[] =>
  Array.isArray(data) ? data.filter((text): text is string => typeof text === 'string') : []
const isValue = (data: unknown): data is PivotValue => isRecord(data) && typeof data.f === 'string'

const isMeaning = (means: string): boolean => {
  try {
    return isRecord(JSON.parse(means))
  } catch {
    return false
  }
}
/** Whether a record can be what something reads of a pivot table. */
export const isReading = (data: unknown): data is PivotReading =>
  isRect(data) &&
  'means' in data &&
  typeof data.means === 'string' &&
  isMeaning(data.means) &&
  (!('by' in data) || (Array.isArray(data.by) && data.by.every(isRect))) &&
  (!('records' in data) || Array.isArray(data.records))

/** The usable entries of something kept by field; undefined when there are none, unless an empty one was there. */
function byField<T>(data: unknown, read: (entry: unknown) => T | undefined): ByField<T> | undefined {
  if (!isRecord(data)) return undefined
  const entries = Object.entries(data).flatMap(([field, entry]) => {
    const usable = read(entry)
    return usable === undefined ? [] : [[field, usable] as const]
  })
  return Object.fromEntries(entries)
}

const GROUPS: ReadonlySet<unknown> = new Set(['years', 'quarters', 'months'])
const groupFrom = (data: unknown): PivotGroup | null => (GROUPS.has(data) ? (data as PivotGroup) : null)

function sortFrom(data: unknown): FieldSort | undefined {
  if (!isRecord(data)) return undefined
  return { ...(typeof data.v === 'number' && { v: data.v }), ...(data.desc === true && { desc: true }) }
}

/** Texts by their names, such as captions. */
function textsFrom(data: unknown): { [name: string]: string } | undefined {
  if (!isRecord(data)) return undefined
  const isText = (entry: [string, unknown]): entry is [string, string] =>
    typeof entry[1] === 'string' && entry[1] !== ''
  return Object.fromEntries(Object.entries(data).filter(isText))
}

/** A source ends with the sheet; one that begins beyond it is gone. */
function sourceFrom(src: PivotSrc): PivotSrc {
  const { r1, c1, r2, c2, ...others } = src
  if (r2 === undefined || c2 === undefined) return src
  const range = { r1, c1, r2: Math.min(r2, MAX_ROWS - 1), c2: Math.min(c2, MAX_COLS - 1) }
  return isRect(range) ? { ...others, ...range } : others
}

/** What a saved pivot table has at least. */
export type PivotData = { anchor: Pivot['anchor']; src: PivotSrc; [field: string]: unknown }

/** A saved pivot table with all its lists, whatever its file left out. Unknown fields are carried along. */
export function pivotOf(record: PivotData): Pivot {
  const {
    id,
    name,
    rows,
    cols,
    vals,
    filters,
    hidden,
    group,
    sort,
    order,
    folded,
    names,
    labels,
    captions,
    src,
    out,
    reads,
    lines,
    levels,
    known,
    added,
    beside,
    ...others
  } = record
  const kept = {
    hidden: byField(hidden, texts),
    group: byField(group, groupFrom),
    sort: byField(sort, sortFrom),
    order: byField(order, texts),
    folded: byField(folded, texts),
    names: textsFrom(names),
    labels: byField(labels, textsFrom),
    captions: textsFrom(captions),
    known: byField(known, texts),
    added: byField(added, texts),
    reads: Array.isArray(reads) ? reads.filter(isReading) : undefined,
    lines: Array.isArray(lines) ? lines.map(texts) : undefined,
    levels: typeof levels === 'string' ? levels : undefined,
    beside: Array.isArray(beside) ? beside.filter((own): own is FilledBeside => isRect(own)) : undefined,
  }
  return {
    ...others,
    src: sourceFrom(src),
    ...(isRect(out) && { out }),
    id: String(id ?? ''),
    name: String(name ?? ''),
    rows: texts(rows),
    cols: texts(cols),
    vals: Array.isArray(vals) ? vals.filter(isValue) : [],
    filters: texts(filters),
    ...Object.fromEntries(Object.entries(kept).filter(([, value]) => value !== undefined)),
  }
}

/** What a record keeps for a field; a field may have any name, also one that every object knows. */
export const ofField = <T>(kept: ByField<T> | undefined, field: string): T | undefined =>
  kept && Object.hasOwn(kept, field) ? kept[field] : undefined

/** The labels that a field hides. */
export const hiddenOf = ({ hidden }: Pick<PivotLayout, 'hidden'>, field: string): string[] =>
  ofField(hidden, field) ?? []

/** How a field groups its dates. */
export const groupOf = ({ group }: Pick<PivotLayout, 'group'>, field: string): PivotGroup | null =>
  ofField(group, field) ?? null

/** The cells that belong to a pivot table. Beside its report filters there is room for the user's own titles. */
export function shownRects({ out, top, filters }: Pick<Pivot, 'out' | 'top' | 'filters'>): Rect[] {
  if (!out) return []
  const first = out.r1 + (top ?? (filters.length > 0 ? filters.length + 1 : 0))
  if (first === out.r1 || first > out.r2) return [out]
  return [
    { ...out, r2: first - 1, c2: Math.min(out.c1 + 1, out.c2) },
    { ...out, r1: first },
  ]
}

/**
 * Shows a value field in another way. A number format of its own is of no use where numbers
 * become shares, or the reverse.
 */
export function showAs(value: PivotValue, show: string): void {
  const { show: before = 'normal' } = value
  if ((before === 'normal') !== (show === 'normal')) delete value.fmt
  value.show = show
}

/** Shows items of a field in an order of the user's own; those that aren't among these labels follow. */
export function orderItems(pivot: PivotLayout, field: string, labels: readonly string[]): void {
  pivot.order = { ...pivot.order, [field]: [...labels] }
  if (pivot.sort) Reflect.deleteProperty(pivot.sort, field)
}

/**
 * Has fields that are sorted by a value go on with it after value fields were moved or removed; `before` are those of
 * then.
 */
export function followValues(pivot: Pivot, before: readonly PivotValue[]): void {
  for (const [field, sort] of Object.entries(pivot.sort ?? {})) {
    if (sort.v === undefined) continue
    const v = pivot.vals.indexOf(before[sort.v]!)
    if (v < 0) delete pivot.sort![field]
    else sort.v = v
  }
}
