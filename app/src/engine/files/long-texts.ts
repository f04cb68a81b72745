// Texts that are too long for workbook packages: this program's cells hold more than other programs' do.
import type { Cell } from '../workbook/cell.ts'
import type { Workbook } from '../workbook/workbook.ts'

/** Characters that a cell of a package holds. */
export const LONGEST_TEXT = 32_767

/** Characters that the heading of a table's column has there: with more, other programs take the table for damage. */
export const LONGEST_HEADING = 255

/** The headings of tables that are too long for a package. */
export const longHeadings = ({ sheets }: Workbook): Cell[] =>
  sheets.flatMap(sheet =>
    sheet.tables.flatMap(({ header, r1, c1, columns }) =>
      columns.flatMap(({ name }, i) =>
        header && name.length > LONGEST_HEADING ? (sheet.getCell(r1, c1 + i) ?? []) : [],
      ),
    ),
  )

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
