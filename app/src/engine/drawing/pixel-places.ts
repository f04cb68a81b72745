// Where rows and columns begin, in pixels, and which one lies at a pixel. Sheets have up to a million rows, few of
// which have a size of their own: only those are looked at.

import { lowerBound } from '../core/filled-rows.ts'
import { MAX_COLS, MAX_ROWS } from '../core/index.ts'
import type { Anchor } from '../types.ts'
import type { SheetData } from '../workbook/record.ts'
import { runsOfBoth } from '../workbook/row-set.ts'
import { DEFAULT_COL_W, DEFAULT_ROW_H, type Sheet } from '../workbook/sheet.ts'
import type { Box } from './shape/boxes.ts'

/** Rows or columns with their sizes, ascending. */
function inOrder(sizes: Iterable<readonly [number, number]>): Iterable<readonly [number, number]> {
  let last = -1
  for (const [i] of sizes) {
    if (i < last) return [...sizes].sort(([a], [b]) => a - b)
    last = i
  }
  return sizes
}

export class Places {
  /** Stretches of rows or columns that have not the usual size: where each starts, and the first one behind it. */
  private readonly starts: number[] = []
  private readonly ends: number[] = []
  /** Pixels that all stretches before one are larger than usual ones. */
  private readonly extra: number[] = [0]
  private readonly count: number
  private readonly standard: number
  private readonly given: Iterable<readonly [number, number]>
  private sizes: ReadonlyMap<number, number> | undefined

  /** `hidden` has the first one of each hidden run and the first one behind it, ascending. */
  constructor(
    count: number,
    standard: number,
    sizes: Iterable<readonly [number, number]>,
    hidden: readonly number[] = [],
  ) {
    this.count = count
    this.standard = standard
    this.given = sizes
    const { starts, ends, extra } = this
    let sum = 0
    const add = (start: number, end: number, size: number): void => {
      sum += (end - start) * (size - standard)
      starts.push(start)
      ends.push(end)
      extra.push(sum)
    }
    let next = 0
    const addHidden = (upTo: number): void => {
      for (; next < hidden.length && hidden[next]! <= upTo; next += 2) add(hidden[next]!, hidden[next + 1]!, 0)
    }
    for (const [i, size] of inOrder(sizes)) {
      addHidden(i)
      if (next === 0 || hidden[next - 1]! <= i) add(i, i + 1, size)
    }
    addHidden(count)
  }

  /** Pixels from the sheet's edge to where a row or column begins. */
  before(i: number): number {
    const at = lowerBound(this.starts, i)
    const all = this.extra[at]!
    const end = this.ends[at - 1] ?? 0
    if (end <= i) return i * this.standard + all
    // The stretch around it counts only as far as it lies before.
    const own = all - this.extra[at - 1]!
    return i * this.standard + all - (own * (end - i)) / (end - this.starts[at - 1]!)
  }
  /** The row or column at a pixel, and the pixels from its beginning. On a border it is the next one that shows. */
  at(pixel: number): { i: number; offset: number } {
    let low = 0
    let high = this.count - 1
    while (low < high) {
      const middle = (low + high + 1) >>> 1
      if (this.before(middle) <= pixel) low = middle
      else high = middle - 1
    }
    return { i: low, offset: pixel - this.before(low) }
  }
  size(i: number): number {
    return this.before(i + 1) - this.before(i)
  }
  /** The size that a row or column has when it is not hidden. */
  fullSize(i: number): number {
    this.sizes ??= new Map(this.given)
    return this.sizes.get(i) ?? this.standard
  }

  /** The length from one place to another, in rows or columns, when none of them is hidden. */
  fullLength(from: number, to: number): number {
    let length = 0
    for (let i = Math.floor(from); i < to; i++) length += this.fullSize(i) * (Math.min(to, i + 1) - Math.max(from, i))
    return length
  }
  /** The place that lies this many pixels behind the start of a row or column when none of them is hidden. */
  fullPlace(start: number, pixels: number): number {
    let i = start
    let rest = pixels
    while (rest > this.fullSize(i) && i < this.count - 1) rest -= this.fullSize(i++)
    return i + Math.min(1, rest / (this.fullSize(i) || 1))
  }

  /** The place where something starts, in rows or columns: 2.25 is a quarter into the third one. */
  startAt(pixel: number): number {
    const { i, offset } = this.at(pixel)
    return i + offset / (this.size(i) || 1)
  }
  /** The same for where something ends: 3 is the end of the third one, not the start of the fourth. */
  endAt(pixel: number): number {
    const { i } = this.at(Math.max(0, pixel - 0.5))
    return i + Math.min(1, (pixel - this.before(i)) / (this.size(i) || 1))
  }
  startOf(at: number): number {
    const i = Math.floor(at)
    return this.before(i) + (at - i) * this.size(i)
  }
  endOf(at: number): number {
    // A straight line along the edge of the sheet ends where it starts.
    const i = Math.max(0, Math.ceil(at) - 1)
    return this.before(i) + (at - i) * this.size(i)
  }
}

