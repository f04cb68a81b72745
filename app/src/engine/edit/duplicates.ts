// Rows that repeat an earlier one: found by the values of some columns, and taken out with the gaps closed.
import { foldCase, KC, KR } from '../core/index.ts'
import { cellsIn } from '../snapshot/cells.ts'
import type { CellValue, Rect } from '../types.ts'
import type { Sheet } from '../workbook/sheet.ts'
import { clearCell } from './blocks/index.ts'
import { holdsCell } from './rects.ts'
import { Moves, rearrange } from './sort/rearrange.ts'

/** Texts are alike in any letter case; everything else only when kind and value are the same. */
const keyPart = (value: CellValue): string =>
  typeof value === 'string' ? `s${foldCase(value)}` : `${value === null ? 'blank' : typeof value}${String(value)}`

/** Takes repeated rows out of a block without header; the caller makes it a step. */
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
  }
  return { removed: removed.size, kept: kept.length }
}
