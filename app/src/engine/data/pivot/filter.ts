// Which records a pivot table shows: its own hidden items, and the slicers and timelines that are tied to it.
import { foldCase, LAST_DAY } from '../../core/index.ts'
import { groupOf, hiddenOf, type PivotLayout, type Slicer, type Timeline } from '../../workbook/pivot-records.ts'
import type { ObjectRecord } from '../../workbook/records.ts'
import type { Workbook } from '../../workbook/workbook.ts'
import { itemsOf, type SortKey } from './items.ts'
import { placesOf } from './order.ts'
import { type PivotSource, pivotSource } from './source.ts'

/** What a pivot table shows, with the id by which slicers and timelines know it. */
export type Filtered = PivotLayout & { id?: string }

export const isControl = (object: ObjectRecord): object is Slicer | Timeline =>
  (object.kind === 'slicer' || object.kind === 'timeline') && typeof object.src === 'object' && object.src !== null

/** All slicers and timelines among some objects, also inside groups. */
export const controlsAmong = (objects: readonly ObjectRecord[]): (Slicer | Timeline)[] =>
  objects.flatMap(object =>
    isControl(object) ? [object] : Array.isArray(object.children) ? controlsAmong(object.children) : [],
  )

/** The ids of the pivot tables that a slicer or timeline filters. */
export const pivotsOf = ({ src: { pivot, also = [] } }: Slicer | Timeline): string[] => (pivot ? [pivot, ...also] : [])

/** The slicers and timelines of a pivot table, wherever they lie. */
export const pivotControls = (wb: Workbook, { id }: Pick<Filtered, 'id'>): (Slicer | Timeline)[] =>
  id ? wb.sheets.flatMap(({ objects }) => controlsAmong(objects).filter(control => pivotsOf(control).includes(id))) : []

/** The labels that are left out of a field: by the pivot table itself, and by its slicers. */
export const leftOut = (wb: Workbook, layout: Filtered, field: string): string[] => [
  ...hiddenOf(layout, field),
  ...pivotControls(wb, layout).flatMap(control =>
    control.kind === 'slicer' && control.src.field === field ? (control.hiddenItems ?? []) : [],
  ),
]

// ---- records ----

/** For each record 1 when it passes; null when all do. */
export type Passing = Uint8Array | null

/** Takes out the records whose item is hidden. Labels count in any letter case, as items do. */
function hide(
  passing: Passing,
  source: PivotSource,
  layout: PivotLayout,
  field: string,
  hidden: readonly string[],
): Passing {
  const at = source.fields.indexOf(field)
  if (at < 0 || hidden.length === 0) return passing
  const { items, codes } = itemsOf(source, at, groupOf(layout, field))
  const folded = new Set(hidden.map(foldCase))
  const isHidden = Uint8Array.from(items, ({ label }) => (folded.has(foldCase(label)) ? 1 : 0))
  if (!isHidden.includes(1)) return passing
  const left = passing ?? new Uint8Array(source.size).fill(1)
  for (let i = 0; i < codes.length; i++) if (isHidden[codes[i]!] === 1) left[i] = 0
  return left
}

/** Takes out the records outside the days that a timeline leaves. */
function keepDays(passing: Passing, source: PivotSource, { src, sel }: Timeline): Passing {
  const at = source.fields.indexOf(src.field ?? '')
  if (at < 0 || !sel) return passing
  const left = passing ?? new Uint8Array(source.size).fill(1)
  const values = source.values(at)
  for (let i = 0; i < values.length; i++) {
    const value = values[i]
    if (typeof value !== 'number' || Math.floor(value) < sel.from || Math.floor(value) > sel.to) left[i] = 0
  }
  return left
}

/** Whether a timeline leaves out days of a field. */
export const losesDays = (wb: Workbook, layout: Filtered, source: PivotSource, field: string): boolean =>
  pivotControls(wb, layout).some(
    control =>
      control.kind === 'timeline' && control.src.field === field && keepDays(null, source, control)?.includes(0),
  )

/** The records that pass everything that filters a pivot table, except for the control `exceptId`. */
export function passingRecords(wb: Workbook, layout: Filtered, source: PivotSource, exceptId?: string): Passing {
  let passing: Passing = null
  const { filters = [], rows, cols } = layout
  for (const field of new Set([...filters, ...rows, ...cols])) {
    passing = hide(passing, source, layout, field, hiddenOf(layout, field))
  }
  for (const control of pivotControls(wb, layout)) {
    if (control.id === exceptId) continue
    if (control.kind === 'timeline') passing = keepDays(passing, source, control)
    else passing = hide(passing, source, layout, control.src.field ?? '', control.hiddenItems ?? [])
  }
  return passing
}

// ---- items to choose from ----

/** The labels of a field's items in ascending order, whatever is hidden. */
export function fieldItems(wb: Workbook, layout: Filtered, field: string): string[] {
  const source = pivotSource(wb, layout)
  const at = source?.fields.indexOf(field) ?? -1
  if (!source || at < 0) return []
  const found = itemsOf(source, at, groupOf(layout, field))
  return Array.from(found.inOrder(), code => found.items[code]!.label)
}

/** The same in the order that the table gives to them, which doesn't know of totals. */
export function itemsByPlace(wb: Workbook, layout: Filtered, field: string): string[] {
  const source = pivotSource(wb, layout)
  const at = source?.fields.indexOf(field) ?? -1
  if (!source || at < 0) return []
  const found = itemsOf(source, at, groupOf(layout, field))
  const places = placesOf(found, layout, field)
  const codes = found.items.map((_, code) => code).sort((a, b) => places[a]! - places[b]!)
  return codes.map(code => found.items[code]!.label)
}

/** An item of a slicer. */
export interface SlicerItem {
  label: string
  sort: SortKey
  /** Some record of it passes everything else that filters. */
  has: boolean
}

/** The items that a slicer shows, in ascending order; null when their field is gone. */
export function slicerItems(wb: Workbook, layout: Filtered, field: string, exceptId?: string): SlicerItem[] | null {
  const source = pivotSource(wb, layout)
  const at = source?.fields.indexOf(field) ?? -1
  if (!source || at < 0) return null
  const found = itemsOf(source, at, groupOf(layout, field))
  const { items, codes } = found
  const passing = passingRecords(wb, layout, source, exceptId)
  const has = new Uint8Array(items.length)
  if (passing) for (let i = 0; i < codes.length; i++) has[codes[i]!]! |= passing[i]!
  return Array.from(found.inOrder(), code => {
    const { label, sort } = items[code]!
    return { label, sort, has: passing ? has[code] === 1 : code < found.used }
  })
}

/** The first and last day among a field's dates; null when their field is gone. */
export function timelineDates(
  wb: Workbook,
  layout: Filtered,
  field: string,
): { lo: number | null; hi: number | null } | null {
  const source = pivotSource(wb, layout)
  const at = source?.fields.indexOf(field) ?? -1
  if (!source || at < 0) return null
  let lo = Infinity
  let hi = -Infinity
  for (const value of source.values(at)) {
    if (typeof value !== 'number' || !(value >= 1 && value < LAST_DAY + 1)) continue
    if (value < lo) lo = value
    if (value > hi) hi = value
  }
  return hi < lo ? { lo: null, hi: null } : { lo: Math.floor(lo), hi: Math.floor(hi) }
}