/** The anchor of a point of the sheet; what lies beyond an edge of the sheet counts as this edge. */
export function anchorIn({ cols, rows }: SheetPlaces, x: number, y: number): Anchor {
  const col = cols.at(Math.max(0, Math.min(x, cols.before(MAX_COLS) - 1)))
  const row = rows.at(Math.max(0, Math.min(y, rows.before(MAX_ROWS) - 1)))
  return { r: row.i, c: col.i, dx: Math.round(col.offset), dy: Math.round(row.offset) }
}

export interface SheetPlaces {
  cols: Places
  rows: Places
}

const single = (list: Iterable<number>): number[] => [...list].sort((a, b) => a - b).flatMap(i => [i, i + 1])

/** What the places of a sheet's rows and columns depend on. */
export const SIZE_FIELDS = [
  'defaultColW',
  'colWidths',
  'hiddenCols',
  'defaultRowH',
  'rowHeights',
  'hiddenRows',
  'filteredRows',
] as const
export type Sizes = Pick<Sheet, (typeof SIZE_FIELDS)[number]>

export const placesOf = (sheet: Sizes): SheetPlaces => ({
  cols: new Places(MAX_COLS, sheet.defaultColW, sheet.colWidths, single(sheet.hiddenCols)),
  rows: new Places(
    MAX_ROWS,
    sheet.defaultRowH,
    sheet.rowHeights,
    runsOfBoth(sheet.hiddenRows.runs, sheet.filteredRows.runs),
  ),
})

/** The same for a sheet that is being read. */
export const placesIn = (data: SheetData): SheetPlaces => ({
  cols: new Places(MAX_COLS, data.defaultColW ?? DEFAULT_COL_W, data.colWidths ?? [], single(data.hiddenCols ?? [])),
  rows: new Places(MAX_ROWS, data.defaultRowH ?? DEFAULT_ROW_H, data.rowHeights ?? [], single(data.hiddenRows ?? [])),
})

// ---- of a sheet as it is now ----

/** Up to this many sizes are compared one by one, since they can change within a step. */
const FEW = 1000

/** Tells small collections of numbers apart by what they hold, large ones by how much. */
function markOf(size: number, numbers: () => Iterable<readonly [number, number]>): number {
  if (size > FEW) return size
  let sum = size
  for (const [i, n] of numbers()) sum += (i + 1) * n
  return sum
}
const marksOf = (sheet: Sheet): readonly unknown[] => {
  const { colWidths, hiddenCols, rowHeights, hiddenRows, filteredRows } = sheet
  // Rows get their height also between two changes.
  const marks: unknown[] = [
    sheet.stamp,
    sheet.unfitted.size,
    sheet.defaultColW,
    sheet.defaultRowH,
    colWidths,
    rowHeights,
  ]
  for (const sizes of [colWidths, rowHeights]) marks.push(markOf(sizes.size, () => sizes))
  for (const { size, runs } of [hiddenRows, filteredRows])
    marks.push(
      size,
      markOf(runs.length, () => runs.entries()),
    )
  marks.push(markOf(hiddenCols.size, () => hiddenCols.entries()))
  return marks
}

const known = new WeakMap<Sheet, { places: SheetPlaces; marks: readonly unknown[] }>()

/** The places of a sheet's rows and columns at the moment, made again only when they have changed. */
export function placesNow(sheet: Sheet): SheetPlaces {
  const marks = marksOf(sheet)
  const last = known.get(sheet)
  if (last?.marks.every((mark, i) => mark === marks[i])) return last.places
  const places = placesOf(sheet)
  known.set(sheet, { places, marks })
  return places
}

/** Pixels at 100% zoom from the top of the sheet to the top of a row. */
export const heightBefore = (sheet: Sheet, r: number): number => placesNow(sheet).rows.before(r)

/** Pixels at 100% zoom from the left edge of the sheet to that of a column. */
export const widthBefore = (sheet: Sheet, c: number): number => placesNow(sheet).cols.before(c)

/** The anchor of a point of the sheet; what lies beyond an edge of the sheet counts as this edge. */
export const anchorAt = (sheet: Sheet, x: number, y: number): Anchor => anchorIn(placesNow(sheet), x, y)

/** The rectangle of the sheet that an anchored record covers. */
export function chartAbs(sheet: Sheet, { anchor, w, h }: { anchor: Anchor; w: number; h: number }): Box {
  const { cols, rows } = placesNow(sheet)
  return { x: cols.before(anchor.c) + anchor.dx, y: rows.before(anchor.r) + anchor.dy, w, h }
}
