// Where rows and columns begin, in pixels, and which one lies at a pixel. Sheets have up to a million rows, few of
// which have a size of their own: only those are looked at.
import { MAX_COLS, MAX_ROWS } from '../core/index.ts'
import type { Anchor } from '../types.ts'
import { lowerBound } from '../workbook/filled-rows.ts'
import type { SheetData } from '../workbook/record.ts'
import type { RowSet } from '../workbook/row-set.ts'
import { DEFAULT_COL_W, DEFAULT_ROW_H, type Sheet } from '../workbook/sheet.ts'

/** Rows or columns side by side with one size; `end` is the first one behind them. */
interface Stretch {
  start: number
  end: number
  size: number
}

/** Stretches of hidden ones, as flat pairs of first and first behind. */
const hiddenStretches = (runs: readonly number[]): Stretch[] =>
  Array.from({ length: runs.length / 2 }, (_, i) => ({ start: runs[2 * i]!, end: runs[2 * i + 1]!, size: 0 }))

export class Places {
  private readonly stretches: readonly Stretch[]
  private readonly starts: readonly number[]
  /** Pixels that all stretches before one are larger than usual ones. */
  private readonly extra: readonly number[]
  private readonly count: number
  private readonly standard: number
  private readonly given: Iterable<readonly [number, number]>
  private sizes: ReadonlyMap<number, number> | undefined

  constructor(count: number, standard: number, sizes: Iterable<readonly [number, number]>, hidden: readonly Stretch[]) {
    this.given = sizes
    const hiddenFrom = hidden.map(({ start }) => start)
    const isHidden = (i: number): boolean => (hidden[lowerBound(hiddenFrom, i + 1) - 1]?.end ?? 0) > i
    const own = [...sizes].filter(([i]) => !isHidden(i)).map(([i, size]): Stretch => ({ start: i, end: i + 1, size }))
    this.count = count
    this.standard = standard
    this.stretches = [...hidden, ...own].sort((a, b) => a.start - b.start)
    this.starts = this.stretches.map(({ start }) => start)
    const extra = [0]
    for (const { start, end, size } of this.stretches) extra.push(extra.at(-1)! + (end - start) * (size - standard))
    this.extra = extra
  }

  /** Pixels from the sheet's edge to where a row or column begins. */
  before(i: number): number {
    const at = lowerBound(this.starts, i)
    const last = this.stretches[at - 1]
    // The stretch around it counts only as far as it lies before.
    const behind = last && last.end > i ? (last.end - i) * (last.size - this.standard) : 0
    return i * this.standard + this.extra[at]! - behind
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
    const i = Math.ceil(at) - 1
    return this.before(i) + (at - i) * this.size(i)
  }
}

/** The anchor of a point of the sheet; what lies left of or above it counts as its edge. */
export function anchorIn({ cols, rows }: SheetPlaces, x: number, y: number): Anchor {
  const col = cols.at(Math.max(0, x))
  const row = rows.at(Math.max(0, y))
  return { r: row.i, c: col.i, dx: Math.round(col.offset), dy: Math.round(row.offset) }
}

export interface SheetPlaces {
  cols: Places
  rows: Places
}

const runsOfRows = (...sets: readonly RowSet[]): Stretch[] => {
  const [first, ...others] = sets.map(({ runs }) => runs)
  if (others.every(runs => runs.length === 0)) return hiddenStretches(first ?? [])
  // Both may hide the same rows.
  const edges = sets.flatMap(({ runs }) => hiddenStretches(runs)).sort((a, b) => a.start - b.start)
  const merged: Stretch[] = []
  for (const stretch of edges) {
    const last = merged.at(-1)
    if (last && stretch.start <= last.end) last.end = Math.max(last.end, stretch.end)
    else merged.push({ ...stretch })
  }
  return merged
}
const single = (list: Iterable<number>): Stretch[] =>
  [...list].sort((a, b) => a - b).map(i => ({ start: i, end: i + 1, size: 0 }))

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
  rows: new Places(MAX_ROWS, sheet.defaultRowH, sheet.rowHeights, runsOfRows(sheet.hiddenRows, sheet.filteredRows)),
})

/** The same for a sheet that is being read. */
export const placesIn = (data: SheetData): SheetPlaces => ({
  cols: new Places(MAX_COLS, data.defaultColW ?? DEFAULT_COL_W, data.colWidths ?? [], single(data.hiddenCols ?? [])),
  rows: new Places(MAX_ROWS, data.defaultRowH ?? DEFAULT_ROW_H, data.rowHeights ?? [], single(data.hiddenRows ?? [])),
})
