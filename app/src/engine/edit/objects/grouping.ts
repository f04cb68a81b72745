// Several drawing objects made one, and taken apart again.
import { anchorAt, chartAbs } from '../../drawing/pixel-places.ts'
import type { DrawingObject, GroupObject } from '../../drawing/records.ts'
import { around, union } from '../../drawing/shape/boxes.ts'
import { isLine } from '../../drawing/shape/index.ts'
import { nextZ, objectsOf, reorder } from '../../drawing/shape/order.ts'
import { giveFrame, membersIn, placementOf } from '../../drawing/shape/placement.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import { freeName, newId } from './adding.ts'

/** One object made of several: its members keep their places inside its frame. */
function groupOf(sheet: Sheet, members: readonly DrawingObject[]): GroupObject {
  const frame = union(members.map(o => around(chartAbs(sheet, o), o.rot)))
  const [w, h] = [Math.max(1, Math.round(frame.w)), Math.max(1, Math.round(frame.h))]
  return {
    id: newId(),
    kind: 'group',
    name: freeName(sheet, 'Group'),
    anchor: anchorAt(sheet, frame.x, frame.y),
    w,
    h,
    cw: w,
    ch: h,
    children: members.map(o => {
      const { x, y } = chartAbs(sheet, o)
      return { ...o, gx: x - frame.x, gy: y - frame.y, gw: o.w, gh: o.h }
    }),
  }
}

/** Makes one object of those with some ids. It takes the place of the topmost of them. */
export function groupObjects(sheet: Sheet, ids: ReadonlySet<string>): GroupObject {
  nextZ(sheet)
  const members = objectsOf(sheet)
    .filter(({ id }) => ids.has(id))
    .sort((a, b) => (a.z ?? 0) - (b.z ?? 0))
  const group = groupOf(sheet, members)
  group.z = members.at(-1)?.z ?? nextZ(sheet)
  sheet.objects = [...sheet.objects.filter(({ id }) => !ids.has(id)), group]
  return group
}

/** The members of a group as objects of the sheet, turned and mirrored as the group is. */
function released(sheet: Sheet, group: GroupObject, turns: (o: DrawingObject) => boolean): DrawingObject[] {
  const others = new Set(sheet.objects.map(({ id }) => id))
  return membersIn(group, placementOf(group, chartAbs(sheet, group))).map(({ o, frame }) => {
    const { gx, gy, gw, gh, ...own } = o
    const free = own as DrawingObject
    // Lines hold on to objects by their ids.
    if (!free.id || others.has(free.id)) free.id = newId()
    others.add(free.id)
    const smallest = o.kind === 'shape' && isLine(o.shape) ? 0 : 1
    giveFrame(free, turns(o) ? frame : { ...frame, rot: 0 }, anchorAt(sheet, frame.x, frame.y), smallest)
    return free
  })
}

/** Takes a group apart; `turns` says which objects can be turned. Gives the ids of what was in it. */
export function ungroup(sheet: Sheet, group: GroupObject, turns: (o: DrawingObject) => boolean): string[] {
  nextZ(sheet)
  const members = released(sheet, group, turns)
  // They take the group's place in the order, one above the other.
  for (const [i, o] of members.entries()) o.z = (group.z ?? 0) + i / (members.length + 1)
  sheet.objects = [...sheet.objects.filter(({ id }) => id !== group.id), ...members]
  reorder(sheet, new Set(), 'front')
  return members.map(({ id }) => id)
}
