// What a cell shows: its value under its number format, or its formula while formulas are shown.
import { isFromRight } from '../../../engine/core/direction.ts'
import { isErr } from '../../../engine/core/index.ts'
import { type Fill, formatValue } from '../../../engine/format/index.ts'
import type { CellValue, Style } from '../../../engine/types.ts'
import type { Sheet } from '../../../engine/workbook/sheet.ts'

export interface CellDisplay {
  text: string
  /** Colour that the number format gives the text. */
  color?: string | null | undefined
  /** The character of the text that fills the cell up. */
  fill?: Fill | undefined
  /** Where the text stands unless the cell's format says otherwise. */
  align: 'left' | 'center' | 'right'
  /** The text is read from the right. */
  fromRight?: boolean
  /** The value is a number, date or time. */
  isNum: boolean
  value: CellValue
  /** The number-format code used. */
  fmt: string
}

/** What a cell of a sheet shows with a style, or null when it shows nothing. */
export function displayOf(sheet: Sheet, r: number, c: number, style: Style, showFormulas = false): CellDisplay | null {
  const cell = showFormulas ? sheet.getCell(r, c) : undefined
  if (cell?.isFormula) {
    if (style.hidden && sheet.protection) return null
    return { text: cell.input!, align: 'left', isNum: false, value: sheet.getValue(r, c), fmt: 'General' }
  }
  const value = sheet.getValue(r, c)
  if (value === null || value === '') return null
  const isNum = typeof value === 'number'
  const fmt = style.numFmt || 'General'
  if (cell?.hasInput) return { text: cell.input!, align: isNum ? 'right' : 'left', isNum, value, fmt }
  const { text, color, fill } = formatValue(value, fmt)
  if (typeof value === 'string') {
    const fromRight = isFromRight(text)
    return { text, color, fill, align: fromRight ? 'right' : 'left', fromRight, isNum, value, fmt }
  }
  const align = isNum ? 'right' : typeof value === 'boolean' || isErr(value) ? 'center' : 'left'
  return { text, color, fill, align, isNum, value, fmt }
}
