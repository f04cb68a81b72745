// The cells that a pivot table shows, worked out from its source; placed from the pivot's own corner.
import type { CellValue } from '../../types.ts'
import type { PivotRecord } from '../../workbook/records.ts'
import type { Workbook } from '../../workbook/workbook.ts'
import { fieldItems, pivotTests } from './filter.ts'
import {
  fieldCaption,
  groupOf,
  hiddenOf,
  type Pivot,
  type PivotSource,
  type PivotValue,
  pivotOf,
  type SourceRow,
  valCaption,
} from './records.ts'
import { labeler, pivotSource } from './source.ts'
import { acc, add, result, type Total } from './totals.ts'
import { type Axis, ItemTree, type TreeNode } from './tree.ts'

export type PivotCellKind =
  | 'filterLabel'
  | 'filterValue'
  | 'corner'
  | 'colCaption'
  | 'rowCaption'
  | 'colHead'
  | 'grandHead'
  | 'parentLabel'
  | 'rowLabel'
  | 'subLabel'
  | 'grandLabel'
  | 'value'
  | 'subtotal'
  | 'grand'
export interface PivotCell {
  r: number
  c: number
  v: string | number | null
  kind: PivotCellKind
  /** Number format of values. */
  fmt?: string
  /** Depth of a compact label. */
  indent?: number
  /** The field that a filter's cell filters. */
  field?: string
}
/** The items and the value field behind a cell: keys of the row and column items, and the place of the value. */
export interface PivotHit {
  rp: readonly string[]
  cp: readonly string[]
  vi: number
}
export interface PivotResult {
  cells: PivotCell[]
  h: number
  w: number
  /** First row of the headers, below the report filters. */
  top: number
  /** Columns that hold row labels. */
  labelCols: number
  /** Value cells by row, comma and column. */
  map: Map<string, PivotHit>
  src: PivotSource
  warn?: string
  /** There is nothing to show yet. */
  empty: boolean
}

const GONE = "The PivotTable's source data is gone. Use Change Data Source to pick new data."

// ---- totals ----

/** Totals of every value field by row item and column item. */
class Totals {
  private readonly byRow: Map<number, Total[]>[] = []
  private readonly values: readonly { at: number; distinct: boolean }[]
  constructor(source: PivotSource, vals: readonly PivotValue[]) {
    this.values = vals.map(({ f, fn }) => ({ at: source.fields.indexOf(f), distinct: fn === 'distinct' }))
  }
  add(rowPath: readonly TreeNode[], colPath: readonly TreeNode[], row: readonly CellValue[]): void {
    for (const { id } of rowPath) {
      const byColumn = (this.byRow[id] ??= new Map())
      for (const { id: column } of colPath) {
        let totals = byColumn.get(column)
        if (!totals) byColumn.set(column, (totals = this.values.map(({ distinct }) => acc(distinct))))
        for (let i = 0; i < totals.length; i++) add(totals[i]!, row[this.values[i]!.at] ?? null)
      }
    }
  }
  get(row: TreeNode, column: TreeNode, value: number): Total | undefined {
    return this.byRow[row.id]?.get(column.id)?.[value]
  }
}

// ---- columns ----

interface Slot {
  kind: 'leaf' | 'subtotal' | 'grand'
  node: TreeNode
  labels: readonly string[]
  /** Place of the value field; -1 without any. */
  vi: number
}

function slotsOf(pivot: Pivot, tree: ItemTree, hasColumns: boolean, vals: readonly PivotValue[]): Slot[] {
  const slots: Slot[] = []
  const put = (kind: Slot['kind'], node: TreeNode, labels: readonly string[]): void => {
    if (vals.length === 0) slots.push({ kind, node, labels, vi: -1 })
    for (const [vi, value] of vals.entries()) {
      slots.push({ kind, node, labels: vals.length > 1 ? [...labels, valCaption(value)] : labels, vi })
    }
  }
  const walk = (node: TreeNode): void => {
    if (node.children.size === 0) {
      put('leaf', node, node.labels)
      return
    }
    for (const child of node.children.values()) walk(child)
    if (node !== tree.root && pivot.subtotals !== false) {
      put('subtotal', node, [...node.labels.slice(0, -1), `${node.labels.at(-1)} Total`])
    }
  }
  if (!hasColumns) put('leaf', tree.root, [])
  else {
    for (const child of tree.root.children.values()) walk(child)
    if (pivot.grandCols !== false) put('grand', tree.root, ['Grand Total'])
  }
  return slots
}

// ---- the layout ----

class Layout {
  readonly cells: PivotCell[] = []
  readonly map = new Map<string, PivotHit>()
  row = 0
  top = 0
  readonly labelCols: number
  private readonly slots: readonly Slot[]
  private readonly totals: Totals
  private readonly pivot: Pivot
  private readonly source: PivotSource
  private readonly rowTree: ItemTree
  private readonly colTree: ItemTree

