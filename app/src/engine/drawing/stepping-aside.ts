// Charts and slicers step aside when a PivotTable, a table or the result of a query grows under them, so that none
// covers next month's data. They keep their order and come over no other cells. Pictures, controls and shapes may
// belong to a new record: they only go along with what they lie on, or where they are in the way.
import { contains } from '../core/rects.ts'
import type { Rect } from '../types.ts'
import { withPrintAreas } from '../workbook/kept.ts'
import { dataBottom } from '../workbook/region.ts'
import type { Sheet } from '../workbook/sheet.ts'
import { frameOf } from './covered.ts'
import { cellsInRow, cellsUnder } from './follow-cells.ts'
import { anchorAt, heightBefore, placesNow, widthBefore } from './pixel-places.ts'
import { filledUnder } from './placing.ts'
import type { Drawn } from './records.ts'
import { type Box, boxesOverlap } from './shape/boxes.ts'
import { inOrder, isShown, objectsOf } from './shape/order.ts'
import { tiedLines } from './ties.ts'

interface Lying {
  readonly o: Drawn
  readonly box: Box
}
/** Right or down. */
type Way = 'x' | 'y'

/** How many pixels each drawing goes, those nearest to the report first. */
type Moves = ReadonlyMap<Lying, number>

/** Pixels between a report and what made room for it. */
const ASIDE = 20
/** Beyond this many pixels a drawing is hard to find: it goes the other way if that is shorter. */
const FAR = 1000
/** Attempts to get past what is in the way. */
const MOST_TRIES = 100

function boxOf(sheet: Sheet, { r1, c1, r2, c2 }: Rect): Box {
  const [x, y] = [widthBefore(sheet, c1), heightBefore(sheet, r1)]
  return { x, y, w: widthBefore(sheet, c2 + 1) - x, h: heightBefore(sheet, r2 + 1) - y }
}
const isOver = (box: Box, others: readonly Box[]): boolean => others.some(other => boxesOverlap(box, other))
const endOf = ({ x, y, w, h }: Box, way: Way): number => (way === 'x' ? x + w : y + h)
const gone = (box: Box, way: Way, by: number): Box => ({ ...box, [way]: box[way] + by })

/** The end of what can't go along and lies under a box: filled cells, and the pictures of their rows. */
function endUnder(sheet: Sheet, box: Box, fixed: readonly Lying[], way: Way): number | null {
  const cells = filledUnder(sheet, box)
  // To the end of a long list at once.
  const list = cells && boxOf(sheet, way === 'y' ? { ...cells, r2: dataBottom(sheet, cells) } : cells)
  const ends = [...fixed.map(one => one.box).filter(other => boxesOverlap(box, other)), ...(list ? [list] : [])]
  return ends.length === 0 ? null : Math.max(...ends.map(end => endOf(end, way)))
}

/** Adds to some drawings all that lie on them. */
function withLabels(first: readonly Lying[], lying: readonly Lying[]): Lying[] {
  const group = new Set(first)
  // The loop comes to what is added meanwhile, too.
  for (const { box } of group) for (const one of lying) if (boxesOverlap(one.box, box)) group.add(one)
  return [...group]
}

/** How some drawings get beyond a pixel to the right or down. What is in their way there goes on in front of them. */
function movesBeyond(sheet: Sheet, first: readonly Lying[], lying: readonly Lying[], end: number, way: Way): Moves {
  const group = withLabels(first, lying)
  const others = lying.filter(one => !group.includes(one))
  const places = placesNow(sheet)
  const fixed = others.filter(({ o }) => cellsInRow(places, o))
  const start = Math.min(...first.map(({ box }) => box[way]))
  let by = end + ASIDE - start
  for (let i = 0; i < MOST_TRIES; i++) {
    const further = group.flatMap(({ box }) => {
      const taken = endUnder(sheet, gone(box, way, by), fixed, way)
      return taken === null ? [] : [taken + ASIDE - box[way]]
    })
    if (further.length === 0) break
    by = Math.max(by + 1, ...further)
  }
  const there = group.map(({ box }) => gone(box, way, by))
  const next = others.filter(one => !fixed.includes(one) && isOver(one.box, there))
  const moves = new Map(group.map(one => [one, by]))
  if (next.length === 0) return moves
  return new Map([...moves, ...movesBeyond(sheet, next, others, Math.max(...there.map(box => endOf(box, way))), way)])
}

/** Has print areas that held some cells hold those that these went on to, so that nothing is missing on paper. */
function keepPrinted(sheet: Sheet, went: readonly (readonly [before: Rect, now: Rect])[]): void {
  if (!sheet.printArea) return
  const grown = (area: Rect): Rect =>
    went
      .filter(([before]) => contains(area, before))
      .reduce<Rect>(
        ({ r1, c1, r2, c2 }, [, now]) => ({ r1, c1, r2: Math.max(r2, now.r2), c2: Math.max(c2, now.c2) }),
        area,
      )
  sheet.printArea = grown(sheet.printArea)
  sheet.kept = withPrintAreas(sheet.kept, grown)
}

const stepsAside = ({ o }: Lying): boolean => !('kind' in o) || o.kind === 'slicer' || o.kind === 'timeline'

/** What lies on a sheet and not over some boxes already, which would be on purpose. */
function lyingBeside(sheet: Sheet, old: readonly Box[]): Lying[] {
  const places = placesNow(sheet)
  // Lines that hold on to others follow these by themselves.
  const tied = new Set<Drawn>(tiedLines(objectsOf(sheet)))
  return inOrder(sheet)
    .filter(drawing => isShown(drawing) && !tied.has(drawing.o))
    .map(({ o }) => ({ o, box: frameOf(places, o).frame }))
    .filter(({ box }) => !isOver(box, old))
}

/**
 * Has charts and slicers that a report newly covers go on beside or below it. `before` and `now` are the cells
 * that it shows, in the same order.
 */
export function stepAside(sheet: Sheet, before: readonly Rect[], now: readonly Rect[]): void {
  const [old, grown] = [before, now].map(rects => rects.map(rect => boxOf(sheet, rect))) as [Box[], Box[]]
  const went: [before: Rect, now: Rect][] = before.length > 0 ? [[before.at(-1)!, now.at(-1)!]] : []
  const isBeside = ({ box }: Lying): boolean => old.every(({ x, w }) => box.x >= x + w)
  for (const way of sheet.charts.length + sheet.objects.length > 0 ? (['x', 'y'] as const) : []) {
    const lying = lyingBeside(sheet, old)
    const first = lying.filter(one => stepsAside(one) && isOver(one.box, grown) && isBeside(one) === (way === 'x'))
    if (first.length === 0) continue
    const beyond = (to: Way): Moves => movesBeyond(sheet, first, lying, endOf(grown.at(-1)!, to), to)
    const distance = (moves: Moves): number => moves.get(first[0]!)!
    let [to, moves] = [way, beyond(way)]
    if (distance(moves) > FAR) {
      const other = way === 'x' ? 'y' : 'x'
      const others = beyond(other)
      if (distance(others) < distance(moves)) [to, moves] = [other, others]
    }
    for (const [{ o, box }, by] of moves) {
      const { x, y } = gone(box, to, by)
      const was = cellsUnder(placesNow(sheet), o)
      o.anchor = anchorAt(sheet, x, y)
      went.push([was, cellsUnder(placesNow(sheet), o)])
    }
  }
  keepPrinted(sheet, went)
}
