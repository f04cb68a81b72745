// What is usable of the records that features keep on a sheet. Files may be damaged anywhere, or made
// to do damage: each test and reader here takes what makes sense and leaves out the rest.
import { isColor } from '../core/colors.ts'
import type { Chart } from '../drawing/records.ts'
import { uniqueColumnNames } from '../tables/index.ts'
import type { AutoFilter, Criteria, FilterCriterion, Rect, SortRecord, Table, TableColumn } from '../types.ts'
import { isSize, isText } from './field.ts'
import { type Pivot, type PivotData, pivotOf } from './pivot-records.ts'
import { copyOf, isCol, isIndex, isRecord, isRect, isRow, listOf } from './plain-data.ts'
import type {
  AdvancedFilter,
  AllowRange,
  Background,
  CellNote,
  ChosenIcon,
  ConditionalFormat,
  CustomView,
  DataTable,
  ForeignRecord,
  IconThreshold,
  LinkRecord,
  NamedStyle,
  ObjectRecord,
  PageBreaks,
  RuleStyle,
  Scenario,
  SheetView,
  SparklineRecord,
  SplitPanes,
  TrackedChange,
  TrackRecord,
  Validation,
  WatchRecord,
} from './records.ts'
import { savedStyle } from './saved-style.ts'

const isTextIfAny = (data: unknown): boolean => data === undefined || isText(data)
/** A limit of a rule: a number, or a text that may be a formula. */
const isLimit = (data: unknown): data is number | string => typeof data === 'number' || isText(data)
const isLimitIfAny = (data: unknown): boolean => data === undefined || data === null || isLimit(data)
const isAt = (data: unknown): boolean => isRecord(data) && isRow(data.r) && isCol(data.c)

export const isNote = (data: unknown): data is CellNote => isRecord(data) && isText(data.text)
export const isLevel = (data: unknown): data is number => isIndex(data, 8) && data > 0
export const isChart = (data: unknown): data is Chart =>
  isRecord(data) && isAt(data.anchor) && Array.isArray(data.series) && data.series.every(isRecord)
/** Groups in groups deeper than this are damage. */
const MOST_GROUPS = 100
const isObjectIn = (data: unknown, groups: number): boolean =>
  isRecord(data) &&
  isAt(data.anchor) &&
  isText(data.kind) &&
  data.src !== null &&
  (data.children === undefined ||
    (groups < MOST_GROUPS &&
      Array.isArray(data.children) &&
      data.children.every(child => isObjectIn(child, groups + 1))))
export const isObject = (data: unknown): data is ObjectRecord => isObjectIn(data, 0)
export const isSparkline = (data: unknown): data is SparklineRecord =>
  isAt(data) && isRecord(data) && isRecord(data.src)
const isPivot = (data: unknown): data is PivotData =>
  isRecord(data) && isAt(data.anchor) && isRecord(data.src) && isTextIfAny(data.src.table)
export const pivots = (data: unknown): Pivot[] => listOf(data, isPivot).map(pivotOf)
export const isAllowRange = (data: unknown): data is AllowRange => isRecord(data) && isRect(data.range)
export const isValidation = (data: unknown): data is Validation =>
  isRecord(data) &&
  isRect(data.range) &&
  isText(data.type) &&
  [data.formula, data.source].every(isTextIfAny) &&
  [data.v1, data.v2].every(isLimitIfAny)

// ---- records of the workbook ----

export const isWatch = (data: unknown): data is WatchRecord =>
  isAt(data) && isRecord(data) && typeof data.s === 'number'
/** A cell that names its sheet. */
const isCellOf = (data: unknown): data is { sheet: string; r: number; c: number } =>
  isAt(data) && isRecord(data) && isText(data.sheet)
export const isLink = (data: unknown): data is LinkRecord =>
  isRecord(data) && isText(data.target) && Array.isArray(data.cells) && data.cells.every(isCellOf)
