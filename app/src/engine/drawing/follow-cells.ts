// Charts and objects follow the cells under them: when rows and columns get other sizes, are hidden, come or go, each
// drawing moves and is sized as its record says.
import { contains } from '../core/rects.ts'
import type { Rect } from '../types.ts'
import { isRecord } from '../workbook/plain-data.ts'
import type { Shift } from '../workbook/shift.ts'
import { type Anchored, frameOf, isSideways } from './covered.ts'
import { anchorIn, type SheetPlaces } from './pixel-places.ts'
import type { CellPlacement, CellSpan, Drawn } from './records.ts'
import type { Box } from './shape/boxes.ts'

const isSlicer = (drawn: Drawn): boolean => 'kind' in drawn && (drawn.kind === 'slicer' || drawn.kind === 'timeline')

/** How a drawing follows its cells. Slicers stand beside rows that they hide: by themselves they keep their size. */
export const placementOf = (drawn: Drawn): CellPlacement => drawn.placement ?? (isSlicer(drawn) ? 'oneCell' : 'twoCell')

const asAnchored = (drawn: Drawn): Anchored => drawn as Anchored

/** The rectangle of the sheet from the start to the end of a span. */
export function boxOf({ cols, rows }: SheetPlaces, { r1, c1, r2, c2 }: CellSpan): Box {
  const [x, y] = [cols.startOf(c1), rows.startOf(r1)]
  return { x, y, w: Math.max(0, cols.endOf(c2) - x), h: Math.max(0, rows.endOf(r2) - y) }
}

const areNear = (...pairs: readonly (readonly [number, number])[]): boolean =>
  pairs.every(([a, b]) => Math.abs(a - b) <= 1)

/** Whether a drawing still lies where the cells that it remembers have put it. */
function isOver(places: SheetPlaces, drawn: Drawn, { x, y, w, h }: Box): boolean {
  const { over } = drawn
  if (!over || !Object.values(over).every(Number.isFinite)) return false
  const box = boxOf(places, over)
  return areNear([x, box.x], [y, box.y]) && (placementOf(drawn) === 'oneCell' || areNear([w, box.w], [h, box.h]))
}

/** The cells under the edges of a drawing. Where some are hidden, it remembers them until it is moved by itself. */
export function spanOf(places: SheetPlaces, drawn: Drawn): CellSpan {
  const { covered } = frameOf(places, asAnchored(drawn))
  if (drawn.over && isOver(places, drawn, covered)) return drawn.over
  const { cols, rows } = places
  const { x, y, w, h } = covered
  const [c1, r1] = [cols.startAt(x), rows.startAt(y)]
  return { r1, c1, r2: h > 0 ? rows.endAt(y + h) : r1, c2: w > 0 ? cols.endAt(x + w) : c1 }
}

/** Has drawings forget the hidden cells from which they were moved by themselves. */
export function forgetLeftCells(places: SheetPlaces, drawings: readonly Drawn[]): void {
  for (const drawn of drawings) if (drawn.over && spanOf(places, drawn) !== drawn.over) delete drawn.over
}

/** A drawing may reach out of the cells that it belongs to by this part of a row or column. */
const REACH = 0.1

/** The rows and columns that a drawing lies in, except for those that it hardly touches. */
export function cellsUnder(places: SheetPlaces, drawn: Drawn): Rect {
  const { r1, c1, r2, c2 } = spanOf(places, drawn)
  const [top, left] = [Math.floor(r1 + REACH), Math.floor(c1 + REACH)]
  return {
    r1: top,
    c1: left,
    r2: Math.max(top, Math.ceil(r2 - REACH) - 1),
    c2: Math.max(left, Math.ceil(c2 - REACH) - 1),
  }
}

/** Whether a drawing lies within a rectangle of cells. */
export const liesWithin = (places: SheetPlaces, drawn: Drawn, rect: Rect): boolean =>
  isPlaced(drawn) && contains(rect, cellsUnder(places, drawn))

/** Kinds that may belong to a row. Others show, or change, what their cells hold. */
const BELONGS: ReadonlySet<string> = new Set(['pic', 'icon', 'ink', 'shape'])
const isMap = ({ rich }: Drawn): boolean => isRecord(rich) && rich.type === 'map'
/** A check box without a linked cell keeps the tick itself, for the record that it stands beside. */
const isOwnTick = ({ control }: Drawn): boolean =>
  isRecord(control) && control.type === 'checkbox' && (!control.linked || String(control.linked).includes('#REF!'))

