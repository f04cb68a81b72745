// What the formulas of a record read of it, also by way of one another.
import { cellsIn } from '../../snapshot/cells.ts'
import type { Rect } from '../../types.ts'
import type { Cell } from '../../workbook/cell.ts'
import { rectsRead } from '../../workbook/indexing.ts'

/**
 * What a formula reads in its own row, as that of a record does. A cost may be calculated from a use that is calculated
 * from a reading: it goes through other formulas of the row.
 */
export function readInRow(formula: Cell): Rect[] {
  const { sheet, r } = formula
  const read: Rect[] = []
  const formulas = new Set([formula])
  // Those that are added are visited, too.
  for (const each of formulas) {
    const inRow = rectsRead(each).filter(rect => rect.sheet === sheet && rect.r1 <= r && rect.r2 >= r)
    read.push(...inRow)
    for (const { c1, c2 } of inRow) {
      for (const cell of cellsIn(sheet, { r1: r, c1, r2: r, c2 })) if (cell.isFormula) formulas.add(cell)
    }
  }
  return read
}
