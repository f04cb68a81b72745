// The pictures that a workbook's objects show.
import type { DrawingObject } from './records.ts'
import { photoOf } from './shape/index.ts'

/** Sources of the pictures that objects show, members of groups too. */
export const picturesIn = (objects: readonly DrawingObject[]): string[] =>
  objects.flatMap(o => {
    if (o.kind === 'group') return Array.isArray(o.children) ? picturesIn(o.children) : []
    const source = o.kind === 'pic' ? o.src : o.kind === 'shape' ? photoOf(o) : undefined
    return source ? [source] : []
  })
