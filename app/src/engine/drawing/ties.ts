// Lines that hold on to objects. A line keeps its own frame like any other shape; after every change, the ends whose
// objects have moved are put back onto their points, and ends that were pulled away let go.
import type { DrawingObject, ShapeObject, Tie } from './records.ts'
import type { Box, Point } from './shape/boxes.ts'
import { connectionsOf } from './shape/connections.ts'
import { isLine } from './shape/index.ts'
import { between, endsOf, membersIn, type Placement, placementOf, shownAt } from './shape/placement.ts'

/** Objects of a sheet by id, members of groups too, with their frames on the sheet. */
export type Located = Map<string, { o: DrawingObject; frame: Placement }>

export function locate(o: DrawingObject, frame: Placement, found: Located = new Map()): Located {
  if (o.id) found.set(o.id, { o, frame })
  if (o.kind === 'group') for (const member of membersIn(o, frame)) locate(member.o, member.frame, found)
  return found
}

const isLineObject = (o: DrawingObject): o is ShapeObject => o.kind === 'shape' && isLine(o.shape)

/** Whether lines can hold on to an object. Groups are held by their members. */
export const canBeHeld = (o: DrawingObject): boolean =>
  o.kind === 'pic' || o.kind === 'icon' || (o.kind === 'shape' && !isLine(o.shape))

/** Lines of a list that hold on to something. */
export const tiedLines = (objects: readonly DrawingObject[]): ShapeObject[] =>
  objects.filter((o): o is ShapeObject => isLineObject(o) && (o.from !== undefined || o.to !== undefined))

/** The connection points of an object on the sheet. */
export const pointsOn = (o: DrawingObject, frame: Placement): Point[] =>
  connectionsOf(o, frame.w, frame.h).map(point => shownAt(frame, point))

/** Where a tied end belongs; null when its object or point is gone. */
function pointOf(tie: Tie | undefined, located: Located): Point | null {
  const held = tie && located.get(tie.id)
  return (held && canBeHeld(held.o) && pointsOn(held.o, held.frame)[tie.point]) || null
}

const distance = (a: Point, b: Point): number => Math.hypot(a.x - b.x, a.y - b.y)
/** Frames are whole pixels: an end can be this far from its point and still hold on. */
const NEAR = 2

/**
 * The frame of a tied line after objects were moved: null when it stays as it is. Ends that the line itself was pulled
 * away with let go; `isPulled` is false for a line that only went along with its cells, and holds on to everything.
 */
export function followed(line: ShapeObject, before: Located, now: Located, isPulled: boolean): Placement | null {
  const frame = now.get(line.id)?.frame
  if (!frame) return null
  const ends = endsOf(frame)
  const own = before.get(line.id)
  const endsBefore = own ? endsOf(own.frame) : ends
  let moves = false
  for (const [i, side] of (['from', 'to'] as const).entries()) {
    const tie = line[side]
    if (!tie) continue
    const at = pointOf(tie, now)
    const was = pointOf(tie, before)
    const isAway = !isPulled && distance(endsBefore[i]!, ends[i]!) > 0.01
    if (at && was && (isAway || distance(at, was) > 0.01)) {
      ends[i] = at
      moves = true
    } else if (!at || (distance(at, ends[i]!) > NEAR && distance(endsBefore[i]!, ends[i]!) > 0.5)) delete line[side]
  }
  return moves ? between(...ends) : null
}

/** The frame of a line while objects that it holds on to are elsewhere; null when it holds on to none of them. */
export function drawnAlong(line: ShapeObject, frame: Placement, moved: Located): Placement | null {
  const ends = endsOf(frame)
  const [from, to] = [pointOf(line.from, moved), pointOf(line.to, moved)]
  return from || to ? between(from ?? ends[0], to ?? ends[1]) : null
}

/** Every object of a list with the members of its groups. */
function* everyObject(objects: readonly DrawingObject[]): Generator<DrawingObject> {
  for (const o of objects) {
    yield o
    if (o.kind === 'group' && Array.isArray(o.children)) yield* everyObject(o.children)
  }
}

/** Ids of the objects of a list that lines hold on to. */
export function heldIds(objects: readonly DrawingObject[]): Set<string> {
  const wanted = new Set<string>()
  for (const o of everyObject(objects)) {
    if (isLineObject(o)) for (const tie of [o.from, o.to]) if (tie) wanted.add(tie.id)
  }
  if (wanted.size === 0) return wanted
  return new Set([...everyObject(objects)].filter(o => wanted.has(o.id) && canBeHeld(o)).map(({ id }) => id))
}

/** Pixels between the end of a line and a point that other programs have put a little elsewhere. */
const CLOSE = 8

/**
 * Has the lines of a file hold on to objects by their new ids, and to the point that their end lies on: other programs
 * may number the points of a shape differently. Ends that lie on none hold on to nothing.
 */
export function retie(
  objects: readonly DrawingObject[],
  ids: ReadonlyMap<string, string>,
  frameOf: (o: DrawingObject) => Box,
): void {
  if (![...everyObject(objects)].some(o => isLineObject(o) && (o.from || o.to))) return
  const located: Located = new Map()
  for (const o of objects) locate(o, placementOf(o, frameOf(o)), located)
  for (const { o, frame } of located.values()) {
    if (!isLineObject(o)) continue
    const ends = endsOf(frame)
    for (const [i, side] of (['from', 'to'] as const).entries()) {
      const held = located.get(ids.get(o[side]?.id ?? '') ?? '')
      const away = held && canBeHeld(held.o) ? pointsOn(held.o, held.frame).map(at => distance(at, ends[i]!)) : []
      const nearest = Math.min(...away)
      if (held && nearest <= CLOSE) o[side] = { id: held.o.id, point: away.indexOf(nearest) }
      else delete o[side]
    }
  }
}

/**
 * Gives copies of objects, and the members of copied groups, ids of their own. Lines among them hold on to the copies
 * of what they held on to, and let go of everything else.
 */
export function renew(copies: readonly DrawingObject[], newId: () => string): void {
  const ids = new Map<string, string>()
  const all = [...everyObject(copies)]
  for (const o of all) {
    const id = newId()
    if (o.id) ids.set(o.id, id)
    o.id = id
  }
  for (const o of all) {
    if (!isLineObject(o)) continue
    for (const side of ['from', 'to'] as const) {
      const tie = o[side]
      const id = tie && ids.get(tie.id)
      if (tie && id) o[side] = { ...tie, id }
      else delete o[side]
    }
  }
}