const textOrNull = (data: unknown): string | null => (isText(data) ? data : null)
/** Where a changed value is by now, if it was sorted. */
function sortedPlace(saved: unknown): Pick<TrackedChange, 'now'> {
  if (saved === null) return { now: null }
  if (!isRecord(saved) || !isRow(saved.r) || !isCol(saved.c)) return {}
  const { r, c, fromInput, toInput } = saved
  return { now: { r, c, fromInput: textOrNull(fromInput), toInput: textOrNull(toInput) } }
}
/** A change that names its cell, whole. */
function changeOf(saved: unknown): TrackedChange[] {
  if (!isCellOf(saved)) return []
  const { sheet, r, c, isGone, from, to, fromInput, toInput, now, who, at }: ForeignRecord & typeof saved = { ...saved }
  return [
    {
      sheet,
      r,
      c,
      ...(isGone === true && { isGone }),
      from: textOrNull(from),
      to: textOrNull(to),
      fromInput: textOrNull(fromInput),
      toInput: textOrNull(toInput),
      ...sortedPlace(now),
      who: isText(who) ? who : '',
      at: typeof at === 'number' ? at : 0,
    },
  ]
}
/** The record of tracked changes, with those that name their cell. */
export function track(saved: unknown): TrackRecord | undefined {
  if (!isRecord(saved)) return undefined
  const { changes, days, protect, ...others } = copyOf(saved)
  return {
    ...others,
    changes: Array.isArray(changes) ? changes.flatMap(changeOf) : [],
    ...(isSize(days) && { days }),
    ...(isRecord(protect) && { protect }),
  }
}
export const isNamedStyle = (data: unknown): data is NamedStyle =>
  isRecord(data) && isText(data.name) && isRecord(data.style)
export const isCustomView = (data: unknown): data is CustomView =>
  isRecord(data) && isText(data.name) && Array.isArray(data.sheets) && data.sheets.every(isRecord)

// ---- rules ----

const isThreshold = (data: unknown): data is IconThreshold =>
  isRecord(data) && isText(data.type) && isLimitIfAny(data.val)
const isIcon = (data: unknown): data is ChosenIcon | null =>
  data === null || (isRecord(data) && isText(data.set) && isSize(data.idx))
const isCondFormat = (data: unknown): data is ConditionalFormat =>
  isRecord(data) &&
  isText(data.type) &&
  [data.formula, data.text].every(isTextIfAny) &&
  [data.v1, data.v2].every(isLimitIfAny) &&
  (data.thresholds === undefined || (Array.isArray(data.thresholds) && data.thresholds.every(isThreshold))) &&
  (data.icons === undefined || (Array.isArray(data.icons) && data.icons.every(isIcon))) &&
  (data.colors === undefined || (Array.isArray(data.colors) && data.colors.every(isText))) &&
  Array.isArray(data.ranges) &&
  data.ranges.some(isRect)

function ruleStyle(saved: unknown): RuleStyle | undefined {
  const style = savedStyle(saved)
  if (!isRecord(saved) || !isColor(saved.borderColor)) return copyOf(style)
  return { ...copyOf(style), borderColor: saved.borderColor }
}

export const condFormats = (saved: unknown): ConditionalFormat[] =>
  listOf(saved, isCondFormat).map(rule => {
    const usable = { ...rule, ranges: rule.ranges.filter(isRect) }
    if (rule.style !== undefined) usable.style = ruleStyle(rule.style)
    return usable
  })

// ---- filters and tables ----

const isCriterion = (data: unknown): data is FilterCriterion =>
  isRecord(data) &&
  (data.values === undefined || (Array.isArray(data.values) && data.values.every(isText))) &&
  (data.custom === undefined || (isRecord(data.custom) && isText(data.custom.op1) && isText(data.custom.v1))) &&
  (data.top === undefined || (isRecord(data.top) && isSize(data.top.n)))

