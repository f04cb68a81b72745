// What a user means by a cell of a pivot table: an item that can be folded, a caption that can be typed over, or the
// field that a sorting command sorts.
import { foldCase } from '../../core/index.ts'
import { holdsCell } from '../../core/rects.ts'
import type { CellValue, Rect } from '../../types.ts'
import {
  type FieldSort,
  ofField,
  type Pivot,
  type PivotCaptions,
  type PivotLayout,
  valCaption,
} from '../../workbook/pivot-records.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import type { Workbook } from '../../workbook/workbook.ts'
import { computePivot, type PivotCell, type PivotResult } from './compute.ts'
import { itemsByPlace } from './filter.ts'
import { labeler } from './items.ts'

/** A cell of a pivot table as its last layout should have written it. */
export interface PivotPart {
  cell: PivotCell
  result: PivotResult
  /** The sheet shows something else: the source has changed since, or another program laid the table out. */
  isOld: boolean
}

const isSame = (shown: CellValue, v: PivotCell['v']): boolean => (shown ?? '') === (v ?? '')

/** What a cell of a pivot table shows; null for a blank one, or when the table can't be computed. */
export function partAt(sheet: Sheet, pivot: Pivot, r: number, c: number): PivotPart | null {
  const result = computePivot(sheet.wb, pivot)
  if ('error' in result) return null
  const { anchor } = pivot
  const cell = result.cells.find(own => own.r === r - anchor.r && own.c === c - anchor.c)
  return cell ? { cell, result, isOld: !isSame(sheet.getValue(r, c), cell.v) } : null
}

/** An item of a field, by its label. */
export interface PivotItem {
  field: string
  label: string
}

const ITEM_KINDS = new Set<PivotCell['kind']>(['parentLabel', 'rowLabel', 'colHead'])

/** The item that a cell names. */
function itemIn({ kind, v, field, label }: PivotCell, { src }: PivotResult): PivotItem | null {
  if (!ITEM_KINDS.has(kind) || field === undefined || v === null || v === '') return null
  return { field, label: label ?? (typeof v === 'number' ? labeler(src, field)(v).label : String(v)) }
}
export const itemAt = ({ cell, result }: PivotPart): PivotItem | null => itemIn(cell, result)

/** The items of a field that some cells of the sheet name. */
export function itemsAmong({ anchor }: Pivot, { result }: PivotPart, field: string, rects: readonly Rect[]): string[] {
  const named = result.cells.filter(({ r, c }) => rects.some(rect => holdsCell(rect, anchor.r + r, anchor.c + c)))
  return named.flatMap(cell => {
    const item = itemIn(cell, result)
    return item?.field === field ? [item.label] : []
  })
}

/** The labels of a field's items in the order in which the table shows them, whatever is hidden. */
export function itemsInOrder(wb: Workbook, pivot: Pivot, field: string): string[] {
  const items = itemsByPlace(wb, pivot, field)
  const result = ofField(pivot.sort, field)?.v === undefined ? null : computePivot(wb, pivot)
  if (!result || 'error' in result) return items
  const shown = result.cells.map(cell => itemIn(cell, result))
  return [...new Set([...shown.flatMap(item => (item?.field === field ? [item.label] : [])), ...items])]
}

/** Whether a field has others inside it, so that its items can be folded. */
export const hasInner = ({ rows, cols }: PivotLayout, field: string): boolean =>
  [rows, cols].some(fields => fields.includes(field) && fields.at(-1) !== field)

/** Folds the item that a label stands for, or unfolds it; null when nothing is inside it. */
export function withFolded(pivot: Pivot, part: PivotPart): Pivot['folded'] | null {
  const { folded } = pivot
  const item = itemAt(part)
  if (!item || !hasInner(pivot, item.field)) return null
  const before = ofField(folded, item.field) ?? []
  const others = before.filter(label => foldCase(label) !== foldCase(item.label))
  return { ...folded, [item.field]: others.length < before.length ? others : [...before, item.label] }
}

/** The caption that a cell shows and that a user can replace. */
export function captionAt(pivot: Pivot, { cell: { kind, field, v } }: PivotPart): keyof PivotCaptions | null {
  if (field !== undefined || v === null || v === '') return null
  if (kind === 'rowCaption') return 'rows'
  if (kind === 'colCaption') return 'cols'
  // Values are named by their own fields.
  if (kind === 'grandLabel') return pivot.rows.length > 0 ? 'total' : null
  return kind === 'grandHead' && pivot.vals.length < 2 ? 'total' : null
}

/** The place in `vals` of the value field that a cell sums up or stands above; null for other cells. */
export function valueAt({ vals }: Pivot, { cell: { r, c, kind, field }, result }: PivotPart): number | null {
  const isAbove = (kind === 'colHead' && field === undefined) || kind === 'grandHead'
  const hit = result.hitAt(isAbove ? result.h - 1 : r, c)
  const held = vals.filter(({ f, measure }) => measure || result.src.fields.includes(f))
  return hit && vals.indexOf(held[hit.vi]!)
}

/**
 * The places in `vals` of the value fields among some cells, of which whole columns may be given; null without any, or
 * when something else stands there as well.
 */
export function valuesAmong(sheet: Sheet, pivot: Pivot, rects: readonly Rect[]): ReadonlySet<number> | null {
  const { anchor, out, vals } = pivot
  const result = computePivot(sheet.wb, pivot)
  if (!out || 'error' in result) return null
  const held = vals.filter(({ f, measure }) => measure || result.src.fields.includes(f))
  const found = new Set<number>()
  for (const rect of rects) {
    let isOther = false
    sheet.eachValue(rect, (_, r, c) => (isOther ||= !holdsCell(out, r, c)))
    if (isOther) return null
    const last = Math.min(rect.r2, out.r2)
    for (let c = Math.max(rect.c1, out.c1); c <= Math.min(rect.c2, out.c2); c++) {
      const hit = result.hitAt(last - anchor.r, c - anchor.c)
      if (hit) found.add(vals.indexOf(held[hit.vi]!))
    }
  }
  return found.size > 0 ? found : null
}

/** The place in `vals` of the value field whose name a cell shows; null for other cells. */
export function namedValueAt(pivot: Pivot, part: PivotPart): number | null {
  const { kind, v } = part.cell
  const vi = kind === 'colHead' ? valueAt(pivot, part) : null
  return vi !== null && v === valCaption(pivot, pivot.vals[vi]!) ? vi : null
}

/**
 * How a field is sorted after a sorting command at a cell: by its labels, or by the totals that the cell is one of.
 * Headings stand for the outermost items.
 */
export function sortAt(pivot: Pivot, part: PivotPart, desc: boolean): { field: string; sort: FieldSort } | null {
  const { cell, result } = part
  const { rows, cols } = pivot
  const direction = desc ? { desc } : {}
  const hit = result.hitAt(cell.r, cell.c)
  const v = valueAt(pivot, part)
  if (v === null) {
    const field =
      cell.field ?? (cell.kind === 'rowCaption' ? rows[0] : cell.kind === 'colCaption' ? cols[0] : undefined)
    return field === undefined ? null : { field, sort: direction }
  }
  // The innermost items that stand in the cell's row; on the row of totals those of the columns.
  const field = rows[Math.max(0, (hit?.rp.length ?? 0) - 1)] ?? cols[Math.max(0, (hit?.cp.length ?? 0) - 1)]
  return field === undefined ? null : { field, sort: { v, ...direction } }
}
