// Files number the items of pivot tables; the program goes by their labels, which need the source's number formats
// and the cells that the table shows.
import { foldCase, isErr, toStr } from '../../../core/index.ts'
import {
  groupOf,
  inOrder,
  labeler,
  noteKnownItems,
  type Pivot,
  type PivotHead,
  type PivotValue,
  sourceHead,
  valCaption,
} from '../../../data/pivot/index.ts'
import type { CellValue } from '../../../types.ts'
import type { Sheet } from '../../../workbook/sheet.ts'
import type { Workbook } from '../../../workbook/workbook.ts'
import type { CacheField } from './cache-fields.ts'
import type { FileItems, ReadPivot } from './read-pivot.ts'

const textOfValue = (value: CellValue): string => (isErr(value) ? value.code : String(toStr(value)))

/** The labels of a field's items in a cache, in their order; null without the field. */
export function cacheItemLabels(wb: Workbook, { pivot, fields }: ReadPivot, name: string): string[] | null {
  const source = sourceHead(wb, pivot)
  const field = fields.find(own => own.name === name)
  return source && field ? labelsOf(source, pivot, field) : null
}

function labelsOf(source: PivotHead, pivot: Pivot, { name, group, items }: CacheField): string[] {
  if (group && groupOf(pivot, name)) return group.labels.map(textOfValue)
  const label = labeler(source, name, groupOf(pivot, name))
  return items.map(value => label(value).label)
}

/** The labels of some items, each once; what lies before and behind the dates of a group is no item of the program. */
function labelsAt(labels: readonly string[], places: readonly number[], { group }: CacheField, isGrouped: boolean) {
  const isItem = (label: string): boolean =>
    !isGrouped || !(/^[<>]/.test(label) || (group?.by === 'years' && group.start === null))
  const found = new Map<string, string>()
  for (const x of places) {
    const label = labels[x]
    if (label !== undefined && isItem(label) && !found.has(foldCase(label))) found.set(foldCase(label), label)
  }
  return [...found.values()]
}

/** Whether the items of a field stand in another order than that of their labels. */
function isReordered(
  source: PivotHead,
  pivot: Pivot,
  { name, items, group }: CacheField,
  { all, isByHand }: FileItems,
): boolean {
  if (!isByHand) return false
  if (group) {
    // The first and the last one stand before and behind all dates, wherever they are listed.
    const inside = all.filter(x => x > 0 && x < group.labels.length - 1)
    return inside.some((x, i) => i > 0 && x < inside[i - 1]!)
  }
  const label = labeler(source, name, groupOf(pivot, name))
  const listed = all.filter(x => x < items.length).map(x => label(items[x]!))
  const sorted = inOrder(listed)
  return listed.some((item, i) => item.key !== sorted[i]!.key)
}

/**
 * Gives a pivot table its hidden and folded items, the order that a user gave to them, and the words in its headers.
 */
export function finishPivotLabels(sheet: Sheet, read: ReadPivot): void {
  const { pivot, fields, items } = read
  const source = sourceHead(sheet.wb, pivot)
  const axes = [pivot.rows, pivot.cols]
  for (const [name, own] of items) {
    const field = fields.find(other => other.name === name)
    if (!source?.fields.includes(name) || !field) continue
    const isGrouped = groupOf(pivot, name) !== null
    const labels = labelsOf(source, pivot, field)
    const pick = (places: readonly number[]): string[] => labelsAt(labels, places, field, isGrouped)
    const hidden = pick(own.hidden)
    if (hidden.length > 0) {
      pivot.hidden![name] = hidden
      noteKnownItems(pivot, name, labels)
    }
    const called = [...own.names].flatMap(([x, text]) => {
      const label = labels[x]
      return label === undefined || text === label ? [] : [[label, text] as const]
    })
    if (called.length > 0) pivot.labels = { ...pivot.labels, [name]: Object.fromEntries(called) }
    const axis = axes.find(names => names.includes(name))
    if (!axis) continue
    const folded = axis.at(-1) === name ? [] : pick(own.folded)
    if (folded.length > 0) pivot.folded = { ...pivot.folded, [name]: folded }
    const order = isReordered(source, pivot, field, own) ? pick(own.all) : []
    if (order.length > 0) pivot.order = { ...pivot.order, [name]: order }
  }
  finishCaptions(sheet, read)
}

const USUAL: Readonly<Record<keyof ReadPivot['captions'], string>> = {
  rows: 'Row Labels',
  cols: 'Column Labels',
  total: 'Grand Total',
}

/** Blanks at the end of a caption tell it from a field in the file. They stay where the cells show them, too. */
function trimCaptions(sheet: Sheet, { src, vals, cols, out, top = 0 }: Pivot): void {
  // A number tells the same field apart from itself.
  const unnamed = vals.map(({ name: _, ...value }): PivotValue => value)
  for (const [i, value] of vals.entries())
    if (value.name === valCaption({ src, vals: unnamed }, unnamed[i]!)) delete value.name
  const padded = vals.filter(({ name }) => name && name !== name.trimEnd())
  if (padded.length === 0 || !out) return
  const heads = { ...out, r1: out.r1 + top, r2: Math.min(out.r2, out.r1 + top + cols.length + 1) }
  const shown = new Set<unknown>()
  sheet.eachValue(heads, value => void shown.add(value))
  for (const value of padded) {
    if (shown.has(value.name)) continue
    const { name, ...unnamed } = value
    const trimmed = name!.trimEnd()
    if (trimmed === valCaption({ src, vals: [] }, unnamed)) delete value.name
    else value.name = trimmed
  }
}

/** Keeps the words that a program in another language has written. */
function finishCaptions(sheet: Sheet, { pivot, captions }: ReadPivot): void {
  trimCaptions(sheet, pivot)
  for (const name of ['rows', 'cols', 'total'] as const) {
    const at = captions[name]
    const text = at && sheet.getValue(at.r, at.c)
    if (typeof text === 'string' && text !== '' && text !== USUAL[name])
      pivot.captions = { ...pivot.captions, [name]: text }
  }
}