/** Filter criteria by column, without those for no column. */
function criteriaOf(data: unknown): Criteria {
  const criteria: Criteria = {}
  if (!isRecord(data)) return criteria
  for (const [c, criterion] of Object.entries(data)) {
    if (isCol(Number(c)) && isCriterion(criterion)) criteria[Number(c)] = copyOf(criterion)
  }
  return criteria
}

/** The last sort of a filter, when it is usable. */
const sortOf = (data: unknown): SortRecord | undefined =>
  isRecord(data) && isCol(data.col) && typeof data.dir === 'number'
    ? { ...data, col: data.col, dir: data.dir }
    : undefined

const buttonsOf = (data: unknown): Pick<AutoFilter, 'noButton'> => {
  const columns = listOf(data, isCol)
  return columns.length > 0 ? { noButton: columns } : {}
}

export function filter(saved: unknown): AutoFilter | undefined {
  if (!isRecord(saved) || !isRect(saved)) return undefined
  const { noButton, ...own } = copyOf(saved)
  return { ...own, ...buttonsOf(noButton), criteria: criteriaOf(saved.criteria), sort: sortOf(saved.sort) }
}

/** A table's columns, as many as it is wide. */
function columnsOf(data: unknown, width: number): TableColumn[] {
  const saved: unknown[] = Array.isArray(data) ? data.slice(0, width) : []
  const nameOf = (column: unknown): string | null => (isRecord(column) && isText(column.name) ? column.name : null)
  const names = uniqueColumnNames(Array.from({ length: width }, (_, i) => nameOf(saved[i])))
  return names.map((name, i) => {
    const column = saved[i]
    const kept = isRecord(column) ? copyOf(column) : {}
    return { ...kept, name, total: isText(kept.total) ? kept.total : 'none' }
  })
}

const isTable = (data: unknown): data is Rect & { [field: string]: unknown; name: string } =>
  isRecord(data) && isRect(data) && isText(data.name)

function tableOf(data: Rect & { readonly [field: string]: unknown; name: string }): Table {
  const { noButton, ...own } = copyOf(data)
  return {
    ...own,
    ...buttonsOf(noButton),
    name: data.name,
    header: data.header !== false,
    totals: data.totals === true,
    columns: columnsOf(data.columns, data.c2 - data.c1 + 1),
    style: isText(data.style) ? data.style : null,
    bandRows: data.bandRows !== false,
    bandCols: data.bandCols === true,
    firstCol: data.firstCol === true,
    lastCol: data.lastCol === true,
    showFilter: data.showFilter !== false,
    criteria: criteriaOf(data.criteria),
    sort: sortOf(data.sort),
  }
}

// ---- areas that never overlap ----

/**
 * The areas that share no cell with another one above them, in the order of the list. They are
 * passed from the top down; beside the columns taken at a row only two neighbours are compared.
 */
function apart<T extends Readonly<Rect>>(areas: readonly T[]): T[] {
  const kept = new Set<T>()
  /** Areas met last over each stretch of columns, from left to right; no two share a column. */
  const open: T[] = []
  for (const area of areas.toSorted((a, b) => a.r1 - b.r1)) {
    let low = 0
    let high = open.length
    while (low < high) {
      const middle = (low + high) >>> 1
      if (open[middle]!.c2 < area.c1) low = middle + 1
      else high = middle
    }
    let end = low
    while (end < open.length && open[end]!.c1 <= area.c2 && open[end]!.r2 < area.r1) end++
    if (end < open.length && open[end]!.c1 <= area.c2) {
      open.splice(low, end - low)
      continue
    }
    open.splice(low, end - low, area)
    kept.add(area)
  }
  return kept.size === areas.length ? [...areas] : areas.filter(area => kept.has(area))
}

export const merges = (saved: unknown): Rect[] => apart(listOf(saved, isRect))

/**
 * Columns without a name that the tables of a sheet may have together: a file that leaves out more is made to do harm.
 */
