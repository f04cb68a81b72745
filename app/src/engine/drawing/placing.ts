// Where something new lands on a sheet: beside or below the cells that it is about, over nothing that is
// filled, coloured or drawn, and on one page. What can be seen now is preferred, but a free place out of sight
// is better than one over cells.
import { overlaps } from '../core/index.ts'
import { holdsCell, rectAround } from '../core/rects.ts'
import type { Anchor, Rect } from '../types.ts'
import { dataBottom } from '../workbook/region.ts'
import type { Sheet } from '../workbook/sheet.ts'
import { anchorAt, chartAbs, heightBefore, widthBefore } from './pixel-places.ts'
import { type Box, boxesOverlap } from './shape/boxes.ts'
import { inOrder } from './shape/order.ts'

/** All in pixels of the sheet at 100% zoom. */
export interface Surroundings {
  /** What is in sight. */
  readonly sight: Box
  /** Room on a page of paper; infinite where the sheet is made to fit. */
  readonly page: { readonly w: number; readonly h: number }
}

/** Pixels between cells and what lies beside them, and between the edge of what is in sight and a drawing. */
const BESIDE = 20
const EDGE = 10
/** Pixels down a column of places that are tried one after the other. */
const STEP = 40
/** Attempts to get past what is in the way. */
const MOST_TRIES = 500
/** Pages in a row on which a place is looked for. */
const MOST_PAGES = 4
/** Cells whose formats are looked at below one drawing. */
const MOST_CELLS = 4000

/** What a place that is printed in two parts is as bad as, in pixels that the window must scroll. */
const CUT = 1000
/** The same for a place below the cells and not beside them, and for one anywhere in sight. */
const BELOW = 30
const ELSEWHERE = 300
/** The same for one over cells that are only coloured: some sheets are coloured all over. */
const COLORED = 600

const isWhite = (fill: string): boolean => fill.toLowerCase() === '#ffffff'

/** The cells under a box. */
function under(sheet: Sheet, { x, y, w, h }: Box): Rect {
  const from = anchorAt(sheet, x, y)
  const to = anchorAt(sheet, x + w, y + h)
  return { r1: from.r, c1: from.c, r2: to.r, c2: to.c }
}

/** One rectangle around the filled cells, tables and sparklines under a box; null when there are none. */
export function filledUnder(sheet: Sheet, box: Box): Rect | null {
  const covered = under(sheet, box)
  const filled = sheet.filled()
  const taken: Rect[] = sheet.tables.filter(table => overlaps(table, covered))
  const columns = filled.columnsIn(covered)
  const rows = filled.span(covered)
  if (rows) taken.push({ ...rows, c1: columns[0]!, c2: columns.at(-1)! })
  for (const { r, c } of sheet.sparklines) if (holdsCell(covered, r, c)) taken.push({ r1: r, c1: c, r2: r, c2: c })
  return taken.length > 0 ? rectAround(taken) : null
}

/** What lies on a sheet, in the way of something new. */
class Ground {
  private readonly sheet: Sheet
  private readonly drawn: readonly Box[]
  /** Formats count, too. */
  private readonly isStrict: boolean

  constructor(sheet: Sheet, isStrict: boolean) {
    this.sheet = sheet
    this.isStrict = isStrict
    this.drawn = inOrder(sheet).flatMap(({ o }) => (o.hidden ? [] : [chartAbs(sheet, o)]))
  }

  /** Whether a cell without contents has a format that makes it part of something. */
  private isFormatted(r: number, c: number): boolean {
    const { fill, pattern, gradient, borders } = this.sheet.getStyle(r, c)
    return (fill !== undefined && !isWhite(fill)) || !!pattern || !!gradient || !!borders
  }

  /** The cells in the way under a box, as one rectangle; null when there are none. */
  private cellsUnder(box: Box): Rect | null {
    const filled = filledUnder(this.sheet, box)
    if (!this.isStrict) return filled
    const { r1, c1, r2, c2 } = under(this.sheet, box)
    const taken = filled ? [filled] : []
    for (let r = r1; r <= Math.min(r2, r1 + MOST_CELLS / (c2 - c1 + 1)); r++) {
      for (let c = c1; c <= c2; c++) if (this.isFormatted(r, c)) taken.push({ r1: r, c1: c, r2: r, c2: c })
    }
    return taken.length > 0 ? rectAround(taken) : null
  }

  isFree(box: Box): boolean {
    return !this.drawn.some(other => boxesOverlap(box, other)) && this.cellsUnder(box) === null
  }

