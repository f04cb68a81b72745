// Filling a rectangle from the cells at one of its edges. None of this knows the window.

import { holdsCell, holdsKey, overlaps } from '../../core/rects.ts'
import type { Rect, Style } from '../../types.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import { type Contents, putStyle, readCell, WITHOUT_RECALC, writeInput } from '../blocks/index.ts'
import { seriesOf } from './continuation.ts'

export interface FillOptions {
  /** A single number counts up. */
  ctrl?: boolean
  /** "copy" repeats the cells whatever they hold. */
  mode?: 'series' | 'copy'
}

/** A cell with the format that is its own and not that of its row or column. */
type Source = Contents & { own: Style | undefined }

const readSource = (sheet: Sheet, source: Rect, r: number, c: number): Source => ({
  ...readCell(sheet, r, c, key => holdsKey(source, key)),
  own: sheet.getCell(r, c)?.style,
})

/** Whether a cell is covered by a merged area, so that what is written into it would not show. */
function coverTest(sheet: Sheet, rect: Rect): (r: number, c: number) => boolean {
  const merges = sheet.merges.filter(area => overlaps(area, rect))
  return (r, c) => merges.some(area => holdsCell(area, r, c) && (r !== area.r1 || c !== area.c1))
}

/**
 * Continues the source through the rest of the target, which holds the source at one of its ends: by columns
 * when both have the same columns, else by rows. Rows that a filter hides stay as they are. The caller makes
 * it a step and recalculates.
 */
export function fillRange(sheet: Sheet, source: Rect, target: Rect, options: FillOptions = {}): void {
  const { ctrl = false, mode = 'series' } = options
  const { wb } = sheet
  const isCovered = coverTest(sheet, target)
  const down = source.c1 === target.c1 && source.c2 === target.c2
  const [first, last] = down ? [source.r1, source.r2] : [source.c1, source.c2]
  const [from, to] = down ? [target.r1, target.r2] : [target.c1, target.c2]
  const [line1, line2] = down ? [source.c1, source.c2] : [source.r1, source.r2]
  const length = last - first + 1
  // Upward and to the left, the run is read from its far end.
  const placeOf = (position: number): number => (to > last ? first + position : last - position)

  for (let line = line1; line <= line2; line++) {
    if (!down && sheet.isRowFiltered(line)) continue
    const at = (position: number): readonly [r: number, c: number] =>
      down ? [placeOf(position), line] : [line, placeOf(position)]
    const cells = Array.from({ length }, (_, i) => readSource(sheet, source, ...at(i)))
    const next = mode === 'copy' || cells.some(({ isFilled }) => isFilled) ? null : seriesOf(cells, ctrl)
    for (let i = length; i <= to - from; i++) {
      const [r, c] = at(i)
      if ((down && sheet.isRowFiltered(r)) || isCovered(r, c)) continue
      const cell = cells[i % length]!
      putStyle(sheet, r, c, cell.own)
      if (next) wb.setValue(sheet, r, c, next(i), WITHOUT_RECALC)
      else writeInput(sheet, r, c, cell, r - cell.r, c - cell.c)
    }
  }
}