const MOST_NAMELESS = 100_000

/** The tables that can stand on one sheet; `named` tells how many columns a file names of each. */
export function standingTables<T extends Readonly<Rect>>(tables: readonly T[], named: (table: T) => number): T[] {
  let nameless = 0
  return apart(tables).filter(table => {
    const missing = Math.max(table.c2 - table.c1 + 1 - named(table), 0)
    if (nameless + missing > MOST_NAMELESS) return false
    nameless += missing
    return true
  })
}
export const tables = (saved: unknown): Table[] =>
  standingTables(listOf(saved, isTable), ({ columns }) => (Array.isArray(columns) ? columns.length : 0)).map(tableOf)

// ---- the view and the printed page ----

const count = (data: unknown): number => (isSize(data) ? data : 0)

export const freeze = (saved: unknown): { rows: number; cols: number } | undefined =>
  isRecord(saved) ? { rows: isRow(saved.rows) ? saved.rows : 0, cols: isCol(saved.cols) ? saved.cols : 0 } : undefined

export const view = (saved: unknown): SheetView | undefined =>
  isRecord(saved) ? { top: count(saved.top), left: count(saved.left) } : undefined

export function split(saved: unknown): SplitPanes | undefined {
  if (!isRecord(saved)) return undefined
  const { h, w, top, left } = saved
  return count(h) || count(w) ? { h: count(h), w: count(w), top: count(top), left: count(left) } : undefined
}

export const background = (saved: unknown): Background | undefined =>
  isRecord(saved) && isText(saved.src) ? { src: saved.src } : undefined

export function pageBreaks(saved: unknown): PageBreaks | undefined {
  if (!isRecord(saved)) return undefined
  const lines = (data: unknown, isLine: (i: unknown) => i is number): number[] =>
    Array.isArray(data) ? [...new Set(data.filter(isLine))] : []
  return { rows: lines(saved.rows, isRow), cols: lines(saved.cols, isCol) }
}

// ---- analysis ----

export function advancedFilter(saved: unknown): AdvancedFilter | undefined {
  if (!isRect(saved) || !isRecord(saved)) return undefined
  const { r1, c1, r2, c2, crit, unique }: { [field: string]: unknown } & Rect = saved
  return { r1, c1, r2, c2, crit: isRect(crit) ? copyOf(crit) : null, unique: unique === true }
}

const isPlace = (data: unknown): data is { r: number; c: number } => isAt(data)

function scenarioOf(saved: unknown): Scenario | null {
  if (!isRecord(saved) || !Array.isArray(saved.cells)) return null
  const { name, comment } = saved
  const cells = saved.cells.flatMap((cell: unknown) => {
    if (!isPlace(cell)) return []
    const { r, c, v }: { r: number; c: number; v?: unknown } = cell
    return [{ r, c, v: typeof v === 'number' || typeof v === 'boolean' || isText(v) ? v : null }]
  })
  return { name: isText(name) ? name : '', cells, comment: isText(comment) ? comment : '' }
}
export const scenarios = (saved: unknown): Scenario[] =>
  Array.isArray(saved) ? saved.map(scenarioOf).filter(scenario => scenario !== null) : []

function dataTableOf(saved: unknown): DataTable | null {
  if (!isRect(saved) || saved.r1 === saved.r2 || saved.c1 === saved.c2) return null
  const { r1, c1, r2, c2, row, col, id }: Rect & { row?: unknown; col?: unknown; id?: unknown } = saved
  const inputOf = (input: unknown): DataTable['row'] => (isPlace(input) ? { r: input.r, c: input.c } : null)
  const table = { r1, c1, r2, c2, row: inputOf(row), col: inputOf(col), ...(isText(id) && { id }) }
  return table.row || table.col ? table : null
}
export const dataTables = (saved: unknown): DataTable[] =>
  Array.isArray(saved) ? saved.map(dataTableOf).filter(table => table !== null) : []
