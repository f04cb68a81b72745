// Pivot tables, slicers and timelines as they are saved, and the names of what they show.
import type { CellPlacement } from '../../drawing/records.ts'
import type { Anchor, CellValue, Rect } from '../../types.ts'
import type { ObjectRecord, PivotRecord } from '../../workbook/records.ts'
import type { Sheet } from '../../workbook/sheet.ts'

export type PivotGroup = 'years' | 'quarters' | 'months'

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
  measure?: boolean
}

/**
 * A pivot table, kept with the sheet that shows it. Fields that an area names but the source doesn't have stay in the
 * record, and everything passes them by.
 */
export interface Pivot extends PivotRecord {
  id: string
  name: string
  rows: string[]
  cols: string[]
  vals: PivotValue[]
  filters: string[]
  /** Labels of the items that aren't shown, by field. */
  hidden?: { [field: string]: string[] }
  /** Null: every date is an item of its own. */
  group?: { [field: string]: PivotGroup | null }
  layout?: 'compact' | 'tabular'
  /** These three are on unless they are false. */
  subtotals?: boolean
  grandRows?: boolean
  grandCols?: boolean
  /** Name of a table style. */
  style?: string | null
  /** The cells that the last layout wrote. */
  out?: Rect | null
}

interface Control extends ObjectRecord {
  name?: string
  caption?: string
  style?: string
  anchor: Anchor
  w: number
  h: number
  z?: number
  placement?: CellPlacement
}
export interface Slicer extends Control {
  kind: 'slicer'
  src: { pivot?: string; field?: string; table?: string; col?: string }
  hiddenItems?: string[]
  /** Columns of buttons. */
  cols?: number
  noHeader?: boolean
  sort?: 'desc'
  hideNoData?: boolean
  noDataLook?: boolean
  noDataLast?: boolean
}
export type TimelineLevel = 'years' | 'quarters' | 'months' | 'days'
export interface Timeline extends Control {
  kind: 'timeline'
  src: { pivot?: string; field?: string }
  level?: TimelineLevel
  /** First and last day that pass; null for all. */
  sel?: { from: number; to: number } | null
}

/** The records behind a pivot table. */
export interface PivotSource {
  sheet: Sheet | null
  fields: string[]
  rows: SourceRow[]
  /** Number format of each field. */
  fmts: string[]
  /** The cells that were read, with the header row. */
  range: Rect | null
  model?: boolean
  warn?: string
}
export interface SourceRow {
  /** Row of the sheet. */
  r: number
  row: readonly CellValue[]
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

export const fnLabel = (id?: string): string => FN_LABELS.get(id ?? 'sum') ?? 'Sum'

/** Table and column of a field of the data model, such as Sales[Price [USD]]; null for other fields. */
export function modelField(field: string): { table: string; column: string } | null {
  const bracket = field.indexOf('[')
  if (bracket < 1 || !field.endsWith(']')) return null
  return { table: field.slice(0, bracket), column: field.slice(bracket + 1, -1) }
}

export const fieldCaption = (field: string): string => modelField(field)?.column ?? field

export const valCaption = ({ f, fn, name, measure }: PivotValue): string =>
  name || (measure ? f : `${fnLabel(fn)} of ${fieldCaption(f)}`)

// ---- records from files ----

const texts = (data: unknown): string[] =>
  Array.isArray(data) ? data.filter((text): text is string => typeof text === 'string') : []
const isValue = (data: unknown): data is PivotValue =>
  typeof data === 'object' && data !== null && 'f' in data && typeof data.f === 'string'

/** A saved pivot table with all its lists, whatever its file left out. */
export function pivotOf(record: PivotRecord): Pivot {
  const { id, name, rows, cols, vals, filters } = record
  return {
    ...record,
    id: String(id ?? ''),
    name: String(name ?? ''),
    rows: texts(rows),
    cols: texts(cols),
    vals: Array.isArray(vals) ? vals.filter(isValue) : [],
    filters: texts(filters),
  }
}

/** The labels that a field hides. */
export const hiddenOf = ({ hidden }: Pivot, field: string): string[] =>
  hidden && Object.hasOwn(hidden, field) ? texts(hidden[field]) : []

/** How a field groups its dates. */
export const groupOf = ({ group }: Pivot, field: string): PivotGroup | null =>
  (group && Object.hasOwn(group, field) ? group[field] : null) ?? null
