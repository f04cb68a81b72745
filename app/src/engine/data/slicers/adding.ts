// New slicers and timelines: what they filter, their records, and a free place for them.
import { anchorAt, chartAbs, heightBefore, widthBefore } from '../../drawing/pixel-places.ts'
import type { DrawingObject } from '../../drawing/records.ts'
import { type Box, boxesOverlap } from '../../drawing/shape/boxes.ts'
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

// ---- places ----

/** Pixels between new slicers, and rows of them that are tried. */
const GAP = 12
const ROWS = 6

const coverOf = ({ table, pivot }: SlicerTarget): Rect =>
  table ?? pivot.out ?? { r1: pivot.anchor.r, c1: pivot.anchor.c, r2: pivot.anchor.r, c2: pivot.anchor.c }

/** What shows of a sheet, in its pixels, and where in it something goes that filters another sheet. */
export interface Sight extends Box {
  middle: { x: number; y: number }
}

/**
 * A free place for a new object right of what it filters: in sight if there is one, so that both can be seen, else one
 * that is little beside it.
 */
export function placeNear(sheet: Sheet, target: SlicerTarget, w: number, h: number, sight: Sight): Anchor {
  const { r1, c2 } = coverOf(target)
  const base = target.sheet === sheet ? { x: widthBefore(sheet, c2 + 2), y: heightBefore(sheet, r1) } : sight.middle
  const taken = [...sheet.charts, ...objectsOf(sheet)].filter(o => !o.hidden).map(o => chartAbs(sheet, o))
  /** These and the places behind what is there, ascending. */
  const places = (first: number[], ends: number[]): number[] => {
    const behind = ends.map(end => end + GAP).filter(place => place > first[0]!)
    return [...new Set([...first, ...behind])].sort((a, b) => a - b)
  }
  const lefts = places(
    [base.x],
    taken.map(({ x, w }) => x + w),
  )
  /** The first free place of each row. */
  const free = (tops: number[]): Box[] =>
    tops.flatMap(y => {
      const x = lefts.find(x => !taken.some(box => boxesOverlap({ x, y, w, h }, box)))
      return x === undefined ? [] : [{ x, y, w, h }]
    })
  const rows = Array.from({ length: ROWS }, (_, row) => base.y + row * (h + GAP))
  const tops = places(
    rows,
    taken.map(({ y, h }) => y + h),
  )
  const level = free(tops.filter(y => y >= sight.y && y + h <= sight.y + sight.h))
  const seen = level.find(({ x }) => x >= sight.x && x + w <= sight.x + sight.w)
  const [nearest] = level.sort((a, b) => a.x - b.x)
  const { x, y } = seen ?? nearest ?? free(rows)[0] ?? { x: base.x + 2 * GAP, y: base.y + 2 * GAP }
  return anchorAt(sheet, x, y)
}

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

/** Puts a slicer or timeline for each field onto a sheet, side by side where there is room, and gives them. */
export function addControls(
  kind: 'slicer' | 'timeline',
  sheet: Sheet,
  target: SlicerTarget,
  fields: readonly string[],
  sight: Sight,
): DrawingObject[] {
  return fields.flatMap(field => {
    const { wb } = sheet
    const isTimeline = kind === 'timeline'
    if (isTimeline && !target.pivot) return []
    const made = isTimeline && target.pivot ? newTimeline(wb, target.pivot, field) : newSlicer(wb, target, field)
    made.anchor = placeNear(sheet, target, made.w, made.h, sight)
    made.z = nextZ(sheet)
    objectsOf(sheet).push(made)
    return [made]
  })
}