/** A line between shapes belongs to these. */
const isTied = (drawn: Drawn): boolean => drawn.kind === 'shape' && (isRecord(drawn.from) || isRecord(drawn.to))

/** Whether a drawing that lies within one row belongs to it, as the photo of an item does: it refers to no cells. */
export function belongsToRow(drawn: Drawn): boolean {
  if (!BELONGS.has(String(drawn.kind)) && !isOwnTick(drawn)) return false
  return !drawn.textCell && !isMap(drawn) && !isTied(drawn)
}

/** The cells under a drawing that lies within one row and moves with cells; null for all others. */
export function cellsOfRow(places: SheetPlaces, drawn: Drawn): Rect | null {
  if (!isPlaced(drawn) || placementOf(drawn) === 'absolute') return null
  const under = cellsUnder(places, drawn)
  return under.r1 === under.r2 ? under : null
}

/** The cells under a drawing that belongs to its row; null for all others. */
export const cellsInRow = (places: SheetPlaces, drawn: Drawn): Rect | null =>
  belongsToRow(drawn) ? cellsOfRow(places, drawn) : null

/** Whether an edge lies in a hidden row or column. */
export const isHidden = ({ cols, rows }: SheetPlaces, { r1, c1, r2, c2 }: CellSpan): boolean =>
  cols.size(Math.floor(c1)) === 0 ||
  rows.size(Math.floor(r1)) === 0 ||
  (c2 > c1 && cols.size(Math.ceil(c2) - 1) === 0) ||
  (r2 > r1 && rows.size(Math.ceil(r2) - 1) === 0)

/** A span after rows or columns came or went; null when all of its own are gone. */
function shifted(span: CellSpan, shift: Shift): CellSpan | null {
  const [start, end] = shift.axis === 'row' ? [span.r1, span.r2] : [span.c1, span.c2]
  const first = Math.floor(start)
  const last = Math.max(first, Math.ceil(end) - 1)
  const now = shift.span(first, last)
  if (!now) return null
  const from = now[0] + (shift.index(first) === null ? 0 : start - first)
  const to = now[1] + (shift.index(last) === null ? 1 : end - last)
  return shift.axis === 'row' ? { ...span, r1: from, r2: to } : { ...span, c1: from, c2: to }
}

/** Whether a record has a place; damaged ones stay as they are. */
const isPlaced = ({ anchor, w, h }: Drawn): boolean => [anchor.dx, anchor.dy, w, h].every(Number.isFinite)

/** The anchor that a drawing has when it was left alone: it moves with its cell while that is there. */
function carried({ anchor }: Drawn, shifts: readonly Shift[]): Drawn['anchor'] {
  const at = { ...anchor }
  for (const shift of shifts) Object.assign(at, shift.cell(at.r, at.c))
  return at
}

/** Whether a change of cells has not moved or sized a drawing by itself; `was` is its record before. */
export const isLeftAlone = (drawn: Drawn, was: Drawn, shifts: readonly Shift[]): boolean => {
  const { r, c, dx, dy } = carried(was, shifts)
  const { anchor, w, h } = drawn
  return anchor.r === r && anchor.c === c && anchor.dx === dx && anchor.dy === dy && w === was.w && h === was.h
}

/** Gives a drawing the frame with which it covers a box. */
export function cover(drawn: Drawn, { x, y, w, h }: Box, places: SheetPlaces): void {
  const sideways = isSideways(asAnchored(drawn).rot)
  const [own, down] = (sideways ? [h, w] : [w, h]).map(Math.round) as [number, number]
  drawn.anchor = anchorIn(places, Math.round(x + (w - own) / 2), Math.round(y + (h - down) / 2))
  drawn.w = own
  drawn.h = down
}

/** Whether a drawing is a picture or icon within one row. It keeps its proportions whatever becomes of the row. */
const isPhoto = (places: SheetPlaces, drawn: Drawn): boolean =>
  (drawn.kind === 'icon' || (drawn.kind === 'pic' && drawn.lockAspect === true)) &&
  !drawn.over &&
  cellsInRow(places, drawn) !== null

/**
 * Gives a picture in a row the size that it has there: its own, or less where the row is too low for it. It remembers
 * its own size until the user sizes it.
 */
function fitted(drawn: Drawn, shown: Size, room: number): Size {
  const { w, h } = drawn.whole?.shown === Math.round(shown.h) ? drawn.whole : shown
  const part = room > h - 1 ? 1 : Math.max(1, room) / h
  const size = { w: w * part, h: h * part }
  if (part < 1) drawn.whole = { w, h, shown: Math.round(size.h) }
  else delete drawn.whole
  return size
}

