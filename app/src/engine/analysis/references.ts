// What people type where an analysis asks for cells: an address, a name, or any formula that gives a reference.
import { MAX_COLS, MAX_ROWS, RangeRef } from '../core/index.ts'
import { CellContext, evaluate } from '../evaluate/index.ts'
import { parse } from '../parser/index.ts'
import type { Value } from '../types.ts'
import type { Sheet } from '../workbook/sheet.ts'

/** What a formula gives in cell A1 of a sheet, with or without its "="; undefined when it can't be read. */
export function valueOfText(text: string, sheet: Sheet): Value {
  try {
    return evaluate(parse(`=${text.trim().replace(/^=/, '')}`), new CellContext(sheet.wb, sheet, 0, 0))
  } catch {
    return undefined
  }
}

/** Whole rows and columns as far as their sheet is used. */
function usedPart(ref: RangeRef): RangeRef {
  const { sheet, r1, c1, r2, c2 } = ref
  const hasAllRows = r1 === 0 && r2 === MAX_ROWS - 1
  const hasAllCols = c1 === 0 && c2 === MAX_COLS - 1
  if (!hasAllRows && !hasAllCols) return ref
  const used = sheet.usedBounds()
  return new RangeRef(
    sheet,
    r1,
    c1,
    hasAllRows ? Math.max(r1, Math.min(r2, used.r2)) : r2,
    hasAllCols ? Math.max(c1, Math.min(c2, used.c2)) : c2,
  )
}

/**
 * The cells that a text names as seen from a sheet; whole columns and rows end where the sheet does. Null when the text
 * is blank, undefined when it names no single area.
 */
export function readRef(text: string, base: Sheet): RangeRef | null | undefined {
  if (text.trim() === '') return null
  const value = valueOfText(text, base)
  return value instanceof RangeRef ? usedPart(value) : undefined
}
