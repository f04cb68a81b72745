// New drawing objects: their ids and names, and what shapes look like at first.
import type { DrawingObject, ShapeObject } from '../../drawing/records.ts'
import { isLine, usualSize } from '../../drawing/shape/index.ts'
import { nextZ, objectsOf } from '../../drawing/shape/order.ts'
import { accents, lineColorOf, outlineOf, type Theme } from '../../styles/themes.ts'
import type { Anchor } from '../../types.ts'
import { isRecord } from '../../workbook/plain-data.ts'
import type { Sheet } from '../../workbook/sheet.ts'

/** An id that no other object has. */
export const newId = (): string => `o${Date.now().toString(36)}${Math.random().toString(36).slice(2, 8)}`

const namesOn = (sheet: Sheet): Set<unknown> => new Set([...sheet.charts, ...objectsOf(sheet)].map(({ name }) => name))

/** Gives one name after the other that is not taken yet, and takes it. */
function namesBeside(taken: Set<unknown>): (label: string) => string {
  const last = new Map<string, number>()
  return label => {
    let n = (last.get(label) ?? 0) + 1
    while (taken.has(`${label} ${n}`)) n++
    last.set(label, n)
    taken.add(`${label} ${n}`)
    return `${label} ${n}`
  }
}
/** A name that nothing else on a sheet has. */
export const freeName = (sheet: Sheet, label: string): string => namesBeside(namesOn(sheet))(label)

/**
 * Puts new objects on a sheet, above all others. Those without a name, or with one that is taken, get their own;
 * `labelOf` says what it begins with.
 */
export function addObjects(sheet: Sheet, added: readonly DrawingObject[], labelOf: (o: DrawingObject) => string): void {
  const taken = namesOn(sheet)
  const nameFor = namesBeside(taken)
  let z = nextZ(sheet)
  for (const o of added) {
    o.z = z++
    if (!o.name || taken.has(o.name)) o.name = nameFor((o.name || labelOf(o)).replace(/ \d+$/, ''))
    taken.add(o.name)
    objectsOf(sheet).push(o)
  }
}

/** What shapes of a kind look like until someone changes them: filled with the theme's first accent colour. */
export function newShape(shape: string, theme: Theme): Partial<ShapeObject> {
  if (isLine(shape)) return { kind: 'shape', shape, fill: null, line: lineColorOf(theme), lineW: 1.5 }
  const fill = accents(theme)[0]!.toLowerCase()
  return { kind: 'shape', shape, fill, line: outlineOf(fill), lineW: 1 }
}

const ORIGIN: Anchor = { r: 0, c: 0, dx: 0, dy: 0 }

/** A whole shape record from the parts that matter. */
export function shapeRecord(parts: Partial<ShapeObject>): ShapeObject {
  const shape = parts.shape ?? 'rect'
  return { id: '', kind: 'shape', shape, anchor: ORIGIN, ...usualSize(shape), ...parts }
}

/** Whether something read from outside can serve as a drawing object. */
export const isObject = (data: unknown): data is DrawingObject =>
  isRecord(data) && typeof data.kind === 'string' && typeof data.w === 'number' && typeof data.h === 'number'
