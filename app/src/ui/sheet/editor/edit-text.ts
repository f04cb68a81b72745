// The text that a cell offers for editing: what a person would type to get the cell's contents.
import { hidesFormula } from '../../../engine/edit/locked.ts'
import { typedNumber } from '../../../engine/format/index.ts'
import type { Sheet } from '../../../engine/workbook/sheet.ts'

/** What editing a cell starts from: its formula unless protection hides it, or its value as it would be typed. */
export function editText(sheet: Sheet, r: number, c: number): string {
  const cell = sheet.getCell(r, c)
  if (cell?.isFormula && hidesFormula(sheet, r, c)) return ''
  const input = cell?.input ?? ''
  if (!cell || cell.isFormula || typeof cell.value !== 'number') return input
  return typedNumber(cell.value, sheet.getStyle(r, c).numFmt)
}
