// Rows that repeat an earlier one: found by the values of some columns, and taken out with the gaps closed.
import { foldCase, KC, KR } from '../core/index.ts'
import { cellsIn } from '../snapshot/cells.ts'
import { dataR2 } from '../tables/index.ts'
import type { CellValue, Rect } from '../types.ts'
import type { Sheet } from '../workbook/sheet.ts'
import { clearCell, closeRows } from './blocks/index.ts'
import { lastTotal } from './lists.ts'
import { holdsCell } from './rects.ts'
import { Moves, rearrange } from './sort/rearrange.ts'

/** Texts are alike in any letter case; everything else only when kind and value are the same. */
const keyPart = (value: CellValue): string =>
  typeof value === 'string' ? `s${foldCase(value)}` : `${value === null ? 'blank' : typeof value}${String(value)}`

/** Closes the gap that removed rows leave at the end of a table, or before the totals of a list. */
function closeEnd(sheet: Sheet, block: Rect, removed: number): void {
  const gap = { ...block, r1: block.r2 - removed + 1 }
  const table = sheet.tables.find(own => dataR2(own) === block.r2 && own.c1 === block.c1 && own.c2 === block.c2)
  const last = table ? table.r2 : lastTotal(sheet, block)
  if (table || last > block.r2) closeRows(sheet, gap, last)
}

/**
 * Takes repeated rows out of a block without header. A table ends at its last record then, and totals move up to it.
 * The caller makes it a step of the whole workbook.
 */
export function removeRepeatedRows(
  sheet: Sheet,
  block: Rect,
  cols: readonly number[],
): { removed: number; kept: number } {
  const seen = new Set<string>()
  const kept: number[] = []
  const removed = new Set<number>()
  for (let r = block.r1; r <= block.r2; r++) {
    const key = cols.map(c => keyPart(sheet.getValue(r, c))).join('\u0001')
    if (seen.has(key)) removed.add(r)
    else {
      seen.add(key)
      kept.push(r)
    }
  }
  if (removed.size > 0) {
    for (const cell of cellsIn(sheet, block)) if (removed.has(cell.r)) clearCell(cell)
    for (const entries of [sheet.comments, sheet.links]) {
      for (const key of [...entries.keys()]) {
        if (removed.has(KR(key)) && holdsCell(block, KR(key), KC(key))) entries.delete(key)
      }
    }
    const places = kept.map((_, i) => block.r1 + i)
    rearrange(sheet, block, new Moves(places, kept), true)
    closeEnd(sheet, block, removed.size)
  }
  return { removed: removed.size, kept: kept.length }
}