  constructor(pivot: Pivot, source: PivotSource, rowTree: ItemTree, colTree: ItemTree, totals: Totals) {
    this.pivot = pivot
    this.source = source
    this.rowTree = rowTree
    this.colTree = colTree
    this.totals = totals
    const { rows, cols, vals } = pivot
    this.slots = slotsOf(pivot, colTree, cols.length > 0, vals)
    if (rows.length > 0) this.labelCols = this.isTabular ? rows.length : 1
    else this.labelCols = cols.length > 0 || vals.length > 0 ? 1 : 0
  }
  private get isTabular(): boolean {
    return this.pivot.layout === 'tabular'
  }
  put(c: number, v: PivotCell['v'], kind: PivotCellKind, more: Partial<PivotCell> = {}): void {
    this.cells.push({ r: this.row, c, v, kind, ...more })
  }

  filters(shown: (field: string) => string): void {
    const { filters } = this.pivot
    for (const field of filters) {
      this.put(0, fieldCaption(field), 'filterLabel')
      this.put(1, shown(field), 'filterValue', { field })
      this.row++
    }
    if (filters.length > 0) this.row++
    this.top = this.row
  }

  headers(): void {
    const { rows, cols, vals } = this.pivot
    if (cols.length > 0) this.columnHeaders()
    else if (rows.length > 0 || vals.length > 0) {
      if (rows.length > 0) this.rowCaptions()
      if (vals.length > 0) {
        for (const [i, { vi }] of this.slots.entries()) this.put(this.labelCols + i, valCaption(vals[vi]!), 'colHead')
      }
      this.row++
    }
  }
  private columnHeaders(): void {
    const { cols, vals } = this.pivot
    this.put(0, vals.length === 1 ? valCaption(vals[0]!) : '', 'corner')
    this.put(this.labelCols, 'Column Labels', 'colCaption')
    const levels = cols.length + (vals.length > 1 ? 1 : 0)
    for (let level = 0; level < levels; level++) {
      this.row++
      if (level === levels - 1) this.rowCaptions()
      for (const [i, slot] of this.slots.entries()) {
        if (level < levels - 1 && !startsRun(this.slots[i - 1], slot, level)) continue
        this.put(this.labelCols + i, slot.labels[level] ?? '', slot.kind === 'grand' ? 'grandHead' : 'colHead')
      }
    }
    this.row++
  }
  private rowCaptions(): void {
    const { rows } = this.pivot
    if (rows.length === 0) this.put(0, '', 'rowCaption')
    else if (!this.isTabular) this.put(0, 'Row Labels', 'rowCaption')
    else for (const [i, field] of rows.entries()) this.put(i, fieldCaption(field), 'rowCaption')
  }

  body(): void {
    const { rows, cols, vals, grandRows } = this.pivot
    const { root } = this.rowTree
    if (rows.length > 0) {
      if (this.isTabular) this.tabular(root, 0)
      else this.compact(root, 0)
      if (grandRows === false) return
      this.put(0, 'Grand Total', 'grandLabel')
    } else {
      if (vals.length === 0) return
      const caption = cols.length === 0 ? 'Total' : vals.length === 1 ? valCaption(vals[0]!) : 'Values'
      this.put(0, caption, 'grandLabel')
    }
    this.values(root, 'grand')
  }
  private compact(node: TreeNode, indent: number): void {
    for (const child of node.children.values()) {
      const isParent = child.children.size > 0
      this.put(0, child.item!.label, isParent ? 'parentLabel' : 'rowLabel', { indent })
      this.values(child, isParent ? 'subtotal' : 'value')
      this.compact(child, indent + 1)
    }
  }
  private tabular(node: TreeNode, depth: number): void {
    for (const child of node.children.values()) {
      const { label } = child.item!
      if (child.children.size === 0) {
        this.put(depth, label, 'rowLabel')
        this.values(child, 'value')
        continue
      }
      // It stands in the row of its first item, which is the next one written.
      this.put(depth, label, 'parentLabel')
      this.tabular(child, depth + 1)
      if (this.pivot.subtotals === false) continue
      this.put(depth, `${label} Total`, 'subLabel')
      this.values(child, 'subtotal')
    }
  }
  /** The value cells of a row, which ends with them. */
  private values(node: TreeNode, rowKind: 'value' | 'subtotal' | 'grand'): void {
    const isBlank = rowKind === 'subtotal' && this.pivot.subtotals === false
    for (const [i, slot] of this.slots.entries()) {
      if (slot.vi < 0) continue
      const c = this.labelCols + i
      const kind =
        rowKind === 'grand' || slot.kind === 'grand' ? 'grand' : slot.kind === 'subtotal' ? 'subtotal' : rowKind
      this.put(c, isBlank ? null : this.shown(node, slot), kind, { fmt: this.formatOf(slot.vi) })
      this.map.set(`${this.row},${c}`, { rp: node.keys, cp: slot.node.keys, vi: slot.vi })
    }
    this.row++
  }
  private valueOf(row: TreeNode, column: TreeNode, vi: number): number | null {
    const total = this.totals.get(row, column, vi)
    return total ? result(total, this.pivot.vals[vi]!.fn) : null
  }
  private shown(row: TreeNode, { node, vi }: Slot): number | null {
    const value = this.valueOf(row, node, vi)
    const { show = 'normal' } = this.pivot.vals[vi]!
    if (value === null || !PERCENTAGES.has(show)) return value
    const whole = this.valueOf(
      show === 'pctRow' ? row : this.rowTree.root,
      show === 'pctCol' ? node : this.colTree.root,
      vi,
    )
    return whole ? value / whole : null
  }
  private formatOf(vi: number): string {
    const { f, fn = 'sum', show = 'normal' } = this.pivot.vals[vi]!
    if (show !== 'normal') return '0.00%'
    return COUNTS.has(fn) ? 'General' : (this.source.fmts[this.source.fields.indexOf(f)] ?? 'General')
  }
}
const PERCENTAGES = new Set(['pctGrand', 'pctCol', 'pctRow'])
const COUNTS = new Set(['count', 'countNums', 'distinct'])

