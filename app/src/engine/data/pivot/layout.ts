// Where the items and totals of a pivot table stand, counted from its own corner.
import { itemNameOf, nameOf, type PivotLayout, valCaption } from '../../workbook/pivot-records.ts'
import type { TreeNode } from './tree.ts'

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
export type PivotCellValue = string | number | boolean | null

export interface PivotCell {
  r: number
  c: number
  v: PivotCellValue
  kind: PivotCellKind
  /** Number format of a number. */
  fmt?: string
  /** Depth of a compact label. */
  indent?: number
  /** The field whose item a label names, or that a filter's cell filters. */
  field?: string
  /** The item's own label, where it is called otherwise. */
  label?: string
}

/** The items and the value field behind a cell: keys of the row and column items, and the place of the value. */
export interface PivotHit {
  rp: readonly string[]
  cp: readonly string[]
  vi: number
}

/** What a header or label cell holds. */
interface Label {
  v: string | number
  fmt?: string
  label?: string
}
const labelOf = ({ item }: TreeNode, pivot: PivotLayout, field: string | undefined): Label => {
  const { value, fmt, label } = item!
  const name = field === undefined ? undefined : itemNameOf(pivot, field, label)
  if (name !== undefined) return { v: name, label }
  return fmt === undefined || fmt === 'General' ? { v: value } : { v: value, fmt }
}

/** A column of values. */
interface Slot {
  kind: 'leaf' | 'subtotal' | 'grand'
  node: TreeNode
  /** What stands above it, the outermost first. */
  labels: readonly Label[]
  /** Place of the value field; -1 without any. */
  vi: number
}

/** A value with its number format. */
export interface ShownValue {
  v: PivotCellValue
  fmt: string
}

/** What a layout is made of; `pivot` has only fields that its source has. */
export interface LayoutParts {
  pivot: PivotLayout
  rows: TreeNode
  cols: TreeNode
  valueAt(row: TreeNode, col: TreeNode, vi: number): ShownValue
  filterLabel(field: string): string | number
}

const GRAND_TOTAL = 'Grand Total'

function slotsOf({ pivot, cols: root }: LayoutParts): Slot[] {
  const { cols, vals, subtotals, grandCols, captions } = pivot
  const slots: Slot[] = []
  const put = (kind: Slot['kind'], node: TreeNode, labels: readonly Label[]): void => {
    if (vals.length === 0) slots.push({ kind, node, labels, vi: -1 })
    for (const [vi, value] of vals.entries()) {
      slots.push({ kind, node, labels: vals.length > 1 ? [...labels, { v: valCaption(pivot, value) }] : labels, vi })
    }
  }
  const walk = (node: TreeNode, outer: readonly Label[]): void => {
    const own = labelOf(node, pivot, cols[outer.length])
    const labels = [...outer, own]
    if (node.children.length === 0) {
      put('leaf', node, labels)
      return
    }
    for (const child of node.children) walk(child, labels)
    if (subtotals !== false)
      put('subtotal', node, [...outer, { v: `${own.label === undefined ? node.item!.label : own.v} Total` }])
  }
  if (cols.length === 0) put('leaf', root, [])
  else {
    for (const child of root.children) walk(child, [])
    if (grandCols !== false) put('grand', root, [{ v: captions?.total || GRAND_TOTAL }])
  }
  return slots
}

/** Whether a slot's label on a level begins a new run, beside that of the slot before it. */
function startsRun(before: Slot | undefined, slot: Slot, level: number): boolean {
  if (before?.kind !== slot.kind) return true
  for (let i = 0; i <= level; i++) if (before.labels[i]?.v !== slot.labels[i]?.v) return true
  return false
}

export class Layout {
  readonly cells: PivotCell[] = []
  /** The next row to write. */
  row = 0
  /** First row of the headers, below the report filters. */
  top = 0
  /** Columns that hold row labels. */
  readonly labelCols: number
  /** The row items of the rows that hold values. */
  private readonly rowNodes = new Map<number, TreeNode>()
  private readonly slots: readonly Slot[]
  private readonly parts: LayoutParts
  private readonly pivot: PivotLayout

  constructor(parts: LayoutParts) {
    this.parts = parts
    this.pivot = parts.pivot
    this.slots = slotsOf(parts)
    const { rows, cols } = this.pivot
    if (rows.length > 0) this.labelCols = this.isTabular ? rows.length : 1
    else this.labelCols = cols.length > 0 ? 1 : 0
    this.filters()
    this.headers()
    this.body()
  }
  private get isTabular(): boolean {
    return this.pivot.layout === 'tabular'
  }
  private put(c: number, v: PivotCell['v'], kind: PivotCellKind, more: Partial<PivotCell> = {}): void {
    this.cells.push({ r: this.row, c, v, kind, ...more })
  }

  /** The row and column item keys of a value cell; null for any other cell. */
  hitAt(r: number, c: number): { row: TreeNode; col: TreeNode; vi: number } | null {
    const row = this.rowNodes.get(r)
    const slot = this.slots[c - this.labelCols]
    return row && slot && slot.vi >= 0 ? { row, col: slot.node, vi: slot.vi } : null
  }

