// Items that come into a report although people chose a few others for it: its filters know what they leave out, and
// nothing of what comes later. The money of a new funder would count in the report for another one.
import { foldCase } from '../../core/index.ts'
import { groupOf, ofField, type Pivot } from '../../workbook/pivot-records.ts'
import type { Workbook } from '../../workbook/workbook.ts'
import { leftOut, pivotControls } from './filter.ts'
import { itemsOf } from './items.ts'
import { pivotSource } from './source.ts'

/** Fields of more items name records, and new ones are no news. */
const MOST_ITEMS = 1000

/** The items that packages list. They are no part of the record: it is the same whatever format a workbook has. */
const inFile = new WeakMap<Pivot, Map<string, readonly string[]>>()

/** Says which items a field had when its pivot table was saved. */
export function noteKnownItems(pivot: Pivot, field: string, labels: readonly string[]): void {
  inFile.set(pivot, new Map(inFile.get(pivot)).set(field, labels))
}

/** The fields of which a pivot table leaves items out, and all their items. */
function filteredFields(wb: Workbook, pivot: Pivot): { field: string; labels: string[]; hidden: Set<string> }[] {
  const sliced = pivotControls(wb, pivot).flatMap(({ kind, src }) =>
    kind === 'slicer' && src.field ? [src.field] : [],
  )
  const fields = new Set([...pivot.filters, ...pivot.rows, ...pivot.cols, ...sliced])
  return [...fields].flatMap(field => {
    const hidden = new Set(leftOut(wb, pivot, field).map(foldCase))
    const source = hidden.size > 0 ? pivotSource(wb, pivot) : null
    const at = source?.fields.indexOf(field) ?? -1
    const items = source && at >= 0 ? itemsOf(source, at, groupOf(pivot, field)).items : []
    const isUsable = items.length > 0 && items.length <= MOST_ITEMS
    return isUsable ? [{ field, labels: items.map(({ label }) => label), hidden }] : []
  })
}

/**
 * Notes which items a pivot table has where a few were chosen, at most as many as are left out, and which of those that
 * it shows are new since its last layout.
 */
export function noteNewItems(wb: Workbook, pivot: Pivot): void {
  const known: [string, string[]][] = []
  const added: [string, string[]][] = []
  for (const { field, labels, hidden } of filteredFields(wb, pivot)) {
    const before = ofField(pivot.known, field) ?? inFile.get(pivot)?.get(field) ?? labels
    const old = new Set(before.map(foldCase))
    if (old.difference(hidden).size > hidden.size) continue
    const more = labels.filter(label => !old.has(foldCase(label)))
    // Those without records may come back with next year's.
    known.push([field, [...before, ...more]])
    const shown = more.filter(label => !hidden.has(foldCase(label)))
    if (shown.length > 0) added.push([field, shown])
  }
  delete pivot.known
  delete pivot.added
  if (known.length > 0) pivot.known = Object.fromEntries(known)
  if (added.length > 0) pivot.added = Object.fromEntries(added)
}