/** Whether a slot's label on a level begins anew, beside that of the slot before it. */
function startsRun(before: Slot | undefined, slot: Slot, level: number): boolean {
  if (before?.kind !== slot.kind) return true
  for (let i = 0; i <= level; i++) if (before.labels[i] !== slot.labels[i]) return true
  return false
}

// ---- interfaces ----

/** The pivot table with those of its fields that its source has. */
export function fieldsHeld(pivot: Pivot, { fields }: PivotSource): Pivot {
  const has = (field: string): boolean => fields.includes(field)
  const { rows, cols, filters, vals } = pivot
  return {
    ...pivot,
    rows: rows.filter(has),
    cols: cols.filter(has),
    filters: filters.filter(has),
    vals: vals.filter(({ f }) => has(f)),
  }
}

const axesOf = (pivot: Pivot, source: PivotSource, fields: readonly string[]): Axis[] =>
  fields.map(field => ({ at: source.fields.indexOf(field), label: labeler(source, field, groupOf(pivot, field)) }))

/** What the cell of a report filter shows. */
function filterText(wb: Workbook, pivot: Pivot, source: PivotSource, field: string): string {
  const hidden = new Set(hiddenOf(pivot, field).map(label => label.toLowerCase()))
  if (hidden.size === 0) return '(All)'
  const left = fieldItems(wb, pivot, field, source).filter(label => !hidden.has(label.toLowerCase()))
  return left.length === 1 ? left[0]! : '(Multiple Items)'
}

/** The cells of a pivot table over the workbook's current values, or why there are none. */
export function computePivot(wb: Workbook, record: PivotRecord): PivotResult | { error: string } {
  const source = pivotSource(wb, record)
  if (!source) return { error: GONE }
  const pivot = fieldsHeld(pivotOf(record), source)
  const { rows, cols, vals } = pivot
  const rowTree = new ItemTree(axesOf(pivot, source, rows))
  const colTree = new ItemTree(axesOf(pivot, source, cols))
  const totals = new Totals(source, vals)
  const passes = pivotTests(wb, pivot, source)
  for (const { row } of source.rows) {
    if (passes(row)) totals.add(rowTree.place(row), colTree.place(row), row)
  }
  rowTree.sort()
  colTree.sort()
  const layout = new Layout(pivot, source, rowTree, colTree, totals)
  layout.filters(field => filterText(wb, pivot, source, field))
  layout.headers()
  layout.body()
  const { cells, row, top, labelCols, map } = layout
  let w = 1
  for (const { c } of cells) if (c >= w) w = c + 1
  return {
    cells,
    h: Math.max(1, row),
    w,
    top,
    labelCols,
    map,
    src: source,
    ...(source.warn !== undefined && { warn: source.warn }),
    empty: rows.length === 0 && cols.length === 0 && vals.length === 0,
  }
}

/** The records behind a value cell, in their order; null when the source is gone. */
export function drillRows(
  wb: Workbook,
  record: PivotRecord,
  { rp, cp }: Pick<PivotHit, 'rp' | 'cp'>,
): { src: PivotSource; rows: SourceRow[] } | null {
  const source = pivotSource(wb, record)
  if (!source) return null
  const pivot = fieldsHeld(pivotOf(record), source)
  const passes = pivotTests(wb, pivot, source)
  const axes = [
    ...axesOf(pivot, source, pivot.rows.slice(0, rp.length)).map((axis, i) => ({ ...axis, key: rp[i] })),
    ...axesOf(pivot, source, pivot.cols.slice(0, cp.length)).map((axis, i) => ({ ...axis, key: cp[i] })),
  ]
  const rows = source.rows.filter(
    ({ row }) => passes(row) && axes.every(({ at, label, key }) => label(row[at] ?? null).key === key),
  )
  return { src: source, rows }
}
