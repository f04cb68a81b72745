// The cells that a pivot table shows, worked out from its source; placed from the pivot's own corner.
import { foldCase } from '../../core/index.ts'
import { summaryFormat } from '../../format/index.ts'
import type { CellValue } from '../../types.ts'
import { groupOf, itemNameOf, type PivotLayout, type PivotValue } from '../../workbook/pivot-records.ts'
import type { Workbook } from '../../workbook/workbook.ts'
import { type Filtered, leftOut, losesDays, passingRecords } from './filter.ts'
import { type FieldItems, itemsOf } from './items.ts'
import { Layout, type PivotCell, type PivotCellValue, type PivotHit, type ShownValue } from './layout.ts'
import { ordersOf } from './order.ts'
import { type PivotHead, type PivotSource, pivotSource } from './source.ts'
import { addUp } from './totals.ts'
import { AxisTree, keysOf, type TreeNode } from './tree.ts'

export type { PivotCell, PivotCellKind, PivotHit } from './layout.ts'

export interface PivotResult {
  cells: PivotCell[]
  h: number
  w: number
  /** First row of the headers, below the report filters. */
  top: number
  /** Columns that hold row labels. */
  labelCols: number
  /** What a value cell sums up; null for any other cell. */
  hitAt(r: number, c: number): PivotHit | null
  src: PivotSource
  warn?: string
  /** There is nothing to show yet. */
  empty: boolean
}

const GONE = "The PivotTable's source data is gone. Use Change Data Source to pick new data."

/** Said of a pivot table with more cells than the window's memory has room for. */
export const TOO_LARGE = 'This PivotTable would be too large. Move a field with many items out of the columns.'
const MOST_CELLS = 16_000_000

/** How many rows or columns a tree takes; folded items have none inside. */
const linesOf = ({ children }: TreeNode): number => children.reduce((sum, child) => sum + linesOf(child), 1)

// ---- fields ----

/** What of a pivot table its source has. */
export function fieldsHeld<T extends PivotLayout>(
  layout: T,
  source: PivotHead | PivotSource,
): T & { filters: string[] } {
  const { fields } = source
  const has = (field: string): boolean => fields.includes(field)
  const model = 'model' in source ? source.model : undefined
  const hasValue = ({ f, measure }: PivotValue): boolean => (measure ? typeof model?.formatOf(f) === 'string' : has(f))
  const { rows, cols, filters = [], vals } = layout
  return {
    ...layout,
    rows: rows.filter(has),
    cols: cols.filter(has),
    filters: filters.filter(has),
    vals: vals.filter(hasValue),
  }
}

/** The items of a field under the pivot table's grouping. */
const fieldOf = (source: PivotSource, layout: PivotLayout, field: string): FieldItems =>
  itemsOf(source, source.fields.indexOf(field), groupOf(layout, field))

// ---- values ----

const PERCENTAGES = new Set(['pctGrand', 'pctCol', 'pctRow'])

/** The number format of a value field. */
export function valueFormat(value: PivotValue, source: PivotHead & Partial<PivotSource>): string {
  const { f, fn = 'sum', show = 'normal', fmt, measure } = value
  if (fmt) return fmt
  if (show !== 'normal') return '0.00%'
  if (measure) return source.model?.formatOf(f) || 'General'
  return summaryFormat(fn, source.fmts[source.fields.indexOf(f)]) ?? 'General'
}

/** Gives the total of a value field at the crossing of two nodes. */
type TotalAt = (row: number, col: number, vi: number) => PivotCellValue

/** The values as they are shown, shares of totals included. */
function shownValues(vals: readonly PivotValue[], source: PivotSource, totalAt: TotalAt) {
  const formats = vals.map(value => valueFormat(value, source))
  return (row: TreeNode, col: TreeNode, vi: number): ShownValue => {
    const fmt = formats[vi]!
    const v = totalAt(row.id, col.id, vi)
    const { show = 'normal' } = vals[vi]!
    if (typeof v !== 'number' || !PERCENTAGES.has(show)) return { v, fmt }
    const whole = totalAt(show === 'pctRow' ? row.id : 0, show === 'pctCol' ? col.id : 0, vi)
    return { v: typeof whole === 'number' && whole !== 0 ? v / whole : null, fmt }
  }
}

/** What the cell of a report filter shows, when some labels are left out. */
function filterLabel(source: PivotSource, layout: PivotLayout, field: string, out: readonly string[]): string | number {
  const hidden = new Set(out.map(foldCase))
  if (hidden.size === 0) return '(All)'
  const { items } = fieldOf(source, layout, field)
  const left = items.filter(({ label }) => !hidden.has(foldCase(label)))
  // The data may no longer have what was left out.
  if (left.length > 0 && left.length === items.length) return '(All)'
  const [only] = left
  if (!only || left.length > 1) return '(Multiple Items)'
  return itemNameOf(layout, field, only.label) ?? only.value
}

