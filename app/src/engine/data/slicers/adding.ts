// New slicers and timelines: what they filter, their records, and a free place for them.
import { anchorAt, chartAbs } from '../../drawing/pixel-places.ts'
import type { DrawingObject } from '../../drawing/records.ts'
import { nextZ, objectsOf } from '../../drawing/shape/order.ts'
import { newId } from '../../edit/objects/adding.ts'
import type { Anchor, Rect, Table } from '../../types.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import type { Workbook } from '../../workbook/workbook.ts'
import {
  fieldCaption,
  isDateField,
  type Pivot,
  pivotSource,
  type Slicer,
  type Timeline,
  timelineDates,
} from '../pivot/index.ts'
import { slicerModel } from './model.ts'

/** The table or pivot table that new slicers and timelines filter. */
export type SlicerTarget =
  { sheet: Sheet; table: Table; pivot?: undefined } | { sheet: Sheet; pivot: Pivot; table?: undefined }

/** The fields that a slicer can filter; null when the pivot table's source is gone. */
export function fieldsOf({ sheet, table, pivot }: SlicerTarget): readonly string[] | null {
  return table ? table.columns.map(({ name }) => name) : (pivotSource(sheet.wb, pivot)?.fields ?? null)
}

/** The fields of a pivot table that a timeline can filter: those with dates. Null when its source is gone. */
export function dateFieldsOf(wb: Workbook, pivot: Pivot): string[] | null {
  const source = pivotSource(wb, pivot)
  if (!source) return null
  const hasDates = (field: string): boolean => (timelineDates(wb, pivot, field)?.lo ?? null) !== null
  return source.fields.filter(field => isDateField(source, field) && hasDates(field))
}

/** The name itself, or with the first number that no chart or object of the workbook has behind it. */
export function uniqueName(wb: Workbook, base: string): string {
  const taken = new Set<string>()
  const take = (objects: readonly { name?: unknown; children?: unknown }[]): void => {
    for (const { name, children } of objects) {
      if (typeof name === 'string') taken.add(name.toLowerCase())
      if (Array.isArray(children)) take(children)
    }
  }
  for (const { charts, objects } of wb.sheets) {
    take(charts)
    take(objects)
  }
  if (!taken.has(base.toLowerCase())) return base
  let n = 1
  while (taken.has(`${base} ${n}`.toLowerCase())) n++
  return `${base} ${n}`
}

/** The cells that new slicers and timelines stand beside. */
const cellsOf = ({ table, pivot }: SlicerTarget): Rect =>
  table ?? pivot.out ?? { r1: pivot.anchor.r, c1: pivot.anchor.c, r2: pivot.anchor.r, c2: pivot.anchor.c }

// ---- records ----

/** Pixels of a new slicer: its header with margins, each button, and the most in all. */
const HEAD = 46
const BUTTON = 30
const HIGHEST = 256

const ORIGIN: Anchor = { r: 0, c: 0, dx: 0, dy: 0 }

/** What a new slicer or timeline is called: fields of the data model go by their columns. */
const captionFor = (field: string, pivot?: Pivot): string => (pivot ? fieldCaption(pivot.src, field) : field)

function newSlicer(wb: Workbook, { table, pivot }: SlicerTarget, field: string): Slicer {
  const caption = captionFor(field, pivot)
  const slicer: Slicer = {
    kind: 'slicer',
    id: newId(),
    name: uniqueName(wb, caption),
    caption,
    src: table ? { table: table.name, col: field } : { pivot: pivot.id, field },
    hiddenItems: [],
    cols: 1,
    style: 'light1',
    anchor: ORIGIN,
    w: 184,
    h: HIGHEST,
  }
  const count = slicerModel(wb, slicer).all.length
  return { ...slicer, h: Math.min(HIGHEST, HEAD + BUTTON * Math.max(1, count)) }
}

const newTimeline = (wb: Workbook, pivot: Pivot, field: string): Timeline => ({
  kind: 'timeline',
  id: newId(),
  name: uniqueName(wb, captionFor(field, pivot)),
  caption: captionFor(field, pivot),
  src: { pivot: pivot.id, field },
  sel: null,
  level: 'months',
  style: 'light1',
  anchor: ORIGIN,
  w: 430,
  h: 140,
})

/** The cells under an object. */
function cellsUnder(sheet: Sheet, o: DrawingObject): Rect {
  const { x, y, w, h } = chartAbs(sheet, o)
  const end = anchorAt(sheet, x + w - 1, y + h - 1)
  return { r1: o.anchor.r, c1: o.anchor.c, r2: end.r, c2: end.c }
}

/**
 * Puts a slicer or timeline for each field onto a sheet and gives them. `placeFor` finds a free place for one of a size
 * beside some cells: those that it filters, and for the next ones those under the one before. Null stands for none.
 */
export function addControls(
  kind: 'slicer' | 'timeline',
  sheet: Sheet,
  target: SlicerTarget,
  fields: readonly string[],
  placeFor: (cells: Rect | null, w: number, h: number) => Anchor,
): DrawingObject[] {
  let beside = target.sheet === sheet ? cellsOf(target) : null
  return fields.flatMap(field => {
    const { wb } = sheet
    const isTimeline = kind === 'timeline'
    if (isTimeline && !target.pivot) return []
    const made = isTimeline && target.pivot ? newTimeline(wb, target.pivot, field) : newSlicer(wb, target, field)
    made.anchor = placeFor(beside, made.w, made.h)
    beside = cellsUnder(sheet, made)
    made.z = nextZ(sheet)
    objectsOf(sheet).push(made)
    return [made]
  })
}
