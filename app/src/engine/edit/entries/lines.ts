// Cells show the lines of what was entered into them.
import { someNode } from '../../parser/index.ts'
import type { Sheet } from '../../workbook/sheet.ts'

const WRAPPED = { wrap: true }

/**
 * Has a cell show the lines of the text that was typed into it. Those of a formula only lay it
 * out, except those in its texts.
 */
export function wrapLines(sheet: Sheet, r: number, c: number, text: string): void {
  if (!text.includes('\n')) return
  const formula = sheet.getCell(r, c)?.f
  const hasLines = !formula || someNode(formula, node => node.t === 'str' && node.v.includes('\n'))
  if (hasLines) sheet.wb.setStyle(sheet, r, c, WRAPPED)
}
