// Texts that are too long for workbook packages: this program's cells hold more than other programs' do.
import type { Cell } from '../workbook/cell.ts'
import type { Workbook } from '../workbook/workbook.ts'

/** Characters that a cell of a package holds. */
export const LONGEST_TEXT = 32_767

/** The cells whose texts a package can't hold whole, sheet by sheet. Results of formulas are worked out again. */
export function cellsWithLongTexts({ sheets }: Workbook): Cell[] {
  const found: Cell[] = []
  for (const { cells } of sheets) {
    cells.each(cell => {
      const { value } = cell
      if (typeof value === 'string' && value.length > LONGEST_TEXT) found.push(cell)
    })
  }
  return found
}
