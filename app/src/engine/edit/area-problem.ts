// What stands in the way of a block that a pivot table, a query or a tool wants to write.
import { MAX_COLS, MAX_ROWS } from '../core/index.ts'
import { contains, holdsCell, overlaps } from '../core/rects.ts'
import type { Rect, Table } from '../types.ts'
import { type Pivot, shownRects } from '../workbook/pivot-records.ts'
import type { Sheet } from '../workbook/sheet.ts'
import { hasLockedCell } from './locked.ts'

export interface AreaProblem {
  /**
   * Plain data may be replaced if the user agrees; so may what an array shows there. Everything else has to move first.
   */
  kind: 'edge' | 'locked' | 'table' | 'pivot' | 'merge' | 'array' | 'data'
  /** What is in the way, for a sentence such as "The new data would cover … next to its table". */
  what: string
}

/** The table or the pivot table whose new contents the block is. What it covers now is no problem. */
export type BlockOwner = Table | Pivot | null

const ownRects = (owner: BlockOwner): readonly Rect[] => {
  if (!owner) return []
  return 'anchor' in owner ? shownRects(owner) : [owner]
}

/** A filled cell of an area outside the owner's own. */
function dataIn(sheet: Sheet, area: Rect, own: readonly Rect[]): AreaProblem | null {
  let found: AreaProblem | null = null
  sheet.eachPosition(area, (r, c) => {
    if (own.some(rect => holdsCell(rect, r, c)) || sheet.getValue(r, c) === null) return false
    const kind = sheet.getCell(r, c)?.hasInput ? 'data' : 'array'
    found = { kind, what: "cells that aren't empty" }
    return true
  })
  return found
}

/**
 * The first thing that keeps a rectangle from being written; null when it is free. `mayWriteLocked`
 * passes over the sheet's protection.
 */
export function areaProblem(sheet: Sheet, area: Rect, owner: BlockOwner, mayWriteLocked = false): AreaProblem | null {
  if (area.r2 >= MAX_ROWS || area.c2 >= MAX_COLS) return { kind: 'edge', what: 'the edge of the sheet' }
  if (!mayWriteLocked && hasLockedCell(sheet, [area])) return { kind: 'locked', what: 'protected cells' }
  const table = sheet.tables.find(other => other !== owner && overlaps(other, area))
  if (table) return { kind: 'table', what: `another table (${table.name})` }
  if (sheet.pivots.some(other => other !== owner && shownRects(other).some(rect => overlaps(rect, area)))) {
    return { kind: 'pivot', what: 'a PivotTable' }
  }
  const own = ownRects(owner)
  if (sheet.merges.some(merged => overlaps(merged, area) && !own.some(rect => contains(rect, merged)))) {
    return { kind: 'merge', what: 'merged cells' }
  }
  return dataIn(sheet, area, own)
}
