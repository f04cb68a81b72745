// The colours that cells show: those of conditional formats lie over their own.
import type { Sheet } from '../workbook/sheet.ts'
import { CFEngine } from './conditional-formats.ts'

/** Tells the fill or font colour that a cell shows, null for none. Made for one pass over an unchanged sheet. */
export function colorsShown(sheet: Sheet): (r: number, c: number, kind: 'fill' | 'color') => string | null {
  const rules = new CFEngine({ version: 0 })
  return (r, c, kind) => (rules.eval(sheet, r, c)?.[kind] ?? sheet.getStyle(r, c)[kind] ?? null)?.toLowerCase() ?? null
}

/** The same for a single cell. */
export const colorShown = (sheet: Sheet, r: number, c: number, kind: 'fill' | 'color'): string | null =>
  colorsShown(sheet)(r, c, kind)
