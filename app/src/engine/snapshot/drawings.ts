// What a change of a sheet does to its charts and objects beside what it says itself: they follow the cells under them,
// and lines follow the objects that they hold on to. It is part of the change, so undo takes it back too.
import { frameOf } from '../drawing/covered.ts'
import { belongsToRow, cellsInRow, cellsOfRow, followCells, isLeftAlone } from '../drawing/follow-cells.ts'
import { anchorIn, placesOf, type SheetPlaces, SIZE_FIELDS } from '../drawing/pixel-places.ts'
import type { Chart, DrawingObject, Drawn, ShapeObject } from '../drawing/records.ts'
import { objectsOf } from '../drawing/shape/order.ts'
import { giveFrame, placementOf } from '../drawing/shape/placement.ts'
import { followed, type Located, locate, tiedLines } from '../drawing/ties.ts'
import type { Rect } from '../types.ts'
import type { Sheet } from '../workbook/sheet.ts'
import type { Shift } from '../workbook/shift.ts'
import { fieldsOf, type SideData, sideDataOf } from './side-data.ts'

/** Fields that move the ends of a line within its frame. */
const TURNS = ['rot', 'flipH', 'flipV'] as const

function locateAll(objects: readonly DrawingObject[], places: SheetPlaces): Located {
  const found: Located = new Map()
  for (const o of objects) locate(o, placementOf(o, frameOf(places, o).frame), found)
  return found
}

/** Fields by whose change a picture comes to lie in a row that isn't its own. */
const HIDING_FIELDS = ['hiddenCols', 'hiddenRows', 'filteredRows'] as const

/**
 * A picture or icon that was put into a row, or whose row is high enough for it now, goes with the row from then on, so
 * that it is hidden, too, when a filter hides the row. True when there was any.
 */
function settleInRows(
  sheet: Sheet,
  before: readonly DrawingObject[],
  places: { readonly before: SheetPlaces; readonly now: SheetPlaces },
): boolean {
  const known = new Map(before.map(o => [o.id, o]))
  const isNew = (o: DrawingObject): boolean => {
    if (!['pic', 'icon'].includes(o.kind) || o.placement !== 'oneCell' || !cellsInRow(places.now, o)) return false
    const was = known.get(o.id)
    return !was || (was.placement === 'oneCell' && !cellsInRow(places.before, was))
  }
  const settled = objectsOf(sheet).filter(isNew)
  for (const o of settled) o.placement = 'twoCell'
  return settled.length > 0
}

/**
 * Has the charts and objects of a sheet follow a change; true when there was anything to do. `before` and `now` are its
 * data before and after the change, `shifts` the rows and columns that came or went.
 */
export function followChange(sheet: Sheet, before: SideData, now: SideData, shifts: readonly Shift[]): boolean {
  const cellsMoved = shifts.length > 0 || SIZE_FIELDS.some(field => before[field] !== now[field])
  if (!cellsMoved && before.objects === now.objects) return false
  const places = { before: placesOf(fieldsOf(before, SIZE_FIELDS)), now: placesOf(sheet) }
  const [chartsBefore, objectsBefore] = [before.charts, before.objects] as [Chart[], DrawingObject[]]
  const settled = !cellsMoved && settleInRows(sheet, objectsBefore, places)
  const objects = objectsOf(sheet)
  const drawn = cellsMoved ? [...sheet.charts, ...objects] : []
  const lines = tiedLines(objects)
  if (drawn.length === 0 && lines.length === 0) return settled

  const known = new Map([...chartsBefore, ...objectsBefore].map(one => [one.id, one]))
  const isGone = (one: Drawn): boolean => {
    const was = known.get(one.id)
    // A check box whose linked cell went with the row refers to none any more.
    const under = was && belongsToRow(one) ? cellsOfRow(places.before, was) : null
    return under ? shifts.reduce<Rect | null>((at, shift) => at && shift.rect(at), under) === null : false
  }
  const gone = shifts.length > 0 ? new Set(objects.filter(isGone).map(({ id }) => id)) : null
  if (gone && gone.size > 0) {
    // A line between two of them has nothing left to hold on to.
    const isBetween = ({ from, to }: ShapeObject): boolean => !!from && !!to && gone.has(from.id) && gone.has(to.id)
    for (const line of lines) if (isBetween(line)) gone.add(line.id)
    sheet.objects = objects.filter(({ id }) => !gone.has(id))
  }
  const isPulled = (line: DrawingObject): boolean => {
    const was = known.get(line.id)
    return !was || !isLeftAlone(line, was, shifts) || TURNS.some(field => line[field] !== was[field])
  }
  const pulled = new Set(lines.filter(isPulled))
  for (const one of drawn) {
    const was = known.get(one.id)
    if (was) followCells(one, was, places, shifts)
  }
  const isOnlySized = shifts.length === 0 && HIDING_FIELDS.every(field => before[field] === now[field])
  if (cellsMoved && isOnlySized) settleInRows(sheet, objectsBefore, places)
  if (lines.length === 0) return true
  const locatedBefore = locateAll(objectsBefore, places.before)
  const located = locateAll(objects, places.now)
  for (const line of lines) {
    const frame = followed(line, locatedBefore, located, pulled.has(line))
    if (frame) giveFrame(line, frame, anchorIn(places.now, frame.x, frame.y), 0)
  }
  return true
}

/** Runs a change of a sheet's sizes that is no step of its own, and has its charts and objects follow. */
export function followSizes(sheet: Sheet, change: () => void): void {
  if (sheet.charts.length + sheet.objects.length === 0) {
    change()
    return
  }
  const before = sideDataOf(sheet)
  change()
  followChange(sheet, before, sideDataOf(sheet, before), [])
}
