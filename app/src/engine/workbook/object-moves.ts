// How drawing objects follow the cells that they refer to, one row a kind: cells whose text a shape shows, cells that a
// control reads and writes, cells in a picture or behind a map. Any of them may have a link to cells.
import type { DrawingObject, KindsWithoutCells } from '../drawing/records.ts'
import { loseCell } from './cell-text.ts'
import { moveMaps } from './map-reference.ts'
import { followReference, type Movement, mustNameSheet } from './movement.ts'
import { linkThrough, mapObjectCells } from './rule-formulas.ts'
import type { Sheet } from './sheet.ts'

type Kind = Exclude<DrawingObject['kind'], keyof KindsWithoutCells>
type Follow<K extends Kind> = (o: Extract<DrawingObject, { kind: K }>, movement: Movement, own: Sheet) => void

const followFormulas = (o: DrawingObject, movement: Movement, own: Sheet): void =>
  mapObjectCells([o], tree => movement.formula(tree, own))

const FOLLOW: { readonly [K in Kind]: Follow<K> } = {
  shape(o, movement, own) {
    if (o.textCell && !followReference(o.textCell, movement, own)) loseCell(o)
  },
  pic(o, movement, own) {
    followMap(o, movement, own)
    followFormulas(o, movement, own)
  },
  kept: followFormulas,
  control: followFormulas,
  group: ({ children }, movement, own) => followInObjects(children ?? [], movement, own),
}

/** Some objects and the members of groups among them, each group before its members. */
export function* withMembers(objects: readonly DrawingObject[]): Generator<DrawingObject> {
  for (const o of objects) {
    yield o
    if (o.kind === 'group' && Array.isArray(o.children)) yield* withMembers(o.children)
  }
}

function followMap(o: DrawingObject, movement: Movement, own: Sheet): void {
  const { sheet, to } = movement
  moveMaps([o], ({ sheet: name, rect }) => {
    if ((name ?? own.name) !== sheet.name || !movement.takes(rect)) return null
    const now = movement.rect(rect)
    return now && { sheet: mustNameSheet(movement) ? to.name : name, rect: now }
  })
}

const refersToCells = (o: DrawingObject): o is Extract<DrawingObject, { kind: Kind }> => Object.hasOwn(FOLLOW, o.kind)

/** Has some objects of the sheet `own` follow the cells that they refer to. */
export function followInObjects(objects: readonly DrawingObject[], movement: Movement, own: Sheet): void {
  const follow = <K extends Kind>(kind: K, o: Extract<DrawingObject, { kind: K }>): void =>
    FOLLOW[kind](o, movement, own)
  for (const o of objects) {
    if (typeof o.link === 'string') o.link = linkThrough(o.link, tree => movement.formula(tree, own))
    if (refersToCells(o)) follow(o.kind, o)
  }
}