// ---- interfaces ----

/** The cells of a pivot table over the workbook's current values, or why there are none. */
export function computePivot(wb: Workbook, record: Filtered): PivotResult | { error: string } {
  const source = pivotSource(wb, record)
  if (!source) return { error: GONE }
  const pivot = fieldsHeld(record, source)
  const { rows, cols, vals } = pivot
  const passing = passingRecords(wb, pivot, source)
  const axisOf = (fields: readonly string[]): { items: FieldItems[]; tree: AxisTree } => {
    const axis = source.model?.axis(pivot, fields) ?? { source, passing }
    const items = fields.map(field => fieldOf(axis.source, pivot, field))
    return { items, tree: new AxisTree(items, axis.source.size, axis.passing) }
  }
  const { items: rowItems, tree: rowTree } = axisOf(rows)
  const { items: colItems, tree: colTree } = axisOf(cols)
  const ofModel = source.model?.values(pivot, vals)
  const totalAt: TotalAt = ofModel
    ? (row, col, vi) => ofModel(rowTree.keysOf(row), colTree.keysOf(col), vi)
    : addUp(source, vals, rowTree, colTree, passing)
  const placeOf = (value: PivotValue): number => vals.indexOf(value)
  const total = (row: number, col: number, value: PivotValue): PivotCellValue =>
    placeOf(value) < 0 ? null : totalAt(row, col, placeOf(value))
  const hasValue = (row: number, col: number): boolean => vals.some((_, vi) => totalAt(row, col, vi) !== null)
  const hasValues = ofModel && vals.length > 0
  const inRow = hasValues ? (row: number) => colTree.some(col => hasValue(row, col)) : null
  const inCol = hasValues ? (col: number) => rowTree.some(row => hasValue(row, col)) : null
  const shownRows = rowTree.shown(
    ordersOf(record, rows, rowItems, (node, value) => total(node, 0, value)),
    inRow,
  )
  const shownCols = colTree.shown(
    ordersOf(record, cols, colItems, (node, value) => total(0, node, value)),
    inCol,
  )
  if (linesOf(shownRows) * linesOf(shownCols) * Math.max(1, vals.length) > MOST_CELLS) return { error: TOO_LARGE }
  const layout = new Layout({
    pivot,
    rows: shownRows,
    cols: shownCols,
    valueAt: shownValues(vals, source, totalAt),
    filterLabel(field) {
      const label = filterLabel(source, pivot, field, leftOut(wb, pivot, field))
      return label === '(All)' && losesDays(wb, pivot, source, field) ? '(Multiple Items)' : label
    },
  })
  const { cells, row, top, labelCols } = layout
  let w = 1
  for (const { c } of cells) if (c >= w) w = c + 1
  const warn = source.model?.warn
  return {
    cells,
    h: Math.max(1, row),
    w,
    top,
    labelCols,
    hitAt(r, c) {
      const hit = layout.hitAt(r, c)
      return hit && { rp: keysOf(hit.row), cp: keysOf(hit.col), vi: hit.vi }
    },
    src: source,
    ...(warn !== undefined && { warn }),
    empty: rows.length === 0 && cols.length === 0 && vals.length === 0,
  }
}

/** A record of a source. */
export interface SourceRow {
  /** Row of the sheet, or of the data model's base table. */
  r: number
  /** A value for each field. */
  row: readonly CellValue[]
}

/** The records behind a value cell, in their order; null when the source is gone. */
export function drillRows(
  wb: Workbook,
  record: Filtered,
  { rp, cp }: Pick<PivotHit, 'rp' | 'cp'>,
): { src: PivotSource; rows: SourceRow[] } | null {
  const source = pivotSource(wb, record)
  if (!source) return null
  const pivot = fieldsHeld(record, source)
  const passing = passingRecords(wb, pivot, source)
  const axes = [
    ...rp.map((key, i) => ({ key, field: pivot.rows[i]! })),
    ...cp.map((key, i) => ({ key, field: pivot.cols[i]! })),
  ].map(({ key, field }) => {
    const { items, codes } = fieldOf(source, pivot, field)
    return { codes, code: items.findIndex(item => item.key === key) }
  })
  const rows: SourceRow[] = []
  for (let i = 0; i < source.size; i++) {
    if (passing && passing[i] === 0) continue
    if (!axes.every(({ codes, code }) => codes[i] === code)) continue
    rows.push({ r: source.rowOf(i), row: source.fields.map((_, at) => source.values(at)[i]!) })
  }
  return { src: source, rows }
}