  private filters(): void {
    const { filters = [] } = this.pivot
    for (const field of filters) {
      this.put(0, nameOf(this.pivot, field), 'filterLabel', { field })
      this.put(1, this.parts.filterLabel(field), 'filterValue', { field })
      this.row++
    }
    if (filters.length > 0) this.row++
    this.top = this.row
  }

  private headers(): void {
    const { rows, cols, vals } = this.pivot
    if (cols.length > 0) this.columnHeaders()
    else if (rows.length > 0 || vals.length > 0) {
      if (rows.length > 0) this.rowCaptions()
      for (const [i, { vi }] of this.slots.entries()) {
        if (vi >= 0) this.put(this.labelCols + i, valCaption(this.pivot, vals[vi]!), 'colHead')
      }
      this.row++
    }
  }
  private columnHeaders(): void {
    const { cols, vals, captions } = this.pivot
    this.put(0, vals.length === 1 ? valCaption(this.pivot, vals[0]!) : '', 'corner')
    if (this.isTabular) {
      for (const [i, field] of cols.entries())
        this.put(this.labelCols + i, nameOf(this.pivot, field), 'colCaption', { field })
    } else this.put(this.labelCols, captions?.cols || 'Column Labels', 'colCaption')
    const levels = cols.length + (vals.length > 1 ? 1 : 0)
    for (let level = 0; level < levels; level++) {
      this.row++
      if (level === levels - 1) this.rowCaptions()
      for (const [i, slot] of this.slots.entries()) {
        if (level < levels - 1 && !startsRun(this.slots[i - 1], slot, level)) continue
        // A total names no item.
        const field = slot.kind === 'leaf' ? cols[level] : undefined
        const more = { ...slot.labels[level], ...(field !== undefined && { field }) }
        this.put(this.labelCols + i, slot.labels[level]?.v ?? '', slot.kind === 'grand' ? 'grandHead' : 'colHead', more)
      }
    }
    this.row++
  }
  private rowCaptions(): void {
    const { rows, captions } = this.pivot
    if (rows.length === 0) this.put(0, '', 'rowCaption')
    else if (!this.isTabular) this.put(0, captions?.rows || 'Row Labels', 'rowCaption')
    else for (const [i, field] of rows.entries()) this.put(i, nameOf(this.pivot, field), 'rowCaption', { field })
  }

  private body(): void {
    const { rows, cols, vals, grandRows, captions } = this.pivot
    const root = this.parts.rows
    if (rows.length > 0) {
      if (this.isTabular) this.tabular(root, 0)
      else this.compact(root, 0)
      if (grandRows === false) return
      this.put(0, captions?.total || GRAND_TOTAL, 'grandLabel')
    } else {
      if (vals.length === 0) return
      if (cols.length > 0) this.put(0, vals.length === 1 ? valCaption(this.pivot, vals[0]!) : 'Values', 'grandLabel')
    }
    this.values(root, 'grand')
  }
  private compact(node: TreeNode, indent: number): void {
    const field = this.pivot.rows[indent]
    for (const child of node.children) {
      const isParent = child.children.length > 0 || child.isFolded
      const { v, ...format } = labelOf(child, this.pivot, field)
      this.put(0, v, isParent ? 'parentLabel' : 'rowLabel', {
        ...format,
        indent,
        ...(field !== undefined && { field }),
      })
      this.values(child, isParent ? 'subtotal' : 'value')
      this.compact(child, indent + 1)
    }
  }
  private tabular(node: TreeNode, depth: number): void {
    const field = this.pivot.rows[depth]
    for (const child of node.children) {
      const { v, ...format } = labelOf(child, this.pivot, field)
      const more = { ...format, ...(field !== undefined && { field }) }
      if (child.children.length === 0) {
        this.put(depth, v, child.isFolded ? 'parentLabel' : 'rowLabel', more)
        this.values(child, child.isFolded ? 'subtotal' : 'value')
        continue
      }
      // It stands in the row of its first item, which is the next one written.
      this.put(depth, v, 'parentLabel', more)
      this.tabular(child, depth + 1)
      if (this.pivot.subtotals === false) continue
      this.put(depth, `${more.label === undefined ? child.item!.label : v} Total`, 'subLabel')
      this.values(child, 'subtotal')
    }
  }
  /** The value cells of a row, which ends with them. */
  private values(node: TreeNode, rowKind: 'value' | 'subtotal' | 'grand'): void {
    const isBlank = rowKind === 'subtotal' && this.pivot.subtotals === false && !node.isFolded
    for (const [i, slot] of this.slots.entries()) {
      if (slot.vi < 0) continue
      const kind =
        rowKind === 'grand' || slot.kind === 'grand' ? 'grand' : slot.kind === 'subtotal' ? 'subtotal' : rowKind
      const { v, fmt } = this.parts.valueAt(node, slot.node, slot.vi)
      this.put(this.labelCols + i, isBlank ? null : v, kind, { fmt })
    }
    this.rowNodes.set(this.row, node)
    this.row++
  }
}