  /** The first free place from a box on, to the right or downward; null when none is near. */
  past(box: Box, way: 'x' | 'y'): Box | null {
    const { sheet } = this
    let place = box
    for (let i = 0; i < MOST_TRIES; i++) {
      const other = this.drawn.find(drawn => boxesOverlap(place, drawn))
      const cells = other ? null : this.cellsUnder(place)
      if (!other && !cells) return place
      if (way === 'x') {
        const end = other ? other.x + other.w : widthBefore(sheet, cells!.c2 + 1)
        place = { ...place, x: Math.max(place.x + 1, end + BESIDE) }
      } else {
        // To the end of a long list at once.
        const end = other ? other.y + other.h : heightBefore(sheet, dataBottom(sheet, cells!) + 1)
        place = { ...place, y: Math.max(place.y + 1, end + BESIDE) }
      }
    }
    return null
  }
}

/**
 * Tells at which pixel the page ends on which another one lies, along columns or rows; pages hold whole ones. Those
 * before a long list are counted once.
 */
function pageEnds(sheet: Sheet, room: number, way: 'x' | 'y'): (at: number) => number {
  const ends = [0]
  return at => {
    if (!Number.isFinite(room)) return Number.POSITIVE_INFINITY
    for (let end = ends.at(-1)!; end <= at; end = ends.at(-1)!) {
      const next = way === 'x' ? anchorAt(sheet, end + room, 0) : anchorAt(sheet, 0, end + room)
      const start = way === 'x' ? widthBefore(sheet, next.c) : heightBefore(sheet, next.r)
      // A column that is wider than the page has several.
      if (start <= end) return end + room
      ends.push(start)
    }
    return ends[ends.findLastIndex(end => end <= at) + 1]!
  }
}

/** Pixels that a window must scroll to show all of a box, as far as it can. */
function scrolled({ x, y, w, h }: Box, sight: Box): number {
  const along = (from: number, length: number, start: number, room: number): number =>
    Math.max(0, start - from, Math.min(from - start, from + length - start - room))
  return along(x, w, sight.x, sight.w) + along(y, h, sight.y, sight.h)
}

/**
 * The place of a new drawing about some cells; null for none. Show it afterwards: it may lie out of
 * sight where nothing else is free.
 */
export function placeBeside(
  sheet: Sheet,
  cells: Rect | null,
  w: number,
  h: number,
  { sight, page }: Surroundings,
): Anchor {
  const at = (x: number, y: number): Box => ({ x, y, w, h })
  const pageRight = pageEnds(sheet, page.w, 'x')
  const pageBottom = pageEnds(sheet, page.h, 'y')
  const isCut = ({ x, y }: Box): boolean =>
    (w <= page.w && x + w > pageRight(x)) || (h <= page.h && y + h > pageBottom(y))
  /** The first free place on a way, and the next one that a page holds whole. */
  const beyond = (ground: Ground, from: Box, way: 'x' | 'y'): Box[] => {
    const found: Box[] = []
    for (let place = ground.past(from, way); place && found.length < MOST_PAGES; ) {
      found.push(place)
      if (!isCut(place)) break
      const next = way === 'x' ? at(pageRight(place.x), place.y) : at(place.x, pageBottom(place.y))
      place = Number.isFinite(next.x + next.y) ? ground.past(next, way) : null
    }
    return found
  }

  const placesOn = (ground: Ground): { place: Box; cost: number }[] => {
    const found: { place: Box; cost: number }[] = []
    const add = (place: Box, cost: number): void => {
      found.push({ place, cost: cost + scrolled(place, sight) + (isCut(place) ? CUT : 0) })
    }
    if (cells) {
      const right = Math.max(sight.x, widthBefore(sheet, cells.c2 + 1)) + BESIDE
      const left = widthBefore(sheet, cells.c1)
      // A little below the edge, so that its handles can be reached.
      const top = Math.max(sight.y + EDGE, heightBefore(sheet, cells.r1))
      const below = heightBefore(sheet, cells.r2 + 1) + BESIDE
      for (let y = top; y === top || y + h <= sight.y + sight.h; y += STEP) {
        if (ground.isFree(at(right, y))) add(at(right, y), (y - top) / STEP)
      }
      for (const place of beyond(ground, at(right, top), 'x')) add(place, (place.x - right) / 2)
      for (const place of beyond(ground, at(left, below), 'y')) add(place, BELOW + (place.y - below) / 2)
    }
    for (let y = sight.y + BESIDE; y + h <= sight.y + sight.h; y += 60) {
      for (let x = sight.x + BESIDE; x + w <= sight.x + sight.w; x += 80) {
        if (ground.isFree(at(x, y))) add(at(x, y), ELSEWHERE)
      }
    }
    return found
  }
  const colored = placesOn(new Ground(sheet, false)).map(({ place, cost }) => ({ place, cost: cost + COLORED }))
  const places = [...placesOn(new Ground(sheet, true)), ...colored]
  const best = places.reduce<{ place: Box; cost: number } | null>(
    (best, own) => (best && best.cost <= own.cost ? best : own),
    null,
  )
  const { x, y } = best?.place ?? at(sight.x + BESIDE, sight.y + BESIDE)
  return anchorAt(sheet, x, y)
}
