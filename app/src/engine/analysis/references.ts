// What people type where an analysis asks for cells: an address, a name, or any formula that gives a reference.
import { RangeRef } from '../core/index.ts'
import { CellContext, evaluate } from '../evaluate/index.ts'
import { parse } from '../parser/index.ts'
import type { Value } from '../types.ts'
import { clipToUsed } from '../workbook/region.ts'
import type { Sheet } from '../workbook/sheet.ts'

/** What a formula gives in cell A1 of a sheet, with or without its "="; undefined when it can't be read. */
export function valueOfText(text: string, sheet: Sheet): Value {
  try {
    return evaluate(parse(`=${text.trim().replace(/^=/, '')}`), new CellContext(sheet.wb, sheet, 0, 0))
  } catch {
    return undefined
  }
}

/**
 * The cells that a text names as seen from a sheet; whole columns and rows end where the sheet does. Null when the text
 * is blank, undefined when it names no single area.
 */
export function readRef(text: string, base: Sheet): RangeRef | null | undefined {
  if (text.trim() === '') return null
  const value = valueOfText(text, base)
  if (!(value instanceof RangeRef)) return undefined
  const { r1, c1, r2, c2 } = clipToUsed(value.sheet, value)
  return new RangeRef(value.sheet, r1, c1, r2, c2)
}
