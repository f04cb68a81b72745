// The formulas that read a cell directly.
import type { Cell } from './cell.ts'
import { formulasReading } from './indexing.ts'
import type { Sheet } from './sheet.ts'

/** The formulas, of any sheet, that name a cell or a range around it, in the order in which they were stored. */
export const readersOf = (sheet: Sheet, r: number, c: number): Cell[] =>
  [...formulasReading(sheet, { r1: r, c1: c, r2: r, c2: c })].sort((a, b) => a.order - b.order)
