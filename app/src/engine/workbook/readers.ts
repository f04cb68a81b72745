// The formulas that read a cell directly.
import { KEY } from '../core/index.ts'
import type { Cell } from './cell.ts'
import { eachReader } from './dependencies.ts'
import type { Sheet } from './sheet.ts'

/** The formulas, of any sheet, that name a cell or a range around it, in the order in which they were stored. */
export function readersOf(sheet: Sheet, r: number, c: number): Cell[] {
  const found = new Set<Cell>()
  const single = sheet.depCells.get(KEY(r, c))
  if (single) eachReader(single, cell => found.add(cell))
  for (const index of [sheet.depRanges, sheet.bigDeps]) {
    index.eachAt(r, c, record => eachReader(record.readers, cell => found.add(cell)))
  }
  return [...found].sort((a, b) => a.order - b.order)
}
