// Rectangles of cells: comparing, placing and moving them.
import type { Rect } from '../types.ts'
import type { CellPos } from '../workbook/selection.ts'
import type { Sheet } from '../workbook/sheet.ts'
import { KC, KR, MAX_COLS, MAX_ROWS } from './address.ts'
import { lowerBound } from './filled-rows.ts'

/** Number of cells. */
export const areaOf = ({ r1, c1, r2, c2 }: Readonly<Rect>): number => (r2 - r1 + 1) * (c2 - c1 + 1)

/** Whether two rectangles share a cell. */
export const overlaps = (a: Readonly<Rect>, b: Readonly<Rect>): boolean =>
  a.r1 <= b.r2 && a.r2 >= b.r1 && a.c1 <= b.c2 && a.c2 >= b.c1

/** Whether a rectangle is made of whole columns. */
export const isWholeCol = ({ r1, r2 }: Readonly<Rect>): boolean => r1 === 0 && r2 === MAX_ROWS - 1
/** Whether it is made of whole rows. */
export const isWholeRow = ({ c1, c2 }: Readonly<Rect>): boolean => c1 === 0 && c2 === MAX_COLS - 1

export const WHOLE_SHEET: Readonly<Rect> = { r1: 0, c1: 0, r2: MAX_ROWS - 1, c2: MAX_COLS - 1 }

export const sameRect = (a: Rect, b: Rect): boolean => a.r1 === b.r1 && a.c1 === b.c1 && a.r2 === b.r2 && a.c2 === b.c2

export const contains = (outer: Rect, inner: Rect): boolean =>
  inner.r1 >= outer.r1 && inner.r2 <= outer.r2 && inner.c1 >= outer.c1 && inner.c2 <= outer.c2

export const holdsCell = ({ r1, c1, r2, c2 }: Rect, r: number, c: number): boolean =>
  r >= r1 && r <= r2 && c >= c1 && c <= c2

/** Whether the cell of a key lies in a rectangle. */
export const holdsKey = (rect: Rect, key: number): boolean => holdsCell(rect, KR(key), KC(key))

/** The rectangle between two cells in any order. */
export const rectBetween = (a: CellPos, b: CellPos): Rect => ({
  r1: Math.min(a.r, b.r),
  c1: Math.min(a.c, b.c),
  r2: Math.max(a.r, b.r),
  c2: Math.max(a.c, b.c),
})

/** The smallest rectangle that holds some others, of which there has to be one. */
export const rectAround = (rects: readonly Readonly<Rect>[]): Rect =>
  rects.reduce<Rect>(
    (all, { r1, c1, r2, c2 }) => ({
      r1: Math.min(all.r1, r1),
      c1: Math.min(all.c1, c1),
      r2: Math.max(all.r2, r2),
      c2: Math.max(all.c2, c2),
    }),
    { r1: Infinity, c1: Infinity, r2: -1, c2: -1 },
  )

/** The rectangle of some rows and columns from a cell on. */
export const areaAt = ({ r, c }: CellPos, rows: number, cols: number): Rect => ({
  r1: r,
  c1: c,
  r2: r + rows - 1,
  c2: c + cols - 1,
})

/** The rectangle some rows down and columns to the right. */
export const movedBy = ({ r1, c1, r2, c2 }: Rect, dr: number, dc: number): Rect => ({
  r1: r1 + dr,
  c1: c1 + dc,
  r2: r2 + dr,
  c2: c2 + dc,
})

/** What shows as one cell at a position: the merged area there, or the cell alone. */
export const shownCell = (sheet: Sheet, r: number, c: number): Rect =>
  sheet.mergeAt(r, c) ?? { r1: r, c1: c, r2: r, c2: c }

/** The parts of a rectangle outside another, from the top down; the rectangle itself when they don't touch. */
export function without(rect: Rect, hole: Rect): Rect[] {
  const { r1, c1, r2, c2 } = rect
  if (hole.r1 > r2 || hole.r2 < r1 || hole.c1 > c2 || hole.c2 < c1) return [rect]
  const top = Math.max(r1, hole.r1)
  const bottom = Math.min(r2, hole.r2)
  const parts = [
    { r1, c1, r2: top - 1, c2 },
    { r1: top, c1, r2: bottom, c2: hole.c1 - 1 },
    { r1: top, c1: hole.c2 + 1, r2: bottom, c2 },
    { r1: bottom + 1, c1, r2, c2 },
  ]
  return parts.filter(part => part.r1 <= part.r2 && part.c1 <= part.c2)
}

/**
 * The parts of a rectangle outside some ascending rows in some columns, from the top down; the rectangle itself when
 * they don't touch.
 */
export function withoutRows(rect: Rect, rows: readonly number[], { c1, c2 }: Pick<Rect, 'c1' | 'c2'>): Rect[] {
  const between = rows.slice(lowerBound(rows, rect.r1), lowerBound(rows, rect.r2 + 1))
  if (between.length === 0 || c1 > rect.c2 || c2 < rect.c1) return [rect]
  const parts = [...between, rect.r2 + 1].flatMap((r, i) => [
    { ...rect, r1: i === 0 ? rect.r1 : between[i - 1]! + 1, r2: r - 1 },
    { r1: r, c1: rect.c1, r2: Math.min(r, rect.r2), c2: c1 - 1 },
    { r1: r, c1: c2 + 1, r2: Math.min(r, rect.r2), c2: rect.c2 },
  ])
  return parts.filter(part => part.r1 <= part.r2 && part.c1 <= part.c2)
}

/** The parts of some rectangles outside of others. */
export const withoutAll = (rects: readonly Rect[], holes: readonly Rect[]): Rect[] =>
  holes.reduce<Rect[]>((left, hole) => left.flatMap(rect => without(rect, hole)), [...rects])

/** The cells that two rectangles share, as a list of one rectangle or none. */
export const sharedPart = (a: Rect, b: Rect): Rect[] =>
  overlaps(a, b)
    ? [{ r1: Math.max(a.r1, b.r1), c1: Math.max(a.c1, b.c1), r2: Math.min(a.r2, b.r2), c2: Math.min(a.c2, b.c2) }]
    : []

const byCols = (a: Rect, b: Rect): number => a.c1 - b.c1 || a.c2 - b.c2 || a.r1 - b.r1
const byRows = (a: Rect, b: Rect): number => a.r1 - b.r1 || a.r2 - b.r2 || a.c1 - b.c1

/** The same cells in fewer rectangles, where some lie side by side or on each other. */
export function joined(rects: readonly Readonly<Rect>[]): Rect[] {
  let now = rects.map(rect => ({ ...rect }))
  for (let before = now.length + 1; now.length < before && now.length > 1; ) {
    before = now.length
    now = joinedRuns(
      now.sort(byCols),
      (last, next) => last.c1 === next.c1 && last.c2 === next.c2 && next.r1 <= last.r2 + 1,
    )
    now = joinedRuns(
      now.sort(byRows),
      (last, next) => last.r1 === next.r1 && last.r2 === next.r2 && next.c1 <= last.c2 + 1,
    )
  }
  return now
}

function joinedRuns(rects: readonly Rect[], touches: (last: Rect, next: Rect) => boolean): Rect[] {
  const runs: Rect[] = []
  for (const next of rects) {
    const last = runs.at(-1)
    if (last && touches(last, next)) {
      last.r2 = Math.max(last.r2, next.r2)
      last.c2 = Math.max(last.c2, next.c2)
    } else runs.push(next)
  }
  return runs
}
