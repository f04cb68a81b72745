// The records behind a number, on a sheet of their own.
import { writeValues } from '../../edit/blocks/index.ts'
import type { CellValue } from '../../types.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import { internStyle } from '../../workbook/style.ts'
import type { Workbook } from '../../workbook/workbook.ts'
import type { SourceRow } from './compute.ts'
import type { PivotSource } from './source.ts'

const COLUMN_WIDTH = 110

/** Adds a sheet with some records of a source as a table. The caller makes it a step. */
export function writeDetails(
  wb: Workbook,
  index: number,
  { src, rows }: { src: PivotSource; rows: readonly SourceRow[] },
): Sheet {
  const sheet = wb.addSheet(undefined, index)
  const { fields, fmts } = src
  const width = fields.length
  const values: CellValue[] = [...fields]
  for (const { row } of rows) for (const value of row) values.push(value)
  const styles = fmts.map(fmt => (fmt === 'General' ? undefined : internStyle({ numFmt: fmt })))
  writeValues(sheet, { r: 0, c: 0 }, width, values, i => (i < width ? undefined : styles[i % width]))
  if (rows.length > 0) {
    wb.addTable(sheet, { r1: 0, c1: 0, r2: rows.length, c2: width - 1 }, { style: 'TableStyleMedium9' })
  }
  for (let c = 0; c < width; c++) sheet.colWidths.set(c, COLUMN_WIDTH)
  return sheet
}
