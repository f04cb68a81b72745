// Which records a pivot table shows: its own hidden items, and the slicers and timelines that are tied to it.
import { foldCase, LAST_DAY } from '../../core/index.ts'
import type { CellValue } from '../../types.ts'
import type { ObjectRecord } from '../../workbook/records.ts'
import type { Workbook } from '../../workbook/workbook.ts'
import { groupOf, hiddenOf, type Pivot, type PivotSource, type Slicer, type Timeline } from './records.ts'
import { cmpSort, type Item, labeler, pivotSource, type SortKey } from './source.ts'

export const isControl = (object: ObjectRecord): object is Slicer | Timeline =>
  (object.kind === 'slicer' || object.kind === 'timeline') && typeof object.src === 'object' && object.src !== null

/** All slicers and timelines among some objects, also inside groups. */
export const controlsAmong = (objects: readonly ObjectRecord[]): (Slicer | Timeline)[] =>
  objects.flatMap(object =>
    isControl(object) ? [object] : Array.isArray(object.children) ? controlsAmong(object.children) : [],
  )

/** The slicers and timelines of a pivot table, wherever they lie. */
export const pivotControls = (wb: Workbook, { id }: Pick<Pivot, 'id'>): (Slicer | Timeline)[] =>
  id ? wb.sheets.flatMap(({ objects }) => controlsAmong(objects).filter(({ src }) => src.pivot === id)) : []

type Test = (row: readonly CellValue[]) => boolean

/** Passes rows whose item isn't hidden. Labels count in any letter case, as items do. */
function notHidden(pivot: Pivot, source: PivotSource, field: string, hidden: readonly string[]): Test {
  const i = source.fields.indexOf(field)
  const label = labeler(source, field, groupOf(pivot, field))
  const folded = new Set(hidden.map(foldCase))
  const answers = new Map<Item, boolean>()
  return row => {
    const item = label(row[i] ?? null)
    let passes = answers.get(item)
    if (passes === undefined) answers.set(item, (passes = !folded.has(foldCase(item.label))))
    return passes
  }
}

function controlTest(pivot: Pivot, source: PivotSource, control: Slicer | Timeline): Test | null {
  const field = control.src.field ?? ''
  const i = source.fields.indexOf(field)
  if (i < 0) return null
  if (control.kind === 'slicer') {
    const { hiddenItems } = control
    return hiddenItems?.length ? notHidden(pivot, source, field, hiddenItems) : null
  }
  const { sel } = control
  if (!sel) return null
  return row => {
    const value = row[i]
    return typeof value === 'number' && Math.floor(value) >= sel.from && Math.floor(value) <= sel.to
  }
}

/** Tells whether a row passes everything that filters a pivot table, but for the control `exceptId`. */
export function pivotTests(wb: Workbook, pivot: Pivot, source: PivotSource, exceptId?: string): Test {
  const fields = new Set([...pivot.filters, ...pivot.rows, ...pivot.cols])
  const tests: Test[] = []
  for (const field of fields) {
    const hidden = source.fields.includes(field) ? hiddenOf(pivot, field) : []
    if (hidden.length > 0) tests.push(notHidden(pivot, source, field, hidden))
  }
  for (const control of pivotControls(wb, pivot)) {
    const test = control.id === exceptId ? null : controlTest(pivot, source, control)
    if (test) tests.push(test)
  }
  return row => tests.every(test => test(row))
}

// ---- items to choose from ----

/** The items of a field in order, each with the label met first. */
function itemsOf(pivot: Pivot, source: PivotSource, field: string): { item: Item; rows: number[] }[] {
  const i = source.fields.indexOf(field)
  const label = labeler(source, field, groupOf(pivot, field))
  const found = new Map<string, { item: Item; rows: number[] }>()
  for (const [at, { row }] of source.rows.entries()) {
    const item = label(row[i] ?? null)
    const known = found.get(item.key)
    if (known) known.rows.push(at)
    else found.set(item.key, { item, rows: [at] })
  }
  return [...found.values()].sort((a, b) => cmpSort(a.item.sort, b.item.sort))
}

/** The labels of a field's items, whatever is hidden. */
export function fieldItems(wb: Workbook, pivot: Pivot, field: string, source = pivotSource(wb, pivot)): string[] {
  return source?.fields.includes(field) ? itemsOf(pivot, source, field).map(({ item }) => item.label) : []
}

/** The items that a slicer shows; `has` when some record passes everything else that filters. */
export function slicerItems(
  wb: Workbook,
  pivot: Pivot,
  field: string,
  exceptId?: string,
): { label: string; sort: SortKey; has: boolean }[] | null {
  const source = pivotSource(wb, pivot)
  if (!source?.fields.includes(field)) return null
  const passes = pivotTests(wb, pivot, source, exceptId)
  return itemsOf(pivot, source, field).map(({ item: { label, sort }, rows }) => ({
    label,
    sort,
    has: rows.some(at => passes(source.rows[at]!.row)),
  }))
}

/** The first and last day among a field's dates. */
export function timelineDates(
  wb: Workbook,
  pivot: Pivot,
  field: string,
): { lo: number | null; hi: number | null } | null {
  const source = pivotSource(wb, pivot)
  const i = source?.fields.indexOf(field) ?? -1
  if (!source || i < 0) return null
  let lo: number | null = null
  let hi: number | null = null
  for (const { row } of source.rows) {
    const value = row[i]
    if (typeof value !== 'number' || !(value >= 1 && value < LAST_DAY + 1)) continue
    const day = Math.floor(value)
    if (lo === null || day < lo) lo = day
    if (hi === null || day > hi) hi = day
  }
  return { lo, hi }
}
