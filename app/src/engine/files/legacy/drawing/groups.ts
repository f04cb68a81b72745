// Groups of objects. In .xls files a group has a shape and an object record of its own, in front of its members; their
// places count in a space that the group stretches over its frame.
import { isSideways } from '../../../drawing/covered.ts'
import type { DrawingObject, GroupObject } from '../../../drawing/records.ts'
import type { ArtShape, Group } from './art.ts'

/** What groups can hold. Others lie beside their group, and so do buttons: a click on a group is for all of it. */
const MEMBERS: ReadonlySet<string> = new Set(['shape', 'pic', 'group'])

const NO_PLACE = { r: 0, c: 0, dx: 0, dy: 0 }

/** The groups of a sheet whose members are still to come. */
export class Groups {
  private readonly known = new Map<Group, GroupObject>()

  /** Takes an object into the group that its shape belongs to; false when it lies on the sheet itself. */
  take(object: DrawingObject, shape: ArtShape): boolean {
    const { group: own, child } = shape
    const around = object.kind === 'group' ? own?.parent : own
    const group = around && this.known.get(around)
    if (!group || !child || !around.frame || !MEMBERS.has(object.kind) || object.macro) return false
    const { left, top, right, bottom } = around.frame
    const across = group.w / (right - left || 1)
    const down = group.h / (bottom - top || 1)
    const w = Math.max(0, (child.right - child.left) * across)
    const h = Math.max(0, (child.bottom - child.top) * down)
    const isTurned = isSideways(object.rot)
    const [gw, gh] = isTurned ? [h, w] : [w, h]
    const gx = (child.left - left) * across + (w - gw) / 2
    const gy = (child.top - top) * down + (h - gh) / 2
    const { placement: _placement, ...member } = object
    const placed = Object.assign(member, { gx, gy, gw, gh, anchor: NO_PLACE, w: gw, h: gh })
    group.children.push(placed)
    if (placed.kind === 'group') this.begin(placed, shape)
    return true
  }

  /** Has the members of a group come into it. */
  begin(object: GroupObject, { group }: ArtShape): void {
    if (group) this.known.set(group, object)
  }
}

/** Leaves out the groups of which nothing could be read. */
export const withoutEmpty = (objects: readonly DrawingObject[]): DrawingObject[] =>
  objects.filter(object => {
    if (object.kind !== 'group') return true
    object.children = withoutEmpty(object.children)
    return object.children.length > 0
  })