/**
 * Has a drawing follow its cells after a change. `was` is its record before it, and `places` are those of the sheet
 * before and after it. What the change itself moved stays there.
 */
export function followCells(
  drawn: Drawn,
  was: Drawn,
  places: { before: SheetPlaces; now: SheetPlaces },
  shifts: readonly Shift[],
): void {
  if (!isPlaced(was) || !isLeftAlone(drawn, was, shifts)) return
  const { before, now } = places
  const { covered } = frameOf(before, asAnchored(was))
  const placement = placementOf(drawn)
  if (placement === 'absolute') {
    cover(drawn, covered, now)
    return
  }
  const span = shifts.reduce<CellSpan | null>((at, shift) => at && shifted(at, shift), spanOf(before, was))
  // Over nothing but deleted cells it stays as it is; one that was hidden with them shows again.
  if (!span) {
    const full = fullSizeOf(before, was)
    if (!full) return
    cover(drawn, { ...frameOf(now, asAnchored(drawn)).covered, ...(placement === 'twoCell' && full) }, now)
    delete drawn.over
    return
  }
  const { x, y, w, h } = boxOf(now, span)
  if (isSlicer(drawn) && !drawn.placement && !shifts.some(({ axis }) => axis === 'row')) {
    // The next button to click stays under the mouse, and slicers below each other stay apart.
    cover(drawn, { ...covered, x }, now)
    delete drawn.over
    return
  }
  const hides = isHidden(now, span)
  // However narrow its cells get, it can be seen as long as they can.
  const least = (length: number): number => (hides ? 0 : Math.min(1, length))
  const size =
    placement === 'oneCell'
      ? { w: covered.w, h: covered.h }
      : !hides && isPhoto(before, was)
        ? fitted(drawn, covered, now.rows.endOf(Math.floor(span.r1 + REACH) + 1) - y)
        : { w: Math.max(least(covered.w), w), h: Math.max(least(covered.h), h) }
  cover(drawn, { x, y, ...size }, now)
  if (hides) drawn.over = span
  else delete drawn.over
}

export type Size = Pick<Box, 'w' | 'h'>

/** The size that a drawing among hidden cells has when they show; undefined for all others. */
export function fullSizeOf({ cols, rows }: SheetPlaces, { over }: Drawn): Size | undefined {
  return over && { w: cols.fullLength(over.c1, over.c2), h: rows.fullLength(over.r1, over.r2) }
}

/** The size of a drawing before it is turned, or that which it has when the cells under it show. */
export function shownSizeOf(places: SheetPlaces, drawn: Drawn): Size {
  const full = placementOf(drawn) === 'oneCell' ? undefined : fullSizeOf(places, drawn)
  const { w, h } = full ?? drawn
  return full && isSideways(asAnchored(drawn).rot) ? { w: h, h: w } : { w, h }
}

/**
 * Puts a drawing over the cells that are some rows down and columns to the right of those under it, on a sheet with the
 * places `now`; `full` is its size when these show. Among hidden cells it is hidden, too, until they show.
 */
export function moveWithCells(drawn: Drawn, dr: number, dc: number, now: SheetPlaces, full: Size | undefined): void {
  const { anchor, over, w, h } = drawn
  const [r, c] = [Math.max(0, anchor.r + dr), Math.max(0, anchor.c + dc)]
  const { cols, rows } = now
  const comesToHidden = rows.size(r) === 0 || cols.size(c) === 0
  if (!over && !comesToHidden) {
    drawn.anchor = anchorIn(now, cols.before(c) + anchor.dx, rows.before(r) + anchor.dy)
    return
  }
  const span = over
    ? { r1: over.r1 + dr, c1: over.c1 + dc, r2: over.r2 + dr, c2: over.c2 + dc }
    : {
        ...{ r1: rows.fullPlace(r, anchor.dy), c1: cols.fullPlace(c, anchor.dx) },
        ...{ r2: rows.fullPlace(r, anchor.dy + h), c2: cols.fullPlace(c, anchor.dx + w) },
      }
  const box = boxOf(now, span)
  const hides = isHidden(now, span)
  const size = placementOf(drawn) === 'oneCell' ? { w, h } : hides ? {} : full
  cover(drawn, { ...box, ...size }, now)
  if (hides) drawn.over = span
  else delete drawn.over
}
